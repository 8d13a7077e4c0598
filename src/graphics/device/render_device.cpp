/*
 * Passes a device's calls on to the single bitmap driver it owns, which keeps the clip, the
 * options and the budget. A driver of the application is first wrapped in a DriverAdapter, so that
 * after setup both kinds are called in the same way. A few decisions are made here: when platform
 * data may be seen, which format a compatible bitmap gets, and how a bitmap is blended when the
 * device has a backdrop. A driver has to be set before anything else is called, because it is used
 * without a check.
 */
#include "graphics/device/render_device.h"

#include <utility>

#include "graphics/bitmap/image_draw_job.h"
#include "graphics/device/bitmap_device_driver.h"
#include "graphics/device/driver_adapter.h"
#include "services/engine_context.h"

CJXQ_RenderDevice::CJXQ_RenderDevice() = default;
CJXQ_RenderDevice::~CJXQ_RenderDevice() = default;

// The bitmap pointer is borrowed from the driver, so both are replaced together. References from
// an earlier GetBitmap() belong to the former driver, which is destroyed here.
void CJXQ_RenderDevice::SetDeviceDriver(std::unique_ptr<CJXQ_BitmapDeviceDriver> driver) {
  driver_ = std::move(driver);
  bitmap_ = &driver_->GetBitmap();
}

bool CJXQ_RenderDevice::SetDeviceDriver(std::unique_ptr<IJXQ_RenderDeviceDriver> driver) {
  // The adapter is held as its base type, so that the call below picks the overload for bitmap
  // drivers and not this one again. On failure the device keeps its former driver, but the one
  // passed in has been given away.
  std::unique_ptr<CJXQ_BitmapDeviceDriver> adapter = pdf::DriverAdapter::Make(std::move(driver));
  if (!adapter) return false;
  SetDeviceDriver(std::move(adapter));
  return true;
}

int CJXQ_RenderDevice::GetDeviceCaps(pdf::DeviceCap cap) const { return driver_->GetDeviceCaps(cap); }
CJXQ_Matrix CJXQ_RenderDevice::GetDeviceMatrix() const { return driver_->GetDeviceMatrix(); }

void* CJXQ_RenderDevice::GetPlatformData() const {
  void* const data = driver_->GetPlatformData();
  // The context is looked up only if there is data to guard; a thread without a context gets null,
  // as if the switch were off.
  const CJXQ_EngineContext* const context = data ? GetThreadEngineContext() : nullptr;
  return context && context->GetRenderSwitch() ? data : nullptr;
}

int CJXQ_RenderDevice::bits_per_pixel() const { return GetDeviceCaps(pdf::DeviceCap::BitsPerPixel); }
bool CJXQ_RenderDevice::HasAlpha() const {
  return GetDeviceCaps(pdf::DeviceCap::Rendering) & pdf::render_cap::kAlphaTarget;
}
bool CJXQ_RenderDevice::IsCmyk() const {
  return GetDeviceCaps(pdf::DeviceCap::Rendering) & pdf::render_cap::kCmykTarget;
}

const CJXQ_DIBitmap* CJXQ_RenderDevice::GetBackdrop() const { return driver_->options().backdrop; }
int CJXQ_RenderDevice::GetDrawCount() const { return driver_->GetDrawCount(); }
void CJXQ_RenderDevice::ResetDrawCount() { driver_->ResetDrawCount(); }

base::WorkBudget* CJXQ_RenderDevice::ExchangeBudget(base::WorkBudget* budget) {
  return std::exchange(driver_->budget, budget);
}

// Without a budget there is no limit. Spending nothing asks whether the budget still holds without
// using it up.
bool CJXQ_RenderDevice::MayDraw() { return !driver_->budget || driver_->budget->Spend(0); }

bool CJXQ_RenderDevice::CreateCompatibleBitmap(CJXQ_DIBitmap& bitmap, int width, int height) const {
  // Inks are tested first, so a device that reports them gets a CMYK bitmap whatever else it
  // reports. Alpha is kept in the ink and RGB formats, while a mask has only one.
  if (IsCmyk()) return bitmap.Create(width, height, HasAlpha() ? DIB_Cmyk32A : DIB_Cmyk32);
  if (GetDeviceCaps(pdf::DeviceCap::Rendering) & pdf::render_cap::kMaskTarget)
    return bitmap.Create(width, height, DIB_Mask8);
  return bitmap.Create(width, height, HasAlpha() ? DIB_Argb32 : DIB_Rgb32);
}

void CJXQ_RenderDevice::SaveState() { driver_->SaveState(); }
void CJXQ_RenderDevice::RestoreState(bool keep_saved) { driver_->RestoreState(keep_saved); }
const CJXQ_IntRect& CJXQ_RenderDevice::GetClipBox() const { return driver_->clip().box(); }
const CJXQ_DeviceClip& CJXQ_RenderDevice::GetClip() const { return driver_->clip(); }
void CJXQ_RenderDevice::SetClipRect(const CJXQ_IntRect& rect) { driver_->ClipToRect(rect); }

