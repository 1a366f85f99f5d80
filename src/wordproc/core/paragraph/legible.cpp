#include "wordproc/core/paragraph/legible.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "platform/fonts/log_font.h"
#include "platform/graphics/colours.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/attributes/attr_cache.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/attr_interface.h"
#include "wordproc/core/interfaces/record_attr.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

bool IsSymbols(const TQXCharAttr& look, const TQXRTFProps& fonts) {
  return look.Value(attr::CharCharset) == kSymbolCharset ||
         (look.Has(attr::CharFont) && fonts.GetFontIsSymbol(look.Value(attr::CharFont)));
}

// The style of an empty paragraph is for what comes.
TQXCharAttr WholeLook(const TQXCharAttr& look, const TParagraph& par) {
  TQXCharAttr around = par.Document()->ANSITextAttr()->CA();
  par.AGetStyleCharAttr(around, {.useInherited = par.CharCount() > 0, .clear = false});
  const int number = look.GetDef(attr::CharStyleSheet, around.Value(attr::CharStyleSheet));
  if (const TQXTextStyle* style = par.RTFProps()->ParStyles().GetTextStyle(number))
    style->AGetCharProps(around);
  return TQXAttrCache::MergeCharAttr(around, look);
}

namespace {

constexpr int kLargestSize = 20'000;  // points x 100
constexpr int kNarrowest = 40;        // percent
constexpr int kNotChosen = 0;         // of colours: dark, or light on a dark ground

bool IsLegibleSize(int size) {
  return size >= kSmallestLegibleSize && size <= kLargestSize;
}

int PlainSize(const TParagraph& par) {
  const int usual = QXStoredFontSize(QXDefaultFontSize);
  const int plain = par.Document()->ANSITextAttr()->CA().GetDef(attr::CharFontSize, usual);
  return IsLegibleSize(plain) ? plain : usual;
}

int PlainFont(const TParagraph& par) {
  const TQXCharAttr& plain = par.Document()->ANSITextAttr()->CA();
  return plain.Has(attr::CharFont) && !IsSymbols(plain, *par.RTFProps())
             ? plain.Value(attr::CharFont)
             : par.RTFProps()->AddFontName(QXDefaultFontName());
}

bool SeemAlike(Colour one, Colour other) {
  constexpr int kLeastSeen = 40;
  const auto isNear = [](int a, int b) { return std::abs(a - b) < kLeastSeen; };
  return isNear(RedOf(one), RedOf(other)) && isNear(GreenOf(one), GreenOf(other)) &&
         isNear(BlueOf(one), BlueOf(other));
}

// Light words may stand on it.
bool HasPictureBehindText(const TQXRTFDataCollectionBase& document) {
  for (const auto& block : document.Blocks())
    for (const TParagraph* par = block->_FirstPar(); par; par = par->Next())
      for (int pos = 0; par->HasObjects() && pos < par->CharCount(); ++pos)
        if (const TQXTextObj* object = par->GetObjectRef(pos); object && object->Has(qxobjObjectUnderText))
          return true;
  return false;
}

bool IsUnseen(const TQXCharAttr& look, const TParagraph& par) {
  const TQXRTFDataCollectionBase& document = *par.Document();
  const int index = look.Value(attr::CharColor);
  if (index == kNotChosen || !par.RTFData() ||
      !TQXPagePropertyKinds{qxIsBody, qxIsHeader, qxIsFooter}.Has(par.RTFData()->Kind()))
    return false;
  for (const TParagraph* around = &par; around; around = around->ParentPar())
    if (around->ParagraphType() == qxIsTextBoxPar || around->AHasAttrib(attr::BGBitMap)) return false;
  Colour ground = kNoColour;
  if (const int own = look.Value(attr::CharBGColor)) ground = par.RTFProps()->GetColorTable(own);
  if (ground == kNoColour) ground = GroundOf(par);
  if (ground == kNoColour) ground = document.state.paper;
  if (ground == kNoColour) ground = 0xFFFFFF;
  const Colour colour = par.RTFProps()->GetColorTable(index);
  return SeemAlike(colour, ground) && !HasPictureBehindText(document);
}

int SizeOf(const TQXCharAttr& look, const TParagraph& par) {
  return WholeLook(look, par).GetDef(attr::CharFontSize, PlainSize(par));
}

bool IsOfWord(char16_t c) {
  constexpr char16_t kNoBreakSpace = 0xA0;
  return c > u' ' && c != kNoBreakSpace;
}

// Its lines are meant for them. Blanks and tiny signs only keep a distance.
bool HoldsWords(const TParagraph& par) {
  for (int pos = 0; pos < par.CharCount(); ++pos)
    if (IsOfWord(par.CharItem(pos)) &&
        IsLegibleSize(SizeOf(par.RTFProps()->Attributes().GetCharAttr(par.CharAttr(pos)), par)))
      return true;
  return false;
}

bool HasRoomFor(const TParagraph& par, int height) {
  constexpr int kLowestPercent = 50;
  const LineSpacing spacing = LineSpacingOf(par);
  return spacing.twips < 0 ? -spacing.twips >= height
                           : spacing.percent == 0 || spacing.percent >= kLowestPercent;
}

// Twips, with room for accents. What is raised or lowered takes as much more.
int HeightOfLetters(const TQXCharAttr& look, const TParagraph& par) {
  constexpr int kTwipsOfHalfPoint = 10;
  const TQXCharAttr whole = WholeLook(look, par);
  return MulDiv(whole.GetDef(attr::CharFontSize, PlainSize(par)), 23, 100) +
         std::abs(QXHalfPointsRaised(whole.Value(attr::CharLevel))) * kTwipsOfHalfPoint;
}

// Web pages hide words by indents of some metres.
bool StandsOffPaper(const TParagraph& par) {
  constexpr int kNarrowestLine = 360;  // twips; beside the right margin there may be a number or a sign
  const int64_t left = par.AGetDefInherited(attr::IndentLeft, 0),
                right = par.AGetDefInherited(attr::IndentRight, 0),
                first = par.AGetDefInherited(attr::IndentFirst, 0);
  const auto isOff = [&](const PageBox& paper) {
    const int64_t start = left + std::max<int64_t>(first, 0), end = paper.TextWidth() - right;
    return left + std::min<int64_t>(first, 0) < -paper.left || end > paper.width - paper.left ||
           end - start < std::min(kNarrowestLine, paper.TextWidth());
  };
  return isOff(par.Document()->Header()->Paper()) && isOff(par.CurrentSection()->Paper());
}

}  // namespace

