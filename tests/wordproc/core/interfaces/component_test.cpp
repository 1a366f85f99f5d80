/*
 * Checks how a component turns an exception into a status code and a log entry, and how it answers
 * queries for interfaces. One small component, whose single method throws, serves both tests.
 */
#include "wordproc/core/interfaces/component.h"

#include <gtest/gtest.h>

#include "wordproc/core/basics/exception_log.h"

namespace vexa {
namespace {

struct IFailing : IDispatch {
  static constexpr Guid kId{1};
  virtual Status Fail(int32_t* result) = 0;
};

struct FailingComponent final : QXDispatch<IFailing> {
  Status Fail(int32_t* result) override {
    return Answer(result, []() -> int { throw Error("no luck"); });
  }
};

TEST(Component, ExceptionsAreLoggedAndNeverReachTheHost) {
  FailingComponent component;
  // The 5 lets the test see that the result is overwritten: after the throw it has to read 0.
  int32_t result = 5;
  EXPECT_EQ(component.Fail(&result), kStatusOk);
  EXPECT_EQ(result, 0);
  EXPECT_EQ(QXExceptionLog().back(), "[TQXComponent] no luck");

  EXPECT_EQ(component.Fail(nullptr), kStatusUnexpected);
  EXPECT_TRUE(QXExceptionLog().back().starts_with("[TQXComponent] A method did nothing"));
}

TEST(Component, AnswersForItsInterfacesAndClearsTheReferenceToIt) {
  auto component = std::make_unique<FailingComponent>();
  void* found = nullptr;
  EXPECT_EQ(component->QueryInterface(IFailing::kId, &found), kStatusOk);
  EXPECT_EQ(found, static_cast<IFailing*>(component.get()));
  ASSERT_EQ(component->QueryInterface(ISupportErrorInfo::kId, &found), kStatusOk);
  // Error info is offered as an interface of its own, yet it says no for IFailing.
  EXPECT_EQ(static_cast<ISupportErrorInfo*>(found)->InterfaceSupportsErrorInfo(IFailing::kId), kStatusFalse);
  EXPECT_EQ(component->QueryInterface(Guid{2}, &found), kStatusNoInterface);

  // The component is told the address of this pointer and clears it when destroyed, so the pointer
  // has to outlive the component.
  TQXComComponent* reference = component.get();
  component->SetPtrPtr(&reference);
  component.reset();
  EXPECT_EQ(reference, nullptr);
}

}  // namespace
}  // namespace vexa
