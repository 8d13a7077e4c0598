/*
 * Answers questions about a region that has already been drawn, by reading its picture, rulings
 * and element marks without changing them. The measures of extent and of ticks work on runs of
 * pixels along a line. The mappings between pixels and page units combine marks, element boxes and
 * the region's grid. The tests for underlines join both views: neighbouring paths tell whether a
 * rule stands alone, and the pixels above it tell whether text is there. Results depend on
 * rulings, marks and picture using the same pixel coordinates.
 */
#include "layout/generators/tables/region_queries.h"

#include "layout/basics/typical_size.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

constexpr float kNearlyWhole = 0.95f;

// ---- Where the rulings of one direction begin and end

// The first ruling along a line. Two pixels will do where the first crossing line stands at `edge`, and dots
// one pixel apart count as well.
std::optional<int> FindLineBegin(const CJXQDFLR_IntRangeSet& runs, int edge) {
  constexpr float kLeastCovered = 0.5f;
  CJXQDFLR_IntRangeSet passed;
  std::optional<int> begin;
  for (const CJXQDFLR_IntRange run : runs.Stored()) {
    // The run must begin one pixel before the crossing line: a run from 0 to 2 passes with `edge`
    // 1. An edge of -1 matches no run, as none begins at -2.
    const bool is_crossed = run.Length() >= 2 && run.begin + 1 == edge;
    if (is_crossed || run.Length() >= kShortestRuling) {
      begin = run.begin;
      // Just the start of the ruling is added, so that a long ruling cannot outweigh wide gaps
      // before it in the coverage.
      passed.Insert({run.begin, run.begin + (is_crossed ? 2 : kShortestRuling)});
      break;
    }
    passed.Insert(run);
  }
  const bool is_dotted = passed.IntCoverageRatio() > kLeastCovered &&
                         passed.ExtremeIntGap(Extreme::kLargest) <= 1 &&
                         passed.IntExtent().Length() > kShortestRuling;
  return is_dotted ? passed.IntExtent().begin : begin;
}

// Seen from the other end of a line of that length.
CJXQDFLR_IntRangeSet Mirrored(const CJXQDFLR_IntRangeSet& runs, int length) {
  CJXQDFLR_IntRangeSet mirrored;
  for (int i = runs.Count() - 1; i >= 0; --i) {
    mirrored.Append({length - runs.Stored()[i].end, length - runs.Stored()[i].begin});
  }
  return mirrored;
}

// Of `lines`, which run along `axis`; `crossing` are those across it.
CJXQDFLR_IntRange MeasureExtent(const KeyBitmap& picture, Axis axis, std::span<const int> lines,
                                std::span<const int> crossing) {
  const CJXQDFLR_IntRange crossed =
      crossing.empty() ? CJXQDFLR_IntRange{} : CJXQDFLR_IntRange{crossing.front(), crossing.back() + 1};
  const int length = LineLength(picture, axis);
  const int first_edge = crossing.empty() ? -1 : crossing.front();
  // The last crossing line in mirrored pixels: position 97 in a line of 100 becomes 2.
  const int last_edge = crossing.empty() ? -1 : length - 1 - crossing.back();
  CJXQDFLR_IntRange extent;
  for (const int line : lines) {
    const CJXQDFLR_IntRangeSet runs = picture.Runs<IsRulePixel>(axis, line);
    const std::optional<int> begin = FindLineBegin(runs, first_edge);
    const std::optional<int> end = FindLineBegin(Mirrored(runs, length), last_edge);
    // `end` was found in the mirrored line, so subtracting it from the length gives the end behind
    // the last pixel. A line lacking either one adds nothing.
    if (begin && end) extent.Union({*begin, length - *end});
    if (extent == CJXQDFLR_IntRange{0, length}) break;
  }
  // The crossing lines widen an extent that was found, or stand in for it when there are no lines
  // at all. If lines exist but none has a beginning, the extent stays null and MeasureGridExtent
  // returns an empty box.
  if (!extent.IsNull() || lines.empty()) extent.Union(crossed);
  return extent;
}

// ---- Scales with ticks

// A ruler: the outer line is whole, and the line beside it, or a stronger mark on it, comes in dots at even
// distances.
struct TickedEdge {
  bool is_ticked = false;
  bool ticks_go_on = false;  // most are where lines of the grid stand
};

