// Boxes that do not fit are cut where their content allows it.

#include <algorithm>

#include "xfa/fields/field_data.h"
#include "xfa/fields/property_views.h"
#include "xfa/layout/node_layouter.h"
#include "xfa/model/document.h"
#include "xfa/pages/page_manager.h"

namespace {

// Returns a copy of the list, so that callers may move boxes to another parent while they go
// through it. Containers of a page are left out.
std::vector<CXFA_ContentLayoutItem*> PartsOf(const CXFA_LayoutItem& parent) {
  std::vector<CXFA_ContentLayoutItem*> parts;
  for (CXFA_LayoutItem* item = parent.GetFirstChild(); item; item = item->GetNextSibling()) {
    if (item->AsContent()) parts.push_back(item->AsContent());
  }
  return parts;
}

bool IsReadOnlyText(CXFA_Node& node) {
  return node.Is(XfaElement::kField) && node.GetEnumOrUnknown(XfaAttribute::kAccess) == XfaEnum::kReadOnly &&
         CXFA_FieldData(node).GetUiElement() == XfaElement::kTextEdit;
}

bool IsLeaf(const CXFA_Node& node) { return node.Is(XfaElement::kField) || node.Is(XfaElement::kDraw); }

// A cell is as high as its row.
bool IsCell(const CXFA_Node& node) { return node.GetParent() && xfa::IsRowLayout(*node.GetParent()); }

xfa::SplitPosition FindPositionInLeaf(const CXFA_ContentLayoutItem& item, float height) {
  return item.GetFormNode().GetDocument().GetFormNotify()->FindSplitPosition(item, height);
}

// Whether a cut there goes through a line, or parts lines, fields or pictures. Else it parts them from free
// space.
bool PartsContent(const CXFA_ContentLayoutItem& item, float height, bool& shows_above, bool& shows_below) {
  if (!xfa::TakesSpace(item.GetFormNode())) return false;
  if (IsLeaf(item.GetFormNode())) {
    const xfa::SplitPosition position = FindPositionInLeaf(item, height);
    // The nearest place between lines is higher than the cut, so the cut goes through a line.
    if (position.height < height - xfa::kTolerance) return true;
    // The flags gather over all parts: a text above the cut in one and a text below it in another
    // are parted as well.
    shows_above |= position.shows_above;
    shows_below |= position.shows_below;
    return shows_above && shows_below;
  }
  const float margins = xfa::GetInsets(item.GetFormNode()).Height();
  for (const CXFA_ContentLayoutItem* const part : PartsOf(item)) {
    // The height counts from the top of the item and includes both margins, as the upper piece
    // keeps its bottom margin. With margins of 20 together, a cut at 100 is 20 deep in a part at y
    // 60.
    const float in_part = height - margins - part->box.y;
    // The box of a cell may be shorter than the row, so a cut beyond its end does not settle the
    // matter; its content is looked at in any case.
    const bool is_cell = IsCell(part->GetFormNode());
    if (!is_cell && in_part <= xfa::kTolerance) {
      shows_below |= xfa::TakesSpace(part->GetFormNode());
    } else if (!is_cell && in_part >= part->box.height - xfa::kTolerance) {
      shows_above |= xfa::TakesSpace(part->GetFormNode());
    } else if (PartsContent(*part, in_part, shows_above, shows_below)) {
      return true;
    }
    if (shows_above && shows_below) return true;
  }
  return false;
}

// Within its margins.
float StartOfLastRow(const CXFA_ContentLayoutItem& item) {
  const CXFA_ContentLayoutItem* last = nullptr;
  for (const CXFA_ContentLayoutItem* const part : PartsOf(item)) {
    // A part must start lower by more than the tolerance to begin a new row. For parts at y 0, 40
    // and 40, the second one is kept, and the row starts at 40.
    if (xfa::TakesSpace(part->GetFormNode()) && (!last || part->box.y > last->box.y + xfa::kTolerance))
      last = part;
  }
  if (!last) return 0;
  const CXFA_Node& node = last->GetFormNode();
  // A row, a leaf or a box that must stay whole goes along as one; in other containers the last
  // row inside is looked for.
  const bool has_rows =
      !IsLeaf(node) && !xfa::IsRowLayout(node) && node.ComputeKeepIntact() == XfaEnum::kNone;
  const float inner = has_rows ? StartOfLastRow(*last) : 0;
  // If the last part stands at 100, has margins of 10 and its own last row at 40, the result is
  // 150. An inner result of 0 means that the part goes whole, from 100.
  return last->box.y + (inner > 0 ? xfa::GetInsets(node).Height() + inner : 0);
}

bool PartsContent(const CXFA_ContentLayoutItem& item, float height) {
  bool shows_above = false, shows_below = false;
  return PartsContent(item, height, shows_above, shows_below);
}

}  // namespace

