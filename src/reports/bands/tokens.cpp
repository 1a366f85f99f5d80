#include "reports/bands/tokens.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "platform/runtime/blanks.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "reports/bands/marker_anchors.h"
#include "wordproc/core/basics/exception_log.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/field_marks.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/place_edits.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/objects/band.h"

namespace vexa {
namespace {

// What may follow "HEADER" and "FOOTER", in the order of TQXMergeShowOptions.
constexpr std::u16string_view kPageSuffixes[] = {u"", u"O", u"E", u"F", u"NF", u"ONF", u"_OFF"};

template <class Flag>
struct OptionWord {
  std::u16string_view word;
  Flag flag;
  bool on;
};
constexpr OptionWord<TQXOneMergeOption> kDataWords[] = {
    {u"-stretch", qxpStretchable, false},    {u"+keep", qxpKeepControl, true},
    {u"+ff", qxpNewPageAfter, true},         {u"+ff/", qxpNewPageBefore, true},
    {u"+table", qxpDontContinueTable, true},
};
constexpr OptionWord<TQXOneMergeCondition> kHeaderWords[] = {
    {u"+afterstretch", qxmStretchedData, true}, {u"+between", qxmBetweenData, true},
    {u"-start", qxmOutsideData, false},         {u"-end", qxmOutsideData, false},
    {u"+ifselected", qxmUseIfSelected, true},
};

template <class Words, class Flags>
void ApplyTokenText(const TokenText& text, const Words& known, Flags& flags, TQXBand& band) {
  band.name = text.name;
  band.alias = text.display;
  band.bandOptions.clear();
  for (const std::u16string& word : text.options) {
    const auto found =
        std::ranges::find_if(known, [&](const auto& option) { return SameText(option.word, word); });
    if (found == std::end(known))
      band.bandOptions.push_back(word);
    else
      flags.Put(found->flag, found->on);
  }
}

struct FoundToken {
  enum Kind { Field, Band, Group } kind;
  int start, textStart, textEnd, end;
  bool closes;  // an end marker
};

class TokenConverter {
 public:
  TokenConverter(TQXRTFDataBlock& block, TokenOptions options, const TokenSyntax& syntax)
      : block_(block), options_(options), syntax_(syntax) {}

  TokenErrors Run() {
    if (options_.Has(kConvertFields))
      for (TParagraph* par = block_._FirstPar(); par; par = par->Next()) ConvertFields(*par);
    if (options_.HasAny({kCheckGroups, kConvertBands, kConvertGroups})) CheckGroups();
    if (errors_.HasAny({kGroupNotClosed, kWrongGroupEnd, kTooManyGroupsAround})) return errors_;
    if (options_.Has(kConvertBands)) ForEachMarker(FoundToken::Band, &TokenConverter::ConvertBand);
    if (options_.Has(kConvertGroups)) ForEachMarker(FoundToken::Group, &TokenConverter::ConvertGroup);
    for (TParagraph* line : anchored_) JoinToNextText(*line);
    return errors_;
  }

 private:
  // Returns the paragraph with which the walk goes on.
  using MarkerStep = TParagraph* (TokenConverter::*)(TParagraph& par, const TokenText& text, bool closes);

  void Fail(TParagraph& par, TokenError error) {
    errors_.Add(error);
    par.Include(error == kTokenNotClosed ? qxstParWarning : qxstParError);
  }

  // Quotation marks that look like a start token stand before a blank, a quote or the end of a sentence.
  static bool StartsTokenText(std::u16string_view text) {
    if (text.empty() || IsBlank(text[0]) || text[0] == u'"' || text[0] == u'\'') return false;
    return !(text.starts_with(u". ") || text.starts_with(u"! ") || text.starts_with(u"? "));
  }

