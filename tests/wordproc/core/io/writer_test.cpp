/*
 * Checks the text writer in two ways. A subclass replaces the output of tables, rows, cells,
 * paragraphs and objects with short marks, so the order in which the writer walks through a
 * document can be compared as one string. Other tests call the writing methods directly and
 * compare the bytes for encodings, markup, Base64 and hex. Both ways end in a memory stream, apart
 * from the test that needs writing to fail.
 */
#include "wordproc/core/io/writer.h"

#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "support/documents.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

// Writes the walk itself: T R C and P open a table, row, cell and paragraph; small letters with "/" close
// them.
struct TracingWriter : TQXCustomTextWriter {
  explicit TracingWriter(TQXRTFDataCollectionBase& document) : TQXCustomTextWriter(document) {
    walk_.needEndPar = true;
  }
  bool WriteTable(TParagraph&, bool start) override { return WriteString(start ? "T" : "/t"); }
  bool WriteRow(TParagraph&, bool start) override { return WriteString(start ? "R" : "/r"); }
  bool WriteCell(TParagraph&, bool start) override { return WriteString(start ? "C" : "/c"); }
  bool WriteParagraphStart(TParagraph&, TQXParagraphType) override { return WriteString('P'); }
  bool WriteParagraphEnd(TParagraph&, TQXParagraphType, bool) override { return WriteString("/p"); }
  bool WriteObject(TQXTextObj&, TParagraph&, int) override { return WriteString('@'); }
  // Index 0 leaves no mark, so a star stands for a change to other attributes than the first ones.
  bool UpdateCharAttr(uint32_t index, TParagraph*, int) override { return index == 0 || WriteString('*'); }
  // The bar shows where one piece of text ends. Traces have bars when writeSubTexts is set and
  // none otherwise.
  bool WriteParText(TParagraph& par, int first, int last, uint32_t index) override {
    return TQXCustomTextWriter::WriteParText(par, first, last, index) && WriteString('|');
  }
  bool WriteElementStart(TQXRTFDataBlock& block) override {
    // Returning false leaves a block out at this point. Footnotes are refused until the body is
    // written and the other kinds afterwards, so each block appears once, on its own side of the
    // text.
    return (block.Kind() == qxIsFootnote) == writtenBody_ && WriteString('{');
  }
  bool WriteElementEnd(TQXRTFDataBlock&) override { return WriteString('}'); }

  std::string Trace(QXWriteRange range = {}) {
    TMemoryStream out;
    EXPECT_TRUE(WriteText(out, *RTFDataCollection().Body(), range));
    return std::string(out.Bytes());
  }
  std::string Output(const std::function<void()>& write) {
    TMemoryStream out;
    SetOutStream(out);
    write();
    // Closing comes before the bytes are looked at, because output may still wait in the writer's
    // buffer.
    EXPECT_TRUE(CloseOutStream());
    return std::string(out.Bytes());
  }

  using TQXCustomTextWriter::highByteFirst_;
  using TQXCustomTextWriter::lockWriting_;
  using TQXCustomTextWriter::walk_;
};

class Writer : public testing::Test {
 protected:
  // Between the two paragraphs: three rows of two cells, 1 to 6.
  TParagraph& AddTable() {
    TParagraph& table = *first.SetNextPar(TParagraph::Create(document->Body()));
    table.SetParagraphType(qxIsTable);
    // The inner loop moves the digit on by two for each row, so the outer one ends after three
    // rows. The text is a view of one character on the loop variable.
    for (char16_t text = u'1'; text <= u'6';) {
      TParagraph& row = *table.AppendChildren(TParagraph::Create(document->Body()));
      row.SetParagraphType(qxIsTableRow);
      for (int column = 0; column < 2; ++column, ++text)
        row.AppendChildren(TParagraph::Create(document->Body()))->SetText({&text, 1}).Include(paprIsTable);
    }
    return table;
  }

  std::unique_ptr<TQXRTFDataCollectionBase> document = DocumentWithText(u"abcdef\nxyz");
  TParagraph& first = *document->FirstBodyPar();
  // Found before a table is inserted, so it keeps pointing to the second paragraph when that is no
  // longer the neighbour of the first. The order of the members matters: the document has to exist
  // before the rest.
  TParagraph& last = *first.NextPar();
  TracingWriter writer{*document};
};

