#include "formats/rtf/write/rtf_writer.h"

#include "wordproc/core/io/registry.h"

namespace vexa {
namespace {

constexpr std::string_view kRtfWriterNames[] = {"RTF", "DOC", "TQXRTFWriter"};
const TQXWriterClass kRtfWriterClass{"TQXRTFWriterEx", CreateWriterOf<TQXRTFWriterEx>, kRtfWriterNames};

}  // namespace

TQXRTFWriterEx::TQXRTFWriterEx(TQXRTFDataCollectionBase& document)
    : TQXCustomTextWriter(document), base_(&document) {
  walk_.needEndPar = true;
}

void TQXRTFWriterEx::SetOptions(std::u16string_view format) {
  if (format.find(u'-') != std::u16string_view::npos) {
    const QXOptionWords words(format);
    rtfOpt = {
        .noNumberProps = words.Has(u"-nonumberprops,") || words.Has(u"-nonumstyles,"),
        .writeHighlight = words.Has(u"-writehighlight,"),
        .cellMaxWidth = words.Has(u"-cellmaxwidth,"),
        .onlyStandardHeadFoot = words.Has(u"-onlystandardheadfoot,"),
        .noSpanStyles = words.Has(u"-nospanstyles,"),
        .noCharStyles = words.Has(u"-nocharstyles,"),
        .ignoreTableSETags = words.Has(u"-ignoretablesetags,"),
        .asciiMode = words.Has(u"-asciimode,"),
        .noQuorileProps = words.Has(u"-noquorileprops,"),
        .removeFieldResults = words.Has(u"-remove_fldrslt,"),
        .noStyleTable = words.Has(u"-nostyletable,"),
    };
  }
  TQXCustomTextWriter::SetOptions(format);
}

void StartRtfWriter() {
  QuorileGlobalEnviroment->RegisterWriter({&kRtfWriterClass});
}

}  // namespace vexa
