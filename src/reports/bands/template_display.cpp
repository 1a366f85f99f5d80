/*
 * Paints the label that stands for a group, a band or a section while a template is shown.
 * QXPaintReportBand builds a short-lived BandLabel for one paragraph and calls Paint once. The
 * constructor settles scale, depth and whether the cursor is here; Paint then draws a bare strip,
 * a section bar or a full label with frame, icons, caption and bookmark. The steps share r_, the
 * caller's own rectangle, and several of them narrow it for the next, so their order matters.
 */
#include "reports/bands/template_display.h"

#include <algorithm>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {
namespace {

// Red sits in the lowest byte, so 0x0000FF is red and not blue.
constexpr Colour kLabelBlack = 0, kLabelWhite = 0xFFFFFF, kLabelRed = 0x0000FF, kLabelGreen = 0x008000;
constexpr Colour kFrameLight = 0xE0E0E0, kFrameLighter = 0xF0F0F0, kTriangleShine = 0xFFFFE0;

class BandLabel {
 public:
  // The paragraph must have a band object, since it is dereferenced unchecked. An engine that is
  // null or of another class leaves engine_ null, and default colours are used.
  BandLabel(EngineLink* engine, TCanvas& canvas, TParagraph& par, TQXRect& rect, TQXPaintBandMode mode,
            bool onScreen, const TQXBandProps& look)
      : engine_(dynamic_cast<TQXRTFEngineEdit*>(engine)),
        colors_(engine_ ? engine_->colors : EngineColors()),
        canvas_(canvas),
        par_(par),
        band_(*GetBandObj(&par)),
        look_(look),
        r_(rect),
        mode_(mode),
        onScreen_(onScreen),
        inch_(par.RTFProps() ? par.RTFProps()->XPixelsPerInch() : QXScreenPixelsPerInch.load()),
        p1_(Pixels(1)),
        p2_(Pixels(2)) {
    // Depth is the number of groups around the band, 0 at the top level. It drives the indent of
    // bands and the grey of the triangle.
    for (const TQXBand* group = band_.GetParentGroup(); group; group = group->GetParentGroup()) ++depth_;
    const TQXRTFDataCursor* cursor = engine && par.Document() ? par.Document()->Cursor() : nullptr;
    // A selection switches the highlight off, and so does painting for anything but the screen.
    active_ = onScreen && cursor && !cursor->IsSelected() && cursor->ActiveParagraph() == &par;
  }

  void Paint() {
    // Too low for a label: a strip in the colour of the style is enough, made at least one pixel
    // high even if the rectangle is empty.
    if (r_.Height() <= 2 * p1_) {
      r_.bottom = std::max(r_.bottom, r_.top + p1_);
      Fill(r_, StyleColour());
      return canvas_.Brush().SetStyle(TBrushStyle::Clear);
    }
    // A seventh of an inch, less if the rectangle is low, and never below 1. With 96 units to the
    // inch, one unit to the pixel and a height of 16, it is min(13, 10) = 10.
    fontHeight_ = std::max(1, std::min(inch_ / 7, r_.Height() - 6 * p1_));
    canvas_.Context().SetTextAlign(kAlignTop);
    canvas_.Font().SetName(look_.font.Name());
    canvas_.Font().SetStyle(look_.font.Style());
    canvas_.Pen().SetMode(kDrawCopy);
    canvas_.Pen().SetStyle(PenStyle::Solid);
    // Comes first, because it takes its column off the right side of r_ before the label is laid
    // out.
    if (look_.templateMode) PaintSwitch();
    band_.style == qxmSection ? PaintSection() : PaintLabel();
    // Text leaves the brush clear, so it is made solid again for whoever paints next.
    canvas_.Brush().SetStyle(TBrushStyle::Solid);
  }

 private:
  // Scales screen pixels to the canvas: 2 pixels at 192 units to the inch, on a screen of 96, give
  // 4 units.
  int Pixels(int count) const { return MulDiv(count, inch_, QXScreenPixelsPerInch); }
  bool IsGroup() const { return band_.style == qxmGroup; }
  Colour Paper(Colour otherwise) const { return active_ ? colors_.highLightColor : otherwise; }

