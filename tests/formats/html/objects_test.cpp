#include <gtest/gtest.h>

#include "formats/html/pages.h"
#include "platform/images/formats.h"
#include "platform/runtime/little_endian.h"
#include "support/pdf_readers.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

TEST(HtmlObjects, RulesHaveTheColourOfTheirBorder) {
  const std::pair<const char*, int> rules[] = {{"<hr>", 0x808080},
                                               {"<hr color=red>", 0xFF},
                                               {"<hr style='border:0;border-top:2px solid blue'>", 0xFF0000},
                                               {"<hr style='border:0;height:1px;background:lime'>", 0xFF00}};
  for (const auto& [html, colour] : rules) EXPECT_EQ(Page(html).Object().IParam(), colour) << html;
}

TEST(HtmlObjects, LinesToCutAlongAreDashed) {
  for (const std::string html : {"a<hr style='border:0;border-top:1px dashed red'>b",
                                 "<table><td>a<hr style='border:0;border-top:1px dashed red'>b</table>"}) {
    const Page page(html);
    const TParagraph& rule = *page['b'].PrevPar();
    EXPECT_EQ(rule.AGetBorderType(BlTop), kLineDashed) << html;
    EXPECT_EQ(BorderFlagsOf(rule), QXBorderCodesOf(BlTop).flag) << html;
  }
}

TEST(HtmlObjects, ALinkAroundBlocksDecidesHowTheyLook) {
  const Page page(
      "<a href=u style='color:red;text-decoration:none'><h3>a</h3><div><p>b</div><table><tr><td>c</table></a>"
      "<p>d");
  for (const char16_t c : {'a', 'b', 'c', 'd'}) {
    const bool isInLink = c != 'd';
    EXPECT_EQ(page[c].AGetInherited(attr::CharColor).has_value(), isInLink) << char(c);
    EXPECT_EQ((page[c].AGetDefInherited(attr::CharStyleMask, 0) & 1 << afsUnderline) != 0, isInLink)
        << char(c);
  }
}

// Otherwise all text after it would print in black.
TEST(HtmlObjects, ATableOfContentsEndsWithItsField) {
  const Page page("<mergefield name=__TOC__>a</mergefield>");
  TQXSpecialCharacterAttrKinds open;
  page['a'].GetObjectRef(0)->UpdateSpecialTextFlags(open);
  EXPECT_TRUE(open.Has(qxTableOfContents));
  page['a'].GetObjectRef(2)->UpdateSpecialTextFlags(open);
  EXPECT_TRUE(open.Empty());
}

TEST(HtmlObjects, ShortRulesStandInTheMiddleUnlessThePageSaysOtherwise) {
  const std::pair<const char*, int> rules[] = {{"<hr width=100>", 1},
                                               {"<hr style='width:75pt;margin:9pt auto'>", 1},
                                               {"<hr style='width:75pt;margin:9pt 0'>", 0},
                                               {"<hr width=100 align=left>", 0},
                                               {"<hr width=100 align=right>", 2},
                                               {"<hr style='width:75pt;margin:9pt 0 9pt auto'>", 2}};
  for (const auto& [html, halvesBefore] : rules) {
    const Page page(html);
    const int free = page.document->Header()->TextAreaWidth() - 1500;
    EXPECT_EQ(page.Object().Width(), 1500) << html;
    EXPECT_EQ(page.Object().CParam(), free * halvesBefore / 2) << html;
  }
  const Page cell("<table><td>a<hr width=100 align=right></table>");
  EXPECT_TRUE(cell['a'].Next()->GetObjectRef(0)->Has(qxobjPositionAtRight));
}

