/*
 * Finds the places where the lines of a text stop short of their neighbours, and keeps them with
 * the page's section. FindNotches goes to that section, whose parser builds the flow first and
 * then walks its texts once. The full edition compares runs of lines with those that reach the
 * outermost edge, the lite edition compares each two adjoining segments. Both get the corner from
 * CornerAt and the box from NotchBetween. Notches that belong together are merged at the end, and
 * later calls return the same list.
 */
#include "layout/columnsplit/flow/notches.h"

#include <algorithm>

#include "layout/basics/merge_until_stable.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/flow/flow_parser.h"
#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {
namespace {

using Lines = std::vector<FlowItem>;

// Ends can be compared only where one piece stands above the other, so pieces that lie side by
// side or merely touch do not count.
bool ShareStretch(const FlowItem& a, const FlowItem& b) {
  return RangesOverlap(a.cross_extent, b.cross_extent, Touching::DoesNotCount);
}

// How far line ends may differ that count as in line.
float EdgeTolerance(const ColumnContext& section) { return 1.2f * GetContextMinUnit(section); }

// The room between the narrower of two neighbours and the edge of the wider one.
Notch NotchBetween(const FlowItem& first, const FlowItem& second, uint8_t corner, uint8_t sides) {
  const auto edge = [&](const FlowItem& lines) {
    return corner & Notch::kEnd ? lines.cross_extent.hi : lines.cross_extent.lo;
  };
  // The braces pick the overload of minmax that returns values. The one for two arguments returns
  // references, which would dangle here because edge() yields temporaries.
  const auto [low, high] = std::minmax({edge(first), edge(second)});
  // The first item stands above the second, and y grows upwards. The rows are those of the
  // narrower item plus the gap to the wider one: with the first at 90 to 100 and the second at 60
  // to 85, a notch above covers 85 to 100 and one below 60 to 90.
  const CJXQDFLR_FloatRange rows = corner & Notch::kAbove
                                       ? CJXQDFLR_FloatRange{second.extent.hi, first.extent.hi}
                                       : CJXQDFLR_FloatRange{second.extent.lo, first.extent.lo};
  CJXQDFLR_IntRange indices = first.indices;
  indices.Union(second.indices);
  return {CJXQDFLR_Rect{low, high, rows.lo, rows.hi}, {indices}, sides};
}

// In which corner of the two a notch lies at their ends, or at their starts; 0 for none.
uint8_t CornerAt(Notch::Sides edge, const FlowItem& first, const FlowItem& second, float tolerance) {
  // Signed so that a positive value means at either edge that the second item reaches further out.
  // Ends at 200 and then 150 give -50, which is kEnd | kBelow = 9 if the tolerance is smaller than
  // 50.
  const float further = edge == Notch::kEnd ? second.cross_extent.hi - first.cross_extent.hi
                                            : first.cross_extent.lo - second.cross_extent.lo;
  if (further > tolerance) return edge | Notch::kAbove;   // the second one is wider
  if (-further > tolerance) return edge | Notch::kBelow;  // the first one is
  return 0;
}

// Takes the other notch into this one. If just one of them spans the other's width, the wider one
// decides the sides; if both do or neither does, only the sides they share remain, so 9 and 5
// become 1.
void Merge(Notch& notch, const Notch& other) {
  const CJXQDFLR_FloatRange own = notch.box.Horizontal(), more = other.box.Horizontal();
  // A tenth of the narrower width, within limits: widths of 15 and 40 give 1.5, which is raised to
  // 2.
  const float margin = std::clamp(0.1f * std::min(own.Length(), more.Length()), 2.0f, kDefaultFontSize);
  const bool holds_other = own.Inflated(margin, margin).Contains(more);
  const bool lies_in_other = more.Inflated(margin, margin).Contains(own);
  if (holds_other == lies_in_other) {
    notch.sides &= other.sides;
  } else if (lies_in_other) {
    notch.sides = other.sides;
  }
  notch.box.Union(other.box);
  notch.indices.AddAll(other.indices);
}

// ---- Full edition: lines that reach the edge of their text, and those between them that do not

class EdgeNotches {
 public:
  EdgeNotches(const ColumnContext& section, CJXQDFLR_RObjIdxFlowParser& flow, std::vector<Notch>& found)
      : flow_(flow), tolerance_(EdgeTolerance(section)), found_(found) {}

  // Ends and starts are handled in separate passes with their own runs, since lines that end in
  // line need not start in line.
  void Collect(const FlowText& text) {
    for (const Notch::Sides edge : {Notch::kEnd, Notch::kStart}) {
      BuildAlignedRowSections(text, GroupLinesByEdge(text.lines, edge), edge);
    }
  }

