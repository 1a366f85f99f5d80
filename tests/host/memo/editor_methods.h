// Every method of the interfaces for an editor as a whole, for RandomCalls.
#pragma once

#include "host/memo/memo_interfaces.h"
#include "support/random_calls.h"
#include "vexa/host/pdf_creator.h"

namespace vexa {

// clang-format off
inline void AddEditorMethods(RandomCalls& calls, MemoInterfaces& objects, IQXPdfCreator& creator) {
  {
    using Listed = IQXEditor;
    calls.Add<Listed>([&] { return &objects.memo; }, {
        HOST_METHOD(Get_TextCursor), HOST_METHOD(FindHeader), HOST_METHOD(FindFooter), HOST_METHOD(GetXY),
        HOST_METHOD(SavePageAsMetafile), HOST_METHOD(GetRTFVariable), HOST_METHOD(SetRTFVariable),
        HOST_METHOD(SelectStyle), HOST_METHOD(DeleteStyle), HOST_METHOD(Get_CurrPar),
        HOST_METHOD(Get_CurrParAttr), HOST_METHOD(Get_CurrAttr), HOST_METHOD(Get_CurrSelAttr),
        HOST_METHOD(Get_CurrStyle), HOST_METHOD(Get_CurrStyleAttr), HOST_METHOD(Get_Text),
        HOST_METHOD(Set_Text), HOST_METHOD(Get_SelText), HOST_METHOD(Set_SelText),
        HOST_METHOD(Get_TextReadFormat), HOST_METHOD(Set_TextReadFormat), HOST_METHOD(Get_TextWriteFormat),
        HOST_METHOD(Set_TextWriteFormat), HOST_METHOD(SetBProp), HOST_METHOD(LoadFromFile),
        HOST_METHOD(SaveToFile), HOST_METHOD(LoadFromStream), HOST_METHOD(SaveToStream),
        HOST_METHOD(LoadFromString), HOST_METHOD(SaveToString), HOST_METHOD(ReformatAll),
        HOST_METHOD(Clear), HOST_METHOD(Get_PageSize), HOST_METHOD(Reformat), HOST_METHOD(Get_CurrObj),
        HOST_METHOD(Get_CurrSelObj), HOST_METHOD(SpecialTextAttr), HOST_METHOD(CopyToClipboard),
        HOST_METHOD(CutToClipboard), HOST_METHOD(PasteFromClipboard), HOST_METHOD(AppendOtherText),
        HOST_METHOD(DeletePage), HOST_METHOD(DeleteParWithCondition), HOST_METHOD(DeleteTrailingSpaces),
        HOST_METHOD(DeleteLeadingSpace), HOST_METHOD(MergeText), HOST_METHOD(Get_LastFileName),
        HOST_METHOD(Set_LastFileName), HOST_METHOD(Tables_WidthPC), HOST_METHOD(Tables_WidthFixed),
        HOST_METHOD(qxaProcess), HOST_METHOD(SetIProp), HOST_METHOD(TextCommand),
        HOST_METHOD(DebugShowParProps), HOST_METHOD(BlockFind), HOST_METHOD(BlockAdd),
        HOST_METHOD(BlockAppend), HOST_METHOD(Get_PrintParameter), HOST_METHOD(Get_ActiveText),
        HOST_METHOD(TextCommandStr), HOST_METHOD(EnumParagraphs), HOST_METHOD(EnumSelParagraphs),
        HOST_METHOD(EnumParStyles), HOST_METHOD(EnumDataBlocks), HOST_METHOD(EnumTextObj),
        HOST_METHOD(PtrCommand), HOST_METHOD(EnumParSiblings), HOST_METHOD(Statistic),
        HOST_METHOD(GetObjAtXY), HOST_METHOD(GetMouseXY), HOST_METHOD(GetPosAtXY), HOST_METHOD(Print),
        HOST_METHOD(PrintPages), HOST_METHOD(GetNumberStyle), HOST_METHOD(RTFDataAppendTo),
        HOST_METHOD(RTFDataAdd), HOST_METHOD(RTFDataSelect), HOST_METHOD(RTFDataDelete),
        HOST_METHOD(Get_LabelDef), HOST_METHOD(LoadFromVar), HOST_METHOD(SaveToVar),
        HOST_METHOD(GetPageAsMetafile), HOST_METHOD(Get_PageSizeList), HOST_METHOD(Get_TextAttr),
        HOST_METHOD(SelectFirstParGlobal), HOST_METHOD(Get_DefaultAttr), HOST_METHOD(GetPageAsBitmap),
        HOST_METHOD(SaveStyleSheet), HOST_METHOD(LoadStyleSheet), HOST_METHOD(PrepareAttachmentList),
        HOST_METHOD(GetAttachment), HOST_METHOD(SaveNumberStyles), HOST_METHOD(LoadNumberStyles),
        HOST_METHOD(SetInitialPath), HOST_METHOD(GetInitialPath), HOST_METHOD(SetXMLSchema),
        HOST_METHOD(GetXMLTags), HOST_METHOD(ActivateSyntaxHighlighter), HOST_METHOD(ShowContextMenu),
        HOST_METHOD(InitHTMLMode), HOST_METHOD(UpdateDialog), HOST_METHOD(SetWYSIWYGMode)});
  }
  {
    using Listed = IQXPageSize;
    calls.Add<Listed>([&] { return &objects.pageSize; }, {
        HOST_METHOD(SetPageWH), HOST_METHOD(Get_PageWidth), HOST_METHOD(Set_PageWidth),
        HOST_METHOD(Get_PageHeight), HOST_METHOD(Set_PageHeight), HOST_METHOD(Get_LeftMargin),
        HOST_METHOD(Set_LeftMargin), HOST_METHOD(Get_RightMargin), HOST_METHOD(Set_RightMargin),
        HOST_METHOD(Get_TopMargin), HOST_METHOD(Set_TopMargin), HOST_METHOD(Get_BottomMargin),
        HOST_METHOD(Set_BottomMargin), HOST_METHOD(Get_MarginHeader), HOST_METHOD(Set_MarginHeader),
        HOST_METHOD(Get_MarginFooter), HOST_METHOD(Set_MarginFooter), HOST_METHOD(Get_Landscape),
        HOST_METHOD(Set_Landscape), HOST_METHOD(Get_MarginMirror), HOST_METHOD(Set_MarginMirror),
        HOST_METHOD(SetProp), HOST_METHOD(GetProp), HOST_METHOD(MakeDefault), HOST_METHOD(ReadDefault)});
  }
  {
    using Listed = IQXPageSizeList;
    calls.Add<Listed>([&] { return &objects.pageSizeList; }, {
        HOST_METHOD(Get_Count), HOST_METHOD(Get_Active), HOST_METHOD(Set_Active), HOST_METHOD(Delete),
        HOST_METHOD(Add), HOST_METHOD(AddEx), HOST_METHOD(Clear), HOST_METHOD(Get_Resolution),
        HOST_METHOD(Set_Resolution), HOST_METHOD(Get_LastPageMaxHeight), HOST_METHOD(Set_LastPageMaxHeight),
        HOST_METHOD(Get_LastPageHeight), HOST_METHOD(Get_AsString), HOST_METHOD(Set_AsString)});
  }
  {
    using Listed = IQXPrintParameter;
    calls.Add<Listed>([&] { return &objects.printParameter; }, {
        HOST_METHOD(Get_Title), HOST_METHOD(Set_Title), HOST_METHOD(Get_PageList),
        HOST_METHOD(Set_PageList), HOST_METHOD(Get_PageSides), HOST_METHOD(Set_PageSides),
        HOST_METHOD(Get_DontUpdateDEVMode), HOST_METHOD(Set_DontUpdateDEVMode), HOST_METHOD(Get_DuplexMode),
        HOST_METHOD(Set_DuplexMode), HOST_METHOD(Get_FirstPagePaperSource),
        HOST_METHOD(Set_FirstPagePaperSource), HOST_METHOD(Get_AllPagePaperSource),
        HOST_METHOD(Set_AllPagePaperSource), HOST_METHOD(Get_Options), HOST_METHOD(Set_Options),
        HOST_METHOD(SetExtraProp)});
  }
  {
    using Listed = IQXMeasurePageParam;
    calls.Add<Listed>([&] { return &objects.eventPage; }, {
        HOST_METHOD(Get_Changed), HOST_METHOD(Set_Changed), HOST_METHOD(Get_PageNr), HOST_METHOD(Get_Width),
        HOST_METHOD(Set_Width), HOST_METHOD(Get_Height), HOST_METHOD(Set_Height),
        HOST_METHOD(Get_MarginLeft), HOST_METHOD(Set_MarginLeft), HOST_METHOD(Get_MarginRight),
        HOST_METHOD(Set_MarginRight), HOST_METHOD(Get_MarginTop), HOST_METHOD(Set_MarginTop),
        HOST_METHOD(Get_MarginBottom), HOST_METHOD(Set_MarginBottom), HOST_METHOD(Get_ColCount),
        HOST_METHOD(Set_ColCount)});
  }
  {
    using Listed = IQXTextWriter;
    calls.Add<Listed>([&] { return &objects.eventWriter; }, {
        HOST_METHOD(Get_Format), HOST_METHOD(Get_SavePath), HOST_METHOD(Set_SavePath),
        HOST_METHOD(Get_SaveName), HOST_METHOD(Set_SaveName), HOST_METHOD(WriteString),
        HOST_METHOD(WriteData)});
  }
  {
    using Listed = IQXPdfCreator;
    calls.Add<Listed>([&] { return &creator; }, {
        HOST_METHOD(Get_UserWP), HOST_METHOD(Set_UserWP), HOST_METHOD(Get_OwnerPW),
        HOST_METHOD(Set_OwnerPW), HOST_METHOD(Get_Security), HOST_METHOD(Set_Security),
        HOST_METHOD(Get_Protection), HOST_METHOD(Set_Protection), HOST_METHOD(Get_FontMode),
        HOST_METHOD(Set_FontMode), HOST_METHOD(Get_Compression), HOST_METHOD(Set_Compression),
        HOST_METHOD(Get_PDFFile), HOST_METHOD(Set_PDFFile), HOST_METHOD(Print), HOST_METHOD(PrintSecond),
        HOST_METHOD(BeginDoc), HOST_METHOD(EndDoc), HOST_METHOD(SetProp), HOST_METHOD(SetProperty),
        HOST_METHOD(GetProperty), HOST_METHOD(Get_CIDFontMode), HOST_METHOD(Set_CIDFontMode),
        HOST_METHOD(Get_PDFAMode), HOST_METHOD(Set_PDFAMode), HOST_METHOD(PreparePDFAttachment),
        HOST_METHOD(Export)});
  }
}
// clang-format on

}  // namespace vexa
