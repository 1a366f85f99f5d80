#include "formats/docx/package.h"

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

int DeclaredCodePage(std::string_view xml) {
  constexpr size_t kLongestDeclaration = 200;
  const std::string head = FoldAscii(xml.substr(0, std::min(xml.find("?>"), kLongestDeclaration)));
  if (!head.starts_with("<?xml")) return kUtf8CodePage;
  if (head.find("iso-8859-1") != head.npos) return 1252;
  constexpr std::string_view kNumbered = "windows-";
  const size_t named = head.find(kNumbered);
  const int page = named != head.npos ? StrToIntDef(head.substr(named + kNumbered.size(), 4), 0) : 0;
  return page > 0 && IsCodePageKnown(page) ? page : kUtf8CodePage;
}

TQXXMLOneLevel* NodeBehind(const TQXXMLOneLevel& node) {
  const TQXXMLOneLevel* parent = node.Parent();
  const int next = parent ? parent->IndexOf(&node) + 1 : 0;
  return parent && next < parent->Count() ? parent->GetSubElement(next) : nullptr;
}

}  // namespace

std::string_view XmlAsUtf8(std::string_view bytes, std::string& storage) {
  if (const std::string_view text = WithoutMark(bytes, storage); text.data() != bytes.data()) return text;
  const int page = DeclaredCodePage(bytes);
  if (page == kUtf8CodePage) return bytes;
  return storage = ToUtf8(DecodeText(bytes, page));
}

// ---- The archive

bool TQXIoZIPInterfaceOstrel::OpenRead(TStream& stream, Unfolding& unfolding) {
  Close();
  reader_ = std::make_unique<ZipReader>(stream, unfolding);
  return true;
}

bool TQXIoZIPInterfaceOstrel::OpenWrite(TStream& stream) {
  Close();
  writer_ = std::make_unique<ZipWriter>();
  out_ = &stream;
  return true;
}

bool TQXIoZIPInterfaceOstrel::Close() {
  reader_.reset();
  if (const std::unique_ptr<ZipWriter> writer = std::move(writer_)) writer->Finish(*out_);
  return true;
}

std::u16string TQXIoZIPInterfaceOstrel::Filename(int index) const {
  return reader_ ? FromUtf8(reader_->Name(index)) : std::u16string();
}

bool TQXIoZIPInterfaceOstrel::ExtractToStream(std::u16string_view name, TStream& out) {
  if (!reader_ || name.empty()) return false;
  // Few programs write the "/" into the archive, too.
  int index = name.starts_with(u'/') ? reader_->Find(ToUtf8(name.substr(1))) : -1;
  if (index < 0) index = reader_->Find(ToUtf8(name));
  return index >= 0 && reader_->Extract(index, out) > 0;
}

bool TQXIoZIPInterfaceOstrel::AddFromStream(std::u16string_view name, TStream& in) {
  if (!writer_) return false;
  const std::string entry = ToUtf8(name);
  if (writer_->Has(entry)) return true;
  if (auto* ready = dynamic_cast<ZipEntryStream*>(&in)) {
    writer_->Add(entry, *ready);
  } else {
    ZipEntryStream copy;
    copy.CopyFrom(in, 0);
    writer_->Add(entry, copy);
  }
  return true;
}

std::u16string TQXIoZIPInterfaceOstrel::ExtractToString(std::u16string_view name) {
  TMemoryStream entry;
  std::string storage;
  return ExtractToStream(name, entry) ? FromUtf8(XmlAsUtf8(entry.Bytes(), storage)) : std::u16string();
}

// ---- Small XML texts

void TQXIoXMLInterface::Finalize() {
  current_ = nullptr;
  tree_.reset();
}

bool TQXIoXMLInterface::LoadFromString(std::u16string_view xml) {
  current_ = nullptr;
  tree_->Clear();
  if (xml.empty()) return false;
  // The text is decoded already, whatever its declaration says.
  if (const size_t end = xml.find(u"?>"); xml.starts_with(u"<?xml") && end != xml.npos)
    xml.remove_prefix(end + 2);
  tree_->LoadFromString(R"(<?xml version="1.0" encoding="UTF-8"?>)" + ToUtf8(xml));
  return true;
}

bool TQXIoXMLInterface::NavigateTo(TQXIoXMLInterfaceNavigateMode mode, std::u16string_view tagName,
                                   std::u16string_view paramName, std::u16string_view paramValue) {
  TQXXMLOneLevel* node = mode == qxxmlFromRoot ? tree_->Tree() : current_;
  if (!node) return false;
  const std::string name = FoldAscii(ToUtf8(tagName)), param = ToUtf8(paramName), value = ToUtf8(paramValue);
  switch (mode) {
    case qxxmlFirstChild: node = node->Count() > 0 ? node->GetSubElement(0) : nullptr; break;
    case qxxmlNextElement: node = NodeBehind(*node); break;
    case qxxmlSibling:
      do node = NodeBehind(*node);
      while (node && !(node->NameEqual(name) && (param.empty() || node->ParamvalueIs(param, value))));
      break;
    default: node = node->FindParamRecursive(name, param, value);
  }
  if (node) current_ = node;
  return node != nullptr;
}

std::u16string TQXIoXMLInterface::ReadValue(std::u16string_view paramName) const {
  if (!current_) return {};
  return paramName.empty() ? current_->ContentW() : FromUtf8(current_->GetParamValue(ToUtf8(paramName)));
}

std::u16string TQXIoXMLInterface::ReadName() const {
  return current_ ? FromUtf8(current_->Name()) : std::u16string();
}

// ---- The classes in use

std::unique_ptr<TQXIoZIPInterfaceAbstract> NewZipAccess() {
  if (!QXIoZIPInterfaceClass) throw Error("DOCX support requires ZIP Support\rAdd unit QXIoZIPDOCX");
  return QXIoZIPInterfaceClass();
}

std::unique_ptr<TQXIoXMLInterfaceAbstract> NewXmlAccess() {
  if (!QXIoXMLInterfaceClass) throw Error("DOCX support requires XML Support");
  std::unique_ptr<TQXIoXMLInterfaceAbstract> access = QXIoXMLInterfaceClass();
  access->Initialize();
  return access;
}

void StartDocxPackages() {
  QXIoZIPInterfaceClass = []() -> std::unique_ptr<TQXIoZIPInterfaceAbstract> {
    return std::make_unique<TQXIoZIPInterfaceOstrel>();
  };
  QXIoXMLInterfaceClass = []() -> std::unique_ptr<TQXIoXMLInterfaceAbstract> {
    return std::make_unique<TQXIoXMLInterface>();
  };
}

}  // namespace vexa
