#include "wordproc/core/basics/texts.h"

#include <array>
#include <map>
#include <mutex>
#include <span>

#include "platform/text/unicode.h"
#include "wordproc/core/basics/defaults.h"

namespace vexa {
namespace {

struct Text {
  std::string_view identifier;
  std::u16string_view text;
};

constexpr std::array<Text, kQXTextCount> kTexts = {{
    {"meDefaultUnit_INCH_or_CM", u"INCH"},
    {"meUnitInch", u"Inch"},
    {"meUnitCm", u"cm"},
    {"meDecimalSeperator", u""},
    {"meDefaultCharSet", u"0"},
    {"meFilterRTF", u"RTF files (*.rtf)|*.RTF"},
    {"meFilterHTML", u"HTML files (*.htm,*.html,*.mht)|*.HTM;*.HTML;*.MHT"},
    {"meFilterTXT", u"Text files (*.txt)|*.TXT"},
    {"meFilterXML", u"XML files (*.xml)|*.XML"},
    {"meFilterCSS", u"Stylesheets files (*.sty,*.css,*.qxcss)|*.STY;*.CSS;*.qxcss; "},
    {"meFilterCustom", u"Custom Format (*.xyz)|*.xyz"},
    {"meFilterALL", u"All files (*.*)|*.*"},
    {"meFilter",
     u"RTF files (*.rtf)|*.RTF|HTML files (*.htm,*.html)|*.HTM;*.HTML|Text files (*.txt)|*.TXT|Native Files "
     u"(*.VMQ)|*.VMQ|All files (*.*)|*.*"},
    {"meFilterMime",
     u"RTF files (*.rtf)|*.RTF|HTML files (*.htm,*.html)|*.HTM;*.HTML|Webarchives "
     u"(*.mht,*.msg)|*.MHT;*.MSG|Text files (*.txt)|*.TXT|Native Files (*.VMQ)|*.VMQ|All files (*.*)|*.*"},
    {"meUserCancel", u"Do you want to abort operation?"},
    {"meReady", u"Ready"},
    {"meReading", u"reading ..."},
    {"meWriting", u"writing ..."},
    {"meFormatA", u"formatting ..."},
    {"meFormatB", u"formatting ..."},
    {"meClearMemory", u"initialize memory"},
    {"meNoSelection", u"no text selected"},
    {"meRichText", u"RICH"},
    {"mePlainText", u"PLAIN"},
    {"meSysError", u"Internal Error"},
    {"meClearTabs", u"Delete all tab stops?"},
    {"meObjGraphicFilter", u"Graphic Files (*.BMP,*.EMF,*.WMF,*.JPG)|*.BMP;*.WMF;*.EMF;*.JPG;*.JPEG"},
    {"meObjGraphicFilterExt",
     u"Graphic Files (*.BMP,*.EMF,*.WMF,*.JPG,*.GIF,*.PNG)|*.BMP;*.WMF;*.EMF;*.JPG;*.JPEG;*.GIF;*.PNG"},
    {"meObjTextFilter", u"Textfiles (*.TXT)|*.TXT"},
    {"meObjNotSupported", u"Cannot use other objects than of type \"TQXObject\"."},
    {"meObjGraphicNotLinked", u"Graphic support was not linked. Please include unit \"QXEmOBJ\" to project."},
    {"meObjDelete", u"Delete the object"},
    {"meObjInsert", u"Insert new object"},
    {"meSaveChangedText", u"Save changed text?"},
    {"meClearChangedText", u"Discard changes?"},
    {"meCannotRenameFile", u"Cannot rename file %s!"},
    {"meErrorWriteToFile", u"Cannot write to file %s!"},
    {"meErrorReadingFile", u"Error occured when reading file %s!"},
    {"meRecursiveToolbarUsage", u"Property \"NextToolBar\" was used recursively"},
    {"meWrongScreenmode", u"Wrong \"ScreenResMode\" in object!"},
    {"meTextNotFound", u"Text not found"},
    {"meUndefinedInsertpoint", u"Insertpoint not defined. Provide tag or fieldname."},
    {"meNotSupportedProperty", u"This property is not yet supported!"},
    {"meUseOnlyBitmaps", u"Please use only bitmaps"},
    {"meWrongUsageOfFastAppend", u"cannot append text to \"<self>\""},
    {"mePaletteCompletelyUsed", u"All colors in palette in use"},
    {"meWriterClassNotFound", u"Text-Writer class not found"},
    {"meReaderClassNotFound", u"Text-Reader class not found"},
    {"meWrongArgumentError", u"Wrong Arguments!"},
    {"meIOClassError", u"Incorrect IO Class :"},
    {"meNotSupportedError", u"Mode not supported"},
    {"meutNone", u""},
    {"meutAny", u"Changes"},
    {"meutInput", u"Input"},
    {"meutDeleteText", u"Delete"},
    {"meutChangeAttributes", u"Attribute Modification"},
    {"meutChangeIndent", u"Indent Modification"},
    {"meutChangeSpacing", u"Spacing Modification"},
    {"meutChangeAlignment", u"Alignment Modification"},
    {"meutChangeTabs", u"Tabs Modification"},
    {"meutChangeBorder", u"Border Modification"},
    {"meutDeleteSelection", u"Deletion"},
    {"meutDragAndDrop", u"Drag and Drop"},
    {"meutPaste", u"Paste"},
    {"meutChangeTable", u"Change Table"},
    {"meutChangeGraphic", u"Change Graphic"},
    {"meutChangeCode", u"Change Code"},
    {"meutUpdateStyle", u"Update Style"},
    {"meutChangeTemplate", u"Change Template"},
    {"meutInsertBookmark", u"Insert Bookmark"},
    {"meutInsertHyperlink", u"Insert Hyperlink"},
    {"meutInsertField", u"Insert Field"},
    {"meDiaAlLeft", u"Left"},
    {"meDiaAlCenter", u"Center"},
    {"meDiaAlRight", u"Right"},
    {"meDiaAlJustified", u"Justified"},
    {"meDiaYes", u"Yes"},
    {"meDiaNo", u"No"},
    {"meTkLeft", u"Left"},
    {"meTkCenter", u"Center"},
    {"meTkRight", u"Right"},
    {"meTkDecimal", u"Decimal"},
    {"meSpacingMultiple", u"multiple"},
    {"meSpacingAtLeast", u"at least"},
    {"meSpacingExact", u"exactly"},
    {"mePaperCustom", u"Custom Size"},
    {"meWrongFormat", u"File has wrong format!"},
    {"meReportTemplateErr", u"Error in Report Template!"},
    {"meUnicodeModeNotActivated", u"Unicode mode was not activated"},
    {"meUndefinedValue", u"<default>"},
    {"meUndefinedStyle", u"<default>"},
    {"meTransparent", u"Transparent"},
    {"meNeutralColor", u"None"},
    {"meCreateNewStyle", u"<New Style...>"},
    {"meNewStyleName", u"<New Style>"},
    {"meEditCurrStyle", u"<Edit Style...>"},
    {"meTextFoundAndReplaced", u"Found and replaced text %d times!"},
    {"qxCannotInsObject", u"Cannot insert object in Object"},
    {"qxInsertTextField", u"Insert Text Field"},
    {"qxInsertTextField_Name", u"Name"},
    {"qxInsertMailmergeField", u"Insert Mailmerge Field"},
    {"qxInsertMailmergeField_Name", u"Fieldname"},
    {"qxInsertBookmark", u"Insert Bookmark"},
    {"qxInsertBookmark_Name", u"Name"},
    {"qxInsertEditField", u"Insert Form Field"},
    {"qxInsertEditField_Name", u"Fieldname"},
    {"qxInsertHyperlink", u"Insert Hyperlink"},
    {"qxInsertHyperlink_Name", u"Hyperlink Name"},
    {"qxInsertHyperlink_URL", u"URL"},
    {"qxZoomNormal", u"Normal View"},
    {"qxZoom100", u"100%"},
    {"qxZoomPageWidth", u"Page Width"},
    {"qxZoomPageHeight", u"Page Height"},
    {"qxZoomTwoPages", u"Two Pages"},
    {"qxThumbnails", u"Thumbnails"},
}};

constexpr std::array<Text, qxIsOwnerSelected + 1> kKinds = {{
    {"qxIsBody", u"Body"},
    {"qxIsHeader", u"Header"},
    {"qxIsFooter", u"Footer"},
    {"qxIsFootnote", u"Unused"},
    {"qxIsLoadedBody", u"LoadedBody"},
    {"qxIsDeleted", u"Deleted"},
    {"qxIsOwnerSelected", u"OwnerSelected"},
}};

constexpr std::array<Text, qxraTemporary + 1> kRanges = {{
    {"qxraOnAllPages", u"All pages"},
    {"qxraOnOddPages", u"Odd pages"},
    {"qxraOnEvenPages", u"Even pages"},
    {"qxraOnFirstPage", u"First page only"},
    {"qxraOnLastPage", u"Last page only"},
    {"qxraNotOnFirstAndLastPages", u"Not on first or last pages"},
    {"qxraNotOnLastPage", u"Not on last page"},
    {"qxraNamed", u"Named"},
    {"qxraIgnored", u"Disabled"},
    {"qxraNotOnFirstPage", u"Not on first page"},
    {"qxraOnGivenPageNr", u""},
    {"qxraTemporary", u""},
}};

constexpr std::array<std::string_view, qxIsTableTemplateList + 1> kParagraphTags = {
    "div",    "p",     "li",     "code", "tag",    "com", "table",  "tr",     "alevel",  "blevel",
    "clevel", "group", "header", "data", "footer", "ol",  "parbox", "trgrop", "template"};

// What was put in place of the built-in texts.
class Replacements {
 public:
  std::u16string Find(const Text& text) {
    std::lock_guard lock(lock_);
    const auto found = texts_.find(&text);
    return found == texts_.end() ? std::u16string(text.text) : found->second;
  }
  void Put(const Text& text, std::u16string_view replacement) {
    std::lock_guard lock(lock_);
    texts_[&text] = replacement;
  }

