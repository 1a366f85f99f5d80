// A word-processing document: its text blocks and all that they share, which is the cursor, the sections, the
// embedded objects, the undo history and the engines that show it. Fonts, colours and styles are in its
// properties, which several documents may share.
//
//   TQXRTFDataCollectionBase document;
//   document.MakeRTFProps();
//   document.LoadFromFile(u"letter.rtf", u"AUTO");
//   for (TParagraph* par = document.FirstBodyPar(); par; par = par->Next()) ...
//
// One thread at a time uses a document. Operations refuse by their result and throw only for misuse.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/runtime/object.h"
#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/document/block_index.h"
#include "wordproc/core/document/document_types.h"
#include "wordproc/core/document/joining.h"
#include "wordproc/core/document/text_block.h"
#include "wordproc/core/engine_events.h"
#include "wordproc/core/engine_messages.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/io/registry.h"
#include "wordproc/core/properties/belongings.h"
#include "wordproc/core/properties/special_text.h"
#include "wordproc/core/undo/undo_types.h"

namespace vexa {

class DocumentUndo;
class PageReferences;
class TQuorileUndoObject;
class TQXCustomHTMLTag;
class TQXDataSetAbstractAdapter;
class TQXFont;
class TQXLabelDef;
class TQXObjectEnv;
class TQXOwnedCharAttrInterface;
struct TQXPrintParameter;
class TQXRTFExtraDataCollection;
struct TQXGridUpdateClientRows;
enum TQXGridUpdateProcessRowState : uint8_t;

class TQXRTFDataCollectionBase : public TPersistent {
 public:
  using Document = TQXRTFDataCollectionBase;

  // ---- Life (document.cpp) ----

  // It has no properties yet: call MakeRTFProps or SetRTFProps before any text goes in.
  TQXRTFDataCollectionBase();
  TQXRTFDataCollectionBase(const Document&) = delete;
  Document& operator=(const Document&) = delete;
  ~TQXRTFDataCollectionBase() override;
  const ClassInfo& Class() const override;
  static const ClassInfo kClass;

  struct ClearOptions {
    StylesFate styles;  // when all go, so do the variables
    bool pageInfo;      // the default page layout
  };
  void Clear(ClearOptions options = {StylesFate::AllGo, true}, TQXRTFProps* newRTFProps = nullptr);
  void Assign(const TPersistent* source) override;  // copies the blocks of another document
  TPersistent* Owner() const { return owner_; }
  void _SetOwner(TPersistent* owner) { owner_ = owner; }

  TQXRTFProps* RTFProps() const { return props_; }
  void SetRTFProps(TQXRTFProps* props);                  // they must outlive the document
  uint32_t DocumentBit() const { return documentBit_; }  // its bit in the UsedBy masks of their styles
  TQXRTFProps* MakeRTFProps();                           // properties of its own

  // ---- Parts and switches ----

  TQXRTFDataCursor* Cursor() const { return cursor_.get(); }
  TQXObjectEnv* TextObjects() const { return textObjects_.get(); }
  TTextHeader* Header() const { return header_.get(); }  // the default page layout, which is section 0
  TQXLabelDef* LabelDef() const { return labelDef_.get(); }
  TQXPrintParameter* PrintParameter() const { return printParameter_.get(); }
  TQXRTFExtraDataCollection* RTFVariables() const { return variables_.get(); }
  TQXFont* DefaultFont() const { return defaultFont_.get(); }
  TQXOwnedCharAttrInterface* DefaultAttr() const { return defaultAttr_.get(); }    // for typing
  TQXOwnedCharAttrInterface* ANSITextAttr() const { return ansiTextAttr_.get(); }  // for text without any
  TCharacterAttr* SpecialTextAttr(TQXSpecialCharacterAttrKind kind) const { return specialText_[kind].get(); }
  void SetSpecialTextAttr(TQXSpecialCharacterAttrKind kind, const TCharacterAttr& value);

