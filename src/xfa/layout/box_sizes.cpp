/*
 * Reads sizes, margins, anchors and keep rules from form nodes and turns them into plain numbers
 * and answers for layout, without changing the nodes. A size of 0 stands for one that the template
 * leaves open. GetContainerSize settles which sides are fixed, and SizeForContent uses that result
 * to compute the box once the size of the content is known.
 */
#include "xfa/layout/box_sizes.h"

#include "xfa/fields/property_views.h"

namespace xfa {
namespace {

float GivenLength(const CXFA_Node& node, XfaAttribute attribute) {
  const auto length = node.ReadMeasurementValue(attribute, false);
  const float points = length ? length->ToPoints() : 0;
  // Lengths up to 0.0005 points, negative ones included, count as not given, so that callers can
  // compare with exactly 0.
  return points > kTolerance ? points : 0;
}

bool KeepsTogether(const CXFA_Node& node, XfaAttribute side) {
  const CXFA_Node* const keep = node.FindChildByElement(XfaElement::kKeep);
  const XfaEnum with = keep ? keep->GetEnumOrUnknown(side) : XfaEnum::kNone;
  return with == XfaEnum::kContentArea || with == XfaEnum::kPageArea;
}

// From 0, top left, to 8, bottom right, in rows of three.
int AnchorIndex(const CXFA_Node& node) {
  switch (node.GetEnumOrUnknown(XfaAttribute::kAnchorType)) {
    case XfaEnum::kTopCenter:
      return 1;
    case XfaEnum::kTopRight:
      return 2;
    case XfaEnum::kMiddleLeft:
      return 3;
    case XfaEnum::kMiddleCenter:
      return 4;
    case XfaEnum::kMiddleRight:
      return 5;
    case XfaEnum::kBottomLeft:
      return 6;
    case XfaEnum::kBottomCenter:
      return 7;
    case XfaEnum::kBottomRight:
      return 8;
    default:
      return 0;
  }
}

}  // namespace

Insets GetInsets(const CXFA_Node& node) {
  const CXFA_Node* const margin = node.FindChildByElement(XfaElement::kMargin);
  if (!margin) return {};
  return {.left = margin->GetPointsOrZero(XfaAttribute::kLeftInset),
          .top = margin->GetPointsOrZero(XfaAttribute::kTopInset),
          .right = margin->GetPointsOrZero(XfaAttribute::kRightInset),
          .bottom = margin->GetPointsOrZero(XfaAttribute::kBottomInset)};
}

Insets FramesAround(const CXFA_Node& node) {
  Insets frames;
  // Starts at the parent, so the node's own margin is left out. Left insets of 10 and 5 on two
  // levels add up to 15.
  for (const CXFA_Node* parent = node.GetParent(); parent; parent = parent->GetParent()) {
    const Insets insets = GetInsets(*parent);
    frames = {frames.left + insets.left, frames.top + insets.top, frames.right + insets.right,
              frames.bottom + insets.bottom};
  }
  return frames;
}

ContainerSize GetContainerSize(const CXFA_Node& container) {
  ContainerSize size;
  const bool is_subform = container.Is(XfaElement::kSubform);
  if (!is_subform && !container.Is(XfaElement::kExclGroup)) return size;
  size.width = GivenLength(container, XfaAttribute::kW);
  size.height = GivenLength(container, XfaAttribute::kH);
  // The maximum stands in for a missing size: a subform with no "w" and a "maxW" of 200 is fixed
  // at 200 and does not grow. The auto flags have to be set after this.
  if (is_subform && size.width == 0) size.width = GivenLength(container, XfaAttribute::kMaxW);
  if (is_subform && size.height == 0) size.height = GivenLength(container, XfaAttribute::kMaxH);
  size.has_auto_width = size.width == 0;
  size.has_auto_height = size.height == 0;
  return size;
}

Box SizeForContent(const CXFA_Node& container, const ContainerSize& given, float width, float height) {
  const Insets insets = GetInsets(container);
  // A given size already includes the margins, while an open one gets them added: content 100 wide
  // with insets of 10 on both sides makes 120, but a given 150 stays 150.
  return {.width = given.has_auto_width ? width + insets.Width() : given.width,
          .height = given.has_auto_height ? height + insets.Height() : given.height};
}

CJXQ_PointF AnchoredPosition(const CXFA_Node& child, float width, float height) {
  // Which corner of the turned box the anchor has become.
  constexpr int kTurnedAnchors[4][9] = {{0, 1, 2, 3, 4, 5, 6, 7, 8},
                                        {6, 3, 0, 7, 4, 1, 8, 5, 2},
                                        {8, 7, 6, 5, 4, 3, 2, 1, 0},
                                        {2, 5, 8, 1, 4, 7, 0, 3, 6}};
  // A top left anchor, 0, becomes 6 after one quarter turn: bottom left, so the box moves up by
  // its whole height and not sideways. The remainder by 3 is the column and the quotient the row,
  // each step worth half a side. Width and height are those of the turned box.
  const int anchor = kTurnedAnchors[QuarterTurns(child)][AnchorIndex(child)];
  return {child.GetPointsOrZero(XfaAttribute::kX) - width * (anchor % 3) / 2,
          child.GetPointsOrZero(XfaAttribute::kY) - height * (anchor / 3) / 2};
}

XfaEnum GetLayoutOf(const CXFA_Node& container) {
  return container.ReadEnumValue(XfaAttribute::kLayout, false).value_or(XfaEnum::kPosition);
}

bool IsRowLayout(const CXFA_Node& node) {
  const XfaEnum layout = GetLayoutOf(node);
  return layout == XfaEnum::kRow || layout == XfaEnum::kRlRow;
}

float ShareBefore(const CXFA_Node& node, float free_width) {
  const XfaEnum alignment = node.GetEnumOrUnknown(XfaAttribute::kHAlign);
  return alignment == XfaEnum::kRight ? free_width : alignment == XfaEnum::kCenter ? free_width / 2 : 0;
}

CXFA_Node* NextContainerSibling(const CXFA_Node& node) {
  return node.GetRelativeOfType(XfaRelative::kNextSibling, XfaObjectType::kFormContainerNode);
}

CXFA_Node* FirstContainerChild(const CXFA_Node& node) {
  return node.GetRelativeOfType(XfaRelative::kFirstChild, XfaObjectType::kFormContainerNode);
}

bool HasKeepWith(const CXFA_Node& node, XfaRelative side) {
  const CXFA_Node* const neighbour = node.GetRelativeOfType(side, XfaObjectType::kFormContainerNode);
  if (!neighbour || !TakesSpace(node)) return false;
  const bool is_previous = side == XfaRelative::kPreviousSibling;
  // Either of the two can ask for it, from opposite sides: the node's "previous" and the "next" of
  // the neighbour before it concern the same gap.
  return KeepsTogether(node, is_previous ? XfaAttribute::kPrevious : XfaAttribute::kNext) ||
         KeepsTogether(*neighbour, is_previous ? XfaAttribute::kNext : XfaAttribute::kPrevious);
}

}  // namespace xfa
