// Objects that cannot go straight onto the device are drawn into a buffer, which is then faded, masked
// and blended as a whole (ISO 32000-1, 11.4).
//
// PlanGroup finds out who needs that. What such a group draws on depends on its kind:
//
//   isolated       an empty buffer
//   not isolated   an empty buffer too, as long as its objects only shine through. If they blend with
//                  what lies beneath (`sees_backdrop`), a copy of that, which RemoveBackdrop takes out
//                  again afterwards; not so if the group blends as a whole
//   knockout       as above. Each object first puts back what the buffer held when the group began
//                  (KnockOut), so that the earlier objects don't show through it
//
// A form that is no group has no buffer, unless it has a soft mask. Its objects have inherited that mask, and
// must not apply it again: `masked_form_state` tells them.

#include <algorithm>

#include "pdf/core/objects/object.h"
#include "pdf/page/color/fwd.h"
#include "pdf/page/form_object.h"
#include "pdf/page/images/image_object.h"
#include "pdf/render/page/image_renderer.h"
#include "pdf/render/page/render_buffer.h"
#include "pdf/render/page/render_status.h"

namespace {

constexpr int kGroupWorkPerPixel = 3;
constexpr int kAlphaByte = 3;  // of a DIB_Argb32 pixel
constexpr int kPixelBytes = 4;

// Whether the look of the objects depends on what lies beneath them, other than by shining through.
bool BlendsWithBackdrop(const CJXQPDF_PageObjects& objects) {
  return std::ranges::any_of(objects.GetObjects(), [](const auto& object) {
    if (object->general_state.GetBlendMode() != BlendType::Normal) return true;
    const CJXQPDF_Form* form = object->IsForm() ? object->AsForm()->form.get() : nullptr;
    return form && !form->GetTransparency().isolated && BlendsWithBackdrop(*form);
  });
}

struct GroupPlan {
  bool NeedsBuffer() const { return blend != BlendType::Normal || opacity < 1 || soft_mask || is_closed; }

  BlendType blend = BlendType::Normal;
  float opacity = 1;
  const CJXQPDF_Dictionary* soft_mask = nullptr;
  bool is_closed = false;      // its objects would come out differently if drawn one by one
  bool sees_backdrop = false;  // its objects blend with what lies beneath the group
};

BlendType BlendOf(const CJXQPDF_PageObject& object, const CJXQPDF_RenderStatus& status) {
  const BlendType blend = object.general_state.GetBlendMode();
  const CJXQPDF_RenderOptions& options = status.options();
  // A highlighter would vanish on dark paper.
  if (blend == BlendType::Multiply && object.IsPath() &&
      options.ColorScheme == CJXQPDF_ColorScheme::MirroredLightness) {
    return BlendType::Screen;
  }
  if (options.Has(pdf::render_flag::kOverprint) && object.IsImage() && object.general_state &&
      object.general_state->fill_overprint && object.general_state->stroke_overprint &&
      pdf::IsMadeOfInks(*object.AsImage(), status.run().context)) {
    return BlendType::Darken;
  }
  return blend;
}

const CJXQPDF_Dictionary* SoftMaskOf(const CJXQPDF_PageObject& object, const pdf::RenderSetup& setup) {
  const CJXQPDF_ExtGStateData* state = object.general_state.Get();
  if (!state || !state->soft_mask) return nullptr;
  const CJXQPDF_ExtGStateData* outer = setup.masked_form_state;
  if (outer && outer->soft_mask == state->soft_mask && outer->soft_mask_matrix == state->soft_mask_matrix) {
    return nullptr;
  }
  const CJXQPDF_Stream* image = object.IsImage() ? object.GetSourceStream() : nullptr;
  return image && image->GetDict()->KeyExist("SMask") ? nullptr : state->soft_mask;
}

GroupPlan PlanGroup(const CJXQPDF_PageObject& object, const CJXQPDF_RenderStatus& status) {
  GroupPlan plan{.blend = BlendOf(object, status), .soft_mask = SoftMaskOf(object, status.setup())};
  const CJXQPDF_Form* form = object.IsForm() ? object.AsForm()->form.get() : nullptr;
  if (!form) return plan;

  const pdf::Transparency& transparency = form->GetTransparency();
  if (transparency.group) {
    plan.opacity = object.general_state.GetFillAlpha();
  } else {
    plan.blend = BlendType::Normal;  // its objects have inherited blend mode and opacity
  }
  plan.is_closed = transparency.knockout || (transparency.isolated && BlendsWithBackdrop(*form));
  plan.sees_backdrop = plan.NeedsBuffer() && !transparency.isolated && plan.blend == BlendType::Normal &&
                       !status.device().IsMask() && BlendsWithBackdrop(*form);
  return plan;
}

// `group` was drawn over a copy of `backdrop` and is about to be laid over it again. Where the backdrop
// is opaque that does no harm; elsewhere its share is taken out, or it would count twice.
void RemoveBackdrop(CJXQ_DIBitmap& group, const CJXQ_DIBitmap& backdrop) {
  for (int y = 0; y < group.height(); ++y) {
    uint8_t* pixel = group.RowAt(y);
    const uint8_t* below = backdrop.RowAt(y);
    for (int x = 0; x < group.width(); ++x, pixel += kPixelBytes, below += kPixelBytes) {
      const int both = pixel[kAlphaByte];
      const int old = below[kAlphaByte];
      if (old == 0 || old == 255) continue;
      const int own = std::max(both - old, 0) * 255 / (255 - old);
      pixel[kAlphaByte] = own;
      if (own == 0) continue;
      for (int i = 0; i < kAlphaByte; ++i) {
        pixel[i] = std::clamp((pixel[i] * both - below[i] * old * (255 - own) / 255) / own, 0, 255);
      }
    }
  }
}

// Puts `initial` back into `group` as far as `shape`, which lies at `rect`, covers it.
void RestoreUnder(CJXQ_DIBitmap& group, const CJXQ_DIBitmap& initial, const CJXQ_DIBitmap& shape,
                  const CJXQ_IntRect& rect) {
  for (int y = rect.top; y < rect.bottom; ++y) {
    uint8_t* pixel = group.RowAt(y) + rect.left * kPixelBytes;
    const uint8_t* old = initial.RowAt(y) + rect.left * kPixelBytes;
    const uint8_t* covers = shape.RowAt(y - rect.top);
    for (int x = 0; x < shape.width(); ++x, pixel += kPixelBytes, old += kPixelBytes) {
      if (covers[x] == 0) continue;
      const int restored = old[kAlphaByte] * covers[x];
      const int kept = pixel[kAlphaByte] * (255 - covers[x]);
      pixel[kAlphaByte] = (restored + kept) / 255;
      if (restored == 0) continue;
      for (int i = 0; i < kAlphaByte; ++i)
        pixel[i] = (old[i] * restored + pixel[i] * kept) / (restored + kept);
    }
  }
}

bool HidesWhatItCovers(const CJXQPDF_PageObject& object) {
  const CJXQPDF_ExtGStateData* state = object.general_state.Get();
  return !object.IsForm() && (!state || (state->fill_alpha >= 1 && state->stroke_alpha >= 1 &&
                                         state->blend_mode == BlendType::Normal && !state->soft_mask));
}

}  // namespace

