// Which styles each document has. What one does to its own never shows in the text of another.
#include <algorithm>
#include <unordered_map>
#include <vector>

#include "platform/runtime/numbers.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {

void TQXRTFStyleCollection::SelectFor(uint32_t document, std::u16string_view name) {
  AddFor(document, name)->madeBy_ |= document;
}

TQXRTFStyleElement* TQXRTFStyleCollection::SelectedFor(uint32_t document) const {
  const auto own = selectedFor_.find(document);
  TQXRTFStyleElement* style = own == selectedFor_.end() ? selected_ : GetStyle(own->second);
  return style && IsOfOthers(*style, document) ? SearchWhole(style->Name(), document) : style;
}

int TQXRTFStyleCollection::DefaultID(uint32_t document) const {
  if (document == 0) document = InScope(kAllDocuments);
  const auto own = defaultFor_.find(document);
  const int id = own == defaultFor_.end() ? defaultId_ : own->second;
  const TQXRTFStyleElement* style = GetStyle(id);
  if (!style || !IsOfOthers(*style, document)) return id;
  style = SearchWhole(style->Name(), document);
  return style ? style->ID() : 0;
}

void TQXRTFStyleCollection::SetDefaultID(int id) {
  if (props_.arrival_ && props_.arrival_->Document() != kAllDocuments) {
    defaultFor_[props_.arrival_->Document()] = id;
    return;
  }
  defaultFor_.erase(scope_);
  defaultId_ = id;
}

bool TQXRTFStyleCollection::IsOfOthers(const TQXRTFStyleElement& element, uint32_t document) const {
  if (document == 0 || document == kAllDocuments) return false;
  if ((element.usedBy_ & document) == 0) return true;
  const TQXRTFStyleElement* own = element.IsOfText() ? nullptr : SearchWhole(element.Name(), document);
  return own && own->ComesBefore(element);
}

// What a style is based on is part of its look.
void TQXRTFStyleCollection::NoteTaken(TQXRTFStyleElement* element, uint32_t document) const {
  if (document == kAllDocuments || document == kPieceBeingRead) return;
  for (int links = 0; element && links < kMaxBaseStyles; ++links) {
    element->takenBy_ |= document;
    element = element->TextStyle().ABaseStyleElement();
  }
}

// The other documents that have the style, as it is.
uint32_t TQXRTFStyleCollection::OthersOf(const TQXRTFStyleElement& element, uint32_t document) {
  return (element.usedBy_ == kAllDocuments ? element.takenBy_ | element.madeBy_ : element.usedBy_) &
         ~document;
}

void TQXRTFStyleElement::BelongTo(uint32_t documents) {
  if (usedBy_ == kAllDocuments) ofEditor_ = (madeBy_ & documents) != 0;
  usedBy_ = documents;
}

// One that looks and is called the same.
TQXRTFStyleElement* TQXRTFStyleCollection::AddOwn(TQXRTFStyleElement& element, uint32_t document) {
  TQXRTFStyleElement* own = AppendNumbered();
  own->SetName(element.Name());
  own->CopySettings(element);
  own->locked_.Remove(qxClearDoesNotDelete);
  own->SetLook(element.Look());
  own->usedBy_ = document;
  own->madeBy_ = element.madeBy_ & document;
  element.takenBy_ &= ~document;
  if (element.usedBy_ != kAllDocuments && (element.usedBy_ & ~document) != 0) element.usedBy_ &= ~document;
  NoteTaken(own, document);
  return own;
}

// Its own styles, and the environment's that others are based on, follow those that are its own by now.
void TQXRTFStyleCollection::LinkOwnStyles(uint32_t document) {
  for (bool again = true; std::exchange(again, false);) {
    for (size_t i = 0; i < items_.size(); ++i) {
      TQXRTFStyleElement* style = items_[i].get();
      const TQXRTFStyleElement* base = style->TextStyle().ABaseStyleElement();
      if (!base || !IsOfOthers(*base, document) || IsOfOthers(*style, document)) continue;
      const TQXRTFStyleElement* own = SearchWhole(base->Name(), document);
      if ((style->usedBy_ & ~document) != 0 || (own && own->ComesBefore(*style))) {
        const bool isOfText = own ? own->IsOfText() : style->IsOfText();
        style = AddOwn(*style, document);
        style->ofEditor_ = !isOfText;
      }
      const int number = own ? own->ID() : 0;
      const bool isCircle = CheckStyleIntegrity(&style->TextStyle(), number) == kStyleCircle;
      style->TextStyle().SetStyleNr(isCircle ? 0 : number);
      again = true;
    }
  }
}

