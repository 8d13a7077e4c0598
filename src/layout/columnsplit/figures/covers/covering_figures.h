#pragma once

#include <vector>

#include "layout/columnsplit/figures/covers/figure_record.h"

namespace layout::ColumnSplit {

// Graphics on which other content lies, and without which the region would have columns:
//
//   left text     right text
//   left  ############ right
//   left  ## a note ## right
//   left text     right text
std::vector<FigureRecord> FindCoveringFigures(ColumnContext& context);

// All graphics that may turn out to be such figures. The region keeps them: see ForgetFigureRecords.
struct CoverCandidates {
  explicit CoverCandidates(ColumnContext& context);

  std::vector<FigureRecord> figures;
  CJXQDFLR_FloatRange text_and_rules;  // how far these reach across the lines; not known without figures
};

// False when two lines, with what they cover together, can't be neighbours in a section whose columns such a
// figure covers. There the gutter runs between them over the figure, which stands beside text or rules.
bool LeaveRoomForCoveredGutter(ColumnContext& context, const CJXQDFLR_RangeList& lines);

}  // namespace layout::ColumnSplit
