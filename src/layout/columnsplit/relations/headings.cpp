// Does a heading stand above or below a gap?

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/centred_title.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/question_checks.h"
#include "layout/columnsplit/rules/rule_band.h"

namespace layout::ColumnSplit {
namespace {

// A centred line alone is not enough: the rows it belongs to must also have wide gaps, unless the
// title stands over a gutter.
bool IsBesideCentredLine(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const std::optional<CentredTitle> title = FindCentredTitle(context, bands, bands.FindGap(gap));
  return title && ((title->is_centred && !WideGapsOfBands(context, title->rows).IsEmpty()) ||
                   title->StandsOverGutter());
}

bool IsBesideTableHeader(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int index = bands.FindGap(gap);
  // Gap i lies between bands i and i + 1, so a gap that was found has both neighbours.
  return index >= 0 && (IsSectTBHeaderBlock(context, bands.items[index]) ||
                        IsSectTBHeaderBlock(context, bands.items[index + 1]));
}

// Larger text between rules, but not in the cells of a table, beside a band that stands alone.
bool IsBesideLargerText(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& bands = GapContextStrips(context, Axis::Y);
  const int index = bands.FindGap(gap);
  if (index < 0 || !IsFontSizeDiffRelation(context, gap)) return false;
  const ColumnBlock *larger = &bands.items[index], *other = &bands.items[index + 1];
  // The larger type may stand on either side of the gap; from here on `larger` is the possible
  // heading and `other` its neighbour.
  if (other->font_size > larger->font_size) std::swap(larger, other);
  if (larger->line_profile.IsEmpty()) return false;

  const float size = larger->font_size;
  int rules = 0, sides = 0;
  for (const RuleBand& band : GetContextBlockList(context, Axis::X)) {
    if (!RangesOverlap(band.extent, larger->cross_extent, Touching::DoesNotCount)) continue;
    // Counted before the test of thickness, so a thick band still shows that there are rules here,
    // though it cannot be a side of a cell.
    ++rules;
    // For type of size 12 the limit is 4.2, and from about 14.3 upwards it stays at 5.
    if (band.extent.Length() > std::min(0.35f * size, 5.0f)) continue;
    const CJXQDFLR_RangeList side = RangesMeeting(band.profile, larger->extent);
    // For type of size 12 in a band 40 high, a side may have breaks of up to 2.4 and must span at
    // least 34. Two such sides enclose the text like a table cell, so it is no heading.
    const bool is_whole = side.ExtremeGap(Extreme::kLargest) <= 0.2f * size &&
                          side.Extent().Length() >= 0.85f * larger->extent.Length();
    if (is_whole && ++sides > 1) return false;
  }
  return rules > 0 && IsExclusiveInBlockDirBlock(context, *other);
}

}  // namespace

bool IsBesideHeading(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  // One of the three signs is enough, and the later ones are not worked out once one holds.
  return IsBesideCentredLine(context, gap) || IsBesideTableHeader(context, gap) ||
         IsBesideLargerText(context, gap);
}

}  // namespace layout::ColumnSplit
