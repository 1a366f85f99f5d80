// The metadata packet: XML that says the same as the information dictionary, and what PDF/A asks for.
#pragma once

#include <string>

#include "pdf/objects/stream.h"
#include "platform/runtime/dates.h"

namespace vexa {

enum TQXXMPXMPMode : uint8_t { qxxmpStd, qxxmpSeq, qxxmpAlt, qxxmpBag };

class TQXXMPString : public TQXPDFStream {
 public:
  explicit TQXXMPString(TQXPDFFile* owner);
  void WriteStart() override {}  // the packet is filled before
  void WriteEnd() override;

  // Later properties belong to this element and name space. Both raise an Error once the packet is closed.
  void StartNameSpace(std::string_view element, std::string_view prefix, std::string_view uri);
  void Add(std::string_view name, std::u16string_view value, TQXXMPXMPMode mode = qxxmpStd);
  void CloseLast();
  void AddPlain(std::string_view xml);  // in UTF-8, else in the system code page
  void AddDate(std::string_view name, DateTime localDate);
  bool HasData() const { return FHasData; }

 private:
  bool FIsClosed = false;
  bool FHasData = false;
  std::string FLastPropName, FLastNameSpace;
};

}  // namespace vexa
