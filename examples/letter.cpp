// letter [OUT]
//
// Builds a letter with a header, a picture, a table and a footnote through the text cursor, and prints it to
// letter.pdf.
#include <cstdio>
#include <filesystem>

#include "vexa/host.h"

using namespace vexa;

namespace {

// Types a letter into the library's editor and then has the same environment print it as a PDF.
// Letter works through one text cursor, and each call adds at the place where the one before left
// off, so the order of calls in Write is the order of the document. Styles are defined first
// because the later paragraphs and cells refer to them by name. The small Emblem class supplies
// the picture from memory.
constexpr uint32_t kBlue = 0x7A4A1F, kPaleBlue = 0xF7EBDD;  // blue, green, red

using Attr = IQXAttrInterface;
using Par = IQXParInterface;

// A small emblem as the bytes of a BMP file. A real host would call InputImage with the name of a file.
class Emblem final : public IPicture {
 public:
  // Other interfaces are refused, and the result is then null.
  Status QueryInterface(const Guid& id, void** object) override {
    *object = id == IPicture::kId || id == IUnknown::kId ? this : nullptr;
    return *object ? kStatusOk : kStatusNoInterface;
  }
  // References are not counted: the object is a local variable of Write, so releasing it must not
  // delete it.
  int32_t AddRef() override { return -1; }
  int32_t Release() override { return -1; }
  Status Get_Type(int16_t* type) override {
    *type = static_cast<int16_t>(PictureType::Bmp);
    return kStatusOk;
  }
  Status SaveAsFile(IStream* stream, int32_t, int32_t* size) override {
    // The size is 54 + 3 * 120 * 120 = 43254 bytes. A row takes 360 bytes, a multiple of four, so
    // it needs none of the padding that BMP asks for. The last constant packs two 16-bit fields, 1
    // plane and 0x18 = 24 bits, into one number.
    constexpr int kSide = 120, kStart = 54, kSize = kStart + 3 * kSide * kSide, kOnePlaneOf24Bits = 0x180001;
    // These 13 numbers take 52 bytes and, with the two letters before them, fill the 54 up to
    // kStart.
    const int32_t header[] = {kSize, 0, kStart, 40, kSide, kSide, kOnePlaneOf24Bits, 0, 0, 0, 0, 0, 0};
    stream->Write("BM", 2, nullptr);
    stream->Write(header, sizeof header, nullptr);
    for (int y = -kSide / 2; y < kSide / 2; ++y)
      for (int x = -kSide / 2; x < kSide / 2; ++x) {
        // Rings in the shape of diamonds, 15 pixels wide. At x 10, y 10 the sum 20 / 15 is 1,
        // which is odd and so pale.
        const uint32_t colour = (std::abs(x) + std::abs(y)) / 15 % 2 ? kPaleBlue : kBlue;
        // BMP stores blue first, which is the highest byte of these colours.
        const uint8_t pixel[] = {uint8_t(colour >> 16), uint8_t(colour >> 8), uint8_t(colour)};
        stream->Write(pixel, sizeof pixel, nullptr);
      }
    *size = kSize;
    return kStatusOk;
  }
};

class Letter {
 public:
  explicit Letter(IQXEditor& editor) : editor_(editor) {
    editor.Get_TextCursor(&cursor_);
    editor.Get_CurrPar(&paragraph_);
  }

  void Write() {
    DefineStyles();
    WriteHeader();

    Emblem emblem;
    int64_t object = 0;
    cursor_->InputPicture(&emblem, 900, 900, &object);
    // Applies to the paragraph that holds the picture; the next call of Paragraph goes back to the
    // left.
    paragraph_->Set_Alignment(Par::kAlignRight);
    Paragraph(u"Body", u"Ms Ingrid Halvorsen\nStrandgaten 12\n5013 Bergen");
    Paragraph(u"Subject", u"Your order 4711");
    Paragraph(u"Body", u"Dear Ms Halvorsen,");
    Paragraph(u"Body",
              u"thank you for your order. These goods leave our nursery on Monday, and should reach you "
              u"before the end of the week.");
    // Entered straight after the text, so the number stands at the end of that paragraph.
    cursor_->InputFootnote(IQXTextCursor::kNoteWithNumber | IQXTextCursor::kNoteSuperscript,
                           WideText(u" In a frost we keep them until it is over."), &object);

    cursor_->InputTable(10000, WideText(u"Goods"));
    Row(u"Heading", u"Article", u"Quantity", u"Price");
    Row(u"Cell", u"Apple tree, three years old", u"2", u"€ 78.00");
    Row(u"Cell", u"Lavender in a pot", u"12", u"€ 54.00");
    Row(u"Heading", u"Total", u"", u"€ 132.00");
    // Runs after the rows are typed, since it sets properties of cells that must exist, and before
    // the cursor leaves the table.
    FormatTable();
    cursor_->ExitTable();

    Paragraph(u"Body", u"Yours sincerely,\nMarta Quill");
  }

