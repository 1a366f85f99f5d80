// The numbered commands of the drawing API.
#pragma once

#include <cstdint>

#include "pdf/api/environment.h"

namespace vexa {

// Answers commands before the drawing API does; a result other than 0 counts. Whoever installs one passes on
// what it does not answer, and puts the previous one back when it goes.
using VEXA_CommandHandler = intptr_t (*)(int32_t environment, int32_t command, intptr_t value, void* pointer,
                                         int32_t length);
extern std::atomic<VEXA_CommandHandler> VEXA_CommandHook;

intptr_t ExecuteCommand(TVEXA_Enviroment& environment, int32_t command, intptr_t value, void* pointer,
                        int32_t length);

}  // namespace vexa
