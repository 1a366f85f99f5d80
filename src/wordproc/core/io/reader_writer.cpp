/*
 * Keeps the state that a load or save shares with its format, and translates the numbering styles
 * of a file into those of the document. A reader reports styles through AddNumMap and looks them
 * up with MapNumber. OptimizeNumberStyles then drops added styles that equal older ones and
 * redirects their entries, so a number looked up before that call may belong to a style that is
 * gone. The entries themselves stay, and MapNumber goes on answering afterwards.
 */
#include "wordproc/core/io/reader_writer.h"

#include <algorithm>

#include "platform/files/files.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

TQXRTFProps& PropertiesOf(const TQXRTFDataCollectionBase& document) {
  if (!document.RTFProps()) throw Error("We need a TQXRTFDataCollection and RTFProperties");
  return *document.RTFProps();
}

// Group numbers are not compared, only whether both styles have one: level 2 of group 7 equals
// level 2 of group 3 if their text styles agree.
bool SameNumbering(const TQXRTFNumberingStyle& a, const TQXRTFNumberingStyle& b) {
  if ((a.Group() == 0) != (b.Group() == 0)) return false;
  return (a.Group() == 0 || a.LevelInGroup() == b.LevelInGroup()) && a.TextStyle().AIsEqual(&b.TextStyle());
}

// A group of -1 stands for any.
TQXRTFNumberingStyle* FindSameNumbering(const TQXRTFNumberingStyle& style,
                                        const std::vector<TQXRTFNumberingStyle*>& among, int group = -1) {
  for (TQXRTFNumberingStyle* other : among)
    if ((group < 0 || other->Group() == group) && SameNumbering(style, *other)) return other;
  return nullptr;
}

}  // namespace

void TQXTextReaderWriterEmbeddedData::LoadFromFile(std::u16string_view path, std::u16string_view text) {
  if (!IsRegularFile(path)) throw StreamError("Cannot open file \"" + NativePath(path) + "\".");
  data.LoadFromFile(path);
  fileName = FileNameOnly(path);
  description = text;
}

// attr_ and currentStyle_ are built from props_, so props_ must stay declared before them in the
// class.
TQuorileReaderWriter::TQuorileReaderWriter(TQXRTFDataCollectionBase& document)
    : document_(document),
      props_(PropertiesOf(document)),
      attr_(std::make_unique<TQXStoredCharAttrInterface>(&props_)),
      currentStyle_(std::make_unique<TQXTextStyle>(&props_)) {
  opt.codePage = SystemCodePage();
}

// Defined here because the header only declares TQXStoredCharAttrInterface, and unique_ptr needs
// the complete type to delete it.
TQuorileReaderWriter::~TQuorileReaderWriter() = default;

void TQuorileReaderWriter::AddProcessedImage(TQXTextObj* textObj) {
  if (ObjRefOf(textObj)) processedImages_.push_back(textObj);
}

TQXObject* TQuorileReaderWriter::ProcessedImage(int index) const {
  return ObjRefOf(ProcessedImageObj(index));
}

TQXTextObj* TQuorileReaderWriter::ProcessedImageObj(int index) const {
  return index >= 0 && index < ProcessedImageCount() ? processedImages_[index] : nullptr;
}

void TQuorileReaderWriter::ProcessedImageObjRemove(int index) {
  if (ProcessedImageObj(index)) processedImages_[index] = nullptr;
}

// try_emplace keeps an older index: after (3, 10) and (3, 11) both entries exist, but MapNumber(3)
// answers 10.
void TQuorileReaderWriter::AddNumMap(int oldNr, int newNr, TQXRTFNumberingStyle* added) {
  numberMapIndex_.try_emplace(oldNr, numberMap_.size());
  numberMap_.push_back({oldNr, newNr, added});
}

int TQuorileReaderWriter::MapNumber(int number) const {
  const auto found = numberMapIndex_.find(number);
  return found == numberMapIndex_.end() ? number : numberMap_[found->second].newNr;
}

void TQuorileReaderWriter::MergeNumberStyle(const TQXRTFNumberingStyle* added,
                                            const TQXRTFNumberingStyle& old) {
  // Several entries may name one style; all must let go of it before DeleteItem takes it out of
  // the collection.
  for (TQXCustomIONumMap& entry : numberMap_)
    if (entry.added == added) entry = {entry.oldNr, old.ID(), nullptr};
  props_.NumberStyles().DeleteItem(added);
}