 private:
  void DefineStyles() {
    IQXParInterface* style = nullptr;
    IQXAttrInterface* letters = nullptr;
    editor_.Get_CurrStyle(&style);  // these two mean whichever is selected
    editor_.Get_CurrStyleAttr(&letters);
    auto define = [&](WideText name, int32_t before, int32_t after, bool emphasized) {
      // The style must be selected first, because the setters below act on the selected one.
      editor_.SelectStyle(name);
      style->Set_SpaceBefore(before);
      style->Set_SpaceAfter(after);
      // Plain styles stop here and leave their letters as they are.
      if (!emphasized) return;
      letters->IncludeStyles(Attr::kBold);
      letters->SetColor(kBlue);
    };
    define(u"Body", 0, 200, false);
    define(u"Cell", 60, 60, false);
    define(u"Heading", 60, 60, true);
    define(u"Subject", 600, 300, true);
    // Subject was defined last and is still selected, so only it gets this size. Another define
    // after it would move the change to that style.
    letters->SetFontSize(14);

    // From here the pointer stands for the attributes of typed text, no longer for those of a
    // style.
    editor_.Get_CurrAttr(&letters);
    letters->Clear();  // else typed text has a font and a size of its own, which win over its style
  }

  void WriteHeader() {
    cursor_->InputHeader(IQXTextCursor::kAllPages, nullptr, nullptr);
    paragraph_->Set_StyleName(WideText(u"Heading"));
    cursor_->InputText(WideText(u"Quill's Nursery · Orchard Lane 3 · Ely"));
    // Without this step the letter itself would be typed into the header.
    cursor_->GotoBody();
  }

  void Paragraph(WideText style, WideText text) {
    cursor_->InputParagraph(0, style);
    // Set each time, so that a paragraph does not depend on the alignment of the one before.
    paragraph_->Set_Alignment(Par::kAlignLeft);
    cursor_->InputText(text);
  }

  void FormatTable() {
    constexpr WordBool kYes = ToWordBool(true);
    // One article column and two number columns add up to 10000, the width given to InputTable.
    constexpr int32_t kPadding = 100, kArticleWidth = 6000, kNumberWidth = 2000;
    auto set = [&](int32_t firstColumn, int32_t lastColumn, Attr::Code code, int32_t value) {
      cursor_->ASetCellProp(0, kYes, kYes, 0, firstColumn, lastColumn, code, value, IQXTextCursor::kCellSet);
    };
    WordBool found = 0;
    // The name must be the one given to InputTable.
    cursor_->MoveToTable(WideText(u"Goods"), &found);
    set(1, 3, Attr::kPaddingLeft, kPadding);
    set(1, 3, Attr::kPaddingRight, kPadding);
    set(1, 1, Attr::kCellWidthPercent, kArticleWidth);
    set(2, 3, Attr::kCellWidthPercent, kNumberWidth);
  }

  void Row(WideText style, WideText article, WideText quantity, WideText price) {
    cursor_->InputRowStart(IQXTextCursor::kRowBorders);
    cursor_->InputCell(article, style);
    for (const WideText& number : {quantity, price}) {
      cursor_->InputCell(number, style);
      // The cursor is still in the cell just entered, so this aligns that cell alone; the article
      // keeps its alignment.
      paragraph_->Set_Alignment(Par::kAlignRight);
    }
    cursor_->InputRowEnd();
  }

  IQXEditor& editor_;
  IQXTextCursor* cursor_ = nullptr;
  IQXParInterface* paragraph_ = nullptr;  // the cursor's
};

}  // namespace

int main(int count, char** arguments) {
  const std::filesystem::path file = count > 1 ? arguments[1] : "letter.pdf";
  vexa_SetLog([](void*, const char* line) { std::fprintf(stderr, "letter: %s\n", line); }, nullptr);
  const int32_t environment = VEXA_Initialize();
  // The Letter is gone after this statement, but the text stays in the environment for the creator
  // to print.
  Letter(*GetEditor(environment)).Write();

  IQXPdfCreator& creator = *GetPdfCreator(environment);
  WordBool printed = 0;
  creator.Set_CIDFontMode(1);
  creator.Set_PDFFile(WideText(file.u16string()));
  creator.Print(&printed);
  // Comes last, as the editor and the creator were both obtained from this environment.
  VEXA_Finalize(environment);
  return printed ? 0 : 1;
}