TEST(HtmlObjects, Objects) {
  const Page link("<a href='http://h/?a=%26&amp;b' title=T target=_top><div>a</div></a>b");
  EXPECT_EQ(PrintBody(*link.document), "<T>a</T>|b");
  EXPECT_EQ(link.Object().Source(), u"http://h/?a=%26&b");
  EXPECT_EQ(link.Object().GetExtraProp(u"target"), u"_top");

  const Page contents("<a HREF='#%78'>a</a><h2 id=x>b</h2><p id=y>c");
  EXPECT_EQ(contents['b'].GetObjectRef(0)->ObjType(), qxobjBookmark);
  EXPECT_EQ(contents['b'].GetObjectRef(0)->Name(), u"x");
  EXPECT_FALSE(contents['c'].HasObjects());

  const Page field("<textobj name=DATE source='\\@ &#34;d&#34;'>1 &amp; 2</textobj><pagenr>");
  EXPECT_EQ(field.Object().Source(), u"\\@ \"d\"");
  EXPECT_EQ(field.Object().Params(), u"1 & 2");
  EXPECT_EQ(field.Object(1).Name(), u"PAGE");

  const Page boxes(
      "a<textbox name=A><textcode><table><td></textcode>b<textbox name=B>c</textbox>d</textbox>e");
  EXPECT_EQ(PrintBody(*boxes.document), "a<A/>e");
  EXPECT_EQ(PrintBlock(*boxes.document->FindAnyName(u"A")), "b<B/>d");
  // An inserted box keeps away from that of its name.
  boxes.document->Cursor()->SetPlace({boxes.document->FirstBodyPar(), 0});
  TMemoryStream piece("f<textbox name=A>g</textbox>");
  boxes.document->LoadFromStream(piece, {.formatName = u"HTML", .insertText = true});
  EXPECT_EQ(PrintDocument(*boxes.document),
            "body: f<A/>a<A/>e\nselected: b<B/>d\nselected: c\nselected: g\n");

  const Page section("a<section style='width:5in;margin-left:1in'/>b");
  EXPECT_TRUE(section['b'].IsNewPage());
  EXPECT_EQ(section['b'].CurrentSection()->PageWidth(), 7200);
}

TEST(HtmlObjects, OnlyAPictureThatStandsAloneIsCentredByItself) {
  for (const auto& [html, centred] : {std::pair("<p><img align=center>", true),
                                      {"<p><a href=u><img align=center></a><p>b", true},
                                      {"<p>a <img align=center> b", false},
                                      {"<p><img align=center><br>b", false},
                                      {"<table><td><img align=center></table>", false},
                                      {"<table><td><img style='display:block;margin:auto'></td><td>", true},
                                      {"<p><img style='margin:auto'>", false}}) {
    const Page page(html);
    TParagraph* par = page.document->FirstBodyPar();
    while (par->CharCount() == 0) par = par->Next();
    EXPECT_EQ(par->AGet(attr::Alignment) == kAlignedCentre, centred) << html;
  }
}

TEST(HtmlObjects, ImageSizes) {
  // Two pixels wide and one high.
  const std::string gif = " src='data:image/gif;base64, R0lGODlhAgABAIAAAAAAAP///ywAAAAAAgABAAACAkQKADs='>";
  for (const auto& [html, size] : std::initializer_list<std::pair<std::string, TQXSize>>{
           {"<img" + gif, {30, 15}},
           {"<img width=100 style='height:auto'" + gif, {1500, 750}},
           {"<img height=1 style='height:1in'" + gif, {2880, 1440}},
           {"<img width=50%" + gif, {5760, 2880}},
           {"<style>img{height:1px}</style><img width=500 height=9" + gif, {7500, 15}},
           {"<style>img{height:1px}</style><img width=9 style='height:auto'" + gif, {135, 68}},
           {"<style>img{height:1px!important}</style><img style='height:9px'" + gif, {30, 15}},
           {"<style>img{max-width:100%;height:auto}</style><img width=9999 height=9" + gif, {11520, 5760}},
           {"<style>img{max-width:100%;height:auto}</style><img width=40 height=10 src=missing>", {600, 150}},
           {"<img style='width:50%' height=9" + gif, {5760, 135}},
           {"<img height=40 style='max-width:20px;max-height:30px'" + gif, {300, 450}},
           {"<img src=missing>", {180, 180}},
           {"<img width=600 height=auto src='data:image/png;base64,AAAA'>", {9000, 180}},
           {"<img src='data:IMAGE/jpg;charset=x;base64, R0lGODlhAgABAIAAAAAAAP///ywAAAAAAgABAAACAkQKADs='>",
            {30, 15}}}) {
    const Page page(html);
    EXPECT_EQ((TQXSize{page.Object().Width(), page.Object().Height()}), size) << html;
  }
}

TEST(HtmlObjects, PercentagesOfPicturesCountTheRoomInTheirColumn) {
  for (const auto& [html, width] :
       {std::pair("<table width=300><td width=200><img style='width:50%' width=300></table>", 1500),
        {"<table width=300><td><img width=100%><td>a</table>", 180},
        {"<table><td><img alt=Logo width=100%></table>", 440},
        {"<table width=300><td><img width=100%><td>&nbsp;</table>", 4500},
        {"<div style='max-width:300px'><table><td width=50%><img width=100%></table></div>", 2250}}) {
    const Page page(html);
    const TParagraph* par = page.document->FirstBodyPar();
    while (!par->IsCell()) par = par->ChildPar();
    EXPECT_EQ(par->GetObjectRef(0)->Width(), width) << html;
  }
}

