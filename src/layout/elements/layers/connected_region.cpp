#include "layout/elements/layers/connected_region.h"

#include "layout/elements/layers/section_layers.h"

namespace layout {
namespace {

constexpr PixelPoint kBySides[] = {{0, -1}, {-1, 0}, {1, 0}, {0, 1}};
constexpr PixelPoint kByCornersToo[] = {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}};

std::span<const PixelPoint> StepsToNeighbours(Connectivity connectivity) {
  if (connectivity == Connectivity::kBySides) return kBySides;
  return kByCornersToo;
}

}  // namespace

// Only what the mask can mark is searched: anything else would be taken again and again.
CJXQDFLR_PickoutConnectedRegion::CJXQDFLR_PickoutConnectedRegion(const KeyBitmap& source,
                                                                 const KeyBitmap& mask,
                                                                 const PixelRect& search_box,
                                                                 std::function<PixelPairTest> accept,
                                                                 Connectivity connectivity, int level)
    : source_(source),
      mask_(mask),
      search_box_(level >= 1 && level <= 255 ? search_box.Intersection(mask.Bounds()) : PixelRect{}),
      accept_(std::move(accept)),
      connectivity_(connectivity),
      level_(level) {}

bool CJXQDFLR_PickoutConnectedRegion::Extract(PixelPoint seed) {
  points_.clear();
  columns_ = rows_ = {};
  const Argb seed_color = source_.At(seed.x, seed.y);
  if (!Take(seed, seed_color)) return false;
  for (size_t next = 0; next < points_.size(); ++next) {
    for (const PixelPoint step : StepsToNeighbours(connectivity_)) Take(points_[next] + step, seed_color);
  }
  return true;
}

bool CJXQDFLR_PickoutConnectedRegion::Take(PixelPoint point, Argb seed_color) {
  if (!search_box_.Contains(point) || BitmapRedAt(mask_, point.x, point.y) >= level_) return false;
  if (!accept_(source_.At(point.x, point.y), seed_color)) return false;
  mask_.Row(point.y)[point.x] = kKeyBlank | level_ << 16;
  points_.push_back(point);
  columns_.AddIndex(point.x);
  rows_.AddIndex(point.y);
  return true;
}

CJXQDFLR_PickoutConnectedRegionMono::CJXQDFLR_PickoutConnectedRegionMono(const KeyBitmap& source,
                                                                         const KeyBitmap& mask,
                                                                         const PixelRect& search_box,
                                                                         PixelTest* accept, int level)
    : CJXQDFLR_PickoutConnectedRegion(
          source, mask, search_box, [accept](Argb candidate, Argb) { return accept(candidate); },
          Connectivity::kByCornersToo, level) {}

std::optional<CJXQDFLR_PickoutConnectedRegionDiff::Region> CJXQDFLR_PickoutConnectedRegionDiff::Run(
    const KeyBitmap& source, const KeyBitmap& mask, const PixelRect& search_box, PixelPoint seed,
    PixelPairTest* accept, Connectivity connectivity, int level) {
  CJXQDFLR_PickoutConnectedRegionDiff pickout(source, mask, search_box, accept, connectivity, level);
  if (!pickout.Extract(seed)) return std::nullopt;
  return Region{pickout.points(), pickout.GetRegionRect()};
}

}  // namespace layout