  TQXFormatOptions FormatOptions() const { return formatOptions_; }
  void SetFormatOptions(TQXFormatOptions options) { formatOptions_ = options; }
  TQXFormatOptionsEx FormatOptionsEx() const { return formatOptionsEx_; }
  void SetFormatOptionsEx(TQXFormatOptionsEx options) { formatOptionsEx_ = options; }
  TQXFormatOptionsEx2 FormatOptionsEx2() const { return formatOptionsEx2_; }
  void SetFormatOptionsEx2(TQXFormatOptionsEx2 options) { formatOptionsEx2_ = options; }
  TQXFormatOptionsEx3 FormatOptionsEx3() const { return formatOptionsEx3_; }
  void SetFormatOptionsEx3(TQXFormatOptionsEx3 options) { formatOptionsEx3_ = options; }
  TQXWebPageFormat AsWebpage() const { return asWebpage_; }
  void SetAsWebpage(TQXWebPageFormat format) { asWebpage_ = format; }
  // One option of any of these sets.
  bool Has(TQXFormatOption option) const { return formatOptions_.Has(option); }
  bool Has(TQXFormatOptionEx option) const { return formatOptionsEx_.Has(option); }
  bool Has(TQXFormatOptionEx2 option) const { return formatOptionsEx2_.Has(option); }
  bool Has(TQXFormatOptionEx3 option) const { return formatOptionsEx3_.Has(option); }
  bool Has(TQXWebPageFormatFlag option) const { return asWebpage_.Has(option); }
  bool Modified() const { return modified_; }
  void SetModified(bool modified) { modified_ = modified; }

  DocumentSettings settings;
  DocumentState state;
  TQXRTFEngineParams RTFEngineParams;
  BookmarkNames bookmarkNames;

  // Class names of paragraphs, in lower case and numbered from 1.
  int GetAClassNr(std::u16string_view name);
  std::u16string GetAClassName(int number) const;
  bool MayDeletePar(TParagraph* par, TQXParagraphType type);

  // ---- Text blocks (document_blocks.cpp) ----

  int Count() const { return static_cast<int>(blocks_.size()); }
  TQXRTFDataBlock* Items(int index) const { return blocks_.at(index).get(); }
  const std::vector<std::unique_ptr<TQXRTFDataBlock>>& Blocks() const { return blocks_; }
  int IndexOf(const TQXRTFDataBlock* block) const;  // -1 when absent; compares pointers only

  // The name "*" matches any. The range of a body is not compared.
  TQXRTFDataBlock* Find(TQXPagePropertyKind kind, TQXPagePropertyRange range, std::u16string_view name = {},
                        int sectionID = 0);
  TQXRTFDataBlock* FindSpecialTextRange(TQXPagePropertyRange range, TQXPagePropertyKind kind,
                                        std::u16string_view name = {}, int sectionID = 0) {
    return Find(kind, range, name, sectionID);
  }
  TQXRTFDataBlock* FindAny(TQXPagePropertyKinds kinds, TQXPagePropertyRanges ranges) const;
  TQXRTFDataBlock* FindAnyName(std::u16string_view name) const;
  TQXRTFDataBlock* FindItemID(int id) const;
  TQXRTFDataBlock* FindBody() { return Find(qxIsBody, qxraOnAllPages); }
  // These create what they do not find. The second ignores names and asks for no reformat.
  TQXRTFDataBlock* Get(TQXPagePropertyKind kind, TQXPagePropertyRange range, std::u16string_view name = {},
                       int sectionID = 0);
  TQXRTFDataBlock* Get(TQXPagePropertyKind kind, TQXPagePropertyRange range, int sectionID);
  TQXRTFDataBlock* Body() { return Get(qxIsBody, qxraOnAllPages); }
  TQXRTFDataBlock* Append(TQXPagePropertyKind kind, TQXPagePropertyRange range, std::u16string_view name = {},
                          int sectionID = 0);
  // The prefix with a number above all that follow it in the names of this kind.
  std::u16string UniqueName(TQXPagePropertyKind kind, std::u16string_view prefix) const;

  void DeleteText(TQXPagePropertyKind kind, TQXPagePropertyRange range, int sectionID = 0);
  void DeleteTexts(int sectionID);
  void DeleteTexts(TQXPagePropertyKind kind, int sectionID);
  void DeleteTexts(const std::function<bool(const TQXRTFDataBlock&)>& goes);
  void DeleteRTFData(TQXRTFDataBlock* block);  // ignores one that is not of this document

  // Both compare pointers only.
  bool Verify(const TQXRTFDataBlock* block) const { return blockIndex_.Contains(block); }
  bool VerifyPar(const TParagraph* par) const;
  bool Empty() const;
  TParagraph* FirstPar() const;  // of the first block that has one
  TParagraph* FirstBodyPar() const;
  void SelectBody();  // puts the cursor there

