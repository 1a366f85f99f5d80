#include "pdf/input/words.h"

#include <algorithm>
#include <array>
#include <vector>

#include "pdf/objects/dictionary_strings.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr int64_t kManyLines = 1 << 12, kPassword = 1 << 13;

TQXDictionaryString StringOf(const InputValue& value) {
  const auto found = value.kind == InputValue::String ? FindString(value.text, 0) : std::nullopt;
  return found.value_or(TQXDictionaryString{});
}

std::u16string TextOf(const InputValue& value) {
  return StringOf(value).Text();
}

// Of a field, its parents, or the whole form.
InputValue Inherited(const InputPdf& file, InputDictionary field, std::string_view key) {
  constexpr int kMostParents = 20;
  for (int i = 0; i < kMostParents; ++i) {
    if (const InputValue value = file.Resolve(field.Find(key)); value.kind != InputValue::None) return value;
    const InputValue parent = file.Resolve(field.Find("Parent"));
    if (parent.kind != InputValue::Dictionary) break;
    field = InputDictionary(parent);
  }
  const InputDictionary catalog(file.Resolve(file.Trailer().Find("Root")));
  return file.Resolve(EntryOf(file.Resolve(catalog.Find("AcroForm")), key));
}

// A choice may have a code that nobody sees: [[(DE)(Germany)][(FR)(France)]].
std::u16string ShownChoice(const InputPdf& file, const InputDictionary& field, const std::u16string& value) {
  const InputValue choices = Inherited(file, field, "Opt");
  if (choices.kind != InputValue::Array) return value;
  InputScanner scanner(choices.Inside());
  for (InputValue next = scanner.Value(); next.kind != InputValue::None; next = scanner.Value()) {
    const InputValue choice = file.Resolve(next);
    if (choice.kind != InputValue::Array) continue;
    InputScanner pair(choice.Inside());
    if (TextOf(file.Resolve(pair.Value())) == value) return TextOf(file.Resolve(pair.Value()));
  }
  return value;
}

// "/Helv 12 Tf 0 0 1 rg"
void ReadLook(const std::string& operators, InputWords& words) {
  constexpr double kLargest = 1000;
  std::vector<double> numbers;
  InputScanner scanner(operators);
  const auto part = [&](size_t index) {
    return static_cast<uint8_t>(Round(std::clamp(numbers[numbers.size() - index], 0.0, 1.0) * 255));
  };
  for (InputValue token = scanner.Token(); token.kind != InputValue::None; token = scanner.Token()) {
    if (const std::optional<double> number = token.AsNumber()) {
      numbers.push_back(*number);
      continue;
    }
    if (token.IsWord("Tf") && !numbers.empty())
      words.size = static_cast<int32_t>(Round(std::clamp(numbers.back(), 0.0, kLargest)));
    if (token.IsWord("g") && !numbers.empty()) words.colour = Rgb(part(1), part(1), part(1));
    if (token.IsWord("rg") && numbers.size() >= 3) words.colour = Rgb(part(3), part(2), part(1));
    numbers.clear();
  }
}

}  // namespace

std::optional<InputWords> WordsOfAnnotation(const InputPdf& file, const InputDictionary& annotation) {
  const bool isField = file.Resolve(annotation.Find("Subtype")).AsName() == "Widget";
  const int64_t flags = isField ? Inherited(file, annotation, "Ff").AsInteger() : kManyLines;
  const std::string kind = isField ? Inherited(file, annotation, "FT").AsName() : std::string();
  if (isField) {
    if ((kind != "Tx" && kind != "Ch") || (flags & kPassword)) return std::nullopt;
    if (kind == "Ch" && Inherited(file, annotation, "V").kind == InputValue::Array) return std::nullopt;
  } else if (file.Resolve(annotation.Find("Subtype")).AsName() != "FreeText") {
    return std::nullopt;
  }
  InputWords words{
      .text = TextOf(isField ? Inherited(file, annotation, "V") : file.Resolve(annotation.Find("Contents")))};
  if (kind == "Ch") words.text = ShownChoice(file, annotation, words.text);
  if (words.text.empty()) return std::nullopt;
  ReadLook(StringOf(Inherited(file, annotation, "DA")).bytes, words);
  words.align = static_cast<int32_t>(std::clamp<int64_t>(Inherited(file, annotation, "Q").AsInteger(), 0, 2));
  words.multiLine = (flags & kManyLines) != 0;
  return words;
}

}  // namespace vexa
