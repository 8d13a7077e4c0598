#pragma once

// What speaks against a set of columns: all around it, and in its lines.

#include "layout/processors/columns/column_facts.h"

namespace layout {

// Returns whether anything else on the page lies over it, but for grounds, stamps and running heads.
bool OverlapsForeignElement(const CJXQDFLR_StructureElement& set);

// Returns whether it lies in a group on a painted ground that is small on the page.
bool IsOnBackgroundGroup(const CJXQDFLR_StructureElement& set, const CJXQDFLR_Rect& page);

// Returns whether the columns of a small set hold too few lines, or one has far more than another, and the
// lines are not aligned as those of columns are.
bool ColumnLineBalanceFails(const CJXQDFLR_StructureElement& set, WritingDirection direction,
                            const CJXQDFLR_StructureElement& page, float line_height);

// Returns whether it lies on a chart or a picture. `ground` is the nearest group around it that has a ground.
bool ColumnSetOnBackground(const CJXQDFLR_StructureElement& set, WritingDirection direction,
                           const CJXQDFLR_StructureElement& ground, const CJXQDFLR_StructureElement& page,
                           float line_height);

}  // namespace layout
