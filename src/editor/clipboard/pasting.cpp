// Taking the best format from the clipboard and inserting it.
#include <algorithm>

#include "editor/editor.h"
#include "platform/properties/component_stream.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/runtime/scope_exit.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/clipboard_security.h"
#include "wordproc/core/io/reader.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {
namespace {

// Empty when the length does not fit the block.
std::string PrivateBlockContents(std::string_view block) {
  constexpr size_t kLengthSize = 4;
  if (block.size() < kLengthSize) return {};
  size_t length = 0;
  for (size_t i = kLengthSize; i-- > 0;) length = length << 8 | static_cast<uint8_t>(block[i]);
  if (length > block.size() - kLengthSize) return {};
  std::string bytes(block.substr(kLengthSize, length));
  CryptInternalClipboardData(bytes);
  return bytes;
}

std::string TextOfBlock(int format, std::string_view block) {
  if (format == EditorClipboard::FormatRTF()) return std::string(block);  // it may hold binary data
  if (format == kClipboardUnicodeText) {
    size_t size = 0;
    while (size + 1 < block.size() && (block[size] != 0 || block[size + 1] != 0)) size += 2;
    return std::string(block.substr(0, size));
  }
  std::string text =
      format == EditorClipboard::FormatQXTSec() ? PrivateBlockContents(block) : std::string(block);
  return text.erase(std::min(text.find('\0'), text.size()));
}

std::optional<TPicture> PictureOn(const ClipboardContents& contents, std::initializer_list<int> formats) {
  for (const int format : formats) {
    const auto block = contents.find(format);
    if (block == contents.end()) continue;
    try {
      TPicture picture =
          TPicture::FromBytes({reinterpret_cast<const uint8_t*>(block->second.data()), block->second.size()});
      if (!picture.Empty()) return picture;
    } catch (const Error&) {
      continue;  // another of its formats may be readable
    }
  }
  return std::nullopt;
}

bool IsDigit(char16_t c) {
  return c >= u'0' && c <= u'9';
}

// Whether a pasted word needs no space between itself and this character.
bool SeparatesWords(char16_t c, std::u16string_view alsoThese) {
  constexpr std::u16string_view kSeparators = u"\x01\x02\x03\t\n\r \u00A0():<>";
  return kSeparators.find(c) != kSeparators.npos || alsoThese.find(c) != alsoThese.npos;
}

}  // namespace

bool EditorClipboard::MayPaste() {
  if (Refuses(qxSecDontAllowPaste) || keyInLock ||
      (clipboardOptions.Has(qxcoDontPasteWhenTextIsSelected) && IsSelected()) || !CheckHasBody() ||
      !Changing())
    return false;
  TParagraph* par = ActiveParagraph();
  return par && !(Has(qxNoEditOutsideTable) && !par->Cell()) &&
         !Memo()->IsProtected(par, ActivePosInPar(), true).HasAny({qxNoInsertPar, qxNoInsertChar});
}

std::u16string EditorClipboard::PasteOptions() {
  const bool inField = EnclosingField() != nullptr;
  std::u16string options = textLoadFormatClipboard + u"-WaitForFragment,";
  if (clipboardOptions.Has(qxcoDontPasteGraphics) || (inField && Has(qxDontAllowDragImagesInFields)))
    options += u"-noimages,";
  if (!clipboardOptions.Has(qxcoAlsoPasteRTFVariables)) options += u"-novariables,";
  if (inField && !Has(qxEnableDragFieldsInFields)) options += u"-nomergefields,";
  if (!clipboardOptions.Has(qxcoPasteAsNestedTable)) options += u"-dontnesttable,";
  if (clipboardOptions.Has(qxcoDontPasteFonts)) options += u"-ignorefonts,";
  if (clipboardOptions.Has(qxcoDontPasteFontSizes)) options += u"-ignorefontsize,";
  return options + u"-clipboardoperation,";
}

