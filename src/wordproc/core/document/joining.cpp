// Each text goes on looking as it did alone, and what a document knows by name or number (bookmarks,
// sections, lists) is that of the text which uses it.
#include "wordproc/core/document/joining.h"

#include <algorithm>
#include <functional>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "wordproc/core/attributes/attr_cache.h"
#include "wordproc/core/attributes/char_stack.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/contents.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/insertion_undo.h"
#include "wordproc/core/document/list_counters.h"
#include "wordproc/core/document/page_bound.h"
#include "wordproc/core/document/text_start.h"
#include "wordproc/core/io/link_look.h"
#include "wordproc/core/properties/outline_counters.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

constexpr Colour kWhitePaper = 0xFFFFFF;
constexpr TQXRTFSectionPropsSelect kOwnPage{qxsec_PageSize, qxsec_Margins, qxsec_TabDefault};

// A section without a header shows that of the section before it, which may be another letter's. Only those
// that the host has given the whole document are meant for all.
void KeepMarginTextsApart(TQXRTFDataCollectionBase& document, const TQXRTFSectionProps& section,
                          const std::function<bool(const TQXRTFDataBlock&)>& isForAll) {
  for (const TQXPagePropertyKind kind : {qxIsHeader, qxIsFooter}) {
    std::vector<const TQXRTFDataBlock*> forAll;
    const TQXRTFDataBlock* forTitlePage = nullptr;
    bool hasOwn = false, hasOwnTitle = false, ofOthers = false;
    for (const auto& block : document.Blocks()) {
      if (block->Kind() != kind) continue;
      if (block->UsedForSectionID() == section.SectionID())
        (block->Range() == qxraOnFirstPage ? hasOwnTitle : hasOwn) = true;
      else if (!isForAll(*block))
        ofOthers = true;
      else if (block->Range() == qxraOnFirstPage)
        forTitlePage = block.get();
      else
        forAll.push_back(block.get());
    }
    if (hasOwn || !ofOthers) continue;
    const auto give = [&](TQXPagePropertyRange range, const TQXRTFDataBlock* text) {
      TQXRTFDataBlock* block =
          document.Append(kind, range, text ? text->Name() : std::u16string(), section.SectionID());
      if (text)
        block->RtfText().Assign(text);
      else
        block->FirstPar();
    };
    const auto isOnAllPages = [](const TQXRTFDataBlock* text) { return text->Range() == qxraOnAllPages; };
    if (std::ranges::none_of(forAll, isOnAllPages)) forAll.push_back(nullptr);
    for (const TQXRTFDataBlock* text : forAll) {
      const TQXPagePropertyRange range = text ? text->Range() : qxraOnAllPages;
      give(range, text);
      if (range == qxraOnAllPages && section.Layout().hasTitlePg && !hasOwnTitle)
        give(qxraOnFirstPage, forTitlePage ? forTitlePage : text);
    }
  }
}

bool StartsSection(const TParagraph& par) {
  return par.Has(paprNewSection) && par.SectionID() != 0;
}

// Visits what can start a section, a paragraph of the top level or a row, together with its copy.
template <class Visit>
void ForSectionStarts(TParagraph* par, TParagraph* copy, const Visit& visit) {
  for (; par && copy; par = par->NextPar(), copy = copy->NextPar()) {
    if (StartsSection(*par)) visit(*par, *copy);
    if (par->ParagraphType() == qxIsTable) ForSectionStarts(par->ChildPar(), copy->ChildPar(), visit);
  }
}

