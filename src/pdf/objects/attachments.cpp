/*
 * Puts files into a PDF, either attached to the document or shown on a page as an annotation. A
 * TVEXAEmbeddedFile holds the bytes of one file, and a TVEXAEmbeddedFiles refers to one or more of
 * them; its InAFArray decides which of the two WriteIt makes. Files for the document are collected
 * in FAttachedFiles of the catalog, while a package for a page is taken apart and its annotation
 * written at once. A package without files shows one that the document already has, so that one
 * must be attached first.
 */
#include "pdf/objects/attachments.h"

#include <algorithm>

#include "pdf/objects/byte_text.h"
#include "pdf/objects/link.h"
#include "pdf/objects/page.h"
#include "pdf/objects/pdf_file.h"
#include "pdf/objects/text_strings.h"
#include "platform/files/files.h"
#include "platform/metafile/records.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

// FIcon is the index, so the order must follow the values of TPDFEmbeddedFileElementIcon.
constexpr std::string_view kIconNames[] = {"", "PushPin", "Graph", "Paperclip", "Tag"};

// A page can show a file that the document lists as well, so the same file may be asked for twice;
// the flag keeps it to one object.
void WriteFiles(const TVEXAEmbeddedFiles& files) {
  for (TVEXAEmbeddedFile* file : files.FElements)
    if (!file->FWasWritten) file->WriteIt();
}

// Empty without a relationship, so that no key is left without its value. The key brings its own
// blank where one is wanted.
std::string Relationship(const TVEXAEmbeddedFiles& files, std::string_view key) {
  return files.AFRelationship.empty() ? ""
                                      : std::string(key) + "/" + MakeNamePDFConform(files.AFRelationship);
}

// The look of an attachment without an icon: a form with nothing in it.
void MakeEmptyLook(TQXPDFFile& device) {
  // One look serves every attachment without an icon; the first that needs it makes it.
  if (device.Nopin) return;
  device.Nopin = std::make_unique<TQXPDFStream>(&device, 'N');
  device.Nopin->AnyStreamParams =
      "/BBox [ 0 0 25 25 ] /Resources << /ProcSet [ /PDF ] >>\n"
      "/Type /XObject /Subtype /Form /FormType 1 /Matrix [ 1 0 0 1 0 0 ]";
  device.Nopin->WriteIt();
}

// FElements is what gets written, FOwnElements keeps the files alive. A file borrowed from another
// list goes into FElements alone.
void AddElement(TVEXAEmbeddedFiles& files, std::unique_ptr<TVEXAEmbeddedFile> file) {
  files.FElements.push_back(file.get());
  files.FOwnElements.push_back(std::move(file));
}

void AttachToDocument(TQXPDFFile& device, std::u16string_view name, std::u16string_view description,
                      std::u16string_view relationship, std::unique_ptr<TVEXAEmbeddedFile> file) {
  // On a refusal the file is freed with its pointer, and the document stays without it.
  if (!device.MayAttachFiles()) return;
  auto files = std::make_unique<TVEXAEmbeddedFiles>(&device);
  files->InAFArray = true;
  files->FFileSpecNameStr = name;
  files->Desc = description;
  files->AFRelationship = relationship;
  AddElement(*files, std::move(file));
  device.OpenCatalog().FAttachedFiles.push_back(std::move(files));
}

std::unique_ptr<TVEXAEmbeddedFile> NewFile(TQXPDFFile& device, std::string_view mime, DateTime modified,
                                           DateTime created) {
  device.OpenCatalog();
  auto file = std::make_unique<TVEXAEmbeddedFile>(&device);
  // A date of 0 means not given. Without modified, the time set by the constructor stays; without
  // created, the creation date follows modified. Both are replaced only when created is given,
  // too.
  if (modified != 0) file->ModDate = file->CreationDate = modified;
  if (created != 0) file->CreationDate = created;
  file->Subtype = mime;
  file->Compressed = true;
  return file;
}

// Text of a fixed size, up to its first zero.
std::string_view FixedText(const RecordView& record, int64_t offset, int64_t size) {
  std::span<const uint8_t> bytes = record.Span(static_cast<uint64_t>(offset), static_cast<uint64_t>(size));
  std::string_view text = DataChars(bytes);
  // Without a zero the whole field counts: find gives npos, and substr then takes everything.
  return text.substr(0, text.find('\0'));
}

// The package does not say how its name is encoded. Valid UTF-8 is taken as such, anything else as
// text of the system's code page.
std::u16string NameText(std::string_view bytes) {
  return IsValidUtf8(bytes) ? FromUtf8(bytes) : FromSystem(bytes);
}

