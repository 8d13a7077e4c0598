// Content that flows into rows, from page to page.

#include <algorithm>
#include <array>
#include <tuple>

#include "xfa/fields/property_views.h"
#include "xfa/layout/node_layouter.h"
#include "xfa/model/document.h"
#include "xfa/pages/page_manager.h"

using enum XfaElement;
using Stage = ChildWalk::Stage;

// One call: the part of a container that goes into one content area.
struct CXFA_NodeLayouter::Flow {
  XfaEnum layout;
  bool use_breaks;
  const xfa::LayoutContext* context;
  xfa::ContainerSize given = {};
  float full_height = 0;  // of all its parts, if the template says so
  float height_limit = 0, available_height = 0, real_height = 0, width_limit = 0;

  float computed_width = 0, computed_height = 0;
  float row_y = 0;
  bool ends_area = false, is_break = false, ends_with_break = false;

  // The row that is being filled: left, centred and right.
  std::array<std::vector<CXFA_ContentLayoutItem*>, 3> groups = {};
  int alignment = 0;
  float row_height = 0, row_room = 0;
  bool has_added = false;
  CXFA_ContentLayoutItem* last_row = nullptr;  // its first box, when an earlier call has begun it

  bool IsRightToLeft() const { return layout == XfaEnum::kRlTb; }
  bool IsTopToBottom() const { return layout == XfaEnum::kTb; }
  bool HasItemsInRow() const { return width_limit - row_room > xfa::kTolerance; }

  // A container of automatic width has no edge to align to, so everything goes left. PositionRow
  // relies on this when it takes such a width from group 0 alone.
  int GroupOf(const CXFA_Node& node) const {
    if (given.has_auto_width) return 0;
    const XfaEnum side = node.GetEnumOrUnknown(XfaAttribute::kHAlign);
    return side == XfaEnum::kRight ? 2 : side == XfaEnum::kCenter ? 1 : 0;
  }
  void StartRow() {
    for (auto& group : groups) group.clear();
    // Alignment may rise from 0 in a left-to-right row and fall from 2 in a right-to-left one, so
    // a fresh row accepts a child of any group.
    alignment = IsRightToLeft() ? 2 : 0;
    row_height = 0;
    row_room = width_limit;
    has_added = false;
  }
  void PutBack(CXFA_ContentLayoutItem& item) {  // into its row
    const int group = GroupOf(item.GetFormNode());
    alignment = layout == XfaEnum::kLrTb ? std::max(alignment, group) : std::min(alignment, group);
    Add(&item, xfa::TakesSpace(item.GetFormNode()));
    has_added = false;
  }
  void Add(CXFA_ContentLayoutItem* item, bool takes_space) {
    if (!item) return;
    groups[GroupOf(item->GetFormNode())].push_back(item);
    has_added = true;
    if (!takes_space) return;
    row_room -= item->box.width;
    row_height = std::max(row_height, item->box.height);
  }
};

// What stands at the foot of a page that is full, and on top of the next one.
struct CXFA_NodeLayouter::Overflow {
  CXFA_Node* source = nullptr;
  bool is_inherited = false;
  CXFA_Node* leader = nullptr;
  CXFA_Node* trailer = nullptr;
  CXFA_ContentLayoutItem* trailer_item = nullptr;
  float trailer_height = 0;

  void DiscardTrailer() {
    xfa::DiscardGeneratedNode(std::exchange(trailer, nullptr));
    trailer_item = nullptr;
    trailer_height = 0;
  }
  void Discard() {
    xfa::DiscardGeneratedNode(std::exchange(leader, nullptr));
    DiscardTrailer();
  }
};

