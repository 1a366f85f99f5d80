// A stream object: its data collect in memory, are compressed, encoded and enciphered, and are written in one
// go.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "pdf/objects/filters.h"
#include "pdf/objects/object.h"
#include "pdf/settings/gdi_types.h"
#include "platform/runtime/unfolding.h"

namespace vexa {

class TQXPDFStream : public TQXCustomPDFType {
 public:
  TQXPDFStream(TQXPDFFile* owner, char typ) : TQXCustomPDFType(owner), FTypC(typ) {}

  void WriteIt() override;  // WriteStart and WriteEnd

  virtual void WriteStart();   // empties the data; nothing goes to the file yet
  virtual void WriteParams();  // more dictionary entries
  virtual void WriteEnd();     // writes the object and lets its data go

  void RawWrite(std::string_view text) { FContents.append(text); }
  void RawWriteLN(std::string_view text) { FContents.append(text).append("\r\n"); }
  void AddDCTDecodeFilter();
  void AddCCITTFaxDecodeFilter();
  void AddFlateDecodeFilter();
  // Undoes the filters named in FFilters as far as they are known, and takes each of them off the list.
  // Raises an Error for damaged data, and for filters that it does not know.
  void DecodeInputFilters(Unfolding& unfolding);

  std::u16string FObjName;
  std::string FContents;
  std::unique_ptr<ZCompressor> FPacked;  // what comes before FContents, when that is much
  std::string FFilters;         // as written, the one applied last first: "/ASCII85Decode/FlateDecode"
  std::string FPresetFilter;    // taken over as it stands when FNoFilter is set
  std::string AnyStreamParams;  // dictionary text right behind "<<"
  int64_t FLength1 = 0;         // of font programs
  char FTypC;                   // 'T': drawn content
  bool FNoFilter = false;       // written as it is
  bool FJPEGCompressed = false;
  bool Compressed = false;  // compress whatever the device's method says
  bool IsBinary = false;    // is compressed already
  bool FDontEncryptThisStream = false;

  // Images and forms.
  int32_t BoxW = 0, BoxH = 0;
  TPSStretchModes ImgModes;
  bool FIsForm = false;
  int32_t imagew = 0, imageh = 0;
  TQXPDFStream* SMaskRef = nullptr;
};

}  // namespace vexa
