// The text of a paragraph: its characters, their attribute words and their objects.
#include <algorithm>

#include "host/paragraph/character_attributes.h"
#include "host/paragraph/par_interface.h"
#include "host/paragraph/tree_edits.h"
#include "platform/files/stream.h"
#include "platform/graphics/colours.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/io/text_bytes.h"
#include "wordproc/core/paragraph/place_edits.h"

namespace vexa {
namespace {

// The attribute word for new characters at a position.
uint32_t ResolveCharAttr(const TParagraph& par, int pos, int32_t source) {
  // A positive source is a word from the host: its index is translated, and its flags are added
  // again unchanged.
  if (source > 0) return HostAttrIndex(*par.RTFProps(), source) | (source & kCharFlagsMask);
  // The new text takes the look of a character already there, without its flags. The position is
  // clamped, so INT32_MAX in a text of 5 characters means character 4. An empty text falls through
  // to the cases below.
  if (source >= IQXParInterface::kAttrOfTextOrParagraph && par.CharCount() > 0)
    return CharAttrIndex(par.CharAttr(std::clamp(pos, 0, par.CharCount() - 1)));
  switch (source) {
    case IQXParInterface::kAttrOfTextOrPlainText:
    case IQXParInterface::kAttrOfPlainText: return par.Document()->ANSITextAttr()->CharAttr();
    case IQXParInterface::kAttrOfTextOrParagraph:
    case IQXParInterface::kAttrOfParagraph: return par.LoadedCharAttr();
    case IQXParInterface::kAttrForTyping: return par.Document()->DefaultAttr()->CharAttr();
    default: return 0;
  }
}

// Where the look of a character is sought, the first that defines a value first.
std::array<TQXCharAttr, 3> LooksAt(const TParagraph& par, int pos) {
  const TQXAttrCache& table = par.RTFProps()->Attributes();
  const TQXCharAttr plain = par.Document()->ANSITextAttr()->CA();
  TQXCharAttr ofParagraph;
  par.AGetCharProps(ofParagraph);
  // The order decides which value wins. In an empty paragraph its own attributes come before the
  // word of its end; with text, the character comes before the paragraph. A position past the end
  // takes the last character.
  if (par.CharCount() == 0) return {ofParagraph, table.GetCharAttr(par.LoadedCharAttr()), plain};
  return {table.GetCharAttr(par.CharAttr(std::min(pos, par.CharCount() - 1))), ofParagraph, plain};
}

// An undefined value reads as -1 and so falls below the default least of 0, and the next look is
// asked. A higher least also passes over small stored values.
std::optional<int> ValueAt(const TParagraph& par, int pos, int code, int least = 0) {
  for (const TQXCharAttr& look : LooksAt(par, pos))
    if (look.GetDef(code, -1) >= least) return look.Value(code);
  return std::nullopt;
}

int32_t ColourAt(const TParagraph& par, int pos, int code) {
  const std::optional<int> index = ValueAt(par, pos, code);
  const Colour colour = index ? par.RTFProps()->GetColorTable(*index) : kNoColour;
  // The mark for "no colour" goes out as it is; only a real colour is converted to RGB.
  return static_cast<int32_t>(colour == kNoColour ? colour : ColourToRgb(colour));
}

// The bounds are 64 bits wide so that a position plus a count can't overflow in the callers. What
// lies outside the text is left out, and each word keeps its flags.
void SetIndexes(TParagraph& par, int64_t from, int64_t to, uint32_t index) {
  if (!par.NeedAttr()) return;
  for (int64_t pos = std::max<int64_t>(from, 0); pos < std::min<int64_t>(to, par.CharCount()); ++pos)
    par.CharAttr()[pos] = WithCharAttrIndex(par.CharAttr()[pos], index);
}

// The layout counts the numbers, and is not worth its time for other texts.
bool ShowsNumbers(const TParagraph* par, bool withChildren) {
  // The walk ends at the paragraph behind the last inner child, or at the end of the chain if
  // there is none. Without children only the first paragraph is tested.
  const TParagraph* end = par && withChildren ? par->LastInnerChild()->Next() : nullptr;
  for (; par && par != end; par = par->Next()) {
    if (par->GetNumberStyle()) return true;
    if (!withChildren) break;
  }
  return false;
}

// The text of the paragraph that goes; links, fields and bookmarks that reach beyond it stay.
TextSpan BeforeReplacing(TParagraph& par, int64_t pos, int64_t length) {
  // A length of INT32_MAX from position 3 in a text of 10 gives 3 to 10, and a negative length
  // gives an empty span. Callers must go on with the span returned, not with their own numbers, as
  // keeping pairs whole may change it.
  const int64_t start = std::clamp<int64_t>(pos, 0, par.CharCount()),
                end = std::clamp<int64_t>(start + std::max<int64_t>(length, 0), start, par.CharCount());
  return KeepPairsWhole({{&par, static_cast<int>(start)}, {&par, static_cast<int>(end)}});
}

void ClosePair(TQXTextObj& opening, TQXTextObj& closing) {
  // Both halves share the modes of the opening one and differ only in the bit for their side. The
  // tag taken from the opening object ties them together, replacing any it had before.
  const TQXTextObjModes modes = opening.Mode() - TQXTextObjModes{qxobjIsOpening, qxobjIsClosing};
  opening.SetMode(modes | TQXTextObjModes{qxobjIsOpening});
  closing.SetMode(modes | TQXTextObjModes{qxobjIsClosing});
  closing.SetTag(opening.NewTag());
}

}  // namespace

Status TQXParStyleInterface::SetText(WideArgument text, int32_t attr) {
  return Edit([&] {
    ChangeTexts([&](TParagraph& par) {
      if (par.IsTable()) return;
      // The word is resolved while the old text is still there, because it may be that of the
      // first character.
      const uint32_t word = ResolveCharAttr(par, 0, attr);
      KeepPairsOutsideText(par);
      par.SetText(WithLineBreaks(WideView(text)), word);
    });
  });
}

Status TQXParStyleInterface::AppendText(WideArgument text, int32_t attr) {
  // The largest position also makes ResolveCharAttr choose the look of the last character.
  return InsertText(INT32_MAX, text, attr);
}

Status TQXParStyleInterface::InsertText(int32_t pos, WideArgument text, int32_t attr) {
  return Edit([&] {
    ChangeTexts([&](TParagraph& par) {
      if (!par.IsTable()) par.Insert(pos, WithLineBreaks(WideView(text)), ResolveCharAttr(par, pos, attr));
    });
  });
}

Status TQXParStyleInterface::DeleteChar(int32_t pos, int32_t count) {
  return Edit([&] {
    ChangeTexts([&](TParagraph& par) {
      const TextSpan part = BeforeReplacing(par, pos, count);
      par.DeleteChars(part.start.pos, part.end.pos - part.start.pos);
    });
  });
}

Status TQXParStyleInterface::ReplaceText(int32_t pos, int32_t length, WideArgument text) {
  return Edit([&] {
    ChangeText([&](TParagraph& par) {
      // RequireText stands before the span is worked out, so a paragraph it refuses is left
      // untouched.
      const TextSpan part = BeforeReplacing(RequireText(par), pos, length);
      par.Replace(part.start.pos, part.end.pos - part.start.pos, WithLineBreaks(WideView(text)));
    });
  });
}

Status TQXParStyleInterface::GetText(char16_t** text) {
  auto read = [](TParagraph& par) { return par.GetText({.numberText = true}); };
  // Number texts are known only after layout, so a laid out document is asked for just when this
  // paragraph has a number style.
  return ShowsNumbers(ProcessChars(), false) ? ReadLaidOut(text, u"", read) : Read(text, u"", read);
}

Status TQXParStyleInterface::GetAllText(WordBool withNumberText, char16_t** text) {
  auto read = [&](TParagraph& par) { return par.GetAllText({.numberText = withNumberText != 0}); };
  // Here one numbered paragraph among the inner children is enough to need the layout.
  return withNumberText && ShowsNumbers(ProcessChars(), true) ? ReadLaidOut(text, u"", read)
                                                              : Read(text, u"", read);
}

Status TQXParStyleInterface::GetSubText(int32_t pos, int32_t length, char16_t** text) {
  return Read(text, u"", [&](TParagraph& par) { return par.GetSubText(pos, length); });
}

Status TQXParStyleInterface::HasText(WideArgument text, WordBool matchCase, WordBool* found) {
  // The host says whether case matters, the search whether to ignore it, hence the negation.
  return Read(found, false, [&](TParagraph& par) { return par.HasTextW(WideView(text), true, !matchCase); });
}

Status TQXParStyleInterface::Get_CharCount(int32_t* value) {
  return Read(value, -1, [](TParagraph& par) { return par.CharCount(); });
}

Status TQXParStyleInterface::GetChar(int32_t index, char16_t* character) {
  return Read(character, 0, [&](TParagraph& par) { return par.CharItem(index); });
}

Status TQXParStyleInterface::SetChar(int32_t index, char16_t character) {
  return Edit([&] {
    ChangeText([&](TParagraph& par) {
      // An index outside the text is passed over without an error.
      if (par.InText(index)) par.SetCharItem(index, character);
    });
  });
}

// ---- In a format ----

Status TQXParStyleInterface::LoadFromFile(WideArgument fileName, WideArgument format, int32_t mode) {
  return Edit([&] {
    TQXParLoadOptions options;
    options.Put(qxloadpar_ClearIndents, mode & kFileNoIndents);
    options.Put(qxloadpar_ClearShading, mode & kFileNoShading);
    options.Put(qxloadpar_UseWritingAttr, mode & kFileWritingAttr);
    options.Put(qxloadpar_AsChildrenPar, mode & kFileAsChildren);
    ChangeText([&](TParagraph& par) {
      // Both checks come before the reader touches the paragraph. An empty format is replaced by
      // AUTO, which LoadFromString does not do.
      RequireText(RequireIdle(par))
          .LoadFromFile(WideView(fileName), WideView(format).empty() ? u"AUTO" : WideView(format), options);
    });
  });
}

Status TQXParStyleInterface::LoadFromString(WideArgument text, WideArgument format, int32_t mode) {
  return Edit([&] {
    TQXParLoadOptions options;
    // The sense is the reverse of that for files: with mode 0 a string is loaded as children, a
    // file is not.
    options.Put(qxloadpar_AsChildrenPar, !(mode & kStringNotAsChildren));
    options.Put(qxloadpar_ClearIndents, mode & kStringNoIndents);
    options.Put(qxloadpar_ClearShading, mode & kStringNoShading);
    options.Put(qxloadpar_UseWritingAttr, mode & kStringWritingAttr);
    // The text is turned into bytes before the change begins.
    TMemoryStream stream(BytesForReader(WideView(text), WideView(format)));
    ChangeText([&](TParagraph& par) {
      RequireText(RequireIdle(par)).LoadFromStream(stream, WideView(format), {}, options);
    });
  });
}

Status TQXParStyleInterface::SaveToString(WideArgument format, WordBool childrenOnly, char16_t** text) {
  return ReadLaidOut(text, u"",
                     [&](TParagraph& par) { return par.SaveToString(childrenOnly, WideView(format)); });
}

// ---- Attribute words ----

Status TQXParStyleInterface::GetCharAttr(int32_t index, int32_t* attr) {
  return Read(attr, 0, [&](TParagraph& par) {
    // In a text of 3 characters, index 9 answers for character 2. A negative index, or any index
    // in an empty text, answers with the word of the end.
    const int pos = std::min(index, par.CharCount() - 1);
    return pos < 0 ? par.LoadedCharAttr() : par.CharAttr(pos);
  });
}

Status TQXParStyleInterface::SetCharAttr(int32_t index, int32_t attr) {
  return Edit([&] {
    ChangeText([&](TParagraph& par) {
      const uint32_t word = HostAttrIndex(*par.RTFProps(), attr);
      // A negative index stands for the end of the text, as in GetCharAttr, but an index past the
      // last character changes nothing here.
      if (index < 0)
        par.SetLoadedCharAttr(word);
      else
        SetIndexes(par, index, int64_t{index} + 1, word);
    });
  });
}

Status TQXParStyleInterface::ReplaceCharAttr(int32_t pos, int32_t count, int32_t attr) {
  return Edit([&] {
    ChangeText([&](TParagraph& par) {
      SetIndexes(par, pos, int64_t{pos} + count, HostAttrIndex(*par.RTFProps(), attr));
    });
  });
}

Status TQXParStyleInterface::ClearCharAttr() {
  return Edit([&] {
    // With a paragraph the looks of its characters are cleared, otherwise the character attributes
    // of the style.
    if (ProcessChars())
      ChangeTexts(ClearCharacterLooks);
    else
      ChangeStyles([](TQXTextStyle& style) { style.ClearCharAttributes(true); });
  });
}

Status TQXParStyleInterface::CharAttr(int32_t index, IQXAttrInterface** attributes) {
  return Read(attributes, nullptr, [&](TParagraph& par) -> IQXAttrInterface* {
    if (!par.InText(index)) return nullptr;
    // One object serves all calls and stays owned by this one. A second call moves it, so an
    // interface handed out earlier then speaks of the new character as well.
    if (!character_) character_ = std::make_unique<CharacterAttributes>();
    character_->SetPos(par, index);
    return character_->HostInterface();
  });
}

Status TQXParStyleInterface::GetCharFontAt(int32_t pos, char16_t** name) {
  return Read(name, u"", [&](TParagraph& par) {
    const std::optional<int> font = ValueAt(par, pos, attr::CharFont);
    return font ? par.RTFProps()->GetFontName(*font) : QXDefaultFontName();
  });
}

Status TQXParStyleInterface::GetCharSizeAt(int32_t pos, int32_t* size) {
  return Read(size, 0, [&](TParagraph& par) {
    // With a least value of 1 a stored size of 0 counts as undefined. The default is converted to
    // the stored unit, so both answers are in the same measure.
    return ValueAt(par, pos, attr::CharFontSize, 1).value_or(QXStoredFontSize(QXDefaultFontSize));
  });
}

Status TQXParStyleInterface::GetCharStyleAt(int32_t pos, int32_t* styles) {
  return Read(styles, 0, [&](TParagraph& par) {
    WrtStyle on, decided;
    for (const TQXCharAttr& look : LooksAt(par, pos)) {
      // A style is taken only from the first look that decides it. If the character switches bold
      // off and the paragraph switches it on, bold stays off. For this, decided may grow only
      // after the line that uses it.
      on = on | ((look.StylesOn() & look.StyleMask()) - decided);
      decided = decided | look.StyleMask();
    }
    return on.ToBits();
  });
}

Status TQXParStyleInterface::GetCharColorAt(int32_t pos, int32_t* color) {
  return Read(color, 0, [&](TParagraph& par) { return ColourAt(par, pos, attr::CharColor); });
}

Status TQXParStyleInterface::GetCharBGColorAt(int32_t pos, int32_t* color) {
  return Read(color, -1, [&](TParagraph& par) { return ColourAt(par, pos, attr::CharBGColor); });
}

// ---- Text objects ----

Status TQXParStyleInterface::CharObj(int32_t index, IQXTextObj** object) {
  return Read(object, nullptr, [&](TParagraph& par) -> IQXTextObj* {
    if (!par.IsCharObject(index)) return nullptr;
    // This object is shared too: the next call points it at another text object.
    object_.SetThisObj(par.GetObjectRef(index));
    return &object_;
  });
}

Status TQXParStyleInterface::InsertNewObject(int32_t pos, int32_t type, WordBool pairwise,
                                             int64_t openingObject, int32_t attr, WideArgument name,
                                             WideArgument source, int32_t* object) {
  return Edit(object, 0, [&](TParagraph& par) {
    BeginChange(par);
    // A type outside the range becomes a plain text object, always single, and the reference to an
    // opening object is then ignored.
    const bool known = type >= qxobjMergeField && type <= qxobjCondition;
    TQXTextObj* opening = known ? TextObjectOfReference(openingObject, par.Document()) : nullptr;
    // A reference that leads to no object of this document inserts nothing, rather than leaving a
    // closing half alone.
    if (known && openingObject != 0 && !opening) return 0;
    // A host builds a pair in two calls: first pairwise with reference 0 for the opening half,
    // then with the reference that call returned for the closing half. A valid reference wins over
    // the pairwise flag.
    const ObjectHalf half = opening             ? ObjectHalf::Closing
                            : known && pairwise ? ObjectHalf::Opening
                                                : ObjectHalf::Single;
    TQXTextObj* made =
        RequireText(par).InsertNewObject(pos, known ? static_cast<TQXTextObjType>(type) : qxobjTextObject,
                                         half, ResolveCharAttr(par, pos, attr));
    if (!made) return 0;
    if (opening) ClosePair(*opening, *made);
    made->SetName(WideView(name));
    made->SetSource(WideView(source));
    made->SetIsFromHost(true);
    return ReferenceOf(made);
  });
}

}  // namespace vexa
