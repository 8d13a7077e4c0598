/*
 * Turns a recognised table into HTML for the clipboard and, in the same pass, into a structure of
 * cells. ExportLayoutTable turns the rectangles upright and goes through the rows: CellOf fills a
 * cell of the structure, CellOpenTag writes the "td" for it, and LineSpans writes the text and
 * adds its runs to that same cell. Lines get absolute positions inside their cell, and gaps
 * between text objects become blanks of a measured width.
 */
#include "editors/clipboard/table_html.h"

#include "editors/clipboard/html_envelope.h"
#include "editors/clipboard/page_text_runs.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page.h"
#include "pdf/page/text_object.h"

using editors::FixedText;
using editors::RgbText;

namespace {

std::u16string Points(float value, int decimals = 4) { return FixedText(value, decimals) + u"pt"; }

// Borders are one point wide for programs that do not know the attribute with the exact width.
std::u16string BorderOf(const TableBorderSide& border, std::u16string_view side) {
  const std::u16string name = u"border-" + std::u16string(side);
  // An absent side is written as "none" in both attributes, so that neither kind of reader draws a
  // default line there.
  if (!border.IsPresent()) return name + u":none;mso-" + name + u"-alt:none; ";
  const std::u16string color = u" solid rgb(" + RgbText(static_cast<uint32_t>(border.color)) + u");";
  return name + u":1.0000pt" + color + u"mso-" + name + u"-alt:" + Points(border.width, 6) + color;
}

// `rect` must already be upright; the cell's own rectangle is not used here. "position:relative"
// makes the cell the origin for the absolute positions of its lines.
std::u16string CellOpenTag(const MergeTableCell& cell, const CJXQ_FloatRect& rect) {
  constexpr double kPixelsInPoint = 1.33;
  // Half of each side border lies outside the rectangle. A cell 100 points wide with a left border
  // of 2 and no right one gives 101 points, written as 134.33 pixels.
  const float outer = rect.Width() + (cell.sides.left.width + cell.sides.right.width) / 2;
  return u"<td width=" + FixedText(outer * kPixelsInPoint, 6) + u" height=" +
         FixedText(rect.Height() * kPixelsInPoint, 6) + u" valign=top rowspan=" +
         FixedText(cell.row_span, 0) + u" colspan=" + FixedText(cell.column_span, 0) +
         u" style=\"position:relative; width:" + Points(rect.Width(), 6) +
         u"; padding:0.0000pt 0.0000pt 0.0000pt 0.0000pt;" + BorderOf(cell.sides.left, u"left") +
         BorderOf(cell.sides.bottom, u"bottom") + BorderOf(cell.sides.right, u"right") +
         BorderOf(cell.sides.top, u"top") + u"\">\r\n";
}

std::u16string SpanOf(const HtmlRun& run, editors::LineEnds ends) {
  return u"<span style=\"mso-spacerun:'yes';font-family:" + editors::StyleFontName(run.font_family) +
         u";color:rgb(" + RgbText(run.color) + u");letter-spacing:" + Points(run.kerning) + u";font-size:" +
         Points(run.font_size) + u";mso-font-kerning:0.0000pt;" + (run.bold ? u"font-weight:bold;" : u"") +
         (run.italic ? u"font-style:italic;" : u"") + u"\">" + editors::HtmlText(run.text, ends) + u"</span>";
}

// Returns a space as wide as the gap between two text objects; empty if there is no gap.
std::u16string GapBehind(const TextObjAttr& text, const TextObjAttr& next) {
  const CJXQPDF_Font* const font = text.object ? text.object->GetFont() : nullptr;
  // Objects that touch or overlap give zero or less. The negated test below also turns away a gap
  // that is not a number.
  const float gap = next.box.left - text.box.right;
  if (!font || !(gap > 0)) return {};
  const uint32_t code = font->CharCodeFromUnicode(u' ');
  const int advance = code == pdf::kNoCharCode ? 0 : font->GetCharAdvance(code);
  // A font without a space, or with one of no width, gives 0 here and so no span; this also keeps
  // the division by `blank` below from dividing by zero.
  const float blank = static_cast<float>(advance) * text.font_size / pdf::kGlyphUnitsPerEm;
  if (!(blank > 0)) return {};
  // A blank that is too wide is shrunk by its font size, one that is too narrow is widened by
  // letter spacing. At 10 points with a blank of 2.78, a gap of 3.04 keeps the size and adds 0.26,
  // while a gap of 1.39 halves the size to 5.
  return SpanOf({.font_family = std::u16string(std::u16string_view(font->GetDisplayFontName())),
                 .font_size = blank > gap ? text.font_size * gap / blank : text.font_size,
                 .kerning = blank > gap ? 0 : gap - blank,
                 .text = u" "},
                {.before = false, .behind = false});
}

// The names MsoNormal and 15 are used again by the "div" of each line and by TableTag, so they
// must be changed together.
constexpr std::u16string_view kHead =
    u"<head><meta http-equiv=Content-Type content=\"text/html; charset=utf-8\">\r\n<style>\r\n"
    u"p.MsoNormal{\r\nmso-style-name:正文;\r\nmso-style-noshow:yes;\r\nmso-style-parent:\"\";\r\nmargin:0pt;"
    u"\r\n"
    u"margin-bottom:.0001pt;\r\nmso-layout-grid-align:none;\r\nlayout-grid-mode:char;\r\n"
    u"mso-line-break-override:restrictions;\r\ntext-autospace:none;\r\ntext-align:left;\r\n"
    u"vertical-align:baseline;\r\nfont-family:Arial;\r\ncolor:rgb(0,0,0);\r\nfont-size:10.5000pt;\r\n}\r\n"
    u"span.msoIns{\r\nmso-style-type:export-only;\r\nmso-style-name:\"\";\r\ntext-decoration:underline;\r\n"
    u"text-underline:single;\r\ncolor:blue;\r\n}\r\n"
    u"span.msoDel{\r\nmso-style-type:export-only;\r\nmso-style-name:\"\";\r\ntext-decoration:line-through;"
    u"\r\n"
    u"color:red;\r\n}\r\n"
    u"table.15{\r\nmso-style-name:\"Table "
    u"Normal\";\r\nmso-tstyle-rowband-size:0;\r\nmso-tstyle-colband-size:0;\r\n"
    u"mso-padding-alt:0.0000pt 0.0000pt 0.0000pt 0.0000pt;\r\nmso-para-margin:0pt;\r\n"
    u"mso-para-margin-bottom:.0001pt;\r\nmso-pagination:widow-orphan;\r\nfont-family:'Times New Roman';\r\n"
    u"font-size:10.0000pt;\r\nmso-ansi-language:#0400;\r\nmso-fareast-language:#0400;\r\n"
    u"mso-bidi-language:#0400;\r\n}\r\n</style>\r\n</head>\r\n";

// Takes everything but the text, which LineSpans adds later. `rect` is the upright rectangle, not
// the one in `source`.
HtmlCell CellOf(const MergeTableCell& source, const CJXQ_FloatRect& rect) {
  HtmlCell cell{.rect = rect,
                .row = source.row,
                .column = source.column,
                .row_span = source.row_span,
                .col_span = source.column_span};
  constexpr uint32_t kOpaque = 0xFF000000;
  const auto argb = [](int rgb) { return kOpaque | static_cast<uint32_t>(rgb); };
  // A negative background means that the cell has none, and the field is then left unset.
  // Otherwise the colour gets full opacity: 0x0000FF becomes 0xFF0000FF.
  if (source.background >= 0) cell.background = argb(source.background);
  for (const base::Side side : base::kSides) {
    const TableBorderSide& border = source.sides[side];
    cell.borders[side] = {.color = argb(border.color),
                          .is_solid = border.style == TableBorderSide::kSolid,
                          .width = border.width,
                          .is_set = border.IsPresent()};
  }
  if (source.diagonal != editors::Diagonal::None) {
    cell.diagonal = {
        .line = {.color = argb(source.diagonal_color), .width = source.diagonal_width, .is_set = true},
        .rises = source.diagonal == editors::Diagonal::Rising};
  }
  // Several blocks may differ in alignment, so only a single one decides for the whole cell. The
  // cast needs both enumerations to use the same numbers.
  if (source.blocks.size() == 1) cell.para_align = static_cast<HtmlParaAlign>(source.blocks[0].alignment);
  // One number holds both directions as bits. The masked bits are cast without a shift, so the
  // values of HtmlHAlign and HtmlVAlign must equal them; zero leaves the cell's default.
  const int horizontal = source.alignment & editors::cell_alignment::kHorizontal;
  const int vertical = source.alignment & editors::cell_alignment::kVertical;
  if (horizontal) cell.h_align = static_cast<HtmlHAlign>(horizontal);
  if (vertical) cell.v_align = static_cast<HtmlVAlign>(vertical);
  return cell;
}

// Writes the spans of one line, and adds its texts to the cell.
std::u16string LineSpans(const CJXQPDF_Page& page, IJXQ_Edit_FontMap& fonts, const TextBoxLine& line,
                         HtmlCell& cell) {
  std::u16string html;
  for (size_t i = 0; i < line.objects.size(); ++i) {
    const bool is_last = i + 1 == line.objects.size();
    const std::vector<editors::PageTextRun> runs = editors::TextRunsOf(page, fonts, *line.objects[i]);
    for (size_t k = 0; k < runs.size(); ++k) {
      // Only the very first run of the line has nothing before it, and only the last run of the
      // last object has nothing behind it.
      html += SpanOf(runs[k].run, {.before = i + k == 0, .behind = is_last && k + 1 == runs.size()});
      cell.text_items.push_back(runs[k].run);
    }
    // The blank for a gap goes into the HTML alone; the cell's texts do not get it.
    if (!is_last) html += GapBehind(*line.objects[i], *line.objects[i + 1]);
  }
  // Each line ends with an item of its own, the last line of a cell included, so that readers of
  // the structure can tell lines apart.
  cell.text_items.push_back({.text = u"\n"});
  return html;
}

// The table's own edges and inner lines get zero width here; the real widths stand in the tags of
// the cells.
std::u16string TableTag(float width) {
  const std::u16string no_line = u":0.0000pt solid rgb(0,0,0);";
  return u"<table class=15 border=1 cellspacing=0 style=\"width=" + Points(width) +
         u";border-collapse:collapse;margin-left:0pt; margin-right:0pt; "
         u"mso-table-layout-alt:fixed;border:none; "
         u"mso-border-left-alt" +
         no_line + u" mso-border-top-alt" + no_line + u"mso-border-right-alt" + no_line +
         u" mso-border-bottom-alt" + no_line + u" mso-border-insideh" + no_line + u"mso-border-insidev" +
         no_line + u" mso-padding-alt:0.0000pt 0.0000pt 0.0000pt 0.0000pt;\">\r\n";
}

}  // namespace

