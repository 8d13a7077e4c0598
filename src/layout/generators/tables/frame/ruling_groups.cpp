/*
 * Decides whether the rulings of a region fall apart into separate groups instead of forming one
 * table. A blank band between two full lines settles it at once. Otherwise connected rule pixels
 * become boxes, which pass through a chain of judgements; the first verdict other than kOpen ends
 * the chain, and single groups are looked at if none comes. Bands found on the way are stored in
 * region.gap_bands, and gap_split_pending marks them for a split. The answer can also be yes
 * without a band, so callers must not take one for granted.
 */
#include "layout/generators/tables/frame/ruling_groups.h"

#include <numeric>

#include "layout/elements/scans/ruled_edges.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/elements/scans/table_pretests.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/grid/area_groups.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

constexpr float kNearlyWhole = 0.95f;

bool IsNearlyWhole(int length, int whole) {
  return static_cast<float>(length) > kNearlyWhole * static_cast<float>(whole);
}

// Keeps the band and the flag together. JudgeBands() stores its bands without this, because
// whether they lead to a split is settled after it returns.
void NoteBand(TableRegion& region, Axis axis, CJXQDFLR_IntRange band) {
  region.gap_bands[axis].push_back(band);
  region.gap_split_pending = true;
}

// Stretches of the box, along X, in which there is no text.
std::vector<CJXQDFLR_IntRange> FindTextGaps(const KeyBitmap& picture, const PixelRect& box) {
  constexpr int kNarrow = 2;  // pixels
  const CJXQDFLR_IntRangeSet text = picture.Project<IsTextPixel>(box, Axis::X);
  std::vector<CJXQDFLR_IntRange> gaps;
  for (int i = 0; i < text.GapCount(); ++i) {
    // A gap must be at least three pixels wide to count.
    if (text.GapAt(i).Length() > kNarrow) gaps.push_back(text.GapAt(i));
  }
  return gaps;
}

// ---- Two tables, one below the other:
//
//   ====================
//   2021     112     98
//   ====================
//                             <- nothing between two full rules
//   ====================
//   2022     120    101

bool FindBlankBand(TableRegion& region) {
  constexpr size_t kFewColumns = 3;
  const KeyBitmap picture = region.picture();
  // Rows go first, and the first band found ends the search, so a call notes one band at most.
  if (const auto band = FindBlankBandBetweenFullLines(picture, Axis::X, region.rulings.rows())) {
    NoteBand(region, Axis::X, *band);
    return true;
  }
  const std::vector<int>& columns = region.rulings.columns();
  // The check for no columns has to stand before front(). Columns are searched only if more than
  // three have a length and the first one has other rulings next to it.
  if (region.rulings.lengths.y.size() <= kFewColumns || columns.empty() ||
      IsRectFreeOfAdjacentRulings(picture, picture.Line(Axis::Y, columns.front()))) {
    return false;
  }
  const auto band = FindBlankBandBetweenFullLines(picture, Axis::Y, columns);
  if (band) NoteBand(region, Axis::Y, *band);
  return band.has_value();
}

// ---- "Part 1", "Part 2" on small panels at the left of a form

// Equal panels in a column at the left edge, each with text.
bool AreSideLabels(const KeyBitmap& picture, std::span<const GridPlace> blocks) {
  constexpr size_t kMost = 7;
  constexpr int kLeastWidths = 10, kLeastHeights = 20;
  // The check for no blocks also protects minmax() below, which must not be given an empty range.
  if (blocks.empty() || blocks.size() > kMost) return false;
  const auto box_of = [](const GridPlace& block) { return block.box; };
  const auto [narrowest, widest] =
      std::ranges::minmax(blocks, {}, [&](auto& block) { return block.box.width; });
  const auto [lowest, tallest] =
      std::ranges::minmax(blocks, {}, [&](auto& block) { return block.box.height; });
  // One pixel of difference allows for rounding. Panels 12 pixels wide and 8 high need a picture
  // of at least 120 by 160.
  return widest.box.width - narrowest.box.width <= 1 && tallest.box.height - lowest.box.height <= 1 &&
         picture.width() >= kLeastWidths * widest.box.width &&
         picture.height() >= kLeastHeights * tallest.box.height &&
         std::ranges::all_of(
             blocks, [&](const PixelRect& box) { return box.x <= 1 && picture.Any<IsTextPixel>(box); },
             box_of);
}

