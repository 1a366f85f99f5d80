// A page of the real device for texts.
#pragma once

#include <gtest/gtest.h>

#include "pdf/device/inside.h"
#include "pdf/device/pdf_device.h"
#include "pdf/objects/written_document.h"

namespace vexa::test {

struct TextPage {
  struct Settings {
    TQXPDFFontMode fonts = qxEmbedSubsetTrueType_UsedChar;
    TQXPDFCidFontMode cid = qxCIDOff;
    int32_t resolution = 72;
    TQXDevModes modes = {qxClipRectSupport};
  };
  explicit TextPage(const Settings& settings) : resolution(settings.resolution) {
    pdf.FFontMode = settings.fonts;
    pdf.SetCidFontMode(settings.cid);
    pdf.FDeviceModes = settings.modes;
    pdf.BeginDoc(Units(595), Units(842), resolution);
    pdf.StartPage(static_cast<float>(Units(595)), static_cast<float>(Units(842)));
    pdf.SetTextAlign(24);
  }
  int32_t Units(double points) const { return static_cast<int32_t>(points * resolution / 72); }

  void UseFont(std::u16string_view face, double points, LogFont font = {}) {
    font.SetFaceName(face);
    font.lfHeight = -Units(points);
    pdf.SelectObject(pdf.CreateFontIndirect(font));
  }
  void Show(int32_t x, int32_t y, std::u16string_view text, std::span<const int32_t> dx = {}) {
    pdf.ExtTextOut(x, y, 0, {}, text, {}, dx);
  }
  // What was drawn so far, without the matrix of the page.
  std::string Operators() const {
    const std::string content = pdf.FBuffer->Contents();
    const size_t matrix = content.find("cm ");
    return matrix == content.npos ? content : content.substr(matrix + 3);
  }
  std::string File() {
    pdf.EndPage();
    pdf.EndDoc();
    return FileBytes(pdf);
  }

  OpenPDFDevice pdf;
  int32_t resolution;
};

}  // namespace vexa::test
