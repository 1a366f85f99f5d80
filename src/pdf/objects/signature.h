// Digital signatures. Each has an update section of its own behind the finished file; the signature itself
// comes from a signer that the embedding program installs.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "pdf/objects/object.h"
#include "platform/files/stream.h"
#include "platform/runtime/dates.h"
#include "platform/runtime/object.h"

namespace vexa {

enum TQXPDFCertificateMode : uint8_t { qxCertOff, qxCertStoreMY, qxCertFile, qxCertDataPFX };

class TQXPDFCertificate : public TPersistent {
 public:
  const ClassInfo& Class() const override;
  static const ClassInfo kClass;
  void Assign(const TPersistent* source) override;
  TMemoryStream Data;
  std::u16string Filename, Filepassword, CertName, TimeStampURL;
  TQXPDFCertificateMode Mode = qxCertOff;
};

class TQXPDFSigner {
 public:
  enum Mode : uint8_t { CannotSign = 0, SignsRanges = 1, SignsHash = 2 };
  virtual ~TQXPDFSigner() = default;
  TQXPDFCertificate Certificate;
  virtual Mode SigningMode() = 0;
  virtual bool SignerPrepare() = 0;  // loads the certificate
  // Start and length of the two ranges. The output gets a detached PKCS#7 signature in DER.
  virtual bool SignerSignRanges(TStream& file, const std::array<int64_t, 4>& ranges, TStream& output) = 0;
  virtual bool SignerFinish(TStream& output) = 0;
  virtual void SignerClose() = 0;
  virtual bool SignerBeginHash() = 0;
  virtual void SignerHashUpdate(const void* data, int64_t length) = 0;
  virtual bool SignerEndHash() = 0;
};

// Makes the signer of every signature; empty when the program has none.
using TQXPDFSignerFactory = std::function<std::unique_ptr<TQXPDFSigner>()>;
void SetSignerFactory(TQXPDFSignerFactory factory);
// Used by signatures whose own certificate is off. Both hold for the whole process.
void SetDefaultCertificate(std::u16string_view file, std::u16string_view password,
                           std::u16string_view timeStampUrl);

// A signature that cannot be made is reported through the device's Error, and its object becomes null:
// readers then show its fields as not signed.
class TQXPDFDocMDP : public TQXCustomPDFType {
 public:
  explicit TQXPDFDocMDP(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  void WriteIt() override;
  void FinishSigning();  // when its update section is complete

  int64_t StartInStream = 0, ByteRangeInStream = 0;
  std::array<int64_t, 4> ByteRange{};
  std::vector<TQXPDFLink*> FFields;
  TQXPDFCertificate Certificate;
  std::u16string name, Reason;
  DateTime M = 0;

 private:
  void PrepareSigner();
  void WriteFields();
  std::string MakeSignature(TStream& file);
  void ReportUnsigned(const std::exception& problem);

  struct CloseSigner {
    void operator()(TQXPDFSigner* signer) const;
  };
  std::unique_ptr<TQXPDFSigner, CloseSigner> FSigner;  // ready to sign
  int64_t FBodyStart = 0, FBodyLength = 0;             // of the dictionary, in the stream
};

}  // namespace vexa