// At least one short text in a panel must begin with the label, and a short text in a panel that
// does not begin with it ends the search with no. Text outside the panels or longer than ten
// characters has no say.
bool HasLabelledParts(const TableRegion& region) {
  constexpr size_t kManyElements = 3000, kLongLabel = 10;
  constexpr float kInside = 0.95f;
  constexpr std::u16string_view kLabel = u"Part";
  if (region.kind != TableKind::kHalfRuled || region.elements.size() > kManyElements) return false;
  const std::vector<GridPlace> blocks = GroupAreaElements(region, /*only_boxes=*/false);
  if (!AreSideLabels(region.picture(), blocks)) return false;

  bool found = false;
  for (size_t begin = 0, end; begin < region.elements.size(); begin = end) {
    // The pieces of one text object are one label.
    const CJXQDFLR_ContentElement& first = *region.elements[begin];
    CJXQ_WideString text;
    CJXQDFLR_Rect box;
    for (end = begin; end < region.elements.size(); ++end) {
      const CJXQDFLR_ContentElement& piece = *region.elements[end];
      // The first piece is taken whatever it is, so end moves past begin and the outer loop goes
      // forward. Pieces "Pa" and "rt 1" of one object are thus read as "Part 1".
      if (end > begin && (piece.GetPageObjectIndex() != first.GetPageObjectIndex() || !piece.IsText())) break;
      text += piece.GetText();
      box.Union(BoxOf(piece));
    }
    const auto is_around = [&](const GridPlace& block) { return block.rect.NearlyContains(box, kInside); };
    if (!first.IsText() || text.size() > kLongLabel || std::ranges::none_of(blocks, is_around)) continue;
    if (!CJXQ_WideView(text).starts_with(kLabel)) return false;
    found = true;
  }
  return found;
}

// ---- Rulings that cross all of a shaded region are one grid, whether they touch or not

struct LongLines {
  int longest = 0, count = 0;
};

// Length is measured against the picture's own extent along the axis. The count takes in lines
// above 0.95 of it, while longest is kept whatever its share.
LongLines MeasureLongLines(const TableRegion& region, Axis axis) {
  const int whole = LineLength(region.picture(), axis);
  LongLines lines;
  for (const auto& [line, length] : region.rulings.lengths[axis]) {
    lines.longest = std::max(lines.longest, length);
    lines.count += IsNearlyWhole(length, whole);
  }
  return lines;
}

// One line is enough, but it must be covered without a break over the whole stretch.
bool HasLineOfAreas(const KeyBitmap& picture, Axis axis, CJXQDFLR_IntRange along) {
  for (int line = 0; line < LineCount(picture, axis); ++line) {
    if (AllPixelsInRectMatch<IsGraphicPixel>(
            picture, PixelRect::FromRanges(axis, along, CJXQDFLR_IntRange::At(line)))) {
      return true;
    }
  }
  return false;
}

// Full-width panels that cover a good part of the region, inside a frame of two rules.
bool HasWidePanels(const TableRegion& region, const LongLines& rows) {
  constexpr float kLeastCovered = 0.3f, kMostCovered = 0.8f;
  const KeyBitmap picture = region.picture();
  // The check for no rows comes before front() and back() are used.
  if (rows.count != 2 || region.rulings.rows().empty()) return false;
  const int first = RunOf(region.rulings.lengths.x, region.rulings.rows().front());
  const int last = RunOf(region.rulings.lengths.x, region.rulings.rows().back());
  const float least_width = kNearlyWhole * static_cast<float>(picture.width());
  // The first and last rule must be equally long, to the pixel, as the two sides of a frame are.
  if (static_cast<float>(first) < least_width || first != last) return false;
  int64_t covered = 0;
  for (const GridPlace& block : GroupAreaElements(region, /*only_boxes=*/false)) {
    // One narrower block is enough to turn the region down. In a region 100 pixels high, panels of
    // full width must add up to more than 30 and fewer than 80 rows.
    if (static_cast<float>(block.box.width) < least_width) return false;
    covered += block.box.Area();
  }
  const float share = static_cast<float>(covered) / static_cast<float>(picture.Bounds().Area());
  return share > kLeastCovered && share < kMostCovered;
}

