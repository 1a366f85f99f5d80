// What LibreOffice writes in its own way.
#include "formats/rtf/support.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

constexpr std::string_view kGenerator = R"({\*\generator LibreOffice/7.4.7.2$Linux})";

std::unique_ptr<TQXRTFDataCollectionBase> LoadFromLibreOffice(std::string_view rtf) {
  return LoadRtf(std::string(kGenerator) + std::string(rtf));
}

TEST(RtfOfLibreOffice, TextLooksAsTheStylesSayThatItsStyleIsBasedOn) {
  constexpr std::string_view kText =
      R"({\fonttbl{\f0 Arial;}{\f1 Courier New;}}{\stylesheet{\s0\f1\fs18 Normal;}{\s1\sbasedon0\b List;}{\s2\fs40 Alone;}})"
      R"(\pard\plain\s1 a{\fs30\b0 b}\par\pard\plain\s2 c)";
  auto document = LoadFromLibreOffice(kText);
  const TQXCharAttr listed = LookAt(Par(*document), 0), changed = LookAt(Par(*document), 1);
  EXPECT_EQ(document->RTFProps()->GetFontName(listed.Value(attr::CharFont)), u"Courier New");
  EXPECT_EQ(std::pair(listed.Value(attr::CharFontSize), changed.Value(attr::CharFontSize)),
            std::pair(900, 1500));
  EXPECT_TRUE(changed.StyleMask().Has(afsBold) && !changed.StylesOn().Has(afsBold));
  // Others repeat in the text whatever they want.
  EXPECT_NE(LookAt(Par(*LoadRtf(kText)), 0).Value(attr::CharFontSize), 900);
}

TEST(RtfOfLibreOffice, EachScriptHasItsOwnSize) {
  constexpr std::string_view kText =
      R"({\fonttbl{\f0 Arial;}{\f1 Tahoma;}}\pard\plain\rtlch\af1\afs30\alang1025 \ltrch\hich\af0\loch\f0\fs20)"
      R"({\u1575\'3f 1}{\ltrch \rtlch\afs40 \u1576\'3f}{ a}{\b\u1575\'3f b}{\hich\af0\loch\f0\dbch\afs18\dbch \u27663\'3f})";
  auto document = LoadFromLibreOffice(kText);
  TParagraph& par = Par(*document);
  const auto look = [&](int pos) {
    const TQXCharAttr of = LookAt(par, pos);
    return std::pair(ToUtf8(document->RTFProps()->GetFontName(of.Value(attr::CharFont))),
                     of.Value(attr::CharFontSize));
  };
  const std::pair<std::string, int> usual{"Arial", 1000}, other{"Tahoma", 1500}, larger{"Tahoma", 2000},
      eastAsian{"Arial", 900};
  const std::pair<std::string, int> expected[] = {other, other, other, larger, usual,
                                                  usual, other, usual, usual,  eastAsian};
  ASSERT_EQ(par.CharItem(), u"\u0627 1\u0628 a\u0627 b\u6C0F");
  for (size_t pos = 0; pos < std::size(expected); ++pos) EXPECT_EQ(look(pos), expected[pos]) << pos;
  EXPECT_TRUE(LookAt(par, 8).StylesOn().Has(afsBold));
}

TEST(RtfOfLibreOffice, AListItemStandsWhereItsListSays) {
  constexpr std::string_view kItem =
      R"({\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}\fi-360\li720}\listid7}}{\listoverridetable{\listoverride\listid7\ls1}})"
      R"(\pard\li500{\listtext\pard 1.\tab}\ilvl0\ls1\li1220\lin1220\fi-360 a)";
  EXPECT_EQ(Par(*LoadFromLibreOffice(kItem)).AGet(attr::IndentLeft), 720);
  EXPECT_EQ(Par(*LoadRtf(kItem)).AGet(attr::IndentLeft), 1220);
}

TEST(RtfOfLibreOffice, TablesInNestedTablesKeepTheirRows) {
  // The row around them is described with their first one, and empty \cell words follow the last cell.
  auto document = LoadFromLibreOffice(
      R"(\trowd\cellx9000\pard\intbl\itap2 a\nestcell\pard\intbl\itap3 b\nestcell)"
      R"({\*\nesttableprops\trowd\cellx700\cellx5000\trowd\cellx300\nestrow}{\nonesttables\par})"
      R"(\pard\intbl\itap2 c\nestcell\cell{\*\nesttableprops\nestrow}{\nonesttables\par}\pard\intbl d\cell\row)");
  ASSERT_EQ(PrintBody(*document), "[[[[[a|[[[b]]|c]]]|d]]]|");
}

