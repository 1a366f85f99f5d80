// The attributes of a paragraph, table, row, cell or style: a short list of words, and tab stops.
//
//   word:  | code (attr::Code), 8 bits | value with its sign, 24 bits |
//
// A value that the list lacks may come from elsewhere:
//   the template    while there is one, it is read and written in place of this object, for the tab stops and
//                   all codes but those of attr::StaysWithParagraph
//   the base style  an element of the style sheet, which has a base style in turn; asked only by operations
//                   that say so
// What a paragraph takes from its cell, row and table is the business of TParagraph.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/images/bitmap.h"
#include "platform/runtime/object.h"
#include "platform/runtime/rare_part.h"
#include "wordproc/core/attributes/apply_rec.h"
#include "wordproc/core/attributes/border.h"
#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/attributes/codes.h"
#include "wordproc/core/attributes/style_flags.h"
#include "wordproc/core/attributes/tab_stop.h"
#include "wordproc/core/basics/hashing.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TQXCustomHTMLTag;
class TStringList;

constexpr uint32_t kAttrValueMask = 0x00FFFFFF;
constexpr int kLargestAttrValue = 0x7FFFFF;
constexpr uint8_t AttrCode(uint32_t word) {
  return static_cast<uint8_t>(word >> 24);
}
constexpr int AttrValue(uint32_t word) {
  return static_cast<int32_t>(word << 8) >> 8;
}
constexpr uint32_t AttrWord(uint8_t code, int value) {
  return uint32_t{code} << 24 | (static_cast<uint32_t>(value) & kAttrValueMask);
}

// No walk along base styles takes more steps, so that a circle of raw numbers ends too.
constexpr int kMaxBaseStyles = 64;

// The numbering that applies to a paragraph or style.
struct NumberingInfo {
  TQXTextStyle* style = nullptr;            // its attributes; nullptr when there is none
  TQXRTFNumberingStyle* element = nullptr;  // also nullptr where styles control the numbering
  int level = 0;
  bool skipNumber = false;
};

// How much of a look is taken. The codes are numbered so that each part holds those before it.
enum class LookPart : uint8_t {
  Layout = attr::kLastLayout,  // characters, indents, spacing, numbering and shading
  Borders = attr::kLastPar,    // also borders, protection and keeping together
  All = UINT8_MAX,             // also what only tables, rows and cells have
};

class TQXTextStyle : public TObject {
 public:
  explicit TQXTextStyle(TQXRTFProps* props = nullptr) : props_(props) {}
  ~TQXTextStyle() override;
  TQXTextStyle(const TQXTextStyle&) = delete;
  TQXTextStyle& operator=(const TQXTextStyle&) = delete;

  // Words, tab stops and flags; neither the name nor base style or template.
  std::unique_ptr<TQXTextStyle> CreateStyleCopy() const;

  // ---- Links, name and flags

  TQXRTFProps* RTFProps() const { return props_; }
  void SetRTFProps(TQXRTFProps* props);                      // clears the attributes first
  void BindRTFProps(TQXRTFProps* props) { props_ = props; }  // keeps them, with their numbers
  TQXRTFDataBlock* RTFDataBlock() const { return block_; }   // nullptr for styles
  void SetRTFDataBlock(TQXRTFDataBlock* block) { block_ = block; }

  bool HasSourceTemplate() const { return template_ != nullptr; }
  TParagraph* SourceTemplate() const;
  void SetSourceTemplate(TParagraph* paragraph);  // one that leads back to this object counts as none
  void AIgnoreTemplateProp() { Include(qxstyIgnoreTemplate); }

  const std::u16string& Name() const { return extras_.Read().name; }
  void SetName(std::u16string_view name);  // throws with qxstyDontChangeName
  std::u16string NameFirstPart() const;    // up to the first "="
  std::u16string QXATName() const { return AGetDefStringProp(attr::PAR_NAME, {}); }
  void SetQXATName(std::u16string_view text) { ASetStringOrDelete(attr::PAR_NAME, text); }
  std::u16string QXATCaption() const { return AGetDefStringProp(attr::ParCaption, {}); }
  void SetQXATCaption(std::u16string_view text) { ASetStringOrDelete(attr::ParCaption, text); }

