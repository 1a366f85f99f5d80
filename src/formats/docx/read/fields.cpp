// Fields, bookmarks and footnotes.
//
//   begin  instruction  separate  result  end          or   <fldSimple instr="instruction">result</fldSimple>
//
// Links, merge fields and results of several words become a pair of objects around the text. All others
// become one object that keeps the result in its parameters.
#include <algorithm>
#include <utility>

#include "formats/docx/read/reading.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/field_words.h"
#include "wordproc/core/basics/hex_data.h"
#include "wordproc/core/basics/string_builder.h"
#include "wordproc/core/io/field_results.h"
#include "wordproc/core/io/formula_field.h"
#include "wordproc/core/textobjects/field_around_result.h"
#include "wordproc/core/textobjects/form_text.h"
#include "wordproc/core/textobjects/link_switch.h"
#include "wordproc/core/textobjects/link_target.h"
#include "wordproc/core/textobjects/nested_fields.h"
#include "wordproc/core/textobjects/stored_place.h"
#include "wordproc/objects/band.h"

namespace vexa::docx {
namespace {

constexpr std::pair<std::u16string_view, TQXTextObjType> kNamedPairs[] = {
    {u"MERGEFIELD", qxobjMergeField}, {u"BOOKMARK", qxobjBookmark}, {u"TEXTPROTECTION", qxobjTextProtection}};

std::u16string_view Unquoted(std::u16string_view text) {
  const bool quoted = text.size() >= 2 && text.front() == u'"' && text.find(u'"', 1) == text.size() - 1;
  return quoted ? text.substr(1, text.size() - 2) : text;
}

bool ShowsDate(std::u16string_view instruction) {
  const std::u16string folded = FoldAscii(instruction);
  return folded.find(u"yy") != folded.npos || instruction.find(u"MM") != instruction.npos;
}

}  // namespace

void Reading::ReadFieldCharacter(const Tag& tag) {
  const std::string_view type = tag.Word("fldCharType");
  if (type == "begin") {
    BeginField({});
    flow_.fields.back().locked = IsLocked(tag);
    flow_.fields.back().standsAroundResult = tag.IsTrue("result");
    return ReadFormData(tag, flow_.fields.back());
  }
  if (flow_.fields.empty()) return;
  if (type == "separate") BeginFieldResult(flow_.fields.back());
  if (type == "end") EndField();
}

bool Reading::IsLocked(const Tag& tag) const {
  return origin_.LocksFieldsForGood() && tag.IsTrue("fldLock");
}

// Its default is the state of a check box that nobody has touched.
void Reading::ReadFormData(const Tag& parent, Field& field) {
  bool touched = false;
  xml_->ForChildren(parent, [&](const Tag& tag) {
    if (tag.Is(qxdoc_prefix_w, "name")) return void(field.formName = tag.Text("val"));
    if (tag.Is(qxdoc_prefix_w, "ddList")) return ReadFormList(tag, field);
    if (tag.Is(qxdoc_prefix_qx, "width")) return void(field.width = tag.Number().value_or(0));
    if (parent.Is(qxdoc_prefix_w, "textInput")) {
      if (tag.Is(qxdoc_prefix_w, "default")) field.formText = tag.Text("val");
      return;
    }
    if (tag.Is(qxdoc_prefix_w, "checked"))
      touched = true;
    else if (!tag.Is(qxdoc_prefix_w, "default") || touched)
      return ReadFormData(tag, field);
    field.ticked = tag.IsOn();
  });
}

void Reading::ReadFormList(const Tag& list, Field& field) {
  std::optional<int> result;
  int usual = 0;
  xml_->ForChildren(list, [&](const Tag& tag) {
    if (tag.Is(qxdoc_prefix_w, "result")) result = tag.Number();
    if (tag.Is(qxdoc_prefix_w, "default")) usual = tag.Number().value_or(0);
    if (tag.Is(qxdoc_prefix_w, "listEntry")) field.entries.push_back(tag.Text("val"));
    // All of them, behind those that other programs can show.
    if (tag.Is(qxdoc_prefix_qx, "listEntry")) {
      if (!std::exchange(field.hasOwnEntries, true)) field.entries.clear();
      field.entries.push_back(tag.Text("val"));
    }
  });
  field.chosen = static_cast<size_t>(result.value_or(usual));
}

// <w:hyperlink r:id="address" w:anchor="mark">text</w:hyperlink>
void Reading::ReadLink(const Tag& tag) {
  std::u16string target = relations_.Link(xml_->Relation(tag, "id"));
  const std::u16string mark = tag.Text("anchor");
  const bool toMark = target.empty() && !mark.empty();
  if (!mark.empty()) target += toMark ? mark : u'#' + mark;
  const bool inInstruction = !flow_.fields.empty() && !flow_.fields.back().inResult;
  if (target.empty() || opt_.noHyperlinks || inInstruction || InHiddenResult()) return ReadContents(tag);
  TQXTextObj& link = PrintObject(qxobjHyperlink, {}, target, ObjectHalf::Opening);
  if (toMark) link.SetCParam(kLinkToBookmark);
  ++flow_.openLinks;
  ReadContents(tag);
  --flow_.openLinks;
  ClosePair(link);
}

void Reading::ReadSimpleField(const Tag& tag) {
  const size_t outerFields = flow_.fields.size();
  BeginField(tag.Text("instr"));
  flow_.fields.back().locked = IsLocked(tag);
  BeginFieldResult(flow_.fields.back());
  ReadContents(tag);
  while (flow_.fields.size() > outerFields) EndField();
}

void Reading::BeginField(std::u16string_view instruction) {
  const bool inert = !flow_.fields.empty() && (flow_.fields.back().inert || !flow_.fields.back().inResult);
  flow_.fields.push_back({.inert = inert});
  if (inert) TakeInstruction({&kNestedFieldStart, 1});
  TakeInstruction(instruction);
}

// What stands in the instruction of a field, however deep, belongs to its text.
void Reading::TakeInstruction(std::u16string_view text) {
  // Fields inside an instruction hold only fields of that kind, so a binary search finds the one around them.
  // Hostile files open hundreds of thousands.
  const auto field =
      std::ranges::partition_point(flow_.fields, [](const Field& open) { return !open.inert; }) - 1;
  field->instruction += text;
  if (!flow_.fields.back().inert) field->inQuotes ^= std::ranges::count(text, u'"') % 2 != 0;
}

// As that of an address line which may be missing: its end is no end of a line in the document.
//   IF {MERGEFIELD Box} <> "" "{MERGEFIELD Box}
//   " ""
bool Reading::InTextOfInstruction() const {
  if (flow_.fields.empty()) return false;
  const Field& field = flow_.fields.back();
  return field.inert || (field.inQuotes && !field.inResult);
}

bool Reading::InHiddenResult() const {
  return !flow_.fields.empty() && (flow_.fields.back().inert || flow_.fields.back().isBand);
}

bool Reading::InLinkOfContents() const {
  return flow_.openLinks > 0 && flow_.openContents > 0;
}

void Reading::CountOpen(const TQXTextObj& field, int change) {
  if (field.ObjType() == qxobjHyperlink) flow_.openLinks += change;
  if (field.Name() == kContentsFieldName) flow_.openContents += change;
}

void Reading::BeginFieldResult(Field& field) {
  if (std::exchange(field.inResult, true)) return;
  if (field.inert) return TakeInstruction({&kNestedFieldResult, 1});
  if (flow_.fields.size() > kMaxFieldsInFields) return;
  const std::u16string whole =
      std::exchange(field.instruction, CanonicalInstruction(WithResultsOfFields(field.instruction)));
  const std::u16string_view instruction = field.instruction;
  if (instruction.empty() || (field.isBand = MakeBand(instruction))) return;
  if (field.locked && KeepsResultWhenLocked(instruction.substr(0, instruction.find(u' ')))) return;
  field.object = PrintField(field);
  if (!field.object) return;
  KeepNestedFields(*field.object, whole);
  field.position = at_.par->CharCount() - 1;
  CountOpen(*field.object, 1);
}

// Returns nullptr where the result is to stay plain text.
TQXTextObj* Reading::PrintField(const Field& field) {
  const std::u16string_view instruction = field.instruction;
  if (const size_t own = instruction.find(kDocxObjectSwitch); own != instruction.npos)
    return &PrintStoredObject(Trim(instruction.substr(0, own)),
                              instruction.substr(own + kDocxObjectSwitch.size()));

  TQXStringBuilder words;
  words.Append(instruction);
  const std::u16string word = words.GetFirstWord();
  const auto open = [&](TQXTextObjType type, std::u16string_view name, std::u16string_view source) {
    const bool unwanted =
        (type == qxobjMergeField && opt_.noMergeFields) || (type == qxobjHyperlink && opt_.noHyperlinks);
    return unwanted ? nullptr : &PrintObject(type, name, Trim(source), ObjectHalf::Opening);
  };
  for (const auto& [pairWord, type] : kNamedPairs) {
    if (word != pairWord) continue;
    const std::u16string name = words.GetNext();
    return open(type, name, words.GetRest());
  }
  if (word == u"FORMTEXT" && !field.formName.empty()) {
    TQXTextObj* text = open(qxobjMergeField, field.formName, words.GetRest());
    if (!text) return nullptr;
    MakeFormText(*text);
    text->SetParams(field.formText);
    return text;
  }
  if (word == u"HYPERLINK") {
    const AddressOrBookmark target = ReadLinkTarget(words, origin_.KeepsSignOfBookmarks());
    TQXTextObj* link = open(qxobjHyperlink, {}, target.source);
    if (link && target.isBookmark) link->SetCParam(kLinkToBookmark);
    return link;
  }
  if (word == u"ADDIN") return open(qxobjCustom, word, words.GetRest());
  if (IsFieldOfLetter(word)) return open(qxobjMergeField, word, words.GetRest());
  if (word == u"TOC") return open(qxobjMergeField, kContentsFieldName, words.GetRest());
  // One that says "above" or "below" stays the text that it was.
  if (word == u"PAGEREF" && instruction.find(u"\\p") == instruction.npos)
    return &PrintObject(qxobjReference, words.GetNext());
  if (IsButtonField(word)) return nullptr;

  const std::u16string rest = words.GetRest();
  const std::u16string_view source = Trim(std::u16string_view(rest).substr(0, rest.find(u"\\* MERGEFORMAT")));
  return &PrintObject(qxobjTextObject, word == u"TIME" && ShowsDate(source) ? u"DATE" : word,
                      Unquoted(WithBookmarkFirst(word, source)));
}

TQXTextObj& Reading::PrintStoredObject(std::u16string_view name, std::u16string_view digits) {
  std::string bytes;
  int high = -1;
  for (const char16_t c : digits) {
    const int digit = QXHexDigit(c);
    if (digit < 0) continue;
    if (high >= 0) bytes += static_cast<char>(high << 4 | digit);
    high = high >= 0 ? -1 : digit;
  }
  TQXTextObj& object = PrintObject(qxobjCustom, name);
  object.ASetQXSS(IsValidUtf8(bytes) ? bytes : ToUtf8(DecodeText(bytes, 1252)));
  DropNameOfNote(object);
  const bool opens = object.Has(qxobjUsedPairwise) || object.Has(qxobjIsOpening);
  object.SetMode(object.Mode() - TQXTextObjModes{qxobjUsedPairwise, qxobjIsOpening, qxobjIsClosing});
  if (opens) object.Include(qxobjUsedPairwise);
  return object;
}

bool Reading::MakeBand(std::u16string_view instruction) {
  const std::u16string_view word = instruction.substr(0, instruction.find(u' '));
  const auto known = std::ranges::find(QXDOCXBandFields, word, &QXDOCXBandField::word);
  const bool endsGroup = word == kDocxGroupEnd;
  if (!at_.par || at_.cell || (known == std::end(QXDOCXBandFields) && !endsGroup)) return false;
  TParagraph& band = *at_.par;
  band.SetParagraphType(endsGroup ? qxIsReportGroup : known->type);
  if (band.ParagraphType() == qxIsReportGroup)
    band.Include(endsGroup ? paprIsMergeCommandEnd : paprIsMergeCommandStart);
  hasReportGroups_ |= endsGroup;
  band.ADelAllIn({attr::FGColor, attr::BGColor, attr::ShadingType});  // the grey is for other programs
  if (const size_t text = instruction.find(kDocxBandSwitch); text != instruction.npos)
    GetBandObj(&band)->SetAsString(instruction.substr(text + kDocxBandSwitch.size()));
  if (const size_t at = instruction.find(kDocxBandVariablesSwitch); at != instruction.npos) {
    const std::u16string_view variables = instruction.substr(at + kDocxBandVariablesSwitch.size());
    GetBandObj(&band)->SetExtraAsString(variables.substr(0, variables.find(u' ')));
  }
  return true;
}

// Unless a result has told already what the reader sees.
void Reading::PrintTextOfButton(const Field& field) {
  TQXStringBuilder words;
  words.Append(field.instruction);
  if (field.showsText || !IsButtonField(words.GetFirstWord())) return;
  words.GetNext();
  PrintText(TextOfButton(words.GetRest()));
}

void Reading::EndField() {
  BeginFieldResult(flow_.fields.back());
  if (flow_.fields.back().inert) TakeInstruction({&kNestedFieldEnd, 1});
  const Field field = std::move(flow_.fields.back());
  flow_.fields.pop_back();
  if (!flow_.fields.empty()) flow_.fields.back().showsText |= field.showsText;
  if (!field.object) return PrintTextOfButton(field);
  CountOpen(*field.object, -1);
  if (!field.object->Has(qxobjUsedPairwise)) {
    const bool taken = TakeResultOf(field);
    SetLanguageOfDate(*field.object, language_ != 0 ? language_ : defaultLanguage_);
    if (field.width > 0) field.object->SetIParam(field.width);
    if (field.object->NameIs(u"FORMDROPDOWN")) StoreDropDown(*field.object, field.entries);
    if (field.object->IsFORMCHECKBOX()) {
      if (field.ticked) field.object->SetParams(u"1");
      if (!field.formName.empty()) field.object->SetSource(field.formName);
    }
    if (field.chosen < field.entries.size() && field.object->Params().empty())
      field.object->SetParams(field.entries[field.chosen]);
    if (taken) return;
    MakeFieldAroundResult(*field.object);
  }
  ClosePair(*field.object);
}

// False where the result is to stay text.
bool Reading::TakeResultOf(const Field& field) {
  TQXTextObj& object = *field.object;
  if (field.standsAroundResult || !TakeResult(object, field.position, at_.par, !habits_.breaksResults))
    return false;
  const std::u16string& result = object.ObjType() == qxobjReference ? object.StoredSource() : object.Params();
  if (!result.empty()) return true;
  std::u16string text = TextOfFormula(object);
  if (text.empty())
    text = numbersInText_.NumberOf(object, object.ParentPar()->AGetDefInherited(attr::NumberStyle, 0) > 0);
  if (!text.empty()) object.SetParams(text);
  return true;
}

// ---- Bookmarks

void Reading::ReadBookmarkStart(const Tag& tag) {
  const int64_t id = tag.Long("id").value_or(0);
  const std::u16string twice = tag.Text("again"), name = twice.empty() ? tag.Text("name") : twice;
  at_.par ? StartBookmark(id, name) : void(flow_.waitingBookmarks.emplace_back(id, name));
}

// False for a bookmark that carries no name of its paragraph.
bool Reading::TakeParagraphName(std::u16string_view bookmark) {
  const NameValue<char16_t> own = SplitNameValue(bookmark);
  if (!own.hasValue || !own.name.starts_with(kDocxNameBookmark)) return false;
  ParagraphExtras& extras = at_.extras;
  if (!own.name.starts_with(kDocxNameGoesOn) || extras.names.empty()) {
    const bool ofTable = own.name.starts_with(kDocxTableNameBookmark);
    const size_t start = ofTable ? kDocxTableNameBookmark.size() : kDocxNameBookmark.size();
    const auto known = std::ranges::find(QXDOCXNameKeys, own.name.substr(start), &QXDOCXNameKey::key);
    if (known == std::end(QXDOCXNameKeys)) return false;
    extras.names.push_back({ofTable, known->code, {}});
  }
  extras.names.back().name += own.value;
  return true;
}

void Reading::StartBookmark(int64_t id, std::u16string_view name) {
  if (!TakeParagraphName(name) && !opt_.noBookmarks) flow_.bookmarks[id] = &PrintObject(qxobjBookmark, name);
}

void Reading::ReadBookmarkEnd(const Tag& tag) {
  const auto open = flow_.bookmarks.extract(tag.Long("id").value_or(0));
  if (!open) return;
  if (HoldsLastTable(*open.mapped()))
    flow_.bookmarksAroundTable.push_back(open.mapped());
  else
    ClosePair(*open.mapped());
}

// Whether it began before the table behind which reading stands. It then ends with the next paragraph's
// start.
bool Reading::HoldsLastTable(const TQXTextObj& opening) const {
  if (at_.par || at_.table) return false;
  const TParagraph* table = at_.cell ? at_.cell->LastChild() : flow_.block->LastPar();
  const TParagraph* around = opening.ParentPar();
  while (around && around != table) around = around->ParentPar();
  return table && table->IsTable() && !around;
}

void Reading::CloseBookmarksAroundTable() {
  for (TQXTextObj* opening : std::exchange(flow_.bookmarksAroundTable, {})) ClosePair(*opening);
}

// ---- Footnotes, and endnotes, which become ones. Their texts are read when all references are known.

void Reading::ReadNoteReference(const Tag& tag, Notes& notes) {
  const std::u16string name = document_.UniqueName(qxIsFootnote, u"FOOT_");
  TQXTextObj& mark = PrintObject(qxobjFootnote, name);
  if (tag.IsTrue("customMarkFollows")) {
    mark.Include(qxobjDrawAsText);
    markWithoutSign_ = &mark;
  }
  TQXRTFDataBlock* block = document_.Append(qxIsFootnote, qxraOnAllPages, name);
  if (!notes.try_emplace(tag.Long("id").value_or(0), block).second) block->FirstPar();
}

}  // namespace vexa::docx
