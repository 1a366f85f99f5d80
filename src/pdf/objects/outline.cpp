#include "pdf/objects/outline.h"

#include <algorithm>

#include "pdf/objects/byte_text.h"
#include "pdf/objects/pdf_file.h"
#include "pdf/objects/text_strings.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

void AppendReference(std::string& text, std::string_view key, TQXCustomPDFType* object) {
  if (object) text.append(key).append(object->AsReferenceString());
}

// One level up for each unit, at most out of the tree.
TQXPDFOutlineNode* Above(TQXPDFOutlineNode* node, int64_t levels) {
  for (; node && levels > 0; --levels) node = node->ParentNode;
  return node;
}

// The one that is shown behind it.
TQXPDFOutlineNode* Following(TQXPDFOutlineNode* node) {
  if (node->FFirst) return node->FFirst;
  while (node && !node->FNext) node = node->ParentNode;
  return node ? node->FNext : nullptr;
}

}  // namespace

TQXPDFOutlineNode::TQXPDFOutlineNode(TQXPDFFile* owner, std::u16string_view Title,
                                     std::u16string_view DestName, int32_t Mode, int32_t x, int32_t y,
                                     int32_t w, int32_t h, int32_t z)
    : TQXCustomPDFType(owner),
      FTitle(Title),
      FCharSet(owner ? owner->OutlineCharset : 0),
      FDestMode(Mode),
      FDestX(x),
      FDestY(y),
      FDestW(w),
      FDestH(h),
      FDestZoom(z),
      FDestName(DestName) {}

std::unique_ptr<TQXPDFOutlineNode> TQXPDFOutlineNode::CreateStd(TQXPDFFile* owner, std::u16string_view Title,
                                                                std::u16string_view DestName, int32_t Mode,
                                                                int32_t x, int32_t y, int32_t w, int32_t h,
                                                                int32_t z) {
  auto node = std::make_unique<TQXPDFOutlineNode>(owner, Title, DestName, Mode, x, y, w, h, z);
  if (node->FCharSet == kUtf8CodePage) node->FTitle = TextOfUtf8Bytes(Title);
  return node;
}

std::string TQXPDFOutlineNode::AsString() {
  std::string text =
      Owner->DestString(FDestPage, FDestMode, FDestX, FDestY, FDestW, FDestH, FDestZoom, FDestName, false);
  TQXCustomPDFType* parent = ParentNode;
  AppendReference(text, "\n/Parent ", parent ? parent : FParent);
  AppendReference(text, " /Next ", FNext);
  AppendReference(text, " /First ", FFirst);
  AppendReference(text, " /Prev ", FPrev);
  AppendReference(text, " /Last ", FLast);
  if (FFirst && !Owner->FDeviceModesEx.Has(qxDontWriteOutlineCountProperty))
    text += " /Count " + IntToStr(Owner->FOpenOutlineItems ? FDescendants : -FDescendants);
  return text;
}

void TQXPDFOutlineNode::WriteIt() {
  if (!Owner) throw Error("Object has no owner");
  std::replace(FTitle.begin(), FTitle.end(), u'\t', u' ');
  UpdateXRef();
  Owner->RawWriteLN(ObjStart());
  Owner->RawWriteLN("/Title(" + CleanString(EncryptStr("\xFE\xFF" + UTF16BEBytes(FTitle))) + ")");
  Owner->RawWriteLN(AsString());
  Owner->RawWriteLN(">>\r\nendobj");
}

std::string TQXPDFOutline::AsString() {
  if (!FFirst) return {};
  return "/Count " + IntToStr(FCount) + "\n/First " + FFirst->AsReferenceString() + "\n/Last " +
         FLast->AsReferenceString();
}

