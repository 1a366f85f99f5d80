// How paragraphs are numbered or bulleted. A paragraph names a style with attr::NumberStyle and, where that
// is one of an outline group, its level with attr::NumberLevel.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "wordproc/core/properties/style_sheet.h"

namespace vexa {

class TCanvas;
class TQXComNumberStyle;
struct IQXNumberStyle;

enum TQXNumberStyle : uint8_t {
  qx_none,
  qx_bullet,
  qx_circle,
  qx_1,
  qx_lg_i,
  qx_i,
  qx_lg_a,
  qx_a,
  qx_1st,
  qx_One,
  qx_First,
  qx_unicode,
  qx_char,
  qx_01,
};
// Between a kind and its value of attr::NumberMode. Other values are qx_none, which is 0.
int NumberModeOf(TQXNumberStyle kind);
TQXNumberStyle NumberStyleOfMode(int mode);

constexpr int kOutlineLevels = 9;

// Bits of attr::NumberFLAGS.
constexpr uint32_t kNumberUsePrev = 0x2;      // the numbers of the levels above come first
constexpr uint32_t kNumberSkip = 0x800;       // on a paragraph: it belongs to the list but shows no number
constexpr uint32_t kNumberAbstract = 0x1000;  // only an ancestor of other styles

class TQXRTFNumberingStyle : public TQXRTFStyleElement {
 public:
  TQXRTFNumberingStyle(TQXRTFNumberStyleCollection& collection, int id);
  ~TQXRTFNumberingStyle() override;

  int Number() const { return ID(); }
  TQXNumberStyle Style() const { return NumberStyleOfMode(TextStyle().AGetDef(attr::NumberMode, 0)); }
  void SetStyle(TQXNumberStyle kind) { TextStyle().ASetNeutral(attr::NumberMode, NumberModeOf(kind)); }
  std::u16string TextB() const;  // before the number
  void SetTextB(std::u16string_view text) { TextStyle().ASetStringOrDelete(attr::NumberTEXTB, text); }
  std::u16string TextA() const;  // after it
  void SetTextA(std::u16string_view text) { TextStyle().ASetStringOrDelete(attr::NumberTEXTA, text); }
  // What the levels above put in front, with the codes 0 to 8 for their numbers.
  std::u16string TextOfOuterLevels() const;
  std::u16string NumberText() const;  // the whole pattern, with {1} to {9} for the numbers of the levels
  void SetNumberText(std::u16string_view pattern);
  std::u16string Font() const { return TextStyle().AGetFontName(); }
  void SetFont(std::u16string_view name) { TextStyle().ASetFontName(name); }
  int Size() const { return TextStyle().AGetDef(attr::CharFontSize, 0) / 100; }  // points
  void SetSize(int points);
  int Indent() const { return TextStyle().AGetDef(attr::NumberINDENT, 0); }  // twips, as the next two
  void SetIndent(int indent) { TextStyle().ASetNeutral(attr::NumberINDENT, indent); }
  int IndentLeft() const { return TextStyle().AGetDef(attr::IndentLeft, 0); }
  void SetIndentLeft(int indent) { TextStyle().ASetNeutral(attr::IndentLeft, indent); }
  int IndentFirst() const { return TextStyle().AGetDef(attr::IndentFirst, 0); }
  void SetIndentFirst(int indent) { TextStyle().ASetNeutral(attr::IndentFirst, indent); }
  bool UsePrev() const { return TextStyle().AGetFlag(attr::NumberFLAGS, kNumberUsePrev) == tsTRUE; }
  void SetUsePrev(bool on) { SetFlag(kNumberUsePrev, on); }
  bool IsAbstract() const { return TextStyle().AGetFlag(attr::NumberFLAGS, kNumberAbstract) == tsTRUE; }
  void SetIsAbstract(bool on) { SetFlag(kNumberAbstract, on); }

  TQXTextStyle& TextStyleVisual() const { return TextStyle(); }
  // The own attributes over those of the abstract ancestor; valid until the next call.
  TQXTextStyle& TextStyleInherited() const;
  bool ApplyIndents(TQXTextStyle* target) const;  // hanging, and deeper with every level
  std::u16string TmpLevelText() const;            // the number 1 as this style writes it
  std::u16string GetNumberString(int value) const;
  // With the base line at y, and made smaller where it is wider than a maximum above 0.
  void DrawTo(TCanvas& canvas, int value, int x, int y, int maxWidth) const;

  IQXNumberStyle* HostInterface();

 private:
  void SetFlag(uint32_t flag, bool on);
  bool IsOwnPlaceholder(char16_t c) const;

