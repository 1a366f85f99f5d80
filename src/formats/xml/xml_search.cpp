// Finds nodes by name, path, attribute and text.
#include "formats/xml/xml_tree.h"
#include "platform/text/unicode.h"

namespace vexa {

// Follows the first match at each level and does not turn back: if the first "a" has no "b", "a/b"
// gives nullptr even when a second "a" has one. Empty parts are skipped, so "/a//b" equals "a/b",
// and an empty path gives this node.
TQXXMLOneLevel* TQXXMLOneLevel::FindPath(std::string_view path) {
  TQXXMLOneLevel* node = this;
  while (node && !path.empty()) {
    std::string_view part = path.substr(0, path.find('/'));
    // Takes the slash away too. The last part has none, hence the limit: with "b" left, 2 would be
    // more than its size of 1.
    path.remove_prefix(std::min(part.size() + 1, path.size()));
    if (!part.empty()) node = node->Find(part);
  }
  return node;
}

TQXXMLOneLevel* TQXXMLOneLevel::Find(std::string_view name) const {
  for (const auto& child : children_)
    if (!child->isText_ && SameText(child->name_, name)) return child.get();
  return nullptr;
}

TQXXMLOneLevel* TQXXMLOneLevel::Find(std::string_view nameSpace, std::string_view name) const {
  return Find((std::string(nameSpace) += ':') += name);
}

TQXXMLOneLevel* TQXXMLOneLevel::Find(std::string_view lowerCaseName, std::string_view paramName,
                                     std::string_view paramValue) const {
  for (const auto& child : children_)
    if (child->NameEqual(lowerCaseName) && child->ParamvalueIs(paramName, paramValue)) return child.get();
  return nullptr;
}

// Searches below this node in document order: everything inside a child comes before the next
// child.
TQXXMLOneLevel* TQXXMLOneLevel::FindRecursive(std::string_view name) const {
  for (const auto& child : children_) {
    if (!child->isText_ && SameText(child->name_, name)) return child.get();
    if (TQXXMLOneLevel* found = child->FindRecursive(name)) return found;
  }
  return nullptr;
}

TQXXMLOneLevel* TQXXMLOneLevel::FindParamRecursive(std::string_view name, std::string_view paramName,
                                                   std::string_view paramValue) const {
  for (const auto& child : children_) {
    if (child->IsElementWith(name, paramName, paramValue)) return child.get();
    if (TQXXMLOneLevel* found = child->FindParamRecursive(name, paramName, paramValue)) return found;
  }
  return nullptr;
}

// Looks through the children of this node, then those of its parent, and so on up, so the nearest
// level wins. Ancestors are met as children of their own parents; the topmost node is not tested.
TQXXMLOneLevel* TQXXMLOneLevel::FindParamInherited(std::string_view name, std::string_view paramName,
                                                   std::string_view paramValue) const {
  for (const TQXXMLOneLevel* node = this; node; node = node->parent_)
    for (const auto& child : node->children_)
      if (child->IsElementWith(name, paramName, paramValue)) return child.get();
  return nullptr;
}

bool TQXXMLOneLevel::IsElementWith(std::string_view name, std::string_view paramName,
                                   std::string_view paramValue) const {
  return !isText_ && SameText(name_, name) && SameText(GetParamValue(paramName), paramValue);
}

bool TQXXMLOneLevel::HoldsText(const std::u16string& text, bool caseSensitive) const {
  auto holds = [&](const std::u16string& where) {
    // Just the searched text is folded here. Without case sensitivity the caller has to pass text
    // in lower case, as FindText does once for the whole search.
    return (caseSensitive ? where : ToLowerText(where)).find(text) != where.npos;
  };
  if (holds(DecodeContent())) return true;
  if (ParamCount() == 0) return false;
  TStringList params;
  // Whole lines are searched, so names count as well as values, and "id=7" can be found as it
  // stands.
  for (int i = 0; i < ParamCount(); ++i) params.Add(Decode(params_->Line(i)));
  return holds(params.CommaText());
}

TQXXMLOneLevel* TQXXMLOneLevel::FindText(std::u16string_view text, bool caseSensitive, bool recursive,
                                         std::vector<TQXXMLOneLevel*>* list) {
  if (!caseSensitive) return FindFolded(ToLowerText(text), false, recursive, list);
  return FindFolded(std::u16string(text), true, recursive, list);
}

TQXXMLOneLevel* TQXXMLOneLevel::FindFolded(const std::u16string& text, bool caseSensitive, bool recursive,
                                           std::vector<TQXXMLOneLevel*>* list) {
  TQXXMLOneLevel* first = nullptr;
  if (HoldsText(text, caseSensitive)) {
    if (list) list->push_back(this);
    first = this;
  }
  if (!recursive) return first;
  for (const auto& child : children_) {
    // Without a list the first match is enough and ends the search. With one, the walk goes on to
    // collect the rest, while the result remains the first match in document order.
    if (first && !list) return first;
    TQXXMLOneLevel* found = child->FindFolded(text, caseSensitive, true, list);
    if (!first) first = found;
  }
  return first;
}

}  // namespace vexa
