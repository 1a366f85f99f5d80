// Reading a paragraph's text, and searching in it.
#include <algorithm>
#include <ranges>

#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/tables/cell_text.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

struct StyleTag {
  TOneWrtStyle style;
  std::u16string_view name;
};
// From the outside in.
constexpr StyleTag kStyleTags[] = {{afsSuper, u"sup"},   {afsSub, u"sub"},  {afsStrikeOut, u"s"},
                                   {afsUnderline, u"u"}, {afsItalic, u"i"}, {afsBold, u"b"}};

WrtStyle TaggedStyles(WrtStyle styles) {
  if (styles.Has(afsSuper)) styles.Remove(afsSub);
  return styles & WrtStyle{afsBold, afsItalic, afsUnderline, afsStrikeOut, afsSuper, afsSub};
}

void ChangeStyleTags(std::u16string& html, WrtStyle from, WrtStyle to) {
  if (from == to) return;
  for (const StyleTag& tag : kStyleTags | std::views::reverse)
    if (from.Has(tag.style)) html.append(u"</").append(tag.name).append(u">");
  for (const StyleTag& tag : kStyleTags)
    if (to.Has(tag.style)) html.append(u"<").append(tag.name).append(u">");
}

void AppendEscaped(std::u16string& html, char16_t c) {
  switch (c) {
    case u'&': html += u"&amp;"; break;
    case u'<': html += u"&lt;"; break;
    case u'>': html += u"&gt;"; break;
    default: html += c;
  }
}

void AppendLinkTag(std::u16string& html, const TQXTextObj& link) {
  if (link.Has(qxobjIsOpening)) {
    html += u"<a href=\"";
    for (const char16_t c : link.Source()) c == u'"' ? void(html += u"&quot;") : AppendEscaped(html, c);
    html += u"\">";
  } else if (link.Has(qxobjIsClosing)) {
    html += u"</a>";
  }
}

std::u16string_view WithoutLeadingSpace(std::u16string_view text) {
  while (!text.empty() && (text.front() <= u' ' || text.front() == u'\u00A0')) text.remove_prefix(1);
  return text;
}

}  // namespace

std::u16string TParagraph::Text() const {
  std::u16string text = text_;
  std::erase_if(text, [](char16_t c) { return c < kFirstTextChar; });
  return text;
}

std::string TParagraph::ANSIText() const {
  std::string text;
  for (const char16_t c : text_)
    if ((c & 0xFF) >= kFirstTextChar) text += static_cast<char>(c);
  return text;
}

uint8_t TParagraph::GetANSIChar(int pos) const {
  return pos == CharCount() ? '\r' : static_cast<uint8_t>(std::min<char16_t>(CharItem(pos), UINT8_MAX));
}

std::u16string TParagraph::GetText(const GetTextOptions& options) const {
  std::u16string text;
  if (options.numberText) {
    for (const char16_t c : GetNumberText().text)
      options.simpleHTML ? AppendEscaped(text, c) : text.push_back(c);
    if (!text.empty()) text += u' ';
  }
  if (!objects_ && !options.simpleHTML) return text + text_;
  WrtStyle open;
  for (int pos = 0; pos < CharCount(); ++pos) {
    if (options.simpleHTML) {
      const WrtStyle styles = TaggedStyles(RecordOf(*this, CharAttr(pos)).StylesOn());
      ChangeStyleTags(text, std::exchange(open, styles), styles);
    }
    const TQXTextObj* object = GetObjectRef(pos);
    if (!object)
      options.simpleHTML ? AppendEscaped(text, text_[pos]) : text.push_back(text_[pos]);
    else if (options.simpleHTML && object->ObjType() == qxobjHyperlink)
      AppendLinkTag(text, *object);
    else if (options.objectSymbol)
      text += u"<img/>";
  }
  ChangeStyleTags(text, open, {});
  return text;
}

std::u16string TParagraph::GetAllText(const GetTextOptions& options) const {
  std::u16string all;
  bool breakDue = false;
  ForSubtree(*this, [&](const TParagraph& par) {
    if (breakDue) all += u"\r\n";
    const std::u16string own = par.GetText(options);
    all += own;
    breakDue = !par.HasChildren() || (par.type_ == qxIsSTDPar && !OnlyHoldsParagraphs(par)) || !own.empty();
  });
  return all;
}

