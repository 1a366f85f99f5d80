// Fields, bookmarks and footnotes.
//
//   begin  instruction  separate  result  end          or   <fldSimple instr="instruction">result</fldSimple>
//
// core/io/field_builder.h tells what they become.
#include <algorithm>
#include <utility>

#include "formats/docx/read/reading.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/hex_data.h"
#include "wordproc/core/basics/string_builder.h"
#include "wordproc/core/textobjects/link_switch.h"
#include "wordproc/core/textobjects/link_target.h"
#include "wordproc/core/textobjects/nested_fields.h"
#include "wordproc/core/textobjects/stored_place.h"
#include "wordproc/objects/band.h"

namespace vexa::docx {
namespace {

std::u16string_view Unquoted(std::u16string_view text) {
  const bool quoted = text.size() >= 2 && text.front() == u'"' && text.find(u'"', 1) == text.size() - 1;
  return quoted ? text.substr(1, text.size() - 2) : text;
}

bool ShowsDate(std::u16string_view instruction) {
  const std::u16string folded = FoldAscii(instruction);
  return folded.find(u"yy") != folded.npos || instruction.find(u"MM") != instruction.npos;
}

// Leaves out "\* MERGEFORMAT" and quotation marks around the whole. A time that shows a date becomes one.
void TidySource(TQXTextObj& field) {
  constexpr std::u16string_view kFormat = u"\\* MERGEFORMAT";
  std::u16string source = field.StoredSource();
  if (const size_t at = source.find(kFormat); at != source.npos)
    source.erase(at, std::min(source.find(u' ', at + kFormat.size()), source.size()) - at);
  if (field.Name() == u"TIME" && ShowsDate(source)) field.SetName(u"DATE");
  field.SetSource(Unquoted(Trim(source)));
}

}  // namespace

void Reading::ReadFieldCharacter(const Tag& tag) {
  const std::string_view type = tag.Word("fldCharType");
  if (type == "begin") {
    BeginField({});
    flow_.fields.back().locked = IsLocked(tag);
    flow_.fields.back().standsAroundResult = tag.IsTrue("result");
    return ReadFormData(tag, flow_.fields.back().form);
  }
  if (flow_.fields.empty()) return;
  if (type == "separate") BeginFieldResult(flow_.fields.back());
  if (type == "end") EndField();
}

bool Reading::IsLocked(const Tag& tag) const {
  return origin_.LocksFieldsForGood() && tag.IsTrue("fldLock");
}

void Reading::ReadFormData(const Tag& parent, FormData& form) {
  const bool isText = parent.Is(qxdoc_prefix_w, "textInput"), isList = parent.Is(qxdoc_prefix_w, "ddList");
  const auto valueOf = [&](const Tag& tag) { return isList ? tag.Number() : std::optional<int>(tag.IsOn()); };
  bool hasOwnEntries = false;
  xml_->ForChildren(parent, [&](const Tag& tag) {
    if (tag.Is(qxdoc_prefix_w, "name")) {
      form.name = tag.Text("val");
    } else if (tag.Is(qxdoc_prefix_qx, "width")) {
      form.width = tag.Number().value_or(0);
    } else if (tag.Is(qxdoc_prefix_w, "default") && isText) {
      form.text = tag.Text("val");
    } else if (tag.Is(qxdoc_prefix_w, "default")) {
      form.usual = valueOf(tag).value_or(0);
    } else if (tag.Is(qxdoc_prefix_w, "result") || tag.Is(qxdoc_prefix_w, "checked")) {
      form.chosen = valueOf(tag);
    } else if (tag.Is(qxdoc_prefix_w, "listEntry")) {
      form.entries.push_back(tag.Text("val"));
    } else if (tag.Is(qxdoc_prefix_qx, "listEntry")) {
      // All of them, behind those that other programs can show.
      if (!std::exchange(hasOwnEntries, true)) form.entries.clear();
      form.entries.push_back(tag.Text("val"));
    } else {
      ReadFormData(tag, form);
    }
  });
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
  field.EndInstruction();
  if (field.instruction.empty() || (field.isBand = MakeBand(field.instruction))) return;
  PrintField(field);
  if (field.object) CountOpen(*field.object, 1);
}

void Reading::PrintField(Field& field) {
  const std::u16string_view instruction = field.instruction;
  if (const size_t own = instruction.find(kDocxObjectSwitch); own != instruction.npos) {
    field.object = &PrintStoredObject(Trim(instruction.substr(0, own)),
                                      instruction.substr(own + kDocxObjectSwitch.size()));
    return;
  }
  TQXStringBuilder words = field.Words();
  const std::u16string word = words.GetFirstWord();
  if (word == u"HYPERLINK") {
    if (opt_.noHyperlinks) return;
    const AddressOrBookmark target = ReadLinkTarget(words, origin_.KeepsSignOfBookmarks());
    field.object = &PrintObject(qxobjHyperlink, {}, Trim(target.source), ObjectHalf::Opening);
    if (target.isBookmark) field.object->SetCParam(kLinkToBookmark);
  } else if (word == u"ADDIN") {
    field.object = &PrintObject(qxobjCustom, word, words.GetRest(), ObjectHalf::Opening);
  } else if (word == u"BOOKMARK" || word == u"TEXTPROTECTION") {
    const std::u16string name = words.GetNext();
    field.object = &PrintObject(word == u"BOOKMARK" ? qxobjBookmark : qxobjTextProtection, name,
                                words.GetRest(), ObjectHalf::Opening);
  } else {
    fieldBuilder_.Open(field);
    if (field.object && field.object->ObjType() == qxobjTextObject) TidySource(*field.object);
  }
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

void Reading::EndField() {
  BeginFieldResult(flow_.fields.back());
  if (flow_.fields.back().inert) TakeInstruction({&kNestedFieldEnd, 1});
  const Field field = std::move(flow_.fields.back());
  flow_.fields.pop_back();
  if (field.object) CountOpen(*field.object, -1);
  const bool isInList = at_.par && at_.par->AGetDefInherited(attr::NumberStyle, 0) > 0;
  fieldBuilder_.Close(
      field, isInList,
      {LanguageNumber(languages_[0]), LanguageNumber(languages_[1]), LanguageNumber(languages_[2])});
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
