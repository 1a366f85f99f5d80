// The attribute table: every distinct look of characters is stored once, and characters hold its index.
// Indexes are handed out in order from 1 and never change; 0 is the empty record. Wherever an index is asked
// for, a whole attribute word will do.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TStringList;

enum TQXGetFontCharsetListFlag : uint8_t { qxgfignore_Charset, qxgfignore_Styles };
using TQXGetFontCharsetList = Set<TQXGetFontCharsetListFlag>;

// The fonts of a document as a font table of a file lists them: once for each character set.
struct FontCharsetList {
  struct Pair {
    std::u16string name;
    int charset = 0;
    bool operator==(const Pair&) const = default;
  };
  std::vector<Pair> pairs;      // the default font first
  std::vector<int> pairOfAttr;  // by index of the attribute table; -1 for an entry without a font
};

class TQXAttrCache {
 public:
  explicit TQXAttrCache(TQXRTFProps* props = nullptr) : props_(props) {}

  int CharAttrCount() const { return static_cast<int>(entries_.size()); }  // with entry 0
  void Clear();  // every index handed out loses its meaning

  uint32_t GetIndex(const TQXCharAttr& record);  // adds a new record; throws when the table is full
  // While a text is read, as SetReading says, new records are made for that text alone. ForgetRead drops them
  // again: all behind the last one that anybody else has asked for, or that Keep was told of.
  void SetReading(bool reading) { reading_ = reading; }
  void Keep(uint32_t word) { kept_ = std::max(kept_, CharAttrIndex(word)); }
  void ForgetRead();
  // Empty for an index beyond the table. The reference holds until a record is added.
  const TQXCharAttr& GetCharAttr(uint32_t word) const {
    const uint32_t index = CharAttrIndex(word);
    return entries_[index < entries_.size() ? index : 0];
  }
  bool IsValidIndex(uint32_t word) const { return CharAttrIndex(word) < entries_.size(); }
  // These two keep the flags of the word. A negative value undefines the code.
  void SetCharAttr(uint32_t& word, const TQXCharAttr& record) {
    word = WithCharAttrIndex(word, GetIndex(record));
  }
  uint32_t GetNewIndex(uint32_t word, int code, int value);

  // Change entries in place, and so every character that uses them.
  void OverrideCharAttr(uint32_t word, const TQXCharAttr& record);
  void EnumCharAttr(const std::function<void(int index, TQXCharAttr& record)>& visit);
  // Counts the times that an index changed its meaning, for those who remember things by index.
  uint32_t Generation() const { return generation_; }

  // The base with everything that the source defines laid over it.
  static TQXCharAttr MergeCharAttr(const TQXCharAttr& base, const TQXCharAttr& source);
  TQXCharAttr MergeCharAttr(const TQXCharAttr& base, uint32_t word) const {
    return MergeCharAttr(base, GetCharAttr(word));
  }
  // Keeps what the record shares with the other one. Index 0 changes nothing.
  static void RemoveDifferentProps(TQXCharAttr& record, const TQXCharAttr& other);
  void RemoveDifferentProps(TQXCharAttr& record, uint32_t word) const;

  // Appends the names of the default fonts, then of those that most characters have.
  void GetFontFavorites(TQXRTFDataCollectionBase* document, TStringList& names, int maxCount) const;
  FontCharsetList GetFontCharsetList(TQXRTFDataCollectionBase& document,
                                     TQXGetFontCharsetList ignore = {}) const;

 private:
  struct Hash {
    size_t operator()(const TQXCharAttr& record) const;
  };
  uint32_t Answer(uint32_t index) {
    if (!reading_) Keep(index);
    return last_ = index;
  }
  void EntriesChanged();
  void Reindex();

  TQXRTFProps* props_;
  std::vector<TQXCharAttr> entries_{1};
  std::unordered_map<TQXCharAttr, uint32_t, Hash> indexOf_;  // the first of equal entries
  bool indexStale_ = false;
  uint32_t last_ = 0;  // text comes in runs: the last answer is tried first
  uint32_t kept_ = 0;
  bool reading_ = false;
  uint32_t generation_ = 0;
};

}  // namespace vexa
