// Finds rows that are still to be filled in, such as one that was added before the file was saved.

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

#include "base/numbers.h"
#include "editors/section_merge/layout_structure.h"

namespace editors {
namespace {

// The height of the texts in a row, without that of drawings.
CJXQ_FloatRect TextsOf(const std::vector<LrTableDataCell>& row) {
  CJXQ_FloatRect texts;
  for (const LrTableDataCell& cell : row)
    for (const LrParagraph& paragraph : cell.paragraphs) texts.UnionNonEmpty(paragraph.rect);
  return texts;
}

// Whether nothing is drawn between two rows, and no cell belongs to both.
bool AreOpenToEachOther(const std::vector<LrTableDataCell>& above,
                        const std::vector<LrTableDataCell>& below) {
  // A coloured cell shows where its row ends, and a spanning one reaches past it, so neither
  // leaves room for rows between.
  const auto is_plain = [](const LrTableDataCell& cell) {
    return cell.row_span == 1 && cell.background == -1;
  };
  return std::ranges::all_of(above, is_plain) && std::ranges::all_of(below, is_plain) &&
         std::ranges::none_of(above, [](const auto& cell) { return cell.sides[base::Side::Bottom].shown; }) &&
         std::ranges::none_of(below, [](const auto& cell) { return cell.sides[base::Side::Top].shown; });
}

}  // namespace

// Takes the smallest distance between the tops of neighbouring texts as the height of a row, and
// fills wider gaps with emptied copies of the row above. The y axis points up, so a top is larger
// than its bottom.
void AddEmptyRows(LrTable& table) {
  constexpr float kTolerance = 0.2f;  // of a row
  constexpr size_t kFewestRows = 2;   // that tell how high one is
  struct Gap {
    size_t row;  // above it
    float distance, room;
  };
  std::vector<Gap> gaps;
  float line = std::numeric_limits<float>::max(), pitch = line;
  for (size_t i = 0; i + 1 < table.rows.size(); ++i) {
    const CJXQ_FloatRect above = TextsOf(table.rows[i]), below = TextsOf(table.rows[i + 1]);
    if (above.IsEmpty() || below.IsEmpty() || !AreOpenToEachOther(table.rows[i], table.rows[i + 1])) continue;
    gaps.push_back({i, above.top - below.top, above.bottom - below.top});
    line = std::min({line, above.Height(), below.Height()});
    pitch = std::min(pitch, gaps.back().distance);
  }
  const auto is_usual = [&](const Gap& gap) { return gap.distance < (1 + kTolerance) * pitch; };
  const auto usual = static_cast<size_t>(std::ranges::count_if(gaps, is_usual));
  // Without two regular gaps that also make up half of all, the smallest distance says nothing
  // reliable about the rows. A table without gaps leaves here too, with both values still at their
  // maximum.
  if (pitch < line || usual < kFewestRows || 2 * usual < gaps.size()) return;
  // Going upwards keeps the row indices of the remaining gaps valid while rows are inserted.
  for (const Gap& gap : std::views::reverse(gaps)) {
    // The usual white space is taken off first. With lines of 10 and a pitch of 14, a room of 32
    // gives (32 - 4) / 14 = 2 rows, and a room of 4 gives none, however tall the texts beside it
    // are.
    const float missing = (gap.room - (pitch - line)) / pitch;
    const int count = base::RoundToInt(missing);
    if (count < 1 || std::abs(missing - static_cast<float>(count)) > kTolerance) continue;
    const auto above = table.rows.begin() + static_cast<ptrdiff_t>(gap.row);
    const float middle = TextsOf(*above).bottom - gap.room / 2;
    // Centres the new rows in the room, which leaves the same white space to the texts on both
    // sides.
    float top = middle + static_cast<float>(count) * pitch / 2;
    for (LrTableDataCell& cell : *above) cell.rect.bottom = top;
    std::vector<std::vector<LrTableDataCell>> empty(static_cast<size_t>(count), *above);
    for (auto& row : empty) {
      for (LrTableDataCell& cell : row) {
        cell.row += static_cast<int>(&row - empty.data()) + 1;
        cell.rect.top = top;
        cell.rect.bottom = top - pitch;
        cell.paragraphs.clear();
        cell.objects.clear();
        // The lower side is known to be hidden here, while the upper one may be a rule that must
        // not be repeated in the copies.
        cell.sides[base::Side::Top] = cell.sides[base::Side::Bottom];
      }
      top -= pitch;
    }
    for (auto below = above + 1; below != table.rows.end(); ++below) {
      for (LrTableDataCell& cell : *below) {
        cell.row += count;
        // After the loop above, top is the lower edge of the last new row, so the next row joins
        // it without a gap.
        if (below == above + 1) cell.rect.top = top;
      }
    }
    table.rows.insert(above + 1, std::make_move_iterator(empty.begin()),
                      std::make_move_iterator(empty.end()));
  }
}

}  // namespace editors
