// The editor as the target of a drag: text from itself or another editor, and files.
#pragma once

#include "editor/window/window_part.h"

namespace vexa {

class Drop : WindowPart {
 public:
  using WindowPart::WindowPart;

  bool Over(TObject* source, TQXPoint point);  // true accepts it; the cursor follows
  void Text(TObject* source, TQXPoint point);
  void File(const std::u16string& name, TQXPoint point);

 private:
  TQXCustomRtfEdit* AcceptedEditor(TObject* source) const;
  PositionHit Target(TQXPoint point);
  bool LeadsToOtherText(const TQXCustomRtfEdit& source, const PositionHit& target) const;
  bool CursorAccepts(const TQXCustomRtfEdit& source);
  void TakeSpaceAlong(TQXRTFDataCursor& source) const;
  void RemoveDraggedText(TQXCustomRtfEdit& source);
  void Transfer(TQXCustomRtfEdit& source, TextPlace to);
  bool InsertImage(const std::u16string& name, TQXPoint point);
};

}  // namespace vexa
