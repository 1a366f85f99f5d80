// Finds the parts of a package. Names of parts are whole paths with a leading "/".
#pragma once

#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

#include "formats/docx/vocabulary.h"
#include "wordproc/core/io/abstract_interfaces.h"

namespace vexa {

class TQXRTFExtraDataCollection;

namespace docx {

// The parts that one part names, and the addresses of its links. Other targets outside the package are left
// out.
struct Relations {
  std::unordered_map<std::u16string, std::u16string> byId, links;
  std::u16string byKind[std::size(QXDOCXParts)], endnotes, theme, propertiesOfData;
  std::set<std::u16string> data;  // for content controls

  // Both are empty when unknown.
  std::u16string Target(const std::u16string& id) const;
  std::u16string Link(const std::u16string& id) const;
};

class PackageIndex {
 public:
  PackageIndex(TStream& package, Unfolding& unfolding);
  ~PackageIndex();

  bool Extract(std::u16string_view part, TStream& out) { return zip_->ExtractToStream(part, out); }
  // The first part of a kind in the list of content types, else the one that the package itself relates to;
  // may be empty.
  const std::u16string& PartOf(TQXDOCXPropType kind) const { return parts_.byKind[kind]; }
  Relations RelationsOf(std::u16string_view part);
  void ReadProperties(TQXRTFExtraDataCollection& variables);
  bool WrittenByUs() const { return writtenByUs_; }

 private:
  bool Load(std::u16string_view part, std::u16string_view root);

  std::unique_ptr<TQXIoZIPInterfaceAbstract> zip_;
  std::unique_ptr<TQXIoXMLInterfaceAbstract> xml_;
  Relations parts_;
  bool writtenByUs_ = false;
};

}  // namespace docx
}  // namespace vexa