// `candidates` holds the outermost line first and its inner neighbour second. Whichever is a known
// ruling must consist of rule pixels over its full length, with the outermost preferred.
TickedEdge InspectEdge(const KeyBitmap& picture, Axis axis, std::array<int, 2> candidates,
                       std::span<const int> lines) {
  constexpr int kStrongMark = 191, kPlainMark = 127, kFewestTicks = 5;
  const bool is_outermost = VectorContainsInt(lines, candidates[0]);
  if (!is_outermost && !VectorContainsInt(lines, candidates[1])) return {};
  const int line = is_outermost ? candidates[0] : candidates[1];
  const int length = LineLength(picture, axis);
  if (CountOnLine<IsRulePixel>(picture, axis, line) != length) return {};

  CJXQDFLR_IntRangeSet ticks;
  // Ticks are read from the outermost line in both cases. If that line is itself the ruling, a
  // tick has to stand out from it, hence the higher threshold.
  const int least_mark = is_outermost ? kStrongMark : kPlainMark;
  for (int i = 0; i < length; ++i) {
    const Argb pixel = axis == Axis::X ? picture.At(i, candidates[0]) : picture.At(candidates[0], i);
    if (static_cast<int>(pixel & 0xFF) >= least_mark) ticks.Insert(CJXQDFLR_IntRange::At(i));
  }
  // Rounding to pixels may shift a tick by one. Ticks at 0, 10, 21, 31 and 42 have gaps of 9, 10,
  // 9 and 10 pixels and pass; a tick two pixels long does not.
  if (ticks.Count() < kFewestTicks || ticks.ExtremeIntLength(Extreme::kLargest) > 1 ||
      ticks.ExtremeIntGap(Extreme::kLargest) - ticks.ExtremeIntGap(Extreme::kSmallest) > 1) {
    return {};
  }
  const auto at_lines = std::ranges::count_if(
      ticks.Stored(), [&](CJXQDFLR_IntRange tick) { return VectorContainsInt(lines, tick.begin); });
  return {true, 2 * at_lines > ticks.Count()};
}

// ---- Rules that belong to text

bool IsAlone(const TableRegion& region, const PathNeighbours& paths, const CJXQDFLR_ContentElement& element,
             float distance) {
  constexpr Editions kCountsMarksToo = kLiteOnly;
  return kCountsMarksToo[region.edition()]
             ? paths.IsPathClearOfRulesAndLineMarks(element, region.marks, distance)
             : paths.IsIsolatedRuleElement(element, distance);
}

// Text marks right above the line settle it. Otherwise text just beside its ends is accepted,
// under stricter conditions on distance and pixel size.
bool IsUnderline(const TableRegion& region, const PathNeighbours& paths,
                 const CJXQDFLR_ContentElement& element, const PixelRect& line) {
  constexpr float kTouching = 0.1f, kAtBottom = 0.5f, kLeastPixel = 2;
  constexpr PerEdition<float> kMostAway{.full = 1.5f, .lite = std::numeric_limits<float>::infinity()};
  constexpr PerEdition<int> kProbe{.full = 3, .lite = 2}, kMargin{.full = 1, .lite = 0};  // pixels
  constexpr PerEdition<int> kLeastLeft{.full = 2, .lite = 1};                             // pixels

  const Edition edition = region.edition();
  const KeyBitmap picture = region.picture();
  // A rule within half a unit of the region's lower edge is not taken for an underline, whatever
  // stands above it.
  if (!IsAlone(region, paths, element, kTouching) ||
      !(BoxOf(element).bottom > region.grid().rect.bottom + kAtBottom))
    return false;
  if (HasTextMarksAboveLine(picture, line)) return true;

  // The text may begin before the line, or end behind it.
  const float pixel = region.pixel_size();
  const int left = line.x, right = line.x + line.width, last = picture.width() - kMargin[edition];
  // With a pixel of 4, the full edition asks for a clear distance of 1.5 and the lite one for 2.
  // The limits on `line.y`, `left` and `right` keep both probes below inside the picture and at
  // least one pixel wide.
  if (pixel < kLeastPixel || !IsAlone(region, paths, element, std::min(pixel / 2, kMostAway[edition])) ||
      line.y < 2 || left < kLeastLeft[edition] || right >= last) {
    return false;
  }
  const int begin = std::max(left - kProbe[edition], kMargin[edition]);
  const int end = std::min(right + kProbe[edition], last);
  // The two rows above the line are probed on both sides and judged as one pixel, so text at one
  // end is enough.
  const Argb beside = ProbeBrightChannelsInRect(picture, {begin, line.y - 2, left - begin, 2}) |
                      ProbeBrightChannelsInRect(picture, {right, line.y - 2, end - right, 2});
  return !IsRulePixel(beside) && IsTextPixel(beside);
}

// Stricter than IsUnderline: the stroke must be exactly this opaque blue, and text beside the ends
// does not count.
bool IsLinkUnderline(const TableRegion& region, const PathNeighbours& paths,
                     const CJXQDFLR_ContentElement& element, const PixelRect& line) {
  constexpr float kTouching = 0.1f;  // points
  constexpr Argb kBlue = 0xFF0000FF;
  return GetPathLineColor(element) == kBlue && HasTextMarksAboveLine(region.picture(), line) &&
         IsAlone(region, paths, element, kTouching) &&
         paths.RuleLengthsCoverSection(element, region.content_rect.Width(), region.content_rect.Height());
}

}  // namespace

