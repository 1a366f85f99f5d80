#include "formats/docx/vocabulary.h"

#include <algorithm>
#include <array>

#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {

constexpr QXDOCXPart QXDOCXParts[] = {
    {"document.xml", "application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml",
     "http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument"},
    {"stylesWithEffects.xml", "application/vnd.openxmlformats-officedocument.wordprocessingml.styles+xml",
     "http://schemas.microsoft.com/office/2007/relationships/stylesWithEffects"},
    {"styles.xml", "application/vnd.openxmlformats-officedocument.wordprocessingml.styles+xml",
     "http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles"},
    {"footer_", "application/vnd.openxmlformats-officedocument.wordprocessingml.footer+xml",
     "http://schemas.openxmlformats.org/officeDocument/2006/relationships/footer"},
    {"header_", "application/vnd.openxmlformats-officedocument.wordprocessingml.header+xml",
     "http://schemas.openxmlformats.org/officeDocument/2006/relationships/header"},
    {"footnotes.xml", "application/vnd.openxmlformats-officedocument.wordprocessingml.footnotes+xml",
     "http://schemas.openxmlformats.org/officeDocument/2006/relationships/footnotes"},
    {"fonttable.xml", "application/vnd.openxmlformats-officedocument.wordprocessingml.fontTable+xml",
     "http://schemas.openxmlformats.org/officeDocument/2006/relationships/fontTable"},
    {"numbering.xml", "application/vnd.openxmlformats-officedocument.wordprocessingml.numbering+xml",
     "http://schemas.openxmlformats.org/officeDocument/2006/relationships/numbering"},
    {"docProp/core.xml", "application/vnd.openxmlformats-package.core-properties+xml",
     "http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties"},
    {"docProp/app.xml", "application/vnd.openxmlformats-officedocument.extended-properties+xml",
     "http://schemas.openxmlformats.org/officeDocument/2006/relationships/extended-properties"},
    {"settings.xml", "application/vnd.openxmlformats-officedocument.wordprocessingml.settings+xml",
     "http://schemas.openxmlformats.org/officeDocument/2006/relationships/settings"},
};

// clang-format off
constexpr std::string_view QXDOCXItemNames[] = {
    "UNDEFINED", "document", "pgMar", "p", "t", "r", "i", "b", "u", "vertAlign", "strike", "dstrike",
    "vanish", "smallCaps", "caps", "highlight", "bidi", "pageBreakBefore", "pBdr", "shd",
    "contextualSpacing", "top", "left", "right", "between", "bottom", "insideH", "insideV", "rPrDefault",
    "pPrDefault", "spacing", "ind", "pPr", "rPr", "jc", "textAlignment", "lastRenderedPageBreak", "style",
    "styles", "name", "br", "cr", "dayLong", "dayShort", "noBreakHyphen", "softHyphen", "sym", "rFonts",
    "sz", "w", "szCs", "lang", "bCs", "noProof", "shadow", "rStyle", "color", "basedOn", "keepNext",
    "keepLines", "qFormat", "next", "pStyle", "nfStyle", "sdtPr", "alias", "font", "charset", "embedBold",
    "embedRegular", "embedBoldItalic", "altName", "numbering", "num", "numPr", "numId", "ilvl",
    "abstractNum", "abstractNumId", "nsid", "multiLevelType", "lvl", "numFmt", "lvlOverride", "start",
    "end", "isLgl", "lvlText", "lvlJc", "tabs", "tab", "outlineLvl", "tbl", "tblPr", "tblPrEx",
    "tblCellMar", "tblBorders", "tblInd", "tblW", "tr", "trPr", "trHeight", "tc", "tcPr", "tcMar", "tcW",
    "tblGrid", "gridCol", "gridSpan", "vMerge", "hMerge", "tblStylePr", "tcBorders", "drawing",
    "txbxContent", "body", "sectPr", "pgSz", "type", "cols", "headerReference", "footerReference",
    "footnoteReference", "footnoteRef", "smartTag", "customXml", "customXmlPr", "attr", "ftr", "hdr",
    "footnote", "endnote", "endnotes", "fldSimple", "bookmarkStart", "bookmarkEnd", "titlePg", "fldChar",
    "instrText", "pict", "docDefaults", "trackRevisions", "defaultTabStop",
};
// clang-format on

