// A number that a report group works out while it runs, such as a subtotal, and the elements that it is the
// sum of. Its text form is 11 fields in hexadecimal UTF-8, each followed by a semicolon:
//
//   name;mode;widthTW;value;title;description;startFormula;loopFormula;getTextFormula;parStyle;format;
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/images/bitmap.h"
#include "platform/runtime/object.h"

namespace vexa {

class TQXBand;

struct TQXBandVarEle {
  std::u16string text;
  double value = 0;
  Colour color = 0;
};

struct BandVarSettings {
  std::u16string title, description;
  std::u16string startFormula;  // before the first run of the group
  std::u16string loopFormula;   // before every run
  std::u16string getTextFormula;
  std::u16string format;  // "CUR=" makes it money; a name of a currency may follow after a blank
  std::u16string parStyle;
  int mode = 0;
  int widthTW = 0;
};

class TQXBandVar : public TObject, public BandVarSettings {
 public:
  void Assign(const TQXBandVar& source);  // all but the name
  std::u16string AsString() const;
  void SetAsString(std::u16string_view text);  // throws a ConvertError for a value that is no number

  double Value() const { return value_; }
  void SetValue(double value) { value_ = FormatValue(value); }
  double FormatValue(double value) const;  // money is rounded to cents
  std::u16string Text() const;             // the one that was set, else the value in its format
  void SetText(std::u16string_view text) { text_ = text; }

  void ElementsClear();  // the value and the text too
  void ElementsAdd(std::u16string_view text, double value, Colour color);
  int ElementsCount() const { return static_cast<int>(elements_.size()); }
  TQXBandVarEle ElementsGet(int index) const;  // an empty one outside the list

  std::u16string name;
  TQXBand* currentGroup = nullptr;       // while its formulas run
  std::unique_ptr<TObject> hostWrapper;  // made when a host first asks for the variable

 private:
  bool IsMoney() const;

  double value_ = 0;
  std::u16string text_;
  std::vector<TQXBandVarEle> elements_;
};

}  // namespace vexa
