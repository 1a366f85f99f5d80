// Dialogs and built-in texts take their wording from a localizer, where a host has registered one.
#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/runtime/component.h"

namespace vexa {

class TQXLocalizeForm;

class QXLocalizer {
 public:
  virtual ~QXLocalizer() = default;
  virtual void LoadForm(std::u16string_view entryName, TQXLocalizeForm& form) = 0;
  virtual void SaveForm(std::u16string_view entryName, TQXLocalizeForm& form) = 0;
  virtual std::optional<std::u16string> LookUp(std::string_view key) = 0;
};

// Forms load from the primary one when there is one. Only the secondary one saves them, and knows the texts.
inline std::atomic<QXLocalizer*> QXPrimaryLocalizer{nullptr};
inline std::atomic<QXLocalizer*> QXSecondaryLocalizer{nullptr};
inline std::atomic<bool> QXLocalizeAllForms{false};  // LoadLocStrings runs without a localizer too
inline std::atomic<bool> QXSaveFormTexts{false};

// The base of dialogs. Who shows one calls DoCreate before, and DoDestroy at its end.
class TQXLocalizeForm : public TComponent {
 public:
  using TComponent::TComponent;

  struct Localizing {
    bool dontLocalize = false;  // against QXLocalizeAllForms
    bool dontSaveLanguage = false;
    std::u16string xmlParent;  // the path of the form's entry
    std::u16string xmlName;    // its name, where that is not the form's
  } localizing;
  std::function<void(TQXLocalizeForm&)> OnCreate, OnDestroy;

  void DoCreate();
  void DoDestroy();
  virtual void LoadLocStrings();
  virtual void SaveLocStrings();
  virtual std::u16string LocStringName() const;
};

// Routines that apply localized texts. There are 11 places; one more is dropped.
using QXRelocalizeProc = void (*)();
void QXRegisterRelocalizeProc(QXRelocalizeProc procedure, bool add);
void QXRelocalize();  // runs them, as is due after a localizer was registered

// Registers the routine for the built-in texts.
void StartLocalizing();

}  // namespace vexa
