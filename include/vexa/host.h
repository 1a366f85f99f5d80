// The objects through which a C++ host builds and edits documents. This header brings in all of them; start
// with host/editor.h, and see examples/letter.cpp.
//
// Every interface is a table of functions: the seven of IDispatch, then its own in the order of its header.
// So C and other languages call a method by its place, with the object as the first argument. A method
// answers a Status, and its result through its last argument. Texts are wide strings (host/dispatch.h): C++
// has WideText for arguments and WideString for results, and other languages vexa_StringCreate and
// vexa_StringFree (convert.h). A bare u"..." does not compile.
#pragma once

#include "vexa/convert.h"
#include "vexa/host/attributes.h"
#include "vexa/host/data_block.h"
#include "vexa/host/dispatch.h"
#include "vexa/host/editor.h"
#include "vexa/host/editor_commands.h"
#include "vexa/host/events.h"
#include "vexa/host/field_contents.h"
#include "vexa/host/label_def.h"
#include "vexa/host/measure_page.h"
#include "vexa/host/number_style.h"
#include "vexa/host/page_size.h"
#include "vexa/host/page_size_list.h"
#include "vexa/host/paragraph.h"
#include "vexa/host/pdf_creator.h"
#include "vexa/host/picture.h"
#include "vexa/host/print_parameter.h"
#include "vexa/host/report.h"
#include "vexa/host/report_band.h"
#include "vexa/host/special_text.h"
#include "vexa/host/streams.h"
#include "vexa/host/text_cursor.h"
#include "vexa/host/text_object.h"
#include "vexa/host/text_writer.h"

namespace vexa {

// Makes a text argument of a literal or a string, which as they are lack the length that methods read. It
// lasts until the end of the statement:  cursor->InputText(WideText(u"Dear Sir"));
struct WideText : WideString {
  WideText(const char16_t* text) : WideString(text ? text : u"") {}
  WideText(std::u16string_view text) : WideString(text) {}
  operator const char16_t*() const { return Get(); }  // for the functions of vexa.h
};

// These belong to the environment, which VEXA_Initialize gives. They are null when there is no such one.
inline IQXEditor* GetEditor(int32_t environment, bool second = false) {
  const int32_t command = second ? VEXA_CMD_GET_SECOND_EDITOR : VEXA_CMD_GET_EDITOR;
  return reinterpret_cast<IQXEditor*>(VEXA_ExecCommandIntPtr(environment, command, 0, nullptr, 0));
}

inline IQXPdfCreator* GetPdfCreator(int32_t environment) {
  return reinterpret_cast<IQXPdfCreator*>(
      VEXA_ExecCommandIntPtr(environment, VEXA_CMD_GET_PDF_CREATOR, 0, nullptr, 0));
}

// The handler must live until the environment is finalized.
inline void SetEvents(int32_t environment, EventHandler& handler) {
  VEXA_ExecCommandIntPtr(environment, VEXA_CMD_SET_EVENTS, 0, static_cast<IUnknown*>(&handler), 0);
}

}  // namespace vexa
