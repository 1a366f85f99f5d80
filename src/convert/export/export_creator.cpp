/*
 * Translates a host's property and method calls into settings and runs of the export component.
 * The values live in that component, and most of them take effect at its next BeginDoc.
 * PrintEditor does the printing for Print, PrintSecond and PreparePDFAttachment: it makes one of
 * the link's two editors the Source and runs the export. Failures of BeginDoc and of printing come
 * back as a false result, without a reason; error_ only records numbers that SetProp does not
 * know.
 */
#include "convert/export/export_creator.h"

#include "convert/protection.h"
#include "host/editor/host_editor.h"
#include "host/link/file_names.h"
#include "pdf/api/properties.h"
#include "platform/canvas/host_calls.h"
#include "platform/files/files.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/text/unicode.h"
#include "wordproc/core/interfaces/busy_text.h"

namespace vexa {
namespace {

// This creator knows no bit for the metadata.
constexpr int32_t kExportProtections = 2 * kPdfAllowAccessibility - 1;

// The next better step.
TQXJPEGQuality QualityOf(int percent) {
  // 60 percent gives qxJPEG_75, and anything above 75 gives qxJPEG_100. Zero and negative values
  // turn JPEG off.
  if (percent <= 0) return qxNoJPEG;
  return percent <= 10   ? qxJPEG_10
         : percent <= 25 ? qxJPEG_25
         : percent <= 50 ? qxJPEG_50
         : percent <= 75 ? qxJPEG_75
                         : qxJPEG_100;
}

template <class Step>
bool Succeeds(Step step) {
  // Turns a standard exception into false and drops its message; other exceptions pass on to the
  // caller.
  try {
    step();
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace

Status ExportPdfCreator::Get_UserWP(char16_t** value) {
  return Answer(value, [&] { return export_.UserPassword; });
}

Status ExportPdfCreator::Set_UserWP(WideArgument value) {
  return Guard([&] { export_.UserPassword = TextOf(value); });
}

Status ExportPdfCreator::Get_OwnerPW(char16_t** value) {
  return Answer(value, [&] { return export_.OwnerPassword; });
}

Status ExportPdfCreator::Set_OwnerPW(WideArgument value) {
  return Guard([&] { export_.OwnerPassword = TextOf(value); });
}

Status ExportPdfCreator::Get_PDFFile(char16_t** value) {
  return Answer(value, [&] { return export_.Filename; });
}

Status ExportPdfCreator::Set_PDFFile(WideArgument value) {
  return Guard([&] { export_.Filename = TextOf(value); });
}

Status ExportPdfCreator::Get_Security(int32_t* value) {
  return Answer(value, [&] { return export_.Security; });
}

Status ExportPdfCreator::Set_Security(int32_t value) {
  return Guard([&] {
    // A number outside the enumeration is not refused but becomes 128-bit security, which is not
    // the component's own default of 40 bits.
    export_.Security = value >= 0 && value <= qxpAES256V2 ? static_cast<TVEXASecurity>(value) : qxp128bit;
  });
}

Status ExportPdfCreator::Get_FontMode(int32_t* value) {
  return Answer(value, [&] { return export_.FontMode; });
}

Status ExportPdfCreator::Set_FontMode(int32_t value) {
  return Guard([&] { export_.FontMode = MemberOf(value, qxEmbedCIDFonts); });
}

Status ExportPdfCreator::Get_CIDFontMode(int32_t* value) {
  return Answer(value, [&] { return export_.CidFontMode; });
}

Status ExportPdfCreator::Set_CIDFontMode(int32_t value) {
  return Guard([&] { export_.CidFontMode = MemberOf(value, qxCIDCompressed); });
}

Status ExportPdfCreator::Get_PDFAMode(int32_t* value) {
  return Answer(value, [&] { return export_.PDFAMode(); });
}

Status ExportPdfCreator::Set_PDFAMode(int32_t value) {
  return Guard([&] { export_.SetPDFAMode(MemberOf(value, vexaaLevel2B)); });
}

Status ExportPdfCreator::Get_Protection(int32_t* value) {
  // The mask keeps kPdfAllowAccessibility and the bits below it. Set_Protection applies the same
  // one, so both directions agree on which bits count.
  return Answer(value, [&] { return ProtectionOfPermission(export_.Encryption) & kExportProtections; });
}

Status ExportPdfCreator::Set_Protection(int32_t value) {
  return Guard([&] { export_.Encryption = PermissionOfProtection(value & kExportProtections); });
}

Status ExportPdfCreator::Get_Compression(int32_t* value) {
  // Tells only whether streams are compressed, as 0 or 1; the JPEG quality is not part of the
  // answer.
  return Answer(value, [&] { return int{export_.CompressStreamMethod != qxCompressNone}; });
}

Status ExportPdfCreator::Set_Compression(int32_t value) {
  return Guard([&] {
    // Bit 0 switches Flate on, and the bits above it hold the JPEG percentage: 151 is 75 * 2 + 1,
    // so Flate with qxJPEG_75. The quality also reaches an open document, while the stream method
    // waits for the next BeginDoc.
    export_.CompressStreamMethod = value & 1 ? qxCompressFlate : qxCompressNone;
    export_.SetJPEGQuality(QualityOf(value >> 1));
  });
}

bool ExportPdfCreator::PrintEditor(bool second) {
  return Succeeds([&] {
    // Comes before Source is changed, and inside Succeeds, so an exception from it ends as a false
    // result too.
    BusyText::Refuse(link_.Edit(second).RTFData());
    // Source points to the chosen editor for this print only. Print adds to a document the host
    // has opened, or else makes one of its own.
    const Restored<TQXCustomRtfEdit*> source(export_.Source, &link_.Edit(second));
    export_.Print();
  });
}

Status ExportPdfCreator::Print(WordBool* done) {
  return Answer(done, [&] { return PrintEditor(false); });
}

Status ExportPdfCreator::PrintSecond(WordBool* done) {
  return Answer(done, [&] { return PrintEditor(true); });
}

Status ExportPdfCreator::BeginDoc(WordBool* done) {
  error_.clear();
  // After this, Print and PrintSecond add their pages to the same document until EndDoc. It also
  // answers true when a document was already open, because the component then does nothing.
  return Answer(done, [&] { return Succeeds([&] { export_.BeginDoc(); }); });
}

Status ExportPdfCreator::EndDoc() {
  return Guard([&] { export_.EndDoc(); });
}

Status ExportPdfCreator::SetProp(int32_t id, WideArgument value) {
  constexpr int32_t kType3FontsOfExport = 4;  // the converter's creator clears them with this number
  return Guard([&] {
    switch (id) {
      case kPdfClearError: error_.clear(); break;
      case kPdfClearInfo: export_.Info.Strings.clear(); break;
      case kPdfClearExcludedFonts: export_.ExcludedFonts.clear(); break;
      // Replaces the whole list, while SetProperty with "exclude" adds one font to it.
      case kPdfExcludedFonts: export_.ExcludedFonts = CommaItems(TextOf(value)); break;
      case kType3FontsOfExport: export_.Type3Fonts = CommaItems(TextOf(value)); break;
      // An unknown number does not fail the call. The text waits for GetProperty with "error", and
      // the next unknown number overwrites it.
      default: error_ = u"Dont know ID " + IntToStr16(id) + u" for SetProp";
    }
  });
}

Status ExportPdfCreator::SetProperty(WideArgument name, WideArgument value) {
  return Guard([&] {
    // Adds one "name=value" entry at each call; kPdfClearInfo empties the list. Names other than
    // the two here are ignored.
    if (SameText(TextOf(name), u"info")) export_.Info.Strings.emplace_back(TextOf(value));
    if (SameText(TextOf(name), u"exclude")) export_.ExcludedFonts.emplace_back(TextOf(value));
  });
}

Status ExportPdfCreator::GetProperty(WideArgument name, char16_t** value) {
  return Answer(value, [&]() -> std::u16string {
    if (SameText(TextOf(name), u"error")) return error_;
    // The fonts come back as one comma-separated text. An unknown name gives the literal text
    // "<null>", not an error.
    return SameText(TextOf(name), u"exclude") ? CommaTextOf(export_.ExcludedFonts) : u"<null>";
  });
}

Status ExportPdfCreator::PreparePDFAttachment(WideArgument name, int32_t index, int32_t, int32_t* result) {
  if (!result) return RefuseWithoutResult();
  *result = -1;
  // The result stays -1 if nothing was tried, or if a step outside PrintEditor throws. Otherwise
  // it is 1 for a finished file and 0 for a failed one.
  return Guard([&] {
    if (export_.Printing()) return;  // the pages would join that document
    // Index 2 and above mean the second editor, everything lower the first.
    const bool second = index > 1;
    TQXCustomRtfEdit& editor = link_.Edit(second);
    std::u16string prefix = TextOf(name).empty() ? editor.LastFileName() : std::u16string(TextOf(name));
    if (prefix.empty()) prefix = u"MorvalisPDF.PDF";
    // Cuts the old extension off before PDF is appended below.
    prefix.resize(prefix.size() - FileExtension(prefix).size());
    export_.Filename = CreateTempFileName(editor.RTFData()->settings.useAttachmentPath, prefix + u"PDF");
    *result = PrintEditor(second);
    // No document was open, so PrintEditor has also ended its own and the file is complete when it
    // is listed. After a failure the temporary file is removed, so the list never names a broken
    // one.
    if (*result)
      editor.RTFData()->state.attachmentList.Add(export_.Filename);
    else
      RemoveFile(export_.Filename);
  });
}

}  // namespace vexa
