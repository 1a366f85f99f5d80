// A report described as XML, from which its template is built. The text is UTF-8.
//
//   <main Type="Section">
//     <group Name="Orders" Title="All orders">
//       <field Name="Amount" Title="Net amount"/>
//       <var Name="Total" LoopFormula="+=Field('Amount')" Format="CUR="/>
//       <header/> <data/> <footer Fields="..." ColumnCount="2"/>     without Fields: all fields and variables
//       <Text PrintText="HTML"/>
//     </group>
//   </main>
//
// The arguments of the building operations are told in vexa/host/report.h.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "formats/xml/xml_tree.h"
#include "platform/runtime/component.h"
#include "reports/bands/super_merge.h"
#include "reports/definition/placeholders.h"
#include "vexa/host/report.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {

class TQXReport;

// A window in which a designer works on the definition. The library has none of its own.
class TQXReportCustomTmplSourceEd {
 public:
  virtual ~TQXReportCustomTmplSourceEd() = default;
  virtual void Init(ReportEditor* editor, TQXSuperMerge& engine, TQXReport& report) = 0;
  virtual void Show() = 0;
  virtual void Close() = 0;
  virtual void SetCaption(std::u16string_view caption) = 0;
};

struct ReportSection {
  std::u16string_view name = {}, title = {}, printText = {}, parStyle = {}, pageSize = {};
  int mode = 0;
};

struct ReportGroup {
  std::u16string_view name = {}, alias = {}, title = {}, parentGroup = {};
  int mode = 0;
  std::u16string_view dbParams = {};
};

struct ReportField {
  std::u16string_view name = {}, title = {}, description = {}, group = {}, formula = {}, format = {},
                      parStyle = {};
  int fieldType = 0, mode = 0, widthTW = 0;
};

struct ReportVariable {
  std::u16string_view name = {}, title = {}, description = {}, group = {}, startFormula = {}, format = {},
                      parStyle = {};
  int mode = 0;
  std::u16string_view loopFormula = {}, getTextFormula = {};
  int widthTW = 0;
};

struct ReportBand {
  std::u16string_view group = {}, title = {};
  int kind = 0, columnCount = 0;
  std::u16string_view fields = {}, parStyle = {};
  int radioAndSibling = 0, mode = 0;
};

struct ReportPageSize {
  std::u16string_view name = {};
  int width = 0, height = 0, topMargin = 0, bottomMargin = 0, leftMargin = 0, rightMargin = 0, mode = 0;
};

class TQXReport : public TQXCustomXMLTree {
 public:
  using Element = TQXXMLOneLevel;

  explicit TQXReport(TComponent* owner = nullptr);

  // ---- The definition (report.cpp) ----

  void Clear() override;                          // the errors stay
  void AddSection(const ReportSection& section);  // without a name, a text in the current group
  void AddText(std::u16string_view html, std::u16string_view parStyle = {});
  void SelectSection(std::u16string_view name);
  void DefinePageSize(const ReportPageSize& size);
  void AddGroup(const ReportGroup& group);
  void AddField(const ReportField& field);
  void AddVar(const ReportVariable& variable);
  void AddBand(const ReportBand& band);
  void ModifyXML(std::u16string_view path, std::u16string_view tagName, std::u16string_view paramName,
                 std::u16string_view value);
  std::u16string AsXML();
  void SetAsXML(std::u16string_view xml);
  void LoadDefinition(std::u16string_view fileName);  // in whatever encoding it declares

  virtual void AddError(std::u16string_view message) { errors_.emplace_back(message); }
  const std::vector<std::u16string>& Errors() const { return errors_; }  // a run starts without any

  // ---- The template (template_building.cpp) ----

  void InitTemplate(std::u16string_view fileName, int mode);
  void InitTemplateTemplate(ReportEditor& editor);  // shows the definition itself there

  // ---- The engine (report_running.cpp) ----

  TQXSuperMerge* Report() const { return engine_; }
  void SetReport(TQXSuperMerge* engine);
  ReportEditor* Editor() const { return engine_ ? engine_->GetEditor() : nullptr; }
  // Both answer 0, or 1 when nothing was run or the run was aborted. The first gives the result the
  // template's page layout, the second its headers and footers. What is appended begins a new page where its
  // page bands would add to the headers and footers of what is there.
  int CreateReport();
  int CreateReportEx(bool append);
  // What was wrong with a formatted value that the last run could only take over in part.
  std::u16string DamageOfValues() const;
  bool ConvertTokens();
  std::vector<TParagraph*> TopLevelBands() const;
  void ShowTemplate();
  void ShowResult();
  void PaintBand(EngineLink* engine, TCanvas& canvas, TParagraph& par, TQXRect& rect,
                 TQXPaintBandMode bandMode, TQXPaintModes paintModes);

  std::unique_ptr<TQXReportCustomTmplSourceEd> editorForm;

 protected:
  void ComponentRemoved(TComponent* component) override;

  enum class BandKind { Data, Header, Footer };
  virtual void ProcessXML(TQXRTFDataBlock& body, TParagraph* parent, Element& parentElement,
                          const std::u16string& path, TQXBand* group);
  virtual void BuildBandContents(TParagraph& marker, Element& element, BandKind kind);
  virtual void BuildTextElement(TQXRTFDataBlock& body, TParagraph* parent, Element& element);
  virtual void UpdateMergeFields(TParagraph& par, Element& element, bool titlesOnly);

 private:
  Element& GetSection();
  Element& LocateGroup(std::u16string_view name);
  void UseUtf8();
  void Replaced();
  void BuildTemplate(std::u16string_view fileName, ReportEditor* display);
  void BuildSectionDisplay(TQXRTFDataBlock& body, Element& section);
  void BuildMarker(TQXRTFDataBlock& body, TParagraph& marker, Element& element, const std::u16string& path);
  void BuildCell(TParagraph& cell, Element& band, BandKind kind, const std::u16string& item);
  std::vector<TQXRTFDataCollectionBase*> Texts() const;
  bool MayRun(bool intoItself);
  int Run();
  int AddPages();  // returns the section
  void NoteNamingPageTexts();
  bool NeedsOwnPages() const;

  TQXSuperMerge* engine_ = nullptr;
  TQXBandProps bands_;
  std::u16string currentSection_;
  ElementLink currentGroup_;
  std::vector<std::u16string> errors_;
  TQXLayout takenPages_, pagesBefore_;  // page layouts of the result: the template's, and the one before
  bool resultHasMarginTexts_ = false;   // headers and footers of the template
  Set<TQXPagePropertyKind> namingPageTexts_;  // headers, footers that a report's bands have made with fields
  bool showsDefinition_ = false;              // while InitTemplateTemplate builds
};

}  // namespace vexa