  // ---- Engines and other onlookers (document_engines.cpp) ----

  void SetRTFEngine(EngineLink* engine, bool attach);
  void RemoveEngineLinks() { engines_.clear(); }
  const std::vector<EngineLink*>& RTFEngines() const { return engines_; }
  // The one at work, else the cursor's, else the first.
  virtual EngineLink* RTFEngine() const;
  const EngineEvents& EditorEvents() const;  // of the editor that holds it; empty ones without
  EngineLink* WorkRTFEngine() const { return workEngine_; }
  void SetWorkRTFEngine(EngineLink* engine) { workEngine_ = engine; }
  virtual void BroadcastToEngines(EngineMessage code, EngineParam param = {},
                                  EngineLink* exceptFor = nullptr);
  void ReformatAll(bool initializeAll = false);
  void NeedReformat(bool need = true) { RTFEngineParams.needReformat = need; }
  // Between the two no engine is asked to reformat or repaint; the last End asks for both.
  virtual void BeginUpdateData();
  virtual void EndUpdateData();
  int LockedInt() const { return updateLocks_; }
  void UpdateReformatMode(bool formatToPrinter, bool doNotReformat = false);
  void UpdateReformatMode();
  virtual void StatusMsg(int code, std::u16string_view message);

  // Make every onlooker let go. Called by the block and by the text object.
  void ParagraphDies(TParagraph* par);
  void TextObjectDies(TQXTextObj* object);

  // ---- For the formatter and the painter ----

  TQXAbstractRTFDataBlockFormatter* Formatter() const { return formatter_; }
  void SetFormatter(TQXAbstractRTFDataBlockFormatter* formatter) { formatter_ = formatter; }
  void SetOwnedFormatter(std::unique_ptr<TQXAbstractRTFDataBlockFormatter> formatter);
  int NewSectionIDInReformat() const { return newSectionIDInReformat_; }
  void SetNewSectionIDInReformat(int id);  // stays 0 on label sheets

  // The tables of the latest formatting. One that has died since reads nullptr.
  int TableCount() const { return static_cast<int>(tables_.size()); }
  TParagraph* Table(int index) const { return tables_.at(index); }
  void AddTable(TParagraph* table);
  void ClearTables();

  // Lets hooks and engines alter the size of a page. The caller fills in the page, its number, size, margins,
  // column count and column flags, and reads them back.
  virtual void MeasurePage(TQXMeasurePageParam& param);
  virtual void DoBeforeFormatTable(TParagraph* table, bool& keepTogether);
  virtual void DoBeforeFormatTableRow(TParagraph* row, bool& keepRowTogether);
  virtual bool PaintBandHandled() const { return static_cast<bool>(InternalPaintBand); }
  virtual void PaintBand(EngineLink* engine, TCanvas& canvas, TParagraph* par, TQXRect& rect,
                         TQXPaintBandMode bandMode, TQXPaintModes paintModes);
  virtual void DoCALCObjectPaintEvent(TQXExTextObjectPaintCalcEventParams& params);
  virtual void DoCreateNewCell(int /*eventPar*/, int /*rowNr*/, int /*colNr*/, TParagraph*& /*cell*/,
                               bool& /*abort*/) {}
  virtual void InternalEnterBand(TParagraph* /*par*/) {}
  virtual void InternalLeaveBand(TParagraph* /*par*/) {}

  // ---- Sections, headers and footers (sections.cpp) ----

  TQXRTFSectionProps* GetSectionProps(int id);  // made when missing; the default layout for 0 and below
  TQXRTFSectionProps* FindSectionProps(int id) const;
  TQXRTFSectionProps* AddSectionProps();
  // Removed sections stay alive until the document is cleared.
  void DeleteSectionProps(int id);
  void ClearSectionProps();
  int SectionPropertyCount() const { return static_cast<int>(sections_.size()); }
  TQXRTFSectionProps* SectionProperty(int index) const;
  int LastSectionID() const { return lastSectionID_; }
  void SetLastSectionID(int id) { lastSectionID_ = id; }
  TQXRTFSectionProps* GetPageProps(int pageNr);  // from 0
  TQXRTFSectionProps* GetPageProps(const TParagraph* par);
  TQXRTFSectionProps* GetCurrPageProps();
  TQXRTFSectionProps*
  GetLogicalPageProps();  // the cursor's page as it was laid out; valid until the next call
  bool HasLandscapeSections() const;
  SpecialText FindSpecialText(const SpecialTextQuery& query);
  bool HasSpecialTextForLastPage() const;

