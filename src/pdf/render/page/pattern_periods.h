#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "graphics/bitmap/fwd.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/page/color/fwd.h"
#include "pdf/render/page/render_options.h"

namespace pdf {

// The pictures of the tiling patterns that a rendering used last: maps repeat a few hatches hundreds of
// times.
class PatternPeriods {
 public:
  // All that the picture of one period depends on.
  struct Look {
    bool operator==(const Look&) const = default;

    const CJXQPDF_Object* pattern;
    int width, height;
    uint32_t color;
    float opacity;
    CJXQPDF_ColorScheme scheme;
    uint32_t flags;
    bool shape_only;
    ColorSpaceFamily group_family;
    bool in_luminosity_mask;
  };

  // Returns null if `make` returns null.
  std::shared_ptr<const CJXQ_DIBitmap> FindOrMake(
      const Look& look, const std::function<std::unique_ptr<CJXQ_DIBitmap>()>& make);

 private:
  struct Entry {
    Look look;
    std::shared_ptr<const CJXQ_DIBitmap> period;
  };

  std::vector<Entry> entries_;  // the oldest first
};

}  // namespace pdf
