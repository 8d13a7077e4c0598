#pragma once

#include <span>
#include <vector>

#include "pdf/text/merge/placed_objects.h"

namespace pdf {

// Wide tables often lie on their side, and some programs write all their pages so and have them shown turned.
// Their text is read as if it stood upright. Returns the quarter turn about the origin with which most
// letters do. Nothing is lost when it is taken back.
CJXQ_Matrix FindTurnToUpright(std::span<const PlacedText> texts);

void Turn(std::span<PlacedText> texts, const CJXQ_Matrix& turn);

}  // namespace pdf
