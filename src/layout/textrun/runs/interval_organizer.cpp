#include "layout/textrun/runs/interval_organizer.h"

#include "layout/elements/content_element.h"

namespace layout {
namespace {

bool HasDirection(BlockOrientation orientation) {
  return orientation.GetRotation() != BlockRotation::kOblique &&
         orientation.GetWritingDirection() != WritingDirection::kUndetermined &&
         orientation.GetWritingDirection() != WritingDirection::kOblique;
}

}  // namespace

void CJXQDFLR_TextRun_IntervalOrganizer::Process(LineEdit& line) {
  constexpr float kWideGap = 0.6f;  // of the run's height
  // Dots stand further apart than words, as in a leader. Each pair of them makes the run wider set.
  constexpr float kMoreForDots = 1.5f;

  for (CJXQDFLR_StructureElement* run : line.Runs()) {
    if (!HasDirection(run->GetOrientation())) continue;
    line.SortContent(*run);
    const ReadingFrame frame = line.FrameOf(*run);
    float widest_gap = kWideGap * frame.Across(BoxOf(*run, frame)).Length();
    line.CutBetween(*run, [&](ElementSpan before, const CJXQDFLR_ContentElement& next) {
      if (!before.back()->IsText() || !next.IsText()) return true;
      const CJXQDFLR_Rect last_box = BoxOf(*before.back(), frame), next_box = BoxOf(next, frame);
      if (last_box.IsDotLike() && next_box.IsDotLike()) widest_gap *= kMoreForDots;
      return frame.GapAlong(last_box, next_box) >= widest_gap;
    });
  }
  line.Sort();
}

}  // namespace layout
