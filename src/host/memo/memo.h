// An editor as a host calls it. It keeps no text: every method works on the document that the editor shows
// at that moment.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "formats/xml/xml_schema.h"
#include "host/editor/host_editor.h"
#include "host/memo/page_images.h"
#include "vexa/host/editor.h"
#include "wordproc/core/interfaces/host_object.h"

namespace vexa {

class MemoInterfaces;

class TQXMemo final : public HostObject<IQXEditor> {
 public:
  TQXMemo(TQXDllRichText& editor, MemoInterfaces& objects) : editor_(editor), objects_(objects) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXMemo"};

  int Command(int id, int a, int b);                                        // commands.cpp
  std::u16string CommandStr(int id, int number, std::u16string_view text);  // text_commands.cpp; never throws

  Status Get_TextCursor(IQXTextCursor** cursor) override;
  Status FindHeader(int32_t range, WideArgument name, int32_t* id) override;
  Status FindFooter(int32_t range, WideArgument name, int32_t* id) override;
  Status GetXY(int32_t kind, int32_t* x, int32_t* y) override;
  Status SavePageAsMetafile(int32_t page, WideArgument fileName, int32_t options, int32_t reserved,
                            WordBool* done) override;
  Status GetRTFVariable(WideArgument name, char16_t** value) override;
  Status SetRTFVariable(WideArgument name, WideArgument value) override;
  Status SelectStyle(WideArgument name) override;
  Status DeleteStyle(WideArgument name) override;
  Status Get_CurrPar(IQXParInterface** paragraph) override;
  Status Get_CurrParAttr(IQXAttrInterface** attributes) override;
  Status Get_CurrAttr(IQXAttrInterface** attributes) override;
  Status Get_CurrSelAttr(IQXAttrInterface** attributes) override;
  Status Get_CurrStyle(IQXParInterface** style) override;
  Status Get_CurrStyleAttr(IQXAttrInterface** attributes) override;
  Status Get_Text(char16_t** value) override;
  Status Set_Text(WideArgument value) override;
  Status Get_SelText(char16_t** value) override;
  Status Set_SelText(WideArgument value) override;
  Status Get_TextReadFormat(char16_t** value) override;
  Status Set_TextReadFormat(WideArgument value) override;
  Status Get_TextWriteFormat(char16_t** value) override;
  Status Set_TextWriteFormat(WideArgument value) override;
  Status SetBProp(int32_t group, int32_t id, int32_t value, int32_t* before) override;
  Status LoadFromFile(WideArgument fileName, WordBool insert, WideArgument format, WordBool* done) override;
  Status SaveToFile(WideArgument fileName, WordBool selectionOnly, WideArgument format,
                    WordBool* done) override;
  Status LoadFromStream(IUnknown* stream, WordBool insert, WideArgument format, WordBool* done) override;
  Status SaveToStream(IUnknown* stream, WordBool selectionOnly, WideArgument format, WordBool* done) override;
  Status LoadFromString(WideArgument text, WordBool insert, WideArgument format, WordBool* done) override;
  Status SaveToString(WordBool selectionOnly, WideArgument format, char16_t** text) override;
  Status ReformatAll(WordBool initializeAll, WordBool repaint) override;
  Status Clear(WordBool bodyOnly, WordBool keepStyles) override;
  Status Get_PageSize(IQXPageSize** page) override;
  Status Reformat() override;
  Status Get_CurrObj(IQXTextObj** object) override;
  Status Get_CurrSelObj(IQXTextObj** object) override;
  Status SpecialTextAttr(int32_t kind, IQXCharacterAttr** look) override;
  Status CopyToClipboard() override;
  Status CutToClipboard() override;
  Status PasteFromClipboard() override;
  Status AppendOtherText(int32_t mode) override;
  Status DeletePage(int32_t page) override;
  Status DeleteParWithCondition(int32_t mode) override;
  Status DeleteTrailingSpaces(WordBool emptyFieldsToo) override;
  Status DeleteLeadingSpace(WordBool emptyFieldsToo, WordBool inFirstPar) override;
  Status MergeText(WideArgument fieldName) override;
  Status Get_LastFileName(char16_t** value) override;
  Status Set_LastFileName(WideArgument value) override;
  Status Tables_WidthPC(WordBool enable) override;
  Status Tables_WidthFixed() override;
  Status qxaProcess(WideArgument text) override;
  Status SetIProp(int32_t id, int32_t value, int32_t* result) override;
  Status TextCommand(int32_t id, int32_t param1, int32_t param2, int32_t* result) override;
  Status DebugShowParProps() override;
  Status BlockFind(int32_t kind, int32_t range, WideArgument name, int32_t sectionId,
                   IQXDataBlock** block) override;
  Status BlockAdd(int32_t kind, int32_t range, WideArgument name, int32_t sectionId,
                  IQXDataBlock** block) override;
  Status BlockAppend(int32_t kind, IQXDataBlock** block) override;
  Status Get_PrintParameter(IQXPrintParameter** parameters) override;
  Status Get_ActiveText(IQXDataBlock** block) override;
  Status TextCommandStr(int32_t id, int32_t param, WideArgument text, char16_t** result) override;
  Status EnumParagraphs(WordBool onlyDisplayedText, int32_t param) override;
  Status EnumSelParagraphs(int32_t reserved, WordBool textOnly, int32_t param, int32_t* count) override;
  Status EnumParStyles(int32_t param) override;
  Status EnumDataBlocks(int32_t param) override;
  Status EnumTextObj(int32_t type, WordBool onlyActiveText, WideArgument namePrefix, int32_t param,
                     int32_t* count) override;
  Status PtrCommand(int32_t id, int32_t param, int64_t pointer1, int64_t pointer2, int64_t* result) override;
  Status EnumParSiblings(WordBool fromFirst, int32_t param) override;
  Status Statistic(int32_t options, int32_t* pages, int32_t* reserved, int32_t* lines, int32_t* tables,
                   int32_t* rows, int32_t* images, int32_t* words, int32_t* letters,
                   int32_t* characters) override;
  Status GetObjAtXY(int32_t x, int32_t y, int32_t type, int32_t reserved, IQXTextObj** object) override;
  Status GetMouseXY(int32_t* page, int32_t* x, int32_t* y, int32_t* area) override;
  Status GetPosAtXY(int32_t x, int32_t y, int32_t mode, int32_t* position, WordBool* found) override;
  Status Print() override;
  Status PrintPages(int32_t fromPage, int32_t toPage) override;
  Status GetNumberStyle(int32_t id, int32_t style, int32_t level, IQXNumberStyle** found) override;
  Status RTFDataAppendTo(WideArgument name, int32_t options) override;
  Status RTFDataAdd(WideArgument name, WideArgument caption) override;
  Status RTFDataSelect(WideArgument name, WordBool* found) override;
  Status RTFDataDelete(WideArgument name) override;
  Status Get_LabelDef(IQXLabelDef** labels) override;
  Status LoadFromVar(const HostVariant* data, WordBool insert, WideArgument format, WordBool* done) override;
  Status SaveToVar(WordBool selectionOnly, WideArgument format, HostVariant* data) override;
  Status GetPageAsMetafile(int32_t page, int32_t options, int64_t* handle) override;
  Status Get_PageSizeList(IQXPageSizeList** list) override;
  Status Get_TextAttr(IQXAttrInterface** attributes) override;
  Status SelectFirstParGlobal(WordBool* found) override;
  Status Get_DefaultAttr(IQXAttrInterface** attributes) override;
  Status GetPageAsBitmap(int32_t page, WideArgument fileName, int32_t dotsPerInch, int32_t dotsPerInchY,
                         int32_t options, int32_t* result) override;
  Status SaveStyleSheet(WideArgument fileName) override;
  Status LoadStyleSheet(WideArgument fileName, int32_t* result) override;
  Status PrepareAttachmentList(int32_t mode, WideArgument folder, int32_t* count) override;
  Status GetAttachment(int32_t index, char16_t** fileName) override;
  Status SaveNumberStyles(WideArgument fileName) override;
  Status LoadNumberStyles(WideArgument fileName) override;
  Status SetInitialPath(WideArgument path) override;
  Status GetInitialPath(int32_t reserved, char16_t** path) override;
  Status SetXMLSchema(WideArgument text, int32_t mode, int32_t* result) override;
  Status GetXMLTags(int32_t reserved, char16_t** name) override;
  Status ActivateSyntaxHighlighter(int32_t mode, WideArgument text, int32_t* result) override;
  Status ShowContextMenu(int32_t reserved, int32_t* handled) override;
  Status InitHTMLMode(int32_t reserved, WideArgument text) override;
  Status UpdateDialog(int32_t dialog, int32_t param, int32_t mode, int32_t reserved1, int32_t reserved2,
                      int32_t* result) override;
  Status SetWYSIWYGMode(int32_t mode) override;

