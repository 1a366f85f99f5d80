// <?xpacket begin="(U+FEFF)" id="W5M0MpCehiHzreSzNTczkc9d"?>
// <x:xmpmeta ...><rdf:RDF ...>
// <rdf:Description rdf:about="" xmlns:dc="...">     one for each name space
//  <dc:format>application/pdf</dc:format>           one for each property
// </rdf:Description>
// </rdf:RDF></x:xmpmeta>
// (in PDF/A blanks, so that other programs can change the packet in its place)<?xpacket end="w"?>
#include "pdf/objects/xmp.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "pdf/objects/byte_text.h"
#include "pdf/objects/pdf_file.h"
#include "pdf/objects/text_strings.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr char kDescription[] = "rdf:Description";
constexpr char kMediaManagement[] = "http://ns.adobe.com/xap/1.0/mm/";
constexpr char kFurtherTexts[] = "http://ns.adobe.com/pdfx/1.3/";
constexpr char kArchiveId[] = "http://www.aiim.org/pdfa/ns/id/";

// This opens a description of its own, so BuildXMPMetadata calls CloseLast before adding it.
// Whatever is added between here and kSchemasEnd lies inside the bag.
constexpr char kSchemasStart[] =
    "<rdf:Description rdf:about=\"\"\n"
    "            xmlns:pdfaExtension=\"http://www.aiim.org/pdfa/ns/extension/\"\n"
    "            xmlns:pdfaField=\"http://www.aiim.org/pdfa/ns/field#\"\n"
    "            xmlns:pdfaType=\"http://www.aiim.org/pdfa/ns/type#\"\n"
    "            xmlns:pdfaSchema=\"http://www.aiim.org/pdfa/ns/schema#\"\n"
    "            xmlns:pdfaProperty=\"http://www.aiim.org/pdfa/ns/property#\"> \n"
    "         <pdfaExtension:schemas>\n"
    "            <rdf:Bag>\n";
constexpr char kSchemasEnd[] =
    "            </rdf:Bag>\n"
    "         </pdfaExtension:schemas>\n"
    "      </rdf:Description>\n";

struct SchemaProperty {
  std::string_view name, type, description;
};
constexpr SchemaProperty kMediaProperties[] = {
    {"InstanceID", "URI", "UUID based identifier for specific incarnation of a document"}};
constexpr SchemaProperty kArchiveProperties[] = {
    {"part", "Integer", "Part of PDF/A standard"},
    {"amd", "Text", "Amendment of PDF/A standard"},
    {"conformance", "Text", "Conformance level of PDF/A standard"}};

// PDF/A wants a description of every name space that its first edition did not know.
std::string Schema(std::string_view uri, std::string_view prefix, std::string_view title,
                   std::span<const SchemaProperty> properties) {
  // The texts go in unescaped, so callers must pass only what XML can hold as it is. The literals
  // here do, and names from PropertyName consist of ASCII letters, digits, "_", "-" and ".".
  std::string xml;
  auto line = [&xml](size_t blanks, std::initializer_list<std::string_view> parts) {
    xml.append(blanks, ' ');
    for (std::string_view part : parts) xml += part;
    xml += '\n';
  };
  line(15, {"<rdf:li rdf:parseType=\"Resource\">"});
  line(18, {"<pdfaSchema:namespaceURI>", uri, "</pdfaSchema:namespaceURI> "});
  line(18, {"<pdfaSchema:prefix>", prefix, "</pdfaSchema:prefix>"});
  line(18, {"<pdfaSchema:schema>", title, "</pdfaSchema:schema>"});
  line(18, {"<pdfaSchema:property>"});
  line(21, {"<rdf:Seq>"});
  for (const SchemaProperty& property : properties) {
    line(24, {"<rdf:li rdf:parseType=\"Resource\">"});
    line(27, {"<pdfaProperty:category>internal</pdfaProperty:category>"});
    line(27, {"<pdfaProperty:description>", property.description, "</pdfaProperty:description>"});
    line(27, {"<pdfaProperty:name>", property.name, "</pdfaProperty:name>"});
    line(27, {"<pdfaProperty:valueType>", property.type, "</pdfaProperty:valueType>"});
    line(24, {"</rdf:li>"});
  }
  line(21, {"</rdf:Seq>"});
  line(18, {"</pdfaSchema:property>"});
  line(18, {"<pdfaSchema:valueType><rdf:Seq></rdf:Seq></pdfaSchema:valueType>"});
  line(15, {"</rdf:li>"});
  return xml;
}

