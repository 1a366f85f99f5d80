// A paragraph takes some 600 bytes of memory, and next to nothing of an archive that repeats it. A package
// may therefore hold only as much as its own size makes credible.
#include <algorithm>
#include <span>
#include <utility>

#include "formats/docx/read/reading.h"
#include "platform/canvas/picture.h"
#include "platform/canvas/picture_work.h"
#include "platform/runtime/error.h"
#include "wordproc/objects/image.h"

namespace vexa::docx {
namespace {

// Cells that differ in a few digits take three bytes of the archive each, lines of text dozens.
constexpr int64_t kCharactersOfAny = 6'400'000, kCharactersPerByte = 16;

[[noreturn]] void RefusePackage() {
  throw Error("The package unfolds to too many paragraphs and objects");
}

// How often a text goes from Latin, Greek or Cyrillic letters to those of another script, or back.
int64_t ScriptChanges(std::string_view utf8) {
  constexpr uint8_t kFirstContinuation = 0x80, kFirstLead = 0xC0, kLastCyrillic = 0xD4, kPunctuation = 0xE2;
  int64_t changes = 0;
  bool wasOther = false;
  for (const uint8_t byte : utf8) {
    if (byte <= ' ' || (byte >= kFirstContinuation && byte < kFirstLead)) continue;
    const bool other = byte > kLastCyrillic && byte != kPunctuation;
    changes += other != wasOther;
    wasOther = other;
  }
  return changes;
}

// Small capitals are a run of their own. Outside of them few words have capitals behind other letters.
int64_t CapitalsWithinWords(std::string_view utf8) {
  int64_t count = 0;
  for (size_t at = 1; at < utf8.size(); ++at)
    count += (utf8[at - 1] >= 'a') & (utf8[at - 1] <= 'z') & (utf8[at] >= 'A') & (utf8[at] <= 'Z');
  return count;
}

// Arabic and its like take four times as long as ASCII, and with each change of script a line has one more
// run. A character beyond the first plane becomes an object; it has four bytes, or a reference of six digits.
int64_t CostOfText(std::string_view utf8) {
  constexpr int kRunOfLine = 6;
  constexpr size_t kShortReference = sizeof "&#x20AC;" - 1;
  int64_t objects = std::ranges::count_if(utf8, [](uint8_t byte) { return byte >= 0xF0; });
  int64_t references = 0;  // each may be of another script than the text around it
  for (size_t at = 0; (at = utf8.find("&#", at)) != utf8.npos; ++at, ++references)
    objects += utf8.substr(at, kShortReference).find(';') == utf8.npos;
  const int64_t others = std::ranges::count_if(utf8, [](uint8_t byte) { return byte >= 0x80; });
  const int64_t runs = references + CapitalsWithinWords(utf8) + (others > 0 ? ScriptChanges(utf8) : 0);
  return std::ssize(utf8) + others + objects * cost::kObject + runs * kRunOfLine;
}

int CostOf(const Tag& tag) {
  switch (tag.kind) {
    case qxdocx_p:
    case qxdocx_tr:
    case qxdocx_tc: return cost::kParagraph;
    case qxdocx_r: return cost::kRun;
    case qxdocx_sym:
    case qxdocx_dayLong:
    case qxdocx_dayShort:
    case qxdocx_fldSimple:
    case qxdocx_bookmarkStart:
    case qxdocx_bookmarkEnd:
    case qxdocx_footnoteRef: return cost::kObject;
    case qxdocx_footnoteReference: return cost::kObject + cost::kBlock;
    case qxdocx_txbxContent: return cost::kObject + cost::kTextBox;
    case qxdocx_headerReference:
    case qxdocx_footerReference: return cost::kBlock;

    case qxdocx_fldChar: return tag.Word("fldCharType") == "begin" ? cost::kObject : 0;
    case qxdocx_br:
      return tag.Word("type") == "page" || tag.Word("type") == "column" ? cost::kParagraph : cost::kLine;
    default:
      if (tag.Is(qxdoc_prefix_w, "endnoteReference")) return cost::kObject + cost::kBlock;
      return tag.Is(qxdoc_prefix_a, "blip") || tag.Is(qxdoc_prefix_v, "imagedata") ||
                     tag.Is(qxdoc_prefix_v, "rect") || tag.Is(qxdoc_prefix_w, "hyperlink")
                 ? cost::kObject
                 : 0;
  }
}

void SpendOn(std::string_view part, TQXDOCXReadState& xml, const Tag& parent, int64_t& left) {
  bool cellIsFresh = parent.kind == qxdocx_tc;  // its first paragraph is the cell itself
  xml.ForChildren(parent, [&](const Tag& tag) {
    if (tag.kind != qxdocx_p || !std::exchange(cellIsFresh, false)) left -= CostOf(tag);
    if (const size_t start = xml.Position(); tag.name == "t")
      left -= CostOfText(part.substr(start, part.find('<', start) - start));
    if (left < 0) RefusePackage();
    SpendOn(part, xml, tag, left);
  });
}

}  // namespace

int64_t MostCharactersOf(int64_t packageSize) {
  return kCharactersOfAny + kCharactersPerByte * packageSize;
}

void Reading::CountPicture(std::string_view file) {
  constexpr int64_t kWorkPerByteOfJpeg = 32;  // a package packs them no further, unless they are padded
  if (!countedPictures_.insert(std::hash<std::string_view>()(file)).second) return;
  const std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(file.data()), file.size());
  pictureBudget_.Take(PictureWork(bytes));
  if (DetectImage(bytes) == ImageKind::Jpeg) pictureBudget_.Take(kWorkPerByteOfJpeg * std::ssize(bytes));
}

