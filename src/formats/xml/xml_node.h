// One node of an XML tree: an element, a text between elements or a CDATA section.
//
// Names, contents and attributes are the document's own bytes. Views named ...W or ...Text are Unicode. Names
// are found whatever the case of A to Z; a path is a row of names between "/".
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "formats/xml/xml_params.h"
#include "platform/files/stream.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/error.h"
#include "platform/runtime/object.h"
#include "platform/runtime/types.h"

namespace vexa {

class TQXCustomXMLTree;

class EQXXMLMultipleEntriesOnFirstLevelError : public Error {
 public:
  EQXXMLMultipleEntriesOnFirstLevelError() : Error("On first XML level only one element is allowed!") {}
};

enum TQXXMLOneLevelMode : uint8_t {
  qxIsCData,        // a section, named "CDATA"
  qxIsTextElement,  // each text read inside becomes a node of its own
  qxIsRDFTag,
  qxIsSubXML,  // the children are the parsed form of the element's text, and are written as text again
};
using TQXXMLOneLevelModes = Set<TQXXMLOneLevelMode, uint8_t>;

enum TQXRDFContainer { qxSeq, qxAlt, qxBag };

// How many digits real numbers get in attributes and contents.
constexpr int kXMLFloatDigits = 10;

class TQXXMLOneLevel : public TObject {
 public:
  using Children = std::vector<std::unique_ptr<TQXXMLOneLevel>>;

  explicit TQXXMLOneLevel(TQXCustomXMLTree* tree) : ownerTree_(tree) {}
  ~TQXXMLOneLevel() override;

  // --- its place in the tree
  TQXCustomXMLTree* OwnerTree() const { return ownerTree_; }
  TQXXMLOneLevel* Parent() const { return parent_; }
  void SetParent(TQXXMLOneLevel* parent);  // moves the node behind its children; nullptr changes nothing
  int Depth() const;                       // the number of ancestors
  std::string Path() const;                // of the parent: "/a/b/"
  void SetPath(std::string_view path);     // moves the node there, making what is missing
  int Count() const { return static_cast<int>(children_.size()); }
  const Children& SubElements() const { return children_; }
  TQXXMLOneLevel* GetSubElement(int index) const;  // raises an Error behind the last one
  int IndexOf(const TQXXMLOneLevel* child) const;  // -1 when it is none
  bool SwapWithPrev();
  bool SwapWithNext();

  // The node stays with the caller when the tree refuses it.
  TQXXMLOneLevel* Add(std::unique_ptr<TQXXMLOneLevel>&& child) { return Insert(Count(), std::move(child)); }
  TQXXMLOneLevel* Insert(int index, std::unique_ptr<TQXXMLOneLevel>&& child);
  // Takes the node out of its parent, or the root out of its tree.
  std::unique_ptr<TQXXMLOneLevel> Detach();
  void Free() { Detach(); }
  virtual void Clear();     // name, content, attributes and children
  void ClearContent();      // all but the name
  void ClearSubelements();  // the children

  // A copy without children for the given tree, or beside this node.
  virtual std::unique_ptr<TQXXMLOneLevel> Duplicate(TQXCustomXMLTree* tree) const;
  TQXXMLOneLevel* Duplicate();
  std::unique_ptr<TQXXMLOneLevel> CopyTree(TQXCustomXMLTree* tree) const;

  // --- name
  const std::string& Name() const { return name_; }
  virtual void SetName(std::string_view name);  // an empty one makes a text node
  std::string_view NameSpace() const;           // what stands before ":"
  void GUIDNameCreate();
  bool NameEqual(std::string_view lowerCaseName) const;
  bool InsideName(std::string_view lowerCaseName) const;  // this node or one around it

