#include "pdf/input/page_content.h"

#include <algorithm>
#include <unordered_map>

#include "pdf/objects/filters.h"
#include "pdf/objects/pdf_file.h"
#include "pdf/objects/stream.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

// What all contents together may take once they are decoded, whichever is less: pages can share streams, and
// damaged files do it without end.
constexpr int64_t kMostPerByte = 1000;
constexpr int64_t kDecodedOfAny = 1 << 28, kDecodedPerByte = 50;
constexpr int64_t kMostRepeated = 1 << 24;  // of streams that a page names again
constexpr int64_t kSearchedOfAny = 1 << 26, kSearchedPerByte = 10;
constexpr int64_t kMostOfFilter = 1 << 26;  // that another one decodes
constexpr size_t kCostOfPart = 300;         // as looking a stream up takes as long as decoding so many bytes
constexpr size_t kMostFilters = 16;

std::string FilterNames(const InputPdf& file, const InputDictionary& dictionary) {
  InputValue filter = file.Resolve(dictionary.Find("Filter"));
  InputScanner scanner(filter.kind == InputValue::Array ? filter.Inside() : filter.text);
  std::string names;
  size_t count = 0;
  for (InputValue name = scanner.Value(); name.kind != InputValue::None; name = scanner.Value()) {
    if (++count > kMostFilters) throw Error("The contents of a page have too many filters");
    names += "/" + file.Resolve(name).AsName();
  }
  return names;
}

}  // namespace

InputContentReader::InputContentReader(TQXPDFFile& output, const InputPdf& file)
    : output(output),
      file(file),
      budget(std::min(file.Size() * kMostPerByte, kDecodedOfAny + file.Size() * kDecodedPerByte)),
      searchLeft(kSearchedOfAny + file.Size() * kSearchedPerByte) {}

void InputContentReader::Spend(size_t bytes) {
  budget -= static_cast<int64_t>(bytes);
  if (budget < 0) throw Error("The contents of the pages are too large");
}

std::vector<InputObject> InputContentReader::Streams(const InputPage& page) {
  std::vector<InputObject> streams;
  InputValue contents = page.entries.Find("Contents");
  InputValue array = file.Resolve(contents);
  Spend(array.text.size());
  InputScanner scanner(array.kind == InputValue::Array ? array.Inside() : contents.text);
  for (InputValue part = scanner.Value(); part.kind != InputValue::None; part = scanner.Value()) {
    if (file.ListsObjectsInStreams() && part.kind == InputValue::Reference && !file.Has(part))
      throw Error("The contents of a page are listed in a stream");
    InputObject stream = file.Object(part);
    Spend(kCostOfPart + stream.value.text.size());
    if (stream.isStream && !stream.data.empty()) streams.push_back(stream);
  }
  return streams;
}

// These are made for pictures.
bool InputContentReader::HasPredictor(const InputObject& stream) const {
  InputValue parameters = file.Resolve(EntryOf(stream.value, "DecodeParms"));
  if (parameters.kind == InputValue::Array)
    parameters = file.Resolve(InputScanner(parameters.Inside()).Value());
  return file.Resolve(EntryOf(parameters, "Predictor")).AsInteger() > 1;
}

// What the last filter unfolds is never there as a whole.
void InputContentReader::Decode(const InputObject& stream, std::string_view data, const TakePiece& take) {
  if (HasPredictor(stream)) throw Error("The contents of a page have a predictor");
  Spend(data.size());
  const auto spend = [&](std::string_view piece) {
    Spend(piece.size());
    take(piece);
  };
  std::string filters = FilterNames(file, InputDictionary(stream.value));
  if (filters.find("/LZW") != std::string::npos) throw Error("LZWDecode is not supported!");
  const size_t last = filters.rfind('/');
  const bool inflates =
      last != filters.npos && (filters.substr(last) == "/FlateDecode" || filters.substr(last) == "/Fl");
  if (inflates) filters.resize(last);
  if (filters.empty()) return inflates ? InflateInput(data, spend) : spend(data);

  TQXPDFStream decoder(&output, 'I');
  decoder.FContents = data;
  decoder.FFilters = filters;
  Spend(static_cast<size_t>(decoder.DecodeInputFilters(std::min(budget, kMostOfFilter))));
  inflates ? InflateInput(decoder.FContents, spend) : take(decoder.FContents);
}

