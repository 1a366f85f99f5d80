// The metadata packet: XML that says the same as the information dictionary, and what PDF/A asks for.
#pragma once

#include <string>

#include "pdf/objects/stream.h"
#include "platform/runtime/dates.h"

namespace vexa {

enum TQXXMPXMPMode : uint8_t { qxxmpStd, qxxmpSeq, qxxmpAlt, qxxmpBag };

class TQXXMPString : public TQXPDFStream {
 public:
  explicit TQXXMPString(TQXPDFDevice* owner);
  void WriteStart() override {}  // the packet is filled before
  void WriteEnd() override;

  void StartNameSpace(std::string_view element, std::string_view prefix, std::string_view uri);
  void CloseLast();
  void Add(std::string_view name, std::u16string_view value, TQXXMPXMPMode mode = qxxmpStd);
  void AddString(std::string_view name, std::u16string_view value, TQXXMPXMPMode mode = qxxmpStd);
  void AddAnsi(std::string_view name, std::string_view value, TQXXMPXMPMode mode = qxxmpStd);
  void AddPlain(std::string_view text);
  void AddDate(std::string_view name, DateTime date);
  bool HasData() const { return FHasData; }
  bool IsUTF8 = false;

 private:
  bool FIsClosed = false;
  bool FHasData = false;
  std::string FLastPropName, FLastNameSpace;
};

}  // namespace vexa
