// A font with its colours. One that is bound to a document writes through to the document's default
// attributes, and answers with theirs where they define a value.
#pragma once

#include <string>
#include <string_view>

#include "platform/images/bitmap.h"
#include "platform/runtime/object.h"
#include "wordproc/core/attributes/codes.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TQXFont : public TPersistent {
 public:
  explicit TQXFont(TQXRTFDataCollectionBase* parent = nullptr) : parent_(parent) {}

  TQXRTFDataCollectionBase* Parent() const { return parent_; }
  void SetParent(TQXRTFDataCollectionBase* document) { parent_ = document; }

  std::u16string Name() const;
  void SetName(std::u16string_view name);
  float Size() const;  // points
  void SetSize(float size);
  WrtStyle Style() const;
  void SetStyle(WrtStyle style);
  Colour Color() const;
  void SetColor(Colour colour);
  Colour BKColor() const;
  void SetBKColor(Colour colour);
  bool UseBKColor() const { return useBackground_; }  // AssignTo passes the background on to attributes
  void SetUseBKColor(bool use) { useBackground_ = use; }
  int Charset() const { return charset_; }  // -1 for none
  void SetCharset(int charset) { charset_ = charset; }
  bool Active() const { return active_; }
  void SetActive(bool active) { active_ = active; }

  void Clear();  // the default font of the process
  void Apply();  // writes the own values into the document again

  // From and to another of these or a TFont; other objects are ignored.
  void Assign(const TPersistent* source) override;
  void AssignTo(TPersistent& target) const override;
  void AssignTo(TQXAbstractCharAttrInterface& target) const;

 private:
  TQXAbstractCharAttrInterface* Bound() const;

  TQXRTFDataCollectionBase* parent_;
  std::u16string name_;
  float size_ = 0;
  WrtStyle style_;
  Colour colour_ = kNoColour;
  Colour background_ = kNoColour;
  int charset_ = -1;
  bool useBackground_ = false;
  bool active_ = false;
};

}  // namespace vexa
