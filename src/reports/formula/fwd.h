// The classes of the formula language that point at each other.
#pragma once

namespace vexa {

class TQXCustomEvalEngine;
class TQXEvalType;
class TQXEvalFunction;
class TQXEvalOperation;

// Every node of a formula is a variable: constants are locked ones, operations and calls keep their result.
using TQXEvalVar = TQXEvalType;

}  // namespace vexa
