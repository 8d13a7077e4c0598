#pragma once

// What the section merge keeps of the layout engine's result: which text stands in which line of which
// paragraph or cell. The layout's own tree is gone by then.

#include <set>
#include <vector>

#include "editors/section_merge/layout_records.h"
#include "layout/elements/fwd.h"

namespace editors {

// A text object from this item on. Where the next piece of the same object begins, this one ends.
struct LrPieceInfo {
  CJXQPDF_TextObject* object = nullptr;
  CJXQPDF_PageObjects* holder = nullptr;  // that lists it: the page or a form
  int first_item = 0;
  CJXQ_FloatRect rect = {};  // of its text in the line
};

struct LrLine {
  using Pieces = std::vector<LrPieceInfo>;

  bool IsEmpty() const { return pieces.empty() && formulas.empty(); }

  Pieces pieces;
  Pieces overprints;  // the same text, printed again
  std::vector<Pieces> formulas;
  pdf::BlockAlignment alignment = pdf::BlockAlignment::Left;
  int writing_mode = 1;  // see TextObjAttr
};

struct LrParagraph {
  CJXQ_FloatRect rect;  // on the page turned upright, as all boxes here
  std::vector<LrLine> lines;
  bool is_list = false;
  std::set<int> breaks;      // lines after which an item ends
  bool is_at_right = false;  // ends there with the whole page, and keeps its end
  // In a cell: 0, or the number of its frame, such as the ground of a label. The next frame has another one.
  int frame = 0;
};

struct LrTableDataCell : TableCellBase {
  CJXQ_FloatRect rect;
  std::vector<LrParagraph> paragraphs;
  std::vector<CJXQPDF_PageObject*> objects;
  std::vector<CJXQPDF_PageObject*> background_objects;
};

struct LrTable {
  CJXQ_FloatRect rect;
  std::vector<std::vector<LrTableDataCell>> rows;
  std::vector<CJXQPDF_PageObject*> ruling_objects;
};

struct LrPage {
  std::vector<LrTable> tables;
  std::vector<LrParagraph> paragraphs;
};

LrPage ReadLayoutStructure(const layout::CJXQDFLR_StructureElement& root);

// ---- layout_tables.cpp ----
// Nothing if it has no cells.
LrTable ReadTable(const layout::CJXQDFLR_StructureElement& element);
// ---- empty_rows.cpp ----
// Where nothing is drawn between the rows, an empty one shows only by its room: the texts around it stand as
// far apart as if it were filled in. Adds such rows.
void AddEmptyRows(LrTable& table);
// ---- layout_paragraphs.cpp ----
// Whether it holds lines: a paragraph, a heading, a caption, a list.
bool IsMergeSectionType(const layout::CJXQDFLR_StructureElement* element);
LrParagraph ReadParagraph(const layout::CJXQDFLR_StructureElement& element);
LrLine ReadLine(const layout::CJXQDFLR_StructureElement& element);

}  // namespace editors