TEST(RtfOfLibreOffice, AShapeThatEndsAboveTheLineStandsInIt) {
  constexpr std::string_view kBox =
      R"(a\par{\field{\*\fldinst SHAPE }{\fldrslt{\shp{\*\shpinst\shpleft0\shptop-1002\shpright900\shpbottom-2\shpwr3\shpbxignore\shpbyignore)"
      R"({\sp{\sn posrelh}{\sv 3}}{\shptxt b}}}}})";
  auto document = LoadFromLibreOffice(kBox);
  const TParagraph& par = Par(*document, 1);
  int pos = 0;
  while (!par.GetObjectRef(pos) || !par.GetObjectRef(pos)->ObjRef()) ++pos;
  const TQXTextObj& box = ObjectAt(par, pos);
  EXPECT_EQ(std::tuple(box.RelY(), box.Height(), box.Wrap()), std::tuple(0, 1000, qxwrUseWholeLine));
}

TEST(RtfOfLibreOffice, PicturesCountFromThePageUnlessTheySayOtherwise) {
  const struct {
    std::string_view words;
    TTextObjType from;
    int x, y;
  } cases[] = {{"", qxotPage, 300, 400},
               {R"(\shpbxcolumn\shpbxignore)", qxotPage, 1200, 400},
               {R"(\shpbypara\shpbyignore\shpbxcolumn\shpbxignore)", qxotPar, 1200, 400}};
  for (const auto& [words, from, x, y] : cases) {
    auto document = LoadFromLibreOffice(
        R"(\margl900\margt3000{\shp{\*\shpinst\shpwr3\shptop400\shpbottom900\shpleft300\shpright900)" +
        std::string(words) + R"({\sp{\sn pib}{\sv{\pict)" + std::string(kPixel) + "}}}}}a");
    const TQXTextObj& picture = ObjectAt(Par(*document), 0);
    EXPECT_EQ(std::tuple(picture.PositionMode(), picture.RelX(), picture.RelY()), std::tuple(from, x, y))
        << words;
  }
}

TEST(RtfOfLibreOffice, WordsInATextBoxLeaveThePageAlone) {
  constexpr std::string_view kBox =
      R"(\margl900\margt3000 a{\shp{\*\shpinst\shpleft0\shptop0\shpright4000\shpbottom900{\shptxt b)"
      R"({\shp{\*\shpinst\shpbxcolumn\shpleft50\shpright90\shpbottom90{\shptxt c}}}\sect\sectd\margtsxn1000}}})";
  auto document = LoadFromLibreOffice(kBox);
  EXPECT_EQ(document->Header()->TopMargin(), 3000);
  const TQXTextObj& box = ObjectAt(Par(*document), 1);
  // Whatever margin the page has.
  EXPECT_EQ(ObjectAt(*box.ObjRef()->GetRTFDataBlock()->FirstPar(), 1).RelX(), 50);
}

TEST(RtfOfLibreOffice, ParagraphsShareLinesAndSpaces) {
  constexpr std::string_view kText =
      R"(\htmautsp\pard\brdrt\brdrs\brdrb\brdrs\sa300 a\par b\par\sb400 c\par\pard\brdrb\brdrs\brdrbtw\brdrs d\par e)";
  const auto linesOf = [](const TParagraph& par) { return BorderFlagsOf(par) & kOuterBorderFlags; };
  const int top = QXBorderCodesOf(BlTop).flag, bottom = QXBorderCodesOf(BLBottom).flag;
  auto document = LoadFromLibreOffice(kText);
  const int lines[] = {top, 0, bottom, bottom, bottom};
  for (int i = 0; i < 5; ++i) EXPECT_EQ(linesOf(Par(*document, i)), lines[i]) << i;
  EXPECT_EQ(Par(*document, 2).SpaceBefore(), 100);
  EXPECT_EQ(Par(*LoadRtf(kText.substr(9)), 2).SpaceBefore(), 400);

  // Those in the next cell do not follow.
  document = LoadFromLibreOffice(
      R"(\htmautsp\trowd\clbrdrb\brdrs\cellx2000\clbrdrb\brdrs\cellx4000\pard\intbl\sa300\sb400 a\cell b\par c\cell\row)");
  EXPECT_EQ(std::pair(linesOf(Par(*document, 2)), linesOf(Par(*document, 3))), std::pair(bottom, bottom));
  EXPECT_EQ(std::pair(Par(*document, 3).SpaceBefore(), Par(*document, 4).SpaceBefore()), std::pair(400, 100));
}

