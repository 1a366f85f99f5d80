// %PDF-1.4
// 1 0 obj ... endobj
// xref
// 0 3                     the first number of a group and how many follow
// 0000000000 65535 f      free
// 0000000015 00000 n      in use: offset and generation
// 0000000120 00000 n
// trailer << /Size 3 /Root 1 0 R /Prev (offset of an older table) >>
// startxref
// (offset of "xref")
// %%EOF
//
// A file that was changed has several tables; what a newer one says of an object holds.
#include <algorithm>
#include <unordered_set>

#include "pdf/input/input_pdf.h"
#include "platform/runtime/error.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr std::string_view kHeader = "%PDF-";
constexpr std::string_view kEndOfStream = "endstream";
constexpr size_t kHeaderWithin = 1024;  // mail programs and servers may put something in front

// Scans up to the word trailer and one value further, so the length includes the trailer
// dictionary. Running out of tokens ends the search too.
int64_t LengthOfSection(std::string_view fromThere) {
  InputScanner scanner(fromThere);
  for (InputValue token = scanner.Token(); token.kind != InputValue::None && !token.IsWord("trailer");)
    token = scanner.Token();
  scanner.Value();
  return static_cast<int64_t>(scanner.Position());
}

}  // namespace

InputPdf::InputPdf(std::string source)
    : content(std::move(source)), bytes(content), unfolding(content.size()) {
  // Offsets in the tables count from the header, so whatever stands before it is cut from the
  // view, while content keeps it. With 20 bytes in front, offset 15 means byte 35 of content.
  size_t header = bytes.substr(0, kHeaderWithin).find(kHeader);
  if (header != bytes.npos) bytes.remove_prefix(header);
  const size_t start = bytes.rfind("startxref");
  if (start == bytes.npos || bytes.find("%%EOF") == bytes.npos) throw Error("Invalid File");
  // Readers repair such a file and show it; without its last change it would say something else.
  if (bytes.find(" obj", start) != bytes.npos) throw Error("The last change of the file is cut off");
  ReadSections(InputScanner(bytes, start + std::string_view("startxref").size()).Token().AsInteger());
  if (trailer.Find("Encrypt").kind != InputValue::None) throw Error("The file is encrypted");
}

std::string_view InputPdf::Version() const {
  std::string_view version = bytes.starts_with(kHeader) ? bytes.substr(kHeader.size(), 3) : "";
  bool sound = version.size() == 3 && (version[0] == '1' || version[0] == '2') && version[1] == '.' &&
               version[2] >= '0' && version[2] <= '9';
  return sound ? version : "";
}

// Walks from the newest section to older ones by Prev. An offset that was read before ends the
// walk, as does one that is not positive. Sections at different offsets could still overlap and be
// read over and over, so their lengths together may not exceed the file.
void InputPdf::ReadSections(int64_t offset) {
  std::unordered_set<int64_t> read;
  int64_t size = 0;
  while (offset > 0 && read.insert(offset).second) {
    InputDictionary section = ReadSection(offset);
    size += LengthOfSection(bytes.substr(static_cast<size_t>(offset)));
    if (size > Size()) throw Error("Tables of the file lie inside each other");
    offset = section.Find("Prev").AsInteger();
    // Noted but not followed: objects listed there stay unknown to places, and the flag lets a
    // caller tell that case from an object that does not exist.
    listsObjectsInStreams |= section.Find("XRefStm").kind != InputValue::None;
    // The newest trailer is the one that counts. It is moved away last, after Prev and XRefStm
    // were looked up in it.
    if (read.size() == 1) trailer = std::move(section);
  }
}

InputDictionary InputPdf::ReadSection(int64_t offset) {
  if (offset >= Size()) throw Error("xref not found");
  InputScanner scanner(bytes, static_cast<size_t>(offset));
  InputValue start = scanner.Token();
  if (start.kind == InputValue::Number) throw Error("The list of its objects is compressed");
  if (!start.IsWord("xref")) throw Error("xref not found");
  while (true) {
    InputValue first = scanner.Token();
    if (first.IsWord("trailer")) return InputDictionary(scanner.Value());
    InputValue count = scanner.Token();
    if (first.kind != InputValue::Number || count.kind != InputValue::Number)
      throw Error("trailer not found");
    ReadEntries(scanner, first.AsInteger(), count.AsInteger());
  }
}

// Takes three tokens for each entry. The range test subtracts first from the size, which cannot go
// below zero once first has passed its own test; adding two numbers from the file could overflow.
void InputPdf::ReadEntries(InputScanner& scanner, int64_t first, int64_t count) {
  // Every object takes some bytes, so numbers beyond the size of the file are made up.
  if (first < 0 || count < 0 || first > Size() || count > Size() - first) throw Error("Invalid File");
  for (int64_t number = first; number < first + count; ++number) {
    InputValue offset = scanner.Token(), generation = scanner.Token(), state = scanner.Token();
    bool used = state.IsWord("n");
    if (!used && !state.IsWord("f")) throw Error("Invalid File");
    // Grows entry by entry, so a large count costs memory only as far as entries really follow.
    // Numbers that are skipped stay Unknown: entry 7 in an empty list makes eight places.
    if (number >= std::ssize(places)) places.resize(static_cast<size_t>(number) + 1);
    Place& place = places[static_cast<size_t>(number)];
    // Newer sections are read first, so what is known stays, even when it is Free; otherwise an
    // object deleted by a change would return from an older table.
    if (place.state != Place::Unknown) continue;
    place = {used ? Place::Used : Place::Free, static_cast<int32_t>(generation.AsInteger()),
             offset.AsInteger()};
  }
}

