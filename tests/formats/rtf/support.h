// What the tests of the RTF reader ask of a document.
#pragma once

#include <gtest/gtest.h>

#include "formats/rtf/rtf_reader.h"
#include "support/rtf.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

// One red pixel.
inline constexpr std::string_view kPixel = R"(\dibitmap0\picw1\pich1\picwgoal200\pichgoal100\picscalex50 )"
                                           "28000000010000000100000001001800000000000400000000000000\r\n"
                                           "000000000000000000000000 0000ff00";

struct TextCase {
  std::string_view rtf, body;
  std::u16string_view format = u"RTF";
};

inline void ExpectBodies(std::initializer_list<TextCase> cases) {
  for (const TextCase& test : cases)
    EXPECT_EQ(PrintBody(*LoadRtf(test.rtf, test.format)), test.body) << test.rtf;
}

// Counted in the order of the text, with tables, rows and cells.
inline TParagraph& Par(TQXRTFDataCollectionBase& document, int index = 0) {
  TParagraph* par = document.FirstBodyPar();
  while (par && index-- > 0) par = par->Next();
  if (!par) throw std::out_of_range("no such paragraph");
  return *par;
}

inline TQXCharAttr LookAt(const TParagraph& par, int pos) {
  return par.RTFProps()->Attributes().GetCharAttr(par.CharAttr(pos));
}

inline TQXTextObj& ObjectAt(const TParagraph& par, int pos) {
  if (!par.GetObjectRef(pos)) throw std::out_of_range("no object there");
  return *par.GetObjectRef(pos);
}

}  // namespace vexa
