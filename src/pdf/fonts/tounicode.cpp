// 1 begincodespacerange         codes have one byte or two
// <0000> <FFFF>
// endcodespacerange
// 1 beginbfchar                 at most 99 lines
// <0007> <00E4>                 code and character, in UTF-16
// endbfchar
// 1 beginbfrange
// <0001> <0003> <0041>          codes 1 to 3 are A, B and C
// endbfrange
#include <algorithm>

#include "pdf/fonts/pdf_font.h"
#include "platform/fonts/symbol_characters.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr size_t kLinesInBlock = 99;

void AppendBlocks(std::string& out, const std::vector<std::string>& lines, std::string_view kind) {
  for (size_t start = 0; start < lines.size(); start += kLinesInBlock) {
    const size_t end = std::min(lines.size(), start + kLinesInBlock);
    out.append(IntToStr(static_cast<int64_t>(end - start))).append(" begin").append(kind).append("\n");
    for (size_t i = start; i < end; ++i) out.append(lines[i]).append("\n");
    out.append("end").append(kind).append("\n");
  }
}

std::u16string TextOf(char32_t character) {
  std::u16string text;
  AppendCodePoint(text, character);
  return text;
}

std::string HexCode(int32_t code, int digits) {
  return std::string("<").append(IntToHex(static_cast<uint32_t>(code), digits)).append("> ");
}

}  // namespace

// Only the last byte may count within a range, of the code and of the letters.
bool TQXCMapString::Entry::Follows(const Entry& other) const {
  if (letters.size() != other.letters.size() || code != other.code + 1 || (code & 0xFF) == 0) return false;
  const size_t last = letters.size() - 1;
  return letters[last] == other.letters[last] + 1 && (letters[last] & 0xFF) != 0 &&
         letters.compare(0, last, other.letters, 0, last) == 0;
}

TQXCMapString::TQXCMapString(TQXPDFFile* owner) : TQXPDFStream(owner, 'M') {
  FContents =
      "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n/CIDSystemInfo\n"
      "<</Registry (Adobe)/Ordering(UCS)/Supplement 0>> def\n/CMapType 2 def\n";
}

std::string TQXCMapString::Hex(std::u16string_view text) {
  std::string hex = "<";
  for (char16_t unit : text) hex += IntToHex(unit, 4);
  return hex += '>';
}

void TQXCMapString::WriteSimpleMap() {
  const SymbolCharacters symbols(SymbolFont);
  std::vector<Entry> entries;
  bool allAlike = true;
  for (size_t i = 0; i < MapString.size(); ++i) {
    const int32_t code = FirstChar + static_cast<int32_t>(i);
    const char32_t character = symbols.Of(MapString[i]);
    if (character == 0xFFFD) continue;  // the code page has nothing there
    entries.push_back({code, TextOf(character)});
    allAlike = allAlike && character == static_cast<char32_t>(code);
  }
  Finish(2, allAlike ? std::vector<Entry>() : std::move(entries));
}

void TQXCMapString::WriteMap(const TQXPDFWArray& widths) {
  const SymbolCharacters symbols(SymbolFont);
  std::vector<Entry> entries;
  bool allAlike = widths.FCodesArePlaces;
  widths.ForEachUsed([&](int32_t place, int32_t code, int32_t) {
    const char32_t character = symbols.Of(widths.CharacterAt(place));
    entries.push_back({widths.FCodesArePlaces ? place : code, TextOf(character)});
    allAlike = allAlike && character == static_cast<char32_t>(place);
  });
  for (const LetterCluster& cluster : widths.Clusters()) entries.push_back({cluster.code, cluster.letters});
  Finish(4, allAlike ? std::vector<Entry>() : std::move(entries));
}

// Without entries every code is its own character.
void TQXCMapString::Finish(int32_t digits, std::vector<Entry> entries) {
  FContents += "1 begincodespacerange\n";
  FContents += digits == 2 ? "<00> <FF>\n" : "<0000> <FFFF>\n";
  FContents += "endcodespacerange\n";

  std::stable_sort(entries.begin(), entries.end(),
                   [](const Entry& a, const Entry& b) { return a.code < b.code; });
  // Of several characters with one glyph the first is the common one: a blank, not one that keeps words
  // together.
  entries.erase(std::unique(entries.begin(), entries.end(),
                            [](const Entry& a, const Entry& b) { return a.code == b.code; }),
                entries.end());
  std::vector<std::string> single, ranges;
  if (entries.empty()) ranges = {digits == 2 ? "<00> <FF> <0000>" : "<0000> <FFFF> <0000>"};
  for (size_t i = 0; i < entries.size(); ++i) {
    const Entry& first = entries[i];
    while (i + 1 < entries.size() && entries[i + 1].Follows(entries[i])) ++i;
    const Entry& last = entries[i];
    const std::string line = HexCode(first.code, digits);
    if (first.code == last.code)
      single.push_back(line + Hex(first.letters));
    else
      ranges.push_back(line + HexCode(last.code, digits) + Hex(first.letters));
  }
  AppendBlocks(FContents, single, "bfchar");
  AppendBlocks(FContents, ranges, "bfrange");
  FContents += "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend";
  WriteEnd();
}

}  // namespace vexa
