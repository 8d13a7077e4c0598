#include "editors/clipboard/table_html.h"

#include "editors/clipboard/html_envelope.h"
#include "editors/clipboard/page_text_runs.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_object.h"

using editors::FixedText;
using editors::RgbText;

namespace {

std::u16string Points(float value, int decimals = 4) { return FixedText(value, decimals) + u"pt"; }

// Borders are one point wide for programs that do not know the attribute with the exact width.
std::u16string BorderOf(const TableBorderSide& border, std::u16string_view side) {
  const std::u16string name = u"border-" + std::u16string(side);
  if (!border.IsPresent()) return name + u":none;mso-" + name + u"-alt:none; ";
  const std::u16string colour = u" solid rgb(" + RgbText(static_cast<uint32_t>(border.colour)) + u");";
  return name + u":1.0000pt" + colour + u"mso-" + name + u"-alt:" + Points(border.width, 6) + colour;
}

std::u16string CellOpenTag(const MergeTableCell& cell) {
  constexpr double kPixelsInPoint = 1.33;
  const float width = cell.rect.Width();
  const float outer = width + (cell.sides.left.width + cell.sides.right.width) / 2;
  return u"<td width=" + FixedText(outer * kPixelsInPoint, 6) + u" height=" +
         FixedText(cell.rect.Height() * kPixelsInPoint, 6) + u" valign=top rowspan=" +
         FixedText(cell.row_span, 0) + u" colspan=" + FixedText(cell.column_span, 0) +
         u" style=\"position:relative; width:" + Points(width, 6) +
         u"; padding:0.0000pt 0.0000pt 0.0000pt 0.0000pt;" + BorderOf(cell.sides.left, u"left") +
         BorderOf(cell.sides.bottom, u"bottom") + BorderOf(cell.sides.right, u"right") +
         BorderOf(cell.sides.top, u"top") + u"\">\r\n";
}

std::u16string SpanOf(const HtmlRun& run, float letter_spacing) {
  return u"<span style=\"mso-spacerun:'yes';font-family:" + editors::StyleFontName(run.font_family) +
         u";color:rgb(" + RgbText(run.color) + u");letter-spacing:" + Points(letter_spacing) +
         u";font-size:" + Points(run.font_size) + u";mso-font-kerning:0.0000pt;" +
         (run.bold ? u"font-weight:bold;" : u"") + (run.italic ? u"font-style:italic;" : u"") + u"\">" +
         editors::HtmlText(run.text) + u"</span>";
}

// Returns a space as wide as the gap between two text objects; empty if there is no gap.
std::u16string GapBehind(const TextObjAttr& text, const TextObjAttr& next) {
  const CJXQPDF_Font* const font = text.object ? text.object->GetFont() : nullptr;
  const float gap = next.box.left - text.box.right;
  if (!font || !(gap > 0)) return {};
  const float blank =
      static_cast<float>(font->GetCharAdvance(font->CharCodeFromUnicode(u' '))) * text.font_size / 1000;
  if (!(blank > 0)) return {};
  HtmlRun run{.font_family = std::u16string(std::u16string_view(font->GetDisplayFontName())),
              .font_size = blank > gap ? text.font_size * gap / blank : text.font_size,
              .text = u" "};
  return SpanOf(run, blank > gap ? 0 : gap - blank);
}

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

HtmlCell CellOf(const MergeTableCell& source) {
  HtmlCell cell{.rect = source.rect,
                .row = source.row,
                .column = source.column,
                .row_span = source.row_span,
                .col_span = source.column_span};
  constexpr uint32_t kOpaque = 0xFF000000;
  const auto argb = [](int rgb) { return kOpaque | static_cast<uint32_t>(rgb); };
  if (source.background >= 0) cell.background = argb(source.background);
  for (const base::Side side : base::kSides) {
    const TableBorderSide& border = source.sides[side];
    cell.borders[side] = {.color = argb(border.colour),
                          .is_solid = border.style == TableBorderSide::kSolid,
                          .width = border.width,
                          .is_set = border.IsPresent()};
  }
  if (source.diagonal != editors::Diagonal::None) {
    cell.diagonal = {
        .line = {.color = argb(source.diagonal_colour), .width = source.diagonal_width, .is_set = true},
        .rises = source.diagonal == editors::Diagonal::Rising};
  }
  if (source.blocks.size() == 1) cell.para_align = static_cast<HtmlParaAlign>(source.blocks[0].alignment);
  const int horizontal = source.alignment & editors::cell_alignment::kHorizontal;
  const int vertical = source.alignment & editors::cell_alignment::kVertical;
  if (horizontal) cell.h_align = static_cast<HtmlHAlign>(horizontal);
  if (vertical) cell.v_align = static_cast<HtmlVAlign>(vertical);
  return cell;
}

}  // namespace

LayoutTableHtml ExportLayoutTable(const CJXQPDF_Page& page, CPWL_FontMap& fonts,
                                  const MergeSectionRecord& table) {
  LayoutTableHtml result{.html = {},
                         .table = {.bounds = table.rect, .rows = {}, .column_widths = {}, .row_heights = {}}};
  std::u16string rows;
  for (const std::vector<MergeTableCell>& row : table.rows) {
    std::vector<HtmlCell>& cells = result.table.rows.emplace_back();
    rows += u"<tr>\r\n";
    for (const MergeTableCell& source : row) {
      HtmlCell& cell = cells.emplace_back(CellOf(source));
      rows += CellOpenTag(source);
      for (const TextBoxBlock& block : source.blocks) {
        for (const TextBoxLine& line : block.lines) {
          // From the cell's inner corner.
          rows += u"<div class=MsoNormal style=\"position:absolute;left:" +
                  Points(line.rect.left - source.rect.left - source.sides.left.width) + u";top:" +
                  Points(source.rect.top - line.rect.top - source.sides.top.width) + u";\">";
          for (size_t i = 0; i < line.objects.size(); ++i) {
            for (const editors::PageTextRun& text : editors::TextRunsOf(page, *line.objects[i], fonts)) {
              rows += SpanOf(text.run, text.letter_spacing);
              cell.text_items.push_back(text.run);
              cell.text_items.back().kerning = text.letter_spacing;
            }
            if (i + 1 < line.objects.size()) rows += GapBehind(*line.objects[i], *line.objects[i + 1]);
          }
          rows += u"</div>\r\n";
          cell.text_items.push_back({.text = u"\n"});
        }
      }
      rows += u"</td>\r\n";
    }
    rows += u"</tr>\r\n";
  }
  const std::u16string no_line = u":0.0000pt solid rgb(0,0,0);";
  result.html = BuildHtmlClipboardText(
      kHead, u"<table class=15 border=1 cellspacing=0 style=\"width=" + Points(table.rect.Width()) +
                 u";border-collapse:collapse;margin-left:0pt; margin-right:0pt; "
                 u"mso-table-layout-alt:fixed;border:none; "
                 u"mso-border-left-alt" +
                 no_line + u" mso-border-top-alt" + no_line + u"mso-border-right-alt" + no_line +
                 u" mso-border-bottom-alt" + no_line + u" mso-border-insideh" + no_line +
                 u"mso-border-insidev" + no_line +
                 u" mso-padding-alt:0.0000pt 0.0000pt 0.0000pt 0.0000pt;\">\r\n" + rows + u"</table>\r\n");
  return result;
}
