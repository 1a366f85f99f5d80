/*
 * Keeps the open tags as a stack, with a count of open names beside it that is filled only on
 * demand. Push and Pop work on the entries; Holds brings the count up to date before it looks a
 * name up.
 */
#include "formats/xml/tag_stack.h"

#include "platform/text/unicode.h"

namespace vexa {

TQXXMLInterfaceStack& XmlTagStack::Push(std::string_view tag, int dataSize) {
  TQXXMLInterfaceStack entry;
  entry.Tag = tag;
  if (const TQXXMLInterfaceStack* below = Top()) {
    entry.Data = below->Data;
    entry.Obj = below->Obj;
  }
  // Bytes beyond the inherited ones start as zero.
  entry.Data.resize(static_cast<size_t>(dataSize));
  entry.ID = ++lastId_;
  entries_.push_back(std::move(entry));
  return entries_.back();
}

TQXXMLInterfaceStack XmlTagStack::Pop() {
  TQXXMLInterfaceStack entry = std::move(entries_.back());
  entries_.pop_back();
  // Only an entry that was counted may be taken off the count.
  if (counted_ > entries_.size()) {
    --openNames_[FoldAscii(std::string_view(entry.Tag))];
    counted_ = entries_.size();
  }
  return entry;
}

bool XmlTagStack::Holds(std::string_view tag) {
  if (!entries_.empty() && SameText(entries_.back().Tag, tag)) return true;
  for (; counted_ < entries_.size(); ++counted_)
    ++openNames_[FoldAscii(std::string_view(entries_[counted_].Tag))];
  auto found = openNames_.find(FoldAscii(tag));
  return found != openNames_.end() && found->second > 0;
}

}  // namespace vexa
