/*
 * Builds the instruction of a field from its name and stored source, with quotes around a single
 * argument of several words.
 */
#include "wordproc/core/io/written_fields.h"

#include "wordproc/core/basics/known_fields.h"

namespace vexa {

std::u16string InstructionOfField(const TQXTextObj& field) {
  const std::u16string &name = field.Name(), &source = field.StoredSource();
  if (source.empty()) return name;
  // A source that already has quotes or backslashes goes out unchanged.
  const bool isOneArgument = !field.IsFromHost() && HasTrait(name, FieldTrait::OneArgument) &&
                             source.find_first_of(u"\"\\") == source.npos;
  return name + u' ' + (isOneArgument && source.find(u' ') != source.npos ? u'"' + source + u'"' : source);
}

}  // namespace vexa
