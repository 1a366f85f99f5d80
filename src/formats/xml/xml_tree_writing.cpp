// Writes the tree, or a part of it, back as XML.
#include <algorithm>

#include "formats/xml/entities.h"
#include "formats/xml/xml_tree.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Turns the nodes back into markup, depth first. DoWriteStart writes the header and hands the root
// or one chosen node to WriteNode, which writes the comment and lets WriteElement set the tags;
// WriteNodeContent writes the text and calls WriteNode for the children. SaveNode and ContentsOf
// select a part of the tree through members that are set for one write only. Blank text, which
// includes empty text, counts as nothing when the code decides on indentation and line breaks.
bool IsAllBlank(std::string_view text) {
  return std::all_of(text.begin(), text.end(), IsXMLBlank);
}

// A section cannot hold its own end: it is split there.
std::string Section(std::string_view content) {
  constexpr std::string_view kStart = "<![CDATA[", kEnd = "]]>";
  std::string section(kStart);
  // The cut falls between the brackets and the closing angle bracket. For a]]>b the first section
  // holds a]] and the second >b, so a reader that joins them gets the old text back.
  for (size_t end; (end = content.find(kEnd)) != content.npos; content.remove_prefix(end + 2))
    ((section += content.substr(0, end + 2)) += kEnd) += kStart;
  return (section += content) += kEnd;
}

// For a document in the system code page: what that lacks becomes a reference.
std::string WithReferences(std::u16string_view text) {
  std::string markup;
  for (size_t i = 0; i < text.size();) {
    size_t start = i;
    // Goes by whole code points, so a surrogate pair gives one reference. A euro sign that the
    // code page lacks becomes number 8364.
    char32_t codePoint = NextCodePoint(text, i);
    bool lost = false;
    std::string bytes = ToSystem(text.substr(start, i - start), &lost);
    if (lost)
      markup += "&#" + IntToStr(codePoint) + ";";
    else
      AppendEscaped(markup, bytes, kXmlEscapes);
  }
  return markup;
}

// Text and elements side by side: there a line break would become part of the text.
bool IsMixed(const TQXXMLOneLevel& node) {
  auto isText = [](const auto& child) {
    return (child->IsText() || child->IsCDATA()) && !IsAllBlank(child->Content());
  };
  const auto& children = node.SubElements();
  // An element's own text makes it mixed only beside children; blank text does not count.
  return (!children.empty() && !IsAllBlank(node.Content())) ||
         std::any_of(children.begin(), children.end(), isText);
}

}  // namespace

void TQXCustomXMLTree::SaveNode(TQXXMLOneLevel& node, bool withPath, TStream& stream) {
  Restored item(saveItem_, &node);
  Restored parents(saveItemParents_, withPath);
  SaveToStream(stream);
}

std::string TQXCustomXMLTree::ContentsOf(TQXXMLOneLevel& node) {
  Restored item(extractFromItem_, &node);
  return node.AsString();
}

void TQXCustomXMLTree::DoWriteStart() {
  {
    // A node written on its own is a fragment and gets no XML header.
    Restored header(suppressXMLHeader_, saveItem_ && !saveItemParents_);
    TQXCustomXMLInterface::DoWriteStart();
  }
  if (!saveItem_) {
    if (root_) WriteNode(*root_, false);
    return;
  }
  std::string before, behind;
  // Walks outwards from the node. For c in b in a, before grows from the start tag of b to those
  // of a and b, and behind from the end tag of b to those of b and a. The attributes of the
  // parents are not written.
  for (const TQXXMLOneLevel* node = saveItem_->Parent(); saveItemParents_ && node; node = node->Parent()) {
    if (node->Name().empty()) continue;
    before = "<" + node->Name() + ">" + before;
    behind += "</" + node->Name() + ">";
  }
  WriteNative(before);
  WriteNode(*saveItem_, false);
  WriteNative(behind);
}

void TQXCustomXMLTree::WriteNode(TQXXMLOneLevel& node, bool inMixedText) {
  // Skips the whole subtree, so a selected node is reached only if the nodes above it, down from
  // where writing starts, are selected too.
  if (saveSelected_ && !node.selected_) return;
  if (!node.comment_.empty() && !skipComments_) {
    WriteMarkup("<!-- " + node.comment_ + "-->");
    if (WriteIndented()) WriteIndentation(Depth());
  }
  if (&node == extractFromItem_) {
    if (!node.isClosed_) WriteNodeContent(node);
    return;
  }
  // These nodes have no tags of their own. A CDATA node with another name gets tags around its
  // section.
  if (node.isText_ || (node.IsCDATA() && node.name_ == "CDATA")) {
    WriteNodeContent(node);
  } else {
    bool isEmpty = node.children_.empty() && node.content_.empty() && node.ParamCount() == 0;
    if (isEmpty && dontSaveEmptyTags_ && !node.modes_.Has(qxIsSubXML)) return;
    WriteElement(node, inMixedText);
  }
  if (node.writeLineBreak_ && !WriteIndented()) Writeln();
}

void TQXCustomXMLTree::WriteElement(TQXXMLOneLevel& node, bool inMixedText) {
  if (node.name_.empty()) return WriteNodeContent(node);  // the root
  bool isSubXML = node.modes_.Has(qxIsSubXML);
  // Has to come before the tests below, which look at the children and content that it leaves
  // behind.
  node.BeforeWriting();
  if (!isSubXML && node.children_.empty() && node.content_.empty() &&
      (node.isClosed_ || autoCreateClosedTags_))
    return WriteTag(node.name_, node.params_.get(), node.writeLineBreakForParams_);

  OpenTag(node.name_, node.params_.get(), node.writeLineBreakForParams_);
  if (isSubXML) {
    // Covers only the children: their markup is escaped one level deeper than the tags of the
    // element around them.
    Restored embedded(inWriteEmbeddedXML_, inWriteEmbeddedXML_ + 1);
    for (const auto& child : node.children_) WriteNode(*child, false);
  } else {
    if (WriteIndented() && !node.children_.empty() && inWriteEmbeddedXML_ == 0)
      WriteIndentation(IsAllBlank(node.content_) ? Depth() : 0);
    WriteNodeContent(node);
  }
  CloseTag({});  // not by its name, which may be the word for all tags
  if (!node.writeLineBreak_ && !WriteIndented() && !inMixedText) Writeln();
}

void TQXCustomXMLTree::WriteNodeContent(TQXXMLOneLevel& node) {
  if (WriteIndented() ? !IsAllBlank(node.content_) : !node.content_.empty()) {
    bool isLost = false;
    bool isForeign = node.contentIsUTF8_ && !UTF8();
    std::string content = isForeign ? ToSystem(FromUtf8(node.content_), &isLost) : node.content_;
    // The references are markup already, and Write would escape their ampersands. This also comes
    // before the CDATA case, since a section does not resolve references.
    if (isLost)
      WriteMarkup(WithReferences(FromUtf8(node.content_)));
    else if (node.IsCDATA())
      WriteMarkup(Section(content));
    else
      Write(content);
  }
  if (node.IsCDATA()) Write(node.textAfter_);
  bool isMixed = IsMixed(node);
  for (const auto& child : node.children_) WriteNode(*child, isMixed);
}

}  // namespace vexa
