/*
 * Works out the formulas of a merged letter and renews the fields that repeat a bookmark's text.
 * One walk over the document calculates the formulas, collects the bookmarks and sets the
 * references aside; these are handled afterwards, when all bookmarks and results are known. A
 * field that cannot be worked out gets back the result saved with the template, and the first such
 * case in a document is logged.
 */
#include "reports/formula/letter_formulas.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/runtime/error.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "reports/formula/cell_formulas.h"
#include "reports/formula/number_pictures.h"
#include "reports/formula/shown_text.h"
#include "wordproc/core/basics/exception_log.h"
#include "wordproc/core/basics/field_words.h"
#include "wordproc/core/basics/known_fields.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/field_around_result.h"
#include "wordproc/core/textobjects/nested_fields.h"
#include "wordproc/core/textobjects/page_formulas.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

bool IsLetterFormula(const TQXTextObj& object) {
  return object.ObjType() == qxobjTextObject && object.Name().starts_with(u'=') && !object.IsFromHost();
}

// The instruction with its nested fields is preferred; otherwise name and stored source are joined
// by a space.
std::u16string InstructionOf(const TQXTextObj& formula) {
  const std::u16string withFields = InstructionWithFields(formula);
  return withFields.empty() ? formula.Name() + u' ' + formula.StoredSource() : withFields;
}

bool IsFieldOfOthers(const TQXTextObj& object) {
  const bool isField = object.ObjType() == qxobjTextObject || IsFieldAroundResult(object);
  return isField && !object.IsEndTag() && !object.IsFromHost();
}

// The bookmark whose text the field shows: {REF Party}, {Party}. Nothing for those that show the number of
// its paragraph or "above", and for fields of other kinds.
std::optional<std::u16string> BookmarkShownBy(const TQXTextObj& field) {
  constexpr std::u16string_view kOtherSwitches[] = {u"\\n", u"\\r", u"\\w", u"\\p"};
  const std::u16string& source = field.StoredSource();
  // A switch anywhere in the source rules the field out.
  if (std::ranges::any_of(kOtherSwitches, [&](auto other) { return source.find(other) != source.npos; }))
    return std::nullopt;
  // A field that is not a known kind is taken for the short form, where the name itself is the
  // bookmark.
  if (!field.NameIs(u"REF"))
    return IsKnownField(field.Name()) ? std::nullopt : std::optional(FoldAscii(field.Name()));
  const TQXWordCommands words(source);
  // A REF without a word gives an empty name rather than nothing, so Refer still looks it up and
  // can report it.
  return words.Count() > 0 ? FoldAscii(words.Line(0)) : u"";
}

// Which does something with the fields in it, or with the records of a merge.
bool IsForOtherFields(const TQXTextObj& object) {
  constexpr std::u16string_view kNames[] = {u"IF", u"SET", u"QUOTE"};
  constexpr std::u16string_view kOfRecords[] = {u"NEXT", u"NEXTIF", u"SKIPIF", u"MERGEREC", u"MERGESEQ"};
  const auto isNamed = [&](std::u16string_view name) { return object.NameIs(name); };
  // IF, SET and QUOTE count only when InstructionWithFields gives something, whereas the record
  // fields count by name alone.
  return object.ObjType() != qxobjMergeField &&
         ((std::ranges::any_of(kNames, isNamed) && !InstructionWithFields(object).empty()) ||
          (IsFieldOfOthers(object) && std::ranges::any_of(kOfRecords, isNamed)));
}

// The result with which the template was saved. It is noted before a letter gets its own.
std::u16string SavedResult(TQXTextObj& field) {
  constexpr std::u16string_view kNote = u"savedresult";
  // The quotes make the note of an empty result differ from a missing note. Otherwise the next
  // letter would take the result of the one before for the saved one.
  if (field.GetExtraProp(kNote).empty())
    field.SetExtraProp(kNote,
                       u'"' + (IsFieldAroundResult(field) ? field.EmbeddedText() : field.Params()) + u'"');
  const std::u16string note = field.GetExtraProp(kNote);
  return note.substr(1, note.size() - 2);
}

