#include "reports/formula/letter_formulas.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/runtime/blanks.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/locale.h"
#include "platform/text/number_texts.h"
#include "platform/text/unicode.h"
#include "reports/formula/engine.h"
#include "reports/formula/shown_text.h"
#include "reports/formula/written_numbers.h"
#include "wordproc/core/basics/exception_log.h"
#include "wordproc/core/basics/field_words.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/tables/cell_text.h"
#include "wordproc/core/tables/saved_widths.h"
#include "wordproc/core/textobjects/field_around_result.h"
#include "wordproc/core/textobjects/nested_fields.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

constexpr std::u16string_view kFigures = u"0123456789";
constexpr size_t kDecimals = 2;  // of amounts
constexpr double kPercent = 100;

bool IsLetterFormula(const TQXTextObj& object) {
  return object.ObjType() == qxobjTextObject && object.Name().starts_with(u'=') && !object.IsFromHost();
}

std::u16string InstructionOf(const TQXTextObj& formula) {
  const std::u16string withFields = InstructionWithFields(formula);
  return withFields.empty() ? formula.Name() + u' ' + formula.StoredSource() : withFields;
}

// How many digits stand behind the decimal separator. Three behind another mark are thousands.
size_t DecimalsOf(std::u16string_view number) {
  constexpr size_t kThousand = 3;
  const size_t mark = number.find_last_of(u".,");
  const size_t behind = mark == number.npos ? 0 : number.size() - mark - 1;
  if (behind == 0 || (number[mark] != HostDecimalSeparator() && behind == kThousand)) return 0;
  if (number[mark] != HostDecimalSeparator())
    throw Error("The number " + ToUtf8(number) + " is not written in the host's language");
  return behind;
}

std::u16string_view NumberWithin(std::u16string_view text, std::u16string_view digits) {
  const size_t first = std::min(text.find_first_of(digits), text.size());
  return text.substr(first, text.find_last_of(digits) + 1 - first);
}

bool IsFieldOfOthers(const TQXTextObj& object) {
  const bool isField = object.ObjType() == qxobjTextObject || IsFieldAroundResult(object);
  return isField && !object.IsEndTag() && !object.IsFromHost();
}

// The bookmark whose text the field shows: {REF Party}, {Party}. Nothing for those that show the number of
// its paragraph or "above", and for fields of other kinds.
std::optional<std::u16string> BookmarkShownBy(const TQXTextObj& field) {
  constexpr std::u16string_view kOtherSwitches[] = {u"\\n", u"\\r", u"\\w", u"\\p"};
  constexpr std::u16string_view kNoBookmarks[] = {u"AUTHOR",   u"COMMENTS", u"DATE", u"FILENAME", u"INDEX",
                                                  u"INFO",     u"KEYWORDS", u"PAGE", u"SECTION",  u"SUBJECT",
                                                  u"TEMPLATE", u"USERNAME", u"TIME", u"TITLE"};
  const std::u16string& source = field.StoredSource();
  if (std::ranges::any_of(kOtherSwitches, [&](auto other) { return source.find(other) != source.npos; }))
    return std::nullopt;
  if (!field.NameIs(u"REF"))
    return std::ranges::any_of(kNoBookmarks, [&](auto name) { return field.NameIs(name); })
               ? std::nullopt
               : std::optional(FoldAscii(field.Name()));
  const TQXWordCommands words(source);
  return words.Count() > 0 ? FoldAscii(words.Line(0)) : u"";
}

// Which does something with the fields in it, or with the records of a merge.
bool IsForOtherFields(const TQXTextObj& object) {
  constexpr std::u16string_view kNames[] = {u"IF", u"SET", u"QUOTE"};
  constexpr std::u16string_view kOfRecords[] = {u"NEXT", u"NEXTIF", u"SKIPIF", u"MERGEREC", u"MERGESEQ"};
  const auto isNamed = [&](std::u16string_view name) { return object.NameIs(name); };
  return object.ObjType() != qxobjMergeField &&
         ((std::ranges::any_of(kNames, isNamed) && !InstructionWithFields(object).empty()) ||
          (IsFieldOfOthers(object) && std::ranges::any_of(kOfRecords, isNamed)));
}

