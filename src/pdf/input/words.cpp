/*
 * Gathers the text, font size, colours, alignment and frame of a note or a form field from its
 * dictionary. WordsOfAnnotation decides which annotations count and looks up their entries, partly
 * through the parents of a field and the form; ReadLook then takes size and colour from the
 * operators, and ReadFrame the colours of the box. The form comes from FormOf and may be without
 * entries.
 */
#include "pdf/input/words.h"

#include <algorithm>
#include <array>
#include <span>
#include <vector>

#include "pdf/objects/dictionary_strings.h"
#include "platform/runtime/error.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// PDF counts the bits of "Ff" from 1, so these are its bits 13 and 14.
constexpr int64_t kManyLines = 1 << 12, kPassword = 1 << 13;

// Anything but a string gives an empty one, so callers need not check the kind.
TQXDictionaryString StringOf(const InputValue& value) {
  const auto found = value.kind == InputValue::String ? FindString(value.text, 0) : std::nullopt;
  return found.value_or(TQXDictionaryString{});
}

std::u16string TextOf(const InputValue& value) {
  return StringOf(value).Text();
}

// Of a field, its parents, or the whole form.
InputValue Inherited(const InputPdf& file, const InputDictionary& fileForm, InputDictionary field,
                     std::string_view key) {
  // The nearest value wins. The limit ends a chain of parents that leads back to itself; the form
  // is asked then, too.
  for (int i = 0; i < kMaxPdfReferences; ++i) {
    if (const InputValue value = file.Resolve(field.Find(key)); value.kind != InputValue::None) return value;
    const InputValue parent = file.Resolve(field.Find("Parent"));
    if (parent.kind != InputValue::Dictionary) break;
    field = InputDictionary(parent);
  }
  return file.Resolve(fileForm.Find(key));
}

// A choice may have a code that nobody sees: [[(DE)(Germany)][(FR)(France)]].
std::u16string ShownChoice(const InputPdf& file, const InputDictionary& fileForm,
                           const InputDictionary& field, const std::u16string& value) {
  const InputValue choices = Inherited(file, fileForm, field, "Opt");
  if (choices.kind != InputValue::Array) return value;
  InputScanner scanner(choices.Inside());
  for (InputValue next = scanner.Value(); next.kind != InputValue::None; next = scanner.Value()) {
    const InputValue choice = file.Resolve(next);
    // A choice that is a plain string is its own code, so the value can be returned as it is.
    if (choice.kind != InputValue::Array) continue;
    InputScanner pair(choice.Inside());
    // The order of the two reads matters: the first takes the code, the second the text behind it.
    // "DE" becomes "Germany".
    if (TextOf(file.Resolve(pair.Value())) == value) return TextOf(file.Resolve(pair.Value()));
  }
  return value;
}

// The limits are needed for what ReadColour works out: 1 - 0.8 - 0.5 is -0.3 and must become 0
// before the cast to a byte. A part of 0.2 gives 51.
Colour ColourOfParts(double red, double green, double blue) {
  const auto part = [](double value) {
    return static_cast<uint8_t>(Round(std::clamp(value, 0.0, 1.0) * 255));
  };
  return Rgb(part(red), part(green), part(blue));
}

// [0.5] is grey, [1 0 0] red and [0 1 1 0] too, [] none.
Colour ReadColour(const InputPdf& file, const InputValue& value) {
  std::array<double, 4> parts{};
  // These are references into parts, so they show what ReadNumbers writes there later.
  const auto& [first, second, third, black] = parts;
  if (file.ReadNumbers(value, parts))
    return ColourOfParts(1 - first - black, 1 - second - black, 1 - third - black);
  if (file.ReadNumbers(value, std::span(parts).first(3))) return ColourOfParts(first, second, third);
  return file.ReadNumbers(value, std::span(parts).first(1)) ? ColourOfParts(first, first, first) : kNoColour;
}