  std::optional<FoundToken> FindToken(TParagraph& par, size_t from) {
    const std::u16string_view text = par.CharItem();
    for (size_t start = from; (start = text.find(syntax_.start, start)) != text.npos; ++start) {
      size_t inside = start + syntax_.start.size();
      const char16_t mark = par.CharItem(static_cast<int>(inside));
      const auto kind = mark == 0               ? FoundToken::Field
                        : mark == syntax_.band  ? FoundToken::Band
                        : mark == syntax_.group ? FoundToken::Group
                                                : FoundToken::Field;
      if (kind != FoundToken::Field) ++inside;
      if (!StartsTokenText(text.substr(inside))) continue;
      const size_t end = text.find(syntax_.end, inside);
      if (end == text.npos) {
        Fail(par, kTokenNotClosed);
        break;
      }
      if (kind != FoundToken::Field && !Trim(text.substr(0, start)).empty()) {
        Fail(par, kMarkerBehindText);
        break;
      }
      const bool closes = kind != FoundToken::Field && inside < end && text[inside] == u'/';
      if (closes) ++inside;
      const size_t textEnd = end > inside && text[end - 1] == u'/' ? end - 1 : end;
      return FoundToken{kind, int(start), int(inside), int(textEnd), int(end + syntax_.end.size()), closes};
    }
    return std::nullopt;
  }

  // Word processors turn quotes into typographic ones as they are typed, and leave a bookmark at the last
  // change.
  static TokenText TextOf(const TParagraph& par, const FoundToken& token) {
    std::u16string text = par.GetSubText(token.textStart, token.textEnd - token.textStart, true);
    for (char16_t& c : text)
      if (std::u16string_view(u"\u201C\u201D\u201E").find(c) != std::u16string::npos) c = u'"';
    TokenText parts = QXParseTokenText(token.kind != FoundToken::Field, text);
    if (token.kind == FoundToken::Field) TellOfEarlyEnd(text, parts.name);
    return parts;
  }

  // The host is asked for "Order" where a template has "Order-No".
  static void TellOfEarlyEnd(std::u16string_view text, std::u16string_view name) {
    constexpr std::u16string_view kSwitches[] = {u"spc", u"tab", u"nl", u"cr", u"ff"};
    if (name.empty() || !text.starts_with(name)) return;
    const std::u16string_view rest = text.substr(name.size()), word = rest.substr(rest.empty() ? 0 : 1);
    if (rest.find_first_of(u"+-/") != 0 || word.empty() || word[0] < u'0' ||
        std::ranges::any_of(kSwitches, [&](auto known) { return StartsWithText(word, known); }))
      return;
    QXLogException("ConvertTokens", "The name of a field ends before + - / ? @ and \\: " + ToUtf8(text));
  }

  void CheckConditions(TParagraph& par, const TokenText& text) {
    if (text.errors.Has(kBadCondition)) Fail(par, kWrongCondition);
  }

  void ConvertFields(TParagraph& par) {
    FieldMarks marks(par);
    std::optional<FoundToken> token = FindToken(par, 0);
    for (; token && token->kind == FoundToken::Field; token = FindToken(par, token->end)) {
      const TokenText text = TextOf(par, *token);
      CheckConditions(par, text);
      const uint32_t look = CharAttrIndex(par.CharAttr(token->textStart));
      TQXTextObj& opening = marks.Put(token->start, qxobjMergeField, ObjectHalf::Opening, look);
      TQXTextObj& closing = marks.Put(token->textEnd, qxobjMergeField, ObjectHalf::Closing, look);
      marks.Remove(token->start + 1, token->textStart);
      marks.Remove(token->textEnd + 1, token->end);
      closing.SetTag(opening.NewTag());
      opening.SetName(text.name);
      opening.SetParams(text.display);
      opening.SetSource(text.formula);
      for (const std::u16string& word : text.options) opening.MakeExtra()->Add(word);
    }
    if (token && !IsReportBand(&par) && options_.HasAny({kConvertBands, kConvertGroups}))
      CheckPlace(par, *token);
  }

  void CheckPlace(TParagraph& par, const FoundToken& marker) {
    if (par.ParentRow()) return Fail(par, kMarkerInTable);
    for (int pos = marker.end; pos < par.CharCount(); ++pos)
      if (!par.GetObjectRef(pos) && !IsBlank(par.CharItem(pos)))
        return QXLogException("ConvertTokens", "Not printed, since it stands beside a marker: " +
                                                   ToUtf8(Trim(par.CharItem().substr(marker.end))));
  }

