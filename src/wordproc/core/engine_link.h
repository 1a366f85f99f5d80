// All that the document model knows of an engine that shows and edits it. TQXRTFEngineBasis derives from it.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/runtime/object.h"
#include "wordproc/core/basics/edit_options.h"
#include "wordproc/core/basics/file_options.h"
#include "wordproc/core/engine_events.h"
#include "wordproc/core/engine_messages.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/textobjects/text_object_types.h"

namespace vexa {

class TStream;

// What is refused at a place in the text.
enum TQXProtectedModeFlag : uint8_t {
  qxNoOverwrite,
  qxNoInsertPar,
  qxNoInsertChar,
  qxNoDeletePar,
  qxNoDeleteChar,
};
using TQXProtectedMode = Set<TQXProtectedModeFlag>;

// What an engine protects.
enum TProtectPropFlag : uint8_t {
  ppParProtected,
  ppCheckAllText,
  ppAllExceptForEditFields,
  ppNoNewParagraphsInEditFields,
  ppProtected,
  ppHidden,
  ppIsInsertpoint,
  ppIsMergedText,
  ppIsBookmark,
  ppIsTextObject,
  ppIsImageObject,
  ppProtectionTextObjects,
  ppIsInvisible,
  ppAllowEditAtTextEnd,
  ppProtectSelectedTextToo,
  ppProtectSelectedWholeTextToo,
  ppDontProtectAttributes,
  ppDontUseAttrOfProtected,
  ppNoEditAfterProtection,
  ppInsertBetweenProtectedPar,
  ppIsTextObjectCustom,
  ppBookmarkKeepStructure,
  ppInsertpointKeepStructure,
  ppIsHyperlink,
  ppNoEditBeforeProtection,
};
using TProtectProp = Set<TProtectPropFlag>;

// The state that the model reads is held here; the operations answer as an engine that shows nothing and
// protects nothing.
class EngineLink : public TPersistent {
 public:
  // ---- Messages and events ----

  static inline const EngineEvents& kNoEvents = *new EngineEvents;
  const EngineEvents& Events() const { return events_ ? *events_ : kNoEvents; }
  bool HasEvents() const { return events_ != nullptr; }
  void SetEvents(const EngineEvents* events) { events_ = events; }  // the editor's; they may be null

  virtual void BroadcastMsg(TQXRTFDataCollectionBase* sender, EngineMessage code, EngineParam param) = 0;
  virtual void Repaint() {}
  // The engine lets go of what it remembers. Called for every death, so both must take constant time.
  virtual void ParagraphDies(TParagraph* /*par*/) {}
  virtual void TextObjectDies(TQXTextObj* /*object*/) {}
  virtual void RemoveDrawRect(TQXObject* /*object*/) {}
  virtual void UpdateLayout() {}  // before somebody reads it, unless a window brings it up to date by itself

  // ---- The text ----

  virtual TQXRTFDataCollectionBase* RTFData() = 0;
  virtual TQXRTFDataBlock* DisplayedText() = 0;
  virtual TQXRTFDataBlock* Body() = 0;  // created when missing
  virtual bool RTFDataIsVisible(const TQXRTFDataBlock* /*block*/) { return false; }
  // Measures the characters and objects of a paragraph that has paprMustInit.
  virtual void InitializePar(TQXRTFDataBlock* /*block*/, TParagraph* /*par*/, int /*from*/, int /*to*/) {}
  virtual bool LoadFromStream(TStream& /*source*/, bool /*insertText*/, std::u16string_view /*format*/) {
    return false;
  }
  // An empty format means TextSaveFormat.
  virtual bool SaveToStream(TStream& /*destination*/, std::u16string_view /*format*/) { return false; }

  // ---- The cursor ----

  bool HasCursor() const { return hasCursor_; }
  virtual void CursorOn() { hasCursor_ = true; }
  virtual void CursorOff() { hasCursor_ = false; }
  std::function<void(EngineLink& sender, std::u16string_view name, bool enter, TQXTextObj* field,
                     bool& abort)>
      OnEditFieldFocus;

  // ---- Protection ----

  // Position -1 asks about the paragraph as a whole.
  virtual TQXProtectedMode IsProtected(TParagraph* /*par*/, int /*posInPar*/, bool /*checkClearSelection*/) {
    return {};
  }
  virtual bool IsProtectedRow(TParagraph* /*row*/, bool /*onlySelectedCells*/) { return false; }
  void DisableProtection() { ++protectionOff_; }  // calls nest
  void EnableProtection() { --protectionOff_; }
  bool NothingIsProtected() const { return protectionOff_ > 0; }
  // The opening object of one of the kinds that is still open at the place.
  virtual TQXTextObj* OpenCodeAt(TParagraph* /*par*/, int /*posInPar*/, TQXTextObjTypes /*kinds*/) {
    return nullptr;
  }

  // ---- Tagged PDF ----

  int vexaParRun = 0;  // running number of tagged items; tagging is on while it is at least 1
  // Gives the structure tag for an element such as "@@@IMAGE@@@"; an empty tag means none.
  std::function<void(std::u16string& tag, std::u16string_view element, bool& flag)> PDFTag_MapNames;

  // ---- Options ----

  TQXEditOptions EditOptions() const { return editOptions_; }
  virtual void SetEditOptions(TQXEditOptions options) { editOptions_ = options; }
  TQXEditOptionsEx EditOptionsEx() const { return editOptionsEx_; }
  virtual void SetEditOptionsEx(TQXEditOptionsEx options) { editOptionsEx_ = options; }
  TQXEditOptionsEx2 EditOptionsEx2() const { return editOptionsEx2_; }
  virtual void SetEditOptionsEx2(TQXEditOptionsEx2 options) { editOptionsEx2_ = options; }
  TProtectProp ProtectedProp() const { return protectedProp_; }
  virtual void SetProtectedProp(TProtectProp prop) { protectedProp_ = prop; }
  TStoreOptions StoreOptions() const { return storeOptions_; }
  void SetStoreOptions(TStoreOptions options) { storeOptions_ = options; }
  const std::u16string& TextSaveFormat() const { return textSaveFormat_; }
  void SetTextSaveFormat(std::u16string_view format) { textSaveFormat_ = format; }

 private:
  const EngineEvents* events_ = nullptr;
  TQXEditOptions editOptions_;
  TQXEditOptionsEx editOptionsEx_;
  TQXEditOptionsEx2 editOptionsEx2_;
  TProtectProp protectedProp_;
  TStoreOptions storeOptions_;
  std::u16string textSaveFormat_;
  int protectionOff_ = 0;
  bool hasCursor_ = false;
};

// Switches the protection of an engine, if there is one, off for a scope.
class ProtectionOff {
 public:
  explicit ProtectionOff(EngineLink* engine) : engine_(engine) {
    if (engine_) engine_->DisableProtection();
  }
  ProtectionOff(const ProtectionOff&) = delete;
  ProtectionOff& operator=(const ProtectionOff&) = delete;
  ~ProtectionOff() {
    if (engine_) engine_->EnableProtection();
  }

 private:
  EngineLink* engine_;
};

}  // namespace vexa
