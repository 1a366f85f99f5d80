// The life of the properties, their texts, documents and objects, and the reference for measuring.
#include "wordproc/core/properties/rtf_props.h"

#include <algorithm>
#include <atomic>

#include "platform/canvas/canvas.h"
#include "platform/graphics/measuring_context.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/record_attr.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/io/registry.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

std::atomic<int> lastStateId{0};

}  // namespace

struct TQXRTFProps::ScreenReference {
  ScreenReference(int x, int y) : context(x, y) {}
  MeasuringContext context;
  TCanvas canvas{context};
};

TQXRTFProps::TQXRTFProps(TComponent* owner, TQuorileBasicEnviroment* environment)
    : TComponent(owner),
      environment_(environment),
      parStyles_(std::make_unique<TQXRTFStyleCollection>(*this)),
      numberStyles_(std::make_unique<TQXRTFNumberStyleCollection>(*this)) {
  TQXRTFProps::Init();
}

std::unique_ptr<TQXRTFProps> TQXRTFProps::CreateInEnv(TQuorileBasicEnviroment* environment) {
  return std::make_unique<TQXRTFProps>(nullptr, environment);
}

TQXRTFProps::~TQXRTFProps() {
  TellWatchers();  // they may still need what it holds
  destroying_ = true;
  locked_ = false;
  documents_.clear();
  ClearAllQXObjects();
}

void TQXRTFProps::Init(std::u16string_view defaultFontName, bool alwaysFormatWithScreenRes) {
  stateId_ = ++lastStateId;
  const std::u16string font = defaultFontName.empty() ? QXDefaultFontName() : std::u16string(defaultFontName);
  ClearFonts();
  AddFontName(font);
  InitPalette();
  numberStyles_->InitOutlineStyles(true);
  SetAlwaysFormatWithScreenRes(alwaysFormatWithScreenRes);
}

void TQXRTFProps::Assign(const TPersistent* source) {
  const auto* other = dynamic_cast<const TQXRTFProps*>(source);
  if (!other) return TComponent::Assign(source);
  if (other == this) return;
  fonts_ = other->fonts_;
  fontNumbers_.clear();
  const Colour standard = palette_[0];
  palette_ = other->palette_;
  palette_[0] = standard;
  usedColours_ = other->usedColours_;
  IndexColours();
  // The styles are translated into these tables, so they come last.
  strings_.clear();
  stringNumbers_.clear();
  for (const std::u16string* text : other->strings_) AStringToNumber(*text);
  parStyles_->Assign(other->parStyles_.get());
  numberStyles_->Assign(other->numberStyles_.get());
  attributes_.Clear();
  fontCache_.Clear();
  stateId_ = ++lastStateId;
}

TQXCharAttrInterface& TQXRTFProps::AttrInterface() {
  if (!attrInterface_) attrInterface_ = std::make_unique<TQXCharAttrInterface>(this);
  return *attrInterface_;
}

TQXStoredCharAttrInterface& TQXRTFProps::AttrHelper() {
  if (!attrHelper_) attrHelper_ = AttrHelperCreate(0);
  return *attrHelper_;
}

std::unique_ptr<TQXStoredCharAttrInterface> TQXRTFProps::AttrHelperCreate(uint32_t index) {
  auto helper = std::make_unique<TQXStoredCharAttrInterface>(this);
  helper->SetCharAttr(index);
  return helper;
}

TQuorileBasicEnviroment& TQXRTFProps::Enviroment() const {
  return environment_ ? *environment_ : *QuorileGlobalEnviroment;
}

std::u16string TQXRTFProps::StylesheetQXCSS() const {
  return parStyles_->GetQXCSS();
}

void TQXRTFProps::SetStylesheetQXCSS(std::u16string_view text) {
  parStyles_->SetQXCSS(text, false);
}

int TQXRTFProps::NewOutlineGroup() {
  return numStyleGroup_ = std::max(numStyleGroup_ + 1, numberStyles_->UnusedGroup());
}

int TQXRTFProps::AStringToNumber(std::u16string_view text) {
  if (text.empty()) return 0;
  const auto [place, added] =
      stringNumbers_.try_emplace(std::u16string(text), static_cast<int>(strings_.size()) + 1);
  if (added) strings_.push_back(&place->first);
  return HandedOut(place->second, keptString_);
}

