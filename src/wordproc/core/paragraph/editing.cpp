// Changing the characters of one paragraph.
#include <algorithm>

#include "platform/text/code_pages.h"
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

template <class Array>
void EraseFrom(Array& array, int pos, int count) {
  // An empty array stands for values that are not kept; otherwise it has one entry for each
  // character.
  if (!array.empty()) array.erase(array.begin() + pos, array.begin() + pos + count);
}

// Small arrays are not worth a new allocation.
template <class Array>
void ShrinkIfWasteful(Array& array) {
  constexpr size_t kSlack = 8;
  // With 160 entries the limit is 160 + 10 + 8 = 178: a capacity of 200 is given back, one of 178
  // stays.
  if (array.capacity() > array.size() + array.size() / 16 + kSlack) array.shrink_to_fit();
}

void TellInserted(TParagraph& par, int pos, int count) {
  if (TQXRTFDataCursor* cursor = CursorOf(par)) cursor->TextInserted(par, pos, count);
  par.NotifyChange();
}

// Unlike TellInserted this does not call NotifyChange; DeleteChar and DeleteChars do that
// themselves.
void TellErased(TParagraph& par, int pos, int count) {
  if (TQXRTFDataCursor* cursor = CursorOf(par)) cursor->TextErased(par, pos, count);
}

void TellReplaced(TParagraph& par) {
  if (TQXRTFDataCursor* cursor = CursorOf(par)) cursor->TextReplaced(par);
}

void TrimEnd(TParagraph& par) {
  int end = par.CharCount();
  while (IsBlankOrTab(par.CharItem(end - 1))) --end;
  par.DeleteChars(end, par.CharCount() - end);
}

}  // namespace

// ---- The primitives

void TParagraph::InsertRange(int pos, std::u16string_view text, uint32_t attr) {
  // Saves no undo, tells no cursor and does not clamp: pos must lie between 0 and CharCount.
  // Words, measurements and slots grow by the same count as the text, so that one position fits
  // them all.
  const size_t count = text.size();
  // Positions are ints, so the new length may reach INT32_MAX - 1 at most. The check comes before
  // the first array grows, so a throw leaves the paragraph as it was.
  if (count > static_cast<size_t>(INT32_MAX - 1 - CharCount())) throw Error("The paragraph is too long");
  if (NeedAttr()) attrs_.Items().insert(attrs_.begin() + pos, count, attr);
  if (!charPos_.empty()) charPos_.Items().insert(charPos_.begin() + pos, count, {});
  if (objects_) objects_->slotOfChar.insert(objects_->slotOfChar.begin() + pos, count, 0);
  text_.insert(pos, text);
  MarkStale();
}

void TParagraph::EraseRange(int pos, int count) {
  // Asked before the erasing, which takes the slots of the range away.
  const bool hadObjects = HasObjects(pos, count);
  text_.erase(pos, count);
  EraseFrom(attrs_.Items(), pos, count);
  EraseFrom(charPos_.Items(), pos, count);
  if (objects_) EraseFrom(objects_->slotOfChar, pos, count);
  Include(paprMustInit);
  if (hadObjects) OptimizeObjectRefs();
}

void TParagraph::InsertRangeOf(int pos, const TParagraph& source, int from, int count) {
  // The view of the source's characters would point into the very text that grows, so a range of
  // this paragraph goes through a temporary one. That has no block and therefore records no undo.
  if (&source == this) {
    const ParagraphPtr copy = Create(RTFProps(), nullptr);
    copy->InsertRangeOf(0, source, from, count);
    return InsertRangeOf(pos, *copy, 0, count);
  }
  // The characters come in with word 0 and keep it if the source has no words. Objects do not come
  // along: placeholders arrive with slot 0, and CopyRange or HandOverRange attach the objects.
  InsertRange(pos, source.CharItem().substr(from, count), 0);
  if (attrs_.empty() || source.attrs_.empty()) return;
  const auto words = source.CharAttr().subspan(from, count);
  CharAttrTranslator translator(source.RTFProps(), RTFProps());
  if (translator.Needed())
    std::ranges::transform(words, attrs_.begin() + pos,
                           [&](uint32_t word) { return translator.Translate(word); });
  else
    std::ranges::copy(words, attrs_.begin() + pos);
}

