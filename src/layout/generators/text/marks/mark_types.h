#pragma once

// Does this line take the mark? One question for each kind of mark.

#include <span>

#include "layout/generators/text/marks/place.h"

namespace layout {

struct MarkType {
  bool (*recognize)(const Place&);
  bool gets_own_line = false;  // it stands between lines
};

// In the order in which they are asked. None for a kind that no line takes.
std::span<const MarkType> MarkTypesOf(MarkKind kind);

}  // namespace layout