bool EditorClipboard::PasteFromClipboard(TQXPasteTextMode mode) {
  if (!MayPaste()) return false;
  Document& document = *RTFData();
  bool pasted = false;
  {
    const Restored busy(Memo()->files.inClipboardOP, true);
    const Restored pasting(currentPasteMode_, mode);
    const bool withUndo = TextCursor()->RecordsUndo();
    const bool asStream = withUndo && clipboardOptionsEx.Has(qxcoUndoModeIsSaveAsStream);
    document.NewUndolevel();
    const UndoStep step(document, withUndo);
    if (withUndo) document.UndoBufferSaveTo(nullptr, qxuStoreCursorPosAbsoluteIndex, qxutPaste);
    if (asStream) {
      document.UndoStoreComplete(true);
      document.UndoDisable();
    }
    const ScopeExit recordAgain([&] {
      if (asStream) document.UndoEnable();
    });
    document.NeedReformat();
    pasted = PasteContents(*GetClipboard());
  }
  document.NewUndolevel();
  if (pasted) ChangeApplied();
  ReformatAll();
  UpdateEditBox();
  Invalidate();
  return pasted;
}

bool EditorClipboard::PasteContents(const ClipboardContents& contents) {
  if (contents.contains(FormatQXTStyle())) return PasteFormat(contents.at(FormatQXTStyle()));
  const std::pair<int, TQXClipboardOption> textFormats[] = {{FormatQXTSec(), qxcoDontPasteQXT},
                                                            {FormatQXT(), qxcoDontPasteQXT},
                                                            {FormatHTM(), qxcoDontPasteHTML},
                                                            {FormatRTF(), qxcoDontPasteRTF},
                                                            {kClipboardUnicodeText, qxcoDontPasteUNICODE},
                                                            {kClipboardText, qxcoDontPasteANSI}};
  for (const auto& [format, refusal] : textFormats) {
    const bool rtfIsBetter = format == FormatHTM() && contents.contains(FormatRTF()) &&
                             !clipboardOptions.Has(qxcoPasteHTMLWhenAvailable);
    if (!contents.contains(format) || clipboardOptions.Has(refusal) || rtfIsBetter) continue;
    if (const std::optional<bool> pasted = PasteText(contents, format)) return *pasted;
  }
  if (contents.contains(kClipboardComponent)) return PasteComponent(contents.at(kClipboardComponent));
  if (clipboardOptions.Has(qxcoDontPasteGraphics)) return false;
  const auto picture =
      PictureOn(contents, {kClipboardMetafile, kClipboardOldMetafile, kClipboardPicture, kClipboardBitmap});
  return picture && PastePicture(*picture);
}

// ---- Text

// Nothing when no reader knows the format.
std::optional<bool> EditorClipboard::PasteText(const ClipboardContents& contents, int format) {
  const std::u16string name = ClipbrdFormatName(format == FormatQXTSec() ? FormatQXT() : format);
  const auto& readers = Enviroment()->ReaderList();
  const auto known =
      std::ranges::find_if(readers, [&](const auto* each) { return each->UseForFilterName(name); });
  if (known == readers.end()) return std::nullopt;
  const std::string bytes = TextOfBlock(format, contents.at(format));
  if (bytes.empty()) return false;

  const std::unique_ptr<TQXCustomTextReader> reader = (*known)->create(*RTFData());
  std::u16string options = PasteOptions();
  if (format == FormatHTM()) {
    options += u"-IgnoreSpan,-UTF8,";
    reader->load.defaultImage = PictureOn(contents, {kClipboardBitmap});
  }
  if ((format == kClipboardText || format == kClipboardUnicodeText) &&
      !clipboardOptions.Has(qxcoPastedANSIDoesNotInheritParAttr))
    options += u"-inheritparattr,";
  reader->SetLoadHTMLOptions({loIgnoreTextOutsideOfBodyTag});
  if (currentPasteMode_ == qxPasteAsText || currentPasteMode_ == qxPasteSimplified)
    reader->SetLoadOptions(reader->LoadOptions() | TLoadOptions{loIgnoreStylesheet, loIgnoreUnknownStyles});
  reader->SetOptions(name + options);
  return ReadPasted(bytes, *reader);
}

