// RDF metadata inside an XML tree:
//
//   <rdf:RDF xmlns:rdf="...">
//     <rdf:Description rdf:about="" xmlns:dc="...">
//       <dc:title>...</dc:title>
//       <rdf:Bag><rdf:li>...</rdf:li></rdf:Bag>
//       <x:object>&lt;a&gt;XML as text&lt;/a&gt;</x:object>
#include <cmath>

#include "formats/xml/xml_tree.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr std::string_view kRdfNameSpace = "http://www.w3.org/1999/02/22-rdf-syntax-ns#";
// Indexed by TQXRDFContainer, so the order has to follow that type: RDFContainerType finds a kind
// by the same index with which AppendRDFContainer wrote it.
constexpr const char* kContainerNames[] = {"Seq", "Alt", "Bag"};

}  // namespace

TQXXMLOneLevel* TQXXMLOneLevel::AddRDF() {
  TQXXMLOneLevel* rdf = AppendTagIfNeeded("rdf:RDF", "xmlns:rdf", kRdfNameSpace);
  rdf->modes_.Add(qxIsRDFTag);
  return rdf;
}

// Tries this node first and then its direct children; an RDF node further down is not found.
TQXXMLOneLevel* TQXXMLOneLevel::RDFFind(bool ignoreNameSpace) {
  auto isRdf = [&](const TQXXMLOneLevel& node) {
    return node.NameEqual("rdf:rdf") && (ignoreNameSpace || node.HasParam("xmlns:rdf", kRdfNameSpace));
  };
  if (isRdf(*this)) return this;
  for (const auto& child : children_)
    if (isRdf(*child)) return child.get();
  return nullptr;
}

TQXXMLOneLevel* TQXXMLOneLevel::AddRDFDescription(std::string_view xmlns, std::string_view url) {
  TQXXMLOneLevel* description = AppendTagIfNeeded("rdf:Description");
  description->AddParam("rdf:about", "", false);
  description->modes_.Add(qxIsRDFTag);
  if (!xmlns.empty()) description->SetParamValue("xmlns:" + std::string(xmlns), url);
  return description;
}

TQXXMLOneLevel* TQXXMLOneLevel::RDFDescriptionFind(std::string_view xmlns, std::string_view url) const {
  return Find("rdf:description", "xmlns:" + std::string(xmlns), url);
}

TQXXMLOneLevel* TQXXMLOneLevel::AppendRDFTag(std::string_view xmlns, std::string_view name) {
  TQXXMLOneLevel* tag = AppendTag((std::string(xmlns) += ':') += name);
  tag->modes_.Add(qxIsRDFTag);
  return tag;
}

void TQXXMLOneLevel::ClearNameSpace(std::string_view xmlns) {
  MarkModified();
  // Erasing destroys the nodes together with all they hold, so pointers to them must not be used
  // afterwards. Just the direct children are compared.
  std::erase_if(children_, [&](const auto& child) { return child->NameSpace() == xmlns; });
}

// --- containers

TQXXMLOneLevel* TQXXMLOneLevel::AppendRDFContainer(TQXRDFContainer type,
                                                   std::span<const std::u16string> values) {
  TQXXMLOneLevel* container = AppendRDFTag("rdf", kContainerNames[type]);
  for (const std::u16string& value : values) container->AppendRDFTag("rdf", "li")->SetContentW(value);
  return container;
}

TQXXMLOneLevel* TQXXMLOneLevel::AppendRDFContainer(TQXRDFContainer type, std::span<const double> values) {
  TQXXMLOneLevel* container = AppendRDFTag("rdf", kContainerNames[type]);
  for (double value : values) {
    TQXXMLOneLevel* item = container->AppendRDFTag("rdf", "li");
    // Positive infinity leaves its item without content. The item itself stays, so that the values
    // behind it keep their index.
    if (!std::isinf(value) || value < 0) item->SetContentF(value);
  }
  return container;
}

// Goes by the first child alone. When that is no container, count is 0 and type keeps whatever the
// caller had in it.
bool TQXXMLOneLevel::RDFContainerType(TQXRDFContainer& type, int& count) const {
  count = 0;
  for (TQXRDFContainer kind : {qxSeq, qxAlt, qxBag}) {
    if (children_.empty() || !SameText(children_[0]->name_, std::string("rdf:") + kContainerNames[kind]))
      continue;
    type = kind;
    count = children_[0]->Count();
    return true;
  }
  return false;
}

const TQXXMLOneLevel* TQXXMLOneLevel::RDFItem(TQXRDFContainer type, int index) const {
  TQXRDFContainer found;
  int count;
  // The call has to stand first, since it fills the two variables that the other tests read.
  if (!RDFContainerType(found, count) || found != type || index < 0 || index >= count) return nullptr;
  const TQXXMLOneLevel* item = children_[0]->children_[index].get();
  // The index counts all children of the container, not just its items. Where something else
  // stands at that place the result is nullptr, and the search does not move on to the next item.
  return item->NameEqual("rdf:li") ? item : nullptr;
}

std::u16string TQXXMLOneLevel::RDFContainerRead(TQXRDFContainer type, int index) const {
  const TQXXMLOneLevel* item = RDFItem(type, index);
  return item ? item->ContentW() : std::u16string();
}

double TQXXMLOneLevel::RDFContainerReadF(TQXRDFContainer type, int index) const {
  const TQXXMLOneLevel* item = RDFItem(type, index);
  return item ? item->ContentF() : 0;
}

// --- objects

TQXXMLOneLevel* TQXXMLOneLevel::RDFObjectAppend(std::string_view xmlns, std::string_view name) {
  TQXXMLOneLevel* object = AppendRDFTag(xmlns, name);
  object->modes_.Add(qxIsSubXML);
  return object;
}

// index is where the search starts and, on success, where the object was found; a caller gets the
// next one by passing index + 1. A negative start counts as 0, and a failed search leaves index
// alone. The name is folded here, but xmlns has to come in lower case.
TQXXMLOneLevel* TQXXMLOneLevel::RDFObjectFind(std::string_view xmlns, std::string_view name, int& index) {
  std::string fullName = (std::string(xmlns) += ':') += FoldAscii(name);
  for (int i = std::max(index, 0); i < Count(); ++i) {
    if (!children_[i]->NameEqual(fullName)) continue;
    index = i;
    children_[i]->RDFObjectInit();
    return children_[i].get();
  }
  return nullptr;
}

TQXXMLOneLevel* TQXXMLOneLevel::RDFObjectFind(std::string_view xmlns, std::string_view name) {
  int index = 0;
  return RDFObjectFind(xmlns, name, index);
}

// Turns content that is XML as text into child nodes, on first use. The mode qxIsSubXML marks a
// node as done, so a second call leaves the children as they are. Without an owner tree there is
// nobody to read the text, and it stays content.
int TQXXMLOneLevel::RDFObjectInit() {
  int count = Count();
  if (modes_.Has(qxIsSubXML) || !ownerTree_) return count;
  if (count > 0) throw Error("XML Object may not contain tags");
  // The copy is needed because the content is cleared before ReadInto fills the same node from it.
  std::string document = contentIsUTF8_ ? Encode(DecodeContent()) : content_;
  ClearContent();
  modes_.Add(qxIsRDFTag);
  modes_.Add(qxIsSubXML);
  ownerTree_->ReadInto(*this, document);
  return count;
}

}  // namespace vexa
