#include "pdf/objects/object.h"

#include <algorithm>

#include "pdf/objects/pdf_file.h"
#include "pdf/objects/text_strings.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

// A reader drops a backslash with its line end, so long strings stay in short lines.
std::string LiteralInShortLines(std::string_view bytes) {
  constexpr size_t kLongestLine = 100;
  std::string out = "(";
  size_t lineStart = 0;
  for (char c : bytes) {
    auto byte = static_cast<unsigned char>(c);
    if (byte < 32 || byte > 127) {
      AppendOctalEscape(out, c);
    } else {
      if (c == '(' || c == ')' || c == '\\') out += '\\';
      out += c;
    }
    if (out.size() - lineStart > kLongestLine) {
      out += "\\\r\n";
      lineStart = out.size();
    }
  }
  return out += ')';
}

}  // namespace

std::string TQXCustomPDFType::AsString() {
  throw Error("AsString is not implemented for this obj");
}

std::string TQXCustomPDFType::AsReferenceString() {
  return IntToStr(AsReferenceNr()) + " 0 R";
}

int32_t TQXCustomPDFType::AsReferenceNr() {
  if (FObjNumber == 0 && FWriteInUpdateNr <= Owner->FIncUpd) {
    std::vector<XRefEntry>& entries = Owner->XRef();
    FObjNumber = static_cast<int32_t>(entries.size());
    entries.push_back({.state = XRefEntry::Reserved});
  }
  return FObjNumber;
}

std::string TQXCustomPDFType::AsReferenceArrayString() {
  return AsReferenceString();
}

void TQXCustomPDFType::UpdateXRef() {
  if (FWasWritten) return;
  std::vector<XRefEntry>& entries = Owner->XRef();
  XRefEntry entry{.state = XRefEntry::InUse, .offset = Owner->OutputPosition()};
  // An object that is written again in a later update keeps its number.
  if (FObjNumber > 0) {
    entries.at(static_cast<size_t>(FObjNumber)) = entry;
  } else {
    FObjNumber = static_cast<int32_t>(entries.size());
    entries.push_back(entry);
  }
  FWasWritten = true;
  FWasWrittenInIncUpdate = Owner->FIncUpd;
}

std::string TQXCustomPDFType::ObjStart() const {
  return IntToStr(FObjNumber) + (FNoStartEndCodes ? " 0 obj" : " 0 obj\r\n<<");
}

void TQXCustomPDFType::WriteIt() {
  if (!Owner) throw Error("Object has no owner");
  if (Owner->FOnWriteObject) {
    Owner->FOnWriteObject(*Owner, *this);
    return;
  }
  // The body may need the number for its cipher, and it may write other objects: both come before the header.
  AsReferenceNr();
  std::string body = AsString();
  UpdateXRef();
  Owner->RawWriteLN(ObjStart());
  Owner->RawWriteLN(body);
  Owner->RawWriteLN(FNoStartEndCodes ? "endobj" : ">>\r\nendobj");
}

void TQXCustomPDFType::WriteListReferences(std::string_view name, std::span<TQXCustomPDFType* const> list) {
  if (list.empty()) return;
  std::string text = "/";
  text.append(name).append(" [ ");
  for (TQXCustomPDFType* item : list) {
    if (item != list.front()) text += "\r\n";
    text += item->AsReferenceArrayString();
  }
  Owner->RawWriteLN(text += " ]");
}

std::string TQXCustomPDFType::EncryptStr(std::string_view text) {
  std::string bytes(text);
  Encrypt(bytes);
  return bytes;
}

std::string TQXCustomPDFType::EncryptHex(std::u16string_view text) {
  return BinToHexString(EncryptStr(UTF16BEString(text)));
}

std::string TQXCustomPDFType::EncryptHexNoFFFE(std::u16string_view text) {
  return BinToHexString(EncryptStr(UTF16BEBytes(text)));
}

std::string TQXCustomPDFType::EncryptClean(std::u16string_view text, bool nouni, bool swap,
                                           bool allwaysUnicode) {
  bool unicode = allwaysUnicode || std::any_of(text.begin(), text.end(), [](char16_t c) { return c > 127; });
  if (nouni || !unicode) return CleanString(EncryptStr(ToSystem(text)));
  if (swap) return CleanStringW(EncryptStr("\xFE\xFF" + UTF16BEBytes(text)));
  std::string bytes = "\xFF\xFE";
  for (char16_t c : text) {
    bytes += static_cast<char>(c);
    bytes += static_cast<char>(c >> 8);
  }
  return CleanStringW(EncryptStr(bytes));
}

std::string TQXPDFString::AsString() {
  if (AsPDFCode) return ToSystem(Value);
  std::string bytes;
  if (std::any_of(Value.begin(), Value.end(), [](char16_t c) { return c > 255; }))
    bytes = UTF16BEString(Value);
  else
    bytes.assign(Value.begin(), Value.end());
  Encrypt(bytes);
  bool simple = bytes.size() < 100 && std::none_of(bytes.begin(), bytes.end(), [](char c) {
                  return static_cast<unsigned char>(c) < 32 || c == 127 || c == '(' || c == ')' || c == '\\';
                });
  return simple ? "(" + bytes + ")" : LiteralInShortLines(bytes);
}

std::string TQXPDFNumArray::AsString() {
  constexpr size_t kNumbersInLine = 19;
  std::string text = "[ ";
  for (size_t i = 1; i <= FList.size(); ++i) {
    AppendInt(text, FList[i - 1]);
    text += i % kNumbersInLine == 0 ? '\n' : ' ';
  }
  return text += ']';
}

}  // namespace vexa