bool CJXQPDF_RenderStatus::DrawWithGroup(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix) {
  if (setup_.shape_only) return false;
  const GroupPlan plan = PlanGroup(object, *this);
  if (!plan.NeedsBuffer()) return false;

  const CJXQ_IntRect rect = GetClippedDeviceRect(object, matrix);
  CJXQPDF_ScaledRenderBuffer buffer(run_);
  if (plan.opacity <= 0 || !run_.SpendOn(rect, kGroupWorkPerPixel) || !buffer.Setup(rect)) return true;
  std::unique_ptr<CJXQ_DIBitmap> backdrop;
  if (plan.sees_backdrop) {
    device_.ReadBitmap(buffer.bitmap(), rect.left, rect.top);
    if (device_.HasAlpha()) backdrop = buffer.bitmap().Clone();
  }

  pdf::RenderSetup setup = setup_.ChildMovedBy(buffer.matrix());
  if (plan.soft_mask && object.IsForm()) {
    const CJXQPDF_Form* form = object.AsForm()->form.get();
    setup.masked_form_state = form && !form->GetTransparency().group ? object.general_state.Get() : nullptr;
  }
  CJXQPDF_RenderStatus(run_, buffer.device(), setup).DrawObjectByType(object, matrix * buffer.matrix());
  if (backdrop) RemoveBackdrop(buffer.bitmap(), *backdrop);

  if (plan.soft_mask) {
    const auto mask = BuildSoftMask(*plan.soft_mask, rect, object.general_state->soft_mask_matrix * matrix);
    if (mask) buffer.bitmap().MultiplyAlphaMask(*mask);
  }
  if (plan.opacity < 1) buffer.bitmap().MultiplyAlphaConst(base::ToIntClamped(plan.opacity * 255));
  buffer.PutToDevice(device_, plan.blend);
  return true;
}

// In a knockout group an object replaces the earlier ones instead of showing them through.
void CJXQPDF_RenderStatus::KnockOut(CJXQPDF_PageObject& object, const CJXQ_Matrix& matrix,
                                    const CJXQ_DIBitmap& initial) {
  if (HidesWhatItCovers(object) || !BeginObject(object, matrix)) return;
  const CJXQ_IntRect rect = GetClippedDeviceRect(object, matrix);
  CJXQPDF_ScaledRenderBuffer shape(run_);
  if (!run_.SpendOn(rect, kGroupWorkPerPixel) || !shape.Setup(rect, DIB_Mask8)) return;

  pdf::RenderSetup setup = setup_.ChildMovedBy(shape.matrix());
  setup.shape_only = true;
  setup.stop_object = nullptr;
  CJXQPDF_RenderStatus(run_, shape.device(), setup).DrawOneObject(object, matrix * shape.matrix());
  RestoreUnder(device_.GetBitmap(), initial, shape.bitmap(), rect);
}
