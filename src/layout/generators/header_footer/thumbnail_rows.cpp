/*
 * Reads single rows of a page thumbnail to find rules across it and rows that hold anything.
 * FindCoveredRow is the centre: it measures a row's coverage, rejects rows with a wide blank, and
 * is used again to confirm each row when rules are counted. Row ranges are half open, and those
 * that reach out of the bitmap give an empty result or -1.
 */
#include "layout/generators/header_footer/thumbnail_rows.h"

namespace layout {
namespace {

// A pixel can be of several kinds at once, so being part of a rule does not exclude text or
// graphics.
constexpr bool IsPlainRulePixel(Argb pixel) {
  return IsRulePixel(pixel) && !IsTextPixel(pixel) && !IsGraphicPixel(pixel);
}

// Rules side by side over two columns are no rule across the page.
bool HasBlankWithin(const KeyBitmap& bitmap, int row) {
  constexpr int kWidestBlank = 1;  // pixels
  return bitmap.Runs<IsPaintedPixel>(Axis::X, row).ExtremeGap(Extreme::kLargest) > kWidestBlank;
}

}  // namespace

// Divides by the width, so the bitmap must not be empty. With 190 ruled pixels of 200 the result
// is 0.95.
float MeasureRowCoverage(const KeyBitmap& bitmap, int row) {
  return static_cast<float>(bitmap.Count<IsRulePixel>(bitmap.Line(Axis::X, row))) /
         static_cast<float>(bitmap.width());
}

int FindCoveredRow(const KeyBitmap& bitmap, CJXQDFLR_IntRange rows, float ratio, Scan scan) {
  if (bitmap.IsEmpty() || !rows.HasLength() || !bitmap.Bounds().Rows().Contains(rows)) return -1;
  const int step = scan == Scan::kDown ? 1 : -1;
  int row = scan == Scan::kDown ? rows.begin : rows.end - 1;
  const auto is_ruled = [&](int which) {
    return MeasureRowCoverage(bitmap, which) >= ratio && !HasBlankWithin(bitmap, which);
  };
  while (rows.ContainsValue(row) && !is_ruled(row)) row += step;
  if (!rows.ContainsValue(row)) return -1;

  const int next = row + step;
  // Of two plain ruled rows 10 and 11, a scan down returns 11 and a scan up 10, the far side of
  // the rule. If text or a graphic shares the pixels, the nearer row is kept.
  if (!rows.ContainsValue(next) || !is_ruled(next)) return row;
  const PixelRect rule = bitmap.BoxAround<IsRulePixel>({0, std::min(row, next), bitmap.width(), 2});
  return bitmap.AllMatch<IsPlainRulePixel>(rule) ? next : row;
}

std::optional<CJXQDFLR_IntRangeSet> CollectOccupiedRows(const KeyBitmap& bitmap, int margin) {
  const int height = bitmap.height();
  if (bitmap.width() < 1 || height < margin + 1) return std::nullopt;
  CJXQDFLR_IntRangeSet occupied;
  // With a margin of 3 and 20 rows, rows 4 to 15 are taken as occupied unseen, and 0 to 3 and 16
  // to 19 are tested. In a low picture the middle has no length and every row is tested.
  const CJXQDFLR_IntRange middle{margin + 1, height - margin - 1};
  if (middle.HasLength()) occupied.Insert(middle);
  for (int row = 0; row < height; ++row) {
    if (!middle.ContainsValue(row) && bitmap.Any<IsPaintedPixel>(bitmap.Line(Axis::X, row))) {
      occupied.Insert(CJXQDFLR_IntRange::At(row));
    }
  }
  return occupied;
}

CJXQDFLR_IntRangeSet CollectRuledRows(const KeyBitmap& bitmap, CJXQDFLR_IntRange rows) {
  if (!rows.HasLength() || !bitmap.Bounds().Rows().Contains(rows)) return {};
  return bitmap.Project<IsRulePixel>({0, rows.begin, bitmap.width(), rows.Length()}, Axis::Y);
}

bool HasThreeRulesBeforeBlock(const KeyBitmap& bitmap, int start, const CJXQDFLR_IntRangeSet& ruled,
                              Scan scan) {
  constexpr int kBlock = 3, kManyRules = 3;
  constexpr float kRule = 0.9f;
  if (ruled.IsEmpty()) return false;
  const auto is_block = [](const CJXQDFLR_IntRange& rows) { return rows.Length() >= kBlock; };
  const std::span<const CJXQDFLR_IntRange> ranges = ruled.Stored();
  CJXQDFLR_IntRange scanned;
  if (scan == Scan::kDown) {
    const auto block = std::ranges::find_if(ranges, is_block);
    // The block is sought in all ranges, not from `start` on. If it lies before `start`, the
    // scanned range is empty and the answer is false.
    scanned = {start, block == ranges.end() ? ranges.back().end : block->begin};
  } else {
    const auto block = std::find_if(ranges.rbegin(), ranges.rend(), is_block);
    scanned = {block == ranges.rend() ? ranges.front().begin : block->end, start + 1};
  }
  CJXQDFLR_IntRangeSet rules;
  for (int row = scanned.begin; row < scanned.end; ++row) {
    // Given one row at a time, the search cannot step on to a neighbour, so it acts as a plain
    // test of this row.
    if (FindCoveredRow(bitmap, CJXQDFLR_IntRange::At(row), kRule, scan) >= 0) {
      rules.Insert(CJXQDFLR_IntRange::At(row));
    }
  }
  return rules.Count() >= kManyRules;
}

bool IntRangesNearlyOverlap(CJXQDFLR_IntRange outer, CJXQDFLR_IntRange inner, float ratio) {
  if (!outer.IsValid() || !inner.IsValid()) return false;
  const auto as_floats = [](CJXQDFLR_IntRange range) {
    return CJXQDFLR_FloatRange{static_cast<float>(range.begin), static_cast<float>(range.end)};
  };
  return FloatRangesOverlapByRatio(as_floats(outer), as_floats(inner), ratio);
}

}  // namespace layout
