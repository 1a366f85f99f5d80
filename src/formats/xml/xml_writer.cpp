// Writes tags, escaped text and the frame of a document:
//
//   <?xml version="1.0" encoding="windows-1252"?>
//   <?xml-stylesheet type="text/css" href="a.css"?>
//   <a x="1">text</a>
#include <algorithm>

#include "formats/xml/entities.h"
#include "formats/xml/xml_interface.h"
#include "platform/runtime/restored.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Builds a document in the memory stream. Save sets the open tags aside, calls DoWriteStart,
// closes what is still open and calls DoWriteEnd; the public save methods then take the bytes and
// empty the stream. Text passes through Write, which escapes it, and WriteMarkup, which escapes
// again for each level of embedded XML, to WriteNative. OpenTag and CloseTag share a stack whose
// depth also sets the indentation. Write and the tag methods share markup_ as their buffer.
constexpr std::string_view kLineEnd = "\r\n";

// The HTML mode matters only with useOnlyXMLEntities, and utf8 only without it.
const EscapeTable& TextEscapes(bool useOnlyXMLEntities, bool htmlMode, bool utf8) {
  if (useOnlyXMLEntities) return htmlMode ? kHtmlEscapes : kXmlEscapes;
  // The bytes of UTF-8 are no characters that could have names.
  return utf8 ? kUtf8EntityNames : kEntityNameMap;
}

std::string Escaped(std::string_view text, const EscapeTable& escapes) {
  std::string escaped;
  AppendEscaped(escaped, text, escapes);
  return escaped;
}

}  // namespace

// --- text

void TQXCustomXMLInterface::WriteTo(TStream& stream, std::string_view text, bool useOnlyXMLEntities,
                                    bool htmlMode) {
  stream.WriteText(
      Escaped(text.substr(0, text.find('\0')), TextEscapes(useOnlyXMLEntities, htmlMode, false)));
}

void TQXCustomXMLInterface::Write(std::string_view text) {
  // The buffer is reused, so the text passed in must not be a view of markup_. Text ends at its
  // first null character.
  markup_.clear();
  AppendEscaped(markup_, text.substr(0, text.find('\0')), TextEscapes(useOnlyXMLEntities_, htmlMode_, utf8_));
  WriteMarkup(markup_);
}

void TQXCustomXMLInterface::Writeln(std::string_view text) {
  if (!text.empty()) Write(text);
  WriteNative(kLineEnd);
}

void TQXCustomXMLInterface::WriteMarkup(std::string_view markup) {
  if (inWriteEmbeddedXML_ == 0) return WriteNative(markup);
  std::string text(markup);
  // Each enclosing element takes off one layer when it is read, so markup at level 2 has to be
  // escaped twice.
  for (int level = 0; level < inWriteEmbeddedXML_; ++level) text = Escaped(text, kMarkupEscapes);
  WriteNative(text);
}

void TQXCustomXMLInterface::WriteIndentation(int blanks) {
  WriteNative(kLineEnd);
  // CloseTag asks for -1 blanks after the outermost tag; without the lower bound the cast would
  // make a huge size of it.
  WriteNative(std::string(static_cast<size_t>(std::max(blanks, 0)), ' '));
}

std::string TQXCustomXMLInterface::StripHTML(std::string_view html) {
  std::string text;
  while (!html.empty()) {
    size_t tag = html.find('<');
    text += html.substr(0, tag);
    // Without a closing angle bracket the rest of the text counts as tag and is dropped: "1 < 2"
    // gives "1 ". A bracket inside an attribute value ends the tag as well.
    size_t end = tag == html.npos ? tag : html.find('>', tag);
    html.remove_prefix(end == html.npos ? html.size() : end + 1);
  }
  return text;
}

// --- tags

int64_t TQXCustomXMLInterface::OpenTag(std::string_view tag, const TQXXMLParams* params,
                                       bool writeLineBreakForParams) {
  PushTag(tag);
  (markup_ = '<') += tag;
  if (params) AppendParams(markup_, *params, writeLineBreakForParams);
  WriteMarkup(markup_ += '>');
  // With the ID, CloseTagID can close this very tag even if others of the same name are open
  // inside it.
  return tags_.Top()->ID;
}

void TQXCustomXMLInterface::WriteTag(std::string_view tag, const TQXXMLParams* params,
                                     bool writeLineBreakForParams) {
  (markup_ = '<') += tag;
  if (params) AppendParams(markup_, *params, writeLineBreakForParams);
  // A name that starts with a question mark is a processing instruction, which has an end of its
  // own. Nothing is pushed on the stack here.
  WriteMarkup(markup_ += tag.starts_with('?') ? "?>" : "/>");
  if (inWriteEmbeddedXML_ > 0) return;
  if (writeIndented_)
    WriteIndentation(Depth());
  else if (separateClosedTags_)
    WriteNative(kLineEnd);
}

