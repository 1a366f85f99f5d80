// Where a reader puts its paragraphs.
#include "wordproc/core/io/reader.h"

#include <algorithm>
#include <utility>

#include "platform/runtime/limits.h"
#include "platform/text/unicode.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/io/tag_parser.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

std::optional<TQXPagePropertyRange> RangeOfName(std::u16string_view name) {
  if (name.empty()) return qxraOnAllPages;
  for (size_t i = 0; i < std::size(kBlockRangeNames); ++i)
    if (SameText(kBlockRangeNames[i], name)) return static_cast<TQXPagePropertyRange>(i);
  return std::nullopt;
}

int LevelsBelow(const TParagraph& par) {
  int deepest = par.Depth();
  for (const TParagraph* inner = &par; inner; inner = inner->NextWithin(&par))
    deepest = std::max(deepest, inner->Depth());
  return deepest - par.Depth();
}

}  // namespace

TQXCustomTextReader::TQXCustomTextReader(TQXRTFDataCollectionBase& document)
    : TQuorileReaderWriter(document) {}

TQXCustomTextReader::~TQXCustomTextReader() = default;

void TQXCustomTextReader::SetOptions(std::u16string_view format) {
  const QXOptionWords words(format);
  opt.waitForFragment = words.Has(u"-waitforfragment,");
  opt.ignoreUnknownFonts = words.Has(u"-ignoreunkownfonts,");  // hosts spell it so
  opt.dontOverwriteStyles = words.Has(u"-dontoverwritestyles,");
  TQuorileReaderWriter::SetOptions(format);
}

void TQXCustomTextReader::SetLoadOptions(TLoadOptions options) {
  loadOptions_ = options;
  loadOptionsSet_ = true;
}

void TQXCustomTextReader::SetLoadHTMLOptions(TLoadHTMLOptions options) {
  loadHtmlOptions_ = options;
  loadHtmlOptionsSet_ = true;
}

void TQXCustomTextReader::OfferLoadOptions(TLoadOptions options, TLoadHTMLOptions htmlOptions) {
  if (!loadOptionsSet_) loadOptions_ = options;
  if (!loadHtmlOptionsSet_) loadHtmlOptions_ = htmlOptions;
}

bool TQXCustomTextReader::ReadsPageFormats() const {
  return !opt.noPageInfo && !load.bodyOnly && !loadOptions_.Has(loIgnorePageSize);
}

TQXRTFDataBlock* TQXCustomTextReader::Parse(TStream& stream) {
  nextParNeedsPageBreak_ = readingError_ = false;
  Problems().Clear();
  SetDestination(nullptr);
  firstLoadedFirstPar_ = nullptr;
  SetInputStream(stream);
  return rtfData_ = RTFDataCollection().Append(qxIsLoadedBody, qxraIgnored);
}

bool TQXCustomTextReader::SetDestination(TQXRTFDataBlock* block) {
  workRTFData_ = block;
  currentParagraph_ = nullptr;
  parLevel_ = levelsTooDeep_ = 0;
  return block != nullptr;
}

bool TQXCustomTextReader::SelectDestination(TQXPagePropertyKind kind, TQXPagePropertyRange range,
                                            std::u16string_view name) {
  if (kind == qxIsBody) return SetDestination(rtfData_);
  if (load.bodyOnly) return SetDestination(nullptr);
  TQXRTFDataBlock* namesake = RTFDataCollection().Find(kind, range, name);
  if (namesake && rtfData_ && namesake->ID() > rtfData_->ID()) {
    // This reading made it.
    if (firstLoadedFirstPar_ && firstLoadedFirstPar_->RTFData() == namesake) firstLoadedFirstPar_ = nullptr;
    namesake->Clear(true);
    return SetDestination(namesake);
  }
  if (namesake) {
    replacedBlocks_.push_back({namesake->ID(), kind});
    namesake->SetKind(qxIsDeleted);
  }
  return SetDestination(RTFDataCollection().Append(kind, range, name));
}

void TQXCustomTextReader::SettleReplacedBlocks(bool loaded) {
  for (const ReplacedBlock& replaced : std::exchange(replacedBlocks_, {})) {
    TQXRTFDataBlock* block = RTFDataCollection().FindItemID(replaced.id);
    if (block && loaded)
      RTFDataCollection().DeleteRTFData(block);
    else if (block)
      block->SetKind(replaced.kind);
  }
}

bool TQXCustomTextReader::SelectDestinationFromTag(const TQXCustomHTMLTag& tag, TQXPagePropertyKind kind,
                                                   bool alwaysAppend, std::u16string& name) {
  std::optional<TQXPagePropertyRange> known = qxraNamed;
  if (name.empty()) {
    known = RangeOfName(tag.ParamString(u"range"));
    name = tag.NormalizedParamString(u"name");
  }
  const TQXPagePropertyRange range = known.value_or(qxraIgnored);
  const int sectionID = load.currentSectionProps ? std::max(load.currentSectionProps->SectionID(), 0) : 0;
  if ((sectionID > 0 || alwaysAppend) && !load.bodyOnly)
    SetDestination(RTFDataCollection().Append(kind, range, name, sectionID));
  else
    SelectDestination(kind, range, name);
  if (workRTFData_ && tag.ParamValue(u"readonly", 0) != 0) workRTFData_->SetReadonly(true);
  return known.has_value();
}