 private:
  using Document = TQXRTFDataCollectionBase;
  // A part of a paragraph, by its reference: a handler may delete any of those that are still to come.
  struct WalkStep {
    int32_t paragraph;
    int start = 0, length = -1;  // -1 for all of it
  };

  Document& Doc() const { return *editor_.RTFData(); }
  Document* EditedDocument() const override { return &Doc(); }
  TQXRTFDataBlock* EditedText() const override { return editor_.TextCursor()->RTFData(); }
  TQXDLLEventObj& Link() const { return editor_.OwnerObj(); }
  TQXDllRichText& OtherEditor() const { return Link().Edit(!editor_.IsSecond()); }
  void ReformatCompletely() { editor_.ReformatAll({.initializeAll = true}, true); }
  IQXAttrInterface* WritingAttributes();

  // What it throws is told to the host as an error of that file.
  bool Transfer(std::u16string_view name, const std::function<bool()>& loadOrSave);
  // Without a selection the editor would save all of the text.
  bool MaySave(WordBool selectionOnly) const { return !selectionOnly || editor_.IsSelected(); }
  bool ReportLoad(bool done);  // tells the host when only a part could be read
  bool LoadVariant(const HostVariant& data, bool insert, std::u16string_view format);
  // Text that is inserted is typed. One that replaces all others is no change of its own.
  template <class Work>
  Status LoadOrInsert(WordBool* done, bool insert, Work load) const {
    if (insert) return Type(done, load);
    return Read(done, [&] {
      RequireEditable();
      return load();
    });
  }

  int WalkParagraphs(const std::vector<WalkStep>& steps, int param);  // returns the number of events
  int ChangeSchema(std::u16string_view text, int mode);
  int RunCommand(int id, int a, int b);
  std::u16string RunCommandStr(int id, int number, std::u16string_view text);

  TQXDllRichText& editor_;
  MemoInterfaces& objects_;
  bool reformatErr_ = false;
  std::u16string fieldSaveFormat_ = u"RTF";
  TQXTextObjType mergeObjType_ = qxobjMergeField;
  TQXMergeTextOptions mergeOptions_{qxmergeAllTexts};
  PageImageRequest image_{.monochrome = true};  // for the commands that write pictures
  TQXXMLSchmema schema_;
};

void MeasureWidestLine(TQXDllRichText& editor);  // before its text's width is asked for
// For what only an editor in a window can do.
void ReportUnavailable(std::u16string_view operation);
// Answers whether downloads are possible now, in the words of the command.
std::u16string SwitchDownloads(bool on, std::u16string_view accessText = {});

}  // namespace vexa
