// What the template has in a merge field: words, and perhaps a picture or check box among them. It is noted
// in the field's extra lines before a value takes its place, so that each letter begins with it, also in a
// saved file. U+FFFC stands behind each text, and so where the picture is:
//
//   template=P600,800,our member (U+FFFC), since 2019(U+FFFC)
#pragma once

#include <string>

#include "platform/runtime/types.h"
#include "wordproc/core/fwd.h"

namespace vexa {

bool IsPicture(const TQXTextObj* object);  // and no text box; it may be empty

struct FieldTemplate {
  // A picture at a place of the page waits there, without a size, until its letter comes.
  enum class Kind : char16_t { Words = u'W', Picture = u'P', PlacedPicture = u'F', CheckBox = u'C' };

  static FieldTemplate Noted(const TQXTextObj& field);  // words without a note
  // What stands there now, around its object if it has one.
  static FieldTemplate Of(const TQXTextObj& field, const TQXTextObj* inside);
  void Note(TQXTextObj& field);
  void SetGone(TQXTextObj& field, bool value);

  bool HasObject() const { return kind != Kind::Words; }
  bool HasPicture() const { return kind == Kind::Picture || kind == Kind::PlacedPicture; }
  // Whether the first object in the field is the template's, and no value's.
  bool ShowsObject() const { return !isNoted || kind == Kind::PlacedPicture || (HasObject() && !isGone); }
  // Nothing where they are only the field's token, as Items ?Paid="no", which shows where a value will be.
  std::u16string WordsOf(const TQXTextObj& field) const;
  static std::u16string WithoutSigns(std::u16string text);

  Kind kind = Kind::Words;
  bool isNoted = false;
  bool isGone = false;            // a value has taken the place of all this
  TQXSize frame = {};             // of the picture, in twips
  std::u16string before, behind;  // the text beside it, with a sign for each other object
  std::u16string name;            // of the check box
};

}  // namespace vexa
