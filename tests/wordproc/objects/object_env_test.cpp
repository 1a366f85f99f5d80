/*
 * Drives the object environment of a small two-paragraph document: finding paired marks,
 * replacing, moving and resizing images, inserting fields, and naming exported pictures. The
 * fixture holds an engine with undo switched on, while env and cursor are references into that
 * engine's document, so an insertion lands where the cursor was last set unless a place is passed
 * along. Many results are read back as one string, in which <name/> stands for an object and |
 * parts the paragraphs.
 */
#include "wordproc/core/textobjects/object_env.h"

#include "platform/files/files.h"
#include "platform/text/code_pages.h"
#include "support/engines.h"
#include "support/pdf_readers.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/objects/pictures.h"

namespace vexa::test {
namespace {

class ObjectEnv : public testing::Test {
 protected:
  ObjectEnv() {
    text.engine.SetEditOptions({qxActivateUndo});
    text.engine.SetDisplayedText(&text.Body());
    cursor.SetRTFEngine(&text.engine);
  }
  // The cursor has to be set first, because InsertCopy is given no place of its own. The name i is
  // what Body() later shows as <i/>.
  TQXTextObj* InsertImage(TextPlace at, int width, int height) {
    cursor.SetPlace(at);
    return env.InsertCopy(TPicture::FromBitmap(RedAndBlue()), {width, height, u"i"});
  }
  // The expected strings hold nothing but the text, so anything CheckDocument returns in front of
  // it makes the comparison fail too.
  std::string Body() { return CheckDocument(*text.document) + PrintBody(*text.document); }

