// Whole files that stand in for a piece of the text (altChunk). Programs that make reports leave web pages,
// mail archives, RTF or other packages in the document, for the next program to turn into paragraphs.
#include <algorithm>

#include "formats/docx/read/reading.h"
#include "platform/files/files.h"
#include "platform/runtime/error.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/io/registry.h"

namespace vexa::docx {
namespace {

int DeepestLevel(const TQXRTFDataBlock& block) {
  int deepest = 0;
  for (const TParagraph* par = block._FirstPar(); par; par = par->Next())
    deepest = std::max(deepest, par->Depth());
  return deepest;
}

}  // namespace

void Reading::ReadInsertedFile(const Tag& tag) {
  TQXRTFDataBlock* loaded = nullptr;
  try {
    const std::u16string part = relations_.Target(xml_->Relation(tag, "id"));
    bool keepsOwnStyles = false;
    xml_->ForChildren(tag, [&](const Tag& properties) {
      xml_->ForChildren(properties, [&](const Tag& property) {
        if (property.Is(qxdoc_prefix_w, "matchSrc")) keepsOwnStyles = property.IsOn();
      });
    });
    loaded = LoadInsertedFile(part, keepsOwnStyles);
  } catch (const Error&) {
    // The text around it is still whole.
  }
  const int level = at_.cell ? at_.cell->Depth() + 1 : 0;
  if (!loaded || level + DeepestLevel(*loaded) > kMaxNesting) {
    document_.DeleteRTFData(loaded);
    return ReportLoss(u"an inserted file is not read");
  }
  TParagraph* first = loaded->FirstPar();
  TakeBreaks(*first);
  if (at_.cell) {
    at_.cellIsFresh = false;
    at_.cell->AppendChildren(loaded->TakeParagraphs());
  } else {
    flow_.block->AppendParList(loaded->TakeParagraphs());
    if (flow_.block == reader_.RTFData()) JoinSection(*first);
  }
  document_.DeleteRTFData(loaded);
}

TQXRTFDataBlock* Reading::LoadInsertedFile(const std::u16string& part, bool keepsOwnStyles) {
  TMemoryStream bytes;
  if (reader_.standsInPackage_ || !package_.Extract(part, bytes)) return nullptr;
  bytes.SetPosition(0);
  const TQXReaderClass* readerClass = document_.GetReaderClass(bytes, u"AUTO", FileExtension(part));
  if (!readerClass) return nullptr;
  const std::unique_ptr<TQXCustomTextReader> reader = readerClass->create(document_);
  reader->SetOptions(u"AUTO");
  reader->opt.dontOverwriteStyles = !keepsOwnStyles;
  reader->OfferLoadOptions(reader_.LoadOptions(), reader_.LoadHTMLOptions());
  if (auto* package = dynamic_cast<TQXDOCXReader*>(reader.get())) {
    package->standsInPackage_ = true;
    package->unfolding_ = &unfolding_;
  }
  // A package comes with all that belongs to it.
  const Restored noStyleSheets(document_.OnRequestHTTPString,
                               {[](auto&, auto, auto, auto, auto&, bool& ok) { ok = true; }});
  const Restored noPictures(document_.OnRequestHTTPImage,
                            {[](auto&, auto, auto, auto, auto, bool& ok) { ok = true; }});
  TQXRTFDataBlock* loaded = document_.LoadFromStreamWithReader(bytes, *reader, true);
  if (reader->ReadingError()) ReportLoss(u"an inserted file is read only in part");
  return loaded;
}

}  // namespace vexa::docx