void TParagraph::CopyRange(int from, int count, TParagraph& dest, int to) const {
  // The objects are copied before the insertion, which would shift the places to read from if dest
  // is this paragraph. They are kept by offset: from 5 to 20, an object at 7 has offset 2 and
  // lands at 22.
  std::vector<std::pair<int, std::unique_ptr<TQXTextObj>>> copies;
  for (int i = 0; objects_ && i < count; ++i)
    if (const TQXTextObj* object = GetObjectRef(from + i)) copies.emplace_back(i, object->CreateCopy(&dest));
  dest.InsertRangeOf(to, *this, from, count);
  for (auto& [offset, copy] : copies) dest.SetObjectRef(to + offset, std::move(copy));
}

// Moves the objects instead of copying them. The characters stay here as well, without their
// objects, until the caller erases or overwrites them. CopyCharAndClear and MoveChar take another
// way when dest is this paragraph.
void TParagraph::HandOverRange(int from, int count, TParagraph& dest, int to) {
  dest.InsertRangeOf(to, *this, from, count);
  if (!HasObjects(from, count)) return;
  std::vector<int> newSlot(objects_->slots.size() + 1);
  for (int i = 0; i < count; ++i) {
    const int slot = objects_->slotOfChar[from + i];
    // The first character of a slot hands the object over and notes its new slot. A second
    // character with the same slot finds it empty and takes the noted number, so both still share
    // one object.
    if (GetQXTextObj(slot)) newSlot[slot] = dest.AttachObject(EmptySlot(slot));
    if (slot != 0) dest.SetObjectIndex(to + i, newSlot[slot]);
  }
  for (int32_t& slot : objects_->slotOfChar)
    if (newSlot[slot] != 0) slot = 0;
  // Empty slots go from the end alone, since removing one in the middle would change the numbers
  // that characters hold.
  auto& slots = objects_->slots;
  while (!slots.empty() && !slots.back()) slots.pop_back();
  DropObjectsIfNone();
}

void TParagraph::MoveTail(int pos, TParagraph& dest, int to) {
  const int count = CharCount() - pos;
  if (count > 0) {
    // Handing over comes first, so that EraseRange finds no objects left in the tail.
    HandOverRange(pos, count, dest, to);
    EraseRange(pos, count);
    Optimize();
    MarkStale();
  }
  if (TQXRTFDataCursor* cursor = CursorOf(*this)) cursor->TailMoved(*this, pos, dest, to);
}

void TParagraph::DropText() {
  FreeObjectRefs();
  text_.clear();
  attrs_.clear();
  DropMeasurements();
}

void TParagraph::DropMeasurements() {
  charPos_.clear();
  MarkStale();
}

void TParagraph::ClearSpellFlags(int from, int to) {
  // The bounds are cut to the words that exist, so callers can pass pos - 1 and pos + 2 at either
  // edge or in an empty paragraph.
  for (int pos = std::max(from, 0); pos < std::min<int>(to, std::ssize(attrs_)); ++pos)
    attrs_[pos] &= ~kCharSpellFlags;
}

// A letter that takes the place of a placeholder is no object.
void TParagraph::OverwriteRange(int pos, std::u16string_view text) {
  const int count = static_cast<int>(text.size());
  text_.replace(pos, count, text);
  Include(paprMustInit);
  if (!HasObjects(pos, count)) return;
  std::fill_n(objects_->slotOfChar.begin() + pos, count, 0);
  OptimizeObjectRefs();
}

void TParagraph::SetCapacity(int count) {
  if (count <= CharMax() && (count <= 0 || static_cast<size_t>(count) <= attrs_.Items().capacity())) return;
  text_.reserve(count);
  if (NeedAttr()) attrs_.Items().reserve(text_.capacity());
}

void TParagraph::Optimize() {
  ShrinkIfWasteful(text_);
  if (!attrs_.IsPacked()) ShrinkIfWasteful(attrs_.Items());
  if (!charPos_.IsPacked()) ShrinkIfWasteful(charPos_.Items());
  if (!objects_) return;
  ShrinkIfWasteful(objects_->slotOfChar);
  ShrinkIfWasteful(objects_->slots);
}

