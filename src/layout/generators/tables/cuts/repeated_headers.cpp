/*
 * Finds the blank row between two tables that stand in one region, one below the other. One search
 * reads the head below the top line and wants the same text again in a later band of about the
 * same height; the other needs no text and compares the lengths of the rules. Both only return the
 * row as a cut along X and change nothing in the region.
 */
#include "layout/generators/tables/cuts/repeated_headers.h"

#include "layout/basics/box_grid.h"
#include "layout/generators/tables/cuts/band_scans.h"
#include "layout/generators/tables/fill/measure/element_lines.h"
#include "layout/generators/tables/fill/text/line_text.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

SectionCut CutAtRow(int row) { return {.axis = Axis::X, .band = CJXQDFLR_IntRange::At(row)}; }

// Boxes that overlap in height merge into one range. Without texts there is no range, so an empty
// band fails too.
bool StandInOneLine(ElementSpan texts) { return ProjectBoxes(texts, Axis::Y).Count() == 1; }

bool HasFrameOfRows(const TableRegion& region) {
  constexpr size_t kFewestRows = 5, kFewestColumns = 2;
  constexpr int kNear = 2;  // pixels
  constexpr float kLongColumn = 0.8f;
  const RulingGrid& rulings = region.rulings;
  // In a region 200 pixels high a column line may be 160 long at most; a longer one would run on
  // from one table into the other.
  return rulings.rows().size() >= kFewestRows && rulings.columns().size() >= kFewestColumns &&
         rulings.rows().front() <= kNear && std::abs(region.height() - rulings.rows().back()) <= kNear &&
         std::ranges::none_of(rulings.lengths.y, [&](const auto& column) {
           return static_cast<float>(column.second) > kLongColumn * static_cast<float>(region.height());
         });
}

}  // namespace

std::optional<SectionCut> FindRepeatedHeaderSplit(const TableRegion& region) {
  constexpr size_t kFewestLines = 5, kLeastDistance = 3;
  constexpr int kHighest = 14;  // pixels
  if (!HasFrameOfRows(region)) return std::nullopt;
  const std::vector<int> lines = CollectFullSpanLines(region, Axis::X);
  if (lines.size() < kFewestLines) return std::nullopt;
  const RulingPlaces places = MapRulingPixelsToPage(region);
  int width = region.rulings.columns().back();
  if (!places.y.contains(width) && places.y.contains(width + 1)) ++width;
  std::vector<PixelRect> bands;
  for (size_t i = 1; i < lines.size(); ++i)
    bands.push_back({0, lines[i - 1], width, lines[i] - lines[i - 1]});
  if (bands.front().height > kHighest) return std::nullopt;

  const auto read_head = [&](const PixelRect& band) -> std::vector<TableGridBand> {
    const CJXQDFLR_Rect place = BandOnPage(region, places, band);
    ElementList texts;
    for (CJXQDFLR_ContentElement* element : region.elements) {
      if (element->IsText() && LiesInBand(place, BoxOf(*element))) texts.push_back(element);
    }
    return StandInOneLine(texts) ? BuildRowBandsFromTextElements(texts) : std::vector<TableGridBand>();
  };
  size_t head_index = 0;
  std::vector<TableGridBand> head = read_head(bands[0]);
  if (!head.empty() && IsTableCaptionBand(head)) {
    // A caption uses up the first band, so five bands are needed here where four will do without
    // one.
    if (bands.size() < kFewestLines) return std::nullopt;
    head = read_head(bands[head_index = 1]);
  }
  if (head.size() != 1) return std::nullopt;

  // A rule that came out as two lines makes a band of its own beside the head.
  const CJXQDFLR_IntRange head_rows = bands[head_index].Rows();
  const auto first = std::ranges::find_if(bands, [&](const PixelRect& band) {
    return std::abs(band.y - head_rows.begin) < 2 || std::abs(band.Rows().end - head_rows.end) < 2;
  });
  std::vector<CJXQDFLR_Rect> boxes;
  for (const CJXQDFLR_ContentElement* element : region.elements) boxes.push_back(BoxOf(*element));
  const BoxGrid grid(boxes);
  // With lines at 0, 12, 40, 60, 90 and 102, the head covers rows 0 to 12 and the search starts at
  // the fourth band. That one is 30 high and is passed over. The fifth is 12 high again, and if
  // its text is the same, a blank row is looked for from 61 on, above row 90.
  for (size_t i = static_cast<size_t>(first - bands.begin()) + kLeastDistance; i < bands.size(); ++i) {
    const PixelRect& band = bands[i];
    if (band.y <= bands[head_index].Rows().end || std::abs(bands[head_index].height - band.height) > 1)
      continue;
    const CJXQDFLR_Rect place = BandOnPage(region, places, band);
    ElementList texts;
    for (const int element : grid.Meeting(place)) {
      if (region.elements[element]->IsText() && place.Contains(boxes[element])) {
        texts.push_back(region.elements[element]);
      }
    }
    if (!StandInOneLine(texts)) continue;
    const std::vector<TableGridBand> rows = BuildRowBandsFromTextElements(texts);
    if (rows.size() != 1 || !AreBandsTextEqual(head.front(), rows.front())) continue;
    // Where columns are ruled no row is blank, and the table stays whole.
    const std::optional<int> row = FindEmptyRow(region.picture(), bands[i - 1].y + 1, band.y);
    return row ? std::optional(CutAtRow(*row)) : std::nullopt;
  }
  return std::nullopt;
}

std::optional<SectionCut> FindDoubleRuleSplit(const TableRegion& region) {
  constexpr size_t kFewestRows = 4;
  constexpr PerEdition<int> kAlike{.full = 1, .lite = 0};
  const std::vector<int>& rows = region.rulings.rows();
  const size_t count = rows.size();
  if (!region.rulings.columns().empty() || count < kFewestRows || rows.front() != 0 ||
      rows.back() != region.height() - 1) {
    return std::nullopt;
  }
  std::vector<int> lengths;
  for (const int row : rows) lengths.push_back(RunOf(region.rulings.lengths.x, row));
  const int top = lengths.front(), bottom = lengths.back();
  if (std::abs(top - bottom) <= kAlike[region.edition()] || top == 0 || bottom == 0) return std::nullopt;

  // The inner rules of a table are no longer than its outer ones.
  size_t first = count - 1;  // from here on all fit the lower table
  while (first > 1 && lengths[first - 1] <= bottom) --first;
  // Lengths of 14, 14, 10 and 10 give first = 2, and the pair is found at i = 1, where the upper
  // length meets the lower one. Starting at 1 and stopping short of the last two leaves each table
  // at least two rules.
  for (size_t i = 1; i + 2 < count; ++i) {
    if (lengths[i] == top && lengths[i + 1] == bottom && i + 2 >= first) {
      // The rows right beside the two rules are tried, the upper one first, as a thick rule may
      // fill one of them.
      for (const int row : {rows[i] + 1, rows[i + 1] - 1}) {
        if (IsRowEmpty(region.picture(), row)) return CutAtRow(row);
      }
    }
    // A rule longer than the top one cannot belong to the upper table, so no later pair can close
    // it.
    if (lengths[i] > top) break;
  }
  return std::nullopt;
}

}  // namespace layout
