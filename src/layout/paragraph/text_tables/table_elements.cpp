// Builds a table from the lines of a text block: their words are shared out among the cells.

#include "layout/elements/text/lone_underline.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/paragraph/text_tables/text_table_recognizer.h"

namespace layout {
namespace {

using Block = CJXQDFLR_TextBlockProcessorState;

bool IsLineBesideText(const CJXQDFLR_StructureElement& mark) {
  return HasCode(mark, attr::kDecoration, Decoration::kUnderline) ||
         HasCode(mark, attr::kDecoration, Decoration::kLineThrough) ||
         HasCode(mark, attr::kDecoration, Decoration::kOverline);
}

// Moves the children of the text lines into new cells. Build() goes through the rows first.
// BuildCells() finds the spans of the cells, and BuildCellLine() takes from a line what lies in a
// cell and stores the remainder back, so an item ends up in one cell at most. What is left after
// the last row is collected by TakeRest(). A builder is good for one Build(), since the lines are
// emptied by it.
class TableBuilder {
 public:
  TableBuilder(Block& block, const CJXQDFLR_TBPTableRecord& record)
      : block_(block),
        grid_(record.grid),
        lines_(record.lines),
        box_(BoxOfLines(block, record.lines)),
        rows_(ComputeRowCoordinates(block, box_, grid_.row_lines)) {}

  CJXQDFLR_StructureElement& Build() {
    StructureList rows;
    for (int row = 0; row < grid_.Rows(); ++row) {
      rows.push_back(&NewGroup(*block_.context, StructureType::kTableRow, BuildCells(row),
                               ContentsKind::kSideBySide, block_.frame.orientation()));
    }
    // This must come after the rows are built, because it empties and retires the lines that the
    // cells are filled from. The leftovers stand before the first row, as one decoration.
    if (StructureList rest = TakeRest(); !rest.empty()) {
      rows.insert(rows.begin(), &NewGroup(*block_.context, StructureType::kDecoration, std::move(rest),
                                          ContentsKind::kComposed, block_.frame.orientation()));
    }
    CJXQDFLR_StructureElement& table = NewGroup(*block_.context, StructureType::kTable, std::move(rows),
                                                ContentsKind::kStacked, block_.frame.orientation());
    table.SetOwner(block_.element);
    // The box was measured in the constructor, while the lines still had their content.
    table.SetRect(box_);
    block_.MarkLinesTaken(lines_);
    return table;
  }

 private:
  // Reads the cells off the borders: one ends where a border goes down, and the next begins there.
  StructureList BuildCells(int row) {
    StructureList cells;
    int start = -1;
    for (int bound = 0; bound <= grid_.Columns(); ++bound) {
      // The first link is the border to the right of this grid point, the second the one going
      // down from it.
      const auto [right, down] = grid_.LinksAt(row, bound);
      if (down && start >= 0) {
        int bottom = row + 1;
        while (bottom <= grid_.Rows() && !grid_.LinksAt(bottom, bound - 1).x) ++bottom;
        // Without a foot no cell is made, and start stays for the next border that goes down.
        if (bottom > grid_.Rows()) continue;
        cells.push_back(&BuildCell({.rows = {row, bottom}, .columns = {start, bound}}));
        start = -1;
      }
      // A cell needs a border above it to begin. In the second row of a tall cell that border is
      // absent, so the cell is not built twice.
      if (right && down) start = bound;
    }
    return cells;
  }

  CJXQDFLR_StructureElement& BuildCell(const CellSpan& span) {
    // The row coordinates may descend, so the two ends are put in order before they form a range.
    const auto [start, end] = std::minmax(rows_[span.rows.begin], rows_[span.rows.end]);
    const CJXQDFLR_FloatRange along{grid_.column_bounds[span.columns.begin],
                                    grid_.column_bounds[span.columns.end]};
    StructureList lines;
    const int first = grid_.row_lines[span.rows.begin];
    for (int i = first; i < grid_.row_lines[span.rows.end]; ++i) {
      CJXQDFLR_StructureElement* line = BuildCellLine(*block_.lines[i]->element, along);
      if (!line) continue;
      if (const CellSpan* place = block_.lines[i]->element->FindAttr(attr::kRowColSpan)) {
        CJXQDFLR_IntRange rows = place->rows;
        if (rows.begin != kNoIndex && rows.end != kNoIndex) rows = {rows.begin - first, rows.end - first};
        line->SetAttr(attr::kRowColSpan, {.rows = rows});
      }
      lines.push_back(line);
    }
    StructureList blocks;
    // A cell without lines gets no section, but is still built with its span and box, so the row
    // has no hole.
    if (!lines.empty()) {
      blocks.push_back(&NewGroup(*block_.context, StructureType::kSection, std::move(lines),
                                 ContentsKind::kFlow, block_.frame.orientation()));
      blocks.front()->SetAttr(attr::kGenerateByTBPTable, 1);
    }
    CJXQDFLR_StructureElement& cell = NewGroup(*block_.context, StructureType::kTableCell, std::move(blocks),
                                               ContentsKind::kSideBySide, block_.frame.orientation());
    cell.SetAttr(attr::kRowColSpan, span);
    constexpr BorderStyle kHidden = BorderStyle::kHidden;
    cell.SetAttr(attr::kBorderStyle, {kHidden, kHidden, kHidden, kHidden});
    // The box comes from the grid and not from the content, so neighbouring cells meet at their
    // bounds.
    cell.SetRect(CJXQDFLR_Rect::FromRanges(block_.frame.LineAxis(), along, {start, end}));
    return cell;
  }