float CXFA_NodeLayouter::FindSplitHeight(float proposed) {
  bool changed = false;
  // A cut that was moved up for one child may now go through another, so the search is repeated
  // from the new height until nothing moves.
  while (proposed > xfa::kTolerance) {
    const float before = proposed;
    if (!FindItemSplitHeight(*item_, 0, proposed, changed)) break;
    // Each round goes up by a hair at least; a font's smallest sizes would otherwise keep it busy.
    if (proposed > before - xfa::kTolerance) break;
  }
  return proposed;
}

// Moves `proposed` up to where this item can be cut, and returns whether it did. Both `offset`,
// the item's top, and `proposed` count from the top of the box where the search began. If
// `proposed` ends up at `offset`, the item goes whole to the next page.
bool CXFA_NodeLayouter::FindItemSplitHeight(CXFA_ContentLayoutItem& item, float offset, float& proposed,
                                            bool& changed) {
  CXFA_Node& node = item.GetFormNode();
  // A cut at an edge of the item or outside it does not go through it, so there is nothing to
  // move.
  if (!xfa::TakesSpace(node) || proposed <= offset + xfa::kTolerance ||
      proposed > offset + item.box.height - xfa::kTolerance)
    return false;
  // What no page can hold is cut, even if it should stay whole. The frames below it may be lost.
  const float area = pages_ ? pages_->GetContentAreaHeight() : xfa::kNoLimit;
  const bool is_too_high = item.box.height > area - xfa::FramesAround(node).top + xfa::kTolerance;
  const XfaEnum intact = node.ComputeKeepIntact();
  if (intact != XfaEnum::kNone && !(must_be_cut_ && is_too_high)) {
    // The free end of a short cell may go to the next page, whatever the cell says.
    const bool stays_whole = intact == XfaEnum::kContentArea || intact == XfaEnum::kPageArea;
    if (!stays_whole || (IsCell(node) && !PartsContent(item, proposed - offset))) return false;
    proposed = offset;
    return true;
  }
  // Nothing is cut only to move free space to the next page: fields and rows go there whole, containers send
  // their last row along.
  const bool needs_content = item.box.height <= area + xfa::kTolerance &&
                             ((IsLeaf(node) && !IsCell(node)) || xfa::IsRowLayout(node));

  const xfa::Insets insets = xfa::GetInsets(node);
  bool moved_ever = false;
  for (bool moved = true; moved;) {
    moved = false;
    const float before = proposed;
    if (IsLeaf(node)) {
      // For a leaf at offset 100 and a cut at 150, a place between lines at 42 moves the cut to
      // 142.
      const float between_lines = FindPositionInLeaf(item, proposed - offset).height;
      if (between_lines < proposed - offset - xfa::kTolerance) {
        proposed = offset + between_lines;
        moved = moved_ever = changed = true;
        if (proposed <= offset + xfa::kTolerance) return true;
      }
    }
    if (needs_content && !PartsContent(item, proposed - offset)) {
      proposed = offset;
      return true;
    }
    for (CXFA_ContentLayoutItem* const child : PartsOf(item)) {
      // The margins of the item lie around the child on both pieces. With 10 at the top and
      // bottom, a child at y 50 starts at 60, and a cut at 200 reaches it as 190, because the
      // upper piece still needs its bottom margin. Afterwards that margin is added again.
      const float child_offset = offset + insets.top + child->box.y;
      float in_child = proposed - insets.bottom;
      bool child_changed = false;
      if (!FindItemSplitHeight(*child, child_offset, in_child, child_changed)) continue;
      proposed = in_child + insets.bottom;
      changed |= child_changed;
      moved = moved_ever = true;
      if (proposed <= offset + xfa::kTolerance) return true;
      // The children before this one were checked against the old height, so the next round starts
      // with the first again.
      break;
    }
    // Here the cut would leave all content above it and send only free space on. It moves up to
    // the start of the last row; if that is also the first, the whole item goes.
    if (!moved && !IsLeaf(node) && !needs_content && item.box.height <= area + xfa::kTolerance) {
      bool shows_above = false, shows_below = false;
      const bool parts_content = PartsContent(item, proposed - offset, shows_above, shows_below);
      if (!parts_content && shows_above) {
        const float last_row = StartOfLastRow(item);
        proposed = last_row > xfa::kTolerance ? offset + insets.Height() + last_row : offset;
        moved = moved_ever = true;
        if (proposed <= offset + xfa::kTolerance) return true;
      }
    }
    if (!moved) {
      // The boxes that must stay together are looked at last, when no line or child has moved the
      // cut in this round. The height is now counted within the margins, as the y of the parts is.
      const float cut = proposed - offset - insets.Height();
      const float above_kept = MoveCutAboveKept(item, cut);
      if (above_kept < cut - xfa::kTolerance) {
        // With insets of 20 and a cut at 220, `cut` is 200; if the kept boxes begin at 150, the
        // new cut is at 170. The margins stay in the sum.
        proposed = above_kept > 0 ? proposed - cut + above_kept : offset;
        moved = moved_ever = true;
        if (proposed <= offset + xfa::kTolerance) return true;
      }
    }
    if (proposed > before - xfa::kTolerance) break;
  }
  return moved_ever;
}

