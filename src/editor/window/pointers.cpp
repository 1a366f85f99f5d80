/*
 * Draws the editor's pointer shapes as rows of characters and registers them with a window, each
 * under its own number and with the spot that does the pointing.
 */
#include "editor/window/pointers.h"

#include "editor/editor.h"

namespace vexa {
namespace {

// The rows of a picture are equally long, here 15 characters in 11 rows; a changed row has to keep
// that width.
constexpr std::string_view kBrushRows[] = {
    "       .###.   ",  //
    "       .#.#.   ",  //
    "... ....#.#....",  //
    ".#. .#########.",  //
    ".#. .#.......#.",  //
    ".#. .#########.",  //
    ".#. .#.......#.",  //
    ".#. .#.#.#.#.#.",  //
    ".#. .#.#.#.#.#.",  //
    ".#. .#########.",  //
    "... ...........",  //
};

constexpr std::string_view kArrowDownRows[] = {
    "   .....   ",  //
    "   .###.   ",  //
    "   .###.   ",  //
    "   .###.   ",  //
    "   .###.   ",  //
    "....###....",  //
    ".#########.",  //
    " .#######. ",  //
    "  .#####.  ",  //
    "   .###.   ",  //
    "    .#.    ",  //
    "     .     ",  //
};

constexpr std::string_view kArrowRightRows[] = {
    "     ..     ",  //
    "     .#.    ",  //
    "     .##.   ",  //
    "......###.  ",  //
    ".#########. ",  //
    ".##########.",  //
    ".#########. ",  //
    "......###.  ",  //
    "     .##.   ",  //
    "     .#.    ",  //
    "     ..     ",  //
};

constexpr std::string_view kArrowUpRightRows[] = {
    "  ..........",  //
    "  .########.",  //
    "   .#######.",  //
    "    .######.",  //
    "   .#######.",  //
    "  .########.",  //
    " .#####.###.",  //
    ".#####. .##.",  //
    ".####.   .#.",  //
    " .##.     ..",  //
    "  ..        ",  //
};

}  // namespace

void AddEditorPointers(Window& window) {
  // The pair before each picture is a column and a row, counted from 0. Here it lies halfway down
  // the bar at the left; for the arrows it is the # at the tip, such as column 5 of row 10 in the
  // arrow down. Redrawing a picture means moving its pair too.
  window.AddCursorShape(kBrushCursorShape, {{1, 6}, kBrushRows});
  window.AddCursorShape(kPointerSelectColumn, {{5, 10}, kArrowDownRows});
  window.AddCursorShape(kPointerSelectRow, {{10, 5}, kArrowRightRows});
  window.AddCursorShape(kPointerSelectCell, {{10, 1}, kArrowUpRightRows});
}

}  // namespace vexa
