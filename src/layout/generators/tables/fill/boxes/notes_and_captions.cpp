// What stands inside the rules of a table and is no part of it: "continued" above the header, the source of
// the figures, and notes below the last row.

#include "layout/basics/range_algebra.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/boxes/box_parts.h"
#include "layout/generators/tables/fill/columns/column_votes.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/separator_placement.h"
#include "layout/generators/tables/fill/text/line_text.h"

namespace layout {
namespace {

// A new line between two lines of text, across the whole box. Returns its row of pixels.
std::optional<int> AddLineBetween(Fill& fill, const PixelRect& box, const CJXQDFLR_FloatRange& gap,
                                  std::string_view rule) {
  // The centre of the gap is the first choice and the result is whatever AddLineAt gives, so
  // callers must be ready for no value and then leave the box uncut.
  return AddLineAt(fill, kRowLines, SnapSeparatorToRuling(fill, kRowLines, gap, gap.Center()), box.Columns(),
                   rule);
}

// ---- "Continued"

bool IsAtTopOfPage(const Fill& fill, float top) {
  constexpr float kTopPart = 0.1f;
  const CJXQDFLR_Rect page = fill.region().context().GetPageRect();
  // Page coordinates grow upwards, so this is the distance down from the top of the page. On a
  // page 800 high, a row may begin at most 80 below it.
  return page.top - top <= kTopPart * page.Height();
}

// 续表, alone or with a number such as 3-1.
bool IsContinuedCaption(std::u16string_view text) {
  constexpr std::u16string_view kContinued = u"\u7EED\u8868";
  constexpr char16_t kLastPlain = 0x100;
  if (!text.starts_with(kContinued)) return false;
  // The rest may hold digits, hyphens and other characters up to 0x100, so a further Chinese word
  // makes the text fail. An empty rest passes, since all_of holds for no characters.
  return std::ranges::all_of(text.substr(kContinued.size()), [](char16_t c) { return c <= kLastPlain; });
}

// ---- Sources

// 资料来源：Wind, or the name of a securities house.
bool IsSourceNote(std::u16string_view text) {
  constexpr std::u16string_view kSource = u"\u8D44\u6599\u6765\u6E90\uFF1A", kSecurities = u"\u8BC1\u5238";
  constexpr size_t kLeastName = 5, kLeastPlace = 3;
  if (!text.starts_with(kSource)) return false;
  const std::u16string_view source = text.substr(kSource.size());
  if (source.starts_with(u"WIND") || source.starts_with(u"Wind") || source.starts_with(u"wind")) return true;
  const size_t place = source.find(kSecurities);
  // Places count from behind the colon. Two characters before the word for securities give place 2
  // and fail, while three give place 3 and a length of 5, which passes.
  return source.size() >= kLeastName && place != source.npos && place >= kLeastPlace;
}

// The text of the first line in a row of the table, if it begins near the row's top.
std::optional<CJXQ_WideString> ReadFirstLine(const Area& row) {
  const CJXQDFLR_RangeList& lines = row.Content(Axis::Y);
  const std::optional<CJXQDFLR_Rect> box = row.PageBox();
  if (lines.IsEmpty() || !box) return std::nullopt;
  TableGridBand first;
  // Ranges are stored from low to high and the page grows upwards, so the last one is the topmost
  // line.
  first.extent = lines.Stored().back();
  // No characters are measured here, so the height of the line stands for both of their sizes.
  first.char_width = first.char_height = first.extent.Length();
  if (box->top - first.extent.hi > 2 * first.char_height) return std::nullopt;

  const CJXQDFLR_IntRange pixels = row.Span(Axis::Y);
  for (CJXQDFLR_ContentElement* element : row.content().ElementsIn({pixels.begin, pixels.end + 1})) {
    const CJXQDFLR_Rect place = BoxOf(*element);
    // An element belongs to the line by the middle of its height. One that merely reaches into the
    // line from below stays out of the text.
    if (!first.extent.Contains(Middle(place.Vertical(), 0.1f))) continue;
    first.elements.push_back(element);
    first.cross_extents.InsertRange(place.Horizontal());
  }
  return first.elements.empty() ? std::nullopt : CollectBandText(first);
}

// ---- Notes

int CountColumnGaps(CJXQDFLR_RangeList columns, const CJXQDFLR_RangeList& others, float size) {
  // The columns come in by value, so adding and merging leave the caller's header as it was for
  // the next comparison.
  columns.AddAll(others);
  MergeCloseRanges(columns, size);
  return CountClearGaps(columns, size);
}

// The last line runs across the columns of the header:
//
//   Name        2021     2022
//   North         12       15
//   * as reported by the offices
bool IsNoteBelowRows(const CJXQDFLR_RangeList& header, std::span<const TableGridBand> lines, float size) {
  const TableGridBand& last = lines.back();
  const int columns = CountClearGaps(header, size);
  // Laid over the header, the last line closes the gaps it runs across. Of four gaps at most two
  // may stay open, of three only one, since the division rounds down. A line with the header's own
  // columns leaves them open and is kept as a row.
  if (CountColumnGaps(header, last.cross_extents, size) > columns / 2) return false;
  // An unbroken line that begins with an asterisk is enough by itself, and the rows above it are
  // not compared.
  if (CountClearGaps(last.cross_extents, size) == 0) {
    const std::optional<CJXQ_WideString> text = CollectBandText(last);
    if (text && text->starts_with(u'*')) return true;
  }
  // The other lines must have its columns.
  CJXQDFLR_RangeList body;
  for (const TableGridBand& line : lines.first(lines.size() - 1)) body.AddAll(line.cross_extents);
  // The first count shows that the body has as many gaps as the header. The second lays both over
  // each other, and the number stays the same only if the gaps stand in the same places.
  return CountColumnGaps(body, {}, size) == columns && CountColumnGaps(header, body, size) == columns;
}

// The row that heads the columns; below a caption it is the second one.
std::optional<Area> FindHeaderRow(const Fill& fill, std::span<const Area> rows) {
  // A caption, a header and at least one row below them are needed here. Without a caption the
  // first row is taken if it is low enough, so the rows must not be empty.
  if (fill.lines.has_caption) return rows.size() < 3 ? std::nullopt : std::optional(rows[1]);
  return rows[0].Height() > kLowHeader ? std::nullopt : std::optional(rows[0]);
}

}  // namespace

// Gives the box without its first line of text when that line says that the table is continued.
// Each test that fails returns the whole box, and no line is added before the last test has
// passed.
PixelRect CutContinuedTableCaption(Fill& fill, const Area& table) {
  constexpr int kLeastHeight = 4;  // pixels
  constexpr float kRightPart = 0.25f;
  const PixelRect& box = table.box();
  if (table.Lines(kColumnLines).size() < 2 || table.Lines(kRowLines).size() < 2) return box;
  const Area row = table.Rows().front();
  const std::optional<CJXQDFLR_Rect> place = row.PageBox();
  // Two column lines are just the sides of the row, so text of several cells cannot be taken for
  // the caption.
  if (row.Height() < kLeastHeight || row.Lines(kColumnLines).size() != 2 || !place ||
      !IsAtTopOfPage(fill, place->top)) {
    return box;
  }
  const TextRows& lines = row.Text();
  // The first line must begin within one character height of the row's top and in the right
  // quarter of its width. In a row from 0 to 400 it has to start at 300 or later.
  if (lines.size() < 2 || place->top - lines[0].extent.hi > lines[0].char_height ||
      place->right - lines[0].cross_extents.LeadingEdgeAt(0) > kRightPart * place->Width() ||
      !IsContinuedCaption(GetBandTextInRange(lines[0], place->Horizontal()))) {
    return box;
  }
  const std::optional<int> top = AddLineBetween(fill, box, {lines[1].extent.hi, lines[0].extent.lo},
                                                "the table is continued from another page");
  if (!top) return box;
  // The new line is also entered in text_lines under the columns of the box, by its position on
  // the page and not by its pixel. If that position is unknown, the cut still stands.
  if (const std::optional<float> known = fill.lines.PagePosition(kRowLines, *top))
    fill.text_lines[kRowLines][box.Columns()].insert(*known);
  return RowsOf(box, {*top, box.Rows().end});
}

// Tests the last line of text within the last row against the columns of the header, and cuts it
// off below a new line. The note is not returned as a piece.
PixelRect CutTrailingNoteLine(Fill& fill, const Area& table) {
  const PixelRect& box = table.box();
  const std::vector<Area> rows = table.Rows();
  if (rows.size() < 2) return box;
  // Once set, the flag stays set, even when the box is returned uncut further down. FindHeaderRow
  // reads it next, so this must come first.
  fill.lines.has_caption = fill.lines.has_caption || IsTableCaptionRow(rows[0]);
  const std::optional<Area> header = FindHeaderRow(fill, rows);
  if (!header) return box;
  // Narrow columns stand closer than a line is high.
  const float line = fill.lines.section_pixel();
  const float size = std::min(line, table.Characters().value_or(CharSize{line, line}).width);
  const CJXQDFLR_RangeList titles = WithoutGapsBelow(header->Content(Axis::X), size);
  const TextRows& lines = rows.back().ContentRows();
  if (titles.Count() < 2 || lines.size() < 2 || !IsNoteBelowRows(titles, lines, size)) return box;

  CJXQDFLR_RangeList last_two = lines.back().along_extents;
  last_two.AddAll(lines[lines.size() - 2].along_extents);
  // Two separate ranges leave one gap in which a line can be drawn. Lines that overlap merge into
  // one range and cannot be parted.
  if (last_two.Count() != 2) return box;
  const std::optional<int> bottom =
      AddLineBetween(fill, box, last_two.GapAt(0), "the last line is a note below the table");
  return bottom ? RowsOf(box, {box.y, *bottom}) : box;
}

// The first note found cuts the box into what is above, the note and what is below. The search
// starts at the second row, and later notes stay in the last part.
Boxes SplitOffSourceNote(Fill& fill, const PixelRect& box) {
  constexpr int kLeastHeight = 6;  // pixels
  const std::vector<Area> rows = fill.At(box).Rows();
  if (rows.size() < 3) return {box};
  for (const Area& row : std::span(rows).subspan(1)) {
    const CJXQDFLR_IntRange note = row.Span(Axis::Y);
    // These cheap tests come before any text is read. The lower edge must have an entry in
    // Lengths, and no column line may run inside the row.
    if (!fill.lines.Lengths(kRowLines).contains(note.end) || row.Height() < kLeastHeight ||
        row.Lines(kColumnLines).size() != 2) {
      continue;
    }
    const std::optional<CJXQ_WideString> text = ReadFirstLine(row);
    if (!text || !IsSourceNote(*text)) continue;
    Boxes parts;
    AppendIfAny(parts, RowsOf(box, {box.y, note.begin}));
    parts.push_back(RowsOf(box, note));
    // Nothing is left here when the note is the last row.
    AppendIfAny(parts, RowsOf(box, {note.end, box.Rows().end}));
    return parts;
  }
  return {box};
}

}  // namespace layout