void TakeDecoration(TQXRTFSectionProps& section, const TQXRTFSectionProps& source) {
  const TQXRTFDataCollectionBase& from = *source.RTFData();
  TQXRTFDataCollectionBase& document = *section.RTFData();
  section.SetPageFrame(source.PageFrame());
  section.SetPageFrameArt(source.PageFrameArt());
  section.trayAllPages = source.trayAllPages;
  section.trayFirstPage = source.trayFirstPage;
  section.SetBackgroundImageMode(source.BackgroundImageMode());
  if (const TQXObject* image = source.BackgroundImage(); from.VerifyQXObject(image))
    section.AdoptBackgroundImage(image->CreateCopy(&document));
  const Colour paper = source.paper != kNoColour ? source.paper : from.state.paper;
  if (paper != document.state.paper) section.paper = paper != kNoColour ? paper : kWhitePaper;
}

// The section of another document may leave its paper and margins to the default of that one.
void TakePages(TQXRTFSectionProps& section, const TQXRTFSectionProps& source) {
  section.Assign(&source);
  TQXLayout& layout = section.Layout();
  layout.paperw = source.LogPageWidth();
  layout.paperh = source.LogPageHeight();
  layout.landscape = source.Landscape();
  layout.margl = source.LeftMargin();
  layout.margr = source.RightMargin();
  layout.margt = source.TopMargin();
  layout.margb = source.BottomMargin();
  layout.marg_header = source.MarginHeader();
  layout.marg_footer = source.MarginFooter();
  layout.deftabstop = source.DefaultTabstop();
  section.SetSelect(source.Select() | kOwnPage);
  TakeDecoration(section, source);
}

// A table carries the breaks before it at its first row.
TParagraph& HolderOfBreaks(TParagraph& par) {
  return par.ParagraphType() == qxIsTable && par.HasChildren() ? *par.ChildPar() : par;
}

// Lists go on where they meet items of the same style, so the first item of each says with what it begins:
// the number that it has when the text stands alone.
void StartListsAnew(const TQXRTFDataCollectionBase& document, TParagraph& first) {
  constexpr int kWithoutLevels = INT32_MIN;
  std::unordered_map<int, int> levels;  // the outermost that was seen of each list
  ListCounters alone;
  for (TParagraph* par = &first; par; par = par->Next()) {
    if (par->IsTable()) continue;
    const TQXTextStyle* style = alone.Count(document, *par);
    if (!style || IsSymbolNumberMode(style->AGetDef(attr::NumberMode, 0))) continue;
    const NumberingInfo item = par->GetNumberStyleEx();
    const bool isOutline = item.level >= 1 && item.level <= kOutlineLevels;
    const auto [seen, isNew] = levels.try_emplace(isOutline ? ListOf(item) : kWithoutLevels, item.level);
    if (!isNew && item.level >= seen->second) continue;
    seen->second = item.level;
    if (!par->AHasAttrib(attr::NumberStart)) par->ASet(attr::NumberStart, par->Number());
  }
}

// A document shows all its links alike, unless their text says how they look. That of joined ones does.
void WriteLookOfLinks(TQXRTFDataCollectionBase& from, TParagraph* first, const TParagraph* end) {
  LinkLook look(from);
  TQXAttrCache& attributes = from.RTFProps()->Attributes();
  int open = 0;
  bool inContents = false;
  for (TParagraph* par = first; par != end; par = par->Next()) {
    if (open == 0 && !par->HasObjects()) continue;
    TQXCharAttr around = from.ANSITextAttr()->CA();
    par->AGetCharProps(around);
    TQXCharAttrStack spans(&from);
    for (int pos = 0; pos < par->CharCount(); ++pos) {
      const TQXTextObj* object = par->GetObjectRef(pos);
      if (object) spans.Handle(object);
      if (object && object->ObjType() == qxobjHyperlink)
        open = std::max(open + (object->IsEndTag() ? -1 : 1), 0);
      if (object && object->ObjType() == qxobjMergeField &&
          object->Name().find(u"_TOC_") != std::u16string::npos)
        inContents = !object->IsEndTag();
      // A picture that is missing shows its text.
      if ((object && object->Has(qxobjUsedPairwise)) || open == 0 || !par->NeedAttr()) continue;
      const uint32_t word = par->CharAttr(pos);
      TQXCharAttr text = attributes.GetCharAttr(word);
      look.ApplyTo(text, TQXAttrCache::MergeCharAttr(around, spans.ca), inContents);
      par->SetCharAttr(pos, WithCharAttrIndex(word, attributes.GetIndex(text)));
    }
  }
}

