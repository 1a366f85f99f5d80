// What the library asks a host and tells it while it works on a document. A C++ host derives from
// EventHandler, overrides what it wants, and hands the object over with VEXA_CMD_SET_EVENTS (convert.h).
//
// Other languages implement IDispatch::Invoke: it gets the number of the event, kInvokeMethod, and as its
// parameters an EventArguments. Events come on the thread that called the library. The objects that they hand
// over mean something only until the event returns.
#pragma once

#include <type_traits>
#include <utility>

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXAttrInterface;
struct IQXDataBlock;
struct IQXFieldContents;
struct IQXMeasurePageParam;
struct IQXParInterface;
struct IQXReportBand;
struct IQXTextObj;
struct IQXTextWriter;
struct IStream;

// The arguments are those of the method of EventHandler with the same name.
enum class HostEvent : int32_t {
  Error = 4,
  FieldGetText = 204,
  ReportState = 205,
  EnumParOrStyle = 217,
  EnumTextObj = 218,
  InitializePar = 231,
  LoadExtString = 232,
  LoadExtImage = 233,
  BeforeSaveImage = 234,
  GetSpecialText = 237,
  MeasurePage = 238,
  AfterSaveImage = 239,
  EnumDataBlocks = 240,
  TextObjectGetText = 243,
  CreateNewCell = 248,
  ReadFormulaVar = 250,
};

constexpr uint16_t kInvokeMethod = 1;

struct EventValue {
  enum Kind : uint16_t {
    kInt32 = 3,
    kDouble = 5,
    kText = 8,  // a wide string, see dispatch.h; it stays the library's
    kDispatch = 9,
    kBool = 11,
    kUnknown = 13,
    kByReference = 0x4000,  // added to another kind: the data points to a variable that the host may change
  };

  uint16_t kind;
  uint16_t reserved[3];
  union {
    int32_t integer;
    double real;
    WordBool logical;
    const char16_t* text;
    IUnknown* object;
    void* variable;
  };
  void* unused;
};
static_assert(sizeof(EventValue) == 24);

struct EventArguments {
  EventValue* values;  // the last argument first
  int32_t* names;      // there are never named ones
  uint32_t count;
  uint32_t nameCount;
};

struct IQXDLLIntEvents : IDispatch {
  static constexpr Guid kId{0x51, 0xE2, 0x0B, 0x7A, 0xC4, 0x19, 0x4D, 0x3E,
                            0xA6, 0x58, 0x2F, 0x90, 0xD3, 0x6B, 0x84, 0x1C};

 protected:
  ~IQXDLLIntEvents() = default;
};

// It counts no references: keep it alive until the environment is finalized or has been given another one.
// The editor is 0 in all events, and pages count from 1 but where a line says otherwise.
class EventHandler : public IQXDLLIntEvents {
 public:
  virtual ~EventHandler() = default;

  // Loading and printing that fail tell the error callback of vexa.h or the log, not this.
  virtual void OnError(int32_t /*number*/, std::u16string_view /*message*/) {}

  // ---- Mail merge and reports ----

  virtual void OnFieldGetText(int32_t /*editor*/, std::u16string_view /*name*/, IQXFieldContents*) {}
  // What the flag means depends on the state.
  virtual void OnReportState(std::u16string_view /*name*/, int32_t /*state*/, IQXReportBand*,
                             WordBool& /*flag*/) {}
  // A name in a formula. The value is that of the report's variable of this name, or 0.
  virtual void OnReadFormulaVar(std::u16string_view /*name*/, IQXReportBand*, int32_t /*runCount*/,
                                double& /*value*/) {}

  // ---- Walks and table building that the host has started; param is what it gave them ----

  virtual void OnEnumParOrStyle(bool /*isNotText*/, int32_t /*start*/, int32_t /*length*/, IQXParInterface*,
                                IQXAttrInterface*, int32_t /*param*/, WordBool& /*abort*/) {}
  virtual void OnEnumTextObj(int32_t /*type*/, std::u16string_view /*name*/, std::u16string_view /*source*/,
                             IQXTextObj*, int32_t /*param*/, WordBool& /*abort*/) {}
  virtual void OnEnumDataBlocks(IQXDataBlock*, int32_t /*param*/) {}
  // Columns and rows count from 1; the header is row -1, the footer -2. With abort no row follows this one
  // but the footer.
  virtual void OnCreateNewCell(int32_t /*column*/, int32_t /*row*/, IQXParInterface*, IQXAttrInterface*,
                               int32_t /*param*/, WordBool& /*abort*/) {}

  // The events from here on come from the middle of the library's work on the document. A handler may read,
  // and change what it is given. Calls that would edit that document otherwise, load into it or print it are
  // refused and logged. So are VEXA_Finalize and the calls that begin or end a PDF, a page or a watermark.

  // ---- Loading and saving ----

