// Visiting all paragraphs, text objects and editors of a document, and finding them by name.
#include <algorithm>
#include <unordered_set>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph_object.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

constexpr std::u16string_view kBuiltInFieldNames[] = {u"PAGE",     u"UNICODEC",  u"TEXTNR", u"NUMPAGES",
                                                      u"NEXTPAGE", u"PRIORPAGE", u"PARNUM", u"DATE",
                                                      u"TIME",     u"SYMBOL"};

// Calls visit(object, pos) for the objects of a paragraph while it returns true.
template <class Visit>
void ForObjectsOf(TParagraph& par, Visit visit) {
  for (int pos = 0; par.HasObjects() && pos < par.CharCount(); ++pos)
    if (TQXTextObj* object = par.GetObjectRef(pos); object && !visit(*object, pos)) return;
}

struct NameAndTag {
  std::u16string_view name;
  int tag = -1;
};

// "total#7" is a name with a tag; "7" is both.
NameAndTag SplitTag(std::u16string_view name, TQXCodeLocateOptions options) {
  if (!options.Has(qxCompareObjTag)) return {name};
  const size_t mark = name.size() < 2 ? name.npos : name.rfind(u'#', name.size() - 2);
  if (mark == name.npos) return {name, StrToIntDef(name, -1)};
  return {name.substr(0, mark), StrToIntDef(name.substr(mark + 1), -1)};
}

// The first object that the test accepts, from where the options say. Only paragraphs with an object of the
// kind are searched.
template <class Test>
TextPlace SearchCode(const TQXRTFDataCollectionBase& document, TQXTextObjType kind, int tag,
                     TQXCodeLocateOptions options, Test accepts) {
  const TQXRTFDataCursor& cursor = *document.Cursor();
  const bool global = options.Has(qxGlobalSearch);
  TextPlace place = options.Has(qxStartAtCursorPosition) ? cursor.Place() : TextPlace{};
  if (!place) place.par = global ? document.FirstPar() : FirstParOf(cursor.RTFData());
  for (; place; place = {global ? place.par->GlobalNext() : place.par->Next(), 0}) {
    if (!place.par->HasObjects({kind})) continue;
    for (; place.pos < place.par->CharCount(); ++place.pos) {
      const TQXTextObj* object = place.par->GetObjectRef(place.pos);
      if (!object || (object->ObjType() != kind && !options.Has(qxDontCompareObjType))) continue;
      if ((!options.Has(qxCompareObjTag) || object->Tag() == tag) && accepts(*object)) return place;
    }
  }
  return {};
}

std::optional<TQXTextObjType> KindOfSelector(char16_t letter) {
  switch (FoldAscii(letter)) {
    case u'c': return qxobjCustom;
    case u'f': return qxobjMergeField;
    case u'h': return qxobjHyperlink;
    case u'b': return qxobjBookmark;
    case u'p': return qxobjTextProtection;
    case u's': return qxobjSPANStyle;
    default: return std::nullopt;
  }
}

// Of a text box: all of its text.
TextSpan TextOfParagraph(TParagraph* par) {
  if (!par) return {};
  if (par->ParagraphType() != qxIsTextBoxPar) return {{par, 0}, {par, par->CharCount()}};
  TParagraph* last = par->LastInnerChild();
  return {{par->ChildPar(), 0}, {last, last->CharCount()}};
}

template <class Search>
TParagraph* SearchBlocks(const TQXRTFDataCollectionBase& document, const TQXRTFDataBlock* startWith,
                         Search search) {
  if (TParagraph* found = startWith ? search(*startWith) : nullptr) return found;
  for (const auto& block : document.Blocks())
    if (TParagraph* found = block.get() != startWith ? search(*block) : nullptr) return found;
  return nullptr;
}

class EditorWalk {
 public:
  EditorWalk(const TQXOnLoopInplaceEditorCallback& callback, const InplaceEditorLoop& loop, const bool& abort)
      : callback_(callback), loop_(loop), abort_(abort) {}
  int Count() const { return count_; }

  void VisitTree(TParagraph* root) {
    const bool children = loop_.modes.Has(qxParAndChildren);
    for (TParagraph* par = root; par && !abort_; par = children ? par->NextWithin(root) : nullptr)
      Visit(*par);
  }

  void Visit(TParagraph& par) {
    for (int i = 0; loop_.parInplace && i < par.ParagraphObjCount(); ++i)
      Offer(dynamic_cast<TQuorileInplaceEditorAbstractBase*>(par.ParagraphObjGet(i)), par, nullptr, -1);
    if (!loop_.objInplace) return;
    ForObjectsOf(par, [&](TQXTextObj& object, int pos) {
      if (Offer(object.InplaceEditor(), par, &object, pos)) ++count_;
      return !abort_;
    });
  }

