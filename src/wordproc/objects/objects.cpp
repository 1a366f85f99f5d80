#include "wordproc/objects/objects.h"

#include "wordproc/core/io/registry.h"
#include "wordproc/objects/annotation.h"
#include "wordproc/objects/data_container.h"
#include "wordproc/objects/form_field.h"
#include "wordproc/objects/shape.h"
#include "wordproc/objects/text_box.h"

namespace vexa {
namespace {

const std::initializer_list<const TQXObjectClass*> kObjectClasses = {
    &TQXOImage::kClass,       &TQXOShape::kClass,      &TQXODataContainer::kClass,
    &TQXOEditControl::kClass, &TQXORTFTextBox::kClass, &TQXOAnnotation::kClass,
};

}  // namespace

void StartObjects() {
  QuorileGlobalEnviroment->DefaultImageClass = &TQXOImage::kClass;
  QuorileGlobalEnviroment->RegisterQXObject(kObjectClasses);
  QXFormFieldPaintHook = QXFormFieldPaint;
}

}  // namespace vexa
