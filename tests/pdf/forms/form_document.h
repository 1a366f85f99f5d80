// A document of one page with what a test puts on it, written in plain bytes.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "pdf/forms/form_device.h"
#include "platform/files/stream.h"
#include "support/pdf_readers.h"

namespace vexa::test {

struct FormDocument {
  explicit FormDocument(TVEXAPermission permission = {}) {
    pdf.FCompressStreamMethod = qxCompressNone;
    pdf.Permission = permission;
    pdf.FONInfo = [this](TQXPDFFile&, int32_t, int32_t code, std::string_view) { errors.push_back(code); };
    pdf.BeginDoc(595, 842, 72);
    pdf.StartPage(595, 842);
  }
  void Command(int32_t command, std::u16string_view text, const TQXRect& R = {}) {
    bool handled = false;
    pdf.PSCommand(R, command, text, handled);
  }
  int32_t Annotation(std::string_view subtype, int32_t linked = 0, int32_t flags = 0) {
    const TQXPoint corners[] = {{100, 300}, {200, 320}};
    return pdf.AddAnnotation(subtype, linked, corners, flags, u"Contents=Note");
  }
  std::string Finish() {
    pdf.EndDoc();
    TMemoryStream file;
    pdf.WriteToStream(file);
    EXPECT_EQ(CheckPdf(file.Bytes()), "");
    return std::string(file.Bytes());
  }

  TQXPDFDeviceEX pdf;
  std::vector<int32_t> errors;
};

inline bool Has(std::string_view text, std::string_view part) {
  return text.find(part) != text.npos;
}

inline std::string Between(std::string_view text, std::string_view before, std::string_view behind) {
  size_t from = text.find(before);
  if (from == text.npos) return {};
  from += before.size();
  return std::string(text.substr(from, text.find(behind, from) - from));
}

// The first object with that text.
inline std::string Object(std::string_view file, std::string_view part) {
  size_t at = file.find(part);
  if (at == file.npos) return {};
  size_t start = file.rfind("endobj", at) + 6;
  return std::string(file.substr(start, file.find("endobj", at) - start));
}

}  // namespace vexa::test
