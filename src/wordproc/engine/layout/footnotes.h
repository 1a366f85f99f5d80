// Footnotes go to the bottom of the page that their mark is on. A short one takes its line along when it does
// not fit; a long one goes on at the bottom of the following pages. They share no room with images.
#pragma once

#include <vector>

#include "wordproc/core/pages/footnote_space.h"
#include "wordproc/engine/layout/format_run.h"

namespace vexa::layout {

// Besides the room that the page keeps for their rule.
inline int GapAboveFootnotes(const Settings& settings) {
  return PlaceOfFootnoteRule(settings.document, settings.yResolution).text -
         FootnoteRuleRoom(settings.yResolution);
}

TQXRTFDataBlock* TextOfFootnote(TQXRTFDataCollectionBase& document, const TQXTextObj& mark);  // or null
// Counts the marks of a paragraph, before they are measured.
void NumberFootnotes(FormatRun& run, TParagraph& par);
// Measures the marks of a table with the numbers that they will get, since columns may be as wide as their
// text.
void ForeseeFootnoteNumbers(FormatRun& run, TParagraph& table);

// For the marks among the characters of a line that would end at lineBottom. Returns false, and changes
// nothing, when the line must move on.
bool PlaceFootnotes(FormatRun& run, TParagraph& par, int start, int end, const Position& at, const Area& area,
                    int lineBottom);

// On a page that has just been opened.
void PlaceWaitingFootnotes(TQXVirtPage& page, std::vector<WaitingFootnote>& waiting);

// ---- footnotes_beside_images.cpp

// Moves the footnotes of a page beside the images that text goes round, or above them.
void KeepFootnotesOffImages(TQXVirtPage& page);
// The highest footnote as wide as the text that they leave room for on a page without others.
int RoomOffImages(const TQXVirtPage& page);
// Also the footnotes that remain stand as they did.
void TakeBackPage(TQXVirtPage& page, const PageMark& mark);

}  // namespace vexa::layout
