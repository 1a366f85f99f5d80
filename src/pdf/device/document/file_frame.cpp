// %PDF-1.4                       the version that the document needs
// %(four bytes above 127)        says that the file is binary
// (comments, encryption dictionary, metadata, information dictionary)
// (pages and everything else)
// xref
// 0 3
// 0000000000 65535 f             a line of 20 bytes for each object: its offset and its generation
// 0000000015 00000 n
// 0000000120 00000 n
// trailer
// <<
// /Size 3
// /Root 2 0 R
// /ID[<...><...>]
// >>
// startxref
// (offset of "xref")
// %%EOF
//
// Each signature adds an update behind that: the objects that it changed, a table of their lines alone, and a
// trailer that leads back to the table before.
#include "pdf/device/pdf_device.h"
#include "pdf/objects/byte_text.h"
#include "pdf/objects/catalog.h"
#include "pdf/objects/encryption.h"
#include "pdf/objects/page.h"
#include "pdf/objects/signature.h"
#include "pdf/objects/text_strings.h"
#include "pdf/objects/xmp.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr char kBuildNumber[] = "512";

bool UsesAes(const TQXPDFDevice& device) {
  return device.FSecurity == qxpAES256 || device.FSecurity == qxpAES256V2;
}

std::string VersionLine(const TQXPDFDevice& device) {
  if (device.FPDFVersion >= 1) return "%PDF-1." + IntToStr(device.FPDFVersion);
  bool encrypts = device.Permission.Has(qxpEcryptionEnabled);
  if (encrypts && UsesAes(device)) return "%PDF-1.7";
  bool old = device.FPDFAMode == vexaaOff && device.FCidFontMode == qxCIDOff && !device.Need14 &&
             (!encrypts || device.FSecurity == qxp40bit);
  if (!old) return "%PDF-1.4";
  return device.FDeviceModes.Has(qxAllowTransparentBit) ? "%PDF-1.3" : "%PDF-1.2";
}

std::string_view ArchiveMarker(TQXPDFAMode mode) {
  switch (mode) {
    case vexaaLevelA:
    case vexaaAButInactive: return " #PDF/A-1a";
    case vexaaLevelB: return " #PDF/A-1b";
    case vexaaLevel2B: return " #PDF/A-2b";
    default: return "";
  }
}

void AppendXRefLine(std::string& out, const XRefEntry& entry) {
  constexpr int64_t kLastOffset = 9999999999;
  if (entry.offset > kLastOffset) throw Error("The file is too long for its cross-reference table");
  std::string line = "0000000000 65535 f\r\n";
  auto putDigits = [&](size_t end, int64_t number, int count) {
    for (; count > 0; --count, number /= 10) line[--end] = static_cast<char>('0' + number % 10);
  };
  if (entry.state == XRefEntry::InUse) {
    putDigits(10, entry.offset, 10);
    putDigits(16, entry.generation, 5);
    line[17] = 'n';
  }
  out += line;
}

// The lines of an update, in groups of numbers that follow each other.
std::string UpdatedXRefLines(const std::vector<XRefEntry>& entries) {
  std::string lines;
  for (size_t i = 1; i < entries.size();) {
    size_t end = i;
    while (end < entries.size() && entries[end].state != XRefEntry::Empty) ++end;
    if (end > i) {
      lines += IntToStr(static_cast<int64_t>(i)) + " " + IntToStr(static_cast<int64_t>(end - i)) + "\r\n";
      for (; i < end; ++i) AppendXRefLine(lines, entries[i]);
    }
    ++i;
  }
  return lines;
}

std::string FileIdentifier(const TQXPDFDevice& device) {
  std::string id = BinToHexString(DataChars(device.FFileIdBuf));
  return "/ID[" + id + id + "]";
}

void WriteAgain(TQXCustomPDFType& object) {
  object.FWasWritten = false;
  object.WriteIt();
}

void WriteFilePosition(TQXPDFDevice& device, int64_t start) {
  device.RawWriteLN("startxref");
  device.RawWriteLN(IntToStr(start));
  device.RawWriteLN("%%EOF");
}

std::string TrailerStart(size_t size) {
  return "trailer\n<<\n/Size " + IntToStr(static_cast<int64_t>(size));
}

void WriteEncryptReference(TQXPDFDevice& device) {
  if (!device.FEncryptInfo) return;
  if (device.FPDFAMode != vexaaOff && !device.AlsoEncryptPDFA)
    throw Error("Encryption not allowed in PDF/A file");
  device.RawWriteLN("/Encrypt " + device.FEncryptInfo->AsReferenceString());
}

}  // namespace

