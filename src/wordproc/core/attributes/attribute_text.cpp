// The attribute text of a style, in UTF-8: items of a name, ":", a value and ";".
//
//   IndentLeft:720;  IL:720;  P17:720;      a number, under the long name, the short name or the code
//   CharFont:'Arial';  PAR_NAME:"it's";     a text between quotes of either kind; nothing is escaped
//   CharColor:clRed;                        a colour: whatever begins with no quote, digit or "-"
//   Name:'A';Style:'B';Next:'C';            the names of the style, its base style and the next one
//   TabFill:1;TabFillColor:clRed;TabR:900;  a tab stop; fill and colour hold for those that follow
//   Tab:259522560;                          a tab stop as it is stored
//
// Items that are not understood are skipped.
#include <algorithm>
#include <array>

#include "platform/graphics/colours.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/attributes/attribute_items.h"
#include "wordproc/core/attributes/code_values.h"
#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

constexpr std::string_view kNumberTextName = "NumberTextW";
constexpr size_t kLongestNumberText = 40;

std::u16string_view CutNumberText(std::u16string_view text) {
  return CutMark(text, kLongestNumberText);
}

// Collects the items of one style in text_. The callers decide on the order: names, attribute
// words, tab stops. Each item goes through Item, so the ";" is in one place.
class AttrTextWriter {
 public:
  AttrTextWriter(const TQXTextStyle& style, QXSSWriting options) : style_(style), options_(options) {}

  void WriteNames() {
    if (options_.ownName && !style_.Name().empty()) Text("Name", style_.Name());
    // Base and next style are written even when the style's own name is not wanted.
    if (const TQXTextStyle* base = style_.ABaseStyle()) Text("Style", base->Name());
    if (const auto next = style_.AGetStringProp(attr::NextStyle)) Text("Next", *next);
  }

  void WriteWord(uint8_t code, int value) {
    // The next style is left to WriteNames, as a name, and so is missing when no names are asked
    // for.
    if (code == 0 || code == attr::NextStyle || code == attr::OpenBaseStyle) return;
    if (code == attr::NumberTEXT) {
      Text(kNumberTextName, style_.ANumberToString(value));
      // An item may follow directly all the same: TakeAttributeItem ends the value at its quote
      // and treats the ";" behind it as optional.
      if (options_.onlyUsePTag) text_.pop_back();  // this form has always ended without ";"
    } else if (options_.onlyUsePTag || !HasCodeName(code) || (!options_.charAttr && IsCharAttrCode(code))) {
      Number('P' + IntToStr(code), value);
    } else {
      WriteNamed(code, value);
    }
  }

  void WriteTabStops() {
    // Holds the fill and colour that a reader would have at this point, so only changes are
    // written. Two stops of fill 1 at 900 and 1800 give "TabFill:1;TabR:900;TabR:1800;".
    TabStop running;
    for (int index = 0; index < style_.TabstopCount(); ++index) {
      const TabStop stop = style_.TabstopGet(index);
      if (options_.onlyUsePTag) {
        // A word with its top bit set comes out negative. The "-" still marks it as a number, and
        // ReadTabItem casts it back to the same bits.
        Number("Tab", static_cast<int32_t>(stop.Word()));
        continue;
      }
      if (stop.fill != running.fill) Number("TabFill", stop.fill);
      if (stop.colour != running.colour) PaletteColour("TabFillColor", stop.colour);
      if (stop.kind < kTabKindNames.size()) Number(kTabKindNames[stop.kind], stop.position);
      running = stop;
    }
  }

  // Moves the text out, so this must be the last call.
  std::string Take() { return std::move(text_); }

