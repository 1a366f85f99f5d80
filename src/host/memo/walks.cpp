// The walks that raise an event for each element. Each notes its elements first and looks every one up again
// when its turn comes, so a handler may change anything, and may start another walk.
#include "host/editor/host_document.h"
#include "host/link/log.h"
#include "host/memo/memo_interfaces.h"
#include "platform/runtime/restored.h"
#include "platform/text/unicode.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/textobjects/field_around_result.h"

namespace vexa {

namespace {

// Returns whether the walk goes on. A failure of the host ends it.
template <class Raise>
bool RaiseInWalk(Raise raise) {
  bool goOn = false;
  Logged(u"", [&] {
    bool abort = false;
    raise(abort);
    goOn = !abort;
  });
  return goOn;
}

}  // namespace

int TQXMemo::WalkParagraphs(const std::vector<WalkStep>& steps, int param) {
  const Restored locked(editor_.keyInLock, true);
  int count = 0;
  for (const WalkStep& step : steps) {
    const HostEvents host = Link().ParentEvents();
    if (!host) break;
    TParagraph* par = ParagraphOfReference(step.paragraph, &Doc());
    if (!par) continue;
    ++count;
    const EventBinding bound = objects_.Bind(*par);
    const int length = step.length < 0 ? par->CharCount() : step.length;
    if (!RaiseInWalk([&](bool& abort) {
          host.EnumParOrStyle(!IsTextParagraph(*par), step.start, length, bound.object, bound.attributes,
                              param, abort);
        }))
      break;
  }
  return count;
}

Status TQXMemo::EnumParagraphs(WordBool onlyDisplayedText, int32_t param) {
  return ReadLaidOut([&] {
    std::vector<WalkStep> steps;
    for (TParagraph* par = onlyDisplayedText ? editor_.FirstPar() : Doc().FirstPar(); par;
         par = onlyDisplayedText ? par->Next() : par->GlobalNext())
      steps.push_back({ReferenceOf(par)});
    WalkParagraphs(steps, param);
  });
}

Status TQXMemo::EnumParSiblings(WordBool fromFirst, int32_t param) {
  return ReadLaidOut([&] {
    TParagraph* par = editor_.ActiveParagraph();
    if (par && fromFirst)
      par = par->ParentPar() && par->ParentPar()->Has(paprIsTable) ? par->ParentPar() : par->FirstSibling();
    std::vector<WalkStep> steps;
    for (; par; par = par->Has(paprIsTable) ? par->ChildPar() : par->NextPar())
      steps.push_back({ReferenceOf(par)});
    WalkParagraphs(steps, param);
  });
}

Status TQXMemo::EnumSelParagraphs(int32_t, WordBool textOnly, int32_t param, int32_t* count) {
  return ReadLaidOut(count, [&] {
    std::vector<WalkStep> steps;
    SelectionVisitor visitor;
    if (!textOnly) visitor.options = {qxReportParentTables, qxReportParentRows};
    visitor.paragraph = [&](TParagraph& par, bool, int from, int to, bool&) {
      if (textOnly && par.IsTable()) return;
      steps.push_back({ReferenceOf(&par), from, std::max(std::min(to, par.CharCount()) - from, 0)});
    };
    editor_.TextCursor()->CallForSelectedText(visitor);
    return WalkParagraphs(steps, param);
  });
}

Status TQXMemo::EnumParStyles(int32_t param) {
  return Read([&] {
    const TQXRTFStyleCollection& sheet = editor_.RTFProps()->ParStyles();
    std::vector<Watched<TQXTextStyle>> styles;
    for (int i = sheet.Count() - 1; i >= 0; --i)
      if (!sheet.IsOfOthers(*sheet.Items(i), Doc().DocumentBit()))
        styles.emplace_back(&sheet.Items(i)->TextStyle());
    for (const Watched<TQXTextStyle>& style : styles) {
      if (!style.Get()) continue;
      const EventBinding bound = objects_.BindStyle(*style.Get());
      if (!RaiseInWalk([&](bool& abort) {
            Link().ParentEvents().EnumParOrStyle(true, 0, 0, bound.object, bound.attributes, param, abort);
          }))
        break;
    }
  });
}

Status TQXMemo::EnumDataBlocks(int32_t param) {
  return Read([&] {
    std::vector<int> ids;
    for (int i = Doc().Count() - 1; i >= 0; --i) ids.push_back(Doc().Items(i)->ID());
    for (const int id : ids) {
      auto* block = dynamic_cast<TQXComRTFDataBlock*>(Doc().FindItemID(id));
      if (!block || block->Kind() == qxIsLoadedBody || block->Kind() == qxIsDeleted) continue;
      if (!RaiseInWalk([&](bool&) { Link().ParentEvents().EnumDataBlocks(block->HostInterface(), param); }))
        break;
    }
  });
}

Status TQXMemo::EnumTextObj(int32_t type, WordBool onlyActiveText, WideArgument namePrefix, int32_t param,
                            int32_t* count) {
  return Read(count, [&] {
    std::vector<int32_t> references;
    Doc().LoopAllObj(
        [&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) {
          if (KindForHosts(*object) == type && !object->Has(qxobjIsClosing) &&
              StartsWithText(object->Name(), WideView(namePrefix)))
            references.push_back(ReferenceOf(object));
        },
        onlyActiveText ? editor_.ActiveText() : nullptr);
    int raised = 0;
    for (const int32_t reference : references) {
      const HostEvents host = Link().ParentEvents();
      if (!host) break;
      TQXTextObj* object = TextObjectOfReference(reference, &Doc());
      if (!object) continue;
      ++raised;
      const EventBinding bound = objects_.Bind(*object);
      if (!RaiseInWalk([&](bool& abort) {
            host.EnumTextObj(type, object->Name(), object->Source(), bound.object, param, abort);
          }))
        break;
    }
    return raised;
  });
}

}  // namespace vexa
