/*
 * Searches the page's paths for the nearest upright edge on either side of a block, at its middle
 * height, then checks each line but the last against the first word of the next. A block without
 * an edge at both sides is no cell; a single line between two edges passes.
 */
#include "editors/section/cell_lines.h"

#include <algorithm>
#include <optional>

#include "editors/section/page_content.h"
#include "pdf/page/page.h"
#include "pdf/page/path_edges.h"
#include "pdf/text/merge/first_words.h"

namespace editors {
bool WrapInCell(const TextBoxBlock& block, const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright) {
  constexpr float kTouching = 1;
  const CJXQ_FloatRect& box = block.rect;
  std::optional<float> begin, end;
  for (const PlacedObject& placed : ContentOf(page)) {
    if (!placed.object->IsPath()) continue;
    for (const CJXQ_FloatRect& edge :
         pdf::EdgesOf(*placed.object->AsPath(), placed.forms.ToPage() * to_upright)) {
      if (edge.Width() > edge.Height() || edge.top < box.Center().y || edge.bottom > box.Center().y) continue;
      if (edge.right < box.left + kTouching) begin = std::max(begin.value_or(edge.right), edge.right);
      if (edge.left > box.right - kTouching) end = std::min(end.value_or(edge.left), edge.left);
    }
  }
  if (!begin || !end) return false;
  // The room at the right is taken to equal that at the left, up to one font size. With rules at
  // 100 and 200, text from 104 and size 10, the margin is 196; a line ending at 170 has room for a
  // word of 20, as 170 + 2.5 + 20 < 196.
  const float margin = *end - std::min(box.left - *begin, block.lines[0].average_font_size);
  for (size_t i = 0; i + 1 < block.lines.size(); ++i) {
    const pdf::LineWord next = pdf::FindFirstWord(block.lines[i + 1]);
    const float blank = block.lines[i].average_font_size / 4;
    if (block.lines[i].rect.right + blank + next.box.Width() < margin) return false;
  }
  return true;
}

}  // namespace editors
