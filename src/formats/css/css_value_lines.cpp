// The declarations of a rule as lines of name=value, as a text style reads them.
#include <algorithm>

#include "formats/css/css_attributes.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/attributes/codes.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/io/number_format.h"

namespace vexa {
namespace {

class ValueLines {
 public:
  explicit ValueLines(TStringList& lines) : lines_(lines) {}

  void Run(const TQXCSSParserStyle& rule) {
    for (const TQXCSSParserStyleElement& declaration : rule.Elements())
      if (declaration.AtomCount() > 0) Describe(declaration);
    if (sides_ != 0) Add(u"BrdLines", sides_);
  }

 private:
  void Add(std::u16string_view name, std::u16string_view value) {
    lines_.Add((std::u16string(name) + u'=').append(value));
  }
  void Add(std::u16string_view name, int value) { Add(name, IntToStr16(value)); }

  void Describe(const TQXCSSParserStyleElement& d) {
    const int twips = d.GetTwipValue(0, 0);
    switch (d.CSS()) {
      case qxcss_font:
        for (const TQXCSSParserAtom& atom : d.Atoms()) {
          if (atom.IsLength()) Add(u"Size", Round(atom.AsTwips() / 20.0));
          if (atom.Typ == qx_strValue) Add(u"Font", atom.sValue);
        }
        return;
      case qxcss_font_family: return Add(u"Font", d.GetStringValue({}));
      case qxcss_font_size: return Add(u"Size", d.GetTwipValue(0, 200, qx_ptValue) / 20);
      case qxcss_font_style: return Switch(d, u"Italic", {u"italic", u"oblique"});
      case qxcss_font_weight: return Switch(d, u"Bold", {u"bold", u"bolder"});
      case qxcss_text_decoration:
        Switch(d, u"Underline", {u"underline"});
        return Switch(d, u"FontStrikeThrough", {u"line-through"});
      case qxcss_text_align:
        return Choice(d, u"Align", {u"left", u"center", u"right", u"justify", u"justified"});
      case qxcss_vertical_align: return Choice(d, u"VertAlign", {u"top", u"middle", u"bottom"});
      case qxcss_background_color: return Add(u"Color", d.GetStringValue(u"white"));
      case qxcss_color: return Add(u"FontColor", d.GetStringValue(u"black"));
      case qxcss_line_height: return Add(u"SpaceBetween", twips);
      case qxcss_text_indent: return Add(u"IndentFirst", twips);
      case qxcss_margin: return Margins(d);
      case qxcss_margin_top: return Add(u"SpaceBefore", twips);
      case qxcss_margin_right: return Add(u"IndentRight", twips);
      case qxcss_margin_bottom: return Add(u"SpaceAfter", twips);
      case qxcss_margin_left: return Add(u"IndentLeft", twips);
      case qxcss_border:
      case qxcss_border_style: return Sides(d, kOuterBorderFlags);
      case qxcss_border_left:
      case qxcss_border_left_style: return Sides(d, QXBorderCodesOf(BlLeft).flag);
      case qxcss_border_top:
      case qxcss_border_top_style: return Sides(d, QXBorderCodesOf(BlTop).flag);
      case qxcss_border_right:
      case qxcss_border_right_style: return Sides(d, QXBorderCodesOf(BlRight).flag);
      case qxcss_border_bottom:
      case qxcss_border_bottom_style: return Sides(d, QXBorderCodesOf(BLBottom).flag);
      case qxcss_border_width:
      case qxcss_border_left_width:
      case qxcss_border_top_width:
      case qxcss_border_right_width:
      case qxcss_border_bottom_width:
        return Add(u"BrdWidth", MulDiv(twips, QXCSSPixelsPerInch, kTwipsPerInch));
      default: return;
    }
  }

  using Words = std::initializer_list<std::u16string_view>;

  void Switch(const TQXCSSParserStyleElement& d, std::u16string_view name, Words words) {
    if (std::ranges::any_of(words, [&](auto word) { return d.IsEqualTo(word); })) Add(name, 1);
  }

  // The words stand for 0 to 3; a digit stands for itself.
  void Choice(const TQXCSSParserStyleElement& d, std::u16string_view name, Words words) {
    const std::u16string word = FoldAscii(d.GetStringValue(*words.begin()));
    if (const auto found = std::ranges::find(words, word); found != words.end())
      Add(name, std::min(static_cast<int>(found - words.begin()), 3));
    else if (word.size() == 1 && word[0] <= u'3')
      Add(name, word);
  }

  void Sides(const TQXCSSParserStyleElement& d, int sides) {
    if (d.HasValue(u"solid") || d.HasValue(u"double") || d.HasValue(u"dashed") || d.HasValue(u"dotted"))
      sides_ |= sides;
  }

  void Margins(const TQXCSSParserStyleElement& d) {
    const int count = d.AtomCount();
    const auto add = [&](std::u16string_view name, int index) { Add(name, d.GetAtoms(index).StringValue()); };
    add(u"SpaceBefore", 0);
    if (count < 3) add(u"SpaceAfter", 0);
    if (count < 4) add(u"IndentLeft", count > 1);
    add(u"IndentRight", count > 1);
    if (count >= 3) add(u"SpaceAfter", 2);
    if (count >= 4) add(u"IndentLeft", 3);
  }

  TStringList& lines_;
  int sides_ = 0;
};

}  // namespace

void TQXCSSParserStyleQX::GetQXValues(TStringList& values) const {
  ValueLines(values).Run(rule);
}

}  // namespace vexa
