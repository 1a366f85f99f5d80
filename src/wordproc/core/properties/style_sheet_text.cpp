// A style sheet as lines of attribute text, and as CSS.
#include <algorithm>
#include <unordered_set>
#include <vector>

#include "platform/files/stream.h"
#include "platform/runtime/blanks.h"
#include "platform/text/code_pages.h"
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
  std::string bytes = ToSystem(text, &lost);
  return !lost && IsValidUtf8(bytes) ? bytes : ToUtf8(text);
}

// The first "=" of a line ends the name. A name that holds one therefore stands among the attributes too.
std::u16string LineName(std::u16string name) {
  std::ranges::replace(name, u'=', u'_');
  return name;
}

std::u16string WholeName(std::u16string_view lineName, std::string_view attributes) {
  while (const auto item = TakeAttributeItem(attributes))
    if (item->name == "Name" && LineName(FromUtf8(item->value)) == lineName) return FromUtf8(item->value);
  return std::u16string(lineName);
}

// The name in front of a rule, which may be a selector. A quotation mark would open a quotation there.
std::u16string SelectorText(std::u16string_view name) {
  std::u16string text;
  for (const char16_t c : name) {
    if (c == u'\'' || c == u'"' || c == u'\\') text += u'\\';
    text += c;
  }
  return text;
}

