/*
 * Decides for an element whether it is filler and remembers the answer in ratings_.
 * RateColumnFiller walks down from the element with a stack of its own and rates children before
 * their parents. RateByItself settles what does not depend on the children, and passes the cells
 * of nested column sets to RateCellFiller, which weighs text against the rest by area and comes
 * back through GetColumnFiller for sets further in. A rating stays as long as the object does, so
 * neither a later change to the tree nor another page or direction alters it.
 */
#include "layout/processors/columns/filler_ratings.h"

#include <algorithm>

#include "layout/processors/columns/column_checks.h"

namespace layout {
namespace {

using enum StructureType;

// Whether the children are in line with the first one, at both ends.
bool ChildrenShareInlineExtent(const CJXQDFLR_StructureElement& group, Axis along_lines) {
  const StructureSpan children = Children(group);
  if (children.empty()) return false;
  const CJXQDFLR_FloatRange first = Along(BoxOf(*children[0]), along_lines);
  // Each child is compared with the first one, not with its neighbour, so small shifts cannot add
  // up down the stack.
  return std::ranges::all_of(children.subspan(1), [&](const CJXQDFLR_StructureElement* child) {
    const CJXQDFLR_FloatRange extent = Along(BoxOf(*child), along_lines);
    return FloatRangesOverlapByRatio(first, extent, 0.9f) && FloatRangesOverlapByRatio(extent, first, 0.9f);
  });
}

}  // namespace

bool IsSmallRelativeTo(const CJXQDFLR_StructureElement& element, const CJXQDFLR_StructureElement* page) {
  constexpr float kLeast = 21;  // points
  if (!page) return false;
  const CJXQDFLR_Rect page_box = BoxOf(*page), box = BoxOf(element);
  // A page of 500 by 700 gives low = 58.3 and narrow = 50. A box 40 wide and 25 high is small, as
  // 25 < 29.2, but one of 40 by 40 is not. The caps hold the limits at 70 and 58.4 on larger
  // pages, and 21 is the floor on tiny ones.
  const float low = std::max(kLeast, std::min(page_box.Height(), 840.0f) / 12);
  const float narrow = std::max(kLeast, std::min(page_box.Width(), 584.0f) / 10);
  return (box.Width() < narrow && box.Height() < low / 2) || (box.Height() < low && box.Width() < narrow / 2);
}

void FillerRatings::RateColumnFiller(CJXQDFLR_StructureElement& element, WritingDirection direction,
                                     const CJXQDFLR_StructureElement* page) {
  struct Open {
    CJXQDFLR_StructureElement* element;
    size_t next_child = 0;
  };
  // Taken once from the element where the walk starts, and used for all that lies below it.
  const bool is_nested = CountTypeInChain(element, kColumnSet) > 1;
  std::vector<Open> stack{{&element}};
  while (!stack.empty()) {
    Open& top = stack.back();
    CJXQDFLR_StructureElement& at = *top.element;
    // Asked on the first visit only; afterwards next_child is past 0 and the answer has to come
    // from the children.
    if (top.next_child == 0 && !ratings_.contains(&at)) {
      if (const std::optional<bool> rating = RateByItself(at, direction, page, is_nested)) {
        ratings_[&at] = *rating;
      }
    }
    if (ratings_.contains(&at)) {
      stack.pop_back();
      continue;
    }
    const StructureSpan children = Children(at);
    if (top.next_child < children.size()) {
      // `top` refers into the stack and may dangle after this push, so the child index is moved on
      // within the call and the loop starts over.
      stack.push_back({children[top.next_child++]});
      continue;
    }
    // Each child has left the stack with a rating by now. There is at least one, because
    // RateByItself always answers for an element without children.
    ratings_[&at] = std::ranges::all_of(children, [&](const auto* child) { return ratings_.at(child); });
    stack.pop_back();
  }
}

bool FillerRatings::GetColumnFiller(CJXQDFLR_StructureElement& element, WritingDirection direction,
                                    const CJXQDFLR_StructureElement* page) {
  if (!ratings_.contains(&element)) RateColumnFiller(element, direction, page);
  return ratings_.at(&element);
}

std::optional<bool> FillerRatings::RateByItself(CJXQDFLR_StructureElement& element,
                                                WritingDirection direction,
                                                const CJXQDFLR_StructureElement*& page, bool is_nested) {
  constexpr float kShareOfPage = 0.6f;
  switch (element.GetType()) {
    case kFigure:
    case kDecoration:
    case kFrame:
    case kTable:
      return true;
    case kSection:
      // Outside nested columns a section is never filler. Inside them it is if it is small, which
      // needs a page to compare with.
      return is_nested && IsSmallRelativeTo(element, page);
    default:
      break;
  }
  if (Children(element).empty()) return element.Is(kGroup);
  if (!element.Is(kGroup)) return std::nullopt;

  CJXQDFLR_StructureElement* const parent = element.GetOwner();
  const bool is_column = parent && parent->Is(kColumnSet);
  if (HasCode(element, attr::kLRMode, LRMode::kBackground)) {
    // `page` is a reference to the variable of the walk, so this ground also serves the elements
    // that are visited after it. Compared with itself it is high, so as a column it is not filler.
    if (!page) page = &element;
    const Axis across = Other(ColumnFrame(direction).LineAxis());
    const bool is_high =
        Along(BoxOf(element), across).Length() > kShareOfPage * Along(BoxOf(*page), across).Length();
    return !is_column || !is_high;
  }
  if (is_column && IsNestedColumnSet(*parent, direction)) return RateCellFiller(element, direction, page);
  return std::nullopt;
}

bool FillerRatings::RateCellFiller(CJXQDFLR_StructureElement& group, WritingDirection direction,
                                   const CJXQDFLR_StructureElement* page) {
  const bool is_nested = CountTypeInChain(group, kColumnSet) > 1;
  float all = 0, text = 0;
  StructureList queue{&group};
  // The queue grows while it is read, hence the index: groups and sets are opened in turn, and
  // what is left is weighed.
  for (size_t next = 0; next < queue.size(); ++next) {
    for (CJXQDFLR_StructureElement* child : Children(*queue[next])) {
      if (child->Is(kColumnSet)) {
        // One inner set that is no filler settles the whole cell, unless it overlaps a foreign
        // element; then its content is weighed like the rest.
        if (!OverlapsForeignElement(*child) && !GetColumnFiller(*child, direction, page)) return false;
        queue.push_back(child);
      } else if (child->Is(kGroup)) {
        queue.push_back(child);
      } else {
        const float area = BoxOf(*child).Area();
        all += area;
        if (child->Is(kSection) && is_nested && !IsSmallRelativeTo(*child, page)) text += area;
      }
    }
  }
  const bool is_even_stack = text > 0 && !ChildrenOverlapAlongBlock(group, direction) &&
                             ChildrenShareInlineExtent(group, ColumnFrame(direction).LineAxis());
  // With 2000 of 5000 units of area in text the cell is filler, with 3000 it is not. Text in an
  // even stack, without overlaps and with common ends, prevents it whatever its share. A cell with
  // no area at all is filler, as 0 <= 0.
  return !is_even_stack && text <= 0.5f * all;
}

}  // namespace layout
