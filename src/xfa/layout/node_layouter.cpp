/*
 * Gives a form node its box and lays out what is below it. The kind of node and its layout choose
 * the way: content flows, fills a table or stands at fixed positions, while fields and drawings
 * are measured by the form's host. A container lays out its children with layouters of their own,
 * takes their boxes and hangs them under its own. A layouter keeps its box until TakeItem hands it
 * over; then the next piece that was cut off, if there is one, takes its place.
 */
#include "xfa/layout/node_layouter.h"

#include <algorithm>

#include "xfa/fields/property_views.h"
#include "xfa/model/document.h"

using enum XfaElement;

namespace {

constexpr int kBoxesMovedWithOlderForms = 207;  // the version of XFA from which hidden content takes no room

// A set of subforms is laid out like the container in which it stands.
CXFA_Node& LayoutOwner(CXFA_Node& node) {
  CXFA_Node* owner = &node;
  while (owner && owner->Is(kSubformSet)) owner = owner->GetParent();
  return owner ? *owner : node;
}

}  // namespace

// False means that the node has no box, and callers then leave its content alone.
bool CXFA_NodeLayouter::MakeItem() {
  if (!item_) item_ = items_.MakePiece(node_);
  return item_;
}

CXFA_ContentLayoutItem* CXFA_NodeLayouter::TakeItem() {
  CXFA_ContentLayoutItem* const item = std::exchange(item_, nullptr);
  // The share of the used height belongs to the box that leaves, so a later layout must not take
  // it back.
  item_height_ = 0;
  // The caller gets a box without a parent and may hang it anywhere.
  if (item && item->GetParent()) item->GetParent()->DetachChild(*item);
  if (!rest_.empty()) {
    item_ = rest_.back();
    rest_.pop_back();
  }
  return item;
}

LayoutResult CXFA_NodeLayouter::Layout(bool use_breaks, float height_limit, float real_height,
                                       const xfa::LayoutContext* context) {
  switch (node_.GetElementId()) {
    case kSubform:
    case kArea:
    case kExclGroup:
    case kSubformSet: {
      const CXFA_Node& owner = LayoutOwner(node_);
      // A subform right below the form that states no layout flows from top to bottom, whatever
      // GetLayoutOf would say.
      const bool is_top = !owner.ReadEnumValue(XfaAttribute::kLayout, false) && node_.GetParent() &&
                          node_.GetParent()->Is(kForm);
      const XfaEnum layout = is_top ? XfaEnum::kTb : xfa::GetLayoutOf(owner);
      if (layout == XfaEnum::kTb || layout == XfaEnum::kLrTb || layout == XfaEnum::kRlTb)
        return FlowChildren(use_breaks, layout, height_limit, real_height, context, is_top);
      if (layout == XfaEnum::kTable) {
        LayoutTable();
      } else {
        LayoutPositioned(context);
      }
      return LayoutResult::kDone;
    }
    case kField:
    case kDraw: {
      // A leaf is measured once. On a later call the box here may be a piece that was cut off,
      // whose height must stay.
      if (item_ || !MakeItem()) return LayoutResult::kDone;
      const xfa::Size size = node_.GetDocument().GetFormNotify()->MeasureField(node_, {}, {});
      // After an odd number of quarter turns the sides change places: a text of 100 by 20 takes a
      // box 20 wide and 100 high.
      const bool lies_on_side = xfa::QuarterTurns(node_) % 2 == 1;
      item_->box.width = lies_on_side ? size.height : size.width;
      item_->box.height = lies_on_side ? size.width : size.height;
      return LayoutResult::kDone;
    }
    default:
      return LayoutResult::kDone;
  }
}

