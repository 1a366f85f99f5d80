/*
 * Fills the merge fields that stand inside the instruction of a link or formula. One pass walks
 * the parts of the instruction, asks for a value where an outermost merge field ends, and builds
 * two texts side by side: one that keeps the field marks and one with the results alone. For
 * links, a small state machine follows the second text, so that a value is escaped to suit the
 * place where it lands. Asking and putting back are separate steps, with the FilledInstruction
 * carried between them.
 */
#include "wordproc/engine/merge/instruction_fields.h"

#include <algorithm>
#include <utility>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/field_words.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/link_switch.h"
#include "wordproc/core/textobjects/link_target.h"
#include "wordproc/core/textobjects/nested_fields.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

bool IsMergeField(std::u16string_view instruction) {
  return CanonicalInstruction(instruction).starts_with(u"MERGEFIELD");
}

bool IsFormula(const TQXTextObj& object) {
  return object.ObjType() == qxobjTextObject && object.Name().starts_with(u'=');
}

// The end of an address that grows.
class EndOfAddress {
 public:
  void Pass(std::u16string_view text) {
    for (const char16_t c : text) {
      if (c == u'"') inQuotes_ = !inQuotes_;
      // An opening quotation mark or a space outside quotation marks starts a new word. A closing
      // mark does not, so what is known of the address lasts until the next word.
      if (c == u'"' ? inQuotes_ : c == u' ' && !inQuotes_) {
        word_ = {};
        continue;
      }
      word_.isEmpty = false;
      word_.isFile |= c == u'\\';
      if (word_.beforeServer == kBeforeServer.size())
        word_.isBehindServer |= c == u'/' || c == u'?' || c == u'#';
      else
        word_.beforeServer = c == kBeforeServer[word_.beforeServer] ? word_.beforeServer + 1 : c == u':';
    }
  }

  // As a value can stand there. Where it is the address itself, or the name of its server, it has signs of
  // its own.
  std::u16string Fitting(std::u16string_view value) const {
    constexpr std::string_view kPlain = "-._~/:@,";
    const bool isAddress = word_.isEmpty || word_.isFile ||
                           (word_.beforeServer == kBeforeServer.size() && !word_.isBehindServer);
    std::string text;
    for (const char c : ToUtf8(Trim(value))) {
      const auto byte = static_cast<unsigned char>(c);
      const bool isPlain = isAddress ? byte > ' ' || (byte == ' ' && inQuotes_)
                                     : std::isalnum(byte) || kPlain.find(c) != kPlain.npos;
      text += isPlain ? std::string(1, c) : '%' + IntToHex(byte, 2);
    }
    return InLinkInstruction(FromUtf8(text));
  }

 private:
  static constexpr std::u16string_view kBeforeServer = u"://";

  bool inQuotes_ = false;
  // Of the last word, or of what stands in open quotation marks.
  struct {
    bool isEmpty = true, isFile = false, isBehindServer = false;
    size_t beforeServer = 0;  // signs of kBeforeServer that are there
  } word_;
};

// Puts values in place of the results of merge fields.
class InstructionPass {
 public:
  InstructionPass(const AskForField& ask, bool isAddress) : ask_(ask), isAddress_(isAddress) {}

  FilledInstruction Run(std::u16string_view instruction) {
    for (const InstructionPart& part : PartsOfInstruction(instruction)) {
      // EndField runs before the end mark is added, so that the new result stands in front of that
      // mark in the whole text.
      if (part.mark == kNestedFieldEnd && --depth_ == 0) EndField();
      const std::u16string_view text = part.mark != 0 ? std::u16string_view(&part.mark, 1) : part.text;
      (inResult_ ? result_ : filled_.whole) += text;
      if (part.mark == 0 && depth_ == 0) AddText(text);
      if (part.mark == 0 && depth_ == 1 && !inResult_) field_ += text;
      // Merge fields in an old result do not count, since that result is not what the outer field
      // works from.
      holdsFields_ |= depth_ > 1 && !inResult_ && IsMergeField(text);
      // Set after the mark itself has gone to the whole text; what follows is held back in result_
      // until the field ends. Result marks of inner fields, at depth 2 or more, change nothing.
      inResult_ |= part.mark == kNestedFieldResult && depth_ == 1;
      depth_ += part.mark == kNestedFieldStart;
    }
    return std::move(filled_);
  }

 private:
  // What another field makes of the merge fields in it is not known.
  void EndField() {
    // With merge fields inside and no text, such a field counts as asked but unanswered: its old
    // result is dropped and the instruction is incomplete. Without any, it keeps its result.
    AnswerForField answer{.isAsked = std::exchange(holdsFields_, false)};
    if (IsMergeField(field_)) {
      TQXStringBuilder words;
      words.Append(CanonicalInstruction(field_));
      words.GetFirstWord();
      answer = ask_(std::u16string(Trim(words.GetNext())));
    }
    if (answer.isAsked) {
      // An empty text is an answer too; a missing one makes the instruction incomplete.
      filled_.isComplete &= answer.text.has_value();
      const std::u16string value = WithoutFieldMarks(answer.text.value_or(u""));
      result_ = isAddress_ ? end_.Fitting(value) : value;
    }
    filled_.whole += result_;
    // A result that was kept may hold fields of its own, hence the second call.
    AddText(WithResultsOfFields(result_));
    result_.clear();
    field_.clear();
    inResult_ = false;
  }

  // Both must get the same text, or end_ would judge the next value by a wrong place.
  void AddText(std::u16string_view text) {
    filled_.text += text;
    end_.Pass(text);
  }

  const AskForField& ask_;
  const bool isAddress_;
  FilledInstruction filled_;
  EndOfAddress end_;
  std::u16string field_, result_;  // of the outermost one that is open
  bool inResult_ = false, holdsFields_ = false;
  int depth_ = 0;
};

void SetAddress(TQXTextObj& link, const std::u16string& instruction) {
  TQXStringBuilder words;
  words.Append(instruction);
  words.GetFirstWord();
  const AddressOrBookmark target = ReadLinkTarget(words);
  for (TQXTextObj* half : {&link, link.IsStartTag() ? link.EndTag() : link.StartTag()}) {
    if (!half) continue;
    half->SetSource(target.source);
    // A link that was none to a bookmark and becomes none keeps its CParam, whatever that holds.
    if (target.isBookmark || half->CParam() == kLinkToBookmark)
      half->SetCParam(target.isBookmark ? kLinkToBookmark : 0);
  }
}

}  // namespace

bool HasFieldsToFill(const TQXTextObj* object) {
  return object && object->Extra() && (object->ObjType() == qxobjHyperlink || IsFormula(*object)) &&
         !InstructionWithFields(*object).empty();
}

// The pass keeps no reference to the object, just whether it is a link, because a handler may
// delete it while being asked.
FilledInstruction AskForInstruction(const TQXTextObj& object, const AskForField& ask) {
  InstructionPass pass(ask, object.ObjType() == qxobjHyperlink);
  return pass.Run(InstructionWithFields(object));
}

void PutInstruction(TQXTextObj& object, const FilledInstruction& filled) {
  // The address goes empty if an answer is missing, but the instruction is still kept with its
  // fields.
  if (object.ObjType() == qxobjHyperlink) SetAddress(object, filled.isComplete ? filled.text : u"");
  KeepNestedFields(object, filled.whole);
}

}  // namespace vexa