// The result with which the template was saved. It is noted before a letter gets its own.
std::u16string SavedResult(TQXTextObj& field) {
  constexpr std::u16string_view kNote = u"savedresult";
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
  const bool isHidden = value && value->ParentPar()->IsCharStyle(value->ParentPosInPar(), {afsHidden});
  return isHidden ? bookmark.EmbeddedText() : ShownText(bookmark);
}

// Half a cent goes up, also where the nearest binary number is a little less.
double RoundedUp(double value, size_t decimals) {
  constexpr double kNearlyHalf = 1 + 1e-13;
  const double unit = std::pow(10.0, static_cast<double>(decimals));
  return std::round(value * unit * kNearlyHalf) / unit;
}

constexpr std::u16string_view kPlaces = u"0123456789#x";

// Of a written number or a picture; 0 without one.
char16_t ThousandSeparatorOf(std::u16string_view number) {
  constexpr size_t kThousand = 3;
  constexpr std::u16string_view kOthers = u" '\u00A0\u2009\u2019\u202F";
  const auto mark = std::ranges::find_if(
      number, [&](char16_t c) { return c == HostThousandSeparator() || kOthers.find(c) != kOthers.npos; });
  const std::u16string_view behind(mark == number.end() ? mark : mark + 1, number.end());
  return std::min(behind.find_first_not_of(kPlaces), behind.size()) == kThousand ? *mark : u'\0';
}

struct NumberPicture {
  std::u16string text;
  std::u16string signs;  // the same, with a mark for each letter that is no sign
};

// #,##0.00 'excl. VAT';(#,##0.00)
NumberPicture PictureIn(std::u16string_view instruction) {
  NumberPicture picture;
  bool isQuoted = false;
  for (const char16_t c : TQXWordCommands(WithResultsOfFields(instruction)).GetValue(u"#")) {
    if (c == u';' && !isQuoted) break;  // then come those of other signs
    isQuoted ^= c == u'\'';
    if (c == u'\'' || (c == u'-' && !isQuoted)) continue;
    picture.text += c;
    picture.signs += isQuoted ? u'\1' : c;
  }
  return picture;
}

// As the switch \# of the formula wants it, or else as its saved result is.
std::u16string Written(double value, std::u16string_view instruction, const std::u16string& saved) {
  constexpr int kPrecision = 15;
  NumberPicture picture = PictureIn(instruction);
  const bool hasPicture = !picture.text.empty();
  if (!hasPicture) {
    picture.text = saved;
    std::erase(picture.text, u'-');
    picture.signs = picture.text;
  }
  const std::u16string_view number = NumberWithin(picture.signs, kPlaces);
  size_t decimals = DecimalsOf(number);
  if (!hasPicture && decimals == 0 && std::round(value) != value) decimals = kDecimals;
  std::u16string text = FloatToAmountText(RoundedUp(value, decimals), kPrecision, static_cast<int>(decimals));
  if (const char16_t separator = ThousandSeparatorOf(number))
    std::ranges::replace(text, HostThousandSeparator(), separator);
  else
    std::erase(text, HostThousandSeparator());
  if (number.empty()) return text;
  picture.text.replace(static_cast<size_t>(number.data() - picture.signs.data()), number.size(), text);
  return picture.text;
}

// Of one letter, which gets the result of the template. The others may have their own.
class UnreadableValue : public Error {
 public:
  using Error::Error;
};

class LetterFormulas {
 public:
  explicit LetterFormulas(TQXRTFDataCollectionBase& document) : document_(document) {}

