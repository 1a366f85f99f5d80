#include "wordproc/core/attributes/codes.h"

#include <algorithm>
#include <array>

#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Entry i has code i + 1. The blank behind LINENUM_START is in stored documents.
constexpr std::array<TQXCodeNameRec, attr::kLast> kCodes = [] {
  using enum AttrOwner;
  constexpr bool kOuterOnly = false;
  return std::array<TQXCodeNameRec, attr::kLast>{{
      {"CharFont", "cF", qxexFONT, Text},
      {"CharCharset", "cCS", qxexCHARSET, Text},
      {"CharFontSize", "cS", qxexPT, Text},
      {"CharWidth", "cW", qxexInteger, Text},
      {"CharEffect", "cE", qxexBITS, Text},
      {"CharStyleMask", "cSM", qxexBITS, Text},
      {"CharStyleON", "cSO", qxexBITS, Text},
      {"CharColor", "cC", qxexCOLOR, Text},
      {"CharBGColor", "cBC", qxexCOLOR, Text, kOuterOnly},
      {"CharSpacing", "cSP", qxexTW, Text},
      {"CharLevel", "cLVL", qxexInteger, Text, kOuterOnly},
      {"CharHighlight", "cHigh", qxexInteger, Text, kOuterOnly},
      {"UnderlineMode", "cUL", qxexInteger, Text},
      {"UnderlineColor", "cUC", qxexCOLOR, Text},
      {"TextLanguage", "cB", qxexInteger, Text},
      {"CharStyleSheet", "cSTY", qxexInteger, Text, kOuterOnly},
      {"IndentLeft", "IL", qxexTW, Margins},
      {"IndentRight", "IR", qxexTW, Margins},
      {"IndentFirst", "IF", qxexTW, Lines, kOuterOnly},
      {"SpaceBefore", "SB", qxexTW, Margins},
      {"SpaceAfter", "SA", qxexTW, Margins},
      {"LineHeight", "LH", qxexPERCENT, Lines},
      {"SpaceBetween", "SL", qxexTW, Lines},
      {"PaddingLeft", "PL", qxexTW, Box},
      {"PaddingRight", "PR", qxexTW, Box},
      {"PaddingTop", "PT", qxexTW, Box},
      {"PaddingBottom", "PB", qxexTW, Box},
      {"WordSpacing", "WS", qxexInteger, Lines},
      {"Alignment", "AL", qxexInteger, Lines},
      {"VertAlignment", "VAL", qxexInteger, Cell},
      {"NumberStyle", "NSTY", qxexInteger, Number},
      {"NumberLevel", "NLVL", qxexInteger, Number},
      {"NumberMode", "NMOD", qxexInteger, Number},
      {"NumberTEXTB", "NTB", qxexSTRING, Number},
      {"NumberTEXTA", "NTA", qxexSTRING, Number},
      {"NumberTEXT", "NT", qxexSTRING, Number},
      {"Number_STARTAT", "NST", qxexInteger, Number},
      {"Number_ALIGN", "NA", qxexInteger, Number},
      {"Number_SPACE", "NSP", qxexInteger, Number},
      {"NumberFONT", "NF", qxexFONT, Number},
      {"NumberFONTSIZE", "NFS", qxexInteger, Number},
      {"NumberFONTColor", "NFC", qxexPT, Number},
      {"NumberFONTSTYLES", "NFSty", qxexInteger, Number},
      {"NumberINDENT", "NIND", qxexTW, Number},
      {"NumberFLAGS", "NFLAGS", qxexInteger, Number},
      {"NumberPICTURE", "NPIC", qxexInteger, Number},
      {"Number_Group", "NGrp", qxexInteger, Number},
      {"Number_Abstract", "NAbst", qxexInteger, Number},
      {"Number_RES3", "NRes3", qxexInteger, Number},
      {"BGColor", "bgBC", qxexCOLOR, Box},
      {"FGColor", "bgFC", qxexCOLOR, Box},
      {"ShadingValue", "shadV", qxexPERCENT, Box},
      {"ShadingType", "shadT", qxexInteger, Box},
      {"BGBitMap", "bgBit", qxexInteger, Box},
      {"BGBitMapMode", "bgBitM", qxexInteger, Box},
      {"AParRes1", "parres1", qxexInteger, Other},
      {"AParRes2", "parres2", qxexInteger, Other},
      {"AParRes3", "parres3", qxexInteger, Other},
      {"GROUPLEVEL", "grplvl", qxexInteger, Paragraph},
      {"BorderTypeL", "brTL", qxexInteger, Box},
      {"BorderTypeT", "brTT", qxexInteger, Box},
      {"BorderTypeR", "brTR", qxexInteger, Box},
      {"BorderTypeB", "brTB", qxexInteger, Box},
      {"BorderTypeDiaTLBR", "brTDa", qxexInteger, Box},
      {"BorderTypeDiaTRBL", "brTDb", qxexInteger, Box},
      {"BorderWidthL", "brWL", qxexInteger, Box},
      {"BorderWidthT", "brWT", qxexInteger, Box},
      {"BorderWidthR", "brWR", qxexInteger, Box},
      {"BorderWidthB", "brEB", qxexInteger, Box},
      {"BorderWidthDiaTLBR", "brWDa", qxexInteger, Box},
      {"BorderWidthDiaTRBL", "brWDb", qxexInteger, Box},
      {"BorderColorL", "brCL", qxexCOLOR, Box},
      {"BorderColorT", "brCT", qxexCOLOR, Box},
      {"BorderColorR", "brCR", qxexCOLOR, Box},
      {"BorderColorB", "brCB", qxexCOLOR, Box},
      {"BorderColorDiaTLBR", "brCDa", qxexCOLOR, Box},
      {"BorderColorDiaTRBL", "brCDb", qxexCOLOR, Box},
      {"BorderTypeH", "brTH", qxexInteger, Box},
      {"BorderWidthH", "brWH", qxexInteger, Box},
      {"BorderColorH", "brCH", qxexCOLOR, Box},
      {"BorderTypeV", "brTV", qxexInteger, Box},
      {"BorderWidthV", "brWV", qxexInteger, Box},
      {"BorderColorV", "brCV", qxexCOLOR, Box},
      {"BorderTypeBar", "brTBa", qxexInteger, Box},
      {"BorderWidthBar", "brWBa", qxexInteger, Box},
      {"BorderColorBar", "brCBa", qxexCOLOR, Box},
      {"BorderType", "brT", qxexInteger, Box},
      {"BorderWidth", "brW", qxexInteger, Box},
      {"BorderColor", "brC", qxexCOLOR, Box},
      {"BorderFlags", "brFL", qxexInteger, Box},
      {"PaddingAll", "Pall", qxexInteger, Box},
      {"ParProtected", "ParProtect", qxexInteger, Paragraph},
      {"ParKeep", "ParKeep", qxexInteger, Paragraph},
      {"ParKeepN", "ParKeepN", qxexInteger, Paragraph},
      {"paresD", "resD", qxexInteger, Table},
      {"paresE", "resE", qxexInteger, Table},
      {"paresF", "resF", qxexInteger, Other},
      {"paresG", "resG", qxexInteger, Other},
      {"paresH", "resH", qxexInteger, Other},
      {"paresI", "resI", qxexInteger, Other},
      {"paresJ", "resJ", qxexInteger, Other},
      {"Box_HPositionMode", "bxHM", qxexInteger, Table},
      {"Box_VPositionMode", "bxVM", qxexInteger, Table},
      {"BoxWidth", "bxW", qxexInteger, Table},
      {"BoxHeight", "bxH", qxexInteger, Table},
      {"BoxMinWidth", "bxMW", qxexInteger, Table},
      {"BoxMinHeight", "bxMH", qxexInteger, Table},
      {"BoxMaxWidth", "bxMxW", qxexInteger, Table},
      {"BoxMaxHeight", "bxMxH", qxexInteger, Table},
      {"BoxOverflow", "bxOV", qxexInteger, Table},
      {"Box_XPos", "bxX", qxexInteger, Table},
      {"Box_YPos", "bxY", qxexInteger, Table},
      {"Boy_ZIndex", "bxZ", qxexInteger, Table},
      {"Box_TextDistanceX", "bxDistX", qxexInteger, Table},
      {"Box_TextDistanceY", "bxDistY", qxexInteger, Table},
      {"Box_NoWrapMode", "bxNWR", qxexInteger, Table},
      {"Box_TextFlow", "bxFlow", qxexInteger, Table},
      {"Box_Align", "bxA", qxexInteger, Table},
      {"BoxWidth_PC", "bxWpc", qxexInteger, Table},
      {"BoxMarginLeft", "bxMargL", qxexInteger, Table},
      {"BoxMarginRight", "bxMargR", qxexInteger, Table},
      {"Display", "dspl", qxexInteger, Other},
      {"Visibility", "vis", qxexInteger, Other},
      {"VisibilityOptions", "visO", qxexInteger, Other},
      {"NoWrap", "nwrap", qxexInteger, Cell},
      {"ParID", "ID", qxexInteger, Paragraph},
      {"ParFlags", "FL", qxexInteger, Other},
      {"HTMLSyntax", "HTMSTX", qxexInteger, Other},
      {"BANDFLAGS_1", "BANDFLAGS_1", qxexInteger, Other},
      {"BANDFLAGS_2", "BANDFLAGS_2", qxexInteger, Other},
      {"BANDPAR_1", "BANDPAR_1", qxexInteger, Other},
      {"BANDPAR_2", "BANDPAR_2", qxexSTRING, Other},
      {"BANDPAR_STR", "BANDPAR_STR", qxexSTRING, Other},
      {"CounterReset", "CounterReset", qxexInteger, Number},
      {"CounterID", "CounterID", qxexInteger, Number},
      {"CounterIncrement", "CounterIncrement", qxexInteger, Number},
      {"ContentBefore", "ContentBefore", qxexInteger, Other},
      {"ContentAfter", "ContentAfter", qxexInteger, Other},
      {"ContentDefault", "ContentDefault", qxexInteger, Other},
      {"LINENUM_INC", "LINENUM_INC", qxexInteger, Other},
      {"LINENUM_X", "LINENUM_X", qxexInteger, Other},
      {"LINENUM_START ", "LINENUM_START", qxexInteger, Other},
      {"LINENUM_FLAGS", "LINENUM_FLAGS", qxexInteger, Other},
      {"COLUMNS", "COLUMNS", qxexInteger, Other},
      {"COLUMN_X", "COLUMN_X", qxexInteger, Other},
      {"COLFLAGS", "COLFLAGS", qxexInteger, Other},
      {"COLRES1", "COLRES1", qxexInteger, Other},
      {"COLRES2", "COLRES2", qxexInteger, Other},
      {"COLRES3", "COLRES3", qxexInteger, Other},
      {"PAR_NAME", "PAR_NAME", qxexSTRING, Paragraph},
      {"PAR_COMMAND", "PAR_COMMAND", qxexSTRING, Other},
      {"PAR_FORMAT", "PAR_FORMAT", qxexInteger, Other},
      {"paresA", "paresA", qxexInteger, Other},
      {"ParProtectStyle", "ProtectStyle", qxexInteger, Other},
      {"ParOnlyNumbers", "ParOnlyNum", qxexInteger, Other},
      {"ParOneLine", "ParOneLine", qxexInteger, Other},
      {"paresB", "paresB", qxexInteger, Other},
      {"paresC", "paresC", qxexInteger, Other},
      {"NumberStart", "NumberStart", qxexInteger, Number},
      {"ParIsOutline", "ParIsOutline", qxexInteger, Number},
      {"ParOutlineBreak", "ParOutlineBreak", qxexInteger, Number},
      {"paresK", "resK", qxexInteger, Other},
      {"ParCaption", "parcap", qxexSTRING, Other},
      {"ParOptions", "paropt", qxexSTRING, Other},
      {"ParInplace", "parinpl", qxexSTRING, Other},
      {"paresO", "resO", qxexInteger, Other},
      {"paresP", "paresP", qxexInteger, Other},
      {"USERPROPA", "usrA", qxexInteger, Paragraph},
      {"USERPROPB", "usrB", qxexInteger, Paragraph},
      {"CellSpaceL", "clSL", qxexInteger, Cell},
      {"CellSpaceR", "clSR", qxexInteger, Cell},
      {"CellSpaceT", "clST", qxexInteger, Cell},
      {"CellSpaceB", "clSB", qxexInteger, Cell},
      {"CELLFlags", "clFL", qxexInteger, Cell},
      {"COLWIDTH_PC", "clWpc", qxexPERCENT, Cell},
      {"COLWIDTH", "clW", qxexInteger, Cell},
      {"ROWDefaultHeight", "gridrowheight", qxexInteger, Cell},
      {"CellUIOpt", "cUIOpt", qxexInteger, Cell},
      {"CellRes2", "cResB", qxexInteger, Cell},
  }};
}();