bool IsShadedGrid(const TableRegion& region) {
  constexpr Editions kFrameMayBeRuled = kFullOnly;
  const KeyBitmap picture = region.picture();
  const LongLines rows = MeasureLongLines(region, Axis::X), columns = MeasureLongLines(region, Axis::Y);
  // Unlike IsNearlyWhole(), this accepts a length of exactly 0.95 of the whole.
  const auto reaches = [](int length, int whole) {
    return static_cast<float>(length) >= kNearlyWhole * static_cast<float>(whole);
  };
  const bool full_row = reaches(rows.longest, picture.width());
  const bool full_column = reaches(columns.longest, picture.height());
  if (full_row && full_column) return true;
  // With lines from edge to edge in one direction only, an unbroken line of areas can stand in for
  // the other direction.
  if (full_column) return HasLineOfAreas(picture, Axis::X, Along(picture.Bounds(), Axis::X));
  if (!full_row) return false;
  CJXQDFLR_IntRange height = Along(picture.Bounds(), Axis::Y);
  if (kFrameMayBeRuled[region.edition()] && region.rulings.HasLine(Axis::X, 0) &&
      region.rulings.HasLine(Axis::X, picture.height() - 1)) {
    // The first and last pixel belong to the frame's own rules and need not be area pixels.
    height = {height.begin + 1, height.end - 1};
  }
  return HasLineOfAreas(picture, Axis::Y, height) || HasWidePanels(region, rows);
}

// ---- Groups of rulings that hang together, as the boxes around them

using Groups = std::vector<PixelRect>;

Groups FindRulingGroups(const KeyBitmap& picture) {
  constexpr int kDot = 2;  // pixels
  Groups groups;
  for (const PixelRegion& group : picture.Regions<IsRulePixel>()) {
    // A group is dropped only if it is at most two pixels both ways; a short rule of three pixels
    // stays.
    if (group.box.width > kDot || group.box.height > kDot) groups.push_back(group.box);
  }
  return groups;
}

// kOpen hands the question to the next judgement; the other two are final.
enum class Verdict : uint8_t { kOneTable, kApart, kOpen };

// A failed condition leaves the matter open and does not mean that the groups are apart.
constexpr Verdict OneTableIf(bool condition) { return condition ? Verdict::kOneTable : Verdict::kOpen; }

bool IsShadedBand(const TableRegion& region, const PixelRect& box) {
  const KeyBitmap band = region.picture().Part(box);
  const ColorHistogram histogram = BuildColorHistogram(band);
  return HalfRuledTablePreTest(histogram, band, /*strict=*/false, region.edition()) ||
         TextInRuledCells(CollectElementsInPixelRect(region, box), histogram, band);
}

// A frame with nothing around it, or two parts of a table above and below a shaded band.
Verdict JudgeTwoGroups(const TableRegion& region, const PixelRect& a, const PixelRect& b) {
  const KeyBitmap picture = region.picture();
  // The box must have its outline drawn and nothing beyond it. This is asked only if neither box
  // contains the other, since a frame around the other group would pass as well.
  const auto stands_alone = [&](const PixelRect& box) {
    return IsRectOutlineSet(picture, box) && IsRegionClearOutsideRect(picture, box);
  };
  if (!a.Contains(b) && !b.Contains(a) && (stands_alone(a) || stands_alone(b))) return Verdict::kApart;

  // The full width between the end of a and the start of b. It is meant for a above b: with a of
  // height 20 at the top and b from row 30, the band has ten rows.
  const PixelRect band{0, a.Rows().end, picture.width(), b.y - a.Rows().end};
  const auto has_ruled_edges = [&](const PixelRect& box) {
    return FindRuledOppositeEdges(picture.Part(box), /*lenient=*/true).has_value();
  };
  // Plain comparisons of the boxes come first, so that the picture is read for a band only once it
  // is known to have rows.
  return OneTableIf(a.y == 0 && b.Rows().end == picture.height() && a.height < b.y &&
                    a.Intersection(b).IsEmpty() && !band.IsEmpty() && has_ruled_edges(a) &&
                    has_ruled_edges(b) && IsShadedBand(region, band));
}

