/*
 * Builds the record of a table that is compared across a page break. The constructor first stores
 * the bounds and texts of the cells row by row, then looks at the blocks before and behind the
 * table on its page to find a title and to judge whether the table ends here or starts anew. A
 * title in the first row takes precedence; only without one are the lines above collected, and the
 * later tests on those lines depend on this order. Texts are normalized to plain width without
 * blanks, so that they can be compared letter by letter.
 */
#include "layout/processors/continuation/table_record.h"

#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_name.h"
#include "layout/processors/continuation/para_line.h"
#include "layout/processors/continuation/table_comparison.h"
#include "layout/processors/continuation/text_marks.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

StructureList CellsOf(const Element& row) { return CollectDescendants(row, StructureType::kTableCell); }

// What a cell without text says. It begins with a character that no text has, and its number is the cell's
// own, so it equals no other.
CJXQ_WideString NameOfWordlessCell(const Element& cell) {
  return kWordless + CJXQ_WideString::FromLatin1(std::to_string(cell.GetSerial()));
}

// An empty result means a blank cell, which the comparison of rows treats specially. A cell that
// holds something unreadable gets a unique name instead, so it is neither blank nor equal to
// another cell.
CJXQ_WideString GetCellText(const Element& cell) {
  const StructureList lines = CollectDescendants(cell, StructureType::kLine);
  CJXQ_WideString text;
  for (const Element* line : lines) text += TextOfLine(*line);
  text = NormalizeFullwidthText(text);
  if (!text.empty()) return text;
  if (!lines.empty()) return NameOfWordlessCell(cell);
  const StructureList figures = CollectDescendants(cell, StructureType::kFigure);
  if (figures.empty()) return {};
  // A single figure for which GetElementsColor yields a colour is taken for a background, and the
  // cell counts as blank.
  const bool is_plain =
      figures.size() == 1 && GetElementsColor(GetContentElementsDeep(*figures[0]), /*test_edges=*/true);
  return is_plain ? CJXQ_WideString() : NameOfWordlessCell(cell);
}

// A title row is either one cell with a single line centred within 20 points of the table's
// middle, or a pair of cells whose first says 项目名称 and whose second is then the title.
CJXQ_WideString GetTitleFromFirstRow(const Element& table, const Element& row) {
  const StructureList cells = CellsOf(row);
  if (cells.size() == 1) {
    const StructureList lines = CollectDescendants(*cells[0], StructureType::kLine);
    const bool is_centred = lines.size() == 1 && std::fabs(BoxOf(table).Horizontal().Center() -
                                                           BoxOf(*lines[0]).Horizontal().Center()) <= 20;
    return is_centred ? TextOfLine(*lines[0]) : CJXQ_WideString();
  }
  return cells.size() == 2 && GetCellText(*cells[0]) == u"项目名称" ? GetCellText(*cells[1])
                                                                    : CJXQ_WideString();
}

// ---- The blocks around the table

void CollectPageBlocks(const Element& container, StructureList& blocks) {
  // Groups, column sets and slides are opened, in the order of the tree; the blocks themselves are
  // not, so a table inside another block is not listed.
  for (Element* child : Children(container)) {
    switch (child->GetType()) {
      case StructureType::kGroup:
      case StructureType::kColumnSet:
      case StructureType::kSlide:
        CollectPageBlocks(*child, blocks);
        break;
      case StructureType::kSection:
      case StructureType::kTable:
      case StructureType::kFrame:
      case StructureType::kFigure:
      case StructureType::kDecoration:
        blocks.push_back(child);
        break;
      default:
        break;
    }
  }
}

StructureList BlocksAround(const Element& table) {
  const Element* container = table.GetOwner();
  // Climbs as long as the next owner is a column set, a group or the root. A table inside a cell
  // stops there and sees only the blocks of that cell.
  while (container && container->GetOwner() &&
         (container->GetOwner()->Is(StructureType::kColumnSet) ||
          container->GetOwner()->Is(StructureType::kGroup) ||
          container->GetOwner()->Is(StructureType::kRoot))) {
    container = container->GetOwner();
  }
  StructureList blocks;
  if (container) CollectPageBlocks(*container, blocks);
  return blocks;
}

