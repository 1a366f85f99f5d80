#include "platform/runtime/numbers.h"
#include "support/hosts.h"

namespace vexa {
namespace {

constexpr std::string_view kLetter =
    R"({\stylesheet{\s1 Quote;}}{\header top}Dear {\field{\*\fldinst MERGEFIELD name}{\fldrslt you}},\par\qc two words\par)"
    R"(\trowd\cellx900\cellx1800\intbl a\cell b\cell\row\trowd\cellx900\cellx1800\intbl c\cell d\cell\row\pard end\par)";

// The texts of the document with the attributes of their paragraphs and characters.
std::string StateOf(TQXRTFDataCollectionBase& document) {
  std::string state;
  for (const auto& block : document.Blocks()) {
    if (block->Empty()) continue;
    state += PrintBlock(*block) + '\n';
    for (const TParagraph* par = block->_FirstPar(); par; par = par->Next()) {
      state += IntToStr(par->Style()) + (par->Has(paprNewPage) ? " page " : " ") + par->AGetQXSS();
      for (const uint32_t word : par->CharAttr()) state += ' ' + IntToStr(CharAttrIndex(word));
      state += '\n';
    }
  }
  return state;
}

TEST(HostUndo, TakesBackWhatOneCallHasChanged) {
  using Call = std::function<void(TestHost&)>;
  int64_t made = 0;
  WordBool done = 0;
  const std::pair<const char*, Call> calls[] = {
      {"type", [](auto& host) { host.Cursor().InputText(Wide("typed\rtext")); }},
      {"replace", [](auto& host) { host.Cursor().ReplaceText(Wide("o"), Wide("0"), 1, 0, 0, 1); }},
      {"link", [&](auto& host) { host.Cursor().InputHyperlink(Wide("a.org"), Wide("text"), 0, &made); }},
      {"bookmark", [&](auto& host) { host.Cursor().InputBookmark(Wide("m"), Wide("text"), 0, &made); }},
      {"text box", [&](auto& host) { host.Cursor().InputTextbox(900, Wide("in a box"), &made); }},
      {"tab stop", [](auto& host) { host.Cursor().InputTabstop(0, 900, 0, 0); }},
      {"page break", [](auto& host) { host.Cursor().InputPagebreak(); }},
      {"header", [](auto& host) { host.Cursor().InputHeader(0, Wide(""), Wide("other")); }},
      {"footer", [](auto& host) { host.Cursor().InputFooter(0, Wide(""), Wide("new")); }},
      {"paragraph",
       [](auto& host) { host.Cursor().InputParagraph(IQXTextCursor::kParAtEnd, Wide("Quote")); }},
      {"paragraph's text", [](auto& host) { host.Par().SetText(Wide("new"), 0); }},
      {"its look", [](auto& host) { host.Par().Set_Alignment(2), host.Par().Set_IndentLeft(99); }},
      {"its style", [](auto& host) { host.Par().Set_StyleName(Wide("Quote")); }},
      {"a copy", [](auto& host) { host.Par().Duplicate(); }},
      {"a deleted one", [](auto& host) { host.Par().DeleteParagraph(); }},
      {"one more", [&](auto& host) { host.Par().AppendNext(&made); }},
      {"row",
       [&](auto& host) {
         host.Cursor().MoveToTable(Wide(""), &done), host.Cursor().AppendRow(Wide(""), 0, &done);
       }},
      {"deleted row",
       [&](auto& host) {
         host.Cursor().MoveToTable(Wide(""), &done);
         host.Par().SetPtr(IQXParInterface::kItsRow, &done);
         host.Par().DeleteParagraph();
       }},
      {"column width",
       [&](auto& host) {
         host.Cursor().MoveToTable(Wide(""), &done), host.Cursor().SetColWidth(0, 700, 0, &done);
       }},
      {"table", [&](auto& host) { host.Cursor().MoveToTable(Wide(""), &done), host.Cursor().TableDelete(); }},
      {"field",
       [&](auto& host) {
         host.Cursor().MoveToField(Wide("name"), 0, 0, &done), host.Object().Set_EmbeddedText(Wide("them"));
       }},
  };
  for (const auto& [name, call] : calls) {
    SCOPED_TRACE(name);
    TestHost host(kLetter);
    TQXDllRichText& editor = host.Editor();
    editor.SetEditOptions(editor.EditOptions() | TQXEditOptions{qxActivateUndo, qxActivateRedo});
    const std::string before = StateOf(*editor.RTFData());
    call(host);
    const std::string after = StateOf(*editor.RTFData());
    EXPECT_NE(after, before);
    EXPECT_TRUE(Ask(host.Cursor(), &IQXTextCursor::Undo));
    EXPECT_EQ(StateOf(*editor.RTFData()), before);
    EXPECT_FALSE(editor.CanUndo());
    EXPECT_TRUE(Ask(host.Cursor(), &IQXTextCursor::Redo));
    EXPECT_EQ(StateOf(*editor.RTFData()), after);
    EXPECT_EQ(CheckDocument(*editor.RTFData(), true), "");
  }
}

}  // namespace
}  // namespace vexa
