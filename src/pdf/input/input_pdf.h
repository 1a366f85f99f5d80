// An existing PDF file: its bytes and where its objects stand.
//
// Files whose objects are listed in streams, and enciphered ones, are refused. One that lists some of them
// there is read as far as its tables tell.
#pragma once

#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf/input/scanner.h"
#include "platform/runtime/unfolding.h"

namespace vexa {

struct InputObject {
  int32_t number = 0, generation = 0;
  InputValue value;  // None: there is no such object
  bool isStream = false;
  std::string_view data;  // of a stream, as it is stored
};

class InputPdf {
 public:
  explicit InputPdf(std::string content);  // raises an Error for what cannot be read
  InputPdf(const InputPdf&) = delete;
  InputPdf& operator=(const InputPdf&) = delete;

  bool Has(const InputValue& reference) const;
  bool Lists(const InputValue& reference) const;  // it is none of those that MakeObject added
  InputObject Object(const InputValue& reference) const;
  // Follows references; None when they lead nowhere.
  InputValue Resolve(const InputValue& value) const;
  bool IsDictionary(const InputValue& value) const;  // itself or where it leads
  // The first numbers of an array. False when it has fewer.
  bool ReadNumbers(const InputValue& array, std::span<double> numbers) const;
  // Makes a value that stands inside another one an object of its own. Answers the reference to it.
  std::string MakeObject(const InputValue& value);

  const InputDictionary& Trailer() const { return trailer; }
  int32_t ObjectCount() const { return static_cast<int32_t>(places.size()); }  // the highest number and 1
  bool ListsObjectsInStreams() const { return listsObjectsInStreams; }         // besides its tables
  int64_t Size() const { return std::ssize(bytes); }
  std::string_view Version() const;                 // "1.4"; empty when the file has none
  Unfolding& Unfolds() const { return unfolding; }  // what is read and decoded of the file draws on it

 private:
  struct Place {
    enum State : uint8_t { Unknown, Free, Used, Inside };
    State state = Unknown;
    int32_t generation = 0;
    int64_t offset = 0;
  };
  void ReadSections(int64_t offset);
  InputDictionary ReadSection(int64_t offset);
  void ReadEntries(InputScanner& scanner, int64_t first, int64_t count);
  InputValue ReadValue(const InputValue& reference, size_t& end) const;
  InputValue Follow(const InputValue& value) const;
  std::string_view StreamData(const InputDictionary& dictionary, size_t start) const;

  std::string content;
  std::string_view bytes;  // from the header on: offsets count from there
  std::vector<Place> places;
  InputDictionary trailer;
  bool listsObjectsInStreams = false;
  struct LargeValue {
    InputValue value;
    size_t end;
  };
  // By object number. Thousands of pages may share one, which is scanned once.
  mutable std::unordered_map<int32_t, LargeValue> largeValues;
  mutable Unfolding unfolding;
};

}  // namespace vexa
