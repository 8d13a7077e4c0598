// Where a moved section sticks, and the outlines of what is dragged, which the application paints.

#include <algorithm>
#include <cmath>

#include "editors/section/controller/drag_geometry.h"
#include "editors/section/controller/section_controller.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
using editors::kFrameMargin;
using editors::TurnedBox;
namespace section_flag = editors::section_flag;

// Gathers the page frames, margin included, of the items a moved section can stick to. A section
// counts unless it is deleted, flagged empty or the focused one itself, since a section would
// otherwise meet its own lines. An item without a section counts only if its first line holds
// objects. The PDF page is dereferenced unchecked, so callers test it first.
std::vector<CJXQ_FloatRect> Controller::FramesAroundFocus(const Page& page) {
  std::vector<Rect> frames;
  for (const editors::PageItem& item : ItemsOf(&page)) {
    const bool counts = item.section ? !item.section->IsDeleted() && item.section != focus_ &&
                                           !item.section->HasFlag(section_flag::kEmpty)
                                     : !item.box->lines.empty() && !item.box->lines[0].objects.empty();
    if (counts) frames.push_back(item.Turned(*page.PageViewGetPDFPage()).OnPage(kFrameMargin));
  }
  return frames;
}

// The index alone tells the direction of a guide, so RectGuideLines has to list its three vertical
// lines first: 0 to 2 are compared by x, those from 3 on by y.
bool Controller::IsGuideAligned(Page* page, const pdf::EditGuideLine& guide, int index) {
  constexpr float kSameLinePixels = 0.8f;
  constexpr int kVerticalLines = 3;
  if (!page || !page->PageViewGetPDFPage()) return false;
  // Dividing by the view scale keeps the tolerance equal on the screen: at scale 2 the lines may
  // differ by less than 0.4 page units.
  const float tolerance = kSameLinePixels / editors::ViewScale(*page);
  const bool is_vertical = index < kVerticalLines;
  const float at = is_vertical ? guide.from.x : guide.from.y;
  return std::ranges::any_of(FramesAroundFocus(*page), [&](const Rect& frame) {
    return std::ranges::any_of(is_vertical ? editors::LinesAcross(frame) : editors::LinesUp(frame),
                               [&](float edge) { return std::abs(at - edge) < tolerance; });
  });
}

void Controller::ShowMetGuides(Page& page, const Rect& frame) {
  std::vector<pdf::EditGuideLine> met;
  const std::vector<pdf::EditGuideLine> guides = RectGuideLines(frame);
  for (size_t i = 0; i < guides.size(); ++i) {
    if (!IsGuideAligned(&page, guides[i], static_cast<int>(i))) continue;
    met.push_back(guides[i]);
    met.back().page_index = page.PageViewGetPageIndex();
  }
  // Sent even if no guide is met: the empty list tells the host that none is to be shown now.
  environment_.GetHost().HostEditNotify({.code = pdf::EditNotice::ShowGuides, .payload = std::move(met)});
}

// Moves the caller's rectangle by a distance in the section's own axes and reports the guides met
// there, without sticking to any. If a condition fails, the rectangle stays as it was.
void Controller::ReportSnapGuides(Page* page, float dx, float dy, Rect& rect) {
  if (!page || !focus_ || !moving_ || !page->PageViewGetPDFPage()) return;
  rect.Translate(dx, dy);
  ShowMetGuides(*page, TurnedBox(rect, focus_->GetAngle(), *page->PageViewGetPDFPage()).OnPage(kFrameMargin));
}