std::vector<int> CollectFullSpanLines(const TableRegion& region, Axis axis) {
  const KeyBitmap picture = region.picture();
  std::vector<int> lines;
  for (const int position : region.rulings.positions[axis]) {
    CJXQDFLR_IntRangeSet runs;
    // Positions listed in `lengths` are measured in the picture, others by the segments of their
    // record. A position with neither has no runs and is dropped.
    if (region.rulings.lengths[axis].contains(position)) {
      runs = picture.Runs<IsRulePixel>(axis, position);
    } else if (const RulingRecord* record = FindRecord(region.rulings.records[axis], position)) {
      runs = record->segments;
    }
    // In a picture 200 pixels wide, a row needs one single run of more than 190 pixels. The count
    // is tested first, so that Front() is not asked of an empty set.
    if (runs.Count() == 1 && static_cast<float>(runs.Front().Length()) >
                                 kNearlyWhole * static_cast<float>(LineLength(picture, axis))) {
      lines.push_back(position);
    }
  }
  return lines;
}

PixelRect MeasureGridExtent(const KeyBitmap& picture, const BitmapLineSet& positions) {
  const CJXQDFLR_IntRange columns = MeasureExtent(picture, Axis::X, positions.x, positions.y);
  const CJXQDFLR_IntRange rows = MeasureExtent(picture, Axis::Y, positions.y, positions.x);
  return columns.IsNull() || rows.IsNull() ? PixelRect{} : PixelRect::FromRanges(Axis::X, columns, rows);
}

PerAxis<std::map<int, float>> MapRulingPixelsToPage(const TableRegion& region) {
  PerAxis<std::map<int, float>> places;
  std::map<int, std::vector<float>> ends;  // of rows, by column of pixels
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    if (!entry.element->IsPath()) continue;
    for (const ElementMark& mark : entry.marks) {
      const auto& [rect, box] = mark.place;
      // Boxes higher than one pixel are passed over, since their row would not be definite.
      if (!mark.IsRule() || box.height != 1 || !region.rulings.HasLine(Axis::X, box.y)) continue;
      // The first element found on a row decides its place, as emplace leaves an existing entry
      // alone.
      places.x.emplace(box.y, rect.Vertical().Center());
      // A row line at column 10 with a width of 50 gives a sample for column 10 and one for column
      // 60.
      ends[box.x].push_back(rect.left);
      ends[box.x + box.width].push_back(rect.right);
    }
  }
  for (auto& [column, samples] : ends) {
    // Columns whose samples yield no estimate get no entry, so callers must expect gaps.
    if (const std::optional<float> place = EstimateUniformSpacing(std::move(samples)))
      places.y[column] = *place;
  }
  return places;
}

std::vector<int> CountTextLines(const TableRegion& region, std::span<const int> rows) {
  constexpr float kSameLine = 5;  // points; raised notes stand in no line of their own
  std::vector<float> lines;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (element->IsText() && box.HasArea()) lines.push_back(box.Vertical().Center());
  }
  std::ranges::sort(lines);
  // Needs the sorted order, as it compares neighbours. Centers at 100 and 103 become one line,
  // while 110 stays another.
  const auto rest = std::ranges::unique(lines, [](float a, float b) { return b - a < kSameLine; });
  lines.erase(rest.begin(), rest.end());
  std::vector<int> counts;
  // Gives one count fewer than there are rows, and none at all for fewer than two rows.
  for (size_t i = 1; i < rows.size(); ++i) {
    const CJXQDFLR_FloatRange row =
        region.PageBox({0, rows[i - 1], region.width(), rows[i] - rows[i - 1]}).Vertical();
    counts.push_back(
        static_cast<int>(std::ranges::count_if(lines, [&](float line) { return row.ContainsValue(line); })));
  }
  return counts;
}

bool HasTickMarkedOuterLines(const TableRegion& region) {
  if (region.seen.text || !region.seen.area || !region.HasPicture()) return false;
  const KeyBitmap picture = region.picture();
  const int last_row = picture.height() - 1;
  const TickedEdge bottom = InspectEdge(picture, Axis::X, {last_row, last_row - 1}, region.rulings.rows());
  if (!bottom.is_ticked) return false;
  const TickedEdge left = InspectEdge(picture, Axis::Y, {0, 1}, region.rulings.columns());
  return left.is_ticked && !(bottom.ticks_go_on && left.ticks_go_on);
}

bool IsTextDecorationLine(const TableRegion& region, const PathNeighbours& paths,
                          const CJXQDFLR_ContentElement& element, const PixelRect& line,
                          TextDecoration decoration) {
  if (!element.IsPath() || !region.HasPicture()) return false;
  return decoration == TextDecoration::kUnderline ? IsUnderline(region, paths, element, line)
                                                  : IsLinkUnderline(region, paths, element, line);
}

}  // namespace layout
