// A paragraph or object takes some 500 bytes of memory, and next to nothing of an archive that repeats it.
// A package may therefore hold only as many of them as its own size makes credible.
#include <algorithm>

#include "formats/docx/read/reading.h"
#include "platform/runtime/error.h"

namespace vexa::docx {
namespace {

// Cells that differ in a few digits take three bytes of the archive each, lines of text dozens.
constexpr int64_t kPiecesOfAny = 250'000, kPiecesPerByte = 2;

[[noreturn]] void RefusePackage() {
  throw Error("The package unfolds to too many paragraphs and objects");
}

// A character of four bytes becomes an object.
int64_t CountLongCharacters(std::string_view utf8) {
  return std::ranges::count_if(utf8, [](uint8_t byte) { return byte >= 0xF0; });
}

// The first paragraph of a cell is the cell, and is counted in its place.
bool MakesPiece(const Tag& tag) {
  switch (tag.kind) {
    case qxdocx_p:
    case qxdocx_tr:
    case qxdocx_sym:
    case qxdocx_dayLong:
    case qxdocx_dayShort:
    case qxdocx_fldSimple:
    case qxdocx_bookmarkStart:
    case qxdocx_bookmarkEnd:
    case qxdocx_footnoteReference:
    case qxdocx_footnoteRef:
    case qxdocx_txbxContent: return true;
    case qxdocx_tc: return tag.closed;
    case qxdocx_fldChar: return tag.Word("fldCharType") == "begin";
    case qxdocx_br: return tag.Word("type") == "page" || tag.Word("type") == "column";
    default:
      return tag.Is(qxdoc_prefix_a, "blip") || tag.Is(qxdoc_prefix_v, "imagedata") ||
             tag.Is(qxdoc_prefix_v, "rect");
  }
}

void CountPiecesIn(TQXDOCXReadState& xml, const Tag& parent, int64_t& left) {
  xml.ForChildren(parent, [&](const Tag& tag) {
    if ((left -= MakesPiece(tag)) < 0) RefusePackage();
    CountPiecesIn(xml, tag, left);
  });
}

}  // namespace

int64_t MostPiecesOf(int64_t packageSize) {
  return kPiecesOfAny + kPiecesPerByte * packageSize;
}

void Reading::CountPiece() {
  if (--piecesLeft_ < 0) RefusePackage();
}

// Before anything of a part is built. What this estimate misses, CountPiece meets later.
void Reading::RefuseTooManyPieces(std::string_view xml) const {
  int64_t left = piecesLeft_ - CountLongCharacters(xml);
  if (left < 0) RefusePackage();
  if (std::ranges::count(xml, '<') <= left)
    return;  // as in nearly all files, which are then scanned only once
  TQXDOCXReadState scan(xml);
  if (const std::optional<Tag> root = scan.Root()) CountPiecesIn(scan, *root, left);
}

}  // namespace vexa::docx
