// Formulas become one line of text, in which each number keeps its value.
//
//   <m:f><m:num>a+b</m:num><m:den>2</m:den></m:f>          (a+b)/2
//   <m:rad><m:deg/><m:e>16</m:e></m:rad>                   √16
//   <m:sSup><m:e>10</m:e><m:sup>3</m:sup></m:sSup>         10 with a raised 3
//   <m:d><m:dPr><m:begChr m:val="["/></m:dPr><m:e>x</m:e></m:d>
#include <algorithm>
#include <utility>

#include "formats/docx/read/reading.h"
#include "platform/runtime/restored.h"

namespace vexa::docx {
namespace {

constexpr int kDeepestLook = 50;

// Of Latin and Greek, and those that only formulas have.
bool IsPartOfWord(char16_t c) {
  return (c >= u'0' && c <= u'9') || (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || c == u'.' ||
         c == u',' || (c >= 0xC0 && c < 0x400 && c != 0xD7 && c != 0xF7) || (c >= 0xD800 && c < 0xE000);
}

// A number, a name or something in brackets. Anything else needs them beside a sign.
bool IsOneWord(TQXDOCXReadState& xml, const Tag& part, int depth = 0) {
  bool isOne = depth < kDeepestLook;
  xml.ForChildren(part, [&](const Tag& tag) {
    if (tag.name == "f" || tag.name == "nary")
      isOne = false;
    else if (tag.name == "t")
      isOne = std::ranges::all_of(xml.TextOf(tag), IsPartOfWord);
    else if (tag.name != "d")
      isOne = isOne && IsOneWord(xml, tag, depth + 1);
    return isOne;
  });
  return isOne;
}

}  // namespace

void Reading::ReadFormulaPart(const Tag& tag, std::optional<TOneWrtStyle> level) {
  const Restored around(look_);
  if (level) look_.DecideStyles({afsSuper, afsSub}, {*level});
  ReadContents(tag);
}

// What lies in formulas within formulas is looked at for each of them. Where that is too much to be honest,
// all get brackets.
void Reading::ReadOperand(const Tag& tag) {
  const bool isOne = operandBytesLeft_ > 0 && xml_->LookAhead([&] {
    const size_t start = xml_->Position();
    const bool found = IsOneWord(*xml_, tag);
    operandBytesLeft_ -= static_cast<int64_t>(xml_->Position() - start);
    return found;
  });
  if (!isOne) PrintText(u"(");
  ReadContents(tag);
  if (!isOne) PrintText(u")");
}

void Reading::ReadFormula(const Tag& tag) {
  if (tag.name == "t") return PrintText(xml_->TextOf(tag));
  if (tag.name == "d") return ReadBrackets(tag);
  const bool isRoot = tag.name == "rad", hasBase = isRoot || tag.name.starts_with("sS");
  std::u16string sign = u"\u222B";  // an integral, unless another is named
  bool signIsDue = tag.name == "nary";
  xml_->ForChildren(tag, [&](const Tag& part) {
    if (part.name == "naryPr") {
      xml_->ForChildren(part, [&](const Tag& property) {
        if (property.name == "chr") sign = property.Text();
      });
      return;
    }
    if (std::exchange(signIsDue, false)) PrintText(sign);
    if (part.name == "sup" || part.name == "deg") return ReadFormulaPart(part, afsSuper);
    if (part.name == "sub") return ReadFormulaPart(part, afsSub);
    if (part.name == "den") PrintText(u"/");
    if (isRoot && part.name == "e") PrintText(u"\u221A");
    const bool isOperand = part.name == "num" || part.name == "den" || (hasBase && part.name == "e");
    isOperand ? ReadOperand(part) : ReadElement(part);
  });
}

void Reading::ReadBrackets(const Tag& tag) {
  std::u16string opening = u"(", closing = u")", between = u"|";
  bool isFirst = true;
  xml_->ForChildren(tag, [&](const Tag& part) {
    if (part.name == "dPr") {
      xml_->ForChildren(part, [&](const Tag& sign) {
        if (sign.name == "begChr") opening = sign.Text();
        if (sign.name == "endChr") closing = sign.Text();
        if (sign.name == "sepChr") between = sign.Text();
      });
      return;
    }
    PrintText(std::exchange(isFirst, false) ? opening : between);
    ReadElement(part);
  });
  if (!isFirst) PrintText(closing);
}

}  // namespace vexa::docx