namespace {

bool MaySplit(const CXFA_Node& node) { return node.ComputeKeepIntact() == XfaEnum::kNone; }

bool FlowsInRows(const CXFA_Node& node) {
  const XfaEnum layout = xfa::GetLayoutOf(node);
  return layout == XfaEnum::kLrTb || layout == XfaEnum::kRlTb;
}

bool HasOwnPlace(const CXFA_Node& node) {
  return node.ReadMeasurementValue(XfaAttribute::kX, false) ||
         node.ReadMeasurementValue(XfaAttribute::kY, false);
}

// Looks for a field or draw that reaches into the upper part of the item. Each level takes off the
// insets and the child's offset: with 35 to look at, insets of 10 and a child at 30, the child
// gets -5 and does not count. Frames alone give false, so callers can avoid leaving an empty piece
// behind.
bool HoldsContentAbove(const CXFA_ContentLayoutItem& item, float height) {
  const CXFA_Node& node = item.GetFormNode();
  if (height <= xfa::kTolerance || !xfa::TakesSpace(node)) return false;
  if (node.Is(kField) || node.Is(kDraw)) return true;
  const xfa::Insets insets = xfa::GetInsets(node);
  for (CXFA_LayoutItem* child = item.GetFirstChild(); child; child = child->GetNextSibling()) {
    const CXFA_ContentLayoutItem* const content = child->AsContent();
    if (content && HoldsContentAbove(*content, height - insets.Height() - content->box.y)) return true;
  }
  return false;
}

// A container in a cell of a row that holds further rows is as high as those.
bool GrowsInItsCell(const CXFA_Node& node) {
  if (!node.GetParent() || !xfa::IsRowLayout(*node.GetParent())) return false;
  const CXFA_Node* const first = xfa::FirstContainerChild(node);
  return first && (xfa::NextContainerSibling(*first) || xfa::GetLayoutOf(*first) == XfaEnum::kTable);
}

}  // namespace

// Fills one area and is called again until it returns kDone. walk_, continued_, moved_row_ and
// keep_items_ carry the state between calls: a child that did not finish waits in continued_ while
// the walk still stands on it. kBreak and kAreaFull both ask for another call and differ in
// whether a break ended the area.
LayoutResult CXFA_NodeLayouter::FlowChildren(bool use_breaks, XfaEnum layout, float height_limit,
                                             float real_height, const xfa::LayoutContext* context,
                                             bool is_top) {
  if (continued_) {
    // With kDone here, PlaceFlowedChild lays the waiting child out for the new area instead of
    // using its last result.
    continued_->last_result_ = LayoutResult::kDone;
    continued_->has_available_height_ = true;
  }
  // What item_height_ still holds is taken off, because the end of this call counts the piece
  // again. A piece that is extended would otherwise count twice.
  used_height_ -= std::exchange(item_height_, 0.0f);
  const xfa::Insets insets = xfa::GetInsets(node_);
  Flow flow{.layout = layout, .use_breaks = use_breaks, .context = context};
  flow.given = xfa::GetContainerSize(node_);
  if (flow.given.has_auto_width && context && context->column_width > 0) {
    flow.given.width = context->column_width;
    flow.given.has_auto_width = false;
  }
  flow.full_height = flow.given.height;
  // A set height is shared by all pieces: of 300 with 120 used, 180 is left for this one.
  // full_height keeps the 300 for the check in PlaceFlowedChild.
  if (!flow.given.has_auto_height) flow.given.height = std::max(flow.given.height - used_height_, 0.0f);
  if (GrowsInItsCell(node_)) {
    flow.given.height = 0;
    flow.given.has_auto_height = true;
  }
  flow.width_limit = flow.given.has_auto_width ? xfa::kNoLimit : flow.given.width - insets.Width();
  flow.height_limit = height_limit;
  flow.available_height = height_limit - insets.Height();
  if (flow.available_height < 0) has_available_height_ = false;
  flow.real_height = real_height - insets.Height();

  if (item_) MeasurePlacedChildren(flow);
  flow.row_y += PlaceKeepItems();
  if (walk_.GetStage() == Stage::kStart) walk_.Advance();
  flow.row_y += PlacePendingItems();
  if (continued_ && walk_.GetStage() == Stage::kContainer &&
      xfa::HasKeepWith(continued_->node_, XfaRelative::kNextSibling) && !MaySplit(continued_->node_)) {
    // Switching to kKeep makes the walk look through the siblings that stay with this child, and
    // their breaks, before the child is resumed.
    walk_.StartKeepChain();
  }

  while (!walk_.IsDone()) {
    flow.StartRow();
    // The first row may begin with finished boxes: the open row of an earlier call, or the row
    // that MoveRow sent on. They go back before FillRow, which must see the width and alignment
    // they use.
    if (flow.last_row) TakeBackLastRow(flow);
    for (CXFA_ContentLayoutItem* const item : std::exchange(moved_row_, {})) flow.PutBack(*item);
    FillRow(flow);
    PositionRow(flow, is_top);
    last_row_room_ = flow.row_room;
    if (flow.ends_area) break;
  }

  const bool is_done = walk_.IsDone() && pending_.empty() && !flow.ends_with_break;
  xfa::Box size = xfa::SizeForContent(node_, flow.given, flow.computed_width, flow.computed_height);
  float frame = 0;  // around each piece, also of a set height
  if (!is_done && !flow.given.has_auto_height) {
    // The free space below the last row is the page's, not the container's.
    frame = insets.Height();
    size.height = std::min(size.height, flow.row_y + frame);
  }
  if (size.height >= xfa::kTolerance || item_ || is_done) {
    if (MakeItem()) {
      item_->box.width = size.width;
      item_->box.height = std::max(size.height, 0.0f);
      // The frame of an unfinished piece comes back around the next one, so it does not use up the
      // set height: with insets of 20 and rows ending at 100, the piece is at most 120 high but
      // counts as 100.
      item_height_ = std::max(item_->box.height - frame, 0.0f);
      used_height_ += item_height_;
    }
  }
  if (is_done) return LayoutResult::kDone;
  return flow.is_break ? LayoutResult::kBreak : LayoutResult::kAreaFull;
}

