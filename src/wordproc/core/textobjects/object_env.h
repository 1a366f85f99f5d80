// The object manager of a document: it inserts text objects and embedded objects at the cursor, finds the
// halves of pairs, and moves, anchors and resizes objects. Changes record undo when the cursor's engine wants
// it.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "platform/runtime/types.h"
#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/paragraph/paragraph_types.h"
#include "wordproc/core/textobjects/text_object_types.h"

namespace vexa {

class TObject;
class TPicture;

// The two halves of a pair. The end is nowhere when it is not closed.
struct QXObjectPair {
  TQXTextObj* opening = nullptr;
  TextPlace start = {}, end = {};

  explicit operator bool() const { return opening != nullptr; }
};

// What an inserted object is given; a side of 0 is taken from the object.
struct QXInsertedObject {
  int width = 0, height = 0;  // twips
  std::u16string_view objName = {}, streamName = {};
  bool staysInLine = true;  // else it is put beside the text next
};

class TQXObjectEnv {
 public:
  explicit TQXObjectEnv(TQXRTFDataCollectionBase& document) : document_(document) {}

  // How Insert places an object.
  struct Placement {
    TTextObjWrap wrap = qxwrAutomatic;
    TTextObjType positionMode = qxotChar;
    int relX = 0, relY = 0;  // twips
  } defaults;

  // ---- Finding (object_env.cpp)

  // The text objects and the embedded objects of the whole document, as they are now.
  std::vector<TQXTextObj*> ObjList() const;
  std::vector<TQXObject*> List() const;
  int ObjCount() const { return static_cast<int>(ObjList().size()); }
  int Count() const { return static_cast<int>(List().size()); }

  // The innermost pair of one of the types that encloses the place, and the one that encloses that.
  QXObjectPair LocateInner(TextPlace place, TQXTextObjTypes types) const;
  QXObjectPair LocateNext(const QXObjectPair& inner, TQXTextObjTypes types) const;
  TextPlace FindSibling(TextPlace half) const;                 // the other half; nowhere when there is none
  TQXTextObj* TextObjectGet(int tag, bool inAllTexts) const;   // the cursor's block comes first
  TQXTextObj* TextObjectAtXY(int pageNr, int x, int y) const;  // a floating one; device units

  TQXTextObj* AtCP() const;
  void SetAtCP(TQXTextObj* object);
  TQXTextObj* SelectedObj() const;  // only while the cursor has an engine
  void SetSelectedObj(TQXTextObj* object);
  TQXObject* Selected() const;
  void SetSelected(TQXObject* object);
  bool GotoNext() { return GotoNeighbour(false); }
  bool GotoPrior() { return GotoNeighbour(true); }
  bool GotoObject(const TObject* object);  // a text object, or an embedded object of the cursor's block

  // ---- Changing (object_env_edits.cpp)

  void TextObjectBounds(TQXTextObj* object, int width, int height);
  bool MoveCharObjectTo(TQXTextObj* object, TParagraph* destPar, int destPos);  // nullptr: its own paragraph
  // To a point of a page, in device units. Without a paragraph it is anchored in the one above the point.
  bool MoveParObjectTo(TQXTextObj* object, TParagraph* destPar, int pageNr, TQXPoint point,
                       TTextObjWrap wrap);
  void ChangePositionMode(TQXTextObj* object, TTextObjType mode, TTextObjWrap wrap);

  // These insert at the cursor, in place of the selection, and answer nullptr where that cannot be done.
  TQXTextObj* InsertNewObject(TQXTextObjType type, ObjectHalf half = ObjectHalf::Single);
  TQXTextObj* InsertNewObject(TQXTextObjType type, std::u16string_view source);
  void InsertNewObjectEndTag(TQXTextObj* startTag);  // the cursor stays before it
  // An object that replaces a selected image takes over its place and width.
  TQXTextObj* Insert(std::unique_ptr<TQXObject> object, QXInsertedObject as = {});
  TQXTextObj* InsertCopy(const TPicture& graphic, QXInsertedObject as = {});
  TQXTextObj* InsertMovableImage(std::unique_ptr<TQXObject> object);
  TQXTextObj* InsertFromHTTP(std::u16string_view url);
  // These also take another place.
  TQXTextObj* InsertClass(std::u16string_view className, int width, int height,
                          ObjectHalf half = ObjectHalf::Single, TextPlace at = {});
  // The text of the box is the GetRTFDataBlock of its embedded object.
  TQXTextObj* InsertTextBox(int width, int height, TParagraph* par = nullptr);

  // An object for the picture, at the size that it has on the screen. Without a class for images the first
  // answers nullptr and the second throws an EQXIOClassError.
  std::unique_ptr<TQXObject> NewQXObjectFromData(const TPicture& graphic) const;
  std::unique_ptr<TQXObject> MakeEmbeddableObject(const TPicture& graphic) const;

 private:
  class Step;

  bool GotoNeighbour(bool back);
  bool MakeRoom();
  TQXTextObj* PutAt(TextPlace at, std::unique_ptr<TQXTextObj> object, char16_t placeholder = kObjectChar);
  void Announce(TParagraph& par);

  TQXRTFDataCollectionBase& document_;
};

}  // namespace vexa