  // ---- Loading (loading.cpp, inserting.cpp) ----

  // The reader for a format's name, else for the first bytes, else for the extension.
  virtual const TQXReaderClass* GetReaderClass(TStream& source, std::u16string_view format,
                                               std::u16string_view fileExtension = {});
  // A load that fails or throws leaves the text as it was.
  bool LoadFromStream(TStream& source, const LoadRequest& request);
  bool LoadFromStream(TStream& source, std::u16string_view formatName, bool insertText = false);
  bool LoadFromStream(TStream& source, TQXCustomTextReader& reader, bool insertText = false);
  bool LoadFromFile(std::u16string_view fileName, std::u16string_view formatName, bool insertText = false);
  bool LoadFromFile(std::u16string_view fileName, TQXCustomTextReader& reader, bool insertText = false);
  bool SetANSIString(std::string_view source, std::u16string_view formatName);
  // These read into a new block and leave the text of the document alone.
  TQXRTFDataBlock* LoadFromStreamWithReader(TStream& stream, TQXCustomTextReader& reader, bool onlyBody,
                                            const TQXIOAfterLoadWithReader& afterLoadEvent = {});
  TQXRTFDataBlock* LoadFromStringWithReader(std::string_view bytes, TQXCustomTextReader& reader,
                                            bool onlyBody,
                                            const TQXIOAfterLoadWithReader& afterLoadEvent = {});
  TQXRTFDataBlock* LoadRTFDataBlock(TStream& source, std::u16string_view formatName,
                                    std::u16string_view filenameAndPath = {}, uint32_t firstCharAttr = 0,
                                    TQXPagePropertyKind destKind = qxIsBody);

  // Blocks made within a transaction are the new ones. A commit deletes unnamed headers and footers: the old
  // ones on request, and the new ones only together with the old.
  void TransactionStart();
  void TransactionCommit(bool deleteOldHeaderFooter, bool deleteNewHeaderFooter);
  void TransactionRollback();

  // Moves the text of source to a place in dest (its end when empty) and deletes source. Returns where the
  // cursor should stand, if anywhere.
  TextPlace InsertRTFData(TQXRTFDataBlock* source, TQXRTFDataBlock* dest, TextPlace at,
                          InsertOptions options = {});
  TParagraph* AppendRTFData(TQXRTFDataBlock* source, TQXRTFDataBlock* dest);  // returns dest's last paragraph

  // ---- Joining (joining.cpp) ----

  // Appends copies of all paragraphs of a text, which may be one of any document, to one of this document.
  JoinedText AppendText(TQXRTFDataBlock& source, TQXRTFDataBlock& target, const JoinOptions& options = {});
  TQXRTFSectionProps* AppendAsSection(Document& from, TQXAppendAsSectionOptions options = {});

  // ---- Saving (saving.cpp) ----

  virtual const TQXWriterClass* GetWriterClass(std::u16string_view format,
                                               std::u16string_view fileExtension = {});
  bool SaveToStream(TStream& stream, std::u16string_view formatName);
  bool SaveToStream(TStream& stream, const SaveRequest& request);
  bool SaveSelectionToStream(TStream& stream, const SaveRequest& request);
  bool SaveSectionToStream(const TextSpan& range, TStream& stream, std::u16string_view formatName,
                           std::u16string_view fileExtension = {});
  bool SaveToStreamWithWriter(TStream& stream, TQXCustomTextWriter& writer, bool onlySelection = false,
                              TQXRTFDataBlock* displayedText = nullptr);
  std::string AsANSIString(std::u16string_view formatName);

  // ---- Walks and code objects (walks.cpp, code_objects.cpp) ----

  // Blocks are walked from the last to the first. The last two return how many objects they visited.
  void LoopAllPar(const TQXOnLoopAllParCallback& callback, TQXRTFDataBlock* onlyFrom = nullptr);
  int LoopAllObj(const TQXOnLoopAllObjCallback& callback, TQXRTFDataBlock* onlyFrom = nullptr);
  int LoopAllInplaceEditor(const TQXOnLoopInplaceEditorCallback& callback, const InplaceEditorLoop& loop);

