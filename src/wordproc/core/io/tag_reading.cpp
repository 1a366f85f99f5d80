// How a tag is taken from the input.
#include "platform/text/unicode.h"
#include "wordproc/core/io/page_comments.h"
#include "wordproc/core/io/reader.h"
#include "wordproc/core/io/tag_parser.h"

namespace vexa {

// Reads one tag in a single pass, with one character at hand in c_ and the source standing just
// behind it. Take and Follows look further ahead without moving c_. taken_ counts what was read
// since the "<", which the caller has already consumed, so that all of it can go back if the text
// proves to be no tag.
class TQXCustomHTMLTag::Parser {
 public:
  Parser(TQXCustomTextReader& source, TQXCustomHTMLTag& tag, TagsOf kind)
      : source_(source), tag_(tag), kind_(kind) {}

  void Read() {
    // When ReadDeclaration answers false, the "!" stays consumed and the rest is read like a tag
    // without it.
    if (Take("!") && ReadDeclaration()) return;
    tag_.typ_ = Take("/") ? qxXMLClosingTag : Take("?") ? qxXMLParams : qxXMLOpeningTag;
    if (!ReadName()) return;
    if (c_ == '/') {
      tag_.typ_ = qxXMLClosedTag;
      Next();
    }
    if (!AtBlank()) return;
    while (ReadParam()) continue;
  }

 private:
  // What is longer is taken for text behind a lone "<".
  static constexpr size_t kLongestName = 50;

  int Next() {
    ++taken_;
    return c_ = source_.ReadChar();
  }

  void GiveBack(int64_t count) {
    taken_ -= count;
    source_.UnreadChars(static_cast<int>(count));
  }

  // Neither 0 nor the negative value at the end of the input is a blank, so loops that skip blanks
  // stop there.
  bool AtBlank() const { return c_ > 0 && c_ <= ' '; }

  // Whether the text follows the character at hand; neither function changes which that is.
  bool Take(std::string_view text) {
    for (size_t i = 0; i < text.size(); ++i) {
      ++taken_;
      if (source_.ReadChar() == text[i]) continue;
      // The character that differs was read too: if "--" fails at its second character, i is 1 and
      // 2 go back.
      GiveBack(static_cast<int64_t>(i) + 1);
      return false;
    }
    return true;
  }

  bool Follows(std::string_view text) {
    if (!Take(text)) return false;
    GiveBack(static_cast<int64_t>(text.size()));
    return true;
  }

  void ReadText(std::u16string_view end) {
    std::u16string& text = tag_.text_;
    while (Next() >= 0) {
      text += static_cast<char16_t>(c_);
      if (text.ends_with(end)) return text.resize(text.size() - end.size());
    }
  }

  void ReadPageComment() {
    std::u16string& text = tag_.text_;
    while (Next() >= 0) {
      text += static_cast<char16_t>(c_);
      // The text is examined only at a ">". The answer is how many characters to cut from its end,
      // and 0 means that the comment goes on.
      if (const size_t end = c_ == '>' ? EndOfPageComment(text) : 0) return text.resize(text.size() - end);
    }
  }

  // Behind "<!". False when a plain name follows.
  bool ReadDeclaration() {
    std::u16string& text = tag_.text_;
    // Has to come before the test for a lone "[" below, which would take this for a comment.
    if (Take("[CDATA[")) {
      tag_.typ_ = qxXMLCDATA;
      ReadText(u"]]>");
      while (!text.empty() && text.back() <= u' ') text.pop_back();
    } else if (Take("--")) {
      kind_ == TagsOf::Page ? ReadPageComment() : ReadText(u"-->");
      tag_.typ_ = SameText(text, u"startfragment") ? qxXMLStartFragment
                  : SameText(text, u"endfragment") ? qxXMLEndFragment
                                                   : qxXMLComment;
    } else if (Follows("[") || (kind_ == TagsOf::Page && (Follows(">") || Follows(" ")))) {
      // Follows has left the bracket in the source, so "<![if x]>" gives the text "[if x]".
      tag_.typ_ = qxXMLComment;
      ReadText(u">");
    } else if (Follows("DO") || Follows("do") || Follows("Do")) {
      tag_.typ_ = qxXMLDocType;
      ReadText(u">");
    } else {
      return false;
    }
    return true;
  }

  bool ReadName() {
    std::u16string name;
    while (Next() > ' ' && c_ != '>' && c_ != '!' && c_ != '/' && c_ != '\\' && name.size() < kLongestName)
      name += static_cast<char16_t>(c_);
    // At 50 characters the name is given up, so 49 is the longest that passes. A "/" or "!" in
    // front goes back as well, and the source stands right behind the "<" again.
    if (name.empty() || name.size() == kLongestName) {
      tag_.typ_ = qxXMLUndefined;
      GiveBack(taken_);
      return false;
    }
    tag_.SetName(name);
    return true;
  }

  bool AtParamName(bool first) const {
    const bool letter = (c_ >= 'a' && c_ <= 'z') || (c_ >= 'A' && c_ <= 'Z');
    return letter || c_ == '-' || c_ == '_' || c_ == '.' || (c_ == ':' && source_.opt.xmlExpectPrefix) ||
           (!first && c_ >= '0' && c_ <= '9');
  }

