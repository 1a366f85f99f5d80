/*
 * Converts between formatted text and bytes in two ways. TQXRTFDataContents keeps no text of its
 * own: a load reads into a temporary block whose paragraphs then replace those of the source, and
 * a save runs a writer over the source. TQXRTFBlobContents does hold bytes, which Update fetches
 * from an engine and the two Apply methods hand back. Each of the two accepts the other in Assign,
 * where the text travels as bytes together with the name of its format.
 */
#include "wordproc/core/document/contents.h"

#include "platform/runtime/numbers.h"
#include "platform/runtime/scope_exit.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/insertion_undo.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/io/reader.h"
#include "wordproc/core/io/text_bytes.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/core/properties/extra_data.h"

namespace vexa {
namespace {

constexpr size_t kDescribedBytes = 100;
constexpr int64_t kKilobyte = 1024;

}  // namespace

// ---- The text of a block ----

bool TQXRTFDataContents::HasData() const {
  return source_ && !source_->Empty();
}

bool TQXRTFDataContents::LoadFromStream(TStream& stream, std::u16string_view format) {
  if (!source_) return false;
  TQXRTFDataCollectionBase& document = *source_->DataCollection();
  const TQXReaderClass* readerClass = document.GetReaderClass(stream, format);
  if (!readerClass) return false;
  const std::unique_ptr<TQXCustomTextReader> reader = readerClass->create(document);
  reader->SetOptions(format);
  reader->load.destKind = source_->Kind();
  reader->load.refilled = source_;
  TQXRTFDataBlock* loaded = document.LoadFromStreamWithReader(stream, *reader, true);
  if (loaded) {
    // Made while the source still has its old paragraphs, and destroyed after the new ones are in
    // place.
    const ReplacementUndo undo(*source_);
    source_->SetFirstPar(loaded->TakeParagraphs());
    // Its paragraphs now belong to source_, so the temporary block goes without them.
    document.DeleteRTFData(loaded);
    document.BroadcastToEngines(EngineMessage::TextLoaded);
  }
  // Runs even when the reader returned no block.
  document.ReformatAll();
  return loaded != nullptr;
}

bool TQXRTFDataContents::LoadFromString(std::string_view bytes, std::u16string_view format) {
  TMemoryStream stream(bytes);
  return LoadFromStream(stream, format);
}

void TQXRTFDataContents::SetHostText(std::u16string_view text) {
  LoadFromString(BytesForReader(text));
}

bool TQXRTFDataContents::LoadFromFile(std::u16string_view fileName, std::u16string_view format) {
  TFileStream file(fileName, FileMode::OpenRead);
  return LoadFromStream(file, format);
}

bool TQXRTFDataContents::SaveToStream(TStream& stream, std::u16string_view format) const {
  if (!source_) return false;
  TQXRTFDataCollectionBase& document = *source_->DataCollection();
  // Cuts off the options: "QUORILE-usenumstyles," becomes "QUORILE". Without a hyphen, find
  // returns npos and the whole text is the name. SetOptions below still gets the full string.
  const std::u16string_view name = format.substr(0, format.find(u'-'));
  // The name is first tried as a file extension, with format_ standing in for an empty one. If
  // that finds no writer, format_ is looked up as a format name.
  const TQXWriterClass* writerClass = document.GetWriterClass(u"AUTO", name.empty() ? format_ : name);
  if (!writerClass) writerClass = document.GetWriterClass(format_);
  if (!writerClass) return false;
  const std::unique_ptr<TQXCustomTextWriter> writer = writerClass->create(document);
  writer->SetOptions(format);
  writer->save.onlySelection = true;
  return writer->WriteText(stream, *source_);
}

std::string TQXRTFDataContents::AsANSIString(std::u16string_view format) const {
  TMemoryStream stream;
  // A failed save gives an empty string, which callers cannot tell from a text that was written as
  // no bytes.
  return SaveToStream(stream, format) ? std::string(stream.Bytes()) : std::string();
}

void TQXRTFDataContents::Assign(const TPersistent* source) {
  if (const auto* block = dynamic_cast<const TQXRTFDataBlock*>(source))
    source = &const_cast<TQXRTFDataBlock*>(block)->RtfText();  // which is only made on demand
  // Tested after a block has been replaced by its contents, so a block whose contents are this
  // object is caught too.
  if (source == this) return;
  std::string bytes;
  if (const auto* contents = dynamic_cast<const TQXRTFDataContents*>(source)) {
    format_ = contents->format_;
    bytes = contents->AsString();
  } else if (const auto* blob = dynamic_cast<const TQXRTFBlobContents*>(source)) {
    format_ = blob->Format();
    bytes = blob->AsString();
  } else if (source) {
    return TPersistent::Assign(source);
  }
  // A null source and one without bytes both end here with no bytes, and clear the block.
  if (!bytes.empty())
    SetAsString(bytes);
  else if (source_)
    source_->Clear();
}

// ---- A text apart from any document ----

EngineLink& TQXRTFBlobContents::EngineFor(std::string_view operation) const {
  if (!engine_) throw Error(std::string(operation) + " cannot be used for this RTFText object!");
  return *engine_;
}

void TQXRTFBlobContents::Apply() {
  // A handler replaces everything below, so it is also called for an empty text and without an
  // engine.
  if (OnApply) return OnApply(*this);
  if (Empty()) return;
  // The engine reads from the current position, which earlier use of the stream may have moved.
  data_.SetPosition(0);
  EngineFor("Apply").LoadFromStream(data_, false, u"AUTO");
}

// Does not ask OnApply, unlike Apply.
void TQXRTFBlobContents::ApplyDontLoadVars() {
  if (Empty()) return;
  EngineLink& engine = EngineFor("Apply");
  TQXRTFExtraDataCollection& variables = *engine.RTFData()->RTFVariables();
  // The previous lock comes back on every way out, including a load that throws.
  const ScopeExit unlock([&, locked = variables.Locked()] { variables.SetLocked(locked); });
  // Must come before Clear, which spares the variables of a document only while they are locked.
  variables.SetLocked(true);
  engine.RTFData()->Clear();
  data_.SetPosition(0);
  engine.LoadFromStream(data_, false, u"AUTO-novariables,");
}

void TQXRTFBlobContents::Update(bool alsoSavePageSize) {
  // Asked for before anything changes, so without an engine this throws and the old bytes remain.
  EngineLink& engine = EngineFor("Update");
  // The options belong to the engine, so the change made for this one save is undone even if
  // saving throws.
  const ScopeExit restore([&, options = engine.StoreOptions()] { engine.SetStoreOptions(options); });
  if (!alsoSavePageSize) engine.SetStoreOptions(engine.StoreOptions() | TStoreOptions{soNoPageFormatInRTF});
  Clear();
  // The document may have lost its number styles by the time that the text comes back.
  engine.SaveToStream(data_, format_ == kNativeFormatName ? format_ + u"-usenumstyles," : format_);
}

void TQXRTFBlobContents::SetEmpty(bool empty) {
  // Passing false does nothing, as there is no text to make up.
  if (empty) Clear();
}

void TQXRTFBlobContents::LoadFromStream(TStream* stream) {
  // Clearing would destroy the bytes before they could be read. A null stream, in contrast, just
  // leaves this text empty.
  if (stream == &data_) return;
  Clear();
  if (stream) data_.LoadFromStream(*stream);
}

void TQXRTFBlobContents::SetAsString(std::string_view bytes) {
  TMemoryStream stream(bytes);
  LoadFromStream(&stream);
}

void TQXRTFBlobContents::Assign(const TPersistent* source) {
  // Takes the text from the engine given, whether or not this object has one of its own.
  if (const auto* engine = dynamic_cast<const EngineLink*>(source)) {
    format_ = engine->TextSaveFormat();
    Clear();
    const_cast<EngineLink*>(engine)->SaveToStream(data_, {});
  } else if (const auto* contents = dynamic_cast<const TQXRTFDataContents*>(source)) {
    format_ = contents->Format();
    SetAsString(contents->AsString());
  } else if (const auto* blob = dynamic_cast<const TQXRTFBlobContents*>(source)) {
    format_ = blob->format_;
    SetAsString(blob->data_.Bytes());
  } else {
    TPersistent::Assign(source);
  }
}

std::string TQXRTFBlobContents::GetDescription() const {
  if (Empty()) return "Empty [V" + std::string(QXVersionText) + "]";
  const int64_t size = std::ssize(data_.Bytes());
  // Up to 1024 the size is given in bytes. Above that the division rounds down, so both 1025 and
  // 2047 bytes read as "1 KB".
  const std::string amount =
      size <= kKilobyte ? IntToStr(size) + " Bytes " : IntToStr(size / kKilobyte) + " KB ";
  // Judges by the first 100 bytes and respects case, so a text that starts with "<HTML>" is called
  // plain "Text". The tests run in order, and RTF wins if several would match.
  const std::string_view start = data_.Bytes().substr(0, kDescribedBytes);
  if (start.find("\\rtf") != start.npos) return amount + "RTF-Text";
  if (start.find("<html>") != start.npos) return amount + "HTML-Text";
  return amount + (start.find("Quorile") != start.npos ? "Quorile-Text" : "Text");
}

}  // namespace vexa
