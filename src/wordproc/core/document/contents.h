// Formatted text as bytes: that of a text block, written and read on demand, and one kept apart from any
// document.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/files/stream.h"
#include "platform/runtime/object.h"
#include "platform/runtime/types.h"
#include "wordproc/core/fwd.h"

namespace vexa {

constexpr std::u16string_view kNativeFormatName = u"QUORILE";
// Under this name the native format is written with the number styles, which a text needs in any other
// document.
constexpr std::u16string_view kNativeFileFormatName = u"VMQ";

// Loads and saves return false without a block, a reader or a writer. A load that fails leaves the block
// alone.
class TQXRTFDataContents : public TPersistent {
 public:
  explicit TQXRTFDataContents(TQXRTFDataBlock* source) : source_(source) {}

  const std::u16string& Format() const { return format_; }  // of AsString
  void SetFormat(std::u16string_view format) { format_ = format; }
  bool HasData() const;

  virtual bool LoadFromStream(TStream& stream, std::u16string_view format = {});
  virtual bool LoadFromString(std::string_view bytes, std::u16string_view format = {});
  bool LoadFromFile(std::u16string_view fileName, std::u16string_view format = {});
  virtual bool SaveToStream(TStream& stream, std::u16string_view format = {}) const;
  virtual std::string AsANSIString(std::u16string_view format) const;
  std::string AsString() const { return AsANSIString(format_); }
  void SetAsString(std::string_view bytes) { LoadFromString(bytes); }  // the contents choose the reader
  void SetHostText(std::u16string_view text);
  void Assign(const TPersistent* source) override;

 private:
  TQXRTFDataBlock* source_;
  std::u16string format_{kNativeFormatName};
};

enum TQXRTFBlobContentsMode : uint8_t { qxrtfHideTables, qxrtfDisplayLayerList, qxrtfDisplayAddLayer };
using TQXRTFBlobContentsModes = Set<TQXRTFBlobContentsMode>;

// Update takes the text of an engine, and Apply puts it back. Both throw without an engine.
class TQXRTFBlobContents : public TPersistent {
 public:
  explicit TQXRTFBlobContents(EngineLink* engine = nullptr) : engine_(engine) {}

  EngineLink* OwnerEngine() const { return engine_; }
  void SetOwnerEngine(EngineLink* engine) { engine_ = engine; }
  const std::u16string& Format() const { return format_; }  // of Update
  void SetFormat(std::u16string_view format) { format_ = format; }
  TQXRTFBlobContentsModes contentsModes;             // for editors of this text
  std::function<void(TQXRTFBlobContents&)> OnApply;  // in place of what Apply does

  void Apply();
  void ApplyDontLoadVars();  // clears the document, but keeps its variables
  void Update(bool alsoSavePageSize = false);

  TMemoryStream& Data() { return data_; }
  bool Empty() const { return data_.Bytes().empty(); }
  void SetEmpty(bool empty);
  void Clear() { data_.Clear(); }
  virtual void LoadFromStream(TStream* stream);
  virtual void SaveToStream(TStream& stream) const { data_.SaveToStream(stream); }
  virtual void LoadFromFile(std::u16string_view fileName) { data_.LoadFromFile(fileName); }
  virtual void SaveToFile(std::u16string_view fileName) const { data_.SaveToFile(fileName); }
  std::string AsString() const { return std::string(data_.Bytes()); }
  void SetAsString(std::string_view bytes);
  void Assign(const TPersistent* source) override;
  std::string GetDescription() const;  // "2 KB RTF-Text"

 private:
  EngineLink& EngineFor(std::string_view operation) const;

  EngineLink* engine_;
  std::u16string format_{kNativeFormatName};
  TMemoryStream data_;
};

}  // namespace vexa
