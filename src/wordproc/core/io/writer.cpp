// The order in which the blocks of a document are written, and where its images go.
#include "wordproc/core/io/writer.h"

#include <algorithm>
#include <functional>
#include <string_view>
#include <utility>

#include "platform/files/debug_output.h"
#include "platform/files/files.h"
#include "platform/files/relative_path.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/drawn_metafiles.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

QXWriteRange WholeBlock(const TQXRTFDataBlock& block) {
  return {.startPar = block._FirstPar()};
}

}  // namespace

TQXCustomTextWriter::TQXCustomTextWriter(TQXRTFDataCollectionBase& document)
    : TQuorileReaderWriter(document) {}

TQXCustomTextWriter::~TQXCustomTextWriter() = default;

// Walks back to the nearest paragraph that sets columns, or to the one asked about last, whose
// columns are still at hand. After paragraph 5, a question about 8 looks at 8, 7 and 6 and stops
// at 5 if none of them sets its own. The answer refers into lastAsked_, so the next call may
// change it.
const TextColumns& TQXCustomTextWriter::ColumnsOf(const TParagraph& par) {
  const TParagraph* start = &par;
  while (start && start != lastAsked_.par && !start->AHasAttrib(attr::COLUMNS)) start = start->PrevPar();
  if (!start || start != lastAsked_.par) lastAsked_.columns = start ? ColumnsFrom(*start) : TextColumns{};
  lastAsked_.par = &par;
  return lastAsked_.columns;
}

bool TQXCustomTextWriter::WriteText(TStream& out, TQXRTFDataBlock& block, QXWriteRange range) {
  SetOutStream(out);
  // A writer can be used for several texts, so what the last one left is reset before the format
  // acts in PrepareWriting. lastAsked_ has to go too, since its paragraph may be gone by now.
  error_ = refused_ = writtenBody_ = false;
  openXmlTags_.clear();
  openCodes_.clear();
  lastAsked_ = {};
  CurrentStyle().Clear();
  body_ = &block;
  const auto selectText = [&] {
    rtfData_ = &block;
    range_ = range.startPar ? range : WholeBlock(block);
  };
  selectText();
  convertedPictures = {};
  PrepareWriting();

  // The given block counts as written from the start, or WriteElements could offer it again as an
  // element.
  writtenElements_ = {&block};
  // Has to come before withElements is worked out: for a selection inside a header that becomes
  // false, and no other blocks are written.
  if (save.onlySelection && block.Kind() != qxIsBody) opt.writeHeaderFooter = false;
  const bool withElements = !save.onlySelection || opt.writeHeaderFooter;
  writingCompleteText_ = !range.startPar;

  bool written = WriteHeader();
  if (written) {
    if (withElements) WriteElements(save.globalSectionID);
    selectText();
    WriteMainText();
    writtenBody_ = true;
    // Offers again the blocks that WriteElementStart refused the first time. Those it accepted are
    // in writtenElements_ and are passed over.
    if (withElements) WriteElements(save.globalSectionID);
    written = WriteFooter();
  }
  writtenElements_.clear();
  convertedPictures = {};
  // CloseOutStream stands first in the condition so that it also runs when the header or footer
  // failed.
  if (!CloseOutStream() || !written) error_ = true;
  return !error_;
}

void TQXCustomTextWriter::WriteElement(TQXRTFDataBlock& block) {
  // WriteMainText leaves the level at 0, but the element may be written from within a table, so
  // the level outside is kept and put back.
  const int tableLevel = std::exchange(tableLevel_, 0);
  SelectWholeBlock(block);
  if (WriteElementStart(block)) {
    // Noted only once the block is accepted. A refusal is no error and leaves the block for the
    // second round.
    writtenElements_.insert(&block);
    WriteMainText();
    if (!WriteElementEnd(block)) error_ = true;
  }
  RestoreSelection();
  tableLevel_ = tableLevel;
}

void TQXCustomTextWriter::WriteElements(int sectionID) {
  std::vector<TQXRTFDataBlock*> blocks;
  for (const auto& block : RTFDataCollection().Blocks()) {
    if (save.dontSaveElements.Has(block->Kind()) || writtenElements_.contains(block.get())) continue;
    if (sectionID < 0 || block->UsedForSectionID() == sectionID) blocks.push_back(block.get());
  }
  // Brings blocks of one kind together and keeps the document's order within it. Kinds A, B, A are
  // written as A, A, B, and WriteElementKindEnd follows the second A and the B.
  std::ranges::stable_sort(blocks, {}, &TQXRTFDataBlock::Kind);
  for (size_t i = 0; i < blocks.size(); ++i) {
    WriteElement(*blocks[i]);
    if (i + 1 == blocks.size() || blocks[i + 1]->Kind() != blocks[i]->Kind()) WriteElementKindEnd(*blocks[i]);
  }
}