  // A new line of what lies in the cell; null when nothing does.
  CJXQDFLR_StructureElement* BuildCellLine(CJXQDFLR_StructureElement& line,
                                           const CJXQDFLR_FloatRange& along) {
    // Such a line has no children to share out. TakeRest() later keeps it whole.
    if (line.IsLeaf()) return nullptr;
    const BlockOrientation orientation = line.GetOrientation();
    // These are copies, because Store() replaces the children of the line while the lists are in
    // use.
    StructureList marks(LeadingChildren(line).begin(), LeadingChildren(line).end());
    StructureList texts(MainChildren(line).begin(), MainChildren(line).end());
    StructureList taken_marks = TakeItemsInExtent(marks, along),
                  taken_texts = TakeItemsInExtent(texts, along);
    if (taken_texts.empty() && taken_marks.empty()) return nullptr;
    // The line keeps what was not taken, and the cells built after this one choose from that.
    Store(line, std::move(texts), marks, orientation);

    CJXQDFLR_StructureElement& part = NewStructure(*block_.context, StructureType::kLine);
    // A lone underline, overline or strike stays a mark on a line without text, and its box is
    // fitted to that.
    if (taken_texts.empty() && taken_marks.size() == 1 && IsLineBesideText(*taken_marks.front())) {
      CJXQDFLR_StructureElement& mark = *taken_marks.front();
      Store(part, {}, taken_marks, block_.frame.orientation());
      FitLoneUnderlineBox(mark, BoxOf(mark), block_.frame.orientation());
    } else if (taken_texts.empty()) {
      // Several marks, or one of another kind, become the content of the line themselves and so
      // stop being decorations.
      for (CJXQDFLR_StructureElement* mark : taken_marks) mark->RemoveAttr(attr::kDecoration);
      Store(part, std::move(taken_marks), {}, block_.frame.orientation());
    } else {
      Store(part, std::move(taken_texts), taken_marks, orientation);
    }
    return &part;
  }

  // Those of which at least half lies in the extent.
  StructureList TakeItemsInExtent(StructureList& items, const CJXQDFLR_FloatRange& along) const {
    StructureList taken;
    std::erase_if(items, [&](CJXQDFLR_StructureElement* item) {
      const CJXQDFLR_FloatRange extent = block_.frame.Along(BoxOf(*item));
      const bool is_inside =
          !extent.IsValid() || extent.Intersection(along).Length() >= 0.5f * extent.Length();
      if (is_inside) taken.push_back(item);
      return is_inside;
    });
    return taken;
  }

  // Marks can only be stored before texts, and stay when these are taken away again.
  static void Store(CJXQDFLR_StructureElement& line, StructureList texts, const StructureList& marks,
                    BlockOrientation orientation) {
    CJXQDFLR_StructureContents& contents = line.GetContents();
    contents.SetLeadingChildren({});
    // This is noted before the list is moved from, as it is needed again at the end.
    const bool has_texts = !texts.empty();
    contents.SetStructureChildren(has_texts ? std::move(texts) : marks, ContentsKind::kFlow, orientation);
    if (!marks.empty()) contents.SetLeadingChildren(marks);
    if (!has_texts) contents.TakeMain();
  }

  // What no cell has taken. Lines that hold their content directly stay as they are.
  StructureList TakeRest() {
    StructureList rest;
    for (int i = lines_.begin; i < lines_.end; ++i) {
      CJXQDFLR_StructureElement& line = *block_.lines[i]->element;
      // The line itself goes into the rest here, so it must not be retired like those whose
      // children are taken.
      if (line.IsLeaf() && line.GetContents().Count() > 0) {
        rest.push_back(&line);
        continue;
      }
      const StructureList items = TakeChildren(line);
      rest.insert(rest.end(), items.begin(), items.end());
      Retire(line);
    }
    return rest;
  }

  Block& block_;
  const TextGrid& grid_;
  const CJXQDFLR_IntRange lines_;
  // Members are initialised in the order of declaration, and rows_ is computed from box_ and
  // grid_, so it has to stay below them.
  const CJXQDFLR_Rect box_;
  const std::vector<float> rows_;
};

}  // namespace

// The cast is unchecked: the record must be a CJXQDFLR_TBPTableRecord. The builder keeps a
// reference to its grid, which is enough because it lives for this one statement.
void CJXQDFLR_TBPTableRecognizer::BuildElements(const CJXQDFLR_TBPRecord& record, StructureList& elements) {
  elements.push_back(&TableBuilder(block_, static_cast<const CJXQDFLR_TBPTableRecord&>(record)).Build());
}

}  // namespace layout
