// How the reader and the writer reach the ZIP archive and the small XML texts that describe it.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "formats/xml/xml_tree.h"
#include "platform/zip/zip_archive.h"
#include "wordproc/core/io/abstract_interfaces.h"

namespace vexa {

// A leading "/" of a name may be missing in the archive.
class TQXIoZIPInterfaceOstrel : public TQXIoZIPInterfaceAbstract {
 public:
  bool OpenRead(TStream& stream, Unfolding& unfolding) override;  // throws for what is no archive
  bool OpenWrite(TStream& stream) override;
  bool Close() override;  // only now is anything written
  int FileCount() const override { return reader_ ? reader_->Count() : 0; }
  std::u16string Filename(int index) const override;
  bool ExtractToStream(std::u16string_view name, TStream& out) override;  // false for an empty entry too
  bool AddFromStream(std::u16string_view name, TStream& in) override;     // the first entry of a name stays
  std::u16string ExtractToString(std::u16string_view name) override;      // decoded as XML is

 private:
  std::unique_ptr<ZipReader> reader_;
  std::unique_ptr<ZipWriter> writer_;
  TStream* out_ = nullptr;
};

class TQXIoXMLInterface : public TQXIoXMLInterfaceAbstract {
 public:
  void Initialize() override { tree_ = std::make_unique<TQXCustomXMLTree>(); }
  void Finalize() override;
  bool LoadFromString(std::u16string_view xml) override;
  bool NavigateTo(TQXIoXMLInterfaceNavigateMode mode, std::u16string_view tagName,
                  std::u16string_view paramName, std::u16string_view paramValue) override;
  std::u16string ReadValue(std::u16string_view paramName) const override;  // without a name, the content
  std::u16string ReadName() const override;

 private:
  std::unique_ptr<TQXCustomXMLTree> tree_;
  TQXXMLOneLevel* current_ = nullptr;
};

// Make an object of the class that is registered for it. Both throw if there is none.
std::unique_ptr<TQXIoZIPInterfaceAbstract> NewZipAccess();
std::unique_ptr<TQXIoXMLInterfaceAbstract> NewXmlAccess();

// XML in UTF-8 without a byte-order mark: the bytes themselves, or the storage where a mark or the
// declaration names another encoding.
std::string_view XmlAsUtf8(std::string_view bytes, std::string& storage);

void StartDocxPackages();

}  // namespace vexa