// The record must have at least kFileHeadSize bytes, which the loop in AddFileAttachment checks;
// the subspan below relies on it.
std::unique_ptr<TVEXAEmbeddedFile> ReadFileRecord(TQXPDFFile& device, const RecordView& record) {
  using namespace attachment_package;
  enum Kind { Dos = 3, Mac, Unix };
  enum Form { Raw, Unchanged, Flate, Lzw };
  auto file = std::make_unique<TVEXAEmbeddedFile>(&device);
  file->ModDate = record.At<double>(kModifiedAt);
  file->CreationDate = record.At<double>(kCreatedAt);
  uint8_t kind = record.U8(kKindAt);
  // This becomes the key of the file in the /EF dictionary of the annotation. A kind other than 3,
  // 4 or 5 gives "F".
  file->BaseType = kind == Dos ? "DOS" : kind == Mac ? "Mac" : kind == Unix ? "Unix" : "F";
  file->Subtype = FixedText(record, kMimeAt, kMimeSize);
  // Writers of packages put "-" in the place of the "/".
  size_t dash = file->Subtype.find('-');
  // Only the first dash changes: "application-x-zip" becomes "application/x-zip". A type that has
  // its "/" keeps its dashes.
  if (file->Subtype.find('/') == std::string::npos && dash != std::string::npos) file->Subtype[dash] = '/';
  int32_t form = record.I32(kFormAt);
  // Forms 1 to 3 are stored as they come. For 2 and 3 the data is compressed already, and the
  // filter named here tells readers how to undo it.
  file->FNoFilter = form >= Unchanged && form <= Lzw;
  if (form == Flate) file->FPresetFilter = "[/FlateDecode]";
  if (form == Lzw) file->FPresetFilter = "[/LZWDecode]";
  std::span<const uint8_t> data = record.Bytes().subspan(kFileHeadSize);
  file->LoadData(DataChars(data));
  return file;
}

// A file that is attached to the document can be shown on a page as well.
TVEXAEmbeddedFile* FindAttachedFile(const TQXPDFCatalog& catalog, std::u16string_view name) {
  // The first match counts when several have the same name.
  for (const auto& files : catalog.FAttachedFiles)
    if (!files->FElements.empty() && files->FFileSpecNameStr == name) return files->FElements.front();
  return nullptr;
}

}  // namespace

TVEXAEmbeddedFile::TVEXAEmbeddedFile(TQXPDFFile* owner) : TQXPDFStream(owner, 'E'), ModDate(Now()) {}

void TVEXAEmbeddedFile::LoadFromFile(std::u16string_view path) {
  FEmbeddedContents = ReadWholeFile(path);
}

void TVEXAEmbeddedFile::LoadDataFromStream(TStream& source) {
  TMemoryStream copy;
  copy.LoadFromStream(source);
  FEmbeddedContents = copy.Bytes();
}

void TVEXAEmbeddedFile::WriteStart() {
  // The size must be taken before the move empties the contents. WriteParams needs it and so has
  // to come later.
  FSize = static_cast<int64_t>(FEmbeddedContents.size());
  FContents = std::move(FEmbeddedContents);
}

void TVEXAEmbeddedFile::WriteParams() {
  std::string text = "/Type /EmbeddedFile\r\n";
  if (!Subtype.empty()) text += "/Subtype /" + NameWithHexEscapes(Subtype) + "\r\n";
  text += "/Params << ";
  // The key brings the opening bracket of the string, and the closing one is added here. A date of
  // 0 leaves out the whole entry.
  auto addDate = [&](std::string_view key, DateTime date) {
    if (date != 0) text.append(key).append(CleanString(EncryptStr(PDFDateString(date)))).append(")\n");
  };
  addDate("/CreationDate (", CreationDate);
  addDate("/ModDate (", ModDate);
  if (FPresetFilter.empty()) text += "/Size " + IntToStr(FSize);  // else the size of the file is not known
  Owner->RawWriteLN(text += " >>");
}

void TVEXAEmbeddedFiles::WriteIt() {
  // The files come first, as both ways of writing refer to them.
  WriteFiles(*this);
  InAFArray ? WriteFileSpecification() : WriteAnnotation();
}