bool CJXQ_RenderDevice::ClipToFilledPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                         pdf::FillMode mode) {
  return driver_->ClipToFilledPath(path, matrix, mode);
}

bool CJXQ_RenderDevice::ClipToStrokedPath(const CJXQ_PathData& path, const CJXQ_Matrix* matrix,
                                          const CJXQ_StrokeStyleData& style) {
  return driver_->ClipToStrokedPath(path, matrix, style);
}

bool CJXQ_RenderDevice::FillRect(const CJXQ_IntRect& rect, pdf::PaintColor color, BlendType blend) {
  return driver_->FillRect(rect, color, blend);
}

bool CJXQ_RenderDevice::SetPixel(int x, int y, pdf::PaintColor color) {
  // A pixel outside the clip counts as drawn and doesn't reach the driver. Right and bottom are
  // exclusive: (5, 7) becomes the rectangle 5, 7, 6, 8.
  return !GetClipBox().Contains(x, y) || FillRect({x, y, x + 1, y + 1}, color);
}

bool CJXQ_RenderDevice::ReadBitmap(CJXQ_DIBitmap& bitmap, int left, int top) const {
  return driver_->ReadBitmap(bitmap, left, top, true);
}

bool CJXQ_RenderDevice::DrawBitmap(const CJXQ_DIBSource& bitmap, int left, int top,
                                   pdf::PaintColor mask_color, BlendType blend) {
  return driver_->DrawBitmap(bitmap, left, top, mask_color, blend);
}

bool CJXQ_RenderDevice::DrawBitmapWithBlend(const CJXQ_DIBSource& bitmap, int left, int top,
                                            BlendType blend) {
  // Without a backdrop the driver can blend by itself, as the device then holds all there is to
  // blend with.
  if (blend == BlendType::Normal || !GetBackdrop()) return DrawBitmap(bitmap, left, top, {}, blend);

  // In a group that is not isolated, blending sees what lies under the group too.
  CJXQ_IntRect box = bitmap.bounds();
  box.Offset(left, top);
  // For example, a bitmap of 100 by 50 at (-10, 20) on a clip from (0, 0) to (827, 1169) leaves 0
  // to 90 across and 20 to 70 down. Compositing then starts at column 10 of the source, which is
  // box.left - left.
  box.Intersect(GetClipBox());
  if (box.IsEmpty()) return true;
  CJXQ_DIBitmap shown;
  // The blending happens in the copy, which is then drawn in normal mode, so that the blend isn't
  // applied twice. The chain stops at the first failure, and the device isn't drawn on before its
  // last step.
  return CreateCompatibleBitmap(shown, box.Width(), box.Height()) && ReadBitmap(shown, box.left, box.top) &&
         shown.CompositeBitmap(0, 0, box.Width(), box.Height(), bitmap, box.left - left, box.top - top,
                               {.blend = blend}) &&
         DrawBitmap(shown, box.left, box.top);
}

bool CJXQ_RenderDevice::DrawStretchedBitmap(const CJXQ_DIBSource& bitmap, int left, int top, int width,
                                            int height, pdf::PaintColor mask_color, pdf::ScaleOptions options,
                                            BlendType blend) {
  return driver_->DrawStretchedBitmap(bitmap, left, top, width, height, mask_color, options, blend);
}

bool CJXQ_RenderDevice::DrawMasks(std::span<const pdf::PlacedMask> masks, pdf::PaintColor color,
                                  BlendType blend) {
  return driver_->DrawMasks(masks, color, blend);
}

std::shared_ptr<CJXQ_DIBDrawJob> CJXQ_RenderDevice::StartTransformedBitmap(
    const CJXQ_DIBSource& bitmap, uint8_t alpha, pdf::PaintColor mask_color, const CJXQ_Matrix& matrix,
    pdf::ScaleOptions options, BlendType blend) {
  return driver_->StartTransformedBitmap(bitmap, alpha, mask_color, matrix, options, blend);
}

bool CJXQ_RenderDevice::ContinueTransformedBitmap(CJXQ_DIBDrawJob& job, IJXQ_Pause* pause) {
  return job.Continue(pause);
}

// Null leaves the present driver in place.
bool CJXQ_GeDevice::Attach(CJXQ_DIBitmap* bitmap, const pdf::DeviceOptions& options) {
  if (bitmap) SetDeviceDriver(std::make_unique<CJXQ_BitmapDeviceDriver>(*bitmap, options));
  return bitmap != nullptr;
}

bool CJXQ_GeDevice::Create(int width, int height, DIBFormat format, const pdf::DeviceOptions& options) {
  auto bitmap = CJXQ_DIBitmap::Make(width, height, format);
  // If no bitmap could be made, Attach gets null and the device stays as it was. The new driver is
  // set before the owned bitmap is replaced, so a former bitmap is freed only once the driver that
  // used it is gone.
  if (!Attach(bitmap.get(), options)) return false;
  owned_bitmap_ = std::move(bitmap);
  return true;
}