 private:
  void WriteNamed(uint8_t code, int value) {
    const TQXCodeNameRec& record = QXCodeRecord(code);
    const std::string_view name = options_.abbreviated ? record.abr : record.name;
    // Without document properties there is no font or colour table to look in, so the stored
    // number is written as it is.
    if (!style_.RTFProps())
      Number(name, value);
    else if (code == attr::CharFont)
      Text(name, style_.RTFProps()->GetFontName(value));
    else if (code == attr::NumberTEXTB || code == attr::NumberTEXTA)
      Text(name, CutNumberText(style_.ANumberToString(value)));
    else if (record.exp == qxexSTRING)
      Text(name, style_.ANumberToString(value));
    else if (record.exp == qxexCOLOR && !IsNoColour(code, value))
      PaletteColour(name, value);
    else
      Number(name, value);
  }

  void Item(std::string_view name, std::string_view value) {
    text_.append(name).append(":").append(value).append(";");
  }
  void Number(std::string_view name, int value) { Item(name, IntToStr(value)); }
  void PaletteColour(std::string_view name, int index) {
    // Only tab stops can come here without document properties, because WriteNamed has turned to
    // plain numbers by then.
    Item(name, ColourToIdent(style_.RTFProps() ? style_.RTFProps()->PaletteEntries(index) : kNoColour));
  }
  void Text(std::string_view name, std::u16string_view value) { Item(name, QuotedAttributeText(value)); }

  const TQXTextStyle& style_;
  const QXSSWriting options_;
  std::string text_;
};

// Plays the items of a text on a style in the order in which they stand. The first character of a
// value, not the attribute, decides which of the three Read functions gets it. Tab fill and colour
// are remembered from item to item, and a new reader starts without them.
class AttrTextReader {
 public:
  AttrTextReader(TQXTextStyle& style, QXSSReading options, TQXRTFStyleElement* element)
      : style_(style), options_(options), element_(element) {}

  void Read(std::string_view text) {
    while (const auto item = TakeAttributeItem(text)) {
      switch (item->kind) {
        // The item's value is a view into UTF-8 text; the converted copy lives until ReadText
        // returns.
        case AttributeItem::kText: ReadText(item->name, FromUtf8(item->value)); break;
        case AttributeItem::kNumber: ReadNumber(*item); break;
        case AttributeItem::kColour: ReadColour(item->name, item->value); break;
      }
    }
  }

 private:
  uint8_t CodeOf(std::string_view name) const { return QXCodeOfName(name, options_.abbreviated); }

  void ReadText(std::string_view name, std::u16string_view text) {
    // When merging, the style keeps its name, base and next style. Such items then go on to the
    // code lookup like any other text.
    if (!options_.merge && ReadName(name, text)) return;
    if (SameText(name, kNumberTextName)) return style_.ASetStringProp(attr::NumberTEXT, CutNumberText(text));
    // Only shortens the text; the code is still looked up below.
    if (SameText(name, "NumberTextA") || SameText(name, "NumberTextB")) text = CutNumberText(text);
    const uint8_t code = CodeOf(name);
    // The short name "cF" is understood for the font even when the lookup by name does not find
    // it.
    if (code == attr::CharFont || (code == 0 && SameText(name, "cF")))
      style_.ASetFontName(text);
    else if (code != 0)
      style_.ASet(code, style_.AStringToNumber(text));
  }

  // Returns whether the item was one of the three names and is done with.
  bool ReadName(std::string_view name, std::u16string_view text) {
    if (SameText(name, "Name"))
      style_.SetName(text);
    else if (SameText(name, "Style"))
      style_.BindBaseStyleByName(text);
    else if (SameText(name, "Next"))
      style_.ASetStringProp(attr::NextStyle, text);
    else
      return false;
    return true;
  }

  void ReadNumber(const AttributeItem& item) {
    const std::optional<int> value = item.Number();
    if (!value) return;
    // The code in "P17" goes before a lookup by name. A result of 0 means no attribute, and only
    // then are tab stops and element flags tried, so a code whose name begins with "Tab" is still
    // read as a code.
    if (const auto code = static_cast<uint8_t>(item.NumberedCode().value_or(CodeOf(item.name))))
      style_.ASet(code, *value);
    else if (StartsWithText(item.name, "Tab"))
      ReadTabItem(item.name, *value);
    else if (element_ && *value >= 1)
      ReadElementFlag(item.name, *value);
  }

