// The one rule for what a document takes from the properties that it shares with others, and leaves in them.
//
// What a reader makes belongs to the text that it reads: styles, lists, fonts, colours. It goes with that
// text, unless the text of another document uses it. All else belongs to the environment and stays: what a
// host makes, locks or loads as a style sheet. A text that says what a style of the environment looks like
// gets one of its own (own_styles.cpp), and a list that it has changed gets its old look back.
//
// A document's own things follow the same rule: its title, author, user properties and other variables, what
// its plain text looks like, its default tab stop.
//
// A piece that is put into a document with text changes nothing of all that.
// What a merged value has brought goes with a later merge, when no text shows it any more.
#pragma once

#include <cstdint>
#include <vector>

namespace vexa {

class TQXRTFDataBlock;
class TQXRTFDataCollectionBase;
class TQXRTFExtraDataCollection;
class TQXRTFProps;
class TQXRTFStyleCollection;

// What becomes of the styles and lists when a document lets go of its text.
enum class StylesFate : uint8_t {
  Stay,      // as they are; the document decides later
  Kept,      // they are the environment's from now on
  GuestsGo,  // delete the styles of texts that were loaded with "-dontoverwritestyles,"; keep the template's
  TextsGo,   // those that came with the text
  AllGo,     // also the environment's, unless they are locked or another document holds a text
};

struct StyleLook {
  std::vector<uint32_t> words, tabs;
  int base = 0, group = 0, levelInGroup = 0;
  bool operator==(const StyleLook&) const = default;
};

// What the texts of documents have changed in a style of the environment, which gets its old look back when
// they go.
struct ChangeByText {
  StyleLook before, after;
  uint32_t documents = 0;
  bool ofGuest = false;
};

// What becomes of the styles that are there when a text comes with others of the same names.
enum class ArrivingAs : uint8_t {
  Whole,  // it is the document's own text, and decides how the styles look
  Guest,  // the styles stay as they are, and the text takes them
  Piece,  // the styles stay as they are, and the text keeps its own; see SettleStylesOfPiece
};

// Whether the document has text, or may bring some back. A block that is about to be refilled does not count.
bool HoldsTextBeside(TQXRTFDataCollectionBase& document, const TQXRTFDataBlock* refilled);

// Lives while a reader is at work for a document. What comes while another text is read is a piece of that.
class TextArrival {
 public:
  TextArrival(const TQXRTFDataCollectionBase& document, ArrivingAs how);
  ~TextArrival();
  TextArrival(const TextArrival&) = delete;
  TextArrival& operator=(const TextArrival&) = delete;

  uint32_t Document() const { return document_; }  // its bit in used-by masks
  bool OfGuest() const { return how_ == ArrivingAs::Guest; }
  bool OfPiece() const { return how_ == ArrivingAs::Piece; }
  bool OfWholePiece() const { return OfPiece() && !(outer_ && outer_->OfPiece()); }

 private:
  struct Before {
    TQXRTFStyleCollection* styles;
    int id;
    StyleLook look;
  };
  void Remember(TQXRTFStyleCollection& styles);

  TQXRTFProps& props_;
  TQXRTFExtraDataCollection& variables_;
  const TextArrival* const outer_;
  const uint32_t document_;
  const ArrivingAs how_;
  std::vector<Before> looks_;
};

}  // namespace vexa
