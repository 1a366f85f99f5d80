// The open tags of a document that is read or written.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/runtime/object.h"

namespace vexa {

struct TQXXMLInterfaceStack {
  std::string Tag;
  std::vector<uint8_t> Data;  // the user's bytes for this level
  int64_t ID = 0;
  TObject* Obj = nullptr;  // the user's object for this level
};

class XmlTagStack {
 public:
  int Depth() const { return static_cast<int>(entries_.size()); }
  TQXXMLInterfaceStack* Top() { return entries_.empty() ? nullptr : &entries_.back(); }
  const TQXXMLInterfaceStack* Top() const { return entries_.empty() ? nullptr : &entries_.back(); }
  const TQXXMLInterfaceStack& Entry(int index) const { return entries_.at(index); }  // 0 is the outermost

  // The new entry inherits the user's bytes and object of the one below.
  TQXXMLInterfaceStack& Push(std::string_view tag, int dataSize);
  TQXXMLInterfaceStack Pop();
  bool Holds(std::string_view tag);  // A to Z folded

 private:
  std::vector<TQXXMLInterfaceStack> entries_;
  int64_t lastId_ = 0;
  // How often each name is open among the first counted_ entries. Counting waits until an end tag does not
  // fit the innermost one, and no entry is counted twice: thousands of stray end tags in deep documents stay
  // cheap.
  std::unordered_map<std::string, int> openNames_;
  size_t counted_ = 0;
};

}  // namespace vexa