void TParagraph::Pack() {
  attrs_.Pack();
  charPos_.Pack();
}

// ---- Inserting

void TParagraph::AppendRun(std::u16string_view text, uint32_t attr) {
  InsertRange(CharCount(), text, attr);
}

int TParagraph::InsertQuickly(int pos, std::u16string_view text, uint32_t attr) {
  pos = std::clamp(pos, 0, CharCount());
  InsertRange(pos, text, attr);
  return pos + static_cast<int>(text.size());
}

int TParagraph::Insert(int pos, std::u16string_view text, uint32_t attr) {
  SaveUndo(*this, qxuReplaceParText, qxutInput);
  pos = std::clamp(pos, 0, CharCount());
  // Joining or parting letters changes the word around pos, so its neighbours lose their spelling
  // flags: for 5 these are 4, 5 and 6.
  ClearSpellFlags(pos - 1, pos + 2);
  const int end = InsertQuickly(pos, text, attr);
  TellInserted(*this, pos, end - pos);
  return end;
}

int TParagraph::Insert(int pos, std::u16string_view text, const TQXCharAttr& attr) {
  return Insert(pos, text, IndexOf(*this, attr));
}

int TParagraph::Insert(int pos, std::unique_ptr<TQXTextObj> object, uint32_t attr, char16_t placeholder) {
  SaveUndo(*this, qxuReplaceParText, qxutInput);
  pos = std::clamp(pos, 0, CharCount());
  ClearSpellFlags(pos - 1, pos + 2);
  InsertRange(pos, {&placeholder, 1}, attr);
  SetObjectRef(pos, std::move(object));
  TellInserted(*this, pos, 1);
  return pos + 1;
}

int TParagraph::Insert(int pos, const TParagraph& source, int maxCount) {
  pos = std::clamp(pos, 0, CharCount());
  const int count = std::clamp(maxCount, 0, source.CharCount());
  source.CopyChar(0, count, *this, pos);
  return pos + count;
}

TextPlace TParagraph::InsertEx(int pos, std::u16string_view text, uint32_t attr) {
  TextPlace end{this, pos};
  // Splits at a carriage return, with or without a line feed; a line feed alone stays in the text.
  // For "ab\r\ncd\re" the paragraphs get "ab", "cd" and "e", and the result is place 1 in the
  // third. What stood behind pos ends up behind the "e".
  for (size_t cr; (cr = text.find(u'\r')) != text.npos;) {
    end = {end.par->SplitAt(end.par->Insert(end.pos, text.substr(0, cr), attr)), 0};
    text.remove_prefix(cr + (text.substr(cr).starts_with(u"\r\n") ? 2 : 1));
  }
  end.pos = end.par->Insert(end.pos, text, attr);
  return end;
}

TParagraph& TParagraph::Append(std::u16string_view text) {
  return Append(text, GetCharAttr(CharCount()));
}

TParagraph& TParagraph::Append(std::u16string_view text, uint32_t attr) {
  Insert(CharCount(), text, attr);
  return *this;
}

TParagraph& TParagraph::Append(const TParagraph& source) {
  Insert(CharCount(), source);
  return *this;
}

// ---- Replacing

void TParagraph::SetCharItem(int pos, char16_t c) {
  if (!InText(pos)) return;
  text_[pos] = c;
  Include(paprMustInit);
}

int TParagraph::Overwrite(int pos, std::u16string_view text, uint32_t attr) {
  SaveUndo(*this, qxuReplaceParText, qxutInput);
  pos = std::clamp(pos, 0, CharCount());
  // The part that fits goes over old characters, the rest is inserted. With ten characters and
  // "abcd" at 8, two overwrite, two are inserted at 10, and the result is 12.
  const int inside = static_cast<int>(std::min<size_t>(text.size(), CharCount() - pos));
  OverwriteRange(pos, text.substr(0, inside));
  if (HasAttr()) std::fill_n(attrs_.begin() + pos, inside, attr);
  if (inside < std::ssize(text)) return Insert(pos + inside, text.substr(inside), attr);
  NotifyChange();
  return pos + inside;
}

