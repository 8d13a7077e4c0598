// Do the gaps between the columns of one cell go on in another?

#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/checks/cell_content.h"
#include "layout/generators/tables/fill/clear_gaps.h"
#include "layout/generators/tables/fill/gaps/row_extents.h"
#include "layout/generators/tables/fill/gaps/shared_gaps.h"
#include "layout/generators/tables/fill/text/cell_texts.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// Gaps that are at least `least` wide, beside content that is taken to be at least `size` wide.
CJXQDFLR_RangeList GapsFrom(const CJXQDFLR_RangeList& content, float size, float least) {
  CJXQDFLR_RangeList gaps;
  for (const RangeGap& gap : Gaps(content)) {
    // The padded width decides whether a gap counts, but its bare range is what is returned.
    if (gap.Padded(size) >= least) gaps.InsertRange(gap.range);
  }
  return gaps;
}

Area Around(const Area& a, const Area& b) {
  PixelRect both = a.box();
  both.Union(b.box());
  return a.At(both);
}

}  // namespace

PartColumns::PartColumns(const Area& part) : part_(part), content_(part) {
  // Measuring here also fills the tally of widths that EndIn hands on to its copies. Without a
  // page box the columns stay unset, and both questions are answered with false.
  if (const std::optional<CJXQDFLR_Rect> page = part.PageBox()) columns_ = content_.ColumnsIn(*page);
}

bool PartColumns::HaveWideGap() const {
  if (!columns_) return false;
  const std::optional<float> character = content_.CharacterWidth();
  return character && columns_->ExtremeGap(Extreme::kLargest) > *character;
}

bool PartColumns::EndIn(const Area& cell) const {
  constexpr int kLow = 4;  // pixels
  // A long rule inside the cell settles the answer before any text is measured.
  if (HasRuleInsideRect(cell.lines(), cell.box(), /*only_long=*/true)) return false;
  const std::optional<CJXQDFLR_Rect> inside = cell.PageBox();
  if (!columns_ || !inside) return false;
  if (!boxes_) boxes_ = content_.Boxes();
  // The copy starts with the widths of the whole part and adds those of the cell, so the character
  // width stands for both. Measuring on the copy leaves content_ unchanged for the next cell.
  CellContent content = content_.Only(boxes_->Meeting(*inside));
  const CJXQDFLR_RangeList columns = content.ColumnsIn(*inside);
  // An empty cell has no gaps to compare: it ends the columns when it is more than 4 pixels high,
  // or when the column lines change around it.
  if (columns.IsEmpty()) return HasColumnChangeAroundEmptyCell(part_, cell) || cell.Height() > kLow;
  const std::optional<float> character = content.CharacterWidth();
  return character && LacksSharedWideGaps(*columns_, columns, *character);
}

bool HasWideContentGap(const Area& cell) { return PartColumns(cell).HaveWideGap(); }
bool LacksSharedGapsWithSubCell(const Area& whole, const Area& cell) {
  return PartColumns(whole).EndIn(cell);
}

bool IsDoubleLineFrame(const Area& table) {
  constexpr PerAxis<int> kClose{6, 12};
  const CJXQDFLR_BorderInfoData& lines = table.lines();
  const auto along = [&](Axis axis, CJXQDFLR_IntRange span) {
    return axis == kRowLines ? CollectSpanRulings(lines, axis, span)
                             : CollectRulingPositionsInSpan(lines, axis, span);
  };
  PerAxis<std::vector<int>> found;
  for (const Axis axis : base::kAxes) {
    found[axis] = along(axis, table.Span(axis));
    const std::vector<int>& at = found[axis];
    // Four lines must form two close pairs on both axes: 0, 4, 196 and 200 pass, while 0, 40, 160
    // and 200 do not.
    if (at.size() != 4 || at[1] - at[0] > kClose[axis] || at[3] - at[2] > kClose[axis]) return false;
  }
  // Both frames have the same lines between them.
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const std::vector<int>& sides = found[Other(axis)];
    // The strip between the first pair of lines must be crossed at the same positions as the strip
    // between the last pair.
    return along(axis, {sides[0], sides[1]}) == along(axis, {sides[2], sides[3]});
  });
}

