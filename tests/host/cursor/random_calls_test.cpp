#include <filesystem>

#include "host/link/host_streams.h"
#include "platform/files/random.h"
#include "platform/images/formats.h"
#include "support/hosts.h"
#include "support/text_methods.h"

namespace vexa {
namespace {

constexpr std::string_view kBusyText =
    R"(a {\b two words}{\field{\*\fldinst MERGEFIELD a}{\fldrslt x}}\par{\*\bkmkstart a}b{\*\bkmkend a}{\footnote a}\par)"
    R"(\trowd\cellx900\cellx1800\intbl a\cell 2\cell\row\trowd\cellx900\cellx1800\intbl c\cell 1\cell\row\pard a\par)";

// The formatter and the writers rely on tables of rows, and rows of cells.
std::string CheckTables(const TQXRTFDataCollectionBase& document) {
  for (const auto& block : document.Blocks())
    for (const TParagraph* par = block->_FirstPar(); par; par = par->Next()) {
      const TParagraph* parent = par->ParentPar();
      const bool inTable = parent && parent->ParagraphType() == qxIsTable;
      const bool inRow = parent && parent->ParagraphType() == qxIsTableRow;
      if (par->IsTable() && par->CharCount() > 0) return "a table or a row has text, which nobody sees";
      if (par->ParagraphType() == qxIsTableRow && !inTable) return "a row has no table";
      if (inTable && par->ParagraphType() != qxIsTableRow) return "a table holds something else than rows";
      if (inRow && !par->Has(paprIsTable)) return "a row holds something else than cells";
    }
  return {};
}

// A host whose handlers of walks call anything, and like to delete what they were given.
class WildHost : public EventHandler {
 public:
  WildHost(unsigned seed, const std::filesystem::path& folder)
      : host(seed % 3 ? kBusyText : ""), calls(seed) {
    TextInterfaces& objects = host.Objects();
    host.events = this;
    if (seed % 2) host.Editor().SetEditOptions(host.Editor().EditOptions() | TQXEditOptions{qxActivateUndo});

    const std::vector<uint8_t> bitmap = WriteBmp(TBitmap(4, 4));
    image->MemoryStream().Write(bitmap.data(), std::ssize(bitmap));
    calls.texts.push_back((folder / "image.bmp").u16string());
    image->MemoryStream().SaveToFile(calls.texts.back());
    calls.scratchFile = (folder / "saved").u16string();
    calls.objects = {nullptr, image.Get(), this};

    // Twice, so that the text grows faster than it is cleared.
    for (int i = 0; i < 2; ++i) AddCursorMethods(calls, [&] { return &objects.textCursor; });
    AddParagraphMethods(calls, [&] { return &AnyPar(); });
    AddTextObjectMethods(calls, [&] {
      return std::array{&objects.currObj, &objects.currObj, &objects.currSelObj, &objects.openObj,
                        &objects.eventObj}[calls.Below(5)];
    });
    AddSpecialTextMethods(calls, [&] { return objects.specialTextAttr.Select(calls.Below(15)); });
    AddAttributeMethods(calls, [&] {
      if (calls.Below(3) == 0) return objects.writingTextAttr.HostInterface();
      if (calls.Below(3) == 0) character = Ask(host.Par(), &IQXParInterface::CharAttr, 0);
      return calls.Below(2) ? character : AnyPar().HostInterface();
    });
    calls.afterCall = [&](auto&) {
      if (depth > 0) return;
      EXPECT_EQ(CheckDocument(*host.Editor().RTFData()), "");
      EXPECT_EQ(CheckTables(*host.Editor().RTFData()), "") << PrintDocument(*host.Editor().RTFData());
    };
  }

  TQXParStyleInterface& AnyPar() {
    TextInterfaces& objects = host.Objects();
    const size_t choice = calls.Below(8);
    if (choice == 0) return objects.currStyle;
    if (choice < 3 && depth == 0 && !objects.eventPar.ProcessChars())
      objects.eventPar.BindTo(objects.currPar.Dest());
    return choice < 3 ? objects.eventPar : objects.currPar;
  }

  void OnEnumParOrStyle(bool, int32_t, int32_t, IQXParInterface* par, IQXAttrInterface*, int32_t,
                        WordBool& abort) override {
    if (calls.Below(2)) par->DeleteParagraph();
    CallBack(abort);
  }
  void OnEnumTextObj(int32_t, std::u16string_view, std::u16string_view, IQXTextObj* object, int32_t,
                     WordBool& abort) override {
    if (calls.Below(2)) object->DeleteObj();
    CallBack(abort);
  }
  void OnCreateNewCell(int32_t, int32_t, IQXParInterface* cell, IQXAttrInterface*, int32_t,
                       WordBool& abort) override {
    if (calls.Below(20) == 0) cell->DeleteParagraph();
    CallBack(abort);
  }
  // These come from the middle of other work, which must not lose what it holds.
  void OnInitializePar(int32_t, IQXParInterface* par) override {
    par->DeleteParEnd();
    par->SwapWithNextPar();
    par->DeleteParagraph();
  }
  void OnMeasurePage(int32_t, int32_t, IQXMeasurePageParam*) override {
    host.Cursor().TableDelete();
    host.Cursor().ClearAllHeaders();
    host.Cursor().Clear();
  }
  void OnTextObjectGetText(int32_t, int32_t, IQXTextObj* object) override {
    object->Clear();
    object->DeleteObj();
  }
  void OnBeforeSaveImage(int32_t, IQXTextWriter*, IQXTextObj* image, WordBool&) override {
    image->DeleteObj();
  }

  void CallBack(WordBool& abort) {
    abort = ToWordBool(calls.Below(4) == 0);
    if (++depth < 3) calls.Run(2);
    --depth;
  }

  TestHost host;
  RandomCalls calls;
  HostReference<TIMemoryStream> image = TIMemoryStream::Create();
  IQXAttrInterface* character = nullptr;
  int depth = 0;
};

TEST(RandomHostCalls, LeaveASoundDocument) {
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / GuidToString(CreateGuid());
  std::filesystem::create_directory(folder);
  const std::filesystem::path before = std::filesystem::current_path();
  std::filesystem::current_path(folder);  // some calls save under names without a folder
  for (const int seed : RandomCalls::Seeds(30)) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    WildHost wild(seed, folder);
    if (seed < 3) wild.calls.RunEach();
    wild.calls.Run(500);
    wild.host.Editor().SaveToString(u"RTF");
    wild.host.Editor().PageCount();
  }
  std::filesystem::current_path(before);
  std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace vexa