  // A paragraph that is a band or a group already keeps its token as its text, and is not read again.
  void ForEachMarker(FoundToken::Kind kind, MarkerStep step) {
    for (TParagraph* par = block_._FirstPar(); par;) {
      std::optional<FoundToken> token = IsReportBand(par) ? std::nullopt : FindToken(*par, 0);
      while (token && token->kind == FoundToken::Field) token = FindToken(*par, token->end);
      if (token && token->kind == kind)
        par = (this->*step)(*par, TextOf(*par, *token), token->closes);
      else
        par = par->IsTable() ? par->NextAfter() : par->Next();
    }
  }

  void CheckGroups() {
    ForEachMarker(FoundToken::Group, &TokenConverter::CheckGroup);
    for (const auto& [par, name] : openGroups_) Fail(*par, kGroupNotClosed);
  }

  void CloseOpenGroup(const TParagraph& end) {
    groupEnds_[openGroups_.back().first] = &end;
    openGroups_.pop_back();
  }

  TParagraph* CheckGroup(TParagraph& par, const TokenText& text, bool closes) {
    constexpr size_t kMostGroupsAround = 100;
    if (!closes && openGroups_.size() == kMostGroupsAround) Fail(par, kTooManyGroupsAround);
    if (!closes)
      openGroups_.emplace_back(&par, text.name);
    else if (!openGroups_.empty() && SameText(openGroups_.back().second, text.name))
      CloseOpenGroup(par);
    else
      Fail(par, kWrongGroupEnd);
    return par.Next();
  }

  TParagraph* ConvertBand(TParagraph& par, const TokenText& text, bool closes) {
    CheckConditions(par, text);
    if (closes && options_.Has(kBandEndIsDataBand)) {
      par.SetParagraphType(qxIsReportDataBand);
    } else if (closes) {
      Fail(par, kBandEndMarker);
    } else if (SameText(text.name, u"DATA") || SameText(text.name, u"TEXT")) {
      TQXBand& band = MakeBand(par, qxIsReportDataBand, qxmShowAll, text);
      band.options = {qxpStretchable};
      ApplyTokenText(text, kDataWords, band.options, band);
    } else if (!ConvertHeaderOrFooter(par, text, u"HEADER", qxIsReportHeaderBand) &&
               !ConvertHeaderOrFooter(par, text, u"FOOTER", qxIsReportFooterBand)) {
      Fail(par, kUnknownBand);
    }
    return par.Next();
  }

  // What is anchored at a marker that is not printed in its place gets a line behind it.
  void KeepAnchored(TParagraph& marker, TParagraph& place) {
    if (!HasAnchored(marker)) return;
    anchored_.push_back(place.SetNextPar(TParagraph::Create(marker.RTFData())));
    MoveAnchored(marker, *anchored_.back());
  }

  static void JoinToNextText(TParagraph& line) {
    TParagraph* next = line.NextPar();
    if (!next || !(IsTextParagraph(*next) || next->IsTable()) || AsksForNewPage(HolderOfBreaks(*next)))
      return;
    MoveAnchored(line, *next);
    line.DeleteParagraph();
  }

  bool ConvertHeaderOrFooter(TParagraph& par, const TokenText& text, std::u16string_view stem,
                             TQXParagraphType type) {
    if (!StartsWithText(text.name, stem)) return false;
    const auto suffix = std::ranges::find(kPageSuffixes, UpperAscii(text.name.substr(stem.size())));
    if (suffix == std::end(kPageSuffixes)) return false;
    KeepAnchored(par, par);
    TQXBand& band = MakeBand(par, type, static_cast<TQXMergeShowOptions>(suffix - kPageSuffixes), text);
    band.cond = {qxmOutsideData};
    ApplyTokenText(text, kHeaderWords, band.cond, band);
    return true;
  }

  static TQXBand& MakeBand(TParagraph& par, TQXParagraphType type, TQXMergeShowOptions pages,
                           const TokenText& text) {
    par.SetParagraphType(type);
    par.MarkStale();
    TQXBand& band = *GetBandObj(&par);
    band.showOnPage = pages;
    band.prepareCode.formula = text.formula;
    return band;
  }

