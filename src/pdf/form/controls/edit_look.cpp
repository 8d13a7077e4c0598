// How a text control looks: at rest as the field says, in use with a frame of the program's own.

#include <algorithm>

#include "graphics/device/render_device.h"
#include "pdf/form/controls/combo_box.h"
#include "pdf/form/controls/painter.h"
#include "pdf/form/controls/text_painting.h"

using pdf::ControlState;

namespace {

constexpr float kLookTolerance = 0.0001f;

// Whether anything else than white lies under the pixels.
bool CoversInk(const CJXQ_RenderDevice& device, const CJXQ_IntRect& pixels) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  CJXQ_DIBitmap shown;
  if (!shown.Create(pixels.Width(), pixels.Height(), DIB_Argb32)) return false;
  device.ReadBitmap(shown, pixels.left, pixels.top);
  for (int y = 0; y < shown.height(); ++y) {
    for (int x = 0; x < shown.width(); ++x) {
      if ((shown.GetPixel(x, y) & kWhite) != kWhite) return true;
    }
  }
  return false;
}

}  // namespace

// A repaint of a few letters says nothing about the rest of the page below, since outside its clip the device
// still shows the field itself.
bool CPWL_Edit::LiesOnInk(const pdf::ScreenCanvas& screen, const CJXQ_FloatRect& face) {
  const CJXQ_IntRect sheet{0, 0, screen.device().width(), screen.device().height()};
  const CJXQ_IntRect pixels = screen.matrix().TransformRect(face).GetOuterRect().Intersected(sheet);
  const CJXQ_IntRect fresh = pixels.Intersected(screen.device().GetClipBox());
  if (!lies_on_ink_ || fresh == pixels) lies_on_ink_ = CoversInk(screen.device(), fresh);
  return *lies_on_ink_;
}

void CPWL_Edit::Draw(pdf::Canvas& canvas) {
  const bool is_themed =
      canvas.IsScreen() && (!IsReadOnly() || GetParentWindow()) &&
      (GetAppearanceState() != ControlState::Normal || HasStateColor(ControlState::Normal));
  is_themed ? DrawThemedFrame(canvas) : CPWL_Wnd::Draw(canvas);
  DrawCombLines(canvas, is_themed);
  DrawFieldHighlight(canvas);
  DrawText(canvas, is_themed);
  if (canvas.IsScreen()) DrawOverflowMark(canvas);
}

CJXQ_FloatRect CPWL_Edit::FrameRect() const {
  CJXQ_FloatRect frame = CPWL_Wnd::GetWindowRect();
  const auto* const combo = dynamic_cast<const CPWL_ComboBox*>(GetParentWindow());
  if (!combo) return frame;
  const CJXQ_FloatRect around = combo->GetWindowRect();
  const auto border = static_cast<float>(combo->GetBorderWidth());
  return {around.left, around.right, frame.bottom - border, frame.top + border};
}

void CPWL_Edit::DrawThemedFrame(pdf::Canvas& canvas) {
  constexpr float kInset = 0.75f;
  const ControlState state = GetAppearanceState();
  const CJXQ_FloatRect frame = FrameRect(), face = FloatRectDeflatedCopy(frame, kInset);
  if (dynamic_cast<const CPWL_ComboBox*>(GetParentWindow())) {
    canvas.FillRect(face, pdf::GrayColor(1));
  } else if (date_edit_) {
    // It has painted the ground already.
  } else if (HasStateFillColor(state)) {
    const StateColor fill = GetStateFillColor(state);
    canvas.alpha = fill.alpha;
    canvas.FillRect(face, fill.color);
  } else if (LiesOnInk(static_cast<const pdf::ScreenCanvas&>(canvas), face)) {
    // What it has grown over must not show through.
    if (HasGrown()) canvas.FillRect(face, pdf::GrayColor(1));
    canvas.alpha = GetTransparency();
    canvas.FillRect(face, GetBackgroundColor());
  } else {
    canvas.FillRect(face, pdf::GrayColor(1));
  }
  pdf::WidgetBorder border;
  border.width = 0.7518797f;
  border.color = state == ControlState::Hovered ? pdf::kHoverColor : pdf::kPressedColor;
  canvas.alpha = UINT8_MAX;
  if (HasStateBorderColor(state)) {
    const StateColor own = GetStateBorderColor(state);
    border.color = own.color;
    canvas.alpha = own.alpha;
  }
  DrawBorder(canvas, frame, border);
  canvas.alpha = UINT8_MAX;
  DrawBoundsHint(canvas, frame);
}

