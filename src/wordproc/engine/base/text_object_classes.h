// Kinds of inline objects that a host measures, paints and writes by itself.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/canvas/canvas.h"
#include "wordproc/core/basics/format_options.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

class TQXCustomRTFControl;
class TQXRTFEngineBasis;
struct TQXTextObjectClass;

// Who asks a class about which object.
struct TextObjectClassCall {
  TQXCustomRTFControl* editor;
  TQXRTFEngineBasis* engine;
  const TQXTextObjectClass& objClass;
  TQXTextObj& textObj;
};

// In pixels. The object takes distance + width + extraWidth of its line, and is height + extraHeight high.
struct TextObjectClassSize {
  int distance = 0;
  int width = 0;
  int extraWidth = 0;
  int height = 0;
  int extraHeight = 0;
};

enum TextObjectClassPaintContMode : uint8_t { qxSuppressUnderline, qxSuppressBackgroundColor };
using TextObjectClassPaintContModes = Set<TextObjectClassPaintContMode>;

using TQXTextObjectClassEventCheckMatch = std::function<void(const TextObjectClassCall&, bool& match)>;
using TQXTextObjectClassEventMouse =
    std::function<void(const TextObjectClassCall&, int x, int y, int button, bool& ignoreMouse)>;
using TQXTextObjectClassEventCalcSize =
    std::function<void(const TextObjectClassCall&, TCanvas* referenceCanvas, TQXMeasureObjectMode callMode,
                       int xOff, int xRes, int yRes, TextObjectClassSize& size)>;
using TQXTextObjectClassEventPaint =
    std::function<void(const TextObjectClassCall&, int xRes, int yRes, TCanvas& canvas, const TQXRect& rect,
                       bool& handled, TextObjectClassPaintContModes& paintContinue)>;
using TQXTextObjectClassEventGetText =
    std::function<void(const TextObjectClassCall&, TQXMeasureObjectMode callMode, std::u16string& text,
                       TQXVirtPage* paintingPage, bool& handled)>;
using TQXTextObjectClassWrite = std::function<void(TQXCustomTextWriter& writer, const TQXTextObjectClass&,
                                                   TQXTextObj& textObj, TQXTextObj* startObj, bool& handled)>;

struct TQXTextObjectClass {
  // What an object must be to belong to the class. Empty names fit every object, empty types none.
  std::u16string objClassName;
  std::u16string objName;
  TQXTextObjTypes objTypeRequired;
  TQXTextObjModes objModesExcluded;
  TQXTextObjectClassEventCheckMatch OnObjectClassCheckMatch;

  TQXTextObjectClassEventMouse OnObjectClassMouseDown, OnObjectClassMouseUp, OnObjectClassMouseMove;
  TQXTextObjectClassEventCalcSize OnObjectClassCalcSize;
  TQXTextObjectClassEventPaint OnObjectClassPaintBackground, OnObjectClassPaint;
  TQXTextObjectClassEventGetText OnObjectClassGetText;
  TQXTextObjectClassWrite OnObjectClassWrite;

  // For the host's own use.
  int tag = 0;
  std::u16string comment;
  TObject* objTag = nullptr;

  std::u16string DisplayName() const;
};

// The name under which the readers and writers of the model carry the classes along.
class TQXAbstactTextObjectClasses {
 public:
  virtual ~TQXAbstactTextObjectClasses() = default;
};

class TQXTextObjectClasses : public TQXAbstactTextObjectClasses {
 public:
  TQXTextObjectClass& Add();
  int Count() const { return static_cast<int>(items_.size()); }
  TQXTextObjectClass& Items(int index) const { return *items_.at(index); }
  void Assign(const TQXTextObjectClasses& source);

  // The first class that the object belongs to.
  const TQXTextObjectClass* Find(TQXCustomRTFControl* editor, TQXRTFEngineBasis* engine,
                                 TQXTextObj& textObj) const;

 private:
  std::vector<std::unique_ptr<TQXTextObjectClass>> items_;
};

}  // namespace vexa
