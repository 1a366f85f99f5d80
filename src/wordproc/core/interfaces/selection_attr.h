// The attributes of the selection, of a match and of the text that is typed next.
//
// Reading merges the runs and paragraphs: a code that differs anywhere is undefined. Every setter queues a
// change, and the queue is played at once, or at the end of an update bracket, as one undo step.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "wordproc/core/attributes/apply_rec.h"
#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/interfaces/attr_interface.h"

namespace vexa {

class TQXOwnedCharAttrInterface;
struct MergedAttributes;

class TQXSelectedTextAttrInterface : public TQXAbstractCharParAttrInterface {
 public:
  explicit TQXSelectedTextAttrInterface(TQXRTFDataCursor* cursor);
  ~TQXSelectedTextAttrInterface() override;

  std::function<TQXRTFDataCursor*()> OnGetTextCursor;  // goes before the cursor that was given
  TQXRTFDataCursor* Cursor() const { return OnGetTextCursor ? OnGetTextCursor() : cursor_; }
  TQXRTFProps* RTFProps() const override;

  // ---- Reading

  void SetNeedReadCA(bool stale = true) { stale_ = stale; }
  bool ReadAttributes(bool always) const override;  // false without a selection
  std::optional<int> GetIntValue(int code) const override;
  std::optional<int> AGet(uint8_t code) const override;  // of the paragraphs
  virtual std::optional<int> AGetInherited(uint8_t code) const;
  std::optional<int> AGetBaseStyle() const override;
  int GetStyle() const override;
  TQXActiveNumbering Numbering() const override;
  int TabstopCount() const override;  // those that all paragraphs have
  TabStop TabstopGet(int nr) const override;
  int TabstopDiffCount() const;  // the others, as last read
  TabStop TabstopDiffGet(int nr) const;
  uint32_t CharAttr() const override;

  // ---- Characters

  void SetCharAttr(uint32_t word) override;
  void SetIntValue(int code, int value) override;
  void DelIntValue(int code) override;
  void SetCharStyles(int mask, int on) override;
  void IncludeStyle(TOneWrtStyle style) override;
  void ExcludeStyle(TOneWrtStyle style) override { ExcludeStyles({style}); }
  void IncludeStyles(WrtStyle styles) override;
  void ExcludeStyles(WrtStyle styles) override;  // off, not undecided
  virtual void ToggleCharstyle(WrtStyle styles);
  void SetCAFSStyle(uint32_t addBits, uint32_t delBits);  // the flags of the attribute words

  // ---- Paragraphs

  void ASet(uint8_t code, int value) override;
  void ADel(uint8_t code) override;
  void ASetBaseStyle(int styleNr) override;
  void AInc(uint8_t code, int offset, int minValue) override;  // character codes mean the characters
  void ASetColor(uint8_t code, Colour colour) override;
  void ASetAdd(uint8_t code, uint32_t bits) override;
  void ASetDel(uint8_t code, uint32_t bits) override;
  void ASetNeutral(uint8_t code, int value) override;
  bool TabstopAdd(int position, TTabKind kind, TTabFill fill, int colorNr) override;
  bool TabstopDelete(int position) override;
  void TabstopMove(int from, int to) override;
  void TabstopClear() override;
  void SetStyle(int styleNr, StyleClearing clearing = {}) override;
  void ClearAttr(bool clearParAttr, bool clearCharAttr);
  void ClearAttrOverride();
  void AutoIndentFirst(int tabWidth);
  void SetNumberIndent();
  void IncIndent();
  void DecIndent();
  void IncNumberingLevel() { StepNumberingLevel(1); }
  void DecNumberingLevel() { StepNumberingLevel(-1); }
  void SelParSetQXSS(std::u16string_view attributeText);

  // ---- The queue

  using TQXAbstractCharAttrInterface::Clear;
  void Clear() override;  // empties it; the text keeps its attributes
  void BeginUpdate() override;
  bool EndUpdate() override;
  void ApplyChanges();
  // Plays the queue now and keeps it, as every later setter does until BeginUpdate or Clear.
  void Apply();
  void SetReformatNotRequired(bool value) { reformatNotRequired_ = value; }  // the engines hear nothing

 protected:
  virtual bool Gather(MergedAttributes& merged) const;
  virtual void ApplyIt(std::span<const TQXTextStyleApplyRec> changes);
  const MergedAttributes* Merged() const;  // nullptr when there is nothing to read

 private:
  void Queue(TQXTextStyleApplyRecOp op, int a = 0, uint32_t b = 0, int c = 0);
  void Change(TQXTextStyleApplyRecOp op, int a = 0, uint32_t b = 0, int c = 0);
  void StepNumberingLevel(int step);
  void SwitchStyles(TQXTextStyleApplyRecOp op, WrtStyle styles);

  TQXRTFDataCursor* cursor_;
  mutable std::unique_ptr<MergedAttributes> merged_;
  mutable bool stale_ = true;
  std::vector<TQXTextStyleApplyRec> queue_;
  int updates_ = 0;
  bool applyMode_ = false;
  bool reformatNotRequired_ = false;
};

// The finder's match; it reads character attributes only.
class TQXFoundTextAttrInterface : public TQXSelectedTextAttrInterface {
 public:
  using TQXSelectedTextAttrInterface::TQXSelectedTextAttrInterface;

 protected:
  bool Gather(MergedAttributes& merged) const override;
  void ApplyIt(std::span<const TQXTextStyleApplyRec> changes) override;
};

// Character values are those of the document's DefaultAttr, paragraph values those of the caret's paragraph.
class TQXCurrentWritingmodeAttrInterface : public TQXSelectedTextAttrInterface {
 public:
  using TQXSelectedTextAttrInterface::TQXSelectedTextAttrInterface;

  bool ReadAttributes(bool always) const override;
  std::optional<int> GetIntValue(int code) const override;
  std::optional<int> AGetInherited(uint8_t code) const override;
  uint32_t CharAttr() const override;
  void SetCharAttr(uint32_t word) override;
  void ToggleStyle(int style) override;
  void ToggleCharstyle(WrtStyle styles) override;
  using TQXAbstractCharAttrInterface::Clear;
  void Clear() override;

  void LockBorder() { ++borderLocks_; }  // counted for the editor
  void UnlockBorder() { --borderLocks_; }
  bool BorderLocked() const { return borderLocks_ > 0; }

 protected:
  bool Gather(MergedAttributes& merged) const override;
  void ApplyIt(std::span<const TQXTextStyleApplyRec> changes) override;

 private:
  TQXOwnedCharAttrInterface& Typing() const;
  void ApplyToParagraph(std::span<const TQXTextStyleApplyRec> changes, bool withCharAttr);

  int borderLocks_ = 0;
};

}  // namespace vexa
