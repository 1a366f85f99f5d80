// What keys do in an editor.
#pragma once

#include <set>

#include "editor/window/caret.h"

namespace vexa {

class Keyboard : WindowPart {
 public:
  Keyboard(TQXCustomRtfEdit& editor, Window& window, TQXCaret& caret)
      : WindowPart(editor, window), caret_(caret) {}

  // ---- Keys that are commands (keys.cpp)
  void KeyDown(int key, TShiftState shift);
  void KeyUp(int key, TShiftState shift);
  void FocusCame() { focusTime_ = window_.Ticks(); }

  // ---- Characters (typing.cpp)
  void KeyPress(char16_t character);

  // ---- Text from an input method (input_method.cpp)
  void CompositionStarts();
  void CompositionGrows(std::u16string_view soFar);
  void CompositionEnds(std::u16string_view result);

 private:
  // ---- keys.cpp
  void RunKey(int key);
  void RunHotKey(int key);
  void FinishKey(int key);
  void Move(TQXMoveMode how, std::optional<TQXMoveMode> elseSelectTo = {});
  void MoveSideways(bool left);
  void MoveDown();
  void MoveByPage(bool up);
  void MoveToEdge(bool start);
  void Backspace();
  void DeleteWordBefore();
  void DeleteWordAtCursor();
  void Delete();
  void Insert();
  void Space();
  void Return();
  void Tab();
  bool ChangeNumberingLevel();
  void MoveToNeighbourCell(TParagraph& cell);
  void ToggleSoftHyphen();
  bool Held(TShiftStateFlag key) const { return shift_.Has(key); }
  bool Exactly(TShiftState keys) const { return shift_ == keys; }

  // ---- typing.cpp
  bool EditLinkTakes(int key);
  void Input(std::u16string_view text, int codePage = 0);  // the change has been allowed
  void ControlCharacter(char16_t character);
  void PrintableCharacter(char16_t character);
  bool RecogniseAddress(char16_t next);
  void CreateAutomaticHyperlink();
  void EndAutomaticHyperlink();

  // ---- input_method.cpp
  bool LanguageComposes() const;
  void InputPicked(std::u16string_view text, bool skipLowUnicodes);

  TQXCaret& caret_;
  TShiftState shift_;       // of the last key that went down
  std::set<int> keysDown_;  // whose press was seen
  uint32_t focusTime_ = 0;
  bool inAutomaticHyperlink_ = false;
  char16_t highSurrogate_ = 0;  // waits for its other half
  size_t pickedCount_ = 0;      // characters of the running composition that are in the text
};

}  // namespace vexa
