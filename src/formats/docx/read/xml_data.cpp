#include "formats/docx/read/xml_data.h"

#include <algorithm>

#include "platform/runtime/numbers.h"

namespace vexa::docx {
namespace {

std::string PlaceOf(int parent, std::string_view name, int position) {
  return IntToStr(parent) + '/' + std::string(name) + '/' + IntToStr(position);
}

std::string_view WithoutPrefix(std::string_view name) {
  return name.substr(name.find(':') + 1);
}

}  // namespace

XmlData::XmlData(std::string_view utf8) : xml_(utf8) {
  TQXDOCXReadState xml(xml_);
  if (const auto root = xml.Root()) Add(xml, *root, 0, 1);
  if (xml.CutShort()) elements_.clear();
}

void XmlData::Add(TQXDOCXReadState& xml, const TQXDOCXHTMLTag& tag, int parent, int position) {
  const int number = static_cast<int>(elements_.size()) + 1;
  Element& element = elements_[PlaceOf(parent, tag.name, position)];
  element = {number, tag, std::u16string(xml.TextOf(tag))};
  std::unordered_map<std::string_view, int> positions;
  xml.ForChildren(tag,
                  [&](const TQXDOCXHTMLTag& child) { Add(xml, child, number, ++positions[child.name]); });
  if (!positions.empty()) element.text.clear();
}

std::u16string XmlData::ValueAt(std::string_view path) const {
  const Element* element = nullptr;
  while (path.starts_with('/')) {
    path.remove_prefix(1);
    std::string_view step = path.substr(0, path.find('/'));
    path.remove_prefix(step.size());
    if (element && path.empty() && step == "text()") break;
    if (element && path.empty() && step.starts_with('@'))
      return element->tag.Text(WithoutPrefix(step.substr(1)));
    int position = 1;
    if (const size_t open = step.find('['); open != step.npos && step.ends_with(']')) {
      position = StrToIntDef(step.substr(open + 1, step.size() - open - 2), 0);
      step = step.substr(0, open);
    }
    const auto found = elements_.find(PlaceOf(element ? element->number : 0, WithoutPrefix(step), position));
    if (found == elements_.end()) return {};
    element = &found->second;
  }
  return element && path.empty() ? element->text : std::u16string();
}

}  // namespace vexa::docx
