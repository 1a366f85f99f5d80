/*
 * Gathers the content streams of a page and hands them on in one of two forms: decoded, or as they
 * are to be stored. Streams is the common start; Decode runs the filters and charges what they
 * yield to the allowance of the file. Stored keeps a single stream as it is after Check has tried
 * its beginning, and decodes and joins several into a new one. Its results are kept by stream
 * numbers, so pages that share their streams share the work.
 */
#include "pdf/input/page_content.h"

#include "pdf/objects/filters.h"
#include "pdf/objects/pdf_file.h"
#include "pdf/objects/stream.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

std::string FilterNames(const InputPdf& file, const InputDictionary& dictionary) {
  InputValue filter = file.Resolve(dictionary.Find("Filter"));
  InputScanner scanner(filter.kind == InputValue::Array ? filter.Inside() : filter.text);
  std::string names;
  for (InputValue name = scanner.Value(); name.kind != InputValue::None; name = scanner.Value())
    names += "/" + file.Resolve(name).AsName();
  return names;
}

}  // namespace

std::vector<InputObject> InputContentReader::Streams(const InputPage& page) {
  std::vector<InputObject> streams;
  InputValue contents = page.entries.Find("Contents");
  InputValue array = file.Resolve(contents);
  // A lone stream is given by reference, and what that leads to is a dictionary and no array; then
  // the reference itself is scanned and yields one part.
  InputScanner scanner(array.kind == InputValue::Array ? array.Inside() : contents.text);
  for (InputValue part = scanner.Value(); part.kind != InputValue::None; part = scanner.Value()) {
    // Such an object may exist in a list that was not read, so leaving it out would silently lose
    // part of the page. Without such lists a missing stream just counts as empty.
    if (file.ListsObjectsInStreams() && part.kind == InputValue::Reference && !file.Has(part))
      throw Error("The contents of a page are listed in a stream");
    InputObject stream = file.Object(part);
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
  const auto count = [&](std::string_view piece) {
    file.Unfolds().Take(piece.size());
    take(piece);
  };
  std::string filters = FilterNames(file, InputDictionary(stream.value));
  if (filters.find("/LZW") != std::string::npos) throw Error("LZWDecode is not supported!");
  // A Flate filter at the end is taken off the list and run by InflateInput in pieces. Of
  // /ASCII85Decode/FlateDecode the decoder gets /ASCII85Decode.
  const size_t last = filters.rfind('/');
  const bool inflates =
      last != filters.npos && (filters.substr(last) == "/FlateDecode" || filters.substr(last) == "/Fl");
  if (inflates) filters.resize(last);
  if (filters.empty()) return inflates ? InflateInput(data, count) : count(data);

  TQXPDFStream decoder(&output, 'I');
  decoder.FContents = data;
  decoder.FFilters = filters;
  decoder.DecodeInputFilters(file.Unfolds());
  inflates ? InflateInput(decoder.FContents, count) : take(decoder.FContents);
}

// Contents that are copied as they are stored need not be decoded, but readers must be able to.
void InputContentReader::Check(const InputPage& page) {
  constexpr size_t kStart = 1024;
  for (const InputObject& stream : Streams(page)) {
    if (!checked.insert(stream.number).second) continue;
    std::string filters = FilterNames(file, InputDictionary(stream.value));
    // The clearing code 256 is 1 0000 0000 in nine bits: a first byte of 0x80 and a zero as the
    // top bit of the second.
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
  for (const InputObject& stream : Streams(page)) {
    Decode(stream, stream.data, take);
    // Keeps the last word of one stream from running into the first of the next.
    take("\n");
  }
}

std::string InputContentReader::Decoded(const InputPage& page) {
  std::string content;
  Decode(page, [&](std::string_view piece) { content += piece; });
  return content;
}

bool InputContentReader::ShowsText(const InputPage& page) try {
  constexpr int64_t kInvisible = 3;
  const std::string content = Decoded(page);
  InputScanner scanner(content);
  // Never empty, since a Q without its q is ignored, so back() is valid throughout.
  std::vector<bool> hidesLetters{false};  // on each level of saved states
  InputValue last;
  for (InputValue token = scanner.Value(); token.kind != InputValue::None; token = scanner.Value()) {
    if (token.IsWord("q")) hidesLetters.push_back(hidesLetters.back());
    if (token.IsWord("Q") && hidesLetters.size() > 1) hidesLetters.pop_back();
    // The operand stands before its operator, so it is the token of the round before: 3 Tr hides
    // letters until the next Tr or the Q that ends the level.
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
  // References into a std::map stay valid when entries are added, so an answer given earlier
  // survives later calls.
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
    // One dictionary cannot describe parts with different filters, so they are decoded and
    // compressed anew together.
    ZCompressor joined;
    Decode(page, [&](std::string_view piece) { joined.Add(piece); });
    content.joined = joined.Finish();
    content.filter = "/FlateDecode";
  }
  return content;
}

}  // namespace vexa
