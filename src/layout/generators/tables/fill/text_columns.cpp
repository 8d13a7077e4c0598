// Cuts a tall box at its columns of text: a pass of box_passes.h.

#include "base/numbers.h"
#include "layout/basics/range_gaps.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/box_passes.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/gaps/edge_alignment.h"
#include "layout/generators/tables/fill/measure/content_boxes.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/separator_placement.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

// Handed over with the column lines that this pass adds.
constexpr std::string_view kTextColumn = "columns of text stand side by side";

// `place` is where the cut goes, in page coordinates, and `gap` the blank between the columns
// around it.
struct ColumnSplit {
  float place;
  CJXQDFLR_FloatRange gap;
};
// From the left. Empty when a way of looking knows the box, but not where to cut it.
using ColumnSplits = std::vector<ColumnSplit>;

struct TallBox {
  // A reference, so the area must outlive the box.
  const Area& area;
  CJXQDFLR_Rect page;
  float size;  // about that of a character

  // As high as the whole box.
  CJXQDFLR_Rect Strip(const CJXQDFLR_FloatRange& columns) const {
    return {columns.lo, columns.hi, page.bottom, page.top};
  }
};

// Neither part is more than five times as wide as the other.
bool AreOfLikeWidth(float left, float right) { return left <= 5 * right && right <= 5 * left; }

// On a line that is drawn in the gap, else in its middle. Nothing when what is drawn there is no ruling.
std::optional<float> PlaceInGap(const Fill& fill, const TallBox& box, const CJXQDFLR_FloatRange& gap) {
  const float middle = SnapSeparatorToRuling(fill, kColumnLines, gap, gap.Center());
  const CJXQDFLR_IntRange rows = box.area.Span(Axis::Y);
  const std::optional<int> line = FindLineInPageRect(fill.lines, kColumnLines, box.Strip(gap), rows);
  if (!line) return middle;
  const auto place = fill.lines.GetLineCoordinateMap(kColumnLines).find(*line);
  // A line without a known coordinate, or with one outside the gap, gives no better place than the
  // one already found.
  if (place == fill.lines.GetLineCoordinateMap(kColumnLines).end() || !gap.ContainsValue(place->second))
    return middle;
  // A line without pixels of its own has nothing drawn that could speak against it. One with
  // pixels must be a ruling of the table.
  const bool is_ruling = !fill.lines.GetLinePixelSet(kColumnLines).contains(*line) ||
                         IsTableRulingLine(fill, kColumnLines, rows, *line);
  return is_ruling ? std::optional(place->second) : std::nullopt;
}

// ---- Titles that stand far apart in a thin header

// Parts with the same lines of text are columns of one table already.
ColumnSplits WithoutSplitsOfRows(const Fill& fill, const TallBox& box, const ColumnSplits& splits) {
  const ElementList elements = ElementsAround(box.area);
  const auto rows_in = [&](float left, float right) {
    CJXQDFLR_RangeList rows;
    CollectExtentsInRect(fill.lines, elements, box.Strip({left, right}), Axis::Y, rows);
    return rows;
  };
  ColumnSplits kept;
  for (size_t i = 0; i < splits.size(); ++i) {
    // Each split is judged between its neighbours in the full list, even if one of them has been
    // dropped.
    const float place = splits[i].place, left = i == 0 ? box.page.left : splits[i - 1].place,
                right = i + 1 < splits.size() ? splits[i + 1].place : box.page.right;
    // The rows are compared only for parts of like width. Here, parts of unlike width keep their
    // split.
    if (!AreOfLikeWidth(place - left, right - place) ||
        !DivideAlike(rows_in(left, place), rows_in(place, right)))
      kept.push_back(splits[i]);
  }
  return kept;
}

