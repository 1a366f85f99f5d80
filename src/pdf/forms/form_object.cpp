#include "pdf/forms/form_object.h"

#include <algorithm>

#include "pdf/objects/link.h"
#include "pdf/objects/page.h"
#include "pdf/objects/text_strings.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

bool BelongsHere(const TQXPDFLink& field) {
  return field.FWriteInUpdateNr <= field.Owner->FIncUpd;
}

}  // namespace

TVEXAAcroForm& FormOf(TQXPDFDeviceEX& device) {
  auto& catalog = dynamic_cast<TQXPDFCatalogEx&>(*device.FCatalog);
  if (!catalog.FAcroForm) catalog.FAcroForm = std::make_unique<TVEXAAcroForm>(&device);
  return *catalog.FAcroForm;
}

bool TVEXAAcroForm::NotEmpty() const {
  return std::any_of(FFields.begin(), FFields.end(),
                     [](const TQXPDFLink* field) { return BelongsHere(*field); });
}

// The fonts that every reader has, under the names that fields use.
void TVEXAAcroForm::WriteFieldResource() {
  TQXPDFString& resource = Owner->FieldResource();
  if (resource.FWasWritten) return;
  constexpr std::pair<std::string_view, std::string_view> kFonts[] = {
      {"Helv", "Helvetica"}, {"Cour", "Courier"}, {"Times", "Times-Roman"}, {"ZaDb", "ZapfDingbats"}};
  std::string list;
  for (auto [name, base] : kFonts) {
    if (Owner->FPDFAMode != vexaaOff) break;  // an archive names no font that it does not hold
    TQXPDFString font(Owner, u"");
    font.AsPDFCode = true;
    std::string entries =
        "/Type/Font/Name/" + std::string(name) + "/Subtype/Type1/BaseFont/" + std::string(base);
    if (name != "ZaDb") entries += "/Encoding/WinAnsiEncoding";
    font.Value = FromUtf8(entries);
    font.WriteIt();
    list += "/" + std::string(name) + " " + font.AsReferenceString();
  }
  resource.AsPDFCode = true;
  resource.Value = FromUtf8(
      "/ProcSet [ /PDF/Text ]\r/Encoding << /PDFDocEncoding << /Type/Encoding/BaseEncoding/WinAnsiEncoding "
      ">> >>\r"
      "/Font << " +
      list + ">>");
  resource.WriteIt();
}

void TVEXAAcroForm::WriteIt() {
  WriteFieldResource();
  UpdateXRef();
  Owner->RawWriteLN(ObjStart());
  if (Owner->FDeviceModesEx.Has(qxWriteNeedAppearances)) Owner->RawWriteLN("/NeedAppearances true");
  std::string fields = "/Fields [";
  for (TQXPDFLink* field : FFields)
    if (BelongsHere(*field) && !(field->FAnnotMode & kNotAField)) fields += field->AsReferenceString() + " ";
  Owner->RawWriteLN(fields + "]");
  if (Owner->FCatalog->DocMDP()) Owner->RawWriteLN("/SigFlags 3");
  Owner->RawWriteLN("/DR " + Owner->FieldResource().AsReferenceString());
  Owner->RawWriteLN("/DA (" + CleanString(EncryptStr("/Helv 0 Tf 0 g")) + ")");
  Owner->RawWriteLN(">> \rendobj");
}

// A document has one action for its opening, and an array in its place would be a destination. So the others
// follow the first one, which is the zoom of the first page where one is set.
void TQXPDFCatalogEx::WriteOpenAction() {
  if (FOpenActions.empty()) return TQXPDFCatalog::WriteOpenAction();
  auto next = FOpenActions.begin();
  std::string first = ZoomAction();
  if (first.empty()) {
    if (FOpenActions.size() == 1) return Owner->RawWriteLN("/OpenAction " + (*next)->AsReferenceString());
    first = "/S/JavaScript/JS(" + EncryptClean((*next++)->FActionCode) + ")";
  }
  std::string others;
  for (; next != FOpenActions.end(); ++next)
    others += (others.empty() ? "" : " ") + (*next)->AsReferenceString();
  Owner->RawWriteLN("/OpenAction <</Type/Action" + first + "/Next[" + others + "]>>");
}

void TQXPDFCatalogEx::WriteExtra() {
  TQXPDFCatalog::WriteExtra();
  if (TQXCustomPDFType* form = AcroForm()) Owner->RawWriteLN("/AcroForm " + form->AsReferenceString());
}

}  // namespace vexa
