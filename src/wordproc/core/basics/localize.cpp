#include "wordproc/core/basics/localize.h"

#include <algorithm>
#include <array>
#include <mutex>

#include "wordproc/core/basics/texts.h"

namespace vexa {
namespace {

using RelocalizeProcs = std::array<QXRelocalizeProc, 11>;

std::mutex relocalizeLock;
RelocalizeProcs relocalizeProcs{};

void LoadBuiltInTexts() {
  QXLocalizer* localizer = QXSecondaryLocalizer;
  QXLocalizeTexts(
      [localizer](std::string_view key) { return localizer ? localizer->LookUp(key) : std::nullopt; });
}

}  // namespace

void TQXLocalizeForm::DoCreate() {
  if (OnCreate) OnCreate(*this);
  if (QXPrimaryLocalizer || QXSecondaryLocalizer || (QXLocalizeAllForms && !localizing.dontLocalize))
    LoadLocStrings();
}

void TQXLocalizeForm::DoDestroy() {
  if (OnDestroy) OnDestroy(*this);
  if (QXSaveFormTexts && !localizing.dontSaveLanguage) SaveLocStrings();
}

void TQXLocalizeForm::LoadLocStrings() {
  QXLocalizer* localizer = QXPrimaryLocalizer;
  if (!localizer) localizer = QXSecondaryLocalizer;
  if (localizer) localizer->LoadForm(LocStringName(), *this);
}

void TQXLocalizeForm::SaveLocStrings() {
  if (QXLocalizer* localizer = QXSecondaryLocalizer) localizer->SaveForm(LocStringName(), *this);
}

std::u16string TQXLocalizeForm::LocStringName() const {
  const std::u16string& name = localizing.xmlName.empty() ? Name() : localizing.xmlName;
  return localizing.xmlParent.empty() ? name : localizing.xmlParent + u'/' + name;
}

void QXRegisterRelocalizeProc(QXRelocalizeProc procedure, bool add) {
  const std::lock_guard lock(relocalizeLock);
  std::ranges::replace(relocalizeProcs, procedure, nullptr);
  const auto place = std::ranges::find(relocalizeProcs, nullptr);
  if (add && place != relocalizeProcs.end()) *place = procedure;
}

void QXRelocalize() {
  std::unique_lock lock(relocalizeLock);
  const RelocalizeProcs procedures = relocalizeProcs;
  lock.unlock();
  for (QXRelocalizeProc procedure : procedures)
    if (procedure) procedure();
}

void StartLocalizing() {
  QXRegisterRelocalizeProc(LoadBuiltInTexts, true);
}

}  // namespace vexa
