// The editor's link for option sets, attributes and the settings of the document.
//
// The document's settings are staged here while there is no document, and reach the one that the editor makes
// itself; a foreign document keeps its own. Settings and events that are only stored are not repeated here:
// they are public members of Memo() (files, painterEvents, spellCheckStrategie, OnCheckProtection ...) and of
// RTFData() (settings).
#pragma once

#include <memory>
#include <optional>

#include "editor/base/editor_base.h"
#include "platform/runtime/component.h"
#include "wordproc/core/interfaces/selection_attr.h"
#include "wordproc/core/interfaces/stored_attr.h"

namespace vexa {

class TQXRTFBlobContents;

class EditorOptions : public EditorBase {
 public:
  // ---- How the editor behaves ----

  TQXEditOptions EditOptions() const;  // while it is read-only, without those that change tables and objects
  TQXEditOptionsEx EditOptionsEx() const { return Memo()->EditOptionsEx(); }
  TQXEditOptionsEx2 EditOptionsEx2() const { return Memo()->EditOptionsEx2(); }
  TQXEditOptionsEx3 EditOptionsEx3() const { return Memo()->editOptionsEx3; }
  void SetEditOptions(TQXEditOptions options) { Memo()->SetEditOptions(options); }
  void SetEditOptionsEx(TQXEditOptionsEx options);
  void SetEditOptionsEx2(TQXEditOptionsEx2 options) { Memo()->SetEditOptionsEx2(options); }
  void SetEditOptionsEx3(TQXEditOptionsEx3 options) { Memo()->editOptionsEx3 = options; }
  TProtectProp ProtectedProp() const { return Memo()->ProtectedProp(); }
  void SetProtectedProp(TProtectProp prop) { Memo()->SetProtectedProp(prop); }
  bool FormCompletion() const { return Has(ppAllExceptForEditFields); }  // only edit fields can be changed
  void SetFormCompletion(bool on);
  bool Inserting() const;  // false overwrites
  void SetInserting(bool inserting);

  // One option of any set of the editor, the view or the protection.
  bool Has(TQXEditOption option) const { return EditOptions().Has(option); }
  bool Has(TQXEditOptionEx option) const { return EditOptionsEx().Has(option); }
  bool Has(TQXEditOptionEx2 option) const { return EditOptionsEx2().Has(option); }
  bool Has(TQXEditOptionEx3 option) const { return EditOptionsEx3().Has(option); }
  bool Has(TQXViewOption option) const { return Memo()->Has(option); }
  bool Has(TQXViewOptionEx option) const { return Memo()->Has(option); }
  bool Has(TQXViewOptionEx2 option) const { return Memo()->Has(option); }
  bool Has(TProtectPropFlag option) const { return ProtectedProp().Has(option); }

  // The formats of a load or save that names none, and option words for all.
  const std::u16string& TextLoadFormat() const { return Memo()->files.textLoadFormat; }
  const std::u16string& TextSaveFormat() const { return Memo()->TextSaveFormat(); }
  const std::u16string& TextLoadSaveOptions() const { return Memo()->files.textLoadSaveOptions; }
  void SetTextLoadFormat(std::u16string_view format) { Memo()->files.textLoadFormat = format; }
  void SetTextSaveFormat(std::u16string_view format) { Memo()->SetTextSaveFormat(format); }
  void SetTextLoadSaveOptions(std::u16string_view words) { Memo()->files.textLoadSaveOptions = words; }

  // ---- The document's settings ----

  TQXFormatOptions FormatOptions() const;
  TQXFormatOptionsEx FormatOptionsEx() const;
  TQXFormatOptionsEx2 FormatOptionsEx2() const;
  TQXFormatOptionsEx3 FormatOptionsEx3() const;
  TQXWebPageFormat AsWebpage() const;
  TQXObjectWriteRTFModeGlobal WriteObjectMode() const;
  void SetFormatOptions(TQXFormatOptions options);
  void SetFormatOptionsEx(TQXFormatOptionsEx options);
  void SetFormatOptionsEx2(TQXFormatOptionsEx2 options);
  void SetFormatOptionsEx3(TQXFormatOptionsEx3 options);
  void SetAsWebpage(TQXWebPageFormat format);
  void SetWriteObjectMode(TQXObjectWriteRTFModeGlobal mode);
  void SetOnRequestStyle(decltype(Document::OnRequestStyleEvent) handler);

