// Reads CSS into a small tree. Nothing is ever refused: what makes no sense is kept without a meaning.
//
//   sheet        TQXCSSParser               rules and comments
//   rule         TQXCSSParserStyle          selector { declaration; declaration }
//   declaration  TQXCSSParserStyleElement   property: value value, value
//
// A list of selectors makes one rule for each.
//
// "!important" is not written again. All at-rules are dropped; only what stands in "@media print" or
// "@media all" counts.
#pragma once

#include <deque>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "formats/css/css_names.h"
#include "formats/css/css_scanner.h"
#include "formats/css/css_value.h"

namespace vexa {

enum TQXCSSParserItemType : uint8_t { qxCSStyle, qxCommentA };

constexpr double kMediumFontSize = 12;  // points, where a page names no size

// What "em" and its like are measured by, in points.
struct CSSFontSizes {
  double around = 0;  // of the element around
  double own = 0;     // of the element itself, unless the rule says it
  double root = 0;    // of the page
};

class TQXCSSParserStyleElement {
 public:
  explicit TQXCSSParserStyleElement(TQXCSSParserItemType typ = qxCSStyle) : typ_(typ) {}

  TQXCSSParserItemType Typ() const { return typ_; }
  void SetAsString(std::u16string_view css);  // a comment comes with its delimiters
  std::u16string AsString() const;
  std::u16string ValuesText(bool withName) const;  // with commas between the values

  TQXCSSName CSS() const { return css_; }
  std::u16string_view Name() const { return css_ != qxcss_custom_defined ? QXCSSPropertyNames[css_] : name_; }
  void SetName(std::u16string_view name);

  // In the order of the text.
  const std::vector<TQXCSSParserAtom>& Atoms() const { return atoms_; }
  bool IsImportant() const { return isImportant_; }
  int AtomCount() const { return static_cast<int>(atoms_.size()); }
  const TQXCSSParserAtom& GetAtoms(int index) const { return atoms_.at(index); }

  // These return the default if the value is missing or of another kind. Those without atomNr read the first
  // value.
  std::u16string GetStringValue(std::u16string_view defaultValue) const;
  int GetTwipValue(int atomNr, int defaultValue, TQXCSSParserAtomType preferredType = qx_EmptyValue) const;
  Colour GetColorValue(Colour defaultValue) const;
  bool IsEqualTo(std::u16string_view word) const { return !atoms_.empty() && atoms_[0].Is(word); }
  bool HasValue(std::u16string_view word) const;  // whether any of the values is this word
  TQXCSSParserStyleElement WithOnly(int atomNr) const;
  void MakeAbsolute(const CSSFontSizes& sizes);

 private:
  TQXCSSParserItemType typ_;
  TQXCSSName css_ = qxcss_custom_defined;
  std::u16string name_;  // of an unknown property
  std::u16string commentText_;
  std::vector<TQXCSSParserAtom> atoms_;
  bool isImportant_ = false;
};

class TQXCSSParserStyle {
 public:
  TQXCSSParserStyle() = default;
  explicit TQXCSSParserStyle(std::u16string_view declarations) { SetAsString(declarations); }

  void SetAsString(std::u16string_view declarations);  // what stands between the braces
  std::u16string AsString() const;                     // with selector and braces
  bool AllOK() const { return allOK_; }                // no quote was left open and no ";" left out

  void MakeAbsolute(CSSFontSizes sizes);

  // Pointers to declarations hold until one is added or deleted.
  const std::vector<TQXCSSParserStyleElement>& Elements() const { return elements_; }
  int ElementCount() const { return static_cast<int>(elements_.size()); }
  const TQXCSSParserStyleElement& GetElements(int index) const { return elements_.at(index); }
  TQXCSSParserStyleElement* GetElement(std::u16string_view name);  // made when missing
  TQXCSSParserStyleElement* GetProperty(TQXCSSName property, bool add = false);
  void DeleteElement(std::u16string_view name);
  void Delete(int index);
  void KeepImportant();
  // Whether a declaration whose name starts so has one of the words.
  bool HasValue(std::u16string_view nameStart, std::initializer_list<std::u16string_view> words) const;

  std::u16string Name;  // the selector; without escapes if it is a single element, class or id
  QXCSSSelector selector;
  bool IsComment = false;  // one between rules
  std::u16string Text;     // the comment, with its delimiters

 private:
  std::vector<TQXCSSParserStyleElement> elements_;
  bool allOK_ = true;
};

class TQXCSSParser {
 public:
  void SetAsString(std::u16string_view sheet);  // replaces all rules
  std::u16string AsString() const;
  void Clear() { styles_.clear(); }
  void AddStyleDefinition(std::u16string_view name, std::u16string_view definition, bool isComment);

  const std::deque<TQXCSSParserStyle>& Styles() const { return styles_; }
  int StyleCount() const { return static_cast<int>(styles_.size()); }
  TQXCSSParserStyle& GetAStyle(int index) { return styles_.at(index); }
  // Returns the first rule with these parts, and adds one if there is none.
  TQXCSSParserStyle& GetStyle(const QXCSSSelector& selector);

  bool AddEmptyStyles = false;  // rules without declarations are kept

 private:
  std::deque<TQXCSSParserStyle> styles_;
};

}  // namespace vexa
