#include "layout/processors/cell_alignment.h"

#include <cmath>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

// Without the annotations that lie over the text.
CJXQDFLR_Rect GetContentUnionRect(const CJXQDFLR_StructureElement& element) {
  CJXQDFLR_Rect box = BoxOf(Content(element));
  for (const CJXQDFLR_StructureElement* child : Children(element)) {
    if (!child->Is(StructureType::kAnnotation)) box.Union(GetContentUnionRect(*child));
  }
  return box;
}

// By how much the lines of a cell miss its edges and its middle, in squares.
struct Misfit {
  float low = 0, high = 0, centre = 0;

  void Add(CJXQDFLR_FloatRange line, CJXQDFLR_FloatRange cell) {
    const auto square = [](float distance) { return distance * distance; };
    low += square(line.lo - cell.lo);
    high += square(line.hi - cell.hi);
    centre += square(line.Center() - cell.Center());
  }
};

LineAlignment AlignmentAlongLines(const Misfit& misfit) {
  if (misfit.high > misfit.low && misfit.low < misfit.centre) return LineAlignment::kStart;
  if (misfit.low > misfit.high && misfit.high < misfit.centre) return LineAlignment::kEnd;
  return misfit.low > misfit.centre && misfit.high > misfit.centre ? LineAlignment::kCentre
                                                                   : LineAlignment::kStart;
}

// Lines that fill most of a cell count as centred only if they miss its middle by a good deal or by next to
// nothing, compared with how unequal the margins are.
BlockAlignment AlignmentAcrossLines(const Misfit& misfit) {
  if (misfit.low > misfit.high && misfit.high < misfit.centre) return BlockAlignment::kBefore;
  if (misfit.high > misfit.low && misfit.low < misfit.centre) return BlockAlignment::kAfter;
  const float difference = std::fabs(misfit.high - misfit.low);
  const bool is_centred = misfit.low > misfit.centre && misfit.high > misfit.centre &&
                          (misfit.centre < difference / 10 || misfit.centre > difference);
  return is_centred ? BlockAlignment::kCentre : BlockAlignment::kBefore;
}

void AlignDataCell(CJXQDFLR_StructureElement& cell) {
  const CJXQDFLR_Rect box = BoxOf(cell);
  const StructureList lines = CollectDescendants(cell, StructureType::kLine);
  if (lines.empty()) return;
  PerAxis<Misfit> misfit;
  for (const CJXQDFLR_StructureElement* line : lines) {
    const CJXQDFLR_Rect content = GetContentUnionRect(*line);
    for (const Axis axis : base::kAxes) misfit[axis].Add(Along(content, axis), Along(box, axis));
  }
  cell.SetAttr(attr::kLineAlignment, AlignmentAlongLines(misfit.x));
  cell.SetAttr(attr::kBlockAlignment, AlignmentAcrossLines(misfit.y));
}

// Ends at the first row that is none.
void AlignTable(const CJXQDFLR_StructureElement& table) {
  for (const CJXQDFLR_StructureElement* row : Children(table)) {
    if (!row->Is(StructureType::kTableRow)) continue;
    if (Children(*row).empty()) return;
    for (CJXQDFLR_StructureElement* cell : Children(*row)) {
      if (!IsTableCell(*cell)) return;
      AlignDataCell(*cell);
    }
  }
}

// Tables within tables are left alone.
void AlignTablesInSubtree(const CJXQDFLR_StructureElement& element) {
  if (element.Is(StructureType::kTable) || element.Is(StructureType::kFrame)) {
    AlignTable(element);
  } else {
    for (const CJXQDFLR_StructureElement* child : MainChildren(element)) AlignTablesInSubtree(*child);
  }
}

}  // namespace

Status CJXQDFLR_TableDataCellAlignProcessor::Run(IJXQDFLR_CallBack*) {
  if (context().result_root) AlignTablesInSubtree(*context().result_root);
  return kFinished;
}

}  // namespace layout
