// The bytes of the file on their way out, and what the host gets back: the finished file and numbered
// reports.
#include "pdf/objects/pdf_file.h"

#include <algorithm>
#include <utility>

#include "pdf/objects/encryption.h"
#include "pdf/objects/outline.h"
#include "pdf/objects/page.h"
#include "pdf/objects/text_strings.h"
#include "platform/files/debug_output.h"
#include "platform/files/files.h"
#include "platform/files/new_files.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

// Objects are written in small pieces, and a host's stream may do much work for each of them.
constexpr size_t kPendingLimit = 0x10000;

std::u16string ErrorMessage(int32_t code, std::u16string_view text) {
  std::u16string message;
  auto join = [&](std::u16string_view before, std::u16string_view behind = {}) {
    return message.append(before).append(text).append(behind);
  };
  switch (code) {
    case qxeNoBookmark: return join(u"Bookmark \"", u"\" not found");
    case qxeInvalidBitmap: return u"Invalid bitmap";
    case qxeCannotOpenFile: return join(u"Cannot open file ");
    case qxeMetafile: return join(u"Metafile error ");
    case qxeText:
    case qxeMessage: return join({});
    case qxeImportFile: return join(u"Problem in importfile ");
    case qxePageNotStarted: return u"Page has not been started";
    case qxePageAlreadyStarted: return u"Page already started";
    case qxeEmbedFont: return join(u"Embed Font: ");
    case qxeCannotEmbedFont: return join(u"Cannot embed Font: ");
    case qxeStartPage: return u"/Message \"Start Page\"";
    default: return join(u"internal error ");
  }
}

// Reads from the start of a stream that is still written to.
int64_t ReadFromStart(TStream& stream, void* buffer, int64_t length) {
  int64_t position = stream.Position();
  stream.SetPosition(0);
  stream.ReadBuffer(buffer, length);
  stream.SetPosition(position);
  return length;
}

void CopyToFile(TStream& source, std::u16string_view path) {
  DraftFile target(path);
  target.CopyFrom(source, 0);
  target.PutInPlace();
}

}  // namespace

void TQXPDFFile::SetOutStream(TStream* stream) {
  FOutputPending.clear();
  FOwnOutStream.reset();
  FOutStream = stream;
}

TStream* TQXPDFFile::OutStream() {
  if (!FOutputPending.empty()) SendPending();
  return FOutStream;
}

void TQXPDFFile::StartOutput() {
  FOutputPending.clear();
  FOutputFailed = false;
  FOutputPosition = 0;
  // A host may have written something in front. Streams that cannot say where they stand start at 0.
  try {
    if (FOutStream) FOutputPosition = std::max<int64_t>(FOutStream->Position(), 0);
  } catch (const std::exception&) {
  }
}

void TQXPDFFile::HandOver(const std::function<void()>& step) {
  constexpr char kRefused[] = "Stream write error";
  if (FOutputFailed) throw StreamError(kRefused);
  std::string reason = kRefused;
  try {
    step();
    return;
  } catch (const std::exception& problem) {
    reason = ReasonOf(problem);
  } catch (...) {
  }
  FailOutput(FromUtf8(reason));
  throw StreamError(reason);
}

void TQXPDFFile::FailOutput(std::u16string_view reason) {
  if (std::exchange(FOutputFailed, true)) return;
  FOutputPending = {};  // its memory may be the last that there is, and a message needs some
  const std::u16string name = FOutputFile.empty() ? u"output stream" : FOutputFile;
  Error(qxeCannotOpenFile, name + u". " + std::u16string(reason));
}

void TQXPDFFile::SendPending() {
  if (!FOutStream) return;
  HandOver([this] { FOutStream->WriteText(FOutputPending); });
  FOutputPending.clear();
}

void TQXPDFFile::FinishOutput() {
  SendPending();
  if (auto* file = dynamic_cast<DraftFile*>(FOwnOutStream.get())) HandOver([&] { file->PutInPlace(); });
}

void TQXPDFFile::RawWrite(std::string_view text) {
  if (!FStreamIsOpen || !FOutStream) throw vexa::Error("Device not open");
  if (FOutputFailed) throw StreamError("Stream write error");
  if (FOutputPending.size() + text.size() > kPendingLimit) SendPending();
  if (text.size() >= kPendingLimit)
    HandOver([&] { FOutStream->WriteText(text); });
  else
    FOutputPending += text;
  FOutputPosition += static_cast<int64_t>(text.size());
}

void TQXPDFFile::RawWriteLN(std::string_view text) {
  RawWrite(text);
  RawWrite("\r\n");
}

