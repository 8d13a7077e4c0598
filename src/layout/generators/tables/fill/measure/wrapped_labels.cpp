/*
 * Walks the gaps of the first column and unites three neighbouring rows where a single line fills
 * the gap between two labels. The rows are changed in place, so the loop looks up their number and
 * positions afresh for each gap.
 */
#include "layout/generators/tables/fill/measure/wrapped_labels.h"

#include "layout/basics/typical_size.h"

namespace layout {
namespace {

bool MeetsAnyOf(const CJXQDFLR_RangeList& list, const CJXQDFLR_FloatRange& range) {
  const auto stored = list.Stored();
  auto near = std::ranges::lower_bound(stored, range.lo, {}, &CJXQDFLR_FloatRange::hi);
  for (; near != stored.end() && near->lo <= range.hi; ++near) {
    if (near->Intersects(range)) return true;
  }
  return false;
}

}  // namespace

void JoinWrappedLabels(CJXQDFLR_RangeList& rows, const CJXQDFLR_RangeList& first_column,
                       const CJXQDFLR_RangeList* other_columns) {
  constexpr float kAlike = 1.33f;
  if (rows.Count() < 3 || first_column.Count() < 2 || first_column.Count() == rows.Count()) return;
  std::vector<float> lengths;
  for (int i = 0; i < first_column.GapCount(); ++i) lengths.push_back(first_column.GapAt(i).Length());
  const std::optional<float> usual = Typical(std::move(lengths));
  if (!usual) return;

  for (int i = 0; i < first_column.GapCount() && rows.Count() >= 3; ++i) {
    const CJXQDFLR_FloatRange gap = first_column.GapAt(i);
    const float length = gap.Length();
    // With a usual gap of 12, gaps from about 9 to 16 are taken.
    if (length > kAlike * *usual || *usual > kAlike * length) continue;

    // The first line in the gap, but for the outermost two.
    const auto stored = rows.Stored();
    // The search leaves out the first row, so there is a row before the found one; the test below
    // ensures one after it.
    const auto found = std::ranges::lower_bound(stored.subspan(1), gap.lo, {}, &CJXQDFLR_FloatRange::lo);
    const auto line = static_cast<int>(found - stored.subspan(1).begin()) + 1;
    if (line > rows.Count() - 2 || !gap.Contains(rows.At(line))) continue;

    const CJXQDFLR_FloatRange before = rows.At(line - 1), after = rows.At(line + 1);
    const CJXQDFLR_FloatRange label_before = first_column.At(i), label_after = first_column.At(i + 1);
    // In a gap of 12, the line may be at most 6 away from the row on either side.
    if (rows.GapAt(line - 1).Length() > 0.5f * length || rows.GapAt(line).Length() > 0.5f * length ||
        !label_before.NearlyEqual(before) || !label_after.NearlyEqual(after)) {
      continue;
    }
    if (other_columns &&
        (MeetsAnyOf(*other_columns, label_before) || MeetsAnyOf(*other_columns, label_after))) {
      continue;
    }
    // Three rows become one, which no longer nearly equals the label at its top, so the next gap
    // does not extend it further.
    rows.InsertRange({before.lo, after.hi});
  }
}

}  // namespace layout