  // Any style other than the first three falls to the group's value.
  Colour ByStyle(Colour data, Colour header, Colour footer, Colour group) const {
    return band_.style == qxmData     ? data
           : band_.style == qxmHeader ? header
           : band_.style == qxmFooter ? footer
                                      : group;
  }
  Colour StyleColour() const {
    return ByStyle(look_.dataColor, look_.headerColor, look_.footerColor, look_.groupColor);
  }

  void UsePen(Colour colour, int width = 0) {
    canvas_.Pen().SetColour(colour);
    canvas_.Pen().SetWidth(width);
  }
  void Lines(Colour colour, std::initializer_list<TQXPoint> points, int width = 0) {
    UsePen(colour, width);
    canvas_.Polyline(points);
  }
  void Fill(const TQXRect& rect, Colour colour) {
    canvas_.Brush().SetColour(colour);
    canvas_.FillRect(rect);
  }
  void Shape(Colour colour, std::initializer_list<TQXPoint> points) {
    UsePen(colour);
    canvas_.Brush().SetColour(colour);
    canvas_.Polygon(points);
  }
  // The clear brush keeps the background from being painted behind the letters. Within this class
  // no filled shape follows a text, so the brush can stay clear until Paint ends.
  void Text(TQXPoint at, std::u16string_view text, Colour colour) {
    canvas_.Brush().SetStyle(TBrushStyle::Clear);
    canvas_.Font().SetColour(colour);
    canvas_.TextOut(at.x, at.y, text);
  }

  // The first name that is not empty wins; the name of the style is the last resort.
  std::u16string Title() const {
    return !band_.displayName.empty() ? band_.displayName
           : !band_.name.empty()      ? band_.name
                                      : std::u16string(BandStyleName(band_.style));
  }

  // The title Orders with the alias ORD reads Orders "ORD". The handler comes last and gets the
  // finished caption.
  std::u16string Caption() const {
    const std::u16string& alias = band_.displayAlias.empty() ? band_.alias : band_.displayAlias;
    std::u16string caption = alias.empty() ? Title() : Title() + u" \"" + alias + u'"';
    if (look_.OnPrepareBandCaption) look_.OnPrepareBandCaption(par_, band_, caption);
    return caption;
  }

  void PaintSwitch() {
    const int size = inch_ / 8;
    // The column is taken even where no switch is drawn, so labels with and without one end at the
    // same right edge.
    r_.right -= size;
    const uint32_t flags = par_.AGetDef(attr::ParFlags, 0);
    if (mode_ == qxBandEnd || !(flags & kBandHasSwitch)) return;
    const int left = r_.right + inch_ / 16, top = r_.top + 2 * p2_;
    // A locked switch is grey on the button face, any other black on paper.
    const Colour ink = flags & kBandSwitchLocked ? kButtonShadow : kLabelBlack;
    UsePen(ink);
    canvas_.Brush().SetColour(flags & kBandSwitchLocked ? kButtonFace : Paper(kLabelWhite));
    canvas_.Rectangle(left, top, left + size, top + size);
    if (!(flags & kBandSwitchOn)) return;
    // The strokes of the cross stay inside the box: with a size of 12 and pixels of 1 and 2 units
    // they run from 2 to 9.
    const int far = size - p2_ - p1_;
    Lines(ink, {{left + p2_, top + p2_}, {left + far, top + far}}, p2_);
    Lines(ink, {{left + p2_, top + far}, {left + far, top + p2_}}, p2_);
  }

  void PaintSection() {
    // The end of a section has no title, just a line two pixels thick at half height.
    if (mode_ == qxBandEnd) {
      const int top = r_.top + (r_.Height() - p2_) / 2;
      return Fill({r_.left, top, r_.right, top + p2_}, kLabelBlack);
    }
    canvas_.Font().SetHeight(-fontHeight_);
    const std::u16string title = Title();
    // The tab is at least an inch wide. At 96 units to the inch a title of 60 gives half = 48, and
    // one of 150 gives 75.
    const int textWidth = canvas_.TextWidth(title), half = std::max(inch_, textWidth) / 2;
    const int middle = r_.left + r_.Width() / 2, slant = inch_ / 8, bar = r_.bottom - p2_;
    // Drawn before the black shape, so that the tab covers the two lines in the middle.
    for (const int y : {bar - p2_, bar - 2 * p2_})
      Lines(active_ ? kLabelRed : kButtonShadow, {{r_.left, y}, {r_.right, y}});
    // One outline for both parts: a thin bar along the bottom and, in its middle, a tab with
    // slanted sides.
    Shape(kLabelBlack, {{r_.left, r_.bottom},
                        {r_.left, bar},
                        {middle - half - slant, bar},
                        {middle - half, r_.top},
                        {middle + half, r_.top},
                        {middle + half + slant, bar},
                        {r_.right, bar},
                        {r_.right, r_.bottom}});
    Text({middle - textWidth / 2, r_.top}, title, kLabelWhite);
    canvas_.Font().SetStyle({TFontStyle::Bold});
    Text({r_.left + slant, r_.top}, par_.Has(paprIsCollapsed) ? u"+" : u"-", kLabelBlack);
  }