void TQXCustomTextReader::ParagraphStarted(TParagraph& par) {
  currentParagraph_ = &par;
  if (std::exchange(nextParNeedsPageBreak_, false)) par.Include(paprNewPage);
  lastWasHyphen_ = false;
  skippedChar_ = 0;
  partialChar_.clear();
  if (firstLoadedFirstPar_) return;
  firstLoadedFirstPar_ = &par;
  FirstParagraphCreated(par);
}

TParagraph* TQXCustomTextReader::NewParagraph() {
  if (!workRTFData_) return nullptr;
  ParagraphPtr made = TParagraph::Create(&RTFProps(), workRTFData_);
  TParagraph* par;
  if (TParagraph* last = currentParagraph_) {
    last->Pack();
    last->Optimize();
    if (last->ParagraphType() != qxIsTable && last->HasChildren() &&
        last->ChildPar()->ParagraphType() == qxIsTableRow)
      needTableRepair_ = true;
    par = last->SetNextPar(std::move(made));
  } else {
    par = workRTFData_->TopLevel().Append(std::move(made));
  }
  par->SetLoadedCharAttr(Attr().CharAttr());
  if (const TParagraph* atCursor =
          opt.inheritParAttr ? RTFDataCollection().Cursor()->ActiveParagraph() : nullptr)
    par->Assign(atCursor);
  ParagraphStarted(*par);
  return par;
}

TParagraph* TQXCustomTextReader::NewChildParagraph() {
  if (!workRTFData_) return nullptr;
  ParagraphPtr made = TParagraph::Create(&RTFProps(), workRTFData_);
  TParagraph* par;
  if (TParagraph* parent = currentParagraph_) {
    if (!parent->HasChildren() && !parent->TemplatePar()) parent->Optimize();  // text may follow each child
    ++parLevel_;
    const bool tooDeep = parent->Depth() >= kMaxNesting;
    levelsTooDeep_ += tooDeep;
    par = tooDeep ? parent->SetNextPar(std::move(made)) : parent->AppendChildren(std::move(made));
  } else {
    par = workRTFData_->TopLevel().Append(std::move(made));
  }
  ParagraphStarted(*par);
  return par;
}

TParagraph* TQXCustomTextReader::NewTemplateParagraph() {
  if (!workRTFData_ || !currentParagraph_ || currentParagraph_->Depth() >= kMaxNesting) return nullptr;
  ParagraphPtr made = TParagraph::Create(&RTFProps(), workRTFData_);
  TParagraph* first = currentParagraph_->TemplatePar();
  return currentParagraph_ = first ? first->LastSibling()->SetNextPar(std::move(made))
                                   : currentParagraph_->SetTemplatePar(std::move(made));
}

bool TQXCustomTextReader::ParentParagraphLevel() {
  if (!currentParagraph_ || !currentParagraph_->ParentPar()) return false;
  if (levelsTooDeep_ > 0)
    --levelsTooDeep_;
  else
    currentParagraph_ = currentParagraph_->ParentPar();
  --parLevel_;
  return true;
}

TParagraph* TQXCustomTextReader::CurrentParagraph() {
  return currentParagraph_ ? currentParagraph_ : NewParagraph();
}

void TQXCustomTextReader::BuildReportGroupTree() {
  std::vector<TParagraph*> open;
  int openWithoutRoom = 0;  // groups at the last level, all within those
  for (TParagraph *par = firstLoadedFirstPar_, *next; par; par = next) {
    next = par->NextPar();
    const bool mark = par->ParagraphType() == qxIsReportGroup;
    const bool starts = mark && par->Has(paprIsMergeCommandStart);
    if (mark && !starts && par->Has(paprIsMergeCommandEnd)) {
      if (par == firstLoadedFirstPar_) firstLoadedFirstPar_ = next;
      if (currentParagraph_ == par || par->Contains(currentParagraph_)) currentParagraph_ = nullptr;
      par->UnlinkParagraph();
      if (openWithoutRoom > 0)
        --openWithoutRoom;
      else if (!open.empty())
        open.pop_back();
      continue;
    }
    if (starts && next && par->HasChildren()) throw Error("Group contains sub paragraph");
    // What would lie too deep goes into the innermost group that has room.
    if (!open.empty()) {
      const int levels = 1 + LevelsBelow(*par);
      const auto room = std::find_if(open.rbegin(), open.rend(), [levels](const TParagraph* group) {
        return group->Depth() + levels <= kMaxNesting;
      });
      if (room != open.rend()) (*room)->AppendChildren(par->UnlinkParagraph());
    }
    if (starts && par->Depth() >= kMaxNesting)
      ++openWithoutRoom;
    else if (starts)
      open.push_back(par);
  }
}

}  // namespace vexa
