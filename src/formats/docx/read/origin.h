// Who wrote a package, and what that program means by it.
#pragma once

namespace vexa::docx {

class Origin {
 public:
  explicit Origin(bool isOurs) : isOurs_(isOurs) {}

  // Widow control, letter spacing, page borders and the line between columns have no effect from other
  // programs. Our own documents come back whole.
  bool RestoresAllProperties() const { return isOurs_; }
  // Half points. Smaller ones set words straight beside a picture or sign, and would make their line taller.
  int LeastRaise() const { return isOurs_ ? 0 : 2; }
  // Tables, rows and cells have the widths and borders that they had in the document. Elsewhere the widths
  // are wishes, which the grid and the other cells settle, and a table's borders are meant for its cells.
  bool StatesTablesAsTheyAre() const { return isOurs_; }
  // An empty paragraph behind a last table is there because the format asks for one.
  bool EndsTablesWithParagraph() const { return isOurs_; }
  // Headers for first and even pages hold without the switches, which our older files lack.
  bool ShowsAllHeaders() const { return isOurs_; }
  // The empty paragraph of a header or footer takes its room all the same. Ours say so by themselves.
  bool LeavesRoomForEmptyHeaders() const { return !isOurs_; }
  // <w:caps w:val="false"/> means lower case; elsewhere it only switches capitals off.
  bool HasLowerCase() const { return isOurs_; }
  // The id of a style is its name, letter for letter.
  bool NamesStylesById() const { return isOurs_; }
  // One that speaks of no font or size means Times New Roman and 10 points. We always name them.
  bool LeavesOutUsualFont() const { return !isOurs_; }
  // A paragraph whose end is hidden takes no room when nothing else of it shows. Ours say so by themselves.
  bool HidesParagraphsByTheirEnd() const { return !isOurs_; }
  // A break at the start of a paragraph is its own, even when nothing follows. Elsewhere the end of a
  // paragraph stays on the page that its break has ended.
  bool BreaksBeforeEmptyParagraphs() const { return isOurs_; }
  // A bookmark behind \l keeps its "#" also where the link has no address.
  bool KeepsSignOfBookmarks() const { return isOurs_; }
  // Links are coloured and underlined only where their text says so.
  bool StatesLookOfLinks() const { return !isOurs_; }
  // A line break at a paragraph's end ends the last line. Elsewhere it begins one, which stays empty.
  bool EndsLineWithLastBreak() const { return isOurs_; }
  // The lines above and below paragraphs that follow each other with the same ones stand around all of them.
  bool DrawsLinesOnce() const { return !isOurs_; }
  // Of the spaces after one paragraph and before the next, the larger counts, unless the file says otherwise.
  bool TakesLargerSpace() const { return !isOurs_; }
  // The text boxes of our older files all name the same distance to their text.
  bool HasMeaninglessInsets() const { return isOurs_; }
  // A locked field shows what it showed last. Ours are locked so that other programs leave them alone.
  bool LocksFieldsForGood() const { return !isOurs_; }

 private:
  bool isOurs_;
};

}  // namespace vexa::docx
