// The exceptions of the library. Their texts are fixed and English; none crosses an exported function.
#pragma once

#include <stdexcept>
#include <string>

namespace vexa {

class Error : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

class StreamError : public Error {
 public:
  using Error::Error;
};

class ConvertError : public Error {
 public:
  using Error::Error;
};

}  // namespace vexa
