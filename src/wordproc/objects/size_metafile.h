// A metafile that is drawn at a resolution of the caller's choice, and whose header then tells exactly that.
//
//   TQXSizeMetafile page;
//   page.BeginDraw(4961, 7016, 600, 600);
//   page.Canvas().TextOut(600, 600, u"Invoice");
//   page.EndDraw();
//   page.SaveToFile(u"page.emf");
#pragma once

#include <memory>
#include <span>
#include <string>

#include "platform/canvas/canvas.h"
#include "platform/files/stream.h"
#include "platform/graphics/recording_context.h"

namespace vexa {

class ESizeMetafileUsage : public Error {
 public:
  using Error::Error;
};

class TQXSizeMetafile {
 public:
  void BeginDraw(int width, int height, int xres, int yres);  // a resolution of 0 is the screen's
  TCanvas& Canvas();                                          // only until EndDraw
  void EndDraw(int newWidth = -1, int newHeight = -1);        // a side above 0 replaces that of BeginDraw

  int Xres() const { return resolution_.x; }
  int Yres() const { return resolution_.y; }
  int Width() const;  // pixels of the screen
  int Height() const;
  bool noPostProcess = false;  // leaves the header as it was recorded

  // These throw while it is being drawn.
  std::span<const uint8_t> Bytes() const;
  void SaveToStream(TStream& stream) const;
  void SaveToFile(std::u16string_view path) const;

 private:
  struct Drawing {
    Drawing(int widthMM100, int heightMM100) : recording(widthMM100, heightMM100) {}
    RecordingContext recording;
    TCanvas canvas{recording};
  };

  TQXSize SizeIn(double unitsPerInch) const;
  void RewriteHeader();

  TQXSize size_;
  TQXPoint resolution_{kReferenceDotsPerInch, kReferenceDotsPerInch};
  std::unique_ptr<Drawing> drawing_;
  std::string bytes_;
};

}  // namespace vexa