void CPWL_Edit::DrawCombLines(pdf::Canvas& canvas, bool is_themed) {
  constexpr float kNarrowestCell = 0.5f;
  const int cells = GetEdit().GetCharArray();
  const bool has_lines =
      GetBorderStyle() == CPWL_BorderStyle::Solid || GetBorderStyle() == CPWL_BorderStyle::Dashed;
  const CJXQ_FloatRect client = GetClientRect();
  const float cell = cells > 0 ? client.Width() / static_cast<float>(cells) : 0;
  if (!has_lines || cell < kNarrowestCell) return;
  CJXQ_PathData lines;
  for (int i = 1; i < cells; ++i) {
    const float x = client.left + cell * static_cast<float>(i);
    lines.MoveTo(x, client.bottom);
    lines.LineTo(x, client.top);
  }
  const ControlState state = GetAppearanceState();
  pdf::DeviceColor color = GetBorderColor();
  if (is_themed && HasStateBorderColor(state)) {
    color = GetStateBorderColor(state).color;
  } else if (is_themed && state != ControlState::Normal) {
    color = state == ControlState::Hovered ? pdf::kHoverColor : pdf::kPressedColor;
  }
  pdf::LineStyle line{.width = static_cast<float>(GetBorderWidth())};
  if (GetBorderStyle() == CPWL_BorderStyle::Dashed) {
    line.dash = {static_cast<float>(GetBorderDash().dash), static_cast<float>(GetBorderDash().gap)};
    line.phase = static_cast<float>(GetBorderDash().phase);
  }
  canvas.Stroke(lines, color, line);
}

void CPWL_Edit::DrawText(pdf::Canvas& canvas, bool is_themed) {
  const CJXQ_PointF lift{0, GetLetterShift()};
  CJXQ_FloatRect clip = HasFlag(pdf::edit_style::kOverflow) ? CJXQ_FloatRect{} : GetClientRect();
  if (!IsMultiLine() && !clip.IsEmpty()) clip.Inflate(0, GetBorderAround());
  canvas.alpha = GetTransparency();
  pdf::DrawEditText(canvas, GetEdit(),
                    {.color = is_themed ? pdf::ColorFromRgb(0x666666) : GetTextColor(),
                     .clip = clip,
                     .offset = lift,
                     .mark_selection = [this](const CJXQ_FloatRect& area) { return ReportSelection(area); }});
  canvas.alpha = UINT8_MAX;
  if (!spelling_ || !canvas.IsScreen()) return;
  const CJXQ_PathData marks =
      GetSpellingMarks(GetEdit().GetVariableText(), *spelling_, GetEdit().GetVisibleWordRange(),
                       GetEdit().TextToEditPoint({}) + lift);
  canvas.Stroke(marks, pdf::RgbColor(1, 0, 0), {.width = 0});
}

// A dark corner with a plus tells that there is more text than shows.
void CPWL_Edit::DrawOverflowMark(pdf::Canvas& canvas) {
  constexpr float kShare = 0.25f, kLargest = 15;
  const bool overflows = overflows_vertically_ || overflows_horizontally_;
  if (!overflows || GetAppearanceState() == ControlState::Pressed || GetParentWindow()) return;
  const CJXQ_FloatRect window = CPWL_Wnd::GetWindowRect();
  const float side = std::min(std::min(window.Width(), window.Height()) * kShare, kLargest);
  if (side <= kLookTolerance) return;
  const CJXQ_FloatRect corner{window.right - side, window.right, window.bottom, window.bottom + side};
  const CJXQ_PointF centre = corner.Center();
  const float length = side / kLargest * 4.5f, thickness = side / kLargest * 0.75f;
  canvas.FillRect(corner, pdf::GrayColor(0.2f));
  canvas.FillRect({centre.x - length, centre.x + length, centre.y - thickness, centre.y + thickness},
                  pdf::GrayColor(1));
  canvas.FillRect({centre.x - thickness, centre.x + thickness, centre.y - length, centre.y + length},
                  pdf::GrayColor(1));
}