int TQXRTFProps::AAnsiStringToNumber(std::string_view text) {
  return AStringToNumber(FromSystem(text));
}

const std::u16string& TQXRTFProps::ANumberToString(int number) const {
  static const std::u16string& kNone = *new std::u16string;
  return number >= 1 && number <= std::ssize(strings_) ? *strings_[number - 1] : kNone;
}

std::string TQXRTFProps::ANumberToAnsiString(int number) const {
  return ToSystem(ANumberToString(number));
}

uint32_t TQXRTFProps::AttachRTFData(TQXRTFDataCollectionBase* document) {
  if (std::ranges::find(documents_, document) == documents_.end()) documents_.push_back(document);
  auto slot = std::ranges::find(slots_, document);
  if (slot == slots_.end()) slot = std::ranges::find(slots_, nullptr);
  if (slot == slots_.end()) return 0;
  *slot = document;
  static_assert(kPieceBeingRead >> kDocumentSlots == 1);  // the bit behind those of the documents
  return 1u << (slot - slots_.begin());
}

void TQXRTFProps::DetachRTFData(TQXRTFDataCollectionBase* document) {
  if (!destroying_ && document->Count() == 0) try {
      TextGoes(*document, StylesFate::TextsGo);
    } catch (const std::bad_alloc&) {
      // Its styles stay. The document itself must not, for it may be about to end.
    }
  if (!destroying_ && document->DocumentBit() != 0) parStyles_->Leave(document->DocumentBit());
  std::erase(documents_, document);
  std::ranges::replace(slots_, document, nullptr);
}

TQXRTFDataCollectionBase* TQXRTFProps::AttachedRTFData(int index) const {
  return index >= 0 && index < AttachedRTFDataCount() ? documents_[index] : nullptr;
}

void TQXRTFProps::ReformatAll() {
  for (TQXRTFDataCollectionBase* document : documents_) document->NeedReformat(true);
  BroadcastToEngines(EngineMessage::Reformat);
}

// By index, for an engine may attach or detach a document as it answers.
void TQXRTFProps::BroadcastToEngines(EngineMessage message) {
  for (size_t index = 0; index < documents_.size(); ++index) documents_[index]->BroadcastToEngines(message);
}

TQXObject* TQXRTFProps::AdoptQXObject(std::unique_ptr<TQXObject> object) {
  if (!object) return nullptr;
  objectSet_.insert(object.get());
  return objects_.emplace_back(std::move(object)).get();
}

bool TQXRTFProps::VerifyQXObject(const TQXObject* object) const {
  return objectSet_.contains(object);
}

void TQXRTFProps::ClearAllQXObjects() {
  if (locked_) return;
  objectSet_.clear();
  for (std::unique_ptr<TQXObject>& object : std::exchange(objects_, {}))
    if (!object->MayFree()) AdoptQXObject(std::move(object));
}

void TQXRTFProps::SetAlwaysFormatWithScreenRes(bool always) {
  alwaysScreenRes_ = always;
  screen_.reset();
  const TQuorileBasicEnviroment& environment = Enviroment();
  if (formatToPrinter_) {
    xPixelsPerInch_ = yPixelsPerInch_ = std::max(environment.GetPrinterPX(), environment.GetPrinterPY());
  } else if (always) {
    xPixelsPerInch_ = yPixelsPerInch_ = QXScreenPixelsPerInch;
  } else {
    xPixelsPerInch_ = environment.GetScreenPX();
    yPixelsPerInch_ = environment.GetScreenPY();
  }
}

TCanvas& TQXRTFProps::RefCanvas() {
  TCanvas* canvas = specialRefCanvas_;
  if (!canvas && formatToPrinter_) canvas = Enviroment().GetPrinterReference();
  if (!canvas && !formatToPrinter_ && !alwaysScreenRes_) canvas = Enviroment().GetScreenReference();
  if (canvas) return *canvas;
  if (!screen_) screen_ = std::make_unique<ScreenReference>(xPixelsPerInch_, yPixelsPerInch_);
  return screen_->canvas;
}

bool TQXRTFProps::NowPrinting() const {
  return Enviroment().printing.printing > 0;
}

}  // namespace vexa
