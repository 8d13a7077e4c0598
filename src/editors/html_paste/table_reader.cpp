/*
 * Reads a table element of a Gumbo parse tree into an HtmlTable. ReadTable first lets ReadRows
 * collect column widths and row elements, then derives a default border from the table's own
 * style, and then calls Read, which turns the collected rows into cells. ReadCell fills each cell:
 * its wished size, style and borders, then its text and pictures through TextFlow and
 * CellListener. Grid columns and final places are not settled here. Read moves the table out, so a
 * reader serves for one table.
 */
#include "editors/html_paste/table_reader.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/ascii.h"
#include "base/numbers.h"

namespace editors {
namespace {

// Keeps the product of two spans at a million at most, which an int holds with room to spare.
constexpr int kMaxSpan = 1000;
constexpr HtmlBorder kNoBorder{.is_solid = false, .width = 0, .is_set = false};

// Pictures belong to their cell, and tables in cells are text.
class CellListener final : public HtmlListener {
 public:
  explicit CellListener(HtmlCell& cell) : cell_(cell) {}
  // Needs the cell's rect to be set already, since a picture without a size takes the cell's. The
  // width there is negative for a share of the page, and then counts as 0.
  void OnImage(HtmlImage image) override {
    if (image.width == 0) image.width = std::max(cell_.rect.Width(), 0.0f);
    if (image.height == 0) image.height = cell_.rect.Height();
    cell_.images.push_back(std::move(image));
  }

 private:
  HtmlCell& cell_;
};

// Each program has its own way to say it: the most exact one counts.
void ReadBorders(const Declarations& declared, HtmlCell& cell) {
  struct Names {
    base::Side side;
    std::string_view exact, plain, color, style, width;
  };
  constexpr Names kNames[] = {
      {base::Side::Left, "mso-border-left-alt", "border-left", "border-left-color", "border-left-style",
       "border-left-width"},
      {base::Side::Bottom, "mso-border-bottom-alt", "border-bottom", "border-bottom-color",
       "border-bottom-style", "border-bottom-width"},
      {base::Side::Right, "mso-border-right-alt", "border-right", "border-right-color", "border-right-style",
       "border-right-width"},
      {base::Side::Top, "mso-border-top-alt", "border-top", "border-top-color", "border-top-style",
       "border-top-width"},
  };
  for (const Names& names : kNames) {
    // ParseBorder changes only what a value names, so a side keeps the border it came with where
    // its own declarations are silent.
    HtmlBorder& border = cell.borders[names.side];
    bool is_none = false;
    // any_of stops at the first name that ParseBorder can read, so the order of the list is the
    // order of precedence. A "none" on the way is only noted: with "none" under the exact name and
    // "1px solid" under "border", the line is drawn.
    const bool is_read =
        std::ranges::any_of(std::initializer_list{names.exact, std::string_view("mso-border-alt"),
                                                  names.plain, std::string_view("border")},
                            [&](std::string_view name) {
                              const std::string_view value = declared.Get(name);
                              is_none = is_none || base::Contains(value, "none");
                              return ParseBorder(value, border);
                            });
    // ParseBorder leaves the border alone on "none", so without this the side would keep the
    // table's line.
    if (!is_read && is_none) border = kNoBorder;
    // The single properties are read after the shorthands and so win over them.
    if (const auto color = ParseColor(declared.Get(names.color))) border.color = *color;
    const std::string_view line = declared.Get(names.style);
    if (!line.empty() && !ParseBorder(line, border)) border = kNoBorder;
    ParseBorder(declared.Get(names.width), border);
  }
}

class TableReader {
 public:
  TableReader(const StyleSheet& sheet, const ElementStyle& style, const HtmlTableContext& context)
      : sheet_(sheet), style_(style), context_(context) {
    style_.run.highlight_color.reset();  // the table's ground, not its text's
  }

