#include "wordproc/objects/band_variable.h"

#include <cmath>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/number_texts.h"
#include "platform/text/unicode.h"
#include "wordproc/objects/band_fields.h"

namespace vexa {

void TQXBandVar::Assign(const TQXBandVar& source) {
  static_cast<BandVarSettings&>(*this) = source;
  value_ = source.value_;
  text_ = source.text_;
  elements_ = source.elements_;
}

std::u16string TQXBandVar::AsString() const {
  constexpr int kDigits = 15;
  std::u16string text;
  for (const std::string& field :
       {ToUtf8(name), IntToStr(mode), IntToStr(widthTW),
        FormatGeneral(std::isfinite(value_) ? value_ : 0, kDigits), ToUtf8(title), ToUtf8(description),
        ToUtf8(startFormula), ToUtf8(loopFormula), ToUtf8(getTextFormula), ToUtf8(parStyle), ToUtf8(format)})
    text += BandHexField(field) + u';';
  return text;
}

void TQXBandVar::SetAsString(std::u16string_view text) {
  BandFieldReader fields(text);
  name = FromUtf8(fields.Bytes());
  mode = StrToIntDef(fields.Bytes(), 0);
  widthTW = StrToIntDef(fields.Bytes(), 0);
  const std::string digits = fields.Bytes();
  for (std::u16string* field :
       {&title, &description, &startFormula, &loopFormula, &getTextFormula, &parStyle, &format})
    *field = FromUtf8(fields.Bytes());
  const std::optional<double> value = digits.empty() ? 0 : ParseFloat(digits);
  if (!value) throw ConvertError("'" + digits + "' is not a valid floating point value");
  value_ = *value;
}

bool TQXBandVar::IsMoney() const {
  return StartsWithText(format, u"CUR=");
}

double TQXBandVar::FormatValue(double value) const {
  return IsMoney() ? std::nearbyint(value * 100) / 100 : value;
}

std::u16string TQXBandVar::Text() const {
  if (!text_.empty()) return text_;
  if (!IsMoney()) return FloatToText(value_);
  // All the digits of a double count, so that a total of hundreds of millions keeps its cents.
  constexpr int kDigits = 15, kDecimals = 2;
  constexpr size_t kCurrencyStart = 5, kCurrencyLength = 10;
  const std::u16string currency = format.substr(std::min(kCurrencyStart, format.size()), kCurrencyLength);
  return currency.empty() ? FloatToCurrencyText(value_, kDigits, kDecimals)
                          : FloatToAmountText(value_, kDigits, kDecimals) + u' ' + currency;
}

void TQXBandVar::ElementsClear() {
  elements_.clear();
  value_ = 0;
  text_.clear();
}

void TQXBandVar::ElementsAdd(std::u16string_view text, double value, Colour color) {
  elements_.push_back({std::u16string(text), FormatValue(value), color});
  value_ += elements_.back().value;
}

TQXBandVarEle TQXBandVar::ElementsGet(int index) const {
  return index >= 0 && index < ElementsCount() ? elements_[index] : TQXBandVarEle();
}

}  // namespace vexa
