#include <gtest/gtest.h>

#include <set>
#include <thread>

#include "platform/images/formats.h"
#include "platform/text/code_pages.h"
#include "support/edited_in_editor.h"
#include "support/painting.h"
#include "support/pdf_readers.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/core/undo/undo_stack.h"

namespace vexa {
namespace {

TEST(Clipboard, CutAndPasteKeepAttributesTablesAndPictures) {
  const struct {
    const char* name;
    TQXClipboardOptions options;
    TQXSecurityModes security;
  } ways[] = {{"native", {}, {}},
              {"RTF", {qxcoDontCopyQUORILE}, {}},

              {"private", {}, {qxSecDontUseGlobalSettings, qxSecOnlyInternalClipboard}}};
  for (const auto& way : ways) {
    SCOPED_TRACE(way.name);
    auto source =
        EditorWith(R"({\fonttbl{\f1 Courier New;}}{\colortbl;\red255\green0\blue0;}keep {\f1\b\cf1 red}\par)"
                   R"(\trowd\cellx2000\cellx5000\intbl a\cell\qr b\cell\row\pard end rest)");
    source->TextCursor()->MoveTo(source->LastPar(), 3);
    source->TextObjects()->InsertCopy(TPicture::FromBitmap(TBitmap(30, 20)), {.width = 900, .height = 600});
    source->SetSelPosLen(5, source->CPPosition() - 5);
    source->clipboardOptions = way.options;
    source->securityOptions = way.security;
    ASSERT_TRUE(source->CutToClipboard());
    EXPECT_EQ(source->GetUNICODE().substr(0, 5), u"keep ");
    EXPECT_EQ(source->CountWords(), 2);
    EXPECT_EQ(GetClipboard()->contains(kClipboardUnicodeText), way.security.Empty());
    source.reset();

    EditedInEditor target(u"(^)");
    const std::string before = target.Fingerprint();
    ASSERT_TRUE(target.editor.PasteFromClipboard());
    ASSERT_EQ(target.Print(), "(red|[[a|b]]|end</>^)");
    const auto look = target.Par(u"(red")->GetCharAttrInterface(1);
    EXPECT_EQ(look->GetFontName(), u"Courier New");
    EXPECT_EQ(look->GetColor(), 0x0000FFu);
    EXPECT_TRUE(look->HasAStyle(afsBold));
    EXPECT_EQ(target.Par(u"b")->Align(), 2);
    EXPECT_NEAR(target.Par(u"b")->IsWidthTw(), 3000, 5);
    const TQXTextObj* picture = target.cursor.ObjBeforeCP();
    EXPECT_TRUE(picture->IsBitmap());
    EXPECT_EQ(picture->Width(), 900);
    target.editor.Undo();
    EXPECT_EQ(target.Fingerprint(), before);
  }
}

TEST(Clipboard, WhatIsCutAndPastedBackIsAsItWas) {
  const std::pair<std::u16string_view, std::string_view> cases[] = {
      {u"a‹b|c›.", "ab|c^."}, {u"a‹b|›.", "ab|^."},   {u"a‹|›.", "a|^."},
      {u"‹ab›|c", "ab^|c"},   {u"a‹b|›|c", "ab|^|c"}, {u"[[a‹b›.|c]]", "[[ab^.|c]]"}};
  for (const TQXClipboardOptions options : {TQXClipboardOptions{}, {qxcoDontCopyQUORILE}}) {
    for (const auto& [before, after] : cases) {
      EditedInEditor text(before);
      text.editor.clipboardOptions = options;
      EXPECT_TRUE(text.editor.CutToClipboard() && text.editor.PasteFromClipboard());
      EXPECT_EQ(text.Print(), after);
    }
  }
}

TEST(Clipboard, ThePageThatBeginsBehindTheSelectionStaysThere) {
  for (const TQXClipboardOptions options : {TQXClipboardOptions{}, {qxcoDontCopyQUORILE}}) {
    const auto editor = EditorWith(R"(a\par b\par c\page d\par e)");
    editor->clipboardOptions = options;
    editor->SetSelPosLen(4, 2);
    ASSERT_TRUE(editor->CutToClipboard());
    editor->SetCPPosition(2);
    ASSERT_TRUE(editor->PasteFromClipboard());
    std::u16string pages;
    for (const TParagraph* par = editor->FirstPar(); par; par = par->Next())
      pages += (par->Has(paprNewPage) ? u"/" : u" ") + par->Text();
    EXPECT_EQ(pages, u" a c b/d e");
  }
}

TEST(Clipboard, AListKeepsItsNumbersAndAtHomeItsList) {
  for (const bool outline : {false, true}) {
    EditedInEditor source(u"a|‹b|c|›d"), target(u"^");
    TQXRTFNumberStyleCollection& styles = source.editor.RTFData()->RTFProps()->NumberStyles();
    int id = 0;
    for (int list = 0; list < 2; ++list) {  // that look the same
      TQXRTFNumberingStyle* style = outline ? styles.AddOutlineStyle(list + 7, 1) : styles.Add();
      style->TextStyle().ASet(attr::NumberMode, 1);
      style->SetNumberText(u"No. {1}");
      id = style->ID();
    }
    for (const auto text : {u"b", u"c"}) source.Par(text)->SetNumbering(id, outline, false);
    const int count = styles.Count();
    ASSERT_TRUE(source.editor.CutToClipboard() && source.editor.PasteFromClipboard());
    EXPECT_EQ(source.Par(u"c")->AGet(attr::NumberStyle), id);
    EXPECT_EQ(styles.Count(), count);

    ASSERT_TRUE(target.editor.PasteFromClipboard());
    ASSERT_TRUE(target.Par(u"c")->GetNumberStyleEle());
    EXPECT_EQ(target.Par(u"c")->GetNumberStyleEle()->NumberText(), u"No. {1}");
  }
}

TEST(Clipboard, ACompleteDocumentIsPastedAsOneStep) {
  const auto shown = [](TQXCustomRtfEdit& editor) {
    editor.UpdateLayout();
    std::string text = test::PdfText(PaintedPdf(*editor.Memo()), 1);
    std::erase_if(text, [](char c) { return !std::isalpha(c); });
    return CheckDocument(*editor.RTFData()) + text;
  };
  const std::pair<TQXClipboardOptions, const char*> ways[] = {{{}, "NewtextRemarkFoot"},
                                                              {{qxcoDontCopyQUORILE}, "NewtextRemark"}};
  for (const auto& [options, pasted] : ways) {
    const auto source = EditorWith(R"({\footer Foot}New\par text{\footnote Remark})");
    source->clipboardOptions = options;
    ASSERT_TRUE(source->CopyToClipboard(true));
    const auto editor = EditorWith(R"({\header Head}Old{\footnote Note})");
    editor->SetEditOptions({qxActivateUndo, qxActivateRedo});
    editor->InputString(u"Typed");
    ASSERT_TRUE(editor->PasteFromClipboard(qxPasteCompleteDocument));
    EXPECT_EQ(shown(*editor), pasted);
    EXPECT_TRUE(editor->Undo());
    EXPECT_EQ(shown(*editor), "HeadTypedOldNote");
    EXPECT_TRUE(editor->Undo());
    EXPECT_EQ(shown(*editor), "HeadOldNote");
    EXPECT_TRUE(editor->Redo() && editor->Redo());
    EXPECT_EQ(shown(*editor), pasted);
  }

  const auto editor = EditorWith(R"({\header Head}Old)");
  editor->SetEditOptions({qxActivateUndo});
  editor->TextCursor()->SetRTFData(editor->HeaderText(qxraOnAllPages));
  SetClipboard({{kClipboardText, "New"}});
  ASSERT_TRUE(editor->PasteFromClipboard(qxPasteCompleteDocument));
  EXPECT_EQ(shown(*editor), "NewOld");
  editor->Undo();
  EXPECT_EQ(shown(*editor), "HeadOld");
}

TEST(Clipboard, NotesAndLinksComeAlong) {
  for (const TQXClipboardOptions options : {TQXClipboardOptions{}, {qxcoDontCopyQUORILE}}) {
    for (const bool sameEditor : {false, true}) {
      SCOPED_TRACE(testing::Message() << "native " << options.Empty() << ", same " << sameEditor);
      const auto source = EditorWith(
          R"(a{\footnote note}{\field{\*\fldinst HYPERLINK "http://b.example"}{\fldrslt b}}c{\footnote unselected})");
      const auto other = EditorWith(R"(x{\footnote own})");
      source->clipboardOptions = options;
      source->SetSelPosLen(0, 6);
      ASSERT_TRUE(source->CopyToClipboard());
      TQXCustomRtfEdit& target = sameEditor ? *source : *other;
      target.HideSelection();
      target.MovePosition(qxmEnd);
      ASSERT_TRUE(target.PasteFromClipboard());

      TQXTextObjList marks;
      target.FootnoteGetList(marks, false);
      std::string notes;
      std::set<const TQXRTFDataBlock*> texts;
      for (const TQXTextObjListItem& mark : marks) {
        const TQXRTFDataBlock* text =
            target.RTFData()->Find(qxIsFootnote, qxraOnAllPages, mark.single->Name());
        ASSERT_TRUE(text && texts.insert(text).second);
        notes += PrintBlock(*text) + ' ';
      }
      EXPECT_EQ(notes, sameEditor ? "note unselected note " : "own note ");
      target.SetCPPosition(target.CPPosition() - 2);
      EXPECT_EQ(target.ReadHyperlink().value().stamp, u"http://b.example");
      EXPECT_EQ(CheckDocument(*target.RTFData(), true), "");
    }
  }
}

TEST(Clipboard, HtmlIsCopiedBehindAHeaderThatSaysWhereItIs) {
  EditedInEditor source(u"‹Zoë|[[a|b]]|c›d"), target(u"(^)");
  source.editor.clipboardOptions = {qxcoAlsoCopyHTML};
  ASSERT_TRUE(source.editor.CopyToClipboard());
  const std::string block = GetClipboard()->at(TQXCustomRtfEdit::FormatHTM());
  EXPECT_EQ(std::stoul(block.substr(block.find("StartHTML:") + 10)), block.find("'utf-8'>") + 8);
  target.editor.clipboardOptions = {qxcoDontPasteQXT, qxcoPasteHTMLWhenAvailable};
  target.ExpectEdit([&] { target.editor.PasteFromClipboard(); }, "(Zoë|[[a|b]]|c^)");
}

TEST(Clipboard, OfAWebPageOnlyTheFragmentIsPasted) {
  SetClipboard(
      {{TQXCustomRtfEdit::FormatHTM(),
        "Version:0.9\r\nStartHTML:0000000105\r\nEndHTML:0000000199\r\nStartFragment:0000000141\r\n"
        "EndFragment:0000000163\r\n<html><body>\r\n<!--StartFragment-->Zoë <b>b</b><!--EndFragment-->\r\n"
        "</body></html>"}});
  EditedInEditor text(u"(^)");
  text.ExpectEdit([&] { text.editor.PasteFromClipboard(); }, "(Zoë b^)");
}

TEST(Clipboard, ACutThatCannotCopyDeletesNothing) {
  const std::function<void(TQXCustomRtfEdit&)> obstacles[] = {
      [](auto& editor) {
        editor.securityOptions = {qxSecDontUseGlobalSettings, qxSecDontAllowCopy};
      },
      [](auto& editor) { editor.BeforeCutText = [](bool& doIt) { doIt = false; }; },
      [](auto& editor) {
        editor.clipboardOptions = {qxcoDontCopyRTF, qxcoDontCopyANSI, qxcoDontCopyUNICODE,
                                   qxcoDontCopyQUORILE};
      },
      [](auto& editor) {
        editor.clipboardOptions = {qxcoDontCopyProtectedText};
        editor.SetProtectedProp({ppParProtected});
        editor.FirstPar()->SetParProtected(true);
      },
  };
  for (const auto& obstruct : obstacles) {
    SetClipboard({{kClipboardText, "earlier"}});
    EditedInEditor text(u"a‹b›c");
    obstruct(text.editor);
    EXPECT_FALSE(text.editor.CutToClipboard());
    EXPECT_EQ(text.Print(), "a‹b›c");
    EXPECT_EQ(GetClipboard()->at(kClipboardText), "earlier");
  }
}

TEST(Clipboard, BelongsToItsThread) {
  EditedInEditor mine(u"‹mine›"), pasted(u"end");
  EXPECT_TRUE(mine.editor.CopyToClipboard());
  std::thread([] {
    EditedInEditor theirs(u"‹theirs›");
    EXPECT_TRUE(theirs.editor.CopyToClipboard());
  }).join();
  EXPECT_TRUE(pasted.editor.PasteFromClipboard());
  EXPECT_EQ(pasted.Print(), "mine ^end");
}

TEST(Clipboard, PastedWordsGetTheirSpaceAndAreOneStep) {
  const struct {
    std::u16string_view text;
    std::string pasted;
    std::string_view result;
  } cases[] = {
      {u"^b", "a", "a ^b"}, {u"^.", "a", "a^."}, {u"^b", "a ", "a ^b"}, {u"x‹y|z›", "a\r\nb", "xa|b^"}};
  for (const auto& each : cases) {
    for (const bool asStream : {false, true}) {
      SetClipboard({{kClipboardText, each.pasted + '\0' + "unread"}});
      EditedInEditor text(each.text);
      text.editor.clipboardOptionsEx.Put(qxcoUndoModeIsSaveAsStream, asStream);
      text.ExpectEdit([&] { text.editor.PasteFromClipboard(); }, each.result);
      EXPECT_FALSE(text.document.UndoStack()->InGroup());
    }
  }
}

TEST(Clipboard, APrivateBlockWithAWrongLengthIsIgnored) {
  using namespace std::string_literals;
  for (const std::string& block : {"\x05\0\0\0abcd"s, "\xFF\xFF\xFF\xFF!"s, "\0\0\0\0"s, "\x01"s}) {
    SetClipboard({{TQXCustomRtfEdit::FormatQXTSec(), block}});
    EditedInEditor text(u"‹a›");
    EXPECT_FALSE(text.editor.PasteFromClipboard());
    EXPECT_EQ(text.Print(), "‹a›");
  }
}

TEST(Clipboard, ALargePictureIsFittedToThePage) {
  const auto bytes = WriteBmp(TBitmap(2000, 100));
  SetClipboard({{kClipboardBitmap, std::string(bytes.begin(), bytes.end())}});
  auto editor = EditorWith(R"(\paperw10000\margl2000\margr2000 a)");
  ASSERT_TRUE(editor->PasteFromClipboard());
  EXPECT_EQ(editor->TextCursor()->ObjBeforeCP()->Width(), 6000);
  EXPECT_EQ(editor->TextCursor()->ObjBeforeCP()->Height(), 300);
}

TEST(FormatBrush, CarriesAttributesToAnotherEditor) {
  for (const bool byClipboard : {false, true}) {
    auto source = EditorWith("slanted"), target = EditorWith("plain");
    source->SetActiveStyleName(u"Überschrift");
    source->FirstPar()->SetIndentLeft(700);
    source->WritingAttr().IncludeStyle(afsItalic);
    target->SelectAll();
    const TQXFormatBrushMode all{qxBrushStyle, qxBrushCharProp, qxBrushParProp};
    byClipboard ? source->CopyToClipboardAttr(all) : source->BrushStart(all);
    byClipboard ? void(target->PasteFromClipboard()) : target->BrushApply();
    EXPECT_FALSE(target->BrushActive());
    EXPECT_EQ(target->FirstPar()->IndentLeft(), 700);
    EXPECT_TRUE(target->FirstPar()->IsCharStyle(2, {afsItalic}));
    EXPECT_EQ(target->FirstPar()->ABaseStyleName(), u"Überschrift");
  }
}

TEST(FontList, FavouritesComeFirst) {
  auto editor = EditorWith(R"({\fonttbl{\f1 Zapf;}}\f1 some \f0 text)");
  TStringList list;
  EXPECT_EQ(editor->FontListAssign(list, {qxfla_Favorites, qxfla_Seperator, qxfla_Screen}), 3);
  EXPECT_EQ(list.Line(0) + list.Line(1), u"ArialZapf");
  EXPECT_GT(list.IndexOf(u"Liberation Sans"), 2);
}

}  // namespace
}  // namespace vexa