  void ReadTabItem(std::string_view name, int value) {
    if (SameText(name, "TabFill")) fill_ = static_cast<TTabFill>(value);
    if (SameText(name, "Tab")) {
      const auto word = static_cast<uint32_t>(value);
      // The stored word carries fill and colour itself, so the remembered ones are not used. The
      // position is taken out of it to tell TabstopSet where the stop belongs.
      style_.TabstopSet(TabStop::FromWord(word).position, word);
    }
    for (size_t kind = 0; kind < kTabKindNames.size(); ++kind)
      if (SameText(name, kTabKindNames[kind]))
        style_.TabstopAdd(value, static_cast<TTabKind>(kind), fill_, fillColour_);
  }

  void ReadElementFlag(std::string_view name, int value) {
    // Starts from the locks already set and writes them all back, so a text can add locks but not
    // remove any.
    TQXRTFStyleElementLocks locks = element_->Locked();
    if (SameText(name, "LevelInGroup") && element_->Kind() == qxIsNumberStyle)
      element_->SetLevelInGroup(value);
    if (SameText(name, "Default")) element_->SetIsDefault(true);
    if (SameText(name, "NoClear")) locks.Add(qxClearDoesNotDelete);
    if (SameText(name, "NoOverride")) locks.Add(qxLoadDoesNotOverride);
    element_->SetLocked(locks);
  }

  void ReadColour(std::string_view name, std::string_view text) {
    // kNoColour is the answer for a text that is no colour.
    const Colour colour = QXStringToColor(text, kNoColour);
    if (SameText(name, "TabFillColor"))
      fillColour_ = style_.RTFProps() && colour != kNoColour ? style_.RTFProps()->AddColor(colour) : 0;
    else if (const uint8_t code = CodeOf(name))
      style_.ASetColor(code, colour);
  }

  TQXTextStyle& style_;
  const QXSSReading options_;
  TQXRTFStyleElement* element_;
  TTabFill fill_ = tkNoFill;
  int fillColour_ = 0;
};

std::string WriteAttrText(const TQXTextStyle& style, QXSSWriting options,
                          const std::span<const uint8_t>* onlyCodes) {
  // The list of codes filters attribute words only; names and tab stops depend on the options
  // alone. A null pointer lets every word through, whereas an empty list lets none through.
  AttrTextWriter writer(style, options);
  if (options.names) writer.WriteNames();
  for (uint32_t word : style.Words())
    if (!onlyCodes || std::ranges::find(*onlyCodes, AttrCode(word)) != onlyCodes->end())
      writer.WriteWord(AttrCode(word), AttrValue(word));
  if (options.tabAttr && !style.TabWords().empty()) writer.WriteTabStops();
  return writer.Take();
}

}  // namespace

std::string TQXTextStyle::AGetQXSS(QXSSWriting options) const {
  return WriteAttrText(*this, options, nullptr);
}

std::string TQXTextStyle::AGetQXSS(QXSSWriting options, std::span<const uint8_t> onlyCodes) const {
  return WriteAttrText(*this, options, &onlyCodes);
}

void TQXTextStyle::ASetQXSS(std::string_view text, QXSSReading options, TQXRTFStyleElement* element) {
  // Merging and overriding both build on what the style has; otherwise it is emptied first. They
  // differ in ReadName: overriding takes over the names in the text, merging does not.
  if (!options.merge && !options.overrideValues) Clear();
  AttrTextReader(*this, options, element).Read(text);
}

void TQXTextStyle::ASetQXSS(std::u16string_view text, QXSSReading options) {
  ASetQXSS(ToUtf8(text), options);
}

std::u16string TQXTextStyle::StyleString() const {
  return FromUtf8(AGetQXSS());
}

}  // namespace vexa
