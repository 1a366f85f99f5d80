// The calling side of vexa/host/events.h: one function for each event. Without a host they do nothing, and
// leave the variables as they are.
//
//   if (const HostEvents host = link.ParentEvents()) host.EnumDataBlocks(block, param);
#pragma once

#include <string_view>

#include "host/link/host_reference.h"
#include "vexa/host/events.h"
#include "vexa/host/streams.h"

namespace vexa {

class HostEvents {
 public:
  HostEvents() = default;
  explicit HostEvents(IUnknown* object) : host_(HostReference<IQXDLLIntEvents>::Query(object)) {}
  explicit operator bool() const { return static_cast<bool>(host_); }

  void Error(int number, std::u16string_view message) const;

  void FieldGetText(std::u16string_view name, IDispatch* contents) const;
  void ReportState(std::u16string_view name, int state, IDispatch* band, bool& flag) const;
  void ReadFormulaVar(std::u16string_view name, IDispatch* band, int runCount, double& value) const;

  void EnumParOrStyle(bool isNotText, int start, int length, IDispatch* par, IDispatch* attributes, int param,
                      bool& abort) const;
  void EnumTextObj(int type, std::u16string_view name, std::u16string_view source, IDispatch* object,
                   int param, bool& abort) const;
  void EnumDataBlocks(IDispatch* block, int param) const;
  void CreateNewCell(int column, int row, IDispatch* cell, IDispatch* attributes, int param,
                     bool& abort) const;

  void LoadExtString(std::u16string_view path, std::u16string_view url, IStream* stream, bool& ok) const;
  void LoadExtImage(std::u16string_view path, std::u16string_view url, IDispatch* image, bool& ok) const;
  void BeforeSaveImage(IDispatch* writer, IDispatch* image, bool& dontSave) const;
  void AfterSaveImage(IDispatch* image) const;

  void InitializePar(IDispatch* par) const;
  void GetSpecialText(int page, int kind, int& block) const;
  void MeasurePage(int page, IDispatch* measures) const;
  void TextObjectGetText(int page, IDispatch* object) const;

 private:
  HostReference<IQXDLLIntEvents> host_;
};

}  // namespace vexa
