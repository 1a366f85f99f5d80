// Bases whose real work lies elsewhere: packages of files, a host's rules for names, and sources of records.
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <string_view>

#include "platform/files/stream.h"
#include "platform/runtime/collection.h"
#include "platform/runtime/component.h"
#include "platform/runtime/types.h"
#include "platform/runtime/unfolding.h"
#include "platform/runtime/variant.h"
#include "vexa/host/dispatch.h"
#include "wordproc/core/fwd.h"

namespace vexa {

enum TQXTextObjType : uint8_t;

// A package of named entries in a stream, which outlives Close.
class TQXIoZIPInterfaceAbstract {
 public:
  virtual ~TQXIoZIPInterfaceAbstract() = default;
  virtual bool OpenRead(TStream& stream, Unfolding& unfolding) = 0;
  virtual bool OpenWrite(TStream& stream) = 0;
  virtual bool Close() = 0;
  virtual int FileCount() const = 0;
  virtual std::u16string Filename(int index) const = 0;
  virtual bool ExtractToStream(std::u16string_view name, TStream& out) = 0;  // false when it is missing
  virtual bool AddFromStream(std::u16string_view name, TStream& in) = 0;
  // UTF-16 behind its byte-order mark, else in the system's code page. Empty when it is missing.
  virtual std::u16string ExtractToString(std::u16string_view name);
};

enum TQXIoXMLInterfaceNavigateMode : uint8_t {
  qxxmlFromRoot,
  qxxmlInner,
  qxxmlSibling,
  qxxmlFirstChild,
  qxxmlNextElement,
};

// A place in a small XML text.
class TQXIoXMLInterfaceAbstract {
 public:
  virtual ~TQXIoXMLInterfaceAbstract() = default;
  virtual void Initialize() = 0;
  virtual void Finalize() = 0;
  virtual bool LoadFromString(std::u16string_view xml) = 0;
  virtual bool NavigateTo(TQXIoXMLInterfaceNavigateMode mode, std::u16string_view tagName,
                          std::u16string_view paramName, std::u16string_view paramValue) = 0;
  virtual std::u16string ReadValue(std::u16string_view paramName) const = 0;
  virtual std::u16string ReadName() const = 0;
};

// Set at its start by the unit that has both.
inline std::unique_ptr<TQXIoZIPInterfaceAbstract> (*QXIoZIPInterfaceClass)() = nullptr;
inline std::unique_ptr<TQXIoXMLInterfaceAbstract> (*QXIoXMLInterfaceClass)() = nullptr;

enum TQXCustomTextIORulesType : uint8_t {
  qxreadruleStyle,
  qxreadruleFont,
  qxreadruleColor,
  qxreadruleClass,
  qxreadruleImage,
  qxwriteruleStyle,
  qxreadruleMakeObject,
};
using TQXCustomTextIORulesTypes = Set<TQXCustomTextIORulesType>;

// Lets a host steer what readers and writers make of names. True means that it has decided.
class TQXCustomTextIORuleBase : public TComponent {
 public:
  using TComponent::TComponent;

  virtual void Init() {}
  virtual bool MapName(TQXCustomTextIORulesType, std::u16string& /*value*/, TParagraph*) { return false; }
  virtual bool HandleBB(std::u16string_view /*name*/, bool /*isClosing*/, std::u16string& /*replacementTag*/,
                        std::u16string& /*className*/) {
    return false;
  }
  virtual bool NeedObject(TQXCustomTextIORulesType, std::u16string_view /*value*/, std::u16string& /*name*/,
                          std::u16string& /*source*/, TQXTextObjType&, TParagraph*) {
    return false;
  }

  TQXCustomTextIORulesTypes HandleTypes;  // it is asked only about these
};

// An item that a host may hold as an interface. Its collection owns it: the count never frees it.
class TQXCollectionItem : public TCollectionItem, public IUnknown {
 public:
  Status QueryInterface(const Guid& id, void** object) override;
  int32_t AddRef() override { return ++refCount_; }
  int32_t Release() override { return --refCount_; }

