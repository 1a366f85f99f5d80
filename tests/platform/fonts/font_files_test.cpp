#include <ft2build.h>
#include <gtest/gtest.h>
#include FT_FREETYPE_H

#include "platform/fonts/face.h"
#include "support.h"

namespace vexa::test {
namespace {

// A file as another program sees it.
class Reader {
 public:
  explicit Reader(FontBytes file) : file_(file) {
    FT_Init_FreeType(&library_);
    error_ = FT_New_Memory_Face(library_, file.data(), FT_Long(file.size()), 0, &face_);
  }
  ~Reader() { FT_Done_FreeType(library_); }
  bool IsOpen() const { return error_ == 0; }
  FT_Face operator->() const { return face_; }
  // Every checksum is right, the one of the whole file too.
  bool IsSound() const {
    const auto sum = [](FontBytes bytes) {
      uint32_t total = 0;
      for (size_t i = 0; i < bytes.size(); ++i) total += uint32_t(bytes[i]) << (24 - 8 * (i % 4));
      return total;
    };
    for (uint32_t i = 0; i < ReadBig16(file_, 4); ++i) {
      const size_t entry = 12 + 16 * i, offset = ReadBig32(file_, entry + 8);
      uint32_t expected = sum(file_.subspan(offset, ReadBig32(file_, entry + 12)));
      if (ReadBig32(file_, entry) == FontTag("head")) expected -= ReadBig32(file_, offset + 8);
      if (offset % 4 != 0 || ReadBig32(file_, entry + 4) != expected) return false;
    }
    return sum(file_) == 0xB1B0AFBA;
  }

