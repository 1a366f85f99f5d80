// An XML document as a tree of nodes, which is read, changed and written back.
//
// The root has no name; the document's top elements, normally one, are its children.
#pragma once

#include "formats/xml/xml_interface.h"
#include "formats/xml/xml_node.h"
#include "platform/runtime/component.h"

namespace vexa {

// Makes the nodes of a tree. A tree with nodes of its own kind passes MakeXMLNode<Kind>.
using TQXXMLLevelClass = std::unique_ptr<TQXXMLOneLevel> (*)(TQXCustomXMLTree* tree);
template <class Node>
std::unique_ptr<TQXXMLOneLevel> MakeXMLNode(TQXCustomXMLTree* tree) {
  return std::make_unique<Node>(tree);
}

class TQXCustomXMLTree : public TQXCustomXMLInterface {
 public:
  explicit TQXCustomXMLTree(TComponent* owner = nullptr,
                            TQXXMLLevelClass itemClass = MakeXMLNode<TQXXMLOneLevel>);
  ~TQXCustomXMLTree() override;

  // --- the document. Loading replaces it, appending merges: an element that was there already at the same
  // place takes the new attributes, content and children.
  void LoadFromString(std::string_view document) { SetAsString(document); }
  void AppendFromFile(std::u16string_view fileName);
  void AppendFromStream(TStream& stream);
  void AppendFromString(std::u16string_view document);
  void Assign(const TPersistent* source) override;
  void Clear() override;
  void Loaded() override;  // the component itself is complete: from now on OnLoaded follows each reading

  TQXXMLOneLevel* Tree();  // the root
  bool IsRoot(const TQXXMLOneLevel* node) const { return node == root_.get(); }
  bool IsEmpty() const { return !root_ || root_->Count() == 0; }
  int Count();                                  // of nodes, with the root
  int ReadCount() const { return readCount_; }  // start tags read
  bool Modified() const { return modified_; }
  void SetModified(bool modified) { modified_ = modified; }

  // --- elements by their path
  TQXXMLOneLevel* Find(std::string_view path) { return Tree()->FindPath(path); }
  TQXXMLOneLevel* TagByName(std::string_view path) { return Tree()->AddTag(path); }  // made where missing
  bool DeleteTag(std::string_view path);
  // Among the children of the element at the path, by an attribute.
  TQXXMLOneLevel* FindParName(std::string_view path, std::string_view name) {
    return FindParamNameValue(path, "Name", name);
  }
  TQXXMLOneLevel* FindParamNameValue(std::string_view path, std::string_view paramName,
                                     std::string_view paramValue);
  // Content or attribute of the first element with the name, wherever it stands.
  std::string ValueOf(std::string_view tagName, std::string_view paramName = {});
  void GetList(TStringList& list);  // "**/a/b" for each element, with a "*" for each level
  std::string AsANSIString(std::string_view path);
  // The names of the elements without children, below those at the path.
  std::u16string AsCommaText(bool prefixFields, std::string_view separator, std::string_view path);

  // --- snapshots of the whole tree
  bool SaveForUndo(std::u16string_view why, bool dontOverwriteSameState);
  bool Undo(std::u16string& why);

  // --- reading. Text behind a child element is dropped, unless it may become a node of its own or join the
  // last CDATA section.
  bool AllowTextOutsideOfTags() const { return allowTextOutsideOfTags_; }
  void SetAllowTextOutsideOfTags(bool allow) { allowTextOutsideOfTags_ = allow; }
  bool AllowHTMLStyleText() const { return allowHTMLStyleText_; }
  void SetAllowHTMLStyleText(bool allow) { allowHTMLStyleText_ = allow; }
  bool DontAllowMultTagsOnFirstLevel() const { return dontAllowMultTagsOnFirstLevel_; }
  void SetDontAllowMultTagsOnFirstLevel(bool dontAllow) { dontAllowMultTagsOnFirstLevel_ = dontAllow; }
  bool SkipComments() const { return skipComments_; }  // neither read nor written
  void SetSkipComments(bool skip) { skipComments_ = skip; }