LayoutTableHtml ExportLayoutTable(const CJXQPDF_Page& page, IJXQ_Edit_FontMap& fonts,
                                  const MergeSectionRecord& table) {
  // Cells lie on the page, but lines are measured upright.
  const auto upright = [&](const CJXQ_FloatRect& rect) {
    if (table.angle == 0) return rect;
    // The turn is undone around the centre of the page's box. At 90 degrees a cell 30 wide and 100
    // high becomes 100 wide and 30 high. The rectangles of the lines are not passed through this,
    // as they are upright already.
    return MakeRectCenterRotationMatrix(page.GetBBox(), table.angle, /*reverse=*/true).TransformRect(rect);
  };
  LayoutTableHtml result{
      .html = {},
      .table = {.bounds = upright(table.rect), .rows = {}, .column_widths = {}, .row_heights = {}}};
  std::u16string rows;
  for (const std::vector<MergeTableCell>& row : table.rows) {
    std::vector<HtmlCell>& cells = result.table.rows.emplace_back();
    rows += u"<tr>\r\n";
    for (const MergeTableCell& source : row) {
      const CJXQ_FloatRect rect = upright(source.rect);
      // The reference holds only until the next cell is added to the row, so the cell's text must
      // be finished within this pass.
      HtmlCell& cell = cells.emplace_back(CellOf(source, rect));
      rows += CellOpenTag(source, rect);
      for (const TextBoxBlock& block : source.blocks) {
        // Page coordinates grow upwards and "top" grows downwards, hence the reversed difference
        // for it. A line at 50 in a cell that begins at 40 with a left border of 2 gets "left" 8.
        for (const TextBoxLine& line : block.lines) {
          // From the cell's inner corner.
          rows += u"<div class=MsoNormal style=\"position:absolute;left:" +
                  Points(line.rect.left - rect.left - source.sides.left.width) + u";top:" +
                  Points(rect.top - line.rect.top - source.sides.top.width) + u";\">" +
                  LineSpans(page, fonts, line, cell) + u"</div>\r\n";
        }
      }
      rows += u"</td>\r\n";
    }
    rows += u"</tr>\r\n";
  }
  // The width is that of the upright table, so a table turned by 90 degrees is as wide here as it
  // is high on the page.
  result.html = BuildHtmlClipboardText(kHead, TableTag(result.table.bounds.Width()) + rows + u"</table>\r\n");
  return result;
}