  TQXTextStyleStates State() const { return state_; }
  void SetState(TQXTextStyleStates state) { state_ = state; }
  bool Has(TParOneParState flag) const { return state_.Has(flag); }
  void Include(TParOneParState flag) { state_.Add(flag); }
  void Exclude(TParOneParState flag) { state_.Remove(flag); }
  TQXTextStyleProps StyleProps() const { return styleProps_; }
  bool Has(TQXTextStyleProp flag) const { return styleProps_.Has(flag); }
  void Include(TQXTextStyleProp flag) { styleProps_.Add(flag); }
  void Exclude(TQXTextStyleProp flag) { styleProps_.Remove(flag); }

  TQXObject* BackgroundImage() const { return extras_.Read().backgroundImage; }
  void SetBackgroundImage(TQXObject* image);  // one that has an owner
  // Hands the image to the document, or to the properties where there is no text block.
  void AdoptBackgroundImage(std::unique_ptr<TQXObject> image);
  // Asks the document for the image; true when it came. Needs a text block.
  bool BackgroundImageLoad(TQXCustomTextReader* reader, std::u16string_view loadPath,
                           std::u16string_view url);
  TQXBackgroundImageMode BackgroundImageMode() const { return backgroundImageMode_; }
  void SetBackgroundImageMode(TQXBackgroundImageMode mode) { backgroundImageMode_ = mode; }

  std::unique_ptr<TObject> hostTicket;  // while a host knows this object by a number; never copied

  // ---- Reading: the own words or the template's

  std::optional<int> AGet(uint8_t code) const {
    const uint32_t* word = Holder(code).FindWord(code);
    return word ? std::optional(AttrValue(*word)) : std::nullopt;
  }
  int AGetDef(uint8_t code, int defaultValue) const { return AGet(code).value_or(defaultValue); }
  bool AHasAttrib(uint8_t code) const { return AGet(code).has_value(); }
  TThreeState AGetFlag(uint8_t code, uint32_t mask) const;
  TThreeState AGetCharStyle(WrtStyle styles) const;
  // Adds the styles that the mask does not decide yet. False when there are none at all.
  bool AGetStylesEx(WrtStyle& on, WrtStyle& mask) const;
  Colour AGetColor(uint8_t code) const;  // no colour when absent
  std::u16string AGetFontName() const;   // inherited
  // These throw for a code that holds no texts.
  std::optional<std::u16string> AGetStringProp(uint8_t code) const;
  std::u16string AGetDefStringProp(uint8_t code, std::u16string_view defaultValue) const;

  // The shared texts of the properties.
  std::u16string ANumberToString(int number) const;
  std::string ANumberToAnsiString(int number) const;
  int AStringToNumber(std::u16string_view text) const;

  // The own lists as they are stored, for walks, undo and copies. No template, undo record or notice.
  int ACountAttr() const { return static_cast<int>(words_.size()); }
  const std::vector<uint32_t>& Words() const { return words_; }
  void SetWords(std::vector<uint32_t> words) { words_ = std::move(words); }
  const std::vector<uint32_t>& TabWords() const { return extras_.Read().tabs; }
  void SetTabWords(std::vector<uint32_t> words);

  // ---- Reading with the base styles

  virtual std::optional<int> AGetInherited(uint8_t code) const;  // through at most 10 objects
  int AGetDefInherited(uint8_t code, int defaultValue) const {
    return AGetInherited(code).value_or(defaultValue);
  }
  int AGetDefOrStyle(uint8_t code, int defaultValue) const;  // the whole chain; see kBorderFlagsFromStyle
  virtual std::optional<int> AGetAllInheritedFlags(uint8_t code) const;  // own bits and the base style's
  TThreeState AGetFlagInherited(uint8_t code, uint32_t mask) const;
  virtual bool AGetParKeep(bool withNext) const;