  // --- finding: nullptr when there is none
  TQXXMLOneLevel* FindPath(std::string_view path);
  TQXXMLOneLevel* Find(std::string_view name) const;  // among the children
  TQXXMLOneLevel* Find(std::string_view nameSpace, std::string_view name) const;
  TQXXMLOneLevel* Find(std::string_view lowerCaseName, std::string_view paramName,
                       std::string_view paramValue) const;
  bool HasElement(std::string_view name) const { return Find(name) != nullptr; }
  TQXXMLOneLevel* FindRecursive(std::string_view name) const;  // below, parents before their children
  TQXXMLOneLevel* FindParamRecursive(std::string_view name, std::string_view paramName,
                                     std::string_view paramValue) const;
  // Among the children, then those of each ancestor.
  TQXXMLOneLevel* FindParamInherited(std::string_view name, std::string_view paramName,
                                     std::string_view paramValue) const;
  // A part of the content or of the attributes. With a list all hits are appended to it.
  TQXXMLOneLevel* FindText(std::u16string_view text, bool caseSensitive, bool recursive,
                           std::vector<TQXXMLOneLevel*>* list = nullptr);

  // --- making children
  TQXXMLOneLevel* AppendTag(std::string_view name);
  TQXXMLOneLevel* InsertTagAsFirst(std::string_view name);
  TQXXMLOneLevel* AppendTagIfNeeded(std::string_view name);
  TQXXMLOneLevel* AppendTagIfNeeded(std::string_view name, std::string_view paramName,
                                    std::string_view paramValue);
  TQXXMLOneLevel* AppendTagIfNeeded(std::string_view name, std::span<const std::string> params);
  // The element at the path, made where it is missing.
  TQXXMLOneLevel* AddTag(std::string_view path, bool* added = nullptr);
  TQXXMLOneLevel* AddTagValue(std::string_view path, std::string_view value);
  TQXXMLOneLevel* AddTagValue(std::string_view path, int32_t value);

  // --- content
  const std::string& Content() const { return content_; }
  void SetContent(std::string_view bytes) { content_ = bytes; }
  std::u16string ContentW() const;  // with the CDATA sections inside
  void SetContentW(std::u16string_view text);
  std::u16string ContentText() const;             // of the whole subtree
  void SetContentText(std::u16string_view text);  // one CDATA section in place of the children
  std::u16string ContentTextOfElement(std::string_view lowerCaseName) const;
  int32_t ContentI() const;
  void SetContentI(int32_t value);
  double ContentF() const;
  void SetContentF(double value);
  bool UTF8() const;

  // The attribute "value" of the child with this name (of this node for ""), or its content.
  int32_t GetEValue(std::string_view tagName, int32_t defaultValue) const;
  std::string GetSValue(std::string_view tagName) const;
  void SetEValue(std::string_view tagName, int32_t value);
  void SetSValue(std::string_view tagName, std::string_view value);

  // --- attributes
  TQXXMLParams& Params();  // made on first use
  void SetParams(const TQXXMLParams& params) { Params() = params; }
  int ParamCount() const { return params_ ? params_->Count() : 0; }
  virtual void TakeParams(std::unique_ptr<TQXXMLParams>& params) { params_ = std::move(params); }
  bool HasParam(std::string_view name) const;
  bool HasParam(std::string_view name, std::string_view value) const;
  std::string GetParamValue(std::string_view name) const;  // empty when absent
  bool GetParam(std::string_view name, std::string& value) const;
  std::string GetInheritedParamValue(std::string_view name) const;
  // The number that the value starts with, or a hexadecimal one behind "$".
  int32_t ParamValueDef(std::string_view name, int32_t defaultValue) const;
  double ParamValueDef(std::string_view name, double defaultValue) const;
  std::string ParamValueDef(std::string_view name, std::string_view defaultValue) const;
  double GetParamFValue(std::string_view name) const;
  bool GetParamFValueDef(std::string_view name, double& value) const;
  bool ParamvalueIs(std::string_view name, std::string_view value) const;  // an absent one equals ""
  bool ParamvalueUndefinedOr(std::string_view name, std::string_view value) const;
  void ParamvalueToggle(std::string_view name, std::string_view value1, std::string_view value2);

