// Closes gaps that are too narrow to mean anything: filters of filters.h.

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "layout/columnsplit/blocks/neighbour_joins.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout::ColumnSplit {

namespace {

// The boxes of a region's elements from left to right: all of them, and those of each page object.
struct BoxesByStart {
  struct Start {
    CJXQDFLR_Rect box;
    const CJXQDFLR_ContentElement* element;
  };

  BoxesByStart() = default;
  explicit BoxesByStart(const ColumnContext& region) {
    for (const CJXQDFLR_ContentElement* element : region.elements) {
      all.push_back({BoxOf(region, *element), element});
    }
    // Sorted by left edge so that IsBlankInEachText can find its first candidate by binary search.
    // The lists in of_object are filled from this order, so they run from left to right too.
    std::ranges::stable_sort(all, {}, [](const Start& start) { return start.box.left; });
    for (const Start& start : all) of_object[start.element->GetPageObjectIndex()].push_back(start.box);
  }

  std::vector<Start> all;
  std::unordered_map<int, std::vector<CJXQDFLR_Rect>> of_object;
};

// A blank between words, which happens to stand at one place in all lines: each text that begins behind it
// also has words before it.
bool IsBlankInEachText(const Gap& gap) {
  constexpr float kWidestBlank = 0.45f, kWidestOfTypewriter = 1;  // in font sizes
  const ColumnContext& region = gap.Region();
  const float size = gap.FontSize(), width = gap.Width(), begin = gap.Range().lo;
  // Only gaps between columns count, and none wider than one font size, whatever the font.
  if (gap.Before().axis != Axis::X || width > kWidestOfTypewriter * size) return false;
  const CJXQDFLR_FloatRange rows = gap.RowsAcross();
  const auto is_beside = [&](const CJXQDFLR_Rect& box) {
    return RangesOverlap(box.Vertical(), rows, Touching::DoesNotCount);
  };
  const auto begins_before = [&](const CJXQDFLR_Rect& box) { return box.left < begin && is_beside(box); };

  const BoxesByStart& boxes =
      region.Keep<UntilEdited<BoxesByStart>>().Get(region.job(), [&] { return BoxesByStart(region); });
  const auto left = [](const BoxesByStart::Start& start) { return start.box.left; };
  // The walk starts at the first box that begins at or behind the gap's start and ends one font
  // size behind the gap's end. With size 10 and a gap from 100 to 104, boxes that begin from 100
  // up to, but not at, 114 are looked at.
  for (auto at = std::ranges::lower_bound(boxes.all, begin, {}, left);
       at != boxes.all.end() && at->box.left - begin < width + size; ++at) {
    if (!is_beside(at->box)) continue;
    const CJXQDFLR_TextElement* text = AsTextElement(at->element);
    // One box that fails is enough to keep the gap: a picture or other non-text, a text whose page
    // object has nothing in these rows before the gap, or, where the blank is over 0.45 font
    // sizes, a font without fixed pitch. The lookup with at() finds its key because the
    // constructor entered every element's index.
    if (!text || !std::ranges::any_of(boxes.of_object.at(text->GetPageObjectIndex()), begins_before) ||
        (width > kWidestBlank * size && !text->GetFontUtils().IsFixedPitch(text->GetTextObject()))) {
      return false;
    }
  }
  return true;
}

// A line that ends in ");" passes in any font. A lone semicolon or brace is weaker evidence, so
// the line's first element must then be text of fixed pitch.
bool IsStatement(const ColumnTextLine& line) {
  if (line.items.empty()) return false;
  const std::u16string_view end = line.items.back().text;
  if (end.ends_with(u");")) return true;
  const CJXQDFLR_TextElement* text = AsTextElement(line.elements.front());
  return IsOneOf(line.items.back().LastChar(), U";{}") && text &&
         text->GetFontUtils().IsFixedPitch(text->GetTextObject());
}

}  // namespace

bool IsInsideProgram(const Gap& gap) {
  constexpr int kFewest = 3;
  constexpr float kMostLines = 0.75f;
  if (gap.Before().axis != Axis::X) return false;
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(gap.Region(), gap.RowsAcross());
  const auto statements = std::ranges::count_if(lines, IsStatement);
  // At least three statements, and more than half of the lines: 3 of 5 pass, 3 of 6 do not.
  if (statements < kFewest || 2 * statements <= std::ssize(lines)) return false;
  // Two programs side by side both have their semicolons, and are mostly painted one after the other.
  const auto before = std::ranges::count_if(
      gap.Spaces(), [](const LineGapPair& space) { return space.Left().LastChar() == ';'; });
  // Without any line pair across the gap this is false, since 0 is not below 0.
  return 2 * before < std::ssize(gap.Spaces()) && gap.FlowJoinShare() > kMostLines;
}

void CJXQDFLR_NoSence_FOFilter(GapRun& run) {
  run.CloseIf([&](const Gap& gap) {
    // A gap exactly as wide as the tolerance is not closed by this first test. The second one
    // looks only at gaps that passed it.
    return GetBlockPairGapTolerance(run.Region(), gap.Before(), gap.After(), GapTolerance::kWide,
                                    run.Unit()) > gap.Width() ||
           IsBlankInEachText(gap);
  });
}

bool CJXQDFLR_GroupRect_FOFilter(const Gap& gap) {
  const Axis axis = gap.Before().axis;
  const CJXQDFLR_FloatRange along = gap.Range(), across = gap.RowsAcross();
  const auto bridges = [&](const CJXQDFLR_Rect& group) {
    return Along(group, axis).Contains(along) &&
           RangesOverlap(Across(group, axis), across, Touching::DoesNotCount);
  };
  // Groups are asked for by their vertical range, which is the rows for a gap between columns and
  // the gap itself for one between rows.
  return std::ranges::any_of(InLinePieceGroups(gap.Region(), axis == Axis::X ? across : along), bridges);
}

}  // namespace layout::ColumnSplit