// Contents that are copied as they are stored need not be decoded, but readers must be able to.
void InputContentReader::Check(const InputPage& page) {
  constexpr size_t kStart = 1024;
  for (const InputObject& stream : Streams(page)) {
    if (!checked.insert(stream.number).second) continue;
    std::string filters = FilterNames(file, InputDictionary(stream.value));
    if (filters.starts_with("/LZW")) {
      // The first code, of nine bits, clears the table.
      if (stream.data.size() < 2 || stream.data[0] != '\x80' || (stream.data[1] & 0x80))
        throw Error("The contents of a page are damaged");
    } else if (filters.find("/LZW") == std::string::npos && !HasPredictor(stream)) {
      Decode(stream, stream.data.substr(0, kStart), [](std::string_view) {});
    }
  }
}

void InputContentReader::Decode(const InputPage& page, const TakePiece& take) {
  std::unordered_map<int32_t, int64_t> spent;  // by object number
  for (const InputObject& stream : Streams(page)) {
    const auto known = spent.find(stream.number);
    if (known != spent.end()) repeated += known->second;
    if (repeated > kMostRepeated) throw Error("A page repeats its contents too often");
    const int64_t before = budget;
    Decode(stream, stream.data, take);
    spent[stream.number] = before - budget;
    take("\n");
  }
}

std::string InputContentReader::Decoded(const InputPage& page, int64_t limit) {
  std::string content;
  Decode(page, [&](std::string_view piece) {
    if (std::ssize(content) + std::ssize(piece) > limit) throw Error("The contents of a page are too large");
    content += piece;
  });
  return content;
}

bool InputContentReader::ShowsText(const InputPage& page) try {
  constexpr int64_t kInvisible = 3;
  const std::string content = Decoded(page, std::min(searchLeft, kMostOfOnePage));
  searchLeft -= std::ssize(content);
  InputScanner scanner(content);
  std::vector<bool> hidesLetters{false};  // on each level of saved states
  InputValue last;
  for (InputValue token = scanner.Value(); token.kind != InputValue::None; token = scanner.Value()) {
    if (token.IsWord("q")) hidesLetters.push_back(hidesLetters.back());
    if (token.IsWord("Q") && hidesLetters.size() > 1) hidesLetters.pop_back();
    if (token.IsWord("Tr")) hidesLetters.back() = last.AsInteger() == kInvisible;
    const bool isText = token.IsWord("Tj") || token.IsWord("TJ") || token.IsWord("'") || token.IsWord("\"");
    if (isText && !hidesLetters.back()) return true;
    last = token;
  }
  return false;
} catch (const Error&) {
  return true;  // what cannot be read here may be seen elsewhere
}

const InputContent& InputContentReader::Stored(const InputPage& page) {
  std::vector<InputObject> streams = Streams(page);
  std::vector<int32_t> numbers;
  for (const InputObject& stream : streams) numbers.push_back(stream.number);
  const auto [place, isNew] = stored.try_emplace(std::move(numbers));
  InputContent& content = place->second;
  if (!isNew) return content;
  if (streams.size() == 1) {
    Check(page);
    InputDictionary dictionary(streams.front().value);
    content.stored = streams.front().data;
    content.filter = dictionary.Find("Filter").text;
    content.parameters = dictionary.Find("DecodeParms").text;
  } else if (!streams.empty()) {
    ZCompressor joined;
    Decode(page, [&](std::string_view piece) { joined.Add(piece); });
    content.joined = joined.Finish();
    content.filter = "/FlateDecode";
  }
  return content;
}

}  // namespace vexa