  void PaintLabel() {
    if (!onScreen_) r_ = {r_.left + inch_ / 2, r_.top, r_.right - inch_ / 2, r_.bottom};
    // Kept because the frames narrow r_, while the shadow of an active label goes around the full
    // width.
    const TQXRect whole = r_;
    // Rounded down to an even height first: 21 with pixels of 1 unit gives 20 - 7 = 13. It also
    // serves as the indent per level and the width of the triangle.
    int lead = r_.Height() / 2 * 2 - 7 * p1_;  // from the label's edge to its caption
    // Must be set before TextWidth below, which measures with the current font.
    canvas_.Font().SetHeight(fontHeight_);
    const std::u16string caption = Caption();
    const int wanted = look_.templateMode ? r_.Width() - inch_ / 2 : canvas_.TextWidth(caption) + lead;
    // Both frames leave r_ as the inside of the label, so the fill after them spares the frame
    // lines drawn around it. A band is at least a quarter of the width.
    IsGroup() ? PaintGroupFrame() : PaintBandFrame(depth_ * lead + 4 * p1_, std::max(wanted, r_.Width() / 4));
    Fill(r_, IsGroup() ? Paper(look_.groupColor) : StyleColour());
    if (IsGroup()) {
      // The triangle takes one lead, so icons and caption of a group start after two.
      PaintTriangle(lead);
      lead *= 2;
    }
    // Below ten pixels there is no room for icons. PaintGroupIcons raises lead, which moves the
    // caption behind its icon.
    if (r_.Height() >= 10 * p1_) IsGroup() ? PaintGroupIcons(lead) : PaintBandIcons(whole);
    PaintCaption(caption, r_.left + (IsGroup() ? lead : lead / 2));
    // Comes after the caption, because it changes the font and does not put it back.
    PaintBookmark();
    if (!active_) return;
    // A shadow at the right and lower edge: black on the edge itself, grey one pixel further out.
    for (const auto& [colour, out] : {std::pair(kLabelBlack, 0), {kButtonShadow, p1_}})
      Lines(colour, {{whole.left + out, whole.bottom + out},
                     {whole.right + out, whole.bottom + out},
                     {whole.right + out, whole.top + out}});
  }

  void PaintGroupFrame() {
    const int bottom = r_.bottom - p1_;
    // Light at the left and top, dark at the right and bottom, which makes the group look raised.
    Lines(onScreen_ ? kFrameLight : kButtonShadow,
          {{r_.left, bottom}, {r_.left, r_.top}, {r_.right, r_.top}});
    Lines(onScreen_ ? kButtonShadow : kLabelBlack,
          {{r_.right, r_.top}, {r_.right, bottom}, {r_.left, bottom}});
    if (onScreen_)
      Lines(kFrameLighter,
            {{r_.left + p1_, bottom}, {r_.left + p1_, r_.top + p1_}, {r_.right, r_.top + p1_}});
    r_ = {r_.left + p2_, r_.top + p2_, r_.right - p2_, bottom};
  }

  // The label is a tab that stands on the band's text, further right the deeper it lies.
  void PaintBandFrame(int indent, int width) {
    // Outside template mode the tab is indented and a base line runs to both sides of it. In
    // template mode the indent is not used and the label starts at the left.
    if (!look_.templateMode) {
      const int left = r_.left + indent, right = left + width + p1_, bottom = r_.bottom - p1_;
      Fill(r_, Paper(colors_.paperColor));
      Lines(kButtonShadow, {{r_.left, bottom}, {left, bottom}, {left, r_.top}, {right, r_.top}});
      Lines(kLabelBlack, {{right, r_.top}, {right, bottom}});
      Lines(kButtonShadow, {{right, bottom}, {r_.right, bottom}});
      r_.left = left;
    }
    r_ = {r_.left + p1_, r_.top + p1_, r_.left + width + p1_, r_.bottom};
  }

