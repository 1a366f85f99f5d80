#include "formats/docx/read/docx_reader.h"

#include "formats/docx/read/reading.h"
#include "platform/runtime/error.h"
#include "wordproc/core/basics/texts.h"
#include "wordproc/core/io/registry.h"

namespace vexa {
namespace {

constexpr std::string_view kDocxReaderNames[] = {"DOCX"};

// An encrypted package lies in such a file.
bool IsCompoundFile(std::string_view bytes) {
  return bytes.starts_with("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
}

// What cannot be read is claimed too, or it would pass for plain text.
bool StartsLikePackage(const InputHead& head) {
  return head.text.starts_with("PK\3\4") || IsCompoundFile(head.text);
}

const TQXReaderClass kDocxReaderClass{"TQXDOCXReader", CreateReaderOf<TQXDOCXReader>, kDocxReaderNames,
                                      StartsLikePackage, /*mayRefuse=*/true};

}  // namespace

TQXRTFDataBlock* TQXDOCXReader::Parse(TStream& stream) {
  TQXRTFDataBlock* loaded = TQXCustomTextReader::Parse(stream);
  if (IsCompoundFile(Rest()))
    throw Error("The document is encrypted, or in a binary format that is not read");
  TMemoryStream package(Rest());
  SkipBytes(Rest().size());
  SyncStreamPosition();
  Unfolding own(package.Size());
  docx::Reading(*this, package, unfolding_ ? *unfolding_ : own).Run();
  return loaded;
}

void StartDocxReader() {
  QXDocxAvailable = true;
  SetQXText(meFilterCustom, u"DOCX Files (*.DOCX)|*.DOCX");
  QuorileGlobalEnviroment->RegisterReader({&kDocxReaderClass});
}

}  // namespace vexa
