// Pictures and text boxes, as DrawingML and as the older VML.
#include <algorithm>

#include "formats/docx/read/reading.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/io/number_format.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/objects/image.h"
#include "wordproc/objects/text_box.h"

namespace vexa::docx {
namespace {

constexpr int64_t kLargestEmu = 2'000'000'000;
constexpr int kHighestRule = 1440;  // twips

int TwipsOfEmu(std::optional<int64_t> emu) {
  return QXEMUToTwips(std::clamp(emu.value_or(0), -kLargestEmu, kLargestEmu));
}

TQXTextObjFrames FrameOfLine(int64_t emu) {
  if (emu <= 5000) return {};
  if (emu <= 18000) return {qxframeFine};
  if (emu <= 27000) return {qxframe1pt};
  if (emu <= 35000) return {qxframe2pt};
  return {qxframe1pt, qxframe2pt};
}

void TieToPage(Drawing& drawing) {
  drawing.modes.Remove(qxobjRelativeToParagraph);
  drawing.modes.Add(qxobjRelativeToPage);
}

PageAlignment::Area AreaNamed(std::string_view origin) {
  if (origin == "page") return PageAlignment::WholePage;
  if (origin == "leftMargin" || origin == "insideMargin" || origin == "topMargin")
    return PageAlignment::StartMargin;
  if (origin == "rightMargin" || origin == "outsideMargin" || origin == "bottomMargin")
    return PageAlignment::EndMargin;
  return PageAlignment::BetweenMargins;
}

std::optional<int> HalvesBefore(std::u16string_view alignment) {
  if (alignment == u"left" || alignment == u"top" || alignment == u"inside") return 0;
  if (alignment == u"center") return 1;
  if (alignment == u"right" || alignment == u"bottom" || alignment == u"outside") return 2;
  return std::nullopt;
}

int StartOf(const PageAlignment& alignment, int size, int paper, int startMargin, int endMargin) {
  const bool inStart = alignment.area == PageAlignment::StartMargin,
             inEnd = alignment.area == PageAlignment::EndMargin,
             between = alignment.area == PageAlignment::BetweenMargins;
  const int start = inEnd ? paper - endMargin : between ? startMargin : 0;
  const int end = inStart ? startMargin : between ? paper - endMargin : paper;
  return start + (end - start - size) * alignment.halvesBefore.value_or(0) / 2;
}

void ReadWrapping(const Tag& tag, Drawing& drawing) {
  constexpr std::pair<std::string_view, TTextObjWrap> kSides[] = {
      {"largest", qxwrAutomatic}, {"left", qxwrLeft}, {"right", qxwrRight}, {"bothSides", qxwrBoth}};
  if (tag.name == "wrapNone") drawing.wrap = qxwrNone;
  if (tag.name == "wrapTopAndBottom") drawing.wrap = qxwrUseWholeLine;
  if (tag.name != "wrapSquare" && tag.name != "wrapPolygon") return;
  for (const auto& [side, wrap] : kSides)
    if (tag.Word("wrapText") == side) drawing.wrap = wrap;
}

// The room between the edge of a text box and its text.
void ReadInsets(const Tag& tag, TQXObject& box) {
  struct Inset {
    std::string_view side;
    std::u16string_view parameter;
    int usual;
  };
  constexpr Inset kInsets[] = {{"lIns", u"dxTextLeft", 91440},
                               {"tIns", u"dyTextTop", 45720},
                               {"rIns", u"dxTextRight", 91440},
                               {"bIns", u"dyTextBottom", 45720}};
  for (const auto& [side, parameter, usual] : kInsets)
    box.SetShapeParamValue(parameter, IntToStr16(tag.Number(side).value_or(usual)));
}

void SetSize(TQXTextObj& object, int width, int height) {
  if (width > 0) object.SetWidth(width);
  if (height > 0) object.SetHeight(height);
}

// Out of "position:absolute;width:120pt;height:3cm".
int LengthInStyle(std::string_view style, std::string_view name) {
  while (!style.empty()) {
    const NameValue<char> declarations = SplitNameValue(style, ';');
    const NameValue<char> first = SplitNameValue(declarations.name, ':');
    const std::string_view length = Trim(first.value);
    const bool hasUnit = length.find_first_not_of("0123456789.") != length.npos;  // in a group it has none
    if (Trim(first.name) == name && hasUnit) return QXDOCXLength(length).value_or(0);
    style = declarations.value;
  }
  return 0;
}

}  // namespace

void Reading::ReadDrawing(const Tag& tag) {
  Drawing drawing;
  if (tag.name == "anchor") {
    drawing.modes.Add(qxobjRelativeToParagraph);
    drawing.modes.Put(qxobjObjectUnderText, tag.IsTrue("behindDoc"));
    drawing.simplePosition = tag.IsTrue("simplePos");
  }
  const Restored outer(drawing_, &drawing);
  ReadContents(tag);
  TQXTextObj* object = drawing.object;
  if (!object) return;
  object->SetMode(object->Mode() | drawing.modes);
  object->SetWrap(drawing.wrap);
  object->SetFrame(drawing.frame);
  object->_SetRelXUntranslated(drawing.x);
  object->_SetRelYUntranslated(drawing.y);
  SetSize(*object, drawing.width, drawing.height);
  if (object->Has(qxobjRelativeToPage) && (drawing.across.halvesBefore || drawing.down.halvesBefore))
    alignedDrawings_.push_back({object, drawing.across, drawing.down});
}

// The layout aligns only what is tied to a paragraph.
void Reading::PlaceAlignedDrawings() {
  for (const auto& [object, across, down] : alignedDrawings_) {
    const TQXRTFSectionProps* section = object->ParentPar()->CurrentSection();
    const TQXRTFSectionProps& page = section ? *section : *document_.Header();
    if (across.halvesBefore) {
      object->SetMode(object->Mode() - TQXTextObjModes{qxobjPosHRelativeToLeftMargin, qxobjPositionAtRight,
                                                       qxobjPositionAtCenter});
      object->_SetRelXUntranslated(
          StartOf(across, object->Width(), page.PageWidth(), page.LeftMargin(), page.RightMargin()));
    }
    if (down.halvesBefore) {
      object->SetMode(object->Mode() - TQXTextObjModes{qxobjPosVRelativeToTopMargin});
      object->_SetRelYUntranslated(
          StartOf(down, object->Height(), page.PageHeight(), page.TopMargin(), page.BottomMargin()));
    }
  }
}

void Reading::ReadDrawingElement(const Tag& tag, Drawing& drawing) {
  if (tag.Is(qxdoc_prefix_wp, "extent") || (tag.Is(qxdoc_prefix_a, "ext") && drawing.width == 0)) {
    drawing.width = TwipsOfEmu(tag.Long("cx"));
    drawing.height = TwipsOfEmu(tag.Long("cy"));
  } else if (tag.Is(qxdoc_prefix_wp, "positionH") || tag.Is(qxdoc_prefix_wp, "positionV")) {
    if (!drawing.simplePosition) ReadDrawingPosition(tag, drawing);
  } else if (tag.Is(qxdoc_prefix_wp, "simplePos") && drawing.simplePosition) {
    TieToPage(drawing);
    drawing.x = TwipsOfEmu(tag.Long("x"));
    drawing.y = TwipsOfEmu(tag.Long("y"));
  } else if (tag.prefix == qxdoc_prefix_wp && tag.name.starts_with("wrap")) {
    ReadWrapping(tag, drawing);
  } else if (tag.Is(qxdoc_prefix_wps, "spPr")) {
    xml_->ForChildren(tag, [&](const Tag& child) {
      if (child.Is(qxdoc_prefix_a, "ln") && (drawing.shape = child.Number("shape").value_or(0)) == 0)
        ReadOutline(child, drawing);
      if (child.Is(qxdoc_prefix_a, "solidFill"))
        xml_->ForChildren(child, [&](const Tag& colour) {
          if (colour.name == "srgbClr") drawing.fill = ColourOf(colour, "val");
        });
    });
  } else if (tag.Is(qxdoc_prefix_wps, "bodyPr")) {
    if (TQXObject* box = origin_.PadsTextBoxes() ? ObjRefOf(drawing.object) : nullptr) ReadInsets(tag, *box);
    ReadContents(tag);
  } else if (tag.Is(qxdoc_prefix_a, "spAutoFit")) {
    if (auto* box = dynamic_cast<TQXORTFTextBox*>(ObjRefOf(drawing.object))) box->SetMinHeight(0);
  } else if (tag.Is(qxdoc_prefix_a, "blip")) {
    if (const std::u16string source = tag.Text("missing"); !source.empty() && !drawing.object) {
      drawing.object = &PrintObject(qxobjImage);
      drawing.object->SetSource(source);
    }
    TQXObject* picture =
        drawing.object ? nullptr : LoadPicture(relations_.Target(xml_->Relation(tag, "embed")));
    if (picture) drawing.object = &PrintPicture(*picture);
  } else if (tag.name == "relIds" && !drawing.object) {
    ReadPart(relations_.Target(xml_->Relation(tag, "dm")), &Reading::ReadDiagram);
  } else {
    ReadContents(tag);
  }
}

void Reading::ReadDrawingPosition(const Tag& tag, Drawing& drawing) {
  const bool across = tag.name == "positionH";
  const std::string_view origin = tag.Word("relativeFrom");
  if (across && (origin == "column" || origin == "margin")) drawing.modes.Add(qxobjPosHRelativeToLeftMargin);
  if (across && origin == "outsideMargin") drawing.modes.Add(qxobjPositionInMargin);
  if (!across && (origin == "page" || origin == "margin")) TieToPage(drawing);
  if (!across && origin == "margin") drawing.modes.Add(qxobjPosVRelativeToTopMargin);

  xml_->ForChildren(tag, [&](const Tag& child) {
    const std::u16string_view text = Trim(xml_->TextOf(child));
    if (child.name == "posOffset") (across ? drawing.x : drawing.y) = TwipsOfEmu(ParseInteger(text));
    if (child.name != "align") return;
    PageAlignment& alignment = across ? drawing.across : drawing.down;
    alignment.area = AreaNamed(origin);
    alignment.halvesBefore = HalvesBefore(text);
    if (!across) return;
    if (text == u"outsideMargin") drawing.modes.Add(qxobjPositionInMargin);
    if (text == u"right") drawing.modes.Add(qxobjPositionAtRight);
    if (text == u"center") drawing.modes.Add(qxobjPositionAtCenter);
  });
}

void Reading::ReadOutline(const Tag& tag, Drawing& drawing) {
  drawing.frame = FrameOfLine(tag.Long("w").value_or(0));
  xml_->ForChildren(tag, [&](const Tag& child) {
    if (child.Is(qxdoc_prefix_a, "noFill")) drawing.frame = {};
  });
}

void Reading::ReadOldShape(const Tag& tag) {
  const std::string_view style = tag.Word("style");
  if (tag.name == "rect" && (SameText(tag.Word("hralign"), "center") || SameText(tag.Word("hr"), "t"))) {
    TQXTextObj& line = PrintObject(qxobjHorizontalLine);
    line.SetIParam(static_cast<int>(QXStringToColor(tag.Word("fillcolor"), 0)));
    line.SetHeight(std::clamp(LengthInStyle(style, "height"), 0, kHighestRule));
  }
  xml_->ForChildren(tag, [&](const Tag& child) {
    if (child.prefix != qxdoc_prefix_v || !SameText(child.name, "imagedata")) return ReadElement(child);
    const std::u16string part = relations_.Target(xml_->Relation(child, "id"));
    if (part.empty() || opt_.noImages || Loads(loIgnoreGraphics)) return;
    TQXObject* picture = LoadPicture(part);
    TQXTextObj& object = picture ? PrintPicture(*picture) : PrintObject(qxobjImage);
    if (!picture) object.SetFrame({qxframeCrossedOut});
    SetSize(object, LengthInStyle(style, "width"), LengthInStyle(style, "height"));
  });
}

void Reading::ReadTextBox(const Tag& tag) {
  // Without a drawing to show them, the paragraphs follow the one that they stand in.
  if (!drawing_ || drawing_->object) return ReadContents(tag);
  ReadBlock(tag, AddTextBox());
}

// Of the open drawing.
TQXRTFDataBlock& Reading::AddTextBox() {
  auto box = std::make_unique<TQXORTFTextBox>(&document_);
  box->MakeUniqueName();
  box->SetMinHeight(std::max(drawing_->height, 0));
  box->SetWidthTW(drawing_->width);
  box->SetHeightTW(drawing_->height);
  if (drawing_->fill != kNoColour) box->SetShapeParamValue(u"fillColor", IntToStr16(drawing_->fill));
  if (drawing_->shape != 0) {
    box->SetShapeParamValue(u"shapeType", IntToStr16(drawing_->shape));
    box->SetShapeParamValue(u"fLine", u"1");
  }
  TQXRTFDataBlock& block = *document_.Append(qxIsOwnerSelected, qxraNamed, box->ObjName());

  drawing_->object = &PrintObject(qxobjImage);
  drawing_->object->SetObjRef(std::move(box));
  drawing_->modes.Add(qxobjCreateAutoName);
  return block;
}

// One that stands in many places is loaded once. nullptr when it is missing or of a kind that is not known.
TQXObject* Reading::LoadPicture(const std::u16string& part) {
  if (opt_.noImages || Loads(loIgnoreGraphics)) return nullptr;
  const auto [known, isNew] = pictures_.try_emplace(part);
  TMemoryStream bytes;
  if (!isNew || !package_.Extract(part, bytes)) return known->second;
  // By its contents, so that the name of a part cannot choose another class of objects.
  const std::u16string extension = QXImageExtensionOf(bytes.Bytes());
  std::unique_ptr<TQXObject> picture =
      extension.empty() ? nullptr : QXCreateObjectForName(&document_, extension);
  bytes.SetPosition(0);
  if (picture && picture->LoadFromStream(bytes)) known->second = document_.AdoptQXObject(std::move(picture));
  return known->second;
}

TQXTextObj& Reading::PrintPicture(TQXObject& picture) {
  TQXTextObj& object = PrintObject(qxobjImage);
  object.SetObjRef(&picture);
  SetSize(object, picture.ContentsWidth(), picture.ContentsHeight());
  reader_.AddProcessedImage(&object);
  return object;
}

}  // namespace vexa::docx