// Number 0 is never an object. The generation must match as well, so a reference to an earlier
// holder of a reused number leads nowhere.
bool InputPdf::Has(const InputValue& reference) const {
  if (reference.kind != InputValue::Reference || reference.object < 1 || reference.object >= ObjectCount())
    return false;
  const Place& place = places[static_cast<size_t>(reference.object)];
  return (place.state == Place::Used || place.state == Place::Inside) &&
         place.generation == reference.generation;
}

bool InputPdf::Lists(const InputValue& reference) const {
  return Has(reference) && places[static_cast<size_t>(reference.object)].state == Place::Used;
}

// The object without the data of its stream, which may begin at the end.
InputValue InputPdf::ReadValue(const InputValue& reference, size_t& end) const {
  if (!Has(reference)) return {};
  int32_t number = reference.object;
  if (const auto known = largeValues.find(number); known != largeValues.end()) {
    end = known->second.end;
    return known->second.value;
  }
  const Place& place = places[static_cast<size_t>(number)];
  auto damaged = [&] { return Error("Object " + IntToStr(number) + " is damaged"); };
  if (place.offset <= 0 || place.offset >= Size()) throw damaged();
  InputScanner scanner(bytes, static_cast<size_t>(place.offset));
  // Places marked Inside point straight at a value, without the number, generation and obj that go
  // before a listed object.
  if (place.state == Place::Used) {
    int64_t listed = scanner.Token().AsInteger(), generation = scanner.Token().AsInteger();
    if (listed != number || generation != place.generation || !scanner.Token().IsWord("obj")) throw damaged();
  }
  const InputValue value = scanner.Value();
  end = scanner.Position();
  constexpr size_t kLarge = 1000;
  if (end - static_cast<size_t>(place.offset) >= kLarge) largeValues.emplace(number, LargeValue{value, end});
  return value.IsWord("null") || value.IsWord("endobj") ? InputValue() : value;
}

InputObject InputPdf::Object(const InputValue& reference) const {
  size_t end = 0;
  InputObject object{reference.object, reference.generation, ReadValue(reference, end), false, {}};
  if (object.value.kind != InputValue::Dictionary) return object;
  InputScanner scanner(bytes, end);
  object.isStream = scanner.Token().IsWord("stream");
  if (object.isStream) object.data = StreamData(InputDictionary(object.value), scanner.Position());
  return object;
}

std::string_view InputPdf::StreamData(const InputDictionary& dictionary, size_t start) const {
  // Blanks after the word stream are skipped only if a line break follows; otherwise they already
  // are data.
  size_t line = bytes.find_first_not_of(" \t", start);
  if (line != bytes.npos && (bytes[line] == '\r' || bytes[line] == '\n')) start = line;
  if (bytes.substr(start, 2) == "\r\n")
    start += 2;
  else if (start < bytes.size() && (bytes[start] == '\n' || bytes[start] == '\r'))
    ++start;
  std::string_view rest = bytes.substr(start);
  int64_t length = Resolve(dictionary.Find("Length")).AsInteger();
  // A length is believed only when endstream follows it, apart from white space. For abc, a line
  // break and endstream, a Length of 3 passes; with 2 the letter c is in the way, and the search
  // below finds abc again.
  if (length >= 0 && length <= std::ssize(rest)) {
    std::string_view behind = rest.substr(static_cast<size_t>(length));
    behind.remove_prefix(std::min(behind.find_first_not_of("\r\n\t "), behind.size()));
    if (behind.starts_with(kEndOfStream)) return rest.substr(0, static_cast<size_t>(length));
  }
  // The length is wrong, as in files that were edited by hand.
  size_t end = rest.find(kEndOfStream);
  if (end == rest.npos) throw Error("A stream has no end");
  if (end > 0 && rest[end - 1] == '\n') --end;
  if (end > 0 && rest[end - 1] == '\r') --end;
  return rest.substr(0, end);
}

// Charges the length of the value to the allowance of the file, also when the same one is asked
// for again. IsDictionary uses Follow, which charges nothing.
InputValue InputPdf::Resolve(const InputValue& value) const {
  InputValue found = Follow(value);
  unfolding.Take(found.text.size());  // who asks for a value reads it through
  return found;
}

bool InputPdf::IsDictionary(const InputValue& value) const {
  return Follow(value).kind == InputValue::Dictionary;
}

// Elements may be references themselves. Numbers read before a failure are already written, so the
// span means nothing when the answer is false.
bool InputPdf::ReadNumbers(const InputValue& array, std::span<double> numbers) const {
  const InputValue found = Resolve(array);
  if (found.kind != InputValue::Array) return false;
  InputScanner scanner(found.Inside());
  for (double& number : numbers) {
    const std::optional<double> read = Resolve(scanner.Value()).AsNumber();
    if (!read) return false;
    number = *read;
  }
  return true;
}

InputValue InputPdf::Follow(const InputValue& value) const {
  InputValue found = value;
  size_t end = 0;
  for (int step = 0; found.kind == InputValue::Reference; ++step) {
    if (step == kMaxPdfReferences) throw Error("A reference leads to itself");
    found = ReadValue(found, end);
  }
  return found.IsWord("null") ? InputValue() : found;
}

// The value must be a view into bytes, since its distance from their start is kept as the offset.
// With places 0 to 11 taken, the new object is 12 and the answer is 12 0 R.
std::string InputPdf::MakeObject(const InputValue& value) {
  places.push_back({Place::Inside, 0, value.text.data() - bytes.data()});
  return IntToStr(ObjectCount() - 1) + " 0 R";
}

}  // namespace vexa
