// Columns that show in the lines of text alone, because nearly all of them leave the same gap.

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/gaps/two_column_gap.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/ruling_completion.h"
#include "layout/generators/tables/fill/separator_placement.h"

namespace layout {
namespace {

bool ProposeInSharedGap(Fill& fill, const Area& strip, const std::optional<CJXQDFLR_FloatRange>& gap,
                        std::string_view rule) {
  if (!gap) return false;
  const float x = SnapSeparatorToRuling(fill, kColumnLines, *gap, gap->Center());
  // Snapping may carry the line out of the gap and into text; then nothing is proposed.
  if (!gap->ContainsValue(x)) return false;
  Propose(fill, kColumnLines, x, strip.Span(Axis::Y), rule);
  return true;
}

bool HasLowHeader(const Area& strip) {
  const std::vector<int>& rows = strip.Lines(kRowLines);
  // Three lines make two rows, so there is something below the header. A lone row is no header,
  // however low.
  return rows.size() >= 3 && rows[1] - rows[0] <= kLowHeader;
}

}  // namespace

// Works on strips as high as the whole pass, with eight lines or more. The header is optional
// here: without a low first row an empty one is passed on.
bool SplitTallColumnAtSharedGap(Fill& fill, const Area& strip) {
  constexpr size_t kLeastLines = 8;
  if (strip.Height() != fill.pass_box.height || strip.Lines(kRowLines).size() < 2) return false;
  const TextRows& lines = strip.ContentRows();
  if (lines.size() < kLeastLines) return false;
  const TextRows header = HasLowHeader(strip) ? strip.Rows().front().ContentRows() : TextRows{};
  return ProposeInSharedGap(fill, strip, FindColumnGapByLines(lines, header), "lines of a tall column");
}

// For the leftmost strip of a pass that has been divided already. Half as many lines will do as in
// a tall column, but a low header with text is required, since the gap is sought by it.
bool SplitLeftColumnAtSharedGap(Fill& fill, const Area& strip) {
  constexpr size_t kLeastLines = 4;
  const PixelRect& part = fill.pass_box;
  if (strip.box() == part || strip.Height() != part.height || strip.box().x != part.x) return false;
  if (!HasLowHeader(strip)) return false;
  const TextRows header = strip.Rows().front().ContentRows();
  const TextRows& lines = strip.ContentRows();
  if (header.empty() || lines.size() < kLeastLines) return false;
  return ProposeInSharedGap(fill, strip, FindColumnGapByHeader(lines, header), "lines of the first column");
}

bool SplitBetweenTitlesOfGroups(Fill& fill, const Area& strip) {
  constexpr size_t kLeastTitles = 2, kLeastLines = 6;
  const CharSize size = CharactersOf(strip);
  const RunMap& rules = fill.lines.Lengths(kRowLines);
  std::vector<Area> groups;
  CJXQDFLR_RangeList columns;
  size_t titles = 0, lines = 0;
  for (const Area& row : strip.Rows()) {
    const CJXQDFLR_RangeList texts = WithoutGapsBelow(row.Content(Axis::X), size.Gap());
    if (texts.IsEmpty()) continue;
    const CJXQDFLR_IntRange span = row.Span(Axis::Y);
    if (texts.Count() == 1 && row.Text().size() == 1) {
      // A title must be ruled above and below. A single unruled line with one piece of text
      // therefore rules out the whole strip.
      if (!rules.contains(span.begin) || !rules.contains(span.end)) return false;
      ++titles;
      continue;
    }
    columns.AddAll(texts);
    lines += row.Text().size();
    groups.push_back(row);
  }
  // The rows of all groups are laid over each other, and exactly one gap must remain. Two titles
  // with three lines below each just reach the least counts.
  columns.MergeCloserThan(size.Gap());
  if (titles < kLeastTitles || lines < kLeastLines || columns.Count() != 2) return false;
  const CJXQDFLR_FloatRange gap = columns.GapAt(0);
  const float x = SnapSeparatorToRuling(fill, kColumnLines, gap, gap.Center());
  const std::optional<int> column = PixelLineAt(fill.lines, kColumnLines, x);
  const auto has_full_rows = [x](const Area& group) {
    return std::ranges::all_of(group.Text(), [x](const TableGridBand& line) {
      // Each line must reach across the place, so a line with text on one side only is refused.
      return line.cross_extents.Extent().Contains(CJXQDFLR_FloatRange::At(x));
    });
  };
  // All groups are checked before the first line is added, so a refusal leaves the fill unchanged.
  if (!column || !std::ranges::all_of(groups, has_full_rows)) return false;
  for (const Area& group : groups) {
    // The column runs through the groups only, and the titles between them stay whole.
    AddColumn(fill, *column, x, group.Span(Axis::Y), "rows between titles of groups");
    AddRowsBetweenLines(fill, group, group.Content(Axis::Y));
  }
  return true;
}

}  // namespace layout
