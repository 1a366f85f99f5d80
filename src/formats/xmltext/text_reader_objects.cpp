// The elements that become text objects.
#include <algorithm>
#include <memory>

#include "formats/xmltext/text_reader.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/nested_fields.h"
#include "wordproc/core/textobjects/text_object.h"
#include "wordproc/objects/annotation.h"

namespace vexa {
namespace {

constexpr int kMostParams = 64;  // of one object; each is looked up among the others

int ImageSide(const TQXCustomHTMLTag& tag, std::u16string_view name, int natural) {
  constexpr int kMostPixels = 100'000;
  // A missing, zero or negative size falls back to the natural one; a huge one is capped before it
  // is scaled.
  const int pixels = std::min(tag.ParamValue(name, 0), kMostPixels);
  // At 96 pixels to the inch, a width of 96 gives 1440 twips.
  return pixels > 0 ? QXMulDiv(pixels, kTwipsPerInch, QXScreenPixelsPerInch) : natural;
}

}  // namespace

TQXTextObj* TQXTextReaderXML::AddObject(TQXTextObjType type, std::u16string_view name,
                                        std::u16string_view source, ObjectHalf half) {
  // Null outside of paragraphs. OpenSpan can get here in that state, and so checks the result.
  currentParagraph_ = flow_.text;
  return PrintTextObj(type, name, source, half);
}

void TQXTextReaderXML::AddClosingHalf(TQXTextObj& opening) {
  // An element may end after its paragraph has, when flow_.text is null already. lastText is set
  // together with it and stays.
  currentParagraph_ = flow_.lastText;
  // The shared tag is what ties the two halves together.
  PrintTextObj(opening.ObjType(), opening.Name(), {}, ObjectHalf::Closing)->SetTag(opening.NewTag());
}

// ---- Single objects

void TQXTextReaderXML::AddSingleObject(const Tag& tag, Element element) {
  switch (element) {
    case Element::Break: return Print(u"\n");
    case Element::Symbol: AddObject(qxobjTextObject, u"SYMBOL", Param(tag, u"name")); return;
    case Element::Rule: AddObject(qxobjHorizontalLine, Param(tag, u"name")); return;
    case Element::Object:
      return AddObject(qxobjTextObject, HarmlessFieldName(Param(tag, u"guid"), {}))
          ->SetParams(Param(tag, u"text"));
    // Both halves are added at once and flow_.field is left alone, so an empty field may stand
    // inside an open one.
    case Element::Field: return AddClosingHalf(*AddField(tag, u"field"));
    case Element::Image: return AddImage(tag);
    case Element::Annotation: {
      auto note = std::make_unique<TQXOAnnotation>(&RTFDataCollection());
      note->SetCaption(Param(tag, u"text"));
      TQXTextObj& object = *AddObject(qxobjImage, Param(tag, u"name"));
      // The size is read before the note is moved into the object, which owns it from then on.
      object.SetWidth(note->WidthTW());
      object.SetHeight(note->HeightTW());
      object.SetObjRef(std::move(note));
      return;
    }
    default: return;
  }
}

void TQXTextReaderXML::AddImage(const Tag& tag) {
  if (!tag.ParamEqual(u"class", u"image") || opt.noImages) return;
  const std::u16string source = Param(tag, u"src");
  // The object has to exist before the request, which is given its address to fill in.
  TQXTextObj& image = *AddObject(qxobjImage, {}, source);
  if (!RTFDataCollection().RequestHTTPImage(this, load.path, source, &image) || !image.ObjRef()) {
    // The object just added is the last character of the paragraph, so this takes it out again.
    // "image" must not be used afterwards.
    flow_.text->DeleteChar(flow_.text->CharCount() - 1);
    return;
  }
  const TQXSize natural = image.ObjRef()->GetContentsWH(false);
  // Width and height are settled separately: with only a width given, the height stays natural and
  // is not scaled along.
  image.SetWidth(ImageSide(tag, u"width", natural.cx));
  image.SetHeight(ImageSide(tag, u"height", natural.cy));
}

// ---- Pairs

std::u16string TQXTextReaderXML::ParamList(const Tag& tag,
                                           std::initializer_list<std::u16string_view> except) const {
  std::u16string list;
  for (int i = 0; i < std::min(tag.ParamCount(), kMostParams); ++i) {
    const std::u16string& name = tag.ParamName(i);
    if (std::ranges::find(except, name) != except.end()) continue;
    // Makes a comma-separated list of quoted pairs in which inner quotes are doubled: an id of x
    // and a title of a"b give "id=x","title=a""b".
    list += list.empty() ? u"\"" : u",\"";
    for (char16_t c : name + u'=' + Param(tag, name)) list.append(c == u'"' ? 2 : 1, c);
    list += u'"';
  }
  return list;
}

void TQXTextReaderXML::OpenSpan(const Tag& tag) {
  if (tag.NameEqual(u"span")) NeedText();  // others may stand around paragraphs
  // The object of a plain "span" has no name; for other elements the name tells which one it was.
  TQXTextObj* span = AddObject(qxobjSPANStyle, tag.NameEqual(u"span") ? u"" : tag.Name(),
                               ParamList(tag, {u"style", u"class"}), ObjectHalf::Opening);
  if (span) span->SetStyleName(Param(tag, u"class"));
  // Pushed even if null, so that the closing tag finds its partner and does not count as
  // misplaced.
  flow_.openObjects.push_back({tag.LowercaseName(), span});
}

void TQXTextReaderXML::OpenAnchor(const Tag& tag) {
  NeedText();
  // A name alone makes a bookmark. With an "href" the anchor is a link, whatever else it has.
  TQXTextObj* anchor =
      tag.HasParam(u"name") && !tag.HasParam(u"href")
          ? AddObject(qxobjBookmark, Param(tag, u"name"), {}, ObjectHalf::Opening)
          : AddObject(qxobjHyperlink, Param(tag, u"title"), Param(tag, u"href"), ObjectHalf::Opening);
  // Comes before the test for null, for the same reason as in OpenSpan.
  flow_.openObjects.push_back({tag.LowercaseName(), anchor});
  if (!anchor) return;
  anchor->SetParams(ParamList(tag, {u"name", u"href", u"class"}));
  anchor->SetStyleName(Param(tag, u"class"));
  // These are in the list of parameters as well, and are stored singly besides.
  for (int i = 0; i < std::min(tag.ParamCount(), kMostParams); ++i)
    if (const std::u16string& name = tag.ParamName(i);
        name == u"rel" || name == u"target" || name.starts_with(u"data-"))
      anchor->SetExtraProp(name, Param(tag, name));
}

void TQXTextReaderXML::CloseObjects(size_t staying) {
  // Closes from the innermost outward until "staying" are left. Entries that were opened outside
  // of paragraphs have no half to close and are just removed.
  for (; flow_.openObjects.size() > staying; flow_.openObjects.pop_back())
    if (TQXTextObj* opening = flow_.openObjects.back().object) AddClosingHalf(*opening);
}

// The end of a link closes the innermost object, whatever that is.
void TQXTextReaderXML::CloseObject(const Tag& tag, Element element) {
  // An item named after its tag is recognized only here, because its end tag does not show that
  // "<ctrl>" followed the opening one. An open object of the same name inside it is closed first.
  if (Inside(Element::Item) && SameText(flow_.containers.back().par->Name(), tag.Name()) &&
      (flow_.openObjects.empty() || !tag.NameEqual(flow_.openObjects.back().element)))
    return CloseInnermostContainer();
  const auto found = std::find_if(
      flow_.openObjects.rbegin(), flow_.openObjects.rend(),
      [&](const OpenObject& open) { return element == Element::Anchor || tag.NameEqual(open.element); });
  // An end without a beginning stops the reading; Parse reports it.
  if (found == flow_.openObjects.rend()) throw EXMLError("misplaced </" + ToUtf8(tag.Name()) + ">");
  // Gives the number of objects outside the found one: with three open and the middle one found,
  // it is 3 - 1 - 1 = 1, so two are closed.
  CloseObjects(flow_.openObjects.rend() - found - 1);
}

TQXTextObj* TQXTextReaderXML::AddField(const Tag& tag, std::u16string_view fallbackText) {
  TQXTextObj* field = AddObject(qxobjMergeField, Param(tag, tag.HasParam(u"guid") ? u"guid" : u"name"),
                                Param(tag, u"format"), ObjectHalf::Opening);
  // An empty "text" parameter counts as given and prints nothing; the fallback is for tags without
  // one.
  Print(tag.HasParam(u"text") ? Param(tag, u"text") : fallbackText);
  return field;
}

}  // namespace vexa
