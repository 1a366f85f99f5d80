// Starts and stops every unit of the library, in one visible order.
#pragma once

namespace vexa {

// Both may be called more than once: the units start with the first call and stop with the last.
void Startup();
void Shutdown();

}  // namespace vexa