 private:
  static float EdgeOf(const FlowItem& lines, Notch::Sides edge) {
    return edge == Notch::kEnd ? lines.cross_extent.hi : lines.cross_extent.lo;
  }

  Lines GroupLinesByEdge(const Lines& lines, Notch::Sides edge) const {
    Lines runs;
    for (const FlowItem& line : lines) {
      // The line is compared with the whole run so far, not just with the line before it. A
      // difference of exactly the tolerance still joins, as CornerAt sees a corner only beyond it.
      const bool goes_on = !runs.empty() && ShareStretch(runs.back(), line) &&
                           std::fabs(EdgeOf(line, edge) - EdgeOf(runs.back(), edge)) <= tolerance_;
      if (goes_on) {
        runs.back().Add(line);
      } else {
        runs.push_back(line);
      }
    }
    return runs;
  }

  // The runs that reach as far as the outermost one.
  std::vector<int> SelectAlignedItems(const Lines& runs, Notch::Sides edge) const {
    std::vector<float> edges;
    for (const FlowItem& run : runs) edges.push_back(EdgeOf(run, edge));
    const auto outermost =
        edge == Notch::kEnd ? std::ranges::max_element(edges) : std::ranges::min_element(edges);
    const std::vector<int> clusters = ValueClusterAssign(edges, tolerance_);
    std::vector<int> aligned;
    for (int i = 0; i < std::ssize(runs); ++i) {
      // Compares clusters, not edges, so a run need not reach quite as far as the outermost one.
      // The indices come out in ascending order, which BuildAlignedRowSections relies on.
      if (clusters[i] == clusters[outermost - edges.begin()]) aligned.push_back(i);
    }
    return aligned;
  }

  // Several runs as one, as wide as the narrowest of them.
  static FlowItem Section(std::span<const FlowItem> runs, Notch::Sides edge) {
    // Needs at least one run, because front() is read; both callers make sure of that.
    FlowItem section;
    float innermost = EdgeOf(runs.front(), edge);
    for (const FlowItem& run : runs) {
      section.Add(run);
      innermost = edge == Notch::kEnd ? std::min(innermost, run.cross_extent.hi)
                                      : std::max(innermost, run.cross_extent.lo);
    }
    // The width is built anew: the side away from the notch takes in all runs, the notch side
    // stops at the innermost edge. Runs at 0 to 150 and 10 to 120 give 0 to 120 for kEnd.
    section.cross_extent = {};
    for (const FlowItem& run : runs) {
      section.cross_extent.AddValue(edge == Notch::kEnd ? run.cross_extent.lo : run.cross_extent.hi);
    }
    section.cross_extent.AddValue(innermost);
    return section;
  }

  // Pairs the runs between aligned ones with the aligned run below them, and whatever follows the
  // last aligned run with that run. With runs 0 to 3, of which 0 and 2 are aligned, run 1 is
  // paired with 2 as closed, and run 3 with 2 as open.
  void BuildAlignedRowSections(const FlowText& text, const Lines& runs, Notch::Sides edge) {
    if (runs.size() < 2) return;
    const std::span all(runs);
    // Starts before the first run, so that runs above the first aligned one form a section too.
    int anchor = -1;
    for (const int next : SelectAlignedItems(runs, edge)) {
      if (next > anchor + 1) {
        FlowItem section = Section(all.subspan(anchor + 1, next - anchor - 1), edge);
        if (anchor >= 0) {
          const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(runs[anchor].extent, runs[anchor + 1].extent);
          // Lets the notch reach up to the aligned run above. With that run at 90 to 100, the
          // section at 60 to 85 and the next run at 40 to 55, the notch covers 55 to 90 instead of
          // 55 to 85.
          if (gap.IsValid()) section.extent.Union(gap);
        }
        AddNotch(text, section, runs[next], edge, /*is_closed=*/true);
      }
      anchor = next;
    }
    if (anchor >= 0 && anchor + 1 < std::ssize(runs)) {
      AddNotch(text, runs[anchor], Section(all.subspan(anchor + 1), edge), edge, /*is_closed=*/false);
    }
  }

