#include "pdf/input/appearances.h"

#include <algorithm>
#include <numbers>
#include <optional>

#include "platform/runtime/error.h"

namespace vexa {
namespace {

constexpr double kLargestPage = 14'400;  // points
constexpr int64_t kHidden = 1 << 1, kPrinted = 1 << 2, kStaysUpright = 1 << 4;

// The smallest box around what the matrix makes of a box.
RectF Turned(const RectF& box, const Matrix& matrix) {
  const PointF corners[] = {matrix.Map(box.left, box.bottom), matrix.Map(box.right, box.bottom),
                            matrix.Map(box.left, box.top), matrix.Map(box.right, box.top)};
  const auto [left, right] = std::ranges::minmax(corners, {}, &PointF::x);
  const auto [bottom, top] = std::ranges::minmax(corners, {}, &PointF::y);
  return {left.x, top.y, right.x, bottom.y};
}

// Links show nothing, and neither do fields without a value.
bool NeedsDrawing(std::string_view kind) {
  return kind != "Popup" && kind != "Link" && kind != "Widget";
}

std::optional<InputAppearance> PrintedAppearance(const InputPdf& file, const InputDictionary& fileForm,
                                                 const InputDictionary& annotation, int32_t pageRotation,
                                                 bool& isWhole) {
  const int64_t flags = file.Resolve(annotation.Find("F")).AsInteger();
  if ((flags & kHidden) || !(flags & kPrinted)) return {};
  const std::string kind = file.Resolve(annotation.Find("Subtype")).AsName();
  if (kind == "Popup") return {};
  InputValue form = EntryOf(file.Resolve(annotation.Find("AP")), "N");
  if (!file.Object(form).isStream)  // check boxes have a form for each of their states
    form = EntryOf(file.Resolve(form), file.Resolve(annotation.Find("AS")).AsName());
  const InputObject object = file.Object(form);
  const bool isDrawn = file.IsDictionary(annotation.Find("AP"));
  // Programs that fill in forms often leave the drawings of the empty fields, and ask readers for new ones.
  // Words are drawn upright, so that turned fields keep theirs.
  const bool isTurned = file.Resolve(EntryOf(file.Resolve(annotation.Find("MK")), "R")).AsInteger() != 0;
  const bool isOld = file.Resolve(fileForm.Find("NeedAppearances")).IsWord("true") && !isTurned;
  if (!isDrawn || (kind == "Widget" && (isOld || !object.isStream))) {
    const std::optional<InputWords> words = WordsOfAnnotation(file, fileForm, annotation);
    const std::optional<RectF> place = ReadBox(file, annotation.Find("Rect"));
    if (words && place)
      return InputAppearance{.place = Matrix::Translation(place->left, place->bottom),
                             .layer = annotation.Find("OC").text,
                             .words = words,
                             .width = std::min(place->right - place->left, kLargestPage),
                             .height = std::min(place->top - place->bottom, kLargestPage)};
    if (!isDrawn && NeedsDrawing(kind)) isWhole = false;
  }
  const std::optional<RectF> place = ReadBox(file, annotation.Find("Rect"));
  const std::optional<RectF> box = ReadBox(file, EntryOf(object.value, "BBox"));
  if (!object.isStream || !place || !box) return {};

  double numbers[6];
  Matrix own;
  if (file.ReadNumbers(EntryOf(object.value, "Matrix"), numbers))
    own = {numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5]};
  const RectF shown = Turned(*box, own);
  const auto stretch = [](double from, double to) { return from > 0 ? to / from : 1; };
  Matrix matrix = Matrix::Translation(-shown.left, -shown.bottom)
                      .Then(Matrix::Scale(stretch(shown.right - shown.left, place->right - place->left),
                                          stretch(shown.top - shown.bottom, place->top - place->bottom)))
                      .Then(Matrix::Translation(place->left, place->bottom));
  if (flags & kStaysUpright) {  // about its upper left corner
    const double angle = pageRotation * std::numbers::pi / 180;
    matrix = matrix.Then(Matrix::Translation(-place->left, -place->top))
                 .Then({std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0})
                 .Then(Matrix::Translation(place->left, place->top));
  }
  return InputAppearance{std::string(form.text), matrix, annotation.Find("OC").text};
}

}  // namespace

std::vector<InputAppearance> PrintedAppearances(const InputPdf& file, const InputDictionary& fileForm,
                                                const InputPage& page, bool& isWhole) {
  std::vector<InputAppearance> appearances;
  const InputValue annotations = file.Resolve(page.entries.Find("Annots"));
  if (annotations.kind != InputValue::Array) return appearances;
  InputScanner scanner(annotations.Inside());
  for (InputValue next = scanner.Value(); next.kind != InputValue::None; next = scanner.Value()) try {
      const InputDictionary annotation(file.Resolve(next));
      if (auto appearance = PrintedAppearance(file, fileForm, annotation, page.attributes.rotate, isWhole)) {
        appearance->annotation = next.object;
        appearances.push_back(*appearance);
      }
    } catch (const Error&) {  // a damaged one; the page is there without it
    }
  return appearances;
}

}  // namespace vexa
