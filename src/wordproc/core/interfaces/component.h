// The base of the objects that hosts get through interfaces. They live as long as their owner in the
// library, so references are not counted, and there is no type information to call them by name.
//
//   class PageSizeObject : public QXDispatch<IQXPageSize> {
//     Status Get_PageWidth(int32_t* value) override { return Answer(value, [&] { return ...; }); }
//     Status Set_PageWidth(int32_t value) override { return Guard([&] { ...; }); }
#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <string_view>
#include <type_traits>

#include "platform/runtime/component.h"
#include "platform/runtime/reason.h"
#include "vexa/host/dispatch.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TQXComComponent : public TComponent, public ISupportErrorInfo {
 public:
  using TComponent::TComponent;
  ~TQXComComponent() override;

  // An outside reference to this object, which its end clears.
  void SetPtrPtr(TQXComComponent** reference) { ptrPtr_ = reference; }

  Status QueryInterface(const Guid& id, void** object) override;
  int32_t AddRef() override { return -1; }
  int32_t Release() override { return -1; }
  Status InterfaceSupportsErrorInfo(const Guid&) override { return kStatusFalse; }

 protected:
  // The status of a method that threw.
  virtual Status SafeCallException(std::string_view) const { return kStatusUnexpected; }

  // A method without a place for its result does nothing, which the log tells.
  Status RefuseWithoutResult() const noexcept;
  // Runs the body of an interface method, so that no exception reaches the host.
  template <class Body>
  Status Guard(Body&& body) const noexcept {
    try {
      body();
      return kStatusOk;
    } catch (const std::exception& error) {
      return SafeCallException(ReasonOf(error));
    }
  }
  // The same for a method with a result, which is zero after an exception. A bool becomes a WordBool, and a
  // text a wide string that the host frees.
  template <class Result, class Body>
  Status Answer(Result* result, Body&& body) const noexcept {
    if (!result) return RefuseWithoutResult();
    *result = {};
    return Guard([&] {
      if constexpr (std::is_same_v<Result, char16_t*>)
        *result = AllocateWide(body());
      else if constexpr (std::is_same_v<decltype(body()), bool> && std::is_same_v<Result, WordBool>)
        *result = ToWordBool(body());
      else
        *result = static_cast<Result>(body());
    });
  }

 private:
  TQXComComponent** ptrPtr_ = nullptr;
};

using TQXRTFDataCollectionStatus =
    std::function<void(TObject* sender, int code, std::u16string_view message, uint32_t time)>;

// Logs what its methods throw under the name that Class() gives, and the host hears of no failure.
class TQXComponent : public TQXComComponent {
 public:
  using TQXComComponent::TQXComComponent;
  const ClassInfo& Class() const override { return kClass; }
  static const ClassInfo kClass;

  TQXRTFDataCollectionStatus OnStatus;
  TQXRTFDataCollectionBase* DataCol() const { return dataCol_; }
  void SetDataCol(TQXRTFDataCollectionBase* document) { dataCol_ = document; }

 protected:
  Status SafeCallException(std::string_view message) const override;

 private:
  TQXRTFDataCollectionBase* dataCol_ = nullptr;
};

// A component with one interface that derives from IDispatch and has its identity in kId.
template <class Interface>
class QXDispatch : public TQXComponent, public Interface {
 public:
  using TQXComponent::TQXComponent;

  Status QueryInterface(const Guid& id, void** object) override {
    if (!object || (id != Interface::kId && id != IDispatch::kId && id != IUnknown::kId))
      return TQXComponent::QueryInterface(id, object);
    *object = static_cast<Interface*>(this);
    return kStatusOk;
  }
  int32_t AddRef() override { return TQXComponent::AddRef(); }
  int32_t Release() override { return TQXComponent::Release(); }

  Status GetTypeInfoCount(int32_t* count) override {
    return Answer(count, [] { return 0; });
  }
  Status GetTypeInfo(int32_t, int32_t, IUnknown** info) override {
    if (info) *info = nullptr;
    return kStatusNotImplemented;
  }
  Status GetIDsOfNames(const Guid&, const char16_t* const*, int32_t, int32_t, int32_t*) override {
    return kStatusNotImplemented;
  }
  Status Invoke(int32_t, const Guid&, int32_t, uint16_t, void*, void*, void*, uint32_t*) override {
    return kStatusNotImplemented;
  }
};

}  // namespace vexa