  // When both the name and the source are compared, the pattern for the source is the last argument.
  TextPlace CodeLocate(std::u16string_view name, TQXTextObjType code, TQXTextObjModes modes,
                       TQXCodeLocateOptions options, std::u16string_view sourcePattern = {});
  struct CodeSelectOptions {
    bool onlyText;  // without the two objects
    bool stopAtParEnd;
  };
  bool CodeSelect(std::u16string_view name, TQXTextObjType code, CodeSelectOptions extent,
                  TQXCodeLocateOptions options);
  RangeSelector CodeLocatePair(std::u16string_view formatName, bool global = true);

  // These search startWith first, and then the other blocks.
  TParagraph* FindParByName(std::u16string_view name, TQXRTFDataBlock* startWith = nullptr,
                            const ParagraphFilter& filter = {}) const;
  TParagraph* FindTableByName(std::u16string_view name, TQXRTFDataBlock* startWith = nullptr) const;
  TParagraph* FindParWithText(std::u16string_view text, TQXRTFDataBlock* startWith = nullptr) const;
  void ListNamesAndCommands(TQXGetCellCommandNamesModes modes, TStringList& list) const;
  // Gives the text objects that show the object its size; with modes, those that have one, which they lose.
  void UpdateObjWidths(TQXObject* object, TQXTextObjModes modes = {});

  // ---- Calculations (calculation.cpp) ----

  bool RecalcText(bool pars, bool fields);
  TParagraph* CurrentCalcPar() const { return currentCalcPar_; }
  void SetCurrentCalcPar(TParagraph* par) { currentCalcPar_ = par; }
  std::optional<double> GetParValue(TParagraph* par);
  // The value of the n-th cell to the left of CurrentCalcPar, or above it. Without a number: 0, and
  // getCellValueError is set.
  double GetLeftParValue(int n);
  double GetPreviousRowValue(int n);
  NamedSum GetNamedCalcParValue(std::u16string_view name);
  NamedSum GetNamedParValue(std::u16string_view name);
  NamedSum GetNamedCalcParValueOnPage(std::u16string_view name, int pageNr);

  // ---- Embedded objects and linked content (embedded_objects.cpp, linked_content.cpp, element_styles.cpp)
  // ----

  // Keeps the object until the document is cleared; with qxfStoreQXObjectsInRTFDataProps the properties do.
  TQXObject* AdoptQXObject(std::unique_ptr<TQXObject> object);
  void ClearAllQXObjects();  // text objects that show one are left without
  bool VerifyQXObject(const TQXObject* object) const;
  TQXObject* LocateQXObject(std::u16string_view fileName) const;  // by stream name or file name

  virtual std::string RequestHTTPString(TQXCustomTextReader* reader, std::u16string_view loadPath,
                                        std::u16string_view url);
  virtual bool RequestHTTPImage(TQXCustomTextReader* reader, std::u16string_view loadPath,
                                std::u16string_view url, TQXTextObj* textObject);
  virtual std::u16string HTTPPrepareURL(std::u16string_view url, std::u16string_view loadPath);
  void PrepareImageforSaving(TQXCustomTextWriter& writer, TQXTextObj* textObject, bool& dontSave,
                             std::u16string& embedImageName);
  void DoAfterImageSaving(TQXCustomTextWriter& writer, TQXTextObj* textObject);
  void EvaluateXMLTag(TQXCustomTextReader& reader, TQXCustomHTMLTag*& tag, bool& handled);
  // The attributes that an element of HTML starts with.
  virtual std::unique_ptr<TQXTextStyle> RequestStyle(std::u16string_view styleName, int numberLevel = 0);
  virtual void ListAttachedImages(TQXCustomTextWriter& /*writer*/, TQXTextObj* /*object*/,
                                  std::u16string_view /*fileName*/) {}
  virtual void FinalizeMIME(TQXCustomTextWriter& /*writer*/) {}

  // ---- Undo (undo/document_undo.cpp) ----