  // Also of its sections.
  void ReadRows(const GumboElement& element) {
    // Only sections and column groups are entered, not cells, so the rows of a table within a cell
    // are not mixed in.
    ForEachChild(element, [&](const GumboNode& node) {
      const GumboElement* const child = AsElement(node);
      if (!child) return;
      switch (child->tag) {
        case GUMBO_TAG_COLGROUP:
          // A group's own span and width count only if it holds nothing; otherwise the columns in
          // it are read by falling through.
          if (child->children.length == 0) ReadColumn(*child);
          [[fallthrough]];
        case GUMBO_TAG_TBODY:
        case GUMBO_TAG_THEAD:
        case GUMBO_TAG_TFOOT:
          ReadRows(*child);
          break;
        case GUMBO_TAG_COL:
          ReadColumn(*child);
          break;
        case GUMBO_TAG_TR:
          rows_.push_back(child);
          break;
        default:
          break;
      }
    });
  }

  std::optional<HtmlTable> Read(const HtmlBorder& border) {
    // `row` moves on by the smallest row span of the element before: if all its cells span 2 rows,
    // the next one starts 2 rows further down. An element without cells moves nothing, so the next
    // one gets the same row number.
    int row = 0, smallest_span = 0, units = 0;
    for (size_t i = 0; i < rows_.size(); ++i) {
      row += smallest_span;
      smallest_span = 0;
      const float height = HeightOf(*rows_[i], 0);
      std::vector<HtmlCell> cells;
      ForEachChild(*rows_[i], [&](const GumboNode& node) {
        const GumboElement* const element = AsElement(node);
        if (!element || (element->tag != GUMBO_TAG_TD && element->tag != GUMBO_TAG_TH)) return;
        // Once the limit is passed the remaining cells are skipped, which also keeps `units` from
        // overflowing.
        if (units > kMaxTableCells) return;
        HtmlCell cell;
        for (const base::Side side : base::kSides) cell.borders[side] = border;
        cell.row = row;
        // No cell reaches beyond the last row.
        const int rows_left = static_cast<int>(std::min(rows_.size() - i, size_t{kMaxSpan}));
        cell.row_span = std::min(SpanOf(*element, "rowspan"), rows_left);
        cell.col_span = SpanOf(*element, "colspan");
        units += cell.row_span * cell.col_span;
        if (units <= kMaxTableCells) ReadCell(*element, height, cell);
        smallest_span = cells.empty() ? cell.row_span : std::min(smallest_span, cell.row_span);
        cells.push_back(std::move(cell));
      });
      if (units > kMaxTableCells || row > kMaxTableCells) return {};
      // Rows that were jumped over, because all cells above them span several rows, get a height
      // of 0.
      if (table_.row_heights.size() <= static_cast<size_t>(row))
        table_.row_heights.resize(static_cast<size_t>(row) + 1);
      float& row_height = table_.row_heights[static_cast<size_t>(row)];
      row_height = std::max(row_height, height);
      // Elements without cells are left out, so each entry has a front(), which LayoutTableGrid
      // relies on. Their height has still been counted.
      if (!cells.empty()) table_.rows.push_back(std::move(cells));
    }
    if (table_.rows.empty()) return {};
    return std::move(table_);
  }

 private:
  static int SpanOf(const GumboElement& element, const char* name) {
    // A span of 0 or less counts as 1, so a row with cells does move the row number on.
    return std::clamp(base::ToIntClamped(ReadNumber(GetAttribute(element, name))), 1, kMaxSpan);
  }

  float LengthOf(const GumboElement& element, const char* name, float other) const {
    // The style attribute wins over the plain attribute of the same name.
    const std::string_view declared = Declarations(GetAttribute(element, "style")).Get(name);
    const std::string_view value = declared.empty() ? GetAttribute(element, name) : declared;
    return value.empty() ? other : LengthToPoints(value, context_.page_width);
  }
  float HeightOf(const GumboElement& element, float other) const {
    // A percentage comes out of LengthToPoints as negative and so counts as no height.
    return std::max(LengthOf(element, "height", other), 0.0f);
  }

  void ReadColumn(const GumboElement& column) {
    // A share of the page becomes 0 here, which leaves the column's width to its cells.
    const float width = std::max(LengthOf(column, "width", 0), 0.0f);
    const auto span = static_cast<size_t>(SpanOf(column, "span"));
    if (table_.column_widths.size() + span <= kMaxTableCells)
      table_.column_widths.insert(table_.column_widths.end(), span, width);
  }