TEST_F(Writer, BlocksComeByKindBeforeOrBehindTheMainText) {
  const std::pair<TQXPagePropertyKind, std::u16string_view> blocks[] = {{qxIsFootnote, u"n"},
                                                                        {qxIsFooter, u"f"},
                                                                        {qxIsHeader, u"h"},
                                                                        {qxIsDeleted, u"gone"},
                                                                        {qxIsHeader, u"i"}};
  for (const auto& [kind, text] : blocks) document->Append(kind, qxraNamed, text)->FirstPar()->SetText(text);
  // Headers come before footers although the footer was appended earlier, and two blocks of one
  // kind keep their order. The deleted block is left out by the walk itself, since the subclass
  // would have accepted it.
  EXPECT_EQ(writer.Trace(), "{Ph/p}{Pi/p}{Pf/p}Pabcdef/pPxyz/p{Pn/p}");
  writer.save.onlySelection = true;
  // A selection is written without headers and notes, and a paragraph that the range leaves in the
  // middle is not closed.
  EXPECT_EQ(writer.Trace({&first, 2, &first, 4}), "Pcd");
}

TEST_F(Writer, WhatARangeOpensItCloses) {
  TParagraph& table = AddTable();
  const auto cell = [&](int row, int column) { return table.Children(row)->Children(column); };
  EXPECT_EQ(writer.Trace(), "Pabcdef/pTRC1/cC2/c/rRC3/cC4/c/rRC5/cC6/c/r/tPxyz/p");
  // With both ends in different cells of one table the range grows to whole rows: from cell 2 to
  // cell 3 means cells 1 to 4. With one end outside the table it does not grow, as the next two
  // traces show.
  EXPECT_EQ(writer.Trace({cell(0, 1), 0, cell(1, 0), 0}), "TRC1/cC2/c/rRC3/cC4/c/r/t");
  EXPECT_EQ(writer.Trace({cell(1, 1), 0, &last, 1}), "TRC4/c/rRC5/cC6/c/r/tPx");
  EXPECT_EQ(writer.Trace({&first, 5, cell(1, 0), 1}), "Pf/pTRC1/cC2/c/rRC3/c/r/t");
  // A range within a single cell is written as a plain paragraph, without any table around it. The
  // cell must still carry its table flag afterwards.
  EXPECT_EQ(writer.Trace({cell(1, 0), 0, cell(1, 0), 1}), "P3/p");
  EXPECT_TRUE(cell(1, 0)->Has(paprIsTable));

  writer.save.onlySelection = writer.save.cellSelection = true;
  for (int row : {1, 2}) cell(row, 1)->Include(paprCellIsSelected);
  // In a cell selection the marks on the cells decide: 5 lies between the two ends but is not
  // marked, so it is left out.
  EXPECT_EQ(writer.Trace({cell(1, 1), 0, cell(2, 1), 0}), "TRC4/c/rRC6/c/r/t");
}

TEST_F(Writer, TablesMayComeAsNestedParagraphs) {
  // Leaves one row, which keeps the nested trace short: table, row and cells all appear as
  // paragraphs, closed from the inside outwards.
  AddTable().ChildPar()->FreeNextPar();
  writer.walk_ = {.modes = {}, .dontSeparateTables = true, .writeParTree = true};
  EXPECT_EQ(writer.Trace(), "Pabcdef/pPPP1/pP2/p/p/pPxyz/p");
}

TEST_F(Writer, AttributesAndObjectsInterruptTheText) {
  writer.Attr().SetFontName(u"Courier New");
  first.SetText(u"aa", 0u)
      .Append(u"BB", writer.Attr().CharAttr())
      .AppendNewObjectPair(qxobjHyperlink, u"l", 0);
  EXPECT_EQ(writer.Trace(), "Paa*BB@l@/pPxyz/p");
  writer.walk_.writeSubTexts = true;
  // Without hyperlinks the two objects around the l vanish, but the text between them remains.
  writer.SetOptions(u"X-NoHyperlinks");
  EXPECT_EQ(writer.Trace(), "Paa|BB|l|/pPxyz|/p");
}

TEST_F(Writer, SoftLineBreaksFollowTheFormattedLines) {
  // Two lines, from 0 to 1 and from 2 to 5. The break is written between them and not behind the
  // last one.
  first.Lines() = {{.charStart = 0, .charPLen = 2}, {.charStart = 2, .charPLen = 4}};
  writer.opt.softLineBreaks = true;
  EXPECT_EQ(writer.Trace(), "Pab\ncdef/pPxyz/p");
}

