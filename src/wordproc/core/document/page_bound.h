// How many pages and lines a document may have. A file of few bytes must not fill endless ones, but a host
// may.
#pragma once

#include <algorithm>
#include <cstdint>

#include "wordproc/core/document/document_types.h"

namespace vexa {

// A page takes some 1500 bytes of memory until it is printed, and two bytes of a file can make one. No letter
// or label is as short as that, so no honest file comes near the bound.
constexpr int64_t kPagesOfAnyFile = 100'000, kBytesPerPage = 10;

inline int MostPagesOf(int64_t fileSize) {
  return static_cast<int>(std::clamp<int64_t>(fileSize / kBytesPerPage, kPagesOfAnyFile, INT32_MAX));
}

// A line takes 600 bytes of memory, also an empty one. Only a flood of those has more.
inline int64_t MostLinesOf(int64_t letters) {
  constexpr int64_t kLinesOfAny = 150'000, kLettersPerLine = 2;
  return kLinesOfAny + letters / kLettersPerLine;
}

// Whether the text came from a file: nothing else bounds its pages.
inline bool IsLoaded(const DocumentState& state) {
  return state.maxPages < INT32_MAX;
}

// What is added to a text brings room of its own.
inline void AddRoomForPages(DocumentState& state, int64_t pages) {
  if (state.maxPages < INT32_MAX)  // else nothing bounds them
    state.maxPages = static_cast<int>(std::min(state.maxPages + pages, int64_t{INT32_MAX}));
}

// The same for a copy of another document.
inline void AddRoomOf(const DocumentState& source, DocumentState& state) {
  AddRoomForPages(state, source.maxPages < INT32_MAX ? source.maxPages : kPagesOfAnyFile);
}

}  // namespace vexa
