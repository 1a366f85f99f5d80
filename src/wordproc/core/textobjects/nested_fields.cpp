#include "wordproc/core/textobjects/nested_fields.h"

#include <algorithm>

#include "platform/runtime/blanks.h"
#include "platform/runtime/limits.h"
#include "platform/text/unicode.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

constexpr std::u16string_view kInstruction = u"instruction", kItsSource = u"sourceofinstruction";
constexpr std::u16string_view kMarks = u"\uE013\uE014\uE015";

// For the object's list, which has a line for each.
std::u16string InOneLine(std::u16string_view text) {
  std::u16string line(text);
  std::ranges::replace_if(
      line, [](char16_t c) { return c < u' '; }, u' ');
  return line;
}

// In small letters. Signs beyond ASCII are passed over, since writers leave some of them out.
struct FieldStart {
  std::u16string name;
  std::u16string_view rest;
};
FieldStart StartOf(std::u16string_view instruction) {
  constexpr size_t kLongestName = 11;
  const auto endsName = [](char16_t c) {
    return IsBlank(c) || c == u'"' || c == u'\\' || kMarks.find(c) != kMarks.npos;
  };
  std::u16string name;
  for (; !instruction.empty() && name.size() <= kLongestName; instruction.remove_prefix(1)) {
    const char16_t c = instruction[0];
    if (endsName(c) && !name.empty()) break;
    if (!endsName(c) && c <= u'~') name += FoldAscii(c);
  }
  return {std::move(name), instruction};
}

enum class Harm { StartsPrograms, FetchesFilesToo };

// A name alone, as a host may give it to a field of its own, does nothing.
bool Does(Harm harm, std::u16string_view instruction) {
  constexpr std::u16string_view kFields[] = {u"dde",     u"ddeauto",     u"link",    u"import",
                                             u"include", u"includetext", u"database"};
  constexpr size_t kStartingPrograms = 2;
  const auto [name, rest] = StartOf(instruction);
  const auto known = std::ranges::find(kFields, name);
  return known < (harm == Harm::StartsPrograms ? kFields + kStartingPrograms : std::end(kFields)) &&
         !Trim(rest).empty();
}

constexpr std::u16string_view kAsText = u"QUOTE ";

}  // namespace

std::vector<InstructionPart> PartsOfInstruction(std::u16string_view instruction) {
  std::vector<InstructionPart> parts;
  std::vector<bool> hasResult;  // of the open fields
  size_t tooDeep = 0;
  const auto endField = [&] {
    if (!hasResult.back()) parts.push_back({kNestedFieldResult});
    parts.push_back({kNestedFieldEnd});
    hasResult.pop_back();
  };
  for (size_t at = 0; at < instruction.size();) {
    const size_t end = std::min(instruction.find_first_of(kMarks, at), instruction.size());
    const bool isResult = !hasResult.empty() && hasResult.back();
    if (end > at) parts.push_back({.text = instruction.substr(at, end - at), .isResult = isResult});
    if (end == instruction.size()) break;
    const char16_t mark = instruction[end];
    at = end + 1;
    if (mark == kNestedFieldStart && hasResult.size() < kMaxFieldsInFields) {
      hasResult.push_back(false);
      parts.push_back({mark});
    } else if (mark == kNestedFieldStart) {
      ++tooDeep;
    } else if (tooDeep > 0) {
      tooDeep -= mark == kNestedFieldEnd;
    } else if (mark == kNestedFieldEnd && !hasResult.empty()) {
      endField();
    } else if (mark == kNestedFieldResult && !hasResult.empty() && !isResult) {
      hasResult.back() = true;
      parts.push_back({mark});
    }
  }
  while (!hasResult.empty()) endField();
  return parts;
}

std::u16string WithoutFieldMarks(std::u16string_view text) {
  std::u16string plain(text);
  std::erase_if(plain, [](char16_t c) { return kMarks.find(c) != kMarks.npos; });
  return plain;
}

std::u16string WithResultsOfFields(std::u16string_view instruction) {
  std::u16string text;
  int instructions = 0;  // that are open around the place
  for (const InstructionPart& part : PartsOfInstruction(instruction)) {
    instructions += (part.mark == kNestedFieldStart) - (part.mark == kNestedFieldResult);
    if (instructions == 0) text += part.text;
  }
  return text;
}

void KeepNestedFields(TQXTextObj& object, std::u16string_view instruction) {
  if (instruction.find(kNestedFieldStart) == instruction.npos) return;
  object.SetExtraProp(kInstruction, InOneLine(Trim(instruction)));
  object.SetExtraProp(kItsSource, InOneLine(object.StoredSource()));
}

std::u16string InstructionWithFields(const TQXTextObj& object) {
  if (!object.Extra()) return {};
  std::u16string kept = object.GetExtraProp(kInstruction);
  if (object.GetExtraProp(kItsSource) != InOneLine(object.StoredSource())) kept.clear();
  return kept;
}

std::u16string WithNestedFields(const TQXTextObj& object, std::u16string instruction) {
  if (std::u16string kept = InstructionWithFields(object); !kept.empty()) instruction = std::move(kept);
  if (object.IsFromHost()) return instruction;
  // Those of other kinds come from pages and tags alone.
  const bool isField = object.ObjType() == qxobjTextObject || object.ObjType() == qxobjCustom;
  const Harm harm = isField ? Harm::StartsPrograms : Harm::FetchesFilesToo;
  for (size_t at = 0;; ++at) {
    if (Does(harm, std::u16string_view(instruction).substr(at))) instruction.insert(at, kAsText);
    at = instruction.find(kNestedFieldStart, at);
    if (at == instruction.npos) return instruction;
  }
}

bool HoldsNestedLink(const TQXTextObj& object) {
  const std::u16string kept = object.GetExtraProp(kInstruction);
  for (size_t at = 0; (at = kept.find(kNestedFieldStart, at)) != kept.npos; ++at)
    if (StartOf(std::u16string_view(kept).substr(at)).name == u"hyperlink") return true;
  return false;
}

void ForgetNestedFields(TQXTextObj& object) {
  object.SetExtraProp(kInstruction, {});
  object.SetExtraProp(kItsSource, {});
}

std::u16string HarmlessFieldName(const std::u16string& name, const std::u16string& source) {
  return Does(Harm::FetchesFilesToo, name + u' ' + source) ? std::u16string(kAsText).append(name) : name;
}

}  // namespace vexa
