#include "wordproc/engine/merge/field_value.h"

#include <algorithm>
#include <exception>
#include <new>
#include <unordered_set>
#include <utility>
#include <vector>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/runtime/scope_exit.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/table_pasting.h"
#include "wordproc/core/interfaces/kept_typing_attr.h"
#include "wordproc/core/io/reader.h"
#include "wordproc/core/io/text_bytes.h"
#include "wordproc/core/paragraph/field_marks.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/place_edits.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/object_blocks.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/engine/base/engine_document.h"
#include "wordproc/engine/measure/field_texts.h"
#include "wordproc/engine/merge/field_text.h"
#include "wordproc/engine/merge/template_paragraph.h"

namespace vexa {

namespace {

std::u16string Trimmed(std::u16string text, TQXMailMergeContinueOptions options) {
  if (options.Has(mmMergeTrim)) text = std::u16string(Trim(text));
  if (!options.Has(mmMergeTrimSpaces)) return text;
  const auto isSpace = [](char16_t c) { return IsBlank(c) && c != u'\r' && c != u'\n'; };
  text.erase(
      std::ranges::unique(text, [&](char16_t a, char16_t b) { return isSpace(a) && isSpace(b); }).begin(),
      text.end());
  return text;
}

constexpr std::string_view kStartOfRtf = "{\\rtf";

// A formatted text with every character beyond ASCII spelt the way of its format.
std::string WithEscapes(std::u16string_view text, bool rtf) {
  if (rtf) return RtfBytes(text, RtfEscapes::BeyondAscii);
  std::string bytes;
  for (size_t i = 0; i < text.size();) {
    if (text[i] < 0x80)
      bytes += static_cast<char>(text[i++]);
    else
      bytes += "&#" + IntToStr(NextCodePoint(text, i)) + ";";
  }
  return bytes;
}

void TakeCodes(TParagraph& par, const TParagraph& source, uint8_t first, uint8_t last) {
  par.ADelAllFromTo(first, last);
  par.AMerge(&source, true, first, last);
}

void TakeNumberStart(TParagraph& par, const TQXTextStyle& source) {
  const std::optional<int> start = source.AGet(attr::NumberStart);
  start ? void(par.ASet(attr::NumberStart, *start)) : par.ADel(attr::NumberStart);
}

void TakeLoadedLook(TParagraph& dest, const TParagraph& first, const TQXMMInsertTextContents& contents) {
  const TQXMailMergeContinueOptions options = contents.options;
  const bool always = options.Has(mmUseFirstLoadedParProps);
  const bool atStart = Trim(dest.CharItem().substr(0, contents.field.mergeParPos)).empty();
  if (!always && !(options.Has(mmUseFirstLoadedParPropsAuto) && atStart)) return;
  // What stands behind the field goes with the last paragraph, in the template's look and not in that of a
  // value before it. Later letters have it, too.
  if (first.NextPar()) {
    if (const TParagraph* own = contents.field.home ? contents.field.home->Kept() : nullptr) {
      dest.TQXTextStyle::TakeLook(*own, LookPart::Borders);
      TakeNumberStart(dest, *own);
    }
    KeepCharacterLook(dest, first, true, contents.field.mergeParPos + 1);
  }
  TQXCharAttr before, after;
  dest.AGetCharProps(before);
  const bool keepsBorders =
      !options.Has(mmUseFirst_AlsoBorders) && (always || dest.AGetDef(attr::BorderFlags, 0) != 0);
  TakeCodes(dest, first, 1, keepsBorders ? attr::kLastLayout : attr::kLastPar);
  for (const uint8_t code : {attr::ParKeep, attr::ParKeepN})
    if (keepsBorders && !always && first.AGetDef(code, 0) != 0) dest.ASet(code, 1);
  TakeNumberStart(dest, first);
  if (!options.Has(mmDontUseLoadedParTabs)) dest.TabstopAssign(&first);
  if (!options.Has(mmDontUseLoadedParStyle) && first.Style() != 0) dest.SetStyleNr(first.Style());
  dest.AGetCharProps(after);
  // A hidden value hides no words of the template.
  if (after.StylesOn().Has(afsHidden) && !before.StylesOn().Has(afsHidden))
    dest.ASetDelCharStyle({afsHidden});
  dest.MarkStale();
}

// The rest of the field's paragraph joins the last one of the value, with the style that this has there. When
// that is a numbered heading's, the text below it is none.
void KeepOutOfLists(TParagraph& last, const TParagraph& dest) {
  const std::optional<int> list =
      dest.ABaseStyle() ? dest.ABaseStyle()->AGetSaid(attr::NumberStyle) : std::nullopt;
  if (list > 0 && last.Style() == 0 && !last.IsTable() && !last.AGetSaid(attr::NumberStyle))
    last.ASet(attr::NumberStyle, 0);
}

void ImposeFieldLook(TParagraph& first, const TParagraph& dest, const TQXMMInsertTextContents& contents) {
  const bool parAttr = contents.options.Has(mmIgnoreNewParAttr);
  const bool charAttr = contents.options.Has(mmIgnoreNewCharAttr);
  for (TParagraph* par = &first; par && (parAttr || charAttr); par = par->Next()) {
    // Items, headings and the like count too: most of what HTML brings is one.
    if (par->IsTable() || IsReportBand(par)) continue;
    const uint8_t from = charAttr ? 1 : attr::kFirstPar, to = parAttr ? attr::kLastLayout : attr::kLastChar;
    if (parAttr && par->ParagraphType() == qxIsHTML_LI) {  // it stays an item
      TakeCodes(*par, dest, from, attr::NumberStyle - 1);
      TakeCodes(*par, dest, attr::Number_RES3 + 1, to);
    } else {
      TakeCodes(*par, dest, from, to);
    }
    if (contents.options.Has(mmDontUseLoadedParStyle)) par->SetStyleNr(dest.Style());
    if (!charAttr) continue;
    par->SetCharAttrInText(contents.field.firstCharAttr);
    if (par == &first) par->SetStyleNr(dest.Style());  // it would show in the characters
  }
}

// Where a value names no font or size, it has those of its field, whose paragraph the first one joins.
void TakeFieldFont(TParagraph& first, const TParagraph& dest, const TQXCharAttr& field) {
  for (const uint8_t code : {attr::CharFont, attr::CharFontSize}) {
    const std::optional<int> own = field.Get(code), value = own ? own : dest.AGetInherited(code);
    for (TParagraph* par = own ? &first : first.Next(); par && value; par = par->Next()) {
      if (par->IsTable() || par->AGetInherited(code) || !par->NeedAttr()) continue;
      const auto says = [&](int pos) { return par->GetCharAttrAt(pos, {}, true).Has(code); };
      for (int pos = 0, end; pos < par->CharCount(); pos = end + 1) {
        for (end = pos; end < par->CharCount() && !says(end);) ++end;
        par->CharAttrModify(code, *value, qxSetValue, pos, end - pos);
      }
      // The number of an item looks as the end of its paragraph.
      TQXAttrCache& records = par->RTFProps()->Attributes();
      if (!records.GetCharAttr(par->LoadedCharAttr()).Has(code))
        par->SetLoadedCharAttr(records.GetNewIndex(par->LoadedCharAttr(), code, *value));
    }
  }
}

// Half a link or field would pair with what the template brings, and later values would keep it as the
// template's own.
void DropLoneHalves(TQXRTFDataBlock& value) {
  TParagraph* first = value._FirstPar();
  TParagraph* last = value.LastPar();
  if (!first || !last) return;
  const std::vector<TQXTextObj*> found = LoneHalves({{first, 0}, EndOfParagraph(last->LastInnerChild())});
  const std::unordered_set<const TQXTextObj*> halves(found.begin(), found.end());
  for (TParagraph* par = halves.empty() ? nullptr : first; par; par = par->Next()) {
    FieldMarks marks(*par);
    for (int pos = 0; par->HasObjects() && pos < par->CharCount(); ++pos)
      if (halves.contains(par->GetObjectRef(pos))) marks.Remove(pos, pos + 1);
  }
}

// A value brings the template no look, and files that its fields name are links. Its boxes whose text has not
// come with it would show that of another letter; notes without a name have none.
void ConfineToItself(TQXRTFDataBlock& value, int lastTextBefore) {
  const auto isForeign = [&](const TQXTextObj& object) {
    if (object.ObjType() == qxobjFootnote) return object.Name().empty();
    const TQXRTFDataBlock* text = QXTextObjGetDataBlock(&object);
    return text && text->ID() <= lastTextBefore;
  };
  for (TParagraph* par = value._FirstPar(); par; par = par->Next()) {
    if (par->ParagraphType() != qxIsTable) par->SetTemplatePar(nullptr);
    FieldMarks marks(*par);
    for (int pos = par->HasObjects() ? par->CharCount() - 1 : -1; pos >= 0; --pos) {
      TQXTextObj* object = par->GetObjectRef(pos);
      TStringList* switches = IsStartTag(object) ? object->Extra() : nullptr;
      if (switches && switches->IndexOf(kFromValue) < 0) switches->Add(kFromValue);
      if (object && isForeign(*object)) marks.Remove(pos, pos + 1);
    }
  }
}

// In a report they would hold the records of others, and all that is printed behind them.
void DropOpenColumns(TQXRTFDataBlock& value) {
  int columns = 1;
  for (const TParagraph* par = value._FirstPar(); par; par = par->Next())
    columns = par->AGetDef(attr::COLUMNS, columns);
  for (TParagraph* par = columns > 1 ? value._FirstPar() : nullptr; par; par = par->Next()) DropColumns(*par);
}

// In a report, formulas outside of the value's own tables would count the rows of others.
void KeepFormulasOffRows(TQXRTFDataBlock& value) {
  for (TParagraph* par = value._FirstPar(); par; par = par->Next())
    for (int pos = 0; par->HasObjects() && !par->ParentTable() && pos < par->CharCount(); ++pos)
      if (TQXTextObj* object = par->GetObjectRef(pos);
          object && object->ObjType() == qxobjTextObject && IsCalculated(*object))
        object->MakeExtra()->Add(kFromValue);
}

// The values behind a damaged one are read without a fault, and would have it forgotten.
class KeptDamage {
 public:
  explicit KeptDamage(TQXRTFDataCollectionBase& document)
      : document_(document), damage_(document.state.loadError) {}
  ~KeptDamage() {
    if (!damage_.empty()) document_.state.loadError = std::move(damage_);
  }
  KeptDamage(const KeptDamage&) = delete;
  KeptDamage& operator=(const KeptDamage&) = delete;

