#include "pdf/crypto/digests.h"

#include <gtest/gtest.h>

#include "pdf/objects/text_strings.h"

namespace vexa {
namespace {

template <class Bytes>
std::string Hex(const Bytes& bytes) {
  std::string text;
  AppendHex(text, std::string(bytes.begin(), bytes.end()));
  return text;
}

std::string FromHex(std::string_view hex) {
  std::string bytes;
  for (size_t i = 0; i + 1 < hex.size(); i += 2)
    bytes += static_cast<char>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  return bytes;
}

// The examples of RFC 1321, FIPS 180-4 and the NIST.
TEST(Digests, AgreeWithTheirStandards) {
  EXPECT_EQ(Hex(MD5("abc")), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(Hex(SHA256("abc")), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  EXPECT_EQ(
      Hex(SHA384("abc")),
      "cb00753f45a35e8bb5a03d699ac65007272c32ab0eded1631a8b605a43ff5bed8086072ba1e7cc2358baeca134c825a7");
  EXPECT_EQ(Hex(SHA512("abc")).substr(0, 32), "ddaf35a193617abacc417349ae204131");
  EXPECT_TRUE(TQXSHA256::SelfTest());
}

TEST(Digests, HashComponentTakesPieces) {
  std::string text(20000, 'x');
  TQXSHA256 hash;
  EXPECT_THROW(hash.UpdateStr("a"), EQXHash);
  hash.Init();
  TMemoryStream stream(std::string_view(text).substr(1));
  hash.UpdateStr("x");
  hash.UpdateStream(stream, stream.Size());
  TSHA256Digest digest;
  hash.Final(digest.data());
  EXPECT_EQ(digest, SHA256(text));
  EXPECT_THROW(hash.Final(digest.data()), EQXHash);
}

TEST(Ciphers, RC4) {
  std::string data = "Plaintext";
  RC4("Key", data);
  EXPECT_EQ(Hex(data), "bbf316e8d940af0ad3");
  RC4("Key", data);
  EXPECT_EQ(data, "Plaintext");
}

// NIST SP 800-38A (F.2.1) and FIPS 197 (C.3).
TEST(Ciphers, Aes) {
  std::string key = FromHex("2b7e151628aed2a6abf7158809cf4f3c");
  std::string vector = FromHex("000102030405060708090a0b0c0d0e0f");
  std::string block = FromHex("6bc1bee22e409f96e93d7e117393172a");
  std::string cipher = "7649abac8119b246cee98e9b12e9197d";
  EXPECT_EQ(Hex(AesCbcEncrypt(key, block, vector, false)), cipher);
  std::string padded = AesCbcEncrypt(key, block, vector, true);
  EXPECT_EQ(padded.size(), 48u) << "vector, data and a block of padding";
  EXPECT_EQ(Hex(padded).substr(0, 64), Hex(vector) + cipher);
  EXPECT_THROW(AesCbcEncrypt(key, "no whole block", vector, false), Error);

  std::string longKey = FromHex("000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f");
  EXPECT_EQ(Hex(AesEcbEncryptBlock(longKey, FromHex("00112233445566778899aabbccddeeff"))),
            "8ea2b7ca516745bfeafc49904b496089");
}

}  // namespace
}  // namespace vexa
