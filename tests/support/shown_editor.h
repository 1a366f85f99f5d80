// An editor in an off-screen window, with the focus, and the places on which a person would aim.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/files/files.h"
#include "platform/images/formats.h"
#include "platform/text/code_pages.h"
#include "platform/windows/offscreen_window.h"
#include "support/editors.h"
#include "wordproc/core/textobjects/object_env.h"

namespace vexa {

// Five inches by four, with margins of half an inch.
constexpr std::string_view kSmallPaper =
    R"(\paperw7200\paperh5760\margl720\margr720\margt720\margb720\headery240\footery240\fs24 )";
// Only the inner lines have borders: right of a and c, and below a and b. The closing \pard lets
// the text after it start outside the table.
constexpr std::string_view kTwoByTwo =
    R"(\trowd\clbrdrr\brdrs\clbrdrb\brdrs\cellx2000\clbrdrb\brdrs\cellx4000\intbl a\cell b\cell\row)"
    R"(\trowd\clbrdrr\brdrs\cellx2000\cellx4000\intbl c\cell d\cell\row\pard )";

// 100 by 50 pixels.
inline std::string RtfPicture() {
  TBitmap bitmap(2, 1);
  // Two different colours tell the left half from the right.
  bitmap.SetPixel(0, 0, Rgb(200, 0, 0));
  bitmap.SetPixel(1, 0, Rgb(0, 150, 0));
  // The goal size is in twips: at 96 dots an inch a pixel is 15 twips, so 1500 by 750 make 100 by
  // 50.
  std::string rtf = R"({\pict\pngblip\picw2\pich1\picwgoal1500\pichgoal750 )";
  for (const uint8_t byte : WritePng(bitmap))
    rtf += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
  return rtf + "}";
}

inline std::string Repeated(std::string_view text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

struct ShownEditor {
  // The load comes before the cursor is placed and the modified mark is cleared, so a test starts
  // at position 0 of an unmodified document.
  explicit ShownEditor(std::string_view rtfBody, TQXSize size = {520, 300}, TQXPoint place = {})
      : window(size, place) {
    editor.ShowIn(window);
    editor.SetEditOptions(editor.EditOptions() | TQXEditOptions{qxActivateRedo, qxActivateRedoHotkey});
    editor.LoadFromString(RtfFile(std::string(kSmallPaper) + std::string(rtfBody)), u"RTF");
    editor.SetCPPosition(0);
    editor.SetModified(false);
    editor.SetFocus();
    window.Wait(1000);
  }

  std::string Body() { return BodyOf(editor); }
  std::string Selected() { return ToUtf8(editor.SelText()); }

  // Just inside the character that stands so far behind the start of the text.
  TQXPoint At(std::u16string_view text, int offset = 0) {
    window.Settle();
    // The first paragraph that holds the text wins, so a text that occurs twice is found only at
    // its first place, and one that runs across a paragraph end is not found.
    for (TParagraph* par = editor.RTFData()->FirstPar(); par; par = par->GlobalNext()) {
      const size_t pos = par->CharItem().find(text);
      if (pos == text.npos) continue;
      const TQXRect rect = editor.GetTextScreenRect(par, static_cast<int>(pos) + offset).value();
      // A character from 100 to 120 down and 40 across gives the point (41, 110).
      return {rect.left + 1, (rect.top + rect.bottom) / 2};
    }
    throw Error("The text is not there");
  }

  // Gives the first picture of the list, so the document has to hold one.
  TQXTextObj& Image() {
    TQXTextObjList images;
    editor.ImageGetList(images, true);
    return *images.GetAItem(0);
  }
  TQXRect ImageRect() {
    window.Settle();
    return editor.Memo()->ObjectWindowRect(Image(), 0).value();
  }

  // Declared before the editor, so it is made first and outlives the editor that is shown in it.
  OffscreenWindow window;
  TQXCustomRtfEdit editor;
};

// For a person to look at, when VEXA_PICTURES names a folder.
inline TBitmap Shown(OffscreenWindow& window, const std::string& name) {
  const TBitmap picture = window.Picture();
  if (const char* folder = std::getenv("VEXA_PICTURES")) {
    const std::vector<uint8_t> png = WritePng(picture);
    // The inner brackets make a std::string first; two plain character pointers could not be
    // added.
    ReplaceFile(FromUtf8(folder + ("/" + name) + ".png"), std::string(png.begin(), png.end()));
  }
  return picture;
}

template <class Test>
int CountPixels(const TBitmap& picture, Test test) {
  // The answers of test are summed, so it has to return a bool, or 0 and 1.
  int count = 0;
  for (int y = 0; y < picture.Height(); ++y)
    for (int x = 0; x < picture.Width(); ++x) count += test(x, y);
  return count;
}

inline int PixelsOf(const TBitmap& picture, Colour colour) {
  return CountPixels(picture, [&](int x, int y) { return picture.Pixel(x, y) == colour; });
}

// Goes over the size of a, so b must be at least as wide and high; what b has beyond that is not
// compared.
inline int PixelsThatDiffer(const TBitmap& a, const TBitmap& b) {
  return CountPixels(a, [&](int x, int y) { return a.Pixel(x, y) != b.Pixel(x, y); });
}

}  // namespace vexa