void AppendLines(const Element& section, StructureList& lines) {
  const StructureList own = CollectDescendants(section, StructureType::kLine);
  lines.insert(lines.end(), own.begin(), own.end());
}

// Figures are passed over, and any other block that is not a section ends the search. A section
// that lies beside the table or begins above its end is left out without ending it.
StructureList CollectLinesBelowTable(const Element& table, StructureSpan after) {
  const ReadingFrame frame(table.GetOrientation());
  const CJXQDFLR_Rect box = BoxOf(table);
  StructureList lines;
  for (const Element* block : after) {
    if (block->Is(StructureType::kFigure)) continue;
    if (!block->Is(StructureType::kSection)) break;
    const CJXQDFLR_Rect other = BoxOf(*block);
    if (frame.Along(box).Intersects(frame.Along(other)) && frame.GapAcross(box, other) >= 0)
      AppendLines(*block, lines);
  }
  return lines;
}

StructureList CollectLinesAboveTable(const Element& table, StructureSpan before) {
  const CJXQDFLR_Rect box = BoxOf(table);
  std::vector<const Element*> sections;
  // Walks upwards from the table. Rules are passed over unless they are among the first two
  // blocks, and so are figures that are small or lie inside the table; other content ends the
  // search.
  for (size_t i = before.size(); i-- > 0;) {
    const Element& block = *before[i];
    const CJXQDFLR_Rect other = BoxOf(block);
    if (block.Is(StructureType::kSection)) {
      sections.push_back(&block);
    } else if (block.Is(StructureType::kDecoration)) {
      if (!other.IsRuleLike() || i < 2) break;
    } else if (!block.Is(StructureType::kFigure) || (!box.Contains(other) && other.Area() >= 500)) {
      break;
    }
  }
  StructureList lines;
  // The sections were gathered from the bottom up and are turned back into reading order.
  for (auto section = sections.rbegin(); section != sections.rend(); ++section) AppendLines(**section, lines);
  return lines;
}

// The head of a form: "Customer: ..."
bool IsKeyValueBlock(const Element& table, const StructureList& lines) {
  if (lines.size() <= 10) return false;
  const ReadingFrame frame(table.GetOrientation());
  const CJXQDFLR_Rect page = table.GetRecognizeContext().GetPageRect();
  // The block must stand at the head of the page: on a page 800 high, at least 536 must remain
  // between it and the foot.
  if (frame.Inset(BoxOf(lines), page, kFoot) < 0.67f * frame.Across(page).Length()) return false;
  const auto labelled = std::ranges::count_if(lines, [](const Element* line) {
    const CJXQ_WideString text = TextOfLine(*line);
    // TextOfLine does not normalize, so both widths of the colon are looked for. A colon at the
    // very start labels nothing.
    const size_t wide = text.find(u'：'), colon = text.find(u':');
    return (wide != text.npos && wide > 0) || (colon != text.npos && colon > 0);
  });
  // With 11 lines, 6.6 is rounded to 7, so at least 8 need a label.
  return base::RoundToInt(0.6f * static_cast<float>(lines.size())) < labelled;
}

// Running text, or a picture or table as wide as this one.
bool FollowsOtherContent(const Element& table, StructureSpan before) {
  constexpr float kHigh = 60;  // points
  // More than four sections before the table are enough, whatever they say and wherever they
  // stand.
  if (std::ranges::count_if(before, [](const Element* block) { return block->Is(StructureType::kSection); }) >
      4)
    return true;
  const CJXQDFLR_Rect box = BoxOf(table);
  const float page_width = table.GetRecognizeContext().GetPageRect().Width();
  return std::ranges::any_of(before, [&](const Element* block) {
    const CJXQDFLR_Rect other = BoxOf(*block);
    if (box.Meets(other) || block->Is(StructureType::kDecoration)) return false;
    if (!block->Is(StructureType::kSection)) {
      // Pictures and tables count from a middling width on: over half of this table, but under 80%
      // of the page.
      return other.Width() > 0.5f * box.Width() && other.Width() < 0.8f * page_width &&
             other.Height() > kHigh;
    }
    CJXQ_WideString text;
    for (const Element* line : CollectDescendants(*block, StructureType::kLine)) text += TextOfLine(*line);
    text = NormalizeFullwidthText(text);
    // A shorter text counts only as a finished sentence: 40 letters ending in 。 do, 40 letters of
    // a heading do not.
    return text.size() > 100 || (text.size() > 30 && text.ends_with(u'。'));
  });
}

