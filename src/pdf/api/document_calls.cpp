#include "pdf/api/document_calls.h"

#include "pdf/api/picture_calls.h"
#include "pdf/objects/catalog.h"
#include "pdf/objects/page.h"
#include "platform/files/debug_output.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Hands the bytes of a document to the host as they are made. They cannot be read back.
class TQXEventStream : public TStream {
 public:
  explicit TQXEventStream(const TVEXA_Enviroment& environment) : environment(environment) {}

  int64_t Read(void*, int64_t) override { return 0; }

  int64_t Write(const void* buffer, int64_t count) override {
    if (!environment.OnStreamWrite) return 0;
    // The host's count has 32 bits.
    constexpr int64_t kMost = 1 << 30;
    auto bytes = static_cast<const char*>(buffer);
    for (int64_t done = 0; done < count; done += kMost) {
      auto part = static_cast<int32_t>(std::min(kMost, count - done));
      environment.OnStreamWrite(environment.Number, part, bytes + done, part);
    }
    size = std::max(size, position += count);
    return count;
  }

  int64_t Seek(int64_t offset, SeekOrigin origin) override {
    if (origin == SeekOrigin::Begin) position = offset;
    if (origin == SeekOrigin::Current) position += offset;
    if (origin == SeekOrigin::End) position = size - offset;
    return position;
  }

 private:
  const TVEXA_Enviroment& environment;
  int64_t position = 0, size = 0;
};

// The numbers of pictures count in their document alone.
void ForgetPictures(TVEXA_Enviroment& e) {
  e.BackgroundImageID = -1;
  if (e.AutoLink.BitmapHandle != 0 || (e.AutoLink.Options & 2)) e.AutoLink.BitmapCloneNr = 0;
}

// False when the device cannot write the document.
bool StartDocument(TVEXA_Enviroment& e) {
  e.PageNo = 0;
  e.Incomplete = e.TakesTexts = false;
  ForgetPictures(e);
  e.env->FTestFile = true;
  bool begun = false;
  try {
    e.env->FInfoWaits = e.ShowInfoOfText(true);
    begun = e.env->BeginDoc(e.PDFWidth, e.PDFHeight, e.PDFXRes);
  } catch (const std::exception& error) {
    DebugOutput("Vexa-ERR: " + std::string(ReasonOf(error)));
  }
  e.env->FTestFile = false;
  if (begun) e.State = kDocument;
  e.env->OutlineCharset = e.OutlineCodePage;
  return begun;
}

// What goes wrong is told to the host, and does not stop what follows.
template <class Step>
bool Attempt(TVEXA_Enviroment& e, Step step) {
  try {
    step();
    return true;
  } catch (const std::exception& problem) {
    e.Report(problem);
    return false;
  }
}

void DrawInputPage(TVEXA_Enviroment& e) {
  int32_t count = e.env->FInputFilePageCount;
  if (count < 1 || e.env->InputFileMode != kInputPagesBeneath) return;
  // Pages past the end of the input file repeat its last one.
  std::string name = "inpage" + std::to_string(std::min(e.PageNo, count));
  e.env->DrawXForm(FromUtf8(name), 0, 0, MulDiv(e.LastWidth, 72, e.PDFXRes),
                   MulDiv(e.LastHeight, 72, e.PDFYRes), 0);
}

void DrawBackground(TVEXA_Enviroment& e) {
  if (e.BackgroundImagePathEx.empty()) return;
  if (e.BackgroundImageID < 1)
    e.BackgroundImageID = DrawPictureFile(e, 0, 0, e.LastWidth, e.LastHeight, e.BackgroundImagePathEx);
  else
    DrawPicture(e, e.BackgroundImageID, 0, 0, e.LastWidth, e.LastHeight);
}

}  // namespace

bool VEXA_DoBeginDoc(TVEXA_Enviroment& e, std::u16string_view name, int32_t mode) {
  if (e.State != kClosed) VEXA_DoEndDoc(e);
  if (SameText(name, u"memory")) mode = VEXA_TO_MEMORY;
  e.HandCallbacksToDevice();
  e.env->SetOutStream(nullptr);
  e.OutStream.reset();
  e.env->Filename.clear();
  e.ToCallback = false;

  if (mode == VEXA_TO_FILE) {
    e.env->Filename = name;
  } else if (mode == VEXA_TO_MEMORY) {
    e.OutStream = std::make_unique<TMemoryStream>();
  } else if (e.OnStreamWrite) {
    e.OutStream = std::make_unique<TQXEventStream>(e);
    e.ToCallback = true;
    e.Tell(e.OnStreamOpen, 0, name);
  } else {
    DebugOutput(u"Vexa-ERR: OnStreamWrite was not specified!");
    e.Tell(e.OnError, VEXA_ERROR_NO_STREAM_WRITE, u"OnStreamWrite was not specified!", 0);
    return false;
  }
  if (e.OutStream) e.env->SetOutStream(e.OutStream.get());
  e.Tell(e.OnMessage, VEXA_MSG_OUTPUT_CHOSEN, name);

  // A file without a name would be a document that nobody gets.
  if ((mode == VEXA_TO_FILE && name.empty()) || !StartDocument(e)) {
    DebugOutput(u"Vexa-ERR: Cannot open file - write lock?");
    e.Tell(e.OnError, VEXA_ERROR_FILE, name);
    return false;
  }
  e.Tell(e.OnMessage, VEXA_MSG_DOC_BEGUN, name);
  return true;
}

