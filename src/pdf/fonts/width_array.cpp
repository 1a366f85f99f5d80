// [1 [556 500] 7 9 222 ]   code 1 is 556 wide, code 2 500, codes 7 to 9 are 222 wide. Codes that are missing
// have the width that the font names for them.
#include <algorithm>

#include "pdf/fonts/pdf_font.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr int32_t kFirstHalf = 0xD800, kLastHalf = 0xDFFF;

}  // namespace

int32_t TQXPDFWArray::PlaceOf(int32_t character) {
  if (character >= kFirstHalf && character <= kLastHalf) return -1;
  if (character <= 0xFFFF) return character;
  const auto wanted = static_cast<char32_t>(character);
  const size_t index = std::min(FBeyondFFFF.find(wanted), FBeyondFFFF.size());
  if (index == FBeyondFFFF.size()) {
    if (kFirstHalf + static_cast<int32_t>(index) > kLastHalf) return -1;
    FBeyondFFFF += wanted;
  }
  return kFirstHalf + static_cast<int32_t>(index);
}

char32_t TQXPDFWArray::CharacterAt(int32_t place) const {
  const auto index = static_cast<size_t>(place - kFirstHalf);
  return place >= kFirstHalf && index < FBeyondFFFF.size() ? FBeyondFFFF[index]
                                                           : static_cast<char32_t>(place);
}

std::string TQXPDFWArray::AsString() {
  struct Pair {
    int32_t code, width;
    bool operator==(const Pair&) const = default;
    bool Follows(const Pair& other) const { return code == other.code + 1; }
  };
  std::vector<Pair> pairs;
  ForEachUsed([&](int32_t place, int32_t code, int32_t width) {
    pairs.push_back({FCodesArePlaces ? place : code, width});
  });
  for (const LetterCluster& cluster : Clusters()) pairs.push_back({cluster.code, cluster.width});
  std::sort(pairs.begin(), pairs.end(), [](const Pair& a, const Pair& b) { return a.code < b.code; });
  // Characters that share a glyph share its code.
  pairs.erase(
      std::unique(pairs.begin(), pairs.end(), [](const Pair& a, const Pair& b) { return a.code == b.code; }),
      pairs.end());

  std::string text = "[";
  for (size_t i = 0; i < pairs.size(); ++i) {
    if (pairs[i].width == DefaultWidth) continue;
    const size_t first = i;
    const auto goesOn = [&] { return i + 1 < pairs.size() && pairs[i + 1].Follows(pairs[i]); };
    AppendInt(text, pairs[first].code);
    if (goesOn() && pairs[i + 1].width == pairs[first].width) {
      while (goesOn() && pairs[i + 1].width == pairs[first].width) ++i;
      text.append(" ").append(IntToStr(pairs[i].code)).append(" ").append(IntToStr(pairs[first].width));
      text += ' ';
    } else {
      text.append("[").append(IntToStr(pairs[first].width));
      while (goesOn()) text.append(" ").append(IntToStr(pairs[++i].width));
      text += ']';
    }
  }
  return text += ']';
}

void TQXPDFWArray::FillMap(TQXCIDToGID& map, const TQXPDFFontStream& program) const {
  if (FCodesArePlaces) {
    ForEachUsed([&](int32_t place, uint16_t glyph, int32_t) { map.Put(place, glyph); });
    return;
  }
  const std::vector<uint16_t>& codes = program.FTTFData->GlyphIndex;
  for (size_t glyph = 0; glyph < codes.size(); ++glyph)
    if (codes[glyph] != 0) map.Put(codes[glyph], static_cast<uint16_t>(glyph));
}

std::string TQXPDFWArray::CodeSet(const TQXPDFFontStream& program) const {
  std::string bits;
  const auto add = [&bits](int32_t code) {
    const auto place = static_cast<size_t>(code / 8);
    if (bits.size() <= place) bits.resize(place + 1);
    bits[place] = static_cast<char>(bits[place] | 0x80 >> code % 8);
  };
  add(0);  // what missing characters show
  if (FCodesArePlaces) {
    ForEachUsed([&](int32_t place, int32_t, int32_t) { add(place); });
  } else {
    const int32_t codes = program.FWrittenWhole ? program.FTTFData->UsedCount + 1 : program.FGlyphsInFile;
    for (int32_t code = 1; code < codes; ++code) add(code);
  }
  return bits;
}

// Two bytes for each code from 0 on, the high one first.
void TQXCIDToGID::Put(int32_t code, uint16_t glyph) {
  const size_t place = static_cast<size_t>(code) * 2;
  if (FContents.size() < place + 2) FContents.resize(place + 2);
  FContents[place] = static_cast<char>(glyph >> 8);
  FContents[place + 1] = static_cast<char>(glyph);
}

}  // namespace vexa
