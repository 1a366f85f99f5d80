#include "wordproc/core/tables/turned_sides.h"

#include <utility>

#include "wordproc/core/paragraph/look.h"

namespace vexa {

void SwapLeftAndRight(TBorder& border) {
  const bool hasLeft = border.LineType.Has(BlLeft);
  border.LineType.Put(BlLeft, border.LineType.Has(BlRight));
  border.LineType.Put(BlRight, hasLeft);
  for (const auto sides : {&TBorder::BorderType, &TBorder::BorderColor, &TBorder::BorderWidth})
    std::swap((border.*sides)[BlLeft], (border.*sides)[BlRight]);
}

void SwapLeftAndRight(TQXTextStyle& box) {
  const QXBorderCodes left = QXBorderCodesOf(BlLeft), right = QXBorderCodesOf(BlRight);
  const std::pair<uint8_t, uint8_t> codes[] = {{attr::PaddingLeft, attr::PaddingRight},
                                               {attr::BoxMarginLeft, attr::BoxMarginRight},
                                               {left.type, right.type},
                                               {left.width, right.width},
                                               {left.colour, right.colour}};
  for (const auto& [ofLeft, ofRight] : codes) {
    const std::optional<int> atLeft = box.AGet(ofLeft), atRight = box.AGet(ofRight);
    box.ADelAllIn({ofLeft, ofRight});
    if (atRight) box.ASet(ofLeft, *atRight);
    if (atLeft) box.ASet(ofRight, *atLeft);
  }
  const int flags = box.AGetDef(attr::BorderFlags, 0), both = left.flag | right.flag;
  if (const int drawn = flags & both; drawn != 0 && drawn != both) box.ASet(attr::BorderFlags, flags ^ both);
}

}  // namespace vexa