void TParagraph::ReplaceRange(int pos, int length, std::u16string_view text, uint32_t lostFlags) {
  pos = std::clamp(pos, 0, CharCount());
  length = std::clamp(length, 0, CharCount() - pos);
  // Text of equal length goes over the old characters: their words stay except for lostFlags, and
  // the cursor is not told, as no place moves.
  if (length == std::ssize(text)) {
    OverwriteRange(pos, text);
    DelFlagAttr(pos, pos + length, lostFlags);
    NotifyChange();
    return;
  }
  const std::u16string replacement(text);  // it may be a part of this paragraph
  const uint32_t attr = GetCharAttr(pos) & ~lostFlags;
  // Replace has saved its record already, and DeleteChars and Insert would each add another.
  // ReplaceW saves none.
  const UndoPause pause(*this);
  DeleteChars(pos, length);
  Insert(pos, replacement, attr);
}

void TParagraph::Replace(int pos, int length, std::u16string_view text) {
  SaveUndo(*this, qxuReplaceParText, qxutReplace);
  ReplaceRange(pos, length, text, kCharSpellFlags);
}

void TParagraph::ReplaceW(int pos, int length, std::u16string_view text) {
  ReplaceRange(pos, length, text, 0);
}

void TParagraph::Exchange(int a, int b) {
  if (!InText(a) || !InText(b)) return;
  std::swap(text_[a], text_[b]);
  if (HasAttr()) std::swap(attrs_[a], attrs_[b]);
  if (objects_) std::swap(objects_->slotOfChar[a], objects_->slotOfChar[b]);
  if (charPos_.empty()) return;
  std::swap(charPos_[a].height, charPos_[b].height);
  std::swap(charPos_[a].width, charPos_[b].width);
}

// ---- The whole text

void TParagraph::ReplaceText(std::u16string_view text) {
  SaveUndo(*this, qxuReplaceParText, qxutDeleteText);
  const std::u16string replacement(text);
  ClearText();
  Insert(0, replacement, 0);
}

void TParagraph::SetANSIText(std::string_view text) {
  ReplaceText(FromSystem(text));
}

void TParagraph::StoreText(std::u16string_view text, uint32_t attr) {
  std::u16string kept(text);
  std::erase(kept, u'\r');
  const auto store = [&] {
    DropText();
    InsertRange(0, kept, attr);
  };
  TQXRTFDataCursor* cursor = CursorOf(*this);
  if (!cursor || !cursor->host.textLeads) {
    store();
    return TellReplaced(*this);
  }
  // When textLeads is set, the cursor carries out the rewrite and moves its places by this rule:
  // the old end becomes the new end, others keep their number. If the length goes from 5 to 8,
  // place 5 becomes 8 and 3 stays 3. The old length has to be read before store runs.
  const int end = CharCount();
  cursor->RewriteText(*this, store,
                      [&](int pos) { return pos == end ? static_cast<int>(kept.size()) : pos; });
}

TParagraph& TParagraph::SetText(std::u16string_view text) {
  return SetText(text, CharItem(0) >= kFirstTextChar ? CharAttr(0) : loadedCharAttr_);
}

TParagraph& TParagraph::SetText(std::u16string_view text, uint32_t attr) {
  StoreText(text, attr);
  return *this;
}

TParagraph& TParagraph::SetText(std::u16string_view text, const TQXCharAttr& attr) {
  return SetText(text, IndexOf(*this, attr));
}

void TParagraph::SetAllText(std::u16string_view text, std::optional<uint32_t> attr) {
  const std::u16string all(text);
  // From here on the view looks at the copy, since it may have pointed into text that ClearText
  // drops.
  text = all;
  ClearText(true);
  // The first line stays in this paragraph and each further one becomes a child: "A\r\nB\r\nC"
  // leaves "A" here and makes two children. A carriage return without line feed separates nothing,
  // and StoreText removes it.
  for (TParagraph* par = this;; par = AppendChild()) {
    const size_t end = text.find(u"\r\n");
    par->loadedCharAttr_ = loadedCharAttr_;
    par->StoreText(text.substr(0, end), attr.value_or(loadedCharAttr_));
    if (end == text.npos) return;
    text.remove_prefix(end + 2);
  }
}

