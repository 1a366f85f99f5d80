#include "pdf/input/copy.h"

#include <algorithm>
#include <utility>

#include "pdf/input/actions.h"
#include "pdf/input/text_changes.h"
#include "pdf/objects/pdf_file.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {

std::string InputCopy::TextFor(std::string_view objectsOfFile) const {
  const std::string text = places.TextWithPlaces(TextWithoutActions(objectsOfFile));
  std::vector<TextChange> changes;
  InputScanner scanner(text);
  for (InputValue token = scanner.Token(); token.kind != InputValue::None; token = scanner.Token())
    if (token.kind == InputValue::Reference && !file.Lists(token)) {
      const auto start = static_cast<size_t>(token.text.data() - text.data());
      changes.push_back({start, start + token.text.size(), "null"});
    }
  return WithChanges(text, std::move(changes));
}

void InputCopy::FindReferences(std::string_view text) {
  seen.resize(static_cast<size_t>(file.ObjectCount()));
  InputScanner scanner(text);
  for (InputValue token = scanner.Token(); token.kind != InputValue::None; token = scanner.Token()) {
    if (!file.Has(token) || seen[static_cast<size_t>(token.object)]) continue;
    seen[static_cast<size_t>(token.object)] = true;
    waiting.push_back({InputValue::Reference, {}, token.object, token.generation});
  }
}

void InputCopy::Take(std::string_view text) {
  FindReferences(text);
  while (!waiting.empty()) {
    InputObject object = file.Object(waiting.back());
    waiting.pop_back();
    const InputDictionary dictionary(object.value);
    const auto kind = [&](std::string_view key) { return file.Resolve(dictionary.Find(key)).AsName(); };
    // Pages have a place in the new tree, or none at all. The old tree would bring everything along.
    const std::string type = kind("Type");
    if (object.value.kind == InputValue::None || type == "Page" || type == "Pages") continue;
    // A signature vouches for the bytes of its own file. Here its field is one that nobody has signed.
    if (dictionary.Find("ByteRange").kind != InputValue::None) continue;
    // A program for the printer, which screens don't show, and data that lie in another file leave nothing to
    // draw.
    if (object.isStream && (kind("Subtype") == "PS" || kind("Subtype2") == "PS" ||
                            dictionary.Find("F").kind != InputValue::None)) {
      object.value = InputScanner("<</Type/XObject/Subtype/Form/BBox[0 0 0 0]>>").Value();
      object.data = {};
    }
    size += std::ssize(object.value.text) + std::ssize(object.data);
    if (size > file.Size()) throw Error("Objects of the file lie inside each other");
    FindReferences(TextFor(object.value.text));
    objects.push_back(object);
  }
}

void InputCopy::GiveResources(std::string_view form, std::string_view ofPage) {
  const InputObject object = file.Object(InputScanner(form).Value());
  if (EntryOf(object.value, "Resources").kind == InputValue::None) givenResources[object.number] = ofPage;
}

void InputCopy::GiveAppearance(int32_t annotation, std::string form) {
  if (!form.empty()) givenAppearances[annotation] = std::move(form);
}

bool InputCopy::NamesFonts() const {
  return std::ranges::any_of(objects, [&](const InputObject& object) {
    const InputDictionary font(object.value);
    const std::string kind = file.Resolve(font.Find("Subtype")).AsName();
    if (file.Resolve(font.Find("Type")).AsName() != "Font" || kind == "Type0" || kind == "Type3")
      return false;
    const InputDictionary descriptor(file.Resolve(font.Find("FontDescriptor")));
    return std::ranges::none_of(std::initializer_list<std::string_view>{"FontFile", "FontFile2", "FontFile3"},
                                [&](auto key) { return descriptor.Find(key).kind != InputValue::None; });
  });
}

bool InputCopy::HasSoftMasks() const {
  return std::ranges::any_of(objects, [&](const InputObject& object) {
    const InputValue mask = file.Resolve(InputDictionary(object.value).Find("SMask"));
    return mask.kind != InputValue::None && mask.AsName() != "None";
  });
}

bool InputCopy::HasForms() const {
  return std::ranges::any_of(objects, [&](const InputObject& object) {
    return object.isStream && file.Resolve(InputDictionary(object.value).Find("Subtype")).AsName() == "Form";
  });
}

bool InputCopy::HidesByShownLayers() const {
  return std::ranges::any_of(objects, [&](const InputObject& object) {
    const InputDictionary rule(object.value);
    return file.Resolve(rule.Find("Type")).AsName() == "OCMD" &&
           (file.Resolve(rule.Find("P")).AsName().ends_with("Off") ||
            rule.Find("VE").kind != InputValue::None);
  });
}

void InputCopy::Write(TQXPDFFile& output) const {
  for (const InputObject& object : objects) {
    output.XRef().at(static_cast<size_t>(object.number)) = {
        XRefEntry::InUse, static_cast<uint16_t>(object.generation), output.OutputPosition()};
    output.RawWriteLN(IntToStr(object.number) + " " + IntToStr(object.generation) + " obj");
    if (object.isStream) {
      // Some readers take a stream for a dictionary.
      const std::string text = TextFor(object.value.text);
      output.RawWrite("<<" + InputDictionary(InputScanner(text).Value()).TextWithout({"Length"}));
      if (const auto given = givenResources.find(object.number); given != givenResources.end())
        output.RawWrite("/Resources " + std::string(given->second) + "\n");
      output.RawWrite("/Length " + IntToStr(std::ssize(object.data)) + ">>\r\nstream\r\n");
      output.RawWrite(object.data);
      output.RawWriteLN("\r\nendstream");
    } else if (const auto given = givenAppearances.find(object.number); given != givenAppearances.end()) {
      const std::string text = TextFor(object.value.text);
      output.RawWriteLN("<<" + InputDictionary(InputScanner(text).Value()).TextWithout({"AP"}) + "/AP<</N " +
                        given->second + ">>>>");
    } else {
      output.RawWriteLN(TextFor(object.value.text));
    }
    output.RawWriteLN("endobj");
  }
}

}  // namespace vexa
