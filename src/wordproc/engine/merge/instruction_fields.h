// Merge fields within the instruction of another field, as word processors write them:
//
//   HYPERLINK "https://shop.example/my?id={MERGEFIELD Id}"
//   ={MERGEFIELD Price}*1.19
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "wordproc/core/fwd.h"

namespace vexa {

struct AnswerForField {
  bool isAsked = true;                 // else it keeps what it has
  std::optional<std::u16string> text;  // nothing when nobody knows it
};
using AskForField = std::function<AnswerForField(const std::u16string& name)>;

// A link or formula with merge fields in its instruction.
bool HasFieldsToFill(const TQXTextObj* object);

struct FilledInstruction {
  std::u16string whole, text;  // with its fields, and with their results alone
  bool isComplete = true;      // each field has an answer
};
// Asking may delete the object.
FilledInstruction AskForInstruction(const TQXTextObj& object, const AskForField& ask);
// Where an answer is missing, a link leads nowhere rather than to what is another letter's.
void PutInstruction(TQXTextObj& object, const FilledInstruction& filled);

}  // namespace vexa
