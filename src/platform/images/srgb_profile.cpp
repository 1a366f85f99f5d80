/*
 * Builds an ICC profile for sRGB in memory with Little CMS and keeps it for the life of the
 * process. The profile's curve is sampled from the same formula that callers get for single
 * values, so both agree. Library objects sit in a unique_ptr with a matching deleter, so a throw
 * part way still frees them.
 */
#include <lcms2.h>

#include <cmath>

#include "platform/images/formats.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

struct CloseProfile {
  void operator()(void* profile) const { cmsCloseProfile(profile); }
};
struct FreeCurve {
  void operator()(cmsToneCurve* curve) const { cmsFreeToneCurve(curve); }
};
struct FreeTexts {
  void operator()(cmsMLU* texts) const { cmsMLUfree(texts); }
};

void PutText(void* profile, cmsTagSignature tag, const char* text) {
  const std::unique_ptr<cmsMLU, FreeTexts> texts(cmsMLUalloc(nullptr, 1));
  if (!texts || !cmsMLUsetASCII(texts.get(), "en", "US", text) || !cmsWriteTag(profile, tag, texts.get()))
    throw Error("Cannot make the sRGB profile");
}

std::string MakeProfile() {
  // Version 2 knows no formulas for curves. 1024 steps are exact to a quarter of an 8-bit value.
  constexpr int kSteps = 1024;
  std::vector<uint16_t> steps(kSteps);
  for (int i = 0; i < kSteps; ++i) {
    // Dividing by 1023 puts the last step at exactly 1, which becomes 65535.
    steps[i] = static_cast<uint16_t>(std::lround(LightOf(double(i) / (kSteps - 1)) * 65535));
  }
  const std::unique_ptr<cmsToneCurve, FreeCurve> curve(
      cmsBuildTabulatedToneCurve16(nullptr, kSteps, steps.data()));
  const cmsCIExyY white = {0.3127, 0.3290, 1};
  const cmsCIExyYTRIPLE primaries = {{0.64, 0.33, 1}, {0.30, 0.60, 1}, {0.15, 0.06, 1}};
  cmsToneCurve* curves[3] = {curve.get(), curve.get(), curve.get()};
  const std::unique_ptr<void, CloseProfile> profile(curve ? cmsCreateRGBProfile(&white, &primaries, curves)
                                                          : nullptr);
  if (!profile) throw Error("Cannot make the sRGB profile");
  cmsSetProfileVersion(profile.get(), 2.1);
  PutText(profile.get(), cmsSigProfileDescriptionTag, "sRGB IEC61966-2.1");
  PutText(profile.get(), cmsSigCopyrightTag, "Public domain");

  cmsUInt32Number size = 0;
  std::string bytes;
  if (cmsSaveProfileToMem(profile.get(), nullptr, &size)) {
    bytes.resize(size);
    if (!cmsSaveProfileToMem(profile.get(), bytes.data(), &size)) bytes.clear();
  }
  // An ICC header takes 128 bytes. A failed save leaves the string empty and ends here too, so the
  // date has bytes to replace.
  if (bytes.size() < 128) throw Error("Cannot make the sRGB profile");
  // A fixed date of creation, so that equal documents stay equal: 2000-01-01 in six 16-bit numbers.
  constexpr std::string_view kDate("\x07\xD0\0\1\0\1\0\0\0\0\0\0", 12);
  bytes.replace(24, kDate.size(), kDate);
  return bytes;
}

}  // namespace

// Straight near black, a power above: 0.5 gives (0.555 / 1.055) ^ 2.4, about 0.214.
double LightOf(double part) {
  return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
}

const std::string& SrgbProfile() {
  // Built at the first call and never freed, so the reference stays valid even while other statics
  // are destroyed.
  static const std::string& profile = *new std::string(MakeProfile());
  return profile;
}

}  // namespace vexa
