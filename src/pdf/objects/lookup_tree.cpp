// <</Kids [8 0 R 9 0 R ]>>      a tree with many entries has leaves,
//
// <</Limits [0 3999]/Nums [0 5 0 R
// 1 6 0 R                       and this is the first of them;
// ...
// ]>>                           one with few is a leaf itself, without limits
#include "pdf/objects/lookup_tree.h"

#include <algorithm>

#include "pdf/objects/pdf_file.h"

namespace vexa {

void WriteLookupTree(TQXCustomPDFType& tree, std::string_view kind, size_t count,
                     const std::function<LookupEntry(TQXCustomPDFType& node, size_t index)>& entry) {
  constexpr size_t kMostInNode = 4000;  // two items each, and PDF/A-1 allows 8,191 in an array
  const auto entries = [&](TQXCustomPDFType& node, size_t from, size_t end) {
    node.AsReferenceNr();
    std::string text = "/" + std::string(kind) + " [";
    for (size_t i = from; i < end; ++i) {
      const auto [key, value] = entry(node, i);
      text.append(key).append(" ").append(value).append("\n");
    }
    return text += "]";
  };
  const auto write = [](TQXCustomPDFType& node, const std::string& text) {
    node.UpdateXRef();
    node.Owner->RawWriteLN(node.ObjStart() + text + ">>\r\nendobj");
  };
  if (count <= kMostInNode) return write(tree, entries(tree, 0, count));

  std::string leaves;
  for (size_t from = 0; from < count; from += kMostInNode) {
    const size_t end = std::min(from + kMostInNode, count);
    TQXCustomPDFType leaf(tree.Owner);
    const std::string inLeaf = entries(leaf, from, end);
    write(leaf, "/Limits [" + entry(leaf, from).key + " " + entry(leaf, end - 1).key + "]" + inLeaf);
    leaves += leaf.AsReferenceString() + " ";
  }
  write(tree, "/Kids [" + leaves + "]");
}

}  // namespace vexa