void TQXCustomTextWriter::WriteMainText() {
  tableLevel_ = 0;
  if (WriteParagraphs()) {
    // The list is emptied before CloseCode runs, and the codes are closed from the last opened to
    // the first, so that they stay nested.
    const std::vector<int> codes = std::exchange(openCodes_, {});
    for (auto code = codes.rbegin(); code != codes.rend(); ++code) CloseCode(*code);
    CloseXMLTags(0);
  } else {
    error_ = true;
  }
  tableLevel_ = 0;
}

void TQXCustomTextWriter::SelectWholeBlock(TQXRTFDataBlock& block) {
  // The current block is pushed before the test below, which thereby also finds a block that is to
  // be written directly inside itself.
  keptRanges_.push_back({range_, rtfData_});
  // A box may show the very text that it stands in. That text is not written again inside itself.
  const bool beingWritten = std::ranges::count(keptRanges_, &block, &KeptRange::block) > 0;
  // Sixteen selections may lie within each other; from the 17th on the range is empty. An entry
  // was pushed even then, so every call needs its RestoreSelection.
  range_ = beingWritten || keptRanges_.size() > kMostNestedBlocks ? QXWriteRange{} : WholeBlock(block);
  rtfData_ = &block;
}

TQXRTFDataBlock* TQXCustomTextWriter::FindFootnote(std::u16string_view name) {
  return RTFDataCollection().Find(qxIsFootnote, qxraOnAllPages, name);
}

bool TQXCustomTextWriter::IsOnlyReached(const TParagraph& par) const {
  // An end at position 0 takes none of a paragraph's text. An empty paragraph has no text to leave
  // out, so it does not count as only reached, nor does the one in which the selection starts.
  return save.onlySelection && &par == range_.endPar && &par != range_.startPar && range_.endPos == 0 &&
         par.CharCount() > 0;
}

void TQXCustomTextWriter::RestoreSelection() {
  if (keptRanges_.empty()) return;
  range_ = keptRanges_.back().range;
  rtfData_ = keptRanges_.back().block;
  keptRanges_.pop_back();
}

bool TQXCustomTextWriter::WriteObject(TQXTextObj& textObj, TParagraph&, int) {
  return !save.imagePlaceholder || !textObj.ObjRef() || WriteString(textObj.ObjRef()->WritePlaceHolderStr());
}

bool TQXCustomTextWriter::WriteParText(TParagraph& par, int first, int last, uint32_t) {
  for (int pos = first; pos <= last; ++pos)
    if (!WriteChar(par.CharItem(pos))) return false;
  return true;
}

QXDrawnMetafiles& TQXCustomTextWriter::DrawnMetafiles() {
  if (!drawnMetafiles_) drawnMetafiles_ = std::make_unique<QXDrawnMetafiles>(RTFDataCollection());
  return *drawnMetafiles_;
}

// Answers the name by which the output refers to the file.
std::u16string TQXCustomTextWriter::SaveImageFile(const TQXTextObj& textObj) {
  // The object must exist, which PrepareImageFileName checks before it calls this.
  TQXObject& object = *textObj.ObjRef();
  TQXRTFDataCollectionBase& document = RTFDataCollection();
  const std::u16string attachments =
      document.settings.useAttachmentList ? document.settings.useAttachmentPath : u"";

  // A path that starts with a backslash lies below the folder of the output.
  std::u16string target = filenameAndPath.empty() ? JoinPath(save.path, u"") : filenameAndPath;
  // Folder and file name of target are used separately below. An attachment folder replaces the
  // place beside the output. An imgPath with a leading backslash wins over both if the output has
  // a file name: beside "C:\out\a.htm", "\pics\" means a folder pics in C:\out. Other values of
  // imgPath count only without an attachment folder, and a lone backslash changes nothing.
  if (!attachments.empty())
    target = JoinPath(attachments, filenameAndPath.empty() ? u"image" : FileNameOnly(filenameAndPath));
  if (opt.imgPath.starts_with(u'\\') && opt.imgPath.size() > 1 && !filenameAndPath.empty())
    target = JoinPath(FileFolder(filenameAndPath), opt.imgPath.substr(1));
  else if (!opt.imgPath.empty() && opt.imgPath != u"\\" && attachments.empty())
    target = opt.imgPath;

  QXDrawnMetafiles::Picture* metafile = DrawnMetafiles().Find(textObj);
  std::u16string name = metafile ? metafile->reference : std::u16string();
  const TPicture* picture = metafile ? nullptr : object.Graphic();
  // The earlier file serves again while the object still has the same bytes and the folder is the
  // same. Comparing addresses is enough, since the kept TPicture holds on to those bytes; a
  // replaced picture lies elsewhere and gets a new file.
  if (const auto known = pictureFiles_.find(&object);
      picture && known != pictureFiles_.end() && !picture->Bytes().empty() &&
      known->second.picture.Bytes().data() == picture->Bytes().data() &&
      FileFolder(known->second.name) == FileFolder(target))
    name = known->second.name;
  try {
    if (name.empty())
      name =
          object.SaveToFile({.folder = FileFolder(target),
                             .name = FileNameOnly(target),
                             .numbered = true,
                             .compress = true,
                             .metafilePixels = metafile ? QXDrawnMetafiles::PixelsOf(*metafile) : TQXSize{}});
    if (metafile) metafile->reference = name;
    if (picture) pictureFiles_[&object] = {*picture, name};
  } catch (const Error& error) {
    // An image that cannot be saved does not stop the writing, but WriteText answers false in the
    // end.
    DebugOutput(ReasonOf(error));
    error_ = true;
  }
  if (!name.empty() && document.settings.useAttachmentList) document.state.attachmentList.Add(name);

  return RelativePath(name, FileFolder(filenameAndPath.empty() ? target : filenameAndPath));
}