  void PaintTriangle(int width) {
    r_.left += width / 2 - p2_;
    const int left = r_.left, right = left + width, middle = left + width / 2;
    const int top = r_.top + p2_, bottom = r_.bottom - 3 * p1_, rise = width / 2;
    using Corners = std::array<TQXPoint, 3>;
    // The triangle points down at a normal start, up at the end, and to the right in any other
    // mode. The order of the corners matters: the dark line goes c, a, b and the shine b, c.
    const auto [a, b, c] = mode_ == qxBandNormal ? Corners{{{left, top}, {right, top}, {middle, top + rise}}}
                           : mode_ == qxBandEnd
                               ? Corners{{{left, bottom}, {middle, bottom - rise}, {right, bottom}}}
                               : Corners{{{left, top + width}, {left, top}, {middle, top + rise}}};
    // Deeper groups get a darker grey: 185 at depth 1, 35 at depth 4, and 0 from depth 5 on, where
    // the sum would be negative. The factor puts the level into red, green and blue alike.
    Shape(std::max(0, 235 - 50 * depth_) * 0x010101, {a, b, c});
    Lines(onScreen_ ? kButtonShadow : kLabelBlack, {c, a, b});
    Lines(onScreen_ ? kTriangleShine : kLabelBlack, {b, c});
  }

  void PaintGroupIcons(int& lead) {
    if (band_.showOnPage != qxmShowAll) {
      QXDrawBandStateIcon(canvas_, band_.showOnPage, {r_.left + lead, r_.top + p1_}, inch_);
      // The icon is 40 pixels wide, which leaves a gap of 4 before the caption.
      lead += 44 * p1_;
    }
    if (band_.options.Has(qxpNewPageAfter) && mode_ != qxBandNormal)
      QXDrawBandFlagIcon(false, canvas_, BandFlagIcon::NewPageAfter, {r_.right - 14 * p1_, r_.top}, inch_);
  }

  void PaintBandIcons(const TQXRect& whole) {
    using enum BandFlagIcon;
    if (!look_.templateMode) Lines(StyleColour(), {{r_.left, r_.bottom - p1_}, {r_.right, r_.bottom - p1_}});
    const bool isData = band_.style == qxmData;
    int x = r_.right + 4 * p1_;
    // Pages matter for a header or footer outside of groups; other bands get this icon only when
    // hidden.
    if (band_.showOnPage == qxmHide || (!isData && depth_ == 0)) {
      QXDrawBandStateIcon(canvas_, band_.showOnPage, {r_.right + 5 * p1_, r_.top - p1_}, inch_);
      // Flags start behind the icon: 5 pixels of gap, 40 of icon and 3 more.
      x = r_.right + 48 * p1_;
    }
    const auto flag = [&](BandFlagIcon icon, int offset) {
      QXDrawBandFlagIcon(band_.style == qxmFooter, canvas_, icon, {x + offset * p1_, r_.top}, inch_);
    };
    // The conditions on data are shown for headers and footers inside a group. Two icons of 13
    // pixels stand side by side.
    if (!isData && depth_ > 0) {
      flag(band_.cond.Has(qxmOutsideData) ? OutsideData : NotOutsideData, 0);
      flag(band_.cond.Has(qxmBetweenData) ? BetweenData : NotBetweenData, 13);
    }
    // With both options set, the icon for the page break after the band is shown.
    if (isData && band_.options.HasAny({qxpNewPageAfter, qxpNewPageBefore}))
      flag(band_.options.Has(qxpNewPageAfter) ? NewPageAfter : NewPageBefore, 14);
    if (par_.Has(paprNewSection)) PaintSectionArrow(std::max(whole.left, r_.left));
  }

