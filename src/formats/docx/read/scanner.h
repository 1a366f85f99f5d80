// Splits the XML of one part into tags and texts, in one pass and without copies. The reader descends:
//
//   xml.ForChildren(paragraph, [&](const TQXDOCXHTMLTag& child) { ... });
//
// What the visitor does not read of a child is passed over. End tags only count; their names are not
// compared.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "formats/docx/vocabulary.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/restored.h"

namespace vexa {

// A start tag. It looks into the text of its part.
struct TQXDOCXHTMLTag {
  TQXDOCXItemType kind = qxdocx_UNDEFINED;  // only for the main namespace
  TQXDOCXPrefix prefix = qxdoc_prefix_undefined;
  bool closed = false;    // <x/>
  int depth = 0;          // 1 for the root
  std::string_view name;  // without its prefix
  std::string_view attributes;

  bool Is(TQXDOCXPrefix space, std::string_view localName) const {
    return prefix == space && name == localName;
  }

  // Attributes are found by their local name.
  std::optional<std::string_view> Raw(std::string_view attribute) const;
  std::string_view Word(std::string_view attribute = "val") const { return Raw(attribute).value_or(""); }
  std::u16string Text(std::string_view attribute = "val") const;  // with its references resolved
  std::optional<int64_t> Long(std::string_view attribute) const;  // the number that it starts with
  // These two are cut to what an attribute of the document can hold.
  std::optional<int> Number(std::string_view attribute = "val") const;
  std::optional<int> Twips(std::string_view attribute) const;
  // What one of our own attributes says more exactly than the format's. It does not count when it is more
  // than a step away, for then another program has changed the rounded value.
  int Exact(std::string_view attribute, int rounded, int step) const;
  bool IsTrue(std::string_view attribute) const;
  bool IsOn() const;  // a switch is on unless its value says otherwise
};

// "720" as it is; "36pt", "0.5in" and the like in twips.
std::optional<int> QXDOCXLength(std::string_view text);

class TQXDOCXReadState {
 public:
  explicit TQXDOCXReadState(std::string_view utf8);

  std::optional<TQXDOCXHTMLTag> Root();
  // Elements that lie deeper than the limit come as children of the last one above it, so that their text is
  // not lost.
  template <class Visit>
  void ForChildren(const TQXDOCXHTMLTag& parent, Visit visit) {
    if (parent.closed || parent.depth > kMaxDocxElements) return;
    for (TQXDOCXHTMLTag child; NextChild(parent.depth, child);) {
      if constexpr (std::is_same_v<decltype(visit(child)), bool>) {
        if (!visit(child)) return;
      } else {
        visit(child);
      }
    }
  }
  // Looks for an element that follows this one in the same parent. Reading still comes to it later.
  template <class Test>
  std::optional<TQXDOCXHTMLTag> FindBehind(const TQXDOCXHTMLTag& element, Test accepts) {
    return LookAhead([&]() -> std::optional<TQXDOCXHTMLTag> {
      // Elements that are nested too deeply come as siblings.
      for (TQXDOCXHTMLTag sibling; NextChild(std::min(element.depth - 1, kMaxDocxElements), sibling);)
        if (accepts(sibling)) return sibling;
      return std::nullopt;
    });
  }
  // Likewise, at any depth within this element.
  template <class Test>
  std::optional<TQXDOCXHTMLTag> FindWithin(const TQXDOCXHTMLTag& element, const Test& accepts) {
    return LookAhead([&] { return Search(element, accepts); });
  }
  // Reads on, and returns to this place. Only in there a visitor may return false, which ends its walk.
  template <class Look>
  auto LookAhead(Look look) {
    const Restored place(next_);
    const Restored depth(depth_);
    const Restored cutShort(cutShort_);
    return look();
  }
  // The text of the element that has just started; valid until the next call.
  std::u16string_view TextOf(const TQXDOCXHTMLTag& element);
  std::u16string Relation(const TQXDOCXHTMLTag& tag, std::string_view attribute) const;  // r:id, r:embed

  size_t Position() const { return next_; }
  bool CutShort() const { return cutShort_; }  // the text ended inside an element

 private:
  struct Prefix {
    std::string_view text;
    TQXDOCXPrefix space;
  };

  bool NextChild(int parentDepth, TQXDOCXHTMLTag& child);
  template <class Test>
  std::optional<TQXDOCXHTMLTag> Search(const TQXDOCXHTMLTag& parent, const Test& accepts) {
    std::optional<TQXDOCXHTMLTag> found;
    ForChildren(parent, [&](const TQXDOCXHTMLTag& tag) {
      found = accepts(tag) ? tag : Search(tag, accepts);
      return !found;
    });
    return found;
  }
  void SkipPast(std::string_view end);
  void SkipMarkup();
  size_t EndOfTag() const;
  void NameTag(std::string_view inside, TQXDOCXHTMLTag& tag);
  void NamespaceDeclared(std::string_view prefix, std::string_view name);
  TQXDOCXPrefix NamespaceOf(std::string_view prefix) const;

  std::string_view xml_;
  size_t next_ = 0;
  int depth_ = 0;  // of the open elements
  bool cutShort_ = false;
  std::vector<Prefix> prefixes_;
  std::u16string text_;
};

}  // namespace vexa
