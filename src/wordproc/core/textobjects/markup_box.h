// What an embedded object that shows HTML or XML offers beside its picture. It derives from this too.
#pragma once

#include <string>
#include <string_view>

#include "wordproc/core/textobjects/object.h"

namespace vexa {

class MarkupBox {
 public:
  virtual std::u16string Markup() const = 0;
  virtual void SetMarkup(std::u16string_view markup) = 0;
  virtual std::u16string ParStyleGroup() const = 0;
  virtual void SetParStyleGroup(std::u16string_view group) = 0;

 protected:
  ~MarkupBox() = default;
};

inline MarkupBox* AsMarkupBox(TQXObject* object) {
  return dynamic_cast<MarkupBox*>(object);
}

}  // namespace vexa