  TParagraph* ConvertGroup(TParagraph& par, const TokenText& text, bool closes) {
    if (closes) return CloseGroup(par, text);
    CheckConditions(par, text);
    par.SetParagraphType(qxIsReportGroup);
    par.MarkStale();
    TakeContents(par);
    TQXBand& band = *GetBandObj(&par);
    ApplyTokenText(text, kDataWords, band.options, band);
    band.startCode.formula = text.formula;
    return par.Next();
  }

  // Up to the marker of its end. With all that follows, many groups would move it again and again.
  void TakeContents(TParagraph& group) {
    const auto end = groupEnds_.find(&group);
    if (end == groupEnds_.end() || end->second->ParentPar() != group.ParentPar()) {
      if (group.NextPar()) group.AppendChildren(group.NextPar()->UnlinkParagraphList());
      return;
    }
    const paragraph_tools::UndoPause pause(group);
    for (bool more = true; more && group.NextPar();) {
      more = group.NextPar() != end->second;
      group.AppendChildren(group.NextPar()->UnlinkParagraph());
    }
  }

  // A page break before the end marker ends each record, and with a section or columns that begin there
  // begins what stands behind the group.
  static void HandOnBreaks(TParagraph& marker, TParagraph& group, TQXBand& band) {
    if (marker.Has(paprNewPage)) band.options.Add(qxpNewPageAfter);
    if (!marker.Has(paprNewSection))
      marker.Exclude(paprNewPage);
    else if (marker.Has(paprNewPage))
      band.SetProp(TQXBand::kRunsAreSections, u"1");
    TParagraph* next = group.NextPar();
    if (!next) return;
    if (next->AHasAttrib(attr::COLUMNS)) marker.ADel(attr::COLUMNS);
    TParagraph& start = HolderOfBreaks(*next);
    if (marker.Has(paprNewSection) && marker.Has(paprPagenrRestart) && !start.Has(paprNewSection))
      start.Include(paprPagenrRestart);
    MoveBreaks(marker, start);
  }

  TParagraph* CloseGroup(TParagraph& marker, const TokenText& text) {
    TParagraph* group = marker.ParentGroup();
    if (!group) {
      Fail(marker, kWrongGroupEnd);
      return marker.Next();
    }
    TQXBand& band = *GetBandObj(group);
    band.name = text.name;
    if (!text.display.empty()) band.alias = text.display;
    band.finishCode.formula = text.formula;
    if (marker.NextPar()) group->SetNextPar(marker.NextPar()->UnlinkParagraphList());
    HandOnBreaks(marker, *group, band);
    KeepAnchored(marker, *group);
    marker.DeleteParagraph();
    return group->NextAfter();
  }

  TQXRTFDataBlock& block_;
  TokenOptions options_;
  const TokenSyntax& syntax_;
  TokenErrors errors_;
  std::vector<std::pair<TParagraph*, std::u16string>> openGroups_;
  std::unordered_map<const TParagraph*, const TParagraph*> groupEnds_;
  std::vector<TParagraph*> anchored_;  // lines of their own
};

}  // namespace

std::u16string TokenComplaints(TokenErrors errors) {
  constexpr std::u16string_view kComplaints[] = {u"Group was not closed.",
                                                 u"Group end does not match start.",
                                                 u"Header and Footer cannot be nested.",
                                                 u"Band must be first nun space character.",
                                                 u"Unknown Band Name.",
                                                 u"Token was not closed.",
                                                 u"Condition is not understood.",
                                                 u"Bands and groups cannot stand in a table.",
                                                 u"Too many groups stand inside each other."};
  std::u16string lines;
  for (size_t error = 0; error < std::size(kComplaints); ++error)
    if (errors.Has(static_cast<TokenError>(error)))
      lines.append(lines.empty() ? u"" : u"\n").append(kComplaints[error]);
  return lines;
}

TokenErrors ConvertTokens(TQXRTFDataCollectionBase& document, TokenOptions options, TQXRTFDataBlock* block,
                          const TokenSyntax& syntax) {
  if (!block) block = document.Body();
  for (TParagraph* par = options.Has(kClearTokenMarks) ? block->_FirstPar() : nullptr; par; par = par->Next())
    par->SetState(par->State() - TQXTextStyleStates{qxstParError, qxstParWarning});
  if (syntax.start.empty() || syntax.end.empty()) return {};
  return TokenConverter(*block, options, syntax).Run();
}

}  // namespace vexa