bool CheckCellSplitAgainstNeighbour(const Area& cell, const Area& neighbour) {
  constexpr float kFarApart = 30;
  const CharSize character = cell.Characters().value_or(CharSize());
  const CJXQDFLR_RangeList gaps = GapsFrom(cell.Content(Axis::X), character.width, character.Gap());
  if (gaps.IsEmpty()) return true;
  // A single gap more than 30 times section_pixel wide answers no at once, without a look at the
  // neighbour.
  if (gaps.Count() == 1 && gaps.Front().Length() > kFarApart * cell.lines().section_pixel()) return false;
  // The cell is compared with the box around both, so the neighbour's text can narrow or close the
  // gaps.
  return LacksSharedGapsWithSubCell(Around(cell, neighbour), cell);
}

bool DoCellGapsAgree(const Area& a, const Area& b) {
  if (a.lines().has_caption) return true;
  const CJXQDFLR_RangeList &first = a.Content(Axis::X), &second = b.Content(Axis::X);
  if (first.Count() < 2 || second.Count() < 2) return false;
  CJXQDFLR_RangeList both = first;
  both.AddAll(second);
  const float size = a.lines().section_pixel();
  const CJXQDFLR_RangeList first_gaps = GapsFrom(first, size, size),
                           second_gaps = GapsFrom(second, size, size);
  // When the text of one fills the gaps of the other, the union has fewer than two pieces and they
  // disagree.
  if (both.Count() < 2 || first_gaps.IsEmpty() || second_gaps.IsEmpty()) return false;
  // Several gaps on either side are enough; their positions are not compared.
  if (first_gaps.Count() > 1 || second_gaps.Count() > 1) return true;

  const CJXQDFLR_FloatRange one = first_gaps.Front(), other = second_gaps.Front();
  const float narrow = std::min(one.Length(), other.Length()), wide = std::max(one.Length(), other.Length());
  // With a size of 5, gaps of 8 and 40 disagree although they overlap, as 40 > 32 and 8 < 10. Gaps
  // of 12 and 60 agree, because 12 is not below 10.
  return one.Intersects(other) && !(wide > 4 * narrow && narrow < 2 * size);
}

bool AreColumnGapsDiscontinued(const Area& cell, const Area& next) {
  const CJXQDFLR_RangeList& content = cell.Content(Axis::X);
  const CharSize character = cell.Characters().value_or(CharSize());
  float least = std::numeric_limits<float>::infinity();
  for (const RangeGap& gap : Gaps(content)) {
    // Looks for the narrowest gap that is still as wide as a character gap; infinity remains when
    // there is none.
    if (gap.Width() >= character.Gap()) least = std::min(least, gap.Width());
  }
  if (std::isinf(least)) return false;
  // With a character gap of 4, a narrowest gap of 5 stays the measure, but one of 9 is replaced by
  // 4.
  if (least > 1.5f * character.Gap()) least = character.Gap();
  const CJXQDFLR_RangeList gaps = GapsFrom(content, character.width, least);
  if (gaps.IsEmpty()) return false;

  const auto meets = [&](const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
    return a.Intersection(b).Length() > 0.5f * least;
  };
  const bool is_below = cell.Span(Axis::Y).end == next.box().y;
  const CJXQDFLR_RangeList& below = next.Content(Axis::X);
  CJXQDFLR_RangeList next_gaps;
  for (const RangeGap& gap : Gaps(below)) {
    const float width = gap.Padded(character.width);
    const bool counts =
        is_below ? width >= least : width >= 0.5f * least && std::ranges::any_of(gaps, [&](const auto& each) {
                                      return meets(each, gap.range);
                                    });
    if (counts) next_gaps.InsertRange(gap.range);
  }

  const int count = gaps.Count(), next_count = next_gaps.Count();
  // Five gaps against two end here; four against two go on to the matching, as 4 is not more than
  // 2 * 2.
  if (count >= 4 && next_count <= 2 && count > 2 * next_count) return true;
  if (next_count == 0) return next.Height() > 3;
  int matched = 0, first_matched = -1;
  for (int i = 0; i < count; ++i) {
    if (!std::ranges::any_of(next_gaps, [&](const auto& gap) { return meets(gap, gaps.At(i)); })) continue;
    if (++matched == 1) first_matched = i;
  }
  // At least one gap of the next cell counted, but none lies where the cell has one.
  if (matched == 0) return true;
  const bool most_end = 2 * matched < count;
  // A lone match at the very first gap does not decide here when the next cell is no higher than
  // kOneLine.
  if ((matched == 1 || cell.lines().has_caption) && most_end &&
      (first_matched != 0 || next.Height() > kOneLine))
    return true;
  // Two matches out of five say that the gaps end, and so do three out of six. Otherwise fewer
  // than half must match on both sides.
  return (matched == 2 && count > 4) || (matched >= 3 && count >= 2 * matched) ||
         (most_end && 2 * matched < next_count);
}

