/*
 * Packs frames, grips, guides and angles into records and passes them through Notify to the host,
 * which does the painting. The class keeps one piece of changing state, the scale of the last
 * painting. InvalidateArea uses it to turn pixels into units of the page, and the selection frame
 * uses it to decide whether there are grips. Cursor changes and the suspending of repaints go to
 * the system handler instead.
 */
#include "editors/manager/overlay.h"

#include <algorithm>

#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/form_host.h"
#include "pdf/sdk/page_view.h"

using pdf::EditNotice;

namespace {

// Copied into the records of selections and of tables. Their arrays need at least as many entries,
// since std::ranges::copy doesn't check the size of its target, and the host reads the colours by
// position.
constexpr uint32_t kGripColors[] = {0xFFFFFFFF, 0x780D0D0D, 0x1B000000, 0xFF404040, 0x80FFFFFF, 0x40000000};

}  // namespace

pdf::EditFrameRecord editors::MakeFrameRecord(const CPDFSDK_ViewPage& page, const CJXQ_FloatRect& rect,
                                              const CJXQ_Matrix& matrix, uint32_t color, float line_width,
                                              float dash) {
  // A quad can follow a rotation exactly, where a rectangle could only grow to its bounding box.
  CJXQ_Quad quad = CJXQ_Quad::FromRect(rect);
  quad.Transform(matrix);
  return {quad, color, page.PageViewGetPageIndex(), line_width, dash};
}

void CJXQPDF_EditDrawDevice::Notify(const pdf::EditNotifyEvent& event) const {
  environment_.GetHost().HostEditNotify(event);
}

std::optional<pdf::SelectionFrameRecord> CJXQPDF_EditDrawDevice::MakeSelectionFrame(
    const CPDFSDK_ViewPage* page, float scale, const CJXQ_FloatRect& rect, float rotation) const {
  // Also serves as the test of the arguments: without a page or with a scale near zero there is no
  // grip, hence no record and no notice.
  const auto rotate_grip = page ? RotateGripRect(*page, rect, scale) : std::nullopt;
  if (!rotate_grip) return {};
  // `has_grips` goes by the scale of the last painting, not by the `scale` that was passed in.
  pdf::SelectionFrameRecord record = {.rect = rect,
                                      .rotate_grip = *rotate_grip,
                                      .rotation = rotation,
                                      .page_index = page->PageViewGetPageIndex(),
                                      .has_grips = !editors::IsNearZero(drawn_scale_),
                                      .line_color = editors::color::kOutline,
                                      .select_color = editors::color::kSelect,
                                      .frame_color = editors::color::kFrame};
  std::ranges::copy(kGripColors, record.colors);
  return record;
}

void CJXQPDF_EditDrawDevice::DrawSelectionFrame(CPDFSDK_ViewPage* page, float scale,
                                                const CJXQ_FloatRect& rect, float rotation) {
  if (const auto record = MakeSelectionFrame(page, scale, rect, rotation))
    Notify({EditNotice::ShowSelection, *record});
}

// Overwrites whatever colours the caller has set. The record is taken by value, so the caller's
// copy stays unchanged.
void CJXQPDF_EditDrawDevice::PostTable(pdf::TableOverlayRecord record, bool is_edited) const {
  record.line_color = editors::color::kOutline;
  record.select_color = editors::color::kSelect;
  record.frame_color = editors::color::kFrame;
  std::ranges::copy(kGripColors, record.colors);
  record.selected_cell_color = editors::color::kSelectedCell;
  Notify({is_edited ? EditNotice::ShowTable : EditNotice::ShowTableControls, std::move(record)});
}

void CJXQPDF_EditDrawDevice::PostNotice(EditNotice notice) const { Notify({notice}); }

