#include "wordproc/engine/paint/pdf_marks.h"

#include <algorithm>
#include <atomic>
#include <utility>
#include <vector>

#include "platform/graphics/command_records.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

constexpr uint32_t kDecoration = 1;
constexpr int kDeepestHeading = 6;

// Several engines may print into one PDF, so the numbers are the process's.
uint32_t NewElementId() {
  static std::atomic<uint32_t> last{kDecoration};
  uint32_t id;
  do id = ++last;
  while (id <= kDecoration);
  return id;
}

// Names the layout element that the export has defined for the paragraph's style.
std::u16string StyleProperty(const TParagraph& par) {
  return par.Style() > 0 ? u"/StyNo " + IntToStr16(par.Style()) + u";" : u"";
}

std::u16string AltProperty(std::u16string_view text) {
  std::u16string property = u"\"Alt=";
  for (char16_t c : text) property.append(c == u'"' ? 2 : 1, c);
  return property + u"\"";
}

std::u16string_view TableType(const TParagraph& par) {
  if (par.ParagraphType() == qxIsTable) return u"Table";
  if (par.ParagraphType() == qxIsTableRow) return u"TR";
  return par.Has(paprIsTable) ? u"TD" : u"";
}

}  // namespace

PdfMarks::PdfMarks(DeviceContext& dc, EngineLink& engine, PdfStructure& structure, bool active)
    : dc_(dc), engine_(engine), structure_(structure), active_(active) {
  if (active && std::exchange(structure.run, engine.vexaParRun) != engine.vexaParRun)
    structure.elements.clear();
}

PdfMarks::~PdfMarks() {
  try {
    End();
  } catch (const std::exception&) {
    // A recording that takes no more bytes is lost as a whole, and its owner hears of it.
  }
}

void PdfMarks::BeginText(const TParagraph& par, const TQXTextObj* link) {
  if (repeated) return BeginDecoration();
  Enter(par);
  if (link) return Begin({Define(link->RunningNr(), Role::Link, u"Link", text_), u"Link"});
  if (open_ != text_) Begin({text_, textType_}, StyleProperty(par));
}

void PdfMarks::Number(const TParagraph& par) {
  if (!active_) return;
  if (repeated || !KindOf(par).listItem) return BeginText(par, nullptr);
  Enter(par);
  Begin({Define(par.IDPTR(), Role::Label, u"Lbl", item_), u"Lbl"});
}

void PdfMarks::Figure(const TQXTextObj& object) {
  if (!active_) return;
  if (repeated || !object.ParentPar()) return BeginDecoration();
  std::u16string type;
  bool listItem = false;
  if (engine_.PDFTag_MapNames) engine_.PDFTag_MapNames(type, u"@@@IMAGE@@@", listItem);
  if (type.empty()) type = u"Figure";
  Enter(*object.ParentPar());
  const std::u16string alt = object.Name().empty() ? u"" : AltProperty(object.Name());
  Begin({Define(object.RunningNr(), Role::Figure, type, text_, alt), type});
}

void PdfMarks::EmptyCell(const TParagraph& cell) {
  if (active_ && !repeated) Container(cell);
}

void PdfMarks::BeginDecoration() {
  if (open_ == kDecoration) return;
  End();
  QXGdiCommentTextEx(dc_, record::BeginMark, record::Artifact, 0, 0, {}, u"Layout", {});
  open_ = kDecoration;
}

void PdfMarks::Begin(const Element& element, std::u16string_view properties) {
  if (open_ == element.id) return;
  End();
  QXGdiCommentTextEx(dc_, record::BeginMark, record::FindOrCreate, element.id, 0, {}, element.type,
                     properties);
  open_ = element.id;
}

void PdfMarks::End() {
  if (std::exchange(open_, 0)) QXGdiCommentText(dc_, record::EndMark, {}, {});
}

// The host's names for styles come first, then what the paragraph says of itself.
PdfMarks::Kind PdfMarks::KindOf(const TParagraph& par) const {
  Kind kind;
  if (par.Style() > 0 && engine_.PDFTag_MapNames) {
    const std::u16string style = par.ABaseStyleName();
    if (!style.empty()) engine_.PDFTag_MapNames(kind.tag, style, kind.listItem);
  }
  if (!kind.tag.empty()) return kind;
  if (const std::u16string style = par.Style() > 0 ? par.ABaseStyleName() : u"";
      style.size() == 2 && (style[0] == u'H' || style[0] == u'h') && style[1] >= u'1' &&
      style[1] <= u'0' + kDeepestHeading)
    return {{u'H', style[1]}};
  if (const int level = par.AGetDefInherited(attr::ParIsOutline, 0); level > 0)
    return {u"H" + IntToStr16(std::min(level, kDeepestHeading))};
  return par.Number() > 0 ? Kind{u"L", true} : Kind{u"P"};
}

uint32_t* PdfMarks::Find(uint32_t owner, Role role) {
  auto found = structure_.elements.find(uint64_t{owner} << 8 | static_cast<uint8_t>(role));
  return found == structure_.elements.end() ? nullptr : &found->second;
}

uint32_t PdfMarks::Define(uint32_t owner, Role role, std::u16string_view type, uint32_t parent,
                          std::u16string_view properties) {
  uint32_t& id = structure_.elements[uint64_t{owner} << 8 | static_cast<uint8_t>(role)];
  if (id == 0) {
    id = NewElementId();
    QXGdiCommentTextEx(dc_, record::StructureElement, 0, id, parent, {}, type, properties);
  }
  return id;
}

// The element of the innermost cell around the paragraph's text, or 0.
uint32_t PdfMarks::Container(const TParagraph& par) {
  if (structure_.onlyWriteP) return 0;
  std::vector<const TParagraph*> undefined;
  uint32_t parent = 0;
  for (const TParagraph* up = &par; up && !parent; up = up->ParentPar()) {
    if (TableType(*up).empty()) continue;
    if (const uint32_t* known = Find(up->IDPTR(), Role::Own))
      parent = *known;
    else
      undefined.push_back(up);
  }
  for (auto down = undefined.rbegin(); down != undefined.rend(); ++down)
    parent = Define((*down)->IDPTR(), Role::Own, TableType(**down), parent);
  return parent;
}

// An item joins the list of the item before it, if that is of the same kind.
uint32_t PdfMarks::List(const TParagraph& par, const Kind& kind) {
  const TParagraph* before = par.LogPrevPar();
  const uint32_t* list = before ? Find(before->IDPTR(), Role::List) : nullptr;
  if (!list || KindOf(*before).tag != kind.tag) return Define(par.IDPTR(), Role::List, u"L", Container(par));
  return structure_.elements[uint64_t{par.IDPTR()} << 8 | static_cast<uint8_t>(Role::List)] = uint32_t{*list};
}

void PdfMarks::Enter(const TParagraph& par) {
  if (std::exchange(par_, &par) == &par) return;
  const Kind kind = KindOf(par);
  if (!kind.listItem) {
    textType_ = kind.tag;
    text_ = Define(par.IDPTR(), Role::Text, textType_, Container(par));
    return;
  }
  // The paragraph's own number is even and may stand for its cell; the odd one behind it is free.
  const uint32_t* known = Find(par.IDPTR() + 1, Role::Own);
  item_ = known ? *known : Define(par.IDPTR() + 1, Role::Own, u"LI", List(par, kind));
  if (par.Number() > 0) Define(par.IDPTR(), Role::Label, u"Lbl", item_);
  textType_ = u"LBody";
  text_ = Define(par.IDPTR(), Role::Text, textType_, item_);
}

}  // namespace vexa