// Characters that XML cannot hold, even as references, become blanks.
std::string Escaped(std::u16string_view text) {
  std::string out;
  // The loop head has no step, since NextCodePoint moves i past the character it reads.
  for (size_t i = 0; i < text.size();) {
    char32_t c = NextCodePoint(text, i);
    if (c == '<') {
      out += "&lt;";
    } else if (c == '>') {
      out += "&gt;";
    } else if (c == '&') {
      out += "&amp;";
    } else if (c > 127 || c == '\r') {
      // References keep the output in ASCII: é becomes the decimal reference 233. Half a surrogate
      // pair and the last two code points of each plane, such as U+FFFE and U+1FFFF, become
      // U+FFFD. A bare carriage return would be read back as a line feed, so it is written as a
      // reference too.
      bool known = (c < 0xD800 || c > 0xDFFF) && (c & 0xFFFE) != 0xFFFE;
      out += "&#" + IntToStr(known ? c : 0xFFFD) + ";";
    } else {
      out += c >= ' ' || c == '\t' || c == '\n' ? static_cast<char>(c) : ' ';
    }
  }
  return out;
}

// Blanks and signs become "_", letters outside ASCII their numbers, since not every reader knows all of them.
std::string PropertyName(std::u16string_view key) {
  std::string name;
  for (char16_t c : key) {
    bool starts = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
    bool follows = (c >= '0' && c <= '9') || c == '-' || c == '.';
    // XML names cannot start with a digit, "-" or ".", so a leading one gets "_" before it: "2nd
    // no" gives "_2nd_no", and the letter U+0416 gives "_0416". Different keys can meet in one
    // name, as "a b" and "a_b" do.
    if (!starts && (!follows || name.empty())) name += '_';
    if (starts || follows)
      name += static_cast<char>(c);
    else if (c > 127)
      name += IntToHex(c, 4);
  }
  return name;
}

struct Conformance {
  TQXPDFAMode mode;
  std::u16string_view part, level;
};
// vexaaAButInactive has no row, so in that mode BuildXMPMetadata writes the schemas but neither
// part nor conformance.
constexpr Conformance kConformance[] = {{vexaaLevelA, u"1", u"A"},
                                        {vexaaLevelB, u"1", u"B"},
                                        {vexaaLevel3B, u"3", u"B"},
                                        {vexaaLevel2B, u"2", u"B"}};

// Answers the names of the properties.
std::vector<std::string> AddFurtherTexts(TQXXMPString& xmp, const TQXDeviceInfoBlock& info) {
  constexpr std::u16string_view kSaidElsewhere[] = {u"rights", u"CreatorTool", u"ProducerTool"};
  std::vector<std::string> names;
  for (const auto& [key, value] : info._WrittenOthers) {
    std::string name = PropertyName(key);
    // The first entry with a name wins. Later ones whose keys lead to the same name are dropped,
    // as one property must not appear twice.
    if (std::any_of(std::begin(kSaidElsewhere), std::end(kSaidElsewhere),
                    [&key = key](std::u16string_view other) { return SameText(key, other); }) ||
        std::find(names.begin(), names.end(), name) != names.end())
      continue;
    // This stands inside the loop so that no empty description appears when there are no entries.
    // After the first entry it returns at once.
    xmp.StartNameSpace(kDescription, "pdfx", kFurtherTexts);
    xmp.Add(name, value);
    names.push_back(std::move(name));
  }
  return names;
}

}  // namespace

TQXXMPString::TQXXMPString(TQXPDFFile* owner) : TQXPDFStream(owner, 'T') {
  // WriteStart does nothing, so the head of the packet is laid here and properties can be added
  // right after construction. The begin attribute holds U+FEFF in UTF-8, from which a packet
  // reader can tell the encoding.
  FContents =
      "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n"
      "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\" x:xmptk=\"3.1-701\">\n"
      "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">\n";
}

void TQXXMPString::StartNameSpace(std::string_view element, std::string_view prefix, std::string_view uri) {
  if (FIsClosed) throw Error("XMP is closed");
  // With the same element and prefix the open description goes on. The uri is not compared, so a
  // prefix must keep to one uri.
  if (element == FLastPropName && prefix == FLastNameSpace) return;
  CloseLast();
  FLastPropName = element;
  FLastNameSpace = prefix;
  FContents.append("<").append(element).append(" rdf:about=\"\"\n xmlns:").append(prefix);
  FContents.append("=\"").append(uri).append("\">\n");
}

