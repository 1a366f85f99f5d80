/*
 * Writes the property block of one component and reads such blocks back. ComponentWriter appends
 * to a single string, from the signature in its constructor through the calls for the properties
 * to the end marks in Finish. ReadComponent runs a ComponentParser over the bytes, which walks
 * through all values, even those it discards, because only that finds the end. The result is a
 * StoredComponent, whose getters mirror the writer's calls and fall back when a property is
 * missing.
 */
#include "platform/properties/component_stream.h"

#include <algorithm>
#include <cstring>

#include "platform/runtime/limits.h"
#include "platform/runtime/little_endian.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr std::string_view kComponentSignature = "TPF0";
constexpr size_t kLongestName = 255;

// The position of each name is the type byte in the stream, so a new one may only be added at the
// end.
enum class ValueType : uint8_t {
  End,
  List,
  Int8,
  Int16,
  Int32,
  Extended,
  ShortText,
  Identifier,
  False,
  True,
  Binary,
  Set,
  LongText,
  NoObject,
  Collection,
  Single,
  Currency,
  Date,
  WideText,
  Int64,
  Utf8Text,
  Double,
};

void PutType(std::string& bytes, ValueType type) {
  bytes += static_cast<char>(type);
}

// Every step throws a StreamError where the block is damaged.
class ComponentParser {
 public:
  explicit ComponentParser(std::string_view bytes) : rest_(bytes) {}

  size_t Left() const { return rest_.size(); }

  // Reads the children by calling itself and drops them, so damage in a child makes the whole
  // block fail.
  StoredComponent Component(int depth) {
    SkipPrefix(depth);
    StoredComponent component;
    component.className = Name();
    component.name = FromUtf8(Name());
    component.properties = Properties(depth);
    while (!TakeEnd()) Component(Deeper(depth));
    return component;
  }

 private:
  [[noreturn]] static void Damaged() { throw StreamError("Invalid stream format"); }

  // Bounds the recursion through children, lists and collections, so that deeply nested input ends
  // in a StreamError and not in a full stack.
  static int Deeper(int depth) {
    if (depth >= kMaxStoredValues) Damaged();
    return depth + 1;
  }

  std::string_view Take(uint64_t count) {
    if (count > rest_.size()) Damaged();
    const std::string_view taken = rest_.substr(0, count);
    rest_.remove_prefix(count);
    return taken;
  }

  template <class Number>
  Number Take() {
    return ReadLittleEndian<Number>(Take(sizeof(Number)));
  }

  uint8_t Peek() const {
    if (rest_.empty()) Damaged();
    return static_cast<uint8_t>(rest_.front());
  }

  // Consumes the byte only when it is 0; Take(1) then returns one character, so the second half is
  // true.
  bool TakeEnd() { return Peek() == 0 && !Take(1).empty(); }
  std::string_view Name() { return Take(Take<uint8_t>()); }

  // A component that was inherited from another has flags before its class, and may have its place.
  void SkipPrefix(int depth) {
    constexpr uint8_t kPrefix = 0xF0, kHasPlace = 2;
    StoredProperty ignored;
    // A byte of 0xF2 is taken as flags and a value follows it; 0xF0 is taken alone; a byte below
    // 0xF0 stays, as the length of the class name.
    if ((Peek() & kPrefix) == kPrefix && (Take<uint8_t>() & kHasPlace)) Value(ignored, depth);
  }

  std::vector<StoredProperty> Properties(int depth) {
    std::vector<StoredProperty> properties;
    while (!TakeEnd()) {
      properties.emplace_back().name = Name();
      Value(properties.back(), depth);
    }
    return properties;
  }

  void SkipItems(int depth) {
    while (!TakeEnd()) {
      StoredProperty order;
      // A value that gives the item's order may stand before the List byte that opens its
      // properties.
      if (Peek() != static_cast<uint8_t>(ValueType::List)) Value(order, depth);
      Take(1);
      Properties(depth);
    }
  }

