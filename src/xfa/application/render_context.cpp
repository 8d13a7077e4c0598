/*
 * Draws the shown content items of one page onto a device in slices. StartRender stores the target
 * and flattens the page's layout tree into a list; each DoRender goes on from next_ until the list
 * ends or the pause asks it to stop. Form, graphics and items are held by bare pointers, so they
 * must outlive the rendering. After StopRender the list is empty and DoRender reports kDone at
 * once.
 */
#include "xfa/application/render_context.h"

#include <algorithm>
#include <cmath>

#include "graphics/device/render_device.h"
#include "xfa/application/read_form.h"
#include "xfa/model/node.h"
#include "xfa/pages/layout_processor.h"

namespace {

// Edges that merely touch don't count: 0 to 10 and 10 to 20 give 10 > 10, which is false. A box
// without width or height thus overlaps nothing.
bool Overlap(const xfa::Box& a, const xfa::Box& b) {
  return std::min(a.Right(), b.Right()) > std::max(a.x, b.x) &&
         std::min(a.Bottom(), b.Bottom()) > std::max(a.y, b.y);
}

// A parent comes before its children, so they are drawn over it. Items that aren't shown are still
// searched for shown ones below them.
void CollectShown(CXFA_LayoutItem& parent, xfa::LayoutStatus where,
                  std::vector<CXFA_ContentLayoutItem*>& items) {
  for (CXFA_LayoutItem* item = parent.GetFirstChild(); item; item = item->GetNextSibling()) {
    CXFA_ContentLayoutItem* const content = item->AsContent();
    if (content && content->IsShown(where)) items.push_back(content);
    CollectShown(*item, where, items);
  }
}

}  // namespace

bool CJXQ_Graphics::Create(CJXQ_RenderDevice& device) {
  if (device_) return false;
  device_ = &device;
  return true;
}

std::optional<xfa::Box> CJXQ_Graphics::GetClipRect() const {
  if (!device_) return std::nullopt;
  const CJXQ_IntRect box = device_->GetClipBox();
  return xfa::Box{.x = static_cast<float>(box.left),
                  .y = static_cast<float>(box.top),
                  .width = static_cast<float>(box.right - box.left),
                  .height = static_cast<float>(box.bottom - box.top)};
}

bool CJXQ_Graphics::SetClipRect(const xfa::Box& rect) {
  const auto pixel = [](float value) { return static_cast<int>(std::lround(value)); };
  if (!device_) return false;
  device_->SetClipRect({pixel(rect.x), pixel(rect.y), pixel(rect.Right()), pixel(rect.Bottom())});
  return true;
}

void CXFA_RenderContext::StartRender(xfa::ReadForm& form, int page, CJXQ_Graphics& graphics,
                                     const CJXQ_Matrix& matrix, xfa::LayoutStatus where,
                                     Highlight highlight) {
  form_ = &form;
  graphics_ = &graphics;
  matrix_ = matrix;
  highlight_ = std::move(highlight);
  items_.clear();
  next_ = 0;
  const xfa::Box clip = graphics.GetClipRect().value_or(xfa::Box());
  // Item boxes are in page coordinates, so the clip is taken back there once instead of moving
  // each box to the device.
  const CJXQ_FloatRect on_page = matrix.InverseOrIdentity().TransformRect(
      CJXQ_FloatRect::FromCorners(clip.x, clip.y, clip.Right(), clip.Bottom()));
  clip_ = {on_page.left, on_page.bottom, on_page.Width(), on_page.Height()};
  if (IXFA_LayoutPage* const laid_out = form.GetLayout().GetPageAt(page))
    CollectShown(static_cast<CXFA_ContainerLayoutItem&>(*laid_out), where, items_);
}

// Lines have no width or no height, but show all the same.
bool CXFA_RenderContext::IsInClip(CXFA_ContentLayoutItem& item) const {
  constexpr float kThinnest = 0.01f;
  xfa::Box box = item.GetItemRect(/*relative=*/false);
  const bool is_point = box.width <= 0 && box.height <= 0;
  if (is_point) return false;
  box.width = std::max(box.width, kThinnest);
  box.height = std::max(box.height, kThinnest);
  return Overlap(box, clip_);
}

xfa::RenderStatus CXFA_RenderContext::DoRender(IJXQ_Pause* pause) {
  constexpr int kItemsBetweenPauses = 30;
  for (int handled = 0; next_ < items_.size();) {
    CXFA_ContentLayoutItem& item = *items_[next_++];
    if (IsInClip(item)) {
      form_->DrawItem(item, *graphics_->GetDevice(), matrix_);
      if (highlight_ && item.GetFormNode().Is(XfaElement::kField)) highlight_(item);
    }
    // Items outside the clip count too. The pause is first asked after the 31st item of a call,
    // then after each further one.
    if (++handled > kItemsBetweenPauses && pause && pause->NeedToPauseNow())
      return xfa::RenderStatus::kPaused;
  }
  return xfa::RenderStatus::kDone;
}