 private:
  FontBytes file_;
  FT_Library library_ = nullptr;
  FT_Face face_ = nullptr;
  FT_Error error_;
};

std::vector<uint8_t> MakeCollection(std::initializer_list<FontBytes> files) {
  std::vector<uint8_t> out;
  AppendBig32(out, FontTag("ttcf"));
  AppendBig32(out, 0x00010000);
  AppendBig32(out, uint32_t(files.size()));
  uint32_t start = uint32_t(12 + 4 * files.size());
  for (FontBytes file : files) {
    AppendBig32(out, start);
    start += uint32_t((file.size() + 3) / 4 * 4);
  }
  for (FontBytes file : files) {
    const auto base = uint32_t(out.size());
    out.insert(out.end(), file.begin(), file.end());
    for (uint32_t i = 0; i < ReadBig16(file, 4); ++i) {
      std::vector<uint8_t> offset;
      AppendBig32(offset, ReadBig32(file, 12 + 16 * i + 8) + base);
      std::copy(offset.begin(), offset.end(), out.begin() + base + 12 + 16 * i + 8);
    }
    out.resize((out.size() + 3) / 4 * 4);
  }
  return out;
}

TEST(FontFiles, AnInstalledFileIsGivenWhole) {
  const auto font = MakeFont({u"Arial"});
  const Reader reader(font->FontFile());
  ASSERT_TRUE(reader.IsOpen());
  EXPECT_STREQ(reader->family_name, "Liberation Sans");
  EXPECT_EQ(font->Format(), OutlineFormat::TrueType);
  EXPECT_TRUE(font->Table(FontTag("none")).empty());
}

TEST(FontFiles, AFaceOfACollectionBecomesAFileOfItsOwn) {
  const std::vector<uint8_t> collection =
      MakeCollection({MakeFont({u"Arial"})->FontFile(), MakeFont({u"DejaVu Sans"})->FontFile()});
  const auto face = Face::Open(collection, 1);
  ASSERT_NE(face, nullptr);
  EXPECT_EQ(face->PostScriptName(), "DejaVuSans");
  const Reader reader(face->File());
  ASSERT_TRUE(reader.IsOpen());
  EXPECT_TRUE(reader.IsSound());
  EXPECT_STREQ(reader->family_name, "DejaVu Sans");
  EXPECT_EQ(reader->num_faces, 1);
  EXPECT_EQ(size_t(reader->num_glyphs), face->GlyphCount());
  EXPECT_EQ(FT_Load_Char(reader.operator->(), 'g', FT_LOAD_NO_SCALE), 0);
}

TEST(FontFiles, DamagedFilesAreRefusedOrRead) {
  const FontBytes whole = MakeFont({u"Courier New"})->FontFile();
  EXPECT_EQ(Face::Open({}, 0), nullptr);
  EXPECT_EQ(Face::Open(whole.first(100), 0), nullptr);
  std::vector<uint8_t> collection = MakeCollection({whole});
  EXPECT_EQ(Face::Open(collection, 7), nullptr);
  for (size_t length = 1000; length < whole.size(); length += whole.size() / 50) {
    const std::vector<uint8_t> cut(whole.begin(), whole.begin() + long(length));
    if (const auto face = Face::Open(cut, 0)) face->File();
  }
}

// The signs of a symbol font are the glyphs of installed fonts, under the codes that documents use.
TEST(FontFiles, SymbolFontsAreMadeOfInstalledSigns) {
  struct Case {
    std::u16string_view font;
    std::initializer_list<char16_t> codes;  // all of them show the same
    std::u16string_view source;
    char16_t sign;
  };
  const Case cases[] = {
      {u"Wingdings", {0xFC, 0xF0FC, 0x2713}, u"OpenSymbol", 0xE4C2},  // a check mark
      {u"Wingdings",
       {0x95, 0xF095, 0x2022},
       u"OpenSymbol",
       0xE45D},                                                 // a black 10; 1252 makes a bullet of its code
      {u"Wingdings", {0x78}, u"DejaVu Sans", 0x2327},           // a crossed box
      {u"Symbol", {0x61, 0xF061}, u"Liberation Serif", 0x3B1},  // alpha
      {u"Wingdings 2", {0x50}, u"OpenSymbol", 0xE52F},          // a check mark
      {u"Webdings", {0x61}, u"OpenSymbol", 0xE330},             // a check mark
      {u"ZapfDingbats", {0x34}, u"OpenSymbol", 0x2714},         // a heavy check mark
  };
  for (const Case& c : cases) {
    const auto font = MakeFont({c.font});
    const auto source = MakeFont({c.source});
    EXPECT_TRUE(font->IsSymbol());
    EXPECT_EQ(font->Metrics().tmCharSet, 2);
    EXPECT_EQ(font->FaceName(), c.font);
    const uint16_t expected = GlyphOf(*source, c.sign);
    for (char16_t code : c.codes) {
      SCOPED_TRACE(int(code));
      const uint16_t glyph = GlyphOf(*font, code);
      ASSERT_NE(glyph, kMissingGlyph);
      EXPECT_EQ(font->TextWidth({&code, 1}), source->GlyphAdvance(expected));
      EXPECT_EQ(font->GlyphOutline(glyph).points, source->GlyphOutline(expected).points);
      EXPECT_EQ(font->GlyphOutline(glyph).types, source->GlyphOutline(expected).types);
    }
  }
}

// In thousandths of the em, as lists of word processors have it: 360 across, and its middle 340 above the
// line.
TEST(FontFiles, TheBulletOfSymbolIsLargerThanThatOfText) {
  const auto font = MakeFont({u"Symbol"});
  for (const char16_t code : {0xB7, 0xF0B7, 0x2022}) {
    double left = 1e9, right = -1e9, top = -1e9, bottom = 1e9;
    for (const auto& point : font->GlyphOutline(GlyphOf(*font, code)).points) {
      left = std::min<double>(left, point.x), right = std::max<double>(right, point.x);
      bottom = std::min<double>(bottom, point.y), top = std::max<double>(top, point.y);
    }
    const double em = font->GlyphAdvance(GlyphOf(*font, code)) / 0.525;
    EXPECT_NEAR((right - left) / em, 0.36, 0.02);
    EXPECT_NEAR(std::abs(top + bottom) / 2 / em, 0.34, 0.02);
  }
}

TEST(FontFiles, ASymbolFontsFileAnswersToItsCodes) {
  const auto font = MakeFont({u"Wingdings"});
  const Reader reader(font->FontFile());
  ASSERT_TRUE(reader.IsOpen());
  EXPECT_TRUE(reader.IsSound());
  const uint16_t checkMark = GlyphOf(*font, 0xFC);
  ASSERT_EQ(FT_Select_Charmap(reader.operator->(), FT_ENCODING_MS_SYMBOL), 0);
  EXPECT_EQ(FT_Get_Char_Index(reader.operator->(), 0xF0FC), checkMark);
  ASSERT_EQ(FT_Select_Charmap(reader.operator->(), FT_ENCODING_APPLE_ROMAN), 0);
  EXPECT_EQ(FT_Get_Char_Index(reader.operator->(), 0xFC), checkMark);
}

}  // namespace
}  // namespace vexa::test
