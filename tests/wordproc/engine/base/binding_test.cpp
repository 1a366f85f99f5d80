#include <gtest/gtest.h>

#include "platform/files/stream.h"
#include "platform/graphics/measuring_context.h"
#include "support/engines.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/engine/base/dummy_text.h"
#include "wordproc/engine/base/editor_control.h"
#include "wordproc/engine/base/engine_document.h"
#include "wordproc/engine/base/text_object_classes.h"

namespace vexa {
namespace {

struct NotingEditor : TQXCustomRTFControl {
  TQXRTFDataCollectionBase* GetRTData() override { return document; }
  void DoUpdateState(TQXEditBoxLinkMsg state) override { states.push_back(state); }
  void DelayedReformat(bool) override {}
  TQXRTFDataCollectionBase* document = nullptr;
  std::vector<TQXEditBoxLinkMsg> states;
};

TEST(EngineBinding, MakesItsOwnDocumentWhenAsked) {
  TQXRTFEngineBasis engine;
  EXPECT_TRUE(engine.Empty());
  EXPECT_FALSE(engine.HasData());
  engine.lockRTFData = true;
  EXPECT_THROW(engine.RTFData(), Error);
  engine.lockRTFData = false;

  TQXRTFDataCollectionBase* own = engine.RTFData();
  const auto other = EmptyDocument();
  engine.SetRTFDataOrProps(other.get(), nullptr);
  EXPECT_EQ(engine.RTFData(), own);
  EXPECT_EQ(own->RTFEngines().size(), 1u);
  EXPECT_TRUE(dynamic_cast<TQXRTFDataBlockEd*>(engine.Body()));
  EXPECT_THROW(engine.SetEnvironment(nullptr), Error);

  engine.SetDisplayedText(engine.Body());
  engine.RemoveRTFData();
  EXPECT_FALSE(engine.HasData());
  EXPECT_EQ(engine.DisplayedText(), nullptr);
  EXPECT_EQ(engine.RTFData()->RTFEngines().size(), 1u);
}

TEST(EngineBinding, TheOwnTextOutlivesSharedProperties) {
  class Watcher : public TComponent {
   public:
    TQXRTFEngineBasis engine;
    void ComponentRemoved(TComponent*) override { engine.SetRTFDataOrProps(nullptr, nullptr); }
  } watcher;
  TQXRTFEngineBasis& engine = watcher.engine;
  auto shared = std::make_unique<TQXRTFProps>();
  shared->FreeNotification(&watcher);
  engine.SetRTFDataOrProps(nullptr, shared.get());
  TQXCharAttr font;
  font.Set(attr::CharFont, shared->AddFontName(u"Rare"));
  engine.Body()->FirstPar()->Append(u"text", shared->Attributes().GetIndex(font));

  shared.reset();
  const TParagraph& par = *engine.Body()->FirstPar();
  const TQXRTFProps& props = *engine.RTFData()->RTFProps();
  EXPECT_EQ(par.CharItem(), u"text");
  EXPECT_EQ(props.GetFontName(props.Attributes().GetCharAttr(par.CharAttr(0)).Value(attr::CharFont)),
            u"Rare");
}

TEST(EngineBinding, NoDocumentKeepsAnEngineThatHasLeft) {
  auto first = EmptyDocument(), second = EmptyDocument();
  TQXRTFEngineBasis engine;
  engine.SetRTFDataOrProps(first.get(), nullptr);
  engine.SetDisplayedText(first->Body());
  engine.SetRTFDataOrProps(second.get(), nullptr);
  EXPECT_TRUE(first->RTFEngines().empty());
  EXPECT_EQ(engine.DisplayedText(), nullptr);

  engine.SetRTFDataOrProps(nullptr, nullptr);
  EXPECT_TRUE(second->RTFEngines().empty());
  EXPECT_FALSE(engine.HasData());

  NotingEditor previewed;
  previewed.document = first.get();
  {
    TQXRTFEngineBasis preview;
    preview.rtfDataMemo = &previewed;
    EXPECT_EQ(preview.RTFData(), first.get());
    EXPECT_EQ(first->RTFEngines().size(), 1u);
  }
  EXPECT_TRUE(first->RTFEngines().empty());
}

TEST(EngineBinding, ForgetsADocumentThatDies) {
  auto document = EmptyDocument();
  TQXRTFEngineBasis engine;
  engine.SetRTFDataOrProps(document.get(), nullptr);
  engine.SetDisplayedText(document->Body());
  document.reset();
  EXPECT_FALSE(engine.HasData());
  EXPECT_EQ(engine.DisplayedText(), nullptr);
}

TEST(EngineBinding, LeavesAFootnoteBehindItsMark) {
  const auto document = DocumentWithText(u"ab");
  TQXRTFEngineBasis engine;
  engine.SetRTFDataOrProps(document.get(), nullptr);
  engine.SetDisplayedText(document->Body());
  EXPECT_FALSE(engine.ExitEditor());

  TQXRTFDataBlock* note = document->Append(qxIsFootnote, qxraIgnored, u"note");
  note->layout.parentTxtObject = engine.FirstPar()->InsertNewObject(1, qxobjFootnote, ObjectHalf::Single, 0);
  engine.SetCursorOnText(note);
  EXPECT_TRUE(engine.ExitEditor());
  EXPECT_EQ(engine.Cursor()->Place(), (TextPlace{engine.FirstPar(), 2}));
}

TEST(EngineLoading, HandsOverFormatAndData) {
  // Knows no format, but notes what it is asked.
  struct NotingDocument : TQXRTFDataCollection {
    const TQXReaderClass* GetReaderClass(TStream& source, std::u16string_view name,
                                         std::u16string_view) override {
      format = name;
      bytes.LoadFromStream(source);
      throw Error("no reader");
    }
    std::u16string format;
    TMemoryStream bytes;
  } document;
  document.MakeRTFProps();
  NotingEditor editor;
  TQXRTFEngineBasis engine(&editor);
  engine.SetRTFDataOrProps(&document, nullptr);
  engine.files.textLoadSaveOptions = u"-x,";

  const std::tuple<std::u16string, std::u16string, std::string> cases[] = {
      {u"", u"AUTO-x,", "abcde"},
      {u"RTF-ZAP2,", u"RTF-ZAP2,,-x,", "bd"},
      {u"RTF-zap1", u"RTF-zap1,-x,", "ad"}};
  for (const auto& [given, format, bytes] : cases) {
    TMemoryStream source("abcde");
    EXPECT_THROW(engine.LoadFromStream(source, given), Error);
    EXPECT_EQ(document.format, format);
    EXPECT_EQ(document.bytes.Bytes(), bytes);
  }
  EXPECT_EQ(editor.states.front(), qxBeforeLoad);
}

TEST(EngineDrawRects, AnObjectIsKnownToOneEngine) {
  const auto document = EmptyDocument();
  MeasuringContext context;
  TCanvas canvas(context);
  TQXRTFEngineBasis editor, preview;
  auto object = std::make_unique<TQXObject>(document.get());
  editor.AddDrawRect({{}, &canvas, object.get()});
  preview.AddDrawRect({{}, &canvas, object.get()});
  preview.AddDrawRect({{}, &canvas, object.get()});
  EXPECT_FALSE(editor.RefreshAniImages(&canvas, 0, 0));
  EXPECT_TRUE(preview.RefreshAniImages(&canvas, 0, 0));
  object.reset();
  EXPECT_FALSE(preview.RefreshAniImages(&canvas, 0, 0));
}

TEST(TextObjectClasses, TheFirstThatFitsIsFound) {
  TQXTextObjectClasses classes;
  classes.Add();
  TQXTextObjectClass& named = classes.Add();
  named.objTypeRequired = {qxobjTextObject};
  named.objName = u"page";
  TQXTextObjectClass& asked = classes.Add();
  asked.objTypeRequired = {qxobjTextObject};
  asked.objModesExcluded = {qxobjIsClosing};
  asked.OnObjectClassCheckMatch = [](const TextObjectClassCall& call, bool& match) {
    match = call.textObj.IParam() == 1;
  };

  TQXTextObj object(qxobjTextObject);
  EXPECT_EQ(classes.Find(nullptr, nullptr, object), nullptr);
  object.SetIParam(1);
  EXPECT_EQ(classes.Find(nullptr, nullptr, object), &asked);
  object.Include(qxobjIsClosing);
  EXPECT_EQ(classes.Find(nullptr, nullptr, object), nullptr);
  object.SetName(u"PAGE");
  EXPECT_EQ(classes.Find(nullptr, nullptr, object), &named);
}

TEST(DummyText, HasTheWordsAskedForAndLeavesTheCursor) {
  const auto document = DocumentWithText(u"ab");
  const TextPlace caret = document->Cursor()->Place();
  const TParagraph* first = QXMakeDummyText(*document, std::vector{1, 4}, 0);
  EXPECT_EQ(first->Text(), u"abLorem ipsum ");
  const std::u16string second = first->NextPar()->Text();
  EXPECT_EQ(std::ranges::count(second, u' '), 4);
  EXPECT_TRUE(second.ends_with(u'.'));
  EXPECT_EQ(document->Cursor()->Place(), caret);
  EXPECT_TRUE(document->Cursor()->TextMarkers().empty());
}

TEST(PrintParameter, OffsetsStayWithThePrinter) {
  TQXPrintParameter source, target;
  source.printXOffset = 100;
  source.printTitle = u"letter";
  target.Assign(source);
  EXPECT_EQ(target.printXOffset, 0);
  EXPECT_EQ(target.printTitle, u"letter");
}

}  // namespace
}  // namespace vexa
