// The base of all writers. WriteText walks a document and calls these operations, of which a format overrides
// those that it needs:
//
//   PrepareWriting, WriteHeader
//   the other blocks:  WriteElementStart, their paragraphs, WriteElementEnd; WriteElementKindEnd
//   the main text:     WriteTable, WriteRow, WriteCell, each at the start and at the end
//                      WriteParagraphStart, UpdateCharAttr, WriteChar, WriteObject, WriteParagraphEnd
//   the other blocks that were refused before
//   WriteFooter
//
// Output is buffered. An operation answers false when the stream refused bytes, and so does WriteText then.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/canvas/picture.h"
#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/basics/file_options.h"
#include "wordproc/core/io/converted_pictures.h"
#include "wordproc/core/io/reader_writer.h"
#include "wordproc/core/pages/columns.h"

namespace vexa {

class QXDrawnMetafiles;

enum TQXTextWriterMode : uint8_t {
  qxwrMarkPageFormat,
  qxqxMarkColumnFormat,
  qxqxMarkKeepN,
  qxqxMarkOutline,
  qxqxMarkNumbering,
  qxqxMarkBorders,
  qxqxMarkTabs,
  qxqxMarkSpacing,
  qxqxMarkShading,
  qxqxMarkIndents,
  qxqxMarkCharAttr,            // attributes come through MarkCharAttrEx in place of UpdateCharAttrEx
  qxqxUpdateCharAttrAtParEnd,  // each paragraph ends without attributes
};
using TQXTextWriterModes = Set<TQXTextWriterMode>;

// Without a start it is the whole block; without an end it reaches to the end of the block.
struct QXWriteRange {
  TParagraph* startPar = nullptr;
  int startPos = 0;
  TParagraph* endPar = nullptr;
  int endPos = 0;
};

// What the document tells a writer before WriteText.
struct QXSaveSetup {
  TStoreOptions storeOptions;
  THTMLStoreOptions htmlStoreOptions;
  std::u16string path, name;  // of the output
  bool onlySelection = false;
  bool cellSelection = false;     // the selection is made of whole cells
  bool imagePlaceholder = false;  // objects are written as a text that names them
  int globalSectionID = -1;       // only the headers and footers of this section; -1 for all
  TQXPagePropertyKinds dontSaveElements{qxIsDeleted};
};

// How a format wants the document handed to it; set in its constructor.
struct QXWalkOptions {
  TQXTextWriterModes modes;
  bool needEndPar = false;              // each started paragraph gets its end
  bool needEndParInSelections = false;  // also the one in which a selection ends
  bool isTextWriter = false;            // the last paragraph of a selection gets none
  bool dontSeparateTables = false;      // tables and rows come as paragraphs
  bool needWriteCell = false;           // cells come through WriteCell even then
  bool writeParTree = false;            // a paragraph ends behind its children
  bool writeSubTexts = false;           // text comes in runs through WriteParText
  bool spanNoAttr = false;              // SPAN objects and hyperlinks interrupt the attributes
  bool hyperlinkNoAttr = false;         // they and bookmarks close the attributes
};

// How a writer refers to an image. Without a name the image goes into the output itself.
struct QXImageReference {
  bool dontSave = false;
  std::u16string fileName;
};

class TQXCustomTextWriter : public TQuorileReaderWriter {
 public:
  static constexpr uint32_t kNoCharAttr = 0xFFFFFFFF;  // differs from every index

  explicit TQXCustomTextWriter(TQXRTFDataCollectionBase& document);
  ~TQXCustomTextWriter() override;

  virtual bool WriteText(TStream& out, TQXRTFDataBlock& block, QXWriteRange range = {});
  bool WriteError() const { return error_; }

  QXSaveSetup save;
  std::u16string currentImageName;
  QXConvertedPictures convertedPictures;  // of the file that is being written

  // ---- Output. With opt.unicode every character becomes a 16-bit unit.

  virtual void SetOutStream(TStream& out) { out_ = &out; }
  virtual bool CloseOutStream();
  bool WriteBufferFlush();
  int64_t GetWritePosition();
  void SetWritePosition(int64_t position);  // drops what is buffered

  bool WriteString(char c) {
    if (opt.unicode || lockWriting_ > 0 || used_ == kBufferSize) [[unlikely]]
      return WriteString(std::string_view(&c, 1));
    buffer_[used_++] = c;
    return !refused_;
  }
  bool WriteString(std::string_view bytes);
  bool WriteString(std::u16string_view text);                      // in the system's code page
  bool WriteWideChar(char16_t c);                                  // 128 to 255 count as codes of page 1252
  bool WriteStringAndValue(std::string_view word, int64_t value);  // and sets needSpace_
  bool WriteInteger(int64_t value);
  bool WriteFloat(double value);  // two decimals
  virtual bool WriteTranslatedString(std::string_view bytes) { return WriteString(bytes); }
  virtual bool WriteTranslatedString(std::u16string_view text) { return WriteString(text); }
  // In UTF-8 or in opt.codePage. The first half of a pair waits for the second.
  virtual bool WriteChar(char16_t c);

  // In lines of 120 characters, or where each is a 16-bit unit, in one.
  bool WriteBase64Encoded(std::string_view bytes);

  // These stay bytes in every mode.
  bool WriteBuffer(std::string_view bytes, bool asHex = false);
  bool WriteStream(const TMemoryStream& data, bool asHex, size_t offset = 0);
  bool WriteHexEncoded(std::string_view bytes);  // lower case, without line ends

  bool WriteHTMLChar(char16_t c);
  bool WriteHTMLChar(char c);
  bool WriteHTMLString(std::u16string_view text);   // "%" is escaped too
  bool WriteHTMLStringW(std::u16string_view text);  // only "%", "&" and what is not ASCII, as numbers
  // Both answer how many tags are open. CloseXMLTags leaves so many.
  int WriteXMLTag(std::string_view name, const TStringList* params = nullptr);
  int CloseXMLTags(int depth);