// Its records are kept in today's form, in which some pictures are no longer packed.
void Reading::CountOldMetafile(const TQXObject& picture, int64_t fileSize) {
  constexpr int64_t kWorkPerByteKept = 8;
  const std::span<const uint8_t> kept = picture.Graphic()->Bytes();
  pictureBudget_.Take(std::max(PictureWork(kept), kWorkPerByteKept * (std::ssize(kept) - fileSize)));
}

void Reading::CountPicturesIn(const TQXRTFDataBlock& block) {
  for (const TParagraph* par = block._FirstPar(); par; par = par->Next())
    for (int slot = 1; slot <= par->ObjectSlotCount(); ++slot)
      if (const auto* image = dynamic_cast<const TQXOCustomImage*>(ObjRefOf(par->GetQXTextObj(slot))))
        CountPicture(image->Data());
}

void Reading::RefuseTooManyPictures() const {
  if (pictureBudget_.IsSpent()) throw Error("The pictures of the package unfold to too much data");
}

void Reading::Spend(int64_t characters) {
  if ((charactersLeft_ -= characters) < 0) RefusePackage();
}

// Files of other formats have a mark for each paragraph and object, and many more for how they look.
void Reading::SpendOnFile(std::string_view bytes) {
  constexpr int kCostOfMark = cost::kParagraph / 4;
  // Of tags, commands, lines, and the rules of style sheets.
  const auto isMark = [](char c) { return c == '<' || c == '\\' || c == '\n' || c == ',' || c == '{'; };
  Spend(std::ssize(bytes) + kCostOfMark * std::ranges::count_if(bytes, isMark));
}

// Before anything of a part is built. What this estimate misses, Spend meets later.
void Reading::RefuseTooMuch(std::string_view xml) const {
  int64_t left = charactersLeft_;
  // Nearly all files have too few tags to be scanned twice.
  if (CostOfText(xml) + cost::kObject * std::ranges::count(xml, '<') <= left) return;
  TQXDOCXReadState scan(xml);
  if (const std::optional<Tag> root = scan.Root()) SpendOn(xml, scan, *root, left);
}

}  // namespace vexa::docx