TEST_F(Writer, EveryWayOfSavingReportsAFullDisk) {
  // This device can be opened, but writing to it fails for lack of space. Each call gets a new
  // stream, which lives until the save has returned.
  const auto full = [] { return std::make_unique<TFileStream>(u"/dev/full", FileMode::OpenWrite); };
  for (size_t length : {10, 200'000}) {  // what stays in the buffers to the end, and what does not
    first.SetText(std::u16string(length, u'a'));
    EXPECT_FALSE(writer.WriteText(*full(), *document->Body()));
    EXPECT_TRUE(writer.WriteError());
    EXPECT_FALSE(document->SaveToStream(*full(), u"ANSI"));
    EXPECT_FALSE(document->SaveToStreamWithWriter(*full(), writer));
    EXPECT_FALSE(document->SaveSectionToStream({{&first, 0}, {&last, 1}}, *full(), u"ANSI"));
  }
  TMemoryStream room;
  // The same document saves without trouble where there is room, so the failures above come from
  // the stream.
  EXPECT_TRUE(document->SaveToStream(room, u"ANSI"));
}

TEST_F(Writer, CharactersAreEncodedWholeInTheChosenWay) {
  const auto chars = [&] {
    // The emoji arrives as two separate halves. The writer has to hold the first one back, and a
    // code page without the character gets one question mark, not two.
    for (char16_t c : std::u16string_view(u"é€\u0096Ж😀")) writer.WriteChar(c);
  };
  EXPECT_EQ(writer.Output(chars), "\xE9\x80\x96??");
  writer.opt.codePage = 1251;
  EXPECT_EQ(writer.Output(chars), "?\x88\x96\xC6?");
  writer.opt.utf8 = true;
  // U+0096 is taken as the dash that the Windows code page has at 96, so UTF-8 output contains a
  // real en dash.
  EXPECT_EQ(writer.Output(chars), "é€–Ж😀");
  const std::u16string parted{0xD83D, u'<', 0xDE00};  // halves that are no pair
  // A half without its partner must not swallow the bracket next to it, which still appears,
  // escaped in the markup.
  EXPECT_EQ(writer.Output([&] {
    for (char16_t c : parted) writer.WriteChar(c);
    writer.WriteHTMLString(parted);
  }),
            "<\uFFFD&lt;\uFFFD");
  writer.opt.unicode = writer.highByteFirst_ = true;
  // The UTF-8 option is still on, but 16-bit output takes precedence. The byte 80 becomes the euro
  // sign 20AC although code page 1251 is still chosen, and the digit follows as 00 37.
  EXPECT_EQ(writer.Output([&] { writer.WriteStringAndValue("\x80", 7); }), std::string("\x20\xAC\0"
                                                                                       "7",
                                                                                       4));
}

TEST_F(Writer, MarkupIsEscapedAndTagsAreClosed) {
  // The two halves of the emoji are joined into one number, 128512, and U+0096 is again written as
  // the dash, 8211.
  EXPECT_EQ(writer.Output([&] { writer.WriteHTMLString(u"a<b & 5% \"£\u0096😀"); }),
            "a&lt;b &amp; 5&#37; &#34;&pound;&#8211;&#128512;");
  TStringList params;
  params.Add(u"x=1");
  EXPECT_EQ(writer.Output([&] {
    writer.WriteXMLTag("a", &params);
    // The result is the number of tags now open, here a and b.
    EXPECT_EQ(writer.WriteXMLTag("b"), 2);
    // While the lock is held, writing reports success but puts nothing out.
    ++writer.lockWriting_;
    EXPECT_TRUE(writer.WriteString("never"));
    --writer.lockWriting_;
    // Closes from the innermost tag outwards until the given number remain open; a negative number
    // acts like 0.
    EXPECT_EQ(writer.CloseXMLTags(-5), 0);
  }),
            "<a x=1><b></b></a>");
}

TEST_F(Writer, DataKeepsItsOrderAcrossTheBuffer) {
  // Ninety bytes make 120 characters, which fill a line; the one byte left over follows on the
  // next line with its padding.
  EXPECT_EQ(writer.Output([&] { writer.WriteBase64Encoded(std::string(90, '\0') + "A"); }),
            std::string(120, 'A') + "\r\nQQ==");
  // Short and long pieces alternate, 10,000 hex digits and 9,000 letters among them. A long piece
  // must not overtake a short one that is still in the buffer.
  EXPECT_EQ(writer.Output([&] {
    writer.WriteString('x');
    writer.WriteHexEncoded(std::string(5000, '\xAA'));
    writer.WriteString(std::string(9000, 'y'));
    writer.WriteFloat(1.5);
  }),
            'x' + std::string(10'000, 'a') + std::string(9000, 'y') + "1.50");
}

}  // namespace
}  // namespace vexa
