#include "wordproc/core/basics/localize.h"

#include <gtest/gtest.h>

#include "wordproc/core/basics/texts.h"

namespace vexa {
namespace {

struct NotingLocalizer : QXLocalizer {
  void LoadForm(std::u16string_view name, TQXLocalizeForm&) override {
    calls.append(u"load ").append(name) += u';';
  }
  void SaveForm(std::u16string_view name, TQXLocalizeForm&) override {
    calls.append(u"save ").append(name) += u';';
  }
  std::optional<std::u16string> LookUp(std::string_view key) override {
    return key == "QXString/meReady" ? std::optional<std::u16string>(u"Fertig") : std::nullopt;
  }
  std::u16string calls;
};

TEST(Localizing, ThePrimaryLoadsFormsAndTheSecondaryDoesTheRest) {
  NotingLocalizer primary, secondary;
  const std::u16string ready = QXLoadStr(meReady);
  QXPrimaryLocalizer = &primary;
  QXSecondaryLocalizer = &secondary;
  QXSaveFormTexts = true;

  TQXLocalizeForm form;
  form.SetName(u"Find");
  form.localizing.xmlParent = u"Dialogs";
  form.DoCreate();
  form.localizing = {.xmlName = u"Search"};
  form.DoDestroy();
  QXRelocalize();
  EXPECT_EQ(primary.calls, u"load Dialogs/Find;");
  EXPECT_EQ(secondary.calls, u"save Search;");
  EXPECT_EQ(QXLoadStr(meReady), u"Fertig");

  QXPrimaryLocalizer = QXSecondaryLocalizer = nullptr;
  QXSaveFormTexts = false;
  SetQXText(meReady, ready);
}

}  // namespace
}  // namespace vexa