// Returns where the boxes begin that must stay with the one below the cut, 0 if nothing stands above them.
// Where no page can hold them all, the cut stays.
float CXFA_NodeLayouter::MoveCutAboveKept(const CXFA_ContentLayoutItem& item, float cut) const {
  const CXFA_Node& node = item.GetFormNode();
  // Positioned boxes do not follow one another, so no order binds them.
  if (xfa::GetLayoutOf(node) == XfaEnum::kPosition) return cut;
  const std::vector<CXFA_ContentLayoutItem*> parts = PartsOf(item);
  const auto stays_with_previous = [](const CXFA_ContentLayoutItem* part) {
    return xfa::HasKeepWith(part->GetFormNode(), XfaRelative::kPreviousSibling);
  };
  const auto below = std::ranges::find_if(parts, [cut](const CXFA_ContentLayoutItem* part) {
    return xfa::TakesSpace(part->GetFormNode()) && part->box.y >= cut - xfa::kTolerance;
  });
  // Goes back over the boxes that hold on to the one before, up to the first of the group.
  auto begin = below;
  while (begin != parts.begin() && begin != parts.end() && stays_with_previous(*begin)) --begin;
  // The cut stays if the box below it is not bound to one above, or if the box just above is
  // itself cut through. The first test also covers an empty list, so that `std::prev` has a box to
  // return.
  if (begin == below || (*std::prev(below))->box.Bottom() > cut + xfa::kTolerance) return cut;
  // The group may go on below the cut, and its whole height must fit into one area.
  const auto end = std::find_if_not(std::next(below), parts.end(), stays_with_previous);

  const float frames = xfa::FramesAround(node).Height() + xfa::GetInsets(node).Height();
  const float height = (*std::prev(end))->box.Bottom() - (*begin)->box.y;
  if (pages_ && height > pages_->GetContentAreaHeight() - frames + xfa::kTolerance) return cut;
  // Leaders that the layout has added do not count as content above. Without other content, moving
  // the cut would send the whole item on, which does not help a box that no area can hold.
  const bool is_first = std::none_of(parts.begin(), begin, [](const CXFA_ContentLayoutItem* part) {
    return xfa::TakesSpace(part->GetFormNode()) && !part->GetFormNode().TestFlag(kNodeLayoutMade);
  });
  if (is_first) return must_be_cut_ ? cut : 0;
  return (*begin)->box.y;
}