// Hidden words stay out of sight. Only where the merged values are hidden, too, the whole is there for its
// references.
std::u16string TextOf(const TQXTextObj& bookmark) {
  const TQXTextObj* value = bookmark.GetContainedObject({qxobjMergeField});
  // The first merged value found decides for the whole bookmark.
  const bool isHidden = value && value->ParentPar()->IsCharStyle(value->ParentPosInPar(), {afsHidden});
  return isHidden ? bookmark.EmbeddedText() : ShownText(bookmark);
}

// Holds what one pass over one document learns. The bookmarks are plain pointers into the
// document, so the object must not outlive its text objects.
class LetterFormulas {
 public:
  explicit LetterFormulas(TQXRTFDataCollectionBase& document) : document_(document) {}

  // The caller tells how many merge fields there were. If fewer are left, some went away with
  // their values, and a formula may depend on them without showing it.
  void Run(int mergedFields) {
    int fields = 0;
    document_.LoopAllObj([&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) {
      fields += object->ObjType() == qxobjMergeField && object->IsStartTag();
    });
    deletedFields_ = fields < mergedFields;
    std::vector<TQXTextObj*> others;
    document_.LoopAllObj([&](TQXRTFDataBlock*, TParagraph* par, TQXTextObj* object) {
      // Page formulas are left alone here, whatever kind of object they are.
      if (IsPageFormula(InstructionWithFields(*object))) return;
      if (IsLetterFormula(*object))
        Calculate(*par, *object);
      else if (object->ObjType() == qxobjBookmark && object->IsStartTag())
        bookmarks_.try_emplace(FoldAscii(object->Name()), object);
      else if (IsForOtherFields(*object))
        TellOnce(InstructionOf(*object), kNotWorkedOut);
      else if (IsFieldOfOthers(*object))
        others.push_back(object);
    });
    // Has to follow the walk: a reference may stand before its bookmark, and Refer asks whether
    // the formula in the bookmark counted values.
    for (TQXTextObj* field : others) Refer(*field);
  }

  void TellOfAll() {
    document_.LoopAllObj([&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) {
      if (IsLetterFormula(*object) || IsForOtherFields(*object))
        TellOnce(InstructionOf(*object), "Reports do not work it out");
    });
  }

 private:
  static constexpr const char* kNotWorkedOut = "What it does with other fields is not worked out";

  void Calculate(TParagraph& par, TQXTextObj& formula) {
    const std::u16string instruction = InstructionOf(formula);
    try {
      const CellFormulas::Result result = formulas_.ResultOf(par, instruction);
      // Once fields were deleted, each formula is treated as if it counted values.
      const bool countsValues = result.countsValues || deletedFields_;
      // A formula without merged values keeps the result it was saved with, including its exact
      // spelling.
      if (countsValues) {
        constexpr double kPercent = 100;
        // Must be read before Show, which overwrites the text that the first call notes. The saved
        // text also serves as the model for writing the number.
        const std::u16string saved = SavedResult(formula);
        // A share of 0.25 is written from 25 if the template showed a percent sign, and from 0.25
        // if not.
        const bool isShare = result.isShare && saved.ends_with(u'%');
        Show(par, formula, WrittenAs(isShare ? result.value * kPercent : result.value, instruction, saved));
      }
      // Reached only when the formula was worked out; a failed one is not remembered.
      formulas_.Remember(formula, countsValues);
    } catch (const UnreadableValue& error) {
      if (formula.Extra()) Show(par, formula, SavedResult(formula));
      // An unreadable value goes into the document's state instead of the log, and a later one
      // replaces the message.
      document_.state.loadError = u"A formula keeps its result: " + FromUtf8(ReasonOf(error));
    } catch (const Error& error) {
      if (formula.Extra()) Show(par, formula, SavedResult(formula));  // and not that of a letter before
      TellOnce(instruction, ReasonOf(error));
    }
  }

