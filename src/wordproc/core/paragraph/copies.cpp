// Copies of paragraphs, within a document and between two.
#include "platform/runtime/restored.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

// What a copy leaves out. All else goes along: type, flags, attributes, style, pictures, states.
//   - what its place makes of it: links, lines, number, the section that starts there, marks of the cursor
//   - its name, unless a caller asks for it: programs look for the first paragraph that has it
//   - marks that last for one run over the text
//   - hidden templates of a data-bound table, and pointers of the host, of which nobody knows when they end
constexpr TParProp kFlagsOfPlace{paprHasDroppedMarker, paprIsSelected, paprCellIsSelected};
constexpr TQXTextStyleStates kPassingMarks{qxstParError, qxstParWarning, qxstystateMarked,
                                           qxstystateDebugLock, qxstTemporaryMarkerForQuorile};

// The mode goes over in any case. The image pointer is shared when the target document is the same
// or knows the image too; another document gets a copy of the image, and a paragraph without a
// document gets none.
void CopyBackground(const TParagraph& source, TParagraph& copy) {
  const TQXRTFDataCollectionBase* from = source.Document();
  TQXRTFDataCollectionBase* to = copy.Document();
  copy.SetBackgroundImageMode(source.BackgroundImageMode());
  if (!from || !from->VerifyQXObject(source.BackgroundImage())) return;
  if (from == to || (to && to->VerifyQXObject(source.BackgroundImage())))
    copy.SetBackgroundImage(source.BackgroundImage());
  else if (to)
    copy.AdoptBackgroundImage(source.BackgroundImage()->CreateCopy(to));
}

// Makes one paragraph without its children and links it nowhere: the callers build the tree around
// it. With null props the style number goes over as it is.
ParagraphPtr CopyOne(const TParagraph& source, TQXRTFProps* props, TQXRTFDataBlock* block,
                     const AssignOptions& options) {
  ParagraphPtr copy = TParagraph::Create(props, block);
  copy->SetParagraphType(source.ParagraphType());
  copy->SetProp(source.Prop() - kFlagsOfPlace);
  // The style goes first, so that the attributes that name it find it.
  const bool foreign = props && source.RTFProps() && props != source.RTFProps();
  // A style number counts within one set of properties, so between two sets it is translated; a
  // style without a name becomes 0.
  const int style = foreign ? TranslateStyle(source.Style(), *source.RTFProps(), *props) : source.Style();
  copy->Assign(&source, options);
  copy->MarkStale();
  // Comes after Assign, so that the translated number stands whatever Assign took from the source.
  copy->SetStyleNr(style);
  copy->SetState(source.State() - kPassingMarks);
  CopyBackground(source, *copy);
  copy->layout.isWidth = source.layout.isWidth;
  copy->SetMinMaxWidth(source.layout.minWidth, source.layout.maxWidth);
  // Class numbers belong to a document, so the class goes over by its name.
  if (source.AClassNr() != 0 && source.Document() && copy->Document())
    copy->SetAClassNr(copy->Document()->GetAClassNr(source.Document()->GetAClassName(source.AClassNr())));
  return copy;
}

void GiveOwnFootnoteText(TQXTextObj& footnote, TQXRTFDataCollectionBase* from, TQXRTFDataCollectionBase& to) {
  // The text is looked up under the old name, so this must come before SetName. If none is found,
  // the note still gets a new name and a block, with nothing appended.
  const TQXRTFDataBlock* original =
      from ? from->Find(qxIsFootnote, qxraOnAllPages, footnote.Name()) : nullptr;
  footnote.SetName(to.UniqueName(qxIsFootnote, u"FOOTCPY"));
  TQXRTFDataBlock* text = to.Get(qxIsFootnote, qxraOnAllPages, footnote.Name());
  if (original) text->AppendText(original);
  to.state.reportRTFDataList.push_back(text->ID());
}

// What text that begins like the paragraph has.
uint32_t StartOf(const TParagraph& par) {
  // Places that hold objects are skipped: with a picture at 0 and a letter at 1, the letter's word
  // is the answer. Without a letter the loop ends behind the text, and the loaded word is taken.
  int pos = 0;
  while (par.IsCharObject(pos)) ++pos;
  return par.InText(pos) ? par.CharAttr(pos) : par.LoadedCharAttr();
}