// When a row was left unfinished, only what stands above it counts.
void CXFA_NodeLayouter::MeasurePlacedChildren(Flow& flow) {
  // The last row may still have room, so it is measured apart. last_row moves on when y changes:
  // for boxes at 0, 0, 30 and 30 it ends on the third, and the sizes come from the first two. A
  // moved row starts afresh, so no old row is reopened then.
  if (!walk_.IsDone() && !flow.IsTopToBottom() && moved_row_.empty()) {
    for (CXFA_LayoutItem* item = item_->GetFirstChild(); item; item = item->GetNextSibling()) {
      CXFA_ContentLayoutItem* const content = item->AsContent();
      if (content && (!flow.last_row || content->box.y != flow.last_row->box.y)) flow.last_row = content;
    }
  }
  for (CXFA_LayoutItem* item = item_->GetFirstChild(); item && item != flow.last_row;
       item = item->GetNextSibling()) {
    const CXFA_ContentLayoutItem* const content = item->AsContent();
    if (!content || !xfa::TakesSpace(content->GetFormNode())) continue;
    flow.computed_width = std::max(flow.computed_width, content->box.Right());
    flow.computed_height = std::max(flow.computed_height, content->box.Bottom());
  }
  flow.row_y = flow.last_row ? flow.last_row->box.y : flow.computed_height;
}

void CXFA_NodeLayouter::TakeBackLastRow(Flow& flow) {
  for (CXFA_LayoutItem* item = std::exchange(flow.last_row, nullptr); item;) {
    // Read before detaching, which takes the box out of the sibling list.
    CXFA_LayoutItem* const next = item->GetNextSibling();
    if (CXFA_ContentLayoutItem* const content = item->AsContent()) {
      item_->DetachChild(*content);
      flow.PutBack(*content);
    }
    item = next;
  }
}

// A step that returns true ends the row. An unfinished child leaves the walk where it stands, so
// the next row or area tries it again. The break steps advance the walk themselves before they
// return true, or the same break would run twice.
void CXFA_NodeLayouter::FillRow(Flow& flow) {
  while (!walk_.IsDone()) {
    flow.row_y += PlacePendingItems();
    bool ends_row = false;
    switch (walk_.GetStage()) {
      case Stage::kLeader:
      case Stage::kTrailer:
        ends_row = PlaceBookend(flow);
        break;
      case Stage::kBreakBefore:
        ends_row = ApplyBreakBefore(flow);
        break;
      case Stage::kContainer:
        ends_row = PlaceContainer(flow);
        break;
      case Stage::kBreakAfter:
        ends_row = ApplyBreakAfter(flow);
        break;
      default:
        break;
    }
    if (ends_row) return;
    walk_.Advance();
    if (flow.IsTopToBottom() && flow.has_added) return;
  }
}

