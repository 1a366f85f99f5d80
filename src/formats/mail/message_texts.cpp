#include "formats/mail/message_texts.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "formats/mail/part_addresses.h"
#include "platform/runtime/blanks.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/io/page_comments.h"

namespace vexa::mail {
namespace {

// Senders count with them who has read a mail.
bool IsCountingPixel(std::string_view image) {
  const std::string tag = FoldAscii(image.substr(0, image.find('>'))) + ' ';
  return std::ranges::all_of(std::array{"width", "height"}, [&tag](std::string_view side) {
    const size_t name = tag.find(side);
    const size_t value = name == tag.npos ? tag.npos : tag.find_first_not_of("=:\"' ", name + side.size());
    return value != tag.npos && tag[value] >= '0' && tag[value] <= '2' &&
           std::string_view("0123456789.%").find(tag[value + 1]) == std::string_view::npos;
  });
}

// A page can be there for its form alone, while the text is in the plain part.
bool ShowsAnything(std::string_view html) {
  constexpr std::string_view kUnseenText[] = {"<style", "<script", "<title"};
  constexpr std::string_view kComment = "<!--";
  constexpr std::string_view kBlanks[] = {"&nbsp;", "&#160;", "\xC2\xA0"};
  const auto isAt = [&html](std::string_view text) { return StartsWithText(html, text); };
  while (!(html = Trim(html)).empty()) {
    if (const auto blank = std::ranges::find_if(kBlanks, isAt); blank != std::end(kBlanks)) {
      html.remove_prefix(blank->size());
      continue;
    }
    if (html[0] != '<' || (isAt("<img") && !IsCountingPixel(html))) return true;
    const bool hidesText = std::ranges::any_of(kUnseenText, isAt);
    size_t end = html.find(
        '>', isAt(kComment) ? kComment.size() + LengthOfPageComment(html.substr(kComment.size())) : 0);
    if (hidesText && end != html.npos) end = html.find("</", end);
    if (end == html.npos) return false;
    html.remove_prefix(end + !hidesText);
  }
  return false;
}

// What stands around the name of a file or a content ID in a page, or before it in an address.
constexpr std::u16string_view kAroundNames = u"\"'()<> \t\r\n/:,;&?#";

// Unknown kinds of text are shown as they are. Those with a file name are attached, even if they do not say
// so.
bool IsText(const TMimePart& part) {
  if (IsPage(part) || part.Is("text", "plain")) return true;
  const bool isOfPages = part.secondary == "css" || part.secondary.find("script") != std::string::npos;
  return part.primary == "text" && !isOfPages && (part.fileName.empty() || part.disposition == "inline");
}

// The file or content ID at the end of an address.
std::u16string NameIn(std::u16string_view address) {
  const std::u16string whole = ContentAddress(address);
  return whole.substr(whole.find_last_of(kAroundNames) + 1);
}

using PagesByName = std::unordered_map<std::u16string, const TMimePart*>;
void CollectPages(const TMimePart& part, PagesByName& pages) {
  if (IsPage(part))
    for (const std::u16string* address : {&part.contentID, &part.location})
      pages.try_emplace(NameIn(*address), &part);
  for (const TMimePart& sub : part.subParts) CollectPages(sub, pages);
}

// Reports of mail servers hold the message that did not arrive.
bool IsReturned(const TMimePart& part, const TMimePart& around) {
  return (part.IsMessage() || part.Is("text", "rfc822-headers")) && around.secondary == "report";
}

bool IsSeen(const TMimePart& page) {
  return IsUtf16(page) || ShowsAnything(page.data);
}

enum Rank { kNothing, kEmptyPage, kOtherText, kPlainText, kPage };
Rank RankOf(const Texts& texts) {
  Rank best = kNothing;
  for (const TMimePart* text : texts) {
    const bool isSeen = IsPicture(*text) || (IsPage(*text) && IsSeen(*text));
    const Rank rank = isSeen                      ? kPage
                      : IsPage(*text)             ? kEmptyPage
                      : text->Is("text", "plain") ? kPlainText
                                                  : kOtherText;
    best = std::max(best, rank);
    if (best == kPage) break;
  }
  return best;
}

// A text among related parts that no page can name is a footer that a server has added.
bool IsFooter(const TMimePart& part) {
  return part.contentID.empty() && part.location.empty() && (IsPage(part) || part.Is("text", "plain"));
}

}  // namespace

bool IsPage(const TMimePart& part) {
  return part.Is("text", "html");
}

bool IsPicture(const TMimePart& part) {
  return part.primary == "image";
}

bool IsUtf16(const TMimePart& part) {
  return StartsWithText(part.charset, "utf-16");
}

Texts TextsIn(const TMimePart& part, bool repeatsPages) {
  if (part.disposition == "attachment") return {};
  if (IsText(part)) return {&part};
  Texts texts;
  const bool isSequence = part.secondary != "alternative" && part.secondary != "related" && !repeatsPages;
  const TMimePart* page = nullptr;  // the part before, if it is one
  Rank best = kNothing;             // of the alternatives, or of the first of related parts
  for (const TMimePart& sub : part.subParts) {
    if (IsReturned(sub, part)) continue;
    const TMimePart* before = std::exchange(page, IsPage(sub) ? &sub : nullptr);
    if (repeatsPages && before && !IsPage(sub) && IsText(sub) && IsSeen(*before)) continue;
    if (isSequence && IsPicture(sub) && sub.disposition != "attachment") texts.push_back(&sub);
    const Texts ofSub = TextsIn(sub, repeatsPages);
    if (part.secondary == "alternative") {
      if (const Rank rank = RankOf(ofSub); rank == kPage || rank > best) {
        texts = ofSub;
        best = rank;
      }
    } else if (part.secondary != "related" || best <= kEmptyPage || IsFooter(sub)) {
      // A set of frames shows nothing by itself.
      if (texts.empty()) best = RankOf(ofSub);
      texts.insert(texts.end(), ofSub.begin(), ofSub.end());
    }
  }
  // What a meeting request says in words stands beside its data.
  const auto isMeeting = [](const TMimePart* text) { return text->Is("text", "calendar"); };
  if (std::ranges::any_of(texts, [&](auto* text) { return !isMeeting(text) && !Trim(text->data).empty(); }))
    std::erase_if(texts, isMeeting);
  return texts;
}

void AddFrames(Texts& texts, const TMimePart& message) {
  constexpr std::u16string_view kFrame = u"<iframe",
                                kHiding[] = {u"display:none", u"display: none", u"hidden"};
  PagesByName pages;
  CollectPages(message, pages);
  if (pages.size() < 2) return;
  std::unordered_set<const TMimePart*> known(texts.begin(), texts.end());
  for (size_t i = 0; i < texts.size(); ++i) {
    if (!IsPage(*texts[i])) continue;
    const std::u16string page = ContentAddress(FromSystem(texts[i]->data));
    for (size_t at = 0; (at = page.find(kFrame, at)) != page.npos;) {
      const std::u16string_view tag = std::u16string_view(page).substr(at, page.find(u'>', at) - at);
      at += tag.size();
      const bool isHidden =
          std::ranges::any_of(kHiding, [&](auto word) { return tag.find(word) != tag.npos; });
      for (size_t word = 0, end; !isHidden && word < tag.size(); word = end + 1) {
        end = std::min(tag.find_first_of(kAroundNames, word), tag.size());
        const auto frame = pages.find(std::u16string(tag.substr(word, end - word)));
        if (end > word && frame != pages.end() && known.insert(frame->second).second)
          texts.push_back(frame->second);
      }
    }
  }
}

void EraseShownInPages(Texts& texts) {
  std::unordered_map<std::u16string, bool> isShown;
  for (const TMimePart* text : texts)
    if (IsPicture(*text))
      for (const auto* address : {&text->contentID, &text->location}) isShown[NameIn(*address)];
  if (isShown.empty()) return;
  for (const TMimePart* text : texts) {
    if (!IsPage(*text)) continue;
    const std::u16string page = ContentAddress(FromSystem(text->data));
    for (size_t at = 0, end; at < page.size(); at = end + 1) {
      end = std::min(page.find_first_of(kAroundNames, at), page.size());
      const auto picture = end > at ? isShown.find(page.substr(at, end - at)) : isShown.end();
      if (picture != isShown.end()) picture->second = true;
    }
  }
  std::erase_if(texts, [&](const TMimePart* text) {
    return IsPicture(*text) && (isShown[NameIn(text->contentID)] || isShown[NameIn(text->location)]);
  });
}

bool SayNothing(const Texts& texts) {
  return std::ranges::all_of(
      texts, [](const TMimePart* text) { return !IsPicture(*text) && Trim(text->data).empty(); });
}

const TMimePart* PlainText(const TMimePart& part) {
  if (part.disposition == "attachment" || part.IsMessage()) return nullptr;
  if (part.Is("text", "plain") && !Trim(part.data).empty()) return &part;
  for (const TMimePart& sub : part.subParts)
    if (const TMimePart* text = PlainText(sub)) return text;
  return nullptr;
}

const TMimePart* AttachedText(const TMimePart& part) {
  if ((IsText(part) && !SayNothing({&part})) || part.Is("message", "delivery-status")) return &part;
  const TMimePart* best = nullptr;
  for (const TMimePart& sub : part.subParts)
    if (const TMimePart* text = IsReturned(sub, part) ? nullptr : AttachedText(sub);
        text && (!best || (IsPage(*text) && !IsPage(*best))))
      best = text;
  return best;
}

}  // namespace vexa::mail