void TQXCustomXMLInterface::CloseTag(std::string_view tag) {
  if (!IsTagOpen(tag)) throw Error("Tag \"" + std::string(tag) + "\" has not be written!");
  bool all = tag == "$ALL$";
  // Closes from the inside out. With a, b and c open, "b" writes the end tags of c and b and
  // leaves a open; an empty name closes only c, and the word for all tags empties the stack.
  for (bool found = false; !found && Depth() > 0;) {
    TQXXMLInterfaceStack closed = PopTag();
    found = !all && (tag.empty() || SameText(closed.Tag, tag));
    WriteMarkup("</" + closed.Tag + ">");
    // The closed tag no longer counts in Depth(). With only a still open this gives 0 blanks,
    // where the end tag of a belongs.
    if (writeIndented_ && inWriteEmbeddedXML_ == 0) WriteIndentation(Depth() - 1);
  }
}

void TQXCustomXMLInterface::CloseTagID(int64_t id) {
  int index = Depth() - 1;
  while (index >= 0 && tags_.Entry(index).ID != id) --index;
  // An ID that is no longer on the stack is ignored, whereas CloseTag throws for a tag that is not
  // open. If found, the tag at index is closed along with those inside it.
  if (index < 0) return;
  while (Depth() > index) WriteNative("</" + PopTag().Tag + ">");
}

// The result is a member that the next call overwrites, so it has to be used before that. An empty
// style gives no attribute at all.
const TQXXMLParams& TQXCustomXMLInterface::MakeStyleParam(std::string_view style) {
  styleParam_.Clear();
  if (!style.empty()) {
    std::string value(style);
    // A double quote would end the attribute value, so single ones take its place.
    std::replace(value.begin(), value.end(), '"', '\'');
    styleParam_.Add("style", value);
  }
  return styleParam_;
}

// --- the document

void TQXCustomXMLInterface::DoWriteStart() {
  if (!suppressXMLHeader_ && !noXMLHeader_ && !htmlMode_) {
    std::string encoding = encoding_.empty() ? "" : " encoding=\"" + encoding_ + "\"";
    WriteNative("<?xml version=\"1.0\"" + encoding + "?>\r\n");
    // The style sheets belong to the header and are left out with it.
    for (const TQXXMLStyleSheet& sheet : styleSheets_) {
      if (sheet.Mode == qxcssIgnore) continue;
      if (sheet.URL.empty())
        DoError(qxxmlStyleSheetHasNoURL);
      else
        WriteNative("<?xml-stylesheet type=\"text/css\" href=\"" + Escaped(sheet.URL, kAttributeEscapes) +
                    "\"?>\r\n");
    }
  }
  // Called even without a header. Tags that the handler opens stay open around what follows, until
  // they are closed by name or by Save.
  if (OnWriteTextStart) OnWriteTextStart(*this);
}

void TQXCustomXMLInterface::DoWriteEnd() {
  if (OnWriteTextEnd) OnWriteTextEnd(*this);
}

void TQXCustomXMLInterface::WriteStylesheets() {
  for (const TQXXMLStyleSheet& sheet : styleSheets_) {
    std::string media =
        sheet.Media.empty() ? "" : " media=\"" + Escaped(sheet.Media, kAttributeEscapes) + "\"";
    // A link needs a URL, and an embedded sheet needs text. Sheets in other modes write nothing
    // here.
    if (sheet.Mode == qxcssSaveAsLink && sheet.URL.empty())
      DoError(qxxmlStyleSheetHasNoURL);
    else if (sheet.Mode == qxcssSaveAsLink)
      WriteNative("<link rel=\"stylesheet\" type=\"text/css\" " + media + " href=\"" +
                  Escaped(sheet.URL, kAttributeEscapes) + "\">\r\n");
    else if (sheet.Mode == qxcssEmbedInHTML && !sheet.Sheet.empty())
      WriteNative("<style type=\"text/css\"" + media + "><!--\r\n" + sheet.Sheet + "--></style>\r\n");
  }
}

// Leaves the document in the memory stream. It may be saved while it is read, so the open tags are set aside.
void TQXCustomXMLInterface::Save() {
  Restored tags(tags_, {});
  // A document saved in the middle of embedded writing starts unescaped; the level comes back at
  // the end.
  Restored embedded(inWriteEmbeddedXML_, {});
  memoryStream_->Clear();
  DoWriteStart();
  // Comes before DoWriteEnd, so that what its handler writes stands behind the last end tag.
  CloseTag("$ALL$");
  DoWriteEnd();
}

void TQXCustomXMLInterface::SaveToStream(TStream& stream) {
  Save();
  memoryStream_->SaveToStream(stream);
  memoryStream_->Clear();
}

void TQXCustomXMLInterface::SaveToFile(std::u16string_view fileName) {
  Save();
  memoryStream_->SaveToFile(fileName);
  memoryStream_->Clear();
}

std::string TQXCustomXMLInterface::AsString() {
  Save();
  // The bytes have to be copied before the stream is emptied.
  std::string document(memoryStream_->Bytes());
  memoryStream_->Clear();
  return document;
}

}  // namespace vexa