  DocumentUndo& UndoState() const { return *undo_; }
  TQXUndoStack* UndoStack();
  void SetGlobalUndoStack(TQXUndoStack* stack);  // one that several documents share
  bool Undo();                                   // returns whether the text must be formatted again
  bool Redo();
  bool CanUndo();
  bool CanRedo();
  TQXUndoKind UndoKind();
  void UndoDisable();  // calls nest
  void UndoEnable();
  void UndoLock(bool lock);  // the same, and UndoClear does nothing meanwhile
  // Stores the cursor's whole block, and nothing more until the end.
  void UndoStreamStart(TQXUndoKind kind);
  void UndoStreamEnd();
  void UndoChange();
  void UndoClear();
  void NewUndolevel();
  void AlwaysNewUndolevel();
  void StartUndolevel();
  bool EndUndolevel();
  void UndoStoreComplete(bool asStream);
  void UndoBufferSaveCurrentTable(TQXUndoKind kind);
  // Called before a change, with the paragraph that it concerns.
  void UndoBufferSaveTo(TQXTextStyle* style, TQXUndoType type, TQXUndoKind kind, int posInPar = 0,
                        bool saveInRedoBuffer = false);

  // ---- Events. Those named Intern are the editing layer's, and run before the host's. ----

  std::function<void(Document&, TStream&, TQXCustomTextReader&, bool onlyBody, bool& abort)>
      BeforeLoadFromStream;
  TQXIOAfterLoadWithReader AfterLoadFromStream;
  std::function<void(Document&, TQXCustomTextWriter&, TStream&, TQXRTFDataBlock*, const TextSpan&)>
      BeforeSaveToStream;
  // A writer leaves the object out when the first sets it to nullptr.
  std::function<void(TQXCustomTextWriter&, TQXTextObj*&object)> BeforeSaveTextObject, AfterSaveTextObject;
  std::function<void(TQXObject&, std::u16string_view streamName, TQXOCurrState, bool& done)>
      OnTextObjectLoadStream;
  // The same events of the editor that holds the document are asked before these.
  decltype(EngineEvents::OnRequestHTTPString) OnRequestHTTPString;
  decltype(EngineEvents::OnRequestHTTPImage) OnRequestHTTPImage;
  decltype(EngineEvents::OnGetSpecialText) OnGetSpecialText;
  std::function<void(Document&, TQXCustomTextReader&, TQXCustomHTMLTag*& tag, bool& handled)>
      OnEvaluateXMLTag;
  std::function<void(Document&, TQXRTFProps*, std::u16string_view styleName, int numberLevel,
                     std::unique_ptr<TQXTextStyle>& style)>
      OnRequestStyleEvent;

  std::function<void(Document&, TQXRTFDataBlock* block, bool& abort)> BeforeEditRTFBlock;
  std::function<void(Document&, TParagraph* par, TParagraph* textBoxPar)> AfterChangeTextBoxPar;
  std::function<void(Document&, TParagraph*, TQXParagraphType, bool& mayDelete)> OnCheckParagraphDeletion;
  std::function<void(Document&, const TParagraph*, std::u16string& parClass)> OnMapParagraphToParClass;
  std::function<void(Document&, TQXUndoStack*)> OnUndoChange;
  std::function<void(Document&, TParagraph*, int posInPar, TQuorileUndoObject&)> AfterApplyUndoObject;
  std::function<void(Document&, int code, std::u16string_view message, uint32_t milliseconds)> OnStatus;
  std::function<void(Document&, bool& pars, bool& fields)> OnRecalcText;
  // For whoever keeps a table of paragraphs or text objects.
  std::function<void(TParagraph*)> OnParagraphDies;
  std::function<void(TQXTextObj*)> OnTextObjectDies;

  std::function<void(Document&, TQXMeasurePageParam&)> InternOnMeasurePage_PaintEngine, InternOnMeasurePage;
  // Gives the places where the word may be broken, counted from its start.
  std::function<void(TQXRTFDataBlock*, TParagraph*, int wordStart, int wordLength, std::vector<int>& hyphens)>
      OnHyphenate;
  std::function<void(Document&, TParagraph*, bool&keepTogether)> BeforeFormatTable, BeforeFormatTableRow;
  std::function<void(EngineLink*, TCanvas&, TParagraph*, TQXRect&, TQXPaintBandMode, TQXPaintModes)>
      OnPaintBand, InternalPaintBand;
  std::function<void(TQXExTextObjectPaintCalcEventParams&)> InternObjectPaintCalc;

