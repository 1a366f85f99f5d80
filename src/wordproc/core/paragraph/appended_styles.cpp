#include "wordproc/core/paragraph/appended_styles.h"

#include "platform/files/debug_output.h"
#include "platform/runtime/reason.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {

// Not while undo records: its step holds the style numbers from the file, which would change here.
AppendedStyles::AppendedStyles(TQXRTFDataCollectionBase& document) : document_(document) {
  if (document.DocumentBit() == 0 || document.Cursor()->RecordsUndo()) return;
  aside_.SetRTFProps(document.RTFProps());
  separates_ = aside_.DocumentBit() != 0;
  if (!separates_) return;
  paragraphsBefore_ = document.Body()->TopLevel().Count();
  lastBlockBefore_ = document.Blocks().back()->ID();
  document.RTFProps()->ParStyles().HandOver(document.DocumentBit(), aside_.DocumentBit());
  document.RTFProps()->NumberStyles().PassOn(document.DocumentBit(), aside_.DocumentBit());
}

AppendedStyles::~AppendedStyles() {
  if (!separates_) return;
  TQXRTFStyleCollection& styles = document_.RTFProps()->ParStyles();
  TQXRTFNumberStyleCollection& lists = document_.RTFProps()->NumberStyles();
  try {
    JoiningLists joined;
    const Restored joining(aside_.state.joiningLists, &joined);
    // The first new paragraph may have taken the place of an empty last one.
    TParagraph* first = document_.Body()->LastPar();
    for (int left = document_.Body()->TopLevel().Count() - paragraphsBefore_; left > 0 && first->PrevPar();
         --left)
      first = first->PrevPar();
    Settle(first);
    for (const auto& block : document_.Blocks())
      if (block->ID() > lastBlockBefore_) Settle(block->_FirstPar());
  } catch (const std::exception& error) {
    DebugOutput(std::string_view(ReasonOf(error)));
  }
  styles.HandOver(aside_.DocumentBit(), document_.DocumentBit());
  lists.PassOn(aside_.DocumentBit(), document_.DocumentBit());
}

void AppendedStyles::Settle(TParagraph* first) {
  TQXRTFStyleCollection& styles = document_.RTFProps()->ParStyles();
  for (TParagraph* par = first; par; par = par->Next()) {
    for (int slot = 1; slot <= par->ObjectSlotCount(); ++slot) {
      TQXTextObj* object = par->GetQXTextObj(slot);
      if (!object || object->StyleName().empty()) continue;
      const TQXRTFStyleElement* style = styles.FindFor(document_.DocumentBit(), object->StyleName());
      if (!style) style = styles.FindFor(aside_.DocumentBit(), object->StyleName());
      if (!style) continue;
      const int own = styles.ForCopy(style->ID(), aside_.DocumentBit(), aside_.state.joiningLists);
      if (own != style->ID()) object->SetStyleName(styles.GetStyleName(own));
    }
    paragraph_tools::TakeStylesFor(*par, aside_);
    par->MarkStale();
  }
}

}  // namespace vexa
