#pragma once

// Where in the page's tree does a region stand? Inside a column, a table cell, a flow chart?

#include "layout/basics/geometry.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

// The section of the page that holds the region. Null when the region hangs in no page.
CJXQDFLR_StructureElement* GetContextPageObject(const ColumnContext& context);
CJXQDFLR_Rect GetContextPageRect(const ColumnContext& context);  // in page space

// Returns whether the region is one of several columns.
bool IsInColumnSection(const ColumnContext& context);
// The section that was divided into columns, or rows, of which the region is one. The region itself
// otherwise.
CJXQDFLR_StructureElement& GetRegionAnchor(const ColumnContext& context);
CJXQDFLR_StructureElement& GetSpannedRegionAnchor(const ColumnContext& context);
// The nearest section around the region that is a row of several; null when something else lies between.
CJXQDFLR_StructureElement* FindSpanAncestor(const ColumnContext& context);
// Returns whether the section was divided by a background. It may be null.
bool HoldsBackground(const CJXQDFLR_StructureElement* section);
// Returns what lies on the same background, or is that background; null for none.
CJXQDFLR_StructureElement* GetBackgroundCompanion(const CJXQDFLR_StructureElement& section);

bool IsInFlowChart(const ColumnContext& context);
// Returns whether the region, or a section around it, was found to be a table without rules.
bool IsContextInTableBlock(const ColumnContext& context);
// The nearest such section; null when there is none.
CJXQDFLR_StructureElement* GetTableBlock(const ColumnContext& context);
// Returns whether the section is a cell of a table, or of a row of columns.
bool IsInTableCell(const CJXQDFLR_StructureElement& section);

}  // namespace layout::ColumnSplit