  // A bookmark with merged values has another text in each letter.
  void Refer(TQXTextObj& reference) {
    const std::optional<std::u16string> name = BookmarkShownBy(reference);
    const auto found = name ? bookmarks_.find(*name) : bookmarks_.end();
    if (found == bookmarks_.end()) {
      // Only a REF is sure to mean a bookmark; another unknown name may be a field of any kind, so
      // it is passed over in silence.
      if (name && reference.NameIs(u"REF")) TellOnce(InstructionOf(reference), "Its bookmark is not there");
      return;
    }
    const TQXTextObj& bookmark = *found->second;
    const TextPlace end = reference.GetEndTag();
    // The result can be replaced only when it lies within one paragraph and contains no objects,
    // which new text would destroy.
    const bool holdsWords =
        (!end || end.par == reference.ParentPar()) && !reference.GetContainedObject(kAllTextObjTypes);
    try {
      const TQXTextObj* field = bookmark.GetContainedObject({qxobjTextObject, qxobjCustom});
      // Without merged values or deleted fields the bookmark reads as in the template, and the
      // saved result still fits.
      if (!formulas_.CountsValues(field) && !deletedFields_ &&
          !bookmark.GetContainedObject({qxobjMergeField}))
        return;
      // Caught below, where the saved result is put back if there are only words to replace.
      if (field || !holdsWords) throw Error(kNotWorkedOut);
      const std::u16string saved = SavedResult(reference), text = TextOf(bookmark);
      if (deletedFields_ && SameText(saved, text)) return;  // {REF Party \* Upper}, with no value
      Show(*reference.ParentPar(), reference, text);
    } catch (const Error& error) {
      if (holdsWords && reference.Extra()) Show(*reference.ParentPar(), reference, SavedResult(reference));
      TellOnce(InstructionOf(reference), ReasonOf(error));
    }
  }

  void TellOnce(std::u16string_view instruction, const std::string& reason) {
    // The flag belongs to the document, so its first message silences those of later fields and
    // later runs.
    if (!std::exchange(document_.state.toldOfFormulas, true))
      QXLogException("MergeText", "The field " + ToUtf8(WithResultsOfFields(instruction)) +
                                      " keeps its result: " + reason);
  }

  static void Show(TParagraph& par, TQXTextObj& field, const std::u16string& result) {
    if (IsFieldAroundResult(field)) {
      // The new text looks like the field's mark, and that like the first old letter that shows.
      const int mark = field.ParentPosInPar(), last = mark + field.EmbeddedTextLength();
      // With the mark at 10 and four letters the search covers 11 to 14; if 11 and 12 are hidden,
      // 13 is the model. If all are hidden the last one serves, and with no letters the mark keeps
      // its own look.
      int model = std::min(mark + 1, last);
      while (model < last && par.IsCharStyle(model, {afsHidden})) ++model;
      // Has to come before the new text, since that replaces the letters the look is taken from.
      par.SetCharAttr(mark, par.CharAttr(model));
      field.SetEmbeddedText(result);
    } else {
      field.SetParams(result);
    }
    par.Include(paprMustInit);
  }

  TQXRTFDataCollectionBase& document_;
  CellFormulas formulas_;
  // The first of each name, in small letters.
  std::unordered_map<std::u16string, const TQXTextObj*> bookmarks_;
  bool deletedFields_ = false;  // which held values
};

}  // namespace

// Each call starts with empty bookmarks and results, so nothing carries over from one letter to
// the next except what the document itself notes.
void CalculateLetterFormulas(TQXRTFDataCollectionBase& document, int mergedFields) {
  LetterFormulas(document).Run(mergedFields);
}

// Changes no field; it only reports the first one that would need working out.
void TellOfLetterFormulas(TQXRTFDataCollectionBase& document) {
  LetterFormulas(document).TellOfAll();
}

}  // namespace vexa