// Moves the rectangle in two steps, both through page axes because the guide lines are upright on
// the page: first by what each axis makes of the movement, then by a jump to a near line on an
// axis that is free. `by` and the rectangle are in the section's own axes.
void Controller::SnapMovedRect(Page* page, Point by, Rect& rect) {
  const CJXQPDF_Page* pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  if (!focus_ || !moving_ || !pdf_page) return;
  const float angle = focus_->GetAngle();
  // At scale 2 a line attracts from 3.25 page units away, which looks the same as 6.5 units at
  // scale 1.
  const float reach = 6.5f / editors::ViewScale(*page);
  const auto move = [&](Point on_page) {
    const Point own = editors::FromPageAxes(angle, on_page);
    rect.Translate(own.x, own.y);
  };
  const auto frame = [&] { return TurnedBox(rect, angle, *pdf_page).OnPage(kFrameMargin); };

  const Point on_page = editors::ToPageAxes(angle, by);
  // An axis that let go in this step must not look for a line below, or the line just left, still
  // near, could catch it again at once.
  std::array<bool, 2> came_loose{};
  move(
      {snaps_[0].Follow(on_page.x, reach, came_loose[0]), snaps_[1].Follow(on_page.y, reach, came_loose[1])});

  std::vector<float> across, up;
  for (const Rect& other : FramesAroundFocus(*page)) {
    for (const float line : editors::LinesAcross(other)) across.push_back(line);
    for (const float line : editors::LinesUp(other)) up.push_back(line);
  }
  // Taken after the first move and before the jumps, so both axes measure their distance from the
  // same frame.
  const Rect moved = frame();
  const auto jump = [&](size_t axis, std::span<const float> lines, std::span<const float> others) {
    if (snaps_[axis].held || came_loose[axis]) return 0.0f;
    const std::optional<float> distance = editors::NearestLine(lines, others, reach);
    return distance ? snaps_[axis].Hold(*distance) : 0.0f;
  };
  move({jump(0, editors::LinesAcross(moved), across), jump(1, editors::LinesUp(moved), up)});

  ShowMetGuides(*page, frame());
}

// Sends the host the outlines of what is being moved, turned or resized on this page. The early
// returns send nothing at all, so outlines reported before are not replaced by them.
void Controller::ReportDragOutline(Page* page) {
  const CJXQPDF_Page* pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  if (!pdf_page || !(moving_ || rotating_ || IsResizing())) return;
  const CJXQ_FloatRect& page_box = pdf_page->GetBBox();
  std::vector<pdf::EditFrameRecord> outlines;
  const auto add = [&](const Rect& rect, const CJXQ_Matrix& turn) {
    pdf::EditFrameRecord outline{.quad = CJXQ_Quad::FromRect(rect.Normalized()),
                                 .color = colors_[static_cast<size_t>(editors::SectionColor::DragOutline)],
                                 .page_index = page->PageViewGetPageIndex()};
    outline.quad.Transform(turn);
    outlines.push_back(outline);
  };

  if (multi_select_) {
    if (page != current_page_) return;
    if (!rotating_) {
      // The drag rectangle is in page coordinates already and needs no turn.
      add(drag_rect_, {});
    } else {
      const CJXQ_Matrix turn = MakeRectCenterRotationMatrix(selection_rect_, rotate_angle_);
      for (const Section* section : CollectMarkedSections(page)) {
        const TurnedBox box = section->GetTurnedBox();
        // The section's own turn comes first, then that of the whole selection about its common
        // centre. In the other order the sections would not turn as one group.
        add(box.Rect(kFrameMargin), box.ToPage() * turn);
      }
    }
  } else {
    if (!focus_ || focus_->GetPageView() != page) return;
    const CPDFSDK_Annot* annot = focus_->GetAnnot();
    const bool is_callout = annot && annot->GetPDFAnnot() && AnnotIsFreeTextCallout(*annot->GetPDFAnnot());
    const TurnedBox box(focus_->GetSavedRect(), focus_->GetAngle(), *pdf_page);
    if (focus_->GetSavedRect() == Rect{}) return;
    CJXQ_Matrix turn = box.ToPage();
    if (rotating_) turn.Concat(MakeRectCenterRotationMatrix(page_box, rotate_angle_));
    // A callout is outlined by its bare rectangle, other sections with the margin of their frame.
    add(is_callout ? box.Rect() : box.Rect(kFrameMargin), turn);
  }
  environment_.GetHost().HostEditNotify({pdf::EditNotice::ShowOutlines, std::move(outlines)});
}
