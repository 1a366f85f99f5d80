// What the readers and writers of all formats share. One of them serves one load or one save.
//
// A format string is a name and option words, each with a dash before it and a comma behind it:
//
//   QUORILE-NoPageInfo,-NoVariables,        HTML-utf8,-imgpath:"/srv/Pictures/"
//
// Words are found in any order and letter case; those that nobody knows are ignored.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/files/stream.h"
#include "platform/properties/string_list.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TQXAbstactTextObjectClasses;
class TQXCustomTextIORuleBase;
class TQXStoredCharAttrInterface;

// The option words of a format string, for formats that have some of their own.
class QXOptionWords {
 public:
  explicit QXOptionWords(std::u16string_view format);

  // In lower case with its dash: "-nostyles," is a whole word, "-utf8" also the start of a longer one.
  bool Has(std::u16string_view word) const { return words_.find(word) != std::u16string::npos; }
  std::optional<int> NumberBehind(std::u16string_view word) const;  // 0 when no digit follows

  std::optional<std::u16string> imgPath, cssPath;  // as they were written; words inside them do not count

 private:
  std::u16string words_;
};

// Set by the words of the same names, or directly by the caller.
struct QXFormatOptions {
  bool noBinary = false, noVariables = false, dontAddRTFVariables = false;
  bool noPageInfo = false, noPageBreaks = false, onlyBody = false;
  bool writeHeaderFooter = false;  // also with a selection
  bool noDefaultFont = false, ignoreFonts = false, ignoreFontSize = false;
  bool noStyles = false, noNumStyles = false, addOutlineLevels = false;
  bool noImages = false, noCompression = false, alwaysEmbed = false, listImages = false;
  bool noParNames = false, inheritParAttr = false, ignoreKeepN = false, ignoreCollapsedPar = false;
  bool noMergeFields = false, noBookmarks = false, noHyperlinks = false, noInplaceEditors = false;
  bool baseText = false, dontWriteOpenGroups = false, noStartTags = false, noAfsProtected = false;
  bool divTree = false, softLineBreaks = false, dontNestTable = false, clipboardOperation = false;
  bool utf8 = false;
  int codePage = 1252;
  bool hasCodePage = false;  // it was given, and holds over what the input says
  std::u16string imgPath, cssPath;
  // Only readers look at these.
  bool waitForFragment = false, ignoreUnknownFonts = false, dontOverwriteStyles = false;

  // These have no word.
  bool unicode = false;           // input and output are 16-bit units
  bool defImgPath = false;        // images go beside the output file without having been asked for
  bool useImageElements = false;  // images become embedded elements in place of files
  bool useHTMLStruct = false;
  bool xmlExpectPrefix = false;  // names of tag parameters may hold ":"
  bool writeSection = false;
  bool supportTableTemplate = false;
};

// Data that lies in the output itself, as the images of a mail do.
struct TQXTextReaderWriterEmbeddedData {
  void LoadFromFile(std::u16string_view path, std::u16string_view text);  // the text describes it

  TMemoryStream data;
  TMemoryStream* dataRef = nullptr;
  std::u16string cid, fileName, description, location;
  std::optional<TQXObject*> shown;  // once it is loaded or written; nullptr for what cannot be shown
};

class TQuorileReaderWriter {
 public:
  explicit TQuorileReaderWriter(TQXRTFDataCollectionBase& document);  // throws when that has no properties
  virtual ~TQuorileReaderWriter();
  TQuorileReaderWriter(const TQuorileReaderWriter&) = delete;
  TQuorileReaderWriter& operator=(const TQuorileReaderWriter&) = delete;

  // Words only switch on, so several calls add up. List numbers are text unless "-usenumstyles," is there.
  virtual void SetOptions(std::u16string_view format);
  // The document calls it with the block that was loaded.
  virtual void BlockDone(TQXRTFDataBlock& /*block*/) {}

  TQXRTFDataCollectionBase& RTFDataCollection() const { return document_; }
  TQXRTFProps& RTFProps() const { return props_; }
  TQXStoredCharAttrInterface& Attr() const { return *attr_; }  // the attributes of the next character
  TQXTextStyle& CurrentStyle() const { return *currentStyle_; }
  TStringList& Problems() { return problems_; }

  QXFormatOptions opt;
  std::u16string filenameAndPath;  // of the file that is read or written, when known
  TQXCustomTextIORuleBase* rules = nullptr;
  TQXAbstactTextObjectClasses* textObjectClasses = nullptr;
  std::unique_ptr<TMemoryStream> copyOfBodyData;

  // Text objects with an embedded object, for a format to come back to. A removed entry stays as nullptr.
  void AddProcessedImage(TQXTextObj* textObj);
  int ProcessedImageCount() const { return static_cast<int>(processedImages_.size()); }
  TQXObject* ProcessedImage(int index) const;
  TQXTextObj* ProcessedImageObj(int index) const;
  void ProcessedImageObjRemove(int index);

  // The numbering styles of a file, and the numbers under which the document knows them.
  void AddNumMap(int oldNr, int newNr, TQXRTFNumberingStyle* added);
  int MapNumber(int number) const;  // itself when unknown
  void OptimizeNumberStyles();      // drops those that the document had already

  TQXTextReaderWriterEmbeddedData& AddEmbeddedElement();
  virtual TQXTextReaderWriterEmbeddedData* FindEmbeddedElement(std::u16string_view cidOrLocation) const;
  const std::vector<std::unique_ptr<TQXTextReaderWriterEmbeddedData>>& EmbeddedElements() const {
    return embeddedElements_;
  }

 private:
  struct TQXCustomIONumMap {
    int oldNr, newNr;
    TQXRTFNumberingStyle* added;  // nullptr once it is merged with an older one
  };
  using NumberStyles = std::vector<TQXRTFNumberingStyle*>;
  void MergeNumberStyle(const TQXRTFNumberingStyle* added, const TQXRTFNumberingStyle& old);
  void MergeOutlineGroup(int group, int oldGroup, const NumberStyles& old);

  TQXRTFDataCollectionBase& document_;
  TQXRTFProps& props_;
  std::unique_ptr<TQXStoredCharAttrInterface> attr_;
  std::unique_ptr<TQXTextStyle> currentStyle_;
  TStringList problems_;
  std::vector<TQXTextObj*> processedImages_;
  std::vector<TQXCustomIONumMap> numberMap_;
  std::unordered_map<int, size_t> numberMapIndex_;  // the first entry for each old number
  std::vector<std::unique_ptr<TQXTextReaderWriterEmbeddedData>> embeddedElements_;
};

}  // namespace vexa