  // Saves the image as a file or an embedded element where the options ask for that.
  virtual QXImageReference PrepareImageFileName(TQXTextObj& textObj);
  QXDrawnMetafiles& DrawnMetafiles();

  // In which the paragraph is set. Asking for one after the other takes one walk in all.
  const TextColumns& ColumnsOf(const TParagraph& par);

 protected:
  // ---- What a format overrides. False is a failure unless said.

  virtual void PrepareWriting() {}
  virtual bool WriteHeader() { return true; }
  virtual bool WriteFooter() { return true; }
  // False leaves the block out; it is offered once before the main text and once behind it (writtenBody_).
  virtual bool WriteElementStart(TQXRTFDataBlock&) { return false; }
  virtual bool WriteElementEnd(TQXRTFDataBlock&) { return true; }
  virtual void WriteElementKindEnd(TQXRTFDataBlock& /*lastOfItsKind*/) {}
  // False at the start leaves the table or row out.
  virtual bool WriteTable(TParagraph&, bool /*start*/) { return true; }
  virtual bool WriteRow(TParagraph&, bool /*start*/) { return true; }
  virtual bool WriteCell(TParagraph&, bool /*start*/) { return true; }
  virtual bool WriteParagraphStart(TParagraph&, TQXParagraphType) { return true; }
  virtual bool WriteParagraphEnd(TParagraph&, TQXParagraphType, bool /*needEnd*/) { return true; }
  virtual bool WriteLevelEnd(TParagraph&) { return true; }  // behind the children of a group or text box
  virtual bool MarkCharAttrEx(bool /*start*/, uint32_t /*index*/, TParagraph*, int /*pos*/) { return true; }
  virtual bool MarkCharAttr(bool start, uint32_t index) { return MarkCharAttrEx(start, index, nullptr, 0); }
  virtual bool UpdateCharAttr(uint32_t /*index*/, TParagraph*, int /*pos*/) { return true; }
  virtual bool UpdateCharAttrEx(uint32_t index, TParagraph* par, int pos) {
    return UpdateCharAttr(index, par, pos);
  }
  virtual bool CloseCharAttrTags() { return true; }
  virtual bool WriteHyphen() { return true; }
  virtual bool WriteObject(TQXTextObj& textObj, TParagraph& par, int pos);
  virtual bool WriteParText(TParagraph& par, int first, int last, uint32_t index);  // the last one included
  virtual bool CloseCode(int /*code*/) { return true; }  // for each of openCodes_ at the end of a block

  // ---- The walk, of which a format may call parts by itself.

  virtual void WriteElements(int sectionID);
  void WriteElement(TQXRTFDataBlock& block);
  virtual void WriteMainText();
  virtual bool WriteParagraphs();  // those of range_
  // The range becomes a whole block, such as that of a text box in the middle of a paragraph, and goes back.
  void SelectWholeBlock(TQXRTFDataBlock& block);
  void RestoreSelection();
  TQXRTFDataBlock* FindFootnote(std::u16string_view name);
  void SetTableLevel(int level) { tableLevel_ = level; }
  // Whether the selection ends before the text of its last paragraph, which then stands there only for the
  // end of the one before. The page or section that it begins is not selected.
  bool IsOnlyReached(const TParagraph& par) const;
  TStream* OutStream() const { return out_; }

  QXWalkOptions walk_;
  TQXRTFDataBlock* rtfData_ = nullptr;  // the block that is being written
  TQXRTFDataBlock* body_ = nullptr;     // the block that WriteText was given
  QXWriteRange range_;
  bool writingCompleteText_ = false;
  bool writtenBody_ = false;
  TParagraph* writingPar_ = nullptr;  // while its characters are written
  int writingPosInPar_ = 0;
  int tableLevel_ = 0;
  uint32_t lastCharAttrIndex_ = kNoCharAttr;
  bool skipToClosingObj_ = false;  // WriteObject sets it to leave out the text inside a pair
  std::vector<int> openCodes_;
  bool needSpace_ = false;      // a control word was written that text must not touch
  bool highByteFirst_ = false;  // of 16-bit units
  int lockWriting_ = 0;         // while above 0 nothing is written
  bool error_ = false;

 private:
  class Walk;
  static constexpr size_t kBufferSize = 8192;
  static constexpr size_t kMostNestedBlocks = 16;
  struct KeptRange {
    QXWriteRange range;
    TQXRTFDataBlock* block;
  };

  bool WriteNumberEntity(char32_t codePoint);
  bool HandOver(std::string_view bytes);
  std::optional<char32_t> JoinHalves(char16_t c);
  std::u16string SaveImageFile(const TQXTextObj& textObj);

  TStream* out_ = nullptr;
  bool refused_ = false;
  char16_t firstHalf_ = 0;
  std::vector<std::string> openXmlTags_;
  std::unordered_set<const TQXRTFDataBlock*> writtenElements_;
  std::vector<KeptRange> keptRanges_;
  std::unique_ptr<QXDrawnMetafiles> drawnMetafiles_;
  // The files of pictures that were written, or found to hold their picture still. So this is done once for a
  // picture that stands in many places.
  struct PictureFile {
    TPicture picture;  // keeps its bytes, so that no other picture has their place
    std::u16string name;
  };
  std::unordered_map<const TQXObject*, PictureFile> pictureFiles_;
  struct {
    const TParagraph* par = nullptr;
    TextColumns columns;
  } lastAsked_;
  size_t used_ = 0;
  char buffer_[kBufferSize];
};

}  // namespace vexa
