#pragma once

// What one asks of the image decoder, and what comes back.

#include <memory>
#include <optional>

#include "pdf/page/color/fwd.h"
#include "pdf/page/images/fwd.h"

class CJXQ_DIBSource;
class CJXQPDF_Dictionary;

namespace pdf {

struct ImageRequest {
  // Where named colour spaces are looked up. The form's resources count for inline images only.
  const CJXQPDF_Dictionary* form_resources = nullptr;
  const CJXQPDF_Dictionary* page_resources = nullptr;

  // The transparency group that the image is drawn in, and whether that is a luminosity mask.
  ColorSpaceFamily group_family = ColorSpaceFamily::None;
  bool in_luminosity_mask = false;

  // How many device pixels the image's own width and height will cover; signs do not matter. JPEG and
  // JPEG 2000 data is then decoded at a reduced size that is no smaller. 0 asks for every sample.
  int target_width = 0;
  int target_height = 0;

  bool with_mask = true;

  // Returns whether the amounts of ink count and not their looks, as in a luminosity mask in CMYK.
  bool WantsInkAmounts() const { return in_luminosity_mask && group_family == ColorSpaceFamily::DeviceCMYK; }
};

struct DecodedImage {
  std::shared_ptr<const CJXQ_DIBSource> bitmap;  // null when the image cannot be decoded
  std::shared_ptr<const CJXQ_DIBSource> mask;    // soft mask or stencil mask, of a size of its own
  std::optional<Rgb8> matte;                     // what the colours were blended with beforehand
  bool reduced = false;                          // bitmap or mask has fewer samples than the file
  bool too_large = false;                        // which is why there is no bitmap
};

enum class LoadProgress : uint8_t { Failed = 0, Done = 1, ToBeContinued = 2 };

}  // namespace pdf
