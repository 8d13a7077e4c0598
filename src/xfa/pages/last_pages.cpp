// The end of a layout: closing pages, what stands on every page, and the news for the application.

#include <algorithm>

#include "xfa/data/merge.h"
#include "xfa/fields/property_views.h"
#include "xfa/layout/node_layouter.h"
#include "xfa/model/document.h"
#include "xfa/pages/form_pages.h"

using enum XfaElement;

namespace {

// Returns a copy of the direct child containers, so callers can change the tree while they go
// through it.
std::vector<CXFA_ContainerLayoutItem*> ContainersIn(const CXFA_LayoutItem& parent) {
  std::vector<CXFA_ContainerLayoutItem*> containers;
  for (CXFA_LayoutItem* item = parent.GetFirstChild(); item; item = item->GetNextSibling()) {
    if (item->AsContainer()) containers.push_back(item->AsContainer());
  }
  return containers;
}

// Adds up the heights of direct content items, as for items stacked in one column: 100 and 50 give
// 150. Nested containers add nothing.
float HeightOfContent(const CXFA_LayoutItem& area) {
  float height = 0;
  for (CXFA_LayoutItem* item = area.GetFirstChild(); item; item = item->GetNextSibling()) {
    if (item->AsContent()) height += item->AsContent()->box.height;
  }
  return height;
}

// Of the root's part on the page, the first thing that takes room.
const CXFA_Node* FirstContentOf(const CXFA_LayoutItem& page) {
  // The first child of an area is taken to be the root's part, so the search is among that item's
  // children. A page whose areas hold nothing that takes space gives null.
  for (const CXFA_ContainerLayoutItem* area : ContainersIn(page)) {
    const CXFA_LayoutItem* const root = area->GetFirstChild();
    for (CXFA_LayoutItem* item = root ? root->GetFirstChild() : nullptr; item;
         item = item->GetNextSibling()) {
      if (xfa::TakesSpace(item->GetFormNode())) return &item->GetFormNode();
    }
  }
  return nullptr;
}

// On screen, in print or both.
unsigned PrintRelevance(const CXFA_Node& node, unsigned parent_bits) {
  constexpr unsigned kBoth = xfa::kOnScreen | xfa::kInPrint;
  const CJXQ_WideString relevant = node.GetTextOrEmpty(XfaAttribute::kRelevant);
  unsigned bits = kBoth;
  if (relevant == u"+print" || relevant == u"print") bits = xfa::kInPrint;
  if (relevant == u"-print") bits = xfa::kOnScreen;
  // A node that names one medium keeps it whatever its parent says; only a node open to both is
  // narrowed. Under a parent for print alone, a node without the attribute becomes print only,
  // while one with "-print" stays on screen only.
  if (bits == kBoth) bits &= parent_bits;
  return bits;
}

}  // namespace

void CXFA_PageManager::FinishLastPages() {
  choice_.FillUpMinima();
  TakeSteps();
  std::vector<CXFA_ContainerLayoutItem*> page_sets = root_items_;
  // The list grows while it is walked, as nested page sets are added behind their parents. An
  // index survives that, iterators would not.
  for (size_t i = 0; i < page_sets.size(); ++i) {
    FinishPaginated(*page_sets[i]);
    for (CXFA_ContainerLayoutItem* const child : ContainersIn(*page_sets[i])) {
      if (child->GetFormNode().Is(kPageSet)) page_sets.push_back(child);
    }
  }
}

