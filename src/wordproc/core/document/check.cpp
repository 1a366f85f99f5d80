#include "wordproc/core/document/check.h"

#include <unordered_map>

#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

std::string CheckChain(const TParagraph* first, const TParagraph* last, int count, const TParagraph* parent) {
  const TParagraph* before = nullptr;
  for (const TParagraph* par = first; par; before = par, par = par->NextPar()) {
    if (--count < 0) return "a list of siblings is longer than its count";
    if (par->PrevPar() != before) return "a paragraph does not point back at the one before it";
    if (par->ParentPar() != parent) return "a paragraph does not point at its parent";
  }
  return count == 0 && before == last ? "" : "a list of siblings ends elsewhere than its owner says";
}

std::string CheckParagraph(const TParagraph& par, const TQXRTFDataBlock& block) {
  if (par.RTFData() != &block) return "it belongs to another block";
  if (par.RTFProps() != block.RTFProps()) return "it has other properties than its document";
  if (std::string problem = par.CheckRecord(); !problem.empty()) return problem;
  if (par.Depth() > kMaxNesting) return "it is nested too deeply";
  for (const uint32_t word : par.CharAttr())
    if (par.RTFProps() && !par.RTFProps()->Attributes().IsValidIndex(word))
      return "a character has unknown attributes";
  for (int slot = 1; slot <= par.ObjectSlotCount(); ++slot) {
    const TQXTextObj* object = par.GetQXTextObj(slot);
    if (!object) continue;
    if (object->ParentPar() != &par) return "a text object points at another paragraph";
    if (object->ObjRef() && !block.DataCollection()->VerifyQXObject(object->ObjRef()))
      return "a text object shows an object that the document does not hold";
  }
  return CheckChain(par.ChildPar(), par.LastChild(), par.ChildrenCount(), &par);
}

std::string CheckPairs(const TQXRTFDataBlock& block) {
  std::unordered_map<int, int> open;  // by tag; copies of a pair have the same one
  TextPlace place;
  while (const TQXTextObj* object = block.EnumTxtObjects(place, kAllTextObjTypes)) {
    if (object->Tag() == 0) continue;
    if (object->IsStartTag()) ++open[object->Tag()];
    if (object->IsEndTag() && --open[object->Tag()] < 0) return "a closing object has no opening one";
  }
  for (const auto& [tag, count] : open)
    if (count > 0) return "an opening object has no closing one";
  return {};
}

std::string CheckBlock(const TQXRTFDataBlock& block, bool wholePairs) {
  std::string problem = CheckChain(block._FirstPar(), block.LastPar(), block.TopLevel().Count(), nullptr);
  if (!problem.empty()) return problem;
  int number = 0;
  for (const TParagraph* par = block._FirstPar(); par; par = par->Next(), ++number)
    if (problem = CheckParagraph(*par, block); !problem.empty())
      return "paragraph " + IntToStr(number) + ": " + problem;
  return wholePairs ? CheckPairs(block) : "";
}

std::string CheckCursor(const TQXRTFDataCollectionBase& document) {
  const TQXRTFDataCursor& cursor = *document.Cursor();
  const auto inText = [&](TextPlace place) {
    return !place || (document.VerifyPar(place.par) && place.pos >= 0 && place.pos <= place.par->CharCount());
  };
  if (cursor.RTFData() && !document.Verify(cursor.RTFData()))
    return "the cursor is in a block of no document";
  if (!inText(cursor.Place())) return "the cursor is outside the text";
  if (cursor.RTFData() && cursor.Place() && cursor.Place().par->RTFData() != cursor.RTFData())
    return "the cursor is outside its block";
  if (!inText(cursor.BlockS()) || !inText(cursor.BlockE())) return "the selection ends outside the text";
  for (const auto& marker : cursor.TextMarkers())
    if (!inText(marker.place)) return "a marker is outside the text";
  return {};
}

}  // namespace

std::string CheckDocument(const TQXRTFDataCollectionBase& document, bool wholePairs) {
  for (int index = 0; index < document.Count(); ++index) {
    const TQXRTFDataBlock& block = *document.Items(index);
    const std::string problem = block.DataCollection() == &document ? CheckBlock(block, wholePairs)
                                                                    : "it belongs to another document";
    if (!problem.empty()) return "block " + IntToStr(index) + ": " + problem;
  }
  return CheckCursor(document);
}

}  // namespace vexa
