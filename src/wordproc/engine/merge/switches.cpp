// The conditions and switches in the extra lines of a field; text_merge.h lists them.
#include "platform/files/files.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
#include "wordproc/core/textobjects/text_object.h"
#include "wordproc/engine/merge/field_text.h"
#include "wordproc/engine/merge/field_value.h"
#include "wordproc/engine/merge/text_merge.h"

namespace vexa {

namespace {

constexpr std::pair<std::u16string_view, char16_t> kCharacterSwitches[] = {
    {u"spc", u' '}, {u"ff", u'\f'}, {u"tab", u'\t'}, {u"nl", u'\n'}, {u"cr", u'\r'}};

constexpr std::pair<std::u16string_view, TQXMailMergeContinueOptions> kOptionSwitches[] = {
    {u"remove", {mmDeleteThisField}},
    {u"setattr", {mmUseFirstLoadedParProps}},
    {u"keepattr", {mmIgnoreNewParAttr}},
    {u"autosetattr", {mmUseFirstLoadedParProps, mmUseFirstLoadedParPropsAuto}}};

// Inside the quotes, two of them stand for one.
std::u16string Unquoted(std::u16string_view text) {
  text = Trim(text);
  if (!text.starts_with(u'"')) return std::u16string(text);
  std::u16string plain;
  for (size_t i = 1; i < text.size(); ++i) {
    // A quote moves on to the next sign: a second quote is kept once, anything else ends the text.
    // So "say ""hi"" now" gives say "hi" now, and without a closing quote the rest of the line is
    // taken.
    if (text[i] == u'"' && (++i == text.size() || text[i] != u'"')) break;
    plain += text[i];
  }
  return plain;
}

// Goes through the extra lines of one field, for the text either before or after its value.
// Whether the value is empty is settled when the pass begins, so text that a switch writes does
// not change the choice for the lines after it; only an r switch with a quoted text does. The
// unknown and zero states count as not empty.
class SwitchPass {
 public:
  SwitchPass(TQXMMInsertTextContents& contents, bool afterValue)
      : contents_(contents),
        afterValue_(afterValue),
        empty_(contents.isNull == qxFieldIsNull ||
               (contents.isNull == qxFieldDefault && contents.HasEmptyText())) {}

  void Run(std::u16string_view line) {
    // A slash at the end puts a character switch before the value: \tab/ writes its tab in front,
    // \tab behind. The length is tested after the slash has gone, so that rest[0] exists below.
    const bool before = line.size() >= 2 && line.ends_with(u'/');
    if (before) line.remove_suffix(1);
    if (line.size() < 2 || std::u16string_view(u"+\\-").find(line[0]) == line.npos) return;
    const char16_t sign = line[0];
    const std::u16string_view rest = line.substr(1);
    for (const auto& [word, c] : kCharacterSwitches)
      if (SameText(rest, word)) return Write(sign, !before, {&c, 1});
    if (sign == u'-' && TrimLeft(rest).starts_with(u'"')) Write(sign, true, Unquoted(rest));
    // Whole words go first, as remove would otherwise run as the letter r and drop the value.
    if (sign == u'\\' && !RunWord(rest)) RunText(FoldAscii(rest[0]), rest.substr(1));
  }

 private:
  bool RunWord(std::u16string_view word) {
    for (const auto& [name, options] : kOptionSwitches) {
      if (!SameText(word, name)) continue;
      contents_.options = contents_.options | options;
      return true;
    }
    const bool image = SameText(word, u"loadimage");
    if (!image && !SameText(word, u"loadtext")) return false;
    // Only the host may name a file. Without its answer the value is the field's own text.
    if (contents_.replaceMode != qxconStringValue && contents_.replaceMode != qxconWideStringValue)
      return true;
    if (afterValue_) return true;
    // A copy, because loading replaces the text that holds the path.
    const std::u16string path = contents_.StringValue();
    const bool isLink = contents_.field.startInspObject->Extra()->IndexOf(kFromValue) >= 0;
    const auto load = [&] {
      if (image) return isLink ? contents_.LoadLinkedImage(path) : contents_.LoadImageFromFile(path);
      isLink ? contents_.LoadLinkedText(path) : contents_.LoadTextFromFile(path);
      return true;
    };
    bool loaded = false;
    if (IsRegularFile(path)) ReadValue(*contents_.DataCollection(), [&] { loaded = load(); });
    if (!loaded) contents_.SetEmpty();  // not the name of a file that can be read
    return true;
  }

  void RunText(char16_t letter, std::u16string_view text) {
    // Withdraws the handler's value. A quoted text behind the letter counts as a value, so it is
    // written even where the field was empty, and the later lines of this pass see a field that is
    // not empty.
    if (letter == u'r') {
      contents_.replaceMode = qxconNoChange;
      empty_ = empty_ && !TrimLeft(text).starts_with(u'"');
    }
    if (letter == u'f' || letter == u'b' || letter == u'r') Write(u'\\', letter == u'f', Unquoted(text));
  }

  void Write(char16_t sign, bool afterValue, std::u16string_view text) {
    // A minus sign writes for an empty value only, the other signs for one that is not: with \f"
    // kg" a 5 gets its unit, and an empty value gets nothing.
    if (empty_ == (sign == u'-') && afterValue == afterValue_ && !text.empty()) PutFieldText(contents_, text);
  }

  TQXMMInsertTextContents& contents_;
  const bool afterValue_;
  bool empty_;
};

}  // namespace

// With equals false the answer is turned round, but a word that is not listed here gives false
// either way. The state qxFieldIsUnknown passes as null too, and qxFieldDefault as defined.
bool QXMailMergeTestCondition(std::u16string_view word, bool equals,
                              const TQXMMInsertTextContents& contents) {
  const TQXMMInsertTextContentsNull state = contents.isNull;
  if (word.starts_with(u'"')) {
    // A picture or file is equal to no text.
    const bool isText =
        contents.replaceMode == qxconStringValue || contents.replaceMode == qxconWideStringValue;
    return equals == (isText && SameText(contents.StringValue(), Unquoted(word)));
  }
  if (word == u"null") return equals == (state == qxFieldIsUnknown || state == qxFieldIsNull);
  if (word == u"zero") return equals == (state == qxFieldIsZero);
  return word == u"defined" && equals == (state != qxFieldIsUnknown);
}

bool QXMailMergeFieldSwitches(TQXRTFDataBlock&, bool afterValue, TQXMMInsertTextContents& contents,
                              TQXRTFDataCursor&) {
  const TQXTextObj* opening = contents.field.startInspObject;
  const TStringList* lines = opening ? opening->Extra() : nullptr;
  if (!lines) return false;
  SwitchPass pass(contents, afterValue);
  for (int i = 0; i < lines->Count(); ++i) pass.Run(lines->Line(i));
  return false;
}

}  // namespace vexa
