/*
 * Draws text either as glyphs or as outlines, for text objects of a page and for callers that have
 * just a device. DrawTextString turns bytes into positioned codes and hands the run to one of the
 * two device helpers, depending on whether the paint strokes. DrawTextObject chooses between Type
 * 3 drawing, outlines and plain glyphs, and DrawTextAsPaths takes the cases with strokes, patterns
 * or scaled-down text. Positions stay in text space throughout; matrices passed to the draw calls
 * carry them to the device.
 */
#include "pdf/render/page/text_renderer.h"

#include <algorithm>
#include <cmath>

#include "graphics/device/render_device.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/render/page/render_status.h"

namespace {

pdf::TextSmoothing SmoothingOf(const CJXQPDF_RenderOptions& options) {
  using namespace pdf::render_flag;
  return {.stripes = options.Has(kSubpixelText),
          .blue_on_the_left = options.Has(kReversedStripes),
          .aliased = options.Has(kAliasedText),
          .whole_pixels = options.Has(kWholePixelText),
          .thirds = options.Has(kThirdPixelText),
          .no_own_way_on_display = options.Has(kNoOwnTextOnDisplay),
          .no_own_way_on_paper = options.Has(kNoOwnTextOnPaper),
          .no_outlines_on_paper = options.Has(kNoOutlinesOnPaper)};
}

}  // namespace

bool DrawGlyphRunOnDevice(CJXQ_RenderDevice& device, const pdf::GlyphRun& run,
                          const CJXQ_Matrix& text_to_device, pdf::PaintColor fill,
                          const CJXQPDF_RenderOptions* options) {
  return device.DrawNormalText(CJXQPDF_GlyphPositions(run).glyphs(), run.font_size, text_to_device, fill,
                               SmoothingOf(options ? *options : CJXQPDF_RenderOptions{}));
}

bool DrawGlyphRunAsPath(CJXQ_RenderDevice& device, const pdf::GlyphRun& run, const CJXQ_Matrix& text_to_user,
                        const CJXQ_Matrix& user_to_device, const pdf::GlyphPaint& paint) {
  return device.DrawTextPath(CJXQPDF_GlyphPositions(run).glyphs(), run.font_size, text_to_user,
                             user_to_device, paint);
}

void DrawTextString(CJXQ_RenderDevice& device, const CJXQPDF_Font& font, float font_size,
                    std::string_view bytes, const CJXQ_Matrix& text_to_device, const pdf::GlyphPaint& paint,
                    const CJXQPDF_RenderOptions* options) {
  // The glyphs of a Type 3 font are content streams, without outlines for the calls below;
  // DrawType3GlyphRun is the way to draw them.
  if (font.AsType3Font()) return;
  std::vector<pdf::TextItem> items;
  float position = 0;
  // ReadNextCharCode moves the offset on, by more than one byte where a code is longer, so the
  // loop has no step of its own.
  for (size_t offset = 0; offset < bytes.size();) {
    items.push_back({font.ReadNextCharCode(bytes, offset), position});
    // The advance is a share of the em: half an em at font size 16 moves the next glyph by 8.
    position += font.GetCharAdvance(items.back().code) * font_size / pdf::kGlyphUnitsPerEm;
  }
  const pdf::GlyphRun run{font, font_size, items};
  if (paint.stroke.alpha == 0) {
    DrawGlyphRunOnDevice(device, run, text_to_device, paint.fill, options);
  } else {
    // The empty matrix is the identity, so user space is device space here and the line width
    // counts in device units.
    DrawGlyphRunAsPath(device, run, text_to_device, {}, paint);
  }
}

