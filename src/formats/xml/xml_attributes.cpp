// The attributes of a node: texts and numbers, read and changed.
#include <algorithm>

#include "formats/xml/xml_tree.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// The decimal digits at the start of a text.
std::string_view LeadingDigits(std::string_view text) {
  size_t count = 0;
  while (count < text.size() && text[count] >= '0' && text[count] <= '9') ++count;
  return text.substr(0, count);
}

bool Contains(std::span<const std::string> names, std::string_view name) {
  return std::any_of(names.begin(), names.end(),
                     [&](const std::string& other) { return SameText(other, name); });
}

// In a list with commas between the names.
bool IsListed(std::string_view list, std::string_view name) {
  // Blanks are not trimmed, so "a, b" lists "a" and " b".
  while (!list.empty()) {
    std::string_view item = list.substr(0, list.find(','));
    if (SameText(item, name)) return true;
    // The last name has no comma behind it, so the step is limited to what is left: "a,b" loses
    // two characters, then one.
    list.remove_prefix(std::min(item.size() + 1, list.size()));
  }
  return false;
}

}  // namespace

// The list is made at the first change. Until then params_ is null, so methods that only read must
// test it or go by ParamCount().
TQXXMLParams& TQXXMLOneLevel::Params() {
  if (!params_) params_ = std::make_unique<TQXXMLParams>();
  return *params_;
}

// --- reading

std::optional<std::string_view> TQXXMLOneLevel::FindParam(std::string_view name) const {
  // A node without a list and a list without the name both give nullopt. An attribute that is
  // there but empty gives an empty text, which callers can tell from a missing one through
  // HasParam.
  int index = params_ ? params_->IndexOfName(name) : -1;
  if (index < 0) return std::nullopt;
  return params_->Value(index);
}

bool TQXXMLOneLevel::HasParam(std::string_view name) const {
  return FindParam(name).has_value();
}

bool TQXXMLOneLevel::HasParam(std::string_view name, std::string_view value) const {
  auto found = FindParam(name);
  return found && SameText(*found, value);
}

std::string TQXXMLOneLevel::GetParamValue(std::string_view name) const {
  return std::string(FindParam(name).value_or(""));
}

// A missing attribute empties the caller's text; only the answer tells it from an empty value.
bool TQXXMLOneLevel::GetParam(std::string_view name, std::string& value) const {
  value = GetParamValue(name);
  return HasParam(name);
}

// An empty value does not end the search: it goes on through the parents as if the attribute were
// missing.
std::string TQXXMLOneLevel::GetInheritedParamValue(std::string_view name) const {
  for (const TQXXMLOneLevel* node = this; node; node = node->parent_)
    if (std::string value = node->GetParamValue(name); !value.empty()) return value;
  return {};
}

// Reads the number at the start and ignores what follows: "12px" gives 12. For "-5pt" the sign
// counts as one character, so the first two, "-5", are converted. A text such as "auto" gives 0,
// not the default, which stands for a missing or empty value and for digits that StrToIntDef
// rejects.
int32_t TQXXMLOneLevel::ParamValueDef(std::string_view name, int32_t defaultValue) const {
  std::string_view value = FindParam(name).value_or("");
  if (value.empty()) return defaultValue;
  if (value[0] == '$') return StrToIntDef(value, defaultValue);
  bool negative = value[0] == '-';
  std::string_view digits = LeadingDigits(value.substr(negative));
  return digits.empty() ? 0 : StrToIntDef(value.substr(0, digits.size() + negative), defaultValue);
}

double TQXXMLOneLevel::ParamValueDef(std::string_view name, double defaultValue) const {
  std::string_view value = FindParam(name).value_or("");
  if (value.empty()) return defaultValue;
  if (value[0] == '$') {
    // Converting twice with different fallbacks shows whether the text is a number at all. If it
    // is not, the results are 0 and 1, which differ, and the default is returned.
    int32_t number = StrToIntDef(value, 0);
    return number == StrToIntDef(value, 1) ? number : defaultValue;
  }
  // The length grows over sign, whole digits, point and fraction. For "-1.5em" it goes from 1 to 2
  // and then to 4, so "-1.5" is parsed. Without a digit before the point, as in ".5", the result
  // is 0.
  size_t length = value[0] == '-';
  size_t whole = LeadingDigits(value.substr(length)).size();
  if (whole == 0) return 0;
  length += whole;
  if (length < value.size() && value[length] == '.')
    length += 1 + LeadingDigits(value.substr(length + 1)).size();
  return ParseFloat(value.substr(0, length)).value_or(defaultValue);
}

