/*
 * Parts runs at jumps to another row, and writes the baselines of a line. Cutting compares each
 * item with the box of the row gathered so far and sorts the line once all runs are done.
 * Baselines are first measured and then moved for underlines; the second step reads the shifts
 * stored by the first, so their order is fixed. Both leave oblique lines alone.
 */
#include "layout/textrun/runs/baseline_organizer.h"

#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/characters.h"
#include "layout/textrun/runs/baselines.h"

namespace layout {
namespace {

// A comma or full stop printed twice overlaps little, small as it is.
bool IsDoubledPunctuation(const LineEdit& line, const CJXQDFLR_StructureElement& run) {
  constexpr char32_t kPunctuation[] = U"',.:;、。＇，．：；｡､";
  constexpr float kLeastShare = 0.6f;
  if (Content(run).size() != 2) return false;
  const CJXQDFLR_ContentElement &first = *Content(run)[0], &second = *Content(run)[1];
  const CJXQ_WideString text = first.GetText();
  return text.size() == 1 && text == second.GetText() && IsOneOf(text[0], kPunctuation) &&
         BoxOf(first, line.frame).Intersects(BoxOf(second, line.frame)) &&
         line.SameRow(first, second, kLeastShare);
}

}  // namespace

void CJXQDFLR_TextRun_BaselineOrganizer::CutAtRowChanges(LineEdit& line) {
  const BlockOrientation orientation = line.element.GetOrientation();
  if (orientation.GetRotation() == BlockRotation::kOblique) return;
  for (CJXQDFLR_StructureElement* run : line.Runs()) {
    if (run->GetOrientation().GetWritingDirection() == WritingDirection::kRightToLeft ||
        Content(*run).empty() || IsDoubledPunctuation(line, *run)) {
      continue;
    }
    // The row starts as the box of the first item, grows with each item that joins it and starts
    // anew at a cut. A comma after a tall letter is thus compared with the whole row, not just
    // with its neighbour.
    CJXQDFLR_Rect row = BoxOf(*Content(*run)[0], line.frame);
    const StructureList pieces = line.CutBetween(*run, [&](ElementSpan, const CJXQDFLR_ContentElement& next) {
      const CJXQDFLR_Rect box = BoxOf(next, line.frame);
      const bool is_other_row = !OverlapAcrossLinesByRatio(row, box, line.frame.orientation(), 1);
      row = is_other_row ? box : row.United(box);
      return is_other_row;
    });
    // With fewer than two pieces the run keeps its orientation; otherwise each piece takes that of
    // the line.
    if (pieces.size() < 2) continue;
    for (CJXQDFLR_StructureElement* piece : pieces) ApplyBlockOrientation(*piece, orientation);
  }
  line.Sort();
}

void CJXQDFLR_TextRun_BaselineOrganizer::SetBaselines(LineEdit& line) {
  if (line.element.GetOrientation().GetRotation() == BlockRotation::kOblique) return;
  ComputeLineBaselines(line);
  CorrectBaselineUnderUnderlines(line);
}

}  // namespace layout