// The last page becomes the one that the template has for it, if the content fits there. Else that is added.
void CXFA_PageManager::FinishPaginated(CXFA_ContainerLayoutItem& page_set) {
  std::vector<CXFA_ContainerLayoutItem*> pages = ContainersIn(page_set);
  // Nested page sets are left out here, since FinishLastPages visits them on their own.
  std::erase_if(pages, [](const auto* item) { return !item->GetFormNode().Is(kPageArea); });
  if (pages.empty()) return;
  CXFA_ContainerLayoutItem& last = *pages.back();
  const xfa::ClosingPage closing = choice_.FindClosingPage(page_set.GetFormNode(), pages.size() == 1);
  if (!closing.page_area || closing.page_area == &last.GetFormNode()) return;

  // TakePage hands out pages in the order of `pages_`, so a page can be added only when this set's
  // last page is also the last of the layout. Otherwise the new page would come after pages of
  // other sets.
  const bool may_follow = closing.may_follow && &last == pages_[pages_used_ - 1].get();
  const bool is_first_page =
      last.GetFormNode().GetEnumOrUnknown(XfaAttribute::kPagePosition) == XfaEnum::kFirst;
  const std::vector<CXFA_ContainerLayoutItem*> areas = ContainersIn(last);
  std::vector<CXFA_Node*> new_areas;
  for (CXFA_Node& child : closing.page_area->Children()) {
    if (child.Is(kContentArea)) new_areas.push_back(&child);
  }
  // A page meant for the first position is kept if a closing page can follow it; if none can, it
  // may still be replaced.
  bool fits = closing.may_replace && !(may_follow && is_first_page) && areas.size() <= new_areas.size();
  for (size_t i = 0; i < areas.size() && fits; ++i) {
    // Areas are compared pair by pair in order. With contents of 300 and 200 and new areas of 400
    // and 150, the second pair fails and the page keeps its node.
    fits = HeightOfContent(*areas[i]) <= new_areas[i]->GetPointsOrZero(XfaAttribute::kH) + xfa::kTolerance;
  }
  if (!fits) {
    if (may_follow) page_set.AppendChild(TakePage(*closing.page_area));
    return;
  }
  // Only the nodes are exchanged. The items stay, and with them the content already placed in the
  // areas.
  last.SetFormNode(*closing.page_area);
  for (size_t i = 0; i < areas.size(); ++i) areas[i]->SetFormNode(*new_areas[i]);
}

// ---- The form's own page sets, one for each that was used ----

void CXFA_PageManager::MergePageSetsIntoForm() {
  // Emptying the list here keeps these page sets from being matched again after the next layout.
  const std::vector<CXFA_Node*> kept = std::exchange(document_.pending_page_sets, {});
  for (CXFA_Node* const page_set : kept) xfa::ReleaseFromData(*page_set);
  const CXFA_Node* const form = document_.GetPacket(u"form");
  CXFA_Node* const top = form ? form->FindChildByElement(kSubform) : nullptr;
  if (!top) return;
  IXFA_DataMerge& merge = *document_.GetMerge();
  for (size_t i = 0; i < root_items_.size(); ++i) {
    CXFA_Node& page_set_template = root_items_[i]->GetFormNode();
    // Matched by position: with two kept page sets and three root items, the third gets a fresh
    // copy of its template.
    CXFA_Node* const page_set = i < kept.size() ? kept[i] : page_set_template.CopyTemplateIntoForm(false);
    if (!page_set || !top->AppendChild(*page_set)) continue;
    page_set->SetTemplateLink(&page_set_template);
    page_set->ChangeFlag(kNodeUnmerged, false);
    // SwitchToFormNodes looks below the parent's form node, so the root item has to change over
    // before its children do.
    root_items_[i]->SetFormNode(*page_set);
    SwitchToFormNodes(*root_items_[i]);
    merge.UpdateFormBindings(*page_set);
    page_set->ChangeFlag(kNodeInitialized, true);
    // Comes after the merge, because a container that still carries kNodeUnmerged now counts as
    // unused. The top node itself is not visited, which is why its flags are set above.
    RemoveUnused(*page_set);
  }
}

// What an earlier layout needed below the node and this one does not.
void CXFA_PageManager::RemoveUnused(CXFA_Node& top) {
  for (CXFA_Node* node = top.GetFirstChild(); node;) {
    const bool is_unused = node->TestFlag(kNodeUnmerged) && node->IsContainer();
    // Found before the node is unlinked, while its place in the tree is still known.
    CXFA_Node* const next = node->GetNextInOrder(top, !is_unused);
    if (is_unused) {
      node->GetParent()->UnlinkChild(*node, true);
    } else {
      node->ChangeFlag(kNodeUnmerged, false);
      node->ChangeFlag(kNodeInitialized, true, /*notify=*/true);
    }
    node = next;
  }
}

// Those that a layout has made on trial and not used are gone without a word.
void CXFA_PageManager::AnnounceGenerated() {
  // The list is emptied before the first call, so nodes added during a notification wait for the
  // next commit.
  for (CXFA_Node* const node : std::exchange(new_generated_, {})) {
    if (node->GetParent()) document_.GetFormNotify()->OnNodeReady(*node);
  }
  for (auto& [place, nodes] : generated_) {
    // Nodes without a parent were made on trial or removed since. What is left in `kept` was not
    // needed by this layout and is not offered to later ones.
    std::erase_if(nodes.used, [](const CXFA_Node* node) { return !node->GetParent(); });
    nodes.kept.clear();
  }
  std::erase_if(generated_, [](const auto& entry) { return entry.second.used.empty(); });
}

