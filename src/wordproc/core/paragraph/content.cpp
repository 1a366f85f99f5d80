// A paragraph's content from and to any registered format.
#include "platform/files/stream.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/io/text_bytes.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/look.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

struct BlockDeleter {
  void operator()(TQXRTFDataBlock* block) const { block->DataCollection()->DeleteRTFData(block); }
};

uint32_t StartAttrForLoading(const TParagraph& par, TQXParLoadOptions options) {
  const TParagraph* model = options.Has(qxloadpar_AsChildrenPar) ? par.ChildPar() : &par;
  uint32_t index = 0;
  if (model)
    index = CharAttrIndex(model->GetCharAttr(0));
  else if (!options.Has(qxloadpar_UseWritingAttr))
    index = par.Document()->DefaultAttr()->CharAttr();
  if (!options.Has(qxloadpar_ClearDefaultCharStyles)) return index;
  TQXCharAttr record = RecordOf(par, index);
  record.Set(attr::CharStyleON, 0);
  record.Set(attr::CharStyleMask, 0);
  return IndexOf(par, record);
}

void ClearLoadedAttributes(TQXRTFDataBlock& block, TQXParLoadOptions options) {
  for (TParagraph* par = block._FirstPar(); par; par = par->Next()) {
    if (options.Has(qxloadpar_ClearIndents))
      par->ADelAllIn({attr::IndentLeft, attr::IndentRight, attr::IndentFirst, attr::BoxMarginLeft});
    if (options.Has(qxloadpar_ClearShading)) par->ADelAllFromTo(attr::BGColor, attr::ShadingType);
  }
}

// The first loaded paragraph gives its text, and the others become children.
void TakeLoadedText(TParagraph& par, ParagraphPtr loaded, TQXParLoadOptions options) {
  const bool alone = !loaded->NextPar() && !loaded->HasChildren();
  const bool firstStaysWhole = !alone && (par.Has(paprIsTable) || loaded->HasChildren());
  if ((alone && options.Has(qxloadpar_OverwriteDestParProperty)) || (firstStaysWhole && !loaded->IsTable())) {
    if (!alone) par.ADelAllFromTo(1, attr::kLastLayout);
    par.AMerge(loaded.get(), true, 1, attr::kLastLayout);
    par.TabstopAssign(loaded.get());
    if (loaded->Style() != 0) par.SetStyleNr(loaded->Style());
  } else if (!firstStaysWhole) {
    // What the paragraph says itself holds for the new text too, but not what that one's characters look
    // like.
    par.AMerge(loaded.get(), false, attr::kFirstPar,
               par.Has(paprIsTable) ? attr::kLastLayout : attr::kLastPar);
    if (par.TabstopCount() == 0) par.TabstopAssign(loaded.get());
    if (par.Style() == 0) par.SetStyleNr(loaded->Style());
    KeepCharacterLook(*loaded, par);
  }
  if (!firstStaysWhole) {
    const ParagraphPtr first = TakeFirstParagraph(loaded);
    first->MoveChar(0, first->CharCount(), par, 0);
  }
  par.AppendChildren(std::move(loaded));
  if (firstStaysWhole && (par.Has(paprIsTable) || par.ParagraphType() == qxIsSTDPar))
    par.DeleteParagraphEnd();
}

}  // namespace

bool TParagraph::LoadFromStream(TStream& stream, std::u16string_view format, std::u16string_view path,
                                TQXParLoadOptions options) {
  if (!Document()) return false;
  const uint32_t startAttr = StartAttrForLoading(*this, options);
  std::u16string formatName(format);
  if (options.Has(qxloadpar_UseWritingAttr)) formatName += u"-usewriteattr";
  const std::unique_ptr<TQXRTFDataBlock, BlockDeleter> block(
      Document()->LoadRTFDataBlock(stream, formatName, path, startAttr, RTFData()->Kind()));
  if (!block) return false;

  SaveUndo(*this, qxuReplaceParTotal, qxutAny);
  const UndoPause pause(*this);
  const bool asChildren = options.Has(qxloadpar_AsChildrenPar);
  asChildren ? void(SetChildPar(nullptr)) : ClearText(true);
  ClearLoadedAttributes(*block, options);
  ParagraphPtr loaded = block->TakeParagraphs();
  if (!loaded) {
    if (asChildren && options.Has(qxloadpar_MinOneChild)) ChildParagraph()->SetLoadedCharAttr(startAttr);
    return false;
  }
  asChildren ? void(AppendChildren(std::move(loaded))) : TakeLoadedText(*this, std::move(loaded), options);
  return true;
}

bool TParagraph::LoadFromFile(std::u16string_view path, std::u16string_view format,
                              TQXParLoadOptions options) {
  TFileStream file(path, FileMode::OpenRead);
  return LoadFromStream(file, format, path, options);
}

bool TParagraph::LoadFromString(std::u16string_view text, std::u16string_view format,
                                std::u16string_view path, TQXParLoadOptions options) {
  TMemoryStream stream(text.starts_with(u"{\\rtf") ? BytesForReader(text) : BytesForTextFile(text));
  return LoadFromStream(stream, format, path, options);
}

bool TParagraph::SaveToStream(TStream& stream, bool onlyChildren, std::u16string_view format) {
  TParagraph* first = onlyChildren ? ChildPar() : this;
  if (!first || !Document()) return false;
  TParagraph* last = LastInnerChild();
  return Document()->SaveSectionToStream({{first, 0}, {last, last->CharCount()}}, stream, format);
}

std::u16string TParagraph::SaveToString(bool onlyChildren, std::u16string_view format) {
  const std::u16string written = FormatForText(format);
  TMemoryStream stream;
  return SaveToStream(stream, onlyChildren, written) ? TextOfWriter(stream.Bytes(), written) : u"";
}

}  // namespace vexa
