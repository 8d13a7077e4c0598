/*
 * Decides early whether a region with few or one-sided rules may go on as a table. The tests read
 * rulings, run lengths, marks and picture, so these have to be in place before. Just
 * CheckRulingLayout writes to the region, and what it writes is may_leave_tree. Mind the direction
 * of the answers: HasThinRulings and CheckThinStrip return true where their question doesn't
 * arise, while HasRuleInMargin and IsColumnOfWiderGrid return false. Positions and runs are in
 * pixels; thickness comes from the marks' rectangles on the page.
 */
#include "layout/generators/tables/half_ruled/entry_gates.h"

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/grid/grid_vetoes.h"

namespace layout {
namespace {

constexpr float kNearlyWhole = 0.95f;

// Compares the rule channel alone, so what other channels hold doesn't matter.
constexpr bool IsRuledTwice(Argb pixel) { return (pixel & kRuleChannel) > (kKeyRule & kRuleChannel); }

bool IsNearlyWhole(int length, int whole) {
  return static_cast<float>(length) > kNearlyWhole * static_cast<float>(whole);
}

bool HasAdjacentLines(const TableRegion& region) {
  const auto adjacent = AdjacentIndexRatios(region.rulings.positions);
  return adjacent && (adjacent->x > 0 || adjacent->y > 0);
}

// Two full rules lie on opposite edges.
bool HasFullEdges(const TableRegion& region, Axis axis) {
  // The map is sorted by position, so its first and last entries are the outermost lines. Both
  // must lie on the picture's edges and run its whole length.
  const RunMap& lines = region.rulings.lengths[axis];
  const int length = LineLength(region.picture(), axis);
  return !lines.empty() && lines.begin()->first == 0 && lines.begin()->second == length &&
         lines.rbegin()->first == LastLine(region.picture(), axis) && lines.rbegin()->second == length;
}

// An axis without lines passes, as there is no line to fall short.
bool AreAllLinesFull(const TableRegion& region) {
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    return std::ranges::all_of(region.rulings.lengths[axis], [&](const auto& line) {
      return line.second == LineLength(region.picture(), axis);
    });
  });
}

bool HasFullLengthHairlines(const TableRegion& region) {
  constexpr int kLeastWidth = 10, kLeastHeight = 5;  // pixels
  const int width = region.width(), height = region.height();
  if (width < kLeastWidth || height < kLeastHeight || HasAdjacentLines(region)) return false;
  const auto has_both_edges = [&](Axis axis) {
    return region.rulings.HasLine(axis, 0) && region.rulings.HasLine(axis, LastLine(region.picture(), axis));
  };
  if (!has_both_edges(Axis::X) && !has_both_edges(Axis::Y)) return false;

  PerAxis<std::map<int, CJXQDFLR_IntRangeSet>> drawn;
  float sum = 0, thickest = 0;
  int count = 0;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      if (!mark.IsRule()) continue;
      const float thickness = mark.place.rect.ShortSide();
      sum += thickness;
      thickest = std::max(thickest, thickness);
      ++count;
      const PixelRect& box = mark.place.box;
      // A mark of a single pixel satisfies both conditions and goes into both maps.
      if (box.height == 1) drawn.x[box.y].Insert(box.Columns());
      if (box.width == 1) drawn.y[box.x].Insert(box.Rows());
    }
  }
  // The thickest mark and the average are limited separately, so one heavy rule is enough to
  // refuse. Multiplying by count replaces the division. The name before :: is looked up among
  // namespaces and types, so the local variable doesn't hide it.
  if (count == 0 || thickest > thickest::kLongRule || sum > thickest::kPlainRule * static_cast<float>(count))
    return false;
  // Two lines of the same axis are needed, each with one piece of more than 95% of the length. Of
  // 200 pixels a piece of 191 counts, one of 189 doesn't, and separate pieces aren't added up.
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    return std::ranges::count_if(drawn[axis], [&](const auto& line) {
             return IsNearlyWhole(line.second.ExtremeIntLength(Extreme::kLargest),
                                  LineLength(region.picture(), axis));
           }) > 1;
  });
}

}  // namespace

bool CheckRulingLayout(TableRegion& region) {
  // Text settles the matter before any line is looked at, and may_leave_tree keeps its value.
  if (region.seen.text) return true;
  const bool has_layout =
      region.seen.area && region.seen.rule
          ? !HasAdjacentLines(region) &&
                (AreAllLinesFull(region) || HasFullEdges(region, Axis::X) || HasFullEdges(region, Axis::Y))
          : HasFullLengthHairlines(region);
  if (!has_layout) return false;
  constexpr Editions kLooksAtNeighbours = kFullOnly;
  // The neighbours are looked at just in editions that kLooksAtNeighbours admits; in others the
  // flag becomes false and the layout is accepted. A caller that gets false can tell by the flag
  // whether a later graphic was the reason or the lines were, provided the flag was clear before.
  region.may_leave_tree = kLooksAtNeighbours[region.edition()] && HasLaterGraphicOverRegion(region);
  return !region.may_leave_tree;
}

