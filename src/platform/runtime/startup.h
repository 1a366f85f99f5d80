// Starts and stops every unit of the library. The order is in src/startup.cpp, above all layers.
#pragma once

namespace vexa {

// Both may be called more than once: the units start with the first call and stop with the last.
void Startup();
void Shutdown();

// For the exported functions: the first call, on any thread, starts the library until it is unloaded.
void EnsureStarted();

}  // namespace vexa
