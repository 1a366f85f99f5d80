// The node's place in the tree: adding, moving, copying and freeing.
#include "formats/xml/xml_node.h"

#include <algorithm>

#include "formats/xml/xml_tree.h"
#include "platform/files/random.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {

// Each node owns its children through unique_ptr and points back to its parent and tree without
// owning them. New and moved nodes pass through Insert, which checks the first level, links the
// child and hands it the tree; Detach is the way back out. The path and append functions look for
// a child first and make one only where none is found, while CopyTree links its copies directly.
// Positions are cached in place_ and put right by IndexOf when siblings have shifted.
TQXXMLOneLevel::~TQXXMLOneLevel() {
  // From the leaves up, without recursion and without memory: a tree made by code may be deeper than the
  // stack.
  for (TQXXMLOneLevel* node = this; !children_.empty();) {
    while (!node->children_.empty()) node = node->children_.back().get();
    // Climbing back relies on parent_ being right in every descendant. The leaf removed here has
    // no children left, so its own destructor ends at once.
    node = node->parent_;
    node->children_.pop_back();
  }
}

void TQXXMLOneLevel::MarkModified() const {
  if (ownerTree_) ownerTree_->SetModified(true);
}

// --- its place in the tree

void TQXXMLOneLevel::CheckFirstLevel(const TQXXMLOneLevel& child) const {
  // Text nodes and names such as "?xml" do not count, so they may stand beside the single element.
  auto isElement = [](const TQXXMLOneLevel& node) { return !node.isText_ && !node.name_.starts_with('?'); };
  if (!ownerTree_ || !ownerTree_->DontAllowMultTagsOnFirstLevel() || !ownerTree_->IsRoot(this) ||
      !isElement(child))
    return;
  for (const auto& other : children_)
    if (isElement(*other)) throw EQXXMLMultipleEntriesOnFirstLevelError();
}

void TQXXMLOneLevel::SetOwnerTree(TQXCustomXMLTree* tree) {
  // Stopping here assumes that a subtree shares one tree pointer, which Insert maintains by
  // passing it down.
  if (ownerTree_ == tree) return;
  ownerTree_ = tree;
  for (const auto& child : children_) child->SetOwnerTree(tree);
}

TQXXMLOneLevel* TQXXMLOneLevel::Insert(int index, std::unique_ptr<TQXXMLOneLevel>&& child) {
  if (index < 0 || index > Count()) throw Error("index in TQXXMLOneLevel");
  // Checked before anything changes, so on a refusal the caller's pointer still owns the child.
  CheckFirstLevel(*child);
  TQXXMLOneLevel* node = child.get();
  node->parent_ = this;
  node->place_ = index;
  node->SetOwnerTree(ownerTree_);
  children_.insert(children_.begin() + index, std::move(child));
  MarkModified();
  return node;
}

int TQXXMLOneLevel::IndexOf(const TQXXMLOneLevel* child) const {
  if (!child || child->parent_ != this) return -1;
  // place_ is only a hint, since inserting, erasing and swapping do not renumber the siblings.
  // With [a, b], inserting x at 0 leaves b with 1, where a now stands; the search finds 2 and
  // stores it.
  if (child->place_ >= Count() || children_[child->place_].get() != child) {
    auto isChild = [&](const auto& other) { return other.get() == child; };
    child->place_ =
        static_cast<int>(std::find_if(children_.begin(), children_.end(), isChild) - children_.begin());
  }
  return child->place_;
}

std::unique_ptr<TQXXMLOneLevel> TQXXMLOneLevel::Detach() {
  MarkModified();
  if (!parent_) return ownerTree_ ? ownerTree_->ReleaseRoot(this) : nullptr;
  // The index is needed before the move below, because IndexOf compares with the pointer still
  // held in the list.
  auto place = parent_->children_.begin() + parent_->IndexOf(this);
  std::unique_ptr<TQXXMLOneLevel> self = std::move(*place);
  parent_->children_.erase(place);
  parent_ = nullptr;
  return self;
}

void TQXXMLOneLevel::SetParent(TQXXMLOneLevel* parent) {
  if (!parent || !parent_) return;
  // The walk starts at the new parent itself, so both the node and its descendants are refused;
  // otherwise the subtree would own itself in a ring.
  for (const TQXXMLOneLevel* node = parent; node; node = node->parent_)
    if (node == this) throw Error("An element cannot be moved into itself");
  // Insert checks too, but only after Detach, when a refusal would destroy the node along with the
  // temporary that holds it. Under the same parent the node would collide with itself, so the
  // check is left out and the node just goes to the end.
  if (parent != parent_) parent->CheckFirstLevel(*this);
  parent->Add(Detach());
}