 private:
  TQXRTFDataCollectionBase& document_;
  std::u16string damage_;
};

}  // namespace

void TQXRTFDataBlockEd::DoMergeAfterLoadText(TQXRTFDataCollectionBase& document, TStream&,
                                             TQXCustomTextReader& reader, bool,
                                             TQXRTFDataBlock*& loadedText) {
  auto* contents = dynamic_cast<TQXMMInsertTextContents*>(reader.load.paramObj);
  if (!contents) return;
  if (contents->BeforeInsertText) contents->BeforeInsertText(document, *contents, reader, loadedText);
  TParagraph* dest = contents->field.mergePar;
  TParagraph* first = FirstParOf(loadedText);
  if (!dest || !first) return;
  if (!FitsInto(*loadedText, *dest)) {
    // Behind the template's table, where such a text goes, it would stay in all later letters.
    document.state.loadError = u"A value has too many tables inside each other";
    loadedText = nullptr;
    return;
  }
  DropLoneHalves(*loadedText);
  const auto& texts = document.Blocks();
  if (contents->superMerge) {
    DropOpenColumns(*loadedText);
    KeepFormulasOffRows(*loadedText);
  }
  ConfineToItself(*loadedText, contents->field.lastTextBefore);
  for (size_t index = texts.size(); index-- > 0 && texts[index]->ID() > contents->field.lastTextBefore;)
    if (texts[index].get() != loadedText) ConfineToItself(*texts[index], contents->field.lastTextBefore);
  TakeFieldFont(*first, *dest, contents->MergeAttr().CA());
  TakeLoadedLook(*dest, *first, *contents);
  if (TParagraph* last = loadedText->LastPar(); last != first) KeepOutOfLists(*last, *dest);
  ImposeFieldLook(*first, *dest, *contents);
}

bool IsFormattedValue(std::string_view bytes) {
  return StartsWithText(bytes, kStartOfRtf) || StartsWithText(bytes, "<html>") ||
         StartsWithText(bytes, "<!Quorile_Format");
}

void ReadValue(TQXRTFDataCollectionBase& document, const std::function<void()>& read) {
  try {
    read();
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception& error) {
    document.state.loadError = FromUtf8(ReasonOf(error));
  }
}

FieldValue::FieldValue(TQXMMInsertTextContents& contents)
    : contents_(contents), document_(*contents.DataCollection()), cursor_(*document_.Cursor()) {}

void FieldValue::Place() {
  TQXTextObj* inside = contents_.field.currentTxtObject;
  const FieldTemplate& ofTemplate = contents_.field.ofTemplate;
  if (contents_.replaceMode == qxconObjectParams) {
    if (inside) {
      inside->SetParams(contents_.GivenText());
      return KeepObject(inside);
    }
    return PutBesideWords([&] {
      contents_.InputTextFieldName(QXTextFieldName(qxFormCheckbox), ofTemplate.name, contents_.GivenText());
    });
  }
  if (contents_.obj_ && contents_.obj_ == contents_.field.currentObject) return KeepObject(inside);

  ClearOldFieldText(contents_);
  if (contents_.obj_ && ofTemplate.HasPicture()) return PutBesideWords([&] { PutObject(); });
  PutWithLink([&] { PutValue(); });
}

// As in the template, after letters whose values had none of this.
void FieldValue::PutBesideWords(const std::function<void()>& put) {
  FieldTemplate& ofTemplate = contents_.field.ofTemplate;
  const uint32_t lookOfValue = contents_.MergeAttr().CharAttr();
  contents_.MergeAttr().SetCharAttr(contents_.field.firstCharAttr);
  PutFieldText(contents_, FieldTemplate::WithoutSigns(ofTemplate.before));
  PutWithLink(put);
  PutFieldText(contents_, FieldTemplate::WithoutSigns(ofTemplate.behind));
  contents_.MergeAttr().SetCharAttr(lookOfValue);
  ofTemplate.SetGone(*contents_.field.startInspObject, false);
}

void FieldValue::PutWithLink(const std::function<void()>& put) {
  TQXTextObj* link = contents_.hyperlink.empty()
                         ? nullptr
                         : Open(qxobjHyperlink, contents_.hyperlinkName, contents_.hyperlink);
  TQXTextObj* bookmark = contents_.bookmark.empty() ? nullptr : Open(qxobjBookmark, contents_.bookmark, {});
  const ScopeExit close([&] {
    Close(bookmark);
    Close(link);
  });
  put();
}

// It has become the value. Links round it and texts of switches go with their letter, and what the template
// has beside it stays.
void FieldValue::KeepObject(TQXTextObj* object) {
  const TQXTextObj& field = *contents_.field.startInspObject;
  const FieldTemplate& ofTemplate = contents_.field.ofTemplate;
  const TextPlace at = PlaceOfObject(object), end = field.GetEndTag();
  if (!at) return cursor_.SetPlace(end);
  if (end.par != field.ParentPar() || ofTemplate.isGone) {
    const uint32_t look = at.par->CharAttr(at.pos);
    contents_.field.currentTxtObject = nullptr;
    std::unique_ptr<TQXTextObj> kept = object->Unlink();
    return PutBesideWords([&] {
      PutFieldObject(contents_, std::move(kept));
      object->ParentPar()->SetCharAttr(object->ParentPosInPar(), look);
    });
  }
  cursor_.HideSelection();
  TParagraph& par = *at.par;
  const int before = static_cast<int>(ofTemplate.before.size()),
            behind = static_cast<int>(ofTemplate.behind.size());
  const int links = std::max(at.pos - PlaceOfObject(&field, 1).pos - before, 0), value = at.pos - links;
  par.DeleteChars(at.pos + 1 + links + behind, end.pos - (at.pos + 1 + links + behind));
  par.DeleteChars(at.pos + 1, links);
  par.DeleteChars(value, links);
  cursor_.SetPlace({&par, value});
  PutWithLink([&] { cursor_.SetPlace(PlaceOfObject(object, 1)); });
  cursor_.SetPlace(field.GetEndTag());
}

TQXTextObj* FieldValue::Open(TQXTextObjType type, std::u16string_view name, std::u16string_view source) {
  auto opening = std::make_unique<TQXTextObj>(type);
  opening->SetMode({qxobjUsedPairwise, qxobjIsOpening});
  opening->SetName(name);
  opening->SetSource(source);
  return PutFieldObject(contents_, std::move(opening));
}

void FieldValue::Close(TQXTextObj* opening) {
  if (!opening) return;
  auto closing = std::make_unique<TQXTextObj>(opening->ObjType());
  closing->SetMode({qxobjUsedPairwise, qxobjIsClosing});
  closing->SetName(opening->Name());
  closing->SetTag(opening->NewTag());
  PutFieldObject(contents_, std::move(closing));
}

void FieldValue::PutValue() {
  if (contents_.obj_)
    PutObject();
  else if (contents_.replaceMode == qxconStream && contents_.stream_)
    Load(*contents_.stream_, u"AUTO", false);
  else if (contents_.replaceMode == qxconStringValue)
    PutString();
  else if (contents_.replaceMode == qxconWideStringValue)
    PutFieldText(contents_, Trimmed(contents_.wideText_, contents_.options));
}

void FieldValue::PutObject() {
  NoteTemplate(contents_);
  TQXObject* object = std::exchange(contents_.obj_, nullptr);
  if (contents_.ownedObj_) {
    document_.TextObjects()->Insert(std::move(contents_.ownedObj_));
    return;
  }
  auto image = std::make_unique<TQXTextObj>(qxobjImage);
  image->SetWidth(object->WidthTW());
  image->SetHeight(object->HeightTW());
  if (TQXTextObj* shown = PutFieldObject(contents_, std::move(image))) shown->SetObjRef(object);
}

void FieldValue::PutString() {
  const TQXMailMergeContinueOptions options = contents_.options;
  const std::string& bytes = contents_.bytes_;
  const std::u16string_view format = options.Has(mmMergeAsHTML)      ? u"HTML"
                                     : options.Has(mmMergeAsRTF)     ? u"RTF"
                                     : options.Has(mmMergeAsQUORILE) ? u"QUORILE"
                                                                     : u"AUTO";
  const bool formatted = format != u"AUTO" || IsFormattedValue(bytes);
  if (!formatted || bytes.empty()) return PutFieldText(contents_, Trimmed(contents_.GivenText(), options));
  const bool rtf = format == u"RTF" || (format == u"AUTO" && StartsWithText(bytes, kStartOfRtf));
  TMemoryStream text(contents_.wideText_.empty() ? bytes : WithEscapes(contents_.wideText_, rtf));
  Load(text, format, options.Has(mmAppendTextBlockAtEnd));
}

std::u16string FieldValue::WithOptionWords(std::u16string_view format) const {
  std::u16string words = std::u16string(format) + contents_.loadFormatString;
  if (contents_.options.Has(mmIgnoreLoadedFonts)) words += u"-ignorefonts,";
  if (contents_.options.Has(mmIgnoreLoadedFontSize)) words += u"-ignorefontsize,";
  if (contents_.options.Has(mmIgnoreLoadedFontStyles)) words += u"-ignorefontstyles,";
  return words;
}

void FieldValue::Load(TStream& text, std::u16string_view format, bool atEnd) {
  if (text.Size() == 0) return;
  TQXRTFDataBlock* block = contents_.field.dataBlock;
  LoadRequest request{
      .formatName = WithOptionWords(format),
      .insertText = true,
      .loadOptions = {loIgnorePageSize, loIgnoreHeaderFooter, loDontLoadRTFVariables, loIgnorePageMargins,
                      loDontOverwriteExistingStyles, loDontDeleteAttrEqualToParStyle},
      .loadHTMLOptions = {loDoNotCreateSPANObjects},
      .displayedText = block,
      .afterLoadEvent = std::bind_front(&TQXRTFDataBlock::DoMergeAfterLoadText, block),
      .paramObj = &contents_};
  request.loadOptions.Put(loAlwaysAppendTextInTopLevel, atEnd);
  const Restored during(contents_.field.mergePar, contents_.field.startInspObject->ParentPar());
  const KeptTypingAttr look(document_, contents_.MergeAttr().CA());
  const KeptDamage damage(document_);
  const TextPlace inField = cursor_.Place();
  KeepTemplate(contents_);
  contents_.field.lastTextBefore = document_.Blocks().back()->ID();
  text.SetPosition(0);
  ReadValue(document_, [&] { document_.LoadFromStream(text, request); });
  if (atEnd) cursor_.SetPlace(inField);
}

bool FieldValue::PlaceAsParagraphs() {
  ClearOldFieldText(contents_);
  const std::u16string name = contents_.field.startInspObject->Name();
  const auto [par, pos] = PlaceOfObject(contents_.field.startInspObject);
  if (const TextPlace end = contents_.field.startInspObject->GetEndTag()) end.par->DeleteChars(end.pos, 1);
  par->DeleteChars(pos, 1);
  contents_.field.startInspObject = contents_.field.endInspObject = nullptr;

  // Markers at the place of the field end behind what is loaded.
  TParagraph* rest = par->SplitAt(pos);
  TParagraph* group = par->IsEmpty() && !par->Has(paprIsTable) ? par : par->SplitAt(pos);
  group->SetParagraphType(qxIsReportGroup);
  group->SetName(name);
  if (TMemoryStream* text = contents_.Stream(); text && text->Size() > 0) {
    const KeptTypingAttr look(document_, contents_.MergeAttr().CA());
    const KeptDamage damage(document_);
    text->SetPosition(0);
    group->LoadFromStream(*text, WithOptionWords(u"AUTO"), {},
                          {qxloadpar_AsChildrenPar, qxloadpar_MinOneChild});
  }
  TParagraph* first = group->ChildParagraph();
  if (rest->IsEmpty()) rest->DeleteParagraph();
  const bool parStays = group != par || contents_.replaceMode == qxconSubGroup;
  if (contents_.replaceMode == qxconSubReport) {
    if (group->Has(paprNewPage)) first->SetIsNewPage(true);
    group->DeleteParagraphKeepChildren();
  }
  cursor_.SetPlace({first, 0});
  return parStays;
}

}  // namespace vexa
