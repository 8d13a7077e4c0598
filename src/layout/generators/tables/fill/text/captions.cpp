#include "layout/generators/tables/fill/text/captions.h"

#include "base/text/unicode_classes.h"
#include "layout/generators/tables/fill/area.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {

bool IsNumberedCaptionText(std::u16string_view text) {
  constexpr std::u16string_view kWords[] = {u"图表", u"表格", u"表", u"TABLE", u"图"};
  CJXQ_WideString compact(text);
  compact.MakeUpper();
  compact.Remove(u' ');
  for (const std::u16string_view word : kWords) {
    if (compact.find(word) == compact.npos) continue;
    // The number must stand where it does when the text begins with the word.
    return compact.size() > word.size() && IsCharClassGroup19(compact[word.size()]);
  }
  return false;
}

bool IsTableCaptionBand(std::span<const TableGridBand> lines) {
  return !lines.empty() && IsNumberedCaptionText(GetBandText(lines.front()));
}

bool IsTableCaptionRow(const Area& row) {
  constexpr int kLowRow = 6;  // pixels; the line below sticks into it
  const TextRows& lines = row.Text();
  const bool has_one_line = lines.size() == 1 || (lines.size() == 2 && row.Height() <= kLowRow);
  return has_one_line && IsTableCaptionBand(lines);
}

}  // namespace layout
