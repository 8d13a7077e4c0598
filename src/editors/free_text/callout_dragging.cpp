// While a part of a note is dragged only outlines show. What it ends as is one undo item.

#include <algorithm>

#include "editors/free_text/callout_undo.h"
#include "editors/free_text/free_text_controller.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using Controller = CJXQPDF_FreetextEditCtrl;
using editors::NoteHit;
using editors::NoteMove;
using editors::NotePart;

namespace {

// A box that is on the page stays there.
CJXQ_PointF KeepOnPage(const CJXQ_FloatRect& page, const CJXQ_FloatRect& box, CJXQ_PointF by) {
  // A box that already sticks out may go anywhere. The test also keeps each lower limit of the
  // clamps at or below its upper one. With a page from 0 to 600 and a box from 500 to 580, x may
  // change by -500 to 20, so a pull of 50 moves it by 20.
  if (!page.ContainsRect(box)) return by;
  return {std::clamp(by.x, page.left - box.left, page.right - box.right),
          std::clamp(by.y, page.bottom - box.bottom, page.top - box.top)};
}

// The box alone, or with the tip and the knee, for drags that take the line along.
CJXQ_FloatRect BoundsOf(const CalloutGeometry& geometry, bool with_line) {
  CJXQ_FloatRect bounds = geometry.text_box;
  if (!with_line) return bounds;
  for (const CJXQ_PointF point : {geometry.arrow, geometry.knee}) bounds.UnionPoint(point.x, point.y);
  return bounds;
}

}  // namespace

// Sets up the drag that StepDrag and FinishDrag go on with. Everything is measured in the note's
// upright coordinates, in which a turned box is a plain rectangle, so the page's box is brought
// there too.
void Controller::BeginDrag(Note& note, const NoteHit& hit, Point upright) {
  const CJXQ_FloatRect page = note.GetTurnedBox().FromPage().TransformRect(note.GetPDFPage()->GetBBox());
  NoteMove move{.by = {}, .font_size = note.GetEdit().GetFontSize(), .is_callout = note.IsCallout()};
  // All is captured by value, because note_drag_ calls this long after BeginDrag has returned.
  // Each step starts from the geometry at the press, so roundings and limits of earlier steps do
  // not add up.
  const auto reshape = [page, hit, move](const Geometry& start, Point by) {
    const bool moves_line = hit.part == NotePart::Line;
    NoteMove step = move;
    step.by = by;
    // Grips are not held to the page here; only moves are, further down.
    if (hit.part == NotePart::Grip) {
      if (hit.grip == editors::kTipGrip) return editors::MoveTip(start, step);
      return hit.grip == editors::kKneeGrip ? editors::MoveKnee(start, step)
                                            : editors::ResizeBox(start, hit.grip, step);
    }
    // A press on the line moves box and line together, so both have to stay on the page. A press
    // inside the box moves the box without the tip, and then only the box counts.
    step.by = KeepOnPage(page, BoundsOf(start, moves_line), by);
    return moves_line ? editors::MoveWhole(start, step) : editors::MoveBox(start, step);
  };
  dragged_ = hit;
  note_drag_.emplace(note.GetCalloutGeometry(), upright, reshape);
  hit.part == NotePart::Grip ? SetGripCursor(note, hit.grip) : SetMoveCursor();
}

// Needs a focused note and a drag that BeginDrag has started.
void Controller::StepDrag(Point upright) { ShowDrag(*GetFocusNote(), note_drag_->Step(upright)); }

void Controller::FinishDrag(Point upright) {
  Note& note = *GetFocusNote();
  // Copied before the reset below, which destroys the drag and its start.
  const Geometry before = note_drag_->Start();
  const std::optional<Geometry> after = note_drag_->Finish(upright);
  note_drag_.reset();
  HideDrag();
  // An arrow that would end under its own box stays where it was.
  if (after && *after != before && !(note.IsCallout() && editors::IsTipCovered(*after)))
    RecordNoteDrag(note, before, *after);
  RepaintPageArea(note.GetPageView(), {}, 0);
}

