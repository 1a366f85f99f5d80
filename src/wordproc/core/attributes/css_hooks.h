// Attributes and style sheets reach the CSS reader through these. It fills them at its start.
#pragma once

#include <string>
#include <string_view>

#include "platform/runtime/types.h"
#include "wordproc/core/fwd.h"

namespace vexa {

enum TQXLoadCSSIntoStyleCollectionMode : uint8_t { qxAddEmptyStyles };
using TQXLoadCSSIntoStyleCollectionModes = Set<TQXLoadCSSIntoStyleCollectionMode>;

inline int (*QXCSSLoadStyleSheetHook)(bool clear, TQXRTFProps& props, std::u16string_view css,
                                      TQXLoadCSSIntoStyleCollectionModes modes) = nullptr;
inline int (*QXCSSApplyToTextStyleHook)(bool clear, TQXTextStyle& style, std::u16string_view css) = nullptr;
inline std::u16string (*QXCSSAttrToCSSHook)(const TQXAbstractCharAttrInterface& attributes) = nullptr;
inline void (*QXCSSCSSToAttrHook)(TQXAbstractCharAttrInterface& attributes,
                                  std::u16string_view css) = nullptr;

}  // namespace vexa