// Unlike the numeric forms, this one returns an attribute that is present but empty as it is; the
// default is for a missing one.
std::string TQXXMLOneLevel::ParamValueDef(std::string_view name, std::string_view defaultValue) const {
  return std::string(FindParam(name).value_or(defaultValue));
}

double TQXXMLOneLevel::GetParamFValue(std::string_view name) const {
  double value = 0;
  GetParamFValueDef(name, value);
  return value;
}

// The caller's value stays untouched if there is no number, which is why GetParamFValue starts
// from 0.
bool TQXXMLOneLevel::GetParamFValueDef(std::string_view name, double& value) const {
  auto number = ParseFloat(FindParam(name).value_or(""));
  if (number) value = *number;
  return number.has_value();
}

// A missing attribute compares like an empty one, so asking for an empty value is also true when
// there is none.
bool TQXXMLOneLevel::ParamvalueIs(std::string_view name, std::string_view value) const {
  return SameText(FindParam(name).value_or(""), value);
}

bool TQXXMLOneLevel::ParamvalueUndefinedOr(std::string_view name, std::string_view value) const {
  std::string_view found = FindParam(name).value_or("");
  return found.empty() || SameText(found, value);
}

// Each attribute brings its own leading blank, so the result can directly follow a tag name, as in
// ' a="1" b="2"'. Lines without a name and excluded names are left out.
std::string TQXXMLOneLevel::ParamsAsXMLValue(std::string_view exclude,
                                             const TQXXMLModifyParamOnTheFly& modify) const {
  std::string text;
  for (int i = 0; i < ParamCount(); ++i) {
    std::string_view name = params_->Name(i);
    if (name.empty() || IsListed(exclude, name)) continue;
    // The hook gets a copy, so its changes reach the markup but not the node.
    std::string value(params_->Value(i));
    if (modify) modify(name, value);
    ((((text += ' ') += name) += "=\"") += value) += '"';
  }
  return text;
}

// --- changing

void TQXXMLOneLevel::SetParamValue(std::string_view name, std::string_view value) {
  MarkModified();
  // Params() creates the list if needed, so params_ can be used below.
  int index = Params().IndexOfName(name);
  if (index < 0)
    params_->Add(name, value);
  else
    params_->SetLine(index, name, value);
}

void TQXXMLOneLevel::SetParamFValue(std::string_view name, double value) {
  SetParamValue(name, FormatGeneral(value, kXMLFloatDigits));
}

// Without overwrite an attribute that exists is kept even if its value is empty.
void TQXXMLOneLevel::AddParam(std::string_view name, std::string_view value, bool overwrite) {
  if (overwrite || !HasParam(name)) SetParamValue(name, value);
}

void TQXXMLOneLevel::AddParamI(std::string_view name, int32_t value, bool overwrite) {
  AddParam(name, IntToStr(value), overwrite);
}

void TQXXMLOneLevel::AddParamF(std::string_view name, double value, bool overwrite) {
  AddParam(name, FormatGeneral(value, kXMLFloatDigits), overwrite);
}

void TQXXMLOneLevel::AddParamDef(std::string_view name, std::string_view value,
                                 std::string_view defaultValue) {
  // A value equal to the default is expressed by having no attribute. This comparison is exact, so
  // "Left" is stored although the default is "left".
  if (value == defaultValue)
    ParamDelete(name);
  else
    SetParamValue(name, value);
}

// No search for the name takes place, so a second attribute of the same name can arise.
// SetParamValue is the form that replaces.
void TQXXMLOneLevel::AppendParam(std::string_view name, std::string_view value) {
  MarkModified();
  Params().Add(name, value);
}

void TQXXMLOneLevel::AppendParam(std::string_view name, int32_t value) {
  AppendParam(name, IntToStr(value));
}
void TQXXMLOneLevel::AppendParam(std::string_view name, double value) {
  AppendParam(name, FormatGeneral(value, kXMLFloatDigits));
}

void TQXXMLOneLevel::AddParams(std::span<const std::string> params, bool overwrite) {
  // Asked before the loop, since the first added line would change the answer. An empty node takes
  // the lines as they are, including those without a value; otherwise each line must have a value
  // and goes through AddParam.
  bool wasEmpty = ParamCount() == 0;
  for (const std::string& line : params) {
    const auto parts = SplitNameValue(line);
    if (wasEmpty)
      Params().Add(line);
    else if (parts.hasValue)
      AddParam(parts.name, parts.value, overwrite);
  }
}