// Picks the undo item by the part that was pressed, which BeginDrag left in dragged_: one for a
// point of the line, one for the box, or one for both. The new geometry is not set on the note
// here; it is handed over within the item.
bool Controller::RecordNoteDrag(Note& note, const Geometry& before, const Geometry& after) {
  page_modified_ = true;
  const bool is_resized = dragged_.part == NotePart::Grip;
  // Knee and tip are the two highest grips, 8 and 9. Those below belong to the box and change its
  // plate.
  if (is_resized && dragged_.grip >= editors::kKneeGrip) {
    const auto point =
        dragged_.grip == editors::kTipGrip ? editors::CalloutPoint::Tip : editors::CalloutPoint::Knee;
    const bool is_recorded =
        RecordSectionUndo(environment_, std::make_unique<CJXQPDF_FreeTextCallOutMovePointUndoAction>(
                                            *this, note.GetId(), point, before, after));
    note.ReportToHost(pdf::AnnotationEvent::Moved);
    return is_recorded;
  }
  const Rect plate = note.GetEdit().GetPlateRect();
  Rect new_plate = plate;
  // The plate is shifted by as much as the text box, and keeps its size. If the box goes from left
  // 100, bottom 200 to left 130, bottom 190, the plate moves by 30 and -10.
  if (!is_resized) {
    new_plate.Translate(after.text_box.left - before.text_box.left,
                        after.text_box.bottom - before.text_box.bottom);
  } else if (note.IsTypewriter()) {
    // Only the sides follow the drag; top and bottom stay as they were.
    new_plate.left = after.text_box.left;
    new_plate.right = after.text_box.right;
  } else {
    new_plate = note.PlateFor(after.text_box);
  }
  auto move = std::make_unique<CSectionMoveUndoAction>(
      *this, CSectionMoveUndoAction::Plates{{note.GetId(), plate}},
      CSectionMoveUndoAction::Plates{{note.GetId(), new_plate}}, /*as_group=*/false);
  // For a callout the section's move becomes a part of a larger item, so that a single undo brings
  // back both box and line.
  if (!note.IsCallout()) return RecordSectionUndo(environment_, std::move(move));
  return RecordSectionUndo(environment_, std::make_unique<CJXQPDF_FreeTextCallOutMoveAllUndoAction>(
                                             *this, note.GetId(), std::move(move), before, after));
}

// ---- Outlines, which the application paints ----

void Controller::ShowDrag(const Note& note, const Geometry& geometry) {
  // The geometry is upright, while the host expects places on the page. The box is sent as four
  // corners, since it may be turned there.
  const int page_index = note.GetPageView()->PageViewGetPageIndex();
  const CJXQ_Matrix to_page = note.GetTurnedBox().ToPage();
  CJXQ_Quad quad = CJXQ_Quad::FromRect(geometry.text_box);
  quad.Transform(to_page);
  pdf::FormHost& host = environment_.GetHost();
  host.HostEditNotify({.code = pdf::EditNotice::ShowOutlines,
                       .payload = std::vector<pdf::EditFrameRecord>{
                           {.quad = quad, .color = colors_[3], .page_index = page_index}}});
  if (!note.IsCallout()) return;
  host.HostEditNotify({.code = pdf::EditNotice::ShowCalloutLines,
                       .payload = std::vector<pdf::CalloutLineRecord>{
                           {.points = {to_page.Transform(geometry.arrow), to_page.Transform(geometry.knee),
                                       to_page.Transform(geometry.attach)},
                            .color = colors_[3],
                            .page_index = page_index}}});
}

// Both notices go out for notes without a line too.
void Controller::HideDrag() {
  environment_.GetHost().HostEditNotify({.code = pdf::EditNotice::HideOutlines});
  environment_.GetHost().HostEditNotify({.code = pdf::EditNotice::HideCalloutLines});
}

// The callout has no editor yet, so all points are on the page already and nothing is turned. The
// tip is where the button went down; knee and attach point are computed anew from the box each
// time.
void Controller::ShowNewCallout(Page& page) {
  const Rect box = NewCalloutBox(page);
  const auto [attach, knee] = pdf::ComputeCalloutKnee(box, down_point_, pdf::kCalloutKneeLength);
  const int page_index = page.PageViewGetPageIndex();
  pdf::FormHost& host = environment_.GetHost();
  host.HostEditNotify(
      {.code = pdf::EditNotice::ShowOutlines,
       .payload = std::vector<pdf::EditFrameRecord>{
           {.quad = CJXQ_Quad::FromRect(box), .color = colors_[3], .page_index = page_index}}});
  host.HostEditNotify(
      {.code = pdf::EditNotice::ShowCalloutLines,
       .payload = std::vector<pdf::CalloutLineRecord>{
           {.points = {down_point_, knee, attach}, .color = colors_[3], .page_index = page_index}}});
}
