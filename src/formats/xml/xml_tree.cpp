// Lookups by path, lists of the elements, and snapshots.
#include "formats/xml/xml_tree.h"

#include <utility>

#include "platform/text/unicode.h"

namespace vexa {

// Searches the tree, lists its elements and swaps whole trees for undo. The factory makes the root
// while the members behind root_ are not yet set up, so it may keep the tree's pointer but not
// rely on its state. ReleaseRoot can leave root_ null; Tree() then makes a new root, while code
// that uses root_ directly tests it first. Lookups hand out plain pointers to nodes that the tree
// still owns. SaveForUndo stores a copy of the tree and Undo puts the newest copy back.
TQXCustomXMLTree::TQXCustomXMLTree(TComponent* owner, TQXXMLLevelClass itemClass)
    : TQXCustomXMLInterface(owner), itemClass_(itemClass), root_(itemClass(this)) {}

TQXCustomXMLTree::~TQXCustomXMLTree() = default;

void TQXCustomXMLTree::Clear() {
  TQXCustomXMLInterface::Clear();
  // The root object itself stays, so pointers to it from an earlier Tree() remain usable.
  if (root_) root_->Clear();
  readCount_ = 0;
  modified_ = false;
}

TQXXMLOneLevel* TQXCustomXMLTree::Tree() {
  if (!root_) root_ = NewNode(this);
  return root_.get();
}

std::unique_ptr<TQXXMLOneLevel> TQXCustomXMLTree::ReleaseRoot(const TQXXMLOneLevel* node) {
  // Ownership passes only for the root itself; for another node the result is null and root_
  // stays.
  return IsRoot(node) ? std::move(root_) : nullptr;
}

int TQXCustomXMLTree::Count() {
  auto count = [](const auto& self, const TQXXMLOneLevel& node) -> int {
    int sum = 1;
    for (const auto& child : node.SubElements()) sum += self(self, *child);
    return sum;
  };
  return count(count, *Tree());
}

bool TQXCustomXMLTree::DeleteTag(std::string_view path) {
  TQXXMLOneLevel* node = root_ ? root_->FindPath(path) : nullptr;
  if (node) node->Free();
  return node != nullptr;
}

TQXXMLOneLevel* TQXCustomXMLTree::FindParamNameValue(std::string_view path, std::string_view paramName,
                                                     std::string_view paramValue) {
  TQXXMLOneLevel* node = Find(path);
  if (!node) return nullptr;
  for (const auto& child : node->SubElements())
    if (SameText(child->GetParamValue(paramName), paramValue)) return child.get();
  return nullptr;
}

std::string TQXCustomXMLTree::ValueOf(std::string_view tagName, std::string_view paramName) {
  TQXXMLOneLevel* node = Tree()->FindRecursive(tagName);
  if (!node) return {};
  return paramName.empty() ? node->Content() : node->GetParamValue(paramName);
}

void TQXCustomXMLTree::GetList(TStringList& list) {
  auto add = [&](const auto& self, const TQXXMLOneLevel& node, const std::string& path,
                 size_t depth) -> void {
    for (const auto& child : node.SubElements()) {
      if (child->IsText()) continue;
      std::string childPath = path + "/" + child->Name();
      // An element b in a top element a has depth 2 and gives two stars followed by /a/b.
      list.Add(Decode(std::string(depth, '*') + childPath));
      self(self, *child, childPath, depth + 1);
    }
  };
  list.BeginUpdate();
  add(add, *Tree(), "", 1);
  list.EndUpdate();
}

std::string TQXCustomXMLTree::AsANSIString(std::string_view path) {
  if (path.empty()) return AsString();
  TQXXMLOneLevel* node = Find(path);
  return node ? node->AsString() : std::string();
}

std::u16string TQXCustomXMLTree::AsCommaText(bool prefixFields, std::string_view separator,
                                             std::string_view path) {
  TStringList names;
  auto add = [&](const auto& self, const TQXXMLOneLevel& node, const std::string& prefix) -> void {
    if (node.Count() == 0) names.Add(Decode(prefix + node.Name()));
    // Children get only their direct parent's name as prefix: with a dot as separator, an empty c
    // in b in a gives b.c.
    std::string childPrefix = prefixFields ? node.Name() + std::string(separator) : std::string();
    for (const auto& child : node.SubElements()) self(self, *child, childPrefix);
  };
  if (TQXXMLOneLevel* node = Find(path))
    for (const auto& child : node->SubElements()) add(add, *child, "");
  return names.CommaText();
}

// --- snapshots

bool TQXCustomXMLTree::SaveForUndo(std::u16string_view why, bool dontOverwriteSameState) {
  if (dontOverwriteSameState && !undoList_.empty() && undoList_.front().why == why) return false;
  // A new snapshot ends the chain of undone states.
  redoList_.clear();
  // A deep copy, so that later changes to the tree do not reach the snapshot.
  if (root_) undoList_.push_back({std::u16string(why), root_->CopyTree(this)});
  return true;
}

bool TQXCustomXMLTree::Undo(std::u16string& why) {
  // With nothing to undo, the caller's text keeps its value.
  if (undoList_.empty()) return false;
  Snapshot snapshot = std::move(undoList_.back());
  undoList_.pop_back();
  why = snapshot.why;
  // Nodes of the replaced tree stay valid for those who still look at them.
  redoList_.push_back({why, std::exchange(root_, std::move(snapshot.root))});
  return true;
}

}  // namespace vexa
