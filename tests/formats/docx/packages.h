// Packages for tests, made of a few pieces of XML.
#pragma once

#include <map>

#include "platform/zip/zip_archive.h"
#include "support/rtf.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa::test {

inline const std::string kOnePixelGif("GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\1\0\1\0\0\2\2D\1\0;",
                                      35);

// Each name is that of a part below word/, its id, and the kind of its relationship. XML parts leave ".xml"
// out.
using Parts = std::map<std::string, std::string>;

inline std::string PackageOf(const Parts& parts) {
  ZipWriter zip;
  std::string relations = "<Relationships>";
  for (const auto& [name, bytes] : parts) {
    const std::string file = name.find('.') == name.npos ? name + ".xml" : name;
    zip.Add("word/" + file, bytes);
    relations += "<Relationship Id='" + name + "' Type='/" + name + "' Target='" + file + "'/>";
  }
  zip.Add("word/_rels/document.xml.rels", relations + "</Relationships>");
  TMemoryStream out;
  zip.Finish(out);
  return std::string(out.Bytes());
}

inline auto LoadDocx(const std::string& body, Parts parts = {}) {
  parts["document"] = "<w:document><w:body>" + body + "</w:body></w:document>";
  return LoadBytes(PackageOf(parts), u"AUTO");
}

// Asks for the rules of that version of other programs.
inline std::string SettingsOfMode(const std::string& compatibility) {
  return "<w:settings><w:compat><w:compatSetting w:name='compatibilityMode' w:val='" + compatibility +
         "'/></w:compat></w:settings>";
}

// Empty when it is missing.
inline std::string PartOf(std::string_view package, const std::string& name) {
  TMemoryStream in(package), out;
  Unfolding unfolding(package.size());
  ZipReader zip(in, unfolding);
  if (const int index = zip.Find(name); index >= 0) zip.Extract(index, out);
  return std::string(out.Bytes());
}

inline std::string R(const std::string& text, const std::string& properties = {}) {
  return "<w:r><w:rPr>" + properties + "</w:rPr><w:t>" + text + "</w:t></w:r>";
}
inline std::string P(const std::string& runs, const std::string& properties = {}) {
  return "<w:p><w:pPr>" + properties + "</w:pPr>" + runs + "</w:p>";
}
inline std::string Cell(const std::string& contents, const std::string& properties = {}) {
  return "<w:tc><w:tcPr>" + properties + "</w:tcPr>" + contents + "</w:tc>";
}
inline std::string Table(const std::string& cells) {
  return "<w:tbl><w:tr>" + cells + "</w:tr></w:tbl>";
}
inline std::string Field(const std::string& instruction, const std::string& result) {
  const auto mark = [](const std::string& type) {
    return "<w:r><w:fldChar w:fldCharType='" + type + "'/></w:r>";
  };
  return mark("begin") + "<w:r><w:instrText>" + instruction + "</w:instrText></w:r>" +
         (result.empty() ? "" : mark("separate") + result) + mark("end");
}

inline TParagraph& Par(TQXRTFDataCollectionBase& document, int index = 0) {
  return *document.FirstBodyPar()->Sibling(index);
}
inline TQXCharAttr LookAt(const TParagraph& par, int pos = 0) {
  return par.RTFProps()->Attributes().GetCharAttr(par.CharAttr(pos));
}

}  // namespace vexa::test