// The upper piece stays in `item`; the lower one goes under `second_parent`, or into `rest_` when
// there is none, as for the outermost box. Children below the cut move over, those above stay, and
// those it goes through are cut in the same way.
void CXFA_NodeLayouter::SplitItemAt(CXFA_ContentLayoutItem& item, CXFA_ContentLayoutItem* second_parent,
                                    float height) {
  CXFA_Node& node = item.GetFormNode();
  const xfa::Insets insets = xfa::GetInsets(node);
  const std::vector<CXFA_ContentLayoutItem*> children = PartsOf(item);

  // A text that nobody can change goes on in the box that already shows its end.
  CXFA_ContentLayoutItem* second = nullptr;
  // The box is reused only if it is the first in the next piece of the same parent; then it takes
  // the rest of the text, and what stands below it moves down.
  if (second_parent && item.GetParent() == second_parent->GetPreviousPiece() && IsReadOnlyText(node)) {
    CXFA_ContentLayoutItem* const first = xfa::FirstContent(*second_parent);
    if (first && &first->GetFormNode() == &node) second = first;
  }
  const bool is_reused = second;
  if (is_reused) {
    for (CXFA_ContentLayoutItem* const part : PartsOf(*second_parent)) {
      if (part != second) part->box.y += item.box.height - height;
    }
    second->box.height += item.box.height - height;
  } else {
    second = items_.MakePiece(node);
    // Nothing has been changed yet, so the item stays whole.
    if (!second) return;
    second->box = {.x = item.box.x, .width = item.box.width, .height = item.box.height - height};
  }
  item.box.height = height;
  // Both pieces have the whole margins.
  const float cut = height - insets.Height();  // within them
  // A box of 300 with margins of 20, cut at 200, leaves 100 for the second piece; its own margins
  // make that 120.
  if (!children.empty()) second->box.height += insets.Height();

  if (second_parent) {
    if (!is_reused) second_parent->AppendChild(*second);
    if (!children.empty()) {
      // The boxes around the second piece were measured without these margins, so each grows by
      // them, up to the page container.
      for (CXFA_LayoutItem* parent = second_parent; parent && parent->AsContent();
           parent = parent->GetParent())
        parent->AsContent()->box.height += insets.Height();
    }
  } else {
    rest_.push_back(second);
    // The part cut off has not been used on this page; it counts again when its turn comes.
    used_height_ = std::max(used_height_ - second->box.height, 0.0f);
  }

  float added_margin = 0;
  for (CXFA_ContentLayoutItem* const child : children) {
    if (cut <= child->box.y + xfa::kTolerance) {
      // With a cut at 180, a child at y 230 moves to 50. If a child cut before it has brought 10
      // of margins, it moves to 60.
      child->box.y = std::max(child->box.y + added_margin - cut, 0.0f);
      second->AppendChild(*child);
    } else if (cut + xfa::kTolerance < child->box.Bottom()) {
      const float before = second->box.height;
      SplitItemAt(*child, second, cut - child->box.y);
      // Cutting a child makes this piece higher by the margins of the child and of all that is cut
      // inside it; what follows must move down by as much.
      added_margin = second->box.height - before;
    }
  }
}

// `chain` gets the last boxes that must stay with what follows them.
bool CXFA_NodeLayouter::KeepChainFitsNextArea(float height, std::vector<CXFA_ContentLayoutItem*>& chain) {
  if (item_) {
    for (CXFA_ContentLayoutItem* const part : PartsOf(*item_)) {
      if (!xfa::HasKeepWith(part->GetFormNode(), XfaRelative::kNextSibling)) {
        // Only an unbroken run at the end counts. If A, C and D must stay with the next box and B
        // need not, the chain is C and D.
        chain.clear();
      } else {
        chain.push_back(part);
      }
    }
  }
  // The chain would move along with the new box: one of 100 after a chain of 30 and 20 needs 150
  // in the next area. Without pages, everything fits.
  for (const CXFA_ContentLayoutItem* part : chain) height += part->box.height;
  return !pages_ || pages_->NextContentAreaFits(height);
}
