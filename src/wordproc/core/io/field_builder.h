// Builds the fields of word processors, for the readers of RTF and DOCX. A reader opens a field where its
// result begins, prints the result as text, and closes the field behind it:
//
//   MERGEFIELD Name, TOC      a pair of objects around the result
//   DATE, IF a = b "c" "d"    one object, which holds the result. It becomes a pair if that is to stay text.
//   MACROBUTTON Name text     no object, but the result, or else the text of the button
//   DATE, if it is locked     no object, but the result
//
// The readers themselves make what the formats tell in ways of their own: links, linked pictures, and objects
// that only files of ours hold.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "wordproc/core/basics/string_builder.h"
#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/io/numbers_in_text.h"
#include "wordproc/core/paragraph/habits.h"
#include "wordproc/core/paragraph/paragraph_types.h"
#include "wordproc/core/textobjects/text_object_types.h"

namespace vexa {

struct QXFormatOptions;

// What a file says of a field that belongs to a form.
struct FormData {
  std::u16string name, text;            // the text is what the field shows when the form is emptied
  std::vector<std::u16string> entries;  // of a list to choose from
  std::optional<int> chosen;            // the entry of a list; of a check box, 1 if it is ticked
  int usual = 0;                        // the same while nobody has touched the form
  int width = 0;                        // of a box to type in, or 0
  bool isEditable = false;              // a merge field, by whoever fills in the form
};

// What a file says of a field, and the object that it has become.
struct FieldInFile {
  void EndInstruction();           // puts the results of the fields in it in their place
  TQXStringBuilder Words() const;  // of the instruction, to take one by one

  std::u16string instruction;
  std::u16string withNestedFields;  // the instruction with the fields in it (nested_fields.h)
  FormData form;
  bool locked = false;              // it keeps the date or number that it shows
  bool standsAroundResult = false;  // its result stays text, as a file of ours says
  TQXTextObj* object = nullptr;     // nullptr where there is only text
  TextPlace start = {};             // of the result, if there is only text
};

// The languages that a text has in Latin, East Asian and complex scripts (scripts.h), by their numbers. 0
// where the file does not say.
struct LanguagesOfText {
  int latin = 0, eastAsian = 0, complex = 0;
};

// The text that a reader fills.
class FieldOutput {
 public:
  virtual TQXTextObj& PrintObject(TQXTextObjType type, std::u16string_view name, std::u16string_view source,
                                  ObjectHalf half) = 0;
  virtual void PrintText(std::u16string_view text) = 0;
  virtual TQXTextObj& ClosePair(TQXTextObj& opening) = 0;  // prints the second half
  virtual TextPlace EndOfText() const = 0;                 // behind all that was printed

 protected:
  ~FieldOutput() = default;
};

// Makes a pair of an object and the second half that was printed behind it.
void MakePair(TQXTextObj& opening, TQXTextObj& closing);

class FieldBuilder {
 public:
  FieldBuilder(FieldOutput& output, const QXFormatOptions& options, const Habits& habits)
      : output_(output), options_(options), isOurFile_(!habits.breaksResults) {}

  void Open(FieldInFile& field);
  void OpenMergeField(FieldInFile& field, std::u16string_view name, std::u16string_view source);

  // Returns the object that stands behind the result, or holds it. nullptr where there is only text.
  TQXTextObj* Close(const FieldInFile& field, bool isInList, const LanguagesOfText& languages);

 private:
  bool TakeResult(const FieldInFile& field) const;
  void FillIn(TQXTextObj& object, const FormData& form, bool isInList);
  void PrintTextOfButton(const FieldInFile& field);

  FieldOutput& output_;
  const QXFormatOptions& options_;
  const bool isOurFile_;
  NumbersInText numbers_;
};

}  // namespace vexa