// A document shows its links alike as far as its plain text does not say how they look.
bool ShowsLinksAs(const TQXRTFDataCollectionBase& a, const TQXRTFDataCollectionBase& b) {
  const auto decided = [](const TQXRTFDataCollectionBase& document) {
    const TQXCharAttr& plain = document.ANSITextAttr()->CA();
    return std::tuple(plain.Has(attr::CharColor), plain.Has(attr::CharBGColor),
                      plain.StyleMask().Has(afsUnderline));
  };
  return a.state.linksHaveOwnLook == b.state.linksHaveOwnLook &&
         (a.state.linksHaveOwnLook || decided(a) == decided(b));
}

// Those after `lastBlockBefore` came with the joined text.
void JoinLooksOfLinks(TQXRTFDataCollectionBase& document, TQXRTFDataCollectionBase& from,
                      const TQXRTFDataBlock& target, const JoinedText& joined, int lastBlockBefore) {
  const bool fromDecides = from.state.linksHaveOwnLook;
  if (ShowsLinksAs(document, from)) return;
  const bool decides = std::exchange(document.state.linksHaveOwnLook, false);
  for (const auto& block : document.Blocks()) {
    const bool isNew = block->ID() > lastBlockBefore;
    if (block.get() == &target) {
      if (!decides) WriteLookOfLinks(document, block->_FirstPar(), joined.first);
      if (!fromDecides) WriteLookOfLinks(from, joined.first, nullptr);
    } else if (!(isNew ? fromDecides : decides)) {
      WriteLookOfLinks(isNew ? from : document, block->_FirstPar(), nullptr);
    }
  }
  document.state.linksHaveOwnLook = true;
}

// Columns last until a paragraph says otherwise.
int ColumnsAt(const TParagraph* last, const EndOfJoinedText& known) {
  for (; last && last->IDPTR() != known.par; last = last->PrevPar())
    if (const auto columns = last->AGet(attr::COLUMNS)) return std::max(*columns, 1);
  return last ? known.columns : 1;
}

}  // namespace

