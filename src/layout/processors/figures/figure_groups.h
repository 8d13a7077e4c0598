#pragma once

// A detection service names the places of figures; the tree holds a figure's parts wherever the sections of
// the page have put them. A group lists the elements that make up one figure.

#include <vector>

#include "layout/elements/tree/structure_element.h"

namespace layout {

using FigureRegions = std::vector<CJXQDFLR_Rect>;
using FigureGroup = StructureList;

// Returns those on the page that are not mere strips.
FigureRegions CollectFigureRegions(CJXQDFLR_RecognizeContext& context);

std::vector<FigureGroup> CollectFigureGroups(CJXQDFLR_StructureElement& root, const FigureRegions& regions);
// Joins what overlaps or stands close together, but not two figures.
void MergeFigureGroups(std::vector<FigureGroup>& groups, const FigureRegions& regions);
// Drops what is only text, a rule or a speck, or is a figure already.
void FilterFigureGroups(std::vector<FigureGroup>& groups);

}  // namespace layout