bool HasThinRulings(const TableRegion& region) {
  constexpr size_t kMany = 11;
  constexpr float kMostThick = 0.3f;
  const BitmapLineSet& positions = region.rulings.positions;
  if (!positions.x.empty() && !positions.y.empty()) return true;
  const Axis axis = positions.x.empty() ? Axis::Y : Axis::X;
  const std::vector<int>& lines = positions[axis];
  if (lines.size() >= kMany) return true;

  // strips[i] collects the elements drawn on lines[i]. Marks wider than one pixel, off the lines
  // or partly outside the picture are left out.
  std::vector<ElementList> strips(lines.size());
  float thinnest = thickest::kLongRule;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      const CJXQDFLR_IntRange across = Across(mark.place.box, axis);
      const auto line = std::ranges::find(lines, across.begin);
      if (!mark.IsRule() || across.Length() > 1 || line == lines.end() ||
          !region.picture().Bounds().Contains(mark.place.box)) {
        continue;
      }
      strips[line - lines.begin()].push_back(entry.element);
      thinnest = std::min(thinnest, Across(mark.place.rect, axis).Length());
    }
  }
  // A single mark below kShortRule is enough; the strips don't matter then.
  if (thinnest < thickest::kShortRule) return true;
  // A line counts as thick when at least two elements lie on it, their common box is thicker than
  // kShortRule and GetElementsColor finds no colour for them.
  const auto thick = std::ranges::count_if(strips, [&](const ElementList& strip) {
    return strip.size() >= 2 && BoxOf(strip).ShortSide() > thickest::kShortRule &&
           !GetElementsColor(strip, /*test_edges=*/true);
  });
  return kMostThick * static_cast<float>(lines.size()) > static_cast<float>(thick);
}

bool CheckThinStrip(const TableRegion& region) {
  constexpr int kThin = 5, kMuchLonger = 10, kMaxMissing = 2;
  constexpr size_t kFewestLines = 3;
  constexpr PerAxis<float> kNarrowGap{1.2f, 1.0f};
  const int width = region.width(), height = region.height();
  // Concerns regions with a side of at most five pixels. Others pass, and so do squares, which
  // have no long direction.
  if ((width > kThin && height > kThin) || width == height) return true;
  const Axis along = width > height ? Axis::X : Axis::Y, across = Other(along);
  const int length = LineLength(region.picture(), along), thickness = LineLength(region.picture(), across);
  const std::vector<int>& lines = region.rulings.positions[across];
  if (length < kMuchLonger * thickness || lines.size() < kFewestLines) return true;
  // The runs of the two long edges. The shorter one is judged, so both edges have to be drawn for
  // the strip to pass here.
  const int shorter_edge =
      std::min(RunOf(region.rulings.lengths[along], 0), RunOf(region.rulings.lengths[along], thickness - 1));
  // Both limits are needed. Of 60 pixels a run of 58 passes. Of 30 a run of 28 lacks just two
  // pixels but is below 95%; of 200 a run of 195 is above 95% but lacks five.
  if (IsNearlyWhole(shorter_edge, length) && length - shorter_edge <= kMaxMissing) return true;

  CJXQDFLR_RangeList texts;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    if (element->IsText() || HasPathOrImageParts(*element)) texts.InsertRange(Along(BoxOf(*element), along));
  }
  texts.MergeCloserThan(kNarrowGap[along] * region.section_pixel_size());
  const CJXQDFLR_FloatRange strip = Across(BoxOf(region.section()), along);
  // Each gap between contents must hold a line across the strip. Without gaps there is nothing to
  // separate, and the strip passes.
  for (int i = 0; i < texts.GapCount(); ++i) {
    const auto gap = region.PixelBox(CJXQDFLR_Rect::FromRanges(along, texts.GapAt(i), strip));
    if (!gap) return false;
    // The first line found in the gap decides: if it doesn't run through the whole thickness, a
    // later one in the same gap doesn't help.
    const auto line = std::ranges::find_if(lines, [&](int l) { return Along(*gap, along).ContainsValue(l); });
    if (line == lines.end() || RunOf(region.rulings.lengths[across], *line) < thickness) return false;
  }
  return true;
}

bool HasRuleInMargin(const TableRegion& region) {
  const KeyBitmap picture = region.picture();
  const std::vector<int>&rows = region.rulings.rows(), &columns = region.rulings.columns();
  if (columns.size() != 1 || rows.empty() || picture.width() < 2) return false;
  const int column = columns[0], last = LastLine(picture, Axis::Y);
  if ((column != 0 && column != last) ||
      !IsNearlyWhole(CountOnLine<IsRulePixel>(picture, Axis::Y, column), picture.height())) {
    return false;
  }
  // The pixel column next to the rule on its inner side; for a width of 40 and the rule at 39 that
  // is 38. The width of at least two makes sure it exists. A row that is ruled there is joined to
  // the rule, which is then no margin line.
  const int beside = column == 0 ? 1 : last - 1;
  return std::ranges::none_of(rows, [&](int row) { return picture.Any<IsRulePixel>({beside, row, 1, 1}); });
}