void TQXPDFOutline::WriteIt() {
  std::vector<TQXPDFOutlineNode*> nodes;
  for (TQXPDFOutlineNode* node = FFirst; node; node = Following(node)) nodes.push_back(node);
  FCount = static_cast<int32_t>(nodes.size());
  for (TQXPDFOutlineNode* node : nodes) node->FDescendants = 0;
  for (auto node = nodes.rbegin(); node != nodes.rend(); ++node)
    if ((*node)->ParentNode) (*node)->ParentNode->FDescendants += (*node)->FDescendants + 1;
  for (TQXPDFOutlineNode* node : nodes) node->WriteIt();
  TQXCustomPDFType::WriteIt();
}

// Without a parent it becomes the last entry of the top level.
void TQXPDFOutline::Append(TQXPDFOutlineNode* parent, TQXPDFOutlineNode* node) {
  TQXPDFOutlineNode*& first = parent ? parent->FFirst : FFirst;
  TQXPDFOutlineNode*& last = parent ? parent->FLast : FLast;
  node->FParent = this;
  node->ParentNode = parent;
  node->FPrev = last;
  (last ? last->FNext : first) = node;
  last = FLastNode = node;
}

void TQXPDFOutline::Add(TQXPDFOutlineNode* parent, TQXPDFOutlineNode* node) {
  Append(parent ? parent->ParentNode : nullptr, node);
}

void TQXPDFOutline::AddChild(TQXPDFOutlineNode* parent, TQXPDFOutlineNode* node) {
  Append(parent, node);
}

int32_t TQXPDFFile::AddOutlineNode(std::unique_ptr<TQXPDFOutlineNode> node, int32_t levelmode,
                                   int32_t level) {
  TQXPDFOutline& outline = *OpenCatalog().FOutline;
  auto take = [this](std::unique_ptr<TQXPDFOutlineNode> entry) {
    entry->Owner = this;
    entry->FCharSet = OutlineCharset;
    entry->FDestPage = CurrentPage ? CurrentPage.get() : LastPage;
    FPDFAllOutlineNodes.push_back(std::move(entry));
    return FPDFAllOutlineNodes.back().get();
  };
  TQXPDFOutlineNode* entry = take(std::move(node));
  auto id = static_cast<int32_t>(FPDFAllOutlineNodes.size());

  TQXPDFOutlineNode* last = outline.FLastNode;
  // Some entries have a number and no place in the tree.
  TQXPDFOutlineNode* named = level >= 1 && level < id ? FPDFAllOutlineNodes[size_t(level) - 1].get() : last;
  if (named && !named->FParent) named = last;

  switch (levelmode) {
    case kOutlineUp:
      if (last && last->ParentNode) outline.FLastNode = last->ParentNode;
      if (level == 0) outline.Add(outline.FLastNode, entry);
      break;
    case kOutlineByLevels: {
      constexpr int32_t kMostEmptyLevels = 100;
      for (int32_t i = 1; i < std::min(level, kMostEmptyLevels); ++i)
        outline.AddChild(outline.FLastNode,
                         take(TQXPDFOutlineNode::CreateStd(this, {}, {}, 0, 0, 0, 0, 0, 0)));
      if (level > 0)
        outline.AddChild(outline.FLastNode, entry);
      else
        outline.Add(Above(last, -int64_t(level)), entry);
      break;
    }
    case kOutlineBelowLast: outline.AddChild(last, entry); break;
    case kOutlineBehindNumber:
      outline.Add(level == 0 ? nullptr : Above(named, -int64_t(level)), entry);
      break;
    case kOutlineBelowNumber:
      level == 0 ? outline.Add(nullptr, entry) : outline.AddChild(named, entry);
      break;
    default: outline.Add(last, entry);
  }
  return id;
}

void TQXPDFFile::GoOnBesideOutlineNode(int32_t number) {
  if (number >= 1 && number <= std::ssize(FPDFAllOutlineNodes))
    OpenCatalog().FOutline->FLastNode = FPDFAllOutlineNodes[static_cast<size_t>(number) - 1].get();
}

}  // namespace vexa
