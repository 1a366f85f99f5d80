// Reads XML and HTML as a row of events, and writes it tag by tag.
//
// The reader takes any text: what is damaged is repaired and reported through OnError, never raised. All
// texts are the document's own bytes; Decode and Encode lead to Unicode and back.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "formats/xml/style_sheets.h"
#include "formats/xml/tag_stack.h"
#include "formats/xml/xml_params.h"
#include "platform/files/stream.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/component.h"

namespace vexa {

enum TQXXMLError {
  qxxmlErrMissingCloseTags,  // an end tag closed an element inside the one it names
  qxxmlErrCloseTagIgnored,   // an end tag names no open element
  qxxmlUnexpectedEndOfFile,  // elements were open at the end
  qxxmlStyleSheetHasNoURL,   // while writing
};

class TQXCustomXMLInterface;

// Carries the document along when the component is stored or assigned.
class TQXXMLInterfaceData : public TPersistent {
 public:
  explicit TQXXMLInterfaceData(TQXCustomXMLInterface& owner) : owner_(owner) {}
  void Assign(const TPersistent* source) override;
  void ReadData(TStream& stream);
  void WriteData(TStream& stream) const;

 private:
  TQXCustomXMLInterface& owner_;
};

class TQXCustomXMLInterface : public TComponent {
 public:
  // params may be taken over; what is left is freed.
  using TQXXMLInterfaceReadTagStart =
      std::function<void(TQXCustomXMLInterface& sender, std::string_view tagName,
                         std::unique_ptr<TQXXMLParams>& params, bool isClosed)>;
  using TextEvent = std::function<void(TQXCustomXMLInterface& sender, std::string_view text)>;
  using TQXXMLInterfaceReadError =
      std::function<void(TQXCustomXMLInterface& sender, TQXXMLError error, int64_t position)>;
  using NotifyEvent = std::function<void(TQXCustomXMLInterface& sender)>;

  explicit TQXCustomXMLInterface(TComponent* owner = nullptr);

  // --- reading
  void LoadFromStream(TStream& stream);  // from where it stands to its end
  void LoadFromStream();                 // what the memory stream holds
  void LoadFromFile(std::u16string_view fileName);
  void SetAsString(std::string_view document);

  TQXXMLInterfaceReadTagStart OnStartTag;
  TextEvent OnEndTag, OnText, OnReadCDATA, OnComment;
  TQXXMLInterfaceReadError OnError;
  NotifyEvent OnLoaded;

  TStringList& IgnoredTags() { return ignoredTags_; }                // start tags that are dropped
  TStringList& TagsToReadAsClosed() { return tagsToReadAsClosed_; }  // read as <x/>, whatever stands there
  bool LoadEmptyParams() const { return loadEmptyParams_; }          // keeps attributes with an empty value
  void SetLoadEmptyParams(bool load) { loadEmptyParams_ = load; }
  bool HTMLMode() const { return htmlMode_; }
  void SetHTMLMode(bool html) { htmlMode_ = html; }

  // --- writing, into the memory stream
  void SaveToStream(TStream& stream);
  void SaveToFile(std::u16string_view fileName);
  std::string AsString();

  NotifyEvent OnWriteTextStart;  // writes the contents of a component that has no tree
  NotifyEvent OnWriteTextEnd;

  void WriteNative(std::string_view bytes) { memoryStream_->WriteText(bytes); }
  void Write(std::string_view text);  // escaped
  void Writeln(std::string_view text = {});
  static void WriteTo(TStream& stream, std::string_view text, bool useOnlyXMLEntities, bool htmlMode);
  // Answers a number for CloseTagID.
  int64_t OpenTag(std::string_view tag, const TQXXMLParams* params = nullptr,
                  bool writeLineBreakForParams = false);
  void WriteTag(std::string_view tag, const TQXXMLParams* params = nullptr,
                bool writeLineBreakForParams = false);
  void CloseTag(std::string_view tag);  // with all that is open inside; "" the innermost, "$ALL$" everything
  void CloseTagID(int64_t id);
  void CloseAllTags() { CloseTag("$ALL$"); }
  void WriteStylesheets();  // as HTML has them
  static std::string StripHTML(std::string_view html);
  // The attribute "style" with this text, in a list that the next call uses again.
  const TQXXMLParams& MakeStyleParam(std::string_view style);