  void AddNotch(const FlowText& text, const FlowItem& first, const FlowItem& second, Notch::Sides edge,
                bool is_closed) {
    // Something else written beside the gap means that the text does not simply flow on there, so
    // the pair gives no notch.
    if (!ShareStretch(first, second) ||
        !flow_.IsSpanInItemFlow(text, FloatRangeGapBetween(first.extent, second.extent))) {
      return;
    }
    const uint8_t corner = CornerAt(edge, first, second, tolerance_);
    if (!corner) return;
    // A closed notch names its edge alone, even where its section opens the text; an open one also
    // says that it lies above or below.
    const Notch notch = NotchBetween(first, second, corner, is_closed ? uint8_t{edge} : corner);
    if (notch.IsValid()) found_.push_back(notch);
  }

  CJXQDFLR_RObjIdxFlowParser& flow_;
  const float tolerance_;
  std::vector<Notch>& found_;
};

// ---- Lite edition: every change of width

// Whether no other line stands between the two.
bool IsSegmentGapClear(const ColumnContext& section, const FlowItem& first, const FlowItem& second) {
  if (!first.extent.HasLength() || !second.extent.HasLength()) return false;
  const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(first.extent, second.extent);
  const CJXQDFLR_FloatRange common = first.cross_extent.Intersection(second.cross_extent);
  // A line is in the way only if it lies wholly inside the gap and has items in the stretch that
  // both share.
  return std::ranges::none_of(CollectLinesOverlappingSpan(section, gap), [&](const ColumnTextLine& line) {
    return gap.Contains(line.extent) &&
           RangeListAnyOverlaps(line.item_ranges, common, Touching::DoesNotCount);
  });
}

void CollectWidthChanges(const ColumnContext& section, const FlowText& text, std::vector<Notch>& found) {
  const float tolerance = EdgeTolerance(section);
  Lines segments;
  for (const FlowItem& line : text.lines) {
    // Here both edges must stay in line, unlike in the full edition, which looks at one at a time.
    // The distance is one float above the tolerance, so that a difference of exactly the tolerance
    // still counts as in line.
    const bool goes_on = !segments.empty() && ShareStretch(segments.back(), line) &&
                         RangesWithinDistance(segments.back().cross_extent, line.cross_extent,
                                              std::nextafter(tolerance, 2 * tolerance), Align::StartsAndEnds);
    if (goes_on) {
      segments.back().Add(line);
    } else {
      segments.push_back(line);
    }
  }
  for (size_t i = 1; i < segments.size(); ++i) {
    const FlowItem &first = segments[i - 1], &second = segments[i];
    if (!ShareStretch(first, second) || !IsSegmentGapClear(section, first, second)) continue;
    // A pair can give two notches, as when a centred short line follows a wide one.
    for (const Notch::Sides edge : {Notch::kStart, Notch::kEnd}) {
      const uint8_t corner = CornerAt(edge, first, second, tolerance);
      if (!corner) continue;
      const Notch notch = NotchBetween(first, second, corner, corner);
      if (notch.IsValid()) found.push_back(notch);
    }
  }
}

}  // namespace

// What the page's section keeps.
class CJXQDFLR_LFloat_LShapeParser {
 public:
  explicit CJXQDFLR_LFloat_LShapeParser(const ColumnContext& section) : section_(section) {}

  std::span<const Notch> EnsureAlignedSections() {
    // The flag is set before the work starts, so a call made meanwhile gets the list as it is,
    // still empty, instead of starting over.
    if (std::exchange(is_parsed_, true)) return notches_;
    auto& flow = section_.Keep<CJXQDFLR_RObjIdxFlowParser>();
    flow.EnsureFlowBuilt();
    const bool is_lite = section_.edition() == Edition::Lite;
    std::vector<Notch> found;
    EdgeNotches edges(section_, flow, found);
    for (const FlowText& text : flow.texts()) {
      is_lite ? CollectWidthChanges(section_, text, found) : edges.Collect(text);
    }
    const auto belong_together = [&](const Notch& a, const Notch& b) {
      // In the full edition boxes that meet are not enough: the page objects around them must
      // overlap too.
      return a.box.Meets(b.box) && (is_lite || a.indices.Extent().Intersects(b.indices.Extent()));
    };
    // A merged box is larger and may meet further ones, hence the repetition.
    MergeUntilStable(found, belong_together, Merge);
    notches_ = std::move(found);
    return notches_;
  }

 private:
  const ColumnContext& section_;
  bool is_parsed_ = false;
  std::vector<Notch> notches_;
};

// The span points into the list that the section's parser owns, so it must not outlive that
// section's context. It is empty for a region that hangs in no page.
std::span<const Notch> FindNotches(const ColumnContext& context) {
  const ColumnContext* section = GetPageSectionContext(context);
  if (!section) return {};
  return section->Keep<CJXQDFLR_LFloat_LShapeParser>().EnsureAlignedSections();
}

}  // namespace layout::ColumnSplit
