#pragma once

#include <cstdint>

#include "graphics/device/render_device.h"
#include "pdf/render/page/render_options.h"

// Returns an ARGB colour as a frame, a mark or a text of the application's own is to be drawn on a device:
// light and dark change places if the options that the device carries ask for that.
inline std::uint32_t TranslateDarkColor(const CJXQ_RenderDevice& device, std::uint32_t argb) {
  const CJXQPDF_RenderOptions* const options = device.render_options();
  const bool is_mirrored = options && options->ColorScheme == CJXQPDF_ColorScheme::MirroredLightness;
  return is_mirrored ? MirrorLightness(argb) : argb;
}