  std::u16string WideText() {
    // Doubled in 64 bits: in 32 bits, 0x80000000 units would wrap to a length of 0 and pass the
    // check in Take.
    const std::string_view units = Take(uint64_t{Take<uint32_t>()} * 2);
    std::u16string text(units.size() / 2, u'\0');
    std::memcpy(text.data(), units.data(), units.size());
    return text;
  }

  // Fills at most one field of the value. Reals are only stepped over to stay in place, and an
  // unknown type fails, because its length cannot be known.
  void Value(StoredProperty& value, int depth) {
    switch (static_cast<ValueType>(Take<uint8_t>())) {
      case ValueType::End:
      case ValueType::NoObject: break;
      case ValueType::False: value.number = 0; break;
      case ValueType::True: value.number = 1; break;
      case ValueType::Int8: value.number = Take<int8_t>(); break;
      case ValueType::Int16: value.number = Take<int16_t>(); break;
      case ValueType::Int32: value.number = Take<int32_t>(); break;
      case ValueType::Int64: value.number = Take<int64_t>(); break;
      case ValueType::Single: Take(4); break;
      case ValueType::Currency:
      case ValueType::Date:
      case ValueType::Double: Take(8); break;
      case ValueType::Extended: Take(10); break;
      case ValueType::ShortText:
      case ValueType::Identifier: value.text = FromSystem(Name()); break;
      case ValueType::LongText: value.text = FromSystem(Take(Take<uint32_t>())); break;
      case ValueType::Utf8Text: value.text = FromUtf8(Take(Take<uint32_t>())); break;
      case ValueType::WideText: value.text = WideText(); break;
      case ValueType::Binary: value.bytes = Take(Take<uint32_t>()); break;
      case ValueType::Set:
        while (!TakeEnd()) value.items.push_back(FromSystem(Name()));
        break;
      case ValueType::List:
        while (!TakeEnd()) {
          StoredProperty item;
          Value(item, Deeper(depth));
          // Only the text is kept, so an item of another type becomes an empty string and the
          // later ones keep their places.
          value.items.push_back(std::move(item.text));
        }
        break;
      case ValueType::Collection: SkipItems(Deeper(depth)); break;
      default: Damaged();
    }
  }

  std::string_view rest_;
};

}  // namespace

ComponentWriter::ComponentWriter(std::string_view className, std::u16string_view componentName)
    : bytes_(kComponentSignature) {
  PutName(className);
  PutName(ToUtf8(componentName));
}

void ComponentWriter::PutName(std::string_view name) {
  // The length is a single byte, so a longer name is cut to 255 bytes.
  name = name.substr(0, kLongestName);
  bytes_ += static_cast<char>(name.size());
  bytes_ += name;
}

void ComponentWriter::PutText(std::u16string_view text) {
  // Short text is read back through the system's code page, so only ASCII goes that way; anything
  // else, or more than 255 characters, is written as UTF-16.
  if (text.size() <= kLongestName && std::ranges::all_of(text, [](char16_t c) { return c < 128; })) {
    PutType(bytes_, ValueType::ShortText);
    return PutName(ToUtf8(text));
  }
  PutType(bytes_, ValueType::WideText);
  AppendLittleEndian(bytes_, static_cast<uint32_t>(text.size()));
  for (char16_t c : text) AppendLittleEndian(bytes_, c);
}

void ComponentWriter::Integer(std::string_view name, int32_t value) {
  PutName(name);
  // Takes the smallest type that holds the value: 127 goes as Int8, 128 as Int16 and 40000 as
  // Int32.
  if (value == static_cast<int8_t>(value)) {
    PutType(bytes_, ValueType::Int8);
    AppendLittleEndian(bytes_, static_cast<int8_t>(value));
  } else if (value == static_cast<int16_t>(value)) {
    PutType(bytes_, ValueType::Int16);
    AppendLittleEndian(bytes_, static_cast<int16_t>(value));
  } else {
    PutType(bytes_, ValueType::Int32);
    AppendLittleEndian(bytes_, value);
  }
}

