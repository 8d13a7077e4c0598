#pragma once

// What the template says of a container's size and place, in points.

#include <limits>

#include "xfa/layout/layout_item.h"
#include "xfa/model/node.h"

namespace xfa {

inline constexpr float kTolerance = 0.0005f;
inline constexpr float kNoLimit = std::numeric_limits<float>::max();

struct Insets {
  float left = 0, top = 0, right = 0, bottom = 0;

  float Width() const { return left + right; }
  float Height() const { return top + bottom; }
};
Insets GetInsets(const CXFA_Node& node);
// The margins of all containers around the node.
Insets FramesAround(const CXFA_Node& node);

// A side that the template leaves open is 0 and grows with the content.
struct ContainerSize {
  float width = 0, height = 0;
  bool has_auto_width = true, has_auto_height = true;
};
ContainerSize GetContainerSize(const CXFA_Node& container);

// The whole box for a content of that size.
Box SizeForContent(const CXFA_Node& container, const ContainerSize& given, float width, float height);

// The upper left corner of a child that stands where its "x" and "y" put its anchor.
CJXQ_PointF AnchoredPosition(const CXFA_Node& child, float width, float height);

XfaEnum GetLayoutOf(const CXFA_Node& container);
bool IsRowLayout(const CXFA_Node& node);
float ShareBefore(const CXFA_Node& node, float free_width);  // left of a box, by its "hAlign"

// Returns whether the node must stay with its neighbour.
bool HasKeepWith(const CXFA_Node& node, XfaRelative side);

CXFA_Node* NextContainerSibling(const CXFA_Node& node);
CXFA_Node* FirstContainerChild(const CXFA_Node& node);

}  // namespace xfa