void TQXXMPString::CloseLast() {
  if (!FLastPropName.empty()) FContents.append("</").append(FLastPropName).append(">\n");
  // The empty name marks that nothing is open: a second call adds nothing, Add raises an Error,
  // and the next StartNameSpace opens a new element even for the same prefix.
  FLastPropName.clear();
}

// The mode decides how the value is wrapped: plain text, a bag split at commas, or a sequence or
// alternative with the whole value as one item. Only the value is escaped, so the name must
// already be a valid XML name.
void TQXXMPString::Add(std::string_view name, std::u16string_view value, TQXXMPXMPMode mode) {
  if (FIsClosed) throw Error("XMP is closed!");
  if (FLastPropName.empty()) throw Error("XMP - no property defined!");
  FHasData = true;
  std::string element = FLastNameSpace + ":";
  element += name;
  if (value.empty() && mode == qxxmpStd) {
    FContents += " <" + element + "/>\n";
    return;
  }
  FContents += " <" + element + ">";
  if (mode == qxxmpStd) {
    FContents += Escaped(value);
  } else if (mode == qxxmpBag) {
    FContents += "\n <rdf:Bag>\n";
    if (value.empty()) FContents += "  <rdf:li/>\n";
    while (!value.empty()) {
      // Without a further comma, find answers npos and min takes the rest. "a,b," gives the items
      // "a" and "b", since nothing is left after the last comma, while "a,,b" has an empty item in
      // the middle. Blanks beside commas stay.
      size_t end = std::min(value.find(u','), value.size());
      FContents += "  <rdf:li>" + Escaped(value.substr(0, end)) + "</rdf:li>\n";
      value.remove_prefix(std::min(end + 1, value.size()));
    }
    FContents += " </rdf:Bag>\n";
  } else {
    std::string list = mode == qxxmpSeq ? "rdf:Seq>" : "rdf:Alt>";
    if (value.empty()) {
      FContents += "<" + list + "\n  <rdf:li xml:lang=\"x-default\"/>\n</" + list;
    } else {
      FContents +=
          mode == qxxmpSeq ? "\n<rdf:Seq>\n  <rdf:li>" : "\n <rdf:Alt>\n  <rdf:li xml:lang=\"x-default\">";
      FContents += Escaped(value) + "</rdf:li>\n </" + list;
    }
  }
  FContents += "</" + element + ">\n";
}

void TQXXMPString::AddPlain(std::string_view xml) {
  // Nothing is escaped, as the text is XML already. The test covers the whole text: one invalid
  // sequence sends all of it through the system code page.
  FContents += IsValidUtf8(xml) ? std::string(xml) : ToUtf8(FromSystem(xml));
}

void TQXXMPString::AddDate(std::string_view name, DateTime localDate) {
  // The Z at the end stands for UTC, hence the conversion first. 10:15 UTC on 26 December 2026
  // gives "2026-12-26T10:15:00Z".
  DateFields f = SplitDate(ToUtc(localDate));
  std::array<char, 64> text;
  int length = std::snprintf(text.data(), text.size(), "%04d-%02d-%02dT%02d:%02d:%02dZ", f.year, f.month,
                             f.day, f.hour, f.minute, f.second);
  Add(name, std::u16string(text.data(), text.data() + length));
}

void TQXXMPString::WriteEnd() {
  if (!FIsClosed) {
    CloseLast();
    FContents += "</rdf:RDF>\n</x:xmpmeta>\n";
    // The blanks come after the last XML element but before the end mark, so they can be used up
    // without moving that mark.
    if (Owner->FPDFAMode != vexaaOff) FContents.append(512, ' ');
    FContents += "<?xpacket end=\"w\"?>";
    FIsClosed = true;
  }
  FNoFilter = true;  // programs that know nothing of PDF look for the packet
  AnyStreamParams = "/Type/Metadata/Subtype/XML";
  // The older ciphers have no means to tell readers of a clear packet.
  FDontEncryptThisStream = Owner->FSecurity >= qxpAES256 && Owner->Permission.Has(qxpDoNotEncryptMetadata);
  TQXPDFStream::WriteEnd();
}

