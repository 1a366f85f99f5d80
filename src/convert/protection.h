// The bits of a host's PdfProtection, and the permissions of the PDF engine that they stand for.
#pragma once

#include <iterator>

#include "pdf/forms/form_device.h"

namespace vexa {

// By the number of their bit.
constexpr TVEXAPermissionFlag kProtectionFlags[] = {
    qxpEcryptionEnabled,      qxpEnablePrinting,        qxpEnableChanging,
    qxpEnableCopying,         qxpLowQualityPrintOnly,   qxpEnableDocAssembly,
    qxpEnableFormFieldFillIn, qxpEnableAccessibilityOp, qxpDoNotEncryptMetadata};

inline TVEXAPermission PermissionOfProtection(int32_t bits) {
  TVEXAPermission permission;
  for (size_t bit = 0; bit < std::size(kProtectionFlags); ++bit)
    permission.Put(kProtectionFlags[bit], bits >> bit & 1);
  return permission;
}

// 0 for a document that is not encrypted.
inline int32_t ProtectionOfPermission(TVEXAPermission permission) {
  int32_t bits = 0;
  for (size_t bit = 0; bit < std::size(kProtectionFlags); ++bit)
    bits |= permission.Has(kProtectionFlags[bit]) << bit;
  return permission.Has(qxpEcryptionEnabled) ? bits : 0;
}

}  // namespace vexa
