// A style sheet as lines of attribute text, and as CSS.
#include <algorithm>
#include <vector>

#include "platform/files/stream.h"
#include "platform/runtime/blanks.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/attributes/attribute_items.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/text_bytes.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/belongings.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

using NamesById = std::unordered_map<int, std::u16string>;

// Older sheets hold the UTF-8 bytes of their attribute texts as characters of the system's code page.
std::string AttributeBytes(std::u16string_view text) {
  bool lost = false;
  // Text that went through the code page once gets its bytes back. On code page 1252 the two
  // characters "Ã¼" give C3 BC, which is valid UTF-8 for "ü". A real "ü" gives the single byte FC,
  // which is not valid, so the text is encoded by ToUtf8 instead.
  std::string bytes = ToSystem(text, &lost);
  return !lost && IsValidUtf8(bytes) ? bytes : ToUtf8(text);
}

// The first "=" of a line ends the name. A name that holds one therefore stands among the attributes too.
std::u16string LineName(std::u16string name) {
  std::ranges::replace(name, u'=', u'_');
  return name;
}

// Finds the name from before LineName. For the line name "a_b", a Name item "a=b" matches once its
// "=" is replaced, and "a=b" is returned. A Name item that does not match is passed over, and
// without a match the line's own name counts.
std::u16string WholeName(std::u16string_view lineName, std::string_view attributes) {
  while (const auto item = TakeAttributeItem(attributes))
    if (item->name == "Name" && LineName(FromUtf8(item->value)) == lineName) return FromUtf8(item->value);
  return std::u16string(lineName);
}

// The name in front of a rule, which may be a selector. A quotation mark would open a quotation there.
std::u16string SelectorText(std::u16string_view name) {
  std::u16string text;
  for (const char16_t c : name) {
    // The backslash is escaped as well, or one in the name would escape the character behind it.
    if (c == u'\'' || c == u'"' || c == u'\\') text += u'\\';
    text += c;
  }
  return text;
}

// Gives all that names a style the number which the style of the same name has now.
void FollowStyles(TQXRTFProps& props, const NamesById& oldNames) {
  std::unordered_map<int, int> newIds;
  // The new numbers are looked up by name, so the new sheet must be complete before this runs.
  for (const auto& [id, name] : oldNames) newIds[id] = props.ParStyles().GetID(name);
  // A number that the old sheet did not have becomes 0.
  const auto newId = [&](int id) { return newIds.contains(id) ? newIds[id] : 0; };

  // Each number may be mapped only once. If 1 becomes 2 and 2 becomes 1, a second pass over the
  // same paragraph would undo the first.
  for (TQXRTFDataCollectionBase* document : props.AttachedRTFDataCollections()) {
    for (const auto& block : document->Blocks()) block->SetStyleNr(newId(block->StyleNr()));
    for (TParagraph* paragraph = document->FirstPar(); paragraph; paragraph = paragraph->GlobalNext()) {
      paragraph->SetStyleNr(newId(paragraph->Style()));
      // One with a template would renumber the template's word a second time.
      if (const int id = paragraph->HasSourceTemplate() ? 0 : paragraph->AGetDef(attr::CharStyleSheet, 0))
        paragraph->ASetNeutral(attr::CharStyleSheet, newId(id));
      paragraph->MarkStale();
    }
  }
  props.Attributes().EnumCharAttr([&](int, TQXCharAttr& record) {
    if (const int id = newId(record.Value(attr::CharStyleSheet)))
      record.Set(attr::CharStyleSheet, id);
    else
      record.Remove(attr::CharStyleSheet);
  });
}

}  // namespace

// Writes one style as name, "=" and attributes. If LineName had to change the name, ownName asks
// for the real one among the attributes, where WholeName finds it on reading. A style without a
// name gives an empty line.
std::u16string TQXRTFStyleCollection::QXCSSLine(const TQXRTFStyleElement& element) const {
  if (element.Name().empty()) return {};
  const std::u16string name = LineName(element.Name());
  std::u16string line = name + u'=';
  if (element.IsDefault()) line += u"Default:1;";
  if (element.Locked().Has(qxClearDoesNotDelete)) line += u"NoClear:1;";
  if (element.Locked().Has(qxLoadDoesNotOverride)) line += u"NoOverride:1;";
  return line + FromUtf8(element.TextStyle().AGetQXSS({.names = true, .ownName = name != element.Name()}));
}

