// Objects that hang at a paragraph as a whole: report bands, links to data, and editors drawn inside a cell.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "platform/fonts/font_style.h"
#include "platform/images/bitmap.h"
#include "platform/runtime/object.h"
#include "platform/runtime/types.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TCanvas;
class TQXRTFEngineBasis;

constexpr int QXPAROBJ_BAND = 101;
constexpr int QXPAROBJ_INPLACEDITOR = 117;
constexpr int QXPAROBJ_REPORTXML = 123;
constexpr int QXPAROBJ_EDITLINK = 125;

// The corner of the line at which a popup stands.
enum TParagraphObjPosition : uint8_t { wrmTopLeft, wrmTopRight, wrmBottomLeft, wrmBottomRight };

enum TQXCustomParagraphObjMouseMessage : uint8_t {
  wmevMouseDown,
  wmevMouseUp,
  wmevShift,
  wmevCtrl,
  wmevMouseLButton,
  wmevMouseRButton,
  wmevMouseMButton,
};
using TQXCustomParagraphObjMouseMessages = Set<TQXCustomParagraphObjMouseMessage>;

enum TQXPopupParagraphObjRectMode : uint8_t { qxObjectPainting };

// Where the popup of a paragraph object stands, and how it is painted.
struct TQXPopupParagraphObjRect {
  int x = 0;
  int y = 0;
  int w = 0;
  int h = 0;
  int base = 0;
  int width = 0;
  int height = 0;
  bool visible = false;
  bool onPageLevel = false;
  TObject* tag = nullptr;
  int xOff = 0;
  int yOff = 0;
  TQXRect scRect;  // on the screen
  double scXMult = 0;
  double scYMult = 0;
  int index = 0;
  TCustomParagraphObj* paragraphObj = nullptr;
  Set<TQXPopupParagraphObjRectMode> mode;
  TQXTextObj* parentTextObject = nullptr;
  int canvasFontHeight = 0;
  std::u16string canvasFontName;
  TFontStyles canvasFontStyle;
  Colour canvasFontColor = 0;
  bool callPaint = false;
};

class TCustomParagraphObj : public TObject {
 public:
  explicit TCustomParagraphObj(int type) : type_(type) {}

  int ParagraphObjTyp() const { return type_; }
  TParagraph* ParentPar() const { return parent_; }
  TCustomParagraphObj* Next() const { return next_.get(); }  // the next older one of the paragraph
  TParagraphObjPosition Position() const { return position_; }
  void SetPosition(TParagraphObjPosition position) { position_ = position; }

  virtual std::u16string AsString() const { return {}; }
  virtual void SetAsString(std::u16string_view) {}
  virtual std::string PropsAsXML() const { return {}; }
  virtual void SetPropsAsXML(std::string_view) {}
  virtual std::u16string ExtraAsString() const { return {}; }
  virtual void SetExtraAsString(std::u16string_view) {}
  virtual std::u16string ObjTypeName() const { return u"TCustomParagraphObj"; }
  virtual void NotifyParChanged() {}
  virtual void Invalidate();  // asks the engines to paint again

  // An empty object of the same class and type code. Every derived class overrides it.
  virtual std::unique_ptr<TCustomParagraphObj> CreateNew() const;
  virtual void Assign(const TCustomParagraphObj& source) { SetAsString(source.AsString()); }
  virtual std::unique_ptr<TCustomParagraphObj> CreateCopy() const;

  // Places the area at a line of the page, or with pos >= 0 at a character. True when a popup is shown.
  virtual bool CheckPopup(TQXRTFEngineBasis* engine, TParagraph& par, TQXVirtPage& page, int pageLine,
                          TQXPopupParagraphObjRect& area, int pos);
  virtual bool CanPaintVirtually(TQXRTFEngineBasis*, TCanvas&, int /*xOff*/, int /*yOff*/, const TQXRect&,
                                 TParagraph&, int /*pos*/) {
    return false;
  }
  virtual void Paint(TQXRTFEngineBasis*, TCanvas&, TQXPopupParagraphObjRect&) {}
  virtual bool HandleMessage(int /*message*/) { return true; }
  virtual bool MouseEvent(TQXRTFEngineBasis*, int /*x*/, int /*y*/, TQXCustomParagraphObjMouseMessages) {
    return false;
  }
  virtual void Perform(TObject* /*sender*/, TQXRTFEngineBasis*, TQXPopupParagraphObjRect&, int /*message*/,
                       uintptr_t /*wParam*/, intptr_t /*lParam*/) {}

 private:
  friend class TParagraph;
  std::unique_ptr<TCustomParagraphObj> next_;
  TParagraph* parent_ = nullptr;
  int type_;
  TParagraphObjPosition position_ = wrmTopLeft;
};

// What a host's data-bound control offers through an edit link.
struct IQXEditLinkCheck {
  virtual bool CheckCursorMove(TQXRTFDataCursor& cursor, TParagraph* par,
                               int pos) = 0;  // may the caret go there
  virtual bool CheckChange(TObject& /*editor*/, TParagraph* /*par*/, int /*pos*/) { return true; }
  virtual int CellUIOptions(TParagraph& /*cell*/) { return 0; }  // its buttons, as in attr::CellUIOpt
  virtual void SetCellUIOptions(TParagraph& /*cell*/, int /*options*/) {}
  virtual bool CheckKey(TObject& /*editor*/, TParagraph* /*par*/, int /*pos*/, int /*key*/) { return true; }
  virtual bool CheckObject(TObject& /*editor*/, TQXTextObj& /*toSelect*/) { return true; }

