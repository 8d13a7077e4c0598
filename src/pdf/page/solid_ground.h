#pragma once

#include <optional>

#include "base/geometry.h"
#include "graphics/bitmap/pixel_format.h"
#include "pdf/page/fwd.h"

namespace pdf {

// Returns the colour that most of a box stands on: that of the topmost solid shape there, or the white of the
// paper. Returns nothing above a picture or gradient, which have many colours.
std::optional<Argb> GroundUnder(const CJXQ_FloatRect& box, const CJXQPDF_PageObjects& page);

// Returns the one of the two that is easier to read there.
constexpr Argb BlackOrWhiteOn(Argb ground) { return GrayOf(ground) < 128 ? kOpaqueWhite : kOpaqueBlack; }

}  // namespace pdf
