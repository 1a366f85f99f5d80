// Links, form widgets and all other annotations: a dictionary body that gets its destination when it is
// written.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "pdf/objects/object.h"
#include "platform/runtime/types.h"

namespace vexa {

struct LinkTarget;

// Bits of the mode that a host gives an annotation.
enum AnnotationMode : int32_t {
  kSignatureField = 1,
  kCountedFromBottom = 2,
  kNotAField = 0x2000,  // the form does not list it
};

class TQXPDFLink : public TQXCustomPDFType {
 public:
  explicit TQXPDFLink(TQXPDFFile* owner);
  std::string AsString() override;
  void WriteIt() override;

  int32_t ID() const { return FID; }

  LinkTarget* FPlace = nullptr;  // inside the document; may be defined on a later page
  std::string FValueStr;
  int32_t FAnnotMode = 0;  // as given to the operation that made it
  TQXPDFPage* FUsedOnPage = nullptr;
  TQXPDFLink* FPopup = nullptr;
  std::unique_ptr<TQXPDFString> FFieldResoure;
  bool FLinkErrorReported = false;

 private:
  int32_t FID;
};

// Gives an annotation to the document, and to the page that shows it, when there is one.
TQXPDFLink* PlaceAnnotation(std::unique_ptr<TQXPDFLink> annotation, TQXPDFPage* page);
// A distance from the top of the page in points, counted from its bottom.
int32_t FromBottom(const TQXPDFFile& device, int32_t y);
// "/Rect [left bottom right top]" of a rectangle in points from the top of the page.
std::string AnnotationRect(const TQXPDFFile& device, const TQXRect& R);

}  // namespace vexa
