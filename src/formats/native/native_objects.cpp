// The tags of text objects, footnotes, embedded objects and in-place editors.
#include <utility>

#include "formats/native/native_format.h"
#include "formats/native/native_reader.h"
#include "platform/runtime/limits.h"
#include "platform/text/base64.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/io/tag_parser.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/paragraph_object.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/stored_place.h"
#include "wordproc/objects/text_box.h"

namespace vexa {

// What stands before the next closing tag. Nothing when the file ends first.
std::optional<std::string> TQUORILEReader::ReadTagData(const Tag& tag) {
  std::string data;
  if (tag.ParamString(u"data").find(u"-embedded") != std::u16string::npos) {
    ReadData(data, tag.ParamValue(u"size", 0), false);
    if (!Rest().empty()) return data;
  }
  for (int c, before = 0; (c = ReadChar()) >= 0; before = c) {
    if (before == '<' && c == '/') {
      UnreadChars(2);
      return DecodeBase64(data);
    }
    if (c < 128) data += static_cast<char>(c);
  }
  Fail(u"QUORILE READER: unexpected end of file in the data of an object");
  return std::nullopt;
}

TQXTextObj& TQUORILEReader::AddObject(int placeholder) {
  CurrentParagraph();
  PrintChar(placeholder > 0 && placeholder <= UINT8_MAX ? static_cast<char16_t>(placeholder) : kObjectChar);
  return *currentParagraph_->SetObjectRef(currentParagraph_->CharCount() - 1, std::make_unique<TQXTextObj>());
}

TQXTextObj& TQUORILEReader::ReadObject(const Tag& tag, std::u16string_view placeholderName) {
  TQXTextObj& object = AddObject(tag.ParamValue(placeholderName, kObjectChar));
  object.ASetQXSS(tag.NormalizedParamUTF8String(u"qxsty"));
  if (tag.HasParam(u"class")) object.SetStyleName(tag.NormalizedParamString(u"class", {}, true));
  if (const std::u16string style = tag.NormalizedParamString(u"style"); !style.empty())
    object.MakeStyle()->ASetQXSS(style);
  if (const std::u16string extra = tag.NormalizedParamString(u"extra"); !extra.empty())
    object.MakeExtra()->SetText(extra);
  TakePlaceInCell(object);
  DropNameOfNote(object);
  return object;
}

// ---- Pairs ----

void TQUORILEReader::OpenPairOf(TQXTextObj& object, int number) {
  file_.pairs[number].push_back({object.NewTag(), object.ObjType(), object.Mode(), object.Name(),
                                 object.StoredSource(),
                                 object.ObjType() == qxobjHyperlink ? object.CParam() : 0});
}

void TQUORILEReader::ReadPairStart(const Tag& tag) {
  TQXTextObj& object = ReadObject(tag, u"ch");
  object.Include(qxobjUsedPairwise);
  object.Include(qxobjIsOpening);
  object.Exclude(qxobjIsClosing);
  if (file_.linksHaveOwnLook && object.ObjType() == qxobjHyperlink) object.Include(qxobjTextHasLook);
  if (tag.HasParam(u"params")) object.SetParams(tag.NormalizedParamString(u"params"));
  if (!opt.noMergeFields || object.ObjType() != qxobjMergeField)
    return OpenPairOf(object, tag.ParamValue(u"tag", 0));
  currentParagraph_->DeleteChar(currentParagraph_->CharCount() - 1);
  file_.pairs[tag.ParamValue(u"tag", 0)].emplace_back();
}

void TQUORILEReader::ReadPairEnd(const Tag& tag) {
  std::vector<OpenPair>& open = file_.pairs[tag.ParamValue(u"tag", 0)];
  if (open.empty()) return;
  const OpenPair pair = std::move(open.back());
  open.pop_back();
  if (pair.tag == 0) return;
  // A pair that the end of its block closes does not lengthen the text.
  TParagraph* const current = currentParagraph_;
  TParagraph* last = workRTFData_->LastPar() ? workRTFData_->LastPar()->LastInnerChild() : nullptr;
  if (!current && last && !last->IsTable()) currentParagraph_ = last;
  CurrentParagraph();
  TQXTextObj& object = AddObject(tag.ParamValue(u"ch", kObjectChar));
  object.SetTag(pair.tag);
  object.SetObjType(pair.type);
  object.SetName(pair.name);
  object.SetSource(pair.source);
  object.SetCParam(pair.linkSwitch);
  object.SetMode((pair.mode - TQXTextObjModes{qxobjIsOpening}) |
                 TQXTextObjModes{qxobjUsedPairwise, qxobjIsClosing});
  currentParagraph_ = current;
}

void TQUORILEReader::ReadMergeField(const Tag& tag, ObjectHalf half) {
  if (opt.noMergeFields) return;
  TQXTextObj* field =
      PrintTextObj(qxobjMergeField, tag.ParamString(u"name"), tag.ParamString(u"command"), half);
  if (field && half == ObjectHalf::Opening)
    file_.mergeFieldTag = field->NewTag();
  else if (field)
    field->SetTag(std::exchange(file_.mergeFieldTag, 0));
}

// Older files write both halves of a pair this way, and dashes and bullets that no search would find.
void TQUORILEReader::ReadSingleObject(const Tag& tag) {
  if (!currentParagraph_) return;
  TQXTextObj& object = ReadObject(tag, u"ch");
  if (object.ObjType() == qxobjTextObject && object.Name() == u"UNICODEC" && object.CParam() >= u' ') {
    const auto sign = static_cast<char16_t>(object.CParam());
    currentParagraph_->DeleteChar(currentParagraph_->CharCount() - 1);
    return PrintChar(sign);
  }
  const int number = tag.ParamValue(u"tag", 0);
  // One that were both would belong to no pair, and nobody who deletes pairs would find it.
  if (!object.Has(qxobjUsedPairwise) || object.Has(qxobjIsOpening)) object.Exclude(qxobjIsClosing);
  if (!object.Has(qxobjUsedPairwise) || number < 1) return;
  if (object.Has(qxobjIsOpening))
    OpenPairOf(object, number);
  else if (object.Has(qxobjIsClosing) && !file_.pairs[number].empty())
    object.SetTag(file_.pairs[number].back().tag);
}

// ---- Objects with data ----

void TQUORILEReader::ReadEmbeddedObject(const Tag& tag) {
  const std::optional<std::string> data = ReadTagData(tag);
  const bool isSaveForm = StartsWithText(tag.ParamString(u"data"), native::kObjectData);
  if (!data || (isSaveForm && opt.noImages)) return;
  TQXTextObj& object = ReadObject(tag, u"anchor");
  if (!isSaveForm) return;

  // A text box fills the block of its name. Beside a text that stays, that may be the block of another box.
  const std::u16string type = tag.NormalizedParamString(u"type", {}, true);
  const bool isBox =
      RTFProps().Enviroment().GetQXObjectForExtension(&RTFDataCollection(), type) == &TQXORTFTextBox::kClass;
  const bool mayRename = isBox && !object.Has(qxobjCreateAutoName);
  const bool renames = mayRename && (load.bodyOnly || file_.hadNamedBlock);
  if (renames) object.Include(qxobjCreateAutoName);
  TMemoryStream bytes(*data);
  const TQXObject* embedded = object.LoadVCLBinary(type, &bytes);
  if (renames) object.Exclude(qxobjCreateAutoName);
  if (embedded && !embedded->StreamName().empty())
    RTFDataCollection().RequestHTTPImage(this, load.path, std::u16string(embedded->StreamName()), &object);
  AddProcessedImage(&object);
}

void TQUORILEReader::ReadEditor(const Tag& tag) {
  const bool ofObject = tag.ParamEqual(u"parent", u"obj");
  if (!ofObject && !tag.ParamEqual(u"parent", u"par")) return;
  const std::optional<std::string> data = ReadTagData(tag);
  if (!data) return;
  TQXTextObj* object = ofObject ? &ReadObject(tag, u"anchor") : nullptr;
  const std::u16string className = tag.NormalizedParamString(u"classname", {}, true);
  const std::u16string name = tag.NormalizedParamString(u"name", {}, true);
  if (!StartsWithText(tag.ParamString(u"data"), native::kEditorData) || opt.noInplaceEditors ||
      className.empty() || !currentParagraph_)
    return;

  if (object) {
    object->SetObjClass(className);
    object->SetName(name);
    object->LoadVCLBinary(tag.NormalizedParamString(u"type", {}, true), nullptr);
  } else {
    currentParagraph_->SetName(name);
  }
  if (auto* editor = object ? object->InplaceEditor() : currentParagraph_->CreateInplaceEditor(className)) {
    editor->SetAsString(IsValidUtf8(*data) ? FromUtf8(*data) : FromSystem(*data));
    editor->name = name;
  }
}

// ---- Footnotes ----

// One outside any paragraph gets its block all the same, so that its text does not run into the body.
void TQUORILEReader::BeginFootnote(const Tag& tag) {
  if (file_.anchors.size() == kMaxStoredTextsInTexts)
    return Fail(u"QUORILE READER: footnotes are nested too deeply");
  TQXRTFDataCollectionBase& document = RTFDataCollection();
  const std::u16string name = document.UniqueName(qxIsFootnote, u"FOOT_");

  if (TQXTextObj* mark = PrintTextObj(qxobjFootnote, {}, {})) {
    mark->ASetQXSS(tag.NormalizedParamUTF8String(u"qxsty"));
    mark->SetName(name);
  }
  file_.anchors.push_back({workRTFData_, currentParagraph_, Attr().CharAttr()});
  SetDestination(document.Append(qxIsFootnote, qxraOnAllPages, name));
}

void TQUORILEReader::EndFootnote() {
  if (file_.anchors.empty()) return;
  const Anchor anchor = file_.anchors.back();
  file_.anchors.pop_back();
  SetDestination(anchor.block);
  currentParagraph_ = anchor.par;
  Attr().SetCharAttr(anchor.charAttr);
}

}  // namespace vexa