  // --- writing
  bool AutoCreateClosedTags() const { return autoCreateClosedTags_; }  // <x/> for every empty element
  void SetAutoCreateClosedTags(bool create) { autoCreateClosedTags_ = create; }
  bool DontSaveEmptyTags() const { return dontSaveEmptyTags_; }  // without content, children and attributes
  void SetDontSaveEmptyTags(bool dontSave) { dontSaveEmptyTags_ = dontSave; }
  bool SaveSelected() const { return saveSelected_; }  // only nodes that are selected
  void SetSaveSelected(bool selected) { saveSelected_ = selected; }

  std::function<bool(TQXCustomXMLTree&)> OnBeginUpdate;
  std::function<void(TQXCustomXMLTree&)> OnEndUpdate;

 protected:
  void ParseXML() override;
  void ReadEncoding(std::string_view document) override;
  void DoReadCDATA(std::string_view bytes) override;
  void DoStartTag(std::string_view tagName, std::unique_ptr<TQXXMLParams>& params, bool isClosed) override;
  void DoEndTag(std::string_view tagName) override;
  void DoComment(std::string_view text) override;
  void DoText(std::string_view text) override;
  void DoLoaded() override;
  void DoWriteStart() override;

 private:
  friend class TQXXMLOneLevel;
  std::unique_ptr<TQXXMLOneLevel> NewNode(TQXCustomXMLTree* tree) const { return itemClass_(tree); }
  std::unique_ptr<TQXXMLOneLevel> ReleaseRoot(const TQXXMLOneLevel* node);

  // reading
  void Append(std::string document);
  void RecodeToUTF8(TQXXMLOneLevel& node);
  void ReadInto(TQXXMLOneLevel& node, std::string_view document);  // XML that was the text of an element
  TQXXMLOneLevel* ReadParent();
  TQXXMLOneLevel* ReadElementParent(bool isClosed);
  TQXXMLOneLevel* TakeExisting(TQXXMLOneLevel& parent, std::string_view name);
  void AppendTextNode(TQXXMLOneLevel& parent, std::string_view text);

  // writing
  void SaveNode(TQXXMLOneLevel& node, bool withPath, TStream& stream);
  std::string ContentsOf(TQXXMLOneLevel& node);
  void WriteNode(TQXXMLOneLevel& node, bool inMixedText);
  void WriteElement(TQXXMLOneLevel& node, bool inMixedText);
  void WriteNodeContent(TQXXMLOneLevel& node);

  TQXXMLLevelClass itemClass_;
  std::unique_ptr<TQXXMLOneLevel> root_;
  int readCount_ = 0;
  bool modified_ = false;
  bool wasLoaded_ = false;     // the component itself came from its stored form
  bool needDoLoaded_ = false;  // a document was read before that was over

  struct Snapshot {
    std::u16string why;
    std::unique_ptr<TQXXMLOneLevel> root;
  };
  std::vector<Snapshot> undoList_, redoList_;

  bool allowTextOutsideOfTags_ = false;
  bool allowHTMLStyleText_ = false;
  bool dontAllowMultTagsOnFirstLevel_ = false;
  bool skipComments_ = false;
  bool autoCreateClosedTags_ = false;
  bool dontSaveEmptyTags_ = false;
  bool saveSelected_ = false;

  // The state of one reading. On the stack of open tags, the object of each is its element.
  struct Reading {
    TQXXMLOneLevel* current = nullptr;  // receives text
    TQXXMLOneLevel* section = nullptr;  // the last CDATA section, until the next start tag
    std::string comment = {};           // waits for its element
    bool inStyle = false;               // inside an HTML STYLE element
    int depth = 0;                      // of the node that the outermost tag fills
    bool append = false;
    // The elements of each parent that were there before and were not met again so far, the first one last.
    using Elements = std::unordered_map<std::string, std::vector<TQXXMLOneLevel*>>;
    std::unordered_map<const TQXXMLOneLevel*, Elements> existing = {};
  };
  Reading reading_;

  // The state of one writing.
  TQXXMLOneLevel* saveItem_ = nullptr;         // only this node
  TQXXMLOneLevel* extractFromItem_ = nullptr;  // without its own tags
  bool saveItemParents_ = false;               // with the tags around it
};

}  // namespace vexa