 private:
  std::atomic<int32_t> refCount_{0};
};

enum TQXDataSetAdapterNaviMode : uint8_t { qxadRecordNumber, qxadFirstNext };

enum TQXDataSetAdapterOption : uint8_t { qxadRequireMasterGroup };
using TQXDataSetAdapterOptions = Set<TQXDataSetAdapterOption>;

enum TQXAdapterCellState : uint8_t {
  qxstIsTemplate,
  qxstIsRowBreak,
  qxstIsLabel,
  qxstIsHeader,
  qxstDataFreeText,
  qxstIsFooter,
  qxstIsSummary,
  qxstRemoveThisCell,
};
using TQXAdapterCellStates = Set<TQXAdapterCellState>;

enum TQXDataSetAbstractFieldType : uint8_t {
  qxftString,
  qxftInteger,
  qxftBoolean,
  qxftFloat,
  qxftCurrency,
  qxftDate,
  qxftTime,
  qxftDateTime,
  qxftGraphic,
  qxftTextBlob,
  qxftFmtTextBlob,
  qxftNone,
};

// Feeds records to tables and merges. The first argument is the adapter's own handle of one walk through a
// group, as BeginGroupAPI gave it; numbers without a name are columns. The base has no rows.
class TQXDataSetAbstractAdapter : public TComponent {
 public:
  using TComponent::TComponent;

  virtual TQXDataSetAdapterNaviMode NaviMode() const { return naviMode_; }
  virtual void SetNaviMode(TQXDataSetAdapterNaviMode mode) { naviMode_ = mode; }
  virtual TQXDataSetAdapterOptions Options() const { return {}; }
  virtual bool HandleException(const std::exception&, std::u16string_view /*message*/,
                               TParagraph*& /*dest*/) {
    return false;
  }

  virtual TObject* BeginGroupAPI() { return nullptr; }
  virtual void EndGroupAPI(TObject*) {}
  virtual void InitGroupRow(TObject*, TParagraph* /*row*/, bool /*isHeader*/, bool /*isFooter*/) {}
  virtual TObject* EnterGroup(TObject*, std::u16string_view /*name*/, std::u16string_view /*masterID*/) {
    return nullptr;
  }
  virtual void ExitGroup(TObject*, TObject* /*group*/) {}

  virtual int GetRowCount(TObject*) { return 0; }
  virtual bool GetRow(TObject*, int /*row*/) { return false; }
  virtual bool GetFirstRow(TObject*) { return false; }
  virtual bool GetNextRow(TObject*, std::u16string& error) {
    error = u"NOP";
    return false;
  }
  virtual bool SetRowNr(TObject*, int /*row*/) { return true; }
  virtual void PrepareRow(TObject*, int /*row*/) {}

  virtual int GetColumnCount(TObject*) { return 0; }
  // False lets the caller fill the cell.
  virtual bool InitializeFieldCell(TObject*, int, TQXAdapterCellStates, TParagraph* /*cell*/,
                                   TParagraph* /*templateCell*/) {
    return false;
  }
  virtual void AfterTemplateGridCreation(TObject*, std::u16string_view /*tableName*/, TParagraph*& /*grid*/) {
  }
  virtual std::u16string GetColFieldname(TObject*, int) { return {}; }
  virtual int GetColFieldindex(TObject*, std::u16string_view /*fieldName*/) { return -1; }
  virtual std::u16string GetColFieldTitle(TObject* api, int column, TQXAdapterCellStates) {
    return GetColFieldname(api, column);
  }
  virtual int GetColFieldSize(TObject*, int) { return 0; }
  virtual TQXDataSetAbstractFieldType GetColFieldType(TObject*, int) { return qxftString; }
  virtual Variant GetColFieldContents(TObject*, int) { return Variant(u""); }
  virtual std::u16string GetColFieldString(TObject*, int, TQXAdapterCellStates) { return {}; }
  virtual bool GetColFieldData(TObject*, int, TMemoryStream&) { return false; }
  virtual void TemplateUpdateCell(TObject*, int, TParagraph* /*cell*/, int /*row*/, TQXAdapterCellStates&) {}

  virtual std::u16string GetRowNameAndKey(TObject*) { return {}; }
  virtual bool GotoRow(TObject*, std::u16string_view /*key*/) { return false; }
  virtual std::u16string GetRowID(TObject*) { return {}; }
  virtual std::u16string GetMasterID(TObject*) { return {}; }
  virtual bool TestColFieldContents(std::u16string_view /*field*/, std::u16string_view /*value*/) {
    return false;
  }
  virtual bool SetColFieldContents(std::u16string_view /*field*/, std::u16string_view /*value*/) {
    return false;
  }

 private:
  TQXDataSetAdapterNaviMode naviMode_ = qxadRecordNumber;
};

}  // namespace vexa
