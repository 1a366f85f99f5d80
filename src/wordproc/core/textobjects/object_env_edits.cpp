// How the object manager inserts and moves objects.
#include "platform/files/files.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/texts.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/interfaces/cursor_attr.h"
#include "wordproc/core/interfaces/selection_attr.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/core/undo/document_undo.h"
#include "wordproc/core/undo/undo_stack.h"

namespace vexa {
namespace {

// What an image hands on to the object that replaces it.
struct ReplacedLayout {
  // Copies plain values, because Insert reads them before MakeRoom clears the selection, and the
  // image may be gone when ApplyTo runs.
  explicit ReplacedLayout(const TQXTextObj& image)
      : mode(image.Mode()),
        frame(image.Frame()),
        wrap(image.Wrap()),
        size{image.Width(), image.Height()},
        place{image.RelXUntranslated(), image.RelYUntranslated()} {}

  void ApplyTo(TQXTextObj& object) const {
    // These two flags describe the old image itself, so they are not handed on. The rest of its
    // mode is.
    object.SetMode(mode - TQXTextObjModes{qxobjImageNotLoaded, qxobjIsSelected});
    object.SetFrame(frame);
    object.SetWrap(wrap);
    object._SetRelXUntranslated(place.x);
    object._SetRelYUntranslated(place.y);
    const bool scaled = size.cx > 0 && object.Width() > 0;
    // Keeps the proportions of the new object at the old width: 1000 x 500 put in place of an
    // image 2000 wide becomes 2000 x 1000. It must run before SetWidth, since it still reads the
    // object's own width. If either width is not positive, the old height is taken as it is.
    object.SetHeight(scaled ? Round(1.0 * object.Height() * size.cx / object.Width()) : size.cy);
    object.SetWidth(size.cx);
  }

  TQXTextObjModes mode;
  TQXTextObjFrames frame;
  TTextObjWrap wrap;
  TQXSize size;
  TQXPoint place;
};

// A line of exact height shows only a strip of a higher picture.
void LeaveRoomFor(TParagraph& par, int height) {
  // An exact height is stored as a negative number, so -240 gives 240 here. Other spacing gives
  // zero or less and is left alone, as is an exact line that is at least as high as the picture.
  const int exact = -LineSpacingOf(par).twips;
  if (exact <= 0 || exact >= height) return;
  paragraph_tools::SaveUndo(par, qxuReplaceParTotal, qxutInput);
  // Stores the same amount with a positive sign, which the test above no longer takes for an exact
  // height.
  par.ASet(attr::SpaceBetween, exact);
  par.MarkStale();
}

// Wraps an object for insertion; it must not be null. A field lends its name and mask where the
// caller gave none and is then dropped, so the result is a plain text object. Anything else
// becomes an image that owns the object. A width of 0 means the object's own width for an image
// but stays 0 for a field.
std::unique_ptr<TQXTextObj> TextObjectFor(std::unique_ptr<TQXObject> object, const QXInsertedObject& as) {
  const auto* field = dynamic_cast<const TQXObjectField*>(object.get());
  auto shown = std::make_unique<TQXTextObj>(field ? qxobjTextObject : qxobjImage);
  shown->SetName(field && as.objName.empty() ? field->fieldName : as.objName);
  shown->SetSource(field && as.streamName.empty() ? field->fieldMask : as.streamName);
  shown->SetWidth(as.width != 0 || field ? as.width : object->WidthTW());
  shown->SetHeight(as.height != 0 || field ? as.height : object->HeightTW());
  // Ownership passes last, since the sizes above are still read from the object.
  if (!field) shown->SetObjRef(std::move(object));
  return shown;
}

}  // namespace

// One step of the history, when the cursor's engine keeps one. The block of the given paragraph records its
// own changes of text meanwhile.
class TQXObjectEnv::Step {
 public:
  explicit Step(TQXRTFDataCollectionBase& document, const TParagraph* par = nullptr)
      : document_(document),
        active_(KeepsHistory(document)),
        step_(document, active_),
        recording_(active_ && par ? par->RTFData() : nullptr, true) {}

