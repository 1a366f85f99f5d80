// Which characters the 8-bit codes of a font stand for, told by the names of their glyphs:
//
//   /Type/Encoding/Differences
//   [128 /Djecyrillic/Gjecyrillic/quotesinglbase ... ]/BaseEncoding/WinAnsiEncoding
#include <algorithm>

#include "pdf/fonts/file_with_fonts.h"
#include "platform/fonts/log_font.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

// Names of characters in a row, from the first one on; "." for one that has none here. All of them stand in
// the list of glyph names that readers know.
struct Names {
  char16_t first;
  std::string_view names;
};
constexpr Names kNames[] = {
    {0x00A0,
     "space exclamdown cent sterling currency yen brokenbar section dieresis copyright ordfeminine "
     "guillemotleft logicalnot hyphen registered macron degree plusminus twosuperior threesuperior acute mu "
     "paragraph periodcentered cedilla onesuperior ordmasculine guillemotright onequarter onehalf "
     "threequarters questiondown Agrave Aacute Acircumflex Atilde Adieresis Aring AE Ccedilla Egrave Eacute "
     "Ecircumflex Edieresis Igrave Iacute Icircumflex Idieresis Eth Ntilde Ograve Oacute Ocircumflex Otilde "
     "Odieresis multiply Oslash Ugrave Uacute Ucircumflex Udieresis Yacute Thorn germandbls agrave aacute "
     "acircumflex atilde adieresis aring ae ccedilla egrave eacute ecircumflex edieresis igrave iacute "
     "icircumflex idieresis eth ntilde ograve oacute ocircumflex otilde odieresis divide oslash ugrave "
     "uacute "
     "ucircumflex udieresis yacute thorn ydieresis Amacron amacron Abreve abreve Aogonek aogonek Cacute "
     "cacute"},
    {0x010C, "Ccaron ccaron Dcaron dcaron Dcroat dcroat Emacron emacron"},
    {0x0116, "Edotaccent edotaccent Eogonek eogonek Ecaron ecaron"},
    {0x011E, "Gbreve gbreve"},
    {0x0122, "Gcommaaccent gcommaaccent"},
    {0x012A, "Imacron imacron"},
    {0x012E, "Iogonek iogonek Idotaccent dotlessi"},
    {0x0136, "Kcommaaccent kcommaaccent"},
    {0x0139, "Lacute lacute Lcommaaccent lcommaaccent Lcaron lcaron"},
    {0x0141, "Lslash lslash Nacute nacute"},
    {0x0145, "Ncommaaccent ncommaaccent Ncaron ncaron"},
    {0x014C, "Omacron omacron"},
    {0x0150, "Ohungarumlaut ohungarumlaut"},
    {0x0152, "OE oe Racute racute Rcommaaccent rcommaaccent"},
    {0x0158, "Rcaron rcaron Sacute sacute"},
    {0x015E, "Scedilla scedilla Scaron scaron"},
    {0x0162, "Tcommaaccent tcommaaccent Tcaron tcaron"},
    {0x016A, "Umacron umacron"},
    {0x016E, "Uring uring Uhungarumlaut uhungarumlaut Uogonek uogonek"},
    {0x0179, "Zacute zacute Zdotaccent zdotaccent Zcaron zcaron"},
    {0x0192, "florin"},
    {0x02C6, "circumflex caron"},
    {0x02D8, "breve dotaccent ring ogonek tilde hungarumlaut"},
    // The short names of delta, omega and mu mean the signs of measures. Not every reader knows the long
    // ones.
    {0x0384,
     "tonos dieresistonos Alphatonos . Epsilontonos Etatonos Iotatonos . Omicrontonos . Upsilontonos "
     "Omegatonos iotadieresistonos Alpha Beta Gamma uni0394 Epsilon Zeta Eta Theta Iota Kappa Lambda Mu "
     "Nu Xi "
     "Omicron Pi Rho . Sigma Tau Upsilon Phi Chi Psi uni03A9 Iotadieresis Upsilondieresis alphatonos "
     "epsilontonos "
     "etatonos iotatonos upsilondieresistonos alpha beta gamma delta epsilon zeta eta theta iota kappa "
     "lambda "
     "uni03BC nu xi omicron pi rho uni03C2 sigma tau upsilon phi chi psi omega iotadieresis upsilondieresis "
     "omicrontonos upsilontonos omegatonos"},
    {0x0402, "afii10051 afii10052"},
    {0x05F3, "gereshhebrew gershayimhebrew"},
    {0x0E01,
     "kokaithai khokhaithai khokhuatthai khokhwaithai khokhonthai khorakhangthai ngonguthai chochanthai "
     "chochingthai chochangthai sosothai chochoethai yoyingthai dochadathai topatakthai thothanthai "
     "thonangmonthothai thophuthaothai nonenthai dodekthai totaothai thothungthai thothahanthai thothongthai "
     "nonuthai bobaimaithai poplathai phophungthai fofathai phophanthai fofanthai phosamphaothai momathai "
     "yoyakthai roruathai ruthai lolingthai luthai wowaenthai sosalathai sorusithai sosuathai hohipthai "
     "lochulathai oangthai honokhukthai paiyannoithai saraathai maihanakatthai saraaathai saraamthai "
     "saraithai "
     "saraiithai sarauethai saraueethai sarauthai sarauuthai phinthuthai . . . . bahtthai saraethai "
     "saraaethai "
     "saraothai saraaimaimuanthai saraaimaimalaithai lakkhangyaothai maiyamokthai maitaikhuthai maiekthai "
     "maithothai maitrithai maichattawathai thanthakhatthai nikhahitthai yamakkanthai fongmanthai zerothai "
     "onethai twothai threethai fourthai fivethai sixthai seventhai eightthai ninethai angkhankhuthai "
     "khomutthai"},
    {0x2013, "endash emdash"},
    {0x2018, "quoteleft quoteright quotesinglbase"},
    {0x201C, "quotedblleft quotedblright quotedblbase"},
    {0x2020, "dagger daggerdbl bullet"},
    {0x2026, "ellipsis"},
    {0x2030, "perthousand"},
    {0x2039, "guilsinglleft guilsinglright"},
    {0x20AC, "Euro"},
    {0x2122, "trademark"},
};