  // Lay the character attributes over a record; true when there were any. The second one also asks the
  // default style of the text block.
  bool AGetCharProps(TQXCharAttr& props, CharPropsOptions options = {}) const;
  bool AGetStyleCharAttr(TQXCharAttr& props, StyleCharAttrOptions options = {}) const;
  // The own character attributes as an index into the attribute table.
  virtual uint32_t CharAttrEquivalent() const;
  virtual void SetCharAttrEquivalent(uint32_t index);

  // ---- Writing. While the properties have an undo hook, the document records this object first.

  int ASet(uint8_t code, int value);  // returns the 24 bits of a value that it replaced, else 0
  TQXTextStyle& ASetProp(uint8_t code, int value);
  virtual void ASetNeutral(uint8_t code, int value);  // 0 deletes
  void ASetAdd(uint8_t code, uint32_t bits);
  void ASetDel(uint8_t code, uint32_t bits);
  void ASetFlag(uint8_t code, uint32_t mask, TThreeState value);
  void AInc(uint8_t code, int offset, int minValue);
  void ASetAddCharStyle(WrtStyle styles);
  void ASetDelCharStyle(WrtStyle styles);                 // switches them off
  void ASetCharStyle(TThreeState flag, WrtStyle styles);  // tsIgnore leaves them undecided
  void ASetCharStyle(bool on, WrtStyle styles) { ASetCharStyle(on ? tsTRUE : tsFALSE, styles); }
  void ASetColor(uint8_t code, Colour colour);  // no colour deletes; black does not become index 0
  void ASetColorString(uint8_t code, std::u16string_view colour);
  void ASetFontName(std::u16string_view name);  // an empty or refused name deletes
  void ASetStringProp(uint8_t code, std::u16string_view text);
  void ASetStringOrDelete(uint8_t code, std::u16string_view text);
  bool ASetFromHTMLTag(uint8_t code, const TQXCustomHTMLTag& tag,
                       std::u16string_view parameter);  // if it is there

  void ADel(uint8_t code);
  void ADelAllIn(std::span<const uint8_t> codes);
  void ADelAllIn(std::initializer_list<uint8_t> codes) { ADelAllIn(std::span(codes.begin(), codes.size())); }
  void ADelAllFromTo(uint8_t from, uint8_t to);  // own words only
  void ADelAllDefinedIn(const TQXTextStyle* source);
  void ADelAttr(AttrGroups groups);
  void AClearCharAttr() { ADelAllFromTo(1, attr::kLastChar); }
  virtual void ClearCharAttributes(bool clearParAttrToo);
  virtual void Clear();  // words, and tab stops unless they are protected; no undo, no notice
  void AClear();         // words and tab stops

  virtual void ANeedUpdateProps() { Include(qxstyNeedAUpdate); }  // the notice that follows a change
  virtual void AUpdateProps();
  virtual void Refresh() {}

  // ---- Copying and comparing. A missing source changes nothing.

  // Looks like the source from now on: attributes up to a part, tab stops and base style. Numbers are
  // translated between properties. What lies behind the part stays.
  void TakeLook(const TQXTextStyle& source, LookPart part = LookPart::All);

  // Words and tab stops. From other properties the numbers of fonts, colours and texts are translated, and
  // the name, base style and next style come along.
  void Assign(const TQXTextStyle* source);
  void Assign(TQXAbstractCharAttrInterface* source);
  void ACopy(const TQXTextStyle* source, uint8_t from, uint8_t to);  // in place of all own words
  void AMerge(const TQXTextStyle* source, bool overwrite, uint8_t from = 0, uint8_t to = 255);
  bool AIsEqual(const TQXTextStyle* other) const;
  virtual void ADeleteEqualSettings(const TQXTextStyle* other);
  void ADeleteDifferentSettings(const TQXTextStyle* other);
  void ASetUndefinedParSettingsToNull(const TQXTextStyle* other, uint8_t from, uint8_t to);

  // ---- The base style. All setters but the first store none in place of one that would close a circle.