 private:
  bool Offer(TQuorileInplaceEditorAbstractBase* editor, TParagraph& par, TQXTextObj* object, int pos) {
    if (!editor || (loop_.modes.Has(qxUseGroupFilter) && editor->group != loop_.groupFilter)) return false;
    if (loop_.modes.Has(qxOnlyIfChecked) && !editor->IsChecked()) return false;
    callback_(par.RTFData(), &par, object, pos, editor);
    return true;
  }

  const TQXOnLoopInplaceEditorCallback& callback_;
  const InplaceEditorLoop& loop_;
  const bool& abort_;
  int count_ = 0;
};

}  // namespace

void TQXRTFDataCollectionBase::LoopAllPar(const TQXOnLoopAllParCallback& callback,
                                          TQXRTFDataBlock* onlyFrom) {
  bool& abort = RTFEngineParams.abortLoop;
  abort = false;
  for (int index = Count() - 1; index >= 0 && !abort; index = std::min(index, Count()) - 1) {
    TQXRTFDataBlock* block = Items(index);
    if (onlyFrom && block != onlyFrom) continue;
    for (TParagraph* par = block->_FirstPar(); par; par = par->Next()) {
      callback(block, par);
      if (abort) return;
    }
  }
}

int TQXRTFDataCollectionBase::LoopAllObj(const TQXOnLoopAllObjCallback& callback, TQXRTFDataBlock* onlyFrom) {
  int count = 0;
  const auto visit = [&](TQXRTFDataBlock* block, TParagraph* par) {
    ForObjectsOf(*par, [&](TQXTextObj& object, int) {
      callback(block, par, &object);
      ++count;
      return !RTFEngineParams.abortLoop;
    });
  };
  LoopAllPar(visit, onlyFrom);
  return count;
}

int TQXRTFDataCollectionBase::LoopAllInplaceEditor(const TQXOnLoopInplaceEditorCallback& callback,
                                                   const InplaceEditorLoop& loop) {
  RTFEngineParams.abortLoop = false;
  EditorWalk walk(callback, loop, RTFEngineParams.abortLoop);
  if (!loop.onlyFromParagraph) {
    LoopAllPar([&](TQXRTFDataBlock*, TParagraph* par) { walk.Visit(*par); }, loop.onlyFromDataBlock);
  } else if (!loop.modes.Has(qxInThisColumn)) {
    walk.VisitTree(loop.onlyFromParagraph);
  } else if (const TParagraph* cell = loop.onlyFromParagraph->Cell()) {
    const int column = cell->ColNr();
    for (const TParagraph* row = cell->ParentTable()->RowFirst(); row; row = row->NextPar())
      walk.VisitTree(row->Cols(column));
  }
  return walk.Count();
}

TextPlace TQXRTFDataCollectionBase::CodeLocate(std::u16string_view name, TQXTextObjType code,
                                               TQXTextObjModes modes, TQXCodeLocateOptions options,
                                               std::u16string_view sourcePattern) {
  const NameAndTag wanted = SplitTag(name, options);
  const bool byName = options.Has(qxCompareName);
  return SearchCode(*this, code, wanted.tag, options, [&](const TQXTextObj& object) {
    return (modes.Empty() || object.Mode().HasAny(modes)) && (!byName || object.CompareName(wanted.name)) &&
           (!options.Has(qxCompareSource) || object.CompareSource(byName ? sourcePattern : wanted.name));
  });
}

bool TQXRTFDataCollectionBase::CodeSelect(std::u16string_view name, TQXTextObjType code,
                                          CodeSelectOptions extent, TQXCodeLocateOptions options) {
  const NameAndTag wanted = SplitTag(name, options);
  TextPlace end;
  TextPlace start = SearchCode(*this, code, wanted.tag, options, [&](const TQXTextObj& object) {
    return object.Has(qxobjUsedPairwise) && object.Has(qxobjIsOpening) &&
           (!options.Has(qxCompareName) || object.CompareName(wanted.name)) &&
           (!options.Has(qxCompareSource) || object.CompareSource(wanted.name)) &&
           (!options.Has(qxCompareParams) || SameText(object.Params(), wanted.name)) &&
           (end = object.GetEndTag());
  });
  if (!start) return false;
  if (extent.stopAtParEnd && end.par != start.par)
    end = {start.par, start.par->CharCount()};
  else if (!extent.onlyText)
    ++end.pos;
  if (extent.onlyText) ++start.pos;
  cursor_->MoveTo(start);
  cursor_->SelectFromHere(start.par, start.pos);
  cursor_->SelectToHere(end.par, end.pos);
  return true;
}