bool IsInvoice(const CJXQ_WideString& title) {
  CJXQ_WideString plain = title;
  LowerCaseWithoutSpaces(plain);
  return plain.find(u"电子发票") != plain.npos || plain.find(u"invoice") != plain.npos;
}

bool HasManyLabels(const StructureList& lines) {
  const auto labelled = std::ranges::count_if(lines, [](const Element* line) {
    const CJXQ_WideString text = TextOfLine(*line);
    return text.size() >= 4 && FirstColonOf(text) != text.npos;
  });
  // At least three lines need a label, and more than 60% of them: 7 of 10, or 3 of 3.
  return labelled > std::max<int64_t>(2, static_cast<int64_t>(lines.size()) * 6 / 10);
}

}  // namespace

// bound_rows and text_rows grow together, so one index names the same row in both; rows without
// cells are in neither. The two early returns leave the remaining fields as they were initialized.
CJXQDFLR_TableAttribute::CJXQDFLR_TableAttribute(Element& table) : element(table) {
  const StructureList rows = CollectDescendants(table, StructureType::kTableRow);
  if (rows.empty()) return;
  const Axis axis = table.GetOrientation().LineAxis();
  for (const Element* row : rows) {
    const StructureList cells = CellsOf(*row);
    if (cells.empty()) continue;
    std::vector<float>& bounds = bound_rows.emplace_back();
    std::vector<CJXQ_WideString>& texts = text_rows.emplace_back();
    // A row of n cells gives n + 1 bounds: the start of the first cell and the end of each. Gaps
    // between cells are not recorded.
    bounds.push_back(Along(BoxOf(*cells[0]), axis).lo);
    for (const Element* cell : cells) {
      bounds.push_back(Along(BoxOf(*cell), axis).hi);
      texts.push_back(GetCellText(*cell));
    }
  }

  const CJXQDFLR_Rect box = BoxOf(table);
  const StructureList blocks = BlocksAround(table);
  const size_t place = std::ranges::find(blocks, &table) - blocks.begin();
  // The table is not listed if it has no owner or lies inside another block. Its rows are kept,
  // but nothing is said about title, beginning or end.
  if (place == blocks.size()) return;
  const StructureSpan before = StructureSpan(blocks).first(place),
                      after = StructureSpan(blocks).subspan(place + 1);
  const LineRows below = GroupSectionLines(CollectLinesBelowTable(table, after));
  // Six rows of text below, or a title line found there, mean that the table does not reach the
  // break.
  ends_here = below.size() >= 6 || !FindTableTitleLine(below, box, TitleSide::kBelow).empty();

  title = GetTitleFromFirstRow(table, *rows[0]);
  StructureList lines;
  LineRows above;
  if (title.empty()) {
    lines = CollectLinesAboveTable(table, before);
    // The head of a form is not searched for a title, but its lines are kept for the label test
    // below.
    if (!IsKeyValueBlock(table, lines)) {
      above = GroupSectionLines(lines);
      title = FindTableTitleLine(above, box, TitleSide::kAbove);
    }
  }
  // For a table of at most two rows and under 100 in height, three rows of text above suffice; the
  // tests for labels and invoices are not applied to it.
  const bool is_small = bound_rows.size() <= 2 && box.Height() < 100;
  starts_new = (is_small ? above.size() > 2 : HasManyLabels(lines) || above.size() > 6 || IsInvoice(title)) ||
               FollowsOtherContent(table, before);
}

// The fullwidth forms lie 0xFEE0 above their ASCII counterparts: 0xFF08 becomes 0x28, a plain
// bracket. The ideographic space lies outside that range and is made a blank first, so that it is
// removed with the others.
CJXQ_WideString NormalizeFullwidthText(std::u16string_view text) {
  CJXQ_WideString narrow(text);
  for (char16_t& c : narrow) {
    if (base::InRange(c, 0xFF01, 0xFF5E)) c = static_cast<char16_t>(c - 0xFEE0);
    if (c == 0x3000) c = u' ';
  }
  return WithoutSpaces(narrow);
}

}  // namespace layout
