// Fields in the instruction of another, such as the merge field of a salutation:
//
//   IF {MERGEFIELD Sex} = "f" "Mrs" "Mr"
//
// The text object has the instruction with their results, as it was carried out last. Beside it stands how it
// is put together, for programs that fill in the file again.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "wordproc/core/fwd.h"

namespace vexa {

// Readers put these marks around each field in an instruction, and between its own instruction and its
// result.
constexpr char16_t kNestedFieldStart = 0xE013, kNestedFieldResult = 0xE014, kNestedFieldEnd = 0xE015;

// A text, or one of these marks. Fields are closed, and each has a result.
struct InstructionPart {
  char16_t mark = 0;
  std::u16string_view text = {};
  bool isResult = false;  // the text belongs to the result of a field
};
std::vector<InstructionPart> PartsOfInstruction(std::u16string_view instruction);

std::u16string WithoutFieldMarks(std::u16string_view text);  // for all that is no such instruction
std::u16string WithResultsOfFields(std::u16string_view instruction);
void KeepNestedFields(TQXTextObj& object, std::u16string_view instruction);
// The object's instruction with its fields. Empty where it has none, and where a host has changed the
// instruction since.
std::u16string InstructionWithFields(const TQXTextObj& object);
// The given instruction of the object for a file of a word processor, with fields where it has some. A field
// that starts programs is a text there, unless a host has made it.
std::u16string WithNestedFields(const TQXTextObj& object, std::u16string instruction);
bool HoldsNestedLink(const TQXTextObj& object);
void ForgetNestedFields(TQXTextObj& object);  // their results stay
// The name of a field that comes from a web page. One that starts programs or fetches other files becomes a
// text.
std::u16string HarmlessFieldName(const std::u16string& name, const std::u16string& source);

}  // namespace vexa
