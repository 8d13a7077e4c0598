#pragma once

// Which blocks of a page are slides, and how the page will hold them. Everything is decided on the plan; only
// Apply changes the tree.

#include <vector>

#include "layout/elements/element_access.h"

namespace layout {

// Blocks inside a white frame that together are one slide.
struct SlideFrame {
  StructureList blocks;
  CJXQDFLR_Rect box;
  CJXQDFLR_StructureElement* owner;  // of the slide to be
};

struct SlidePlan {
  // Blocks and cells that are a slide each. Cells are those of one table.
  StructureList slides;
  bool are_cells = false;
  std::vector<SlideFrame> frames;
  StructureList others;

  CJXQDFLR_Rect page_box, root_box;

  bool IsEmpty() const { return slides.empty() && frames.empty(); }
  std::vector<CJXQDFLR_Rect> Boxes() const;
};

// ---- Steps

// Returns false for a page whose size or content rules slides out: it says nothing about the pages to come.
bool CollectSlideCandidates(CJXQDFLR_StructureElement& root, SlidePlan& plan, ElementList& white_boxes);
// Lets the white frames take the blocks inside them.
void GroupSlideFrames(SlidePlan& plan, ElementSpan white_boxes);
// Returns whether there is little else on the page, and the slides are alike and in order.
bool IsSlidePage(const SlidePlan& plan);
// Returns false, and changes nothing, when a slide can't be set apart.
bool ApplySlidePlan(const SlidePlan& plan);

bool IsWatermarkBlock(const CJXQDFLR_StructureElement& element);

}  // namespace layout