  // Must stay declared before env and cursor: members are initialised in order of declaration, and
  // both are bound to this document.
  TestEngine text{u"abcd\nefgh"};
  TQXObjectEnv& env = *text.document->TextObjects();
  TQXRTFDataCursor& cursor = *text.document->Cursor();
};

TEST_F(ObjectEnv, PairsAreFoundFromWithinAndFromEitherHalf) {
  // [a[b]cd  ef]gh
  const auto put = [&](int par, int pos, ObjectHalf half) {
    return env.InsertClass(u"", 0, 0, half, {&text.Par(par), pos});
  };
  // A mark takes up one position, like a letter. After the two openings b has moved from 1 to 3,
  // which is why the inner closing mark goes to 4.
  TQXTextObj *outer = put(0, 0, ObjectHalf::Opening), *inner = put(0, 2, ObjectHalf::Opening);
  put(0, 4, ObjectHalf::Closing);
  put(1, 2, ObjectHalf::Closing);

  const QXObjectPair found = env.LocateInner({&text.Par(0), 3}, {qxobjCustom});
  EXPECT_EQ(found.opening, inner);
  EXPECT_EQ(found.end, TextPlace(&text.Par(0), 4));
  // The search goes on outwards from the pair just found, so the second answer is the pair around
  // it, which ends in the next paragraph.
  EXPECT_EQ(env.LocateNext(found, {qxobjCustom}).end, TextPlace(&text.Par(1), 2));
  EXPECT_EQ(env.LocateInner({&text.Par(1), 0}, {qxobjCustom}).opening, outer);
  // Position 3 lies behind the outer closing mark at 2, so no pair encloses it.
  EXPECT_FALSE(env.LocateInner({&text.Par(1), 3}, {qxobjCustom}));
  EXPECT_EQ(env.FindSibling({&text.Par(1), 2}), TextPlace(&text.Par(0), 0));

  ASSERT_TRUE(env.GotoObject(outer));
  EXPECT_TRUE(env.GotoNext());
  EXPECT_EQ(env.AtCP(), inner);
  EXPECT_EQ(env.TextObjectGet(inner->NewTag(), false), inner);
  // Both halves of a pair count as objects, hence four for two pairs.
  EXPECT_EQ(env.ObjCount(), 4);
}

TEST_F(ObjectEnv, AnImageThatReplacesAnotherTakesOverItsWidthAndWrap) {
  TQXTextObj* old = InsertImage({&text.Par(), 2}, 2000, 300);
  old->SetWrap(qxwrLeft);
  env.SetSelectedObj(old);
  // The selected image is replaced. Its width of 2000 stays, and the height follows the new
  // proportions: 500 * 2000 / 1000 = 1000.
  const TQXTextObj* made = env.InsertCopy(TPicture::FromBitmap(RedAndBlue()), {1000, 500, u"new"});
  EXPECT_EQ(Body(), "ab<new/>cd|efgh");
  EXPECT_EQ(TQXSize(made->Width(), made->Height()), TQXSize(2000, 1000));
  EXPECT_EQ(made->Wrap(), qxwrLeft);
  EXPECT_EQ(cursor.ActivePosInPar(), 3);
}

TEST_F(ObjectEnv, APictureIsNotCutToALineOfExactHeight) {
  // A negative value asks for an exact height. 240 is less than the picture's 500, so the sign is
  // dropped and the line may grow; 900 has room enough and stays exact, and 300 was not exact to
  // begin with.
  const std::pair<int, int> cases[] = {
      {-240, 240}, {-900, -900}, {300, 300}};  // before, behind a height of 500
  for (const auto& [before, after] : cases) {
    text.Par().ASet(attr::SpaceBetween, before);
    ASSERT_TRUE(InsertImage({&text.Par(), 0}, 1000, 500));
    EXPECT_EQ(text.Par().AGetDef(attr::SpaceBetween, 0), after);
  }
}

TEST_F(ObjectEnv, AFieldKeepsItsNameAndAnUnknownClassInsertsNothing) {
  auto field = std::make_unique<TQXObjectField>(text.document.get());
  field->fieldName = u"DATE";
  field->fieldMask = u"yyyy";
  EXPECT_EQ(env.Insert(std::move(field))->Source(), u"yyyy");
  EXPECT_FALSE(env.InsertClass(u"TNobody", 10, 10));
  // Compared before the GIF goes in, so it also shows that the unknown class left the text alone.
  EXPECT_EQ(Body(), "<DATE/>abcd|efgh");
  EXPECT_TRUE(dynamic_cast<TQXOImage*>(env.InsertClass(u"TQXOGifImage", 10, 10)->ObjRef()));
}

TEST_F(ObjectEnv, MovingAndResizingAreOneStepOfUndoEach) {
  TQXTextObj* image = InsertImage({&text.Par(), 2}, 600, 300);
  env.ChangePositionMode(image, qxotPar, qxwrBoth);
  EXPECT_EQ(Body(), "<i/>abcd|efgh");
  text.Layout();
  // The drop point is counted from the top of the found paragraph. 1200 and 600 become 2880 and
  // 1440, both times 2.4, the ratio of 1440 twips to 600 dots an inch.
  const int top = text.Body().GetPages(0)->FindParBeforeY(5000, true).at;
  ASSERT_TRUE(env.MoveParObjectTo(image, nullptr, 7, {1200, top + 600}, qxwrUnchanged));
  EXPECT_EQ(Body(), "abcd|<i/>efgh");
  EXPECT_EQ(TQXPoint(image->RelX(), image->RelY()), TQXPoint(2880, 1440));
  env.TextObjectBounds(image, 100, 100);

  // Four changes were made: insertion, new position mode, move and resize. The first undo takes
  // back the size, the three in the loop the others, latest first.
  text.document->Undo();
  EXPECT_EQ(env.ObjList().at(0)->Width(), 600);
  for (const char* before : {"<i/>abcd|efgh", "ab<i/>cd|efgh", "abcd|efgh"}) {
    text.document->Undo();
    EXPECT_EQ(Body(), before);
  }
}

TEST_F(ObjectEnv, MetafilesGetTheDotsOfTheirLargestPlaceAndEqualOnesOneFile) {
  // A frame of 80 cm says nothing about the size on the page.
  const auto metafile = [](int number) {
    // The number sets the width of the red bar, so equal numbers give equal metafiles and
    // different ones do not.
    RecordingContext recording(80000, 80000);
    recording.FillRect({0, 0, number, 32}, kRed);
    return TPicture::FromBytes(recording.Finish());
  };
  const auto show = [&](int number, int width, int height) {
    cursor.SetPlace({&text.Par(), 0});
    return env.InsertCopy(metafile(number), {width, height});
  };
  // Metafile 1 is shown at 720 and at 1440 wide. Its file must suit the larger place, although the
  // smaller one asks first: 1440 twips are one inch and give 200 dots, and 720 give 100 for
  // metafile 2.
  TQXTextObj* const places[] = {show(1, 720, 360), show(1, 1440, 720), show(2, 720, 360)};
  const TestFolder folder;
  TQXCustomTextWriter writer(*text.document);
  writer.filenameAndPath = FromUtf8(folder.Path("a.html"));
  writer.opt.defImgPath = true;
  std::string saved;
  for (TQXTextObj* place : places) {
    const std::u16string file = writer.PrepareImageFileName(*place).fileName;
    const TPicture drawn = TPicture::FromBytes(ByteSpan(ReadFile(folder.Path(ToUtf8(file)))));
    saved += ToUtf8(file) + ' ' + std::to_string(drawn.Width()) + 'x' + std::to_string(drawn.Height()) + '\n';
  }
  EXPECT_EQ(saved, "./a_0001.PNG 200x100\n./a_0001.PNG 200x100\n./a_0002.PNG 100x50\n");
}

}  // namespace
}  // namespace vexa::test