  // To write one, Assign to it.
  TTextHeader* Header();  // the default page layout
  TQXRTFExtraDataCollection* RTFVariables();
  TQXPrintParameter* PrintParameter();
  TQXLabelDef* LabelDef() const { return RTFData()->LabelDef(); }
  TQXRTFBlobContents& RTFText();  // a text for Loaded to put into the document

  TCharacterAttr* HiddenTextAttr() const { return RTFData()->SpecialTextAttr(qxHiddenText); }
  TCharacterAttrTags* InsertPointAttr() const { return RTFData()->SpecialTextAttr(qxInsertpoints); }
  TCharacterAttrTags* HyperlinkTextAttr() const { return RTFData()->SpecialTextAttr(qxHyperlink); }
  TCharacterAttrTags* SPANObjectTextAttr() const { return RTFData()->SpecialTextAttr(qxSPANStyle); }
  TCharacterAttr* AutomaticTextAttr() const { return RTFData()->SpecialTextAttr(qxAutomaticText); }
  TCharacterAttr* ProtectedTextAttr() const { return RTFData()->SpecialTextAttr(qxProtectedText); }
  TCharacterAttrTags* BookmarkTextAttr() const { return RTFData()->SpecialTextAttr(qxBookmarkedText); }
  TCharacterAttr* FieldObjectTextAttr() const { return RTFData()->SpecialTextAttr(qxFieldTextObjects); }

  virtual void LoadPropertiesFromDFM();  // hands the staged settings to the document
  void Loaded() override;                // all settings are made; a new window calls it when nobody has

  // ---- Attributes (attributes.cpp) ----

  TQXOwnedCharAttrInterface& DefaultAttr() const {
    return *RTFData()->ANSITextAttr();
  }  // of text without any
  TQXCurrentWritingmodeAttrInterface& WritingAttr() const { return TextCursor()->WritingTextAttr(); }
  TQXSelectedTextAttrInterface& SelectedTextAttr() const { return TextCursor()->SelectedTextAttr(); }
  TQXStoredCharAttrInterface& AttrHelper() const;

  // These mean the selection, or without one the cursor's paragraph.
  std::optional<int> AGet(uint8_t code) const;
  void ASet(uint8_t code, int value);
  void ADel(uint8_t code);
  void ASetAdd(uint8_t code, uint32_t bits);
  void ASetDel(uint8_t code, uint32_t bits);
  bool TabstopAdd(int twips, TTabKind kind, TTabFill fill, int colorNr);
  bool TabstopDelete(int twips);
  void TabstopClear();
  bool AHasStyleDef(uint8_t code) const;  // the style of the cursor's paragraph defines it

  // The numbers by which attributes name fonts, styles and colours. New fonts and colours are added.
  int GetFontNr(std::u16string_view name);
  std::u16string GetFontName(int nr) const;
  int GetStyleNrForName(std::u16string_view name) const;  // 0 for none
  std::u16string GetStyleNameForNr(int nr) const;
  int GetColorNr(Colour colour);
  Colour NrToColor(int index) const;
  Colour GetTextColor(int index) const { return NrToColor(index); }
  void SetTextColor(int index, Colour colour);
  int TextColorCount() const;

 protected:
  explicit EditorOptions(TComponent* owner);
  ~EditorOptions() override;

 private:
  struct Staged;

  bool IsStaging() const { return !ValuesLoaded() || !Memo()->HasData(); }
  template <class Options>
  void ChangeFormat(std::optional<Options>& staged, Options current, Options wanted,
                    void (Document::*set)(Options));
  void MeasureAllAgain();
  TQXSelectedTextAttrInterface& AttrToChange();

  std::unique_ptr<Staged> staged_;
  std::unique_ptr<TQXRTFBlobContents> rtfText_;
};

}  // namespace vexa