QXImageReference TQXCustomTextWriter::PrepareImageFileName(TQXTextObj& textObj) {
  QXImageReference reference;
  if (TQXObject* object = textObj.ObjRef(); object && opt.useImageElements) {
    QXDrawnMetafiles::Picture* metafile = DrawnMetafiles().Find(textObj);
    const bool hasAddress = !object->LocationURL().empty();
    // An address belongs to this one object, so a reference kept with the metafile serves only
    // where there is none.
    if (metafile && !hasAddress && !metafile->reference.empty()) {
      reference.fileName = metafile->reference;
      return reference;
    }
    const auto referenceTo = [](const TQXTextReaderWriterEmbeddedData& element) {
      return element.location.empty() ? element.cid : element.location;
    };
    for (const auto& element : EmbeddedElements()) {
      if (element->shown != object) continue;
      reference.fileName = referenceTo(*element);
      return reference;
    }
    TQXTextReaderWriterEmbeddedData& element = AddEmbeddedElement();
    element.fileName =
        object->SaveToFile({.name = u"image" + IntToStr16(std::ssize(EmbeddedElements())),
                            .compress = true,
                            .metafilePixels = metafile ? QXDrawnMetafiles::PixelsOf(*metafile) : TQXSize{},
                            .destination = &element.data});
    element.location = object->LocationURL();
    element.shown = object;
    // Other messages that a program shows may have parts of these numbers, too.
    const uint32_t ofData = static_cast<uint32_t>(std::hash<std::string_view>()(element.data.Bytes()));
    // The count of elements in the last four digits keeps different parts apart even if their
    // hashes agree.
    const std::u16string start = FromUtf8("CID" + IntToHex(ofData, 8));
    element.cid = start + FromUtf8(IntToHex(EmbeddedElements().size(), 4));
    // The logo of each of many letters is one part. Damaged pictures have no bytes, nor have further logos.
    const auto& equal = *std::ranges::find_if(EmbeddedElements(), [&](const auto& other) {
      // The new element is in the list itself and matches here, so the search always finds
      // something and its result needs no check.
      return other.get() == &element ||
             (element.data.Size() > 0 && other->cid.starts_with(start) &&
              other->location == element.location && other->data.Bytes() == element.data.Bytes());
    });
    // With one logo in three letters, the first element holds the bytes; the second and third take
    // over its cid and carry none.
    if (equal.get() != &element) {
      element.cid = equal->cid;
      element.data.Clear();
    }
    reference.fileName = referenceTo(element);
    if (metafile && !hasAddress) metafile->reference = reference.fileName;
    return reference;
  }

  TQXRTFDataCollectionBase& document = RTFDataCollection();
  document.PrepareImageforSaving(*this, &textObj, reference.dontSave, reference.fileName);
  // Fetched only after PrepareImageforSaving, which is handed textObj and may change its object.
  TQXObject* object = textObj.ObjRef();
  if (!object) return reference;

  const std::u16string& ownName = object->StreamName().empty() ? object->FileName() : object->StreamName();
  const bool attached = textObj.IsImage() && document.settings.useAttachmentList;
  // The default place serves images without a name of their own, or also named ones if images are
  // listed, but not where embedding is forced.
  const bool besideOutput = opt.defImgPath && !opt.alwaysEmbed && (opt.listImages || ownName.empty());
  // dontSave overrules all three reasons. Where one of them holds, the name from SaveImageFile
  // replaces whatever fileName held before.
  if (!reference.dontSave && (attached || besideOutput || !opt.imgPath.empty())) {
    reference.fileName = SaveImageFile(textObj);
    if (!reference.fileName.empty()) document.DoAfterImageSaving(*this, &textObj);
  }

  if (opt.listImages) {
    // The list gets the name with its folder, and only afterwards is the reference cut to the bare
    // file name. An image without a reference is listed under its own name, while its reference
    // stays empty.
    const std::u16string& listed = reference.fileName.empty() ? ownName : reference.fileName;
    if (!listed.empty()) document.ListAttachedImages(*this, &textObj, listed);
    reference.fileName = FileNameOnly(reference.fileName);
  }
  return reference;
}

}  // namespace vexa
