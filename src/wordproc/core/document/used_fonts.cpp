#include "wordproc/core/document/used_fonts.h"

#include <algorithm>
#include <limits>
#include <map>
#include <numeric>
#include <utility>

#include "platform/fonts/log_font.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

// Calls the visitor for each paragraph that holds text.
template <class Visit>
void ForTextParagraphs(TextPart part, Visit visit) {
  for (const TParagraph* paragraph = part.first; paragraph && paragraph != part.end;
       paragraph = paragraph->Next())
    if (IsTextParagraph(*paragraph)) visit(*paragraph);
}

class FontPairs {
 public:
  FontPairs(const TQXRTFProps& props, std::vector<FontCharsetList::Pair>& pairs)
      : props_(props), pairs_(pairs) {}

  int Add(int font, int charset) {
    const std::u16string& name = props_.GetFontName(font);
    const auto [place, added] =
        indexes_.try_emplace({FoldAscii(name), charset}, static_cast<int>(pairs_.size()));
    if (added) pairs_.push_back({name, charset});
    return place->second;
  }

 private:
  const TQXRTFProps& props_;
  std::vector<FontCharsetList::Pair>& pairs_;
  std::map<std::pair<std::u16string, int>, int> indexes_;
};

// By font: the character sets that paragraphs and styles name it with, in the order in which they do.
std::vector<std::vector<int>> CharsetsOfStyles(const TQXRTFProps& props, uint32_t document,
                                               std::span<const TextPart> parts, bool withStyleSheets) {
  std::vector<std::vector<int>> charsets(props.FontMaxAnz());
  const auto note = [&](const TQXTextStyle& style) {
    const int font = style.AGetDef(attr::CharFont, -1);
    if (font < 0 || font >= props.FontMaxAnz()) return;
    const int charset = std::max(style.AGetDef(attr::CharCharset, kDefaultCharset), 0);
    if (std::ranges::find(charsets[font], charset) == charsets[font].end()) charsets[font].push_back(charset);
  };
  for (const TextPart& part : parts) ForTextParagraphs(part, note);
  if (!withStyleSheets) return charsets;
  const auto noteSheet = [&](const TQXRTFStyleCollection& styles) {
    for (int i = 0; i < styles.Count(); ++i)
      if (!styles.IsOfOthers(*styles.Items(i), document)) note(styles.Items(i)->TextStyle());
  };
  noteSheet(props.ParStyles());
  noteSheet(props.NumberStyles());
  return charsets;
}

// The table of looks, which all documents have in common, also names those of older texts.
std::vector<bool> FontsNamedIn(std::span<const TextPart> parts, const TQXAttrCache& looks, int fontCount) {
  std::vector<bool> named(fontCount);
  const auto note = [&](std::optional<int> font) {
    if (font && *font >= 0 && *font < fontCount) named[*font] = true;
  };
  uint32_t last = 0;
  const auto noteLook = [&](uint32_t word) {
    if (CharAttrIndex(word) != std::exchange(last, CharAttrIndex(word)))
      note(looks.GetCharAttr(word).Get(attr::CharFont));
  };
  for (const TextPart& part : parts) {
    for (const TParagraph* par = part.first; par && par != part.end; par = par->Next()) {
      note(par->AGet(attr::CharFont));
      noteLook(par->LoadedCharAttr());
      std::ranges::for_each(par->CharAttr(), noteLook);
    }
  }
  return named;
}

}  // namespace

void TQXAttrCache::GetFontFavorites(TQXRTFDataCollectionBase* document, TStringList& names,
                                    int maxCount) const {
  if (!document || !props_) return;
  std::vector<int64_t> uses(props_->FontMaxAnz());
  const auto count = [&](std::optional<int> font, int64_t weight) {
    if (font && *font < std::ssize(uses)) uses[*font] += weight;
  };
  for (const auto& block : document->Blocks()) {
    if (block->Kind() != qxIsBody && block->Kind() != qxIsHeader && block->Kind() != qxIsFooter) continue;
    ForTextParagraphs({block->_FirstPar(), nullptr}, [&](const TParagraph& paragraph) {
      for (uint32_t word : paragraph.CharAttr()) count(GetCharAttr(word).Get(attr::CharFont), 1);
    });
  }
  count(document->DefaultAttr()->GetFont(), std::numeric_limits<int32_t>::max());
  count(document->ANSITextAttr()->GetFont(), std::numeric_limits<int32_t>::max());

  std::vector<int> fonts(uses.size());
  std::iota(fonts.begin(), fonts.end(), 0);
  std::ranges::stable_sort(fonts, std::greater(), [&](int font) { return uses[font]; });
  for (int font : fonts)
    if (uses[font] > 0 && maxCount-- > 0) names.Add(props_->GetFontName(font));
}

FontCharsetList TQXAttrCache::GetFontCharsetList(TQXRTFDataCollectionBase& document,
                                                 TQXGetFontCharsetList ignore) const {
  std::vector<TextPart> parts;
  for (const auto& block : document.Blocks()) parts.push_back({block->_FirstPar(), nullptr});
  return FontsOf(document, *this, parts, ignore);
}

FontCharsetList FontsOf(TQXRTFDataCollectionBase& document, const TQXAttrCache& looks,
                        std::span<const TextPart> parts, TQXGetFontCharsetList ignore) {
  TQXRTFProps& props = *document.RTFProps();
  const TQXOwnedCharAttrInterface& plain = *document.ANSITextAttr();
  const int defaultFont =
      std::max(plain.GetFont() ? *plain.GetFont() : props.AddFontName(QXDefaultFontName()), 0);
  const int defaultCharset =
      plain.GetFont() ? plain.GetFontCharset().value_or(kDefaultCharset) : int{kDefaultCharset};

  FontCharsetList list;
  list.pairOfAttr.assign(looks.CharAttrCount(), -1);
  FontPairs pairs(props, list.pairs);
  pairs.Add(defaultFont, defaultCharset);
  if (ignore.Has(qxgfignore_Charset)) {
    for (int font = 0; font < props.FontMaxAnz(); ++font) pairs.Add(font, defaultCharset);
    return list;
  }
  const auto charsets =
      CharsetsOfStyles(props, document.DocumentBit(), parts, !ignore.Has(qxgfignore_Styles));
  std::vector<bool> named = FontsNamedIn(parts, looks, props.FontMaxAnz());
  for (size_t font = 0; font < named.size(); ++font)
    named[font] = named[font] || static_cast<int>(font) == defaultFont || !charsets[font].empty();
  for (int index = 1; index < looks.CharAttrCount(); ++index) {
    const auto font = looks.GetCharAttr(index).Get(attr::CharFont);
    if (!font) continue;
    const int charset = looks.GetCharAttr(index).GetDef(attr::CharCharset, kDefaultCharset);
    if (*font == defaultFont && charset == kDefaultCharset)
      list.pairOfAttr[index] = 0;
    else if (*font >= 0 && *font < std::ssize(named) && named[*font])
      list.pairOfAttr[index] = pairs.Add(*font, charset);
  }
  for (int font = 0; font < std::ssize(charsets); ++font)
    for (int charset : charsets[font]) pairs.Add(font, charset);
  return list;
}

}  // namespace vexa
