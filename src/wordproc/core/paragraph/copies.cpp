// Copies of paragraphs, within a document and between two.
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

// A report prints its template many times, and each print of a footnote needs a text of its own.
void GiveOwnFootnoteText(TQXTextObj& footnote, TQXRTFDataCollectionBase* from, TQXRTFDataCollectionBase& to) {
  const TQXRTFDataBlock* original =
      from ? from->Find(qxIsFootnote, qxraOnAllPages, footnote.Name()) : nullptr;
  footnote.SetName(to.UniqueName(qxIsFootnote, u"FOOTCPY"));
  TQXRTFDataBlock* text = to.Get(qxIsFootnote, qxraOnAllPages, footnote.Name());
  if (original) text->AppendText(original);
  to.state.reportRTFDataList.push_back(text->ID());
}

ParagraphPtr CopyOne(const TParagraph& source, TQXRTFProps* props, TQXRTFDataBlock* block,
                     const AssignOptions& options) {
  ParagraphPtr copy = TParagraph::Create(props, block);
  copy->SetParagraphType(source.ParagraphType());
  copy->SetProp(source.Prop() - TParProp{paprHasDroppedMarker});
  // The style goes first, so that the attributes that name it find it.
  const bool foreign = props && source.RTFProps() && props != source.RTFProps();
  const int style = foreign ? TranslateStyle(source.Style(), *source.RTFProps(), *props) : source.Style();
  copy->Assign(&source, options);
  copy->MarkStale();
  copy->SetStyleNr(style);
  copy->layout.isWidth = source.layout.isWidth;
  copy->SetMinMaxWidth(source.layout.minWidth, source.layout.maxWidth);
  if (source.AClassNr() != 0 && source.Document() && copy->Document())
    copy->SetAClassNr(copy->Document()->GetAClassNr(source.Document()->GetAClassName(source.AClassNr())));
  return copy;
}

// What text that begins like the paragraph has.
uint32_t StartOf(const TParagraph& par) {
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
    for (; last != par->ParentPar(); last = last->ParentPar()) lastCopy = lastCopy->ParentPar();
    lastCopy = lastCopy->AppendChild(copyOne(*par));
    last = par;
  }
}

}  // namespace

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

void TParagraph::AssignText(const TParagraph& source, TQXTextObjTypes skipObjects) {
  DropText();
  lines_.clear();
  const bool asItIs = RTFProps() == source.RTFProps() && (skipObjects.Empty() || !source.HasObjects());
  if (asItIs) {
    source.CopyRange(0, source.CharCount(), *this, 0);
  } else {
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
    return copy;
  };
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

ParagraphPtr TParagraph::CreateCopyList(bool copyText, const TParagraph* untilSibling,
                                        TQXCopyParModes modes) {
  const AssignOptions options{.textToo = copyText, .ignoreParagraphObjects = modes.Has(qxNoParagraphObjects)};
  const auto copyOne = [&](TParagraph& source) {
    ParagraphPtr copy = CopyOne(source, RTFProps(), RTFData(), options);
    if (modes.Has(qxParCopyName)) copy->SetName(source.Name());
    copy->sourceTemplateIndex_ = source.sourceTemplateIndex_;
    if (modes.Has(qxAssignCopyToSourceTemplateRef)) source.SetSourceTemplate(copy.get());
    return copy;
  };
  ParagraphPtr list = copyOne(*this);
  CopyDescendants(*this, *list, copyOne);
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
  const auto copyOne = [&](const TParagraph& source) {
    ParagraphPtr copy = CopyOne(source, props, block, {.textToo = true, .skipObjects = skipObjects});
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
