#pragma once

#include <deque>
#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

#include "xfa/layout/node_layouter.h"
#include "xfa/pages/page_choice.h"
#include "xfa/pages/page_manager.h"

// The pages of a form and what stands on them. Pages last: the next layout takes them again, in their order.
class CXFA_PageManager final : public IXFA_PageManager {
 public:
  CXFA_PageManager(XfaDocument& document, LayoutItemStore& items) : document_(document), items_(items) {}
  ~CXFA_PageManager() override;

  // Both return false when the template has no page for any content.
  bool PrepareLayout(CXFA_Node& root_subform);
  bool OpenFirstPage(CXFA_Node& root_subform);

  float GetContentAreaHeight() const override;
  void PlaceContentItem(CXFA_ContentLayoutItem* item, LayoutResult status);

  void FinishLastPages();
  bool IsFull() const { return choice_.IsFull(); }  // there will be no further page
  // Whether the template has asked for more pages, leaders and trailers than it got. To be asked before
  // CommitLayoutResult.
  bool HasRefused() const { return choice_.IsFull() || made_count_ > kMostMade; }
  void CommitLayoutResult();

  int GetPageCount() const { return static_cast<int>(pages_.size()); }
  CXFA_ContainerLayoutItem* GetPageAt(int index) const;

  bool NextContentAreaFits(float height) const override;
  CXFA_Node* FindOverflowTarget(CXFA_Node& form_node) override;
  xfa::BreakResult ExecuteOverflow(CXFA_Node* overflow, bool merge_data, bool start_page) override;
  xfa::BreakResult ExecuteBreak(CXFA_Node& break_node, bool before) override;
  CXFA_Node* ExecuteBookend(CXFA_Node& bookend, bool leader) override;

 private:
  // A content area that is used; null areas are those of pages without content.
  struct Position {
    CXFA_ContainerLayoutItem* page;
    CXFA_ContainerLayoutItem* area;
  };
  struct BreakTarget;
  // Leaders and trailers of one layout. Each may have two of its own, and these again.
  static constexpr int kMostMade = 100'000;

  void ReleaseTree();
  CXFA_ContainerLayoutItem& MakeContainer(CXFA_Node& node);
  CXFA_ContainerLayoutItem& GetPageSetItem(CXFA_Node& page_set, bool starts_new);
  CXFA_ContainerLayoutItem& TakePage(CXFA_Node& page_area);
  bool Advance(CXFA_Node* page = nullptr, CXFA_Node* content = nullptr, bool new_page = false);
  void TakeSteps();

  bool ApplyBreak(CXFA_Node& break_node, bool before, xfa::BreakResult& templates);
  bool JumpToBreakTarget(XfaEnum target_type, CXFA_Node* target, bool start_new);
  CXFA_Node* ResolveTargetList(CXFA_Node* reference, CJXQ_WideView list, bool allow_names = true);
  CXFA_Node* ResolveTarget(CXFA_Node* reference, CJXQ_WideView target, bool allow_names);
  CXFA_Node* TakeStoredLeader(const CXFA_Node& form_template, const CXFA_Node& parent);
  CXFA_Node* Instantiate(CXFA_Node* form_template, CXFA_Node* parent);

  static void RemoveUnused(CXFA_Node& top);
  void FinishPaginated(CXFA_ContainerLayoutItem& page_set);
  void MergePageSetsIntoForm();
  void AnnounceGenerated();
  void SwitchToFormNodes(CXFA_ContainerLayoutItem& parent);
  void Announce(CXFA_ContentLayoutItem& item, unsigned parent_bits, bool is_parent_visible, int page);

  XfaDocument& document_;
  LayoutItemStore& items_;
  CXFA_Node* root_page_set_ = nullptr;  // of the template
  xfa::PageChoice choice_;
  std::vector<Position> positions_;
  // The position that is being filled. After a break, `choice_` and the last position are those where the
  // content goes on.
  size_t current_ = 0;

  std::vector<std::unique_ptr<CXFA_ContainerLayoutItem>> pages_;
  size_t pages_used_ = 0;
  std::vector<std::unique_ptr<CXFA_ContainerLayoutItem>> sets_and_areas_;
  std::vector<CXFA_ContainerLayoutItem*> root_items_;
  std::unordered_map<const CXFA_Node*, CXFA_ContainerLayoutItem*> page_set_items_;  // the latest of each
  std::unordered_map<const CXFA_LayoutItem*, const CXFA_Node*> first_contents_;     // of pages

  // Leaders and trailers. The next layout takes them again, in their order, with what users and scripts have
  // written into them.
  struct Generated {
    std::vector<CXFA_Node*> used;
    std::deque<CXFA_Node*> kept;
  };
  std::map<std::pair<const CXFA_Node*, const CXFA_Node*>, Generated> generated_;  // by template and parent
  std::vector<CXFA_Node*> new_generated_;  // which the application does not know yet

  int made_count_ = 0;                        // of leaders and trailers, in this layout
  const CXFA_Node* opening_break_ = nullptr;  // which has opened the first page
  bool has_overflowed_ = false;               // since content was placed last
};
