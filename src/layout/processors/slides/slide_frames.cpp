// Groups the blocks of each slide, with its frame.

#include "layout/processors/slides/slide_plan.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// A linear search by pointer, so only the very same element counts as held.
bool Holds(const StructureList& list, const Element* element) {
  return std::ranges::find(list, element) != list.end();
}

// A thin wrapper around blocks of frames: what else is in it hardly counts.
bool IsAbsorbable(const Element& parent, const SlidePlan& plan, const StructureList& free) {
  constexpr size_t kMaxLeftOver = 3;
  constexpr float kLittle = 0.12f;
  if (!parent.Is(StructureType::kGroup) || parent.IsLeaf()) return false;
  size_t left_over = 0;
  float area = 0;
  // A child that is neither free nor in a frame makes the parent more than a wrapper. Frames
  // without an owner yet count too, since plan.frames is filled before owners are looked up.
  for (const Element* child : Children(parent)) {
    if (Holds(free, child)) {
      ++left_over;
      area += BoxOf(*child).Area();
    } else if (std::ranges::none_of(plan.frames,
                                    [&](const SlideFrame& frame) { return Holds(frame.blocks, child); })) {
      return false;
    }
  }
  return left_over <= kMaxLeftOver && area <= kLittle * plan.page_box.Area();
}

// Null when the blocks stand too far apart in the tree.
Element* FindOwner(const StructureList& blocks, const SlidePlan& plan, const StructureList& free) {
  StructureList parents;
  for (const Element* block : blocks) {
    if (!block->GetOwner()) return nullptr;
    if (!Holds(parents, block->GetOwner())) parents.push_back(block->GetOwner());
  }
  if (parents.size() == 1) return parents[0];
  if (parents.size() != 2) return nullptr;
  // Of two parents, the one that can be absorbed gives way to the other. When both can, the second
  // one found becomes the owner.
  if (IsAbsorbable(*parents[0], plan, free)) return parents[1];
  return IsAbsorbable(*parents[1], plan, free) ? parents[0] : nullptr;
}

}  // namespace

void GroupSlideFrames(SlidePlan& plan, ElementSpan white_boxes) {
  constexpr float kWellFilled = 0.7f;
  if (plan.are_cells) return;
  StructureList free = plan.others;
  for (const CJXQDFLR_ContentElement* white : white_boxes) {
    const CJXQDFLR_Rect box = BoxOf(*white);
    StructureList inside, outside;
    // Later boxes see just what earlier ones left, so a block ends up in one frame at most. A box
    // skipped below takes nothing.
    for (Element* block : free) (box.Contains(BoxOf(*block)) ? inside : outside).push_back(block);
    if (inside.empty() || kWellFilled * box.Area() > BoxOf(inside).Area()) continue;
    plan.frames.push_back({std::move(inside), box, nullptr});
    free = std::move(outside);
  }
  for (size_t i = 0; i < plan.frames.size();) {
    SlideFrame& frame = plan.frames[i];
    frame.owner = FindOwner(frame.blocks, plan, free);
    if (frame.owner) {
      ++i;
      continue;
    }
    // The blocks are copied back before the erase, because `frame` refers into plan.frames. The
    // next frame then moves to index i, so i stays, and these blocks count as left over for the
    // frames that follow.
    free.insert(free.end(), frame.blocks.begin(), frame.blocks.end());
    plan.frames.erase(plan.frames.begin() + static_cast<ptrdiff_t>(i));
  }
  plan.others = std::move(free);
}

}  // namespace layout
