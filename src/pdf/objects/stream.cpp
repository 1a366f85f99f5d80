// 5 0 obj
// <</Length 120
// /Filter [/FlateDecode] >>
// stream
// (120 bytes)
// endstream
// endobj
//
// The filters stand in the order in which a reader undoes them. A cipher comes last and has no name here.
#include "pdf/objects/stream.h"

#include <algorithm>
#include <utility>

#include "pdf/objects/filters.h"
#include "pdf/objects/pdf_file.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

void AddFilter(TQXPDFStream& stream, std::string_view name) {
  stream.FFilters.insert(0, name);
}

void Replace(TQXPDFStream& stream, std::string data, std::string_view filter) {
  stream.FContents = std::move(data);
  AddFilter(stream, filter);
}

void Compress(TQXPDFStream& stream, TQXCompressStreamMethod method) {
  if (method == qxCompressRunlength) {
    std::string packed = RunLengthEncode(stream.FContents);
    if (packed.empty()) return;
    Replace(stream, std::move(packed), "/RunLengthDecode");
  } else {
    // 2 is the usual level, 3 the best one. Data that cannot be compressed are written as they are.
    try {
      Replace(stream, ZCompress(stream.FContents, method == qxCompressFastFlate ? 2 : 3), "/FlateDecode");
    } catch (const EZLibError&) {
    }
  }
  stream.IsBinary = true;
}

std::string Inflate(std::string_view data, Unfolding& unfolding) {
  std::string plain;
  InflateInput(data, [&](std::string_view piece) {
    unfolding.Take(piece.size());
    plain += piece;
  });
  return plain;
}

template <auto kDecode>
std::string Decode(std::string_view data, Unfolding& unfolding) {
  std::string plain = kDecode(data);
  unfolding.Take(plain.size());
  return plain;
}

struct Decoder {
  std::string_view name, shortName;
  std::string (*decode)(std::string_view data, Unfolding& unfolding);
};
constexpr Decoder kDecoders[] = {
    {"ASCII85Decode", "A85", Decode<ASCII85Decode>},
    {"ASCIIHexDecode", "AHx", Decode<ASCIIHexDecode>},
    {"RunLengthDecode", "RL", Decode<RunLengthDecode>},
    {"FlateDecode", "Fl", Inflate},
};

}  // namespace

void TQXPDFStream::WriteIt() {
  WriteStart();
  WriteEnd();
}

void TQXPDFStream::WriteStart() {
  FContents.clear();
  FPacked.reset();
  if (FTypC == 'T') {
    Owner->ContentStreamBegins();
    FFilters.clear();
  }
}

void TQXPDFStream::WriteParams() {}

void TQXPDFStream::WriteEnd() {
  if (FPacked) {
    FPacked->Add(FContents);
    Replace(*this, std::exchange(FPacked, nullptr)->Finish(), "/FlateDecode");
    IsBinary = true;
  }
  std::string filter;
  if (FNoFilter) {
    if (!FPresetFilter.empty()) filter = "\n/Filter " + FPresetFilter;
  } else {
    TQXCompressStreamMethod method = Owner->FCompressStreamMethod;
    if (!FJPEGCompressed && ((!IsBinary && method != qxCompressNone) || Compressed)) Compress(*this, method);
    if (Owner->FEncodeStreamMethod == qxASCII85Encode)
      Replace(*this, ASCII85Encode(FContents), "/ASCII85Decode");
    else if (Owner->FEncodeStreamMethod == qxASCIIHexEncode)
      Replace(*this, ASCIIHexEncode(FContents), "/ASCIIHexDecode");
    if (!FFilters.empty()) filter = "\n/Filter [" + FFilters + "]";
  }
  UpdateXRef();
  if (!FDontEncryptThisStream) Encrypt(FContents);

  Owner->RawWrite(ObjStart());
  Owner->RawWrite(AnyStreamParams);
  WriteParams();
  std::string head = "/Length " + IntToStr(static_cast<int64_t>(FContents.size())) + filter;
  if (FLength1 != 0) head += " /Length1 " + IntToStr(FLength1);
  Owner->RawWrite(head += " >>\r\nstream\r\n");
  Owner->RawWrite(FContents);
  Owner->RawWrite("\r\nendstream\r\nendobj\r\n");
  std::string().swap(FContents);  // assigning would keep its room until the document ends
  FFilters.clear();
}

void TQXPDFStream::AddDCTDecodeFilter() {
  AddFilter(*this, "/DCTDecode");
  FJPEGCompressed = true;
}

void TQXPDFStream::AddCCITTFaxDecodeFilter() {
  AddFilter(*this, "/CCITTFaxDecode");
}

void TQXPDFStream::AddFlateDecodeFilter() {
  AddFilter(*this, "/FlateDecode");
}

void TQXPDFStream::DecodeInputFilters(Unfolding& unfolding) {
  while (!FFilters.empty()) {
    size_t start = FFilters.find('/');
    if (start == std::string::npos) break;
    size_t end = FFilters.find_first_of("/ []\r\n\t", start + 1);
    std::string_view name = std::string_view(FFilters).substr(start + 1, end - start - 1);
    auto decoder = std::find_if(std::begin(kDecoders), std::end(kDecoders), [&](const Decoder& known) {
      return SameText(name, known.name) || SameText(name, known.shortName);
    });
    if (decoder == std::end(kDecoders)) throw Error("Unknown filter " + std::string(name));
    FContents = decoder->decode(FContents, unfolding);
    FFilters.erase(0, std::min(end, FFilters.size()));
  }
  FFilters.clear();
  FNoFilter = false;
}

}  // namespace vexa
