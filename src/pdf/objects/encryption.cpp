// The standard security handler of ISO 32000. Revisions 2 and 3 use MD5 and RC4 with a key for each object;
// revisions 5 and 6 use AES-256 with the key of the file.
//
// Revisions 5 and 6 make the key of the file at random and store it twice:
//   /U  hash of user password and salt (32)          salt (8)  key salt (8)
//   /UE the key, enciphered with the hash of user password and key salt
//   /O  and /OE the same for the owner, with /U as a further part of each hash
//   /Perms  the permissions (4), FF FF FF FF, "T" or "F" for enciphered metadata, "adb", any four bytes,
//           enciphered with the key
#include "pdf/objects/encryption.h"

#include <algorithm>

#include "pdf/crypto/digests.h"
#include "pdf/objects/pdf_file.h"
#include "pdf/objects/text_strings.h"
#include "platform/files/random.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

constexpr size_t kPasswordLength = 32;
constexpr uint8_t kPasswordPadding[kPasswordLength] = {
    0x28, 0xBF, 0x4E, 0x5E, 0x4E, 0x75, 0x8A, 0x41, 0x64, 0x00, 0x4E, 0x56, 0xFF, 0xFA, 0x01, 0x08,
    0x2E, 0x2E, 0x00, 0xB6, 0xD0, 0x68, 0x3E, 0x80, 0x2F, 0x0C, 0xA9, 0xFE, 0x64, 0x53, 0x69, 0x7A};
constexpr char kLevelWithAes[] =
    "/V 5/Length 256/StmF/StdCF/StrF/StdCF/CF <</StdCF<</AuthEvent/DocOpen/CFM/AESV3/Length 32 >>>> ";

struct Entries {
  std::string level, O, U, others;
};

std::string RandomText(size_t length) {
  std::string bytes(length, '\0');
  RandomBytes({reinterpret_cast<uint8_t*>(bytes.data()), length});
  return bytes;
}

std::string LowByteFirst(uint32_t value) {
  std::string bytes;
  for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(value >> shift);
  return bytes;
}

std::string Md5Text(std::string_view data, int rounds = 1) {
  TMD5Digest digest = MD5(data);
  for (int i = 1; i < rounds; ++i) digest = MD5({reinterpret_cast<char*>(digest.data()), digest.size()});
  return {digest.begin(), digest.end()};
}

std::string PaddedPassword(std::u16string_view password) {
  std::string bytes = ToSystem(password);
  bytes.resize(std::min({bytes.size(), bytes.find('\0'), kPasswordLength}));
  bytes.append(reinterpret_cast<const char*>(kPasswordPadding), kPasswordLength - bytes.size());
  return bytes;
}

// Once with the key, then 19 times with a key that changes a little.
void RC4TwentyTimes(const std::string& key, std::string& data) {
  for (int i = 0; i < 20; ++i) {
    std::string changed = key;
    for (char& c : changed) c = static_cast<char>(c ^ i);
    RC4(changed, data);
  }
}

Entries MakeRC4Entries(TQXPDFFile& device, int32_t permissions) {
  bool shortKey = device.FSecurity == qxp40bit;
  size_t keyLength = shortKey ? 5 : 16;
  int rounds = shortKey ? 1 : 51;
  std::string user = PaddedPassword(device.UserPassword);
  std::string padding = PaddedPassword({});
  std::string id(device.FFileIdBuf.begin(), device.FFileIdBuf.end());

  // Without any password nobody is to have the owner's rights.
  bool noPassword = device.OwnerPassword.empty() && device.UserPassword.empty();
  std::string owner = noPassword                     ? RandomText(kPasswordLength)
                      : device.OwnerPassword.empty() ? user
                                                     : PaddedPassword(device.OwnerPassword);
  Entries entries;
  std::string ownerKey = Md5Text(owner, rounds).substr(0, keyLength);
  entries.O = user;
  if (shortKey)
    RC4(ownerKey, entries.O);
  else
    RC4TwentyTimes(ownerKey, entries.O);

  device.FEncryptKey =
      Md5Text(user + entries.O + LowByteFirst(static_cast<uint32_t>(permissions)) + id, rounds)
          .substr(0, keyLength);
  if (shortKey) {
    entries.U = padding;
    RC4(device.FEncryptKey, entries.U);
  } else {
    entries.U = Md5Text(padding + id);
    RC4TwentyTimes(device.FEncryptKey, entries.U);
    entries.U += padding.substr(0, 16);
  }
  entries.level = shortKey ? "/R 2 /V 1" : "/R 3 /V 2 /Length 128";
  return entries;
}

// Algorithm 2.B of ISO 32000-2. Revision 5 stops after the first line, which made passwords easy to guess.
std::string HashPassword(bool hardened, const std::string& password, std::string_view salt,
                         std::string_view userEntry) {
  std::string start = password;
  TSHA256Digest digest = SHA256(start.append(salt).append(userEntry));
  std::string key(digest.begin(), digest.end());
  if (!hardened) return key;
  for (int round = 1;; ++round) {
    std::string once = password + key;
    once += userEntry;
    std::string repeated;
    for (int i = 0; i < 64; ++i) repeated += once;
    std::string mixed = AesCbcEncrypt(key.substr(0, 16), repeated, key.substr(16, 16), false);
    int sum = 0;  // of a 128-bit number by 3, which is that of its bytes
    for (int i = 0; i < 16; ++i) sum += static_cast<uint8_t>(mixed[size_t(i)]);
    if (sum % 3 == 0) {
      digest = SHA256(mixed);
      key.assign(digest.begin(), digest.end());
    } else {
      key = sum % 3 == 1 ? SHA384(mixed) : SHA512(mixed);
    }
    if (round >= 64 && static_cast<uint8_t>(mixed.back()) <= round - 32) return key.substr(0, 32);
  }
}