namespace {

// Every tag of a part is looked up, so the names stand in a hash table. A taken slot passes to the next.
constexpr size_t kItemSlots = 1024;

constexpr size_t SlotOfItem(std::string_view name) {
  size_t hash = 0;
  for (const char c : name) hash = hash * 31 + static_cast<uint8_t>(c | 0x20);
  return hash % kItemSlots;
}

constexpr auto kItemOfSlot = [] {
  std::array<TQXDOCXItemType, kItemSlots> items{};
  for (size_t item = 1; item < std::size(QXDOCXItemNames); ++item) {
    size_t slot = SlotOfItem(QXDOCXItemNames[item]);
    while (items[slot] != qxdocx_UNDEFINED) slot = (slot + 1) % kItemSlots;
    items[slot] = static_cast<TQXDOCXItemType>(item);
  }
  return items;
}();

struct Highlight {
  std::string_view name;
  Colour colour;
};
constexpr Highlight kHighlights[] = {
    {"black", Rgb(0, 0, 0)},           {"blue", Rgb(0, 0, 255)},         {"cyan", Rgb(0, 255, 255)},
    {"green", Rgb(0, 255, 0)},         {"magenta", Rgb(255, 0, 255)},    {"red", Rgb(255, 0, 0)},
    {"yellow", Rgb(255, 255, 0)},      {"white", Rgb(255, 255, 255)},    {"darkBlue", Rgb(0, 0, 128)},
    {"darkCyan", Rgb(0, 128, 128)},    {"darkGreen", Rgb(0, 128, 0)},    {"darkMagenta", Rgb(128, 0, 128)},
    {"darkRed", Rgb(128, 0, 0)},       {"darkYellow", Rgb(128, 128, 0)}, {"darkGray", Rgb(128, 128, 128)},
    {"lightGray", Rgb(192, 192, 192)},
};

}  // namespace

TQXDOCXItemType QXDOCXItemLookup(std::string_view localName) {
  for (size_t slot = SlotOfItem(localName);; slot = (slot + 1) % kItemSlots) {
    const TQXDOCXItemType item = kItemOfSlot[slot];
    const std::string_view name = QXDOCXItemNames[item];
    if (item == qxdocx_UNDEFINED || name == localName || SameText(name, localName)) return item;
  }
}

std::optional<int> QXDOCXIndexOf(std::span<const std::string_view> names, std::string_view name) {
  const auto found = std::ranges::find(names, name);
  return found != names.end() ? std::optional(static_cast<int>(found - names.begin())) : std::nullopt;
}

std::optional<int> QXDOCXLineOf(std::string_view name) {
  const std::optional<int> line = QXDOCXIndexOf(QXDOCXBorderNames, name);
  return line == kLineThick ? kLineDouble : line;
}

const QXDOCXSide* QXDOCXSideOf(TQXDOCXItemType element) {
  if (element == qxdocx_start) element = qxdocx_left;
  if (element == qxdocx_end) element = qxdocx_right;
  const auto found = std::ranges::find(QXDOCXSides, element, &QXDOCXSide::element);
  return found != std::end(QXDOCXSides) ? found : nullptr;
}

std::string QXDOCXColorText(Colour colour) {
  if (colour == kNoColour) return "auto";
  return IntToHex((colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF), 6);
}

std::string_view QXDOCXHighlightName(Colour colour) {
  const auto found = std::ranges::find(kHighlights, colour, &Highlight::colour);
  return found != std::end(kHighlights) ? found->name : std::string_view();
}

Colour QXDOCXHighlightColor(std::string_view name) {
  const auto found = std::ranges::find(kHighlights, name, &Highlight::name);
  return found != std::end(kHighlights) ? found->colour : kNoColour;
}

}  // namespace vexa
