#include "pdf/objects/link.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "pdf/objects/dictionary_strings.h"
#include "pdf/objects/page.h"
#include "pdf/objects/pdf_file.h"
#include "pdf/objects/signature.h"
#include "pdf/objects/structure_tree.h"
#include "pdf/objects/text_strings.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

enum class Target { Place, Web, File, FileInNewWindow, OtherDocument };

struct Scheme {
  std::u16string_view prefix;
  Target target;
};
constexpr Scheme kSchemes[] = {
    {u"http://", Target::Web},
    {u"https://", Target::Web},
    {u"mailto:", Target::Web},
    {u"ftp://", Target::Web},
    {u"tel:", Target::Web},
    {u"sms:", Target::Web},
    {u"www.", Target::Web},
    {u"Launch://", Target::File},
    {u"file://", Target::File},
    {u"LaunchN://", Target::FileInNewWindow},
    {u"GoToR://", Target::OtherDocument},
};

// An address holds ASCII alone; the other characters stand in it as the bytes of their UTF-8 form.
std::u16string WebAddress(std::u16string_view text) {
  std::u16string address;
  for (char c : ToUtf8(text)) {
    if (static_cast<unsigned char>(c) < 128) {
      address += static_cast<char16_t>(c);
    } else {
      address += u'%';
      for (char digit : IntToHex(static_cast<unsigned char>(c), 2)) address += static_cast<char16_t>(digit);
    }
  }
  return address;
}

std::string FileSpecification(TQXCustomPDFType& link, std::u16string_view name) {
  std::string text = link.EncryptClean(name);
  bool ascii = std::all_of(name.begin(), name.end(), [](char16_t c) { return c < 128; });
  return ascii ? "/F (" + text + ")" : "/F << /Type/Filespec/F (" + text + ") /UF (" + text + ") >>";
}

// "file.pdf", "file.pdf#12" for a page, counted from 0, or "file.pdf#name".
std::string PlaceInOtherDocument(TQXCustomPDFType& link, std::u16string_view target) {
  size_t hash = target.find(u'#');
  std::string text = "/S/GoToR " + FileSpecification(link, target.substr(0, hash)) + " ";
  if (hash == target.npos) return text;
  target.remove_prefix(hash + 1);
  int32_t page = StrToIntDef(target, -1);
  if (page >= 0) return text + "/D [" + IntToStr(page) + "/XYZ 0 0 null] ";
  return text + "/D (" + link.EncryptClean(target) + ") ";
}

// The strings are those of the object that will hold them.
std::string Action(TQXCustomPDFType& holder, Target kind, std::u16string_view text,
                   std::u16string_view behindPrefix) {
  const std::string start = "/Type/Action";
  switch (kind) {
    case Target::Web:
      return start + "/S/URI/URI (" +
             (StartsWithText(text, u"www.") ? holder.EncryptClean(u"http://" + WebAddress(text))
                                            : holder.EncryptClean(WebAddress(text))) +
             ") ";
    case Target::File: return start + "/S/Launch " + FileSpecification(holder, behindPrefix) + " ";
    case Target::FileInNewWindow:
      return start + "/S/Launch " + FileSpecification(holder, behindPrefix) + "/NewWindow true";
    case Target::OtherDocument: return start + PlaceInOtherDocument(holder, behindPrefix);
    default: return {};
  }
}

// What an object of its own holds: a dictionary without its brackets, or the key of a named place.
class SharedTarget : public TQXCustomPDFType {
 public:
  SharedTarget(TQXPDFFile* owner, std::function<std::string(TQXCustomPDFType&)> text, bool isDictionary)
      : TQXCustomPDFType(owner), text_(std::move(text)) {
    FNoStartEndCodes = !isDictionary;
  }
  std::string AsString() override { return text_(*this); }

 private:
  std::function<std::string(TQXCustomPDFType&)> text_;
};

constexpr size_t kLongText = 100;

// A link has an area for each line that it covers: a long target is written once for all of them.
std::string TargetText(TQXPDFLink& link, LinkTarget& target, bool isDictionary,
                       const std::function<std::string(TQXCustomPDFType&)>& text) {
  if (target.text.size() < kLongText) return isDictionary ? "<< " + text(link) + ">>" : text(link);
  if (target.reference.empty()) {
    SharedTarget shared(link.Owner, text, isDictionary);
    shared.WriteIt();
    target.reference = shared.AsReferenceString();
  }
  return target.reference;
}

std::string FindPlace(TQXPDFLink& link, LinkTarget& target) {
  TQXPDFFile& file = *link.Owner;
  const TQXPDFNamedDest& names = *file.FCatalog->FPDFNamedDest;
  const auto isKnown = [&](std::u16string_view place) {
    return names.Find(place) >= 0 || file.FBookmarkNames.Find(place) >= 0;
  };
  // Web pages name a place of their own as "#place".
  std::u16string_view place = target.text;
  if (place.starts_with(u'#') && !isKnown(place)) place.remove_prefix(1);
  const auto isPlaceOfLink = [&](int32_t name) {
    return !target.inDocument || names.FList.entries[static_cast<size_t>(name)].target == *target.inDocument;
  };
  if (const int32_t name = names.Find(place); name >= 0 && isPlaceOfLink(name))
    return "/Dest " + TargetText(link, target, false,
                                 [&](TQXCustomPDFType& holder) { return names.KeyString(holder, name); });
  if (const auto& own = target.inDocument)
    return file.DestString(own->FDestObject, kShowPlace, own->FDestX, own->FDestY, 0, 0, 0, {}, false);
  if (file.FBookmarkNames.Find(place) >= 0) return file.DestString(nullptr, 0, 0, 0, 0, 0, 0, place, false);
  if (!std::exchange(link.FLinkErrorReported, true)) file.Error(qxeNoBookmark, target.text);
  return {};
}

