#pragma once

// Things beside text that belong to a line, or must not be mixed with it.

#include <cstdint>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

// The numbers are those under which a line keeps its decorations.
enum class MarkKind : int {
  kMember = 0,  // what a line holds like its text
  kNonText = 1,
  kUnderline = 3,  // also a line through words, or a fraction's bar
  kOverline = 4,
  kImage = 5,
  kApart = 7,            // a layer of its own, whatever the lines are
  kUnified = 10,         // a symbol drawn from many strokes
  kBoxed = 11,           // a box, ring or check mark
  kAnnotationText = 13,  // a typed comment, or the value of a field
  kSuperscript = 15,     // ® ' "
  kDot = 17,             // . ~ …
  kGeometric = 18,       // ■
  kSetAside = 19,        // upright text beside vertical text
};

struct Mark {
  ElementList elements;
  bool is_single = false;  // an element for itself, not the outcome of a search for groups
};

}  // namespace layout
