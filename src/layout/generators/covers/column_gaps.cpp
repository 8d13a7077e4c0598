/*
 * Decides which gaps between neighbouring ranges part two columns, and closes the others by
 * merging the ranges and their bands. Where columns would stand side by side, a gap is held
 * against a least width that depends on the text size and shape of its neighbours, and then the
 * neighbours themselves are compared. Where blocks of lines follow each other, both have to be
 * tall and rules have to frame one of them. Either way the bands and ranges passed in are changed
 * together, and the result tells whether two or more ranges are left.
 */
#include "layout/generators/covers/column_gaps.h"

#include <algorithm>
#include <optional>

#include "layout/basics/range_algebra.h"
#include "layout/elements/content_element.h"

namespace layout::covers {
namespace {

// Of two sizes the smaller, unless one is missing.
float CommonSize(const CoverBand& a, const CoverBand& b) {
  return a.text_size > kEpsilon && b.text_size > kEpsilon ? std::min(a.text_size, b.text_size)
                                                          : std::max(a.text_size, b.text_size);
}

// Measured from the first piece to the last with the blanks between them, unlike the total length
// in IsTallBand.
float HeightOf(const CoverBand& band) { return band.secondary_projection.Extent().Length(); }

// Whether a picture or drawing as high as the column stands at this edge of it.
bool HasGraphicAtEdge(const CoverBand& band, float CJXQDFLR_FloatRange::*edge) {
  return std::ranges::any_of(band.items, [&](const CoverItem* item) {
    return (item->element->IsImage() || item->element->IsPath()) &&
           FloatNearlyEqual(item->primary.*edge, band.interval.*edge) &&
           FloatNearlyEqual(item->secondary.Length(), HeightOf(band));
  });
}

// Columns of a few lines, and narrow ones beside wide ones, need a wider gap.
float LeastGapBetween(const CoverBand& before, const CoverBand& after, float gap, float whole_length,
                      float text_size) {
  // The size common to the pair goes first; the mean of the section serves only when neither band
  // has text.
  const float common = CommonSize(before, after);
  const float size = common > kEpsilon ? common : text_size;
  const float usual = BandPairGapThreshold(&before, &after, /*beside_graphic=*/false);

  const float height = std::max(HeightOf(before), HeightOf(after));
  // At size 10, a pair 11 high needs a gap of 30 and one 25 high needs 7.5; higher pairs need the
  // usual width.
  const float by_height = height <= 1.2f * size ? 3 * size : height <= 3 * size ? 0.75f * size : usual;

  // Only the edges that face the gap are looked at. A graphic there replaces the rules for narrow
  // columns below, while the rule by height still holds.
  if (HasGraphicAtEdge(before, &CJXQDFLR_FloatRange::hi) ||
      HasGraphicAtEdge(after, &CJXQDFLR_FloatRange::lo)) {
    return std::max(by_height, BandPairGapThreshold(&before, &after, /*beside_graphic=*/true));
  }
  const auto [narrow, wide] = std::minmax({before.interval.Length(), after.interval.Length()});
  float by_width = usual;
  // At size 10 this concerns columns between 2 and 50 wide. One of 30 needs a gap of 12.5 beside a
  // column of 700 and of 10 beside one of 200. Beside one of 80 it needs 7.5, but only if the pair
  // with its gap takes less than half of the whole length.
  if (0.2f * size < narrow && narrow < 5 * size) {
    if (wide > 20 * narrow) {
      by_width = 1.25f * size;
    } else if (wide > 5 * narrow) {
      by_width = size;
    } else if (wide > 2 * narrow && 0.5f * whole_length > wide + narrow + gap) {
      by_width = 0.75f * size;
    }
  }
  return std::max(by_height, by_width);
}

// Whether two columns have a blank in common that is as high as a line.
bool HaveSharedBlank(const CJXQDFLR_RangeList& a, const CJXQDFLR_RangeList& b, float text_size) {
  for (int i = 0; i < a.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = a.GapAt(i);
    if (gap.Length() < text_size) continue;
    for (int j = 0; j < b.GapCount(); ++j) {
      const CJXQDFLR_FloatRange other = b.GapAt(j), common = gap.Intersection(other);
      // The blanks have to overlap by more than half of the smaller one. At size 10, blanks from
      // 100 to 120 and from 108 to 124 share 12 of 16 and count as one. The piece in front of the
      // second blank must not be a mere sliver.
      if (other.Length() >= text_size && b.At(j).Length() >= 0.1f * text_size && common.HasLength() &&
          common.Length() > 0.5f * std::min(gap.Length(), other.Length())) {
        return true;
      }
    }
  }
  return false;
}

// For a gap that is wide enough. Single lines, and pieces that stand in line with each other, are no columns;
// nor is what is narrow unless it is broken elsewhere than its neighbour.
bool PartsColumns(const CoverBand& before, const CoverBand& after, const CJXQDFLR_FloatRange& range_before,
                  const CJXQDFLR_FloatRange& range_after, float text_size) {
  // At text size 10 both columns have to be at least 15 high.
  const float least_height = 1.5f * text_size;
  if (HeightOf(before) < least_height || HeightOf(after) < least_height) return false;
  const CJXQDFLR_RangeList &a = before.secondary_projection, &b = after.secondary_projection;
  // Pieces in line speak against columns only while they are low; one as high as the least height
  // leaves the question to the widths.
  if (a.Count() >= 2 && RangeListsCorrespond(a, b, Counts::kMayDiffer, 0.55f, Unmatched::kAllowed) &&
      RangeListKeepOverlapping(a, b).ExtremeLength(Extreme::kLargest) < least_height) {
    return false;
  }
  const auto [narrow, wide] = std::minmax({range_before.Length(), range_after.Length()});
  // At size 10, a column of 20 beside one of 200 fails both tests and has to prove itself by its
  // breaks; one of 50 passes.
  if (4 * narrow >= wide || narrow > 4 * text_size) return true;
  return a.Count() >= 2 && b.Count() >= 2 && a.Extent().Intersects(b.Extent()) &&
         !HaveSharedBlank(a, b, text_size);
}

bool AnalyseGapsAlongLines(CoverBands& bands, CJXQDFLR_RangeList& columns, float text_size) {
  // Takes the place of a band that FindBand does not find, since PartsColumns needs two
  // references.
  static const CoverBand kNone;
  if (bands.empty() || columns.Count() < 2 || text_size < kEpsilon) return false;
  const float whole_length = columns.Extent().Length();
  std::vector<int> closed;
  for (int i = 0; i < columns.GapCount(); ++i) {
    const float gap = columns.GapAt(i).Length();
    const CoverBand *before = FindBand(bands, columns.At(i)), *after = FindBand(bands, columns.At(i + 1));
    // With a band missing on either side there is nothing to compare, and half the text size has
    // to do.
    const float least =
        before && after ? LeastGapBetween(*before, *after, gap, whole_length, text_size) : 0.5f * text_size;
    if (least > gap || !PartsColumns(before ? *before : kNone, after ? *after : kNone, columns.At(i),
                                     columns.At(i + 1), text_size)) {
      closed.push_back(i);
    }
  }
  // Nothing changes before this point, so the indexes and the pointers from FindBand hold
  // throughout the loop.
  MergeBandsAcrossGaps(bands, columns, std::move(closed));
  return columns.Count() >= 2;
}

// ---- Blocks of lines

bool IsTallBand(const CoverBand& band) {
  // At text size 10 the pieces together have to be more than 50 high, with few blanks between
  // them.
  return band.secondary_projection.TotalLength() > 5 * band.text_size &&
         band.secondary_projection.CoverageRatio() > 0.75f;
}

// Whether the rules in the band's stretch reach around its text; nothing when there are none.
std::optional<bool> IsFramedByRules(const CoverItems& rulings, const CoverBand& band) {
  CJXQDFLR_FloatRange rules_primary, rules_secondary;
  for (const CoverItem* ruling : rulings) {
    // Rules that reach beyond the band are ignored, even if they run through it.
    if (!band.interval.Contains(ruling->primary)) continue;
    rules_primary.Union(ruling->primary);
    rules_secondary.Union(ruling->secondary);
  }
  // Rules that together have no length along the primary axis count as none.
  if (!rules_primary.HasLength()) return std::nullopt;
  CJXQDFLR_FloatRange primary, secondary;
  for (const CoverItem* item : band.items) {
    // What may itself be a cover need not lie within the frame.
    if (IsCoverCandidate(*item, band.text_size)) continue;
    primary.Union(item->primary);
    secondary.Union(item->secondary);
  }
  return rules_primary.Contains(primary) && rules_secondary.Contains(secondary);
}

// Only blocks in frames count as columns here; else any paragraph would.
void CloseRulingGaps(const CoverContext& context, CoverBands& bands, CJXQDFLR_RangeList& columns) {
  // The loop pairs bands with ranges by index, which works only if there is one band for each
  // range.
  if (std::ssize(bands) != columns.Count()) return;
  std::vector<int> closed;
  for (int i = 0; i < columns.GapCount(); ++i) {
    // The block before the gap decides if it has rules of its own, even when they do not reach
    // around its text. The block after it is asked only when the first has none.
    std::optional<bool> is_framed = IsFramedByRules(context.rulings, bands[i]);
    if (!is_framed) is_framed = IsFramedByRules(context.rulings, bands[i + 1]);
    if (!is_framed.value_or(false)) closed.push_back(i);
  }
  MergeBandsAcrossGaps(bands, columns, std::move(closed));
}

bool AnalyseGapsAcrossLines(const CoverContext& context, CoverBands& bands, CJXQDFLR_RangeList& columns) {
  if (bands.empty() || columns.GapCount() == 0 || context.text_size < kEpsilon) return false;
  // The ranges passed in give way to those of the bands themselves, and regrouping then lines both
  // lists up by index.
  columns = CollectRanges(bands);
  RegroupBands(bands, columns);
  if (std::ssize(bands) != columns.Count()) return false;
  std::vector<int> closed;
  for (int i = 0; i < columns.GapCount(); ++i) {
    if (columns.GapAt(i).Length() <= 0.1f * context.text_size || !IsTallBand(bands[i]) ||
        !IsTallBand(bands[i + 1])) {
      closed.push_back(i);
    }
  }
  MergeBandsAcrossGaps(bands, columns, std::move(closed));
  // This works on the blocks that the first merge has left, so a frame has to reach around the
  // whole merged block.
  CloseRulingGaps(context, bands, columns);
  return columns.Count() >= 2;
}

}  // namespace

float BandPairGapThreshold(const CoverBand* a, const CoverBand* b, bool beside_graphic) {
  constexpr float kWithoutText = 5;
  if (!a || !b || !a->IsUsable() || !b->IsUsable()) return kWithoutText;
  const float size = CommonSize(*a, *b);
  if (size < kEpsilon) return kWithoutText;
  const float tall = 5 * size;
  // At size 10 two columns more than 50 high need a gap of 1 beside a graphic, or of 2 if both are
  // also more than 50 wide. Others need 4.5 at that size, and 8 at size 20.
  if (std::min(HeightOf(*a), HeightOf(*b)) > tall) {
    if (beside_graphic) return 0.1f * size;
    if (std::min(a->interval.Length(), b->interval.Length()) > tall) return 0.2f * size;
  }
  return (size > 12 ? 0.4f : 0.45f) * size;
}

// The context is only read; the bands and ranges to be changed are those passed beside it.
bool AnalyseColumnGaps(const CoverContext& context, CoverBands& bands, CJXQDFLR_RangeList& columns) {
  return context.IsAlongLines() ? AnalyseGapsAlongLines(bands, columns, context.text_size)
                                : AnalyseGapsAcrossLines(context, bands, columns);
}

}  // namespace layout::covers
