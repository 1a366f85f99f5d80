// Calls the methods of the host's interfaces with seeded random arguments: nulls, extremes and stale
// references. The arguments follow from a method's type, so an interface needs only its list:
//
//   using Listed = IQXPageSize;
//   calls.Add<Listed>([&] { return pageSize; }, {HOST_METHOD(Get_PageWidth), HOST_METHOD(Set_PageWidth)});
//   calls.Run(500);
//
// A last argument that points somewhere is the result, and the test fails unless it is written. With the
// environment variable TRACE_CALLS every call is printed before it is made.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <functional>
#include <numeric>
#include <random>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "platform/text/code_pages.h"
#include "vexa/host/dispatch.h"
#include "vexa/host/editor.h"

#define HOST_METHOD(name) \
  { #name, &Listed::name }

namespace vexa {

class RandomCalls {
 public:
  template <class Interface>
  struct Method {
    template <class... Parameters>
    Method(const char* methodName, Status (Interface::*method)(Parameters...))
        : name(methodName),
          call([method](RandomCalls& calls, Interface& object) { calls.Call(object, method); }) {}

    const char* name;
    std::function<void(RandomCalls&, Interface&)> call;
  };

  explicit RandomCalls(unsigned seed) : random_(seed) {}

  // From 0, unless the environment variables FIRST_SEED and SEEDS choose other runs.
  static std::vector<int> Seeds(int usualCount) {
    const auto setting = [](const char* name, int usual) {
      return std::getenv(name) ? std::atoi(std::getenv(name)) : usual;
    };
    std::vector<int> seeds(setting("SEEDS", usualCount));
    std::iota(seeds.begin(), seeds.end(), setting("FIRST_SEED", 0));
    return seeds;
  }

  // The object is asked for before each call; null skips the call.
  template <class Interface>
  void Add(std::function<Interface*()> object, const std::vector<Method<Interface>>& methods) {
    for (const Method<Interface>& method : methods)
      entries_.push_back({method.name, [this, object, call = method.call] {
                            if (Interface* target = object()) call(*this, *target);
                          }});
  }

  // Also from inside an event.
  void Run(int count) {
    for (; count > 0 && !testing::Test::HasFailure(); --count) Make(entries_[Below(entries_.size())]);
  }
  void RunEach() {
    for (const Entry& entry : entries_) Make(entry);
  }
  size_t Below(size_t count) { return random_() % count; }

  std::vector<std::u16string> texts = {u"",
                                       u"a",
                                       u"two words",
                                       u"x\ry\tz",
                                       u"\r\n\f\b\x7F\x01\x02",
                                       u"*",
                                       u"%d%s%n",
                                       u"\u4E2D\xD800",
                                       u"RTF",
                                       u"HTML",
                                       u"AUTO",
                                       u"ANSI",
                                       u"1",
                                       u"{\\rtf1 r\\par\\trowd\\cellx900\\intbl c\\cell\\row}",
                                       u"<table><tr><td><b>h</b></table>",
                                       u"CharFontSize:900;IndentLeft:99;"};
  std::vector<IUnknown*> objects = {nullptr};  // for arguments that are interfaces
  // Methods that get no numbers of middle size, since their work rightly grows with them.
  std::set<std::string> sparing;
  std::set<std::string> writesFiles;  // these get only the empty text, and scratchFile
  std::u16string scratchFile;
  std::set<std::string> readsResult;  // their last argument may go in, and stay as it is
  std::function<void(const std::string& method)> afterCall;

 private:
  struct Entry {
    std::string name;
    std::function<void()> call;
  };

  // What a call keeps for one argument.
  template <class Type>
  struct Argument {
    explicit Argument(RandomCalls& calls) : value(calls.Pick<Type>()) {}
    Type Pass() { return value; }
    void Finish(RandomCalls&, bool) {}
    Type value;
  };
  template <class Type>
  requires(!std::is_const_v<Type> && !std::is_base_of_v<IUnknown, Type> &&
           !std::is_void_v<Type>) struct Argument<Type*> {
    explicit Argument(RandomCalls& calls) : null(calls.Below(50) == 0) {
      std::memset(&value, kUnwritten, sizeof value);
    }
    Type* Pass() { return null ? nullptr : &value; }
    void Finish(RandomCalls& calls, bool isResult) {
      const std::string_view bytes(reinterpret_cast<const char*>(&value), sizeof value);
      if (bytes.find_first_not_of(kUnwritten) == bytes.npos) {
        EXPECT_TRUE(null || !isResult || calls.readsResult.contains(calls.method_)) << "no result";
      } else if constexpr (std::is_same_v<Type, char16_t*>) {
        FreeWide(value);
      } else if constexpr (std::is_same_v<Type, HostVariant>) {
        if (value.kind == HostVariant::kBytes) FreeWide(static_cast<char16_t*>(value.bytes));
      } else if constexpr (std::is_same_v<Type, int64_t> || std::is_same_v<Type, int32_t>) {
        if (value > 1000 && (sizeof value == 8 || calls.method_ == "InsertNewObject"))
          calls.references_.push_back(value);
      }
    }
    bool null;
    Type value;
  };
  static constexpr char kUnwritten = 0x5B;

  void Make(const Entry& entry) {
    SCOPED_TRACE(entry.name);
    method_ = entry.name;
    entry.call();
    if (afterCall) afterCall(entry.name);
  }

  template <class Interface, class... Parameters>
  void Call(Interface& object, Status (Interface::*method)(Parameters...)) {
    const size_t textsBefore = liveTexts_.size();
    std::tuple<Argument<Parameters>...> arguments{Argument<Parameters>(*this)...};
    if (trace_) std::fprintf(stderr, "%s(%s)\n", method_.c_str(), printed_.c_str());
    printed_.clear();
    std::apply(
        [&](auto&... each) {
          (object.*method)(each.Pass()...);
          [[maybe_unused]] size_t place = 0;
          (each.Finish(*this, ++place == sizeof...(each)), ...);
        },
        arguments);
    liveTexts_.resize(textsBefore);
  }

  int32_t Number() {
    constexpr int32_t kMiddle[] = {33, 35, 36, 64, 100, 128, 175, 176, 255, 256, 1440, 65535, -1440};
    constexpr int32_t kExtreme[] = {INT32_MAX, INT32_MIN, INT32_MAX - 1, 1 << 24, 7 << 24, (1 << 23) - 1};
    const size_t choice = Below(20);
    if (choice == 0) return kExtreme[Below(std::size(kExtreme))];
    if (choice < 3 && !sparing.contains(method_))
      return choice == 1 ? kMiddle[Below(std::size(kMiddle))] : Below(180);
    return choice < 12 ? Below(4) : static_cast<int32_t>(Below(22)) - 3;
  }

  template <class Type>
  Type Pick() {
    if constexpr (std::is_same_v<Type, WideArgument>) {
      const std::u16string text = !writesFiles.contains(method_) ? texts[Below(texts.size())]
                                  : Below(2)                     ? scratchFile
                                                                 : u"";
      printed_ += testing::PrintToString(ToUtf8(text)) + " ";
      return liveTexts_.emplace_back(text).Get();
    } else if constexpr (std::is_same_v<Type, IUnknown*>) {
      return objects[Below(objects.size())];
    } else if constexpr (std::is_pointer_v<Type>) {
      return nullptr;
    } else {
      Type value = static_cast<Type>(Number());
      if constexpr (std::is_same_v<Type, WordBool>) value = ToWordBool(Below(2));
      if constexpr (std::is_same_v<Type, int64_t>) {
        if (Below(3) > 0)
          value = references_[references_.size() - 1 - Below(std::min<size_t>(references_.size(), 8))];
      }
      printed_ += std::to_string(+value) + " ";
      return value;
    }
  }

  std::mt19937 random_;
  std::vector<Entry> entries_;
  std::vector<int64_t> references_ = {1001, INT64_MAX, INT64_MIN};  // and those that methods have answered
  std::vector<WideString> liveTexts_;
  std::string method_, printed_;
  const bool trace_ = std::getenv("TRACE_CALLS");
};

}  // namespace vexa