  bool WriteIndented() const { return writeIndented_; }
  void SetWriteIndented(bool indented) { writeIndented_ = indented; }
  // Else every character with a name is escaped.
  bool UseOnlyXMLEntities() const { return useOnlyXMLEntities_; }
  void SetUseOnlyXMLEntities(bool only) { useOnlyXMLEntities_ = only; }
  bool NoXMLHeader() const { return noXMLHeader_; }
  void SetNoXMLHeader(bool noHeader) { noXMLHeader_ = noHeader; }
  bool SeparateClosedTags() const { return separateClosedTags_; }  // a line break after each <x/>
  void SetSeparateClosedTags(bool separate) { separateClosedTags_ = separate; }

  // --- the document
  virtual void Clear();                                     // style sheets and encoding
  TMemoryStream& MemoryStream() { return *memoryStream_; }  // the document last read or written
  TQXXMLInterfaceData& XMLData() { return xmlData_; }
  TQXXMLStyleSheetCollection& StyleSheets() { return styleSheets_; }
  // Reading sets both from the declaration. Without one it is UTF-8 when the bytes are valid as such.
  const std::string& Encoding() const { return encoding_; }
  void SetEncoding(std::string_view name) { encoding_ = name; }
  bool UTF8() const { return utf8_; }
  void SetUTF8(bool utf8) { utf8_ = utf8; }
  std::u16string Decode(std::string_view bytes) const;
  std::string Encode(std::u16string_view text) const;

  // --- the open tags
  int Depth() const { return tags_.Depth(); }
  std::string_view CurrentTag() const { return tags_.Top() ? tags_.Top()->Tag : std::string_view(); }
  bool IsTagOpen(std::string_view name);  // always for "" and "$ALL$"
  void PushTag(std::string_view name) { tags_.Push(name, dataSize_); }
  void PopTags(std::string_view name);  // as CloseTag, without writing anything
  TObject* ObjectStack() const { return tags_.Top() ? tags_.Top()->Obj : nullptr; }
  void SetObjectStack(TObject* object);
  // Bytes of the user that each level has for itself; a new level starts with a copy.
  int DataSize() const { return dataSize_; }
  void SetDataSize(int size);
  uint8_t* Stack() { return tags_.Top() ? tags_.Top()->Data.data() : nullptr; }

 protected:
  virtual void ParseXML();
  virtual void ReadEncoding(std::string_view document);
  virtual void DoReadCDATA(std::string_view bytes);
  virtual void DoStartTag(std::string_view tagName, std::unique_ptr<TQXXMLParams>& params, bool isClosed);
  virtual void DoEndTag(std::string_view tagName);
  virtual void DoComment(std::string_view text);
  virtual void DoText(std::string_view text);
  virtual void DoError(TQXXMLError error);
  virtual void DoLoaded();
  virtual void DoFreeStackData(TQXXMLInterfaceStack&) {}  // an entry with user bytes goes
  virtual void DoWriteStart();
  virtual void DoWriteEnd();

  // Writes a tag, comment or other markup. While XML is written as the text of an element, it becomes text.
  void WriteMarkup(std::string_view markup);
  void WriteIndentation(int blanks);

  XmlTagStack tags_;
  bool allowEmptyParameters_ = false;  // keeps attributes without "="
  bool hasUTF8_ = false;               // the text just read holds characters from references, as UTF-8
  bool suppressXMLHeader_ = false;     // for one save
  int inReadSubXML_ = 0;               // reading the XML that is the text of an element
  int inWriteEmbeddedXML_ = 0;         // writing such XML, so many levels deep

 private:
  struct Scan;  // where the reader stands
  void ReadText(Scan& scan, size_t end);
  void ReadMarkup(Scan& scan);
  void ReadComment(Scan& scan);
  bool ProcessTag(std::string_view tag);  // answers whether an element was opened
  void ProcessEndTag(std::string_view name);
  TQXXMLInterfaceStack PopTag();
  void Save();

  std::unique_ptr<TMemoryStream> memoryStream_ = std::make_unique<TMemoryStream>();
  TQXXMLInterfaceData xmlData_{*this};
  TStringList ignoredTags_, tagsToReadAsClosed_;
  TQXXMLStyleSheetCollection styleSheets_;
  TQXXMLParams styleParam_;
  std::string markup_;  // room for the tag that is written
  std::string encoding_ = "windows-1252";
  int64_t posInData_ = 0;  // where in the document the current event stands
  int dataSize_ = 0;
  bool utf8_ = false;
  bool htmlMode_ = false;
  bool loadEmptyParams_ = false;
  bool writeIndented_ = false;
  bool useOnlyXMLEntities_ = true;
  bool noXMLHeader_ = false;
  bool separateClosedTags_ = false;
};

}  // namespace vexa
