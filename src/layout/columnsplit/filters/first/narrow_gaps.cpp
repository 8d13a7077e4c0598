// Closes gaps that are too narrow to mean anything: filters of filters.h.

#include <algorithm>
#include <set>

#include "layout/columnsplit/blocks/neighbour_joins.h"
#include "layout/columnsplit/filters/filters.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout::ColumnSplit {

namespace {

// A blank between words, which happens to stand at one place in all lines: each text that begins behind it
// also has words before it.
bool IsBlankInEachText(const Gap& gap) {
  constexpr float kWidestBlank = 0.45f, kWidestOfTypewriter = 1;  // in font sizes
  const ColumnContext& region = gap.Region();
  const float size = gap.FontSize();
  if (gap.Before().axis != Axis::X || gap.Width() > kWidestOfTypewriter * size) return false;
  bool may_be_wide = true;
  std::set<int> before;
  std::vector<int> behind;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_Rect box = BoxOf(region, *element);
    if (!RangesOverlap(box.Vertical(), gap.RowsAcross(), Touching::DoesNotCount)) continue;
    const float start = box.left - gap.Range().lo;
    if (start < 0) before.insert(element->GetPageObjectIndex());
    if (start >= 0 && start < gap.Width() + size) {
      const CJXQDFLR_TextElement* text = AsTextElement(element);
      if (!text) return false;
      may_be_wide = may_be_wide && text->GetFontUtils().IsFixedPitch(text->GetTextObject());
      behind.push_back(element->GetPageObjectIndex());
    }
  }
  return (may_be_wide || gap.Width() <= kWidestBlank * size) &&
         std::ranges::all_of(behind, [&](int object) { return before.contains(object); });
}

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
  if (statements < kFewest || 2 * statements <= std::ssize(lines)) return false;
  // Two programs side by side both have their semicolons, and are mostly painted one after the other.
  const auto before = std::ranges::count_if(
      gap.Spaces(), [](const LineGapPair& space) { return space.Left().LastChar() == ';'; });
  return 2 * before < std::ssize(gap.Spaces()) && gap.FlowJoinShare() > kMostLines;
}

void CJXQDFLR_NoSence_FOFilter(GapRun& run) {
  run.CloseIf([&](const Gap& gap) {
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
  return std::ranges::any_of(InLinePieceGroups(gap.Region(), axis == Axis::X ? across : along), bridges);
}

}  // namespace layout::ColumnSplit
