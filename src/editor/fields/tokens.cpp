// Names between two marks, as in "Dear <<name>>", become fields.
#include "editor/editor.h"
#include "editor/objects/editor_change.h"
#include "platform/text/unicode.h"
#include "wordproc/core/paragraph/field_marks.h"

namespace vexa {

namespace {

class TokenReplacer {
 public:
  TokenReplacer(std::u16string_view opening, std::u16string_view closing, std::u16string_view preText,
                TQXReplaceTokensMode mode)
      : opening_(ToLowerText(opening)), closing_(ToLowerText(closing)), preText_(preText), mode_(mode) {}

  int ReplaceIn(TQXRTFDataBlock& block, const EditorChange& change) const {
    const BlockRecording recording(&block, change.WithUndo());
    int count = 0;
    for (TParagraph* par = block._FirstPar(); par; par = par->Next()) {
      FieldMarks marks(*par);
      for (int start = 0; (start = par->QuickFind(opening_, true, start)) >= 0; ++count) {
        const int end = par->QuickFind(closing_, true, start + Length(opening_));
        if (end < 0) break;
        Replace(*par, marks, start, end);
        start = end + Length(closing_);
      }
    }
    return count;
  }

 private:
  static int Length(const std::u16string& mark) { return static_cast<int>(mark.size()); }

  // The marks start at the two positions.
  void Replace(const TParagraph& par, FieldMarks& marks, int start, int end) const {
    const int nameStart = start + Length(opening_), behind = end + Length(closing_);
    const std::u16string name = par.GetSubText(nameStart, end - nameStart, true);
    const uint32_t look = CharAttrIndex(par.CharAttr(nameStart));
    if (mode_.Has(qxTokenToTextObjects)) {
      marks.Put(start, qxobjTextObject, ObjectHalf::Single, look).SetName(name);
      for (int pos = start + 1; pos < behind; ++pos)
        if (!par.IsCharObject(pos)) marks.Remove(pos, pos + 1);
      return;
    }
    TQXTextObj& opening = marks.Put(start, qxobjMergeField, ObjectHalf::Opening, look);
    TQXTextObj& closing = marks.Put(end, qxobjMergeField, ObjectHalf::Closing, look);
    marks.Remove(start + 1, nameStart);
    marks.Remove(end + 1, behind);
    opening.SetName(preText_ + name);
    closing.SetName(opening.Name());
    closing.SetTag(opening.NewTag());
  }

  const std::u16string opening_, closing_, preText_;
  const TQXReplaceTokensMode mode_;
};

int ReplaceTokensIn(EditorFields& editor, const std::vector<TQXRTFDataBlock*>& blocks,
                    const TokenReplacer& replacer) {
  int count = 0;
  {
    const EditorChange change(editor);
    const KeptSelection kept(*editor.TextCursor());
    for (TQXRTFDataBlock* block : blocks) count += replacer.ReplaceIn(*block, change);
  }
  if (count > 0) editor.SetModified(true);
  editor.DelayedReformat(false);
  return count;
}

}  // namespace

int EditorFields::ReplaceTokens(std::u16string_view opening, std::u16string_view closing,
                                std::u16string_view fieldPreText, TQXReplaceTokensMode mode) {
  if (opening.empty() || closing.empty() || Readonly() || !CheckHasBody()) return 0;
  return ReplaceTokensIn(*this, {ActiveText()}, {opening, closing, fieldPreText, mode});
}

int EditorFields::ReplaceTokensInAllTexts(std::u16string_view opening, std::u16string_view closing,
                                          std::u16string_view fieldPreText, TQXReplaceTokensMode mode) {
  if (opening.empty() || closing.empty() || Readonly() || !CheckHasBody()) return 0;
  std::vector<TQXRTFDataBlock*> blocks;
  for (const auto& block : RTFData()->Blocks())
    if (block->Kind() != qxIsLoadedBody && block->Kind() != qxIsDeleted && !block->Readonly())
      blocks.push_back(block.get());
  const int count = ReplaceTokensIn(*this, blocks, {opening, closing, fieldPreText, mode});
  SetCPPosition(0);
  return count;
}

}  // namespace vexa