void TVEXAEmbeddedFiles::WriteFileSpecification() {
  UpdateXRef();
  std::string name = ToSystem(FFileSpecNameStr);
  // "a?b.txt" becomes "a.b.txt" here, while /UF keeps the full Unicode name.
  std::replace(name.begin(), name.end(), '?', '.');  // what the code page lacks, too
  std::string text = ObjStart() + "/Type /Filespec\r\n";
  if (!AFRelationship.empty()) text += Relationship(*this, "/AFRelationship ") + "\r\n";
  text += "/F (" + CleanString(EncryptStr(name)) + ")\r\n/UF " + EncryptHex(FFileSpecNameStr) + " \r\n";
  text += "/Desc " + EncryptHex(Desc) + "\r\n/EF <<";
  // Both keys lead to the same stream. AttachToDocument puts exactly one file into such a list; a
  // second would repeat the keys.
  for (TVEXAEmbeddedFile* file : FElements)
    text += "/UF " + file->AsReferenceString() + "/F " + file->AsReferenceString();
  Owner->RawWriteLN(text += ">>\r\n>>\r\nendobj");
}

void TVEXAEmbeddedFiles::WriteAnnotation() {
  // The look is an object of its own and has to be written before this one is begun, as PDF
  // objects do not stand inside each other.
  if (FIcon == qxemNone) MakeEmptyLook(*Owner);
  UpdateXRef();
  std::string text = ObjStart() + "\r\n/Type /Annot\r\n/Subtype /FileAttachment\n";
  if (parentpage) text += "/P " + parentpage->AsReferenceString() + "\r\n";
  text += FRectStr + "\n";
  auto addText = [&](std::string_view key, std::u16string_view parameter) {
    // Tells whether the parameter is there, not whether it has text: an empty "Contents" still
    // keeps the file name from taking its place below.
    bool given = Params.IndexOfName(parameter) >= 0;
    if (given)
      text.append(key).append(EncryptClean(Params.Value(parameter), false, true, IsUTF8)).append(")\n");
    return given;
  };
  bool hasText = addText("/Contents (", u"Contents");
  bool hasTitle = addText("/T (", u"Title");
  if (!hasText && !hasTitle) text += "/Contents " + EncryptHex(FFileSpecNameStr) + "\n";
  constexpr int32_t kPrinted = 4;
  // Without a usable "F" among the parameters the flag for printing is set.
  text += "/F " + IntToStr(StrToIntDef(Params.Value(u"F"), kPrinted));

  // A second object for the file specification. Its strings go through its own methods and not
  // those of the annotation, since the older PDF encryption mixes the number of the object into
  // the key.
  TVEXAFileSpec files(Owner);
  files.FValue = "/Type/Filespec" + Relationship(*this, "/AFRelationship") + "/UF " +
                 files.EncryptHex(FFileSpecNameStr) + " /F (" +
                 CleanString(files.EncryptStr(ToSystem(FFileSpecNameStr))) + ") /EF <<";
  // The kinds are the keys here, so no two files of the list may have the same. AddFileAttachment
  // sees to that.
  for (TVEXAEmbeddedFile* file : FElements)
    files.FValue += "/" + file->BaseType + " " + file->AsReferenceString() + " ";
  files.FValue += ">>";
  text += "/FS " + files.AsReferenceString();
  if (FIcon == qxemNone) {
    std::string look = Owner->Nopin->AsReferenceString();
    text += "/AP << /N " + look + "/D " + look + " >>\n";
  } else {
    text.append("/Name /").append(kIconNames[FIcon]).append("\r\n");
  }
  Owner->RawWriteLN(text += ">>\r\nendobj");
  // Only after the "endobj" of the annotation. The reference above may point to an object that
  // comes later in the file.
  files.WriteIt();
}

// More than a question: each refusal is also reported, so ask once for a file.
bool TQXPDFFile::MayAttachFiles() {
  if (FPDFAMode == vexaaOff || FPDFAMode == vexaaLevel3B || AlwaysAttachFiles) return true;
  Error(qxeText, u"The file is not attached: of the PDF/A standards, only PDF/A-3 allows that");
  return false;
}

void TQXPDFFile::AddFileAttachment(std::u16string_view name, std::u16string_view description,
                                   std::string_view data, std::string_view mime, DateTime modified,
                                   DateTime created, std::u16string_view relationship) {
  auto file = NewFile(*this, mime, modified, created);
  file->LoadData(data);
  AttachToDocument(*this, name, description, relationship, std::move(file));
}

void TQXPDFFile::AddFileAttachmentFromFile(std::u16string_view name, std::u16string_view description,
                                           std::u16string_view path, std::string_view mime, DateTime modified,
                                           DateTime created, std::u16string_view relationship) {
  // Without a date from the caller the file's own counts. If that cannot be had either, 0 lets
  // NewFile keep the present time.
  if (modified == 0) modified = FileModified(path).value_or(0);
  auto file = NewFile(*this, mime, modified, created);
  file->LoadFromFile(path);
  // Needs a variable of its own, because the call below takes only a view of the name.
  const std::u16string ownName = FileNameOnly(path);
  AttachToDocument(*this, name.empty() ? ownName : name, description, relationship, std::move(file));
}

