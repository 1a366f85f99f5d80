// Builds the tree from what the reader finds.
#include "formats/xml/xml_tree.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {

// --- whole documents

void TQXCustomXMLTree::ParseXML() {
  // Append and ReadInto have set reading_ for their own document and add to nodes that exist, so
  // neither that state nor the tree may be reset here.
  if (reading_.append || inReadSubXML_ > 0) return TQXCustomXMLInterface::ParseXML();
  Restored reading(reading_, {});
  Clear();
  TQXCustomXMLInterface::ParseXML();
  // A tree just read counts as unmodified. Appended and embedded documents return above and leave
  // the flag alone.
  modified_ = false;
}

void TQXCustomXMLTree::ReadEncoding(std::string_view document) {
  // Append has already settled the encoding for both documents, and embedded XML shares that of
  // the document around it.
  if (!reading_.append && inReadSubXML_ == 0) TQXCustomXMLInterface::ReadEncoding(document);
}

// Copies by writing the source and reading the result, so the nodes come from this tree's own
// factory, and what the source's writing options leave out does not arrive.
void TQXCustomXMLTree::Assign(const TPersistent* source) {
  if (!source) return Clear();
  auto* tree = dynamic_cast<const TQXCustomXMLTree*>(source);
  if (!tree) return TQXCustomXMLInterface::Assign(source);
  // Writing needs the source's memory stream but leaves its document as it is.
  SetAsString(const_cast<TQXCustomXMLTree*>(tree)->AsString());
}

void TQXCustomXMLTree::Loaded() {
  TQXCustomXMLInterface::Loaded();
  wasLoaded_ = true;
  if (std::exchange(needDoLoaded_, false)) DoLoaded();
}

void TQXCustomXMLTree::DoLoaded() {
  if (wasLoaded_)
    TQXCustomXMLInterface::DoLoaded();
  else
    needDoLoaded_ = true;
}

// --- more documents for the same tree

void TQXCustomXMLTree::AppendFromFile(std::u16string_view fileName) {
  TFileStream file(fileName, FileMode::OpenRead);
  AppendFromStream(file);
}

void TQXCustomXMLTree::AppendFromStream(TStream& stream) {
  // Reads from the stream's position to its end; a position behind the end gives an empty document
  // instead of a huge size.
  std::string document(static_cast<size_t>(std::max<int64_t>(stream.Size() - stream.Position(), 0)), '\0');
  stream.ReadBuffer(document.data(), static_cast<int64_t>(document.size()));
  Append(std::move(document));
}

void TQXCustomXMLTree::AppendFromString(std::u16string_view document) {
  Append(ToSystem(document));
}

void TQXCustomXMLTree::Append(std::string document) {
  // A tree has one encoding. Where the two differ, UTF-8 can hold both.
  bool wasUTF8 = UTF8();
  std::string encoding = Encoding();
  TQXCustomXMLInterface::ReadEncoding(document);
  if (!wasUTF8 && UTF8()) {
    RecodeToUTF8(*Tree());
  } else if (!IsEmpty()) {
    // The tree keeps its encoding here, so the document is converted to match it. An empty tree
    // skips this branch and takes over the document's encoding.
    if (wasUTF8 && !UTF8()) document = ToUtf8(FromSystem(document));
    SetUTF8(wasUTF8);
    SetEncoding(encoding);
  }
  Restored reading(reading_, Reading{.append = true});
  SetAsString(document);
}

void TQXCustomXMLTree::RecodeToUTF8(TQXXMLOneLevel& node) {
  auto recode = [](const std::string& bytes) { return ToUtf8(FromSystem(bytes)); };
  node.name_ = recode(node.name_);
  // Content can be UTF-8 although its document is not, and must not be converted twice: under code
  // page 1252 the byte E4 becomes C3 A4, and a second pass would make four bytes of these two.
  if (!node.contentIsUTF8_) node.content_ = recode(node.content_);
  node.textAfter_ = recode(node.textAfter_);
  node.comment_ = recode(node.comment_);
  for (int i = 0; i < node.ParamCount(); ++i) node.params_->SetLine(i, recode(node.params_->Line(i)));
  for (const auto& child : node.children_) RecodeToUTF8(*child);
}

// Pairs elements of the appended document with old ones of the same name, in order and each once.
// If the parent has two elements a, the first two that are read get them and a third gets null, so
// DoStartTag makes a new node. The lists are filled backwards at the first visit, so that pop_back
// takes the earliest element.
TQXXMLOneLevel* TQXCustomXMLTree::TakeExisting(TQXXMLOneLevel& parent, std::string_view name) {
  auto [place, isFirstVisit] = reading_.existing.try_emplace(&parent);
  auto& elements = place->second;
  if (isFirstVisit)
    for (auto child = parent.children_.rbegin(); child != parent.children_.rend(); ++child)
      if (!(*child)->isText_ && !(*child)->IsCDATA())
        elements[FoldAscii((*child)->name_)].push_back(child->get());
  auto found = elements.find(FoldAscii(name));
  if (found == elements.end() || found->second.empty()) return nullptr;
  TQXXMLOneLevel* element = found->second.back();
  found->second.pop_back();
  return element;
}