  // A linked style sheet or image is wanted: write it into the stream or load it into the image, and set ok.
  // So is a text or image for a field with \loadtext or \loadimage that a merged value has brought.
  // A text that is saved in another folder asks again for the files that it links, before it names their
  // place. One OnLoadExtImage runs at a time in the whole process, so it must not wait for another thread's.
  virtual void OnLoadExtString(int32_t /*editor*/, std::u16string_view /*path*/, std::u16string_view /*url*/,
                               IStream*, WordBool& /*ok*/) {}
  virtual void OnLoadExtImage(int32_t /*editor*/, std::u16string_view /*path*/, std::u16string_view /*url*/,
                              IQXTextObj*, WordBool& /*ok*/) {}
  virtual void OnBeforeSaveImage(int32_t /*editor*/, IQXTextWriter*, IQXTextObj*, WordBool& /*dontSave*/) {}
  virtual void OnAfterSaveImage(int32_t /*editor*/, IQXTextObj*) {}

  // ---- Layout and painting ----

  virtual void OnInitializePar(int32_t /*editor*/, IQXParInterface*) {}  // before it is measured
  // Kind 1 is the header, 2 the footer. Leave -1 for the usual one, give 0 for none, or a text block's ID.
  virtual void OnGetSpecialText(int32_t /*editor*/, int32_t /*page*/, int32_t /*kind*/, int32_t& /*block*/) {}
  virtual void OnMeasurePage(int32_t /*editor*/, int32_t /*page*/, IQXMeasurePageParam*) {}
  // The object's Params are what is printed. Here pages count from 0. Before it has its place on one, it is
  // also asked for its width, with page 1.
  virtual void OnTextObjectGetText(int32_t /*editor*/, int32_t /*page*/, IQXTextObj*) {}

  // ---- IDispatch ----

  Status QueryInterface(const Guid& id, void** object) override {
    const bool known = id == IQXDLLIntEvents::kId || id == IDispatch::kId || id == IUnknown::kId;
    *object = known ? static_cast<IQXDLLIntEvents*>(this) : nullptr;
    if (known) AddRef();
    return known ? kStatusOk : kStatusNoInterface;
  }
  int32_t AddRef() override { return -1; }
  int32_t Release() override { return -1; }
  Status GetTypeInfoCount(int32_t*) override { return kStatusNotImplemented; }
  Status GetTypeInfo(int32_t, int32_t, IUnknown**) override { return kStatusNotImplemented; }
  Status GetIDsOfNames(const Guid&, const char16_t* const*, int32_t, int32_t, int32_t*) override {
    return kStatusNotImplemented;
  }
  Status Invoke(int32_t number, const Guid&, int32_t, uint16_t, void* parameters, void*, void*,
                uint32_t*) override {
    const EventArguments& given = *static_cast<const EventArguments*>(parameters);
    switch (static_cast<HostEvent>(number)) {
      case HostEvent::Error: return Call(&EventHandler::OnError, given);
      case HostEvent::FieldGetText: return Call(&EventHandler::OnFieldGetText, given);
      case HostEvent::ReportState: return Call(&EventHandler::OnReportState, given);
      case HostEvent::EnumParOrStyle: return Call(&EventHandler::OnEnumParOrStyle, given);
      case HostEvent::EnumTextObj: return Call(&EventHandler::OnEnumTextObj, given);
      case HostEvent::InitializePar: return Call(&EventHandler::OnInitializePar, given);
      case HostEvent::LoadExtString: return Call(&EventHandler::OnLoadExtString, given);
      case HostEvent::LoadExtImage: return Call(&EventHandler::OnLoadExtImage, given);
      case HostEvent::BeforeSaveImage: return Call(&EventHandler::OnBeforeSaveImage, given);
      case HostEvent::GetSpecialText: return Call(&EventHandler::OnGetSpecialText, given);
      case HostEvent::MeasurePage: return Call(&EventHandler::OnMeasurePage, given);
      case HostEvent::AfterSaveImage: return Call(&EventHandler::OnAfterSaveImage, given);
      case HostEvent::EnumDataBlocks: return Call(&EventHandler::OnEnumDataBlocks, given);
      case HostEvent::TextObjectGetText: return Call(&EventHandler::OnTextObjectGetText, given);
      case HostEvent::CreateNewCell: return Call(&EventHandler::OnCreateNewCell, given);
      case HostEvent::ReadFormulaVar: return Call(&EventHandler::OnReadFormulaVar, given);
    }
    return kStatusNotImplemented;
  }

 private:
  template <class Type>
  static Type Unpack(const EventValue& value) {
    if constexpr (std::is_reference_v<Type>)
      return *static_cast<std::remove_reference_t<Type>*>(value.variable);
    else if constexpr (std::is_pointer_v<Type>)
      return static_cast<Type>(static_cast<void*>(value.object));
    else if constexpr (std::is_same_v<Type, std::u16string_view>)
      return WideView(value.text);
    else if constexpr (std::is_same_v<Type, bool>)
      return value.logical != 0;
    else
      return value.integer;
  }

  template <class... Types, size_t... places>
  void Call(void (EventHandler::*method)(Types...), const EventValue* first, std::index_sequence<places...>) {
    (this->*method)(Unpack<Types>(*(first - places))...);
  }

  template <class... Types>
  Status Call(void (EventHandler::*method)(Types...), const EventArguments& given) {
    if (given.count != sizeof...(Types)) return kStatusTypeMismatch;
    Call(method, given.values + given.count - 1, std::index_sequence_for<Types...>());
    return kStatusOk;
  }
};

}  // namespace vexa