// Gives `copy` the descendants of `root`, each as copyOne makes it.
template <class Par, class Copy>
void CopyDescendants(Par& root, TParagraph& copy, Copy copyOne) {
  const TParagraph* last = &root;
  TParagraph* lastCopy = &copy;
  for (Par* par = root.ChildPar(); par; par = par->NextWithin(&root)) {
    // Climbs in both trees by the same number of steps. Take a root with children A and B, and A1
    // below A. After A1 comes B, so last goes from A1 over A to the root while lastCopy goes from
    // the copy of A1 up to `copy`, where B's copy is appended. From A down to A1 takes no step.
    for (; last != par->ParentPar(); last = last->ParentPar()) lastCopy = lastCopy->ParentPar();
    lastCopy = lastCopy->AppendChild(copyOne(*par));
    last = par;
  }
}

// The style may name another list that is the same. The copy counts in its own, unless it is to go on there.
void TakeStyle(TParagraph& copy, int style, const JoiningLists* joining) {
  // List and indents are read before SetStyleNr, because the new style can change what both calls
  // answer.
  const NumberingInfo list = copy.GetNumberStyleEx();
  const Indents indents = IndentsOf(copy, list.style);
  copy.SetStyleNr(style);
  if (!list.element || !joining || joining->goOn || copy.GetNumberStyleEx().element == list.element) return;
  copy.ASet(attr::NumberStyle, list.element->ID());
  copy.ASet(attr::NumberLevel, list.level);
  const Indents now = IndentsOf(copy, list.style);
  // The new style and the list set above can shift the indents. An attribute is written where the
  // value changed: a first indent of 360 that now reads 0 is set to 360, one that still reads 360
  // is left alone.
  if (indents.first && indents.first != now.first) copy.ASet(attr::IndentFirst, *indents.first);
  if (indents.left && indents.left != now.left) copy.ASet(attr::IndentLeft, *indents.left);
}

}  // namespace

// Documents with common properties can still have styles of one name that look different.
void paragraph_tools::TakeStylesFor(TParagraph& copy, const TQXRTFDataCollectionBase& document) {
  TQXRTFProps& props = *copy.RTFProps();
  const uint32_t bit = document.DocumentBit();
  JoiningLists* joining = document.state.joiningLists;
  TakeStyles(
      copy, [&](int style) { return props.ParStyles().ForCopy(style, bit, joining); }, joining);
  // With goOn set, TakeStyle leaves the list alone and it is exchanged here. An empty optional
  // compares less than 0, so list > 0 also rules out a copy without the attribute.
  if (const std::optional<int> list = copy.AGet(attr::NumberStyle); joining && joining->goOn && list > 0)
    copy.ASet(attr::NumberStyle, props.NumberStyles().SameOf(*list, bit, joining));
}

// Style numbers sit at the paragraph, in the records behind the character words and at the
// objects, there by name or in a style of their own. All pass through ownStyle except 0, which
// stays 0.
void paragraph_tools::TakeStyles(TParagraph& copy, const std::function<int(int)>& ownStyle,
                                 const JoiningLists* joining) {
  const TQXRTFStyleCollection& styles = copy.RTFProps()->ParStyles();
  if (const int style = copy.Style() == 0 ? 0 : ownStyle(copy.Style()); style != copy.Style())
    TakeStyle(copy, style, joining);
  // Remembers the last index and its replacement, so a run of equal words costs one record:
  // indices 5, 5, 5, 8 read at most two. Starting with 0 for both lets index 0 pass unchanged.
  uint32_t before = 0, after = 0;
  const auto takeOfCharacters = [&](uint32_t word) {
    if (CharAttrIndex(word) == before) return WithCharAttrIndex(word, after);
    TQXCharAttr record = RecordOf(copy, word);
    const int style = record.Value(attr::CharStyleSheet), own = style == 0 ? 0 : ownStyle(style);
    before = after = CharAttrIndex(word);
    if (own != style) {
      record.Set(attr::CharStyleSheet, own);
      after = IndexOf(copy, record);
    }
    return WithCharAttrIndex(word, after);
  };
  copy.SetLoadedCharAttr(takeOfCharacters(copy.LoadedCharAttr()));
  if (copy.HasAttr()) std::ranges::transform(copy.CharAttr(), copy.CharAttr().begin(), takeOfCharacters);
  for (int slot = 1; slot <= copy.ObjectSlotCount(); ++slot) {
    TQXTextObj* object = copy.GetQXTextObj(slot);
    if (!object) continue;
    const int style = object->StyleName().empty() ? 0 : styles.GetID(object->StyleName());
    if (const int own = style == 0 ? 0 : ownStyle(style); own != style)
      object->SetStyleName(styles.GetStyleName(own));
    if (TQXTextStyle* look = object->Style(); look && look->Style() != 0)
      look->SetStyleNr(ownStyle(look->Style()));
  }
}