Entries MakeAesEntries(TQXPDFFile& device, int32_t permissions) {
  constexpr size_t kLongestPassword = 127, kSalt = 8;
  bool hardened = device.FSecurity == qxpAES256V2;
  std::string vector(16, '\0');
  auto bytesOf = [](std::u16string_view password) { return ToUtf8(password).substr(0, kLongestPassword); };
  std::string user = bytesOf(device.UserPassword), owner = bytesOf(device.OwnerPassword);
  if (owner.empty()) owner = user.empty() ? RandomText(kPasswordLength) : user;

  device.FEncryptKey = RandomText(32);
  Entries entries;
  auto makePair = [&](const std::string& password, std::string_view userEntry, std::string& keyEntry) {
    std::string salt = RandomText(kSalt), keySalt = RandomText(kSalt);
    std::string cipherKey = HashPassword(hardened, password, keySalt, userEntry);
    keyEntry = AesCbcEncrypt(cipherKey, device.FEncryptKey, vector, false);
    return HashPassword(hardened, password, salt, userEntry) + salt + keySalt;
  };
  std::string ue, oe;
  entries.U = makePair(user, {}, ue);
  entries.O = makePair(owner, entries.U, oe);

  std::string rights = LowByteFirst(static_cast<uint32_t>(permissions)) + "\xFF\xFF\xFF\xFF";
  rights += device.Permission.Has(qxpDoNotEncryptMetadata) ? 'F' : 'T';
  rights += "adb" + RandomText(4);
  entries.others = "/OE" + BinToHexString(oe) + "\n/UE" + BinToHexString(ue) + "\n/Perms" +
                   BinToHexString(AesEcbEncryptBlock(device.FEncryptKey, rights)) + "\n";
  entries.level = std::string(hardened ? "/R 6" : "/R 5") + kLevelWithAes;
  return entries;
}

}  // namespace

bool PasswordWouldLoseLetters(const TQXPDFFile& device) {
  if (!device.Enciphers() || device.FSecurity >= qxpAES256) return false;
  bool lost = false;
  ToSystem(device.UserPassword + device.OwnerPassword, &lost);
  return lost;
}

TVEXAEncryptInfo::TVEXAEncryptInfo(TQXPDFFile* owner) : TQXCustomPDFType(owner), level_(owner->FSecurity) {}

int32_t TVEXAEncryptInfo::PValue() const {
  if (Owner->CalculatedPValue != -1) return Owner->CalculatedPValue;
  constexpr int32_t kNothingAllowed = -3904;
  const TVEXAPermission& allowed = Owner->Permission;
  bool fine = level_ != qxp40bit;  // the later levels tell more rights apart
  auto bit = [&](TVEXAPermissionFlag flag, int32_t value) { return allowed.Has(flag) ? value : 0; };
  int32_t value = kNothingAllowed + bit(qxpEnablePrinting, 4) + bit(qxpEnableChanging, 8) +
                  bit(qxpEnableCopying, 16) + bit(qxpEnableForms, 32);
  if (fine) {
    value += bit(qxpEnableFormFieldFillIn, 0x100) + bit(qxpEnableAccessibilityOp, 0x200) +
             bit(qxpEnableDocAssembly, 0x400);
    if (!allowed.Has(qxpLowQualityPrintOnly)) value += bit(qxpEnablePrinting, 0x800);
  }
  return value;
}

std::string TVEXAEncryptInfo::AsString() {
  if (level_ > qxpAES256V2) throw Error("Illegal security setting");
  int32_t permissions = PValue();
  bool aes = level_ >= qxpAES256;
  Entries entries = aes ? MakeAesEntries(*Owner, permissions) : MakeRC4Entries(*Owner, permissions);
  // Readers of the older levels decipher the metadata whatever is said here.
  bool clearMetadata = aes && Owner->Permission.Has(qxpDoNotEncryptMetadata);
  std::string text = "/Filter/Standard\n" + entries.level;
  text += "\n/O" + BinToHexString(entries.O) + "\n/U" + BinToHexString(entries.U) + "\n" + entries.others;
  text += "/P " + IntToStr(permissions) + "/EncryptMetadata " + (clearMetadata ? "false" : "true");
  return text;
}

void TQXCustomPDFType::Encrypt(std::string& bytes) {
  if (FDoNotEncrypt || !Owner->FEncryptInfo || bytes.empty()) return;
  const std::string& fileKey = Owner->FEncryptKey;
  if (Owner->FEncryptInfo->Level() >= qxpAES256) {
    bytes = AesCbcEncrypt(fileKey, bytes, RandomText(16), true);
    return;
  }
  // The low three bytes of the object's number, then two of its generation, which is always 0.
  std::string key =
      fileKey + LowByteFirst(static_cast<uint32_t>(AsReferenceNr())).substr(0, 3) + std::string(2, '\0');
  size_t length = std::min<size_t>(key.size(), 16);
  RC4(Md5Text(key).substr(0, length), bytes);
}

void TQXPDFFile::SetSecurity(int32_t value) {
  FSecurity = value >= qxp40bit && value <= qxpAES256V2 ? static_cast<TVEXASecurity>(value) : qxp128bit;
}

}  // namespace vexa
