/*
 * Turns CSS text into rules, declarations and values, and writes them back as text. A sheet first
 * loses its at-rules, then QXCSS::ParseCSSTable cuts it up and calls back once for each selector
 * or comment, and each call adds a TQXCSSParserStyle. A rule splits its body into declarations,
 * and a declaration splits its values into atoms. MakeAbsolute is a step of its own for after the
 * reading: it overwrites relative sizes in the atoms, and needs font sizes that only the caller
 * knows.
 */
#include "formats/css/css_parser.h"

#include <algorithm>
#include <stdexcept>
#include <unordered_map>
#include <utility>

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/units.h"

namespace vexa {
namespace {

constexpr size_t kNowhere = std::u16string_view::npos;

// The factor applies to kMediumFontSize, or to the size of the text around if ofTextAround is set:
// "x-large" is 1.5 * 12 = 18 points anywhere, while "smaller" within text of 10 points is 8.3.
struct FontSize {
  std::u16string_view word;
  double factor;
  bool ofTextAround = false;
};
constexpr FontSize kFontSizes[] = {{u"xx-small", 0.6}, {u"x-small", 0.75},       {u"small", 0.8125},
                                   {u"medium", 1},     {u"large", 1.125},        {u"x-large", 1.5},
                                   {u"xx-large", 2},   {u"smaller", 0.83, true}, {u"larger", 1.2, true}};

bool IsQuote(char16_t c) {
  return c == u'"' || c == u'\'';
}

// Each of these is given the start of something, and returns the position behind it.
size_t BehindQuoted(std::u16string_view text, size_t at) {
  // A quote written twice belongs to the text, so 'it''s' is one piece. An open quote ends before
  // the line feed, so that it cannot swallow the lines that follow.
  const char16_t quote = text[at];
  for (++at; at < text.size() && text[at] != u'\n'; at += text[at] == u'\\' ? 2 : 1) {
    if (text[at] != quote) continue;
    if (++at == text.size() || text[at] != quote) break;
  }
  // A backslash as the last character makes the loop step two places, one past the end.
  return std::min(at, text.size());
}

size_t BehindComment(std::u16string_view text, size_t at) {
  // The search begins behind both opening characters, so that their asterisk cannot serve for the
  // closing sign too. A comment that is never closed reaches to the end.
  const size_t end = text.find(u"*/", at + 2);
  return end == kNowhere ? text.size() : end + 2;
}

// Expects an opening bracket at the start. Quoted texts are stepped over whole, so a bracket
// within them does not count; without a closing bracket the piece reaches to the end.
size_t BehindBrackets(std::u16string_view text, size_t at) {
  for (int depth = 0; at < text.size();) {
    const char16_t c = text[at];
    at = IsQuote(c) ? BehindQuoted(text, at) : at + 1;
    depth += (c == u'(') - (c == u')');
    if (depth == 0) break;
  }
  return at;
}

// A character, or all of a quoted text or of what stands in brackets.
size_t BehindPiece(std::u16string_view text, size_t at) {
  return IsQuote(text[at]) ? BehindQuoted(text, at) : text[at] == u'(' ? BehindBrackets(text, at) : at + 1;
}

bool IsAtComment(std::u16string_view text, size_t at) {
  return text.substr(at).starts_with(u"/*");
}

TQXCSSName PropertyOfName(std::u16string_view name) {
  // Built on the first call and never freed. The keys are views of the constant table, so they
  // stay valid as long as the map.
  static const auto& kByName = *[] {
    auto* map = new std::unordered_map<std::u16string_view, TQXCSSName>;
    for (size_t id = 1; id < std::size(QXCSSPropertyNames); ++id)
      (*map)[QXCSSPropertyNames[id]] = static_cast<TQXCSSName>(id);
    return map;
  }();
  const auto found = kByName.find(FoldAscii(name));
  return found == kByName.end() ? qxcss_custom_defined : found->second;
}

// Must run before a rule is split at its semicolons, since the entity ends in one:
// font-family:&quot;Arial&quot; would break apart, but as font-family:'Arial' it stays whole.
std::u16string WithApostrophes(std::u16string_view text) {
  constexpr std::u16string_view kEntity = u"&quot;";
  std::u16string plain;
  for (size_t at; (at = text.find(kEntity)) != kNowhere; text.remove_prefix(at + kEntity.size()))
    plain.append(text.substr(0, at)) += u'\'';
  return plain.append(text);
}

bool IsForPrint(std::u16string_view atRule) {
  constexpr std::u16string_view kMedia = u"@media";
  if (!StartsWithText(atRule, kMedia)) return false;
  // Each round takes the part before the next comma and leaves the rest in value. "@media screen,
  // print" passes by its second part; "@media print and (color)" does not, as the whole part has
  // to match.
  for (NameValue<char16_t> list{{}, atRule.substr(kMedia.size()), true}; list.hasValue;) {
    list = SplitNameValue(list.value, u',');
    for (std::u16string_view medium : {u"print", u"only print", u"all"})
      if (SameText(Trim(list.name), medium)) return true;
  }
  return false;
}

// Nor the rules within rules, which are for a part of their elements only. Where a brace is missing, all that
// follows would be within one, and they are kept.
std::u16string WithoutAtRules(std::u16string_view sheet, bool dropsInnerRules = true) {
  std::u16string kept;
  size_t lastEnd = 0;               // in the kept text, of a declaration or selector
  int depth = 0, droppedDepth = 0;  // braces of kept rules, and of a dropped one
  bool hasInnerRules = false;       // the rule that is open
  for (size_t at = 0, end; at < sheet.size(); at = end) {
    const char16_t c = sheet[at];
    // Comments and quoted texts are taken in one step, so that braces within them do not count.
    end = IsAtComment(sheet, at) ? BehindComment(sheet, at) : IsQuote(c) ? BehindQuoted(sheet, at) : at + 1;
    if (droppedDepth > 0) {
      droppedDepth += (c == u'{') - (c == u'}');
    } else if (c == u'@' && depth == 0) {
      while (end < sheet.size() && sheet[end] != u';' && sheet[end] != u'{') end = BehindPiece(sheet, end);
      // The text from the @ up to its semicolon or brace is never copied. "@import" is gone with
      // that; "@font-face" also sets droppedDepth to 1, which drops its block; after "@media
      // print" the rules inside are copied as if they stood outside.
      const std::u16string_view rule = sheet.substr(at, end - at);
      droppedDepth = end < sheet.size() && sheet[end] == u'{' && !IsForPrint(rule);
      ++end;
    } else if (c == u'{' && depth > 0 && dropsInnerRules) {
      // The selector of the inner rule has been copied already and is cut off again: "a{color:red;
      // b" goes back to "a{color:red;" before the block of b is dropped.
      kept.resize(lastEnd);
      droppedDepth = 1;
      hasInnerRules = true;
    } else if (c != u'}' || depth > 0) {
      // A closing brace at depth 0, such as the one that ends "@media print", does not get here
      // and is left out.
      depth += (c == u'{') - (c == u'}');
      kept += sheet.substr(at, end - at);
      if (c == u'{' || c == u';' || c == u'}') lastEnd = kept.size();
      hasInnerRules &= depth > 0;
    }
  }
  // The sheet ended within a rule that had lost inner rules, so a brace is missing. The second
  // pass drops no inner rules, leaves hasInnerRules false and therefore cannot call itself again.
  return hasInnerRules && depth > 0 ? WithoutAtRules(sheet, false) : kept;
}

}  // namespace

// ---- Declarations

void TQXCSSParserStyleElement::SetName(std::u16string_view name) {
  name_ = Trim(name);
  // Only the first dot is replaced: "border.left" is found as border-left.
  if (const size_t dot = name_.find(u'.'); dot != kNowhere) name_[dot] = u'-';
  css_ = PropertyOfName(name_);
}

void TQXCSSParserStyleElement::SetAsString(std::u16string_view css) {
  atoms_.clear();
  if (typ_ != qxCSStyle) {
    commentText_ = css;
    return;
  }
  const auto [name, values, hasColon] = SplitNameValue(css, u':');
  if (!hasColon) return;
  SetName(name);
  // A value ends at a blank, a comma or "!", but not within brackets or quotes, which BehindPiece
  // takes whole. So "rgb(1, 2, 3)" is one atom, and "Arial, 'Times New Roman'" gives two, the
  // second with afterComma set.
  const auto endsValue = [](char16_t c) { return IsBlank(c) || c == u',' || c == u'!'; };
  bool afterComma = false;
  size_t at = 0;
  while (at < values.size() && values[at] != u'!') {
    if (endsValue(values[at]) || values[at] == u':') {
      afterComma |= values[at++] == u',';
      continue;
    }
    size_t end = BehindPiece(values, at);
    // A quoted text is an atom by itself, even if more follows without a blank.
    while (!IsQuote(values[at]) && end < values.size() && !endsValue(values[end]))
      end = BehindPiece(values, end);
    atoms_.emplace_back(values.substr(at, end - at)).afterComma = std::exchange(afterComma, false);
    at = end;
  }
  isImportant_ = at < values.size() && SameText(Trim(values.substr(at + 1)), u"important");
}

std::u16string TQXCSSParserStyleElement::AsString() const {
  if (typ_ != qxCSStyle) return commentText_;
  std::u16string text(Name());
  if (!text.empty()) text += u':';
  // The comma goes in front of the atom that it preceded in the source, and each value is followed
  // by a blank: "font-family:Arial ,Times ".
  for (const TQXCSSParserAtom& atom : atoms_) text += (atom.afterComma ? u"," : u"") + atom.AsString() + u' ';
  return text;
}

std::u16string TQXCSSParserStyleElement::ValuesText(bool withName) const {
  if (typ_ != qxCSStyle) return commentText_;
  std::u16string text(withName ? Name() : u"");
  if (!text.empty()) text += u':';
  for (const TQXCSSParserAtom& atom : atoms_) text += (&atom == &atoms_[0] ? u"" : u",") + atom.AsString();
  return text;
}

std::u16string TQXCSSParserStyleElement::GetStringValue(std::u16string_view defaultValue) const {
  return !atoms_.empty() && atoms_[0].IsText() ? atoms_[0].sValue : std::u16string(defaultValue);
}

int TQXCSSParserStyleElement::GetTwipValue(int atomNr, int defaultValue,
                                           TQXCSSParserAtomType preferredType) const {
  if (atomNr < 0 || atomNr >= AtomCount()) return defaultValue;
  const TQXCSSParserAtom& atom = atoms_[atomNr];
  return atom.IsLength() || atom.IsNumber() ? atom.GetTwips(preferredType) : defaultValue;
}

Colour TQXCSSParserStyleElement::GetColorValue(Colour defaultValue) const {
  const Colour colour = atoms_.empty() ? kNoColour : atoms_[0].AsColor();
  return colour == kNoColour ? defaultValue : colour;
}

bool TQXCSSParserStyleElement::HasValue(std::u16string_view word) const {
  return std::ranges::any_of(atoms_, [word](const TQXCSSParserAtom& atom) { return atom.Is(word); });
}

TQXCSSParserStyleElement TQXCSSParserStyleElement::WithOnly(int atomNr) const {
  // The copy keeps name and importance. It lets one value out of several be read by the methods
  // that look at the first atom only. An index out of range throws.
  TQXCSSParserStyleElement single = *this;
  single.atoms_ = {atoms_.at(atomNr)};
  return single;
}

void TQXCSSParserStyleElement::MakeAbsolute(const CSSFontSizes& sizes) {
  const bool ofFont = css_ == qxcss_font || css_ == qxcss_font_size;
  const bool ofBorder = css_ >= qxcss_border && css_ <= qxcss_border_width;
  for (TQXCSSParserAtom& atom : atoms_) {
    const bool percent = atom.Typ == qx_PHValue;
    // This has to come before the general case of "em", which would make a fixed size of it. The
    // result is a multiple of the usual line height: 150% becomes 1.5 / kUsualLineHeight.
    if (css_ == qxcss_line_height && (atom.Typ == qx_emValue || percent || atom.IsNumber())) {
      atom.fValue /= (percent ? 100 : 1) * kUsualLineHeight;
      atom.Typ = qx_FValue;  // it grows with the text
    } else if (atom.Typ == qx_emValue || atom.Typ == qx_remValue) {
      // A font size cannot be measured by itself, so there "em" means the text around; all other
      // properties use the element's own size.
      atom.fValue *= atom.Typ == qx_remValue ? sizes.root : ofFont ? sizes.around : sizes.own;
      atom.Typ = qx_ptValue;
    } else if (ofFont && percent) {
      atom.fValue *= sizes.around / 100;
      atom.Typ = qx_ptValue;
    } else if (const auto size = std::ranges::find_if(
                   kFontSizes, [&](const FontSize& each) { return ofFont && atom.Is(each.word); });
               size != std::end(kFontSizes)) {
      atom.fValue = size->factor * (size->ofTextAround ? sizes.around : kMediumFontSize);
      atom.Typ = qx_ptValue;
    } else if (ofBorder && (atom.Is(u"thin") || atom.Is(u"medium") || atom.Is(u"thick"))) {
      // Tested for borders only, as "medium" is a font size as well.
      atom.fValue = atom.Is(u"thin") ? 1 : atom.Is(u"medium") ? 3 : 5;
      atom.Typ = qx_pxValue;
    }
  }
}

// ---- Rules

void TQXCSSParserStyle::MakeAbsolute(CSSFontSizes sizes) {
  // Font sizes go first, wherever they stand in the rule, because the other declarations are
  // measured by the result: "margin: 2em; font-size: 20pt" gives a margin of 40 points.
  for (TQXCSSParserStyleElement& d : elements_) {
    if (d.CSS() != qxcss_font && d.CSS() != qxcss_font_size) continue;
    d.MakeAbsolute(sizes);
    for (const TQXCSSParserAtom& atom : d.Atoms())
      if (atom.IsLength() && atom.fValue > 0) sizes.own = atom.AsTwips() / double{kTwipsPerPoint};
  }
  // This reaches the font declarations a second time, but their relative values are points by now
  // and stay as they are.
  for (TQXCSSParserStyleElement& d : elements_) d.MakeAbsolute(sizes);
}

void TQXCSSParserStyle::SetAsString(std::u16string_view declarations) {
  elements_.clear();
  allOK_ = true;
  // The whole text may come within quotes, even several pairs of them.
  while (declarations.size() > 1 && IsQuote(declarations[0]) && declarations.back() == declarations[0])
    declarations = declarations.substr(1, declarations.size() - 2);
  const std::u16string storage = WithApostrophes(declarations);
  const std::u16string_view text = storage;

  std::u16string declaration;
  int colons = 0;
  const auto finish = [&] {
    // Text without a colon is no declaration and is dropped. Two colons mean that a ";" is
    // missing, as in "color: red margin: 0"; this stays one declaration, but AllOK() turns false.
    // Colons within quotes or brackets are not counted.
    if (colons > 0) elements_.emplace_back().SetAsString(declaration);
    allOK_ = allOK_ && colons < 2;
    declaration.clear();
    colons = 0;
  };
  for (size_t at = 0, end; at < text.size(); at = end) {
    const char16_t c = text[at];
    const bool comment = IsAtComment(text, at);
    end = comment ? BehindComment(text, at) : BehindPiece(text, at);
    if (comment) {
      // A comment between declarations becomes an element of its own; one inside a declaration is
      // dropped.
      if (declaration.empty()) elements_.emplace_back(qxCommentA).SetAsString(text.substr(at, end - at));
    } else if (c == u';' || c == u'}') {
      finish();
    } else if (!declaration.empty() || !IsBlank(c)) {
      // A lone quote at the very end is its own last character, hence the test of the length.
      if (IsQuote(c) && (end == at + 1 || text[end - 1] != c)) allOK_ = false;
      colons += c == u':';
      declaration += text.substr(at, end - at);
    }
  }
  finish();
}

std::u16string TQXCSSParserStyle::AsString() const {
  if (IsComment) return Text;
  // The parts come in a fixed order, whatever the source had: "p#a.b" is written as "p.b#a".
  std::u16string text =
      selector.aNameSpace.empty() ? selector.aClass : selector.aNameSpace + u':' + selector.aClass;
  if (!selector.aName.empty()) text += u'.' + selector.aName;
  if (!selector.aID.empty()) text += u'#' + selector.aID;
  text += u" {";
  for (const auto& element : elements_) text += (&element == &elements_[0] ? u"" : u";") + element.AsString();
  return text + u'}';
}

TQXCSSParserStyleElement* TQXCSSParserStyle::GetElement(std::u16string_view name) {
  for (auto& element : elements_)
    if (SameText(element.Name(), name)) return &element;
  elements_.emplace_back().SetName(name);
  return &elements_.back();
}

TQXCSSParserStyleElement* TQXCSSParserStyle::GetProperty(TQXCSSName property, bool add) {
  // Comments also have the number qxcss_custom_defined, so a search for it can return one.
  const auto found = std::ranges::find(elements_, property, &TQXCSSParserStyleElement::CSS);
  return found != elements_.end() ? &*found : add ? GetElement(QXCSSPropertyNames[property]) : nullptr;
}

void TQXCSSParserStyle::DeleteElement(std::u16string_view name) {
  const auto found =
      std::ranges::find_if(elements_, [name](const auto& element) { return SameText(element.Name(), name); });
  if (found != elements_.end()) elements_.erase(found);
}

void TQXCSSParserStyle::Delete(int index) {
  if (index < 0 || index >= ElementCount()) throw std::out_of_range("List index out of bounds");
  elements_.erase(elements_.begin() + index);
}

void TQXCSSParserStyle::KeepImportant() {
  // Comments go as well, since they are never important.
  std::erase_if(elements_, [](const TQXCSSParserStyleElement& each) { return !each.IsImportant(); });
}

bool TQXCSSParserStyle::HasValue(std::u16string_view nameStart,
                                 std::initializer_list<std::u16string_view> words) const {
  return std::ranges::any_of(elements_, [&](const auto& element) {
    // "border" as the start of the name also covers "border-left-style".
    return StartsWithText(element.Name(), nameStart) &&
           std::ranges::any_of(words, [&](std::u16string_view word) { return element.HasValue(word); });
  });
}

// ---- Sheets

void TQXCSSParser::SetAsString(std::u16string_view sheet) {
  Clear();
  const auto add = [&](std::u16string_view name, std::u16string_view definition, bool isComment) {
    AddStyleDefinition(name, definition, isComment);
  };
  // AddEmptyStyles is read here, so it must be set before the sheet.
  QXCSS::ParseCSSTable(WithoutAtRules(sheet), nullptr, add, AddEmptyStyles);
}

void TQXCSSParser::AddStyleDefinition(std::u16string_view name, std::u16string_view definition,
                                      bool isComment) {
  TQXCSSParserStyle& style = styles_.emplace_back();
  style.IsComment = isComment;
  if (isComment) {
    style.Text = definition;
    return;
  }
  style.selector = QXCSS::ParseName(name);
  // With several parts the escapes stay, or an escaped dot would look like the start of a class.
  style.Name = style.selector.isSingle ? WithoutCssEscapes(Trim(name)) : Trim(name);
  style.SetAsString(definition);
}

std::u16string TQXCSSParser::AsString() const {
  std::u16string text;
  for (const TQXCSSParserStyle& style : styles_) text += style.AsString() + u"\r\n";
  return text;
}

TQXCSSParserStyle& TQXCSSParser::GetStyle(const QXCSSSelector& selector) {
  for (TQXCSSParserStyle& style : styles_) {
    const QXCSSSelector& own = style.selector;
    if (!style.IsComment && SameText(own.aNameSpace, selector.aNameSpace) &&
        SameText(own.aClass, selector.aClass) && SameText(own.aName, selector.aName) &&
        SameText(own.aID, selector.aID))
      return style;
  }
  // The new rule has a selector but no Name. References to other rules stay valid, as a deque does
  // not move its items when it grows at the end.
  styles_.emplace_back().selector = selector;
  return styles_.back();
}

}  // namespace vexa
