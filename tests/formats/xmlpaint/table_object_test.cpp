#include "formats/xmlpaint/table_object.h"

#include <gtest/gtest.h>

#include "platform/images/formats.h"
#include "platform/runtime/little_endian.h"
#include "platform/text/code_pages.h"
#include "support/engines.h"
#include "support/painting.h"
#include "support/pdf_readers.h"
#include "support/rtf.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

std::unique_ptr<TQXObject> PictureOfColour(TQXRTFDataCollectionBase* document, Colour colour) {
  TBitmap bitmap(1, 1);
  bitmap.SetPixel(0, 0, colour);
  auto picture = QXCreateObjectForName(document, u"BMP");
  picture->LoadFromString(ByteText(WriteBmp(bitmap)));
  return picture;
}

// At 600 dots an inch 24 twips are 10 pixels, and a character of Courier New in 12 points is 60 by 113.
TEST(BoxLayout, SizesFollowPaddingsRowsAndStyles) {
  TestEngine test;
  TQXTextStyle& group = *test.Props().ParStyles().AddStyle(u"GE");
  group.ASet(attr::PaddingAll, 24);
  test.Props().ParStyles().AddStyle(u"GE.styled")->ASet(attr::IndentLeft, 24);
  const struct {
    std::string fragment;
    int width, height;
  } cases[] = {
      {"<a padding='24'/>", 30, 30},
      {"<box hpadding='24'/>", 36, 0},
      {"<styled/>", 60, 30},
      {"<a text='ab' padding='24'/>", 140, 133},
      {"<a text='a'/><br/><a text='a'/>", 60, 226},
      {"<a text='abcdef'/><a text='abcdef'/><br/><a text='a'/>", 420, 226},
      {"<cell title='ab' padding='24'><cellvalue text='abc'/><cellunit text='a'/></cell>", 340, 246},
      {"<tr cellpadding='24'><a text='a'/><box text='a'/></tr>", 141, 133},
      {"<a padding='24' shadow='24'/>", 40, 40},
      {"<a padding='24' shadow='2000000000'/>", 60, 60},
  };
  for (const auto& [fragment, width, height] : cases) {
    TQXPaintXMLTree tree;
    tree.DataCollection = test.document.get();
    tree.ParStyleGroup = u"GE";
    tree.LoadFromString(fragment);
    tree.Root().Format({test.Props().RefCanvas(), 600, 600}, 600,
                       {.FontName = u"Courier New", .FontSize = 12});
    EXPECT_EQ(tree.Root().Width(), width) << fragment;
    EXPECT_EQ(tree.Root().Height(), height) << fragment;
  }
}

TEST(TableObject, IsPaintedAndSurvivesSavingAndLoading) {
  TestEngine made;
  TQXTextObj& shown = *made.Par().AppendObject(u"HTMLOBJECT", 0);
  auto& table = dynamic_cast<TQXOTableObject&>(*shown.ObjRef());
  table.SetMarkup(
      u"<box padding='480' border='blue' shadow='200' shadow-color='lime' image='logo' ImageWidth='720'"
      u" style='color: clNothing; background-color:#ffff00' ImageHeight='720'/>"
      u"<a text='Größe Ж' style='background-color: clNothing'/>");
  table.AddSubImage(u"Logo", PictureOfColour(made.document.get(), Rgb(0, 0, 0)));
  table.AddSubImage(u"LOGO", PictureOfColour(made.document.get(), Rgb(255, 0, 0)));
  int width = 0, height = 0;
  ASSERT_TRUE(table.GetDefaultWH(width, height));
  EXPECT_FALSE(table.GetDefaultWH(width, height));
  shown.SetWidth(width);
  shown.SetHeight(height);

  for (std::u16string_view format : {u"QUORILE", u"RTF"}) {
    SCOPED_TRACE(ToUtf8(format));
    TMemoryStream saved;
    made.document->SaveToStream(saved, format);
    TestEngine loaded(LoadBytes(saved.Bytes(), format));
    const MarkupBox* box = AsMarkupBox(loaded.Par().GetObjectRef(0)->ObjRef());
    EXPECT_EQ(box && box->Markup() == table.Markup(), format == u"QUORILE");  // RTF holds its picture
    loaded.Layout();
    const std::string pdf = PaintedPdf(loaded.engine);
    EXPECT_NE(test::PdfText(pdf).find("Größe Ж"), std::string::npos);
    const std::vector<uint8_t> pixels = test::RenderPdf(pdf).pixels;
    const auto area = [&](int r, int g, int b) {
      int count = 0;
      for (size_t i = 0; i < pixels.size(); i += 3)
        count += pixels[i] == r && pixels[i + 1] == g && pixels[i + 2] == b;
      return count;
    };
    EXPECT_NEAR(area(255, 0, 0), 36 * 36, 150);  // square points
    EXPECT_NEAR(area(255, 255, 0), 72 * 72 - 36 * 36, 600);
    EXPECT_NEAR(area(0, 255, 0), 2 * 72 * 10, 400);
  }
}

TEST(TableObject, DamagedPicturesEndTheirList) {
  TQXOTableObject table(nullptr);
  table.AddSubImage(u"a", PictureOfColour(nullptr, 0));
  table.AddSubImage(u"second", PictureOfColour(nullptr, 0));
  TMemoryStream saved;
  table.SaveVCL(saved);
  const auto picturesAfter = [&](size_t offset, int32_t value) {
    std::string bytes(saved.Bytes());
    PatchLittleEndian(bytes, offset, value);
    TMemoryStream damaged(bytes);
    TQXOTableObject loaded(nullptr);
    loaded.LoadVCL(damaged, false);
    return loaded.SubImages().size();
  };
  const size_t name = saved.Bytes().find(std::string("s\0e\0c", 5)) - 4;
  const size_t data = name + 4 + 2 * 6 + 4 + 2 * std::string_view("TQXOImage").size();
  EXPECT_EQ(picturesAfter(name, 6), 2u);
  EXPECT_EQ(picturesAfter(name, 1001), 1u);
  EXPECT_EQ(picturesAfter(data, -1), 1u);
  EXPECT_EQ(picturesAfter(data, INT32_MAX), 1u);
  EXPECT_THROW(picturesAfter(saved.Bytes().find("\xD0\x20\x70\x05"), 0), Error);
}

}  // namespace
}  // namespace vexa
