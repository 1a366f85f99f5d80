// The instruction of a field, word by word: SYMBOL 65 \f Symbol \s 12 has the lines "SYMBOL", "65",
// "f=Symbol" and "s=12". A switch takes the word or the quoted text behind it as its value.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/properties/string_list.h"
#include "wordproc/core/basics/string_builder.h"

namespace vexa {

// The instruction with the name of its field in capitals, where known_fields.h asks for that. The name may
// end at a switch or a quotation mark, as in {Page\* ARABIC}, and so may that of a merge field: a blank is
// put there.
std::u16string CanonicalInstruction(std::u16string_view instruction);
// Whether the field is ADDRESSBLOCK or GREETINGLINE. Word processors fill these in each letter by themselves.
// Here they are merge fields of that name, which the host fills.
bool IsFieldOfLetter(std::u16string_view name);
std::u16string InstructionOfMergeField(std::u16string_view name);

// A name as one word of an instruction: in quotation marks if it is empty, or has blanks or such marks.
std::u16string AsFieldWord(std::u16string_view name);

// MACROBUTTON name text, GOTOBUTTON mark text: all behind the first argument is what the reader sees.
bool IsButtonField(std::u16string_view name);
// The text that a button shows, without \* MERGEFORMAT and its like.
std::u16string TextOfButton(std::u16string_view arguments);

class TQXWordCommands : public TStringList {
 public:
  explicit TQXWordCommands(std::u16string_view instruction);
  explicit TQXWordCommands(const TQXStringBuilder& instruction) : TQXWordCommands(instruction.GetString()) {}

  // The first word that is a number above 0, decimal or hexadecimal; without one, what the last word says.
  int32_t GetNumber() const;
  // The character with that number; empty below 1.
  std::u16string GetSymbol() const;
  // The value of a switch, in any letter case; empty or 0 when it has none or, for a number, another text.
  std::u16string GetValue(std::u16string_view name) const;
  float GetValueF(std::u16string_view name) const;

  // What follows an emoji to change its skin, sex or hair. The low four bits of the parameter are the skin
  // tone from 1 to 5, 0x100 makes a woman, 0x200 a man; more code points may stand in a list, one a line. The
  // start of a text leaves the hair out.
  static std::u16string GetSymbolModifier(uint32_t parameter, const TStringList* codePoints, bool inInitText);
};

}  // namespace vexa