  void SetParamValue(std::string_view name, std::string_view value);
  void SetParamFValue(std::string_view name, double value);
  void AddParam(std::string_view name, std::string_view value, bool overwrite);
  void AddParamI(std::string_view name, int32_t value, bool overwrite);
  void AddParamF(std::string_view name, double value, bool overwrite);
  void AddParamDef(std::string_view name, std::string_view value, std::string_view defaultValue);
  void AppendParam(std::string_view name, std::string_view value);  // without looking for one of that name
  void AppendParam(std::string_view name, int32_t value);
  void AppendParam(std::string_view name, double value);
  void AddParams(std::span<const std::string> params, bool overwrite);  // "name=value" each
  void ParamDelete(std::string_view name);
  void ClearParams() { params_.reset(); }
  void MergeParams(const TQXXMLParams& source);

  // Collect and spread the attributes of several elements; neutral stands for a value in which they differ.
  void ReadParams(const TQXXMLOneLevel& source, bool all, std::string_view neutral,
                  std::span<const std::string> except);
  void WriteParams(TQXXMLOneLevel& target, std::string_view neutral, std::span<const std::string> except,
                   bool onlyOverwrite) const;
  // ' name="value"' for each, but those in the comma-separated list; values are not escaped.
  using TQXXMLModifyParamOnTheFly = std::function<void(std::string_view name, std::string& value)>;
  std::string ParamsAsXMLValue(std::string_view exclude, const TQXXMLModifyParamOnTheFly& modify = {}) const;

  // One attribute of all children with a name, as a list. The first two answer how many were new.
  int ElementsAsStringsGet(TStringList& target, std::string_view elementName,
                           std::string_view paramName) const;
  int ElementsAsStringsSet(const TStringList& source, std::string_view elementName,
                           std::string_view paramName);
  void ElementsAsStringDelete(std::string_view elementName, std::string_view paramName,
                              std::string_view paramValue);

  // --- as text
  std::string ColonText() const;  // "a";"b": the names of the children
  std::string CommaText() const;  // a, b
  std::string AsString();
  std::string ContentsAsString();                     // without the node's own tags
  void SaveToStream(TStream& stream, bool withPath);  // the path: the tags around it
  void SaveToFile(std::u16string_view fileName, bool withPath);

  // --- RDF metadata
  TQXXMLOneLevel* AddRDF();
  TQXXMLOneLevel* RDFFind(bool ignoreNameSpace);
  TQXXMLOneLevel* AddRDFDescription(std::string_view xmlns, std::string_view url);
  TQXXMLOneLevel* RDFDescriptionFind(std::string_view xmlns, std::string_view url) const;
  TQXXMLOneLevel* AppendRDFTag(std::string_view xmlns, std::string_view name);
  void ClearNameSpace(std::string_view xmlns);
  TQXXMLOneLevel* AppendRDFContainer(TQXRDFContainer type, std::span<const std::u16string> values);
  TQXXMLOneLevel* AppendRDFContainer(TQXRDFContainer type, std::span<const double> values);
  bool RDFContainerType(TQXRDFContainer& type, int& count) const;
  std::u16string RDFContainerRead(TQXRDFContainer type, int index) const;
  double RDFContainerReadF(TQXRDFContainer type, int index) const;
  // An object element holds XML as its text, which is parsed when the object is first found.
  TQXXMLOneLevel* RDFObjectAppend(std::string_view xmlns, std::string_view name);
  TQXXMLOneLevel* RDFObjectFind(std::string_view xmlns, std::string_view name, int& index);  // from index on
  TQXXMLOneLevel* RDFObjectFind(std::string_view xmlns, std::string_view name);
  int RDFObjectInit();