std::optional<ColumnSplits> FindHeaderStripColumnSplits(Fill& fill, const TallBox& box) {
  const std::vector<int>& rows = box.area.Lines(kRowLines);
  // The lines include both borders, so three mean that at least one rule divides the box. The
  // strip above the first of these must not be higher than one line.
  if (rows.size() < 3 || rows[1] - rows[0] > kOneLine) return std::nullopt;
  const Area header = box.area.Part(Axis::Y, {rows[0], rows[1]});
  if (header.Text().size() != 1) return std::nullopt;
  const auto are_few = [](const CJXQDFLR_RangeList& list) { return list.Count() == 2 || list.Count() == 3; };
  // Counted twice, first with only small gaps closed, so that a header with many titles is not
  // taken for one with two. With a size of 10, three titles with gaps of 400 and 50 pass as three
  // and then become two.
  CJXQDFLR_RangeList titles = WithoutGapsBelow(header.Text().front().cross_extents, box.size);
  if (!are_few(titles)) return std::nullopt;
  titles = WithoutGapsBelow(std::move(titles), 30 * box.size);
  const CJXQDFLR_RangeList& content = box.area.Content(Axis::X);
  const TextRows& lines = box.area.ContentRows();
  // There are at least two titles here, so the content has at least one gap for the search below.
  if (!are_few(titles) || content.Count() < titles.Count() || lines.empty()) return std::nullopt;

  ColumnSplits splits;
  for (int i = 0; i < titles.GapCount(); ++i) {
    // The gap in the content must lie wholly between the starts of two neighbouring titles. If
    // several do, the rightmost one is taken.
    const CJXQDFLR_FloatRange below{titles.At(i).lo, titles.At(i + 1).lo};
    int gap = content.GapCount() - 1;  // down to the first one: two columns have no other
    while (gap >= 0 && !below.Contains(content.GapAt(gap))) --gap;
    // A pair of titles with no gap below it ends this way of looking, and the next one gets its
    // turn.
    if (gap < 0) return std::nullopt;
    // It is enough that the column on the left ends in line or the one on the right begins in
    // line. If neither does, only this split is left out.
    if (!AreBandsAlignedInColumn(lines, content.At(gap), box.size, TextEnd::kEnd) &&
        !AreBandsAlignedInColumn(lines, content.At(gap + 1), box.size, TextEnd::kStart)) {
      continue;
    }
    const CJXQDFLR_FloatRange blank = content.GapAt(gap);
    // The titles are proof enough, whatever is drawn in the gap.
    splits.push_back({PlaceInGap(fill, box, blank).value_or(blank.Center()), blank});
  }
  // The list may be empty by now. It still counts as an answer, so no other way is tried and the
  // box stays whole.
  return WithoutSplitsOfRows(fill, box, splits);
}

// ---- Wide gaps in a box without rows

std::optional<ColumnSplits> FindContentGapColumnSplits(Fill& fill, const TallBox& box) {
  constexpr int kMaxGaps = 5, kMaxRows = 2;
  constexpr float kWide = 15;  // characters
  const CJXQDFLR_RangeList& content = box.area.Content(Axis::X);
  const std::optional<CharSize> character = box.area.Characters();
  // Two row lines are just the borders, so no rule divides the box. More than five gaps wider than
  // a character are too many for columns of text.
  if (box.area.Lines(kRowLines).size() != 2 || content.Count() < 2 || !character ||
      std::ranges::count_if(Gaps(content),
                            [&](const RangeGap& gap) { return gap.Width() > character->width; }) > kMaxGaps) {
    return std::nullopt;
  }
  ColumnSplits splits;
  bool is_clear = true;
  for (const RangeGap& gap : Gaps(content)) {
    const std::optional<PixelRect> pixels = fill.region().PixelBox(box.Strip(gap.range));
    // With characters 10 wide, a gap must be wider than 150.
    if (gap.Width() <= kWide * character->width || !pixels) continue;
    const std::vector<int> rows =
        CollectSpanRulings(fill.lines, kRowLines, {pixels->x + 1, pixels->Columns().end - 1});
    const CJXQDFLR_IntRange height = box.area.Span(Axis::Y);
    // The range is closed at both ends and so takes in the borders of the box. The limit leaves
    // room for these two, and one rule more across the gap rules it out.
    if (std::ranges::count_if(rows, [&](int row) { return row >= height.begin && row <= height.end; }) >
        kMaxRows)
      continue;
    if (const std::optional<float> place = PlaceInGap(fill, box, gap.range)) {
      splits.push_back({*place, gap.range});
    } else {
      is_clear = false;  // something else is drawn there
    }
  }
  // Without a single usable gap the next way is tried, even if something was drawn in one. If
  // there are usable gaps but another one holds a drawing, the answer is an empty list, and the
  // box stays whole.
  if (splits.empty()) return std::nullopt;
  return is_clear ? splits : ColumnSplits();
}

// Some rule of the box breaks off at the gap, or rules end on both sides of it.
bool DoRulesLeaveGap(const Fill& fill, const PixelRect& box, CJXQDFLR_IntRange gap) {
  // In a gap from 100 to 120 the middle is 110. A rule from 10 to 90 and another from 130 to 200
  // are enough together, even in different rows. A single rule does if it breaks off around 110 or
  // has a break within the gap.
  const int middle = gap.begin + gap.Length() / 2;
  bool begins_after = false, ends_before = false;
  for (const auto& [row, runs] : fill.lines.GetLinePixelSet(kRowLines)) {
    // The borders of the box do not count.
    if (row <= box.y || row >= box.Rows().end) continue;
    if (middle < runs.Extent().begin) {
      begins_after = true;
    } else if (middle >= runs.Extent().end) {
      ends_before = true;
    } else {
      for (int i = 0; i < runs.GapCount(); ++i) {
        if (IsLineInside(runs.GapAt(i), middle) || gap.Contains(runs.GapAt(i))) return true;
      }
    }
    if (begins_after && ends_before) return true;
  }
  return false;
}

