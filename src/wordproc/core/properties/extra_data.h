// Named values of a document that are not its text: title, author, variables, blocks of bytes. Names may
// repeat and are compared without the case of A to Z; the first one counts.
//
// Bytes in a stream:  | 28 45 30 00 | length, 32 bits, little-endian | the bytes |
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/files/stream.h"
#include "platform/runtime/types.h"

namespace vexa {

enum TQXRTFExtraDataMode : uint8_t { qxxText, qxxData };
enum TQXRTFExtraSubType : uint8_t { qxxDefault, qxxString, qxxNumber, qxxBoolean, qxxDate };
enum TQXRTFExtraDataOption : uint8_t {
  qxxSaveToRTF,
  qxxLoadFromRTF,
  qxxDoNotClear,
  qxxDoNotRemoveOnClear,
  qxxInvisible
};
using TQXRTFExtraDataOptions = Set<TQXRTFExtraDataOption, uint8_t>;

class TQXRTFExtraDataItem {
 public:
  const std::u16string& Name() const { return name_; }
  void SetName(std::u16string_view name);
  // Tells most names apart without comparing them: a file may have thousands that differ only at their end.
  size_t NameHash() const { return nameHash_; }
  const std::u16string& Text() const { return text_; }
  void SetText(std::u16string_view text) { text_ = text; }
  TMemoryStream& Data() { return data_; }
  const TMemoryStream& Data() const { return data_; }
  void SetData(TStream* source);  // all of it; nullptr empties
  TQXRTFExtraDataMode Mode() const { return mode_; }
  void SetMode(TQXRTFExtraDataMode mode) { mode_ = mode; }
  TQXRTFExtraSubType SubType() const { return subType_; }  // what kind of value the text is
  void SetSubType(TQXRTFExtraSubType type) { subType_ = type; }
  TQXRTFExtraDataOptions Options() const { return options_; }
  void SetOptions(TQXRTFExtraDataOptions options) { options_ = options; }

  void Assign(const TQXRTFExtraDataItem& source);
  void Clear();  // text and bytes
  std::u16string DisplayName() const;
  bool IsStandardRTFInfo() const;  // title, author and the like, as opposed to a user's property

  void SaveToStream(TStream& stream) const;  // nothing for a text or no bytes
  void LoadFromStream(TStream& stream);      // leaves no bytes when the block is none or cut short
  void SaveToFile(std::u16string_view path) const { data_.SaveToFile(path); }
  void LoadFromFile(std::u16string_view path) { data_.LoadFromFile(path); }

 private:
  std::u16string name_;
  size_t nameHash_ = 0;
  std::u16string text_;
  TMemoryStream data_;
  TQXRTFExtraDataMode mode_ = qxxText;
  TQXRTFExtraSubType subType_ = qxxDefault;
  TQXRTFExtraDataOptions options_{qxxSaveToRTF, qxxLoadFromRTF};
};

class TQXRTFExtraDataCollection {
 public:
  int Count() const { return static_cast<int>(items_.size()); }
  TQXRTFExtraDataItem* Items(int index) const { return items_.at(static_cast<size_t>(index)).get(); }
  TQXRTFExtraDataItem* Add(std::u16string_view name = {}, TQXRTFExtraDataMode mode = qxxText);
  void Delete(int index);
  void Clear() { items_.clear(); }
  void ClearWithDocument();  // as the options of each item allow
  void Assign(const TQXRTFExtraDataCollection& source);
  // TextComes and TextHasCome are called before and after a text is read, TextGoes when it goes. Values that
  // the text has changed get their old ones back then, unless others have set them since.
  void TextComes();
  void TextHasCome();
  void TextGoes();
  bool Locked() const { return locked_; }  // readers then leave the values alone
  void SetLocked(bool locked) { locked_ = locked; }

  TQXRTFExtraDataItem* Find(std::u16string_view name, TQXRTFExtraDataMode mode) const;
  TQXRTFExtraDataItem* FindVar(std::u16string_view name, bool prefix = false) const;  // of either mode
  TQXRTFExtraDataItem* GetVarItem(std::u16string_view name);                          // makes a missing one

  std::u16string GetString(std::u16string_view name) const;
  void SetString(std::u16string_view name, std::u16string_view value);  // makes no item for an empty value
  void AddString(std::u16string_view name, std::u16string_view value, bool append = false);
  TMemoryStream* GetStream(std::u16string_view name) const;
  TQXRTFExtraDataItem* AddStreamItem(std::u16string_view name);  // finds it, or makes it
  TMemoryStream& AddStream(std::u16string_view name) { return AddStreamItem(name)->Data(); }

 private:
  struct Value {
    std::u16string text;
    std::string data;
    bool operator==(const Value&) const = default;
  };
  struct ChangeByText {
    std::u16string name;
    size_t nameHash;
    TQXRTFExtraDataMode mode;
    std::optional<Value> before;  // none for an item that the text has brought
    Value after;
  };
  static Value ValueOf(const TQXRTFExtraDataItem& item);
  ChangeByText* ChangeOf(const TQXRTFExtraDataItem& item);

  std::vector<std::unique_ptr<TQXRTFExtraDataItem>> items_;
  std::vector<ChangeByText> changes_;
  std::vector<std::pair<const TQXRTFExtraDataItem*, Value>> beforeReading_;
  int reading_ = 0;
  bool locked_ = false;
};

}  // namespace vexa