void paragraph_tools::GiveOwnTexts(TParagraph& root) {
  TQXRTFDataCollectionBase* document = root.Document();
  // With reportDestination set, AssignText has given the notes their texts while copying, and a
  // second round would make another set.
  if (!document || document->state.reportDestination || root.RTFData()->Kind() == qxIsFootnote) return;
  // While the flag is up, AssignText gives texts of their own to notes in any text it copies
  // meanwhile, and a nested GiveOwnTexts returns at once.
  const Restored asInReport(document->state.reportDestination, true);
  ForSubtree(root, [&](TParagraph& par) {
    for (int slot = 1; slot <= par.ObjectSlotCount(); ++slot) {
      TQXTextObj* object = par.GetQXTextObj(slot);
      if (!object) continue;
      if (object->ObjType() == qxobjFootnote)
        GiveOwnFootnoteText(*object, document, *document);
      else if (const TQXObject* shown = object->ObjRef(); shown && shown->GetRTFDataBlock())
        object->SetObjRef(shown->CreateCopy(document));
    }
  });
}

// The characters that stand here keep their words. What changes is loadedCharAttr_, which takes
// the index that the source's text begins with, without the flags.
void TParagraph::TakeLook(const TParagraph& source, LookPart part) {
  if (&source == this) return;
  {
    // Undo could not find a paragraph that is in no tree yet.
    std::optional<UndoPause> pause;
    if (!chain_) pause.emplace(*this);
    TQXTextStyle::TakeLook(source, part);
  }
  Put(paprRightToLeft, source.Has(paprRightToLeft));
  CharAttrTranslator translator(source.RTFProps(), RTFProps());
  loadedCharAttr_ = CharAttrIndex(translator.Translate(StartOf(source)));
  MarkStale();
}

void TParagraph::Assign(const TQXTextStyle* source, const AssignOptions& options) {
  if (!source || source == this) return;
  {
    // Undo could not find a paragraph that is in no tree yet.
    std::optional<UndoPause> pause;
    if (!chain_) pause.emplace(*this);
    TQXTextStyle::Assign(source);
  }
  Include(paprMustInit);
  const auto* par = dynamic_cast<const TParagraph*>(source);
  if (!par) return;

  const uint32_t word = options.textToo ? par->loadedCharAttr_ : StartOf(*par);
  CharAttrTranslator translator(par->RTFProps(), RTFProps());
  loadedCharAttr_ = translator.Needed() ? CharAttrIndex(translator.Translate(word)) : word;
  if (!options.textToo) return;

  if (!options.ignoreParagraphObjects) {
    ParagraphObjClear();
    for (int i = par->ParagraphObjCount(); i-- > 0;) ParagraphObjAdd(par->ParagraphObjGet(i)->CreateCopy());
  }
  SetCustomParameters(par->CustomParametersIfAny());
  AssignText(*par, options.skipObjects);
}

// The source must be another paragraph, which Assign sees to: DropText would empty it before it is
// copied.
void TParagraph::AssignText(const TParagraph& source, TQXTextObjTypes skipObjects) {
  DropText();
  lines_.clear();
  const bool asItIs = RTFProps() == source.RTFProps() && (skipObjects.Empty() || !source.HasObjects());
  if (asItIs) {
    source.CopyRange(0, source.CharCount(), *this, 0);
  } else {
    // pos runs up to CharCount itself, so that the last piece is copied too. With five characters
    // and an object to skip at 2, characters 0 and 1 are copied when pos is 2, and 3 and 4 when
    // pos is 5.
    for (int start = 0, pos = 0; pos <= source.CharCount(); ++pos) {
      const TQXTextObj* object = source.GetObjectRef(pos);
      if (pos < source.CharCount() && !(object && skipObjects.Has(object->ObjType()))) continue;
      source.CopyRange(start, pos - start, *this, CharCount());
      start = pos + 1;
    }
    DelFlagAttr(0, CharCount(), kCharInserted);
  }
  TQXRTFDataCollectionBase* document = Document();
  if (!document) return;
  // A note inside a note is never shown, and could name itself.
  if (document->state.reportDestination && RTFData() && RTFData()->Kind() != qxIsFootnote) {
    for (int slot = 1; slot <= ObjectSlotCount(); ++slot) {
      TQXTextObj* object = GetQXTextObj(slot);
      if (object && object->ObjType() == qxobjFootnote)
        GiveOwnFootnoteText(*object, source.Document(), *document);
    }
  }
  if (chain_ && document->Cursor()) document->Cursor()->TextReplaced(*this);
}

