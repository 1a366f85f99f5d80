/*
 * Builds documents from plain lines and prints them as compact text that tests can compare.
 * Printing goes down the paragraph tree: PrintSiblings walks one level, has PrintCharacters write
 * each paragraph, and calls itself for the children. The public functions differ in which blocks
 * they hand to that walk.
 */
#include "support/documents.h"

#include "platform/text/code_pages.h"
#include "wordproc/core/cursor/cursor.h"

namespace vexa {
namespace {

std::u16string PrintCharacters(const TParagraph& par) {
  std::u16string text;
  for (int pos = 0; pos < par.CharCount(); ++pos) {
    if (const TQXTextObj* object = par.GetObjectRef(pos))
      text += (object->IsEndTag() ? u"</" : u"<") + object->Name() +
              (object->IsStartTag() || object->IsEndTag() ? u">" : u"/>");
    else
      text += par.CharItem(pos);
  }
  return text;
}

std::u16string PrintSiblings(const TParagraph* first) {
  std::u16string text;
  for (const TParagraph* par = first; par; par = par->NextPar()) {
    if (par != first) text += u'|';
    text += PrintCharacters(*par);
    if (par->HasChildren()) text += u'[' + PrintSiblings(par->ChildPar()) + u']';
  }
  return text;
}

}  // namespace

std::unique_ptr<TQXRTFDataCollectionBase> EmptyDocument() {
  return DocumentWithText({});
}

std::unique_ptr<TQXRTFDataCollectionBase> DocumentWithText(std::u16string_view lines) {
  auto document = std::make_unique<TQXRTFDataCollectionBase>();
  document->MakeRTFProps();
  TQXRTFDataBlock& body = *document->Body();
  // The bound is inclusive so that empty text still gives one paragraph, and text ending in a line
  // break gets an empty last one. For "a\nb" the starts are 0 and 2; the next, 4, exceeds the size
  // 3 and ends the loop.
  for (size_t start = 0; start <= lines.size();) {
    const size_t end = std::min(lines.find(u'\n', start), lines.size());
    body.AppendNewPar()->AppendRun(lines.substr(start, end - start), 0);
    start = end + 1;
  }
  document->SelectBody();
  return document;
}

std::string PrintBlock(const TQXRTFDataBlock& block) {
  return ToUtf8(PrintSiblings(block._FirstPar()));
}

std::string PrintBody(TQXRTFDataCollectionBase& document) {
  return document.FindBody() ? PrintBlock(*document.FindBody()) : "(no body)";
}

std::string PrintDocument(const TQXRTFDataCollectionBase& document) {
  // Indexed by the block's kind, so the order must match the numbers of the kinds.
  constexpr std::string_view kKinds[] = {"body",   "header",  "footer",  "footnote",
                                         "loaded", "deleted", "selected"};
  std::string text;
  for (const auto& block : document.Blocks())
    text += std::string(kKinds[block->Kind()]) + ": " + PrintBlock(*block) + "\n";
  return text;
}

}  // namespace vexa
