// Places in the document that have a name, and the name trees of the file.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdf/objects/object.h"

namespace vexa {

// What a reader shows of a destination's page.
enum DestinationMode : int32_t {
  kShowPlace,
  kShowPage,
  kShowHeight,
  kShowWidth,
  kShowRectangle,
  kShowInk,
  kShowInkHeight,
  kShowInkWidth
};

// What a name stands for: a place on a page in points from its top, or an object.
struct TVEXADestName {
  TQXPDFPage* FDestObject = nullptr;
  int32_t FDestX = 0, FDestY = 0;
  TQXCustomPDFType* FLink = nullptr;
  bool operator==(const TVEXADestName&) const = default;
};

// Where links lead. A long target is written once, and all links to it refer to that.
struct LinkTarget {
  std::u16string_view text;
  std::string reference;             // to the object that holds it
  std::optional<std::string> place;  // what the links to a long name say, once that was looked up
  // Of this name in the document that the links come from, when the file has several.
  std::optional<TVEXADestName> inDocument;
};

// Names without regard to case. Documents have thousands of them.
class TQXNameMap {
 public:
  int32_t Find(std::u16string_view key) const;  // the first of equal ones, -1 for none
  void Add(std::u16string_view key, const TVEXADestName& target);
  void Clear();
  int32_t Count() const { return static_cast<int32_t>(entries.size()); }
  struct Entry {
    std::u16string key;
    TVEXADestName target;
  };
  std::vector<Entry> entries;

 private:
  std::unordered_map<std::u16string, int32_t> index;
};

class TQXPDFNamedDest : public TQXCustomPDFType {
 public:
  explicit TQXPDFNamedDest(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  void WriteIt() override;
  int32_t Find(std::u16string_view aName) const;
  // On the current page. False when the name is taken.
  bool Add(std::u16string_view aName, int32_t x, int32_t y);
  // An object is never left out: a taken name gets a number behind it.
  void Add(std::u16string_view aName, TQXCustomPDFType* object);
  int32_t Count() const { return FList.Count(); }
  // The name as a string of the object that refers to it. Readers compare bytes, so all names of a tree have
  // the same form.
  std::string KeyString(TQXCustomPDFType& writer, int32_t index) const;

  TQXNameMap FList;

 private:
  bool Add(std::u16string_view aName, const TVEXADestName& target);
  bool FWide = false;  // a name needs more than ASCII
};

// The dictionary that leads to both name trees.
class TQXPDFNames : public TQXCustomPDFType {
 public:
  explicit TQXPDFNames(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  void WriteIt() override;
};

}  // namespace vexa