// Answers where its table starts.
int64_t TQXPDFDevice::WriteSignatureSection(int64_t previousStart) {
  RawWriteLN("% *** Signature #" + IntToStr(FIncUpd + 1) + " written by Vexa ***");
  StartIncrementalUpdate();
  TQXPDFCatalog& catalog = *FCatalog;
  catalog.FDocMDP.at(static_cast<size_t>(FIncUpd) - 1)->WriteIt();
  if (TQXCustomPDFType* form = catalog.AcroForm()) WriteAgain(*form);
  WriteAgain(catalog);

  int64_t start = OutputPosition();
  RawWriteLN("xref");
  RawWrite(UpdatedXRefLines(XRef()));
  RawWriteLN(TrailerStart(XRef().size()));
  RawWriteLN("/Prev " + IntToStr(previousStart));
  RawWriteLN("/Root " + catalog.AsReferenceString());
  if (FInfoObj) RawWriteLN("/Info " + FInfoObj->AsReferenceString());
  RawWriteLN(FileIdentifier(*this));
  WriteEncryptReference(*this);
  RawWriteLN(">>");
  WriteFilePosition(*this, start);
  if (TQXPDFDocMDP* signature = catalog.DocMDP()) signature->FinishSigning();
  return start;
}

void TQXPDFDevice::WriteFileStartCodes() {
  if (OutputPosition() == 0) RawWriteLN(VersionLine(*this));
  RawWriteLN("%\xE2\xE3\xCF\xD3");
  RawWriteLN("%");
  RawWriteLN(std::string("%Vexa (")
                 .append(kBuildNumber)
                 .append("),  64bit  unicode ")
                 .append(ArchiveMarker(FPDFAMode)));
  RawWriteLN("%");
  RawWriteLN("%");

  FEncryptInfo.reset();
  if (Enciphers()) {
    FEncryptInfo = std::make_unique<TVEXAEncryptInfo>(this);
    FEncryptInfo->FDoNotEncrypt = true;
    FEncryptInfo->WriteIt();  // from here on, strings and streams are enciphered
  } else if (const bool passwords = !UserPassword.empty() || !OwnerPassword.empty();
             FPDFAMode != vexaaOff && (passwords || Permission.Has(qxpEcryptionEnabled))) {
    Error(qxeText, u"The passwords have no effect: a PDF/A file is not encrypted");
  } else if (passwords) {
    Error(qxeText, u"The passwords have no effect: the permissions do not switch encryption on");
  }
  if (FPDFAMode != vexaaOff && (FDeviceModes.Has(qxConvertColorsToCMYK) || FOptions.Has(qxCMYKMode)))
    Error(qxeText, u"Colours stay RGB: a PDF/A file cannot mix them with CMYK");
  WriteFileStartCodeExtra();
  if (!FInfoWaits) WriteInfo();
}

void TQXPDFDevice::WriteInfo() {
  FInfoWaits = false;
  if (FInfoObj || Info.DontSaveInfo) return;
  FInfoObj = std::make_unique<TQXPDFInfo>(this);
  FInfoObj->AsReferenceNr();
  FInfoObj->AsString();  // settles the texts and dates that the metadata repeats
  FCatalog->BuildXMPMetadata();
  if (FCatalog->FXMPInfo->HasData()) FCatalog->FXMPInfo->WriteIt();
  FInfoObj->WriteIt();
}

void TQXPDFDevice::WriteFileEndCode() {
  if (FInfoWaits) WriteInfo();
  for (const auto& annotation : FAllAnnots)
    if (!annotation->FWasWritten) annotation->WriteIt();
  WriteFileEndCodeExtra();
  Resource->WriteIt();
  Fonts->WritePrograms();
  FCatalog->FPages->WriteIt();
  FCatalog->WriteIt();

  int64_t start = OutputPosition();
  const std::vector<XRefEntry>& entries = XRef();
  std::string table = "xref\r\n0 " + IntToStr(static_cast<int64_t>(entries.size())) + "\r\n";
  table.reserve(table.size() + entries.size() * 20);
  for (const XRefEntry& entry : entries) AppendXRefLine(table, entry);
  RawWrite(table);
  RawWriteLN(TrailerStart(entries.size()));
  RawWriteLN("/Root " + FCatalog->AsReferenceString());
  RawWriteLN(FileIdentifier(*this));
  if (FInfoObj) RawWriteLN("/Info " + FInfoObj->AsReferenceString());
  WriteEncryptReference(*this);
  RawWriteLN(">>");
  WriteFilePosition(*this, start);

  while (FIncUpd < static_cast<int32_t>(FCatalog->FDocMDP.size())) start = WriteSignatureSection(start);
  AllFinish();
}

}  // namespace vexa
