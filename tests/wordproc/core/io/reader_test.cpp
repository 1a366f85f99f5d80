/*
 * Checks the text reader from its lowest level upwards: numbers, strings and raw data, decoding by
 * code page, the building of paragraphs and fields, the choice of destination, and the parsing of
 * tags. Most tests put a reader on a few bytes through the fixture, call one of its methods and
 * then look at three things: the value returned, the input still unread and the paragraph being
 * filled. The last point matters because a reader that takes one character too many spoils
 * whatever is read next.
 */
#include "wordproc/core/io/reader.h"

#include <gtest/gtest.h>

#include "platform/runtime/limits.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "support/documents.h"
#include "support/pdf_readers.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/io/tag_parser.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/shown_text.h"

namespace vexa {
namespace {

// A reader on some bytes, with a first paragraph in the loaded body.
struct OpenReader : TQXCustomTextReader {
  OpenReader(TQXRTFDataCollectionBase& document, std::string_view bytes)
      : TQXCustomTextReader(document), input(bytes) {
    // This happens in the constructor's body because the stream is a member and does not exist yet
    // while the base class is being built. A destination has to be selected before a paragraph can
    // be added to it.
    Parse(input);
    SelectDestination(qxIsBody);
    NewParagraph();
  }
  std::u16string_view Text() { return CurrentParagraph()->CharItem(); }

  using TQXCustomTextReader::lastWasHyphen_;
  using TQXCustomTextReader::skipWhiteSpace_;
  TMemoryStream input;
};

class Reader : public testing::Test {
 protected:
  // Replaces the reader, so references taken from an earlier one end here. The new reader is built
  // before the old one is freed, and both work on the same document.
  OpenReader& On(std::string_view bytes = {}) {
    return *(reader = std::make_unique<OpenReader>(*document, bytes));
  }
  // Takes the text behind the opening bracket. The reader stays where the tag ended, so a test can
  // go on to check what is left.
  TQXCustomHTMLTag Tag(std::string_view behindBracket) {
    return TQXCustomHTMLTag::ReadCreate(On(behindBracket));
  }