// Gives all that names a style the number which the style of the same name has now.
void FollowStyles(TQXRTFProps& props, const NamesById& oldNames) {
  std::unordered_map<int, int> newIds;
  for (const auto& [id, name] : oldNames) newIds[id] = props.ParStyles().GetID(name);
  const auto newId = [&](int id) { return newIds.contains(id) ? newIds[id] : 0; };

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
    if ((element->usedBy_ & scope_) == 0) continue;
    std::u16string line = QXCSSLine(*element);
    // A break inside a name or a text would end the line, and the attributes behind it would be lost.
    std::ranges::replace_if(
        line, [](char16_t c) { return c == u'\r' || c == u'\n'; }, u' ');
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

void TQXRTFStyleCollection::SetQXCSS(const TStringList& lines, bool merge, uint32_t usedBy) {
  NamesById oldNames;
  const bool beside = !merge && OthersHaveText();
  if (!merge) {
    for (const auto& element : items_) oldNames.emplace(element->ID(), element->Name());
    if (!lockMode_.Has(qxNeverClearStyles)) defaultId_ = -1;  // its number will be another style's
    beside ? LeaveToOthers() : Clear();
  }
  for (int index = 0; index < lines.Count(); ++index) ReadLine(lines.Line(index), merge, usedBy);
  ResolveOpenBaseStyles();
  if (beside)
    FollowBesideOthers(oldNames);
  else if (!merge && this == &props_.ParStyles())
    FollowStyles(props_, oldNames);
  props_.ReformatAll();
}

bool TQXRTFStyleCollection::OthersHaveText() const {
  return scope_ != kAllDocuments && this == &props_.ParStyles() &&
         std::ranges::any_of(props_.AttachedRTFDataCollections(), [this](TQXRTFDataCollectionBase* document) {
           return document->InRTFProps() != scope_ && HoldsTextBeside(*document, nullptr);
         });
}

// What other texts have brought or changed is theirs alone from now on. The rest is nobody's, and found by no
// name, until FollowBesideOthers deletes it.
void TQXRTFStyleCollection::LeaveToOthers() {
  if (lockMode_.Has(qxNeverClearStyles)) return;
  for (const auto& element : items_) {
    if (const auto change = std::move(element->changeByText_)) {
      element->usedBy_ = change->documents;
      element->ofGuest_ = change->ofGuest;
    } else if (element->usedBy_ == kAllDocuments) {
      element->usedBy_ = 0;
    }
    element->usedBy_ &= ~scope_;
  }
  selected_ = nullptr;
  lastId_ = kLastReservedId;
  AnnounceCleared();
}

// The style that a document has now in place of an old one. What the new sheet lacks stays for other
// documents.
int TQXRTFStyleCollection::Successor(int id, uint32_t document) {
  TQXRTFStyleElement* old = GetStyle(id);
  if (!old) return 0;
  if ((old->usedBy_ & document) != 0) return id;
  if (const TQXRTFStyleElement* found = GetStyle(old->Name(), document)) return found->ID();
  if (document == scope_) return 0;
  old->usedBy_ |= document;
  return id;
}

void TQXRTFStyleCollection::FollowBesideOthers(const NamesById& oldNames) {
  const auto successor = [&](int id, uint32_t document) {
    return oldNames.contains(id) ? Successor(id, document) : 0;
  };
  const auto follow = [&](TQXTextStyle& style, uint32_t document) {
    style.SetStyleNr(successor(style.Style(), document));
    if (const int id = style.HasSourceTemplate() ? 0 : style.AGetDef(attr::CharStyleSheet, 0))
      style.ASetNeutral(attr::CharStyleSheet, successor(id, document));
  };
  TQXAttrCache& attributes = props_.Attributes();
  const auto setStyle = [](TQXCharAttr& record, int id) {
    id > 0 ? record.Set(attr::CharStyleSheet, id) : record.Remove(attr::CharStyleSheet);
  };

  for (TQXRTFDataCollectionBase* document : props_.AttachedRTFDataCollections()) {
    const uint32_t number = document->InRTFProps() != 0 ? document->InRTFProps() : kAllDocuments;
    for (const auto& block : document->Blocks()) block->SetStyleNr(successor(block->StyleNr(), number));
    for (TParagraph* paragraph = document->FirstPar(); paragraph; paragraph = paragraph->GlobalNext()) {
      follow(*paragraph, number);
      for (uint32_t& word : paragraph->CharAttr()) {
        const int id = attributes.GetCharAttr(CharAttrIndex(word)).Value(attr::CharStyleSheet);
        const int now = id > 0 ? successor(id, number) : id;
        if (now == id) continue;
        TQXCharAttr record = attributes.GetCharAttr(CharAttrIndex(word));
        setStyle(record, now);
        attributes.SetCharAttr(word, record);
      }
      paragraph->MarkStale();
    }
  }
  // Styles that stay for others keep what they are based on, which then stays too.
  std::unordered_set<const TQXRTFStyleElement*> followed;
  for (size_t count = 1; count != followed.size();) {
    count = followed.size();
    for (const auto& element : items_) {
      const bool stays = element->usedBy_ != 0 && element->usedBy_ != kAllDocuments;
      if (!stays || !followed.insert(element.get()).second) continue;
      TQXTextStyle& style = element->TextStyle();
      follow(style, element->usedBy_);
      if (CheckStyleIntegrity(&style, style.Style()) != kStyleSound) style.SetStyleNr(0);
    }
  }
  // Also what an undo may bring back.
  attributes.EnumCharAttr([&](int, TQXCharAttr& record) {
    const int id = record.Value(attr::CharStyleSheet);
    const TQXRTFStyleElement* old = oldNames.contains(id) ? GetStyle(id) : nullptr;
    if (old && old->usedBy_ == 0) setStyle(record, Successor(id, scope_));
  });
  DeleteIf([](const TQXRTFStyleElement& element) { return element.usedBy_ == 0; });
}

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

void TQXRTFStyleCollection::GetCSSStringList(TStringList& lines) const {
  for (const auto& element : items_)
    if (!element->Name().empty() && (element->usedBy_ & scope_) != 0)
      lines.Add(SelectorText(element->NameNoSpace()) + u'{' +
                Flattened(element->TextStyle())->AGet_CSS({.addBorderProps = true}) + u'}');
}

std::u16string TQXRTFStyleCollection::GetCSS() const {
  TStringList lines;
  GetCSSStringList(lines);
  return lines.Text();
}

int TQXRTFStyleCollection::SetCSS(std::u16string_view css, bool merge,
                                  TQXLoadCSSIntoStyleCollectionModes modes) {
  if (!QXCSSLoadStyleSheetHook) throw Error("CSS Support requires unit QXIOCSS.");
  if (OthersHaveText()) {
    // The rules are for the environment's styles, not for what other texts have made of them.
    NamesById oldNames;
    std::vector<TQXRTFStyleElement*> changed;
    for (const auto& element : items_) {
      oldNames.emplace(element->ID(), element->Name());
      if (element->changeByText_ && (element->changeByText_->documents & ~scope_) != 0)
        changed.push_back(element.get());
    }
    for (TQXRTFStyleElement* element : changed) {
      const auto change = std::move(element->changeByText_);
      TQXRTFStyleElement* own = AppendNumbered();
      own->SetName(element->Name());
      own->CopySettings(*element);
      own->SetLook((change->documents & scope_) != 0 ? element->Look() : change->before);
      element->usedBy_ = change->documents & ~scope_;
      element->ofGuest_ = change->ofGuest;
    }
    if (!changed.empty()) FollowBesideOthers(oldNames);
  }
  return QXCSSLoadStyleSheetHook(!merge, props_, css, modes);
}

void TQXRTFStyleCollection::LoadCSS(std::u16string_view path, bool merge) {
  TStringList lines;
  lines.LoadFromFile(path);
  SetCSS(lines.Text(), merge, {qxAddEmptyStyles});
}

}  // namespace vexa