bool CXFA_NodeLayouter::PlaceBookend(Flow& flow) {
  std::unique_ptr<CXFA_NodeLayouter> layouter = std::move(continued_);
  const bool resumes = layouter != nullptr;
  if (!layouter) {
    CXFA_Node* const instance =
        pages_ ? pages_->ExecuteBookend(*walk_.Current(), walk_.GetStage() == Stage::kLeader) : nullptr;
    if (!instance) return false;
    layouter = std::make_unique<CXFA_NodeLayouter>(*instance, items_, pages_);
  }
  const LayoutResult result = PlaceFlowedChild(*layouter, flow, resumes);
  if (result == LayoutResult::kDone) return false;
  // A full row needs just another row in this area; the other unfinished results end the area.
  if (result != LayoutResult::kRowFull) flow.ends_area = true;
  continued_ = std::move(layouter);
  return true;
}

// Leaders and trailers called up by a break go in whole, so breaks and height limits are lifted
// for them and restored afterwards. In a fresh row neither width nor alignment can turn the box
// away, so the second attempt cannot give kRowFull.
void CXFA_NodeLayouter::PlaceWithoutLimits(Flow& flow, CXFA_Node& node) {
  const std::tuple limits{flow.use_breaks, flow.height_limit, flow.available_height, flow.real_height};
  flow.use_breaks = false;
  flow.height_limit = flow.available_height = flow.real_height = xfa::kNoLimit;
  CXFA_NodeLayouter layouter(node, items_);
  if (PlaceFlowedChild(layouter, flow, false) == LayoutResult::kRowFull) {
    PositionRow(flow, false);
    flow.StartRow();
    PlaceFlowedChild(layouter, flow, true);
  }
  std::tie(flow.use_breaks, flow.height_limit, flow.available_height, flow.real_height) = limits;
}

bool CXFA_NodeLayouter::ApplyBreakBefore(Flow& flow) {
  if (!flow.use_breaks || !pages_ || node_.Is(kForm)) return false;
  const xfa::BreakResult result = pages_->ExecuteBreak(*walk_.Current(), true);
  if (!result.happened || !result.starts_area) {
    xfa::DiscardGeneratedNode(result.leader);
    xfa::DiscardGeneratedNode(result.trailer);
    return false;
  }
  // What must stay with the coming child goes along.
  for (CXFA_ContentLayoutItem* const item : keep_items_) {
    // A box outside the current piece adds nothing to its height, so none may be taken off for it.
    if (item->GetParent() != item_) continue;
    item_->DetachChild(*item);
    flow.computed_height -= item->box.height;
    flow.row_y -= item->box.height;
  }
  if (CountLeaderOrTrailer(result.leader)) QueuePending(*result.leader, true);
  if (CountLeaderOrTrailer(result.trailer)) {
    // A container directly under the form that has no box yet would get one just to hold the
    // trailer, so the trailer waits with the pending items.
    const bool is_first = node_.GetParent() && node_.GetParent()->Is(kForm) && !item_;
    if (is_first) {
      QueuePending(*result.trailer, true);
    } else {
      PlaceWithoutLimits(flow, *result.trailer);
    }
  }
  walk_.Advance();
  flow.ends_area = flow.is_break = true;
  return true;
}

bool CXFA_NodeLayouter::PlaceContainer(Flow& flow) {
  CXFA_Node& child = *walk_.Current();
  if (child.Is(kVariables) || !child.IsContainer()) return false;
  // Checked before continued_ is taken, so a waiting child stays there for the next area.
  if (flow.row_y >= flow.height_limit + xfa::kTolerance && xfa::TakesSpace(child)) {
    flow.ends_area = true;
    return true;
  }
  std::unique_ptr<CXFA_NodeLayouter> layouter = std::move(continued_);
  const bool resumes = layouter != nullptr;
  if (!layouter) layouter = std::make_unique<CXFA_NodeLayouter>(child, items_, pages_);
  layouter->PlacePendingItems();
  const LayoutResult result = PlaceFlowedChild(*layouter, flow, resumes);
  if (result == LayoutResult::kDone) {
    flow.row_y += layouter->PlacePendingItems();
    return false;
  }
  if (result != LayoutResult::kRowFull) flow.ends_area = true;
  if (result == LayoutResult::kBreak) flow.is_break = true;
  continued_ = std::move(layouter);
  return true;
}

