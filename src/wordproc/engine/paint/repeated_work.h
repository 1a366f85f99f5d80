// What pages repeat costs anew on each of them: headers, footers, and the first rows of tables. A few bytes
// can ask for hours of that, so it is limited. It counts in painted characters.
#pragma once

#include <cstdint>

#include "wordproc/core/pages/page.h"

namespace vexa {

class TQXRTFEnginePaint;

namespace repeated {

constexpr int64_t kMost = 150'000'000;  // 15,000 pages with a hundred fields each in the header
constexpr int kField = 70, kRun = 30;   // a field is a run too
constexpr int kLink = 600;              // it stays in memory until the PDF ends
constexpr int kLetterOfFormField = 10;  // it is in the PDF several times, and stays in memory until that ends
constexpr int kSharesOfSame = 5;        // placing what never changes is so many times as cheap

}  // namespace repeated

// What a header costs on each page even where nothing in it changes: its lines and cells are placed, and the
// text around its fields is searched for them.
int64_t PlacingWork(const TQXVirtPage& header);

// Of laying out a paragraph anew, since its fields move other text.
int64_t MovingWork(const TParagraph& par);

// Throws an Error when these pages would repeat too much, before any of them is painted. This is an estimate,
// mostly a little low, so the painter counts as well.
void CheckRepeatedWork(TQXRTFEnginePaint& engine, int firstPage, int lastPage);
[[noreturn]] void ThrowTooMuchRepeated();

}  // namespace vexa
