/*
 * Recognises the numbered caption of a table by its first line. The text must begin with a keyword
 * and go on with a number, and no later piece of the line may be such a caption itself.
 */
#include "layout/generators/tables/fill/text/captions.h"

#include "base/text/unicode_classes.h"
#include "layout/generators/tables/fill/area.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {

bool IsNumberedCaptionText(std::u16string_view text) {
  // The first match decides, so a longer word must come before its own beginning. With 图 before
  // 图表, "图表12" would fail, as 表 is no number.
  constexpr std::u16string_view kWords[] = {u"图表", u"表格", u"表", u"TABLE", u"图"};
  CJXQ_WideString compact(text);
  compact.MakeUpper();
  compact.Remove(u' ');
  for (const std::u16string_view word : kWords) {
    if (!std::u16string_view(compact).starts_with(word)) continue;
    // "Table 2: Results" has become "TABLE2:RESULTS", and the character at 5 is the 2. The size
    // check rejects a bare keyword.
    return compact.size() > word.size() && IsNumberChar(compact[word.size()]);
  }
  return false;
}

bool IsTableCaptionBand(std::span<const TableGridBand> lines) {
  if (lines.empty() || !IsNumberedCaptionText(GetBandText(lines.front()))) return false;
  // "Table 4   Table 6   Table 8" are the titles of columns. A unit may stand behind a caption.
  CJXQDFLR_RangeList pieces = lines.front().cross_extents;
  pieces.MergeCloserThan(2 * CharSize{lines.front().char_width, lines.front().char_height}.Gap());
  if (pieces.Count() < 2) return true;
  const LineText text(lines.front());
  // The first piece is skipped because the text of the line begins with it and has passed.
  return std::none_of(std::next(pieces.begin()), pieces.end(), [&](const CJXQDFLR_FloatRange& piece) {
    return IsNumberedCaptionText(text.TextIn(piece));
  });
}

bool IsTableCaptionRow(const Area& row) {
  const TextRows& lines = row.Text();
  // Two lines are accepted if the row is no higher than one; the caption is then judged by the
  // first of them.
  const bool has_one_line = lines.size() == 1 || (lines.size() == 2 && row.Height() <= kOneLine);
  return has_one_line && IsTableCaptionBand(lines);
}

}  // namespace layout