void TQXRTFStyleCollection::LetTextFollow(uint32_t document) {
  const auto ownStyle = [&](int id) {
    TQXRTFStyleElement* style = GetStyle(id);
    if (!style) return 0;  // another may get its number
    if (style->usedBy_ == 0 || IsOfOthers(*style, document))
      style = SearchWhole(style->Name(), document != 0 ? document : kAllDocuments);
    NoteTaken(style, document);
    return style ? style->ID() : 0;
  };
  for (TQXRTFDataCollectionBase* each : props_.AttachedRTFDataCollections()) {
    if (each->DocumentBit() != document) continue;
    for (const auto& block : each->Blocks()) block->SetStyleNr(ownStyle(block->StyleNr()));
    for (TParagraph* par = each->FirstPar(); par; par = par->GlobalNext()) {
      paragraph_tools::TakeStyles(*par, ownStyle);
      par->MarkStale();
    }
  }
}

TQXRTFStyleElement& TQXRTFStyleCollection::OwnFor(TQXRTFStyleElement& element, uint32_t document) {
  if (IsOfOthers(element, document)) {
    TQXRTFStyleElement* own = SearchWhole(element.Name(), document);
    return own ? OwnFor(*own, document) : element;
  }
  if (document == 0 || element.Name().empty() || OthersOf(element, document) == 0) return element;
  const bool isOfText = element.IsOfText();
  TQXRTFStyleElement* own = AddOwn(element, document);
  own->ofEditor_ = !isOfText;
  own->madeBy_ |= document;
  LinkOwnStyles(document);
  LetTextFollow(document);
  return *own;
}

void TQXRTFStyleCollection::DeleteFor(uint32_t document, std::u16string_view name) {
  TQXRTFStyleElement* style = FindFor(document, name);
  if (!style) return;
  const std::u16string wholeName = style->Name();
  for (; style; style = SearchWhole(wholeName, document)) {
    const uint32_t others = document == 0 ? 0 : OthersOf(*style, document);
    others == 0 ? DeleteItem(style) : style->BelongTo(others);
  }
  LinkOwnStyles(document);
  LetTextFollow(document);
}

// What the document has is the environment's from now on. Others keep what they have taken.
void TQXRTFStyleCollection::GiveToAll(uint32_t document) {
  for (size_t i = 0, count = items_.size(); i < count; ++i)
    if (!IsOfOthers(*items_[i], document) && OthersOf(*items_[i], document) != 0)
      AddOwn(*items_[i], document);
  LinkOwnStyles(document);
  LetTextFollow(document);
  std::vector<std::pair<TQXRTFStyleElement*, uint32_t>> left;
  for (const auto& style : items_)
    if ((style->usedBy_ & document) != 0 && IsOfOthers(*style, document))
      left.emplace_back(style.get(), OthersOf(*style, document));
  for (const auto& [style, others] : left) style->BelongTo(others);
  for (const auto& style : items_) {
    if (style->usedBy_ != document) continue;
    style->usedBy_ = kAllDocuments;
    style->ofEditor_ = false;
  }
  DeleteIf([](const TQXRTFStyleElement& style) { return style.usedBy_ == 0; });
}

