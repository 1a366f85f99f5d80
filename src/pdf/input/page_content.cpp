#include "pdf/input/page_content.h"

#include "pdf/device/pdf_device.h"
#include "pdf/objects/filters.h"
#include "pdf/objects/stream.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

// What all contents together may take once they are decoded: pages can share streams, and damaged files do it
// without end.
constexpr int64_t kDecodedPerByte = 1000;

std::string FilterNames(const InputPdf& file, const InputDictionary& dictionary) {
  InputValue filter = file.Resolve(dictionary.Find("Filter"));
  InputScanner scanner(filter.kind == InputValue::Array ? filter.Inside() : filter.text);
  std::string names;
  for (InputValue name = scanner.Value(); name.kind != InputValue::None; name = scanner.Value())
    names += "/" + file.Resolve(name).AsName();
  return names;
}

}  // namespace

InputContentReader::InputContentReader(TQXPDFDevice& device, const InputPdf& file)
    : device(device), file(file), budget(file.Size() * kDecodedPerByte) {}

std::vector<InputObject> InputContentReader::Streams(const InputPage& page) const {
  std::vector<InputObject> streams;
  InputValue contents = page.entries.Find("Contents");
  InputValue array = file.Resolve(contents);
  InputScanner scanner(array.kind == InputValue::Array ? array.Inside() : contents.text);
  for (InputValue part = scanner.Value(); part.kind != InputValue::None; part = scanner.Value()) {
    InputObject stream = file.Object(part);
    if (stream.isStream && !stream.data.empty()) streams.push_back(stream);
  }
  return streams;
}

std::string InputContentReader::Decode(const InputObject& stream) {
  InputDictionary dictionary(stream.value);
  TQXPDFStream decoder(&device, 'I');
  decoder.FContents = stream.data;
  decoder.FFilters = FilterNames(file, dictionary);
  if (decoder.FFilters.find("/LZW") != std::string::npos) throw Error("LZWDecode is not supported!");
  decoder.DecodeInputFilters();
  budget -= std::ssize(decoder.FContents);
  if (budget < 0) throw Error("The contents of the pages are too large");
  return std::move(decoder.FContents);
}

std::string InputContentReader::Decoded(const InputPage& page) {
  std::string content;
  for (const InputObject& stream : Streams(page)) content += Decode(stream) + "\n";
  return content;
}

InputContent InputContentReader::Stored(const InputPage& page) {
  std::vector<InputObject> streams = Streams(page);
  InputContent content;
  if (streams.size() == 1) {
    InputDictionary dictionary(streams.front().value);
    content.stored = streams.front().data;
    content.filter = dictionary.Find("Filter").text;
    content.parameters = dictionary.Find("DecodeParms").text;
  } else if (!streams.empty()) {
    content.joined = ZCompress(Decoded(page), 2);
    content.filter = "/FlateDecode";
  }
  return content;
}

}  // namespace vexa
