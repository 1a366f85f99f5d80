// What the host says of the document, and the information dictionary made of it.
#pragma once

#include <string>
#include <vector>

#include "pdf/objects/object.h"
#include "platform/properties/string_list.h"

namespace vexa {

class TQXDeviceInfoBlock : public TPersistent {
 public:
  const ClassInfo& Class() const override;
  static const ClassInfo kClass;
  void Assign(const TPersistent* source) override;  // other classes are ignored

  // A value as text: decoded when the block holds UTF-8 bytes.
  std::u16string GetWStr(std::u16string_view text) const;

  std::u16string Author, Date, ModDate, Creator, Producer, Title, Subject, Keywords, Lang;
  std::u16string LangOfText;  // which a tagged file says where the host names none
  std::u16string CopyrightNotice, CopyrightURL;
  bool CopyrightPublicDomain = false;
  bool DontSaveInfo = false;
  bool IsUTF8 = false;         // every text holds UTF-8 bytes, one a character
  TStringList OtherInfoTexts;  // name=value

  // As written into the information dictionary, decoded, for the metadata to repeat.
  std::u16string _WrittenCreator, _WrittenProducer, _WrittenTitle, _WrittenAuthor, _WrittenSubject,
      _WrittenKeywords;
  struct OtherText {
    std::u16string key, value;
  };
  std::vector<OtherText> _WrittenOthers;
};

class TQXPDFInfo : public TQXCustomPDFType {
 public:
  explicit TQXPDFInfo(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  std::string AsString() override;
};

}  // namespace vexa
