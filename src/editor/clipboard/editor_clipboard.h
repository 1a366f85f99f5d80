// The editor's link for cut, copy and paste, the format brush and the list of fonts. All refusals are silent.
#pragma once

#include <functional>
#include <optional>

#include "editor/fields/editor_fields.h"
#include "platform/windows/clipboard.h"

namespace vexa {

// What passes the clipboard is also written to a file in the temporary folder.
enum TQXDebugModeFlag : uint8_t { qxClipDebug, qxClipSaveDebug };
using TQXDebugMode = Set<TQXDebugModeFlag>;

enum TQXFormatBrushModeFlag : uint8_t {
  qxBrushStyle,
  qxBrushCharProp,
  qxBrushParProp,
  qxTabstops,       // among the paragraph's attributes
  qxBrushContinue,  // it can be applied again
};
using TQXFormatBrushMode = Set<TQXFormatBrushModeFlag>;

constexpr int kBrushCursorShape = 1186;

enum TQXFontListAssignModeFlag : uint8_t {
  qxfla_Clear,
  qxfla_Screen,     // the installed ones
  qxfla_Favorites,  // those that the document uses most
  qxfla_InsertAtStart,
  qxfla_Seperator,
  qxfla_No_AT_Fonts,
  qxfla_OnlyPDFFonts,  // for the host's layer
};
using TQXFontListAssignMode = Set<TQXFontListAssignModeFlag>;

using TOnBeforeCopyEvent = std::function<void(bool& doIt)>;

// Attributes on their way to other text, which may be that of another document.
struct CarriedFormat {
  std::optional<std::string> parAttr, charAttr;  // as attribute text
  std::optional<std::u16string> styleName;
};

class EditorClipboard : public EditorFields {
 public:
  // ---- The formats (copying.cpp) ----

  static int FormatQXT() { return RegisterClipboardFormat("QUORILE Format"); }
  // The same for this process alone: a length of 32 bits, low byte first, and so many scrambled bytes.
  static int FormatQXTSec() { return RegisterClipboardFormat("QUORILE_X_Format"); }
  // Paragraph attributes, character attributes and style name with a byte 1 between them; "##" for none.
  static int FormatQXTStyle() { return RegisterClipboardFormat("QUORILE_X_Styles"); }
  static int FormatHTM() { return RegisterClipboardFormat("HTML Format"); }
  static int FormatRTF() { return RegisterClipboardFormat("Rich Text Format"); }
  static std::u16string ClipbrdFormatName(int format);  // of its reader and writer; empty for none

  // ---- Cut, copy and paste (copying.cpp, pasting.cpp). True when clipboard or text has changed. ----

  virtual bool CopyToClipboard(bool completeText = false);
  virtual bool CutToClipboard();  // deletes only what has reached the clipboard
  virtual bool PasteFromClipboard(TQXPasteTextMode mode = qxPasteStandard);

  // ---- The format brush (format_brush.cpp). There is one for all editors of the process. ----

  void BrushStart(TQXFormatBrushMode mode);
  void BrushApply();  // to the selection
  void BrushEnd();
  static bool BrushActive();
  void ShowBrushCursor(bool shown);  // else the shape that the pointer had before
  void CopyToClipboardAttr(TQXFormatBrushMode mode);

  // ---- The list of fonts (font_list.cpp) ----

  // Returns how many lines the favourites and their separator take.
  virtual int FontListAssign(TStringList& list, TQXFontListAssignMode modes);

  TQXClipboardOptions clipboardOptions;
  TQXSecurityModes securityOptions;
  std::u16string textSaveFormatClipboard, textLoadFormatClipboard;  // option words for every format
  TQXDebugMode debugMode;
  bool keyInLock = false;  // nothing is typed or pasted

  TOnBeforeCopyEvent BeforeCopyText, BeforeCutText;
  std::function<void(bool inCutToClipboard)> AfterCopyToClipboard;
  std::function<void(Document&, TQXTextObj* object)> AfterPasteImage;

 protected:
  using EditorFields::EditorFields;

 private:
  bool Refuses(TQXSecurityMode mode) const;
  bool MayCopy(const TOnBeforeCopyEvent& question);
  std::string WriteForClipboard(int format, bool completeText);
  ClipboardContents ContentsToCopy(bool completeText);
  void KeepForDebugging(std::u16string_view fileName, std::string_view bytes);

  bool MayPaste();
  std::u16string PasteOptions();
  bool PasteContents(const ClipboardContents& contents);
  std::optional<bool> PasteText(const ClipboardContents& contents, int format);
  bool ReadPasted(std::string_view bytes, TQXCustomTextReader& reader);
  bool PasteComponent(std::string_view bytes);
  bool PastePicture(const TPicture& picture);
  bool PasteObject(TQXObject* object, std::unique_ptr<TQXObject> owned, TQXSize size);

  CarriedFormat FormatAtCursor(TQXFormatBrushMode mode, const TParagraph* parWithAttributes);
  void ApplyFormat(const CarriedFormat& format);
  bool PasteFormat(std::string_view bytes);

  int orgCursorShape_ = 0;  // while the brush is shown
};

}  // namespace vexa