// The largest first, without those that it touches or contains.
Groups KeepOuterGroups(Groups groups) {
  // The order matters: a box is compared with those already kept, so the largest must come first
  // to displace the small ones within it. TakeCensus() also relies on the largest being at index
  // 0.
  std::ranges::stable_sort(groups, std::greater(), &PixelRect::Area);
  Groups kept;
  for (const PixelRect& group : groups) {
    const auto meets = [&](const PixelRect& other) { return !other.Intersection(group).IsEmpty(); };
    if (std::ranges::none_of(kept, meets)) kept.push_back(group);
  }
  return kept;
}

// What the groups are, by number.
struct Census {
  int all = 0;
  std::vector<PixelRect> long_lines;
  int rows = 0, columns = 0;      // rules, the long ones included
  int boxes = 0, tiny_boxes = 0;  // frames; the tiny ones among them
};

bool IsTableWithinSideRules(const TableRegion& region, std::span<const PixelRect> groups) {
  const std::vector<int>& columns = region.rulings.columns();
  return columns.size() >= 3 && columns.front() == 0 && columns.back() == region.width() - 1 &&
         AreSideColumnsFullyRuled(region, groups, 0);
}

// Also settles the matter where one group alone can.
Verdict TakeCensus(const TableRegion& region, const Groups& groups, Census& census) {
  constexpr int kShortRule = 3, kTiny = 5, kHighestHead = 14;  // pixels
  const KeyBitmap picture = region.picture();
  const int width = picture.width(), height = picture.height();
  // This counts every group, while the numbers below leave out what fits no kind, such as a rule
  // of three pixels. JudgeCensus() compares sums with it to learn whether a stray group remains.
  census.all = static_cast<int>(groups.size());
  for (size_t i = 0; i < groups.size(); ++i) {
    const PixelRect& group = groups[i];
    if (group.width == 1 && group.height == 1) continue;
    if ((group.height == 1 && IsNearlyWhole(group.width, width)) ||
        (group.width == 1 && IsNearlyWhole(group.height, height))) {
      // A long line is counted again as a row or a column just below, so the two numbers must not
      // be added up.
      census.long_lines.push_back(group);
    }
    if (group.height == 1 && group.width > kShortRule) {
      ++census.rows;
    } else if (group.width == 1 && group.height > kShortRule) {
      ++census.columns;
    }
    if (!IsFilledRectInBitmap(picture, group)) continue;

    if (IsNearlyWhole(group.width, width)) {
      std::vector<int> full_rows =
          LinesWhere(region.rulings.lengths.x, [&](int run) { return run == width; });
      if (CheckHeaderColumnGaps(picture, full_rows, group, kHighestHead)) return Verdict::kApart;
    } else if (TouchesEdge(picture, group)) {
      // Only the largest group may touch the edge and still belong to a table, and then only
      // between side rules with a column within.
      return i == 0 && IsTableWithinSideRules(region, groups) ? Verdict::kOneTable : Verdict::kApart;
    } else {
      census.tiny_boxes += std::max(group.width, group.height) < kTiny;
      if (CheckBoxAndRuleRecords(picture, groups)) return Verdict::kApart;
    }
    ++census.boxes;
  }
  return Verdict::kOpen;
}

// A rule along the top or the bottom, beside a row of titles for several columns.
bool BordersColumnTitles(const KeyBitmap& picture, Groups groups, const PixelRect& line) {
  constexpr size_t kSeveralGaps = 4;
  std::ranges::stable_sort(groups, {}, &PixelRect::y);
  PixelRect band;
  if (line.y == 0) {
    // With a rule in row 0 and the next group at row 15, the band covers rows 1 to 14. A line at
    // neither edge leaves the band as it was made.
    band = {0, 1, picture.width(), groups[1].y - 1};
  } else if (line.Rows().end == picture.height()) {
    const int top = groups[groups.size() - 2].Rows().end;
    band = {0, top, picture.width(), line.y - top};
  }
  return FindTextGaps(picture, band).size() >= kSeveralGaps;
}