  TQXRTFNumberStyleCollection& numberStyles_;
  mutable std::unique_ptr<TQXTextStyle> inherited_;
  std::unique_ptr<TQXComNumberStyle> hostObject_;
};

// Without a style it takes the indents away.
bool ApplyIndents(const TQXRTFNumberingStyle* style, TQXTextStyle* target);

// What AddNumberStyle looks for. An indent or size of 0 matches any.
struct NumberStyleRequest {
  TQXNumberStyle kind = qx_none;
  std::u16string_view textB{};
  std::u16string_view textA{};
  std::u16string_view font{};
  int indent = 0;
  int size = 0;
  bool usePrev = false;
  int group = 0;
  int levelInGroup = 0;
};

using OutlineLevels = std::array<TQXRTFNumberingStyle*, kOutlineLevels>;  // level 1 first

// A line of GetOutlineList.
struct OutlineSample {
  int group = 0;
  std::u16string text;  // the first number of every level
};

// While a text joins a document. Lists are the same that have the same number in their files and look alike
// on all levels.
struct JoiningLists {
  bool goOn = false;                    // the text counts on in the document's lists
  std::unordered_map<int, int> same;    // by the numbers of their styles
  std::unordered_map<int, int> styles;  // what has become of the text's own styles; see ForCopy
};

class TQXRTFNumberStyleCollection : public TQXRTFStyleCollection {
 public:
  using TQXRTFStyleCollection::TQXRTFStyleCollection;

  TQXRTFNumberingStyle* Items(int index) const {
    return static_cast<TQXRTFNumberingStyle*>(TQXRTFStyleCollection::Items(index));
  }

  // A new style for an empty name. "NumSty_7" is style 7 and "OutSty2_15" style 15 in group 2, made when
  // missing; throws for other names.
  TQXRTFNumberingStyle* Add(std::u16string_view name = {}, uint32_t usedBy = kAllDocuments) override;
  TQXRTFNumberingStyle* GetOrAddStyle(int id);
  int AddNumberStyle(const NumberStyleRequest& request);  // the number of an equal style, or of a new one
  TQXRTFNumberingStyle* AddOutlineStyle(int group, int level);  // finds it, or makes it
  // A new group with as many levels as the list has places; abstract itself when it has no such ancestor.
  int AddOutlineGroup(std::span<TQXRTFNumberingStyle*> levels, int abstractGroup);
  // 1. 1.1. 1.1.1. when legal, else 1) a) i) (1) ... The group becomes the default one.
  int NewOutlineGroup(bool legal, OutlineLevels& levels, int indent);

  // The member `style` of the answer holds the element's own attributes.
  NumberingInfo FindParNumberStyle(const TQXTextStyle* paragraph) const;
  // A simple style by its number; else that level of its group. A negative number stands for group 1.
  TQXRTFNumberingStyle* FindNumberStyle(int id, int level) const;
  TQXRTFNumberingStyle* FindBasicStyle(TQXNumberStyle kind, int group = -1) const;  // -1 for any group
  TQXRTFNumberingStyle* FindBulletStyle();                                          // makes one if need be
  TQXRTFStyleElement* FindEqual(const TQXRTFStyleElement* element, int maxIndex) const override;

  // The members of a group; -1 stands for the default one. Both return how many levels it has.
  int InitGroupArray(int group, OutlineLevels& levels) const;
  int InitGroupArray(int group);  // chooses the group of GetGroupItem
  TQXRTFNumberingStyle* GetGroupItem(int level) const { return FindLevel(chosenGroup_, level); }
  TQXRTFNumberingStyle* FindLevel(int group, int level) const;
  int GetOutlineGroupId(int id) const;  // -1 when there is no such style
  std::vector<OutlineSample> GetOutlineList() const;
  int UnusedGroup() const;

  // For a list of a text that joins the document: the list of the document that is the same. Returns the
  // given one if there is none, or if no text joins.
  int SameOf(int id, uint32_t document, JoiningLists* joining) const;
  // Copied text has brought the list to the document.
  void NoteUse(const TQXRTFStyleElement& list, uint32_t document);
  void PassOn(uint32_t from, uint32_t to);  // the lists of one document belong to another from now on
  int DefaultGroupNr() const { return defaultGroup_; }
  void SetDefaultGroupNr(int group) { defaultGroup_ = group; }

  void ClearStyles();  // but for those with qxClearDoesNotDelete
  // Clears, then makes the standard set: styles 1 to 13 of each kind, six bullets and outline group 1.
  void InitOutlineStyles(bool onlyWhenEmpty);
  bool GenerateLegalOutlineAsDefault() const { return legalByDefault_; }
  void SetGenerateLegalOutlineAsDefault(bool legal) { legalByDefault_ = legal; }

 protected:
  std::unique_ptr<TQXRTFStyleElement> NewElement(int id) override;
  std::u16string QXCSSLine(const TQXRTFStyleElement& element) const override;

 private:
  int ResolveGroup(int group) const;
  TQXRTFNumberingStyle* AddMember(int group, int level);
  bool IsSameList(const TQXRTFStyleElement& one, const TQXRTFStyleElement& other) const;
  void AddSimpleStyles();
  void AddBulletStyles();
  void AddFirstOutlineGroup();

  bool legalByDefault_ = false;
  int defaultGroup_ = 0;
  int chosenGroup_ = 0;
};

// Finds the styles of many marks, or makes them. A file may describe another mark for each of its items.
class MarkStyles {
 public:
  explicit MarkStyles(TQXRTFNumberStyleCollection& styles) : styles_(styles) {}
  int StyleOf(const NumberStyleRequest& mark);  // as AddNumberStyle

 private:
  TQXRTFNumberStyleCollection& styles_;
  std::unordered_map<std::u16string, std::vector<int>> byText_;  // the numbers of those seen so far
  int seen_ = 0;
};

}  // namespace vexa
