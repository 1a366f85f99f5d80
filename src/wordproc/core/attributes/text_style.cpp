// Reading, writing and deleting single attributes.
#include "wordproc/core/attributes/text_style.h"

#include <algorithm>
#include <array>

#include "platform/text/code_pages.h"
#include "wordproc/core/attributes/code_values.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/tag_parser.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

// Keeps attributes as words of code and value, with fonts, colours and texts stored as numbers
// from the tables of the properties. A read first follows the templates to the object that holds
// the code and then takes the last word with that code. Setters end in ASet, which hands the value
// to the template or else finds the word, records undo, writes and marks the object for an update,
// in that order. Deletion by code follows the templates as well, while deletion by range touches
// only the own words. Without properties the stored numbers cannot be turned back into names or
// colours.
void RequireTextCode(uint8_t code) {
  if (code < attr::kLast && KindOfCode(code) != qxexSTRING)
    throw Error(std::to_string(code) + " is is not a string property number!");
}

uint32_t BitsOf(WrtStyle styles) {
  return static_cast<uint32_t>(styles.ToBits());
}

}  // namespace

TQXTextStyle::~TQXTextStyle() = default;

std::unique_ptr<TQXTextStyle> TQXTextStyle::CreateStyleCopy() const {
  auto copy = std::make_unique<TQXTextStyle>(props_);
  copy->words_ = words_;
  copy->SetTabWords(TabWords());
  // The other style flags come along. The paragraph states in state_ are a separate set and are
  // not copied.
  copy->styleProps_ = styleProps_ - TQXTextStyleProps{qxstyDontFree};
  return copy;
}

void TQXTextStyle::SetRTFProps(TQXRTFProps* props) {
  // The words hold numbers from the tables of the old properties, which would mean something else
  // in the new ones, so they go before the pointer changes.
  Clear();
  props_ = props;
}

TParagraph* TQXTextStyle::SourceTemplate() const {
  // The cast holds because SetSourceTemplate accepts nothing but a TParagraph.
  return static_cast<TParagraph*>(template_);
}

// The walk ends at nullptr or at this object. If A already reads from B, giving B the template A
// arrives back at B, and B gets none. Without this, Holder and TabHolder would follow the circle
// without end.
void TQXTextStyle::SetSourceTemplate(TParagraph* paragraph) {
  const TQXTextStyle* link = paragraph;
  while (link && link != this) link = link->template_;
  template_ = link ? nullptr : paragraph;
}

void TQXTextStyle::SetName(std::u16string_view name) {
  // The lock is tested before the comparison, so even setting the same name throws.
  if (Has(qxstyDontChangeName)) throw Error("Name cannot be modified");
  if (Name() == name) return;
  RecordUndo();
  extras_.Need().name = name;
}

std::u16string TQXTextStyle::NameFirstPart() const {
  return std::u16string(QXNameOfNameValue(Name()));
}

void TQXTextStyle::SetBackgroundImage(TQXObject* image) {
  extras_.Set(&Extras::backgroundImage, image);
}

// The style keeps only a plain pointer, so some owner must take the image: the document where
// there is a text block, otherwise the properties. Passing nullptr needs neither and just removes
// the link.
void TQXTextStyle::AdoptBackgroundImage(std::unique_ptr<TQXObject> image) {
  if (image && !block_ && !props_) throw Error("A background image needs a document or its properties");
  if (!image)
    SetBackgroundImage(nullptr);
  else if (block_)
    SetBackgroundImage(block_->DataCollection()->AdoptQXObject(std::move(image)));
  else
    SetBackgroundImage(props_->AdoptQXObject(std::move(image)));
}

bool TQXTextStyle::BackgroundImageLoad(TQXCustomTextReader* reader, std::u16string_view loadPath,
                                       std::u16string_view url) {
  if (!block_) return false;
  TQXRTFDataCollectionBase* document = block_->DataCollection();
  TQXTextObj carrier;
  carrier.SetDataCollection(document);
  // A request that fails also drops the image that was set before.
  SetBackgroundImage(document->RequestHTTPImage(reader, loadPath, url, &carrier) ? carrier.ObjRef()
                                                                                 : nullptr);
  TQXObject* image = BackgroundImage();
  if (image && (image->WidthTW() == 0 || image->HeightTW() == 0)) {  // a part of a mail
    image->SetWidthTW(image->ContentsWidth());
    image->SetHeightTW(image->ContentsHeight());
  }
  return image != nullptr;
}