// Adds one description after another to FXMPInfo, which must exist by now. The last one may stay
// open, since WriteEnd closes it together with the packet; so this has to run before WriteEnd.
void TQXPDFCatalog::BuildXMPMetadata() {
  const TQXDeviceInfoBlock& info = Owner->Info;
  TQXXMPString& xmp = *FXMPInfo;
  xmp.StartNameSpace(kDescription, "xmp", "http://ns.adobe.com/xap/1.0/");
  xmp.Add("CreatorTool", info._WrittenCreator);
  for (const char* date : {"CreateDate", "ModifyDate", "MetadataDate"}) xmp.AddDate(date, Owner->FStartDate);
  if (!Owner->XMPInfoExtension.empty()) {
    // The host's text stands directly under rdf:RDF, so it must bring whole descriptions of its
    // own.
    xmp.CloseLast();
    xmp.AddPlain(Owner->XMPInfoExtension);
  }

  xmp.StartNameSpace(kDescription, "dc", "http://purl.org/dc/elements/1.1/");
  xmp.Add("format", u"application/pdf");
  xmp.Add("title", info._WrittenTitle, qxxmpAlt);
  xmp.Add("description", info._WrittenSubject, qxxmpAlt);
  xmp.Add("subject", info._WrittenKeywords, qxxmpBag);
  xmp.Add("creator", info._WrittenAuthor, qxxmpSeq);
  std::u16string notice = info.GetWStr(info.CopyrightNotice), url = info.GetWStr(info.CopyrightURL);
  // The notice takes precedence over a "rights" entry among the other texts. AddFurtherTexts skips
  // that key in either case.
  std::u16string rights = notice.empty() ? info.GetWStr(info.OtherInfoTexts.Value(u"rights")) : notice;
  if (!rights.empty()) xmp.Add("rights", rights, qxxmpAlt);
  const std::vector<std::string> furtherNames = AddFurtherTexts(xmp, info);

  xmp.StartNameSpace(kDescription, "xmpMM", kMediaManagement);
  xmp.Add("VersionID", u"1");
  std::string id = "uuid:";
  AppendHex(id, DataChars(Owner->FFileIdBuf));
  for (const char* name : {"DocumentID", "InstanceID"}) xmp.Add(name, FromSystem(id));
  // A "rights" entry alone does not count here. Public domain outweighs a notice: Marked is then
  // "False".
  if (!url.empty() || !notice.empty() || info.CopyrightPublicDomain) {
    xmp.StartNameSpace(kDescription, "xmpRights", "http://ns.adobe.com/xap/1.0/rights/");
    xmp.Add("Marked", info.CopyrightPublicDomain ? u"False" : u"True");
    xmp.Add("WebStatement", url);
  }
  xmp.StartNameSpace(kDescription, "pdf", "http://ns.adobe.com/pdf/1.3/");
  xmp.Add("Keywords", info._WrittenKeywords);
  xmp.Add("Producer", info._WrittenProducer);

  // The schemas are written for PDF/A or for a host that brings its own. Otherwise the packet
  // lacks nothing but its end.
  if (Owner->FPDFAMode == vexaaOff && Owner->XMPInfoSchemaExtension.empty()) return;
  for (const Conformance& conformance : kConformance) {
    if (conformance.mode != Owner->FPDFAMode) continue;
    xmp.StartNameSpace(kDescription, "pdfaid", kArchiveId);
    xmp.Add("part", conformance.part);
    xmp.Add("conformance", conformance.level);
  }
  xmp.CloseLast();
  xmp.AddPlain(kSchemasStart);
  // This lands inside the bag, so the host has to supply rdf:li items. An empty text leaves just a
  // blank line.
  xmp.AddPlain(Owner->XMPInfoSchemaExtension + "\n");
  xmp.AddPlain(Schema(kMediaManagement, "xmpMM", "XMP Media Management Schema", kMediaProperties));
  xmp.AddPlain(Schema(kArchiveId, "pdfaid", "PDF/A ID Schema", kArchiveProperties));
  // If the host describes this name space itself, its description stands alone, so that there are
  // not two of them.
  if (!furtherNames.empty() && Owner->XMPInfoSchemaExtension.find(kFurtherTexts) == std::string::npos) {
    std::vector<SchemaProperty> properties;
    // The properties hold views into furtherNames, which must stay unchanged until Schema has
    // copied the names.
    for (const std::string& name : furtherNames)
      properties.push_back({name, "Text", "Further entry of the document information"});
    xmp.AddPlain(Schema(kFurtherTexts, "pdfx", "PDF Extension Schema", properties));
  }
  xmp.AddPlain(kSchemasEnd);
}

}  // namespace vexa