TEST(HtmlObjects, APictureOfAFileIsLoadedOnce) {
  const test::TestFolder folder;
  test::WriteFile(folder.Path("a.bmp"), ByteText(WriteBmp(TBitmap(2, 2))));
  const std::string picture = "<img src='" + folder.Path("a.bmp") + "'>";
  const Page page("<p>" + picture + picture);
  const TParagraph& par = *page.document->FirstBodyPar();
  ASSERT_TRUE(par.GetObjectRef(0)->ObjRef());
  EXPECT_EQ(par.GetObjectRef(0)->ObjRef(), par.GetObjectRef(1)->ObjRef());
}

TEST(HtmlObjects, APhotoStandsAsItsCameraWasHeld) {
  const test::TestFolder folder;
  TBitmap scene(64, 32);
  for (int at = 0; at < 16 * 16; ++at) scene.SetPixel(at % 16, at / 16, Rgb(255, 0, 0));
  const std::string jpeg(ByteText(WriteJpeg(scene, 95)));
  for (int held = 1; held <= 8; ++held) {
    SCOPED_TRACE(held);
    const std::string note =
        "Exif\0\0MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0"s + char(held) + "\0\0\0\0\0\0"s;
    test::WriteFile(folder.Path("a.jpg"),
                    jpeg.substr(0, 2) + "\xFF\xE1\0"s + char(note.size() + 2) + note + jpeg.substr(2));
    const std::string tag = "<img width=40 src='" + folder.Path("a.jpg") + "'>";
    const Page page(tag + tag);
    const TQXTextObj &photo = page.Object(), &next = *page.document->FirstBodyPar()->GetObjectRef(1);
    EXPECT_EQ(next.ObjRef()->Graphic()->Bytes().data(), photo.ObjRef()->Graphic()->Bytes().data());
    const bool isUpright = held > 4;
    EXPECT_EQ((TQXSize{photo.Width(), photo.Height()}), (TQXSize{600, isUpright ? 1200 : 300}));
    const TBitmap& shown = photo.ObjRef()->Graphic()->Bitmap();
    const int right = shown.Width() - 5, bottom = shown.Height() - 5;
    const TQXPoint corners[] = {{4, 4}, {right, 4}, {right, bottom}, {4, bottom}};
    for (int corner = 0; corner < 4; ++corner)
      EXPECT_EQ(GreenOf(shown.Pixel(corners[corner].x, corners[corner].y)) < 128, corner == (held - 1) % 4);
    // Else a saved document would show the file again.
    EXPECT_EQ(photo.Source().empty(), held != 1);

    const Page savedHere("<html>\r\n<head></head><body><img src='" + folder.Path("a.jpg") + "'>");
    for (const std::u16string_view format : {u"HTML", u"MIME"}) {
      const auto again = LoadBytes(savedHere.document->AsANSIString(format), format);
      const TQXObject* stored = again->FirstBodyPar()->GetObjectRef(0)->ObjRef();
      ASSERT_TRUE(stored);
      EXPECT_EQ(stored->GetContentsWHPix(), (TQXSize{64, 32})) << ToUtf8(format);
    }
  }
}

// Other formats hold the colour and not the picture.
TEST(HtmlObjects, ADarkPictureBehindTextGivesItsColourToTheGround) {
  const test::TestFolder folder;
  for (const auto& [pixel, ground] : {std::pair<Colour, Colour>{0x800000, 0x800000}, {0xFFFFFF, kNoColour}}) {
    TBitmap picture(2, 2);
    for (int i = 0; i < 4; ++i) picture.SetPixel(i % 2, i / 2, pixel);
    test::WriteFile(folder.Path("a.bmp"), ByteText(WriteBmp(picture)));
    const Page page("<table><td style='color:white;background-image:url(" + folder.Path("a.bmp") + ")'>a");
    EXPECT_TRUE(page['a'].BackgroundImage());
    EXPECT_EQ(page['a'].AGetColor(attr::BGColor), ground);
  }
}

}  // namespace
}  // namespace vexa