bool CXFA_NodeLayouter::ApplyBreakAfter(Flow& flow) {
  if (!flow.use_breaks || !pages_ || node_.Is(kForm)) return false;
  const xfa::BreakResult result = pages_->ExecuteBreak(*walk_.Current(), false);
  if (!result.happened) return false;
  if (CountLeaderOrTrailer(result.trailer)) PlaceWithoutLimits(flow, *result.trailer);
  if (CountLeaderOrTrailer(result.leader)) {
    // A leader for a new area must wait for the next call. Without a new area it goes straight
    // into a row of its own.
    if (result.starts_area) {
      QueuePending(*result.leader, true);
    } else {
      PositionRow(flow, false);
      flow.StartRow();
      PlaceWithoutLimits(flow, *result.leader);
    }
  }
  walk_.Advance();
  if (result.starts_area) {
    flow.ends_area = flow.is_break = true;
    // With nothing left to walk, this call would otherwise return kDone and the caller would not
    // learn of the break.
    flow.ends_with_break = walk_.IsDone();
  }
  return true;
}

// Lays the child out and decides where its box goes. On kRowFull the box stays with the child's
// layouter, which the caller must keep and pass again with resumes set. Alignment is tested before
// layout, width after it, and height last, once the height of a possible trailer is known.
LayoutResult CXFA_NodeLayouter::PlaceFlowedChild(CXFA_NodeLayouter& child, Flow& flow, bool resumes) {
  const CXFA_Node& node = child.node_;
  const bool takes_space = xfa::TakesSpace(node);
  const int group = flow.GroupOf(node);
  if (flow.IsRightToLeft() ? group > flow.alignment : group < flow.alignment) return LayoutResult::kRowFull;
  flow.alignment = group;

  const bool may_split = MaySplit(node);
  const bool is_limited = takes_space && flow.given.has_auto_height && may_split && MaySplit(node_);
  const bool knows_room = takes_space && (may_split || !FlowsInRows(node));
  // A child too wide for the rest of the row will stand below it, so the row's height comes off
  // its room. With a real height of 500, row_y 200, a row 40 high and 100 of width left, a child
  // 150 wide gets 260 and one 80 wide gets 300. An unknown width is treated as fitting.
  float reserve = flow.row_height;
  if (!flow.IsTopToBottom() && flow.HasItemsInRow()) {
    const xfa::ContainerSize given = xfa::GetContainerSize(node);
    const float width = given.has_auto_width ? node.GetPointsOrZero(XfaAttribute::kW) : given.width;
    if (width <= xfa::kTolerance || width <= flow.row_room + xfa::kTolerance) reserve = 0;
  }
  // What stands below each other in a cell is as wide as the cell.
  const bool is_in_cell = flow.IsTopToBottom() && flow.context && flow.context->column_width > 0;
  xfa::LayoutContext context{.column_width = is_in_cell ? std::max(flow.width_limit, 0.0f) : 0,
                             .overflow = flow.context ? flow.context->overflow : nullptr};
  if (CXFA_Node* const own = pages_ ? pages_->FindOverflowTarget(node_) : nullptr) context.overflow = own;

  // An unfinished piece that was turned away by a full row is still in hand, so it is placed
  // without another layout.
  LayoutResult result = std::exchange(child.last_result_, LayoutResult::kDone);
  if (!resumes || result == LayoutResult::kDone) {
    const float room =
        flow.real_height == xfa::kNoLimit ? xfa::kNoLimit : flow.real_height - flow.row_y - reserve;
    result = child.Layout(flow.use_breaks && takes_space, is_limited ? room : xfa::kNoLimit,
                          knows_room ? room : xfa::kNoLimit, &context);
    child.last_result_ = result;
  }
  if (!child.item_) return result;

  const float width = child.item_->box.width;
  if (takes_space && width > flow.row_room + xfa::kTolerance && flow.HasItemsInRow())
    return LayoutResult::kRowFull;

  const float available =
      is_limited && flow.real_height < xfa::kTolerance ? xfa::kNoLimit : flow.available_height;
  // When the rest of a set height fits this area, children are not measured against the area: of
  // 300 with 120 used and 200 available, 320 covers the whole and everything fits. With 150
  // available the sum is 270, and the child's height decides.
  const bool always_fits = !takes_space || (!flow.given.has_auto_height &&
                                            used_height_ + available + xfa::kTolerance >= flow.full_height);
  const auto fits = [&](float height) {
    return always_fits || flow.row_y + height <= available + xfa::kTolerance;
  };
  Overflow overflow;
  if (pages_ && may_split && (result == LayoutResult::kAreaFull || !fits(child.item_->box.height)))
    MakeOverflow(child, context.overflow, overflow);
  return fits(child.item_->box.height + overflow.trailer_height)
             ? PlaceFitting(child, flow, result, overflow)
             : PlaceTooHigh(child, flow, result, overflow);
}

