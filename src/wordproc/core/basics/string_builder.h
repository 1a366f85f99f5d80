// A text that grows: readers and writers collect characters in it, and take words and attributes out.
//
//   TQXStringBuilder text;
//   text.Append(u"IL:720;BG:\"x\";");
//   text.InitCSS();
//   while (text.NextCSSType() != qxcssNone) Use(text.FCSSName, text.FCSSValue);
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/files/stream.h"
#include "platform/images/bitmap.h"

namespace vexa {

// What kind of value an item of an attribute text has.
enum TQXStringBuilderCSSElement { qxcssNone, qxcssColor, QXCSSString, qxcssValue };

class TQXStringBuilder {
 public:
  explicit TQXStringBuilder(int32_t capacity = 255, int32_t codePage = 0);
  virtual ~TQXStringBuilder() = default;
  void Clear(int32_t codePage = 0);  // page 0 keeps the one that is set

  int32_t Count() const { return static_cast<int32_t>(text_.size()); }
  const std::u16string& GetString() const { return text_; }
  std::string GetStringA() const { return Copy(0, Count()); }  // the low byte of every character
  std::string Copy(int32_t start, int32_t count) const;        // low bytes too; cut at the end of the text
  std::u16string CopyW(int32_t start, int32_t count) const;
  bool HasText(std::string_view text) const;  // in any case of A to Z

  void SaveToStream(TStream& stream, int codePage) const;
  void SaveToFile(std::u16string_view path, int codePage) const;
  bool Write(TStream& stream) const;  // the UTF-16 units; false when the stream took fewer

  // AppendChar and Append leave characters 0 out. The others keep them: texts of numbering levels hold some.
  void AppendChar(char16_t c);
  void Append(std::string_view bytes);  // a character a byte, whatever the code page
  void Append(std::u16string_view text);
  void AppendByte(uint8_t byte);
  void AppendStream(TStream& stream);  // all of it, in UTF-8; without characters 0
  void AppendInt(int32_t value);
  void AppendHexEncoded(std::string_view digits);  // the character with that code; raises a ConvertError
  void AppendNoQuotes(std::u16string_view text);
  void AppendNoSingleQuotes(std::u16string_view text);
  // Keeps brackets apart with blanks, so that the text can stand between "[[" and "]]".
  void AppendNoBracket(std::u16string_view text);
  void AppendHTMLSAVE(std::u16string_view text);  // with &amp; &lt; and &gt;
  // The delimiter comes first when there is a text already.
  void AppendDelimited(std::u16string_view text, bool quoted, std::string_view delimiter);
  void AppendCSSValue(std::string_view name, int32_t value);  // name:value;

  // Puts values in place of the variables between the tokens, pair by pair ("{" and "}", or "%" twice).
  // Raises an Error when the numbers of tokens differ.
  using Resolver = std::function<std::u16string(TQXStringBuilder& builder, std::u16string_view name)>;
  void AppendWithVariables(std::u16string_view text, std::span<const std::u16string_view> startTokens,
                           std::span<const std::u16string_view> endTokens, const Resolver& resolver);

  // Words are separated by blanks and control characters. The first call of a row is GetFirstWord; the others
  // go on where the last one stopped.
  std::u16string GetFirstWord();
  std::u16string GetNext();         // a word, or a text between double quotes, in which \" stands for one
  std::u16string GetSecondParam();  // the same; doubled quotes around the text count once
  std::u16string GetRest();
  std::optional<int32_t> GetInteger() const;  // the number at the start of the text
  std::u16string GetStringDequoted() const;   // without blanks and double quotes around it

  // Attribute text: items of a name, ":", a value and ";". Texts stand between quotes of either kind or
  // between "[[" and "]]", which may hold further ones; numbers start with a digit or "-"; all else is a
  // colour.
  bool InitCSS();  // false when there is no text
  TQXStringBuilderCSSElement NextCSSType();
  std::string FCSSName;  // of the last item, with its value below
  std::string FCSSString;
  std::u16string FStdString;  // the same text, with its full characters
  Colour FCSSColor = 0;
  int32_t FCSSValue = 0;

  int32_t FCodePage;  // for who fills the builder; nothing is converted with it
  int32_t FTag = 0;   // this and the name are free for use
  std::u16string FName;
  bool FModified = false;  // something was appended since Clear

 private:
  void Put(std::u16string_view text);
  void Put(char16_t c);
  void SkipBlanks();
  std::u16string_view BracketValue();
  static std::u16string WithoutAddedBlanks(std::u16string_view text);
  void TakeText(std::u16string_view value);

  std::u16string text_;
  size_t scan_ = 0;
  size_t cssIndex_ = 0;
};

}  // namespace vexa