int TQXXMLOneLevel::Depth() const {
  int depth = 0;
  for (const TQXXMLOneLevel* node = parent_; node; node = node->parent_) ++depth;
  return depth;
}

std::string TQXXMLOneLevel::Path() const {
  return parent_ ? parent_->Path() + parent_->name_ + "/" : std::string();
}

void TQXXMLOneLevel::SetPath(std::string_view path) {
  if (!ownerTree_) return;
  TQXXMLOneLevel* parent = ownerTree_->Find(path);
  // AddTagValue also overwrites the content, so it is called only when the lookup finds nothing.
  SetParent(parent ? parent : ownerTree_->Tree()->AddTagValue(path, ""));
}

TQXXMLOneLevel* TQXXMLOneLevel::GetSubElement(int index) const {
  if (index < 0 || index >= Count()) throw Error("index in TQXXMLOneLevel");
  return children_[index].get();
}

bool TQXXMLOneLevel::SwapWithPrev() {
  int index = parent_ ? parent_->IndexOf(this) : 0;
  if (index == 0) return false;
  std::swap(parent_->children_[index], parent_->children_[index - 1]);
  return true;
}

bool TQXXMLOneLevel::SwapWithNext() {
  int index = parent_ ? parent_->IndexOf(this) : 0;
  // A swap with the next sibling is that sibling's swap with its predecessor. The last child and a
  // node without a parent answer false.
  return parent_ && index + 1 < parent_->Count() && parent_->children_[index + 1]->SwapWithPrev();
}

// --- clearing and copying

void TQXXMLOneLevel::Clear() {
  name_.clear();
  content_.clear();
  params_.reset();
  ClearSubelements();
  isClosed_ = false;
  isText_ = false;
}

void TQXXMLOneLevel::ClearContent() {
  // Clear empties name_, so a copy is kept. SetName then also restores isText_, which makes a
  // nameless text node a text again.
  std::string name = name_;
  Clear();
  SetName(name);
}

void TQXXMLOneLevel::ClearSubelements() {
  MarkModified();
  children_.clear();
}

std::unique_ptr<TQXXMLOneLevel> TQXXMLOneLevel::NewNode(TQXCustomXMLTree* tree) const {
  return ownerTree_ ? ownerTree_->NewNode(tree) : std::make_unique<TQXXMLOneLevel>(tree);
}

// Fields are set directly, so copying does not mark a tree as modified. Attributes are copied,
// obj_ is shared as a bare pointer, and anyData_ and readPos_ are left behind.
std::unique_ptr<TQXXMLOneLevel> TQXXMLOneLevel::Duplicate(TQXCustomXMLTree* tree) const {
  std::unique_ptr<TQXXMLOneLevel> copy = NewNode(tree);
  copy->name_ = name_;
  copy->content_ = content_;
  copy->textAfter_ = textAfter_;
  copy->comment_ = comment_;
  if (params_) copy->params_ = std::make_unique<TQXXMLParams>(*params_);
  copy->obj_ = obj_;
  copy->modes_ = modes_;
  copy->isText_ = isText_;
  copy->isClosed_ = isClosed_;
  copy->writeLineBreak_ = writeLineBreak_;
  copy->writeLineBreakForParams_ = writeLineBreakForParams_;
  copy->selected_ = selected_;
  copy->contentIsUTF8_ = contentIsUTF8_;
  return copy;
}

TQXXMLOneLevel* TQXXMLOneLevel::Duplicate() {
  if (!parent_) throw Error("The root of a tree cannot stand twice in it");
  // The copy goes behind the last sibling, and Insert may refuse it as a second element on the
  // first level.
  return parent_->Add(Duplicate(ownerTree_));
}

std::unique_ptr<TQXXMLOneLevel> TQXXMLOneLevel::CopyTree(TQXCustomXMLTree* tree) const {
  std::unique_ptr<TQXXMLOneLevel> copy = Duplicate(tree);
  copy->children_.reserve(children_.size());
  for (const auto& child : children_) {
    copy->children_.push_back(child->CopyTree(tree));
    // Insert is bypassed, so both links must be set by hand; the destructor climbs through
    // parent_.
    copy->children_.back()->parent_ = copy.get();
    copy->children_.back()->place_ = copy->Count() - 1;
  }
  return copy;
}

