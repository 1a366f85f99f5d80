// What most objects of a class lack: made for the first value that is not the usual one.
#pragma once

#include <memory>
#include <utility>

namespace vexa {

template <class Part>
class RarePart {
 public:
  explicit operator bool() const { return part_ != nullptr; }
  const Part& Read() const { return part_ ? *part_ : Usual(); }
  Part& Need() {
    if (!part_) part_ = std::make_unique<Part>();
    return *part_;
  }
  template <class Value, class Given>
  void Set(Value Part::*member, Given&& value) {
    if (Read().*member != value) Need().*member = std::forward<Given>(value);
  }

 private:
  static const Part& Usual() {
    static const Part& usual = *new Part;
    return usual;
  }

  std::unique_ptr<Part> part_;
};

}  // namespace vexa
