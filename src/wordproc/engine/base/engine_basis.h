// The base of the engines. It binds a document, knows which of its text blocks is displayed, loads and saves,
// decides what is protected, and prepares paragraphs for the formatter.
//
//   TQXRTFEngineBasis -> TQXRTFEngineEdit (desktop, editing) -> TQXRTFEnginePaint (measuring, painting)
//
// The document is a foreign one, that of the editor named by rtfDataMemo, or the engine's own, which is made
// when it is first asked for. An engine and its document belong to one thread at a time, and take no lock.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/graphics/colours.h"
#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/attributes/style_flags.h"
#include "wordproc/core/document/document_types.h"
#include "wordproc/core/document/print_parameter.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/io/registry.h"
#include "wordproc/core/paragraph/paragraph_types.h"
#include "wordproc/engine/base/object_measures.h"

namespace vexa {

class TQXAbstractCustomSyntax;
class TQXAbstractRTFDataBlockFormatter;
class TQXCustomRTFControl;
class TQXParagraphPosList;

enum TQXImageRenderMode : uint8_t { qxDefaultImageRenderMode, qxHideImages };

// Where an embedded object was painted, so that an animated one can be painted again.
struct TQXDrawRect {
  TQXRect r;
  TCanvas* canvas = nullptr;
  TQXObject* obj = nullptr;
};

// What every load and save of the engine hands to the readers and writers.
struct EngineFileSettings {
  std::u16string textLoadFormat = u"AUTO";
  std::u16string textLoadSaveOptions;  // option words, appended to every format
  bool inClipboardOP = false;          // but not while this is set
  std::u16string fileExtension;
  std::u16string fileLoadNameAndPath;
  TLoadOptions loadOptions;
  TLoadHTMLOptions loadHTMLOptions;
  int customLoadOptions = 0;
  THTMLStoreOptions htmlStoreOptions;
};

struct EngineLoadOptions {
  bool insertText = false;
  bool splitPar = false;
  TQXCustomTextReader* reader = nullptr;
  TQXIOAfterLoadWithReader afterLoadEvent = {};
};

struct ReformatOptions {
  bool initializeAll = false;  // all characters are measured again
  bool spellcheckAll = false;
  TQXAbstractRTFDataBlockFormatter* formatter = nullptr;  // in place of the document's
  // Since the last layout nothing has changed but its characters, or it has been split in two.
  TParagraph* onlyChanged = nullptr;
};

using TQXInitializeParEvent = decltype(EngineEvents::BeforeInitializePar);
using TQXCheckProtectedEvent =
    std::function<void(TParagraph& par, int pos, TQXProtectedMode& protection, bool checkClearSelection)>;

class TQXRTFEngineBasis : public EngineLink {
 public:
  explicit TQXRTFEngineBasis(TQXCustomRTFControl* editBox = nullptr);
  ~TQXRTFEngineBasis() override;
  TQXRTFEngineBasis(const TQXRTFEngineBasis&) = delete;
  TQXRTFEngineBasis& operator=(const TQXRTFEngineBasis&) = delete;

  TQXCustomRTFControl* GetEditBox() const { return editBox_; }

  // ---- The document (engine_basis.cpp) ----

  // Never null. Throws when there is none and lockRTFData forbids making one.
  TQXRTFDataCollectionBase* RTFData() final {
    return linked_ && (linked_ == foreign_ || (!rtfDataMemo && !lockRTFData)) ? linked_ : BindDocument();
  }
  bool HasData() const { return foreign_ || rtfDataMemo || own_; }  // makes none
  bool Empty();
  // Makes the engine's own document now, with properties that use this registry of classes.
  void SetEnvironment(TQuorileBasicEnviroment* environment);
  // A document is refused while the engine has one of its own. Two null pointers unbind both.
  void SetRTFDataOrProps(TQXRTFDataCollectionBase* document, TQXRTFProps* props);
  virtual void RemoveRTFData();  // lets go of a foreign document, else frees the own one
  TQXRTFDataCollectionBase* ForeignRTFData() const { return foreign_; }
  void BroadcastMsg(TQXRTFDataCollectionBase* sender, EngineMessage code, EngineParam param) override;

  TQXRTFDataBlock* Body() final;
  TQXRTFDataCursor* Cursor();
  TQXPrintParameter* PrintParameter();
  int AddColor(Colour colour);                    // returns its index
  Colour ResolveColor(int index, Colour colour);  // index 0 leaves a given colour alone