  // Must be called before the text changes, as must SaveObject before the properties of an object
  // do.
  void SaveText(TParagraph& par) {
    if (active_) document_.UndoBufferSaveTo(&par, qxuReplaceParText, qxutAny);
  }
  void SaveObject(const TQXTextObj& object) {
    // The record is tied to the paragraph and position where the object stands now, so an object
    // without a paragraph cannot be saved.
    if (active_ && object.ParentPar())
      document_.UndoBufferSaveTo(object.ParentPar(), qxuSetObjectData, qxutAny, object.ParentPosInPar());
  }

 private:
  // Also keeps the step from being joined with the one before, as typing is.
  static bool KeepsHistory(TQXRTFDataCollectionBase& document) {
    const EngineLink* engine = document.Cursor()->RTFEngine();
    if (!engine || !engine->EditOptions().Has(qxActivateUndo)) return false;
    // Inside an open group no new level is asked for, so an edit that calls another edit stays one
    // step for the user.
    if (const TQXUndoStack* stack = document.UndoStack(); stack && !stack->InGroup())
      document.AlwaysNewUndolevel();
    return true;
  }

  TQXRTFDataCollectionBase& document_;
  // The order of these members matters: step_ and recording_ are built from active_, and on
  // leaving, the recording ends before the step does.
  const bool active_;
  const UndoStep step_;
  const BlockRecording recording_;
};

// An unchanged size returns before the Step is made and so leaves nothing in the history.
void TQXObjectEnv::TextObjectBounds(TQXTextObj* object, int width, int height) {
  if (!object || (object->Width() == width && object->Height() == height)) return;
  Step undo(document_);
  undo.SaveObject(*object);
  // The embedded object gets the two values before they are stored, so any change it makes to them
  // is what the text object receives.
  if (object->ObjRef()) object->ObjRef()->GetDefaultWH(width, height);
  object->SetWidth(width);
  object->SetHeight(height);
}

// Moves the object as a character of the text. Without a destination paragraph it moves within its
// own. An object that is null or has no position in a paragraph gives false, and nothing is
// changed.
bool TQXObjectEnv::MoveCharObjectTo(TQXTextObj* object, TParagraph* destPar, int destPos) {
  const int pos = object ? object->ParentPosInPar() : -1;
  if (pos < 0) return false;
  TParagraph& source = *object->ParentPar();
  TParagraph& dest = destPar ? *destPar : source;
  Step undo(document_);
  // Both paragraphs are saved before the move, because it changes the text of each.
  undo.SaveText(source);
  if (&dest != &source) undo.SaveText(dest);
  source.MoveChar(pos, dest, destPos);
  if (&dest != &source) source.Reformat();
  dest.Reformat();
  document_.SetModified(true);
  return true;
}

// Places an object at a point given in pixels. Without a destination paragraph, one is looked up
// from the page and the height of the point, and a table is then followed down to a paragraph
// inside it.
bool TQXObjectEnv::MoveParObjectTo(TQXTextObj* object, TParagraph* destPar, int pageNr, TQXPoint point,
                                   TTextObjWrap wrap) {
  TQXRTFDataBlock* block = object && object->ParentPar() ? object->ParentPar()->RTFData() : nullptr;
  if (!block) return false;
  if (!destPar && block->PageCount() > 0) {
    // The page number is clamped, so a drop beyond the last page lands on the last one. The check
    // for pages above keeps the upper limit from becoming -1.
    const TQXVirtPage& page = *block->GetPages(std::clamp(pageNr, 0, block->PageCount() - 1));
    const bool onPage = object->Has(qxobjRelativeToPage);
    if (const ParPosition above = page.FindParBeforeY(point.y, true); above.par) {
      destPar = above.par;
      // The offset is then counted from the paragraph: a point at 500 with the paragraph at 420
      // leaves 80. An object relative to the page keeps its 500.
      if (!onPage) point.y -= above.at;
    } else {
      destPar = page.FindFirstTextPar(true).par;
      // With no paragraph above the point there is nothing to measure from, so the object goes to
      // the top of the first text paragraph. Headers and footers keep the given height.
      if (!onPage && block->Kind() != qxIsHeader && block->Kind() != qxIsFooter) point.y = 0;
    }
  }
  while (destPar && destPar->IsTable()) destPar = destPar->ChildPar();

  // This step encloses the one in MoveCharObjectTo, so the move and the new offsets belong
  // together.
  Step undo(document_);
  // Within its own paragraph the object keeps its position in the text and just the offsets
  // change. In another paragraph it goes to the start.
  const bool stays = !destPar || destPar == object->ParentPar();
  if (!MoveCharObjectTo(object, destPar, stays ? object->ParentPosInPar() : 0)) return false;
  // Saved after the move, because the record needs the paragraph and position that the object has
  // now.
  undo.SaveObject(*object);
  // Pixels become twips: 48 pixels at 96 per inch are 720. The two directions may have different
  // resolutions.
  object->SetRelX(QXMulDiv(point.x, kTwipsPerInch, document_.RTFProps()->XPixelsPerInch()));
  object->SetRelY(QXMulDiv(point.y, kTwipsPerInch, document_.RTFProps()->YPixelsPerInch()));
  if (wrap != qxwrUnchanged) object->SetWrap(wrap);
  return true;
}

void TQXObjectEnv::ChangePositionMode(TQXTextObj* object, TTextObjType mode, TTextObjWrap wrap) {
  if (!object) return;
  Step undo(document_);
  undo.SaveObject(*object);
  if (wrap != qxwrUnchanged) object->SetWrap(wrap);
  // An object that stood in the line goes to the start of its paragraph once it is positioned
  // freely. The test needs the old mode, so it comes before SetPositionMode.
  if (object->PositionMode() == qxotChar && mode != qxotChar) MoveCharObjectTo(object, nullptr, 0);
  object->SetPositionMode(mode);
  document_.SetModified(true);
}

// False when there is no place for an object at the cursor.
bool TQXObjectEnv::MakeRoom() {
  TQXRTFDataCursor& cursor = *document_.Cursor();
  if (cursor.ActiveParagraph() && cursor.IsSelected()) cursor.ClearSelection({.makesRoom = true});
  // In a table or a row itself nobody would see it.
  if (TParagraph* par = cursor.ActiveParagraph(); par && par->IsTable()) {
    TParagraph* text = TextParagraphFrom(par);
    // If the table offers no text paragraph, a new one is appended under its first-level
    // paragraph, and the cursor goes to its start.
    cursor.SetPlace({text ? text : par->FirstLevelPar()->AppendNewPar(), 0});
  }
  // Asked again, since clearing the selection or leaving the table may have changed the active
  // paragraph.
  return cursor.ActiveParagraph() != nullptr;
}

// A cursor at the place moves behind the object.
TQXTextObj* TQXObjectEnv::PutAt(TextPlace at, std::unique_ptr<TQXTextObj> object, char16_t placeholder) {
  // The paragraph takes ownership below, so the plain pointer is kept first for the caller.
  TQXTextObj* put = object.get();
  const int behind =
      at.par->Insert(at.pos, std::move(object), document_.DefaultAttr()->CharAttr(), placeholder);
  // A cursor elsewhere stays where it is, as when the caller names another paragraph.
  if (document_.Cursor()->Place() == at) document_.Cursor()->SetActivePosInPar(behind);
  at.par->MarkStale();
  document_.SetModified(true);
  return put;
}

void TQXObjectEnv::Announce(TParagraph& par) {
  // A result above zero makes the engines lay out again; otherwise a repaint is enough. The cursor
  // is announced last, when the layout is settled.
  if (par.Reformat() > 0) document_.BroadcastToEngines(EngineMessage::Reformat);
  document_.BroadcastToEngines(EngineMessage::Repaint);
  document_.BroadcastToEngines(EngineMessage::CursorMoved, document_.Cursor()->ActiveParagraph());
}

TQXTextObj* TQXObjectEnv::InsertNewObject(TQXTextObjType type, ObjectHalf half) {
  if (!MakeRoom()) return nullptr;
  TQXRTFDataCursor& cursor = *document_.Cursor();
  const TextPlace at = cursor.Place();
  // The object takes the attributes the cursor would write with, whereas PutAt uses the default
  // ones of the document.
  TQXTextObj* object = at.par->InsertNewObject(at.pos, type, half, cursor.WritingTextAttr().CharAttr());
  if (object) cursor.SetActivePosInPar(object->ParentPosInPar() + 1);
  return object;
}

TQXTextObj* TQXObjectEnv::InsertNewObject(TQXTextObjType type, std::u16string_view source) {
  TQXTextObj* object = InsertNewObject(type);
  if (object) object->SetSource(source);
  return object;
}

void TQXObjectEnv::InsertNewObjectEndTag(TQXTextObj* startTag) {
  const TQXRTFDataCursor& cursor = *document_.Cursor();
  const TextPlace at = cursor.Place();
  if (!startTag || !at) return;
  const uint32_t attr = cursor.WritingTextAttr().CharAttr();
  // The start tag is asked for a tag after the closing half exists, so a failed insertion does not
  // touch it.
  if (TQXTextObj* endTag = at.par->InsertNewObject(at.pos, startTag->ObjType(), ObjectHalf::Closing, attr))
    endTag->SetTag(startTag->NewTag());
}

// Inserts at the cursor and takes over the layout of a selected image. Null comes back for a null
// object or when there is no place for it.
TQXTextObj* TQXObjectEnv::Insert(std::unique_ptr<TQXObject> object, QXInsertedObject as) {
  if (!object) return nullptr;
  std::optional<ReplacedLayout> replaced;
  if (const TQXTextObj* selected = document_.Cursor()->SelectedObject(); selected && selected->IsImage())
    replaced.emplace(*selected);
  // Opened before MakeRoom, so that undoing the insertion also brings back the selection it
  // cleared.
  const Step undo(document_, document_.Cursor()->ActiveParagraph());
  if (!MakeRoom()) return nullptr;

  TQXTextObj* shown = PutAt(document_.Cursor()->Place(), TextObjectFor(std::move(object), as));
  shown->SetWrap(defaults.wrap);
  shown->SetPositionMode(defaults.positionMode);
  shown->SetRelX(defaults.relX);
  shown->SetRelY(defaults.relY);
  // Comes after the defaults, so the wrap and offsets of the replaced image win over them.
  if (replaced) replaced->ApplyTo(*shown);
  // Concerns objects that stand in the line. Fields have no object reference and are passed over.
  if (as.staysInLine && shown->PositionMode() == qxotChar && shown->ObjRef())
    LeaveRoomFor(*shown->ParentPar(), shown->Height() > 0 ? shown->Height() : shown->ObjRef()->HeightTW());
  Announce(*shown->ParentPar());
  return shown;
}

TQXTextObj* TQXObjectEnv::InsertCopy(const TPicture& graphic, QXInsertedObject as) {
  // A picture that no class takes arrives as null, and Insert answers null for it.
  return Insert(NewQXObjectFromData(graphic), as);
}

TQXTextObj* TQXObjectEnv::InsertMovableImage(std::unique_ptr<TQXObject> object) {
  const Step undo(document_, document_.Cursor()->ActiveParagraph());
  if (!object || !MakeRoom()) return nullptr;
  // Copied beforehand, since the call below takes the object away.
  const std::u16string name = object->ObjName(), source = object->StreamName();
  TQXTextObj* shown = PutAt(document_.Cursor()->Place(),
                            TextObjectFor(std::move(object), {.objName = name, .streamName = source}));
  shown->SetWrap(qxwrBoth);
  shown->SetPositionMode(qxotPar);
  document_.BroadcastToEngines(EngineMessage::Reformat);  // text of other paragraphs may flow round it
  Announce(*shown->ParentPar());
  return shown;
}

TQXTextObj* TQXObjectEnv::InsertFromHTTP(std::u16string_view url) {
  // The query and fragment are cut off first, so "pic.png?v=1.5" is judged by "pic.png" and not by
  // what follows its last dot.
  const std::u16string extension = FileExtension(url.substr(0, url.find_first_of(u"?#")));
  std::unique_ptr<TQXObject> object = QXCreateObjectForName(&document_, extension);
  if (!object) return nullptr;
  object->SetFileName(url);
  const bool loaded = object->LoadHTTPFromThread(url);
  TQXTextObj* shown = Insert(std::move(object));
  // Set after Insert, because taking over the layout of a replaced image sets the mode anew and
  // strips this flag.
  if (shown && !loaded) shown->Include(qxobjImageNotLoaded);
  return shown;
}

// Builds the object completely before the Step is opened, so an unknown class returns null with
// the document and its history untouched. An empty name or "TQXTextObj" gives a text object
// without an embedded one.
TQXTextObj* TQXObjectEnv::InsertClass(std::u16string_view className, int width, int height, ObjectHalf half,
                                      TextPlace at) {
  auto shown = std::make_unique<TQXTextObj>();
  if (SameText(className, u"TQXOHorzLine")) {
    shown->SetObjType(qxobjHorizontalLine);
  } else if (!className.empty() && !SameText(className, u"TQXTextObj")) {
    std::unique_ptr<TQXObject> object = QXCreateObjectForName(&document_, className);
    // Both picture classes fall back to the general image class when they are not available
    // themselves.
    if (!object && (SameText(className, u"TQXOJpgImage") || SameText(className, u"TQXOGifImage")))
      object = QXCreateObjectForName(&document_, u"TQXOImage");
    if (!object) return nullptr;
    object->GetDefaultWH(width, height);
    object->SetWidthTW(width);
    object->SetHeightTW(height);
    object->SetObjProp(kObjectWidth, width);
    object->SetObjProp(kObjectHeight, height);
    shown->SetObjType(qxobjImage);
    shown->SetObjRef(std::move(object));
  }
  shown->SetWidth(width);
  shown->SetHeight(height);
  char16_t placeholder = kObjectChar;
  if (half != ObjectHalf::Single) {
    const bool opening = half == ObjectHalf::Opening;
    shown->SetMode({qxobjUsedPairwise, opening ? qxobjIsOpening : qxobjIsClosing});
    // The placeholder character in the text must match the mode flags, since both tell which half
    // this is.
    placeholder = opening ? kOpeningObjectChar : kClosingObjectChar;
  }

  const Step undo(document_, at ? at.par : document_.Cursor()->ActiveParagraph());
  // A given place is used as it is. MakeRoom, which may clear the selection, runs just for the
  // cursor's place.
  if (!at && !MakeRoom()) return nullptr;
  TQXTextObj* put = PutAt(at ? at : document_.Cursor()->Place(), std::move(shown), placeholder);
  document_.ReformatAll();
  return put;
}

TQXTextObj* TQXObjectEnv::InsertTextBox(int width, int height, TParagraph* par) {
  // A null paragraph makes the place empty, so InsertClass uses the cursor instead.
  TQXTextObj* shown = InsertClass(u"TQXORTFTextBox", width, height, ObjectHalf::Single, {par, 0});
  if (!shown) return nullptr;
  // The name has to be settled before the document is asked with it below.
  shown->ObjRef()->MakeUniqueName();
  shown->SetFrame({qxframe1pt});
  shown->SetMode({qxobjRelativeToParagraph, qxobjPosHRelativeToLeftMargin, qxobjCreateAutoName});
  document_.Get(qxIsOwnerSelected, qxraNamed, shown->ObjRef()->ObjName());
  return shown;
}

std::unique_ptr<TQXObject> TQXObjectEnv::NewQXObjectFromData(const TPicture& graphic) const {
  std::unique_ptr<TQXObject> object = QXCreateObjectForGraphic(&document_, graphic);
  if (!object) return nullptr;
  object->SetGraphic(&graphic);
  // The size comes from the contents, so the graphic has to be set first. Insert falls back to
  // this size when the caller gives none.
  const TQXSize size = object->GetContentsWH(true);
  object->SetWidthTW(size.cx);
  object->SetHeightTW(size.cy);
  return object;
}

// For callers that need an object: it throws where NewQXObjectFromData returns null, with separate
// messages for an empty picture and for one that no class takes.
std::unique_ptr<TQXObject> TQXObjectEnv::MakeEmbeddableObject(const TPicture& graphic) const {
  if (graphic.Empty()) throw EQXIOClassError(ToUtf8(QXLoadStr(meObjNotSupported)));
  std::unique_ptr<TQXObject> object = NewQXObjectFromData(graphic);
  if (!object) throw EQXIOClassError(ToUtf8(QXLoadStr(meObjGraphicNotLinked)));
  return object;
}

}  // namespace vexa
