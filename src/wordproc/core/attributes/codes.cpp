#include "wordproc/core/attributes/codes.h"

#include <algorithm>
#include <array>

#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Entry i has code i + 1. The blank behind LINENUM_START is in stored documents.
constexpr std::array<TQXCodeNameRec, attr::kLast> kCodes = {{
    {"CharFont", "cF", qxexFONT},
    {"CharCharset", "cCS", qxexCHARSET},
    {"CharFontSize", "cS", qxexPT},
    {"CharWidth", "cW", qxexInteger},
    {"CharEffect", "cE", qxexBITS},
    {"CharStyleMask", "cSM", qxexBITS},
    {"CharStyleON", "cSO", qxexBITS},
    {"CharColor", "cC", qxexCOLOR},
    {"CharBGColor", "cBC", qxexCOLOR},
    {"CharSpacing", "cSP", qxexTW},
    {"CharLevel", "cLVL", qxexInteger},
    {"CharHighlight", "cHigh", qxexInteger},
    {"UnderlineMode", "cUL", qxexInteger},
    {"UnderlineColor", "cUC", qxexCOLOR},
    {"TextLanguage", "cB", qxexInteger},
    {"CharStyleSheet", "cSTY", qxexInteger},
    {"IndentLeft", "IL", qxexTW},
    {"IndentRight", "IR", qxexTW},
    {"IndentFirst", "IF", qxexTW},
    {"SpaceBefore", "SB", qxexTW},
    {"SpaceAfter", "SA", qxexTW},
    {"LineHeight", "LH", qxexPERCENT},
    {"SpaceBetween", "SL", qxexTW},
    {"PaddingLeft", "PL", qxexTW},
    {"PaddingRight", "PR", qxexTW},
    {"PaddingTop", "PT", qxexTW},
    {"PaddingBottom", "PB", qxexTW},
    {"WordSpacing", "WS", qxexInteger},
    {"Alignment", "AL", qxexInteger},
    {"VertAlignment", "VAL", qxexInteger},
    {"NumberStyle", "NSTY", qxexInteger},
    {"NumberLevel", "NLVL", qxexInteger},
    {"NumberMode", "NMOD", qxexInteger},
    {"NumberTEXTB", "NTB", qxexSTRING},
    {"NumberTEXTA", "NTA", qxexSTRING},
    {"NumberTEXT", "NT", qxexSTRING},
    {"Number_STARTAT", "NST", qxexInteger},
    {"Number_ALIGN", "NA", qxexInteger},
    {"Number_SPACE", "NSP", qxexInteger},
    {"NumberFONT", "NF", qxexFONT},
    {"NumberFONTSIZE", "NFS", qxexInteger},
    {"NumberFONTColor", "NFC", qxexPT},
    {"NumberFONTSTYLES", "NFSty", qxexInteger},
    {"NumberINDENT", "NIND", qxexTW},
    {"NumberFLAGS", "NFLAGS", qxexInteger},
    {"NumberPICTURE", "NPIC", qxexInteger},
    {"Number_Group", "NGrp", qxexInteger},
    {"Number_Abstract", "NAbst", qxexInteger},
    {"Number_RES3", "NRes3", qxexInteger},
    {"BGColor", "bgBC", qxexCOLOR},
    {"FGColor", "bgFC", qxexCOLOR},
    {"ShadingValue", "shadV", qxexPERCENT},
    {"ShadingType", "shadT", qxexInteger},
    {"BGBitMap", "bgBit", qxexInteger},
    {"BGBitMapMode", "bgBitM", qxexInteger},
    {"AParRes1", "parres1", qxexInteger},
    {"AParRes2", "parres2", qxexInteger},
    {"AParRes3", "parres3", qxexInteger},
    {"GROUPLEVEL", "grplvl", qxexInteger},
    {"BorderTypeL", "brTL", qxexInteger},
    {"BorderTypeT", "brTT", qxexInteger},
    {"BorderTypeR", "brTR", qxexInteger},
    {"BorderTypeB", "brTB", qxexInteger},
    {"BorderTypeDiaTLBR", "brTDa", qxexInteger},
    {"BorderTypeDiaTRBL", "brTDb", qxexInteger},
    {"BorderWidthL", "brWL", qxexInteger},
    {"BorderWidthT", "brWT", qxexInteger},
    {"BorderWidthR", "brWR", qxexInteger},
    {"BorderWidthB", "brEB", qxexInteger},
    {"BorderWidthDiaTLBR", "brWDa", qxexInteger},
    {"BorderWidthDiaTRBL", "brWDb", qxexInteger},
    {"BorderColorL", "brCL", qxexCOLOR},
    {"BorderColorT", "brCT", qxexCOLOR},
    {"BorderColorR", "brCR", qxexCOLOR},
    {"BorderColorB", "brCB", qxexCOLOR},
    {"BorderColorDiaTLBR", "brCDa", qxexCOLOR},
    {"BorderColorDiaTRBL", "brCDb", qxexCOLOR},
    {"BorderTypeH", "brTH", qxexInteger},
    {"BorderWidthH", "brWH", qxexInteger},
    {"BorderColorH", "brCH", qxexCOLOR},
    {"BorderTypeV", "brTV", qxexInteger},
    {"BorderWidthV", "brWV", qxexInteger},
    {"BorderColorV", "brCV", qxexCOLOR},
    {"BorderTypeBar", "brTBa", qxexInteger},
    {"BorderWidthBar", "brWBa", qxexInteger},
    {"BorderColorBar", "brCBa", qxexCOLOR},
    {"BorderType", "brT", qxexInteger},
    {"BorderWidth", "brW", qxexInteger},
    {"BorderColor", "brC", qxexCOLOR},
    {"BorderFlags", "brFL", qxexInteger},
    {"PaddingAll", "Pall", qxexInteger},
    {"ParProtected", "ParProtect", qxexInteger},
    {"ParKeep", "ParKeep", qxexInteger},
    {"ParKeepN", "ParKeepN", qxexInteger},
    {"paresD", "resD", qxexInteger},
    {"paresE", "resE", qxexInteger},
    {"paresF", "resF", qxexInteger},
    {"paresG", "resG", qxexInteger},
    {"paresH", "resH", qxexInteger},
    {"paresI", "resI", qxexInteger},
    {"paresJ", "resJ", qxexInteger},
    {"Box_HPositionMode", "bxHM", qxexInteger},
    {"Box_VPositionMode", "bxVM", qxexInteger},
    {"BoxWidth", "bxW", qxexInteger},
    {"BoxHeight", "bxH", qxexInteger},
    {"BoxMinWidth", "bxMW", qxexInteger},
    {"BoxMinHeight", "bxMH", qxexInteger},
    {"BoxMaxWidth", "bxMxW", qxexInteger},
    {"BoxMaxHeight", "bxMxH", qxexInteger},
    {"BoxOverflow", "bxOV", qxexInteger},
    {"Box_XPos", "bxX", qxexInteger},
    {"Box_YPos", "bxY", qxexInteger},
    {"Boy_ZIndex", "bxZ", qxexInteger},
    {"Box_TextDistanceX", "bxDistX", qxexInteger},
    {"Box_TextDistanceY", "bxDistY", qxexInteger},
    {"Box_NoWrapMode", "bxNWR", qxexInteger},
    {"Box_TextFlow", "bxFlow", qxexInteger},
    {"Box_Align", "bxA", qxexInteger},
    {"BoxWidth_PC", "bxWpc", qxexInteger},
    {"BoxMarginLeft", "bxMargL", qxexInteger},
    {"BoxMarginRight", "bxMargR", qxexInteger},
    {"Display", "dspl", qxexInteger},
    {"Visibility", "vis", qxexInteger},
    {"VisibilityOptions", "visO", qxexInteger},
    {"NoWrap", "nwrap", qxexInteger},
    {"ParID", "ID", qxexInteger},
    {"ParFlags", "FL", qxexInteger},
    {"HTMLSyntax", "HTMSTX", qxexInteger},
    {"BANDFLAGS_1", "BANDFLAGS_1", qxexInteger},
    {"BANDFLAGS_2", "BANDFLAGS_2", qxexInteger},
    {"BANDPAR_1", "BANDPAR_1", qxexInteger},
    {"BANDPAR_2", "BANDPAR_2", qxexSTRING},
    {"BANDPAR_STR", "BANDPAR_STR", qxexSTRING},
    {"CounterReset", "CounterReset", qxexInteger},
    {"CounterID", "CounterID", qxexInteger},
    {"CounterIncrement", "CounterIncrement", qxexInteger},
    {"ContentBefore", "ContentBefore", qxexInteger},
    {"ContentAfter", "ContentAfter", qxexInteger},
    {"ContentDefault", "ContentDefault", qxexInteger},
    {"LINENUM_INC", "LINENUM_INC", qxexInteger},
    {"LINENUM_X", "LINENUM_X", qxexInteger},
    {"LINENUM_START ", "LINENUM_START", qxexInteger},
    {"LINENUM_FLAGS", "LINENUM_FLAGS", qxexInteger},
    {"COLUMNS", "COLUMNS", qxexInteger},
    {"COLUMN_X", "COLUMN_X", qxexInteger},
    {"COLFLAGS", "COLFLAGS", qxexInteger},
    {"COLRES1", "COLRES1", qxexInteger},
    {"COLRES2", "COLRES2", qxexInteger},
    {"COLRES3", "COLRES3", qxexInteger},
    {"PAR_NAME", "PAR_NAME", qxexSTRING},
    {"PAR_COMMAND", "PAR_COMMAND", qxexSTRING},
    {"PAR_FORMAT", "PAR_FORMAT", qxexInteger},
    {"paresA", "paresA", qxexInteger},
    {"ParProtectStyle", "ProtectStyle", qxexInteger},
    {"ParOnlyNumbers", "ParOnlyNum", qxexInteger},
    {"ParOneLine", "ParOneLine", qxexInteger},
    {"paresB", "paresB", qxexInteger},
    {"paresC", "paresC", qxexInteger},
    {"NumberStart", "NumberStart", qxexInteger},
    {"ParIsOutline", "ParIsOutline", qxexInteger},
    {"ParOutlineBreak", "ParOutlineBreak", qxexInteger},
    {"paresK", "resK", qxexInteger},
    {"ParCaption", "parcap", qxexSTRING},
    {"ParOptions", "paropt", qxexSTRING},
    {"ParInplace", "parinpl", qxexSTRING},
    {"paresO", "resO", qxexInteger},
    {"paresP", "paresP", qxexInteger},
    {"USERPROPA", "usrA", qxexInteger},
    {"USERPROPB", "usrB", qxexInteger},
    {"CellSpaceL", "clSL", qxexInteger},
    {"CellSpaceR", "clSR", qxexInteger},
    {"CellSpaceT", "clST", qxexInteger},
    {"CellSpaceB", "clSB", qxexInteger},
    {"CELLFlags", "clFL", qxexInteger},
    {"COLWIDTH_PC", "clWpc", qxexPERCENT},
    {"COLWIDTH", "clW", qxexInteger},
    {"ROWDefaultHeight", "gridrowheight", qxexInteger},
    {"CellUIOpt", "cUIOpt", qxexInteger},
    {"CellRes2", "cResB", qxexInteger},
}};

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
  switch (side) {
    case BlLeft: return {kLeftBorderFlag, BorderTypeL, BorderWidthL, BorderColorL};
    case BlTop: return {kTopBorderFlag, BorderTypeT, BorderWidthT, BorderColorT};
    case BlRight: return {kRightBorderFlag, BorderTypeR, BorderWidthR, BorderColorR};
    case BLBottom: return {kBottomBorderFlag, BorderTypeB, BorderWidthB, BorderColorB};
    case BlDiagLB: return {0x10, BorderTypeDiaTLBR, BorderWidthDiaTLBR, BorderColorDiaTLBR};
    case BlDiagRB: return {0x20, BorderTypeDiaTRBL, BorderWidthDiaTRBL, BorderColorDiaTRBL};
    case BLBar: return {0x40, BorderTypeBar, BorderWidthBar, BorderColorBar};
    case BlInsideV: return {0x80, BorderTypeV, BorderWidthV, BorderColorV};
    case BlInsideH: return {0x100, BorderTypeH, BorderWidthH, BorderColorH};
    case BLBox: return {0, BorderType, BorderWidth, BorderColor};
    default: return {};
  }
}

}  // namespace vexa
