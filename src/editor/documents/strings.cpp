// The text and the selection as string values, formatted or plain.
#include <algorithm>

#include "editor/editor.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/io/text_bytes.h"

namespace vexa {
namespace {

constexpr std::u16string_view kUnicodeFormat = u"UNICODE";

std::string_view BytesOfUtf16(std::u16string_view text) {
  return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}

std::u16string Utf16OfBytes(std::string_view bytes) {
  std::u16string text((bytes.size() + 1) / 2, u'\0');
  bytes.copy(reinterpret_cast<char*>(text.data()), bytes.size());
  return text;
}

bool MentionsUnicode(std::u16string_view format) {
  return IsUtf16Format(format) || UpperAscii(format).find(kUnicodeFormat) != std::u16string::npos;
}

std::string EncodedFor(std::u16string_view format, std::u16string_view text) {
  if (IsUtf16Format(format)) return std::string(BytesOfUtf16(text));
  bool lost = false;
  std::string bytes = ToSystem(text, &lost);
  return lost ? BytesForReader(text) : bytes;
}

std::u16string DecodedFrom(std::u16string_view format, std::string_view bytes) {
  return IsUtf16Format(format) ? Utf16OfBytes(bytes) : FromSystem(bytes);
}

std::u16string PlainTextFormat(int codePage) {
  return u"ANSI-codepage" + IntToStr16(codePage);
}

}  // namespace

bool EditorFiles::LoadFromString(std::string_view bytes, std::u16string_view format, bool withClear) {
  TMemoryStream stream(bytes);
  if (format.empty()) format = u"AUTO";
  return withClear ? LoadFromStream(stream, format, true) : LoadSelectionFromStream(stream, format);
}

bool EditorFiles::LoadFromString(std::u16string_view text, std::u16string_view format, bool withClear) {
  if (MentionsUnicode(format)) return LoadFromString(BytesOfUtf16(text), format, withClear);
  if (std::ranges::any_of(text, [](char16_t c) { return c > 0xFF; }))
    return LoadFromString(BytesForReader(text), format, withClear);
  std::string lowBytes(text.size(), '\0');
  std::ranges::transform(text, lowBytes.begin(), [](char16_t c) { return static_cast<char>(c); });
  return LoadFromString(lowBytes, format, withClear);
}

std::u16string EditorFiles::SaveToString(std::u16string_view format, bool onlySelection) {
  const std::string bytes = AsANSIString(format, {.onlySelection = onlySelection});
  if (MentionsUnicode(format)) return Utf16OfBytes(bytes);
  std::u16string text(bytes.size(), u'\0');
  std::ranges::transform(bytes, text.begin(), [](char c) { return static_cast<uint8_t>(c); });
  return text;
}

std::u16string EditorFiles::AsString() {
  return DecodedFrom(TextSaveFormat(), AsANSIString(TextSaveFormat()));
}

void EditorFiles::SetAsString(std::u16string_view text) {
  const EditorUpdate update(*this);
  LoadFromString(EncodedFor(TextLoadFormat(), text), TextLoadFormat());
}

std::u16string EditorFiles::SelectionAsString() {
  const std::u16string format =
      TextSaveFormat().empty() || TextSaveFormat() == u"AUTO" ? u"RTF" : TextSaveFormat();
  return DecodedFrom(format, AsANSIString(format, {.onlySelection = true}));
}

void EditorFiles::SetSelectionAsString(std::u16string_view text) {
  // Nothing in UTF-16 without its mark would tell the readers what it is.
  std::u16string format(IsUtf16Format(TextLoadFormat()) ? kUnicodeFormat : u"AUTO");
  format += u"-nodefaultfont,";
  if (Has(qxAttrChangeOperateOnParAttr)) format += u"-ignorefonts,-ignorefontsize";
  LoadFromString(EncodedFor(TextLoadFormat(), text), format, false);
}

std::u16string EditorFiles::Text() {
  const int codePage = Memo()->codePage;
  return DecodeText(AsANSIString(PlainTextFormat(codePage)), codePage);
}

void EditorFiles::SetText(std::u16string_view text) {
  const int codePage = Memo()->codePage;
  TMemoryStream stream(EncodeText(text, codePage));
  Memo()->LoadFromStream(stream, PlainTextFormat(codePage));
}

std::u16string EditorFiles::GetUNICODE(bool onlySelection) {
  return SaveToString(kUnicodeFormat, onlySelection);
}

void EditorFiles::SetUNICODE(std::u16string_view text, bool insertText) {
  if (!text.empty())
    LoadFromBuffer(BytesOfUtf16(text), kUnicodeFormat, !insertText);
  else if (!insertText)
    Clear();
}

void EditorFiles::SetSelText(std::u16string_view text) {
  if (!CheckHasBody()) return;
  const int start = SelStart();
  if (IsSelected() && ClearSelection({.makesRoom = true}).isProtected) return;
  TMemoryStream stream(BytesOfUtf16(text));
  if (!text.empty()) Memo()->LoadFromStream(stream, kUnicodeFormat, {.insertText = true});
  SetSelPosLen(start, CPPosition() - start);
}

}  // namespace vexa
