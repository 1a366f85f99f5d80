// Controls for plain text that are bound to data of the package. Programs fill in templates by replacing the
// data alone, so these count, not the words that were saved with the control.
#include <algorithm>
#include <utility>

#include "formats/docx/package.h"
#include "formats/docx/read/reading.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/restored.h"
#include "platform/text/unicode.h"

namespace vexa::docx {

void Reading::ReadControl(const Tag& tag) {
  std::optional<Tag> text, binding;
  xml_->ForChildren(tag, [&](const Tag& part) {
    if (part.kind == qxdocx_sdtPr) {
      xml_->ForChildren(part, [&](const Tag& property) {
        if (property.Is(qxdoc_prefix_w, "text")) text = property;
        if (property.Is(qxdoc_prefix_w, "dataBinding")) binding = property;
      });
      return;
    }
    std::u16string saved;
    int paragraphs = 0;
    if (!part.Is(qxdoc_prefix_w, "sdtContent") || !text || !binding ||
        !xml_->LookAhead([&] { return HoldsPlainText(part, saved, paragraphs); }))
      return ReadElement(part);
    std::u16string value = BoundValue(*binding);
    if (!text->IsTrue("multiLine")) std::ranges::replace(value, u'\n', u' ');
    const bool isNew = !Trim(value).empty() && Trim(value) != Trim(saved);
    const Restored outer(valueOfControl_, isNew ? &value : nullptr);
    ReadElement(part);
  });
}

// Words in one paragraph at most. What else a control holds would be lost with them.
bool Reading::HoldsPlainText(const Tag& parent, std::u16string& text, int& paragraphs) {
  bool isPlain = true;
  xml_->ForChildren(parent, [&](const Tag& tag) {
    switch (tag.kind) {
      case qxdocx_t: text += xml_->TextOf(tag); break;
      case qxdocx_tab: text += u'\t'; break;
      case qxdocx_br:
      case qxdocx_cr: text += u'\n'; break;
      case qxdocx_noBreakHyphen: text += u'-'; break;
      case qxdocx_p: isPlain = ++paragraphs == 1 && HoldsPlainText(tag, text, paragraphs); break;
      case qxdocx_tc:
      case qxdocx_r: isPlain = HoldsPlainText(tag, text, paragraphs); break;
      case qxdocx_pPr:
      case qxdocx_rPr:
      case qxdocx_tcPr:
      case qxdocx_bookmarkStart:
      case qxdocx_bookmarkEnd: break;
      default:
        isPlain = tag.Is(qxdoc_prefix_w, "proofErr") || tag.Is(qxdoc_prefix_w, "lastRenderedPageBreak");
    }
    return isPlain;
  });
  return isPlain;
}

// In the look of the first run, in place of all that the control holds.
void Reading::PrintValueOfControl() {
  const std::u16string value = std::exchange(*valueOfControl_, {});
  for (size_t at = 0; at < value.size(); ++at) {
    const size_t end = std::min(value.find(u'\n', at), value.size());
    PrintText(std::u16string_view(value).substr(at, end - at));
    if ((at = end) < value.size()) ReadBreak({});
  }
}

std::u16string Reading::BoundValue(const Tag& binding) {
  if (partOfData_.empty()) {
    partOfData_[u"{6c3c8bc8-f283-45ae-878a-bab7291924a1}"] = package_.PartOf(qxdocx_CorePropertiesXML);
    partOfData_[u"{6668398d-a668-4e3e-a5eb-62b341d839f1}"] = package_.PartOf(qxdocx_AppPropertiesXML);
    for (const std::u16string& part : dataParts_)
      if (const XmlData* properties = DataOf(package_.RelationsOf(part).propertiesOfData))
        partOfData_.try_emplace(FoldAscii(properties->ValueAt("/datastoreItem/@itemID")), part);
  }
  const auto part = partOfData_.find(FoldAscii(binding.Text("storeItemID")));
  const XmlData* data = part != partOfData_.end() ? DataOf(part->second) : nullptr;
  return data ? data->ValueAt(binding.Word("xpath")) : std::u16string();
}

// nullptr for what is missing.
const XmlData* Reading::DataOf(const std::u16string& part) {
  const auto [entry, isNew] = data_.try_emplace(part);
  TMemoryStream bytes;
  if (isNew && !part.empty() && package_.Extract(part, bytes)) {
    std::string storage;
    entry->second = std::make_unique<XmlData>(XmlAsUtf8(bytes.Bytes(), storage));
  }
  return entry->second.get();
}

}  // namespace vexa::docx
