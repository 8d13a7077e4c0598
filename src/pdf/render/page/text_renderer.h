#pragma once

// Text drawn without a page: for the painters of form fields, annotations and editors.

#include <memory>
#include <string_view>

#include "graphics/device/fwd.h"
#include "pdf/render/page/fwd.h"
#include "pdf/render/text/glyph_positions.h"

// Draws the glyphs filled, and smoothed as the options say (null: the defaults). Does not serve Type 3 fonts.
bool DrawGlyphRunOnDevice(CJXQ_RenderDevice& device, const pdf::GlyphRun& run,
                          const CJXQ_Matrix& text_to_device, pdf::Argb fill,
                          const CJXQPDF_RenderOptions* options = nullptr);

// Returns false for a font of another kind.
bool DrawType3GlyphRun(CJXQ_RenderDevice& device, const std::shared_ptr<CJXQPDF_Font>& font, float font_size,
                       std::span<const pdf::TextItem> items, const CJXQ_Matrix& text_to_device,
                       pdf::Argb fill);
