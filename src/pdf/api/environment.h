// An environment: one host's document in work, its device, its callbacks and its settings.
#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "pdf/api/page_canvas.h"
#include "pdf/forms/form_device.h"
#include "platform/files/stream.h"
#include "vexa/vexa.h"

namespace vexa {

enum TVEXA_State : uint32_t { kClosed, kDocument, kPage, kWatermark };

struct TVEXA_Enviroment {
  TVEXA_Enviroment();
  ~TVEXA_Enviroment();

  void* AnyPointer = nullptr;
  int32_t CallBackDataType = 0;
  const void* CallBackData = nullptr;
  int32_t CallBackDataLen = 0;
  TVEXA_State State = kClosed;
  int32_t Number = 0;
  int32_t PageNo = 0;
  // Of the open document. Its end tells when something is missing in it, and leaves no file.
  bool Incomplete = false;
  bool TakesTexts = false;             // a converter has printed into it, or has tried to
  std::unique_ptr<TStream> OutStream;  // of documents that go to memory or to the callback
  bool ToCallback = false;             // the open document; only then the host is told of its end
  std::unique_ptr<TQXPDFDeviceEX> env;

  // What a converter asks when it tags a document, and what it hangs on the environment.
  std::array<std::u16string, 7> PDFTag_Header_Names;
  std::u16string PDFTag_UL_Name, PDFTag_OL_Name, PDFTag_Image_Name;
  std::shared_ptr<void> obj, rtf;
  // True, and logged, while the host handles an event from the middle of the converter's work.
  std::function<bool()> RefusesToEnd = [] { return false; };
  // Puts what a converter's text says of title and the like in place of what the host says, or takes it back
  // for a document that doesn't show the text. Answers whether it says anything.
  std::function<bool(bool shown)> ShowInfoOfText = [](bool) { return false; };
  int32_t x = 0, y = 0, w = 0, h = 0;
  bool ConvertRTFEmbededMeta = false;
  int32_t Last_VEXAParRun = 0;
  bool IgnoreUpdateInfoFromDocument = false;

  TQXPageCanvas Canvas;
  Handle ReferenceDC = 0;  // the environment's from the moment it is given
  bool UsePrinterHDC = false;
  bool thumbnails = true, MonoThumbnail = false;
  bool FLockedSecurity = false;
  int32_t OutlineCodePage = 0;  // of each document, until a host sets another one in it
  int32_t PDFWidth = 576, PDFHeight = 800, PDFXRes = 72, PDFYRes = 72;
  int32_t LastWidth = 0, LastHeight = 0;
  VEXA_Callback OnStreamOpen = nullptr, OnStreamWrite = nullptr, OnStreamClose = nullptr, OnError = nullptr,
                OnMessage = nullptr, OnGetText = nullptr;
  TPDFAuto_Link AutoLink = {};
  bool AutoLinkEnabled = false;
  std::atomic<bool> UseForAllSubsequent = false;
  int32_t RichEditColumns = 1;
  int32_t BackgroundImageID = 0;
  std::u16string BackgroundImagePathEx;
  std::u16string SignerName, SignatureReason;

  void Tell(VEXA_Callback callback, int32_t number, std::u16string_view text) const {
    Tell(callback, number, text, static_cast<int32_t>(text.size()));
  }
  void Tell(VEXA_Callback callback, int32_t number, std::u16string_view text, int32_t length) const;
  // For what ends a host's call. What there was no memory for is missing in the open document.
  void Report(const std::exception& problem);
  void HandCallbacksToDevice();
  void SetReferenceDC(Handle dc);  // frees the one before
};

// The numbers of environments; 0 names none. The library keeps an environment alive while a call works on it.
std::shared_ptr<TVEXA_Enviroment> VEXA_FindEnvironment(int32_t number);
int32_t AddEnvironment(const TVEXA_InitRecord* record);
// The one that VEXA_Initialize answers for all, if a host has asked for that.
std::shared_ptr<TVEXA_Enviroment> EnvironmentForAll();
int32_t ListEnvironment(std::shared_ptr<TVEXA_Enviroment> environment);  // gives it its number
// These two leave an environment that refuses to end.
void RemoveEnvironment(int32_t number);
void RemoveAllEnvironments();
// A new one without a number, which no host can reach.
std::shared_ptr<TVEXA_Enviroment> MakeEnvironment(const TVEXA_InitRecord* record = nullptr);
// Shared with converters: guards what all environments share.
extern std::recursive_mutex VEXA_Lock;

// Report error 10 or 11 and answer false when no document or no page is open.
bool VEXA_BeginDocRequired(TVEXA_Enviroment& environment);
bool VEXA_StartPageRequired(TVEXA_Enviroment& environment);

}  // namespace vexa
