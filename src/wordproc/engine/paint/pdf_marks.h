// The marks of a tagged PDF. The painter says before each drawing what it belongs to; at most one marked
// sequence is open at a time, so the marks balance whatever happens.
//
//   Table > TR > TH, TD > P        L > LI > Lbl, LBody > L        P, H1 ... > Link, Figure
//
// Elements are defined with their parents before their first content, once in an export run.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "platform/graphics/device_context.h"
#include "wordproc/core/engine_link.h"

namespace vexa {

// The elements that one export run has defined. It outlives the page, as paragraphs and tables do.
struct PdfStructure {
  struct ListItem {
    uint32_t list = 0, label = 0, body = 0;  // elements
    const ListItem* outer = nullptr;
    std::pair<int, int> depth;  // indent and level
    std::u16string tag;
    bool bullet = false;
  };

  // Where the last line inside a hyperlink ended. A link can go on for thousands of pages.
  struct LineInLink {
    const TParagraph* par = nullptr;
    int pos = 0;
    const TQXTextObj* link = nullptr;  // null when it was closed there
  };

  // What pages have in common.
  struct Repeated {
    uint32_t number = 0;  // of the drawing in the PDF; 0 while it is painted anew each time
    int64_t painted = 0;  // characters, until then
  };

  void Clear() {
    lineInLink = {};
    elements.clear();
    listItems.clear();
    repeated.clear();
    longTargets.clear();
    checkBoxes.clear();
  }

  int run = 0;
  bool onlyWriteP = false;                           // no elements for tables, rows and cells
  std::unordered_map<uint64_t, uint32_t> elements;   // by paragraph or object, and role
  std::unordered_map<uint32_t, ListItem> listItems;  // by paragraph
  std::unordered_map<uint64_t, Repeated> repeated;   // by what they show
  LineInLink lineInLink;
  std::unordered_map<const TQXTextObj*, uint32_t> longTargets;  // of links, which their records name
  std::unordered_set<int> checkBoxes;                           // that have been painted, by their numbers
};

class PdfMarks {
 public:
  PdfMarks(DeviceContext& dc, EngineLink& engine, PdfStructure& structure, bool active);
  ~PdfMarks();
  PdfMarks(const PdfMarks&) = delete;
  PdfMarks& operator=(const PdfMarks&) = delete;

  bool Active() const { return active_; }

  // What is drawn next is ...
  void Text(const TParagraph& par, int pos, const TQXTextObj* link) {
    if (active_) BeginText(par, pos, link);
  }
  void Number(const TParagraph& par);
  void Figure(const TQXTextObj& object, const TQXTextObj* link);
  void Decoration() {
    if (active_) BeginDecoration();
  }
  void Cell(const TParagraph& cell, int columns);  // it keeps its place in the table even without content

  // While it is set, everything is decoration: headers, footers and repeated rows.
  bool repeated = false;

 private:
  enum class Role : uint8_t { Own, Text, List, Item, Label, Link, Figure };
  struct Element {
    uint32_t id = 0;
    std::u16string_view type = {};
  };
  struct Kind {
    std::u16string tag;
    bool listItem = false;
    int labelEnd = 0;  // where the number is part of the text
  };

  void BeginText(const TParagraph& par, int pos, const TQXTextObj* link);
  void BeginDecoration();
  void Begin(const Element& element, std::u16string_view properties = {});
  void End();

  Kind KindOf(const TParagraph& par) const;
  uint32_t* Find(uint32_t owner, Role role);
  uint32_t Define(uint32_t owner, Role role, std::u16string_view type, uint32_t parent,
                  std::u16string_view properties = {});
  uint32_t ElementOf(const TQXTextObj& link);
  uint32_t Container(const TParagraph& par, int columns = 1);
  const PdfStructure::ListItem* ItemBefore(const TParagraph& par) const;
  const PdfStructure::ListItem& Item(const TParagraph& par, const Kind& kind);
  void Enter(const TParagraph& par);

  DeviceContext& dc_;
  EngineLink& engine_;
  PdfStructure& structure_;
  const bool active_;
  uint32_t open_ = 0;  // the element of the open sequence, or kDecoration
  // The paragraph that was last entered.
  const TParagraph* par_ = nullptr;
  std::u16string textType_;
  uint32_t text_ = 0, label_ = 0;
  int labelEnd_ = 0;
};

}  // namespace vexa