bool HasSplitColumnGapBelowHeader(const Area& table, const Area& below) {
  const std::vector<int> rows = table.Lines(kRowLines);
  const CJXQDFLR_IntRange rest = below.Span(Axis::Y);
  // The part below must begin under the top of the table, and must not be simply everything below
  // the header, give or take a pixel.
  if (!table.lines().has_caption || table.box().y >= rest.begin || rows.size() < 3 ||
      (std::abs(rest.begin - rows[1]) < 2 && std::abs(rest.end - rows.back()) < 2) ||
      rows[1] - rows[0] > kLowHeader) {
    return false;
  }
  const Area header = table.Part(Axis::Y, {rows[0], rows[1]});
  if (header.Text().size() != 1) return false;
  const float character = header.Text().front().char_width, least = 0.25f * character;
  // These are the gaps between the titles, not the titles themselves.
  const CJXQDFLR_RangeList titles = ClearGaps(header.Text().front().cross_extents, character);
  if (titles.Count() < 4) return false;

  const Area between = table.Part(Axis::Y, {rows[1], rest.begin});
  const auto shared_with = [&](const Area& area, const CJXQDFLR_FloatRange& gap) {
    std::vector<RangeGap> shared = GapsMeeting(area.Content(Axis::X), gap);
    std::erase_if(shared,
                  [&](const RangeGap& each) { return each.range.Intersection(gap).Length() < least; });
    return shared;
  };
  std::vector<CJXQDFLR_FloatRange> wide;  // below each gap between titles
  for (const CJXQDFLR_FloatRange& gap : titles) {
    const std::vector<RangeGap> shared = shared_with(between, gap);
    if (shared.empty()) return false;
    // One entry is added for each gap or the method returns, so wide[i] always belongs to
    // titles.At(i).
    wide.push_back(std::ranges::max_element(shared, {}, &RangeGap::Width)->range);
    if (!wide.back().HasLength()) return false;
  }
  // The outermost gaps are left out, and having at least four ensures that some remain.
  for (int i = 1; i + 1 < titles.Count(); ++i) {
    CJXQDFLR_RangeList slits;
    for (const RangeGap& slit : shared_with(below, titles.At(i))) slits.InsertRange(slit.range);
    std::set<float> widths;
    for (const CJXQDFLR_FloatRange& slit : slits) {
      if (const float width = slit.Intersection(wide[i]).Length(); width > least) widths.insert(width);
    }
    // With a character of 8 and a gap of 20, slits of 3 and 5 count as a split: both exceed 2, and
    // 5 is below 8 and below 10.
    if (widths.size() > 1 && *widths.rbegin() < character && *widths.rbegin() < 0.5f * wide[i].Length())
      return true;
  }
  return false;
}

}  // namespace layout