// An absent attribute gives tsIgnore, which differs from one that is present with the bits off.
// One set bit of the mask is enough for tsTRUE.
TThreeState TQXTextStyle::AGetFlag(uint8_t code, uint32_t mask) const {
  const auto value = AGet(code);
  if (!value) return tsIgnore;
  return (static_cast<uint32_t>(*value) & mask) != 0 ? tsTRUE : tsFALSE;
}

TThreeState TQXTextStyle::AGetCharStyle(WrtStyle styles) const {
  if (AGetFlag(attr::CharStyleMask, BitsOf(styles)) != tsTRUE) return tsIgnore;
  const auto on = WrtStyle::FromBits(static_cast<uint16_t>(AGetDef(attr::CharStyleON, 0)));
  return (on & styles) == styles ? tsTRUE : tsFALSE;
}

bool TQXTextStyle::AGetStylesEx(WrtStyle& on, WrtStyle& mask) const {
  const auto stored = AGet(attr::CharStyleON);
  if (!stored) return false;
  // Where no mask is stored, the bits of CharStyleON decide themselves: they count as on and all
  // others stay open.
  const auto decided = WrtStyle::FromBits(static_cast<uint16_t>(AGetDef(attr::CharStyleMask, *stored)));
  // What the caller's mask already decides is left alone, so the first object asked wins. With 3
  // stored in both codes, a mask of 1 and nothing on, bit 2 is added and the mask becomes 3. The
  // mask must be widened last, or nothing would be added.
  on = on | ((WrtStyle::FromBits(static_cast<uint16_t>(*stored)) & decided) - mask);
  mask = mask | decided;
  return true;
}

Colour TQXTextStyle::AGetColor(uint8_t code) const {
  const auto index = AGet(code);
  return index && props_ ? props_->GetColorTable(*index) : kNoColour;
}

std::u16string TQXTextStyle::AGetFontName() const {
  const auto font = AGetInherited(attr::CharFont);
  return font && props_ ? props_->GetFontName(*font) : std::u16string();
}

// There are two kinds of nothing: nullopt when the attribute is absent, and an empty text when it
// is present but there are no properties to look its number up in.
std::optional<std::u16string> TQXTextStyle::AGetStringProp(uint8_t code) const {
  RequireTextCode(code);
  const auto number = AGet(code);
  if (!number) return std::nullopt;
  if (!props_) return std::u16string();
  const std::u16string& text = props_->ANumberToString(*number);
  const bool isMark = code == attr::NumberTEXTB || code == attr::NumberTEXTA || code == attr::NumberTEXT;
  return std::u16string(isMark ? CutMark(text) : text);
}

std::u16string TQXTextStyle::AGetDefStringProp(uint8_t code, std::u16string_view defaultValue) const {
  auto text = AGetStringProp(code);
  // The default stands in only for an absent attribute; a stored empty text is returned as it is.
  return text ? std::move(*text) : std::u16string(defaultValue);
}

std::u16string TQXTextStyle::ANumberToString(int number) const {
  return props_ ? props_->ANumberToString(number) : std::u16string();
}

std::string TQXTextStyle::ANumberToAnsiString(int number) const {
  return ToSystem(ANumberToString(number));
}

int TQXTextStyle::AStringToNumber(std::u16string_view text) const {
  return props_ ? props_->AStringToNumber(text) : 0;
}

// Styles are no part of the text. The record is the same as for the characters, so that a paragraph needs
// one.
void TQXTextStyle::RecordUndo() {
  if (block_ && block_->ActivateUNDO())
    block_->DataCollection()->UndoBufferSaveTo(this, qxuReplaceParText, qxutChangeAttributes);
}

