// The tree of bookmarks that readers show beside the pages.
#pragma once

#include <string>

#include "pdf/objects/object.h"

namespace vexa {

// Where a new entry goes, and what its level says.
enum OutlinePlace : int32_t {
  kOutlineBesideLast = 1,
  kOutlineUp = 2,        // one level; with a level the entry itself is left out
  kOutlineByLevels = 3,  // so many levels deeper or higher
  kOutlineBelowLast = 4,
  kOutlineBehindNumber = 5,  // the level is the number of an entry
  kOutlineBelowNumber = 6,
};

class TQXPDFOutlineNode : public TQXCustomPDFType {
 public:
  // Modes 0 to 7: /XYZ, /Fit, /FitV, /FitH, /FitR, /FitB, /FitBV, /FitBH. Points from the top of the page.
  TQXPDFOutlineNode(TQXPDFFile* owner, std::u16string_view Title, std::u16string_view DestName, int32_t Mode,
                    int32_t x, int32_t y, int32_t w, int32_t h, int32_t z);
  // With a title of 8-bit text in UTF-16 units, read as UTF-8 when the device's OutlineCharset says so.
  static std::unique_ptr<TQXPDFOutlineNode> CreateStd(TQXPDFFile* owner, std::u16string_view Title,
                                                      std::u16string_view DestName, int32_t Mode, int32_t x,
                                                      int32_t y, int32_t w, int32_t h, int32_t z);
  std::string AsString() override;
  void WriteIt() override;

  TQXPDFOutlineNode* ParentNode = nullptr;
  std::u16string FTitle;
  TQXPDFPage* FDestPage = nullptr;
  int32_t FCharSet = 0;
  int32_t FDestMode, FDestX, FDestY, FDestW, FDestH, FDestZoom;
  std::u16string FDestName;
  TQXPDFOutline* FParent = nullptr;
  TQXPDFOutlineNode *FNext = nullptr, *FPrev = nullptr;
  TQXPDFOutlineNode *FFirst = nullptr, *FLast = nullptr;
  int32_t FDescendants = 0;  // counted when the outline is written
};

class TQXPDFOutline : public TQXCustomPDFType {
 public:
  explicit TQXPDFOutline(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  std::string AsString() override;
  void WriteIt() override;
  void Add(TQXPDFOutlineNode* parent, TQXPDFOutlineNode* node);       // last sibling of parent's chain
  void AddChild(TQXPDFOutlineNode* parent, TQXPDFOutlineNode* node);  // last child of parent

  TQXPDFOutlineNode* FLastNode = nullptr;
  TQXPDFOutlineNode *FFirst = nullptr, *FLast = nullptr;

 private:
  void Append(TQXPDFOutlineNode* parent, TQXPDFOutlineNode* node);
  int32_t FCount = 0;
};

}  // namespace vexa