void ComponentWriter::Boolean(std::string_view name, bool value) {
  PutName(name);
  PutType(bytes_, value ? ValueType::True : ValueType::False);
}

void ComponentWriter::Text(std::string_view name, std::u16string_view value) {
  // Reading a missing text gives an empty one, so nothing is lost.
  if (value.empty()) return;
  PutName(name);
  PutText(value);
}

void ComponentWriter::Identifier(std::string_view name, std::string_view value) {
  PutName(name);
  PutType(bytes_, ValueType::Identifier);
  PutName(value);
}

void ComponentWriter::SetOf(std::string_view name, std::span<const std::string_view> members) {
  PutName(name);
  PutType(bytes_, ValueType::Set);
  // An empty member would be a 0 byte, which ends the set when it is read.
  for (std::string_view member : members) PutName(member);
  PutType(bytes_, ValueType::End);
}

void ComponentWriter::Lines(std::string_view name, const TStringList& lines) {
  if (lines.Count() == 0) return;
  PutName(std::string(name) + ".Strings");
  PutType(bytes_, ValueType::List);
  // An empty line is a type byte and a length of 0, so it is not taken for the end of the list.
  for (int i = 0; i < lines.Count(); ++i) PutText(lines.Line(i));
  PutType(bytes_, ValueType::End);
}

void ComponentWriter::Binary(std::string_view name, std::string_view bytes) {
  PutName(name);
  PutType(bytes_, ValueType::Binary);
  AppendLittleEndian(bytes_, static_cast<uint32_t>(bytes.size()));
  bytes_ += bytes;
}

std::string ComponentWriter::Finish() {
  PutType(bytes_, ValueType::End);  // of the properties
  PutType(bytes_, ValueType::End);  // of the children
  // Hands over the buffer itself, so the writer is not to be used afterwards.
  return std::move(bytes_);
}

const StoredProperty* StoredComponent::Find(std::string_view property) const {
  for (const StoredProperty& stored : properties)
    if (SameText(stored.name, property)) return &stored;
  return nullptr;
}

int32_t StoredComponent::Integer(std::string_view property, int32_t fallback) const {
  const StoredProperty* stored = Find(property);
  // A property without a number, such as a text, gives the fallback too; an Int64 is narrowed to
  // its low 32 bits.
  return stored && stored->number ? static_cast<int32_t>(*stored->number) : fallback;
}

bool StoredComponent::Boolean(std::string_view property, bool fallback) const {
  return Integer(property, fallback) != 0;
}

std::u16string StoredComponent::Text(std::string_view property) const {
  const StoredProperty* stored = Find(property);
  return stored ? stored->text : std::u16string();
}

int StoredComponent::Choice(std::string_view property, std::span<const std::string_view> identifiers,
                            int fallback) const {
  const std::string stored = ToUtf8(Text(property));
  for (size_t i = 0; i < identifiers.size(); ++i)
    if (SameText(stored, identifiers[i])) return static_cast<int>(i);
  return fallback;
}

void StoredComponent::Lines(std::string_view property, TStringList& lines) const {
  // Cleared even when the property is missing, since that is how the writer stores an empty list.
  lines.Clear();
  if (const StoredProperty* stored = Find(std::string(property) + ".Strings"))
    for (const std::u16string& line : stored->items) lines.Add(line);
}

std::optional<StoredComponent> ReadComponent(std::string_view bytes) {
  if (!bytes.starts_with(kComponentSignature)) return std::nullopt;
  try {
    ComponentParser parser(bytes.substr(kComponentSignature.size()));
    StoredComponent component = parser.Component(0);
    // With 100 bytes given and 60 left over, the block is 40 bytes long, signature included.
    component.size = bytes.size() - parser.Left();
    return component;
  } catch (const StreamError&) {
    return std::nullopt;
  }
}

}  // namespace vexa
