// A name tree, sorted by the bytes of its keys:
//   <</Names [(chapter 1) [5 0 R /XYZ 36 756 0]
//   (report.xml) 12 0 R
//   ]>>
#include "pdf/objects/destinations.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "pdf/objects/lookup_tree.h"
#include "pdf/objects/page.h"
#include "pdf/objects/pdf_file.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// The place that a name gets now. Between two pages it belongs to the one before.
TVEXADestName CurrentPlace(const TQXPDFFile& device, int32_t x, int32_t y) {
  TQXPDFPage* page = device.CurrentPage ? device.CurrentPage.get() : device.LastPage;
  return {.FDestObject = page, .FDestX = x, .FDestY = y};
}

}  // namespace

int32_t TQXNameMap::Find(std::u16string_view key) const {
  auto found = index.find(ToUpperText(key));
  return found == index.end() ? -1 : found->second;
}

void TQXNameMap::Add(std::u16string_view key, const TVEXADestName& target) {
  // A header says the same names on each page.
  if (index.try_emplace(ToUpperText(key), Count()).second) entries.push_back({std::u16string(key), target});
}

void TQXNameMap::Clear() {
  entries.clear();
  index.clear();
}

int32_t TQXPDFNamedDest::Find(std::u16string_view aName) const {
  return FList.Find(aName);
}

bool TQXPDFNamedDest::Add(std::u16string_view aName, int32_t x, int32_t y) {
  return Add(aName, CurrentPlace(*Owner, x, y));
}

void TQXPDFNamedDest::Add(std::u16string_view aName, TQXCustomPDFType* object) {
  std::u16string name(aName);
  for (int32_t number = Count() + 1; !Add(name, TVEXADestName{.FLink = object}); ++number)
    name.assign(aName).append(u"-").append(IntToStr16(number));
}

bool TQXPDFNamedDest::Add(std::u16string_view aName, const TVEXADestName& target) {
  const std::u16string key(aName);
  if (FList.Find(key) >= 0) return false;
  FWide = FWide || std::any_of(key.begin(), key.end(), [](char16_t c) { return c > 127; });
  FList.Add(key, target);
  return true;
}

std::string TQXPDFNamedDest::KeyString(TQXCustomPDFType& writer, int32_t index) const {
  const std::u16string& key = FList.entries.at(static_cast<size_t>(index)).key;
  std::string text = "(";
  return text.append(writer.EncryptClean(key, false, true, FWide)).append(")");
}

void TQXPDFNamedDest::WriteIt() {
  std::vector<int32_t> order(FList.entries.size());
  std::iota(order.begin(), order.end(), 0);
  const auto named = [this](int32_t i) -> const TQXNameMap::Entry& { return FList.entries[size_t(i)]; };
  std::sort(order.begin(), order.end(), [&](int32_t a, int32_t b) { return named(a).key < named(b).key; });
  WriteLookupTree(*this, "Names", order.size(), [&](TQXCustomPDFType& node, size_t i) {
    const auto& [object, x, y, link] = named(order[i]).target;
    return LookupEntry{
        KeyString(node, order[i]),
        link ? link->AsReferenceString() : "[" + Owner->DestString(object, 0, x, y, 0, 0, 0, {}, true) + "]"};
  });
}

void TQXPDFNames::WriteIt() {
  const TQXPDFCatalog& catalog = *Owner->FCatalog;
  UpdateXRef();
  Owner->RawWriteLN(ObjStart());
  if (catalog.FPDFNamedDest->Count() > 0)
    Owner->RawWrite("/Dests " + catalog.FPDFNamedDest->AsReferenceString());
  if (catalog.FEmbeddedFiles && catalog.FEmbeddedFiles->Count() > 0)
    Owner->RawWrite("/EmbeddedFiles " + catalog.FEmbeddedFiles->AsReferenceString());
  Owner->RawWriteLN(">>\r\nendobj");
}

void TQXPDFFile::AddDestName(std::u16string_view dest_name, int32_t x, int32_t y, bool store_name) {
  TQXPDFCatalog& catalog = OpenCatalog();
  if (store_name || FDeviceModes.Has(qxPreserveBookmarkNames)) catalog.FPDFNamedDest->Add(dest_name, x, y);
  FBookmarkNames.Add(dest_name, CurrentPlace(*this, x, y));
  if (FInDocument) FNamesOfDocument.Add(dest_name, CurrentPlace(*this, x, y));
}

void TQXPDFFile::BeginDocument() {
  SetLinksAside();
  FInDocument = true;
}

void TQXPDFFile::EndDocument() {
  for (auto& [text, target] : FLinkTargets) {
    std::u16string_view place = text;
    if (place.starts_with(u'#') && FNamesOfDocument.Find(place) < 0) place.remove_prefix(1);
    if (const int32_t index = FNamesOfDocument.Find(place); index >= 0)
      target.inDocument = FNamesOfDocument.entries[static_cast<size_t>(index)].target;
  }
  SetLinksAside();
  FInDocument = false;
}

// Their targets stay where they are in memory.
void TQXPDFFile::SetLinksAside() {
  if (!FLinkTargets.empty()) FEarlierTargets.push_back(std::exchange(FLinkTargets, {}));
  FNamesOfDocument.Clear();
}

std::string TQXPDFFile::DestString(TQXPDFPage* DestObj, int32_t Mode, int32_t x, int32_t y, int32_t w,
                                   int32_t h, int32_t zoom, std::u16string_view name, bool NoDestPrefix) {
  if (!name.empty()) {
    int32_t index = FBookmarkNames.Find(name);
    if (index < 0) {
      Error(qxeNoBookmark, name);
      return {};
    }
    const TVEXADestName& target = FBookmarkNames.entries[static_cast<size_t>(index)].target;
    DestObj = target.FDestObject;
    x = target.FDestX;
    y = target.FDestY;
    Mode = kShowPlace;
    zoom = 0;
  }
  // What got its place before the first page lies on that one: without a page it would lead nowhere.
  if (!DestObj && !OpenCatalog().FPages->FList.empty()) DestObj = FCatalog->GetPage(0);
  double height = DestObj ? DestObj->cy72 : CurrentPageSize72.cy;
  std::string left = IntToStr(x), top = IntToStr(Round(height - y));
  std::string text = NoDestPrefix ? "" : "/Dest [ ";
  if (DestObj) text += DestObj->AsReferenceString() + " ";
  switch (Mode) {
    case kShowPlace: text += "/XYZ " + left + " " + top + " " + IntToStr(zoom); break;
    case kShowPage: text += "/Fit "; break;
    case kShowHeight: text += "/FitV " + left; break;
    case kShowWidth: text += "/FitH " + top; break;
    case kShowRectangle:
      text += "/FitR " + left + " " + IntToStr(Round(height - y - h)) + " " + IntToStr(int64_t(x) + w) + " " +
              top;
      break;
    case kShowInkHeight: text += "/FitBV " + left; break;
    case kShowInkWidth: text += "/FitBH " + top; break;
    default: text += "/FitB ";
  }
  return NoDestPrefix ? text : text + "]";
}

}  // namespace vexa