// Long names are looked up once for all their links.
std::string PlaceText(TQXPDFLink& link, LinkTarget& target) {
  if (target.text.size() < kLongText) return FindPlace(link, target);
  if (!target.place) target.place = FindPlace(link, target);
  return *target.place;
}

}  // namespace

int32_t FromBottom(const TQXPDFFile& device, int32_t y) {
  return Round(double(device.CurrentPageSize72.cy) - y);
}

std::string AnnotationRect(const TQXPDFFile& device, const TQXRect& R) {
  return "/Rect [" + IntToStr(R.left) + " " + IntToStr(FromBottom(device, R.bottom)) + " " +
         IntToStr(R.right) + " " + IntToStr(FromBottom(device, R.top)) + "]";
}

TQXPDFLink* PlaceAnnotation(std::unique_ptr<TQXPDFLink> annotation, TQXPDFPage* page) {
  TQXPDFLink* placed = annotation.get();
  placed->Owner->FAllAnnots.push_back(std::move(annotation));
  placed->AsReferenceNr();
  placed->FUsedOnPage = page;
  if (page) page->AddToAnnots(placed);
  return placed;
}

TQXPDFLink::TQXPDFLink(TQXPDFFile* owner) : TQXCustomPDFType(owner), FID(++owner->FAnnotID) {}

std::string TQXPDFLink::AsString() {
  std::string text = FValueStr;
  if (FPlace) text += PlaceText(*this, *FPlace);
  if (FPopup) text += "/Popup " + FPopup->AsReferenceString() + "\n";
  return text;
}

void TQXPDFLink::WriteIt() {
  if (FWriteInUpdateNr != 0 && FWriteInUpdateNr != Owner->FIncUpd) return;
  // Only the fields of a signature wait for an update.
  TQXPDFDocMDP* signature = FWriteInUpdateNr != 0 ? Owner->FCatalog->DocMDP() : nullptr;
  if (signature) FValueStr += "/V " + signature->AsReferenceString();
  if (FFieldResoure) FFieldResoure->WriteIt();
  TQXCustomPDFType::WriteIt();
}

LinkTarget& TQXPDFFile::TargetOf(std::u16string_view text) {
  const auto found = FLinkTargets.try_emplace(std::u16string(text)).first;
  found->second.text = found->first;
  return found->second;
}

void TQXPDFPage::AddIndexLink(const TQXRect& R, LinkTarget& place, std::u16string_view custom_action) {
  const std::u16string_view dest_name = place.text;
  auto scheme = std::find_if(std::begin(kSchemes), std::end(kSchemes),
                             [&](const Scheme& known) { return StartsWithText(dest_name, known.prefix); });
  Target target = scheme == std::end(kSchemes) ? Target::Place : scheme->target;
  // An archive file starts no programs.
  if (Owner->FPDFAMode != vexaaOff && (target == Target::File || target == Target::FileInNewWindow)) return;

  TQXPDFLink& link = *PlaceAnnotation(std::make_unique<TQXPDFLink>(Owner), this);
  link.FValueStr = "/Type/Annot/Subtype/Link\n/F 4" + AnnotationRect(*Owner, R) + "\n/Border [0 0 0]\n";
  if (TQXPDFStructElement* marked = Owner->FCatalog->FStructTreeRoot->FMarked;
      marked && marked->FS == u"Link")
    marked->AddAnnotation(link);
  if (!custom_action.empty()) {
    link.FValueStr += "/A << " + EncipherStrings(link, ToSystem(custom_action)) + " >>";
  } else if (target == Target::Place) {
    link.FPlace = dest_name.empty() ? nullptr : &place;
  } else {
    link.FValueStr += "/A " + TargetText(link, place, true, [&](TQXCustomPDFType& holder) {
                        return Action(holder, target, dest_name, dest_name.substr(scheme->prefix.size()));
                      });
    link.WriteIt();  // it waits for no later page, and there may be very many
    std::string().swap(link.FValueStr);
  }
}

TQXPDFLink* TQXPDFPage::AddWidget(const TQXRect& R, std::string_view FieldText) {
  TQXPDFLink* widget = PlaceAnnotation(std::make_unique<TQXPDFLink>(Owner), this);
  widget->FValueStr = "/Type /Annot\r\n/Subtype /Widget\r\n" + AnnotationRect(*Owner, R) + "\n/P " +
                      AsReferenceString() + " \r/F 4 \r";
  widget->FValueStr += FieldText;
  ++Owner->FieldNo;
  return widget;
}

}  // namespace vexa