  std::function<void(Document&, std::u16string_view dataSetName, TQXDataSetAbstractAdapter*& adapter,
                     TParagraph* grid, TParagraph* row, TParagraph* cell, TParagraph* templateRow,
                     TQXGridUpdateModes mode)>
      OnGridUpdateGetDataAdapter;
  std::function<void(Document&, TQXGridUpdateProcessRowState, TQXGridUpdateModes mode, TParagraph* grid,
                     std::u16string_view dataSetName, std::u16string_view masterName,
                     TQXGridUpdateClientRows* client)>
      OnGridUpdateProcessRow;

 protected:
  // A derived document makes blocks of its own class.
  virtual std::unique_ptr<TQXRTFDataBlock> NewBlock();

 private:
  friend class TQXRTFDataBlock;
  class Load;

  void TakeBackPlainTextAttr();
  void RefileBlock(TQXRTFDataBlock& block, const std::function<void()>& change);
  void DeleteBlock(int index);
  void TellOfDeath(TQXRTFDataBlock& block);
  TQXRTFSectionProps* NewSection(int id);
  std::u16string ExtensionForFormat(std::u16string extension) const;

  TPersistent* owner_ = nullptr;
  std::unique_ptr<TQXRTFProps> ownProps_;
  TQXRTFProps* props_ = nullptr;
  uint32_t documentBit_ = 0;

  TQXFormatOptions formatOptions_ = {qxDisableAutosizeTables};
  TQXFormatOptionsEx formatOptionsEx_ = {qxDontAddExternalFontLeading, qxDontInheritCellAttr,
                                         qxfAutoRestartSimpleNumbering};
  TQXFormatOptionsEx2 formatOptionsEx2_ = {qxfUseKerning, qxfNewKeepNSupport};
  TQXFormatOptionsEx3 formatOptionsEx3_;
  TQXWebPageFormat asWebpage_;
  bool modified_ = false;
  std::vector<std::u16string> classNames_;
  std::unordered_map<std::u16string, int> classNumbers_;

  std::vector<std::unique_ptr<TQXRTFDataBlock>> blocks_;
  BlockIndex blockIndex_;
  std::unique_ptr<PageReferences> pageReferences_;
  int lastTransactionID_ = 0;
  int openTransactionID_ = 0;  // 0 for none

  std::vector<EngineLink*> engines_;
  EngineLink* workEngine_ = nullptr;
  int updateLocks_ = 0;
  bool inRepaintBroadcast_ = false;
  uint32_t statusTime_ = 0;

  std::unique_ptr<TQXAbstractRTFDataBlockFormatter> ownedFormatter_;
  TQXAbstractRTFDataBlockFormatter* formatter_ = nullptr;
  int newSectionIDInReformat_ = 0;
  std::vector<TParagraph*> tables_;
  std::unordered_map<const TParagraph*, int> tableIndexes_;
  TParagraph* currentCalcPar_ = nullptr;

  std::unique_ptr<TTextHeader> header_;
  std::unique_ptr<TQXRTFSectionProps> logicalPageProps_;
  std::vector<std::unique_ptr<TQXRTFSectionProps>> sections_, removedSections_;
  std::unordered_map<int, TQXRTFSectionProps*> sectionsByID_;
  int lastSectionID_ = 0;

  std::vector<std::unique_ptr<TQXObject>> objects_;
  std::unordered_set<const TQXObject*> objectSet_;

  std::unique_ptr<TQXLabelDef> labelDef_;
  std::unique_ptr<TQXPrintParameter> printParameter_;
  std::unique_ptr<TQXRTFExtraDataCollection> variables_;
  std::unique_ptr<TQXFont> defaultFont_;
  std::unique_ptr<TQXOwnedCharAttrInterface> defaultAttr_, ansiTextAttr_;
  struct PlainTextChange {
    TQXCharAttr before, after;
  };
  std::optional<PlainTextChange> plainTextChange_;  // what the loaded text has made of ansiTextAttr_
  std::array<std::unique_ptr<TCharacterAttr>, kSpecialTextKinds> specialText_;
  std::unique_ptr<TQXRTFDataCursor> cursor_;
  std::unique_ptr<TQXObjectEnv> textObjects_;
  std::unique_ptr<DocumentUndo> undo_;
};

}  // namespace vexa
