/*
 * Groups text into lines and picks out entries with a hanging indent by comparing the left edges
 * of successive lines. The texts are first painted into the raster to see whether they form two
 * columns; if so, each side is cut into lines on its own, left before right. Cutting relies on the
 * order of the texts, since a new line begins wherever the top changes from one text to the next.
 */
#include "layout/processors/detection/notes/hanging_entries.h"

#include <algorithm>

#include "layout/processors/detection/detected_leaf.h"

namespace layout {
namespace {

bool HasTwoColumns(const ElementList& texts, CJXQDFLR_BaseAnalyzer& raster) {
  constexpr int kBlock = 5;
  for (const CJXQDFLR_ContentElement* text : texts) {
    raster.MarkCells(raster.CellsOf(BoxOf(*text)), CJXQDFLR_BaseAnalyzer::Mark::kWeak);
  }
  raster.FillBlocks(kBlock);
  const std::vector<CJXQDFLR_Rect> blocks =
      raster.GetComponentBoxes(raster.FindConnectedComponents(raster.marks));
  if (blocks.size() == 2) return !blocks[0].Horizontal().Intersects(blocks[1].Horizontal());
  if (blocks.size() != 3 && blocks.size() != 4) return false;
  // Three or four blocks pass only if each lies wholly on one side of the middle and both sides
  // have some; a block across the middle makes the sum fall short.
  const float middle = raster.region().Horizontal().Center();
  const auto left = std::ranges::count_if(blocks, [&](const auto& block) { return block.right < middle; });
  const auto right = std::ranges::count_if(blocks, [&](const auto& block) { return block.left > middle; });
  return left > 0 && right > 0 && left + right == static_cast<ptrdiff_t>(blocks.size());
}

// As long as the tops stay the same. A single line is none.
std::vector<ElementList> GroupLinesByTop(const ElementList& texts) {
  constexpr float kSameTop = 2.5f;  // points
  std::vector<ElementList> lines;
  // No comparison with NaN holds, so the first text opens a line before `lines.back()` is used.
  float top = kNaN;
  for (CJXQDFLR_ContentElement* text : texts) {
    const float own = BoxOf(*text).top;
    if (!(std::abs(own - top) < kSameTop)) lines.emplace_back();
    lines.back().push_back(text);
    top = own;
  }
  if (lines.size() < 2) lines.clear();
  return lines;
}

std::vector<ElementList> GroupColumnLines(const ElementList& texts, CJXQDFLR_BaseAnalyzer& raster) {
  if (!HasTwoColumns(texts, raster)) return GroupLinesByTop(texts);
  const float middle = raster.region().Horizontal().Center();
  ElementList left, right;
  for (CJXQDFLR_ContentElement* text : texts) {
    const CJXQDFLR_Rect box = BoxOf(*text);
    if (box.right < middle) left.push_back(text);
    if (box.left > middle) right.push_back(text);
  }
  std::vector<ElementList> lines = GroupLinesByTop(left);
  // Without two lines on the left there is no result, whatever stands on the right.
  if (lines.empty()) return lines;
  std::ranges::move(GroupLinesByTop(right), std::back_inserter(lines));
  return lines;
}

}  // namespace

ElementList CollectHangingEntries(const ElementList& texts, CJXQDFLR_BaseAnalyzer& raster) {
  constexpr float kIndent = 5, kSameEdge = 2, kMaxLines = 0.8f;
  const std::vector<ElementList> lines = GroupColumnLines(texts, raster);
  std::vector<float> edges;
  for (const ElementList& line : lines) edges.push_back(BoxOf(line).left);

  // An entry is a line with the lines after it that are indented like the first of them. It may go on behind
  // a line that is not, as long as none starts further left.
  std::vector<bool> is_entry(lines.size());
  for (size_t first = 0; first + 1 < lines.size(); ++first) {
    if (!(edges[first + 1] - edges[first] > kIndent)) continue;
    is_entry[first] = true;
    for (size_t i = first + 1; i < lines.size(); ++i) {
      if (std::abs(edges[i] - edges[first + 1]) <= kSameEdge) {
        is_entry[i] = true;
      } else if (i + 1 < lines.size() && std::trunc(edges[i]) < std::trunc(edges[i + 1])) {
        break;
      }
    }
  }
  const auto count = static_cast<float>(std::ranges::count(is_entry, true));
  // Nine marked lines out of ten bring in the tenth as well; eight do not.
  const bool takes_all = count > kMaxLines * static_cast<float>(lines.size());
  ElementList entries;
  for (size_t i = 0; i < lines.size(); ++i) {
    if (is_entry[i] || takes_all) AppendElements(entries, lines[i]);
  }
  return entries;
}

}  // namespace layout