  int Style() const { return style_; }              // its number; 0 for none
  void SetStyleNr(int number) { style_ = number; }  // only stores
  void ASetBaseStyle(int number);
  TQXRTFStyleElement* ABaseStyleElement() const;
  TQXTextStyle* ABaseStyle() const { return style_ == 0 ? nullptr : FindBaseStyle(); }
  void SetABaseStyle(const TQXTextStyle* style);
  std::u16string ABaseStyleName() const;
  void SetABaseStyleName(std::u16string_view name);
  // For readers: the name of a style that is not there yet waits in attr::OpenBaseStyle.
  void BindBaseStyleByName(std::u16string_view name);
  std::u16string ABaseStyleString() const;
  // The first of this object and its base styles that passes the test.
  template <class Test>
  const TQXTextStyle* FindInChain(Test test) const {
    const TQXTextStyle* style = this;
    for (int step = 0; style && step < kMaxBaseStyles; ++step, style = style->ABaseStyle())
      if (test(*style)) return style;
    return nullptr;
  }
  int CountBaseStyles() const;
  // The nearest of this object and its base styles that says anything of a group of codes, or nullptr: it
  // decides all of them. What stands around a paragraph is not asked. look.h has the usual questions.
  const TQXTextStyle* GiverOf(std::initializer_list<uint8_t> group) const;
  std::optional<int> AGetSaid(uint8_t code) const;  // the giver's value
  virtual void SetStyle(int number, StyleClearing clearing = {});
  virtual void SetStyle(const TQXRTFStyleElement* element, StyleClearing clearing = {});
  virtual void SetStyle(std::u16string_view name, StyleClearing clearing = {});

  // ---- Numbering

  virtual NumberingInfo GetNumberStyleEx() const;
  TQXTextStyle* GetNumberStyle() const { return GetNumberStyleEx().style; }
  TQXRTFNumberingStyle* GetNumberStyleEle() const;
  bool IsNumbered() const;
  int NumberingLevel() const;
  void SetNumberingLevel(int level);  // 0 to 9
  bool SetNumbering(int numberId, int level, bool applyIndents);
  TQXTextStyle& SetNumberLevel(int level, int indent);  // in the first outline group; 0 ends the numbering

  // ---- The page

  virtual int TextAreaWidth() const;  // twips
  // Moves the start of the first line's text behind a number; both lengths in reference units.
  void Frm_CalcIndent(int& indentFirst, int indentLeft) const;

  // ---- Tab stops, in the order in which they were set. No undo record, no notice.

  int TabstopCount() const { return static_cast<int>(TabHolder().TabWords().size()); }
  TabStop TabstopGet(int index) const;            // all zero outside the list
  bool TabstopSet(int position, uint32_t flags);  // true when the position is new
  bool TabstopAdd(int position, TTabKind kind, TTabFill fill = tkNoFill, int colour = 0);
  void TabstopAddRightMost(TTabFill fill);
  bool TabstopDelete(int position);
  void TabstopMove(int from, int to);
  void TabstopClear();
  int TabstopFind(int position) const;  // in the own list; -1 when absent
  int TabStopSort();                    // returns the count
  bool TabstopEqual(const TQXTextStyle* other) const;
  void TabstopAssign(const TQXTextStyle* source);  // nullptr clears
  int TabstopGetFirstPos() const;
  // Without own stops those of the base style count. A right stop at or behind `until` is found at `until`;
  // a default stop there gives the index 0 with its position. A default width below 1 makes no stops.
  TabStopFound TabstopGetNext(int after, int until, int defaultWidth) const;
  TabStopFound TabstopGetPrev(int before, int defaultWidth) const;

  // ---- Borders

  bool AGetBorder(TBorder& border, BorderOptions options = {}) const;  // own, else the base style's
  void ASetBorder(const TBorder& border);
  void ASetBorderFlags(int flags) { ASet(attr::BorderFlags, flags); }
  int AGetBorderWidth(TOneBorderType side) const;  // -1 for a side that is not drawn, 0 for a hairline
  int AGetBorderType(TOneBorderType side) const;   // -1 likewise
  Colour AGetBorderColor(TOneBorderType side) const;
  // Folds the attributes, the tab stops and the number of the base style into a running hash.
  uint64_t Fingerprint(uint64_t hash) const {
    for (const TQXTextStyle* style = this; style; style = style->template_) {
      hash = MixHash(hash, uint64_t(uint32_t(style->style_)) << 32 ^ style->state_.ToBits() ^
                               style->words_.size() << 48);
      for (const uint32_t word : style->words_) hash = MixHash(hash, word);
      for (const uint32_t tab : style->TabWords()) hash = MixHash(hash, tab);
    }
    return hash;
  }
  int ABorderHash() const;  // of own flags and indents; 0 when no outer side is drawn
  bool ABorderEqual(const TQXTextStyle* other, int minFlags) const;