// The result is the raw 24 bits without the sign: replacing -720 returns 16776496. A result of 0
// can mean a new word, an unchanged value or a replaced 0. The pointer to the word reaches into
// the list, so nothing may add or remove words between the search and the write.
int TQXTextStyle::ASet(uint8_t code, int value) {
  if (TQXTextStyle* holder = TemplateFor(code)) return holder->ASet(code, value);
  uint32_t* word = FindWord(code);
  const int replaced = word ? static_cast<int>(*word & kAttrValueMask) : 0;
  if (word && replaced == value) return 0;
  RecordUndo();
  if (word) {
    *word = AttrWord(code, value);
  } else {
    // Most paragraphs have a handful: one allocation in place of four.
    constexpr size_t kFirstCapacity = 6;
    if (words_.empty()) words_.reserve(kFirstCapacity);
    words_.push_back(AttrWord(code, value));
  }
  ANeedUpdateProps();
  return replaced;
}

TQXTextStyle& TQXTextStyle::ASetProp(uint8_t code, int value) {
  ASet(code, value);
  return *this;
}

void TQXTextStyle::ASetNeutral(uint8_t code, int value) {
  if (value == 0)
    ADel(code);
  else
    ASet(code, value);
}

void TQXTextStyle::ASetAdd(uint8_t code, uint32_t bits) {
  ASet(code, AGetDef(code, 0) | static_cast<int>(bits));
}

void TQXTextStyle::ASetDel(uint8_t code, uint32_t bits) {
  // Unlike ASetFlag with tsFALSE, this creates no word when the attribute is absent.
  if (const auto value = AGet(code)) ASet(code, *value & ~static_cast<int>(bits));
}

// With tsIgnore neither line applies and the attribute stays as it is. With tsFALSE an absent
// attribute is stored as 0, so that it is present afterwards.
void TQXTextStyle::ASetFlag(uint8_t code, uint32_t mask, TThreeState value) {
  if (value == tsTRUE) ASetAdd(code, mask);
  if (value == tsFALSE) ASet(code, AGetDef(code, 0) & ~static_cast<int>(mask));
}

void TQXTextStyle::AInc(uint8_t code, int offset, int minValue) {
  // The cap keeps the sum within 24 signed bits: 8388000 plus 1000 becomes 8388607, while 8389000
  // would read back as a negative number. The lower limit is applied last, so 360 less 720 with a
  // minimum of 0 gives 0.
  const int64_t sum = std::min<int64_t>(int64_t{AGetDef(code, 0)} + offset, kLargestAttrValue);
  ASet(code, static_cast<int>(std::max<int64_t>(sum, minValue)));
}

void TQXTextStyle::ASetAddCharStyle(WrtStyle styles) {
  ASetCharStyle(tsTRUE, styles);
}

void TQXTextStyle::ASetDelCharStyle(WrtStyle styles) {
  ASetCharStyle(tsFALSE, styles);
}

// Both codes are written, for a mask that stands alone means that its styles are on.
void TQXTextStyle::ASetCharStyle(TThreeState flag, WrtStyle styles) {
  if (flag == tsIgnore) {
    ASetDel(attr::CharStyleMask, BitsOf(styles));
    ASetDel(attr::CharStyleON, BitsOf(styles));
  } else {
    ASetAdd(attr::CharStyleMask, BitsOf(styles));
    // Switching styles off still stores a CharStyleON word, if only with 0. AGetStylesEx needs it,
    // for it reports nothing when that word is absent.
    ASetFlag(attr::CharStyleON, BitsOf(styles), flag);
  }
}

// Black has a fixed index and works without properties. Any other colour needs their table, and
// without it the attribute stays unchanged.
void TQXTextStyle::ASetColor(uint8_t code, Colour colour) {
  if (colour == kNoColour)
    ADel(code);
  else if (colour == 0)
    ASet(code, TQXRTFProps::kBlackColorIndex);
  else if (props_)
    ASet(code, props_->AddVisibleColor(colour));
}