void CXFA_NodeLayouter::MakeOverflow(CXFA_NodeLayouter& child, CXFA_Node* inherited, Overflow& overflow) {
  overflow.source = pages_->FindOverflowTarget(child.node_);
  if (!overflow.source) {
    overflow.source = inherited;
    overflow.is_inherited = true;
  }
  if (!overflow.source) return;
  const xfa::BreakResult made = pages_->ExecuteOverflow(overflow.source, false, false);
  overflow.leader = made.leader;
  overflow.trailer = made.trailer;
  if (!child.CountLeaderOrTrailer(made.trailer)) return;
  // The trailer is laid out at once because its height decides whether the child still fits. It
  // counts as zero when it needs no row of its own, judged by this container for an inherited
  // target and by the child otherwise.
  CXFA_NodeLayouter layouter(*made.trailer, items_);
  layouter.Layout();
  overflow.trailer_item = layouter.TakeItem();
  if ((overflow.is_inherited ? *this : child).TrailerNeedsOwnRow(overflow.trailer_item))
    overflow.trailer_height = overflow.trailer_item->box.height;
}

LayoutResult CXFA_NodeLayouter::PlaceFitting(CXFA_NodeLayouter& child, Flow& flow, LayoutResult result,
                                             Overflow& overflow) {
  const bool takes_space = xfa::TakesSpace(child.node_);
  if (result == LayoutResult::kAreaFull && takes_space && flow.row_y > xfa::kTolerance &&
      !HoldsContentAbove(*child.item_, xfa::kNoLimit)) {
    // All of it goes on the next page: no empty frame stays behind.
    overflow.Discard();
    while (child.item_->GetFirstChild()) child.item_->DetachChild(*child.item_->GetFirstChild());
    // The emptied box stays with the child's layouter for the next area.
    child.item_->box = {};
    return result;
  }
  const bool goes_on = result == LayoutResult::kAreaFull && child.item_->GetFirstChild();
  goes_on ? child.EndPiece(overflow) : overflow.Discard();

  CXFA_ContentLayoutItem* const item = child.TakeItem();
  if (result == LayoutResult::kDone) {
    // keep_items_ is the unbroken run of boxes that a following child must take along. A finished
    // child without such a tie ends the run. So does one that may not split, whose chain the walk
    // has looked through beforehand.
    const bool stays_with_next =
        xfa::HasKeepWith(child.node_, XfaRelative::kNextSibling) && MaySplit(child.node_);
    if (!stays_with_next) keep_items_.clear();
    if (stays_with_next && item) keep_items_.push_back(item);
  }
  flow.Add(item, takes_space || result != LayoutResult::kDone);
  return result;
}

// The rest goes on in the next area, under its leader.
void CXFA_NodeLayouter::EndPiece(Overflow& overflow) {
  // An inherited pair has served to keep room free. The container that names the target gets its
  // own pair when it is placed itself.
  if (overflow.is_inherited) return overflow.Discard();
  if (overflow.trailer_item) {
    PlaceTrailer(*overflow.trailer_item);
  } else {
    overflow.DiscardTrailer();
  }
  if (CountLeaderOrTrailer(overflow.leader)) {
    QueuePending(*overflow.leader, false);
  } else {
    xfa::DiscardGeneratedNode(overflow.leader);
  }
}

