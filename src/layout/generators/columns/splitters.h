#pragma once

// Each splitter knows one kind of layout and proposes where to cut it. None changes the page, except that
// SplitAtBorderlessTable marks a region that is a single table.

#include <optional>

#include "layout/columnsplit/context/column_context.h"

namespace layout {

using ColumnSplitProposal = std::optional<ColumnSplit::ColumnSplitResult>;
using Splitter = ColumnSplitProposal (*)(const ColumnSplit::ColumnContext&, Axis);

// Returns nothing without a cut, and when it divides nothing.
ColumnSplitProposal ProposeCut(const ColumnSplit::ColumnContext& context, ColumnSplit::SplitKind kind,
                               std::optional<ColumnSplit::ColumnCut> cut);

// ---- On one axis: columns (X) or bands (Y)

ColumnSplitProposal SplitAtGap(const ColumnSplit::ColumnContext& context, Axis axis);
ColumnSplitProposal SplitAtArtifact(const ColumnSplit::ColumnContext& context, Axis axis);  // rules, mostly
ColumnSplitProposal SplitAtFigure(const ColumnSplit::ColumnContext& context, Axis axis);
ColumnSplitProposal SplitOffPageCorner(const ColumnSplit::ColumnContext& context,
                                       Axis axis);  // with a running head

// ---- On the whole region

// Splits at the wide gaps of a line that is all of the region, if the options ask for that.
ColumnSplitProposal SplitSingleLine(const ColumnSplit::ColumnContext& context);
// Splits the labels of a form whose rules, by now a drawing of their own, part the fields.
ColumnSplitProposal SplitBetweenFields(const ColumnSplit::ColumnContext& context);
ColumnSplitProposal SplitAtBorderlessTable(const ColumnSplit::ColumnContext& context);
// Splits them from the running text beside them.
ColumnSplitProposal SplitOffMarginNotes(const ColumnSplit::ColumnContext& context);
// These two lift figures off the text, wherever they lie.
ColumnSplitProposal SplitOffFloatingFigures(const ColumnSplit::ColumnContext& context);
ColumnSplitProposal SplitOffCoveringFigures(const ColumnSplit::ColumnContext& context);

}  // namespace layout
