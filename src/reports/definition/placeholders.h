// The links from a document that was built of a report definition back to its elements: an object at each
// group and band, and, where the definition itself is shown, a small box for each field and variable.
#pragma once

#include <memory>
#include <string>

#include "formats/xml/xml_node.h"
#include "wordproc/core/paragraph/paragraph_object.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {

// An attribute of an element; empty or 0 when it is absent.
std::u16string TextOf(const TQXXMLOneLevel& element, std::string_view attribute);
int NumberOf(const TQXXMLOneLevel& element, std::string_view attribute);

// Reads nullptr once the element has died. It keeps its mark in the element's AnyData.
class ElementLink {
 public:
  ElementLink() = default;
  explicit ElementLink(TQXXMLOneLevel& element);
  TQXXMLOneLevel* Get() const;

 private:
  std::weak_ptr<TQXXMLOneLevel*> element_;
};

// An element that a designer can switch on and off.
class SwitchedElement {
 public:
  void Link(TQXXMLOneLevel& element, std::u16string_view path);
  TQXXMLOneLevel* XMLItem() const { return element_.Get(); }
  TQXCustomXMLTree* XMLTree() const { return XMLItem() ? XMLItem()->OwnerTree() : nullptr; }
  const std::u16string& GroupPath() const { return groupPath_; }
  int Mode() const { return mode_; }
  virtual void SetMode(int mode);  // also in the element; a locked one stays locked, and on or off

 protected:
  ~SwitchedElement() = default;

 private:
  ElementLink element_;
  std::u16string groupPath_;
  int mode_ = 0;
};

// The link of a group or band, at the paragraph of its marker. A copy of it has no element.
class TQXRepXMLParagraphObj final : public TCustomParagraphObj, public SwitchedElement {
 public:
  TQXRepXMLParagraphObj() : TCustomParagraphObj(QXPAROBJ_REPORTXML) {}
  std::unique_ptr<TCustomParagraphObj> CreateNew() const override;
  void SetMode(int mode) override;
  void ShowMode();  // in the ParFlags of its paragraph
};

// The small box for a field or variable, where the definition itself is shown.
class TQXOXMLFieldDef final : public TQXObject, public SwitchedElement {
 public:
  using TQXObject::TQXObject;
  static const TQXObjectClass kClass;
  const TQXObjectClass& Class() const override { return kClass; }
  void Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
             TQXTextObjectPaintModes modes) override;

  bool isVar = false;
};

void StartReportPlaceholders();

}  // namespace vexa