TEST(RtfOfLibreOffice, ParagraphsOfOneStyleCanStandCloseTogether) {
  const auto document = LoadFromLibreOffice(
      R"({\stylesheet{\s1 A;}{\s2 B;}}\pard\s1\sa300\sb200\contextualspace a\par b\par\pard\s2\sa300\sb200 c)");
  const std::pair<int, int> spaces[] = {{200, 0}, {0, 300}, {200, 300}};
  for (int i = 0; i < 3; ++i)
    EXPECT_EQ(std::pair(Par(*document, i).SpaceBefore(), Par(*document, i).SpaceAfter()), spaces[i]) << i;

  for (const auto& [styleInTable, space] : {std::pair("1", 0), {"2", 300}}) {
    const auto aboveTable = LoadFromLibreOffice(
        R"({\stylesheet{\s1 A;}{\s2 B;}}\pard\s1\sa300\contextualspace a\par\trowd\cellx2000\pard\intbl\s)" +
        std::string(styleInTable) + R"( b\cell\row)");
    EXPECT_EQ(Par(*aboveTable).SpaceAfter(), space);
  }
}

TEST(RtfOfLibreOffice, HiddenParagraphsAndBlankPagesAreKept) {
  const auto document = LoadFromLibreOffice(
      R"(a\par{\v b\par}c{\v d}\par e\page\page f{\*\do\dptxbx{\dptxbxtext\pard g\par}\dpx1}h)");
  std::string found;
  for (const TParagraph* par = document->FirstBodyPar(); par; par = par->Next())
    found += ToUtf8(par->CharItem()) + (par->Hidden() ? "-" : "") + (par->Has(paprNewPage) ? "/" : "") + "|";
  EXPECT_EQ(found, "a|b-|cd|e|/|f/|g|h|");
}

TEST(RtfOfLibreOffice, ParagraphsWithOtherIndentsOrLinesHaveAFrameOfTheirOwn) {
  auto document = LoadFromLibreOffice(
      R"(\brdrb\brdrs a\par\li900\ri400 b\par\brdrb\brdrdb c\par\pard\box\brdrs d\par e\par\li90 f)");
  const int left[] = {0, 900, 900, 0, 0, 90};
  for (int i = 0; i < 6; ++i) EXPECT_EQ(GroundEdgesOf(Par(*document, i)).left, left[i]) << i;
}

TEST(RtfOfLibreOffice, TheLastLineOfTheContentsKeepsItsIndent) {
  constexpr std::string_view kText =
      R"(\pard a{\field{\*\fldinst TOC}{\fldrslt{b\par\pard\li300 c\par\pard\li600 d}}}\par\pard e)";
  auto document = LoadFromLibreOffice(kText);
  const int indents[] = {0, 300, 600, 0};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(Par(*document, i).AGetDefInherited(attr::IndentLeft, 0), indents[i]);
}

TEST(RtfOfLibreOffice, ASectionThatEndsWithATableHasAParagraphBehindIt) {
  const std::string rtf = R"(\trowd\cellx3000\intbl a\cell\row\pard\sect\sectd\sbknone b)";
  EXPECT_EQ(PrintBody(*LoadRtf(std::string(kGenerator) + rtf)), "[[a]]||b");
  EXPECT_EQ(PrintBody(*LoadRtf(R"({\*\generator Vexa 1;})" + rtf)), "[[a]]|b");

  auto document = LoadFromLibreOffice(R"({\footer\trowd\cellx3000\pard\intbl a\cell\row}b)");
  EXPECT_EQ(PrintBlock(*document->Find(qxIsFooter, qxraOnAllPages)), "[[a]]|");
}

}  // namespace
}  // namespace vexa