// All levels are merged with those of one older group, or none.
void TQuorileReaderWriter::MergeOutlineGroup(int group, int oldGroup, const NumberStyles& old) {
  // Matches are gathered first and merged only when each level has one, so a group is not left
  // half merged. As a map it holds a style once, however many entries name it, and DeleteItem is
  // called once for it.
  std::unordered_map<const TQXRTFNumberingStyle*, const TQXRTFNumberingStyle*> matches;
  for (const TQXCustomIONumMap& entry : numberMap_) {
    const TQXRTFNumberingStyle* added = entry.added;
    if (!added || added->Group() != group || added->LevelInGroup() < 1 ||
        added->LevelInGroup() > kOutlineLevels)
      continue;
    if (!(matches[added] = FindSameNumbering(*added, old, oldGroup))) return;
  }
  for (const auto& [added, match] : matches) MergeNumberStyle(added, *match);
}

void TQuorileReaderWriter::OptimizeNumberStyles() {
  const auto firstAdded = std::ranges::find_if(numberMap_, [](const auto& entry) { return entry.added; });
  if (firstAdded == numberMap_.end()) return;
  TQXRTFNumberStyleCollection& styles = props_.NumberStyles();
  NumberStyles old;
  int highestGroup = 0;
  // Relies on new styles being appended: whatever stands before the first mapped one counts as
  // older.
  for (int i = 0; i < styles.Count() && styles.Items(i) != firstAdded->added; ++i) {
    old.push_back(styles.Items(i));
    highestGroup = std::max(highestGroup, old.back()->Group());
  }
  // Left in, such a style could match itself and be deleted.
  for (TQXCustomIONumMap& entry : numberMap_)
    if (std::ranges::count(old, entry.added)) entry.added = nullptr;

  for (const TQXCustomIONumMap& entry : numberMap_) {
    if (!entry.added) continue;
    // Files count their styles from 1. A text that returns to its own document so stays in its list.
    const size_t place = static_cast<size_t>(entry.oldNr) - 1;
    // An oldNr of 1 gives place 0. An oldNr of 0 wraps to the largest size_t, fails the size test
    // and leaves the search through all older styles.
    const TQXRTFNumberingStyle* match = place < old.size() && SameNumbering(*entry.added, *old[place])
                                            ? old[place]
                                            : FindSameNumbering(*entry.added, old);
    if (match && match->Group() == 0)
      MergeNumberStyle(entry.added, *match);
    else if (match && !opt.addOutlineLevels)
      MergeOutlineGroup(entry.added->Group(), match->Group(), old);
  }

  // New groups never share a number with an older one.
  for (int i = static_cast<int>(old.size()); i < styles.Count(); ++i) {
    // With 3 as the highest older group, new groups 1 and 2 become 4 and 5. The common shift keeps
    // the levels of a group together; group 0 means no group and stays.
    TQXRTFNumberingStyle& style = *styles.Items(i);
    if (style.Group() > 0 && style.Group() <= INT32_MAX - highestGroup)
      style.SetGroup(style.Group() + highestGroup);
  }
  // A second call then returns at its first test and does not shift the groups again.
  for (TQXCustomIONumMap& entry : numberMap_) entry.added = nullptr;
}

TQXTextReaderWriterEmbeddedData& TQuorileReaderWriter::AddEmbeddedElement() {
  // Held by pointer, so the returned reference survives growth of the vector. Numbers start at 1:
  // the first cid is CID000000010001.
  auto& element = *embeddedElements_.emplace_back(std::make_unique<TQXTextReaderWriterEmbeddedData>());
  const size_t number = embeddedElements_.size();
  element.cid = FromUtf8("CID" + IntToHex(number, 8) + IntToHex(number, 4));
  return element;
}

TQXTextReaderWriterEmbeddedData* TQuorileReaderWriter::FindEmbeddedElement(
    std::u16string_view cidOrLocation) const {
  // An element without a location would otherwise match an empty text.
  if (cidOrLocation.empty()) return nullptr;
  const std::u16string bracketed = u'<' + std::u16string(cidOrLocation) + u'>';
  for (const auto& element : embeddedElements_) {
    if (SameText(element->cid, cidOrLocation) || SameText(element->cid, bracketed) ||
        SameText(element->location, cidOrLocation))
      return element.get();
  }
  return nullptr;
}

}  // namespace vexa
