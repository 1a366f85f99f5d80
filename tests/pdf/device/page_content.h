// Reads page content back the way a viewer does: what a drawing wrote, and where it lands on the page.
#pragma once

#include <gtest/gtest.h>

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/device/inside.h"
#include "pdf/device/ps_device.h"
#include "platform/graphics/matrix.h"

namespace vexa::test {

// The operators of a drawing, without the stream's own "q" and "Q".
template <class Drawing>
std::string Drawn(Drawing draw, int32_t pageHeight = 0) {
  OpenPSDevice device;
  device.FStack->DeviceYOff = pageHeight;
  std::string content;
  device.PSStartOutput(content);
  draw(device);
  device.PSEndOutput();
  if (!content.starts_with("q ") || !content.ends_with("Q ")) return "unframed: " + content;
  return content.substr(2, content.size() - 4);
}

// A path with the operator that painted it, in the space of the page.
struct PageFigure {
  std::string paint;
  std::vector<PointF> points;  // every point, those that bend curves as well
  std::vector<std::string> segments;
};

struct PageContent {
  std::vector<PageFigure> figures;
  std::vector<PageFigure> clips;  // in force where the last figure was painted
  std::string fault;              // what a strict reader would object to
};

inline PageContent ReadContent(std::string_view content) {
  static const std::set<std::string, std::less<>> kPaint = {"S", "f", "f*", "b", "b*", "n"};
  static const std::set<std::string, std::less<>> kOther = {"g", "G", "rg", "RG", "w", "J",
                                                            "j", "M", "d",  "BT", "ET"};
  struct Level {
    Matrix matrix;
    std::vector<PageFigure> clips;
  };
  PageContent result;
  std::vector<Level> levels(2);  // the stream's own "q" stands open
  PageFigure figure;
  bool clipping = false;
  std::vector<double> numbers;
  auto fault = [&](std::string text) {
    if (result.fault.empty()) result.fault = std::move(text);
  };

  for (size_t at = 0; at < content.size();) {
    size_t end = std::min(content.find_first_of(" \n", at), content.size());
    std::string token(content.substr(at, end - at));
    at = end + 1;
    if (token.empty()) continue;
    if (token[0] == '[' || token.back() == ']') continue;  // dashes
    if (token.find_first_not_of("0123456789.-") == std::string::npos) {
      numbers.push_back(std::stod(token));
      continue;
    }
    Matrix& matrix = levels.back().matrix;
    bool segment = token == "m" || token == "l" || token == "c" || token == "h" || token == "re";
    bool inPath = !figure.segments.empty();
    if (segment) {
      if (!inPath && token != "m" && token != "re") fault("no point before " + token);
      if (token == "re" && numbers.size() == 4) {
        double x = numbers[0], y = numbers[1], w = numbers[2], h = numbers[3];
        numbers = {x, y, x + w, y, x + w, y + h, x, y + h};
      }
      for (size_t i = 0; i + 1 < numbers.size(); i += 2)
        figure.points.push_back(matrix.Map(numbers[i], numbers[i + 1]));
      figure.segments.push_back(token);
    } else if (token == "W" || token == "W*") {
      if (!inPath) fault("clip without a path");
      clipping = true;
    } else if (kPaint.contains(token)) {
      if (!inPath) fault(token + " without a path");
      figure.paint = token;
      if (clipping) levels.back().clips.push_back(figure);
      if (token != "n") {
        result.figures.push_back(figure);
        result.clips = levels.back().clips;
      }
      figure = {};
      clipping = false;
    } else {
      if (inPath) fault(token + " inside a path");
      if (token == "q") {
        levels.push_back(levels.back());
      } else if (token == "Q") {
        if (levels.size() == 1) return fault("Q without q"), result;
        levels.pop_back();
      } else if (token == "cm") {
        if (numbers.size() != 6) return fault("cm needs six numbers"), result;
        matrix = Matrix{numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5]}.Then(matrix);
      } else if (!kOther.contains(token)) {
        fault("unknown: " + token);
      }
    }
    numbers.clear();
  }
  if (levels.size() != 2) fault("q without Q");
  if (!figure.segments.empty()) fault("a path without its painting operator");
  return result;
}

}  // namespace vexa::test