JoinedText TQXRTFDataCollectionBase::AppendText(TQXRTFDataBlock& source, TQXRTFDataBlock& target,
                                                const JoinOptions& options) {
  Document& from = *source.DataCollection();
  TParagraph* const original = source.FirstPar();
  const AppendUndo undo(target);
  // A text that was appended as a section has its page also when it is empty.
  const TParagraph& old = *target.FirstPar();
  JoinedText joined{.wasEmpty =
                        target.Empty() && !old.IsTable() && !old.Has(paprNewSection) && &source != &target};
  if (joined.wasEmpty) target.Clear(true);
  AddRoomOf(from.state, state);
  const int columnsBefore = ColumnsAt(target.LastPar(), state.joined);
  const int sectionBefore = target.LastPar() ? target.LastPar()->CurrentSectionID() : 0;

  const int lastBlockBefore = Blocks().back()->ID();
  ArrivingNames names(*this);
  TParagraph* par = original;
  for (int left = source.TopLevel().Count(); left > 0;
       --left) {  // counted, since the source may be the target
    TParagraph* copy = target.AppendParCopy(par, options.skipObjects);
    if (!joined.first) joined.first = copy;
    if (left > 1) copy->Exclude(paprCanRemoveInAppend);  // or it would give way to the next
  }
  TParagraph& start = HolderOfBreaks(*joined.first);
  start.Exclude(paprNewSection);
  const bool onNewPage = options.onNewPage && !joined.wasEmpty;
  if (onNewPage) start.Include(paprNewPage);

  if (options.newSection && joined.wasEmpty && !options.ownPaper)
    joined.section = Header();
  else if (options.newSection || (onNewPage && !GetSectionProps(sectionBefore)->SamePageSize(*Header())))
    joined.section = start.StartNewSection();
  if (options.ownPaper) {
    if (joined.wasEmpty) state.paper = from.state.paper;
    joined.section->Assign(from.Header());
    joined.section->SetSelect(kOwnPage);
    TakeDecoration(*joined.section, *from.Header());
  }
  std::unordered_map<int, int> sections;  // the new ones by those they are made of
  if (options.ownPaper) sections.emplace(0, joined.section->SectionID());
  ForSectionStarts(original, joined.first, [&](const TParagraph& each, TParagraph& copy) {
    const TQXRTFSectionProps& own = *from.GetSectionProps(each.SectionID());
    if (&copy == &start) {
      if (!options.ownPaper) return;
      TakePages(*joined.section, own);
      sections.emplace(each.SectionID(), joined.section->SectionID());
      return;
    }
    const auto [known, isNew] = sections.try_emplace(each.SectionID(), each.SectionID());
    if (isNew && &from != this) {
      TQXRTFSectionProps* made = AddSectionProps();
      TakePages(*made, own);
      known->second = made->SectionID();
    }
    copy.SetSectionID(known->second);
    copy.Include(paprNewSection);
  });

  if (options.ownHeaders) {
    for (int index = 0, count = from.Count(); index < count; ++index) {
      const TQXRTFDataBlock& block = *from.Items(index);
      if (block.Kind() != qxIsHeader && block.Kind() != qxIsFooter) continue;
      const auto own = sections.find(block.UsedForSectionID());
      if (own == sections.end()) continue;  // its section has no text any more
      Append(block.Kind(), block.Range(), block.Name(), own->second)->AppendText(&block);
    }
  }
  JoinLooksOfLinks(*this, from, target, joined, lastBlockBefore);
  if (options.ownHeaders) {
    const bool beganWithText = target.FirstPar()->CurrentSectionID() == 0;  // which has the loaded headers
    KeepMarginTextsApart(*this, *joined.section, [&](const TQXRTFDataBlock& block) {
      return block.UsedForSectionID() == 0 && !(beganWithText && block.transactionID_ != 0);
    });
  }
  names.Settle(joined.first, target.LastPar());
  if (options.ownPaper || onNewPage) start.ASet(kBeginsTextCode, 1);
  if ((onNewPage || joined.section) && columnsBefore > 1 && !joined.first->AHasAttrib(attr::COLUMNS))
    joined.first->ASet(attr::COLUMNS, 1);
  if (options.newLists && !joined.wasEmpty) StartListsAnew(*this, *joined.first);
  state.joined = {.columns = ColumnsAt(target.LastPar(), state.joined)};
  state.joined.par = target.LastPar()->IDPTR();
  NeedReformat();
  return joined;
}

TQXRTFSectionProps* TQXRTFDataCollectionBase::AppendAsSection(Document& from,
                                                              TQXAppendAsSectionOptions options) {
  TQXRTFDataBlock* body = Body();
  const JoinedText joined = AppendText(*from.Body(), *body,
                                       {.onNewPage = !options.HasAny({qxDontSetPageBreak, qxRemovePageBreak}),
                                        .newSection = true,
                                        .ownPaper = true,
                                        .ownHeaders = true,
                                        .newLists = true});
  if (options.Has(qxRemovePageBreak)) HolderOfBreaks(*joined.first).Exclude(paprNewPage);
  cursor_->SetRTFData(body);
  if (cursor_->RTFData() == body) {
    cursor_->HideSelection();
    TParagraph* last = body->LastPar()->LastInnerChild();
    cursor_->SetPlace({last, last->CharCount()});
  }
  BroadcastToEngines(EngineMessage::TextLoaded);
  if (joined.wasEmpty) BroadcastToEngines(EngineMessage::BodyWasEmpty);
  return joined.section;
}

}  // namespace vexa
