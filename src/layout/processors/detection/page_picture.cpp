/*
 * Draws the elements of a page into a white bitmap for a detection model and keeps the scale and
 * offsets needed to convert boxes both ways. PrepareModelInput picks the scale and, where blanks
 * may be closed, tries the rescaler first and falls back to a plain picture. The rescaler needs
 * its calls in order: ComputeCompactScale sets the bands, RenderCompacted draws them and records
 * where each went, and the row mappings read that record.
 */
#include "layout/processors/detection/page_picture.h"

#include <algorithm>

#include "base/numbers.h"
#include "layout/elements/ink/element_rendering.h"
#include "layout/processors/detection/analyzer_raster.h"

namespace layout {
namespace {

constexpr float kPlainScale = 1.5f, kLeastShortSide = 63.999f;

// On white paper, one below the other.
class Sheet {
 public:
  static std::optional<Sheet> Make(int width, int height) {
    Sheet sheet;
    if (!sheet.bitmap_.Create(width, height, DIB_Argb32)) return std::nullopt;
    sheet.bitmap_.Clear(pdf::kOpaqueWhite);
    return sheet;
  }
  // Composites instead of copying, so the white paper shows through where a picture is
  // transparent.
  bool Add(const CJXQ_DIBitmap& picture, int top) {
    return bitmap_.CompositeBitmap(0, top, picture.width(), picture.height(), picture, 0, 0);
  }
  CJXQ_DIBitmap Take() { return std::move(bitmap_); }