  // Consumes the end of the tag when it is at hand.
  bool AtTagEnd() {
    if (c_ == '/' && Take(">")) {
      tag_.typ_ = qxXMLClosedTag;
      return true;
    }
    return c_ <= 0 || c_ == '>' || (c_ == '?' && Take(">"));
  }

  // False when the tag has ended.
  bool ReadParam() {
    while (AtBlank()) Next();
    std::u16string name;
    for (; AtParamName(name.empty()) && name.size() < kLongestName; Next()) name += static_cast<char16_t>(c_);
    bool hasValue = false;
    // Blanks may stand on both sides of the "=". In "nowrap width=5" the blank behind the first
    // name is passed too, but hasValue stays false.
    for (; AtBlank() || c_ == '='; Next()) hasValue |= c_ == '=';

    const bool ended = AtTagEnd();
    if (!ended && c_ == '[' && Take("[")) {
      tag_.AddParam(name, ReadBracketValue());
    } else if (!ended && hasValue) {
      AddValue(name, c_ == '"' || c_ == '\'' ? ReadQuotedValue() : ReadPlainValue());
    } else if (!name.empty()) {
      // A name without "=" is a parameter by itself, as in "<td nowrap>". With "=" this branch is
      // reached only at the end of the tag, and "<a x=>" adds nothing.
      if (!hasValue) tag_.AddParam(name, {});
    } else if (!ended && !AtParamName(true)) {
      // Passes a character that can begin nothing here, such as the "5" in "<td 5 nowrap>".
      // Without this step each further call would stop at it again and Read would not end.
      Next();
    }
    return !ended;
  }

  void AddValue(std::u16string_view name, std::u16string_view value) {
    constexpr std::u16string_view kNamespace = u"xmlns:";
    // Quoted values still have their quotes, so x="" gets past this line and is added as an empty
    // value.
    if (value.empty()) return;
    // The length is checked because a lone quote, left when the input ends right behind it, would
    // count as both the first and the last.
    if (value.size() >= 2 && value.front() == u'"' && value.back() == u'"')
      value = value.substr(1, value.size() - 2);
    if (name.starts_with(kNamespace))
      tag_.namespaces_.push_back({std::u16string(name.substr(kNamespace.size())), std::u16string(value)});
    tag_.AddParam(name, value);
  }

  void AppendCharacter(std::u16string& value) {
    char32_t code = c_;
    // The first byte tells how many follow, and the mask keeps its data bits: 0x1F, 0x0F or 0x07.
    // For C3 A9 that leaves 3, and 3 << 6 | 0x29 gives E9.
    if (source_.NowUTF8() && c_ >= 0xC0 && c_ < 0xF8) {
      int missing = c_ >= 0xF0 ? 3 : c_ >= 0xE0 ? 2 : 1;
      code &= 0x3F >> missing;
      for (; missing > 0 && (Next() & ~0x3F) == 0x80; --missing) code = code << 6 | (c_ & 0x3F);
      // The byte that broke the sequence is read again by the caller, so that a quote there still
      // ends the value.
      if (missing > 0) GiveBack(1);
      if (missing > 0 || code > 0x10FFFF) code = 0xFFFD;
    }
    AppendCodePoint(value, code);
  }

  // With its quotes.
  std::u16string ReadQuotedValue() {
    const int quote = c_;
    std::u16string value(1, static_cast<char16_t>(quote));
    while (Next() >= 0 && c_ != quote) AppendCharacter(value);
    if (c_ == quote) value += static_cast<char16_t>(quote);
    Next();
    return value;
  }

  std::u16string ReadPlainValue() {
    std::u16string value;
    for (; c_ > ' ' && c_ != '>'; Next()) {
      // A "/" belongs to the value in "href=a/b", but not right before ">". Follows leaves the ">"
      // for AtTagEnd, which then marks the tag as closed.
      if ((c_ == '/' || c_ == '?') && Follows(">")) break;
      AppendCharacter(value);
    }
    return value;
  }

  // Of three brackets in a row the first belongs to the text, unless "]" follows them.
  std::u16string ReadBracketValue() {
    std::u16string value;
    for (int64_t depth = 1; Next() >= 0;) {
      // Inner pairs are counted and kept in the value: "[[a[[b]]]]" gives "a[[b]]". In "[[a[0]]]"
      // the first of the three closing brackets is text, and the value is "a[0]".
      if (c_ == '[' && (!Follows("[[") || Follows("[[]")) && Take("[")) {
        ++depth;
        value += u"[[";
      } else if (c_ == ']' && (!Follows("]]") || Follows("]]]")) && Take("]")) {
        if (--depth == 0) break;
        value += u"]]";
      } else {
        AppendCharacter(value);
      }
    }
    Next();
    return value;
  }

  TQXCustomTextReader& source_;
  TQXCustomHTMLTag& tag_;
  const TagsOf kind_;
  int c_ = '<';        // the character at hand
  int64_t taken_ = 0;  // since the "<"
};

TQXCustomHTMLTag TQXCustomHTMLTag::ReadCreate(TQXCustomTextReader& source, TagsOf kind) {
  TQXCustomHTMLTag tag;
  Parser(source, tag, kind).Read();
  return tag;
}

}  // namespace vexa
