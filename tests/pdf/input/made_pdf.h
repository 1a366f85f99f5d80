// Small PDF files as other programs write them.
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace vexa::test {

class MadePdf {
 public:
  std::string bytes = "%PDF-1.3\n";

  void Object(int number, std::string_view body) {
    offsets[number] = bytes.size();
    bytes.append(std::to_string(number)).append(" 0 obj\n").append(body).append("\nendobj\n");
  }
  void Stream(int number, std::string_view data, std::string_view entries = {}) {
    Object(number, "<<" + std::string(entries) + "/Length " + std::to_string(data.size()) + ">>\nstream\n" +
                       std::string(data) + "\nendstream");
  }
  void Free(int number) { offsets[number] = 0; }

  // The table of what was written since the last one, each object in a group of its own.
  void Finish(std::string_view trailer = "/Root 1 0 R") {
    size_t start = bytes.size();
    bytes += "xref\n";
    for (const auto& [number, offset] : offsets) {
      std::string digits = std::to_string(offset);
      bytes += std::to_string(number) + " 1\n" + std::string(10 - digits.size(), '0') + digits +
               (offset ? " 00000 n \n" : " 00001 f \n");
    }
    bytes.append("trailer\n<</Size 100").append(trailer);
    if (lastTable > 0 && trailer.find("/Prev") == trailer.npos) bytes += "/Prev " + std::to_string(lastTable);
    bytes += ">>\nstartxref\n" + std::to_string(start) + "\n%%EOF\n";
    lastTable = start;
    offsets.clear();
  }

 private:
  std::map<int, size_t> offsets;
  size_t lastTable = 0;
};

}  // namespace vexa::test
