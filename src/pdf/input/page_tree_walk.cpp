/*
 * Flattens the page tree into a list of pages in document order, each with the attributes it
 * inherits. ReadPages keeps a stack of open levels; each holds a scanner over its kids and its own
 * copy of the attributes, so the walk resumes where it left off and siblings do not affect each
 * other. Resources written directly in a branch, and pages that stand in the tree again, become
 * new objects of the file on the way.
 */
#include "pdf/input/page_tree_walk.h"

#include <algorithm>
#include <unordered_set>

#include "platform/runtime/error.h"

namespace vexa {
namespace {

constexpr RectF kUsualBox{0, 792, 612, 0};

// A box less than one unit wide or high counts as absent, so an inherited one stays in force.
std::optional<RectF> ReadPageBox(const InputPdf& file, const InputValue& value) {
  const std::optional<RectF> box = ReadBox(file, value);
  return box && box->right - box->left >= 1 && box->top - box->bottom >= 1 ? box : std::nullopt;
}

// What a node says itself goes before what it inherits.
void ReadAttributes(const InputPdf& file, const InputDictionary& node, InputPageAttributes& attributes) {
  if (auto box = ReadPageBox(file, node.Find("MediaBox"))) attributes.mediaBox = box;
  if (auto box = ReadPageBox(file, node.Find("CropBox"))) attributes.cropBox = box;
  InputValue rotate = file.Resolve(node.Find("Rotate"));
  // Brought into 0 to 270 in quarter turns: -90 becomes 270, and 100 becomes 90.
  if (rotate.kind == InputValue::Number)
    attributes.rotate = static_cast<int32_t>((rotate.AsInteger() % 360 + 360) % 360 / 90 * 90);
  InputValue resources = node.Find("Resources");
  if (file.IsDictionary(resources)) attributes.resources = resources.text;
}

struct Level {
  InputScanner kids;
  InputPageAttributes attributes;
};

}  // namespace

std::optional<RectF> ReadBox(const InputPdf& file, const InputValue& value) {
  double numbers[4];
  if (!file.ReadNumbers(value, numbers)) return std::nullopt;
  // The corners may come in either order: 612 792 0 0 still gives left 0 and right 612.
  const auto [left, right] = std::minmax(numbers[0], numbers[2]);
  const auto [bottom, top] = std::minmax(numbers[1], numbers[3]);
  return RectF{left, top, right, bottom};
}

std::vector<InputPage> ReadPages(InputPdf& file) {
  std::vector<InputPage> pages;
  std::vector<Level> open;
  std::unordered_set<int32_t> entered;  // damaged trees have loops
  std::unordered_set<int32_t> taken;    // pages, which may stand in several places
  int64_t size = 0;

  // Inherited resources were made a reference one level up, so those that begin with << were
  // written in this very node.
  auto enter = [&](const InputDictionary& node, InputPageAttributes attributes) {
    ReadAttributes(file, node, attributes);
    // A dictionary that many pages inherit is written once.
    if (attributes.resources.starts_with("<<"))
      attributes.resources = file.MakeObject(node.Find("Resources"));
    InputValue kids = file.Resolve(node.Find("Kids"));
    if (kids.kind == InputValue::Array) open.push_back({InputScanner(kids.Inside()), std::move(attributes)});
  };

  InputValue root = InputDictionary(file.Resolve(file.Trailer().Find("Root"))).Find("Pages");
  InputDictionary top(file.Resolve(root));
  if (top.Find("Kids").kind == InputValue::None) throw Error("The file has no pages");
  entered.insert(root.object);
  enter(top, {});

  while (!open.empty()) {
    InputValue kid = open.back().kids.Value();
    if (kid.kind == InputValue::None) {
      open.pop_back();
      continue;
    }
    if (kid.kind == InputValue::Reference && entered.contains(kid.object)) continue;
    InputValue value = file.Resolve(kid);
    if (value.kind != InputValue::Dictionary) throw Error("A page is missing");
    const bool isAgain = taken.contains(kid.object);
    // A page that stands in several places counts once, or a valid file could exceed the limit.
    if (kid.kind == InputValue::Reference && !isAgain) size += std::ssize(value.text);
    if (size > file.Size()) throw Error("Pages of the file lie inside each other");
    InputDictionary node(value);
    if (node.Find("Kids").kind != InputValue::None) {
      if (kid.kind == InputValue::Reference) entered.insert(kid.object);
      enter(node, open.back().attributes);
      continue;
    }
    InputPage page{kid.object, kid.generation, std::move(node), open.back().attributes};
    // The same text gets a further number, so that the repeated page has one of its own in the
    // list.
    if (isAgain) {
      file.MakeObject(value);
      page.number = file.ObjectCount() - 1;
      page.generation = 0;
    } else if (kid.kind == InputValue::Reference) {
      taken.insert(kid.object);
    }
    ReadAttributes(file, page.entries, page.attributes);
    if (!page.attributes.mediaBox) page.attributes.mediaBox = kUsualBox;
    if (page.attributes.resources.empty()) page.attributes.resources = "<< >>";
    pages.push_back(std::move(page));
  }
  // A tree without pages is accepted when its Count does not claim any; otherwise pages were lost.
  if (pages.empty() && file.Resolve(top.Find("Count")).AsInteger() > 0) throw Error("The file has no pages");
  return pages;
}

}  // namespace vexa
