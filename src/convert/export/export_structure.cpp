// Fields, links, outlines, annotations and attachments of the export component.
#include <utility>

#include "convert/export/custom_export.h"
#include "pdf/objects/byte_text.h"
#include "pdf/objects/outline.h"
#include "platform/files/files.h"
#include "platform/graphics/command_numbers.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/objects/data_container.h"

namespace vexa {

// Describes the field to the canvas as a run of comment records: a reset, then the settings that
// are wanted, and last the field itself with name, text and hint. The settings have to come before
// the field record, and a setting left out relies on the reset.
void TQXCustomPDFExport::DrawTextField(std::u16string_view text, const TQXRect& r,
                                       const TextFieldLook& look) {
  const auto setting = [this](std::u16string_view name, std::u16string_view value) {
    WriteGDICommentStr(record::FieldSetting, {}, std::u16string(name).append(u"=").append(value));
  };
  setting(u"RESET", u"1");
  // Indexed by look.font, so the order must match the values of that enumeration. Helvetica writes
  // no record.
  constexpr std::u16string_view kFonts[] = {u"Helv", u"Times", u"Cour", u"ZaDb"};
  if (look.font != qxecHelvetica) WriteGDICommentStr(record::StandardFieldFont, {}, kFonts[look.font]);
  // Right wins when both options are set; with neither, no alignment is written.
  if (look.options.HasAny({qxecAlignRight, qxecAlignCenter}))
    WriteGDICommentStr(record::FieldAlignment, {}, look.options.Has(qxecAlignRight) ? u"2" : u"1");
  constexpr std::pair<TQXEditControlPDFOne, std::u16string_view> kSwitches[] = {{qxecDrawButton, u"BUTTON"},
                                                                                {qxecDrawBorder, u"BORDER"},
                                                                                {qxecMultiLine, u"MULTI"},
                                                                                {qxecSignatureRect, u"SIG"}};
  for (const auto& [option, name] : kSwitches)
    if (look.options.Has(option)) setting(name, u"1");
  // Without a usable font size, five sixths of the field's height in points is taken: a height of
  // 24 at 96 pixels an inch is 18 points and gives size 15. An autosized field writes no size at
  // all.
  if (!look.options.Has(qxecAutosizeFont))
    setting(u"SIZE", IntToStr16(look.fontSize >= 1 ? look.fontSize
                                                   : MulDiv(r.Height(), 5 * 72, 6 * YPixelsPerInch())));
  if (look.bgColor != kNoColour) setting(u"BGCOLOR", IntToStr16(look.bgColor));
  if (look.options.Has(qxecIsCombobox)) setting(u"ITEMS", look.items);

  const std::u16string_view name = Trim(look.fieldName);
  std::u16string field = u"@";
  // Only a field whose name is empty after trimming uses up a number, so unnamed fields count on
  // from each other. With the text "abc" and the hint "tip" the record reads
  // "@FIELD1=abc@@HINT@@tip".
  field.append(name.empty() ? u"FIELD" + IntToStr16(++fieldCount_) : name).append(u"=").append(text);
  if (!look.hint.empty()) field.append(u"@@HINT@@").append(look.hint);
  WriteGDICommentStr(record::TextField, r, field);
}

// Unlike in DrawTextField, the name is used as it stands, without trimming or a generated
// substitute, and the hint marker is written even when the hint is empty.
void TQXCustomPDFExport::DrawCheckbox(const TQXRect& r, bool value, std::u16string_view fieldName,
                                      std::u16string_view hint) {
  WriteGDICommentStr(
      record::CheckBox, r,
      std::u16string(fieldName).append(value ? u"=1" : u"=0").append(u"@@HINT@@").append(hint));
}

void TQXCustomPDFExport::SetBookmark(std::u16string_view name, int x, int y) {
  if (!engine_) return;
  const TQXRect at = engine_->InPoints({x, y});
  engine_->Device().AddDestName(name, at.left, at.top, false);
}

void TQXCustomPDFExport::SetLinkArea(std::u16string_view name, const TQXRect& r) {
  if (!engine_) return;
  const TQXRect area = engine_->InPoints({r.left, r.top, r.Width(), r.Height()});
  engine_->Device().PSCreateHyperLink(area.left, area.top, area.Width(), area.Height(), name, {});
}

void TQXCustomPDFExport::SetOutlineCharset(int charset) {
  PassOn(kExportOutlineCharset, charset);
}

// The answer is the number of the new node, or 0 without an engine; callers hand it back later as
// previous or parent. The place says how the neighbour's number is to be read.
int TQXCustomPDFExport::AddOutline(std::u16string_view caption, std::u16string_view bookmark, TQXPoint at,
                                   int place, int neighbour) {
  if (!engine_) return 0;
  const TQXRect r = engine_->InPoints({at.x, at.y});
  TQXPDFDevice& device = engine_->Device();
  return device.AddOutlineNode(
      TQXPDFOutlineNode::CreateStd(&device, caption, bookmark, kShowPlace, r.left, r.top, 0, 0, 0), place,
      neighbour);
}

// A parent other than 0 wins over previous here, the reverse of SetOutline.
int TQXCustomPDFExport::SetOutlineXY(std::u16string_view caption, int x, int y, int previous, int parent) {
  return AddOutline(caption, {}, {x, y}, parent ? kOutlineBelowNumber : kOutlineBehindNumber,
                    parent ? parent : previous);
}

// A previous node other than 0 wins, and the parent counts only without one. With both 0 the node
// is placed below number 0.
int TQXCustomPDFExport::SetOutline(std::u16string_view caption, std::u16string_view bookmark, int previous,
                                   int parent) {
  return AddOutline(caption, bookmark, {}, previous ? kOutlineBehindNumber : kOutlineBelowNumber,
                    previous ? previous : parent);
}

void TQXCustomPDFExport::Command(std::u16string_view text, int kind) {
  constexpr int kFontReplacement = 101;
  // Other kinds are ignored without an error, and so are replacements that come before there is an
  // engine.
  if (engine_ && kind == kFontReplacement) engine_->ReplaceFont(text);
}

int TQXCustomPDFExport::DrawAnnotation(std::span<const TQXPoint> points, std::string_view type, int popupId,
                                       std::span<const std::u16string> parameters,
                                       std::span<const std::u16string> appearances, int mode) {
  if (!engine_) return -1;
  std::u16string lines;
  for (const std::u16string& parameter : parameters) {
    // The device reads one a line, and turns a line separator back into a line break.
    char16_t before = 0;
    // A pair of carriage return and line feed becomes one separator, because the line feed is
    // skipped when it follows a carriage return; either one alone becomes a separator too. Without
    // this a parameter of several lines would be read as several parameters.
    for (const char16_t c : parameter)
      if (std::exchange(before, c) != u'\r' || c != u'\n') lines += c == u'\r' || c == u'\n' ? u'\u2028' : c;
    lines += u'\n';
  }
  // Appearances share the text with the parameters and are told apart by the leading "#".
  for (const std::u16string& appearance : appearances) lines.append(u"#").append(appearance).append(u"\n");
  std::vector<TQXPoint> inPoints;
  for (const TQXPoint& point : points) {
    const TQXRect at = engine_->InPoints({point.x, point.y});
    inPoints.push_back({at.left, at.top});
  }
  return engine_->Device().AddAnnotation(type, popupId, inPoints, mode, lines);
}

void TQXCustomPDFExport::EmbedData(std::u16string_view name, const TQXRect& r,
                                   TPDFEmbeddedFileElementIcon icon, TStream* data,
                                   TQXEmCompressMode compression, std::u16string_view extension) {
  if (!engine_) return;
  // Has to be settled before data is redirected below: without a stream, name is a path, and only
  // its last part is shown.
  const std::u16string shownName = data ? std::u16string(name) : FileNameOnly(name);
  // Owns the opened file until the method ends, since data then points into it. A stream from the
  // caller stays the caller's.
  std::unique_ptr<TFileStream> file;
  if (!data) data = (file = std::make_unique<TFileStream>(name, FileMode::OpenRead)).get();
  // The extension is expected without its dot: "xml" gives ".xml".
  const std::u16string typedName = extension.empty() ? shownName : std::u16string(u".").append(extension);
  TQXODataContainer container(nullptr);
  container.AddDataStream(*data, {}, static_cast<TQXODataContainer::Compression>(compression), typedName);
  container.SetUniFileName(shownName);
  container.SetIcon(icon);
  // With an open surface the container is painted as a field on the canvas; otherwise it goes to
  // the device directly. If the device may not attach files, nothing is added and no error is
  // raised.
  if (surfaceIsOpen_) {
    container.PaintExportField(Canvas(), r);
  } else if (TQXPDFDevice& device = engine_->Device(); device.MayAttachFiles()) {
    const std::string package = container.Package();
    device.AddFileAttachment(engine_->InPoints({r.left, r.top, r.Width(), r.Height()}), DataBytes(package),
                             true, shownName);
  }
}

void TQXCustomPDFExport::AddColorSpace(std::u16string_view name, std::string_view profile, int components,
                                       std::string_view intent) {
  // Throws where most drawing methods just return, so a call outside a document does not go
  // unnoticed.
  if (!engine_) throw Error("AddColorSpace is only allowed within StartDoc and EndDoc!");
  engine_->Device().AddColorSpace(name, 0, profile, components, intent);
}

TQXPDFDevice& TQXCustomPDFExport::DeviceForAttachment() {
  if (!engine_) throw Error("AddFileAttachment is only allowed within StartDoc and EndDoc!");
  return engine_->Device();
}

void TQXCustomPDFExport::AddFileAttachment(std::u16string_view name, std::u16string_view description,
                                           std::u16string_view path, std::string_view type,
                                           DateTime modified) {
  TQXPDFDevice& device = DeviceForAttachment();
  // The relationship comes from the device's current state, so it has to be set there before the
  // call.
  device.AddFileAttachmentFromFile(name, description, path, type, modified, 0, device._CurrAFRelationship);
}

void TQXCustomPDFExport::AddFileAttachment(std::u16string_view name, std::u16string_view description,
                                           TStream& data, std::string_view type, DateTime modified) {
  TQXPDFDevice& device = DeviceForAttachment();
  // Attaches the stream from its start, wherever the caller had left it. The engine is checked
  // first, so a refused call does not move the position.
  data.SetPosition(0);
  device.AddFileAttachment(name, description, data, type, modified, 0, device._CurrAFRelationship);
}

void TQXCustomPDFExport::AddFileAttachment(std::u16string_view path) {
  constexpr std::pair<std::u16string_view, std::string_view> kTypes[] = {{u".jpeg", "image/jpeg"},
                                                                         {u".jpg", "image/jpeg"},
                                                                         {u".png", "image/png"},
                                                                         {u".pdf", "text/pdf"},
                                                                         {u".xml", "text/xml"}};
  // Stays in force for an extension that the table does not list. A path ending in "bill.xml"
  // gives the name "bill.xml", which also serves as description, and the type "text/xml".
  std::string_view type = "text/ansi";
  for (const auto& [extension, known] : kTypes)
    if (SameText(FileExtension(path), extension)) type = known;
  const std::u16string name = FileNameOnly(path);  // the folders of this machine are nothing to the reader
  AddFileAttachment(name, name, path, type, 0);
}

}  // namespace vexa