// Tries in turn to send the child on with its keep chain, to send the whole row on, to cut the
// child at the room left, and to send it on alone. A child on top that another area would not help
// is cut harder or, at last, runs over.
LayoutResult CXFA_NodeLayouter::PlaceTooHigh(CXFA_NodeLayouter& child, Flow& flow, LayoutResult result,
                                             Overflow& overflow) {
  const float height = child.item_->box.height;
  const bool may_split = MaySplit(child.node_);
  const auto go_on_at_target = [&] {
    if (overflow.source && result != LayoutResult::kAreaFull)
      pages_->ExecuteOverflow(overflow.source, false, true);
  };

  if ((!may_split || !child.has_available_height_) && TakeKeepChain(child, flow)) {
    overflow.Discard();
    return LayoutResult::kAreaFull;
  }

  flow.ends_area = true;
  if (result == LayoutResult::kDone && MoveRow(child, flow)) {
    overflow.Discard();
    return LayoutResult::kAreaFull;
  }
  const float room = flow.available_height - flow.row_y;
  const auto cut_above = [&](float limit) {
    const float split_height = limit > xfa::kTolerance ? child.FindSplitHeight(limit) : 0;
    // A piece that holds nothing but its frame would be followed by the same again.
    if (split_height <= xfa::kTolerance || !HoldsContentAbove(*child.item_, split_height)) return false;
    go_on_at_target();
    child.SplitItemAt(*child.item_, nullptr, split_height);
    if (overflow.trailer_height <= 0)
      overflow.DiscardTrailer();  // the row beside which it had room may be gone
    child.EndPiece(overflow);
    flow.Add(child.TakeItem(), true);
    return true;
  };
  if (cut_above(room - overflow.trailer_height)) return LayoutResult::kAreaFull;

  // The child goes to the next area whole, unless that has no more room either: the frames around it take
  // theirs there too.
  overflow.Discard();
  const bool is_on_top = flow.row_y <= xfa::kTolerance;
  // What the area has beyond the room here goes to the frames around the child, which take it
  // again on the next page. With an area of 700 and room of 660, a child of 670 needs 710, so a
  // next area of 700 would not help.
  const float frames = pages_ ? std::max(pages_->GetContentAreaHeight() - room, 0.0f) : 0;
  // was_moved_ lets a child on top be passed on once. Without it, one that fits nowhere could go
  // from page to page without end.
  if (is_on_top && (result != LayoutResult::kDone || std::exchange(child.was_moved_, true) || !pages_ ||
                    !pages_->NextContentAreaFits(height + frames))) {
    child.must_be_cut_ = true;
    bool is_cut = height > room + xfa::kTolerance && cut_above(room);
    // A row may be too high by no more than the frames around it. It stands alone then.
    const float area = pages_ ? pages_->GetContentAreaHeight() : 0;
    // With an area of 700 and insets of 20, a box of 715 stays whole if the first cut fails, while
    // one of 800 is tried again with a limit of 720.
    const float limit = area + xfa::GetInsets(child.node_).Height();
    const bool is_top_of_area = area - room <= xfa::FramesAround(child.node_).Height() + xfa::kTolerance;
    if (!is_cut && is_top_of_area && height > limit + xfa::kTolerance) is_cut = cut_above(limit);
    child.must_be_cut_ = false;
    if (is_cut) return LayoutResult::kAreaFull;
    // No cut was possible, so the box runs over. After a finished child the area stays open and
    // the walk goes on.
    flow.Add(child.TakeItem(), true);
    if (result == LayoutResult::kDone) flow.ends_area = false;
    return result;
  }
  child.was_moved_ = true;
  TakeKeepChain(child, flow);
  go_on_at_target();
  return LayoutResult::kAreaFull;
}

// The row goes to the next area with the child: what stands side by side belongs together.
bool CXFA_NodeLayouter::MoveRow(CXFA_NodeLayouter& child, Flow& flow) {
  // The flag is set before the next area is asked, so a child gets one try at moving its row,
  // whether or not the row fits there. The boxes are not attached to item_ before PositionRow, so
  // clearing the groups takes them out of this area.
  if (flow.IsTopToBottom() || !flow.HasItemsInRow() || !pages_ || std::exchange(child.was_moved_, true) ||
      !pages_->NextContentAreaFits(std::max(child.item_->box.height, flow.row_height)))
    return false;
  for (const auto& group : flow.groups) moved_row_.insert(moved_row_.end(), group.begin(), group.end());
  flow.StartRow();
  keep_items_.clear();
  return true;
}