bool EditorClipboard::ReadPasted(std::string_view bytes, TQXCustomTextReader& reader) {
  if (debugMode.Has(qxClipDebug)) KeepForDebugging(u"clpbrd.txt", bytes);
  TQXRTFDataCursor& cursor = *TextCursor();
  const int selectedCells = cursor.ParBlockCount();
  const bool wholeTable = IsWholeTableSelected();
  if (IsSelected() && ClearSelection({.makesRoom = true}).isProtected) return false;
  // Copied cells fill those that are selected, and put no rows between them.
  const bool fillsCells = selectedCells > 0 && !wholeTable;
  if (fillsCells) cursor.SelectCell(cursor.ActiveParagraph());
  const char16_t behind = CPChar();
  const bool insideWord = CPPosInPar() > 0 && !SeparatesWords(CPPrevChar(), u"!./?\\,;");
  const bool wordFollows =
      !clipboardOptions.Has(qxcoDontAutoAppendSpace) && !insideWord && !SeparatesWords(behind, u"!./?\\,;");

  TMemoryStream stream(bytes);
  const bool replacesAll =
      clipboardOptions.Has(qxcoDoNotUseInsertMode) || currentPasteMode_ == qxPasteCompleteDocument;
  const auto filter = [this](auto&&... arguments) { InsertClipboardData(arguments...); };
  const bool loaded = Memo()->LoadFromStream(
      stream, {}, {.insertText = !replacesAll, .reader = &reader, .afterLoadEvent = filter});
  if (fillsCells) HideSelection();
  if (wholeTable) LeaveRoomOfTable();
  if (!loaded)
    return currentPasteMode_ == qxPasteAsInputString || currentPasteMode_ == qxPasteAsInputStringMultiLine;
  const bool insideNumber = IsDigit(CPPrevChar()) && IsDigit(behind);
  if (wordFollows && !insideNumber && !replacesAll && !SeparatesWords(CPPrevChar(), {})) {
    const Restored inserting(cursor.switches.inserting, true);
    InputString(u" ");
  }
  return true;
}

// ---- Objects and pictures

bool EditorClipboard::PasteComponent(std::string_view bytes) {
  const std::optional<StoredComponent> stored = ReadComponent(bytes);
  if (!stored) return false;
  TQXTextObj holder(qxobjImage);
  holder.SetDataCollection(RTFData());
  TMemoryStream stream(bytes);
  TQXObject* object = holder.LoadVCLBinary(FromSystem(stored->className), &stream);
  return object && PasteObject(object, nullptr, {});
}

bool EditorClipboard::PastePicture(const TPicture& picture) {
  std::unique_ptr<TQXObject> object = TextObjects()->NewQXObjectFromData(picture);
  if (!object) return false;
  const TTextHeader& page = *Header();
  const double width = MulDiv(picture.Width(), kTwipsPerInch, QXScreenPixelsPerInch);
  const double height = MulDiv(picture.Height(), kTwipsPerInch, QXScreenPixelsPerInch);
  const double fit = std::min(page.TextAreaWidth() / width, page.TextAreaHeight() / height);
  TQXSize size;
  if (fit > 0 && fit < 1) {
    size = {Round(width * fit), Round(height * fit)};
    object->SetWidthTW(size.cx);
    object->SetHeightTW(size.cy);
  }
  TQXObject* const shown = object.get();
  return PasteObject(shown, std::move(object), size);
}

// The object is either a new one, which comes with its owner, or one that the document holds.
bool EditorClipboard::PasteObject(TQXObject* object, std::unique_ptr<TQXObject> owned, TQXSize size) {
  insertedObj_ = nullptr;
  if (BeforePasteImage) BeforePasteImage(*RTFData(), object);
  if (!object) return false;
  const BlockRecording recording(CursorOnText(), TextCursor()->RecordsUndo());
  const bool isNew = object == owned.get();
  TQXTextObj* inserted = isNew ? TextObjects()->Insert(std::move(owned), {size.cx, size.cy})
                               : TextObjects()->InsertNewObject(qxobjImage);
  if (!inserted) return false;
  if (!isNew) {
    inserted->SetObjRef(object);
    inserted->GetWHFromContents();
  }
  if (AfterPasteImage) AfterPasteImage(*RTFData(), inserted);
  if (RTFData()->VerifyQXObject(object)) object->Compress();
  return true;
}

}  // namespace vexa
