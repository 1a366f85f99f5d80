// Whole files that stand in for a piece of the text (altChunk). Programs that make reports leave web pages,
// mail archives, RTF or other packages in the document, for the next program to turn into paragraphs.
#include <algorithm>

#include "formats/docx/read/reading.h"
#include "platform/files/files.h"
#include "platform/runtime/error.h"
#include "platform/runtime/restored.h"
#include "platform/runtime/scope_exit.h"
#include "wordproc/core/io/registry.h"
#include "wordproc/core/nesting.h"

namespace vexa::docx {
namespace {

int DeepestLevel(const TQXRTFDataBlock& block) {
  int deepest = 0;
  for (const TParagraph* par = block._FirstPar(); par; par = par->Next())
    deepest = std::max(deepest, par->Depth());
  return deepest;
}

int64_t CostOf(const TQXRTFDataBlock& block) {
  int64_t characters = 0;
  for (const TParagraph* par = block._FirstPar(); par; par = par->Next())
    characters += cost::kParagraph + par->CharCount() + cost::kObject * par->ObjectSlotCount();
  return characters;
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
  if (!loaded || level + DeepestLevel(*loaded) > kMaxNesting || pictureBudget_.IsSpent() ||
      charactersLeft_ < 0) {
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
  if (reader_.charactersLeft_ || charactersLeft_ < 0 || !package_.Extract(part, bytes)) return nullptr;
  const int64_t before = charactersLeft_;
  SpendOnFile(bytes.Bytes());
  bytes.SetPosition(0);
  const TQXReaderClass* readerClass = document_.GetReaderClass(bytes, u"AUTO", FileExtension(part));
  if (!readerClass) return nullptr;
  const std::unique_ptr<TQXCustomTextReader> reader = readerClass->create(document_);
  reader->SetOptions(u"AUTO");
  reader->opt.dontOverwriteStyles = !keepsOwnStyles;
  reader->OfferLoadOptions(reader_.LoadOptions(), reader_.LoadHTMLOptions());
  reader->load.pictureBudget = &pictureBudget_;
  auto* package = dynamic_cast<TQXDOCXReader*>(reader.get());
  if (package) package->charactersLeft_ = &charactersLeft_;
  // Each may unfold as much as a document of its own.
  constexpr int kUnfoldedBytesPerCharacter = 8;
  const ScopeExit pays([&] {
    if (package) charactersLeft_ -= package->unfoldedBytes_ / kUnfoldedBytesPerCharacter;
  });
  // A package comes with all that belongs to it.
  const Restored noStyleSheets(document_.OnRequestHTTPString,
                               {[](auto&, auto, auto, auto, auto&, bool& ok) { ok = true; }});
  const Restored noPictures(document_.OnRequestHTTPImage,
                            {[](auto&, auto, auto, auto, auto, bool& ok) { ok = true; }});
  TQXRTFDataBlock* loaded = document_.LoadFromStreamWithReader(bytes, *reader, true);
  if (loaded && !package) {
    CountPicturesIn(*loaded);
    charactersLeft_ = std::min(charactersLeft_, before - CostOf(*loaded));
  }
  if (reader->ReadingError()) ReportLoss(u"an inserted file is read only in part");
  return loaded;
}

}  // namespace vexa::docx
