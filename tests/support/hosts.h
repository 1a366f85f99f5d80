// A host link with two editors and no converter behind it, and short ways to call the host's interfaces.
#pragma once

#include <gtest/gtest.h>

#include "host/cursor/text_interfaces.h"
#include "platform/text/code_pages.h"
#include "support/editors.h"

namespace vexa {

// A text argument, which lasts until the end of the statement.
struct Wide : WideString {
  Wide(std::string_view utf8) : WideString(FromUtf8(utf8)) {}
  operator const char16_t*() const { return Get(); }
};

// The result of a method; a text comes as UTF-8.
template <class Object, class Interface, class... Parameters, class... Arguments>
auto Ask(Object& object, Status (Interface::*method)(Parameters...), Arguments&&... arguments) {
  using Last = std::tuple_element_t<sizeof...(Parameters) - 1, std::tuple<Parameters...>>;
  if constexpr (std::is_same_v<Last, char16_t**>) {
    WideString text;
    EXPECT_EQ((object.*method)(arguments..., text.Receive()), kStatusOk);
    return ToUtf8(text.View());
  } else {
    std::remove_pointer_t<Last> result{};
    EXPECT_EQ((object.*method)(arguments..., &result), kStatusOk);
    return result;
  }
}

class TestHost : public TQXDLLEventObj {
 public:
  explicit TestHost(std::string_view rtfBody = {}) {
    if (rtfBody.empty()) return;
    Editor().LoadFromString(RtfFile(rtfBody), u"RTF");
    Editor().SetCPPosition(0);
  }

  HostEvents ParentEvents(EventSelector) override { return HostEvents(events); }
  TQXDllRichText& Edit(bool second) override {
    std::unique_ptr<TQXDllRichText>& editor = editors_[second];
    if (!editor) editor = std::make_unique<TQXDllRichText>(*this, second ? qxSecondEditor : qxFirstEditor);
    return *editor;
  }

  TQXDllRichText& Editor() { return Edit(false); }
  TextInterfaces& Objects() { return dynamic_cast<TextInterfaces&>(Editor().Interfaces()); }
  IQXTextCursor& Cursor() { return Objects().textCursor; }
  IQXParInterface& Par() { return Objects().currPar; }
  IQXTextObj& Object() { return Objects().currObj; }
  std::string Body() { return BodyOf(Editor()); }

  EventHandler* events = nullptr;

 private:
  std::unique_ptr<TQXDllRichText> editors_[2];
};

}  // namespace vexa