bool IsColumnOfWiderGrid(const TableRegion& region) {
  constexpr float kMostOfPage = 0.8f, kMostOfContent = 0.75f, kInside = 0.2f;
  constexpr int kLonger = 4;  // pixels
  const RunMaps& lengths = region.rulings.lengths;
  const int last = region.width() - 1;
  if (region.rulings.columns().size() < 2 || !region.rulings.HasLine(Axis::Y, 0) ||
      !region.rulings.HasLine(Axis::Y, last)) {
    return false;
  }
  const CJXQDFLR_Rect content = StructureElementBBox(region.section()), page = region.context().GetPageRect(),
                      own = BoxOf(region.section());
  if (content.IsEmpty() || content.Width() < kMostOfPage * page.Width() ||
      content.Height() < kMostOfPage * page.Height() || own.Height() < kMostOfContent * content.Height()) {
    return false;
  }
  // A row ruled across nearly the whole width speaks for a table of its own, so it ends the search
  // before any of the three signs below.
  if (std::ranges::any_of(lengths.x,
                          [&](const auto& row) { return IsNearlyWhole(row.second, region.width()); }))
    return false;

  const int left = RunOf(lengths.y, 0), right = RunOf(lengths.y, last);
  // First sign: the section fills the page's height, its edges are equally long within a pixel,
  // and a line is clearly longer than both. With edges of 200 and 201 a column of 206 is enough,
  // one of 205 isn't.
  if (own.Height() > kNearlyWhole * page.Height() && left > 0 && right > 0 && std::abs(left - right) <= 1 &&
      std::ranges::any_of(
          lengths.y, [&](const auto& column) { return column.second > std::max(left, right) + kLonger; })) {
    return true;
  }

  const float before = own.left - content.left, behind = content.right - own.right;
  const CellSpan* const span = region.section().FindAttr(attr::kRowColSpan);
  // Second sign: the section's span begins behind the first column, and more than a fifth of the
  // page's width is free on either side.
  if (span && span->columns.HasLength() && span->columns.begin > 0 &&
      std::min(before, behind) > kInside * page.Width()) {
    return true;
  }

  // Its columns go on evenly beside it.
  const auto full = std::ranges::count_if(
      lengths.y, [&](const auto& column) { return IsNearlyWhole(column.second, region.height()); });
  if (full < 2) return false;
  // Third sign: n full lines make n - 1 columns, so two at least are needed to divide by. A width
  // of 100 with three lines gives 50; then 50 must be free on the right and a multiple of 50 on
  // the left, each within a pixel.
  const float spacing = own.Width() / static_cast<float>(full - 1), tolerance = region.section_pixel_size();
  const float steps = before / spacing;
  // The left distance may miss a multiple from either side, so both neighbours are tried: 99.6 is
  // 1.992 steps and fits the upper one, 100. Zero steps count too.
  return std::fabs(spacing - behind) <= tolerance &&
         (std::fabs(before - std::ceil(steps) * spacing) <= tolerance ||
          std::fabs(before - std::floor(steps) * spacing) <= tolerance);
}

std::optional<OpenSides> DetectTopRuledHeader(const TableRegion& region) {
  constexpr size_t kFewestRows = 3;
  constexpr int kShorter = 3;  // pixels
  const std::vector<int>& rows = region.rulings.rows();
  const RunMap& lengths = region.rulings.lengths.x;
  const KeyBitmap picture = region.picture();
  if (rows.size() < kFewestRows || rows.front() != 0 || RunOf(lengths, 0) < picture.width())
    return std::nullopt;
  const std::span<const int> others = std::span(rows).subspan(1);
  // The other rows must be at least three pixels shorter than the top one: with 100 pixels, 97 is
  // accepted and 98 isn't.
  if (std::ranges::any_of(others,
                          [&](int row) { return RunOf(lengths, row) > RunOf(lengths, 0) - kShorter; })) {
    return std::nullopt;
  }

  CJXQDFLR_IntRangeSet twice = picture.Runs<IsRuledTwice>(Axis::X, 0);
  twice.MergeCloserThan(2);
  const int longest = twice.ExtremeIntLength(Extreme::kLargest);
  const int marked = CountOnLine<IsRulePixel>(picture, Axis::X, 0);
  // The part ruled twice must be at least half of the top line but leave three pixels or more
  // ruled once: of 100 marked pixels, 50 to 97.
  if (longest < marked / 2 || marked < longest + kShorter) return std::nullopt;

  int64_t begins = 0, ends = 0;
  for (const int row : others) {
    const PixelRect ruled = picture.BoxAround<IsRulePixel>(picture.Line(Axis::X, row));
    begins += ruled.x;
    ends += ruled.Columns().end - 1;
  }
  const auto count = static_cast<int64_t>(others.size());
  // Averages decide, rounded down by the integer division. In a width of 100 the left side is open
  // from an average start of 4, the right side up to an average last pixel of 96. Both can be
  // false, so a returned value alone doesn't mean that a side is open.
  return OpenSides{.left = begins / count > kShorter, .right = ends / count < picture.width() - kShorter};
}

}  // namespace layout
