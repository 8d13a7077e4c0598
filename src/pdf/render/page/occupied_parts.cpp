/*
 * Cuts a box into bands of at most 16 rows and narrows each to the columns that hold something
 * other than zero. The clip's coverage, at one byte for each pixel, and a bitmap's own rows go
 * through the same cutting, and the resulting parts run from top to bottom without overlapping.
 */
#include "pdf/render/page/occupied_parts.h"

#include <algorithm>

#include "graphics/bitmap/device_clip.h"
#include "graphics/bitmap/row_kernels.h"
#include "graphics/device/render_device.h"

namespace pdf {
namespace {

constexpr int kBandRows = 16;

// `row_of(y)` has the bytes of the area's row y.
template <class RowOf>
std::vector<CJXQ_IntRect> CutIntoParts(const CJXQ_IntRect& area, int bytes_per_pixel, RowOf row_of) {
  std::vector<CJXQ_IntRect> parts;
  for (int top = area.top; top < area.bottom; top += kBandRows) {
    const int bottom = std::min(top + kBandRows, area.bottom);
    // These start the wrong way round, so a band in which no row has anything keeps begin above
    // end and is left out.
    size_t begin = SIZE_MAX, end = 0;
    for (int y = top; y < bottom; ++y) {
      const ByteRange range = FindOccupied(row_of(y));
      if (range.begin == range.end) continue;
      begin = std::min(begin, range.begin);
      end = std::max(end, range.end);
    }
    if (begin >= end) continue;
    // A pixel counts whole if any of its bytes does: at 4 bytes for each, begin 6 and end 13 give
    // the pixels 1 to 3.
    const int first = static_cast<int>(begin / bytes_per_pixel);
    const int last = static_cast<int>((end - 1) / bytes_per_pixel);
    const CJXQ_IntRect part{area.left + first, top, area.left + last + 1, bottom};
    // Touching bands of equal width grow into one part, so a full box of 40 rows gives one part
    // and not three.
    if (!parts.empty() && parts.back().left == part.left && parts.back().right == part.right &&
        parts.back().bottom == part.top) {
      parts.back().bottom = part.bottom;
    } else {
      parts.push_back(part);
    }
  }
  return parts;
}

}  // namespace

std::vector<CJXQ_IntRect> VisibleParts(const CJXQ_RenderDevice& device, const CJXQ_IntRect& area) {
  const CJXQ_IntRect box = area.Intersected(device.GetClipBox());
  if (box.IsEmpty()) return {};
  const CJXQ_DeviceClip& clip = device.GetClip();
  if (!clip.HasMask()) return {box};
  return CutIntoParts(box, 1, [&](int y) {
    return base::ByteSpan(clip.CoverageAt(box.left, y), static_cast<size_t>(box.Width()));
  });
}

std::vector<CJXQ_IntRect> OccupiedParts(const CJXQ_DIBitmap& bitmap) {
  const int bytes = bitmap.bytes_per_pixel();
  return CutIntoParts(bitmap.bounds(), bytes, [&](int y) {
    return base::ByteSpan(bitmap.RowAt(y), static_cast<size_t>(bitmap.width()) * bytes);
  });
}

int64_t PixelsIn(const std::vector<CJXQ_IntRect>& parts) {
  int64_t pixels = 0;
  for (const CJXQ_IntRect& part : parts) pixels += int64_t{part.Width()} * part.Height();
  return pixels;
}

}  // namespace pdf
