// Numbers that the reader and the writer of RTF must understand alike.
#pragma once

#include <string_view>

#include "wordproc/core/textobjects/text_object_types.h"

namespace vexa::rtf {

// ---- In the file

constexpr int kWesternCodePage = 1252;
// Stands at the end of the program's name. Our files without the last digit have \clpadl and \clpadt as their
// names say, all others exchange them. Nor do they tell how far the text of a box stands from its edges.
constexpr std::string_view kFormatMark = "-TLV#c2";
constexpr int kSingleLine = 240;      // in \sl, as a multiple
constexpr int kNoNumberFormat = 255;  // in \levelnfc
constexpr int kHiddenWithinCell = 2;  // in \qxparhide: the cell's first paragraph, and not the cell

// Of the widths of rows and cells, and of paddings. Fiftieths are those of a percent.
enum WidthUnit { kUnitAutomatic = 1, kUnitFiftieths, kUnitTwips };

// In \proptype.
enum PropertyType { kNumberProperty = 3, kBooleanProperty = 11, kTextProperty = 30, kDateProperty = 64 };

// In the order of their bits in \qxmodeparam.
constexpr TQXTextObjMode kModeParameterBits[] = {
    qxobjObjectUnderText, qxobjPositionAtRight, qxobjPositionAtCenter,  qxobjPositionInMargin,
    qxobjLockedPos,       qxobjSizingDisabled,  qxobjSizingAspectRatio, qxobjReadSourceFromEmbeddedText,
    qxobjMakesWay};

// ---- In the document

constexpr int kSizePerHalfPoint = 50;  // attr::CharFontSize counts hundredths of a point
constexpr int kLoweredLevel = 0x8000;  // added to attr::CharLevel

}  // namespace vexa::rtf