// ---- A rule that covers only the right part of the box

// Where the rules that stop short begin: in the middle third, and they end at the right edge.
std::optional<int> FindStartOfShortRules(const Fill& fill, const PixelRect& box) {
  // All rules inside the box laid over each other, so that only columns which no rule covers are
  // left as gaps.
  CJXQDFLR_IntRangeSet covered;
  for (const auto& [row, runs] : fill.lines.GetLinePixelSet(kRowLines)) {
    if (row > box.y && row < box.Rows().end) covered.AddAll(runs);
  }
  const CJXQDFLR_IntRange sides = box.Columns();
  const CJXQDFLR_IntRange middle{sides.begin + box.width / 3,
                                 sides.begin + static_cast<int>(base::DivideRoundingUp(2 * box.width, 3))};
  // At least a third of the width. The products are taken in 64 bits so that they cannot overflow.
  const auto is_long = [&](CJXQDFLR_IntRange run) { return 3 * int64_t{run.Length()} >= box.width; };
  const auto is_near = [&](int distance) { return 10 * int64_t{distance} < box.width; };
  // In a box from 0 to 300, a run from 140 to 290 gives 140: it begins between 100 and 200, is 150
  // long, and ends 10 before the edge, where less than 30 is allowed.
  if (covered.Count() == 1) {
    const CJXQDFLR_IntRange run = covered.At(0);
    const bool splits = is_long(run) && IsLineInside(middle, run.begin) && is_near(sides.end - run.end);
    return splits ? std::optional(run.begin) : std::nullopt;
  }
  // With two runs, the break between them must lie in the middle third and both must reach nearly
  // to their edge of the box. The right part then begins with the second run.
  if (covered.Count() != 2) return std::nullopt;
  const CJXQDFLR_IntRange left = covered.At(0), right = covered.At(1);
  const bool splits = is_long(left) && is_long(right) && middle.Contains(covered.GapAt(0)) &&
                      is_near(left.begin - sides.begin) && is_near(sides.end - right.end);
  return splits ? std::optional(right.begin) : std::nullopt;
}

// The only row that a rule divides right of `start`. Nothing when a rule sticks out of that part.
std::optional<int> FindOnlyRowInPart(const Fill& fill, const PixelRect& part) {
  constexpr float kNearlyAll = 0.9f;
  std::optional<int> found;
  for (const auto& [row, runs] : fill.lines.GetLinePixelSet(kRowLines)) {
    if (row <= part.y || row >= part.Rows().end) continue;
    bool is_divided = false;
    for (const CJXQDFLR_IntRange& run : runs) {
      if (!run.Intersects(part.Columns())) continue;
      if (!part.Columns().Contains(run)) return std::nullopt;
      // A run divides the part if it begins at its left edge or covers more than nine tenths of
      // its width.
      is_divided = is_divided || run.begin == part.x ||
                   static_cast<float>(run.Length()) > kNearlyAll * static_cast<float>(part.width);
    }
    if (!is_divided) continue;
    // Two dividing rows make the part a table with more rows than this way looks for.
    if (found) return std::nullopt;
    found = row;
  }
  return found;
}

std::optional<ColumnSplits> FindPartialRulingColumnSplits(Fill& fill, const TallBox& box) {
  constexpr size_t kSomeRules = 3;
  const CJXQDFLR_RangeList& content = box.area.Content(Axis::X);
  if (box.area.Lines(kRowLines).size() != 2 || content.Count() < 2 ||
      fill.lines.GetLinePixelSet(kRowLines).size() < kSomeRules) {
    return std::nullopt;
  }
  // Only finds a candidate. The content and the corners on its right side have to bear it out
  // below.
  const std::optional<int> start = FindStartOfShortRules(fill, box.area.box());
  if (!start) return std::nullopt;
  const Area right = box.area.After(kColumnLines, *start);
  const std::optional<CJXQDFLR_Rect> page = right.PageBox();
  const int gap = page ? RangeListIndexAt(content, page->left) : -1;
  // The left edge of the right part must fall into a gap of the content at least about one
  // character wide, and the left part must not be a single column.
  if (gap < 0 || content.GapAt(gap).Length() < box.size ||
      IsSingleColumnCell(box.area.Before(kColumnLines, *start))) {
    return std::nullopt;
  }
  const std::optional<int> row = FindOnlyRowInPart(fill, right.box());
  // On at least one side of the dividing row, the right part needs a pair of rules that meet in a
  // corner.
  if (!row || (!HasCornerRulePair(fill.lines, right.Before(kRowLines, *row).box(), /*full_length=*/false) &&
               !HasCornerRulePair(fill.lines, right.After(kRowLines, *row).box(), /*full_length=*/false))) {
    return std::nullopt;
  }
  return ColumnSplits{{page->left, content.GapAt(gap)}};
}

