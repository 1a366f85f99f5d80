#include "host/pages/page_size_list.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <span>
#include <utility>

#include "editor/editor.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/units.h"

namespace vexa {

namespace {

constexpr size_t kDigitsOfEntry = 2 * sizeof(TQXPageSizeListRec);

std::span<uint8_t> BytesOfEntries(std::vector<TQXPageSizeListRec>& sizes) {
  return {reinterpret_cast<uint8_t*>(sizes.data()), sizes.size() * sizeof(TQXPageSizeListRec)};
}

std::optional<uint8_t> ByteOfDigits(std::u16string_view pair) {
  const std::string digits = ToUtf8(pair);
  const char* end = digits.data() + digits.size();
  uint8_t byte = 0;
  if (std::from_chars(digits.data(), end, byte, 16).ptr != end) return std::nullopt;
  return byte;
}

}  // namespace

TQXRTFDataCollectionBase* TQXPageSizeList::EditedDocument() const {
  return editor_.RTFData();
}

const TQXPageSizeListRec* TQXPageSizeList::EntryFor(int pageNr) const {
  if (!active_ || sizes_.empty()) return nullptr;
  return &sizes_[std::clamp<int>(pageNr, 1, std::ssize(sizes_)) - 1];
}

bool TQXPageSizeList::ShapePage(TQXMeasurePageParam& page) const {
  const TQXPageSizeListRec* entry = EntryFor(page.pageNr);
  if (!entry) return false;
  auto take = [&](int& twips, int value, int least) {
    if (value >= least)
      twips =
          Round(std::min<double>(std::round(double(value) * kTwipsPerInch / resolution_), kMaxPageLength));
  };
  take(page.paper.width, entry->width, 1);
  take(page.paper.height, entry->height, 1);
  take(page.paper.left, entry->left, 0);
  take(page.paper.right, entry->right, 0);
  take(page.paper.top, entry->top, 0);
  take(page.paper.bottom, entry->bottom, 0);
  if (lastPageMaxHeight_ && page.pageNr > std::ssize(sizes_)) {
    page.paper.height = kLongestPaper;
    page.endsWithText = true;
  }
  page.changed = true;
  return true;
}

bool TQXPageSizeList::LeavesNoRoomFor(TQXPagePropertyKind kind, int pageNr) const {
  const TQXPageSizeListRec* entry = EntryFor(pageNr);
  return entry && ((kind == qxIsHeader && entry->top == 0) || (kind == qxIsFooter && entry->bottom == 0));
}

Status TQXPageSizeList::Get_Count(int32_t* count) {
  return Read(count, [&] { return sizes_.size(); });
}

Status TQXPageSizeList::Get_Active(WordBool* value) {
  return Read(value, [&] { return active_; });
}

Status TQXPageSizeList::Set_Active(WordBool value) {
  return Edit([&] {
    if (std::exchange(active_, value != 0) != (value != 0)) editor_.ReformatAll({}, true);
  });
}

Status TQXPageSizeList::Delete(int32_t index) {
  return Edit([&] {
    if (index >= 0 && index < std::ssize(sizes_)) sizes_.erase(sizes_.begin() + index);
  });
}

Status TQXPageSizeList::Add(int32_t width, int32_t height) {
  return AddEx(width, height, 0, 0, 0, 0);
}

Status TQXPageSizeList::AddEx(int32_t width, int32_t height, int32_t left, int32_t right, int32_t top,
                              int32_t bottom) {
  return Edit([&] { sizes_.push_back({width, height, left, right, top, bottom}); });
}

Status TQXPageSizeList::Clear() {
  return Edit([&] {
    sizes_.clear();
    lastPageMaxHeight_ = false;
  });
}

Status TQXPageSizeList::Get_Resolution(int32_t* value) {
  return Read(value, [&] { return resolution_; });
}

Status TQXPageSizeList::Set_Resolution(int32_t value) {
  return Edit([&] {
    if (value < 1 || std::exchange(resolution_, value) == value) return;
    if (EntryFor(1)) editor_.ReformatAll({}, true);
  });
}

Status TQXPageSizeList::Get_LastPageMaxHeight(WordBool* value) {
  return Read(value, [&] { return lastPageMaxHeight_; });
}

Status TQXPageSizeList::Set_LastPageMaxHeight(WordBool value) {
  return Edit([&] { lastPageMaxHeight_ = value != 0; });
}

Status TQXPageSizeList::Get_LastPageHeight(int32_t* height) {
  return ReadLaidOut(height, [&] {
    const TQXRTFEnginePaint& engine = *editor_.Memo();
    const double pixels = engine.GetPaintPageTextHeight(engine.PaintPageCount() - 1);
    return Round(pixels * resolution_ / QXScreenPixelsPerInch / engine.CurrentZooming());
  });
}

Status TQXPageSizeList::Get_AsString(char16_t** value) {
  return Read(value, [&] {
    std::string digits;
    for (const uint8_t byte : BytesOfEntries(sizes_)) digits += IntToHex(byte, 2);
    return FromUtf8(digits);
  });
}

Status TQXPageSizeList::Set_AsString(WideArgument value) {
  return Edit([&] {
    const std::u16string_view digits = WideView(value);
    sizes_.resize(digits.size() / kDigitsOfEntry);
    const std::span<uint8_t> bytes = BytesOfEntries(sizes_);
    for (size_t i = 0; i < bytes.size(); ++i) {
      const std::optional<uint8_t> byte = ByteOfDigits(digits.substr(2 * i, 2));
      if (!byte) break;
      bytes[i] = *byte;
    }
  });
}

}  // namespace vexa
