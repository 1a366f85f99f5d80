// How wide a table is that asks for a share of its room.
#pragma once

namespace vexa {

class TParagraph;

// Hundredths of a percent. In texts of word processors it may reach beyond the margins.
int LargestShareOf(const TParagraph& table);
// In the unit of the room.
int WidthByShare(const TParagraph& table, int room, int unitsPerInch);

}  // namespace vexa