ParagraphPtr TParagraph::DuplicateUnlinked(const DuplicateOptions& options) {
  const auto copyOf = [&](TParagraph& source, bool withChildren) {
    ParagraphPtr copy = CopyOne(source, RTFProps(), RTFData(), {.textToo = options.copyText});
    if (options.modes.Has(qxParCopyName)) copy->SetName(source.Name());
    if (withChildren && source.HasChildren())
      copy->AppendChild(source.ChildPar()->CreateCopyList(options.copyText, nullptr, options.modes));
    // Runs after the children are attached, so one walk covers them. For a row it sees the row
    // alone, and each cell is served before it is appended, so no text is copied twice.
    GiveOwnTexts(*copy);
    return copy;
  };
  // A row gets a copy of each cell even when copyChildren is off; the options decide about what is
  // in the cells.
  if (!IsRow(this)) return copyOf(*this, options.copyChildren);
  ParagraphPtr row = copyOf(*this, false);
  for (TParagraph* cell = ChildPar(); cell; cell = cell->next_)
    row->AppendChild(copyOf(*cell, options.copyChildren && !options.modes.Has(qxDontCopyCellSubParagaraphs)));
  return row;
}

TParagraph* TParagraph::Duplicate(const DuplicateOptions& options) {
  if (options.modes.Has(qxDoNotLinkNewParToSource)) throw Error("An unlinked copy needs DuplicateUnlinked");
  if (parent_) parent_->Include(paprMustInit);
  ParagraphPtr copy = DuplicateUnlinked(options);
  if (options.linkBefore) return SetPrevPar(std::move(copy));
  // Only the first item of a list starts it.
  for (TParagraph* par = copy.get(); par; par = par->NextWithin(copy.get())) par->ADel(attr::NumberStart);
  return SetNextPar(std::move(copy));
}

ParagraphPtr TParagraph::CreateCopyList(bool copyText, TQXCopyParModes modes) {
  return CreateCopyList(copyText, this, modes);
}

// untilSibling is not copied itself: called on A in the chain A, B, C, D with C as the end, it
// gives copies of A and B. With nullptr it runs to the last sibling.
ParagraphPtr TParagraph::CreateCopyList(bool copyText, const TParagraph* untilSibling,
                                        TQXCopyParModes modes) {
  const AssignOptions options{.textToo = copyText, .ignoreParagraphObjects = modes.Has(qxNoParagraphObjects)};
  const auto copyOne = [&](TParagraph& source) {
    ParagraphPtr copy = CopyOne(source, RTFProps(), RTFData(), options);
    if (modes.Has(qxParCopyName)) copy->SetName(source.Name());
    copy->sourceTemplateIndex_ = source.sourceTemplateIndex_;
    // This writes to the source: its template reference points to the copy afterwards.
    if (modes.Has(qxAssignCopyToSourceTemplateRef)) source.SetSourceTemplate(copy.get());
    return copy;
  };
  ParagraphPtr list = copyOne(*this);
  CopyDescendants(*this, *list, copyOne);
  // The loop below starts behind this paragraph and would never meet it as the end, and so would
  // copy all siblings that follow.
  if (untilSibling == this) return list;
  TParagraph* last = list.get();
  for (TParagraph* par = next_; par && par != untilSibling; par = par->next_) {
    last = last->LinkBehind(copyOne(*par));
    CopyDescendants(*par, *last, copyOne);
  }
  return list;
}

ParagraphPtr TParagraph::CreateCopy(TQXRTFDataBlock* block, TQXTextObjTypes skipObjects,
                                    bool assignTemplate) const {
  TQXRTFProps* props = block ? block->RTFProps() : RTFProps();
  // Text that says nothing of itself looks as its document wants it.
  std::optional<TQXCharAttr> plain;
  // plain is set just for a copy from one document into another. It holds the ANSITextAttr look of
  // the source's document, in the numbers of the target's properties.
  if (const auto* from = Document(); from && block && block->DataCollection() != from) {
    CharAttrTranslator translator(RTFProps(), props);
    plain = translator.Needed()
                ? props->Attributes().GetCharAttr(translator.Translate(from->ANSITextAttr()->CharAttr()))
                : from->ANSITextAttr()->CA();
  }
  const auto copyOne = [&](const TParagraph& source) {
    ParagraphPtr copy = CopyOne(source, props, block, {.textToo = true, .skipObjects = skipObjects});
    // With common properties CopyOne has translated no style, so the styles of the target document
    // are taken here.
    if (plain && props == source.RTFProps()) TakeStylesFor(*copy, *block->DataCollection());
    if (plain) KeepPlainLook(*copy, *plain);
    if (assignTemplate) {
      copy->SetSourceTemplate(source.SourceTemplate());
      copy->sourceTemplateIndex_ = source.sourceTemplateIndex_;
    }
    return copy;
  };
  ParagraphPtr copy = copyOne(*this);
  CopyDescendants(*this, *copy, copyOne);
  return copy;
}

}  // namespace vexa
