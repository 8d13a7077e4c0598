// Notes in the margin are set smaller than the text beside them, and stand at any height:
//
//   text text text text text   note
//   text text text text text   note
//   text text text
//   text text text text text   note
//
// A single one looks like the end of its line, and several like the cells of a table. So they go first.

#include <algorithm>

#include "layout/basics/running_text.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/generators/columns/splitters.h"

namespace layout {
namespace {

using namespace ColumnSplit;

// Of the text's size: a number before a footnote or behind a running foot is narrower.
constexpr float kLeastWidth = 3;

bool MayBeNotes(const ColumnBlock& block, float text_size) {
  return block.font_size > 0 && block.font_size <= kSizeOfMarginNotes * text_size &&
         block.graphic_elements.empty() && block.line_elements.empty();
}

// In a table each line has something beside it.
bool IsTextWithNotes(const ColumnContext& context, const CJXQDFLR_FloatRange& text,
                     const CJXQDFLR_FloatRange& notes) {
  constexpr float kMostWithNotes = 0.8f;
  std::vector<float> lengths;
  int with_notes = 0;
  for (const ColumnTextLine& line : context.lines) {
    const float covered = RangeListKeepOverlapping(line.profile, {text}).TotalLength();
    if (!(covered > 0)) continue;
    lengths.push_back(covered);
    with_notes += RangeListFindOverlapping(line.profile, notes) >= 0;
  }
  return IsRunningText(lengths, text.Length()) &&
         static_cast<float>(with_notes) <= kMostWithNotes * static_cast<float>(lengths.size());
}

}  // namespace

ColumnSplitProposal SplitOffMarginNotes(const ColumnContext& context) {
  const ColumnStrips& columns = GapContextStrips(context, Axis::X);
  if (columns.GapCount() == 0 || IsContextInTableBlock(context)) return std::nullopt;
  const auto width = [](const ColumnBlock& block) { return block.extent.Length(); };
  const float size = std::ranges::max_element(columns.items, {}, width)->font_size;
  const int last = columns.Count() - 1;
  for (const bool at_end : {true, false}) {
    const int edge = at_end ? last : 0, step = at_end ? -1 : 1;
    int inner = edge;  // where the text begins
    while (inner >= 0 && inner <= last && MayBeNotes(columns.items[inner], size)) inner += step;
    if (inner == edge || inner < 0 || inner > last) continue;
    const auto extent = [&](int from, int to) {
      return columns.items[from].extent.United(columns.items[to].extent);
    };
    const CJXQDFLR_FloatRange notes = extent(edge, inner - step), text = extent(inner, last - edge);
    const CJXQDFLR_FloatRange gap = columns.ranges.GapAt(std::min(inner, inner - step));
    if (notes.Length() > kWidthOfMarginNotes * text.Length() || notes.Length() < kLeastWidth * size ||
        gap.Length() < kSizeOfMarginNotes * size || !IsTextWithNotes(context, text, notes)) {
      continue;
    }
    ColumnCut cut;
    cut.axis = Axis::X;
    cut.strips = {{gap, CutStrip::Edges::kNarrowed}};
    return ProposeCut(context, SplitKind::kGap, std::move(cut));
  }
  return std::nullopt;
}

}  // namespace layout