std::u16string TParagraph::GetTextOfChildren(const GetTextOptions& options, bool grandchildren) const {
  std::u16string text;
  for (const TParagraph* child = ChildPar(); child; child = child->next_) {
    text += grandchildren ? child->GetTextOfChildren(options) : child->GetText(options);
    if (options.simpleHTML && child->next_) text += u"<br/>";
  }
  return text;
}

std::u16string TParagraph::GetSubText(int pos, int length, bool excludeObjCodes) const {
  if (!InText(pos) || length < 1) return {};
  std::u16string text = text_.substr(pos, length);
  if (excludeObjCodes) std::erase_if(text, [](char16_t c) { return c <= kClosingObjectChar; });
  return text;
}

std::u16string TParagraph::GetLineText(int line) const {
  return HasLine(line) ? GetSubText(lines_[line].charStart, lines_[line].charPLen) : std::u16string();
}

std::string TParagraph::GetMultibyteText(int codePage) const {
  return EncodeText(text_, codePage);
}

// ---- Searching

int TParagraph::PosOf(std::u16string_view text, bool caseSensitive) const {
  if (text.empty()) return -1;
  const size_t found = caseSensitive ? Text().find(text) : FoldAscii(Text()).find(FoldAscii(text));
  return found == text.npos ? -1 : static_cast<int>(found);
}

bool TParagraph::HasText(std::u16string_view text, bool alsoChildren, bool caseSensitive) const {
  const auto has = [&](const TParagraph& par) { return par.PosOf(text, caseSensitive) >= 0; };
  return alsoChildren ? AnyInSubtree(*this, has) : has(*this);
}

bool TParagraph::StartWith(std::u16string_view text, bool caseSensitive) const {
  const std::u16string own = Text();
  const std::u16string_view start = WithoutLeadingSpace(own);
  return caseSensitive ? start.starts_with(text) : StartsWithText(start, text);
}

bool TParagraph::StartWithW(std::u16string_view text) const {
  return WithoutLeadingSpace(text_).starts_with(text);
}

int TParagraph::QuickFind(std::u16string_view pattern, bool asLowercase, int startPos) const {
  startPos = std::max(startPos, 0);
  if (pattern.empty() || !InText(startPos)) return -1;
  const auto found = std::search(
      text_.begin() + startPos, text_.end(), pattern.begin(), pattern.end(),
      [&](char16_t c, char16_t wanted) { return (asLowercase ? ToLowerLetter(c) : c) == wanted; });
  return found == text_.end() ? -1 : static_cast<int>(found - text_.begin());
}

std::optional<TextMatch> TParagraph::QuickFind(std::u16string_view pattern, bool asLowercase, int startPos,
                                               char16_t wildChar) const {
  const size_t wild = wildChar ? pattern.rfind(wildChar) : pattern.npos;
  const std::u16string_view head = pattern.substr(0, wild);
  const int start = QuickFind(head, asLowercase, startPos);
  if (start < 0) return std::nullopt;
  int end = start + static_cast<int>(head.size());
  if (wild != pattern.npos) {
    const std::u16string_view tail = pattern.substr(wild + 1);
    end = QuickFind(tail, asLowercase, end);
    if (end < 0) return std::nullopt;
    end += static_cast<int>(tail.size());
  }
  return TextMatch{start, end - start};
}

bool TParagraph::HasTextW(std::u16string_view text, bool alsoChildren, bool ignoreCase) const {
  const std::u16string pattern = ignoreCase ? ToLowerText(text) : std::u16string(text);
  const auto has = [&](const TParagraph& par) {
    if (!par.HasObjects()) return par.QuickFind(pattern, ignoreCase) >= 0;
    std::u16string own(par.CharItem());
    std::erase_if(own, [](char16_t c) { return c <= kClosingObjectChar; });
    return (ignoreCase ? ToLowerText(own) : own).find(pattern) != own.npos;
  };
  return alsoChildren ? AnyInSubtree(*this, has) : has(*this);
}

}  // namespace vexa