 private:
  std::mutex lock_;
  std::map<const Text*, std::u16string> texts_;
};

Replacements& Replaced() {
  static Replacements& replacements = *new Replacements;
  return replacements;
}

}  // namespace

std::u16string QXLoadStr(TQXVCLString index) {
  if (index != meFilter) return Replaced().Find(kTexts.at(index));
  std::u16string filter = Replaced().Find(kTexts[QXMimeAvailable ? meFilterMime : meFilter]);
  if (QXDocxAvailable) filter = Replaced().Find(kTexts[meFilterCustom]) + u"|" + filter;
  return filter;
}

std::u16string QXPagePropertyKindName(TQXPagePropertyKind kind) {
  return Replaced().Find(kKinds.at(kind));
}

std::u16string QXPagePropertyRangeName(TQXPagePropertyRange range) {
  return Replaced().Find(kRanges.at(range));
}

void SetQXText(TQXVCLString index, std::u16string_view text) {
  Replaced().Put(kTexts.at(index), text);
}

void QXLocalizeTexts(const QXTextLookup& lookup) {
  auto localize = [&](std::string prefix, std::span<const Text> texts) {
    for (const Text& text : texts)
      if (auto found = lookup(prefix + std::string(text.identifier))) Replaced().Put(text, *found);
  };
  localize("QXString/", kTexts);
  localize("QXString/HFK/", kKinds);
  localize("QXString/HFR/", kRanges);

  const std::u16string unit = QXLoadStr(meDefaultUnit_INCH_or_CM);
  if (SameText(unit, u"INCH")) QXDefaultUnit = QXUnit::Inch;
  if (SameText(unit, u"CM")) QXDefaultUnit = QXUnit::Centimetre;
}

std::string_view QXParagraphTag(TQXParagraphType type) {
  return kParagraphTags.at(type);
}

}  // namespace vexa