// The text leaves columns free, and any inner upright rule stands in one of them.
bool HasColumnsOfText(const KeyBitmap& picture, const Groups& groups) {
  constexpr int kShortRule = 3;  // pixels
  const std::vector<CJXQDFLR_IntRange> gaps = FindTextGaps(picture, picture.Bounds());
  // A single gap would make just two columns. Rules at the left or right edge are exempt, as no
  // text lies beyond them.
  return gaps.size() > 1 && std::ranges::all_of(groups, [&](const PixelRect& rule) {
           const bool is_inner_column = rule.width <= 1 && rule.height > kShortRule && rule.x != 0 &&
                                        rule.Columns().end != picture.width();
           return !is_inner_column || std::ranges::any_of(gaps, [&](CJXQDFLR_IntRange gap) {
             return gap.Contains(rule.Columns());
           });
         });
}

// Upright rules alone, the outermost from top to bottom, on a page of their own.
bool IsPageOfColumns(const TableRegion& region) {
  constexpr PerEdition<int> kMostMissing{.full = 1, .lite = 0};
  constexpr int kLow = 80;  // pixels
  const std::vector<int>& columns = region.rulings.columns();
  if (columns.size() <= 2 || GetRootStructureElement(region.section()) != &region.section()) return false;
  // One missing pixel is forgiven only in the full edition and above a height of 80; at 80 or
  // below, both outer rules must be complete.
  const int height = region.height(), allowed = height > kLow ? kMostMissing[region.edition()] : 0;
  return std::ranges::all_of(std::array{columns.front(), columns.back()}, [&](int column) {
    return height - RunOf(region.rulings.lengths.y, column) <= allowed;
  });
}

Verdict JudgeCensus(const TableRegion& region, const Groups& groups, const Census& census) {
  const KeyBitmap picture = region.picture();
  const auto long_lines = static_cast<int>(census.long_lines.size());
  if (long_lines == 1) {
    const PixelRect& line = census.long_lines.front();
    // A single long line needs support: an upright one from the side columns, a level one from a
    // row of titles beside it.
    return OneTableIf(line.width == 1 ? AreSideColumnsFullyRuled(region, groups, 0)
                                      : BordersColumnTitles(picture, groups, line));
  }
  if (long_lines < 2) return Verdict::kOpen;
  const bool all_long_or_boxes = census.boxes + long_lines == census.all;
  // Each case but the last accounts for every group by a sum equal to census.all, or by
  // HasColumnsOfText() on top of it. For example, three long rows, one shorter row and two boxes
  // give 4 + 2 = 6 and pass as the third case.
  return OneTableIf(long_lines == census.all ||
                    (all_long_or_boxes && (census.boxes == census.tiny_boxes || census.boxes <= 2)) ||
                    (long_lines >= 3 && census.boxes <= 2 && census.columns == 0 &&
                     census.boxes + census.rows == census.all) ||
                    (long_lines == census.rows && census.rows + census.columns == census.all &&
                     HasColumnsOfText(picture, groups)) ||
                    (long_lines == census.columns && census.boxes == 0 && IsPageOfColumns(region)));
}

// ---- Groups from edge to edge, with bands between them. Lines along `axis` part them.