void TParagraph::ClearText(bool all) {
  DropText();
  TellReplaced(*this);
  if (!all) return;
  SetTemplatePar(nullptr);
  SetSourceTemplate(nullptr);
  // The table takes over the spacing of its first child, which must be read before the children
  // go.
  if (Has(paprIsTable) && HasChildren() && AHasAttrib(attr::SpaceBetween))
    ASet(attr::SpaceBetween, ChildPar()->AGetDef(attr::SpaceBetween, 0));
  SetChildPar(nullptr);
}

// ---- Deleting

bool TParagraph::DeleteChar(int pos) {
  if (!InText(pos)) return false;
  SaveUndo(*this, qxuReplaceParText, qxutDeleteText);
  ClearSpellFlags(pos - 1, pos + 2);
  EraseRange(pos, 1);
  // The lines are corrected in place instead of being marked stale. With lines of 0 to 4 and 5 to
  // 8, deleting 3 shortens the first to four characters and moves the start of the second to 4.
  for (TLine& line : lines_) {
    if (line.charStart > pos)
      --line.charStart;
    else if (pos < line.charStart + line.charPLen)
      --line.charPLen;
  }
  TellErased(*this, pos, 1);
  NotifyChange();
  return true;
}

bool TParagraph::DeleteChars(int pos, int count) {
  // A negative pos becomes 0 without shortening count: -2 and 5 delete the first five characters.
  // A call that deletes nothing returns before the undo record.
  pos = std::max(pos, 0);
  if (pos >= CharCount() || count < 1) return false;
  SaveUndo(*this, qxuReplaceParText, qxutDeleteText);
  count = std::min(count, CharCount() - pos);
  EraseRange(pos, count);
  MarkStale();
  TellErased(*this, pos, count);
  NotifyChange();
  return true;
}

char16_t TParagraph::LastChar(bool deleteIt, char16_t defaultChar) {
  const int last = CharCount() - 1;
  if (last < 0 || IsCharObject(last)) return defaultChar;
  const char16_t c = text_[last];
  if (deleteIt) {
    EraseRange(last, 1);
    MarkStale();
    TellErased(*this, last, 1);
  }
  return c;
}

bool TParagraph::DeleteOwnMarkedChars() {
  Exclude(paprHasMarkedChar);
  std::vector<int> marked;
  for (int pos = 0; pos < std::ssize(attrs_); ++pos)
    if (attrs_[pos] & kCharDeleteMark) marked.push_back(pos);
  if (marked.empty()) return false;

  // A place moves back by the number of marked characters before it: with 2, 3 and 6 marked, 5
  // becomes 3 and 7 becomes 4.
  const auto newPos = [&](int pos) {
    return pos - static_cast<int>(std::ranges::lower_bound(marked, pos) - marked.begin());
  };
  for (TLine& line : lines_) {
    const int end = newPos(line.charStart + line.charPLen);
    line.charStart = newPos(line.charStart);
    line.charPLen = end - line.charStart;
  }
  // The marked characters gather at the end, and go in one piece. The cursor hears of each run of them while
  // the text is still long enough for the places behind it.
  for (size_t end = marked.size(); end > 0;) {
    // Finds the start of the run that ends here. With 2, 3 and 6 marked the cursor hears of 6
    // first and then of 2 and 3, so the earlier places still hold when their turn comes.
    size_t first = end - 1;
    while (first > 0 && marked[first - 1] + 1 == marked[first]) --first;
    TellErased(*this, marked[first], static_cast<int>(end - first));
    end = first;
  }
  int kept = marked.front();
  for (int pos = kept; pos < CharCount(); ++pos) {
    if (attrs_[pos] & kCharDeleteMark) continue;
    text_[kept] = text_[pos];
    attrs_[kept] = attrs_[pos];
    if (!charPos_.empty()) charPos_[kept] = charPos_[pos];
    if (objects_) objects_->slotOfChar[kept] = objects_->slotOfChar[pos];
    ++kept;
  }
  // Callers that walk over objects while they mark them expect them to outlive this.
  if (objects_) std::fill(objects_->slotOfChar.begin() + kept, objects_->slotOfChar.end(), 0);
  // The slots of the tail are 0 by now, so EraseRange sees no objects there and does not run
  // OptimizeObjectRefs.
  EraseRange(kept, CharCount() - kept);
  TellReplaced(*this);
  return true;
}