  void Run(int mergedFields) {
    int fields = 0;
    document_.LoopAllObj([&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) {
      fields += object->ObjType() == qxobjMergeField && object->IsStartTag();
    });
    deletedFields_ = fields < mergedFields;
    std::vector<TQXTextObj*> others;
    document_.LoopAllObj([&](TQXRTFDataBlock*, TParagraph* par, TQXTextObj* object) {
      if (IsLetterFormula(*object))
        Calculate(*par, *object);
      else if (object->ObjType() == qxobjBookmark && object->IsStartTag())
        bookmarks_.try_emplace(FoldAscii(object->Name()), object);
      else if (IsForOtherFields(*object))
        TellOnce(InstructionOf(*object), kNotWorkedOut);
      else if (IsFieldOfOthers(*object))
        others.push_back(object);
    });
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
  static constexpr const char* kTooMuchWork = "The formulas take too much work";

  void Calculate(TParagraph& par, TQXTextObj& formula) {
    cell_ = par.ParentRow() ? par.Cell() : nullptr;
    countsValues_ = deletedFields_;
    takesShares_ = false;
    const std::u16string instruction = InstructionOf(formula);
    try {
      const std::u16string ours = Translated(WithNumbersOfFields(instruction), 0);
      const EvalLimits limits(evaluator_, {.work = work_, .onlyReads = true});
      const double value = evaluator_.EvaluateAsFloat(ours);
      Spend(limits.Work());
      if (countsValues_) {
        const std::u16string saved = SavedResult(formula);
        const bool isShare = takesShares_ && saved.ends_with(u'%');
        Show(par, formula, Written(isShare ? value * kPercent : value, instruction, saved));
      }
      results_[&formula] = countsValues_;
    } catch (const UnreadableValue& error) {
      if (formula.Extra()) Show(par, formula, SavedResult(formula));
      document_.state.loadError = u"A formula keeps its result: " + FromUtf8(error.what());
    } catch (const Error& error) {
      if (formula.Extra()) Show(par, formula, SavedResult(formula));  // and not that of a letter before
      TellOnce(instruction, error.what());
    }
  }

  // A bookmark with merged values has another text in each letter.
  void Refer(TQXTextObj& reference) {
    const std::optional<std::u16string> name = BookmarkShownBy(reference);
    const auto found = name ? bookmarks_.find(*name) : bookmarks_.end();
    if (found == bookmarks_.end()) {
      if (name && reference.NameIs(u"REF")) TellOnce(InstructionOf(reference), "Its bookmark is not there");
      return;
    }
    const TQXTextObj& bookmark = *found->second;
    constexpr int kPassedAtOnce = 20;  // characters of its paragraph, each time that its end is looked for
    work_ -= reference.ParentPar()->CharCount() / kPassedAtOnce;
    if (work_ <= 0 && !reference.Extra()) return TellOnce(InstructionOf(reference), kTooMuchWork);
    const TextPlace end = reference.GetEndTag();
    const bool holdsWords =
        (!end || end.par == reference.ParentPar()) && !reference.GetContainedObject(kAllTextObjTypes);
    try {
      Spend(1);
      Spend(bookmark.EmbeddedTextLength());
      const TQXTextObj* field = bookmark.GetContainedObject({qxobjTextObject, qxobjCustom});
      const auto result = results_.find(field);
      const bool countsValues = result != results_.end() && result->second;
      if (!countsValues && !deletedFields_ && !bookmark.GetContainedObject({qxobjMergeField})) return;
      if (field || !holdsWords) throw Error(kNotWorkedOut);
      const std::u16string saved = SavedResult(reference), text = TextOf(bookmark);
      if (deletedFields_ && SameText(saved, text)) return;  // {REF Party \* Upper}, with no value
      Show(*reference.ParentPar(), reference, text);
    } catch (const Error& error) {
      if (holdsWords && reference.Extra()) Show(*reference.ParentPar(), reference, SavedResult(reference));
      TellOnce(InstructionOf(reference), error.what());
    }
  }

  void TellOnce(std::u16string_view instruction, const std::string& reason) {
    if (!std::exchange(document_.state.toldOfFormulas, true))
      QXLogException("MergeText", "The field " + ToUtf8(WithResultsOfFields(instruction)) +
                                      " keeps its result: " + reason);
  }

  static void Show(TParagraph& par, TQXTextObj& field, const std::u16string& result) {
    if (IsFieldAroundResult(field)) {
      // The new text looks like the field's mark, and that like the first old letter that shows.
      const int mark = field.ParentPosInPar(), last = mark + field.EmbeddedTextLength();
      int model = std::min(mark + 1, last);
      while (model < last && par.IsCharStyle(model, {afsHidden})) ++model;
      par.SetCharAttr(mark, par.CharAttr(model));
      field.SetEmbeddedText(result);
    } else {
      field.SetParams(result);
    }
    par.Include(paprMustInit);
  }

  void Spend(int64_t work) {
    work_ -= work;
    if (work_ <= 0) throw Error(kTooMuchWork);
  }

  // Without the equals sign and the switches.
  std::u16string WithNumbersOfFields(std::u16string_view instruction) {
    std::u16string text, result;
    int depth = 0;
    for (const InstructionPart& part : PartsOfInstruction(instruction)) {
      Spend(1 + std::ssize(part.text));
      depth += (part.mark == kNestedFieldStart) - (part.mark == kNestedFieldEnd);
      if (depth == 1 && part.mark == 0 && !part.isResult) {
        if (!CanonicalInstruction(part.text).starts_with(u"MERGEFIELD")) throw Error("It holds other fields");
        countsValues_ = true;
      }
      if (depth == 1 && part.isResult) result += part.text;
      if (depth == 0 && part.mark == kNestedFieldEnd)
        text += Literal(FactorIn(std::exchange(result, {})).value_or(0));
      if (depth > 0 || part.mark != 0) continue;
      const size_t end = part.text.find(u'\\');
      text += part.text.substr(0, end);
      if (end != part.text.npos) break;
    }
    return text.substr(text.find(u'=') + 1);
  }

  static std::u16string Literal(double value) {
    constexpr int kMostDecimals = 10, kPrecision = 15;
    return u'(' + FromUtf8(FormatFixed(value, kMostDecimals, kPrecision)) + u')';
  }

  static std::optional<double> NumberIn(std::u16string_view text) {
    try {
      DecimalsOf(NumberWithin(text, kFigures));
    } catch (const Error& error) {
      throw UnreadableValue(error.what());
    }
    return QXRepExtractNumber(text);
  }

  // 19% is 0.19, but in a sum of shares.
  std::optional<double> FactorIn(std::u16string_view text) {
    const std::optional<double> number = NumberIn(text);
    text = TrimRight(text);
    if (!number || !text.ends_with(u'%')) return number;
    text.remove_suffix(1);
    if (NumberIn(text) != number) return number;  // 100.00 + 20%
    takesShares_ = true;
    return *number / kPercent;
  }

  // ---- One of our own formulas

  std::u16string Translated(std::u16string_view text, int depth) {
    constexpr int kDeepest = 50;
    constexpr std::u16string_view kSame = u"+-*/() ";
    if (depth > kDeepest) throw Error("It has too many brackets");
    std::u16string ours;
    for (size_t at = 0, end; at < text.size(); at = end) {
      end = at + 1;
      const char16_t c = text[at];
      if (kSame.find(c) != kSame.npos) {
        ours += c;
      } else if (kFigures.find(c) != kFigures.npos) {
        end = std::min(text.find_first_not_of(std::u16string(kFigures) + u'.' + HostDecimalSeparator(), at),
                       text.size());
        ours += Figure(std::u16string(text.substr(at, end - at)), text.substr(end).starts_with(u'%'));
        end += text.substr(end).starts_with(u'%');
      } else {
        while (end < text.size() && std::u16string_view(u"+-*/() ,;:").find(text[end]) == text.npos) ++end;
        const std::u16string name = ToUpperText(text.substr(at, end - at));
        const bool isSum = name == u"SUM";
        if (!isSum && name != u"PRODUCT") {
          ours += Literal(NumberOf(CellAt(PlaceNamed(name)), false).value_or(0));
          continue;
        }
        const size_t open = std::min(text.find(u'(', end), text.size());
        end = EndOfBrackets(text, open);
        ours += Folded(text.substr(open + 1, end - open - 2), isSum, depth + 1);
      }
    }
    return ours;
  }

  // With the host's decimal separator, or a point.
  static std::u16string Figure(std::u16string number, bool isShare) {
    if (const char16_t separator = HostDecimalSeparator();
        number.find(separator) != number.npos && separator != u'.') {
      std::erase(number, u'.');
      std::ranges::replace(number, separator, u'.');
    }
    return isShare ? u'(' + number + u"/100)" : number;
  }

  static size_t EndOfBrackets(std::u16string_view text, size_t open) {
    int depth = 0;
    for (size_t at = open; at < text.size(); ++at) {
      depth += (text[at] == u'(') - (text[at] == u')');
      if (depth == 0) return at + 1;
    }
    throw Error("A bracket is missing");
  }

  std::u16string Folded(std::u16string_view arguments, bool isSum, int depth) {
    std::u16string ours;
    for (size_t at = 0, end; at <= arguments.size(); at = end + 1) {
      end = at;
      for (int open = 0; end < arguments.size() && (open > 0 || !IsSeparator(arguments[end])); ++end)
        open += (arguments[end] == u'(') - (arguments[end] == u')');
      const std::u16string_view argument = Trim(arguments.substr(at, end - at));
      const std::optional<std::vector<const TParagraph*>> cells = CellsOf(ToUpperText(argument));
      if (!ours.empty()) ours += isSum ? u'+' : u'*';
      ours += cells ? Literal(FoldCells(*cells, isSum)) : u'(' + Translated(argument, depth) + u')';
    }
    return u'(' + ours + u')';
  }
  static bool IsSeparator(char16_t c) { return c == u';' || (c == u',' && HostDecimalSeparator() != u','); }

  double FoldCells(const std::vector<const TParagraph*>& cells, bool isSum) {
    std::optional<double> result;
    for (const TParagraph* cell : cells)
      if (const std::optional<double> number = NumberOf(*cell, isSum))
        result = !result ? *number : isSum ? *result + *number : *result * *number;
    return result.value_or(0);
  }

  // ---- Cells

  // Nothing for what names no group of them.
  std::optional<std::vector<const TParagraph*>> CellsOf(const std::u16string& name) {
    std::vector<const TParagraph*> cells;
    const size_t colon = name.find(u':');
    if (name == u"ABOVE") {
      for (const TParagraph* row = Cell().ParentRow()->PrevPar(); row; row = row->PrevPar())
        if (const TParagraph* cell = CellInColumn(*row)) cells.push_back(cell);
      if (cells.empty()) throw Error("No cell stands above it");
    } else if (name == u"LEFT") {
      for (const TParagraph* cell = Cell().PrevPar(); cell; cell = cell->PrevPar()) cells.push_back(cell);
    } else if (colon != name.npos) {
      const Place first = PlaceNamed(name.substr(0, colon)), last = PlaceNamed(name.substr(colon + 1));
      for (int row = first.row; row <= last.row; ++row)
        for (int column = first.column; column <= last.column; ++column)
          cells.push_back(&CellAt({column, row}));
    } else {
      return std::nullopt;
    }
    return cells;
  }

  // Of another row. A title or label that spans more than the formula's cell stands in no column.
  const TParagraph* CellInColumn(const TParagraph& row) {
    Spend(row.ChildrenCount());
    if (row.ChildrenCount() == Cell().SiblingCount()) return row.Children(Cell().SiblingNr());
    constexpr int kNear = kTwipsPerInch / 20;
    const TParagraph& first = *row.FirstSibling();
    const SavedWidths& widths = widths_.try_emplace(&first, first).first->second;
    const SavedCell own = PlaceOf(widths, Cell());
    for (const SavedCell& cell : widths.CellsOf(row))
      if (std::abs(cell.right - own.right) <= kNear && cell.left >= own.left - kNear) return cell.cell;
    return nullptr;
  }

  static SavedCell PlaceOf(const SavedWidths& widths, const TParagraph& wanted) {
    const std::vector<SavedCell> cells = widths.CellsOf(*wanted.ParentRow());
    auto cell = std::ranges::find(cells, &wanted, &SavedCell::cell);
    if (cell == cells.end()) throw Error("It stands in no column");
    SavedCell place = *cell;
    while (++cell != cells.end() && cell->cell->Has(paprColMerge)) place.right = cell->right;
    return place;
  }

  struct Place {
    int column = 0, row = 0;  // from 0
  };

  // B2, the second cell of the second row.
  static Place PlaceNamed(std::u16string_view name) {
    const char16_t column = name.empty() ? u'\0' : name[0];
    const int row = StrToIntDef(name.substr(std::min<size_t>(1, name.size())), 0);
    if (column < u'A' || column > u'Z' || row < 1) throw Error("Not known: " + ToUtf8(name));
    return {column - u'A', row - 1};
  }

  const TParagraph& CellAt(Place place) {
    Spend(1);
    const TParagraph* row = Cell().ParentRow()->FirstSibling();
    row = place.row < row->SiblingCount() ? row->Sibling(place.row) : nullptr;
    if (!row || place.column >= row->ChildrenCount()) throw Error("It names a cell that is not there");
    return *row->Children(place.column);
  }

  const TParagraph& Cell() const {
    if (!cell_) throw Error("It stands in no table");
    return *cell_;
  }

  std::optional<double> NumberOf(const TParagraph& cell, bool inSum) {
    bool holdsOthers = false;
    for (const TParagraph* par = &cell; par; par = NextTextIn(cell, *par)) {
      Spend(1 + par->CharCount());
      for (int pos = 0; par->HasObjects() && pos < par->CharCount(); ++pos) {
        const TQXTextObj* object = par->GetObjectRef(pos);
        if (!object) continue;
        countsValues_ |= object->ObjType() == qxobjMergeField;
        holdsOthers |= object->ObjType() == qxobjTextObject;
        if (const auto result = results_.find(object); result != results_.end()) {
          countsValues_ |= result->second;
          return inSum ? NumberIn(object->Params()) : FactorIn(object->Params());
        }
      }
      const std::u16string text = ShownText(*par);
      if (Trim(text).empty()) continue;
      if (const std::optional<double> number = inSum ? NumberIn(text) : FactorIn(text)) return number;
    }
    if (holdsOthers) throw Error("A cell holds a field that is not known");
    return std::nullopt;
  }

  TQXRTFDataCollectionBase& document_;
  TQXCustomEvalEngine evaluator_;
  int64_t work_ = TQXCustomEvalEngine::kMostWork;        // left for all of them
  std::unordered_map<const TQXTextObj*, bool> results_;  // of the formulas so far: whether they count values
  // The first of each name, in small letters.
  std::unordered_map<std::u16string, const TQXTextObj*> bookmarks_;
  std::unordered_map<const TParagraph*, SavedWidths> widths_;  // of the tables, by their first rows
  const TParagraph* cell_ = nullptr;                           // of the formula
  bool deletedFields_ = false;                                 // which held values
  bool countsValues_ = false;
  bool takesShares_ = false;
};

}  // namespace

void CalculateLetterFormulas(TQXRTFDataCollectionBase& document, int mergedFields) {
  LetterFormulas(document).Run(mergedFields);
}

void TellOfLetterFormulas(TQXRTFDataCollectionBase& document) {
  LetterFormulas(document).TellOfAll();
}

}  // namespace vexa
