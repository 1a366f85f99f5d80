// Pictures and text boxes in DrawingML.
#include <algorithm>

#include "formats/docx/read/reading.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/io/number_format.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/objects/cropping.h"
#include "wordproc/objects/image.h"
#include "wordproc/objects/text_box.h"

namespace vexa::docx {
namespace {

constexpr int64_t kLargestEmu = 2'000'000'000;

int TwipsOfEmu(std::optional<int64_t> emu) {
  return QXEMUToTwips(std::clamp(emu.value_or(0), -kLargestEmu, kLargestEmu));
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
  return origin == "column" ? PageAlignment::Column : PageAlignment::BetweenMargins;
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
             between =
                 alignment.area == PageAlignment::BetweenMargins || alignment.area == PageAlignment::Column;
  const int start = inEnd ? paper - endMargin : between ? startMargin : 0;
  const int end = inStart ? startMargin : between ? paper - endMargin : paper;
  if (alignment.thousandthsBefore) return start + MulDiv(end - start, *alignment.thousandthsBefore, 1000);
  return start + (end - start - size) * alignment.halvesBefore.value_or(0) / 2;
}

// Between the paddings of the cell that the paragraph stands in; 0 outside tables and where it is not known.
int WidthOfCellText(const TParagraph& par) {
  const TParagraph* cell = par.Cell();
  if (!cell) return 0;
  const int paddings = PaddingOfCell(*cell, attr::PaddingLeft).value_or(0) +
                       PaddingOfCell(*cell, attr::PaddingRight).value_or(0);
  return std::max(cell->AGetDef(attr::COLWIDTH, 0) - paddings, 0);
}

// What stands behind the first column. The layout moves drawings on to theirs.
int OtherColumns(const TQXRTFSectionProps& page, const Columns& columns) {
  return MulDiv(page.TextAreaWidth() + columns.gap, columns.count - 1, columns.count);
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

void SetSize(TQXTextObj& object, int width, int height) {
  if (width > 0) object.SetWidth(width);
  if (height > 0) object.SetHeight(height);
}

}  // namespace

TQXTextObjFrames FrameOfLine(int64_t emu) {
  if (emu <= 5000) return {};
  if (emu <= 18000) return {qxframeFine};
  if (emu <= 27000) return {qxframe1pt};
  if (emu <= 35000) return {qxframe2pt};
  return {qxframe1pt, qxframe2pt};
}

void Reading::ReadDrawing(const Tag& tag) {
  Drawing drawing;
  if (tag.name == "anchor") {
    drawing.modes.Add(qxobjRelativeToParagraph);
    drawing.modes.Put(qxobjObjectUnderText, tag.IsTrue("behindDoc"));
    drawing.simplePosition = tag.IsTrue("simplePos");
  }
  FillDrawing(tag, drawing);
}

void Reading::FillDrawing(const Tag& tag, Drawing& drawing) {
  const Restored outer(drawing_, &drawing);
  ReadContents(tag);
  if (!drawing.parts.empty()) PlaceParts(drawing);
  TQXTextObj* object = drawing.object;
  if (!object) return;
  object->SetMode(object->Mode() | drawing.modes);
  object->SetWrap(drawing.wrap);
  object->SetFrame(drawing.frame);
  object->_SetRelXUntranslated(drawing.x);
  object->_SetRelYUntranslated(drawing.y);
  SetSize(*object, drawing.width, drawing.height);
  if (object->Has(qxobjRelativeToPage)) AlignOnPage(*object, drawing);
}

void Reading::AlignOnPage(TQXTextObj& object, const Drawing& whole, int x, int y) {
  PageAlignment down = whole.down;
  if (!object.Has(qxobjRelativeToPage)) down = {};
  if (whole.across.IsGiven() || down.IsGiven())
    alignedDrawings_.push_back({&object, whole.across, down, whole.width, whole.height, x, y});
}

// The layout aligns only what is tied to a paragraph, and stands alone.
void Reading::PlaceAlignedDrawings() {
  for (const auto& [object, across, down, width, height, x, y, columns] : alignedDrawings_) {
    const TQXRTFSectionProps* section = object->ParentPar()->CurrentSection();
    const TQXRTFSectionProps& page = section ? *section : *document_.Header();
    if (across.IsGiven()) {
      const bool inColumn = across.area == PageAlignment::Column && object->Has(qxobjRelativeToParagraph);
      const int ofCell = inColumn ? WidthOfCellText(*object->ParentPar()) : 0;
      object->SetMode(object->Mode() - TQXTextObjModes{qxobjPosHRelativeToLeftMargin, qxobjPositionAtRight,
                                                       qxobjPositionAtCenter});
      if (ofCell > 0) {
        object->Include(qxobjPosHRelativeToLeftMargin);
        object->_SetRelXUntranslated(x + StartOf(across, width, ofCell, 0, 0));
      } else {
        const int behind = page.RightMargin() + (inColumn ? OtherColumns(page, columns) : 0);
        object->_SetRelXUntranslated(x + StartOf(across, width, page.PageWidth(), page.LeftMargin(), behind));
      }
    }
    if (down.IsGiven()) {
      object->SetMode(object->Mode() - TQXTextObjModes{qxobjPosVRelativeToTopMargin});
      object->_SetRelYUntranslated(
          y + StartOf(down, height, page.PageHeight(), page.TopMargin(), page.BottomMargin()));
    }
  }
}

void Reading::ReadDrawingElement(const Tag& tag, Drawing& drawing) {
  if (tag.name == "wgp" || tag.name == "grpSp" || tag.name == "wpc") {
    ReadGroup(tag, drawing);
  } else if (drawing.units && (tag.name == "wsp" || tag.name == "pic")) {
    ReadPart(tag, {});
  } else if (drawing.whole && tag.name == "xfrm") {
    drawing.TakePlaceInWhole(ReadTransform(tag).twips);
  } else if (tag.Is(qxdoc_prefix_wp, "extent") || (tag.Is(qxdoc_prefix_a, "ext") && drawing.width == 0)) {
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
  } else if (tag.name == "wrap") {
    ReadOldWrapping(tag, drawing);
  } else if (tag.Is(qxdoc_prefix_wps, "spPr")) {
    xml_->ForChildren(tag, [&](const Tag& child) {
      if (child.name == "xfrm" && drawing.whole) drawing.TakePlaceInWhole(ReadTransform(child).twips);
      if (child.Is(qxdoc_prefix_a, "ln") && (drawing.shape = child.Number("shape").value_or(0)) == 0)
        ReadOutline(child, drawing);
      if (child.name.ends_with("Fill")) ReadFill(child, drawing);
    });
  } else if (tag.Is(qxdoc_prefix_a, "fillRef")) {
    if (!drawing.saysFill && tag.Number("idx") != 0) ReadFill(tag, drawing);
  } else if (tag.Is(qxdoc_prefix_a, "fontRef")) {
    ReadTextColour(tag, drawing);
  } else if (tag.Is(qxdoc_prefix_a, "ln") && dynamic_cast<TQXOCustomImage*>(ObjRefOf(drawing.object))) {
    ReadFrameOfPicture(tag, drawing);
  } else if (tag.Is(qxdoc_prefix_wps, "bodyPr")) {
    constexpr int kMeaningless = 20000;
    TQXObject* box = ObjRefOf(drawing.object);
    for (size_t side = 0; side < std::size(kBoxInsets); ++side) {
      const std::optional<int> inset = tag.Number(QXDOCXInsetNames[side]);
      if (box && !(origin_.HasMeaninglessInsets() && inset == kMeaningless)) SetInset(*box, side, inset);
    }
    ReadContents(tag);
  } else if (tag.Is(qxdoc_prefix_a, "spAutoFit")) {
    drawing.modes.Remove(qxobjDisableAutoSize);
    if (auto* box = dynamic_cast<TQXORTFTextBox*>(ObjRefOf(drawing.object))) box->SetMinHeight(0);
  } else if (tag.name == "blipFill") {
    ReadPictureFill(tag, drawing);
  } else if (tag.Is(qxdoc_prefix_a, "blip")) {
    if (const std::u16string source = tag.Text("missing"); !source.empty() && !drawing.object) {
      drawing.object = &PrintObject(qxobjImage);
      drawing.object->SetSource(source);
    }
    TQXObject* picture =
        drawing.object ? nullptr : LoadPicture(relations_.Target(xml_->Relation(tag, "embed")), drawing.cut);
    if (picture) drawing.object = &PrintPicture(*picture);
  } else if (tag.name == "relIds" && !drawing.object && !inDiagram_) {
    const Restored noneInside(inDiagram_, true);  // a diagram could name itself
    ReadPart(relations_.Target(xml_->Relation(tag, "dm")), &Reading::ReadDiagram);
  } else {
    ReadContents(tag);
  }
}

// The picture comes first, and then what is cut off.
//
//   <pic:blipFill><a:blip r:embed="picture"/><a:srcRect l="25000" r="10000"/></pic:blipFill>
void Reading::ReadPictureFill(const Tag& tag, Drawing& drawing) {
  TQXDOCXReadState ahead = *xml_;
  ahead.ForChildren(tag, [&](const Tag& child) {
    const auto side = [&](std::string_view name) { return std::max(child.Number(name).value_or(0), 0); };
    if (child.name == "srcRect") drawing.cut = {side("l"), side("t"), side("r"), side("b")};
  });
  ReadContents(tag);
}

void SetInset(TQXObject& box, size_t side, std::optional<int> emu) {
  const BoxInset& inset = kBoxInsets[side];
  box.SetShapeParamValue(inset.parameter, IntToStr16(emu.value_or(inset.usual)));
}

void SetOrigin(Drawing& drawing, bool across, std::string_view origin) {
  if (across && (origin == "column" || origin == "margin")) drawing.modes.Add(qxobjPosHRelativeToLeftMargin);
  if (across && origin == "outsideMargin") drawing.modes.Add(qxobjPositionInMargin);
  if (!across && (origin == "page" || origin == "margin")) TieToPage(drawing);
  if (!across && origin == "margin") drawing.modes.Add(qxobjPosVRelativeToTopMargin);
}

void SetAlignment(Drawing& drawing, bool across, std::string_view origin, std::u16string_view side) {
  PageAlignment& alignment = across ? drawing.across : drawing.down;
  alignment.area = AreaNamed(origin);
  alignment.halvesBefore = HalvesBefore(side);
  if (!across) return;
  if (side == u"outsideMargin") drawing.modes.Add(qxobjPositionInMargin);
  if (side == u"right") drawing.modes.Add(qxobjPositionAtRight);
  if (side == u"center") drawing.modes.Add(qxobjPositionAtCenter);
}

void Reading::ReadDrawingPosition(const Tag& tag, Drawing& drawing) {
  const bool across = tag.name == "positionH";
  const std::string_view origin = tag.Word("relativeFrom");
  SetOrigin(drawing, across, origin);
  xml_->ForChildren(tag, [&](const Tag& child) {
    const std::u16string_view text = Trim(xml_->TextOf(child));
    if (child.name == "posOffset") (across ? drawing.x : drawing.y) = TwipsOfEmu(ParseInteger(text));
    if (child.name == "align") SetAlignment(drawing, across, origin, text);
  });
}

void Reading::ReadOutline(const Tag& tag, Drawing& drawing) {
  drawing.frame = FrameOfLine(tag.Long("w").value_or(0));
  xml_->ForChildren(tag, [&](const Tag& child) {
    if (child.Is(qxdoc_prefix_a, "noFill")) drawing.frame = {};
  });
}

// A frame is black, so lines of other colours are left out.
void Reading::ReadFrameOfPicture(const Tag& tag, Drawing& drawing) {
  constexpr int kUsualWidth = 9525;
  xml_->ForChildren(tag, [&](const Tag& fill) {
    if (!fill.Is(qxdoc_prefix_a, "solidFill")) return;
    xml_->ForChildren(fill, [&](const Tag& colour) {
      if (colour.name == "srgbClr" && ColourOf(colour, "val") == Rgb(0, 0, 0))
        drawing.frame = FrameOfLine(tag.Long("w").value_or(kUsualWidth));
    });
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
  if (drawing_->fill != kNoColour) box->SetFill(drawing_->fill);
  if (drawing_->shape != 0) {
    box->SetShapeParamValue(u"shapeType", IntToStr16(drawing_->shape));
    box->SetShapeParamValue(u"fLine", u"1");
  }
  TQXRTFDataBlock& block = *document_.Append(qxIsOwnerSelected, qxraNamed, box->ObjName());

  drawing_->object = &PrintObject(qxobjImage);
  drawing_->object->SetObjRef(std::move(box));
  drawing_->modes.Add(qxobjCreateAutoName);
  drawing_->modes.Add(qxobjDisableAutoSize);
  return block;
}

// One that stands in many places is loaded once. nullptr when it is missing or of a kind that is not known.
TQXObject* Reading::LoadPicture(const std::u16string& part, const TQXRect& cut) {
  if (opt_.noImages || Loads(loIgnoreGraphics)) return nullptr;
  std::u16string key = part;
  if (cut != TQXRect{})
    for (const int side : {cut.left, cut.top, cut.right, cut.bottom}) key += u'|' + IntToStr16(side);
  const auto [known, isNew] = pictures_.try_emplace(key);
  const auto bytes = std::make_shared<TMemoryStream>();
  if (!isNew || !package_.Extract(part, *bytes)) return known->second;
  CountPicture(bytes->Bytes());
  RefuseTooManyPictures();
  // By its contents, so that the name of a part cannot choose another class of objects.
  const std::u16string extension = QXImageExtensionOf(bytes->Bytes());
  std::unique_ptr<TQXObject> picture =
      extension.empty() ? nullptr : QXCreateObjectForName(&document_, extension);
  auto* image = As<TQXOCustomImage>(picture.get());
  if (!image || !image->LoadFromMemory(bytes)) return nullptr;
  if (extension == u"WMF") CountOldMetafile(*image, bytes->Size());
  if (cut != TQXRect{}) CountCutPicture(*image->Graphic());
  RefuseTooManyPictures();
  if (const auto left = QXCroppedPicture(*image->Graphic(), {kWholePicture, kWholePicture}, cut))
    image->SetGraphic(&*left);
  return known->second = document_.AdoptQXObject(std::move(picture));
}

TQXTextObj& Reading::PrintPicture(TQXObject& picture) {
  TQXTextObj& object = PrintObject(qxobjImage);
  object.SetObjRef(&picture);
  SetSize(object, picture.ContentsWidth(), picture.ContentsHeight());
  reader_.AddProcessedImage(&object);
  return object;
}

}  // namespace vexa::docx
