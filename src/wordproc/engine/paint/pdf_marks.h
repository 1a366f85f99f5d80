// The marks of a tagged PDF. The painter says before each drawing what it belongs to; at most one marked
// sequence is open at a time, so the marks balance whatever happens.
//
//   Table > TR > TD > P        L > LI > Lbl, LBody        P, H1 ... > Link, Figure
//
// Elements are defined with their parents before their first content, once in an export run.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

#include "platform/graphics/device_context.h"
#include "wordproc/core/engine_link.h"

namespace vexa {

// The elements that one export run has defined. It outlives the page, as paragraphs and tables do.
struct PdfStructure {
  int run = 0;
  bool onlyWriteP = false;                          // no elements for tables, rows and cells
  std::unordered_map<uint64_t, uint32_t> elements;  // by paragraph or object, and role
};

class PdfMarks {
 public:
  PdfMarks(DeviceContext& dc, EngineLink& engine, PdfStructure& structure, bool active);
  ~PdfMarks();
  PdfMarks(const PdfMarks&) = delete;
  PdfMarks& operator=(const PdfMarks&) = delete;

  // What is drawn next is ...
  void Text(const TParagraph& par, const TQXTextObj* link = nullptr) {
    if (active_) BeginText(par, link);
  }
  void Number(const TParagraph& par);
  void Figure(const TQXTextObj& object);
  void Decoration() {
    if (active_) BeginDecoration();
  }
  void EmptyCell(const TParagraph& cell);  // keeps its place in the table without content

  // While it is set, everything is decoration: headers, footers and repeated rows.
  bool repeated = false;

 private:
  enum class Role : uint8_t { Own, Text, List, Label, Link, Figure };
  struct Element {
    uint32_t id = 0;
    std::u16string_view type = {};
  };
  struct Kind {
    std::u16string tag;
    bool listItem = false;
  };

  void BeginText(const TParagraph& par, const TQXTextObj* link);
  void BeginDecoration();
  void Begin(const Element& element, std::u16string_view properties = {});
  void End();

  Kind KindOf(const TParagraph& par) const;
  uint32_t* Find(uint32_t owner, Role role);
  uint32_t Define(uint32_t owner, Role role, std::u16string_view type, uint32_t parent,
                  std::u16string_view properties = {});
  uint32_t Container(const TParagraph& par);
  uint32_t List(const TParagraph& par, const Kind& kind);
  void Enter(const TParagraph& par);

  DeviceContext& dc_;
  EngineLink& engine_;
  PdfStructure& structure_;
  const bool active_;
  uint32_t open_ = 0;  // the element of the open sequence, or kDecoration
  // The paragraph that was last entered.
  const TParagraph* par_ = nullptr;
  std::u16string textType_;
  uint32_t text_ = 0, item_ = 0;
};

}  // namespace vexa