std::u16string TQXRTFStyleCollection::GetQXCSS() const {
  std::u16string text;
  for (const auto& element : items_) {
    if (IsOfOthers(*element, scope_)) continue;
    std::u16string line = QXCSSLine(*element);
    // A break inside a name or a text would end the line, and the attributes behind it would be lost.
    std::ranges::replace_if(
        line, [](char16_t c) { return c == u'\r' || c == u'\n'; }, u' ');
    // The break goes in front of a line and not behind it, so the text does not end with one, and
    // a nameless style leaves no blank line.
    if (!text.empty() && !line.empty()) text += u"\r\n";
    text += line;
  }
  return text;
}

void TQXRTFStyleCollection::SetQXCSS(std::u16string_view text, bool merge, uint32_t usedBy) {
  TStringList lines;
  lines.SetText(text);
  SetQXCSS(lines, merge, usedBy);
}

// Reads a sheet into this one. With merge the styles that are there stay and are added to. Without
// it the old ones go first: Clear removes them, but if other documents have styles here,
// LeaveToOthers only gives them up and DropUnused removes at the end what nobody has.
void TQXRTFStyleCollection::SetQXCSS(const TStringList& lines, bool merge, uint32_t usedBy) {
  NamesById oldNames;
  const bool beside = !merge && OthersHaveStyles();
  if (!merge) {
    // Must be noted before the styles go, since FollowStyles knows an old number only by its name.
    for (const auto& element : items_) oldNames.emplace(element->ID(), element->Name());
    if (!lockMode_.Has(qxNeverClearStyles)) defaultId_ = -1;  // its number will be another style's
    beside ? LeaveToOthers() : Clear();
  }
  for (int index = 0; index < lines.Count(); ++index) ReadLine(lines.Line(index), merge, usedBy);
  // Only after the last line, because a style may be based on one that a later line brings.
  ResolveOpenBaseStyles();
  if (!merge)  // the sheet has asked for them, and not the text
    for (const auto& element : items_) element->takenBy_ &= ~scope_;
  if (beside)
    DropUnused();
  else if (!merge && this == &props_.ParStyles())
    FollowStyles(props_, oldNames);
  props_.ReformatAll();
}

// Asks whether replacing the sheet would touch other documents. That can only be so for the
// paragraph styles, and only while the scope is less than all documents.
bool TQXRTFStyleCollection::OthersHaveStyles() const {
  return scope_ != kAllDocuments && this == &props_.ParStyles() &&
         (IsMadeBeside(scope_) || std::ranges::any_of(props_.AttachedRTFDataCollections(),
                                                      [this](TQXRTFDataCollectionBase* document) {
                                                        return document->DocumentBit() != scope_ &&
                                                               HoldsTextBeside(*document, nullptr);
                                                      }));
}

// What others have is theirs alone from now on. The rest is nobody's until DropUnused.
void TQXRTFStyleCollection::LeaveToOthers() {
  if (lockMode_.Has(qxNeverClearStyles)) return;
  for (const auto& element : items_) element->BelongTo(OthersOf(*element, scope_));
  // The selected style may be one of those that DropUnused deletes.
  selected_ = nullptr;
  lastId_ = kLastReservedId;
  AnnounceCleared();
}

// The order matters: first the texts and the character records move to the styles that are left,
// then the unused styles are deleted. Deleted earlier, GetStyle could no longer give the old name
// by which the new style is searched.
void TQXRTFStyleCollection::DropUnused() {
  for (const TQXRTFDataCollectionBase* document : props_.AttachedRTFDataCollections()) {
    if (document->DocumentBit() != 0) LinkOwnStyles(document->DocumentBit());
    LetTextFollow(document->DocumentBit());
  }
  // Also what an undo may bring back.
  props_.Attributes().EnumCharAttr([&](int, TQXCharAttr& record) {
    const TQXRTFStyleElement* old = GetStyle(record.Value(attr::CharStyleSheet));
    // Only records that point to a style without any user are changed. They get the style of the
    // same name in this scope, or lose the attribute if there is none.
    if (!old || old->usedBy_ != 0) return;
    if (const TQXRTFStyleElement* now = SearchWhole(old->Name(), scope_))
      record.Set(attr::CharStyleSheet, now->ID());
    else
      record.Remove(attr::CharStyleSheet);
  });
  DeleteIf([](const TQXRTFStyleElement& element) { return element.usedBy_ == 0; });
}

