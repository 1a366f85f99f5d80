// Web pages as documents, for tests of their reader.
#pragma once

#include <gtest/gtest.h>

#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>

#include "platform/runtime/error.h"
#include "support/rtf.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

using namespace std::literals;

// Loads at construction and owns the document. References from its methods point into that
// document, so they end with the Page; a temporary one serves within a single expression.
struct Page {
  explicit Page(std::string_view html, std::u16string_view format = u"HTML")
      : document(LoadBytes(html, format)) {}

  // The first paragraph that holds the character.
  TParagraph& operator[](char16_t c) const {
    for (TParagraph* par = document->FirstBodyPar(); par; par = par->Next())
      if (par->CharItem().find(c) != std::u16string::npos) return *par;
    // A reference has no null to return, so a letter that the reader lost ends the test here.
    throw Error("no such character");
  }
  // Gives what the character itself holds; a colour or size set on its paragraph must be asked of
  // the paragraph.
  TQXCharAttr AttrOf(char16_t c) const {
    const TParagraph& par = (*this)[c];
    return document->RTFProps()->Attributes().GetCharAttr(
        par.CharAttr(static_cast<int>(par.CharItem().find(c))));
  }
  // Looks in the first body paragraph alone, so the link must stand there.
  TQXTextObj& Object(int pos = 0) const { return *document->FirstBodyPar()->GetObjectRef(pos); }

  std::unique_ptr<TQXRTFDataCollectionBase> document;
};

struct Reads {
  std::string_view html, tree;
  std::u16string_view format = u"HTML";
};
void ExpectTrees(std::initializer_list<Reads> cases) {
  for (const Reads& each : cases)
    EXPECT_EQ(PrintBody(*Page(each.html, each.format).document), each.tree) << each.html;
}

}  // namespace
}  // namespace vexa
