// The registry of the process while editors exist. It adds the devices on which text is measured, and the
// events that concern all editors.
#pragma once

#include <atomic>
#include <functional>
#include <string>
#include <string_view>

#include "editor/commands/command_types.h"
#include "platform/runtime/component.h"
#include "wordproc/core/io/registry.h"

namespace vexa {

class TQXCustomRtfEdit;

class TQuorileEnviroment : public TQuorileBasicEnviroment {
 public:
  static const ClassInfo kClass;
  const ClassInfo& Class() const override { return kClass; }

  // ---- Measuring. Each thread has its own two canvases. ----

  // 600 units an inch, or with QXLayoutAtScreenResolution eight for each pixel of the screen.
  int ScreenResolution() const;
  TCanvas* GetScreenReference() override;
  TCanvas* GetPrinterReference() override;  // without a printer, the screen's
  int GetScreenPX() const override { return ScreenResolution(); }
  int GetScreenPY() const override { return ScreenResolution(); }
  int GetPrinterPX() const override;
  int GetPrinterPY() const override { return GetPrinterPX(); }
  // Measures for this printer from now on. An empty name means the current one, "none" no printer.
  void UpdatePrinterCanvas(std::u16string_view printerName);
  std::atomic<bool> lockedDC{false};  // making a canvas throws

  // ---- Dialogs and other events ----

  bool MayOpenDialog(TQXCustomRtfEdit& editor, TComponent* dialog) const;
  void DoBeforeShow(TQXCustomRtfEdit& editor, TComponent* dialog) const;
  std::function<void(TQXCustomRtfEdit&, TComponent* dialog, bool& allow)> BeforeExecuteDialog;
  std::function<void(TQXCustomRtfEdit&, TComponent* dialog)> BeforeShowDialog;
  // A spell checker for all editors that have none of their own.
  std::function<void(TQXCustomRtfEdit&, TQXStartSpellcheckMode)> SpellEngine_OnStartSpellcheck;

 private:
  static constexpr int kNotAsked = -1;

  std::atomic<int> printerResolution_{kNotAsked};  // 0 for no printer
};

// QuorileGlobalEnviroment, as StartEnviroment has left it.
TQuorileEnviroment& EditorEnviroment();

// Puts one of these in the place of the core's registry, with all that is registered. StopCore frees it.
void StartEnviroment();

}  // namespace vexa
