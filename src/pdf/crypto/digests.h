// MD5, SHA-2, RC4 and AES, as the file format uses them. The work is done by the system's crypto library, but
// for RC4: it has that only in a provider which many systems do not install.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/files/stream.h"
#include "platform/runtime/component.h"
#include "platform/runtime/rc4.h"

namespace vexa {

using TMD5Digest = std::array<uint8_t, 16>;
using TSHA256Digest = std::array<uint8_t, 32>;

TMD5Digest MD5(std::string_view data);
TSHA256Digest SHA256(std::string_view data);
std::string SHA384(std::string_view data);
std::string SHA512(std::string_view data);

// AES in CBC mode. Padded: the vector in front of the result, the last block filled up.
std::string AesCbcEncrypt(std::string_view key, std::string_view data, std::string_view vector, bool padded);
std::string AesEcbEncryptBlock(std::string_view key, std::string_view block);

class EQXHash : public Error {
 public:
  using Error::Error;
};

class TQXHash : public TComponent {
 public:
  virtual int32_t GetId() const { return -1; }
  virtual std::string GetAlgorithm() const { return {}; }
  virtual int32_t GetHashSize() const { return -1; }  // bits
  virtual void Init() {}
  virtual void Final(uint8_t* /*digest*/) {}
  virtual void Burn() {}
  virtual void Update(const void* /*data*/, size_t /*length*/) {}
  void UpdateStream(TStream& stream, int64_t size);
  void UpdateStr(std::string_view text) { Update(text.data(), text.size()); }
  bool Initialized() const { return initialized; }

 protected:
  bool initialized = false;
};

class TQXSHA256 : public TQXHash {
 public:
  TQXSHA256();
  ~TQXSHA256() override;
  int32_t GetId() const override { return 28; }
  std::string GetAlgorithm() const override { return "SHA256"; }
  int32_t GetHashSize() const override { return 256; }
  static bool SelfTest();
  void Init() override;
  void Final(uint8_t* digest) override;  // raises an EQXHash before Init, as Update does
  void Burn() override;
  void Update(const void* data, size_t length) override;

 private:
  struct Context;
  std::unique_ptr<Context> context;
};

}  // namespace vexa