void TQXPDFFile::AddFileAttachment(std::u16string_view name, std::u16string_view description, TStream& stream,
                                   std::string_view mime, DateTime modified, DateTime created,
                                   std::u16string_view relationship) {
  auto file = NewFile(*this, mime, modified, created);
  file->LoadDataFromStream(stream);
  AttachToDocument(*this, name, description, relationship, std::move(file));
}

void TQXPDFFile::AddFileAttachment(const TQXRect& R, std::span<const uint8_t> package, bool isUTF8,
                                   std::u16string_view name) {
  using namespace attachment_package;
  // Between two pages the attachment goes to the last one.
  TQXPDFPage* page = CurrentPage ? CurrentPage.get() : LastPage;
  // The namespace is needed: inside this class, Error alone is the method that reports.
  if (!page) throw vexa::Error("Page not started");
  RecordView head(package);
  auto size = static_cast<int64_t>(package.size());
  int64_t paramsLength = head.I32(kParamsLengthAt), fileCount = head.I32(kFileCountAt);
  // A package is a head, then the parameters, then the files. If the lengths do not fit, nothing
  // is added and no Error raised. Both calls of subspan below rely on this test; it subtracts from
  // the size, in 64 bits, so that nothing overflows.
  if (size < kHeadSize || paramsLength < 0 || paramsLength > size - kHeadSize) return;

  std::u16string packageName = NameText(FixedText(head, 0, kNameSize));
  auto files = std::make_unique<TVEXAEmbeddedFiles>(this);
  files->IsUTF8 = isUTF8;
  files->AFRelationship = _CurrAFRelationship;
  // The caller's name is only what is shown. The search for an attached file below goes by the
  // name in the package.
  files->FFileSpecNameStr = name.empty() ? packageName : name;
  uint8_t icon = head.U8(kIconAt);
  // An unknown number counts as no icon and must not reach kIconNames as an index.
  files->FIcon = icon <= qxemTag ? static_cast<TPDFEmbeddedFileElementIcon>(icon) : qxemNone;
  std::span<const uint8_t> params = package.subspan(kHeadSize, static_cast<size_t>(paramsLength));
  std::string_view paramsText = DataChars(params);
  files->Params.SetCommaText(isUTF8 ? FromUtf8(paramsText) : FromSystem(paramsText));

  if (fileCount == 0) {
    TVEXAEmbeddedFile* attached = FindAttachedFile(*FCatalog, packageName);
    if (!attached) return;
    attached->BaseType = "F";
    // Borrowed: the list in the catalog still owns the file, so it must not go through AddElement.
    files->FElements.push_back(attached);
  }
  std::span<const uint8_t> rest = package.subspan(static_cast<size_t>(kHeadSize + paramsLength));
  for (; fileCount > 0; --fileCount) {
    int64_t length = RecordView(rest).I32(0);
    // The length counts the head of the record, too. The first one that does not fit ends the
    // loop, and the files before it are kept. The lower limit also makes sure that each round
    // moves on.
    if (length < kFileHeadSize || length > static_cast<int64_t>(rest.size())) break;
    auto file = ReadFileRecord(*this, RecordView(rest.first(static_cast<size_t>(length))));
    rest = rest.subspan(static_cast<size_t>(length));
    // Looks only at what this place already holds. With the kinds Dos, Mac and Dos, the third file
    // goes to the document.
    bool taken =
        std::any_of(files->FElements.begin(), files->FElements.end(),
                    [&](const TVEXAEmbeddedFile* other) { return other->BaseType == file->BaseType; });
    // One place holds one file of each kind; readers list the others with the document. An archive wants to
    // know what each file is to it, and a look for each place, so there all belong to the document.
    if (taken || (FPDFAMode == vexaaLevel3B && !AlwaysAttachFiles))
      AttachToDocument(*this, files->FFileSpecNameStr, {}, files->AFRelationship, std::move(file));
    else
      AddElement(*files, std::move(file));
  }
  // Empty when no record could be read, and also when all files went to the document; the page
  // then gets no annotation.
  if (files->FElements.empty()) return;

  // The rectangle and the page go into the text of the annotation, so both must be set before
  // WriteIt.
  files->FRectStr = AnnotationRect(*this, R);
  files->parentpage = page;
  page->AddToAnnots(files.get());
  FAllAnnots.push_back(std::move(files));
  // By way of the list, since files is empty after the move.
  FAllAnnots.back()->WriteIt();
}

}  // namespace vexa