  // --- marks and attachments
  bool IsText() const { return isText_; }
  bool IsClosed() const { return isClosed_; }  // read as <x/>, and written so while it is empty
  void SetIsClosed(bool closed) { isClosed_ = closed; }
  // The number of its start tag in the document; 0 when made by code.
  int ReadPos() const { return readPos_; }
  TQXXMLOneLevelModes Modes() const { return modes_; }
  bool IsCDATA() const { return modes_.Has(qxIsCData); }
  void SetIsCDATA(bool section) { modes_.Put(qxIsCData, section); }
  bool IsTextElement() const { return modes_.Has(qxIsTextElement); }
  void SetIsTextElement(bool textElement) { modes_.Put(qxIsTextElement, textElement); }
  bool ContentIsUTF8() const { return contentIsUTF8_; }  // whatever the document's encoding
  void SetContentIsUTF8(bool utf8) { contentIsUTF8_ = utf8; }
  bool WriteLineBreak() const { return writeLineBreak_; }
  void SetWriteLineBreak(bool lineBreak) { writeLineBreak_ = lineBreak; }
  bool WriteLineBreakForParams() const { return writeLineBreakForParams_; }  // each attribute on its own line
  void SetWriteLineBreakForParams(bool lineBreak) { writeLineBreakForParams_ = lineBreak; }
  bool Selected() const { return selected_; }
  void SetSelected(bool selected);                         // with the whole subtree
  const std::string& Comment() const { return comment_; }  // stands before the element
  void SetComment(std::string_view comment) { comment_ = comment; }
  TObject* Obj() const { return obj_; }
  void SetObj(TObject* object) { obj_ = object; }
  TObject* AnyData() const { return anyData_.get(); }
  void SetAnyData(std::unique_ptr<TObject> object) { anyData_ = std::move(object); }

  // Call the tree's events of these names.
  bool BeginUpdate() const;
  void EndUpdate() const;

 protected:
  friend class TQXCustomXMLTree;
  virtual void AfterReadStep() {}  // after the start tag, and after the end of each child
  virtual void BeforeWriting() {}

 private:
  std::unique_ptr<TQXXMLOneLevel> NewNode(TQXCustomXMLTree* tree) const;
  TQXXMLOneLevel* InsertTag(int index, std::string_view name);
  void CheckFirstLevel(const TQXXMLOneLevel& child) const;
  void SetOwnerTree(TQXCustomXMLTree* tree);
  void MarkModified() const;
  std::u16string Decode(std::string_view bytes) const;  // in the document's encoding
  std::string Encode(std::u16string_view text) const;
  std::u16string DecodeContent() const;
  void AppendContentText(std::u16string& text) const;
  std::optional<std::string_view> FindParam(std::string_view name) const;
  bool IsElementWith(std::string_view name, std::string_view paramName, std::string_view paramValue) const;
  bool HoldsText(const std::u16string& text, bool caseSensitive) const;
  TQXXMLOneLevel* FindFolded(const std::u16string& text, bool caseSensitive, bool recursive,
                             std::vector<TQXXMLOneLevel*>* list);
  const TQXXMLOneLevel* RDFItem(TQXRDFContainer type, int index) const;

  TQXCustomXMLTree* ownerTree_ = nullptr;
  TQXXMLOneLevel* parent_ = nullptr;
  Children children_;
  mutable int place_ = 0;  // in the parent's list, when nothing moved since
  int readPos_ = 0;
  std::string name_;
  std::string content_;
  std::string textAfter_;  // follows a CDATA section inside its parent
  std::string comment_;
  std::unique_ptr<TQXXMLParams> params_;
  std::unique_ptr<TObject> anyData_;
  TObject* obj_ = nullptr;
  TQXXMLOneLevelModes modes_;
  bool isText_ = false;
  bool isClosed_ = false;
  bool writeLineBreak_ = false;
  bool writeLineBreakForParams_ = false;
  bool selected_ = false;
  bool contentIsUTF8_ = false;
};

}  // namespace vexa
