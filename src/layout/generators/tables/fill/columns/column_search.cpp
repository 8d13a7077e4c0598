// Finds the columns of a part of a table. It is cut where lines run from its top to its foot; then each strip
// is asked what it is.

#include "layout/framework/verdicts.h"
#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

using StripRule = Rule<bool(Fill&, const Area& strip, const Area& part)>;
template <bool (*kAsk)(const Fill&, const Area&)>
bool AskStrip(Fill& fill, const Area& strip, const Area&) {
  return kAsk(fill, strip);
}
template <bool (*kDivide)(Fill&, const Area&)>
bool DivideStrip(Fill& fill, const Area& strip, const Area&) {
  return kDivide(fill, strip);
}

bool IsFinishedStrip(const Fill& fill, const Area& strip) {
  return !IsStripUnfinished(fill, kColumnLines, strip.box());
}
bool IsTooNarrowStrip(const Fill&, const Area& strip) {
  constexpr int kLeastHeight = 4, kNarrow = 10;  // pixels
  return strip.Height() < kLeastHeight || (strip.Width() <= kNarrow && strip.Width() < strip.Height());
}
bool IsSettledStrip(const Fill& fill, const Area& strip) { return !StripNeedsColumnSplit(fill, strip); }

// What a strip without inner lines may be. The first rule that knows it settles it.
constexpr StripRule kStripRules[] = {
    {"its columns are known", AskStrip<IsFinishedStrip>},
    {"every line of a tall column leaves the same gap", DivideStrip<SplitTallColumnAtSharedGap>},
    {"every line of the first column leaves the same gap", DivideStrip<SplitLeftColumnAtSharedGap>},
    {"columns begin below group titles", SplitBelowSubdividedHeader},
    {"columns begin below a title in the header", DivideStrip<SplitSpanningHeaderLine>},
    {"too narrow for columns", AskStrip<IsTooNarrowStrip>},
    {"numbered items", DivideStrip<SettleNumberedItems>},
    {"items with bullets", DivideStrip<SettleBulletedItems>},
    {"rows between titles of groups leave the same gap", DivideStrip<SplitBetweenTitlesOfGroups>},
    {"its rows leave no common gap", AskStrip<IsSettledStrip>},
};

// Rows that the lines of a header set apart, at the top of a part without column lines.
CJXQDFLR_IntRange FindHeaderRows(const Fill& fill, const Area& part) {
  const std::vector<int>& rows = part.Lines(kRowLines);
  if (rows.size() < 3 || rows.front() > fill.fill_box.y) return {};
  return MatchesAnyCellTest(fill.lines, part.box(), {rows[0], rows[1]}).value_or(CJXQDFLR_IntRange{});
}

// Something upright is drawn below the header that is no column.
bool HasStrayLineBelow(const Fill& fill, const Area& part, int header_end) {
  const Area body = part.After(kRowLines, header_end);
  const std::vector<int>& columns = body.Lines(kColumnLines);
  return std::ranges::any_of(fill.lines.GetLinePixelSet(kColumnLines), [&](const auto& line) {
    return !std::ranges::binary_search(columns, line.first) &&
           std::ranges::any_of(line.second,
                               [&](CJXQDFLR_IntRange run) { return body.Span(Axis::Y).Contains(run); });
  });
}

void SearchStrips(Fill& fill, const Area& part) {
  constexpr int kDoubleLine = 4;  // pixels
  std::vector<Area> strips = part.Columns();
  std::erase_if(strips, [](const Area& strip) { return strip.Width() <= kDoubleLine; });

  fill.whole_header = {};
  if (strips.size() == 1) fill.whole_header = FindHeaderRows(fill, part);
  if (fill.whole_header.HasLength() && HasStrayLineBelow(fill, part, fill.whole_header.end)) return;

  for (const Area& strip : strips) {
    if (!AnyOf(fill.region().context(), kStripRules, fill, strip, part)) SplitStripColumns(fill, strip);
  }
  CommitSeparators(fill);
}

}  // namespace

void DetectColumnSeparators(Fill& fill, const Area& part) {
  constexpr int kMaxSearches = 32;  // inside each other: one for each level of a header
  if (fill.column_searches >= kMaxSearches || ResolveUnruledStrip(fill, part)) return;
  ++fill.column_searches;
  SearchStrips(fill, part);
  --fill.column_searches;
}

}  // namespace layout
