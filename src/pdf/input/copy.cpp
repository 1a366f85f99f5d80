#include "pdf/input/copy.h"

#include "pdf/objects/pdf_file.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {

void InputCopy::FindReferences(std::string_view text) {
  seen.resize(static_cast<size_t>(file.ObjectCount()));
  InputScanner scanner(text);
  for (InputValue token = scanner.Token(); token.kind != InputValue::None; token = scanner.Token()) {
    if (!file.Has(token) || seen[static_cast<size_t>(token.object)]) continue;
    seen[static_cast<size_t>(token.object)] = true;
    waiting.push_back(token);
  }
}

void InputCopy::Take(std::string_view text) {
  FindReferences(text);
  while (!waiting.empty()) {
    InputObject object = file.Object(waiting.back());
    waiting.pop_back();
    // Pages have a place in the new tree, or none at all. The old tree would bring everything along.
    std::string type = file.Resolve(InputDictionary(object.value).Find("Type")).AsName();
    if (object.value.kind == InputValue::None || type == "Page" || type == "Pages") continue;
    size += std::ssize(object.value.text) + std::ssize(object.data);
    if (size > file.Size()) throw Error("Objects of the file lie inside each other");
    FindReferences(object.value.text);
    objects.push_back(object);
  }
}

void InputCopy::Write(TQXPDFFile& output) const {
  for (const InputObject& object : objects) {
    output.XRef().at(static_cast<size_t>(object.number)) = {
        XRefEntry::InUse, static_cast<uint16_t>(object.generation), output.OutputPosition()};
    output.RawWriteLN(IntToStr(object.number) + " " + IntToStr(object.generation) + " obj");
    if (object.isStream) {
      output.RawWrite("<<" + InputDictionary(object.value).TextWithout({"Length"}));
      output.RawWrite("/Length " + IntToStr(std::ssize(object.data)) + ">>\r\nstream\r\n");
      output.RawWrite(object.data);
      output.RawWriteLN("\r\nendstream");
    } else {
      output.RawWriteLN(object.value.text);
    }
    output.RawWriteLN("endobj");
  }
}

}  // namespace vexa