// Replaces template nodes by form nodes from the top down; `parent` must already stand on its form
// node. An item for which none is found keeps its template node, and nothing below it is changed.
void CXFA_PageManager::SwitchToFormNodes(CXFA_ContainerLayoutItem& parent) {
  CXFA_Node& parent_node = parent.GetFormNode();
  IXFA_DataMerge& merge = *document_.GetMerge();
  for (CXFA_ContainerLayoutItem* const item : ContainersIn(parent)) {
    CXFA_Node& item_template = item->GetFormNode();
    CXFA_Node* node = nullptr;
    if (item_template.Is(kContentArea)) {
      for (CXFA_Node& child : parent_node.Children()) {
        if (child.GetTemplateNode() == &item_template) node = &child;
      }
    } else if (item_template.Is(kPageSet)) {
      node = merge.MergeProperty(item_template, parent_node);
    } else {
      // What stands on a page belongs to its content, and goes when that has moved on.
      const CXFA_Node* const content = FirstContentOf(*item);
      // The entry is compared with the new first content and never read through. It is null for a
      // page seen for the first time, which therefore removes nothing.
      const CXFA_Node*& known = first_contents_[item];
      if (known && known != content) {
        for (CXFA_Node& child : parent_node.Children()) {
          if (!child.TestFlag(kNodeUnmerged) || !child.Is(kPageArea)) continue;
          // Must happen before the merge, so that the old page area is no longer there to be taken
          // up for the new content.
          parent_node.UnlinkChild(child, true);
          break;
        }
      }
      known = content;
      node = merge.MergeContainer(item_template, parent_node, document_.GetPacket(u"record"),
                                  {.one_instance = true, .bind_data = true, .look_up = true});
    }
    if (!node) continue;
    item->SetFormNode(*node);
    if (!item_template.Is(kContentArea)) SwitchToFormNodes(*item);
  }
}

void CXFA_PageManager::CommitLayoutResult() {
  // The form nodes have to be in place before the page content is laid out, and that has to be
  // done before items are announced with their page and status.
  MergePageSetsIntoForm();
  AnnounceGenerated();
  for (size_t i = 0; i < pages_used_; ++i) CXFA_NodeLayouter::LayoutPageAreaContent(*pages_[i], items_);
  items_.EndLayout();

  constexpr unsigned kEverywhere = xfa::kOnScreen | xfa::kInPrint;
  for (size_t i = 0; i < pages_used_; ++i) {
    const auto announce_content = [&](const CXFA_LayoutItem& parent) {
      for (CXFA_LayoutItem* item = parent.GetFirstChild(); item; item = item->GetNextSibling()) {
        if (item->AsContent()) Announce(*item->AsContent(), kEverywhere, true, static_cast<int>(i));
      }
    };
    announce_content(*pages_[i]);
    for (const CXFA_ContainerLayoutItem* area : ContainersIn(*pages_[i])) announce_content(*area);
  }
  // Surplus pages go from the back, so the indexes of the others hold. Each has left `pages_`
  // before the handler is told, but lives until the call returns.
  while (pages_.size() > pages_used_) {
    const std::unique_ptr<CXFA_ContainerLayoutItem> page = std::move(pages_.back());
    pages_.pop_back();
    // The key is the page's address, which a later page could be given again.
    first_contents_.erase(page.get());
    document_.GetFormNotify()->OnPageRemoved(*page);
  }
  positions_.clear();
  choice_ = {};
}

// Reports an item before its children and passes its result down. A hidden item in a visible
// parent keeps its print and screen bits without kVisible, while everything below it gets status
// 0.
void CXFA_PageManager::Announce(CXFA_ContentLayoutItem& item, unsigned parent_bits, bool is_parent_visible,
                                int page) {
  const CXFA_Node& node = item.GetFormNode();
  // An unknown presence counts as visible.
  const XfaEnum presence = node.GetEnumOrUnknown(XfaAttribute::kPresence);
  const bool is_visible =
      is_parent_visible && (presence == XfaEnum::kVisible || presence == XfaEnum::kUnknown);
  const unsigned bits = is_parent_visible ? PrintRelevance(node, parent_bits) : 0;
  const unsigned status = (is_visible ? unsigned{xfa::kVisible} : 0u) | bits;
  item.status = status;
  document_.GetFormNotify()->OnLayoutItemPlaced(item, page, status);
  for (CXFA_LayoutItem* child = item.GetFirstChild(); child; child = child->GetNextSibling()) {
    if (child->AsContent()) Announce(*child->AsContent(), bits, is_visible, page);
  }
}
