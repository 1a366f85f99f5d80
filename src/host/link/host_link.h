// The link between two editors and one host. Every object that the host holds finds its editor here on each
// call, and all events and numbered errors leave through it. The converter's engine is the one that is used.
// A link and its editors belong to one thread at a time.
#pragma once

#include <memory>
#include <string_view>

#include "host/link/errors.h"
#include "host/link/host_events.h"

namespace vexa {

class ReportObject;
class TQXDllRichText;
class TQXRTFDataCollection;

enum TCOMEditDataRange : uint8_t { qxFirstEditor, qxSecondEditor };

// Events that come often, and that a link may therefore withhold.
enum class EventSelector : uint8_t { Any = 0, SpecialText = 3, MeasurePage = 4, InitializePar = 5 };

class TQXDLLEventObj {
 public:
  TQXDLLEventObj() = default;
  TQXDLLEventObj(const TQXDLLEventObj&) = delete;
  TQXDLLEventObj& operator=(const TQXDLLEventObj&) = delete;
  virtual ~TQXDLLEventObj() = default;

  // Logs the message and, unless the group is one for the log, tells the host. Returns the number told, or 0.
  virtual int ErrorMsg(TQXErrGroup group, TQXErrNr number, ErrorArguments arguments = {});

  // These two throw unless they are overridden.
  virtual HostEvents ParentEvents(EventSelector selector = EventSelector::Any);  // empty when nobody listens
  virtual TQXDllRichText& Edit(bool second);

  // ---- Mail merge and reports ----

  ReportObject& Reports();  // made when it is first asked for
  bool HasReports() const { return reports_ != nullptr; }
  // What the event that is under way has handed over.
  IQXFieldContents* eventField = nullptr;
  IQXReportBand* eventBand = nullptr;
  bool fieldFailed = false;  // the host could not answer for a field, which shows nothing now

  // ---- Named documents, of which each editor shows one ----

  virtual TQXRTFDataCollection* SelectedRTFDataCol(TCOMEditDataRange) { return nullptr; }
  virtual int RTFDataCount() const { return 1; }
  virtual bool SetSelectedRTFData(TCOMEditDataRange, std::u16string_view /*name*/) { return false; }
  virtual TQXRTFDataCollection* AddRTFData(std::u16string_view /*alias*/, std::u16string_view /*caption*/) {
    return nullptr;
  }
  virtual TQXRTFDataCollection* FindRTFData(std::u16string_view /*name*/) { return nullptr; }
  virtual void DeleteRTFdata(std::u16string_view /*name*/) {}

  // ---- For a link that shows its editors in windows ----

  virtual void Resize() {}
  virtual int InternIProp(int /*editor*/, int /*id*/, int /*value*/) { return 0; }
  virtual void UpdateGUI(int /*editor*/, int /*flags*/, bool /*now*/) {}
  virtual void DoScrollEditor(int /*editor*/) {}
  virtual void HideEditor(int /*editor*/) {}
  virtual void VerifySyncronizing() {}
  virtual void SetEditMode(bool /*second*/, int /*mode*/) {}

  // With a width, first pages have two columns with a fold between them. Pixels of 600 an inch.
  int pixFoldWidth = 0, pixFoldMarg = 0;

 private:
  std::shared_ptr<ReportObject> reports_;
};

}  // namespace vexa
