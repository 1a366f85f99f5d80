// Named paper sizes, for a host that offers a choice or names the size of a page.
#pragma once

#include <string>

#include "platform/runtime/collection.h"

namespace vexa {

class TQXCustomRtfEdit;

class TQXPaperDefinition : public TCollectionItem {
 public:
  static const ClassInfo kClass;
  const ClassInfo& Class() const override { return kClass; }
  void Assign(const TPersistent* source) override;
  std::u16string DisplayName() const override;  // "name=displayName: width X height"

  std::u16string name;  // of the host's choosing
  std::u16string displayName;
  int width = 0, height = 0;  // twips
  bool locked = false;        // Init keeps it
  int defCode = 0;            // the printer's; 256 for a free size, -1 for a size without a code
};

class TQXPaperDefinitionCollection : public TCollection {
 public:
  explicit TQXPaperDefinitionCollection(TQXCustomRtfEdit* owner = nullptr)
      : TCollection(TQXPaperDefinition::kClass), owner_(owner) {}

  TQXPaperDefinition& Items(int index) const { return Cast<TQXPaperDefinition>(Item(index)); }
  TQXPaperDefinition* Add() override { return &Cast<TQXPaperDefinition>(TCollection::Add()); }
  // Both search from the end, and return -1 for none. Sizes prefer a paper that has a code.
  int FindDEF(int defCode) const;
  int FindWH(int width, int height) const;
  // Replaces what is not locked by the printer's papers or the usual ones. Without a printer it does nothing.
  void Init(bool fromPrinter);

 private:
  void AddPaper(int defCode, int width, int height, std::u16string_view displayName);

  TQXCustomRtfEdit* owner_;
};

}  // namespace vexa
