#pragma once

// Lays out one form node: gives it a box, and boxes to all below it. A container that flows over several
// pages is asked again for each of them, and goes on where it stopped.

#include <memory>
#include <unordered_map>
#include <vector>

#include "xfa/layout/box_sizes.h"
#include "xfa/layout/child_walk.h"
#include "xfa/layout/item_store.h"

class CXFA_NodeLayouter;
class IXFA_PageManager;

enum class LayoutResult {
  kDone,
  kAreaFull,  // the rest goes to the next content area
  kRowFull,   // not in this row any more
  kBreak      // a break has asked for another area
};

namespace xfa {

// What a container passes on to those below it.
struct LayoutContext {
  const std::vector<float>* column_widths = nullptr;  // of the table around a row
  float column_width = 0;                             // of the cell; 0 if unknown
  CXFA_Node* overflow = nullptr;                      // where the content goes on when a page is full
};

}  // namespace xfa

class CXFA_NodeLayouter {
 public:
  // Without pages, nothing breaks or overflows.
  CXFA_NodeLayouter(CXFA_Node& node, LayoutItemStore& items, IXFA_PageManager* pages = nullptr)
      : node_(node), items_(items), pages_(pages), walk_(node) {}

  // `height_limit` is how high the box may become, `real_height` what is left on the page.
  LayoutResult Layout(bool use_breaks = false, float height_limit = xfa::kNoLimit,
                      float real_height = xfa::kNoLimit, const xfa::LayoutContext* context = nullptr);

  CXFA_ContentLayoutItem* GetItem() const { return item_; }
  // Gives the box away. What has been cut off it takes its place here.
  CXFA_ContentLayoutItem* TakeItem();

  // Boxes for what stands on every page of this kind. Drawings lie below all others.
  static void LayoutPageAreaContent(CXFA_ContainerLayoutItem& page, LayoutItemStore& items);

 private:
  struct Flow;
  struct Overflow;

  bool MakeItem();  // unless there is one

  void LayoutPositioned(const xfa::LayoutContext* context);
  void LayoutTable();
  void FillColumnWidths(size_t given_count);
  void PlaceRowCells(CXFA_ContentLayoutItem& row, const std::vector<float>& widths);

  // ---- Flowing content ----

  LayoutResult FlowChildren(bool use_breaks, XfaEnum layout, float height_limit, float real_height,
                            const xfa::LayoutContext* context, bool is_top);
  void MeasurePlacedChildren(Flow& flow);
  void TakeBackLastRow(Flow& flow);
  void FillRow(Flow& flow);
  bool PlaceBookend(Flow& flow);  // these four return whether the row ends
  bool ApplyBreakBefore(Flow& flow);
  bool PlaceContainer(Flow& flow);
  bool ApplyBreakAfter(Flow& flow);
  void PlaceWithoutLimits(Flow& flow, CXFA_Node& node);
  LayoutResult PlaceFlowedChild(CXFA_NodeLayouter& child, Flow& flow, bool resumes);
  void MakeOverflow(CXFA_NodeLayouter& child, CXFA_Node* inherited, Overflow& overflow);
  LayoutResult PlaceFitting(CXFA_NodeLayouter& child, Flow& flow, LayoutResult result, Overflow& overflow);
  LayoutResult PlaceTooHigh(CXFA_NodeLayouter& child, Flow& flow, LayoutResult result, Overflow& overflow);
  void EndPiece(Overflow& overflow);
  bool MoveRow(CXFA_NodeLayouter& child, Flow& flow);
  bool TakeKeepChain(const CXFA_NodeLayouter& child, Flow& flow);
  void PositionRow(Flow& flow, bool is_top);

  // ---- Cutting ----

  float FindSplitHeight(float proposed);  // 0 if there is none
  bool FindItemSplitHeight(CXFA_ContentLayoutItem& item, float offset, float& proposed, bool& changed);
  float MoveCutAboveKept(const CXFA_ContentLayoutItem& item, float cut) const;
  void SplitItemAt(CXFA_ContentLayoutItem& item, CXFA_ContentLayoutItem* second_parent, float height);
  bool KeepChainFitsNextArea(float height, std::vector<CXFA_ContentLayoutItem*>& chain);

  // ---- Leaders and trailers ----

  bool CountLeaderOrTrailer(CXFA_Node* node);  // whether there may be one more
  void QueuePending(CXFA_Node& node, bool counts_height);
  float PlacePendingItems();  // these two return the height they took
  float PlaceKeepItems();
  void PlaceLeaderOnTop(CXFA_ContentLayoutItem& leader);
  void PlaceTrailer(CXFA_ContentLayoutItem& trailer);  // where the content ends
  bool TrailerNeedsOwnRow(const CXFA_ContentLayoutItem* trailer) const;

  CXFA_Node& node_;
  LayoutItemStore& items_;
  IXFA_PageManager* const pages_;

  CXFA_ContentLayoutItem* item_ = nullptr;
  std::vector<CXFA_ContentLayoutItem*> rest_;  // cut off the item; the next one is the last
  ChildWalk walk_;
  std::unique_ptr<CXFA_NodeLayouter> continued_;  // of the current child, when it is not finished
  LayoutResult last_result_ = LayoutResult::kDone;
  float used_height_ = 0;  // of all pieces up to now
  float item_height_ = 0;  // the share of the one that is still here: it may be laid out again
  bool has_available_height_ = true;
  bool was_moved_ = false;    // to another area, whole
  bool must_be_cut_ = false;  // no area can hold it

  // What waits for the next page.
  std::vector<CXFA_Node*> pending_;
  bool pending_counts_height_ = true;
  std::vector<CXFA_ContentLayoutItem*> keep_items_;
  std::vector<CXFA_ContentLayoutItem*> moved_row_;        // as far as it was filled
  std::unordered_map<const CXFA_Node*, int> made_count_;  // of leaders and trailers, by template

  std::vector<float> column_widths_;

  // These measure the last row, into which a trailer may still go.
  float last_row_width_ = 0, last_row_y_ = 0, last_row_room_ = 0;
};

namespace xfa {

// Returns the parent's first item, unless that is a container of a page.
CXFA_ContentLayoutItem* FirstContent(const CXFA_LayoutItem& parent);
// Takes the nodes of a tree off their data, as if they had not been merged.
void ReleaseFromData(CXFA_Node& top);
// Takes a leader or trailer that was not needed back out of the form.
void DiscardGeneratedNode(CXFA_Node* node);

}  // namespace xfa
