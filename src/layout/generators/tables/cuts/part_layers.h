#pragma once

#include "layout/generators/tables/cuts/text_cut.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

// Each part becomes a layer of the section, in reading order. `cuts` are those that the parts hold pieces of.
// False, and nothing changes, when fewer than two parts have elements.
bool ReplaceSectionByParts(TableRegion& region, std::span<const ElementList> parts,
                           std::span<const TextCut> cuts = {});

}  // namespace layout