// The letters of other scripts are known by numbers: those that follow each other in both lists.
struct Numbers {
  char16_t first, last;
  int32_t number;
};
constexpr Numbers kNumbers[] = {
    {0x0401, 0x0401, 10023}, {0x0404, 0x040C, 10053}, {0x040E, 0x040E, 10062}, {0x040F, 0x040F, 10145},
    {0x0410, 0x0415, 10017}, {0x0416, 0x042F, 10024}, {0x0430, 0x0435, 10065}, {0x0436, 0x044F, 10072},
    {0x0451, 0x0451, 10071}, {0x0452, 0x045C, 10099}, {0x045E, 0x045E, 10110}, {0x045F, 0x045F, 10193},
    {0x0490, 0x0490, 10050}, {0x0491, 0x0491, 10098}, {0x05B0, 0x05B0, 57799}, {0x05B1, 0x05B1, 57801},
    {0x05B2, 0x05B2, 57800}, {0x05B3, 0x05B3, 57802}, {0x05B4, 0x05B6, 57793}, {0x05B7, 0x05B7, 57798},
    {0x05B8, 0x05B8, 57797}, {0x05B9, 0x05B9, 57806}, {0x05BB, 0x05BB, 57796}, {0x05BC, 0x05BC, 57807},
    {0x05BD, 0x05BD, 57839}, {0x05BE, 0x05BE, 57645}, {0x05BF, 0x05C0, 57841}, {0x05C1, 0x05C1, 57804},
    {0x05C2, 0x05C2, 57803}, {0x05C3, 0x05C3, 57658}, {0x05D0, 0x05EA, 57664}, {0x05F0, 0x05F2, 57716},
    {0x060C, 0x060C, 57388}, {0x061B, 0x061B, 57403}, {0x061F, 0x061F, 57407}, {0x0621, 0x063A, 57409},
    {0x0640, 0x0646, 57440}, {0x0647, 0x0647, 57470}, {0x0648, 0x0652, 57448}, {0x0679, 0x0679, 57511},
    {0x067E, 0x067E, 57506}, {0x0686, 0x0686, 57507}, {0x0688, 0x0688, 57512}, {0x0691, 0x0691, 57513},
    {0x0698, 0x0698, 57508}, {0x06AF, 0x06AF, 57509}, {0x06BA, 0x06BA, 57514}, {0x06D2, 0x06D2, 57519},
    {0x2015, 0x2015, 208},   {0x200E, 0x200F, 299},   {0x200C, 0x200C, 61664}, {0x200D, 0x200D, 301},
    {0x20AA, 0x20AA, 57636}, {0x2116, 0x2116, 61352},
};

