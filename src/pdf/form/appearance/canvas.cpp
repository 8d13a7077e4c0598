/*
 * Turns drawing calls into PDF content operators and collects the fonts and forms that the content
 * names, so that a caller can build the resources from them. Fills, strokes and forms stand
 * between q and Q, which keeps their colour, width, dash and matrix from reaching what follows.
 * Text has no such pair and writes just the changes between runs, so it must put its own settings
 * back.
 */
#include "pdf/form/appearance/canvas.h"

#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/font/fonts/pdf_font.h"

namespace pdf {

CJXQ_PathData PolygonPath(std::span<const CJXQ_PointF> corners) {
  CJXQ_PathData path;
  for (const CJXQ_PointF& corner : corners) {
    // The first corner starts the path and the others extend it; without corners the path stays
    // empty, and ContentCanvas draws nothing for it.
    path.empty() ? path.MoveTo(corner.x, corner.y) : path.LineTo(corner.x, corner.y);
  }
  return path;
}

void Canvas::FillRect(const CJXQ_FloatRect& rect, const DeviceColor& color) {
  CJXQ_PathData path;
  path.AppendRect(rect.left, rect.bottom, rect.right, rect.top);
  Fill(path, color);
}

void ContentCanvas::Fill(const CJXQ_PathData& path, const DeviceColor& color, FillRule rule) {
  if (color.type == DAColorType::None || path.empty()) return;
  content_.Raw("q\n").Color(ComponentsOf(color), Ink::Fill).WritePath(path.points()).Paint(rule, false);
  content_.Raw("Q\n");
}

void ContentCanvas::Stroke(const CJXQ_PathData& path, const DeviceColor& color, const LineStyle& line) {
  if (color.type == DAColorType::None || path.empty()) return;
  content_.Raw("q\n").Color(ComponentsOf(color), Ink::Stroke).Width(line.width);
  // A dash of zeros means a solid line, so no operator is written.
  if (line.dash != std::array<float, 2>{}) content_.Dash(line.dash, line.phase);
  if (line.is_round) content_.Raw("1 J 1 j\n");
  content_.WritePath(path.points()).Paint(FillRule::None, true).Raw("Q\n");
}

void ContentCanvas::Text(std::span<const TextRun> runs, IJXQ_Edit_FontMap& fonts, const DeviceColor& color) {
  if (runs.empty()) return;
  const auto color_of = [&](const TextRun& run) { return run.color ? ColorFromRgb(*run.color) : color; };
  std::optional<uint32_t> own_color = runs[0].color;
  content_.Operator("BT").Color(ComponentsOf(color_of(runs[0])), Ink::Fill);
  CJXQ_PointF last;
  const TextRun* before = nullptr;
  for (const TextRun& run : runs) {
    // A run without a font is skipped before any state changes, so the next run is still compared
    // with the last one written.
    const FontPtr font = fonts.GetFontByIndex(run.font_index);
    if (!font) continue;
    // The exchange stores the new colour and returns the old one, so the operator appears only on
    // a change.
    if (std::exchange(own_color, run.color) != run.color)
      content_.Color(ComponentsOf(color_of(run)), Ink::Fill);
    // Before the first run, the PDF defaults of 100 and 0 are what to compare with.
    if (run.horz_scale != (before ? before->horz_scale : 100))
      content_.Integer(run.horz_scale).Operator("Tz");
    if (run.char_space != (before ? before->char_space : 0)) content_.Number(run.char_space).Operator("Tc");
    if (!before || run.font_index != before->font_index || run.font_size != before->font_size) {
      const CJXQ_ByteString name = fonts.GetFontAlias(run.font_index);
      content_.Name(name).Number(run.font_size).Operator("Tf");
      fonts_.emplace(name, font);
    }
    // Td moves relative to the start of the last line, not to the page: from (10, 50) to (10, 38)
    // it writes 0 and -12. BT starts at the origin, as does the initial value of last.
    if (const CJXQ_PointF step = run.origin - last; step != CJXQ_PointF{})
      content_.Point(step).Operator("Td");
    std::string codes;
    for (const uint32_t code : run.codes) font->AppendChar(codes, code);
    content_.Raw(PdfEncodeString(codes)).Raw(" ").Operator("Tj");
    last = run.origin;
    before = &run;
  }
  // These outlive the text object.
  if (before && before->horz_scale != 100) content_.Integer(100).Operator("Tz");
  if (before && before->char_space != 0) content_.Integer(0).Operator("Tc");
  content_.Operator("ET");
}

void ContentCanvas::Form(std::string_view name, const CJXQPDF_Stream& form, const CJXQ_Matrix& placement) {
  content_.Raw("q\n").WriteMatrix(placement).Name(name).Operator("Do").Raw("Q\n");
  // Only the address is kept, so the stream must outlive its use through forms(). A name that is
  // already there keeps its first form.
  forms_.emplace(name, &form);
}

void ContentCanvas::PushClip(const CJXQ_FloatRect& rect) {
  // PopClip writes the Q for this q.
  content_.Raw("q\n").Rect({rect.left, rect.bottom}, {rect.Width(), rect.Height()}).Clip(FillRule::Winding);
}

}  // namespace pdf