  // ---- Text forms

  // Attribute text, in UTF-8: IndentLeft:720;CharFont:'Arial';TabL:1440;
  std::string AGetQXSS(QXSSWriting options = {}) const;
  std::string AGetQXSS(QXSSWriting options, std::span<const uint8_t> onlyCodes) const;
  // Flags of a style sheet's line (Default, NoClear ...) go to the element.
  void ASetQXSS(std::string_view text, QXSSReading options = {}, TQXRTFStyleElement* element = nullptr);
  void ASetQXSS(std::u16string_view text, QXSSReading options = {});
  std::u16string StyleString() const;
  void SetStyleString(std::u16string_view text) { ASetQXSS(text); }

  std::u16string AGet_CSS(const CSSWriting& options = {}) const;
  int ASet_CSS(std::u16string_view css, bool merge);  // throws without the CSS reader

  // Lines of name=value. Both return the number of attribute lines.
  int AGetAsINI(TStringList& lines, TQXStyleAsIniOptions options) const;
  int ASetAsINI(const TStringList& lines, TQXStyleAsIniOptions options,
                TQXRTFStyleElement* element = nullptr);

  // ---- Recorded changes

  void DoPlayback(std::span<const TQXTextStyleApplyRec> records, bool applyCharAttr);

 protected:
  // The template that is read and written for a code; nullptr when this object is.
  TQXTextStyle* TemplateFor(uint8_t code) const {
    if (!template_ || Has(qxstyIgnoreTemplate) || attr::StaysWithParagraph(code)) return nullptr;
    return template_;
  }
  void RecordUndo();  // before a change, where those of its text are recorded

 private:
  const TQXTextStyle& Holder(uint8_t code) const {
    const TQXTextStyle* holder = this;
    while (const TQXTextStyle* next = holder->TemplateFor(code)) holder = next;
    return *holder;
  }
  const TQXTextStyle& TabHolder() const { return template_ ? template_->TabHolder() : *this; }
  const uint32_t* FindWord(uint8_t code) const {
    for (size_t i = words_.size(); i-- > 0;)
      if (AttrCode(words_[i]) == code) return &words_[i];
    return nullptr;
  }
  uint32_t* FindWord(uint8_t code) { return const_cast<uint32_t*>(std::as_const(*this).FindWord(code)); }
  TQXTextStyle* FindBaseStyle() const;
  void LinkBaseStyle(int number);
  void TranslateFrom(const TQXTextStyle& source);
  void TranslateTabs(const TQXTextStyle& source);

  // What most paragraphs lack.
  struct Extras {
    std::vector<uint32_t> tabs;
    std::u16string name;
    TQXObject* backgroundImage = nullptr;
  };

  std::vector<uint32_t> words_;
  TQXTextStyle* template_ = nullptr;
  TQXRTFProps* props_;
  TQXRTFDataBlock* block_ = nullptr;
  int style_ = 0;
  TQXTextStyleStates state_;
  TQXTextStyleProps styleProps_{qxstyNeedAUpdate};
  TQXBackgroundImageMode backgroundImageMode_;
  RarePart<Extras> extras_;
};

// For callers that may have no style.
inline int AGetDef(const TQXTextStyle* style, uint8_t code, int defaultValue) {
  return style ? style->AGetDef(code, defaultValue) : defaultValue;
}
inline int AGetDefInherited(const TQXTextStyle* style, uint8_t code, int defaultValue) {
  return style ? style->AGetDefInherited(code, defaultValue) : defaultValue;
}

}  // namespace vexa