  TQXRTFDataBlock* DisplayedText() final { return displayedText_; }
  TQXRTFDataBlock* DisplayedText() const { return displayedText_; }
  void SetDisplayedText(TQXRTFDataBlock* block);  // has the document laid out
  TParagraph* FirstPar() const;                   // of the displayed block
  void SetFirstPar(ParagraphPtr&& chain);         // in place of its text
  TParagraph* LastPar() const;                    // however deep it lies
  TQXRTFDataBlock* CursorOnText();
  void SetCursorOnText(TQXRTFDataBlock* block);
  EngineLink* CursorInRTFEngine();
  bool ExitEditor();  // from a header, footer, footnote or text box back to the body

  // The paragraphs that start on a page of the body, with their y in twips.
  void ParagraphsOnPage(int rtfPageNo, TQXParagraphPosList& list);

  // ---- Loading and saving (load_save.cpp). An empty format means the default one. ----

  bool LoadFromStream(TStream& source, bool insertText, std::u16string_view format) override;
  bool LoadFromStream(TStream& source, std::u16string_view format, const EngineLoadOptions& options = {});
  bool SaveToStream(TStream& destination, std::u16string_view format) override;
  bool SaveSelectionToStream(TStream& destination, std::u16string_view format);
  virtual const TQXReaderClass* GetReaderClass(TStream& source, std::u16string_view format);
  virtual const TQXWriterClass* GetWriterClass(std::u16string_view format);
  // Takes the displayed text and the look of special text from another engine, or from an editor's.
  void Assign(const TPersistent* source) override;
  const std::u16string& FileLoadPath() const { return fileLoadPath_; }
  void SetFileLoadPath(std::u16string_view folder);  // without the separator at its end

  // ---- Protection and paired objects (protection.cpp) ----

  TQXProtectedMode IsProtected(TParagraph* par, int pos, bool checkClearSelection) override;
  bool IsProtectedRow(TParagraph* row, bool onlySelectedCells) override;
  TQXTextObj* OpenCodeAt(TParagraph* par, int pos, TQXTextObjTypes kinds) override;
  // Whether the first place is not behind the second; tsIgnore when they are not in one block.
  static TThreeState ParListedBefore(const TParagraph* par1, const TParagraph* par2, int pos1, int pos2);
  // Hides the text between all pairs of a type, and gives paragraphs that lie wholly inside the state.
  void HideEmbeddedText(bool hide, TQXTextObjType objType, TParOneParState hiddenState);

  // ---- For the formatter (paragraph_preparation.cpp) ----

  void InitializePar(TQXRTFDataBlock* block, TParagraph* par, int fromPos, int toPos) override;
  // Leaves the distances between the paragraph's box and its text in its layout, in pixels.
  virtual void InitParPadding(TQXRTFDataBlock* block, TParagraph* par);
  virtual void MeasureObject(const MeasureObjectQuery& query, MeasuredObject& result);
  virtual bool SpellcheckPar(TParagraph* /*par*/, bool /*checkAll*/, bool /*dontModify*/) { return false; }
  // Lays out the body, then all other blocks that no page has asked for.
  virtual void ReformatAll(const ReformatOptions& options = {});

  // ---- The view (engine_basis.cpp) ----

  TQXViewOptions ViewOptions() const { return viewOptions_; }
  TQXViewOptionsEx ViewOptionsEx() const { return viewOptionsEx_; }
  TQXViewOptionsEx2 ViewOptionsEx2() const { return viewOptionsEx2_; }
  void SetViewOptions(TQXViewOptions options) { ChangeView(viewOptions_, options); }
  void SetViewOptionsEx(TQXViewOptionsEx options) { ChangeView(viewOptionsEx_, options); }
  void SetViewOptionsEx2(TQXViewOptionsEx2 options) { ChangeView(viewOptionsEx2_, options); }
  bool Has(TQXViewOption option) const { return viewOptions_.Has(option); }
  bool Has(TQXViewOptionEx option) const { return viewOptionsEx_.Has(option); }
  bool Has(TQXViewOptionEx2 option) const { return viewOptionsEx2_.Has(option); }
  TQXImageRenderMode ImageRenderMode() const { return imageRenderMode_; }
  void SetImageRenderMode(TQXImageRenderMode mode);

  double CurrentZooming() const { return currentZoom_; }  // 1 is 100 %
  TQXPoint MonitorDPI() const { return monitorDPI_; }     // 0: that of the screen
  virtual void SetMonitorDPI(int x, int y) { monitorDPI_ = {x, y}; }
  int TwipToScreen(int twips) const;
  int ScreenToTwip(int pixels) const;

