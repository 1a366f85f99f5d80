/*
 * Keeps one font face name for the whole process and lets threads read and replace it behind a
 * mutex.
 */
#include "pdf/settings/engine_settings.h"

#include <mutex>

namespace vexa {
namespace {

struct SansSerifReplacement {
  std::mutex lock;
  std::u16string face = u"Microsoft Sans Serif";
};

SansSerifReplacement& TheReplacement() {
  // It is never deleted, so calls during static destruction at exit still find it.
  static SansSerifReplacement& replacement = *new SansSerifReplacement;
  return replacement;
}

}  // namespace

std::u16string GlobalSansSerifReplacement() {
  std::lock_guard guard(TheReplacement().lock);
  return TheReplacement().face;
}

void SetGlobalSansSerifReplacement(std::u16string_view face) {
  std::lock_guard guard(TheReplacement().lock);
  TheReplacement().face = face;
}

}  // namespace vexa
