// Divides a strip by the titles above it: see header_strip.h.

#include "layout/generators/tables/fill/columns/header_strip.h"
#include "layout/generators/tables/fill/gaps/bridged_columns.h"
#include "layout/generators/tables/fill/gaps/gap_places.h"
#include "layout/generators/tables/fill/gaps/outer_gap.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/separator_placement.h"

namespace layout {
namespace {

// Something upright is drawn in the strip, other than the sides of shaded boxes.
bool HasInnerColumnStroke(const Fill& fill, const Area& strip) {
  return std::ranges::any_of(strip.Strokes(kColumnLines), [&](const Stroke& stroke) {
    // A run of a single pixel does not count as a stroke.
    return !IsBoxEdgeLine(fill, kColumnLines, stroke.position) &&
           std::ranges::any_of(stroke.runs, [](CJXQDFLR_IntRange run) { return run.Length() > 1; });
  });
}

// Whether strips below need not look for columns under the same titles.
void RememberHeaderCell(Fill& fill, const Area& strip, const CJXQDFLR_FloatRange& titles) {
  // Only the left and right of the titles matter, so the box takes the full height of the page.
  const CJXQDFLR_Rect& page = fill.region().grid().rect;
  const std::optional<PixelRect> pixels =
      fill.region().PixelBox({titles.lo, titles.hi, page.bottom, page.top});
  if (!pixels) return;
  // The entry is filed under the column lines that enclose the titles, with the rows of this
  // strip. If no such pair is found, nothing is remembered.
  const std::optional<CJXQDFLR_IntRange> columns =
      FindEnclosingPositions(fill.lines.Separators(kColumnLines), kColumnLines, *pixels);
  if (columns) fill.header_cells[*columns].push_back(strip.Span(Axis::Y));
}

// The first or the last column may have no title. Its gap is closed: nobody need look for it again.
void DivideBesideTitles(Fill& fill, const Area& strip, HeaderContent& content, float width) {
  for (const Beside side : {Beside::kBefore, Beside::kAfter}) {
    const std::optional<CJXQDFLR_FloatRange> outer =
        FindOuterSeparatorGap(strip.ContentRows(), content.all, content.header, side, width);
    // A skipped gap stays open in content.all and so remains visible in the result.
    if (!outer || CutsTitleOfRuledColumn(fill, strip, outer->Center())) continue;
    Propose(fill, kColumnLines, outer->Center(), strip.Span(Axis::Y), "a column has no title");
    CloseGapsIf(content.all, [&](const RangeGap& gap) { return gap.range.Contains(*outer); });
  }
}

}  // namespace

// All or nothing: places are gathered first and proposed only when no line has failed, so a return
// of false leaves no proposals behind.
bool ExtendHangingHeaderLines(Fill& fill, const Area& strip, CJXQDFLR_IntRange header) {
  const Area below = strip.After(kRowLines, header.end);
  const CJXQDFLR_RangeList& body = below.Content(Axis::X);
  const CJXQDFLR_IntRange columns = strip.Span(Axis::X);
  const LineRuns& lines = fill.lines.GetLinePixelSet(kColumnLines);
  std::vector<float> places;
  // Starting after columns.begin and stopping before columns.end leaves out the sides of the strip
  // itself.
  for (auto line = lines.upper_bound(columns.begin); line != lines.end() && line->first < columns.end;
       ++line) {
    const auto& [column, runs] = *line;
    // If it is drawn again further down, the cells between are merged.
    if (std::abs(runs.Extent().end - header.end) >= 2) continue;
    const float place = fill.lines.PagePosition(kColumnLines, column)
                            .value_or(fill.region().PageBox({column, header.end, 1, 1}).left);
    // A place beside the whole body is accepted only once another line has been accepted. The
    // first line has to fall into a gap of the body.
    const bool is_beside = !places.empty() && (place > body.Extent().hi || place < body.Extent().lo);
    if (body.Count() < 2 || (!is_beside && body.FindGapContainingValue(place) < 0)) return false;
    places.push_back(place);
  }
  for (const float place : places) {
    Propose(fill, kColumnLines, place, below.Span(Axis::Y),
            "a column line of the header goes on through the body");
  }
  if (places.size() > 2) Finish(fill, kColumnLines, strip);
  return !places.empty();
}

// The evidence is tried from strong to weak: column lines that end at the header, then strokes in
// the strip, then a rule inside the header, and last the gaps of the text. The earlier steps may
// already propose lines, so their order matters.
std::optional<CJXQDFLR_RangeList> SplitStripWithHeaderBand(Fill& fill, const Area& strip,
                                                           CJXQDFLR_IntRange header, float width) {
  const Area top = strip.Part(Axis::Y, header), below = strip.After(kRowLines, header.end);
  HeaderContent content{top.Content(Axis::X), below.Content(Axis::X), {}};
  content.all.AddAll(content.header);
  content.all.AddAll(content.body);
  if (content.header.IsEmpty() || content.body.IsEmpty()) return std::nullopt;
  if (!fill.whole_header.HasLength()) {
    // A higher band is not taken for a header, and the joint content goes back as it is.
    if (header.Length() > kLowHeader) return content.all;
    // Some gap of the joint content must be covered by header text and some gap by body text.
    // Otherwise the two have the same columns and the header tells nothing new.
    if (!AnyGapMidpointCovered(content.all, content.header, width, /*wide_only=*/true) ||
        !AnyGapMidpointCovered(content.all, content.body, width, /*wide_only=*/false)) {
      return std::nullopt;
    }
  }
  if (ExtendHangingHeaderLines(fill, strip, header)) return std::nullopt;
  if (fill.whole_header.HasLength() && fill.whole_header.Contains(header) &&
      !IsSingleBox(fill.lines, top.box())) {
    return std::nullopt;
  }
  // Drawn strokes outweigh the gaps of the text, so no place is proposed from these.
  if (HasInnerColumnStroke(fill, strip)) return content.all;

  // This closes the gaps it has dealt with in header and body and rebuilds content.all, so the
  // steps below work on what is left.
  if (const std::optional<HeaderCells> cells = BuildHeaderCellList(fill, top, /*bridge=*/true))
    SplitHeaderCells(fill, strip, *cells, header, width, content);
  const TextRows& lines = strip.ContentRows();
  if (lines.empty()) return std::nullopt;
  const CJXQDFLR_Rect box = top.PageBox().value_or(CJXQDFLR_Rect{});
  MergeColumnsAcrossCoveredGaps(lines, box, content.header, content.body, content.all, width);
  MergeColumnsAcrossUnconfirmedGaps(lines, box, content.header, content.body, content.all, width);
  // content.all is changed by this call as well: once header and body match, its gaps are closed
  // except for those beside the titles. DivideBesideTitles needs exactly these, so it has to run
  // afterwards.
  std::vector<float> places =
      ProposeHeaderSeparators(fill, {lines, box, content.all, content.header, content.body, width});
  std::erase_if(places, [&](float place) { return CutsTitleOfRuledColumn(fill, strip, place); });
  for (const float place : places) {
    Propose(fill, kColumnLines, place, strip.Span(Axis::Y),
            "the gaps of the header go on between the columns of the body");
  }
  // If every place was dropped, the header has not been shown to divide anything, and the outer
  // gaps are left alone.
  if (!places.empty()) {
    RememberHeaderCell(fill, strip, content.header.Extent());
    DivideBesideTitles(fill, strip, content, width);
  }
  return content.all;
}

}  // namespace layout
