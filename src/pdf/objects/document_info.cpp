#include "pdf/objects/document_info.h"

#include <algorithm>

#include "pdf/objects/byte_text.h"
#include "pdf/objects/pdf_file.h"
#include "pdf/objects/text_strings.h"
#include "platform/runtime/blanks.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Names of further entries that have a field or a place of their own.
constexpr std::u16string_view kKnownNames[] = {u"Creator",  u"Producer",     u"Author",  u"Title", u"Subject",
                                               u"Keywords", u"CreationDate", u"ModDate", u"_Lang"};

// The metadata are XML, which cannot hold control characters, and say the same.
std::u16string WithoutControls(std::u16string text) {
  std::replace_if(
      text.begin(), text.end(), [](char16_t c) { return c < u' ' && c != u'\t' && c != u'\n' && c != u'\r'; },
      u' ');
  return text;
}

// A host may also give a title and its like among the further entries.
std::u16string TextOf(const TQXDeviceInfoBlock& info, const std::u16string& field, std::u16string_view name) {
  return WithoutControls(info.GetWStr(field.empty() ? info.OtherInfoTexts.Value(name) : field));
}

std::vector<TQXDeviceInfoBlock::OtherText> FurtherEntries(const TQXDeviceInfoBlock& info) {
  std::vector<TQXDeviceInfoBlock::OtherText> entries;
  for (int i = 0; i < info.OtherInfoTexts.Count(); ++i) {
    std::u16string key(Trim(info.GetWStr(info.OtherInfoTexts.Name(i))));
    std::replace_if(
        key.begin(), key.end(), [](char16_t c) { return c <= u' '; }, u'_');
    bool known =
        std::any_of(std::begin(kKnownNames), std::end(kKnownNames),
                    [&](std::u16string_view name) { return SameText(key, name); }) ||
        std::any_of(entries.begin(), entries.end(), [&](const auto& entry) { return entry.key == key; });
    if (!key.empty() && !known)
      entries.push_back({key, WithoutControls(info.GetWStr(info.OtherInfoTexts.ValueAt(i)))});
  }
  return entries;
}

}  // namespace

const ClassInfo TQXDeviceInfoBlock::kClass = {"TQXDeviceInfoBlock"};
const ClassInfo& TQXDeviceInfoBlock::Class() const {
  return kClass;
}

void TQXDeviceInfoBlock::Assign(const TPersistent* source) {
  auto* other = dynamic_cast<const TQXDeviceInfoBlock*>(source);
  if (!other) return;
  auto listener = std::move(OtherInfoTexts.OnChange);  // of this block, not of the other
  *this = *other;
  OtherInfoTexts.OnChange = std::move(listener);
}

std::u16string TQXDeviceInfoBlock::GetWStr(std::u16string_view text) const {
  return IsUTF8 ? TextOfUtf8Bytes(text) : std::u16string(text);
}

std::string TQXPDFInfo::AsString() {
  TQXDeviceInfoBlock& info = Owner->Info;
  info.Date = info.ModDate = FromSystem(PDFDateStringUtc(Owner->FStartDate));
  // The program that asked for the document has created it; the one that wrote the file is its producer.
  info._WrittenCreator = WithoutControls(info.GetWStr(info.Producer));
  info._WrittenProducer = WithoutControls(info.GetWStr(info.Creator));
  info._WrittenTitle = TextOf(info, info.Title, u"Title");
  info._WrittenAuthor = TextOf(info, info.Author, u"Author");
  info._WrittenSubject = TextOf(info, info.Subject, u"Subject");
  info._WrittenKeywords = TextOf(info, info.Keywords, u"Keywords");
  info._WrittenOthers = FurtherEntries(info);

  std::string text;
  auto add = [&](std::string_view key, std::u16string_view value) {
    if (!text.empty()) text += '\n';
    text.append("/").append(key).append("(").append(EncryptClean(value)).append(")");
  };
  add("Creator", info._WrittenCreator);
  add("Author", info._WrittenAuthor);
  add("Title", info._WrittenTitle);
  add("Subject", info._WrittenSubject);
  add("Keywords", info._WrittenKeywords);
  add("CreationDate", info.Date);
  add("ModDate", info.ModDate);
  add("Producer", info._WrittenProducer);
  for (const auto& entry : info._WrittenOthers) add(NameWithHexEscapes(ToUtf8(entry.key)), entry.value);
  return text;
}

}  // namespace vexa