// The order of the tests matters. Type 3 text is caught before the mode is asked about strokes and
// fills, so it is drawn with the fill paint in each visible mode. Strokes come next, since stroked
// text needs outlines even if it is filled too.
void CJXQPDF_RenderStatus::DrawTextObject(const CJXQPDF_TextObject& text, const CJXQ_Matrix& matrix) {
  if (!text.GetFont() || text.GetItems().empty()) return;
  const pdf::TextRenderMode mode = text.text_state->render_mode;
  if (mode == pdf::TextRenderMode::Invisible || !IsMatrixDrawable(text.GetTextMatrix())) return;

  const pdf::Paint fill = GetPaint(text, pdf::PaintUse::Fill, matrix);
  if (text.GetFont()->AsType3Font()) {
    DrawType3Text(text.text_state->font, text.GetFontSize(), text.GetItems(), text.GetTextMatrix() * matrix,
                  fill);
  } else if (pdf::Strokes(mode)) {
    const pdf::Paint stroke = GetPaint(text, pdf::PaintUse::Stroke, matrix);
    DrawTextAsPaths(text, matrix, pdf::Fills(mode) ? &fill : nullptr, &stroke);
  } else if (!pdf::Fills(mode)) {
    // Such a mode neither fills nor strokes, so there is nothing to paint.
    return;
  } else if (fill.pattern || IsTextScaledDown(matrix)) {
    // A pattern is painted through a shape, and only the outlines supply one.
    DrawTextAsPaths(text, matrix, &fill, nullptr);
  } else {
    DrawGlyphRunOnDevice(device_, pdf::GlyphRun::Of(text), text.GetTextMatrix() * matrix,
                         GetFillColor(fill, text.GetType()), &options());
  }
}

// Estimates the scale from the first row of the matrix. For upright or quarter-turned text one of
// the two values is zero and the sum is the other: a = 0.5, b = 0 gives 0.5, which is scaled down.
// Otherwise the smaller value decides, so a turn by 45 degrees at full size gives about 0.71 and
// takes the outlines as well.
bool CJXQPDF_RenderStatus::IsTextScaledDown(const CJXQ_Matrix& matrix) const {
  constexpr float kFullSize = 0.95f;
  if (!run_.small_text_as_paths) return false;
  const float along = std::abs(matrix.a);
  const float across = std::abs(matrix.b);
  return (along == 0 || across == 0 ? along + across : std::min(along, across)) < kFullSize;
}

// A null paint means that this part is not drawn. Plain colours share one device call, while each
// pattern gets a pass of its own.
void CJXQPDF_RenderStatus::DrawTextAsPaths(const CJXQPDF_TextObject& text, const CJXQ_Matrix& matrix,
                                           const pdf::Paint* fill, const pdf::Paint* stroke) {
  // The outlines go into the space in which the line width was set.
  CJXQ_Matrix text_to_user = text.GetTextMatrix();
  CJXQ_Matrix user_to_device = matrix;
  const CJXQ_Matrix ctm = text.text_state->ctm.ToMatrix();
  // Moves the CTM from one matrix to the other without changing their product, so the glyphs stay
  // in place but the pen is scaled: under a CTM that doubles sizes, a line width of 1 comes out as
  // 2. Without a stroke, or with a CTM that has no inverse, the split stays as it was.
  if (const std::optional<CJXQ_Matrix> inverse = stroke ? ctm.Inverse() : std::nullopt) {
    text_to_user.Concat(*inverse);
    user_to_device = ctm * matrix;
  }

  const CJXQPDF_GlyphPositions positions(pdf::GlyphRun::Of(text));
  const CJXQ_StrokeStyleData& style = GetStrokeStyle(text);
  const auto draw_pattern = [&](const pdf::Paint& paint, const CJXQ_StrokeStyleData* pen) {
    CJXQ_PathData outlines;
    positions.AppendOutlines(outlines, text.GetFontSize(), text_to_user);
    if (!outlines.empty()) DrawWithPattern(paint, outlines, user_to_device, pdf::FillRule::Winding, pen);
  };
  // A colour of 0 has alpha 0 and so stands for "not painted here", be it for want of a paint or
  // because a pattern does the work.
  const pdf::GlyphPaint plain{
      .fill = fill && !fill->pattern ? GetFillColor(*fill, text.GetType()) : 0,
      .stroke = stroke && !stroke->pattern ? GetStrokeColor(*stroke, text.GetType()) : 0,
      .stroke_style = &style,
      .mode = {.group = fill && stroke, .aliased = options().Has(pdf::render_flag::kAliasedText)}};

  // The fill must precede the stroke, which lies on top. Hence a pattern fill goes before the
  // plain call and a pattern stroke after it.
  if (fill && fill->pattern) draw_pattern(*fill, nullptr);
  if (plain.fill.alpha != 0 || plain.stroke.alpha != 0) {
    device_.DrawTextPath(positions.glyphs(), text.GetFontSize(), text_to_user, user_to_device, plain);
  }
  if (stroke && stroke->pattern) draw_pattern(*stroke, &style);
}
