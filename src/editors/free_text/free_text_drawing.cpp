// Draws free-text notes, their frames, and the note that is being made.

#include <algorithm>

#include "editors/free_text/free_text_controller.h"
#include "editors/section/controller/frame_drawing.h"
#include "graphics/device/render_device.h"
#include "graphics/raster/path_data.h"
#include "pdf/annot/appearance/arcs.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using Controller = CJXQPDF_FreetextEditCtrl;
namespace section_flag = editors::section_flag;

namespace {

// Gap in page units between a note's rectangle and a frame drawn around it, so that the frame does
// not touch the letters.
constexpr float kOutsideText = 3;

}  // namespace

// The content is drawn for each note on a page, but frame and grips just for the one in focus, and
// on top of it. Two matrices are in use: to_device for what lies in the axes of the text, and
// page_to_device for the callout line, whose points are stored in page coordinates.
void Controller::DrawNote(Note& note, CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device) {
  constexpr int kDarkMode = 5;
  constexpr float kFrameWidth = 0.5f, kThinOnScreen = 0.5985f, kLineWidth = 0.3f;
  const std::lock_guard lock(GetLock());
  if (!note.GetPDFPage()) return;
  const float scale = editors::ViewScale(*note.GetPageView());
  const CJXQ_Matrix turn = note.GetTurnedBox().ToPage(), to_device = turn * page_to_device;
  const bool is_dark = environment_.GetHost().GetDrawMode() == kDarkMode;
  const bool is_box_selected = note.HasFlag(section_flag::kBoxSelected);
  note.Draw(device, page_to_device, turn, colors_[is_dark ? 5 : 4], !is_box_selected);
  if (&note != focus_ || note.IsDeleted()) return;

  const pdf::Argb color = colors_[is_box_selected ? 2 : 1];
  Rect outline = note.GetRect();
  // A typed line has its frame outside even while it is edited, a text box just until editing
  // begins, and a callout not at all.
  const bool is_outside = note.IsTypewriter() || (!note.IsCallout() && !text_editing_);
  if (is_outside) outline.Inflate(kOutsideText, kOutsideText);
  CJXQ_PathData frame;
  frame.AppendRect(outline.left, outline.bottom, outline.right, outline.top);
  // Dividing by the scale keeps the line equally thin on screen: at a scale of 2 it is about 0.3
  // page units wide. The plain text box frame grows with the zoom instead.
  editors::StrokePath(device, to_device, frame, color,
                      note.IsTypewriter() || note.IsCallout() ? kThinOnScreen / scale : kFrameWidth);
  if (note.IsCallout())
    editors::StrokePath(device, page_to_device, BuildCalloutPath(note.GetPDFAnnot()), color, kLineWidth);
  if (text_editing_ || note_drag_) return;
  // The grips follow the note's own rectangle, not the inflated outline, and are computed anew
  // before they are drawn.
  ComputeHandleRects(note.GetRect());
  const auto draw_grip = [&](const Rect& grip) {
    if (grip.IsEmpty()) return;
    CJXQ_PathData circle;
    AppendArcToPath(circle, grip, 0, 360);
    editors::StrokePath(device, to_device, circle, colors_[1], kFrameWidth, pdf::kOpaqueWhite);
  };
  std::ranges::for_each(handle_rects_, draw_grip);
  std::ranges::for_each(line_grips_, draw_grip);
}

// An open editor knows the current rectangle and angle, which may be ahead of the annotation.
// Without one, the inner rectangle counts, which for a callout leaves out the line.
editors::PageItem Controller::FrameOf(const CPDFSDK_Annot& annot) const {
  if (Note* const note = FindEditor(&annot))
    return {.section = note, .rect = note->GetRect(), .angle = note->GetAngle()};
  return {.rect = AnnotGetInnerRect(*annot.GetPDFAnnot())};
}

void Controller::DrawFrame(const CPDFSDK_Annot& annot, CJXQ_RenderDevice& device,
                           const CJXQ_Matrix& page_to_device) {
  const std::lock_guard lock(GetLock());
  const Page& page = annot.GetPageView();
  if (!annot.GetPDFAnnot() || !page.PageViewGetPDFPage() || page.GetSDKDocument().IsFillInMode()) return;
  editors::PageItem frame = FrameOf(annot);
  const bool is_marked = frame.section && frame.section->HasFlag(section_flag::kMarked);
  // Either a mark or the pointer over the note is enough for a frame; a deleted note gets none in
  // either case.
  if ((!is_marked && page.GetHoveredAnnot() != &annot) || (frame.section && frame.section->IsDeleted()))
    return;
  const CJXQ_Matrix to_device = frame.Turned(*page.PageViewGetPDFPage()).ToPage() * page_to_device;
  frame.rect.Inflate(kOutsideText, kOutsideText);  // the note may have a border of its own
  editors::FramePainter(device, to_device).DrawRect(frame.rect, colors_[1]);
}

void Controller::RepaintFrame(const CPDFSDK_Annot& annot) {
  const std::lock_guard lock(GetLock());
  if (!annot.GetPDFAnnot()) return;
  if (const Note* const note = FindEditor(&annot)) return note->Repaint();
  // The angle is 0 because FrameOf gives an annotation without an editor none either.
  RepaintPageArea(&annot.GetPageView(), FrameOf(annot).rect, 0);
}

void Controller::DrawNewNote(Page& page, CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device) {
  const std::lock_guard lock(GetLock());
  // The band is in page coordinates and needs no turn. GetNewSectionRect later takes the same
  // rectangle as the new text box.
  if (is_creating_ && current_page_ == &page && !band_.IsEmpty())
    editors::FramePainter(device, page_to_device).DrawRect(band_, colors_[3]);
}