constexpr char Fold(char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
}

constexpr bool LessFolded(std::string_view a, std::string_view b) {
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                      [](char x, char y) { return Fold(x) < Fold(y); });
}

// Codes in the order of their names: attribute texts are read by the thousand.
template <class Less>
constexpr std::array<uint8_t, attr::kLast> SortedCodes(std::string_view TQXCodeNameRec::*name, Less less) {
  std::array<uint8_t, attr::kLast> codes{};
  for (size_t i = 0; i < codes.size(); ++i) codes[i] = static_cast<uint8_t>(i + 1);
  std::sort(codes.begin(), codes.end(),
            [&](uint8_t a, uint8_t b) { return less(kCodes[a - 1].*name, kCodes[b - 1].*name); });
  return codes;
}
constexpr auto kByName = SortedCodes(&TQXCodeNameRec::name, LessFolded);
constexpr auto kByShortName = SortedCodes(&TQXCodeNameRec::abr, std::less<std::string_view>());

template <class Less>
uint8_t Find(std::string_view name, const std::array<uint8_t, attr::kLast>& codes,
             std::string_view TQXCodeNameRec::*field, Less less) {
  const auto found = std::lower_bound(
      codes.begin(), codes.end(), name,
      [&](uint8_t code, std::string_view value) { return less(kCodes[code - 1].*field, value); });
  return found != codes.end() && !less(name, kCodes[*found - 1].*field) ? *found : 0;
}

}  // namespace

