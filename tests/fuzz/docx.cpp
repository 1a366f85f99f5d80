#include <cstdio>
#include <cstdlib>

#include "fuzz/target.h"
#include "platform/zip/zip_archive.h"
#include "wordproc/core/document/check.h"
#include "wordproc/core/document/document.h"

namespace {

// The input is the XML of these parts, with a form feed between two.
std::string PackageOfParts(std::string_view xml) {
  constexpr std::string_view kParts[] = {"document", "styles",   "numbering", "footnotes",
                                         "header",   "settings", "endnotes",  "data"};
  vexa::ZipWriter zip;
  std::string relations = "<Relationships>";
  for (const std::string_view part : kParts) {
    const std::string name(part);
    const size_t end = std::min(xml.find('\f'), xml.size());
    zip.Add("word/" + name + ".xml", std::string(xml.substr(0, end)));
    relations += "<Relationship Id='" + name + "' Type='/" + name + "' Target='" + name + ".xml'/>";
    xml.remove_prefix(std::min(end + 1, xml.size()));
  }
  zip.Add("word/picture",
          std::string("GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\1\0\1\0\0\2\2D\1\0;", 35));
  zip.Add("word/_rels/document.xml.rels",
          relations + "<Relationship Id='picture' Target='picture'/></Relationships>");
  vexa::TMemoryStream package;
  zip.Finish(package);
  return std::string(package.Bytes());
}

void LoadChecked(vexa::TQXRTFDataCollectionBase& document, std::string_view package) {
  vexa::TMemoryStream stream(package);
  document.MakeRTFProps();
  document.LoadFromStream(stream, u"DOCX");
  if (const std::string fault = vexa::CheckDocument(document); !fault.empty()) {
    std::fprintf(stderr, "%s\n", fault.c_str());
    std::abort();
  }
}

}  // namespace

// What could be read is also written, and read again.
FUZZ_TARGET(docx, std::string_view bytes) {
  vexa::TQXRTFDataCollectionBase document, again;
  LoadChecked(document, bytes.starts_with("PK") ? std::string(bytes) : PackageOfParts(bytes));
  LoadChecked(again, document.AsANSIString(u"DOCX"));
}
