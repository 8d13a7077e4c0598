#pragma once

// Text drawn without a page: for the painters of form fields, annotations and editors.

#include <memory>
#include <string_view>

#include "graphics/device/fwd.h"
#include "pdf/render/page/fwd.h"
#include "pdf/render/text/glyph_positions.h"

// Draws the glyphs filled, and smoothed as the options say (null: the defaults). Does not serve Type 3 fonts.
bool DrawGlyphRunOnDevice(CJXQ_RenderDevice& device, const pdf::GlyphRun& run,
                          const CJXQ_Matrix& text_to_device, pdf::PaintColor fill,
                          const CJXQPDF_RenderOptions* options = nullptr);

// Fills and strokes the glyphs as outlines; the line width counts in user space. Not for Type 3 fonts.
bool DrawGlyphRunAsPath(CJXQ_RenderDevice& device, const pdf::GlyphRun& run, const CJXQ_Matrix& text_to_user,
                        const CJXQ_Matrix& user_to_device, const pdf::GlyphPaint& paint);

// Draws the codes of `bytes`, each after the advance of the last, from the origin of text space on. Outlines
// are used if the paint strokes; a Type 3 font draws nothing.
void DrawTextString(CJXQ_RenderDevice& device, const CJXQPDF_Font& font, float font_size,
                    std::string_view bytes, const CJXQ_Matrix& text_to_device, const pdf::GlyphPaint& paint,
                    const CJXQPDF_RenderOptions* options = nullptr);

// Returns false for a font of another kind.
bool DrawType3GlyphRun(CJXQ_RenderDevice& device, const std::shared_ptr<CJXQPDF_Font>& font, float font_size,
                       std::span<const pdf::TextItem> items, const CJXQ_Matrix& text_to_device,
                       pdf::Argb fill);