constexpr std::array<AttrOwner, 256> attr::kOwners = [] {
  std::array<AttrOwner, 256> owners{};
  for (size_t i = 0; i < kCodes.size(); ++i) owners[i + 1] = kCodes[i].owner;
  return owners;
}();

bool attr::InnerBlocksTake(uint8_t code) {
  return code > 0 && code <= kLast && kCodes[code - 1].innerBlocksTake;
}

const TQXCodeNameRec& QXCodeRecord(uint8_t code) {
  return kCodes.at(size_t{code} - 1);
}

uint8_t QXCodeOfName(std::string_view name, bool abbreviated) {
  if (abbreviated)
    if (uint8_t code = Find(name, kByShortName, &TQXCodeNameRec::abr, std::less<std::string_view>()))
      return code;
  return Find(name, kByName, &TQXCodeNameRec::name, LessFolded);
}

QXBorderCodes QXBorderCodesOf(TOneBorderType side) {
  using namespace attr;
  static constexpr QXBorderCodes kSides[] = {
      // in the order of TOneBorderType
      {kLeftBorderFlag, BorderTypeL, BorderWidthL, BorderColorL},
      {kTopBorderFlag, BorderTypeT, BorderWidthT, BorderColorT},
      {kRightBorderFlag, BorderTypeR, BorderWidthR, BorderColorR},
      {kBottomBorderFlag, BorderTypeB, BorderWidthB, BorderColorB},
      {0x80, BorderTypeV, BorderWidthV, BorderColorV},
      {0x100, BorderTypeH, BorderWidthH, BorderColorH},
      {0x10, BorderTypeDiaTLBR, BorderWidthDiaTLBR, BorderColorDiaTLBR},
      {0x20, BorderTypeDiaTRBL, BorderWidthDiaTRBL, BorderColorDiaTRBL},
      {0x40, BorderTypeBar, BorderWidthBar, BorderColorBar},
      {},
      {},
      {0, BorderType, BorderWidth, BorderColor},
  };
  return side < std::size(kSides) ? kSides[side] : QXBorderCodes{};
}

}  // namespace vexa