void TQXXMLOneLevel::ParamvalueToggle(std::string_view name, std::string_view value1,
                                      std::string_view value2) {
  int index = params_ ? params_->IndexOfName(name) : -1;
  if (index < 0) return;
  // Whatever is not value2 becomes value2. With "on" and "off", "off" turns into "on", while "on"
  // and other texts turn into "off". A missing attribute is not created.
  std::string_view value = SameText(params_->Value(index), value2) ? value1 : value2;
  params_->SetLine(index, name, value);
}

void TQXXMLOneLevel::ParamDelete(std::string_view name) {
  // Going backwards keeps the indexes still to be visited valid after a deletion, and every line
  // with that name goes. Lines without a value stay.
  for (int i = ParamCount() - 1; i >= 0; --i)
    if (SplitNameValue(params_->Line(i)).hasValue && SameText(params_->Name(i), name)) params_->Delete(i);
}

void TQXXMLOneLevel::MergeParams(const TQXXMLParams& source) {
  for (int i = 0; i < source.Count(); ++i)
    if (SplitNameValue(source.Line(i)).hasValue) SetParamValue(source.Name(i), source.Value(i));
}

// --- several elements at once

void TQXXMLOneLevel::ReadParams(const TQXXMLOneLevel& source, bool all, std::string_view neutral,
                                std::span<const std::string> except) {
  // With all set, the source's attributes are copied over. Without it, names the node lacks are
  // passed over and values that differ become neutral. If size="2" was copied first and a second
  // source has size="3", size ends up as neutral, while equal values remain. Attributes that the
  // source lacks are not touched.
  for (int i = 0; i < source.ParamCount(); ++i) {
    std::string_view name = source.params_->Name(i), value = source.params_->Value(i);
    if (Contains(except, name)) continue;
    int index = Params().IndexOfName(name);
    if (index < 0 && all)
      params_->Add(source.params_->Line(i));
    else if (index >= 0 && (all || !SameText(params_->Value(index), value)))
      params_->SetLine(index, name, all ? value : neutral);
  }
}

void TQXXMLOneLevel::WriteParams(TQXXMLOneLevel& target, std::string_view neutral,
                                 std::span<const std::string> except, bool onlyOverwrite) const {
  for (int i = 0; i < ParamCount(); ++i) {
    std::string_view name = params_->Name(i), value = params_->Value(i);
    // A neutral value stands for no single value, so the target keeps its own.
    if (value == neutral || Contains(except, name)) continue;
    int index = target.Params().IndexOfName(name);
    // The whole line is copied, so the target also takes over the spelling of the name. With
    // onlyOverwrite, attributes that the target lacks are not added.
    if (index >= 0)
      target.params_->SetLine(index, params_->Line(i));
    else if (!onlyOverwrite)
      target.params_->Add(params_->Line(i));
  }
}

// --- one attribute of all children with a name

int TQXXMLOneLevel::ElementsAsStringsGet(TStringList& target, std::string_view elementName,
                                         std::string_view paramName) const {
  TStringList present;
  present.Append(target);
  // The copy is sorted for the lookups, while target keeps its own order.
  present.SetSorted(true);
  int count = 0;
  target.BeginUpdate();
  for (const auto& child : children_) {
    if (!SameText(child->name_, elementName)) continue;
    std::u16string value = Decode(child->GetParamValue(paramName));
    if (present.IndexOf(value) >= 0) continue;
    target.Add(value);
    ++count;
  }
  target.EndUpdate();
  return count;
}

int TQXXMLOneLevel::ElementsAsStringsSet(const TStringList& source, std::string_view elementName,
                                         std::string_view paramName) {
  TStringList present;
  present.SetSorted(true);
  for (const auto& child : children_)
    if (SameText(child->name_, elementName)) present.Add(Decode(child->GetParamValue(paramName)));
  int count = 0;
  for (int i = 0; i < source.Count(); ++i) {
    // Only missing values get a new element. Children whose value is not in the source stay.
    if (present.IndexOf(source.Line(i)) >= 0) continue;
    AppendTag(elementName)->SetParamValue(paramName, Encode(source.Line(i)));
    ++count;
  }
  return count;
}

void TQXXMLOneLevel::ElementsAsStringDelete(std::string_view elementName, std::string_view paramName,
                                            std::string_view paramValue) {
  MarkModified();
  // Since a missing attribute counts as empty, an empty paramValue also removes children of that
  // name without the attribute.
  std::erase_if(children_, [&](const auto& child) {
    return SameText(child->name_, elementName) && child->ParamvalueIs(paramName, paramValue);
  });
}

}  // namespace vexa
