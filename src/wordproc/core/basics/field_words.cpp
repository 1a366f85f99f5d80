#include "wordproc/core/basics/field_words.h"

#include <algorithm>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/basics/emoji.h"
#include "wordproc/core/basics/known_fields.h"

namespace vexa {
namespace {

constexpr uint32_t kFirstHair = 0x1F9B0;
constexpr uint32_t kLastHair = 0x1F9B9;
constexpr uint32_t kToneBits = 0xF;

}  // namespace

std::u16string CanonicalInstruction(std::u16string_view instruction) {
  instruction = Trim(instruction);
  const size_t end = std::min(instruction.find_first_of(u" \t\r\n\\\""), instruction.size());
  const std::u16string_view name =
      KnownNameOf(instruction.substr(0, end), {FieldTrait::InCapitals, FieldTrait::InCapitalsInFiles});
  std::u16string rest(instruction.substr(end));
  if (!name.empty() && (rest.starts_with(u'\\') || rest.starts_with(u'"'))) rest.insert(0, u" ");
  // {MERGEFIELD Name\* MERGEFORMAT}
  const size_t argument = rest.find_first_not_of(u" \t\r\n");
  if (name == u"MERGEFIELD" && argument != rest.npos && rest[argument] != u'"')
    if (const size_t behind = rest.find_first_of(u" \t\r\n\\", argument);
        behind != rest.npos && rest.compare(behind, 2, u"\\*") == 0)
      rest.insert(behind, u" ");
  return std::u16string(name).append(rest);
}

bool IsFieldOfLetter(std::u16string_view name) {
  return name == u"ADDRESSBLOCK" || name == u"GREETINGLINE";
}

std::u16string InstructionOfMergeField(std::u16string_view name) {
  return IsFieldOfLetter(name) ? std::u16string(name) : u"MERGEFIELD " + AsFieldWord(name);
}

std::u16string AsFieldWord(std::u16string_view name) {
  if (!name.empty() && name.find_first_of(u" \"") == name.npos) return std::u16string(name);
  std::u16string word = u"\"";
  for (const char16_t c : name) word.append(c == u'"' ? u"\\" : u"") += c;
  return word + u'"';
}

bool IsButtonField(std::u16string_view name) {
  return name == u"MACROBUTTON" || name == u"GOTOBUTTON";
}

std::u16string TextOfButton(std::u16string_view arguments) {
  std::u16string text;
  for (size_t at = 0; at < arguments.size();) {
    const size_t start = std::min(arguments.find(u"\\*", at), arguments.size());
    text += arguments.substr(at, start - at);
    at = std::min(arguments.find(u' ', arguments.find_first_not_of(u' ', start + 2)), arguments.size());
  }
  return std::u16string(Trim(text));
}

TQXWordCommands::TQXWordCommands(std::u16string_view instruction) {
  size_t position = 0;
  auto skipBlanks = [&] {
    while (position < instruction.size() && IsBlank(instruction[position])) ++position;
  };
  auto takeWord = [&] {
    const size_t start = position;
    while (position < instruction.size() && !IsBlank(instruction[position])) ++position;
    return instruction.substr(start, position - start);
  };
  auto isAt = [&](char16_t c) { return position < instruction.size() && instruction[position] == c; };

  for (skipBlanks(); position < instruction.size(); skipBlanks()) {
    std::u16string line;
    if (isAt(u'\\')) {
      ++position;
      line = takeWord();
      if (const size_t quote = line.find(u'"'); quote != line.npos) {  // \@"yyyy"
        position -= line.size() - quote;
        line.resize(quote);
      }
      skipBlanks();
    }
    std::u16string_view value;
    if (isAt(u'"')) {
      const size_t start = ++position;
      const size_t end = std::min(instruction.find(u'"', start), instruction.size());
      value = instruction.substr(start, end - start);
      position = std::min(end + 1, instruction.size());
    } else if (line.empty() || !isAt(u'\\')) {  // two switches in a row keep their own values
      value = takeWord();
    }
    if (!line.empty() && !value.empty()) line += u'=';
    line += value;
    if (!line.empty()) Add(line);
  }
}

int32_t TQXWordCommands::GetNumber() const {
  int32_t number = 0;
  for (int i = 0; i < Count() && number < 1; ++i)
    if (Line(i).find(u'=') == std::u16string::npos) number = StrToIntDef(Line(i), 0);
  return number;
}

std::u16string TQXWordCommands::GetSymbol() const {
  const int32_t number = GetNumber();
  if (number < 1) return {};
  // Codes of 8-bit text, whose characters Unicode has elsewhere.
  if (number >= 0x80 && number <= 0x9F) return FromSystem(std::string(1, static_cast<char>(number)));
  return QXCodePointToString(static_cast<uint32_t>(number));
}

std::u16string TQXWordCommands::GetValue(std::u16string_view name) const {
  return name.empty() ? std::u16string() : Value(name);
}

float TQXWordCommands::GetValueF(std::u16string_view name) const {
  return static_cast<float>(ParseFloat(GetValue(name)).value_or(0));
}

std::u16string TQXWordCommands::GetSymbolModifier(uint32_t parameter, const TStringList* codePoints,
                                                  bool inInitText) {
  std::u16string text;
  const uint32_t tone = kFirstSkinTone - 1 + (parameter & kToneBits);
  if (tone >= kFirstSkinTone && tone <= kLastSkinTone) text = QXCodePointToString(tone);
  const bool hasSex = (parameter & (kFemaleBit | kMaleBit)) != 0;
  if (hasSex) text.append({kZeroWidthJoiner, parameter & kFemaleBit ? kFemaleSign : kMaleSign});
  if (!codePoints) {
    if (hasSex) text += kEmojiSelector;
    return text;
  }

  for (int i = 0; i < codePoints->Count(); ++i) {
    const int32_t code = StrToIntDef(codePoints->Line(i), 0);
    if (code < 1) continue;
    const auto codePoint = static_cast<uint32_t>(code);
    if (inInitText && codePoint >= kFirstHair && codePoint <= kLastHair) continue;
    if (!IsSkinTone(codePoint) && !IsFlagLetter(codePoint) && !IsNameOnFlag(codePoint))
      text += kZeroWidthJoiner;
    text += QXCodePointToString(codePoint);
  }
  if (!text.empty()) text += kEmojiSelector;
  return text;
}

}  // namespace vexa
