// The word processor's own format, "QUORILE" or "VMQ": tags that hold all that a document is made of.
//
//   <!Quorile_Format V=800/>
//   <GlobalPageFormat qxcss="..."/><StandardFont qxcss="..."/><SectionPageFormat id=1 qxcss="..." frame=7/>
//   <variables><variable name="Title" data="ansi" text="..."/></variables>
//   <numberstyles><nstyle id=1 qxsty=[[...]]/></numberstyles>          in files, or with "-usenumstyles,"
//   <stylesheet><pstyle name="Normal" nr=1 qxsty=[[...]]/></stylesheet>
//   <element kind="Body" Range="OnAllPages">                           one for each block, the body first
//   <div base=1 qxsty=[[Alignment:1;]]>                                its text, then its children
//   <unfilled qxsty=[[...]] looks="9,1;2,0;"/>                         the paragraph before its fields were
//                                                                      filled: runs of a length and a look
//   <cs nr=1 qxsty=[[CharFontSize:1200;]]/><c nr=1/>text &amp; more    a look is defined where first used
//   <begin Tag=1 qxsty=[[...]] ch=2/>link<end Tag=1 ch=3/>             a pair of text objects
//   <txtobj qxsty=[[...]] ch=1 data="qxvcl-binary" type="TQXOImage"><!--Base64--></txtobj>
//   <foot><div>a footnote</div></foot></div>
//   </element>
//
// Line ends in the file mean nothing. Numbers count only inside one file.
#pragma once

#include <string_view>

#include "wordproc/core/paragraph/paragraph_types.h"

namespace vexa {

namespace native {

constexpr std::string_view kSignature = "<!Quorile_Format";

// In the order of TQXParagraphType. Cells are "td" and "th".
constexpr std::u16string_view kParagraphTags[] = {
    u"div",    u"p",     u"li",     u"code", u"tag",    u"com", u"table",  u"tr",     u"alevel",  u"blevel",
    u"clevel", u"group", u"header", u"data", u"footer", u"ol",  u"parbox", u"trgrop", u"template"};

// In the order of TQXPagePropertyKind. Footnotes stand in the text, and are no elements.
constexpr std::u16string_view kKindNames[] = {u"Body",       u"Header",  u"Footer",       u"Unused",
                                              u"LoadedBody", u"Deleted", u"OwnerSelected"};

// The bit of a flag in the attribute "mode" is its place in this list.
constexpr TParOneProp kModeFlags[] = {
    paprIsPositioned,        paprColMerge,   paprRowMerge,      paprIsHeader,  paprIsFooter,
    paprReadFromHTML,        paprNewPage,    paprPagenrRestart, paprInActive,  paprIsCollapsed,
    paprRightToLeft,         paprNewColumn,  paprHidden,        paprGridTable, paprGridDataRow,
    paprGridDataRowNeedData, paprIsCellLabel};
constexpr int kHiddenLine = std::size(kModeFlags);  // the bit of lines that a merge has hidden

// What the data inside a tag is: the save form of an embedded object, or the text of an in-place editor.
constexpr std::u16string_view kObjectData = u"qxvcl-binary", kEditorData = u"qxinplace-binary";

}  // namespace native

void StartNativeFormat();

}  // namespace vexa
