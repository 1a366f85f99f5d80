// Tools for paragraphs that the sources of the model share, and a few above it.
#pragma once

#include <functional>
#include <unordered_map>
#include <unordered_set>

#include "platform/properties/string_list.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/paragraph_object.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

// What few paragraphs have.
struct TParagraph::Rare {
  explicit Rare(TParagraph& owner) : templates(owner) {}

  ParagraphChain templates;
  std::unordered_set<TParagraph*> madeFromThis;
  std::unique_ptr<TCustomParagraphObj> paragraphObjects;
  std::unique_ptr<TStringList> parameters;
  std::vector<void*> customObjects;
};

namespace paragraph_tools {

constexpr char16_t kFirstTextChar = u'\t';  // codes below are placeholders
inline bool IsBlankOrTab(char16_t c) {
  return c == u' ' || c == u'\t';
}
inline bool IsWhiteSpace(char16_t c) {
  return IsBlankOrTab(c) || c == u'\n';
}
inline bool IsOneOf(char16_t c, std::u16string_view set) {
  return set.find(c) != set.npos;
}
inline bool IsDigit(char16_t c) {
  return c >= u'0' && c <= u'9';
}
inline bool IsRow(const TParagraph* par) {
  return par && par->ParagraphType() == qxIsTableRow;
}
// Navigation from a const paragraph gives plain pointers, also where the answer is the paragraph itself.
inline TParagraph* Self(const TParagraph* par) {
  return const_cast<TParagraph*>(par);
}

template <class Option>
bool DocumentHas(const TParagraph& par, Option option) {
  const TQXRTFDataCollectionBase* document = par.Document();
  return document && document->Has(option);
}
inline TQXRTFDataCursor* CursorOf(const TParagraph& par) {
  const TQXRTFDataCollectionBase* document = par.Document();
  return document ? document->Cursor() : nullptr;
}
inline ParagraphPtr NewParagraphFor(const TParagraph& neighbour, TQXParagraphType type = qxIsSTDPar) {
  ParagraphPtr par = TParagraph::Create(neighbour.RTFProps(), neighbour.RTFData());
  par->SetParagraphType(type);
  return par;
}

std::unique_ptr<TQXTextObj> NewTextObject(TQXTextObjType type, ObjectHalf half = ObjectHalf::Single);

int XResolution(const TParagraph& par);
int YResolution(const TParagraph& par);
inline int TwipsToX(const TParagraph& par, int twips) {
  return QXMulDiv(twips, XResolution(par), kTwipsPerInch);
}
inline int XToTwips(const TParagraph& par, int x) {
  return QXMulDiv(x, kTwipsPerInch, XResolution(par));
}
// Twips: the absolute width that a cell states, else the one that it has.
inline int WantedWidth(const TParagraph& cell) {
  const auto width = cell.AGet(attr::COLWIDTH);
  return width ? *width : cell.IsWidthTw();
}

TQXCharAttr RecordOf(const TParagraph& par, uint32_t word);
uint32_t IndexOf(const TParagraph& par, const TQXCharAttr& record);

// Calls visit for the paragraph and all below it, in document order.
template <class Par, class Visit>
void ForSubtree(Par& root, Visit visit) {
  for (Par* par = &root; par; par = par->NextWithin(&root)) visit(*par);
}
template <class Test>
bool AnyInSubtree(const TParagraph& root, Test test) {
  for (const TParagraph* par = &root; par; par = par->NextWithin(&root))
    if (test(*par)) return true;
  return false;
}

// The paragraph that DeleteParagraphEnd would join to this one, or nullptr.
TParagraph* JoinablePartner(const TParagraph& par);

inline bool RecordsUndo(const TParagraph& par) {
  return par.RTFData() && par.RTFData()->ActivateUNDO();
}
inline void SaveUndo(TParagraph& par, TQXUndoType type, TQXUndoKind kind) {
  if (RecordsUndo(par)) par.Document()->UndoBufferSaveTo(&par, type, kind);
}
// Undo removes inserted paragraphs one by one, so a run of siblings takes a record for each that is in it.
void SaveUndoOfInserted(TParagraph& first, const TParagraph& last);
bool EngineWantsUndo(const TParagraph& par);  // the engine of the document's cursor

// While it lives, edits of the paragraph's text record no undo: they are the steps of a greater one, which
// has its record.
class UndoPause {
 public:
  explicit UndoPause(const TParagraph& par) : recording_(par.RTFData(), false) {}

 private:
  const BlockRecording recording_;
};

// Gives attribute words of one document the numbers that their fonts, colours and styles have in another.
class CharAttrTranslator {
 public:
  CharAttrTranslator(TQXRTFProps* from, TQXRTFProps* to) : from_(from), to_(to) {}
  bool Needed() const { return from_ && to_ && from_ != to_; }
  uint32_t Translate(uint32_t word);  // the flags stay

 private:
  uint32_t TranslateIndex(uint32_t index) const;
  TQXRTFProps* from_;
  TQXRTFProps* to_;
  std::unordered_map<uint32_t, uint32_t> known_;
};

// Gives a paragraph the document's own styles in place of those of another.
void TakeStylesFor(TParagraph& copy, const TQXRTFDataCollectionBase& document);
// The paragraph, its characters and its objects get other styles, by their numbers.
void TakeStyles(TParagraph& par, const std::function<int(int)>& ownStyle,
                const JoiningLists* joining = nullptr);
// A copy within the document still shows the texts of the original: a note would stand on the page twice with
// one number, and a change of one box be one of the other. Gives the footnotes and boxes below the paragraph
// their own.
void GiveOwnTexts(TParagraph& root);

// The number of the style of the same name in other properties, which get a copy when they have none.
int TranslateStyle(int number, TQXRTFProps& from, TQXRTFProps& to);

}  // namespace paragraph_tools
}  // namespace vexa