  // A corner with an arrow down and a dotted line to the right. The pen goes back to solid, as the
  // later lines rely on it.
  void PaintSectionArrow(int left) {
    const int p8 = Pixels(8), x = left + p8, y = r_.top + MulDiv(p8, 2, 3), tip = y + p8;
    Lines(kLabelBlack, {{x + p8, y}, {x, y}, {x, tip}});
    Lines(kLabelBlack, {{x - p2_, tip - p2_}, {x, tip}, {x + p2_, tip - p2_}});
    canvas_.Pen().SetStyle(PenStyle::Dot);
    Lines(kLabelBlack, {{x + p8, y}, {x + 3 * p8, y}});
    canvas_.Pen().SetStyle(PenStyle::Solid);
  }

  void PaintCaption(const std::u16string& caption, int x) {
    // Shrinks the font to four fifths of the label if a line of text would not fit.
    if (canvas_.TextHeight(u"Ag") > r_.Height() + 2) canvas_.Font().SetHeight(r_.Height() * 4 / 5);
    const TQXSize size = canvas_.TextExtent(caption);
    if (!look_.templateMode && band_.cond.Has(qxmUseIfSelected)) x += PaintSelection(x);
    // If even the smaller font is too high, the caption is left out.
    if (size.cy > r_.Height() + 2 * p1_) return;
    // Bands centre the caption but never start left of x, so a long one cannot run into the
    // selection mark.
    if (!IsGroup()) x = std::max(x, r_.left + (r_.Width() - size.cx) / 2);
    // Only a group takes the highlighted text colour, because only its label is filled with the
    // highlight.
    const Colour own = ByStyle(look_.dataFontColor, look_.headerFontColor, look_.footerFontColor,
                               active_ ? colors_.highLightTextColor : look_.groupFontColor);
    Text({x, r_.top + (r_.Height() - size.cy) / 2}, caption,
         par_.Has(paprIsMergeCommandEnd) ? kButtonShadow : own);
  }

  // Returns the room that it takes.
  int PaintSelection(int left) {
    // A round button with a dot if the band is selected. At 96 units to the inch and p2_ = 2 the
    // circle is 12 wide and the dot 4.
    const int size = inch_ / 8, top = r_.top + (r_.Height() - size) / 2, inset = 2 * p2_;
    UsePen(mode_ == qxBandEnd ? Paper(kLabelWhite) : kButtonShadow);
    canvas_.Brush().SetColour(Paper(kLabelWhite));
    canvas_.Ellipse({left, top, left + size, top + size});
    canvas_.Brush().SetColour(kLabelBlack);
    if (band_.Selected())
      canvas_.Ellipse({left + inset, top + inset, left + size - inset, top + size - inset});
    return size + p2_;
  }

  void PaintBookmark() {
    if (band_.bookmark.empty() || !par_.Document() || !par_.Document()->Has(qxShowBookmarkCodes)) return;
    const std::u16string text = u'[' + band_.bookmark + u']';
    canvas_.Font().SetName(u"Courier New");
    canvas_.Font().SetHeight(-MulDiv(r_.Height(), 3, 5));
    Text({r_.right - 3 * p1_ - canvas_.TextWidth(text), r_.top + p1_}, text, kLabelGreen);
  }

  // The order of the members counts: colors_ is made from engine_, and p1_ and p2_ from inch_, so
  // each source must be declared first.
  TQXRTFEngineEdit* engine_;
  const EngineColors colors_;
  TCanvas& canvas_;
  TParagraph& par_;
  TQXBand& band_;
  const TQXBandProps& look_;
  TQXRect& r_;
  const TQXPaintBandMode mode_;
  const bool onScreen_;
  const int inch_, p1_, p2_;  // an inch, and one and two pixels of the screen, in units of the canvas
  int depth_ = 0;
  int fontHeight_ = 0;
  bool active_ = false;
};

}  // namespace

// Whatever paints without qxpInPaintDesktop is treated as not on screen: darker frames, no
// highlight, and half an inch off both sides of a label.
void QXPaintReportBand(EngineLink* engine, TCanvas& canvas, TParagraph& par, TQXRect& rect,
                       TQXPaintBandMode bandMode, TQXPaintModes paintModes, const TQXBandProps& look) {
  BandLabel(engine, canvas, par, rect, bandMode, paintModes.Has(qxpInPaintDesktop), look).Paint();
}

}  // namespace vexa