std::string GlyphName(char16_t character) {
  for (const Names& row : kNames) {
    if (character < row.first) continue;
    std::string_view names = row.names;
    for (int skip = character - row.first; skip > 0 && !names.empty(); --skip) {
      const size_t blank = names.find(' ');
      names = blank == std::string_view::npos ? std::string_view() : names.substr(blank + 1);
    }
    names = names.substr(0, names.find(' '));
    if (!names.empty() && names != ".") return std::string(names);
  }
  for (const Numbers& row : kNumbers)
    if (character >= row.first && character <= row.last)
      return "afii" + std::string(row.number < 1000 ? "00" : "") +
             IntToStr(row.number + character - row.first);
  return "uni" + IntToHex(character, 4);
}

// What the differences of a character set hold. Undefined codes have a name of their own, or that of the
// character of Western texts.
struct Differences {
  int32_t charset, codePage, first;
  std::string_view undefined;
};
constexpr Differences kDifferences[] = {
    {204, 1251, 128, "null"},  {186, 1257, 128, "space"}, {161, 1253, 160, ""},     {222, 874, 160, "null"},
    {162, 1254, 160, "space"}, {238, 1250, 128, "space"}, {177, 1255, 160, "null"}, {178, 1256, 128, "null"},
};

std::string NameOfCode(int32_t code, const Differences& differences, bool archive) {
  const char byte = static_cast<char>(code);
  std::u16string text = DecodeText({&byte, 1}, differences.codePage);
  const auto isCharacter = [&text] { return text.size() == 1 && text[0] >= 0xA0 && text[0] != 0xFFFD; };
  if (!isCharacter() && !differences.undefined.empty())
    return std::string(archive ? "space" : differences.undefined);  // archives hold known names alone
  if (!isCharacter()) text = DecodeText({&byte, 1}, 1252);
  return GlyphName(text[0]);
}

std::string DifferencesText(const Differences& differences, bool archive) {
  constexpr int32_t kNamesInLine = 8;
  std::string list = "/Differences\n[" + IntToStr(differences.first) + " ";
  for (int32_t code = differences.first; code < 256; ++code) {
    list.append("/").append(NameOfCode(code, differences, archive));
    if (code % kNamesInLine == kNamesInLine - 1 && code < 255) list += '\n';
  }
  list += "]";
  constexpr int32_t kBaltic = 186;
  if (differences.charset == kBaltic) return "/Type/Encoding/BaseEncoding/WinAnsiEncoding" + list + "\n";
  return "/Type/Encoding" + list + "/BaseEncoding/WinAnsiEncoding";
}

}  // namespace

std::string DocumentFonts::EncodingString(const TQXPDFFont& font, int32_t Charset) {
  if (Charset == kSymbolCharset || font.FPlatformFont->IsSymbol()) return "/WinAnsiEncoding";
  const auto known = std::find_if(FEncodingVectors.begin(), FEncodingVectors.end(),
                                  [Charset](const auto& vector) { return vector->CharSet == Charset; });
  if (known != FEncodingVectors.end()) return (*known)->AsReferenceString();

  std::string text;
  const auto differences = std::find_if(std::begin(kDifferences), std::end(kDifferences),
                                        [Charset](const auto& entry) { return entry.charset == Charset; });
  if (differences != std::end(kDifferences))
    text = DifferencesText(*differences, Owner->FPDFAMode != vexaaOff);
  else if (Owner->FPDFAMode == vexaaOff || Owner->FPDFAMode == vexaaLevel3B)
    text = "/Type/Encoding/Differences\n[128 /Euro]/BaseEncoding/WinAnsiEncoding";
  else
    return "/WinAnsiEncoding";
  FEncodingVectors.push_back(std::make_unique<TQXEncodingVector>(Owner, Charset, text));
  return FEncodingVectors.back()->AsReferenceString();
}

}  // namespace vexa