bool VEXA_BeginDocStream(TVEXA_Enviroment& e, TStream& stream) {
  if (e.State != kClosed) VEXA_DoEndDoc(e);
  e.HandCallbacksToDevice();
  e.env->SetOutStream(&stream);
  e.env->Filename.clear();
  e.ToCallback = false;
  return StartDocument(e);
}

bool VEXA_DoEndDoc(TVEXA_Enviroment& e) {
  if (e.State == kClosed) return true;
  if (!Attempt(e, [&] { EndOpenPage(e); })) e.Incomplete = true;
  // A PDF without pages cannot be opened.
  if (e.env->InputFileMode != kInputOnlyRead && e.env->FInputFilePageCount == 0 &&
      e.env->OpenCatalog().FPages->PageCount() == 0) {
    if (!e.Incomplete) e.env->Error(qxeText, u"The document has no pages");
    e.Incomplete = true;
  }
  if (e.env->FInputFailed && e.env->InputFileMode != kInputOnlyRead) e.Incomplete = true;
  std::u16string name = e.env->Filename;
  e.Tell(e.OnMessage, VEXA_MSG_DOC_ENDING, name);
  e.State = kClosed;
  if (e.Incomplete) Attempt(e, [&] { e.env->FailOutput(u"Parts of the document are missing"); });
  bool whole = false;
  const bool withoutText = e.env->FInfoWaits && e.ShowInfoOfText(false);
  Attempt(e, [&] {
    e.env->EndDoc();
    whole = !e.env->OutputFailed();
  });
  if (withoutText) e.ShowInfoOfText(true);
  if (name.empty()) {  // files are closed by the device
    if (e.ToCallback) e.Tell(e.OnStreamClose, 0, name);
    e.env->SetOutStream(nullptr);
    if (!whole) e.OutStream.reset();
  }
  e.SetReferenceDC(0);
  e.Tell(e.OnMessage, VEXA_MSG_DOC_ENDED, name);
  return whole;
}

void EndOpenPage(TVEXA_Enviroment& e) {
  if (e.State == kPage) EndPage(e);
  if (e.State == kWatermark) EndWatermark(e);
}

void StartPage(TVEXA_Enviroment& e, double width, double height, int32_t rotation) {
  if (!VEXA_BeginDocRequired(e)) return;
  EndOpenPage(e);
  e.env->UseThumbNail = e.thumbnails;
  e.env->UseMonoThumbNail = e.MonoThumbnail;
  e.env->StartPage(static_cast<float>(width), static_cast<float>(height), e.PDFXRes, e.PDFYRes, rotation);
  e.LastWidth = Round(width);
  e.LastHeight = Round(height);
  e.State = kPage;
  ++e.PageNo;
  Attempt(e, [&] { DrawBackground(e); });
  DrawInputPage(e);
  if (e.AutoLinkEnabled && (e.AutoLink.Options & 1)) VEXA_StampAutoLink(e);
  e.Tell(e.OnMessage, VEXA_MSG_PAGE_STARTED, FromUtf8(std::to_string(e.PageNo)), e.PageNo);
}

void EndPage(TVEXA_Enviroment& e) {
  if (!VEXA_StartPageRequired(e)) return;
  if (e.State == kWatermark) return EndWatermark(e);
  e.Tell(e.OnMessage, VEXA_MSG_PAGE_ENDING, FromUtf8(std::to_string(e.PageNo)), e.PageNo);
  PlayCanvas(e);
  if (e.AutoLinkEnabled && !(e.AutoLink.Options & 1)) VEXA_StampAutoLink(e);
  e.State = kDocument;
  e.env->EndPage();
  e.env->InitDC();
}

void StartWatermark(TVEXA_Enviroment& e, std::u16string_view name, int32_t width, int32_t height) {
  if (!VEXA_BeginDocRequired(e)) return;
  EndOpenPage(e);
  e.env->StartXForm(name, width, height, e.PDFXRes, e.PDFYRes);
  e.LastWidth = width;
  e.LastHeight = height;
  e.State = kWatermark;
}

void EndWatermark(TVEXA_Enviroment& e) {
  if (!VEXA_StartPageRequired(e)) return;
  if (e.State == kPage) return EndPage(e);
  PlayCanvas(e);
  e.State = kDocument;
  e.env->EndXForm();
}

TCanvas* VEXA_GetPageCanvas(TVEXA_Enviroment& e) {
  if (!VEXA_StartPageRequired(e)) return nullptr;
  if (e.Canvas.IsOpen()) return &e.Canvas.Canvas();
  return &e.Canvas.Open(e.LastWidth, e.LastHeight, e.PDFXRes, e.PDFYRes);
}

void PlayCanvas(TVEXA_Enviroment& e) {
  if (!e.Canvas.IsOpen()) return;
  e.env->PlayMetafile(e.Canvas.Finish(), CommandTrust::All, 0, 0, e.LastWidth, e.LastHeight,
                      kReferenceDotsPerInch, kReferenceDotsPerInch);
}

}  // namespace vexa