// Gives the element a tag stack of its own with one made-up tag. The node is that tag's object, so
// ReadParent finds it as the parent of the top elements. The tag counts as a level in Depth(),
// hence the 1 taken off the node's depth.
void TQXCustomXMLTree::ReadInto(TQXXMLOneLevel& node, std::string_view document) {
  Restored tags(tags_, {});
  Restored reading(reading_, Reading{.depth = node.Depth() - 1});
  Restored nested(inReadSubXML_, inReadSubXML_ + 1);
  PushTag("@@@@" + node.Name());
  SetObjectStack(&node);
  SetAsString(document);
}

// --- what the reader finds

TQXXMLOneLevel* TQXCustomXMLTree::ReadParent() {
  auto* parent = static_cast<TQXXMLOneLevel*>(ObjectStack());
  return parent ? parent : Tree();
}

// Elements that lie deeper than the limit become siblings of the deepest ones, so that all who walk a tree
// level by level can do so.
TQXXMLOneLevel* TQXCustomXMLTree::ReadElementParent(bool isClosed) {
  TQXXMLOneLevel* parent = ReadParent();
  // An open tag is on the stack by now, a closed one is not. For c inside a and b, Depth() is 3 if
  // c is open and 2 if it is closed; both give 2.
  int openAbove = Depth() - (isClosed ? 0 : 1);
  return reading_.depth + openAbove >= kMaxXmlElements && parent->Parent() ? parent->Parent() : parent;
}

void TQXCustomXMLTree::DoStartTag(std::string_view tagName, std::unique_ptr<TQXXMLParams>& params,
                                  bool isClosed) {
  reading_.section = nullptr;
  ++readCount_;
  if (HTMLMode() && !isClosed && SameText(tagName, "STYLE")) reading_.inStyle = true;

  TQXXMLOneLevel* parent = ReadElementParent(isClosed);
  TQXXMLOneLevel* node = reading_.append ? TakeExisting(*parent, tagName) : nullptr;
  std::unique_ptr<TQXXMLOneLevel> added;
  if (node) {
    // DoText appends, so the old content has to go first. The children stay, to be merged in their
    // turn.
    node->content_.clear();
    node->contentIsUTF8_ = false;
    if (params) node->MergeParams(*params);
    params.reset();
  } else {
    added = NewNode(this);
    node = added.get();
    node->SetName(tagName);
    node->isClosed_ = isClosed;
    node->TakeParams(params);
  }
  node->comment_ += reading_.comment;
  reading_.comment.clear();
  node->readPos_ = readCount_;
  if (added) parent->Add(std::move(added));

  if (!isClosed) {
    reading_.current = node;
    SetObjectStack(node);
  } else if (!reading_.current) {
    // A CDATA section had ended the element's own text; what follows now stands behind a child.
    reading_.current = static_cast<TQXXMLOneLevel*>(ObjectStack());
  }
  node->AfterReadStep();
  TQXCustomXMLInterface::DoStartTag(tagName, params, isClosed);
}

void TQXCustomXMLTree::DoEndTag(std::string_view tagName) {
  if (HTMLMode() && SameText(tagName, "STYLE")) reading_.inStyle = false;
  reading_.current = static_cast<TQXXMLOneLevel*>(ObjectStack());
  // Outside all elements, DoText would otherwise add the text to the last section.
  if (!reading_.current) reading_.section = nullptr;
  TQXCustomXMLInterface::DoEndTag(tagName);
  if (reading_.current) reading_.current->AfterReadStep();
}

void TQXCustomXMLTree::AppendTextNode(TQXXMLOneLevel& parent, std::string_view text) {
  std::unique_ptr<TQXXMLOneLevel> node = NewNode(this);
  node->isText_ = true;
  node->content_ = text;
  node->contentIsUTF8_ = hasUTF8_;
  parent.Add(std::move(node));
}

// Where text goes depends on what came before it. In an ordinary element with x, a CDATA section
// and z, x becomes the content and z the section's textAfter_, because DoReadCDATA sets current to
// null. Behind a child element, text is dropped unless an option below keeps it.
void TQXCustomXMLTree::DoText(std::string_view text) {
  TQXXMLOneLevel* current = reading_.current;
  if (!current) {
    if (reading_.section) reading_.section->textAfter_ += text;
  } else if (current->IsTextElement()) {
    AppendTextNode(*current, text);
  } else if (current->children_.empty()) {
    current->content_ += text;
    current->contentIsUTF8_ |= hasUTF8_;
  } else if (allowTextOutsideOfTags_) {
    AppendTextNode(*current, text);
  } else if (allowHTMLStyleText_ && reading_.section) {
    // Reached when the section lies in a child that has ended: DoEndTag makes the parent current
    // but leaves section set.
    reading_.section->textAfter_ += text;
  }
}

void TQXCustomXMLTree::DoReadCDATA(std::string_view bytes) {
  std::unique_ptr<TQXXMLOneLevel> section = NewNode(this);
  section->name_ = "CDATA";
  section->modes_ = {qxIsCData};
  section->isClosed_ = true;
  section->content_ = bytes;
  reading_.section = ReadParent()->Add(std::move(section));
  reading_.current = nullptr;
  reading_.section->AfterReadStep();
}

void TQXCustomXMLTree::DoComment(std::string_view text) {
  if (reading_.inStyle) {
    // Old pages hide the style text from old browsers.
    StyleSheets().push_back({.Sheet = std::string(text), .Mode = qxcssEmbedInHTML});
  } else if (!skipComments_) {
    // The writer sets "<!-- " and "-->" around the whole text.
    if (!reading_.comment.empty()) reading_.comment += " -->\r\n <!-- ";
    reading_.comment += text;
  }
}

}  // namespace vexa