bool TParagraph::DeleteMarkedChar(bool recursive) {
  if (!recursive) return DeleteOwnMarkedChars();
  bool deleted = false;
  ForSubtree(*this, [&](TParagraph& par) { deleted |= par.DeleteOwnMarkedChars(); });
  return deleted;
}

// Counts the characters that are marked for deletion, here and below, leaving out blanks and tabs.
int TParagraph::CharCountAll() const {
  int count = 0;
  ForSubtree(*this, [&](const TParagraph& par) {
    for (size_t pos = 0; pos < par.attrs_.size(); ++pos)
      count += (par.attrs_[pos] & kCharDeleteMark) && !IsBlankOrTab(par.text_[pos]);
  });
  return count;
}

void TParagraph::Trim() {
  do {
    // In a text of nothing but blanks the search gives npos, which min turns into the whole
    // length. An emptied paragraph then tries to draw up the text of its child, and the loop trims
    // that too.
    DeleteChars(0, static_cast<int>(std::min(text_.find_first_not_of(u" \t"), text_.size())));
  } while (text_.empty() && HasChildren() && !ChildPar()->IsTable() &&
           (Has(paprIsTable) || type_ == qxIsSTDPar) && DeleteParagraphEnd());
  while (TParagraph* last = LastChild()) {
    TrimEnd(*last);
    if (!last->IsEmpty() || last->Has(paprIsTable)) break;
    last->DeleteParagraph();
  }
  TrimEnd(*this);
}

// ---- Between paragraphs

void TParagraph::CopyChar(int from, int count, TParagraph& dest, int to) const {
  if (!InText(from) || count < 1) return;
  count = std::min(count, CharCount() - from);
  to = std::clamp(to, 0, dest.CharCount());
  SaveUndo(dest, qxuReplaceParText, qxutInput);
  dest.ClearSpellFlags(to - 1, to + 2);
  CopyRange(from, count, dest, to);
  TellInserted(dest, to, count);
}

void TParagraph::CopyCharAndClear(int from, TParagraph& dest, int to) {
  if (!InText(from)) return;
  SaveUndo(*this, qxuReplaceParText, qxutDeleteText);
  SaveUndo(dest, qxuReplaceParText, qxutInput);
  to = std::clamp(to, 0, dest.CharCount());
  if (&dest == this) {
    const int slot = GetObjectIndex(from);
    InsertRangeOf(to, *this, from, 1);
    // Inserting at or before the source place shifts it by one: from 5 with to 3 becomes 6. The
    // slot was read before that.
    from += from >= to;
    SetObjectIndex(from, 0);
    SetObjectIndex(to, slot);
  } else {
    HandOverRange(from, 1, dest, to);
  }
  SetCharItem(from, u' ');
  TellInserted(dest, to, 1);
}

void TParagraph::MoveChar(int from, int count, TParagraph& dest, int to) {
  if (!InText(from) || count < 1) return;
  count = std::min(count, CharCount() - from);
  to = std::clamp(to, 0, dest.CharCount());
  if (&dest == this && to >= from && to <= from + count) return;
  SaveUndo(*this, qxuReplaceParText, qxutDeleteText);
  if (&dest == this) {
    // Rotates the stretch between the two places. In "abcdef", moving two characters from 1 to 5
    // turns "bcde" into "debc" and gives "adebcf"; to then drops to 3, where "bc" now begins.
    const auto move = [&](auto& array) {
      if (array.empty()) return;
      const auto at = array.begin();
      to < from ? std::rotate(at + to, at + from, at + from + count)
                : std::rotate(at + from, at + from + count, at + to);
    };
    move(text_);
    move(attrs_);
    if (objects_) move(objects_->slotOfChar);
    if (to > from) to -= count;
  } else {
    SaveUndo(dest, qxuReplaceParText, qxutInput);
    HandOverRange(from, count, dest, to);
    EraseRange(from, count);
    NotifyChange();
  }
  MarkStale();
  // The cursor hears of an erasure and then of an insertion, so within one paragraph to must
  // already count without the moved characters.
  TellErased(*this, from, count);
  TellInserted(dest, to, count);
}

}  // namespace vexa
