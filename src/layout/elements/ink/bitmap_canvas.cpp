/*
 * Gathers placed tiles into one bitmap, each painted over those that came earlier. The first tile
 * becomes the base, and a tile that lies within it is painted on at once. One that sticks out
 * waits in a list, until Flatten makes a base that covers them all and paints them in turn.
 * TakeBitmap flattens what still waits and hands the base over.
 */
#include "layout/elements/ink/bitmap_canvas.h"

#include <algorithm>
#include <utility>

#include "base/limits.h"

namespace layout {
namespace {

// Growing copies the base, so it is done for several tiles at once.
constexpr size_t kMaxPendingTiles = 7;

struct TileExtent {
  explicit TileExtent(const CJXQDFTR_BitmapMetric& tile)
      : left(tile.x), bottom(tile.y), right(left + tile.bitmap.width()), top(bottom + tile.bitmap.height()) {}

  bool Contains(const TileExtent& other) const {
    return left <= other.left && bottom <= other.bottom && other.right <= right && other.top <= top;
  }
  void Union(const TileExtent& other) {
    left = std::min(left, other.left);
    bottom = std::min(bottom, other.bottom);
    right = std::max(right, other.right);
    top = std::max(top, other.top);
  }
  // The sides are tested first, so the area is only computed for sides within the limit.
  bool FitsOneBitmap() const {
    return std::max(right - left, top - bottom) <= base::limits::kMaxElementPictureSide &&
           (right - left) * (top - bottom) <= base::limits::kMaxElementPicturePixels;
  }

  // The sums need 64 bits; right and top are computed from left and bottom, so they must stay
  // declared after them.
  int64_t left, bottom, right, top;
};

}  // namespace

// Once the tiles have proved too large, further ones are dropped until TakeBitmap resets the flag.
void CJXQDFTR_BitmapCanvas::Add(CJXQDFTR_BitmapMetric tile) {
  if (!tile.bitmap.HasBuffer() || too_large_) return;
  if (!base_) {
    base_ = std::move(tile);
  } else if (pending_.empty() && TileExtent(*base_).Contains(TileExtent(tile))) {
    CompositeIntoBase(tile);
  } else {
    // While one tile waits, even a tile inside the base has to, or it would end up beneath an
    // earlier one.
    pending_.push_back(std::move(tile));
    if (pending_.size() == kMaxPendingTiles) Flatten();
  }
}

std::optional<CJXQDFTR_BitmapMetric> CJXQDFTR_BitmapCanvas::TakeBitmap() {
  if (!pending_.empty()) Flatten();
  too_large_ = false;
  return std::exchange(base_, std::nullopt);
}

void CJXQDFTR_BitmapCanvas::CompositeIntoBase(const CJXQDFTR_BitmapMetric& tile) {
  // Rows run downwards, so the offset is taken between the tops: a base from 0 to 100 and a tile
  // from 70 to 90 give row 10.
  const int top = static_cast<int>(TileExtent(*base_).top - TileExtent(tile).top);
  base_->bitmap.CompositeBitmap(tile.x - base_->x, top, tile.bitmap.width(), tile.bitmap.height(),
                                tile.bitmap, 0, 0, {.blend = tile.blend});
}

void CJXQDFTR_BitmapCanvas::Flatten() {
  std::vector<CJXQDFTR_BitmapMetric> tiles = std::exchange(pending_, {});
  // Tiles wait only if there is a base. Both members are emptied first, so nothing stays behind if
  // no bitmap can be made.
  tiles.insert(tiles.begin(), *std::exchange(base_, std::nullopt));
  TileExtent all(tiles.front());
  for (const CJXQDFTR_BitmapMetric& tile : tiles) all.Union(TileExtent(tile));

  CJXQ_DIBitmap bitmap;
  too_large_ = !all.FitsOneBitmap() || !bitmap.Create(static_cast<int>(all.right - all.left),
                                                      static_cast<int>(all.top - all.bottom), DIB_Argb32);
  if (too_large_) return;
  base_ = CJXQDFTR_BitmapMetric{std::move(bitmap), static_cast<int>(all.left), static_cast<int>(all.bottom)};
  for (const CJXQDFTR_BitmapMetric& tile : tiles) CompositeIntoBase(tile);
}

}  // namespace layout