void TQXPDFFile::RawWriteW(std::u16string_view text) {
  RawWrite(UTF16BEBytes(text));
}

void TQXPDFFile::RawWriteFloat(double value) {
  RawWrite(PDFFloatFixed3(value));
}

void TQXPDFFile::RawWriteMediabox(double w, double h) {
  RawWriteLN("/MediaBox [0 0 " + PDFFloatFixed3(w) + " " + PDFFloatFixed3(h) + "]");
}

void TQXPDFFile::WriteString(TQXCustomPDFType& object, std::string_view key, std::string_view value) {
  if (value.empty()) return;
  std::string text = "/";
  RawWriteLN(text.append(key).append("(").append(CleanString(object.EncryptStr(value))).append(")"));
}

void TQXPDFFile::WriteStringW(TQXCustomPDFType& object, std::string_view key, std::u16string_view value) {
  WriteString(object, key, UTF16BEBytes(value));
}

int64_t TQXPDFFile::GetSize() {
  return FOutStream ? FOutputPosition : 0;
}

int64_t TQXPDFFile::WriteToBuffer(void* buffer, int64_t length) {
  length = std::min(length, GetSize());
  if (length <= 0 || !buffer || ReadPDFMode != 0) return 0;
  return ReadFromStart(*OutStream(), buffer, length);
}

int64_t TQXPDFFile::GetBuf(int64_t maxlength, void* buffer) {
  return buffer ? WriteToBuffer(buffer, maxlength) : GetSize();
}

void TQXPDFFile::WriteToFile(std::u16string_view path) {
  if (FOutputFailed) throw StreamError("Stream read error");  // there is no whole file to copy
  TStream* output = OutStream();
  if (auto* memory = dynamic_cast<TMemoryStream*>(output)) {
    if (ReadPDFMode == 0) memory->SaveToFile(path);
    return;
  }
  if (!FOutputFile.empty() && SameFile(path, FOutputFile)) return;
  if (output) {
    int64_t position = output->Position();
    CopyToFile(*output, path);
    output->SetPosition(position);
  } else if (!FOutputFile.empty()) {
    // The finished file is closed, but it is still there.
    TFileStream source(FOutputFile, FileMode::OpenRead);
    CopyToFile(source, path);
  }
}

void TQXPDFFile::WriteToStream(TStream& stream) {
  auto* memory = dynamic_cast<TMemoryStream*>(OutStream());
  if (memory && ReadPDFMode == 0) memory->SaveToStream(stream);
}

void TQXPDFFile::Error(int32_t code, std::u16string_view text) {
  std::u16string message = ErrorMessage(code, text);
  auto length = static_cast<int32_t>(message.size());
  if (code == qxeStartPage) {
    if (FOnDLLMessage) FOnDLLMessage(FDLLNumber, code, message.c_str(), length);
  } else {
    if (FONInfo) FONInfo(*this, 1, code, ToSystem(message));
    if (FOnDLLErrorMessage) FOnDLLErrorMessage(FDLLNumber, code, message.c_str(), length);
  }
  if (QXGlobalEvent) QXGlobalEvent(ParentPtr, kEngineError, code, message.data());
}

void TQXPDFFile::PDFDebugOut(std::u16string_view text, bool flag) {
  if (flag) DebugOutput(text);
}

TQXPDFString& TQXPDFFile::FieldResource() {
  if (!FFieldResource) FFieldResource = std::make_unique<TQXPDFString>(this, u"");
  return *FFieldResource;
}

TQXPDFCatalog& TQXPDFFile::OpenCatalog() {
  if (!FCatalog) throw vexa::Error("Device is not open!");
  return *FCatalog;
}

std::string TQXPDFFile::ImageReference(int32_t n) const {
  TQXPDFStream* image = Resource->XObject(n);
  return image ? image->AsReferenceString() : "null";
}

std::string TQXPDFFile::ImageResourceName(int32_t n) const {
  const TQXPDFStream* image = Resource->XObject(n);
  return image && !image->FObjName.empty() ? "/" + MakeNamePDFConform(image->FObjName) : "/vmq" + IntToStr(n);
}

std::string TQXPDFFile::PlacedImageName(int32_t n) {
  Resource->PlaceXObject(n);
  return ImageResourceName(n);
}

std::string TQXPDFFile::ImageBoxSize(int32_t n) const {
  const TQXPDFStream* image = Resource->XObject(n);
  return image ? IntToStr(image->BoxW) + " " + IntToStr(image->BoxH) : "0 0";
}

TQXPDFFile::TQXPDFFile() = default;
TQXPDFFile::~TQXPDFFile() = default;

}  // namespace vexa
