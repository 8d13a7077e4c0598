// Rows that count up in the first column: 1, 2, 3 or a, b, c.
//
//   1  Bolt, galvanised     12
//      or stainless
//   2  Nut                   7

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/row_rules.h"
#include "layout/generators/tables/fill/text/row_numbers.h"

namespace layout {
namespace {

// Of the gaps of `lines` within `window`, the one above the next number. The widest parts two rows, unless
// all are alike: then the lowest does.
CJXQDFLR_FloatRange GapBetweenNumbers(const CJXQDFLR_RangeList& lines, const CJXQDFLR_FloatRange& window) {
  constexpr float kAlike = 0.9f, kNarrowAlike = 0.85f, kNarrow = 0.5f;
  CJXQDFLR_FloatRange widest, first, last;
  for (int i = 0; i < lines.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = lines.GapAt(i);
    if (!gap.HasLength() || !window.Contains(gap)) continue;
    if (!first.IsValid()) first = gap;
    if (!widest.IsValid() || gap.Length() >= widest.Length()) widest = gap;
    last = gap;
  }
  if (!first.IsValid()) return {};
  const float a = first.Length(), b = last.Length();
  const auto are_alike = [&](float share) { return a > share * b && b > share * a; };
  return are_alike(kAlike) || (are_alike(kNarrowAlike) && b < kNarrow) ? first : widest;
}

}  // namespace

bool AddRowRulingsFromFirstColumn(Fill& fill, const Area& part) {
  const std::vector<int>& columns = part.Lines(kColumnLines);
  if (columns.size() < 2) return false;
  if (columns.size() == 2 && HasLongVerticalRunInBox(fill.lines, part.box())) return false;
  const Area first_column = part.Part(Axis::X, {columns[0], columns[1]});
  if (first_column.Lines(kRowLines).size() >= 3) return false;

  const TextRows& texts = first_column.Text();
  if (texts.size() < 2) return false;
  RowNumbers numbers = AreRowsDigitNumbered(texts);
  if (!numbers) numbers = AreRowsLetterNumbered(texts);
  if (!numbers) return false;

  const CJXQDFLR_RangeList& lines = part.Content(Axis::Y);
  std::map<int, float> found;  // places on the page by their pixel line
  for (size_t i = 1; i < numbers.rows.size(); ++i) {
    const CJXQDFLR_RangeList& upper = texts[numbers.rows[i - 1]].along_extents;
    const CJXQDFLR_RangeList& lower = texts[numbers.rows[i]].along_extents;
    if (upper.IsEmpty() || lower.IsEmpty()) break;
    const CJXQDFLR_FloatRange gap = GapBetweenNumbers(lines, {lower.Extent().hi, upper.Extent().lo});
    if (!gap.IsValid()) continue;
    const std::optional<int> position = PixelLineAt(fill.lines, kRowLines, gap.Center());
    if (!position) return false;
    found.emplace(*position, gap.Center());
  }
  if (found.empty() || found.size() + 1 != numbers.values.size()) return false;

  const CJXQDFLR_IntRange span = part.Span(Axis::X);
  for (const auto& [position, place] : found) {
    AddRow(fill, position, place, span, "numbered rows");
    fill.text_lines[kRowLines][span].insert(place);
  }
  fill.lines.SortLines();
  return Finish(fill, kRowLines, part);
}

}  // namespace layout