// Reads one line into a style. A line without a value is skipped. With merge a style of the same
// name is reused and gets the users added to those it has. Otherwise a new one is made.
void TQXRTFStyleCollection::ReadLine(std::u16string_view line, bool merge, uint32_t usedBy) {
  const auto halves = SplitNameValue(line);
  if (!halves.hasValue) return;
  const std::string attributes = AttributeBytes(halves.value);
  const std::u16string name = WholeName(halves.name, attributes);
  TQXRTFStyleElement* element = merge ? FindStyle(name) : nullptr;
  if (element)
    element->usedBy_ |= usedBy;
  else
    element = Add(name, usedBy);
  element->TextStyle().ASetQXSS(attributes, {}, element);
  element->SetName(element->Name());  // the text may have held another
}

void TQXRTFStyleCollection::SaveToFile(std::u16string_view path) const {
  TMemoryStream(BytesForTextFile(GetQXCSS())).SaveToFile(path);
}

void TQXRTFStyleCollection::LoadFromFile(std::u16string_view path, bool merge, uint32_t usedBy) {
  TStringList lines;
  lines.LoadFromFile(path);
  SetQXCSS(lines, merge, usedBy);
}

// Gives one rule per style. Those without a name have no selector and are left out, as are those
// of other documents. A quotation mark in a name comes out with a backslash before it.
void TQXRTFStyleCollection::GetCSSStringList(TStringList& lines) const {
  for (const auto& element : items_)
    if (!element->Name().empty() && !IsOfOthers(*element, scope_))
      lines.Add(SelectorText(element->NameNoSpace()) + u'{' +
                Flattened(element->TextStyle())->AGet_CSS({.addBorderProps = true}) + u'}');
}

std::u16string TQXRTFStyleCollection::GetCSS() const {
  TStringList lines;
  GetCSSStringList(lines);
  return lines.Text();
}

// The hook works on the shared properties and may change styles that other documents use too.
// Their looks are therefore kept beforehand, and each of those documents gets a style of its own
// with the former look wherever the hook changed it. Returns the hook's count.
int TQXRTFStyleCollection::SetCSS(std::u16string_view css, bool merge,
                                  TQXLoadCSSIntoStyleCollectionModes modes) {
  if (!QXCSSLoadStyleSheetHook) throw Error("CSS Support requires unit QXIOCSS.");
  // The pointer refers to an element that items_ owns, so the element has to outlive the call of
  // the hook. The look is a copy from before it.
  struct Taken {
    TQXRTFStyleElement* style;
    StyleLook look;
  };
  std::vector<Taken> taken;
  if (OthersHaveStyles())
    for (const auto& element : items_)
      if (OthersOf(*element, scope_) != 0) taken.push_back({element.get(), element->Look()});
  const int count = QXCSSLoadStyleSheetHook(!merge, props_, css, modes);
  // A style that looks as before can stay shared and needs no copy.
  std::erase_if(taken, [](const Taken& each) { return each.style->Look() == each.look; });
  for (const TQXRTFDataCollectionBase* document : props_.AttachedRTFDataCollections()) {
    const uint32_t other = document->DocumentBit();
    if (taken.empty() || other == scope_) continue;
    for (const Taken& each : taken) {
      // This document did not have the style, so it needs no copy of it.
      if ((OthersOf(*each.style, scope_) & other) == 0) continue;
      const bool isOfText = each.style->IsOfText();
      TQXRTFStyleElement* own = AddOwn(*each.style, other);
      own->SetLook(each.look);
      own->ofEditor_ = !isOfText && (own->madeBy_ & other) != 0;
    }
    // Only when all copies for this document exist, so that its styles and its text can go over to
    // them.
    LinkOwnStyles(other);
    LetTextFollow(other);
  }
  return count;
}

// Finds the style for all documents that bears the name of this scope's own one, and makes it if
// there is none; a new one gets only the name here. Null means that the scope has no such style or
// that its style belongs to all already.
TQXTextStyle* TQXRTFStyleCollection::CommonBeside(const TQXTextStyle& style) {
  const TQXRTFStyleElement* own = SearchWhole(style.Name(), scope_);
  if (!own || own->usedBy_ == kAllDocuments) return nullptr;
  for (const auto& element : items_)
    if (element->usedBy_ == kAllDocuments && SameText(element->Name(), style.Name()))
      return &element->TextStyle();
  TQXRTFStyleElement* element = AppendNumbered();
  element->SetName(style.Name());
  return &element->TextStyle();
}

void TQXRTFStyleCollection::LoadCSS(std::u16string_view path, bool merge) {
  TStringList lines;
  lines.LoadFromFile(path);
  SetCSS(lines.Text(), merge, {qxAddEmptyStyles});
}

}  // namespace vexa