  void ReadCell(const GumboElement& element, float row_height, HtmlCell& cell) const {
    constexpr float kLeastHeight = 12;
    const auto spanned = static_cast<float>(cell.row_span);
    float height = HeightOf(element, 0);
    // The cell's own height comes first, then the row's, then 12 points, the last two times the
    // rows covered: a rowspan of 3 with no height given makes 36.
    if (height == 0) height = row_height * spanned;
    if (height == 0) height = kLeastHeight * spanned;
    // For this source the row's height replaces even the cell's own.
    if (context_.source == HtmlSourceKind::PowerPoint15 && row_height != 0) height = row_height;
    // The order is left, right, bottom, top. A negative width, for a share, is read by
    // LayoutTableGrid as an upper limit.
    cell.rect = {0, LengthOf(element, "width", 0), 0, height};

    const ElementStyle style = sheet_.StyleOf(element, style_);
    cell.background = style.background;
    cell.h_align =
        style.h_align.value_or(element.tag == GUMBO_TAG_TH ? HtmlHAlign::Centre : HtmlHAlign::Left);
    cell.v_align = style.v_align.value_or(HtmlVAlign::Middle);
    cell.para_align = style.para_align.value_or(HtmlParaAlign::Left);
    ReadBorders(sheet_.DeclarationsOf(element), cell);
    // Most programs align the paragraphs in the cell.
    if (!style.h_align) AlignByParagraphs(element, style, cell);

    // Both write into the cell by reference, so it must stay where it is until WalkContent is
    // done; Read moves it into its row only afterwards.
    TextFlow flow(cell.text_items);
    CellListener listener(cell);
    WalkContent(sheet_, element, style, flow, listener);
    // A cell with nothing but pictures shows them in its middle, whatever its style says.
    if (cell.text_items.empty() && !cell.images.empty()) {
      cell.h_align = HtmlHAlign::Centre;
      cell.v_align = HtmlVAlign::Middle;
    }
    // Thai looks like nothing in a Chinese font.
    constexpr char16_t kFirstThai = 0x0E00, kLastThai = 0x0E7F;
    for (HtmlRun& run : cell.text_items) {
      const bool is_thai = std::ranges::any_of(
          run.text, [](char16_t unit) { return unit >= kFirstThai && unit <= kLastThai; });
      // Only the default font is replaced; a run with another font keeps it.
      if (is_thai && run.font_family == DefaultFontName()) run.font_family = u"Tahoma";
    }
  }

  // Looks at direct children only. Each one with an alignment overwrites the one before, so the
  // last counts.
  void AlignByParagraphs(const GumboElement& element, const ElementStyle& style, HtmlCell& cell) const {
    ForEachChild(element, [&](const GumboNode& node) {
      const GumboElement* const child = AsElement(node);
      if (!child) return;
      const ElementStyle inner = sheet_.StyleOf(*child, style);
      if (!inner.h_align) return;
      cell.h_align = *inner.h_align;
      cell.para_align = inner.para_align.value_or(cell.para_align);
    });
  }

  // The sheet, the context and the parse tree that rows_ points into are not owned and must
  // outlive the reader.
  const StyleSheet& sheet_;
  ElementStyle style_;
  const HtmlTableContext& context_;
  std::vector<const GumboElement*> rows_;
  HtmlTable table_;
};

}  // namespace

std::optional<HtmlTable> ReadTable(const StyleSheet& sheet, const GumboElement& table,
                                   const HtmlTableContext& context) {
  ElementStyle plain;
  plain.run.font_size = 10.5f;  // where nothing else is said
  TableReader reader(sheet, sheet.StyleOf(table, plain), context);
  reader.ReadRows(table);
  // Programs that say nothing about borders mean thin lines; office programs and web pages mean none.
  HtmlCell outline;
  outline.borders.left.is_set = context.source == HtmlSourceKind::Unknown;
  // Has to be copied before ReadBorders changes the outline.
  const HtmlBorder usual = outline.borders.left;
  ReadBorders(sheet.DeclarationsOf(table), outline);
  // Only the left side is looked at, and it then stands for all four sides of each cell, until
  // ReadCell reads the cell's own borders. With the source SelfGenerated the usual border stays,
  // whatever the table declares.
  const bool says_more = context.source != HtmlSourceKind::SelfGenerated && outline.borders.left.is_set;
  return reader.Read(says_more ? outline.borders.left : usual);
}

}  // namespace editors
