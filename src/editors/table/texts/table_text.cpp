/*
 * Writes a table out as HTML and as plain text. For HTML, GetTableHtml goes through the rows and
 * has AppendCell add each cell to one growing string, so the order of the calls is the order of
 * the markup. AppendCell sends each content to AppendText or AppendPicture by its kind, and
 * GetTableCopyHtml puts a head before the table and wraps both for the clipboard. Plain text takes
 * a separate way, which asks the editor for the texts alone.
 */
#include "editors/table/texts/table_text.h"

#include <charconv>

#include "base/ascii.h"
#include "editors/clipboard/html_envelope.h"
#include "editors/clipboard/words_html.h"
#include "editors/images/image_editor.h"
#include "editors/images/object_pictures.h"
#include "editors/manager/edit_manager.h"
#include "editors/table/table_editor.h"
#include "pdf/edit/text/text_breaks.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/sdk_document.h"

namespace editors {
namespace {

namespace cell_alignment = editors::cell_alignment;

// A cell 100 points wide is written with a width of 133.
constexpr float kPixelsPerPoint = 1.33f;

// Widens each byte to one character, which is right for ASCII only: a longer UTF-8 sequence would
// fall apart.
std::u16string FromAscii(std::string_view text) { return {text.begin(), text.end()}; }

// Formats a size in pixels with up to six digits.
std::u16string SizeText(float points) {
  // The general format drops zeros at the end, so 30 points become "39.9". FixedText, used for the
  // borders and the table, keeps them.
  char text[32];
  const auto end =
      std::to_chars(text, std::end(text), points * kPixelsPerPoint, std::chars_format::general, 6).ptr;
  return {text, end};
}

// Returns declarations without a semicolon at the end; the caller puts one between the sides. A
// hidden side is named as "none", too, so that each cell tells about all four.
std::u16string BorderStyle(std::u16string_view side, const TableBorderSide& border) {
  std::u16string style = u"border-" + std::u16string(side);
  if (!border.shown) return style + u"-style:none";
  return style + u"-width:" + FixedText(border.width, 6) + u"pt;border-" + std::u16string(side) +
         u"-style:solid;border-" + std::u16string(side) + u"-color:#" + editors::HexRgb(border.color);
}

// The application encodes the picture.
void AppendPicture(std::u16string& html, const CJXQPDF_TableEditor& editor, const CJXQ_DIBitmap* picture) {
  // Lets callers pass on the result of an export or a rendering without a test of their own.
  if (!picture) return;
  html += PictureHtml(picture->width(), picture->height(),
                      editor.GetEnvironment().GetHost().GetPngAsBase64(*picture));
}

// The words come from the text editor, not from the page: they include what has been typed, but not yet been
// written back.
void AppendText(std::u16string& html, const CJXQPDF_TableEditor& editor, CJXQPDF_EditHandle& text,
                int alignment) {
  std::vector<CJXQPVT_Word> words;
  editor.GetContentText(text, &words);
  // Must happen before the words are grouped: paragraphs are told by their section numbers, and a
  // break left in would end up among the words of one.
  std::erase_if(words, pdf::IsBreakWord);
  // The alignment is a set of bits. Right is tested before centre, and whatever has neither counts
  // as left.
  const std::u16string_view align = alignment & cell_alignment::kRight    ? u"right"
                                    : alignment & cell_alignment::kCentre ? u"center"
                                                                          : u"left";
  CPWL_FontMap& fonts = editor.GetEnvironment().EnvGetSDKDocument().FormFillGetOrCreateFontMap();
  // Each round takes the run of words that share a section and makes one paragraph of it. `end` is
  // kept between rounds, so the text is walked through once. Without words nothing is written.
  for (size_t begin = 0, end = 0; begin < words.size(); begin = end) {
    while (end < words.size() && words[end].place.section == words[begin].place.section) ++end;
    html += u"<p style='text-align:" + std::u16string(align) + u"'>" +
            BuildCopyHtml(WordSpan(words).subspan(begin, end - begin), fonts, /*no_div=*/true) + u"</p>\r\n";
  }
}

void AppendCell(std::u16string& html, const CJXQPDF_TableEditor& editor, const CJXQPDF_TableDataCell& cell) {
  const CJXQ_FloatRect& rect = cell.GetRect();
  const int vertical = cell.GetVerticalAlignment();
  // The vertical alignment is compared as a whole value, and anything but bottom and middle counts
  // as top.
  const std::u16string_view align = vertical == cell_alignment::kBottom   ? u"bottom"
                                    : vertical == cell_alignment::kMiddle ? u"middle"
                                                                          : u"top";
  html += u"<td width=" + SizeText(rect.Width()) + u" height=" + SizeText(rect.Height()) + u" rowspan=" +
          FromAscii(std::to_string(cell.row_span)) + u" colspan=" +
          FromAscii(std::to_string(cell.column_span)) + u" style='vertical-align:" + std::u16string(align) +
          u";background:#" + editors::HexRgb(cell.background) + u";" + BorderStyle(u"left", cell.sides.left) +
          u";" + BorderStyle(u"bottom", cell.sides.bottom) + u";" + BorderStyle(u"right", cell.sides.right) +
          u";" + BorderStyle(u"top", cell.sides.top) + u"'>\r\n";
  // Paths are collected and drawn together into one picture, since a drawing may consist of many.
  // It follows the cell's texts and images, wherever the paths stood among them.
  std::vector<CJXQPDF_EditHandle*> paths;
  const auto contents = cell.GetContents();
  for (const auto& content : contents) {
    if (content->IsTextHandle()) {
      AppendText(html, editor, *content, cell.GetHorizontalAlignment());
    } else if (content->IsImageHandle()) {
      auto* const images =
          dynamic_cast<CJXQPDF_ImageEditor*>(editor.GetManager()->GetEditorOf(content.get()));
      // If the handle's editor is not an image editor, the cast gives null and the image is left
      // out.
      if (images) AppendPicture(html, editor, images->ExportImageBitmap(content.get()).get());
    } else if (content->IsPathHandle()) {
      paths.push_back(content.get());
    }
  }
  // The bitmap's owner is a temporary that lives until the end of this statement, so the pointer
  // is valid during the call.
  if (!paths.empty()) AppendPicture(html, editor, RenderPathsToBitmap(paths).get());
  html += u"</td>\r\n";
}

}  // namespace

std::u16string GetCopyHtmlHead() {
  return u"<head><meta http-equiv=Content-Type content=\"text/html; charset=utf-8\">\r\n"
         u"<meta name=ProgId content=ZelvoPDF>\r\n"
         u"<meta name=Generator content=\"tolvane zelvopdf\">\r\n"
         u"<meta name=Originator content=tolvane>\r\n"
         u"<style>\r\n"
         u"table.PDFTableGrid{\r\n"
         u"}\r\n"
         u"</style>\r\n"
         u"</head>\r\n";
}

std::u16string GetTableCopyHtml(CJXQPDF_TableEditor& editor, CJXQPDF_EditHandle* table) {
  // If the handle is not a table's, the table part is empty, but the head is wrapped all the same.
  return BuildHtmlClipboardText(GetCopyHtmlHead(), GetTableHtml(editor, table));
}

std::u16string GetTableHtml(CJXQPDF_TableEditor& editor, CJXQPDF_EditHandle* handle) {
  const CJXQPDF_TableEditHandle* const table = CJXQPDF_TableEditor::AsTableHandle(handle);
  // A null handle ends here as well, with an empty text.
  if (!table || !editor.GetManager()) return {};
  const CJXQ_FloatRect rect = table->GetObjectRect();
  std::u16string html =
      u"<table border=0 cellspacing=0 width=" + FixedText(rect.Width() * kPixelsPerPoint, 6) + u" height=" +
      FixedText(rect.Height() * kPixelsPerPoint, 6) + u" style='border-collapse:collapse'>\r\n";
  for (const CJXQPDF_TableEditHandle::Row& row : table->rows) {
    html += u"<tr>\r\n";
    for (const TableCellPtr& cell : row) AppendCell(html, editor, *cell);
    html += u"</tr>\r\n";
  }
  return html + u"</table>\r\n";
}

std::u16string GetTablePlainText(CJXQPDF_TableEditor& editor, CJXQPDF_EditHandle* handle,
                                 bool selected_only) {
  const CJXQPDF_TableEditHandle* const table = CJXQPDF_TableEditor::AsTableHandle(handle);
  if (!table) return {};
  std::u16string text;
  // Returns whether there was any.
  const auto append_cell = [&](const CJXQPDF_TableDataCell& cell) {
    // Tells the caller whether any content had characters. The text itself cannot tell, because a
    // blank is added behind each content, even an empty one.
    bool has_text = false;
    for (const auto& content : cell.GetContents()) {
      if (!content->IsTextHandle()) continue;
      const std::u16string of_content = editor.GetContentText(*content);
      has_text = has_text || !of_content.empty();
      text += of_content + u' ';
    }
    return has_text;
  };
  if (selected_only) {
    const CJXQPDF_TableEditor::Cells cells = table->SelectedCells();
    for (const TableCellPtr& cell : cells) {
      // A selected cell without text adds no line, and the last one ends without a break. "c"
      // above an empty cell gives "c \n".
      if (append_cell(*cell) && cell != cells.back()) text += u'\n';
    }
    return text;
  }
  for (const CJXQPDF_TableEditHandle::Row& row : table->rows) {
    for (const TableCellPtr& cell : row) append_cell(*cell);
    // The last row is recognised by its address, so `row` has to stay a reference. Unlike selected
    // cells, a row without text still gets its line break.
    if (&row != &table->rows.back()) text += u'\n';
  }
  return text;
}

}  // namespace editors

std::u16string CJXQPDF_TableEditor::GetCopyHtml(Handle* handle) {
  return editors::GetTableCopyHtml(*this, handle);
}