// Those that must stay with the child go along, unless the next area has no room for them all.
bool CXFA_NodeLayouter::TakeKeepChain(const CXFA_NodeLayouter& child, Flow& flow) {
  std::vector<CXFA_ContentLayoutItem*> chain;
  if (!xfa::HasKeepWith(child.node_, XfaRelative::kPreviousSibling) ||
      !KeepChainFitsNextArea(child.item_->box.height, chain) || chain.empty())
    return false;
  // When nothing stands above them, the next page is no better.
  if (chain.front()->box.y <= xfa::kTolerance) return false;
  keep_items_ = std::move(chain);
  // The boxes of the chain stand one below the other, so their heights come off both totals: at
  // row_y 300, two of 40 leave 220.
  for (CXFA_ContentLayoutItem* const item : keep_items_) {
    item_->DetachChild(*item);
    flow.row_y -= item->box.height;
    flow.computed_height -= item->box.height;
  }
  flow.ends_area = true;
  return true;
}

void CXFA_NodeLayouter::PositionRow(Flow& flow, bool is_top) {
  std::array<float, 3> widths = {};
  size_t count = 0;
  for (size_t i = 0; i < flow.groups.size(); ++i) {
    count += flow.groups[i].size();
    for (const CXFA_ContentLayoutItem* item : flow.groups[i]) {
      if (xfa::TakesSpace(item->GetFormNode())) widths[i] += item->box.width;
    }
  }
  if (count == 0) {
    // Boxes above may have been taken out again, so an automatic height shrinks back to row_y.
    if (flow.given.has_auto_height) flow.computed_height = std::min(flow.computed_height, flow.row_y);
    return;
  }
  if (!MakeItem()) return;
  const float limit = flow.width_limit;
  const bool is_rtl = flow.IsRightToLeft();
  // Left to right these are left edges; right to left they are right edges, as x moves before the
  // box is set. The centred group stands in the middle of what the outer ones leave: at a width of
  // 500 with groups of 100, 80 and 120, the gap runs from 100 to 380 and the group from 200 to
  // 280.
  const std::array<float, 3> starts =
      is_rtl ? std::array{widths[0], (limit + widths[0] + widths[1] - widths[2]) / 2, limit}
             : std::array{0.0f, (limit + widths[0] - widths[1] - widths[2]) / 2, limit - widths[2]};
  float lowest = 0;
  bool is_flowing = false;
  for (size_t i = 0; i < flow.groups.size(); ++i) {
    float x = starts[i];
    for (CXFA_ContentLayoutItem* const item : flow.groups[i]) {
      const float advance = xfa::TakesSpace(item->GetFormNode()) ? item->box.width : 0;
      if (is_rtl) x -= advance;
      item->box.x = x;
      item->box.y = flow.row_y;
      // A box with its own x or y adds no row height when it stands alone, but through lowest an
      // automatic height still reaches its bottom edge.
      if (is_top && HasOwnPlace(item->GetFormNode())) {
        const CJXQ_PointF corner =
            xfa::AnchoredPosition(item->GetFormNode(), item->box.width, item->box.height);
        item->box.x = corner.x;
        item->box.y = corner.y;
        lowest = std::max(lowest, item->box.Bottom());
      } else {
        if (!is_rtl) x += advance;
        is_flowing = true;
      }
      item_->AppendChild(*item);
      last_row_width_ = x;
    }
  }
  last_row_y_ = flow.row_y;
  if (is_flowing) flow.row_y += flow.row_height;
  if (flow.given.has_auto_width) flow.computed_width = std::max(flow.computed_width, widths[0]);
  if (flow.given.has_auto_height) flow.computed_height = std::max({flow.computed_height, flow.row_y, lowest});
  // The break steps may position a row before FlowChildren does so again; the empty groups keep
  // the second call from placing the boxes twice.
  for (auto& group : flow.groups) group.clear();
}