// ---- Cutting

// Adds the lines of one split, and returns their pixels.
std::vector<int> AddLinesOfSplit(Fill& fill, const TallBox& box, const ColumnSplit& split,
                                 CJXQDFLR_IntRange gap) {
  const CJXQDFLR_IntRange rows = box.area.Span(Axis::Y);
  std::vector<int> added = FindRuleBreakAroundRect(fill.lines, box.area.box(), box.Strip(split.gap));
  // Without rules that break off, a single line at the chosen place is added and also entered
  // among the text lines. If it cannot be added, the box is not cut here.
  if (added.empty()) {
    const std::optional<int> column = AddLineAt(fill, kColumnLines, split.place, rows, kTextColumn);
    if (!column) return {};
    fill.text_lines[kColumnLines][rows].insert(split.place);
    return {*column};
  }
  // Rules break off around the gap: its columns begin and end there.
  std::erase_if(added, [&](int column) { return column < gap.begin || column > gap.end; });
  for (const int column : added) {
    const std::map<int, float>& places = fill.lines.GetLineCoordinateMap(kColumnLines);
    const auto known = places.find(column);
    std::optional<float> place;
    // A coordinate that is already known comes first. At an edge of the gap its page coordinate is
    // used, and in between AddColumn() gets none.
    if (known != places.end()) {
      place = known->second;
    } else if (column == gap.begin || column == gap.end) {
      place = column == gap.begin ? split.gap.lo : split.gap.hi;
    }
    AddColumn(fill, column, place, rows, kTextColumn);
  }
  return added;
}

}  // namespace

// Tries the three ways of looking in turn until one gives an answer, adds column lines for its
// splits, and returns the parts from left to right. An empty answer also ends the search and
// leaves the box whole.
Boxes SplitTallCellColumns(Fill& fill, const PixelRect& pixels) {
  constexpr int kTall = 30;  // pixels
  const Area area = fill.At(pixels);
  const std::optional<CJXQDFLR_Rect> page = area.PageBox();
  // Two column lines are the borders, so a box that is already divided into columns comes back as
  // it is.
  if (pixels.height < kTall || area.Lines(kColumnLines).size() != 2 || !page) return {pixels};
  const TallBox box{area, *page, fill.lines.section_pixel()};
  std::optional<ColumnSplits> splits = FindHeaderStripColumnSplits(fill, box);
  // Only splits found by wide gaps alone need the rules of the box to confirm them. The other two
  // ways have their own evidence.
  const bool must_be_confirmed = !splits && (splits = FindContentGapColumnSplits(fill, box));
  if (!splits) splits = FindPartialRulingColumnSplits(fill, box);
  if (!splits) return {pixels};

  std::vector<int> cuts;
  float left = page->left;
  for (size_t i = 0; i < splits->size(); ++i) {
    const ColumnSplit& split = (*splits)[i];
    // The part on the right reaches to the next split, even if that one is refused later.
    const float right = i + 1 < splits->size() ? (*splits)[i + 1].place : page->right;
    const std::optional<PixelRect> strip = fill.region().PixelBox(box.Strip(split.gap));
    if (!AreOfLikeWidth(split.place - left, right - split.place) || !strip ||
        (must_be_confirmed && !DoRulesLeaveGap(fill, pixels, strip->Columns()))) {
      // `left` stays where it is, so the next split is measured from the last one that was not
      // refused.
      continue;
    }
    const std::vector<int> added = AddLinesOfSplit(fill, box, split, strip->Columns());
    cuts.insert(cuts.end(), added.begin(), added.end());
    left = split.place;
  }
  // A split may add several lines in any order, but the parts are cut from left to right. The
  // right edge of the box closes the last one.
  std::ranges::sort(cuts);
  cuts.push_back(pixels.Columns().end);
  Boxes parts;
  int begin = pixels.x;
  for (const int cut : cuts) {
    // A box at 100 that is 200 wide, cut at 180, gives parts 80 and 120 wide. A cut that comes
    // twice or lies on the left edge makes no empty part, and without cuts the whole box is
    // returned.
    if (cut > begin) parts.push_back({begin, pixels.y, cut - begin, pixels.height});
    begin = std::max(begin, cut);
  }
  return parts;
}

}  // namespace layout
