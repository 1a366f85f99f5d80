// The editor's link for all ways in which a text enters or leaves: streams, strings, files, web addresses and
// style sheets. A format is a name with options ("RTF-nobinary,"); an empty one means TextLoadFormat or
// TextSaveFormat. A text that no reader knows, and a file that cannot be opened or written, throw.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "editor/text/editor_text.h"
#include "platform/files/stream.h"

namespace vexa {

class EQXNoWriterClassFound : public Error {
 public:
  using Error::Error;
};

enum TQXSaveToFileState : uint8_t { qxInSaveTextToFile, qxInSaveSelectionToFile };

enum TQXPasteTextMode : uint8_t {
  qxPasteStandard,
  qxPasteAsText,            // characters only, looking like the text at the cursor
  qxPasteSimplified,        // also images, and bold, italic and the like
  qxPasteCompleteDocument,  // undo brings back the text, but not the page setup or the styles
  qxPasteAsInputString,     // typed, as one line
  qxPasteAsInputStringMultiLine,
  qxPasteOnlyImage,
};

struct StringSaving {
  bool onlySelection = false;
  bool cellsAsParagraphs = false;
};

class EditorFiles : public EditorText {
 public:
  // ---- Loading (loading.cpp) ----

  // Into an empty document the text comes with its page layout; into another it is inserted at the cursor.
  // When no reader knows it, nothing is cleared.
  virtual bool LoadFromStream(TStream& stream, std::u16string_view format = {}, bool withClear = false);
  bool LoadFromBuffer(std::string_view bytes, std::u16string_view format = {}, bool withClear = false);
  // Without withClear the text is inserted, also into an empty document. A web address needs the download
  // module.
  virtual bool LoadFromFile(std::u16string_view fileName, bool withClear = true,
                            std::u16string_view format = {});
  // In place of the selection, or at the cursor.
  virtual bool LoadSelectionFromStream(TStream& stream, std::u16string_view format = {},
                                       bool selectText = false);
  bool LoadSelectionFromFile(std::u16string_view fileName, std::u16string_view format = {},
                             bool selectText = false);
  // Without withClear in place of the selection. Wide text holds a byte in each character, unless the format
  // is UNICODE or there are characters above 255.
  bool LoadFromString(std::string_view bytes, std::u16string_view format = {}, bool withClear = true);
  bool LoadFromString(std::u16string_view text, std::u16string_view format = {}, bool withClear = true);
  // Takes the document and the options of its view and layout from another editor.
  void Assign(const TPersistent* source) override;

  // ---- Saving (saving.cpp) ----

  virtual bool SaveToStream(TStream& stream, std::u16string_view format = {});
  virtual bool SaveSelectionToStream(TStream& stream, std::u16string_view format = {});
  // Without a format, and with "AUTO", the extension decides. A failure leaves an older file as it was.
  virtual bool SaveToFile(std::u16string_view fileName, bool selectionOnly = false,
                          std::u16string_view format = {});
  virtual std::string AsANSIString(std::u16string_view format, StringSaving how = {});  // bytes as written
  std::u16string SaveToString(std::u16string_view format, bool onlySelection = false);
  std::string GetPagesAsString(int fromPage, int toPage, std::u16string_view format);

  std::u16string LastFileName() const;  // that the document came from or was saved to
  void SetLastFileName(std::u16string_view name);
  const std::u16string& LastLoadFilePath() const { return lastLoadFilePath_; }
  const std::u16string& LastSaveFilePath() const { return lastSaveFilePath_; }

  // ---- The text as a value (strings.cpp) ----

  std::u16string AsString();  // formatted, in the default formats
  void SetAsString(std::u16string_view text);
  std::u16string SelectionAsString();
  void SetSelectionAsString(std::u16string_view text);
  std::u16string Text();  // plain, as far as the code page holds it
  void SetText(std::u16string_view text);
  std::u16string GetUNICODE(bool onlySelection = false);  // plain
  void SetUNICODE(std::u16string_view text, bool insertText = false);
  std::u16string SelText() const { return TextCursor()->GetSelText(); }
  void SetSelText(std::u16string_view text);  // it is selected afterwards

  // ---- Styles (style_sheets.cpp) ----

  virtual TQXRTFStyleCollection* ParStyles() const;  // these two: nullptr while there is no document
  TQXRTFNumberStyleCollection* NumberStyles() const;
  int ParStylePaint(std::u16string_view styleName, TCanvas& canvas,
                    const TQXRect& rect);  // returns the height
  // These two return how many paragraphs have the style.
  int ParStyleNormalizePar(std::u16string_view styleName);  // their characters lose their own attributes
  int ParStyleMarkForReformat(std::u16string_view styleName);
  // These two select the paragraph that they find.
  bool ParStyleLocateFirst(std::u16string_view styleName, TParagraph* startPar = nullptr);
  bool ParStyleCPMoveTo(std::u16string_view styleName);  // the next one, round the end
  int LoadCSSheet(std::u16string_view css, bool merge);  // returns the number of styles
  int LoadCSSFile(std::u16string_view fileName, bool merge);
  std::u16string SaveCSSheet();
  void SaveCSSFile(std::u16string_view fileName);

  // ---- Pasted and dropped text (pasted_text.cpp) ----

  // For the afterLoadEvent of a load: filters the block as currentPasteMode_ says. It sets the block to
  // nullptr when nothing remains to be inserted.
  virtual void InsertClipboardData(Document& document, TStream& stream, TQXCustomTextReader& reader,
                                   bool onlyBodyText, TQXRTFDataBlock*& loadedText);

  // ---- Events ----

  std::function<void(std::u16string_view fileName, std::u16string_view format, TQXSaveToFileState,
                     bool& abort)>
      BeforeOverwriteFile;
  std::function<void()> OnChangeLastFileName;
  std::function<void(TStream&, TQXCustomTextReader&, bool onlyBodyText, TQXRTFDataBlock*& loadedText,
                     TQXPasteTextMode& mode)>
      InternalBeforePasteText;
  TQXIOAfterLoadWithReader BeforePasteText;
  // The handler may put another object of the document in the image's place, or nullptr to drop it.
  std::function<void(Document&, TQXObject*& image)> BeforePasteImage;

  // Whether a text takes the styles that are there, and changes none.
  bool LoadsAsGuest(std::u16string_view format = {}) const;

 protected:
  using EditorText::EditorText;

  TQXPasteTextMode currentPasteMode_ = qxPasteStandard;
  TQXTextObj* insertedObj_ = nullptr;  // while BeforePasteImage runs

 private:
  std::u16string WebAddressOf(std::u16string_view name) const;
  bool LoadFromWeb(std::u16string_view address, bool withClear, std::u16string_view format);
  bool LoadSource(TStream& stream, bool withClear, std::u16string_view format);
  bool LoadInPlaceOfText(TStream& stream, std::u16string_view format,
                         const std::function<bool(TStream&)>& load);
  bool NamesRange(std::u16string_view format);
  bool ReplacesSelection(std::u16string_view format);
  void ClearFor(std::u16string_view format);
  void ShowBody();
  bool WriteFile(std::u16string_view fileName, bool selectionOnly, std::u16string_view format);
  bool WouldLoad(TStream& stream, std::u16string_view format);
  void FinishLoad();
  void DisplayInstantly();
  void SimplifyPasted(TQXRTFDataBlock& block, TQXPasteTextMode mode);
  void OfferPastedImages(TQXRTFDataBlock& block);

  std::u16string lastLoadFilePath_, lastSaveFilePath_;
};

}  // namespace vexa