int TQXRTFStyleCollection::ForCopy(int id, uint32_t document, JoiningLists* joining) {
  TQXRTFStyleElement* source = GetStyle(id);
  if (!source || document == 0 || source->Name().empty()) return id;
  const auto isThere = [&](TQXRTFStyleElement& style) {
    if (IsOfOthers(style, document)) return false;
    NoteTaken(&style, document);
    return true;
  };
  if (isThere(*source)) return id;
  // The name counts as free if only a style of the environment has it that this document does not use.
  const auto find = [&](std::u16string_view name) {
    TQXRTFStyleElement* style = SearchWhole(name, document);
    const bool isFree =
        style && style->usedBy_ == kAllDocuments && ((style->takenBy_ | style->madeBy_) & document) == 0;
    return isFree ? nullptr : style;
  };
  // From the base styles up, or from one that is there or has its copy: with its chain cut it would look
  // different each time.
  std::unordered_map<int, int> ofThisCall;
  std::unordered_map<int, int>& copies = joining ? joining->styles : ofThisCall;
  std::vector<TQXRTFStyleElement*> chain;
  int base = 0;
  for (TQXRTFStyleElement* each = source; each && std::ssize(chain) < Count();
       each = each->TextStyle().ABaseStyleElement()) {
    const auto known = copies.find(each->ID());
    if (known != copies.end() || isThere(*each)) {
      base = known != copies.end() ? known->second : each->ID();
      break;
    }
    chain.push_back(each);
  }
  for (auto each = chain.rbegin(); each != chain.rend(); ++each) {
    TQXRTFStyleElement& element = **each;
    StyleLook look = element.Look();
    look.base = base;
    // One that only names another list is the same, if that is.
    StyleLook own = look;
    for (uint32_t& word : own.words)
      if (AttrCode(word) == attr::NumberStyle)
        word = AttrWord(attr::NumberStyle, props_.NumberStyles().SameOf(AttrValue(word), document, joining));
    std::u16string name = element.Name();
    TQXRTFStyleElement* taken = find(name);
    for (int number = 2; taken && taken->Look() != look && taken->Look() != own; ++number) {
      name = element.Name() + u' ' + IntToStr16(number);
      taken = find(name);
    }
    if (joining && joining->goOn) look = own;
    if (!taken && name == element.Name() && look == element.Look() && element.IsOfText()) {
      element.usedBy_ |= document;
      taken = &element;
    } else if (!taken) {
      taken = AppendNumbered();
      taken->SetName(name);
      taken->CopySettings(element);
      taken->SetLook(look);
      taken->usedBy_ = document;
    }
    base = copies[element.ID()] = taken->ID();
  }
  return base;
}

void TQXRTFStyleCollection::HandOver(uint32_t from, uint32_t to) {
  DeleteIf([to](const TQXRTFStyleElement& element) {
    return element.usedBy_ == to && !element.Locked().Has(qxClearDoesNotDelete);
  });
  defaultFor_.erase(to);
  if (auto chosen = defaultFor_.extract(from)) {
    chosen.key() = to;
    defaultFor_.insert(std::move(chosen));
  }
  const auto pass = [&](uint32_t& documents) {
    if ((documents & from) != 0) documents = (documents & ~from) | to;
  };
  for (const auto& element : items_) {
    if (element->usedBy_ != kAllDocuments) pass(element->usedBy_);
    pass(element->takenBy_);
    pass(element->madeBy_);
  }
}

void TQXRTFStyleCollection::ForgetTaken(uint32_t document, StylesFate fate) {
  if (const auto own = defaultFor_.find(document); own != defaultFor_.end() && fate != StylesFate::GuestsGo) {
    if (fate == StylesFate::Kept) defaultId_ = own->second;
    defaultFor_.erase(own);
  }
  for (const auto& style : items_) {
    style->takenBy_ &= ~document;
    if (fate == StylesFate::AllGo) style->madeBy_ &= ~document;
  }
}

bool TQXRTFStyleCollection::IsMadeBeside(uint32_t document) const {
  return std::ranges::any_of(items_, [&](const auto& style) { return (style->madeBy_ & ~document) != 0; });
}

void TQXRTFStyleCollection::Leave(uint32_t document) {
  selectedFor_.erase(document);
  ForgetTaken(document, StylesFate::AllGo);
  DeleteIf(
      [document](const TQXRTFStyleElement& style) { return style.ofEditor_ && style.usedBy_ == document; });
}

}  // namespace vexa