  std::unique_ptr<TQXRTFDataCollectionBase> document = DocumentWithText(u"old");
  // Declared behind the document so that it is destroyed first, as it was built on a reference to
  // it.
  std::unique_ptr<OpenReader> reader;
};

TEST_F(Reader, NumbersEndBeforeTheNextCharacterOrAtTheEnd) {
  // Nine digits are kept; a tenth is consumed but dropped, so 1234567890x gives 123456789 and
  // leaves the x. Two minus signs cancel out, and a minus behind the digits is not part of the
  // number.
  const std::tuple<std::string_view, int, std::string_view> cases[] = {{"1234567890x", 123456789, "x"},
                                                                       {"-7;", -7, ";"},
                                                                       {"--5", 5, ""},
                                                                       {"-12-", -12, "-"},
                                                                       {"x", 0, "x"},
                                                                       {"42", 42, ""}};
  for (const auto& [input, value, rest] : cases) {
    EXPECT_EQ(On(input).ReadInteger(), value) << input;
    EXPECT_EQ(reader->Rest(), rest) << input;
  }
}

TEST_F(Reader, WhatDoesNotFitIsGivenBack) {
  // The closing quote is consumed but not returned. The next call finds no bracket up to the end
  // and therefore puts back all it has read.
  EXPECT_EQ(On("abc\"def").ReadStringUntil(u'"'), u"abc");
  EXPECT_EQ(reader->ReadStringUntil(u']'), u"");
  EXPECT_EQ(reader->Rest(), "def");
  // The second argument limits how far the search looks, and case is ignored. Looking ahead
  // consumes nothing.
  EXPECT_TRUE(reader->LookAheadContains(u"EF", 20));
  EXPECT_FALSE(reader->LookAheadContains(u"EF", 1));
  // Two hex digits make a byte. The f left alone is no byte, so nothing is returned and it stays
  // in the input.
  EXPECT_EQ(reader->ReadHexByte(), 0xDE);
  EXPECT_FALSE(reader->ReadHexByte());
  EXPECT_EQ(reader->Rest(), "f");
}

TEST_F(Reader, SixteenBitInputMayEndInTheMiddleOfAUnit) {
  // Three bytes are one whole unit and half of another. The length is given because the text
  // contains a zero byte.
  On({"A\0B", 3}).opt.unicode = true;
  EXPECT_EQ(reader->ReadChar(), 'A');
  EXPECT_EQ(reader->ReadChar(), -1);
  // The failed read counts as well, so two steps back lead to the A again.
  reader->UnreadChars(2);
  EXPECT_EQ(reader->ReadChar(), 'A');
}

TEST_F(Reader, AFileIsReadFromWhereItStands) {
  const test::TestFolder folder;
  // The text is longer than a reader would want to hold at once, and it starts behind two bytes
  // that belong to someone else.
  test::WriteFile(folder.Path("in"), "xx" + std::string(200'000, 'a') + "17;");
  TFileStream file(FromUtf8(folder.Path("in")), FileMode::OpenRead);
  file.SetPosition(2);
  On().SetInputStream(file);
  reader->SkipBytes(200'000);
  EXPECT_EQ(reader->ReadInteger(), 17);
  // The stream may be ahead of what was actually consumed. Syncing sets it to 2 + 200,000 + 2 =
  // 200,004, right at the semicolon.
  reader->SyncStreamPosition();
  EXPECT_EQ(file.Position(), 200'004);
}

TEST_F(Reader, DataComesRawAsHexOrAsBase64) {
  std::string data;
  // Hex digits are read across blanks and line breaks until the brace, which stays unread. Each
  // call appends to the data: a negative count adds nothing, and the last raw read adds the brace.
  EXPECT_TRUE(On("41 42\r\n43}").ReadData(data, 100, true));
  reader->ReadData(data, -5, false);
  EXPECT_EQ(data, "ABC");
  reader->ReadData(data, 100, false);
  EXPECT_EQ(data, "ABC}");

  TMemoryStream decoded;
  // Line breaks and the comment marks around the data are passed over: QUJD gives ABC and RA==
  // gives D, four bytes in all. Reading stops at the bracket of the next tag.
  EXPECT_EQ(On("\r\n<!--QUJD\r\nRA==-->\r\n<x").ReadBase64ToStream(decoded), 4);
  EXPECT_EQ(decoded.Bytes(), "ABCD");
  EXPECT_EQ(reader->Rest(), "<x");
}

TEST_F(Reader, BytesAreDecodedInTheirOwnCodePage) {
  // In page 932 the bytes 82 A0 form one character, while A and B1 stand for one each. The row for
  // 936 ends in a lead byte without a partner, which prints nothing. Page 42 keeps the value of
  // the byte as it is.
  const std::tuple<int, std::string_view, std::u16string_view> cases[] = {{1251, "\xC0z", u"Аz"},
                                                                          {932,
                                                                           "\x82\xA0"
                                                                           "A\xB1",
                                                                           u"あAｱ"},
                                                                          {949, "\xB0\xA1", u"가"},
                                                                          {950, "\xA4\x40", u"一"},
                                                                          {936, "\xD6\xD0\xD6", u"中"},
                                                                          {65001, "\xE2\x82\xAC!", u"€!"},
                                                                          {42, "\xB7", u"\u00B7"}};
  for (const auto& [page, bytes, text] : cases) {
    On();
    // Bytes arrive one by one, so the reader has to remember an unfinished character from one call
    // to the next.
    for (char byte : bytes) reader->PrintAnsiChar(byte, page);
    EXPECT_EQ(ToUtf8(reader->Text()), ToUtf8(text)) << page;
  }
}

TEST_F(Reader, WhiteSpaceIsHeldBackAndTheHyphenMarksOneCharacter) {
  // A run of white space shrinks to one blank, written when something visible follows; the blanks
  // at the end therefore never appear. The hyphen flag is set while a blank is still pending, and
  // it must mark the b at position 2, not that blank and not the c.
  On().skipWhiteSpace_ = true;
  reader->PrintWideString(u"a \t\r");
  reader->lastWasHyphen_ = true;
  reader->PrintWideString(u"bc  ");
  EXPECT_EQ(reader->Text(), u"a bc");
  for (int pos = 0; pos < 4; ++pos)
    EXPECT_EQ((reader->CurrentParagraph()->CharAttr(pos) & kCharHyphen) != 0, pos == 2) << pos;
}

TEST_F(Reader, QueuedCharactersKeepTheirAttributes) {
  // The a is still queued when the font changes. It must be written with the attributes it was
  // queued under, or both positions would end up with the same ones.
  On().BufferChar(u'a');
  reader->Attr().SetFontName(u"Courier New");
  // The outer quotes are removed from the name, and doubled quotes inside become single ones.
  reader->PrintTextObj(qxobjMergeField, u"\"say \"\"hi\"\"\"", {}, ObjectHalf::Opening);
  const TParagraph& par = *reader->CurrentParagraph();
  EXPECT_EQ(par.CharItem(), u"a\x02");
  EXPECT_NE(par.CharAttr(0), par.CharAttr(1));
  EXPECT_EQ(par.GetObjectRef(1)->Name(), u"say \"hi\"");
}

TEST_F(Reader, AnEmojiOfSeveralCodePointsIsOneField) {
  On();
  // Skin tone, joiner, sign and variation selector all attach to the first person. The man comes
  // without a joiner before him, so he begins a second field, and the laptop joins him.
  for (int code : {0x1F9D1, 0x1F3FD, 0x200D, 0x2640, 0xFE0F, 0x1F468, 0x200D, 0x1F4BB})
    reader->PrintUnicodeEntity(code);
  const TParagraph& par = *reader->CurrentParagraph();
  ASSERT_EQ(par.CharCount(), 2);
  // Code points are stored as decimal text: 0x1F9D1 is 129489, and the joined 0x1F4BB is 128187.
  EXPECT_EQ(par.GetObjectRef(0)->Source(), u"129489");
  EXPECT_EQ(par.GetObjectRef(0)->CParam(), 0x103);
  EXPECT_EQ(par.GetObjectRef(1)->Extra()->Line(0), u"128187");
}

TEST_F(Reader, FlagsAreOneFieldEach) {
  // The first two flags are pairs of regional indicators, so four of these in a row have to be
  // split after the second. The third flag is a black flag with tag characters up to the closing
  // tag, the fourth a white flag joined to a rainbow.
  constexpr std::u32string_view kFlags[] = {U"\U0001F1EB\U0001F1F7", U"\U0001F1E9\U0001F1EA",
                                            U"\U0001F3F4\U000E0067\U000E0062\U000E007F",
                                            U"\U0001F3F3\uFE0F\u200D\U0001F308"};
  On();
  std::u16string typed, shown;
  for (const std::u32string_view flag : kFlags)
    for (const char32_t c : flag) {
      reader->PrintUnicodeEntity(static_cast<int>(c));
      AppendCodePoint(typed, c);
    }
  const TParagraph& par = *reader->CurrentParagraph();
  ASSERT_EQ(par.CharCount(), std::ssize(kFlags));
  // The text shown by the fields must add up to what was typed, which proves that no code point
  // was lost or moved to a neighbour.
  for (int i = 0; i < par.CharCount(); ++i) shown += TextShownBy(*par.GetObjectRef(i));
  for (std::u16string* text : {&typed, &shown}) std::erase(*text, u'\uFE0F');  // it is never seen
  EXPECT_EQ(shown, typed);
}

TEST_F(Reader, LetterBehindAJoinedEmojiStaysText) {
  On();
  // No joiner stands before the letter, so it must not be drawn into the field, which takes up one
  // character here.
  for (int code : {0x1F468, 0x200D, 0x1F4BB, 0x416}) reader->PrintUnicodeEntity(code);
  EXPECT_EQ(reader->Text(), u"\x01Ж");
}

TEST_F(Reader, WhatLiesTooDeepBecomesSiblingsAndTheWayBackIsAsLong) {
  TParagraph* top = On().CurrentParagraph();
  // Beyond the limit new paragraphs are placed side by side instead of deeper. The reader still
  // has to count those levels: each of the 1000 steps back must succeed, and the last one must
  // arrive exactly at the first paragraph.
  for (int i = 0; i < 1000; ++i) reader->NewChildParagraph();
  EXPECT_EQ(reader->CurrentParagraph()->Depth(), kMaxNesting);
  for (int i = 0; i < 1000; ++i) ASSERT_TRUE(reader->ParentParagraphLevel());
  EXPECT_EQ(reader->CurrentParagraph(), top);
  EXPECT_EQ(CheckDocument(*document), "");
}

TEST_F(Reader, MarksOfGroupsBecomeATree) {
  On().PrintChar(u'0');
  // Each character gets a paragraph of its own; the brackets become start and end marks of groups.
  // The tree then holds the paragraphs between two marks as children, and the end marks are gone.
  for (char16_t c : std::u16string_view(u"(a(b)c)d")) {
    TParagraph& par = *reader->NewParagraph();
    if (c == u'(' || c == u')') {
      par.SetParagraphType(qxIsReportGroup);
      par.Include(c == u'(' ? paprIsMergeCommandStart : paprIsMergeCommandEnd);
    } else {
      reader->PrintChar(c);
    }
  }
  reader->BuildReportGroupTree();
  EXPECT_EQ(PrintBlock(*reader->RTFData()), "0|[a|[b]|c]|d");
}

TEST_F(Reader, ATagChoosesTheDestination) {
  std::u16string name;
  const TQXCustomHTMLTag tag = Tag("header range=onfirstpage readonly=1>");
  EXPECT_TRUE(reader->SelectDestinationFromTag(tag, qxIsHeader, false, name));
  ASSERT_TRUE(document->Find(qxIsHeader, qxraOnFirstPage));
  EXPECT_TRUE(document->Find(qxIsHeader, qxraOnFirstPage)->Readonly());

  // With just the body wanted, another destination can still be selected, but it takes no
  // paragraphs and no block is created for it.
  reader->load.bodyOnly = true;
  reader->SelectDestinationFromTag(tag, qxIsFooter, true, name);
  EXPECT_FALSE(reader->NewParagraph());
  EXPECT_FALSE(document->Find(qxIsFooter, qxraOnFirstPage));
}

TEST_F(Reader, AFailedLoadLeavesTheDocumentAsItWas) {
  struct Failing : TQXCustomTextReader {
    using TQXCustomTextReader::TQXCustomTextReader;
    // Fills three blocks first and decides by the input afterwards, so a refusal or an exception
    // comes when there is already something to undo.
    TQXRTFDataBlock* Parse(TStream& stream) override {
      TQXRTFDataBlock* body = TQXCustomTextReader::Parse(stream);
      for (TQXPagePropertyKind kind : {qxIsBody, qxIsHeader, qxIsFootnote}) {
        SelectDestination(kind, qxraNamed, u"A");
        NewParagraph();
        PrintWideString(u"new");
      }
      if (Rest() == "throw") throw Error("damaged");
      return Rest() == "good" ? body : nullptr;
    }
  } failing(*document);
  // These blocks have the same kind and name as those the reader fills, so a failed load could
  // overwrite or double them.
  for (TQXPagePropertyKind kind : {qxIsHeader, qxIsFootnote})
    document->Get(kind, qxraNamed, u"A")->FirstPar()->SetText(u"kept");
  const std::string before = PrintDocument(*document);

  TMemoryStream refused("refuse"), thrown("throw"), good("good");
  EXPECT_FALSE(document->LoadFromStream(refused, failing));
  EXPECT_THROW(document->LoadFromStream(thrown, failing), Error);
  EXPECT_EQ(PrintDocument(*document), before);
  EXPECT_TRUE(document->LoadFromStream(good, failing));
  // The successful load replaces the blocks of the same name, so their number stays at three.
  EXPECT_EQ(document->Count(), 3);
  EXPECT_EQ(PrintBlock(*document->Find(qxIsFootnote, qxraNamed, u"A")), "new");
}

TEST_F(Reader, TagsAreReadLeniently) {
  struct Case {
    std::string input;
    TQXCustomHTMLTagTyp typ;
    std::string nameAndParams, rest = "", text = "";
  };
  // A slash closes the tag right before the bracket but belongs to the value in /x/y. Double
  // quotes are dropped from a value and single ones are kept; a quote that never closes stays in
  // the value. In double square brackets the value runs to the last possible pair, so [[a]]] gives
  // a], and inner pairs are kept. What is no tag, such as a leading blank or a name of 60 letters,
  // is undefined and goes back to the input untouched.
  const Case cases[] = {
      {"b>x", qxXMLOpeningTag, "b:", "x"},
      {"/B >", qxXMLClosingTag, "B:"},
      {"br/>x", qxXMLClosedTag, "br:", "x"},
      {"img src=a.png/>x", qxXMLClosedTag, "img:src=a.png", "x"},
      {"a HREF=/x/y>", qxXMLOpeningTag, "a:href=/x/y"},
      {"a href = \"x>\"target='_b' nowrap>y", qxXMLOpeningTag, "a:href=x>,target='_b',nowrap=", "y"},
      {"p data-x1=5 * b />", qxXMLClosedTag, "p:data-x1=5,b="},
      {"?xml v=1?>x", qxXMLParams, "xml:v=1", "x"},
      {"x v=[[a]]] w=[[b[[c]] d]]>e", qxXMLOpeningTag, "x:v=a],w=b[[c]] d", "e"},
      {"a b=\"open", qxXMLOpeningTag, "a:b=\"open"},
      {"!--StartFragment-->", qxXMLStartFragment, ":", "", "StartFragment"},
      {"!-- a > b -->c", qxXMLComment, ":", "c", " a > b "},
      {"![CDATA[ a] ]]>", qxXMLCDATA, ":", "", " a]"},
      {"![if x]>y", qxXMLComment, ":", "y", "[if x]"},
      {"!DOCTYPE html>", qxXMLDocType, ":", "", "DOCTYPE html"},
      {" b>", qxXMLUndefined, ":", " b>"},
      {"/", qxXMLUndefined, ":", "/"},
      {std::string(60, 'n') + ">", qxXMLUndefined, ":", std::string(60, 'n') + ">"},
  };
  for (const Case& each : cases) {
    const TQXCustomHTMLTag tag = Tag(each.input);
    EXPECT_EQ(tag.Typ(), each.typ) << each.input;
    EXPECT_EQ(ToUtf8(tag.Name() + u':' + tag.GetDelimitedText(u',')), each.nameAndParams) << each.input;
    EXPECT_EQ(reader->Rest(), each.rest) << each.input;
    EXPECT_EQ(ToUtf8(tag.Text()), each.text) << each.input;
  }
}

TEST_F(Reader, TagsKnowPrefixesAndAllOfUnicode) {
  // The broken UTF-8 byte before the closing quote becomes U+FFFD and must not swallow the quote,
  // or the value would run on.
  On("w:p xmlns:w14=\"urn:x\" w14:t=\"😀é\xC3\">").SetNowUTF8(true);
  reader->opt.xmlExpectPrefix = true;
  const auto tag = TQXCustomHTMLTag::ReadCreate(*reader);
  EXPECT_EQ(tag.ParamString(u"w14:t"), u"😀é\uFFFD");
  ASSERT_EQ(tag.NamespacesDeclared().size(), 1u);
  EXPECT_EQ(tag.NamespacesDeclared()[0].name, u"w14");
}

TEST_F(Reader, ValuesOfTagsAreConverted) {
  const auto tag =
      Tag("x a=12px b=1.5em c=$1F d='1.25in' e=\"a%20b&amp;lt&euro;&#x1F600;x%zzy&no 50%\" f=TRUE>");
  // A unit behind a whole number is ignored, a fraction gives the default, and the dollar sign
  // marks hex: $1F is 31.
  EXPECT_EQ(tag.ParamValue(u"A", -1), 12);
  EXPECT_EQ(tag.ParamValue(u"b", -1), -1);
  EXPECT_EQ(tag.ParamValue(u"c", -1), 31);
  EXPECT_EQ(tag.ParamValueF(u"d", 0).value, 1.25);
  EXPECT_EQ(tag.ParamValueF(u"d", 0).unit, u"in");
  // Entities are decoded once, so &amp;lt yields the text &lt and not a bracket. A percent sign
  // without hex digits is dropped before zz but kept at the end, and an unknown entity stays as
  // written.
  EXPECT_EQ(tag.NormalizedParamUTF8String(u"e"), "a b&lt€😀xzzy&no 50%");
  EXPECT_TRUE(tag.ParamEqualsTrue(u"f"));
  constexpr std::u16string_view kValues[] = {u"", u"1", u"12px"};
  // The result is the index of the value in the list. For a value not in the list the last
  // argument decides between 0 and an exception.
  EXPECT_EQ(tag.ParamStringInArray(u"a", kValues, true), 2);
  EXPECT_EQ(tag.ParamStringInArray(u"b", kValues, false), 0);
  EXPECT_THROW(tag.ParamStringInArray(u"b", kValues, true), Error);
}

}  // namespace
}  // namespace vexa
