// Starts every unit of the library. The order is in src/startup.cpp, above all layers.
//
// Nothing is ever stopped: other threads may still convert while the process ends. For the same reason an
// object of static life has no destructor to run: "static Table& table = *new Table;".
#pragma once

namespace vexa {

// For the exported functions: the first call, on any thread, starts the library.
void EnsureStarted();

}  // namespace vexa
