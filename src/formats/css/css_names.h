// The properties of CSS that have a number. Tab stops and the rotation of a page are our own.
#pragma once

#include <cstdint>
#include <string_view>

namespace vexa {

// clang-format off
enum TQXCSSName : uint8_t {
  // The number of a property is also its index in QXCSSPropertyNames below, so both lists must
  // keep the same order: qxcss_font is 2, and u"font" has index 2 there. Zero stands for a name
  // that the table does not hold; the declaration then keeps that name itself.
  qxcss_custom_defined, qxcss_direction, qxcss_font, qxcss_font_family, qxcss_font_size, qxcss_font_style,
  qxcss_font_variant, qxcss_font_weight, qxcss_ime_mode, qxcss_layout_grid, qxcss_layout_grid_char,
  qxcss_layout_grid_line, qxcss_layout_grid_mode, qxcss_layout_grid_type, qxcss_letter_spacing,
  qxcss_line_break, qxcss_line_height, qxcss_min_height, qxcss_ruby_align, qxcss_ruby_overhang,
  qxcss_ruby_position, qxcss_text_align, qxcss_text_autospace, qxcss_text_decoration, qxcss_text_indent,
  qxcss_text_justify, qxcss_text_kashida_space, qxcss_text_overflow, qxcss_text_transform,
  qxcss_text_underline_position, qxcss_unicode_bidi, qxcss_vertical_align, qxcss_white_space,
  qxcss_word_break, qxcss_word_spacing, qxcss_word_wrap, qxcss_writing_mode, qxcss_background,
  qxcss_background_attachment, qxcss_background_color, qxcss_background_image, qxcss_background_position,
  qxcss_background_position_x, qxcss_background_position_y, qxcss_background_repeat, qxcss_color,
  // From here to qxcss_border_width the numbers form one block.
  // TQXCSSParserStyleElement::MakeAbsolute tests for that range before it turns "thin", "medium"
  // and "thick" into pixels. A border property placed outside it would keep these words, and a
  // foreign property placed within it would have them changed.
  qxcss_border, qxcss_border_bottom, qxcss_border_bottom_color, qxcss_border_bottom_style,
  qxcss_border_bottom_width, qxcss_border_collapse, qxcss_border_color, qxcss_border_left,
  qxcss_border_left_color, qxcss_border_left_style, qxcss_border_left_width, qxcss_border_right,
  qxcss_border_right_color, qxcss_border_right_style, qxcss_border_right_width, qxcss_border_style,
  qxcss_border_top, qxcss_border_top_color, qxcss_border_top_style, qxcss_border_top_width,
  qxcss_border_width, qxcss_clear, qxcss_float, qxcss_layout_flow, qxcss_margin, qxcss_margin_bottom,
  qxcss_margin_left, qxcss_margin_right, qxcss_margin_top, qxcss_padding, qxcss_padding_bottom,
  qxcss_padding_left, qxcss_padding_right, qxcss_padding_top, qxcss_scrollbar_3dlight_color,
  qxcss_scrollbar_arrow_color, qxcss_scrollbar_base_color, qxcss_scrollbar_darkshadow_color,
  qxcss_scrollbar_face_color, qxcss_scrollbar_highlight_color, qxcss_scrollbar_shadow_color,
  qxcss_table_layout, qxcss_zoom, qxcss_list_style, qxcss_list_style_image, qxcss_list_style_position,
  qxcss_list_style_type, qxcss_clip, qxcss_height, qxcss_left, qxcss_overflow, qxcss_overflow_x,
  qxcss_overflow_y, qxcss_position, qxcss_right, qxcss_top, qxcss_visibility, qxcss_width, qxcss_z_index,
  qxcss_pageBreakAfter, qxcss_pageBreakBefore, qxcss_tabstop, qxcss_tabstop_left, qxcss_tabstop_right,
  // From here on the names in the table are not all spelled like the identifiers: qxcss_style_next
  // is "mso-style-next", and qxcss_least_line is "-qx-least-line".
  qxcss_tabstop_center, qxcss_tabstop_decimal, qxcss_pageRotate, qxcss_style_next, qxcss_style_parent,
  // The static_assert below counts up to qxcss_font_kerning, so that has to stay the last one, or
  // the assertion must name its successor. A number added behind it without a text would still
  // compile, and Name() would then read past the end of the table.
  qxcss_least_line, qxcss_text_decoration_of_words, qxcss_tabs, qxcss_font_kerning,
};

// The first text only fills the place of qxcss_custom_defined; PropertyOfName starts its map at
// index 1, so this text is never found as a property. The others must be in lower case, because a
// name is folded before it is looked up. The assertion compares the lengths only: two texts in the
// wrong order would compile and give each property the meaning of the other.
inline constexpr std::u16string_view QXCSSPropertyNames[] = {
  u"XXnameXX", u"direction", u"font", u"font-family", u"font-size", u"font-style", u"font-variant",
  u"font-weight", u"ime-mode", u"layout-grid", u"layout-grid-char", u"layout-grid-line",
  u"layout-grid-mode", u"layout-grid-type", u"letter-spacing", u"line-break", u"line-height", u"min-height",
  u"ruby-align", u"ruby-overhang", u"ruby-position", u"text-align", u"text-autospace", u"text-decoration",
  u"text-indent", u"text-justify", u"text-kashida-space", u"text-overflow", u"text-transform",
  u"text-underline-position", u"unicode-bidi", u"vertical-align", u"white-space", u"word-break",
  u"word-spacing", u"word-wrap", u"writing-mode", u"background", u"background-attachment",
  u"background-color", u"background-image", u"background-position", u"background-position-x",
  u"background-position-y", u"background-repeat", u"color", u"border", u"border-bottom",
  u"border-bottom-color", u"border-bottom-style", u"border-bottom-width", u"border-collapse",
  u"border-color", u"border-left", u"border-left-color", u"border-left-style", u"border-left-width",
  u"border-right", u"border-right-color", u"border-right-style", u"border-right-width", u"border-style",
  u"border-top", u"border-top-color", u"border-top-style", u"border-top-width", u"border-width", u"clear",
  u"float", u"layout-flow", u"margin", u"margin-bottom", u"margin-left", u"margin-right", u"margin-top",
  u"padding", u"padding-bottom", u"padding-left", u"padding-right", u"padding-top",
  u"scrollbar-3dlight-color", u"scrollbar-arrow-color", u"scrollbar-base-color",
  u"scrollbar-darkshadow-color", u"scrollbar-face-color", u"scrollbar-highlight-color",
  u"scrollbar-shadow-color", u"table-layout", u"zoom", u"list-style", u"list-style-image",
  u"list-style-position", u"list-style-type", u"clip", u"height", u"left", u"overflow", u"overflow-x",
  u"overflow-y", u"position", u"right", u"top", u"visibility", u"width", u"z-index", u"page-break-after",
  u"page-break-before", u"tabstop", u"tabstop-left", u"tabstop-right", u"tabstop-center",
  u"tabstop-decimal", u"page-rotate", u"mso-style-next", u"mso-style-parent", u"-qx-least-line", u"-qx-text-decoration",
  u"-qx-tabs", u"font-kerning",
};
// clang-format on
static_assert(std::size(QXCSSPropertyNames) == qxcss_font_kerning + 1);

}  // namespace vexa
