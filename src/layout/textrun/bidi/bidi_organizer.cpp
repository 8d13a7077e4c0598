/*
 * Brings the runs of a line into reading order when it mixes right-to-left and left-to-right text.
 * The first step splits the runs by direction while counting characters, lets the counts decide
 * the direction of the line, and then marks the runs that go against it; vertical Mongolian text
 * is handled after that. The later steps work on the result: one joins Latin runs again, the other
 * unites overlapping right-to-left runs and sorts the line for the last time. All state lies in
 * the line and its elements, so the steps depend on being called in that order.
 */
#include "layout/textrun/bidi/bidi_organizer.h"

#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/char_direction.h"
#include "layout/textrun/bidi/direction.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

bool IsFlowOrRun(const Element& child) {
  return (child.GetContentsKind() == ContentsKind::kTextRun ||
          child.GetContentsKind() == ContentsKind::kFlow) &&
         !child.Is(StructureType::kCluster) && !child.Is(StructureType::kDecoration);
}

// Tells readers of single runs from which end of the line each is read.
void MarkRunsAgainstLine(const LineEdit& line) {
  const bool is_leftwards = IsReadLeftwards(line.element);
  for (Element* child : line.children) {
    if (child->Is(StructureType::kDecoration) || child->Is(StructureType::kCluster) ||
        IsReadLeftwards(*child) == is_leftwards) {
      continue;
    }
    child->SetAttr(attr::kDirection, is_leftwards ? RunDirection::kFromEnd : RunDirection::kFromStart);
  }
}

// Text recognised in graphics runs as its first letter does.
void CountActualText(const Element& element, DirectionCounts& counts) {
  const CJXQDFLR_ElementPartList* parts = element.FindPartList();
  const CJXQ_WideString text = parts ? parts->CollectEntryTexts() : CJXQ_WideString();
  for (const char16_t c : text) {
    ++counts.examined;
    const PageDirection direction = CharOrientationCode(c);
    if (direction == PageDirection::kLeft) counts.right_to_left += std::ssize(text);
    if (direction != PageDirection::kNone) break;
  }
}

void OrganizeBidiRuns(LineEdit& line) {
  // Oblique and vertical lines are left alone here, whatever their text.
  const WritingDirection direction = line.element.GetOrientation().GetWritingDirection();
  if (line.element.GetOrientation().GetRotation() == BlockRotation::kOblique ||
      (direction != WritingDirection::kLeftToRight && direction != WritingDirection::kRightToLeft)) {
    return;
  }
  DirectionCounts counts;
  // Walks a copy of the list, since splitting a run can change the line's children.
  for (Element* child : StructureList(line.children)) {
    if (!IsFlowOrRun(*child)) continue;
    if (child->Is(StructureType::kActualText)) {
      CountActualText(*child, counts);
    } else {
      SplitRunsByDirection(line, *child, counts);
    }
  }
  if (counts.examined == 0) return;
  // The direction of the line must be settled first: the marks are given by comparing each run
  // with it. In a leftward line a Latin run is marked as read from the end.
  DecideContainerDirection(line, counts);
  MarkRunsAgainstLine(line);
}

// What lies within the one along the line, or the other way round.
bool IsNested(CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b) { return a.Contains(b) || b.Contains(a); }

}  // namespace

void CJXQDFLR_TextRun_BidiOrganizer::Process(LineEdit& line) {
  OrganizeBidiRuns(line);
  OrganizeMongolianRuns(line);
}

void CJXQDFLR_TextRun_BidiOrganizer::RestoreRuns(LineEdit& line) { JoinLatinRuns(line); }

void CJXQDFLR_TextRun_BidiOrganizer::MergeRightToLeftLines(LineEdit& line) {
  StructureList runs = line.Gather(
      [](const Element& child) { return child.Is(StructureType::kSpan) && IsReadLeftwards(child); });
  // One run with children of its own is enough to skip the uniting; the line is still sorted
  // below.
  if (runs.size() > 1 && std::ranges::all_of(runs, &Element::IsLeaf)) {
    const ReadingFrame frame = line.FrameOf(*runs.front());
    SortElementsByOrientation(runs, frame, kLineStart);
    // Each group starts at `first` and takes in the following runs as long as one range along the
    // line contains the other. The box grows with each run, so the next is compared with the whole
    // group. `next` stops at the first run that does not fit, which starts the next group.
    for (size_t first = 0, next = 1; first < runs.size(); first = next++) {
      StructureList group{runs[first]};
      CJXQDFLR_Rect box = BoxOf(*runs[first], frame);
      for (; next < runs.size(); ++next) {
        const CJXQDFLR_Rect next_box = BoxOf(*runs[next], frame);
        if (!IsNested(frame.Along(box), frame.Along(next_box))) break;
        box.Union(next_box);
        group.push_back(runs[next]);
      }
      if (group.size() < 2) continue;
      // The kind is taken before the runs are fused and given back together with the sorted
      // content, so a mark drawn apart ends up beside its letter.
      const ContentsKind kind = group.front()->GetContentsKind();
      Element& united = line.Fuse(group);
      ElementList content(Content(united).begin(), Content(united).end());
      SortElementsByOrientation(content, frame, kLineStart);
      united.GetContents().SetChildren(std::move(content), kind, united.GetOrientation());
    }
  }
  line.Sort();
  SortAsRead(line);
}

}  // namespace layout