// --- name

void TQXXMLOneLevel::SetName(std::string_view name) {
  name_ = name;
  isText_ = name.empty();
  MarkModified();
}

std::string_view TQXXMLOneLevel::NameSpace() const {
  // "rdf:li" gives "rdf". The view points into name_ and ends with the next change of the name.
  size_t colon = name_.find(':');
  return colon == name_.npos ? std::string_view() : std::string_view(name_).substr(0, colon);
}

void TQXXMLOneLevel::GUIDNameCreate() {
  std::string name = GuidToString(CreateGuid());
  std::erase_if(name, [](char c) { return c == '{' || c == '-' || c == '}'; });
  SetName(name);
}

bool TQXXMLOneLevel::NameEqual(std::string_view lowerCaseName) const {
  // An argument with a capital never matches: a node "Body" equals "body" but not "Body".
  return SameText(name_, lowerCaseName) && std::none_of(lowerCaseName.begin(), lowerCaseName.end(),
                                                        [](char c) { return c >= 'A' && c <= 'Z'; });
}

bool TQXXMLOneLevel::InsideName(std::string_view lowerCaseName) const {
  for (const TQXXMLOneLevel* node = this; node; node = node->parent_)
    if (node->NameEqual(lowerCaseName)) return true;
  return false;
}

void TQXXMLOneLevel::SetSelected(bool selected) {
  selected_ = selected;
  for (const auto& child : children_) child->SetSelected(selected);
}

// --- making children

TQXXMLOneLevel* TQXXMLOneLevel::InsertTag(int index, std::string_view name) {
  std::unique_ptr<TQXXMLOneLevel> node = NewNode(ownerTree_);
  // The name must be set before Insert, whose first-level check judges the node by it.
  node->SetName(name);
  return Insert(index, std::move(node));
}

TQXXMLOneLevel* TQXXMLOneLevel::AppendTag(std::string_view name) {
  return InsertTag(Count(), name);
}
TQXXMLOneLevel* TQXXMLOneLevel::InsertTagAsFirst(std::string_view name) {
  return InsertTag(0, name);
}

TQXXMLOneLevel* TQXXMLOneLevel::AppendTagIfNeeded(std::string_view name) {
  TQXXMLOneLevel* found = Find(name);
  return found ? found : AppendTag(name);
}

TQXXMLOneLevel* TQXXMLOneLevel::AppendTagIfNeeded(std::string_view name, std::string_view paramName,
                                                  std::string_view paramValue) {
  // The lookup wants a lower-case name, so only the search uses the folded form; a new node gets
  // the name as given.
  if (TQXXMLOneLevel* found = Find(FoldAscii(name), paramName, paramValue)) return found;
  TQXXMLOneLevel* node = AppendTag(name);
  node->SetParamValue(paramName, paramValue);
  return node;
}

TQXXMLOneLevel* TQXXMLOneLevel::AppendTagIfNeeded(std::string_view name,
                                                  std::span<const std::string> params) {
  // An element that is found comes back untouched; params are neither compared nor added to it.
  if (TQXXMLOneLevel* found = Find(name)) return found;
  TQXXMLOneLevel* node = AppendTag(name);
  node->AddParams(params, true);
  return node;
}

TQXXMLOneLevel* TQXXMLOneLevel::AddTag(std::string_view path, bool* added) {
  TQXXMLOneLevel* node = this;
  bool made = false;
  while (!path.empty()) {
    std::string_view part = path.substr(0, path.find('/'));
    // Removes the part and its slash, or just the part at the end. "a/b" loses 2 bytes, then 1.
    // Empty parts are skipped, so "/a//b/" leads to the same element.
    path.remove_prefix(std::min(part.size() + 1, path.size()));
    if (part.empty()) continue;
    TQXXMLOneLevel* found = node->Find(part);
    // The last part decides for the whole path: below a newly made element nothing can be found,
    // so everything after it is new as well.
    made = !found;
    node = found ? found : node->AppendTag(part);
  }
  if (added) *added = made;
  MarkModified();
  return node;
}

TQXXMLOneLevel* TQXXMLOneLevel::AddTagValue(std::string_view path, std::string_view value) {
  TQXXMLOneLevel* node = AddTag(path);
  // Replaces the content even when the element was already there.
  node->SetContent(value);
  return node;
}

TQXXMLOneLevel* TQXXMLOneLevel::AddTagValue(std::string_view path, int32_t value) {
  return AddTagValue(path, IntToStr(value));
}

}  // namespace vexa