RangeSelector TQXRTFDataCollectionBase::CodeLocatePair(std::u16string_view formatName, bool global) {
  if (formatName.size() < 2 || formatName[1] != u':') return {};
  const size_t equals = formatName.find(u'=', 2);
  const std::u16string_view name = formatName.substr(0, equals).substr(2);
  const char16_t letter = formatName[0];
  RangeSelector selector;
  selector.length = static_cast<int>(equals == formatName.npos ? formatName.size() : equals + 1);
  if (letter == u'@') {
    const TQXParagraphTypes types =
        ParagraphFilter().types - TQXParagraphTypes{qxIsTableRowGroup, qxIsTableTemplateList};
    selector.range =
        TextOfParagraph(FindParByName(name, nullptr, {.types = types, .useParNameAttribute = true}));
  } else if (const auto kind = KindOfSelector(letter)) {
    TQXCodeLocateOptions options = {letter == FoldAscii(letter) ? qxCompareName : qxCompareSource};
    options.Put(qxGlobalSearch, global);
    const TextPlace opening = CodeLocate(name, *kind, {qxobjIsOpening}, options);
    if (const TextPlace closing = opening ? opening.par->GetObjectRef(opening.pos)->GetEndTag() : TextPlace{})
      selector.range = {{opening.par, opening.pos + 1}, closing};
  }
  return selector;
}

TParagraph* TQXRTFDataCollectionBase::FindParByName(std::u16string_view name, TQXRTFDataBlock* startWith,
                                                    const ParagraphFilter& filter) const {
  return SearchBlocks(*this, startWith,
                      [&](const TQXRTFDataBlock& block) { return block.FindParByNameEx(name, filter); });
}

TParagraph* TQXRTFDataCollectionBase::FindTableByName(std::u16string_view name,
                                                      TQXRTFDataBlock* startWith) const {
  return FindParByName(name, startWith, {.types = {qxIsTable}});
}

TParagraph* TQXRTFDataCollectionBase::FindParWithText(std::u16string_view text,
                                                      TQXRTFDataBlock* startWith) const {
  return SearchBlocks(*this, startWith,
                      [&](const TQXRTFDataBlock& block) { return block.FindParWithText(text); });
}

void TQXRTFDataCollectionBase::ListNamesAndCommands(TQXGetCellCommandNamesModes modes,
                                                    TStringList& list) const {
  std::unordered_set<std::u16string> listed;
  for (int i = 0; i < list.Count(); ++i) listed.insert(FoldAscii(list.Line(i)));
  const auto add = [&](TQXGetCellCommandNamesMode mode, std::u16string_view text) {
    if (modes.Has(mode) && !text.empty() && listed.insert(FoldAscii(text)).second) list.Add(text);
  };
  for (TParagraph* par = FirstPar(); par; par = par->GlobalNext()) {
    add(par->ParagraphType() == qxIsTable ? qxListTableNames : qxListParNames, par->Name());
    add(qxListParCalcNames, Trim(par->QXATName()));
    add(qxListParCaptions, Trim(par->QXATCaption()));
    add(qxListParCommands, Trim(par->AGetDefStringProp(attr::PAR_COMMAND, {})));
    ForObjectsOf(*par, [&](const TQXTextObj& object, int) {
      if (object.ObjType() != qxobjTextObject) return true;
      if (std::ranges::none_of(kBuiltInFieldNames,
                               [&](std::u16string_view name) { return object.NameIs(name); }))
        add(qxListTxtObjectNames, object.Name());
      add(qxListTxtObjectCommands, object.Source());
      return true;
    });
  }
}

void TQXRTFDataCollectionBase::UpdateObjWidths(TQXObject* object, TQXTextObjModes modes) {
  if (!object) return;
  const TQXSize size = object->GetContentsWH(false);
  for (TParagraph* par = FirstPar(); par; par = par->GlobalNext()) {
    ForObjectsOf(*par, [&](TQXTextObj& shower, int) {
      if (shower.ObjRef() != object || (!modes.Empty() && !shower.Mode().HasAny(modes))) return true;
      object->SetWidthTW(size.cx);
      object->SetHeightTW(size.cy);
      shower.SetMode(shower.Mode() - modes);
      shower.SetWidth(size.cx);
      shower.SetHeight(size.cy);
      par->MarkStale();
      return true;
    });
  }
}

}  // namespace vexa
