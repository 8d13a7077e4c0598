#pragma once

// Grows one region of pixels from a seed. For all regions of a mark at once there is KeyBitmap::Regions.
//
// A second picture, the mask, remembers what has been taken: a pixel is free while its red there is below the
// level. So a blank mask serves a whole scan, and a higher level frees everything again.

#include <functional>
#include <optional>
#include <vector>

#include "layout/elements/layers/section_recipe.h"

namespace layout {

using PixelPairTest = bool(Argb candidate, Argb seed);

class CJXQDFLR_PickoutConnectedRegion {
 public:
  // Returns false when the seed is not free or not accepted, and for a level that is not from 1 to 255.
  bool Extract(PixelPoint seed);

  // Returns the points of the last region; the seed is the first, and nearer pixels come before further ones.
  const std::vector<PixelPoint>& points() const { return points_; }
  PixelRect GetRegionRect() const { return PixelRect::FromRanges(Axis::X, columns_, rows_); }

 protected:
  CJXQDFLR_PickoutConnectedRegion(const KeyBitmap& source, const KeyBitmap& mask, const PixelRect& search_box,
                                  std::function<PixelPairTest> accept, Connectivity connectivity, int level);

 private:
  bool Take(PixelPoint point, Argb seed_color);

  KeyBitmap source_, mask_;
  PixelRect search_box_;
  std::function<PixelPairTest> accept_;
  Connectivity connectivity_;
  int level_;
  std::vector<PixelPoint> points_;
  CJXQDFLR_IntRange columns_, rows_;
};

// Pixels join by their own colour.
class CJXQDFLR_PickoutConnectedRegionMono final : public CJXQDFLR_PickoutConnectedRegion {
 public:
  CJXQDFLR_PickoutConnectedRegionMono(const KeyBitmap& source, const KeyBitmap& mask,
                                      const PixelRect& search_box, PixelTest* accept, int level = 1);
};

// Pixels join by how their colour goes with that of the seed.
class CJXQDFLR_PickoutConnectedRegionDiff final : public CJXQDFLR_PickoutConnectedRegion {
 public:
  CJXQDFLR_PickoutConnectedRegionDiff(const KeyBitmap& source, const KeyBitmap& mask,
                                      const PixelRect& search_box, PixelPairTest* accept,
                                      Connectivity connectivity = Connectivity::kByCornersToo, int level = 1)
      : CJXQDFLR_PickoutConnectedRegion(source, mask, search_box, accept, connectivity, level) {}

  struct Region {
    std::vector<PixelPoint> points;
    PixelRect box;
  };
  // Grows the region of a single seed.
  static std::optional<Region> Run(const KeyBitmap& source, const KeyBitmap& mask,
                                   const PixelRect& search_box, PixelPoint seed, PixelPairTest* accept,
                                   Connectivity connectivity = Connectivity::kByCornersToo, int level = 1);
};

}  // namespace layout
