#include "formats/rtf/rtf_reader.h"

#include "formats/rtf/reading.h"
#include "wordproc/core/io/registry.h"

namespace vexa {
namespace {

constexpr std::string_view kRtfReaderNames[] = {"RTF", "DOC", "TQXRTFReader"};

// Forms and templates leave empty lines before it. Behind a blank it is plain text: so hosts mark what
// strangers have typed.
bool StartsLikeRtf(const InputHead& head) {
  const size_t start = head.text.find_first_not_of("\r\n");
  return start != head.text.npos && head.text.substr(start).starts_with("{\\rtf");
}

const TQXReaderClass kRtfReaderClass{"TQXRTFReaderEx", CreateReaderOf<TQXRTFReaderEx>, kRtfReaderNames,
                                     StartsLikeRtf};

}  // namespace

void TQXRTFReaderEx::SetOptions(std::u16string_view format) {
  rtfOpt.writerVersion = 0;
  if (format.find(u'-') != std::u16string_view::npos) {
    const QXOptionWords words(format);
    rtfOpt = {
        .ignoreRowMerge = words.Has(u"-ignorerowmerge,"),
        .ignoreRowHeight = words.Has(u"-ignorerowheight,"),
        .ignoreTableWidth = words.Has(u"-ignoretablewidth,"),
        .ignoreTableSETags = words.Has(u"-ignoretablesetags,"),
        .ignoreSections = words.Has(u"-ignoresections,"),
        .ignoreFontStyles = words.Has(u"-ignorefontstyles,"),
        .parAsNewLine = words.Has(u"-parasnewline,"),
        .dontFixAttr = words.Has(u"-dontfixattr,"),
        .onlyUsedStyles = words.Has(u"-onlyusedstyles,"),
        .noParStyles = words.Has(u"-noparstyles,"),
        .dontUseParStyles = words.Has(u"-dontuseparstyles,"),
        .noCharStyles = words.Has(u"-nocharstyles,"),
        .applyCharStyles = words.Has(u"-applycharstyles,"),
        .hiEditFields = words.Has(u"-hieditfields,"),
        .readVMQ4Fields = words.Has(u"-readvmq4fields,"),
        .singleLevelBookmarks = words.Has(u"-singlelevelbookmarks,"),
        .callRequestHTTPImage = words.Has(u"-callrequesthttpimage,"),
    };
    if (words.Has(u"-quorile5,")) rtfOpt.writerVersion = 5;
    if (words.Has(u"-quorile4,")) rtfOpt.writerVersion = 4;
    if (words.Has(u"-quorile3,")) rtfOpt.writerVersion = 3;
  }
  TQXCustomTextReader::SetOptions(format);
}

TQXRTFDataBlock* TQXRTFReaderEx::Parse(TStream& stream) {
  TQXRTFDataBlock* loaded = TQXCustomTextReader::Parse(stream);
  TakeUtf16AsUtf8();
  SkipUTF8BOM();  // programs that fill a template as a text put one before it
  SelectDestination(qxIsBody, qxraIgnored);
  rtf::Reading(*this).Run();
  return loaded;
}

void StartRtfReader() {
  QuorileGlobalEnviroment->RegisterReader({&kRtfReaderClass});
}

}  // namespace vexa
