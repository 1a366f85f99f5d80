// The standard security handler: its dictionary, the key of the file and the cipher of every object.
#pragma once

#include <string>

#include "pdf/objects/object.h"
#include "pdf/settings/modes.h"

namespace vexa {

class TVEXAEncryptInfo : public TQXCustomPDFType {
 public:
  explicit TVEXAEncryptInfo(TQXPDFFile* owner);
  int32_t PValue() const;
  TVEXASecurity Level() const { return level_; }
  std::string AsString() override;  // makes the key of the file, before anything is enciphered

 private:
  const TVEXASecurity level_;  // of this document: the owner's setting may change for the next one
};

// RC4 takes its passwords in the system code page, where any other letter would become a "?".
bool PasswordWouldLoseLetters(const TQXPDFFile& device);

}  // namespace vexa
