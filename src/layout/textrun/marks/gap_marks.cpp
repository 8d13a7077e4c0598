// Groups graphics that stand in the gaps of a line.

#include "layout/elements/element_factory.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/textrun/marks/artifact_organizer.h"
#include "layout/textrun/marks/mark_runs.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool IsMarkOrAnnotation(const Element& child) {
  return child.Is(StructureType::kDecoration) || child.Is(StructureType::kFigure) ||
         child.Is(StructureType::kAnnotation);
}

// A link belongs to the words or the picture under it, not to other marks.
bool MayJoinOthers(const Element& mark) {
  return mark.IsLeaf() && std::ranges::none_of(Content(mark), [](const CJXQDFLR_ContentElement* element) {
           return IsLinkAnnotElement(*element);
         });
}

// Before the text, in one of its gaps, or behind it; -1 for a mark that lies over text.
int SlotOf(CJXQDFLR_FloatRange mark, const CJXQDFLR_RangeList& text) {
  if (text.IsEmpty() || mark.hi < text.Front().lo) return 0;
  const int gap = text.FindContainingGap(mark);
  if (gap >= 0) return gap + 1;
  return mark.lo >= text.Back().hi ? text.Count() : -1;
}

// A mark that reaches over a word belongs to those beside the word if it largely shares their place.
bool JoinsSlot(const CJXQDFLR_Rect& mark, const CJXQDFLR_Rect& slot) {
  constexpr float kLeastShare = 0.33f;  // of the shorter one
  const float common = mark.Horizontal().Intersection(slot.Horizontal()).Length();
  return mark.Meets(slot) && !(common < kLeastShare * std::min(mark.Width(), slot.Width()));
}

}  // namespace

void CJXQDFLR_TextRun_ArtifactOrganizer::RegroupGapMarks(LineEdit& line) {
  CJXQDFLR_RangeList text;
  StructureList kept, runs;
  for (Element* child : line.children) {
    if (IsMarkOrAnnotation(*child)) continue;
    text.InsertRange(TurnedBox(line, *child).Horizontal());
    kept.push_back(child);
    if (child->Is(StructureType::kSpan) || child->Is(StructureType::kActualText) ||
        child->Is(StructureType::kCluster)) {
      runs.push_back(child);
    }
  }

  MarkGroups slots(text.Count() + 1);
  for (Element* child : line.children) {
    if (!IsMarkOrAnnotation(*child)) continue;
    const int slot = MayJoinOthers(*child) ? SlotOf(TurnedBox(line, *child).Horizontal(), text) : -1;
    (slot < 0 ? kept : slots[slot]).push_back(child);
  }
  for (StructureList& slot : slots) {
    if (slot.empty()) continue;
    CJXQDFLR_Rect box;
    for (const Element* mark : slot) box.Union(TurnedBox(line, *mark));
    const auto joins = [&](const Element* child) {
      return IsMarkOrAnnotation(*child) && MayJoinOthers(*child) && JoinsSlot(TurnedBox(line, *child), box);
    };
    std::ranges::copy_if(kept, std::back_inserter(slot), joins);
    std::erase_if(kept, joins);
  }

  const StructureList merged =
      MergeRunsIntoGroups(line, ClusterMarkRuns(line, slots, HalfOfTallest(line, runs)));
  if (merged.empty()) return;
  kept.insert(kept.end(), merged.begin(), merged.end());
  line.children = std::move(kept);
  line.Sort();
}

}  // namespace layout