void CXFA_NodeLayouter::LayoutPositioned(const xfa::LayoutContext* context) {
  // Positioned content is laid out in one pass, so a box that exists is finished.
  if (item_ || !MakeItem()) return;
  const xfa::ContainerSize given = xfa::GetContainerSize(node_);
  const bool is_positioned = xfa::GetLayoutOf(node_) == XfaEnum::kPosition;
  const std::vector<float>* const widths = context ? context->column_widths : nullptr;
  xfa::LayoutContext cell = context ? *context : xfa::LayoutContext();
  // The widths belong to the cells of this row; a table inside a cell must not take them for its
  // own.
  cell.column_widths = nullptr;
  size_t column = 0;
  float width = 0, height = 0, hidden_width = 0, hidden_height = 0;

  while (walk_.Advance()) {
    if (walk_.GetStage() != ChildWalk::Stage::kContainer || walk_.Current()->Is(kVariables)) continue;
    CXFA_Node& child = *walk_.Current();
    if (widths) {
      // With columns of 50, 60 and 70, a first cell with span 2 gets 110, and a next one with a
      // negative span takes the rest, 70. The inner minimum keeps the unsigned subtraction from
      // going below zero.
      const size_t rest = widths->size() - std::min(column, widths->size());
      const int span = child.GetIntegerOrZero(XfaAttribute::kColSpan);
      const size_t count = span < 0 ? rest : static_cast<size_t>(span);
      if (count <= rest) {
        cell.column_width = 0;
        for (size_t i = 0; i < count; ++i) cell.column_width += (*widths)[column++];
      }
    }
    CXFA_NodeLayouter layouter(child, items_, pages_);
    layouter.Layout(false, xfa::kNoLimit, xfa::kNoLimit, &cell);
    CXFA_ContentLayoutItem* const item = layouter.TakeItem();
    if (!item) continue;
    if (is_positioned) {
      const CJXQ_PointF corner = xfa::AnchoredPosition(child, item->box.width, item->box.height);
      item->box.x = corner.x;
      item->box.y = corner.y;
    }
    // Hidden children get a box in the tree as well, but their extent is kept apart from that of
    // the visible ones.
    if (xfa::TakesSpace(child)) {
      width = std::max(width, item->box.Right());
      height = std::max(height, item->box.Bottom());
    } else if (!child.Is(kSubform)) {
      hidden_width = std::max(hidden_width, item->box.Right());
      hidden_height = std::max(hidden_height, item->box.Bottom());
    }
    item_->AppendChild(*item);
  }
  // Width and height fall back separately, each only when no visible child has given it a value.
  if (node_.GetDocument().GetTemplateVersion() < kBoxesMovedWithOlderForms) {
    if (width == 0) width = hidden_width;
    if (height == 0) height = hidden_height;
  }
  const xfa::Box size = xfa::SizeForContent(node_, given, width, height);
  item_->box.width = size.width;
  item_->box.height = size.height;
}

void CXFA_NodeLayouter::LayoutPageAreaContent(CXFA_ContainerLayoutItem& page, LayoutItemStore& items) {
  std::vector<CXFA_ContentLayoutItem*> draws, others;
  ChildWalk walk(page.GetFormNode());
  while (walk.Advance()) {
    if (walk.GetStage() != ChildWalk::Stage::kContainer || walk.Current()->Is(kVariables)) continue;
    CXFA_Node& child = *walk.Current();
    CXFA_NodeLayouter layouter(child, items);
    layouter.Layout();
    CXFA_ContentLayoutItem* const item = layouter.TakeItem();
    if (!item) continue;
    const CJXQ_PointF corner = xfa::AnchoredPosition(child, item->box.width, item->box.height);
    item->box.x = corner.x;
    item->box.y = corner.y;
    (child.Is(kDraw) ? draws : others).push_back(item);
  }
  // Before the content areas.
  draws.insert(draws.end(), others.begin(), others.end());
  // Prepending backwards keeps the order: drawings A and B with field C are put in as C, B, A and
  // stand as A, B, C before the content areas.
  for (auto item = draws.rbegin(); item != draws.rend(); ++item) page.PrependChild(**item);
}