Verdict JudgeBands(TableRegion& region, const Groups& groups, Axis axis) {
  // Projects the groups across the axis and examines the gaps between them. Groups must reach from
  // edge to edge along the axis, as the caller has checked; otherwise a gap in the projection
  // would not be a band.
  const KeyBitmap picture = region.picture();
  const auto is_ruled = [&](Axis along, int line) {
    return IsNearlyWhole(CountOnLine<IsRulePixel>(picture, along, line), LineLength(picture, along));
  };
  const bool sides_are_ruled =
      is_ruled(Other(axis), 0) && is_ruled(Other(axis), LastLine(picture, Other(axis)));

  CJXQDFLR_IntRangeSet covered;
  for (const PixelRect& group : groups) covered.Insert(Across(group, axis));
  bool has_wide_gap = false, is_between_rules = false;
  for (int i = 0; i < covered.GapCount(); ++i) {
    const CJXQDFLR_IntRange gap = covered.GapAt(i);
    // The line before the gap and the one at its end are the last of one group and the first of
    // the next, as the range is half-open.
    const bool lies_between_rules = is_ruled(axis, gap.begin - 1) && is_ruled(axis, gap.end);
    has_wide_gap |= gap.Length() > 1;
    is_between_rules |= lies_between_rules;
    const PixelRect band = PixelRect::FromRanges(axis, Along(picture.Bounds(), axis), gap);
    if (!(sides_are_ruled || lies_between_rules) || !IsBlankRectInBitmap(picture, band)) continue;
    // Matching rules on both sides of a blank band decide at once: two groups are one table, three
    // or more are apart.
    if (HasMatchingRuleRowsAround(picture, band))
      return groups.size() > 2 ? Verdict::kApart : Verdict::kOneTable;
    // Only blank bands come this far. They make the groups separate unless the test after the loop
    // finds one table.
    region.gap_bands[axis].push_back(gap);
  }
  // Rows with at most one pixel between them are one table, unless such a gap has a rule on either
  // side.
  if (axis == Axis::X) return OneTableIf(!has_wide_gap && !is_between_rules);
  const bool has_thin_group =
      std::ranges::any_of(groups, [](const PixelRect& group) { return group.width == 1; });
  return OneTableIf(region.gap_bands.y.empty() && has_thin_group && region.rulings.HasLine(Axis::Y, 0) &&
                    region.rulings.HasLine(Axis::Y, picture.width() - 1));
}

Verdict JudgeStackedGroups(TableRegion& region, const Groups& groups) {
  for (const Axis axis : base::kAxes) {
    const int whole = LineLength(region.picture(), axis);
    const bool all_whole = std::ranges::all_of(
        groups, [&](const PixelRect& group) { return Along(group, axis).Length() == whole; });
    if (!all_whole) continue;
    const Verdict verdict = JudgeBands(region, groups, axis);
    if (verdict != Verdict::kOpen) return verdict;
    // Groups that are whole along X are judged by that axis alone, even if the verdict stays open.
    break;
  }
  if (region.gap_bands.x.empty() && region.gap_bands.y.empty()) return Verdict::kOpen;
  region.gap_split_pending = true;
  return Verdict::kApart;
}

bool FindBandsBetweenGroups(TableRegion& region) {
  const KeyBitmap picture = region.picture();
  const Groups found = FindRulingGroups(picture);
  if (found.size() < 2) return false;
  // This works on the groups as found, before the smaller of two overlapping ones is dropped.
  Verdict verdict = found.size() == 2 ? JudgeTwoGroups(region, found[0], found[1]) : Verdict::kOpen;
  const Groups groups = KeepOuterGroups(found);
  // A single group left over has nothing to be apart from, and the steps below index a second one.
  if (verdict == Verdict::kOpen && groups.size() < 2) return false;
  Census census;
  if (verdict == Verdict::kOpen) verdict = TakeCensus(region, groups, census);
  if (verdict == Verdict::kOpen) verdict = JudgeCensus(region, groups, census);
  if (verdict == Verdict::kOpen) verdict = JudgeStackedGroups(region, groups);
  // Being one table is as final as being apart, so the test of single groups below is for the open
  // case alone.
  if (verdict != Verdict::kOpen) return verdict == Verdict::kApart;
  // Nothing holds the groups together here, so one that shows a grid by itself is taken as a table
  // of its own.
  return std::ranges::any_of(groups, [&](const PixelRect& group) {
    return BitmapShowsGrid(picture.Part(group), /*lenient=*/false, region.edition());
  });
}

}  // namespace

bool DetectSeparateRulingGroups(TableRegion& region) {
  const size_t rows = region.rulings.rows().size(), columns = region.rulings.columns().size();
  if (rows < 2 && columns < 2) return false;
  // Rules without text or areas are not examined.
  if (region.seen.rule && !region.seen.text && !region.seen.area) return false;
  // Comes before the limits below, so that regions with text alone or with lines in one direction
  // can still be split at a band.
  if (FindBlankBand(region)) return true;
  if (region.text_only || std::min(rows, columns) < 2 || std::max(rows, columns) < 3) return false;
  // The two signs of a single form or grid are tested first, because FindBandsBetweenGroups() may
  // store bands in the region.
  return !HasLabelledParts(region) && !(region.seen.area && IsShadedGrid(region)) &&
         FindBandsBetweenGroups(region);
}

}  // namespace layout
