#pragma once

// Splits a table from what does not belong to it, once a rule has found that there is something. All answer
// false, and change nothing, when the section does not come apart so.

#include "layout/generators/tables/cuts/section_cut.h"

namespace layout {

// Splits off a block across the whole region, at one of its edges.
bool SplitAtDetectedBlock(TableRegion& region, const PixelRect& block);

// Splits off one or two lines of pixels beside the rulings.
bool SplitOffEdgeStrip(TableRegion& region);

// Splits off the first of several framed blocks that touches the top or the bottom.
bool SplitOffRuledEdgeBlock(TableRegion& region, std::span<const PixelRect> blocks);

// Splits off what lies outside the rulings.
bool SplitOffOutsideElements(TableRegion& region);

// The drawings in some boxes that stick out of the table.
struct StraddlingBoxes {
  std::vector<PixelRect> boxes;
  bool all_annotations = false;  // each stands for one
};
enum class StraddlerSplit : uint8_t {
  kNone,
  kDone,
  kGiveUp,  // there is text in them: this is no table
};
StraddlerSplit SplitOffStraddlingElements(TableRegion& region, const StraddlingBoxes& straddling);

// Makes layers of two lists that a rule has made.
bool InstallTwoLayers(TableRegion& region, ElementList first, ElementList second);

}  // namespace layout
