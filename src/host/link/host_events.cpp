#include "host/link/host_events.h"

#include <algorithm>
#include <array>
#include <stdexcept>

namespace vexa {
namespace {

// Hosts tell their editors apart by the objects that they hold, not by this.
constexpr int kEditorInEvents = 0;

// What dispatchers answer for a number that none of their members has.
constexpr Status kStatusUnknownEvent = static_cast<Status>(0x80020003);

// One argument, for as long as the call lasts.
class EventArgument {
 public:
  explicit EventArgument(int number) : EventArgument(EventValue::kInt32) { value_.integer = number; }
  explicit EventArgument(bool logical) : EventArgument(EventValue::kBool) {
    value_.logical = ToWordBool(logical);
  }
  explicit EventArgument(std::u16string_view text) : EventArgument(EventValue::kText) {
    text_ = WideString(text);
    value_.text = text_.Get();
  }
  explicit EventArgument(IDispatch* object) : EventArgument(EventValue::kDispatch) { value_.object = object; }
  explicit EventArgument(IStream* stream) : EventArgument(EventValue::kUnknown) { value_.object = stream; }
  explicit EventArgument(int* variable) { Refer(EventValue::kInt32, variable); }
  explicit EventArgument(double* variable) { Refer(EventValue::kDouble, variable); }
  explicit EventArgument(bool* variable) : flag_(variable), hostFlag_(ToWordBool(*variable)) {
    Refer(EventValue::kBool, &hostFlag_);
  }
  EventArgument(const EventArgument&) = delete;

  const EventValue& Value() const { return value_; }
  void TakeAnswer() const {
    if (flag_) *flag_ = hostFlag_ != 0;
  }

 private:
  explicit EventArgument(EventValue::Kind kind) { value_.kind = kind; }
  void Refer(EventValue::Kind kind, void* variable) {
    value_.kind = kind | EventValue::kByReference;
    value_.variable = variable;
  }

  EventValue value_{};
  WideString text_;
  bool* flag_ = nullptr;
  WordBool hostFlag_ = 0;
};

// The reference is a copy, since the handler may take itself away. Pointers to variables pass them by
// reference.
template <class... Types>
Status RaiseEvent(HostReference<IQXDLLIntEvents> host, HostEvent event, Types... given) {
  if (!host) return kStatusOk;
  EventArgument arguments[] = {EventArgument(given)...};
  std::array<EventValue, sizeof...(Types)> values;
  std::ranges::transform(arguments, values.rbegin(), &EventArgument::Value);
  EventArguments record{values.data(), nullptr, sizeof...(Types), 0};
  const Status status =
      host->Invoke(static_cast<int32_t>(event), Guid{}, 0, kInvokeMethod, &record, nullptr, nullptr, nullptr);
  for (const EventArgument& argument : arguments) argument.TakeAnswer();
  return status;
}

}  // namespace

void HostEvents::Error(int number, std::u16string_view message) const {
  RaiseEvent(host_, HostEvent::Error, number, message);
}

// Throws when the host's call fails. A host that does not know the event has not failed.
void HostEvents::FieldGetText(std::u16string_view name, IDispatch* contents) const {
  const Status status = RaiseEvent(host_, HostEvent::FieldGetText, kEditorInEvents, name, contents);
  if (status < 0 && status != kStatusNotImplemented && status != kStatusUnknownEvent)
    throw std::runtime_error("The host has failed to fill a field");
}

void HostEvents::ReportState(std::u16string_view name, int state, IDispatch* band, bool& flag) const {
  RaiseEvent(host_, HostEvent::ReportState, name, state, band, &flag);
}

void HostEvents::ReadFormulaVar(std::u16string_view name, IDispatch* band, int runCount,
                                double& value) const {
  RaiseEvent(host_, HostEvent::ReadFormulaVar, name, band, runCount, &value);
}

void HostEvents::EnumParOrStyle(bool isNotText, int start, int length, IDispatch* par, IDispatch* attributes,
                                int param, bool& abort) const {
  RaiseEvent(host_, HostEvent::EnumParOrStyle, isNotText, start, length, par, attributes, param, &abort);
}

void HostEvents::EnumTextObj(int type, std::u16string_view name, std::u16string_view source,
                             IDispatch* object, int param, bool& abort) const {
  RaiseEvent(host_, HostEvent::EnumTextObj, type, name, source, object, param, &abort);
}

void HostEvents::EnumDataBlocks(IDispatch* block, int param) const {
  RaiseEvent(host_, HostEvent::EnumDataBlocks, block, param);
}

void HostEvents::CreateNewCell(int column, int row, IDispatch* cell, IDispatch* attributes, int param,
                               bool& abort) const {
  RaiseEvent(host_, HostEvent::CreateNewCell, column, row, cell, attributes, param, &abort);
}

void HostEvents::LoadExtString(std::u16string_view path, std::u16string_view url, IStream* stream,
                               bool& ok) const {
  RaiseEvent(host_, HostEvent::LoadExtString, kEditorInEvents, path, url, stream, &ok);
}

void HostEvents::LoadExtImage(std::u16string_view path, std::u16string_view url, IDispatch* image,
                              bool& ok) const {
  RaiseEvent(host_, HostEvent::LoadExtImage, kEditorInEvents, path, url, image, &ok);
}

void HostEvents::BeforeSaveImage(IDispatch* writer, IDispatch* image, bool& dontSave) const {
  RaiseEvent(host_, HostEvent::BeforeSaveImage, kEditorInEvents, writer, image, &dontSave);
}

void HostEvents::AfterSaveImage(IDispatch* image) const {
  RaiseEvent(host_, HostEvent::AfterSaveImage, kEditorInEvents, image);
}

void HostEvents::InitializePar(IDispatch* par) const {
  RaiseEvent(host_, HostEvent::InitializePar, kEditorInEvents, par);
}

void HostEvents::GetSpecialText(int page, int kind, int& block) const {
  RaiseEvent(host_, HostEvent::GetSpecialText, kEditorInEvents, page, kind, &block);
}

void HostEvents::MeasurePage(int page, IDispatch* measures) const {
  RaiseEvent(host_, HostEvent::MeasurePage, kEditorInEvents, page, measures);
}

void HostEvents::TextObjectGetText(int page, IDispatch* object) const {
  RaiseEvent(host_, HostEvent::TextObjectGetText, kEditorInEvents, page, object);
}

}  // namespace vexa
