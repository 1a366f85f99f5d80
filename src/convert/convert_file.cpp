// The functions of convert.h. The PDF is made in memory and becomes a file only when it is complete.
#include "convert/convert_options.h"
#include "convert/converter_engine.h"
#include "convert/partial_load.h"
#include "host/link/log.h"
#include "pdf/api/document_calls.h"
#include "pdf/api/properties.h"
#include "pdf/api/thread_defaults.h"
#include "platform/canvas/host_calls.h"
#include "platform/files/debug_output.h"
#include "platform/files/files.h"
#include "platform/text/code_pages.h"
#include "platform/text/locale.h"
#include "vexa/convert.h"

namespace vexa {
namespace {

struct Conversion {
  const void* source;
  int32_t length;
  const char16_t* options;
  bool sourceIsFile;
};

void LoadSource(TVEXARtfEngine& engine, const Conversion& job, std::u16string_view format) {
  TQXDllRichText& editor = engine.RichText();
  if (job.sourceIsFile) {
    const std::u16string_view name = TextOf(static_cast<const char16_t*>(job.source));
    Reading(name, [&] {
      if (!editor.LoadFromFile(name, true, format)) throw Error("Cannot read " + ToUtf8(name));
      if (engine.Env().OnGetText) editor.MergeText({}, true);
      RefuseIfNothingWasRead(editor);
    });
  } else if (job.source) {
    Reading(u"the document", [&] {
      const auto* bytes = static_cast<const char*>(job.source);
      if (job.length < 0 || !editor.LoadFromBuffer({bytes, static_cast<size_t>(job.length)}, format))
        throw Error("Cannot read the document");
      RefuseIfNothingWasRead(editor);
    });
  }
  LogIfReadInPart(*editor.RTFData());
  engine.UpdateInfo(true);
}

// A host with one environment for all is asked for the texts of fields here, too. It answers by the number
// that the callback names, which no other conversion has.
class AskingHost {
 public:
  explicit AskingHost(const std::shared_ptr<TVEXA_Enviroment>& environment) : environment_(*environment) {
    const std::shared_ptr<TVEXA_Enviroment> host = EnvironmentForAll();
    if (!host || !host->OnGetText) return;
    environment_.OnGetText = host->OnGetText;
    environment_.AnyPointer = host->AnyPointer;
    environment_.env->FMailMergeStart = host->env->FMailMergeStart;
    ListEnvironment(environment);
  }
  ~AskingHost() {
    if (environment_.Number != 0) RemoveEnvironment(environment_.Number);
  }
  AskingHost(const AskingHost&) = delete;

 private:
  TVEXA_Enviroment& environment_;
};

// What the device complains of does not end the work: a damaged picture costs only itself.
void LogComplaints(TQXPDFDevice& device, std::string& last) {
  device.FONInfo = [&last](TQXPDFFile&, int32_t, int32_t, std::string_view text) {
    last = ToUtf8(FromSystem(text));
    LogAndDebug(FromSystem(text));
  };
}

// The document is gone afterwards: a long one and the end of its PDF need not be in memory together.
void PrintSource(TVEXA_Enviroment& environment, const Conversion& job, std::u16string_view format,
                 TMemoryStream& pdf, const std::string& complaint) {
  TVEXARtfEngine engine(environment);
  LoadSource(engine, job, format);
  // Room that stays unused costs nothing, and growing copies everything. A block of this size also keeps
  // the heap from giving its pages back to the system after each conversion.
  constexpr int64_t kForFonts = 1 << 20, kForCharacter = 2;
  pdf.Reserve(kForFonts + kForCharacter * engine.RichText().BodyText()->TextLength());
  if (!VEXA_BeginDocStream(environment, pdf))
    throw Error("Cannot start the PDF" + (complaint.empty() ? "" : ": " + complaint));
  if (!engine.PrintPages(engine.RichText())) throw Error(kNoRoomOnPage);
}

void Convert(const Conversion& job, TMemoryStream& pdf) {
  std::string complaint;
  const std::shared_ptr<TVEXA_Enviroment> environment = MakeEnvironment();
  const AskingHost host(environment);
  TQXPDFDevice& device = *environment->env;
  // Drawing thumbnails takes longer than all the rest, and readers make their own.
  if (!VEXA_ThreadDefaults().numbers[VEXA_I_THUMBNAILS]) ApplyThumbnails(*environment, 0);
  // As text it is a tenth as large, and looks the same.
  if (!VEXA_ThreadDefaults().numbers[VEXA_I_SCRIPT_OUTLINES])
    device.FDeviceModes.Remove(qxArabicAlwaysAsOutline);
  device.FCompressStreamMethod = qxCompressFastFlate;
  LogComplaints(device, complaint);
  const ConvertOptions options(TextOf(job.options));
  if (job.options) options.ApplyTo(device);

  PrintSource(*environment, job, options.Format(), pdf, complaint);
  device.EndDoc();
  if (device.OutputFailed())
    throw Error("Cannot write the PDF" + (complaint.empty() ? "" : ": " + complaint));
}

Handle AsMemoryBlock(std::string_view pdf) {
  const auto length = static_cast<uint32_t>(pdf.size());
  if (pdf.size() > INT32_MAX - sizeof length) throw Error("The PDF is too large for a memory block");
  auto block = std::make_shared<TMemoryStream>();
  block->Reserve(sizeof length + length);
  block->WriteBuffer(&length, sizeof length);
  block->WriteText(pdf);
  return RegisterHandle(HandleKind::Memory, block);
}

intptr_t ConvertTo(const Conversion& job, const char16_t* pdfFile) {
  intptr_t result = 0;
  Logged(u"", [&] {
    TMemoryStream pdf;
    Convert(job, pdf);
    if (pdfFile) ReplaceFile(pdfFile, pdf.Bytes());
    result = pdfFile ? 1 : AsMemoryBlock(pdf.Bytes());
  });
  return result;
}

}  // namespace
}  // namespace vexa

extern "C" {

intptr_t vexa_CreatePDFFromFile(const void* source, int32_t length, const VEXA_Char* options,
                                const VEXA_Char* pdfFile, int32_t mode) {
  return vexa::GuardedCall([&] {
    return vexa::ConvertTo({source, length, options, (mode & VEXA_SOURCE_IS_FILE) != 0}, pdfFile);
  });
}

intptr_t vexa_CreatePDFFromFileA(const void* source, int32_t length, const char* options, const char* pdfFile,
                                 int32_t mode, int32_t, const char*, const char*) {
  return vexa::GuardedCall([&] {
    auto widen = [](const char* text, std::u16string& storage) {
      return text ? (storage = vexa::FromSystem(text)).c_str() : nullptr;
    };
    std::u16string name, wideOptions, pdfName;
    if (mode & VEXA_SOURCE_IS_FILE) source = widen(static_cast<const char*>(source), name);
    return vexa_CreatePDFFromFile(source, length, widen(options, wideOptions), widen(pdfFile, pdfName), mode);
  });
}

int32_t vexa_SetLanguage(const VEXA_Char* language) {
  return vexa::GuardedCall([&] { return int32_t{vexa::SetHostLanguage(language ? language : u"")}; });
}

void vexa_SetLog(VEXA_LogCallback callback, void* context) {
  vexa::GuardedCall([&] {
    if (!callback) return vexa::SetDebugOutputHook({});
    vexa::SetDebugOutputHook(
        [=](std::u16string_view line) { callback(context, vexa::ToUtf8(line).c_str()); });
  });
}

}  // extern "C"
