#include "formats/docx/read/package_index.h"

#include "formats/docx/package.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/properties/extra_data.h"

namespace vexa::docx {
namespace {

std::u16string_view FolderOfPart(std::u16string_view part) {
  return part.substr(0, part.rfind(u'/') + 1);
}

std::u16string ResolveTarget(std::u16string_view folder, std::u16string_view target) {
  if (target.starts_with(u'/')) return std::u16string(target);
  while (target.starts_with(u"../") || target.starts_with(u"./")) {
    if (target[1] == u'.' && folder.size() > 1) folder = FolderOfPart(folder.substr(0, folder.size() - 1));
    target.remove_prefix(target.find(u'/') + 1);
  }
  return std::u16string(folder) + std::u16string(target);
}

std::u16string TextOf(const std::unordered_map<std::u16string, std::u16string>& texts,
                      const std::u16string& id) {
  const auto found = texts.find(id);
  return found != texts.end() ? found->second : std::u16string();
}

// Strict files have other addresses that end alike.
bool IsRelationOf(const QXDOCXPart& part, std::string_view type) {
  return type.ends_with(part.relationType.substr(part.relationType.rfind('/')));
}

}  // namespace

std::u16string Relations::Target(const std::u16string& id) const {
  return TextOf(byId, id);
}

std::u16string Relations::Link(const std::u16string& id) const {
  return TextOf(links, id);
}

PackageIndex::PackageIndex(TStream& package, Unfolding& unfolding)
    : zip_(NewZipAccess()), xml_(NewXmlAccess()) {
  zip_->OpenRead(package, unfolding);
  parts_ = RelationsOf(u"/");
  if (Load(u"[Content_Types].xml", u"Types")) {
    for (const TQXDOCXPropType kind :
         {qxdocx_DocumentXML, qxdocx_StylesXML, qxdocx_AppPropertiesXML, qxdocx_CorePropertiesXML})
      if (xml_->NavigateTo(qxxmlFromRoot, u"Override", u"ContentType",
                           FromUtf8(QXDOCXParts[kind].contentType)))
        parts_.byKind[kind] = xml_->ReadValue(u"PartName");
  }
  if (PartOf(qxdocx_DocumentXML).empty()) parts_.byKind[qxdocx_DocumentXML] = u"/word/document.xml";
  // No other program keeps its properties there.
  writtenByUs_ = PartOf(qxdocx_CorePropertiesXML) ==
                 u"/word/" + FromUtf8(QXDOCXParts[qxdocx_CorePropertiesXML].fileName);
}

PackageIndex::~PackageIndex() {
  xml_->Finalize();
}

bool PackageIndex::Load(std::u16string_view part, std::u16string_view root) {
  TMemoryStream entry;
  if (!Extract(part, entry)) return false;
  std::string storage;
  return xml_->LoadFromString(FromUtf8(XmlAsUtf8(entry.Bytes(), storage))) &&
         xml_->NavigateTo(qxxmlFromRoot, root, {}, {});
}

Relations PackageIndex::RelationsOf(std::u16string_view part) {
  Relations relations;
  const std::u16string folder(FolderOfPart(part)), name(part.substr(folder.size()));
  if (!Load(folder + u"_rels/" + name + u".rels", u"Relationships")) return relations;
  for (auto step = qxxmlInner; xml_->NavigateTo(step, u"Relationship", {}, {}); step = qxxmlSibling) {
    const std::string type = ToUtf8(xml_->ReadValue(u"Type"));
    if (type.ends_with("/hyperlink")) relations.links[xml_->ReadValue(u"Id")] = xml_->ReadValue(u"Target");
    if (xml_->ReadValue(u"TargetMode") == u"External") continue;
    const std::u16string target = ResolveTarget(folder, xml_->ReadValue(u"Target"));
    for (size_t kind = 0; kind < std::size(QXDOCXParts); ++kind)
      if (IsRelationOf(QXDOCXParts[kind], type)) relations.byKind[kind] = target;
    if (type.ends_with("/endnotes")) relations.endnotes = target;
    if (type.ends_with("/theme")) relations.theme = target;
    if (type.ends_with("/customXml")) relations.data.insert(target);
    if (type.ends_with("/customXmlProps")) relations.propertiesOfData = target;
    relations.byId.try_emplace(xml_->ReadValue(u"Id"), target);
  }
  return relations;
}

void PackageIndex::ReadProperties(TQXRTFExtraDataCollection& variables) {
  for (const TQXDOCXPropType kind : {qxdocx_AppPropertiesXML, qxdocx_CorePropertiesXML}) {
    if (!Load(PartOf(kind), kind == qxdocx_AppPropertiesXML ? u"Properties" : u"cp:coreProperties")) continue;
    for (auto step = qxxmlFirstChild; xml_->NavigateTo(step, {}, {}, {}); step = qxxmlNextElement) {
      const std::u16string name = xml_->ReadName();
      for (const QXDOCXProperty& property : QXDOCXProperties)
        if (property.element == name) variables.AddString(property.variable, xml_->ReadValue({}));
    }
  }
}

}  // namespace vexa::docx