void TQXTextStyle::ASetColorString(uint8_t code, std::u16string_view colour) {
  ASetColor(code, QXStringToColor(colour, kNoColour));
}

void TQXTextStyle::ASetFontName(std::u16string_view name) {
  // Missing properties count like an empty name, so the font attribute is deleted then too.
  const int font = props_ && !name.empty() ? props_->AddFontName(name) : -1;
  if (font < 0)
    ADel(attr::CharFont);
  else
    ASet(attr::CharFont, font);
}

void TQXTextStyle::ASetStringProp(uint8_t code, std::u16string_view text) {
  RequireTextCode(code);
  ASet(code, AStringToNumber(text));
}

void TQXTextStyle::ASetStringOrDelete(uint8_t code, std::u16string_view text) {
  if (text.empty())
    ADel(code);
  else
    ASetStringProp(code, text);
}

bool TQXTextStyle::ASetFromHTMLTag(uint8_t code, const TQXCustomHTMLTag& tag, std::u16string_view parameter) {
  const int index = tag.ParamIndex(parameter);
  if (index >= 0) ASet(code, tag.ParamValue(index, 0));
  return index >= 0;
}

void TQXTextStyle::ADel(uint8_t code) {
  ADelAllIn({code});
}

// Each code finds its own holder, for some stay with the paragraph while others go to the
// template. The own ones are only marked at first and then removed in one pass, with one undo
// record for all of them. If none is present, there is no record and no notice.
void TQXTextStyle::ADelAllIn(std::span<const uint8_t> codes) {
  std::array<bool, 256> goes{};
  for (uint8_t code : codes) {
    if (TQXTextStyle* holder = TemplateFor(code)) {
      holder->ADel(code);
      continue;
    }
    goes[code] = true;
  }
  const auto isGone = [&](uint32_t word) { return goes[AttrCode(word)]; };
  if (std::ranges::none_of(words_, isGone)) return;
  RecordUndo();
  std::erase_if(words_, isGone);
  ANeedUpdateProps();
}

void TQXTextStyle::ADelAllFromTo(uint8_t from, uint8_t to) {
  if (words_.empty()) return;
  RecordUndo();
  std::erase_if(words_, [=](uint32_t word) { return AttrCode(word) >= from && AttrCode(word) <= to; });
  ANeedUpdateProps();
}

void TQXTextStyle::ADelAllDefinedIn(const TQXTextStyle* source) {
  if (!source || words_.empty() || source->words_.empty()) return;
  RecordUndo();
  // Removing words one by one while searching the same list would read entries that have already
  // moved, so this object as its own source is cleared at once.
  if (source == this) return words_.clear();
  std::erase_if(words_, [source](uint32_t word) { return source->FindWord(AttrCode(word)) != nullptr; });
}

void TQXTextStyle::ADelAttr(AttrGroups groups) {
  std::array<uint8_t, 256> codes;
  size_t count = 0;
  const auto add = [&](uint8_t from, uint8_t to) {
    // The upper end must stay below 255: an 8-bit counter returns to 0 after 255 and the loop
    // would not end.
    for (uint8_t code = from; code <= to; ++code) codes[count++] = code;
  };
  if (groups.charAttr) add(1, attr::kLastChar);
  if (groups.parAttr) add(attr::kFirstPar, attr::kLastPar);
  if (groups.borderAttr) add(attr::kFirstBorder, attr::BorderFlags);
  ADelAllIn({codes.data(), count});
}

void TQXTextStyle::ClearCharAttributes(bool clearParAttrToo) {
  // Unlike ADelAttr, this works on the own words even while a template is in use.
  ADelAllFromTo(1, clearParAttrToo ? attr::kLastLayout : attr::kLastChar);
}

void TQXTextStyle::Clear() {
  if (!words_.empty() || !TabWords().empty()) RecordUndo();
  words_.clear();
  // Protected tab stops survive here, whereas AClear removes them regardless and records no undo.
  if (!Has(qxstystateProtectTabs)) SetTabWords({});
}

void TQXTextStyle::AClear() {
  words_.clear();
  SetTabWords({});
}

}  // namespace vexa
