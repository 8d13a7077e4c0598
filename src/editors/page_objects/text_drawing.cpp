// What shows around a text object while it is pointed at or edited.

#include <algorithm>

#include "editors/page_objects/text_editing.h"
#include "graphics/device/render_device.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"
#include "pdf/page/text_object.h"

namespace {

constexpr std::uint32_t kTextFrame = 0xFF000000, kActiveTextFrame = 0xFF325EC3;
constexpr std::uint32_t kSelectedText = 0x7D3383B7;

}  // namespace

// The box has the extent of the font, not of the glyph.
std::optional<CJXQ_FloatRect> CPDFSDK_TextPageObject::GetItemBox(int item) const {
  const auto box = GetText().GetCharBox(item, nullptr, pdf::CharExtent::Font);
  return box ? std::optional(box->box) : std::nullopt;
}

// Characters that follow each other closely, on one line, share a box.
std::vector<CJXQ_FloatRect> CPDFSDK_TextPageObject::GetSelectionRects(int first, int last) const {
  constexpr float kSharedHeight = 0.4f, kWidestGap = 1.5f;
  std::vector<CJXQ_FloatRect> rects;
  const int count = GetText().CountItems();
  // The ends may come in either order and lie outside the items: 5 and 2 give items 2 to 5, and -1
  // counts as 0. An empty text gives no rectangles.
  for (int i = std::max(std::min(first, last), 0); i <= std::min(std::max(first, last), count - 1); ++i) {
    const std::optional<CJXQ_FloatRect> box = GetItemBox(i);
    if (!box || GetText().GetItems()[i].IsKerning()) continue;
    // Only the last rectangle is compared, as it has grown so far, so a new line or a wide gap
    // starts another one.
    if (!rects.empty() && rects.back().VerticalOverlapAtLeast(*box, kSharedHeight) &&
        rects.back().HorizontalGapWithinRatio(*box, kWidestGap)) {
      rects.back().Union(*box);
    } else {
      rects.push_back(*box);
    }
  }
  return rects;
}

void CPDFSDK_TextPageObject::DrawCaret(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device) const {
  constexpr float kShorter = 0.05f;  // of the character's height, at both ends
  const int count = GetText().CountItems();
  const bool at_end = caret_ >= count;
  const std::optional<CJXQ_FloatRect> box = GetItemBox(at_end ? count - 1 : caret_);
  // Only a text without items goes on without a box. Its caret stands at the left edge of rect_.
  if (!box && count > 0) return;
  const float x = std::clamp(!box ? rect_.left : at_end ? box->right : box->left, rect_.left, rect_.right);
  // A character 10 high takes 0.5 off each end. The ends themselves come from rect_, so the caret
  // is as tall as the whole text.
  const float shorter = (box ? box->Height() : 0) * kShorter;
  device.DrawHairline(page_to_device.Transform({x, rect_.bottom + shorter}),
                      page_to_device.Transform({x, rect_.top - shorter}), kTextFrame);
}

void CPDFSDK_TextPageObject::OnDraw(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device) {
  // GetRect() also fills rect_ if it was empty, and the code below and DrawCaret() read rect_
  // directly.
  if (IsRemoved() || !has_visible_text_ || GetRect().IsEmpty()) return;
  const CJXQ_StrokeStyleData hairline{.line_width = 0, .dashes = {}};
  CJXQ_FloatRect frame = rect_.Normalized();
  frame.Inflate(0.5f, 0.5f);
  CJXQ_PathData path;
  path.AppendRect(frame.left, frame.bottom, frame.right, frame.top);
  device.DrawPath(path, &page_to_device, &hairline, {},
                  selected || editing_ || hovered_ ? kActiveTextFrame : kTextFrame, {});
  // A press sets only anchor_, and end_ follows with a drag, so a mere click shows the caret and
  // no selection.
  const bool shows_selection = anchor_ >= 0 && end_ >= 0;
  if (editing_ && !shows_selection && caret_visible_ && !selected && caret_ >= 0)
    DrawCaret(device, page_to_device);
  if (!shows_selection) return;
  for (const CJXQ_FloatRect& rect : GetSelectionRects(anchor_, end_)) {
    CJXQ_PathData area;
    area.AppendRect(rect.left, rect.bottom, rect.right, rect.top);
    device.DrawPath(area, &page_to_device, &hairline, kSelectedText, kSelectedText,
                    {.rule = pdf::FillRule::Winding});
  }
}