// <</MK<</BG[1 1 0.8]/BC[0]>>/BS<</W 0>>>>
void ReadFrame(const InputPdf& file, const InputDictionary& field, InputWords& words) {
  const InputValue look = file.Resolve(field.Find("MK"));
  words.background = ReadColour(file, EntryOf(look, "BG"));
  // Only a width that is given as 0 removes the border. Without a width AsNumber has no value,
  // which differs from 0.0, and the border is read.
  if (file.Resolve(EntryOf(file.Resolve(field.Find("BS")), "W")).AsNumber() != 0.0)
    words.border = ReadColour(file, EntryOf(look, "BC"));
}

// "/Helv 12 Tf 0 0 1 rg"
void ReadLook(const std::string& operators, InputWords& words) {
  constexpr double kLargest = 1000;
  std::vector<double> numbers;
  InputScanner scanner(operators);
  // Counts from the end, beginning with 1, since the operands stand right before their operator.
  // After "0 0 1 rg" part(3) is red and part(1) is blue, which gives blue. There must be at least
  // as many numbers as the index says.
  const auto part = [&](size_t index) { return numbers[numbers.size() - index]; };
  for (InputValue token = scanner.Token(); token.kind != InputValue::None; token = scanner.Token()) {
    if (const std::optional<double> number = token.AsNumber()) {
      numbers.push_back(*number);
      continue;
    }
    // A size of 0 is kept, as it has a meaning of its own. A later operator of the same kind
    // replaces what an earlier one set.
    if (token.IsWord("Tf") && !numbers.empty())
      words.size = static_cast<int32_t>(Round(std::clamp(numbers.back(), 0.0, kLargest)));
    if (token.IsWord("g") && !numbers.empty()) words.colour = ColourOfParts(part(1), part(1), part(1));
    if (token.IsWord("rg") && numbers.size() >= 3) words.colour = ColourOfParts(part(3), part(2), part(1));
    // Whatever is not a number ends the operands, also a name: "/Helv" clears the list before the
    // 12 comes.
    numbers.clear();
  }
}

}  // namespace

InputDictionary FormOf(const InputPdf& file) try {
  const InputDictionary catalog(file.Resolve(file.Trailer().Find("Root")));
  return InputDictionary(file.Resolve(catalog.Find("AcroForm")));
} catch (const Error&) {  // a damaged one; the fields may say enough
  return {};
}

// Nothing comes back for kinds of fields other than text and choice, for passwords, for a choice
// with several values, and where no text is left.
std::optional<InputWords> WordsOfAnnotation(const InputPdf& file, const InputDictionary& fileForm,
                                            const InputDictionary& annotation) {
  const bool isField = file.Resolve(annotation.Find("Subtype")).AsName() == "Widget";
  // Free text has no such flags and counts as having many lines.
  const int64_t flags = isField ? Inherited(file, fileForm, annotation, "Ff").AsInteger() : kManyLines;
  const std::string kind = isField ? Inherited(file, fileForm, annotation, "FT").AsName() : std::string();
  if (isField) {
    if ((kind != "Tx" && kind != "Ch") || (flags & kPassword)) return std::nullopt;
    if (kind == "Ch" && Inherited(file, fileForm, annotation, "V").kind == InputValue::Array)
      return std::nullopt;
  } else if (file.Resolve(annotation.Find("Subtype")).AsName() != "FreeText") {
    return std::nullopt;
  }
  InputWords words{.text = TextOf(isField ? Inherited(file, fileForm, annotation, "V")
                                          : file.Resolve(annotation.Find("Contents")))};
  // Before the test for empty text, so that the test sees what is shown and not the code. The
  // lookup needs the value as it was read.
  if (kind == "Ch") words.text = ShownChoice(file, fileForm, annotation, words.text);
  if (words.text.empty()) return std::nullopt;
  ReadLook(StringOf(Inherited(file, fileForm, annotation, "DA")).bytes, words);
  // A missing "Q" reads as 0, which is left; 7 would become 2.
  words.align =
      static_cast<int32_t>(std::clamp<int64_t>(Inherited(file, fileForm, annotation, "Q").AsInteger(), 0, 2));
  words.multiLine = (flags & kManyLines) != 0;
  if (isField) ReadFrame(file, annotation, words);
  return words;
}

}  // namespace vexa