  void AddDrawRect(const TQXDrawRect& rect);  // another engine that had the object lets go of it
  void RemoveDrawRect(TQXObject* object) override;
  void ClearDrawRects();
  virtual bool RefreshAniImages(TCanvas* canvas, int x, int y);  // true when there was any object

  // ---- Settings ----

  EngineFileSettings files;
  TQXEditOptionsEx3 editOptionsEx3;
  TQXEditBoxModes editBoxModes;
  TQXSpellCheckStrategie spellCheckStrategie = qxspCheckInInit;
  TQXAbstractCustomSyntax* customSyntax = nullptr;  // the editor's
  TQXCustomRTFControl* rtfDataMemo = nullptr;       // the editor whose document a preview shows
  bool lockRTFData = false;
  bool callOnPreparePaintForAllPars = false;
  bool showMergeFieldNames = false;  // in place of their values
  int mergeFieldNameLength = 0;      // longer ones are cut, unless it is 0
  bool displayOnlyOnePage = false;
  int displayOnlyPage = 0;        // from 1
  int screenPixelsPerInch;        // of the paint pages
  int codePage = 0, charSet = 0;  // of typed text

  // ---- What the painter leaves here ----

  TQXVirtPage* pageOfFields = nullptr;  // fields take the width of this page's number, not of the last one's
  bool dBufferIsValid = false;          // the picture of the desktop can be used again

  // ---- Events. Those named Intern are the editor's, and run before the host's. ----

  std::function<void()> OnInitializeRTFDataObject;  // may bind a document before the engine makes its own
  std::function<void()> OnInitializedRTFData;       // that one has got properties of the engine's own
  std::function<void()> AfterInitializeRTFDataObject;
  TQXInitializeParEvent InternBeforeInitializePar;
  TQXInitializeParEvent InternOnPrepareParForPaint, OnPrepareParForPaint;
  TQXCheckProtectedEvent OnCheckProtection;  // has the last word
  TQXEditFieldGetSizeEx InternalOnEditFieldGetSize;
  TQXEditFieldGetSize OnEditFieldGetSize;

 protected:
  virtual std::unique_ptr<TQXRTFDataCollectionBase> CreateRTFDataCollection();
  bool SpellcheckWaitsForPaint();
  void ForgetDisplayedText() { displayedText_ = nullptr; }  // without messages
  void SetCurrentZooming(double zoom) { currentZoom_ = zoom; }
  bool IsLinked() const { return linked_ != nullptr; }
  void Unlink();  // no message of the document arrives any more

 private:
  template <class Options>
  void ChangeView(Options& options, Options value) {
    if (options != value) dBufferIsValid = false;
    options = value;
  }
  TQXRTFDataCollectionBase* BindDocument();
  void MakeOwnDocument();
  void MoveToOwnProps();
  void LinkTo(TQXRTFDataCollectionBase* document);
  std::u16string WithOptions(std::u16string_view format, std::u16string_view defaultFormat) const;
  void TellEditBox(TQXEditBoxLinkMsg state) const;
  void MarkForReformat(TQXRTFDataBlock& block, const ReformatOptions& options);
  TQXProtectedMode ProtectionAt(TParagraph& par, int pos, bool checkClearSelection, bool lookBack);

  TQXCustomRTFControl* editBox_;
  std::unique_ptr<TQXRTFProps> ownProps_;
  std::unique_ptr<TQXRTFDataCollectionBase> own_;
  TQXRTFDataCollectionBase* foreign_ = nullptr;
  TQXRTFProps* foreignProps_ = nullptr;
  TQXRTFDataCollectionBase* linked_ = nullptr;  // in whose list of engines this one stands
  TQXRTFDataBlock* displayedText_ = nullptr;
  TQXPagePropertyKind lastDisplayTextKind_ = qxIsBody;
  std::u16string fileLoadPath_;
  TQXViewOptions viewOptions_{qxTraditionalMisspellMarkers};
  TQXViewOptionsEx viewOptionsEx_{qxAutoThumbnailMode, qxDisableColorInTableOfContents};
  TQXViewOptionsEx2 viewOptionsEx2_;
  TQXImageRenderMode imageRenderMode_ = qxDefaultImageRenderMode;
  double currentZoom_ = 1;
  TQXPoint monitorDPI_;
  std::vector<TQXDrawRect> drawRects_;
};

// The engine behind what the document knows of it; null for none.
inline TQXRTFEngineBasis* AsEngine(EngineLink* link) {
  return dynamic_cast<TQXRTFEngineBasis*>(link);
}

}  // namespace vexa
