// Fields:  {\field{\*\fldinst NAME arguments}{\fldrslt what it showed last}}
//
// Links, merge fields and tables of contents become a pair of objects around their result. All others become
// one object that keeps the result in its parameters.
#include <algorithm>
#include <utility>

#include "formats/rtf/reading.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/field_words.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/field_results.h"
#include "wordproc/core/io/formula_field.h"
#include "wordproc/core/textobjects/field_around_result.h"
#include "wordproc/core/textobjects/form_text.h"
#include "wordproc/core/textobjects/link_switch.h"
#include "wordproc/core/textobjects/nested_fields.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/stored_place.h"

namespace vexa::rtf {
namespace {

// The number right behind a switch.
std::optional<int> GetFieldSwitchValue(std::u16string_view switches, std::u16string_view name) {
  const size_t found = switches.find(name);
  if (found == switches.npos) return std::nullopt;
  const std::u16string_view rest = switches.substr(found + name.size());
  const size_t start = rest.starts_with(u'-') ? 1 : 0;
  return StrToIntDef(rest.substr(0, rest.find_first_not_of(u"0123456789", start)), 0);
}

void ApplyIncludePictureSwitches(TQXTextObj& image, std::u16string_view switches) {
  if (const auto width = GetFieldSwitchValue(switches, u"\\w")) image.SetWidth(*width);
  if (const auto height = GetFieldSwitchValue(switches, u"\\h")) image.SetHeight(*height);
  const int mode = GetFieldSwitchValue(switches, u"\\pm").value_or(qxotChar);
  if (mode != qxotPar && mode != qxotPage) return;
  image.SetPositionMode(static_cast<TTextObjType>(mode));
  if (const auto x = GetFieldSwitchValue(switches, u"\\px")) image.SetRelX(*x);
  if (const auto y = GetFieldSwitchValue(switches, u"\\py")) image.SetRelY(*y);
  const int wrap = GetFieldSwitchValue(switches, u"\\pw").value_or(0);
  if (wrap >= qxwrLeft && wrap <= qxwrUseWholeLine) image.SetWrap(static_cast<TTextObjWrap>(wrap));
}

// One that says "above" or "below" stays the text that it was.
bool IsPageNumber(std::u16string_view word, std::u16string_view arguments) {
  return word == u"PAGEREF" && arguments.find(u"\\p") == arguments.npos;
}

std::u16string BookmarkOfReference(std::u16string_view arguments) {
  TQXStringBuilder name;
  name.Append(arguments.substr(0, arguments.find(u'\\')));
  return name.GetStringDequoted();
}

char16_t ClosingMarkOf(std::u16string_view opening) {
  return opening == u"\u00AB" ? u'\u00BB' : opening == u"<" ? u'>' : opening == u"[" ? u']' : 0;
}

// Instructions double the backslashes of an address. Our older files have them single, also the two in front
// of a server.
std::u16string AddressOf(std::u16string_view text) {
  std::u16string address;
  size_t runs = 0;
  for (size_t at = 0; at < text.size();) {
    const size_t end = std::min(text.find_first_not_of(u'\\', at), text.size());
    if ((end - at) % 2 != 0) return std::u16string(text);
    runs += end > at;
    address.append((end - at) / 2, u'\\');
    at = std::min(text.find(u'\\', end), text.size());
    address.append(text.substr(end, at - end));
  }
  return runs == 1 && text.starts_with(u"\\\\") && !address.starts_with(u"\\\\") ? std::u16string(text)
                                                                                 : address;
}

// The result of a list is often left out.
std::u16string ChosenEntryOf(const Field& field) {
  const auto chosen = static_cast<size_t>(field.formResult.value_or(field.formDefault));
  return chosen < field.formEntries.size() ? field.formEntries[chosen] : field.parameters;
}

// The one object that stands for a field takes the look of the result, and a check box its state and name.
void ShowLikeItsResult(TQXTextObj& object, const Field& field) {
  if (object.NameIs(u"FORMCHECKBOX")) {
    if (field.formResult.value_or(field.formDefault) == 1) object.SetParams(u"true");
    if (!field.formName.empty()) object.SetSource(field.formName);
  }
  TParagraph* par = object.ParentPar();
  if (!field.resultLook || !par) return;
  // Searched from the end, where it was just printed.
  int pos = par->CharCount() - 1;
  while (pos >= 0 && par->GetObjectRef(pos) != &object) --pos;
  if (pos >= 0) par->CharAttr()[pos] = WithCharAttrIndex(par->CharAttr(pos), *field.resultLook);
}

}  // namespace

void Reading::BeginField(bool isForm) {
  const bool inResult =
      group_->destination == Destination::FieldResult || group_->destination == Destination::Text;
  if (isForm && OpenField() && !inResult) {
    OpenField()->isForm = true;
    return;
  }
  if (group_->ends.field) throw Error("Fields are nested on same level");
  const bool inert = !InText();
  if (group_->destination == Destination::FieldInstruction)
    OpenField()->instruction.AppendChar(kNestedFieldStart);
  Field& field = fields_.emplace_back();
  field.isForm = isForm;
  field.around = group_->destination;
  field.outerFields = group_->openFields;
  field.inert = inert;
  group_->ends.field = true;
  group_->openFields = fields_.size();
  Begin(inert ? Destination::Nowhere : Destination::Field);
}

void Reading::BeginFieldPart(Destination part) {
  const Field* field = OpenField();
  if (field && field->inert && field->around == Destination::FieldInstruction &&
      group_->destination == Destination::Nowhere && part == Destination::FieldInstruction) {
    group_->destination = field->around;
    group_->openFields = field->outerFields;
    return;
  }
  const bool inField = group_->destination == Destination::Field;
  if (inField && part == Destination::FieldParameters) OpenField()->parameters.clear();
  BeginIf(inField, part);
}

void Reading::EndFieldInstruction() {
  Field& field = *OpenField();
  field.withNestedFields = field.instruction.GetString();
  const std::u16string instruction = CanonicalInstruction(WithResultsOfFields(field.withNestedFields));
  field.instruction.Clear();
  field.instruction.Append(instruction);
  const std::u16string word = field.instruction.GetFirstWord();
  if (word == u"MERGEFIELD") {
    field.waitsForInsertPoint = true;
  } else if (group_->ends.field) {
    // The instruction is all that the group holds.
    PrintObject(qxobjTextObject, word, field.instruction.GetRest());
    field.ignored = true;
  } else if (rtfOpt_.readVMQ4Fields) {
    const std::u16string& instruction = field.instruction.GetString();
    const int tag = PrintObject(qxobjMergeField, word, instruction, ObjectHalf::Opening)->NewTag();
    PrintText(instruction);
    PrintObject(qxobjMergeField, {}, {}, ObjectHalf::Closing)->SetTag(tag);
  }
}

// Our oldest files have no group for the result: a mark such as "«" follows the instruction, then the text.
void Reading::TakeLooseFieldText(std::u16string_view text) {
  Field& field = *OpenField();
  if (!field.hasLooseText && Trim(text).empty()) return;
  field.hasLooseText = true;
  if (std::exchange(field.waitsForInsertPoint, false) && !field.opening) {
    field.instruction.GetFirstWord();
    const std::u16string name(Trim(field.instruction.GetRest()));
    if (insertPoint_ && SameText(u'"' + insertPoint_->Name() + u'"', name)) {
      std::exchange(insertPoint_, nullptr)->Include(qxobjWithinEditable);
      field.ignored = true;
    } else {
      field.parameters = text.substr(0, 1);
      insertPoint_ = OpenMergeField(field, name, {});
    }
    text.remove_prefix(1);
  }
  PrintText(text);
}

void Reading::BeginFieldResult() {
  Field* field = OpenField();
  if (field && field->inert && group_->destination == Destination::Nowhere) {
    // This field stands inside another one. Its result is added to what is being read there.
    group_->destination = field->around;
    group_->openFields = field->outerFields;
    if (field->around == Destination::FieldInstruction)
      OpenField()->instruction.AppendChar(kNestedFieldResult);
    return;
  }
  if (group_->destination != Destination::Field) return;

  TQXStringBuilder& instruction = field->instruction;
  const std::u16string word = instruction.GetFirstWord();
  if (word == u"INCLUDEPICTURE" && std::exchange(ignoreNextPicture_, false)) {
    field->ignored = true;
    return SkipGroup();
  }
  Begin(Destination::FieldResult);
  if (std::exchange(field->hasResult, true)) return;
  field->waitsForInsertPoint = false;
  const bool isPageNumber = IsPageNumber(word, instruction.GetString());
  const bool staysText = field->locked && KeepsResultWhenLocked(word);
  if (word == u"SYMBOL" || IsButtonField(word) || (isPageNumber && !staysText)) return;

  field->resultIsText = true;
  const bool holdsDrawing = word == u"SHAPE";
  if (field->opening || staysText || holdsDrawing) return;
  if (word == u"HYPERLINK") {
    PrintLink(*field, ObjectHalf::Opening)->NewTag();
  } else if (rtfOpt_.hiEditFields && !origin_.IsSigned() && !KeepsResultWhenLocked(word)) {
    OpenMergeField(*field, instruction.GetString(), instruction.GetRest());
  } else if (word == u"MERGEFIELD" || word == u"FORMTEXT") {
    const bool isNamedByForm = word == u"FORMTEXT" && !field->formName.empty();
    const std::u16string name = isNamedByForm ? field->formName : instruction.GetNext();
    if (word == u"FORMTEXT" && !field->formText.empty()) field->parameters = field->formText;
    OpenMergeField(*field, name, instruction.GetRest());
  } else if (IsFieldOfLetter(word)) {
    OpenMergeField(*field, word, instruction.GetRest());
  } else if (word == u"TOC") {
    OpenMergeField(*field, kContentsFieldName, instruction.GetRest());
  } else {
    const bool isPicture = word == u"INCLUDEPICTURE";
    field->parameters.clear();
    field->object = isPicture
                        ? PrintLinkedPicture(instruction)
                        : PrintObject(qxobjTextObject, word, WithBookmarkFirst(word, instruction.GetRest()));
    // Files of ours have the letters of the object there, unless they say otherwise.
    field->resultIsText = !isPicture && (habits_.breaksResults || field->standsAroundResult);
    if (field->resultIsText) field->position = par_->CharCount() - 1;
  }
}

// What is no text of the document.
void Reading::CollectFieldResult(std::u16string_view text) {
  Field& field = *OpenField();
  if (field.object && field.object->ObjType() == qxobjImage && !field.object->ObjRef() &&
      !Trim(text).empty()) {
    // The other program did not find the picture either, and shows this in its place.
    par_->DeleteChars(std::exchange(field.object, nullptr)->ParentPosInPar(), 1);
    field.resultIsText = true;
    return PrintText(text);
  }
  if (!field.resultLook) field.resultLook = attr_.CharAttr();
  field.parameters += text;
}

TQXTextObj* Reading::OpenMergeField(Field& field, std::u16string_view name, std::u16string_view source) {
  if (opt_.noMergeFields) return nullptr;
  TQXTextObj* opening = PrintObject(qxobjMergeField, name, source, ObjectHalf::Opening);
  if (field.instruction.GetString().starts_with(u"FORMTEXT")) {
    field.isForm = true;
    MakeFormText(*opening);
  }
  if (field.isForm) opening->Include(qxobjWithinEditable);
  opening->SetParams(field.parameters);
  opening->NewTag();
  return field.opening = opening;
}

// The target may follow a switch: \l "mark".
TQXTextObj* Reading::PrintLink(Field& field, ObjectHalf part) {
  field.instruction.GetFirstWord();
  std::u16string target = field.instruction.GetSecondParam();
  while (target == u"\\m" || target == u"\\n" || target == u"\\o" || target == u"\\t") {
    const bool hasValue = target == u"\\o" || target == u"\\t";
    if (hasValue) field.instruction.GetSecondParam();
    target = field.instruction.GetSecondParam();
  }
  int parameter = 0;
  if (target.size() == 2 && target[0] == u'\\') {
    parameter = kLinkSwitchBase + target[1];
    target = field.instruction.GetSecondParam();
  } else if (!target.empty()) {  // "address" \l "mark"
    std::u16string word;
    while (!(word = field.instruction.GetNext()).empty() && word != u"\\l") continue;
    if (const std::u16string mark = field.instruction.GetNext(); !mark.empty()) target += u'#' + mark;
  }
  TQXTextObj* link = PrintObject(qxobjHyperlink, field.formName, AddressOf(target), part);
  link->SetCParam(parameter);
  if (part == ObjectHalf::Opening) field.opening = link;
  return link;
}

void Reading::EndField() {
  Field field = std::move(fields_.back());
  fields_.pop_back();
  if (field.inert && field.around == Destination::FieldInstruction)
    fields_[field.outerFields - 1].instruction.AppendChar(kNestedFieldEnd);
  if (field.inert || field.ignored) return;
  const bool staysText = field.object && field.resultIsText && !TakeResultOf(field);
  if (Trim(field.parameters).empty()) field.parameters = ChosenEntryOf(field);
  if (field.object && !staysText) {
    if (field.parameters.empty()) field.parameters = TextOfFormula(*field.object);
    if (field.parameters.empty()) field.parameters = NumberInText(*field.object);
    field.object->SetParams(field.parameters);
  }
  TQXTextObj* last = !field.object ? CloseField(field)
                     : staysText   ? CloseTextResult(*field.object)
                                   : field.object;
  if (last)
    KeepNestedFields(*(field.object    ? field.object
                       : field.opening ? field.opening
                                       : last),
                     field.withNestedFields);
  if (last && last->NameIs(u"FORMDROPDOWN")) StoreDropDown(*last, field.formEntries);
  if (last && !field.opening) ShowLikeItsResult(*last, field);
  if (last) SetLanguageOfDate(*last, group_->language);

  for (TQXTextObj* object : {last, field.opening})
    if (object && objectParameters_.integer != 0) object->SetIParam(objectParameters_.integer);
  if (last) ApplyObjectFlags(*last);
  objectParameters_ = {};
  reader_.objectRenderMode_ = 0;
}

// False where the result is to stay text.
bool Reading::TakeResultOf(Field& field) {
  reader_.FlushBufferedChars();
  // Before the result moves: a formula with page numbers is known by its fields.
  KeepNestedFields(*field.object, field.withNestedFields);
  const bool isEmpty = par_ == field.object->ParentPar() && par_->CharCount() == field.position + 1;
  if ((field.standsAroundResult && !isEmpty) ||
      !TakeResult(*field.object, field.position, par_, !habits_.breaksResults))
    return false;
  field.parameters = field.object->Params();
  return true;
}

std::u16string Reading::NumberInText(const TQXTextObj& field) {
  const bool hasNumber = group_->paragraph.AGetInherited(attr::NumberStyle).value_or(0) > 0;
  return numbersInText_.NumberOf(field, hasNumber || parWords_.list > 0);
}

// Returns the object that it printed last.
TQXTextObj* Reading::CloseField(Field& field) {
  if (field.opening && field.opening->ObjType() == qxobjMergeField) return CloseMergeField(field);
  TQXStringBuilder& instruction = field.instruction;
  const std::u16string word = instruction.GetFirstWord();

  if (word == u"HYPERLINK") {
    TQXTextObj* closing = field.opening ? PrintLink(field, ObjectHalf::Closing) : nullptr;
    if (closing) closing->SetTag(field.opening->Tag());
    return closing;
  }
  if (word == u"MERGEFIELD" || word == u"FORMTEXT") {
    const std::u16string name = field.formName.empty() ? instruction.GetNext() : field.formName;
    return OpenMergeField(field, Trim(name), instruction.GetRest()) ? CloseMergeField(field) : nullptr;
  }
  if (word == u"INCLUDEPICTURE")
    return field.hasResult || std::exchange(ignoreNextPicture_, false) ? nullptr
                                                                       : PrintLinkedPicture(instruction);
  if (word == u"TOC" || word.empty() || field.resultIsText) return nullptr;
  if (IsButtonField(word)) {
    instruction.GetNext();
    const std::u16string shown = TextOfButton(instruction.GetRest());
    PrintText(Trim(Trim(field.parameters).empty() ? shown : field.parameters));
    return nullptr;
  }

  const std::u16string rest = WithBookmarkFirst(word, instruction.GetRest());
  if (word == u"QUORILEOBJ") return PrintStoredObject(rest);
  if (IsPageNumber(word, rest))
    return PrintObject(qxobjReference, BookmarkOfReference(rest), field.parameters);
  if (word == u"SYMBOL") return PrintObject(qxobjTextObject, word, rest);
  if (word == u"FORMCHECKBOX") return PrintObject(qxobjTextObject, word, u"\u00E0");
  TQXTextObj* object = PrintObject(qxobjTextObject, word, rest);
  object->SetParams(field.parameters.empty() ? NumberInText(*object) : field.parameters);
  if (!KeepsResultWhenLocked(word)) SetFromAttributeText(*object, rest);
  return object;
}

// The text of the result stands between two halves of the object.
TQXTextObj* Reading::CloseTextResult(TQXTextObj& opening) {
  MakeFieldAroundResult(opening);
  return CloseStoredPair(opening);
}

TQXTextObj* Reading::CloseStoredPair(TQXTextObj& opening) {
  TQXTextObj* closing = PrintObject(opening.ObjType(), opening.Name(), {}, ObjectHalf::Closing);
  opening.Include(qxobjUsedPairwise);
  opening.Include(qxobjIsOpening);
  opening.Exclude(qxobjIsClosing);
  opening.ParentPar()->SetCharItem(opening.ParentPosInPar(), kOpeningObjectChar);
  closing->SetTag(opening.NewTag());
  if (opening.ObjType() == qxobjCustom) closing->SetCParam(opening.CParam());
  return closing;
}

TQXTextObj* Reading::CloseMergeField(Field& field) {
  const TQXTextObj& opening = *field.opening;
  if (field.hasLooseText && TextParagraph()) {
    const char16_t mark = ClosingMarkOf(opening.Params());
    if (mark != 0 && par_->CharAtIs(par_->CharCount() - 1, mark)) par_->DeleteChars(par_->CharCount() - 1, 1);
  }
  std::u16string source = opening.StoredSource();
  if (const size_t links = source.find(u"\\h"); opening.Name() == kContentsFieldName && links != source.npos)
    source = std::u16string(Trim(source.erase(links, 2)));

  // A table in the result has ended with it.
  if (par_ && par_ == Table().table) {
    CloseTables(TableDepth());
    StartParagraph();
  } else {
    PrepareParagraph();
  }
  TQXTextObj* closing = reader_.PrintTextObj(qxobjMergeField, opening.Name(), source, ObjectHalf::Closing);
  if (field.isForm) closing->Include(qxobjWithinEditable);
  closing->SetTag(field.opening->Tag());
  return closing;
}

// Any text object that we wrote as its attribute text. Words before the field's end pair it with another.
TQXTextObj* Reading::PrintStoredObject(std::u16string_view attributes) {
  if (objectParameters_.closeTag == 0) {
    TQXTextObj* object = PrintObject(qxobjCustom, {});
    SetFromAttributeText(*object, attributes);
    if (objectParameters_.openTag != 0) storedOpenings_[objectParameters_.openTag].push_back(object);
    return object;
  }
  std::vector<TQXTextObj*>& openings = storedOpenings_[objectParameters_.closeTag];
  if (openings.empty()) return nullptr;
  TQXTextObj& opening = *openings.back();
  openings.pop_back();
  return CloseStoredPair(opening);
}

// For an object that was printed last.
void Reading::SetFromAttributeText(TQXTextObj& object, std::u16string_view attributes) {
  object.ASetQXSS(ToUtf8(attributes));
  DropNameOfNote(object);
  const char16_t placeholder = object.IsStartTag() ? kOpeningObjectChar
                               : object.IsEndTag() ? kClosingObjectChar
                                                   : kObjectChar;
  par_->SetCharItem(par_->CharCount() - 1, placeholder);
}

TQXTextObj* Reading::PrintLinkedPicture(TQXStringBuilder& instruction) {
  if (!LoadsPictures()) return nullptr;
  std::u16string file(Trim(instruction.GetNext()));
  TQXTextObj* image = PrintObject(qxobjImage, file);
  file.erase(
      std::unique(file.begin(), file.end(), [](char16_t a, char16_t b) { return a == u'\\' && b == a; }),
      file.end());
  image->SetSource(file);
  ApplyIncludePictureSwitches(*image, instruction.GetRest());
  pictureName_.clear();
  pictureSource_.clear();

  document_.RequestHTTPImage(&reader_, reader_.load.path, file, image);
  if (TQXObject* picture = image->ObjRef()) {
    if (image->Width() == 0) image->SetWidth(picture->ContentsWidth());
    if (image->Height() == 0) image->SetHeight(picture->ContentsHeight());
    picture->SetStreamName(file);
    reader_.AddProcessedImage(image);
  }
  return image;
}

}  // namespace vexa::rtf
