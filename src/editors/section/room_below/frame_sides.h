#pragma once

// Frames that are drawn with four lines or pictures: when the lower edge moves down, the sides go on to
// there.

#include <span>

#include "editors/section/fwd.h"

namespace editors {

// Finds the sides of frames that are drawn with pictures. Those in one line across the page get the width of
// them all, and move together.
void FindPictureFrames(std::span<const Neighbour> neighbours, Surroundings& around);

// The sides of a frame begin beside the text, and stay. Adds them to `down` where their lower edge moves.
// `table`, which may be null, surrounds the text.
void LengthenSides(const Surroundings& around, const DrawnTable* table, PushedDown& down);

}  // namespace editors