 protected:
  ~IQXEditLinkCheck() = default;
};

// Ties a template row or cell to a data-bound control, which is asked before the cursor enters or leaves.
class TQXEditLinkParagraphObj : public TCustomParagraphObj {
 public:
  TQXEditLinkParagraphObj() : TCustomParagraphObj(QXPAROBJ_EDITLINK) {}
  std::unique_ptr<TCustomParagraphObj> CreateNew() const override;
  std::unique_ptr<TCustomParagraphObj> CreateCopy() const override;
  TObject* LinkedObject() const { return linked_; }
  void SetLinkedObject(TObject* object) { linked_ = object; }

 private:
  TObject* linked_ = nullptr;
};

enum TQuorileInplaceEditorPaintStage : uint8_t {
  qxPaintInitialization,
  qxPaintBackground,
  qxPaintRectangle,
  qxPaintData,
  qxPaintControls,
  qxPaintFrame,
  qxPaintFinalization,
};
enum TQuorileInplaceEditorKeyStage : uint8_t { qxKeyDown, qxKeyUp, qxKeyPress };
enum TQuorileInplaceEditorEvents : uint8_t { qxEditorEnter, qxEditorExit };
enum TQuorileInplaceEditorAbstractBaseMode : uint8_t {
  qxinplaceDontCreatePopups,
  qxinplaceDontAutoActivate,
  qxinplaceDontAutodeactivate,
};
using TQuorileInplaceEditorAbstractBaseModes = Set<TQuorileInplaceEditorAbstractBaseMode>;

// On the screen.
struct TQuorileInplaceEditorState {
  int absX = 0;
  int absY = 0;
  int absW = 0;
  int absH = 0;
  int pageXOff = 0;
  int pageYOff = 0;
  bool isHidden = false;
  bool mouseInside = false;
};

constexpr int kInplaceHiddenProp = 1;  // the one GUI property that all editors share

// The base of controls inside a paragraph: lists, check boxes and the like. Hosts register their own.
class TQuorileInplaceEditorAbstractBase : public TCustomParagraphObj {
 public:
  explicit TQuorileInplaceEditorAbstractBase(int type = QXPAROBJ_INPLACEDITOR);  // throws for another
  std::unique_ptr<TCustomParagraphObj> CreateNew() const override = 0;
  void Assign(const TCustomParagraphObj& source) override;

  virtual std::u16string InplaceClass() const { return u"BASE"; }  // the name under which it is registered
  // True when the editor has written all, and the writer is to add nothing.
  virtual bool SaveAsText(TQXCustomTextWriter&, TQXTextObj*) { return false; }
  virtual void InitializeFromPar(TParagraph&) {}
  virtual bool InternalPaint(TCanvas& canvas, TQXRect& bounds, int baseLine,
                             TQuorileInplaceEditorPaintStage stage, TObject*& paintData, float xMul,
                             float yMul) = 0;
  virtual void ParagraphWasChanged() {}
  virtual void DataWasChanged(TObject* /*sender*/) {}
  virtual std::u16string ReadSelectableItems() const;
  virtual void SetAbsPosition(int /*xOff*/, int /*yOff*/, int /*x*/, int /*y*/, int /*w*/, int /*h*/) {}
  virtual bool Key(TQXRTFEngineBasis* editor, TParagraph* par, int pos, int shift, int& key,
                   TQuorileInplaceEditorKeyStage stage) = 0;
  virtual bool Event(TQXRTFEngineBasis* editor, TParagraph* par, TQuorileInplaceEditorEvents stage,
                     bool& allow) = 0;
  virtual bool IsValidChar(TQXRTFEngineBasis* editor, TParagraph* par, int pos, char16_t key) = 0;
  virtual bool GetCursorPos(TQXRTFEngineBasis* editor, TParagraph* par, int pos, int& x, int& y, int& w,
                            int& h) = 0;
  virtual bool SetProp(TParagraph* par, std::u16string_view name, int value) = 0;
  virtual bool GetProp(TParagraph* par, std::u16string_view name, int& value) = 0;
  virtual bool HandleClick(int /*x*/, int /*y*/, TQXTextObj* /*parent*/) { return false; }
  virtual void NeedEditor(bool /*create*/) {}
  virtual void SetFocus(bool focus) { needFocus_ = focus; }
  bool NeedFocus() const { return needFocus_; }
  virtual bool IsChecked() const { return false; }

  // An id holds a number or a text; the editors choose what they mean.
  virtual void SetGUIProp(int id, uint32_t value);
  virtual void SetGUIStrProp(int id, std::u16string_view value);
  uint32_t GetGUIProp(int id, uint32_t defaultValue) const;
  std::u16string GetGUIStrProp(int id, std::u16string_view defaultValue) const;
  void ClearGUIProps() { guiProps_.clear(); }

  TQuorileInplaceEditorState state;
  TQuorileInplaceEditorAbstractBaseModes mode;
  std::u16string name;
  int group = 0;
  int number = 0;  // within the group

 private:
  struct TQuorileInplaceEditorProperty {
    uint32_t iValue = 0;
    std::u16string sValue;
  };
  std::map<int, TQuorileInplaceEditorProperty> guiProps_;
  bool needFocus_ = false;
};

}  // namespace vexa