TQXCharAttr Legible(TQXCharAttr look, const TParagraph& par) {
  if (!par.Document() || !par.RTFProps()) return look;
  const TQXCharAttr whole = WholeLook(look, par);
  if (whole.StylesOn().Has(afsHidden)) look.DecideStyles({afsHidden}, {});
  if (!IsLegibleSize(whole.GetDef(attr::CharFontSize, kSmallestLegibleSize)))
    look.Set(attr::CharFontSize, PlainSize(par));
  if (IsSymbols(whole, *par.RTFProps())) {
    look.Set(attr::CharFont, PlainFont(par));
    look.Set(attr::CharCharset, kDefaultCharset);
  }

  const int size = look.GetDef(attr::CharFontSize, whole.GetDef(attr::CharFontSize, PlainSize(par)));
  constexpr int kHalfPoint = 50, kTwip = 5;
  if (std::abs(QXHalfPointsRaised(whole.Value(attr::CharLevel))) * kHalfPoint > size)
    look.Set(attr::CharLevel, 0);
  if (-QXCharSpacingTwips(whole.Value(attr::CharSpacing)) * kTwip > size / 4) look.Set(attr::CharSpacing, 0);
  if (const int width = whole.Value(attr::CharWidth); width != 0 && width < kNarrowest)
    look.Set(attr::CharWidth, 100);
  if (IsUnseen(whole, par)) {
    look.Set(attr::CharColor, kNotChosen);
    look.Remove(attr::CharBGColor);
  }
  return look;
}

bool HoldsWords(std::u16string_view text) {
  return std::ranges::any_of(text, IsOfWord);
}

void LeaveRoomFor(TParagraph& par, int height) {
  if (HasRoomFor(par, height) || par.Document()->Cursor()->switches.noManualChange) return;
  paragraph_tools::SaveUndo(par, qxuReplaceParTotal, qxutInput);
  MakeLinesHigher(par);
}

int HeightOfText(const TParagraph& par) {
  const TQXAttrCache& records = par.RTFProps()->Attributes();
  const auto isShown = [&](int pos) {
    const TQXTextObj* object = par.IsCharObject(pos) ? par.GetObjectRef(pos) : nullptr;
    return object ? object->ObjType() == qxobjTextObject : IsOfWord(par.CharItem(pos));
  };
  int height = par.AGetDefInherited(attr::NumberStyle, 0) > 0
                   ? HeightOfLetters(records.GetCharAttr(par.LoadedCharAttr()), par)
                   : 0;
  std::optional<uint32_t> latest;
  for (int pos = 0; pos < par.CharCount(); ++pos) {
    const uint32_t look = CharAttrIndex(par.CharAttr(pos));
    if (look == latest || !isShown(pos)) continue;
    height = std::max(height, HeightOfLetters(records.GetCharAttr(look), par));
    latest = look;
  }
  return height;
}

void MakeLinesHigher(TParagraph& par) {
  if (const int exact = LineSpacingOf(par).twips)
    par.ASet(attr::SpaceBetween, -exact);
  else
    par.ASet(attr::LineHeight, 100);
  par.MarkStale();
}

void LeaveRoomForLetters(TParagraph& par, const TQXCharAttr& look) {
  if (!par.Document() || !par.RTFProps() || HasRoomFor(par, INT_MAX)) return;
  constexpr int kTwip = 5;
  const int closest = SizeOf(Legible(look, par), par) * 2 / 3 / kTwip;  // that can be read
  if (!HoldsWords(par)) LeaveRoomFor(par, closest);
}

void PutOnPaper(TParagraph& par) {
  if (!par.Document() || !StandsOffPaper(par)) return;
  paragraph_tools::SaveUndo(par, qxuReplaceParTotal, qxutInput);
  const auto put = [&par](uint8_t indent, int value) {
    par.ADel(indent);
    if (par.AGetDefInherited(indent, 0) != value) par.ASet(indent, value);
  };
  put(attr::IndentRight, 0);
  if (StandsOffPaper(par)) {
    put(attr::IndentLeft, std::max(-par.CurrentSection()->LeftMargin(), 0));
    put(attr::IndentFirst, 0);
  }
  par.MarkStale();
}

void MakeLine(TParagraph& par) {
  PutOnPaper(par);
  if (par.AGetDefInherited(attr::NumberStyle, 0) > 0) {
    par.ADelAllIn(
        {attr::NumberStyle, attr::NumberLevel, attr::NumberStart, attr::IndentLeft, attr::IndentFirst});
    if (par.AGetDefInherited(attr::NumberStyle, 0) > 0) par.ASet(attr::NumberStyle, 0);
  }
  LeaveRoomForLetters(par);
}

}  // namespace vexa
