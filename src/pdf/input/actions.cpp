#include "pdf/input/actions.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "pdf/input/scanner.h"

namespace vexa {
namespace {

struct Piece {
  size_t start, end;
};

struct OpenBracket {
  bool isDictionary = false, isAnnotation = false, atKey = true;
  std::optional<size_t> actions = {};  // where their key starts, until their value has ended
  std::vector<Piece> found = {};
};

}  // namespace

// Fonts, pictures and states may have the name "AA" too, but in dictionaries that tell no kind and no place.
std::string TextWithoutActions(std::string_view text) {
  std::vector<Piece> pieces;
  std::vector<OpenBracket> open(1);
  const bool mayHaveSome = text.find("/AA") != text.npos || text.find('#') != text.npos;
  InputScanner scanner(mayHaveSome ? text : std::string_view());
  for (InputValue token = scanner.Token(); token.kind != InputValue::None; token = scanner.Token()) {
    if (token.IsWord("<<") || token.IsWord("[")) {
      open.push_back({.isDictionary = token.IsWord("<<")});
      continue;
    }
    if (token.IsWord(">>") || token.IsWord("]")) {
      if (open.size() == 1) break;
      const OpenBracket closed = std::move(open.back());
      open.pop_back();
      if (closed.isAnnotation) pieces.insert(pieces.end(), closed.found.begin(), closed.found.end());
    } else if (open.back().isDictionary && open.back().atKey) {
      const std::string key = token.AsName();
      open.back().atKey = false;
      open.back().isAnnotation |= key == "Subtype" || key == "Rect";
      if (key == "AA") open.back().actions = static_cast<size_t>(token.text.data() - text.data());
      continue;
    }
    OpenBracket& around = open.back();
    if (around.actions) around.found.push_back({*around.actions, scanner.Position()});
    around.actions.reset();
    around.atKey = true;
  }

  std::ranges::sort(pieces, {}, &Piece::start);
  std::string rest;
  size_t from = 0;
  for (const Piece& piece : pieces) {
    if (piece.start < from) continue;  // inside the one before
    rest.append(text.substr(from, piece.start - from));
    from = piece.end;
  }
  return rest.append(text.substr(from));
}

}  // namespace vexa
