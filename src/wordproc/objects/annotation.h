// A comment in the text, shown as a small marked box.
#pragma once

#include <optional>

#include "wordproc/core/textobjects/object.h"

namespace vexa {

// Asks the user for a text; nothing when that is cancelled. Without it there is nobody to ask.
inline std::optional<std::u16string> (*QXInputQueryHook)(std::u16string_view caption,
                                                         std::u16string_view prompt,
                                                         std::u16string_view value) = nullptr;

class TQXOAnnotation : public TQXObject {
 public:
  explicit TQXOAnnotation(TQXRTFDataCollectionBase* document);
  static const TQXObjectClass kClass;
  const TQXObjectClass& Class() const override { return kClass; }

  const std::u16string& Caption() const { return caption_; }
  void SetCaption(std::u16string_view caption) { caption_ = caption; }
  int PaintMode() const { return paintMode_; }  // stored for the host
  void SetPaintMode(int mode) { paintMode_ = mode; }

  void Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
             TQXTextObjectPaintModes modes) override;
  void Select(bool yes) override;  // asks for the caption

 protected:
  void WriteProps(ComponentWriter& out) const override;
  void ReadProps(const StoredComponent& in) override;

 private:
  std::u16string caption_;
  int paintMode_ = 0;
};

}  // namespace vexa
