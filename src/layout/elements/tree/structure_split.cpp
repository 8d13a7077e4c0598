/*
 * Splits a block at a child and turns a block's reading direction to that of most of its children.
 * A split can change the majority on either side, so both halves are reconciled after the children
 * and attributes have been shared out. Turning stores the same children again under the opposite
 * orientation, which also renews the writing mode.
 */
#include "layout/elements/tree/structure_split.h"

#include "layout/elements/tree/tree_edit.h"

namespace layout {
namespace {

// Takes a strict majority of all children. Undetermined and oblique ones don't count as differing
// but still weigh in the total: three that differ beside three undetermined give 6 > 6, so the
// block stays.
bool MostChildrenRunAnotherWay(const CJXQDFLR_StructureElement& element) {
  const PageDirection own = element.GetOrientation().GetDirectionCode();
  const auto differing =
      std::ranges::count_if(Children(element), [own](const CJXQDFLR_StructureElement* child) {
        const PageDirection direction = child->GetOrientation().GetDirectionCode();
        return direction != own && direction != PageDirection::kUndetermined &&
               direction != PageDirection::kOblique;
      });
  return 2 * differing > element.GetContents().Count();
}

// Text that stood flush left still does when the block is read from the right.
void ReconcileKeepingAlignment(CJXQDFLR_StructureElement& element) {
  if (!ReconcileInlineDirection(element)) return;
  // Read once before either write; otherwise the second test would see the first swap and undo it.
  const LineAlignment alignment = element.GetAttr(attr::kLineAlignment);
  if (alignment == LineAlignment::kStart) element.SetAttr(attr::kLineAlignment, LineAlignment::kEnd);
  if (alignment == LineAlignment::kEnd) element.SetAttr(attr::kLineAlignment, LineAlignment::kStart);
}

}  // namespace

int GetSplitPartCount(const CJXQDFLR_StructureElement& element) {
  // An owner alone isn't enough: a tail fresh from SplitStructureElementAt names its owner before
  // it is listed there, and counts as 1.
  const bool is_listed = element.GetOwner() && element.GetOwner()->GetContents().IndexOf(&element) >= 0;
  const bool flows = element.GetContentsKind() == ContentsKind::kFlow && !element.Is(StructureType::kLine);
  return is_listed && flows ? element.GetContents().Count() : 1;
}

CJXQDFLR_StructureElement* SplitStructureElementAt(CJXQDFLR_StructureElement& element, int index) {
  // The index counts leading children too, as Children() puts them first.
  if (element.IsLeaf() || index <= 0 || index >= std::ssize(Children(element))) return nullptr;
  const StructureList children = TakeChildren(element);
  StoreChildren(element, StructureList(children.begin(), children.begin() + index));

  CJXQDFLR_StructureElement& tail =
      NewGroup(element.GetRecognizeContext(), element.GetType(), {children.begin() + index, children.end()},
               element.GetContentsKind(), element.GetOrientation());
  tail.SetOwner(element.GetOwner());
  // Must come before both reconciling calls, which may swap the alignment: a later copy would
  // overwrite the tail's own result.
  tail.CopyAttrsFrom(element);
  // A drop cap belongs to the start of the block, which stays with the first half.
  tail.RemoveAttr(attr::kDropCap);
  ReconcileKeepingAlignment(tail);
  ReconcileKeepingAlignment(element);
  return &tail;
}

bool ReconcileInlineDirection(CJXQDFLR_StructureElement& element) {
  constexpr BlockOrientation kFromLeft, kFromRight(BlockRotation::kUpright, WritingDirection::kRightToLeft);
  const BlockOrientation orientation = element.GetOrientation();
  if (element.IsLeaf() || (orientation != kFromLeft && orientation != kFromRight)) return false;
  // A missing rotation reads as -1, so a block with another value stored there is left alone.
  if (element.GetAttr(attr::kRotation, -1) != -1 || !MostChildrenRunAnotherWay(element)) return false;
  element.GetContents().SetStructureChildren(TakeChildren(element), element.GetContentsKind(),
                                             orientation == kFromLeft ? kFromRight : kFromLeft);
  return true;
}

void ResetDecorationAttrs(CJXQDFLR_StructureElement& element) {
  if (element.IsLeaf() || LeadingChildren(element).empty()) return;
  // Done before the children are taken below, while the view of the leading ones still holds.
  for (CJXQDFLR_StructureElement* child : LeadingChildren(element)) {
    child->SetAttr(attr::kDecoration, Decoration::kNone);
  }
  StoreChildren(element, TakeChildren(element));
}

}  // namespace layout
