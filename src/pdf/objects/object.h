// The base of everything that gets a number in the file, and the small value classes.
//
// An object gets its number when it is first referenced or written, whichever comes first. Its line in the
// cross-reference table is made when it is written. The engine's classes share their fields with each other,
// as one unit would: what is not meant for others is private.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/fwd.h"

namespace vexa {

// One line of a cross-reference section; its index is the object number.
struct XRefEntry {
  enum State : uint8_t {
    Empty,     // not part of this update section
    Reserved,  // referenced, not written yet: a free entry if that never happens
    Free,
    InUse,
  };
  State state = Empty;
  uint16_t generation = 0;  // above 0 only for objects taken over from an input file
  int64_t offset = 0;
};

class TQXCustomPDFType {
 public:
  explicit TQXCustomPDFType(TQXPDFFile* owner) : Owner(owner) {}
  TQXCustomPDFType(const TQXCustomPDFType&) = delete;
  TQXCustomPDFType& operator=(const TQXCustomPDFType&) = delete;
  virtual ~TQXCustomPDFType() = default;

  virtual std::string AsString();           // the body; the base raises
  virtual std::string AsReferenceString();  // "7 0 R"
  virtual int32_t AsReferenceNr();
  virtual std::string AsReferenceArrayString();
  virtual void UpdateXRef();
  virtual void WriteIt();

  // "/name [ 3 0 R ... ]", nothing for empty lists.
  void WriteListReferences(std::string_view name, std::span<TQXCustomPDFType* const> list);
  std::string ObjStart() const;

  // The text as the content of a string of this object: enciphered when the document is, and escaped where
  // said.
  void Encrypt(std::string& bytes);  // AES makes them longer
  std::string EncryptStr(std::string_view text);
  std::string EncryptHex(std::u16string_view text);  // <feff...>
  std::string EncryptHexNoFFFE(std::u16string_view text);
  // 8-bit when all characters are below 128, else UTF-16 with its mark, high bytes first (low ones without
  // swap).
  std::string EncryptClean(std::u16string_view text, bool nouni = false, bool swap = true,
                           bool allwaysUnicode = false);

  TQXPDFFile* Owner;
  int32_t FWasWrittenInIncUpdate = 0;
  int32_t FWriteInUpdateNr = 0;  // the update section it belongs to; before that section it gets no number
  int32_t FObjNumber = 0;
  bool FIgnored = false;
  bool FWasWritten = false;
  bool FNoStartEndCodes = false;  // the body is no dictionary
  bool FDoNotEncrypt = false;
};

// The raw pointers of an owning list, for the list writers above.
template <class List>
std::vector<TQXCustomPDFType*> PointersOf(const List& list) {
  std::vector<TQXCustomPDFType*> pointers;
  pointers.reserve(list.size());
  for (const auto& item : list) pointers.push_back(&*item);
  return pointers;
}

class TQXPDFString : public TQXCustomPDFType {
 public:
  TQXPDFString(TQXPDFFile* owner, std::u16string_view value) : TQXCustomPDFType(owner), Value(value) {}
  std::string AsString() override;
  std::u16string Value;
  bool AsPDFCode = false;  // Value is syntax, written as it stands
};

class TQXPDFNumArray : public TQXCustomPDFType {
 public:
  explicit TQXPDFNumArray(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  std::string AsString() override;
  void Append(int32_t number) { FList.push_back(number); }
  void Clear() { FList.clear(); }
  int32_t Value(int32_t index) const { return FList.at(index); }
  int32_t Count() const { return static_cast<int32_t>(FList.size()); }
  std::vector<int32_t> FList;
};

class TQXEncodingVector : public TQXCustomPDFType {
 public:
  TQXEncodingVector(TQXPDFFile* owner, int32_t charset, std::string_view value)
      : TQXCustomPDFType(owner), CharSet(charset), Value(value) {}
  std::string AsString() override { return Value; }
  int32_t CharSet;
  std::string Value;
};

class TQXPDFNull : public TQXCustomPDFType {
 public:
  using TQXCustomPDFType::TQXCustomPDFType;
  std::string AsString() override { return "null"; }
};

class TQXPDFName : public TQXCustomPDFType {
 public:
  TQXPDFName(TQXPDFFile* owner, std::string_view value) : TQXCustomPDFType(owner), Value(value) {}
  std::string AsString() override { return "/" + Value; }
  std::string Value;  // syntax behind the "/", not escaped
};

}  // namespace vexa
