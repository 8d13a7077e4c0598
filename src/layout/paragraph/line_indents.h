#pragma once

#include "layout/paragraph/lines/statistic_line.h"

namespace layout {

// Whether a line starts below or above the end of a wide gap in another one, as in a column of a table.
bool LineStartsAtGapOf(const CJXQDFLR_StatisticLine& line, const CJXQDFLR_StatisticLine& other);

}  // namespace layout
