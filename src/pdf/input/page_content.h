// The drawing operators of an input page, which may be spread over several streams.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "pdf/fwd.h"
#include "pdf/input/page_tree_walk.h"

namespace vexa {

struct InputContent {
  std::string_view Data() const { return joined.empty() ? stored : joined; }
  std::string_view stored;  // a single stream, as the file has it
  std::string joined;
  std::string_view filter, parameters;  // entries of its dictionary
};

class InputContentReader {
 public:
  InputContentReader(TQXPDFFile& output, const InputPdf& file) : output(output), file(file) {}
  void Check(const InputPage& page);  // raises an Error when its streams are damaged from the start
  const InputContent& Stored(const InputPage& page);  // the same one for all pages that have the same streams
  std::string Decoded(const InputPage& page);
  // False when all its words are invisible, as those behind a scanned picture. Its forms are not looked into.
  bool ShowsText(const InputPage& page);

 private:
  using TakePiece = std::function<void(std::string_view piece)>;

  std::vector<InputObject> Streams(const InputPage& page);
  bool HasPredictor(const InputObject& stream) const;
  void Decode(const InputObject& stream, std::string_view data, const TakePiece& take);
  void Decode(const InputPage& page, const TakePiece& take);

  TQXPDFFile& output;
  const InputPdf& file;
  std::map<std::vector<int32_t>, InputContent> stored;  // by the numbers of its streams
  std::unordered_set<int32_t> checked;                  // streams, by their numbers; pages may share them
};

}  // namespace vexa