 private:
  CJXQ_DIBitmap bitmap_;
};

}  // namespace

// ---- Closing blanks

bool CJXQDFLR_Rescaler::ComputeCompactScale(ElementSpan elements, float& scale) {
  constexpr float kNoSize = 0.1f;
  CJXQDFLR_RangeList rows;
  for (const CJXQDFLR_ContentElement* element : elements) {
    rows.InsertRange(GetElementBox(*element).Vertical());
  }
  rows.MergeCloserThan(std::nextafter(static_cast<float>(gap_cap_), HUGE_VALF));
  if (rows.Count() < 2) return false;

  std::vector<Band> bands(rows.Count());
  CJXQDFLR_FloatRange width;
  for (CJXQDFLR_ContentElement* element : elements) {
    const int row = rows.FindContainingRange(GetElementBox(*element).Vertical());
    if (row < 0) continue;
    bands[row].elements.push_back(element);
    width.Union(BoxOf(*element).Horizontal());
  }
  for (int i = 0; i < rows.Count(); ++i) bands[i].extent = rows.Stored()[i];

  const float height = rows.TotalLength();
  if (!(height >= kNoSize && width.Length() >= kNoSize)) return false;
  const auto blanks = static_cast<float>((rows.Count() - 1) * gap_cap_);
  // With a target of 1024 and two bands 400 high in all and 300 wide, the blank takes 32 pixels
  // and the scale is the lesser of 992 / 400 and 1024 / 300, so 2.48. Many blanks can leave
  // nothing: 20 of them use up a target of 640, and the test below then refuses.
  const float wanted = std::min((target_size_ - blanks) / height, target_size_ / width.Length());
  if (!(scale < wanted - 0.00001f)) return false;
  scale = wanted;
  bands_ = std::move(bands);
  width_ = width;
  return true;
}

std::optional<CJXQ_DIBitmap> CJXQDFLR_Rescaler::RenderCompacted(float scale) {
  std::vector<CJXQ_DIBitmap> pictures;
  mapped_.clear();
  int end = 0;
  for (auto band = bands_.rbegin(); band != bands_.rend(); ++band) {
    const CJXQDFLR_Rect strip = CJXQDFLR_Rect::FromRanges(Axis::X, width_, band->extent);
    // All bands must share one scale, or the row mapping would not hold; if the cap changes it for
    // one, the whole compact picture is given up.
    if (CappedScale(strip, scale) != scale) return std::nullopt;
    std::optional<ElementPicture> picture =
        RenderElementsToBitmap(band->elements, strip, scale, Drawn::kTogether);
    if (!picture) return std::nullopt;
    const int height = picture->bitmap.height(), upper_edge = picture->y + height;
    if (mapped_.empty()) top_ = upper_edge;
    const int row = top_ - upper_edge;
    // If the band above covers rows 0 to 100 and this one would start at 500, the blank of 400 is
    // cut to 32 and the band lands at 132; a blank of 20 stays as it is.
    if (!mapped_.empty()) end += std::min(row - mapped_.back().plain - mapped_.back().count, gap_cap_);
    mapped_.push_back({end, row, height});
    end += height;
    pictures.push_back(std::move(picture->bitmap));
  }
  if (pictures.empty()) return std::nullopt;
  std::optional<Sheet> sheet = Sheet::Make(pictures.front().width(), end);
  if (!sheet) return std::nullopt;
  for (size_t i = 0; i < pictures.size(); ++i) {
    if (!sheet->Add(pictures[i], mapped_[i].compact)) return std::nullopt;
  }
  return sheet->Take();
}

// A blank belongs to the band that it follows for the end of a range, else to the next.
CJXQDFLR_FloatRange CJXQDFLR_Rescaler::MapFromCompact(CJXQDFLR_FloatRange compact_rows) const {
  if (mapped_.empty()) return compact_rows;
  const MappedRows *first = &mapped_.back(), *last = &mapped_.front();
  // Going up from the foot leaves the topmost band that ends after the start of the range. With
  // bands at 0 to 100 and, moved up from 500, at 132 to 332, a start at 110 goes to the lower one
  // and becomes 478, while an end at 120 stays with the upper one at 120.
  for (auto rows = mapped_.rbegin(); rows != mapped_.rend(); ++rows) {
    if (compact_rows.lo < static_cast<float>(rows->compact + rows->count)) first = &*rows;
  }
  for (const MappedRows& rows : mapped_) {
    if (compact_rows.hi >= static_cast<float>(rows.compact)) last = &rows;
  }
  return {compact_rows.lo + static_cast<float>(first->plain - first->compact),
          compact_rows.hi + static_cast<float>(last->plain - last->compact)};
}

CJXQDFLR_FloatRange CJXQDFLR_Rescaler::MapToCompact(CJXQDFLR_FloatRange rows) const {
  if (mapped_.empty()) return rows;
  // Clamping is what closes the blank: with the bands of the example in MapFromCompact, plain row
  // 300 becomes 132 as a start and 100 as an end.
  const auto map_in = [](float row, const MappedRows& band) {
    return std::clamp(row - static_cast<float>(band.plain), 0.0f, static_cast<float>(band.count)) +
           static_cast<float>(band.compact);
  };
  // What ends in a blank ends with the band above it.
  const MappedRows *first = &mapped_.back(), *last = &mapped_.front();
  for (auto band = mapped_.rbegin(); band != mapped_.rend(); ++band) {
    if (rows.lo <= static_cast<float>(band->plain + band->count)) first = &*band;
  }
  for (const MappedRows& band : mapped_) {
    if (rows.hi > static_cast<float>(band.plain)) last = &band;
  }
  return {map_in(rows.lo, *first), map_in(rows.hi, *last)};
}

// ---- The picture

ModelDetection PagePicture::ToPicture(const CJXQDFLR_Rect& box) const {
  const auto x_origin = static_cast<float>(left), y_origin = static_cast<float>(top);
  // Page heights grow upwards and rows downwards, so the top of the box gives the first row.
  CJXQDFLR_FloatRange rows{y_origin - box.top * scale, y_origin - box.bottom * scale};
  if (rescaler) rows = rescaler->MapToCompact(rows);
  return {
      .x0 = box.left * scale - x_origin, .y0 = rows.lo, .x1 = box.right * scale - x_origin, .y1 = rows.hi};
}

CJXQDFLR_Rect PagePicture::ToPage(const ModelDetection& found) const {
  CJXQDFLR_FloatRange rows{found.y0, found.y1};
  if (rescaler) rows = rescaler->MapFromCompact(rows);
  const auto x_origin = static_cast<float>(left), y_origin = static_cast<float>(top);
  // Rounds outwards, after the blanks are back in: with a scale of 2 and the top at 1600, rows 21
  // to 39 become 780 to 790.
  return {std::floor((found.x0 + x_origin) / scale), std::ceil((found.x1 + x_origin) / scale),
          std::floor((y_origin - rows.hi) / scale), std::ceil((y_origin - rows.lo) / scale)};
}

std::optional<PagePicture> PrepareModelInput(ElementSpan elements, const PictureLimits& limits) {
  constexpr PerEdition<float> kLeastHeight{.full = 26.87766f, .lite = 26.87318f};  // points
  constexpr float kLeastWidth = 42.668133f;
  if (elements.empty()) return std::nullopt;
  const CJXQDFLR_Rect box = BoxOf(elements);
  if (!(box.Height() >= kLeastHeight[elements.front()->GetVersion()] && box.Width() >= kLeastWidth))
    return std::nullopt;
  const float longer = box.LongSide(), shorter = box.ShortSide(), limit = limits.longest_side;

  PagePicture picture;
  float plain_scale =
      limits.closes_blanks ? std::min(longer, limit) / longer : std::min(kPlainScale, limit / longer);
  // Small signs get at least 1.5 even where the picture then exceeds the limit.
  if (limits.closes_blanks && limits.keeps_scale) plain_scale = std::max(plain_scale, kPlainScale);
  picture.scale = plain_scale;
  if (limits.closes_blanks && !limits.keeps_scale) {
    picture.rescaler.emplace(limit);
    if (!picture.rescaler->ComputeCompactScale(elements, picture.scale)) picture.rescaler.reset();
  }
  if (shorter * picture.scale < kLeastShortSide) {
    // A short side of 30 needs a scale of 2.13; a long side of 200 then makes 427 pixels, and if
    // the limit allows that, the blanks stay open.
    const float larger = std::max(kLeastShortSide / shorter, kPlainScale);
    if (longer * larger <= limit) {
      picture.scale = plain_scale = larger;
      picture.rescaler.reset();
    }
  }

  if (picture.rescaler) {
    if (std::optional<CJXQ_DIBitmap> compacted = picture.rescaler->RenderCompacted(picture.scale)) {
      picture.left = base::FloorToInt(box.left * picture.scale);
      picture.top = picture.rescaler->top();
      picture.bitmap = std::move(*compacted);
      return picture;
    }
    // Without this reset ToPage would map rows of a plain picture as if its blanks were closed.
    picture.rescaler.reset();
  }
  // The rescaler may have raised picture.scale to a value that fits only without the blanks, so
  // the plain one is used.
  picture.scale = CappedScale(box, plain_scale);
  const std::optional<ElementPicture> drawn =
      RenderElementsToBitmap(elements, box, picture.scale, Drawn::kTogether);
  if (!drawn) return std::nullopt;
  std::optional<Sheet> sheet = Sheet::Make(drawn->bitmap.width(), drawn->bitmap.height());
  if (!sheet || !sheet->Add(drawn->bitmap, 0)) return std::nullopt;
  picture.left = drawn->x;
  picture.top = drawn->y + drawn->bitmap.height();
  picture.bitmap = sheet->Take();
  return picture;
}

}  // namespace layout