void CJXQPDF_EditDrawDevice::PostFrameList(const CPDFSDK_ViewPage& page,
                                           std::vector<pdf::EditFrameRecord> frames) const {
  // Chosen before the next line, which makes an empty list non-empty: the host still needs one
  // record to learn which page has no frames.
  const EditNotice notice = frames.empty() ? EditNotice::SetEmptyFrame : EditNotice::SetFrames;
  if (frames.empty()) frames.emplace_back().page_index = page.PageViewGetPageIndex();
  Notify({notice, std::move(frames)});
}

void CJXQPDF_EditDrawDevice::PostHoverFrame(const CPDFSDK_ViewPage& page, const CJXQ_FloatRect& rect,
                                            uint32_t color) const {
  Notify({EditNotice::ShowHover,
          std::vector<pdf::EditFrameRecord>{editors::MakeFrameRecord(page, rect, {}, color)}});
}

void CJXQPDF_EditDrawDevice::PostOutlines(const CPDFSDK_ViewPage& page,
                                          std::span<const editors::Outline> outlines, uint32_t color) const {
  // Unlike PostFrameList, an empty list sends nothing at all.
  if (outlines.empty()) return;
  std::vector<pdf::EditFrameRecord> frames;
  for (const editors::Outline& outline : outlines)
    frames.push_back(editors::MakeFrameRecord(page, outline.rect, outline.matrix, color));
  Notify({EditNotice::ShowOutlines, std::move(frames)});
}

void CJXQPDF_EditDrawDevice::PostGuideLines(std::vector<pdf::EditGuideLine> guides) const {
  Notify({EditNotice::ShowGuides, std::move(guides)});
}
void CJXQPDF_EditDrawDevice::PostRotationAngle(const pdf::RotationAngleRecord& angle) const {
  Notify({EditNotice::ShowAngle, angle});
}
// A point is 1/72 inch and a pixel 1/96 inch, hence the factor 96 / 72. A zoom of 1.5 gives a
// scale of about 2. A zoom near zero gives 1, so the result can be used as a divisor.
float CJXQPDF_EditDrawDevice::GetViewScale() const {
  constexpr float kPixelsPerPoint = 1.333333f;
  const float zoom = environment_.GetHost().GetViewZoom();
  return editors::IsNearZero(zoom) ? 1 : zoom * kPixelsPerPoint;
}

int CJXQPDF_EditDrawDevice::QueryHostDrawMode() const { return environment_.GetHost().GetDrawMode(); }
void CJXQPDF_EditDrawDevice::SetCursor(int cursor) const {
  environment_.GetSystemHandler().SetCursor(cursor);
}

void CJXQPDF_EditDrawDevice::InvalidateArea(const CPDFSDK_ViewPage* page, const CJXQ_FloatRect& rect,
                                            float angle) {
  constexpr float kRoomForControls = 34;  // pixels
  const CJXQPDF_Page* const pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  if (!pdf_page) return;
  CJXQ_FloatRect area = pdf_page->GetBBox();
  if (!rect.IsEmpty()) {
    // Avoids a division by zero below. The value is kept, so later selection frames have grips as
    // well.
    if (editors::IsNearZero(drawn_scale_)) drawn_scale_ = 1;
    CJXQ_FloatRect around = rect;
    // The rotate grip reaches at most 18 + 3 + 10 = 31 pixels beyond the object, which 34 covers.
    // At scale 2 the rectangle grows by 17 units on each side.
    around.Inflate(kRoomForControls / drawn_scale_, kRoomForControls / drawn_scale_);
    // Has to come before Intersect: `area` is still the whole page here, and the turn is about its
    // centre.
    if (!editors::IsNearZero(angle)) around.Transform(MakeRectCenterRotationMatrix(area, angle));
    area.Intersect(around);
  }
  environment_.FormFillEnvRepaintRect(page->page, area);
}

// Each call needs a matching EndNoRefresh; editors::NoRefresh pairs them even on an early return.
void CJXQPDF_EditDrawDevice::BeginNoRefresh() const { environment_.GetSystemHandler().SuspendRepaint(); }
void CJXQPDF_EditDrawDevice::EndNoRefresh() const { environment_.GetSystemHandler().ResumeRepaint(); }
