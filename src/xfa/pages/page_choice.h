#pragma once

// Which page and which area of it comes next, by the template's page sets. Choosing makes nothing: it writes
// down steps, which the page manager then takes. So a copy can be asked what would come.

#include <unordered_map>
#include <vector>

#include "xfa/model/node.h"

namespace xfa {

struct PageStep {
  CXFA_Node* page_area = nullptr;
  CXFA_Node* content_area = nullptr;  // may be null: a page without content
  bool starts_page = true;            // else the area is one more on the same page
  bool starts_page_set = false;
};

// Ends a paginated set: in the place of the last page, or behind it.
struct ClosingPage {
  CXFA_Node* page_area = nullptr;
  bool may_replace = false, may_follow = false;
};

class PageChoice {
 public:
  PageChoice() = default;
  PageChoice(CXFA_Node& root_page_set, XfaEnum relation);

  // Null targets leave the choice to the page sets. Returns false when they allow no further page.
  bool Advance(CXFA_Node* target_page = nullptr, CXFA_Node* target_content = nullptr, bool new_page = false);

  // Pages that must exist although nothing is left to put on them.
  void FillUpMinima();

  // The result has no page when the set has none of its own for its end.
  ClosingPage FindClosingPage(CXFA_Node& page_set, bool is_only_page) const;

  std::vector<PageStep> TakeSteps() { return std::exchange(steps_, {}); }

  bool IsFull() const { return page_count_ >= kMaxPages; }
  CXFA_Node* GetPageArea() const { return page_area_; }
  CXFA_Node* GetContentArea() const { return content_area_; }
  // Content has been put into that area of the current page.
  void MarkAreaUsed(const CXFA_Node& content_area) { used_areas_.push_back(&content_area); }

 private:
  // Far more pages than anybody would print; a template can ask for thousands of millions.
  static constexpr int kMaxPages = 20'000;

  struct Target {
    CXFA_Node* page = nullptr;
    CXFA_Node* content = nullptr;
  };

  bool IsOrdered() const;
  void AddPage(CXFA_Node& page_area, CXFA_Node* content_area, bool starts_page_set);
  bool Select(CXFA_Node& page_area, const Target& target, bool starts_page_set);
  // Searches behind the child `after` of the page set, or all of it.
  bool Search(CXFA_Node& page_set, const CXFA_Node* after, Target& target);
  bool SearchOrdered(CXFA_Node& page_set, const CXFA_Node* after, Target& target);
  bool SearchPaginated(CXFA_Node& page_set, const CXFA_Node* after, Target& target, XfaEnum position);
  void FillPageArea(CXFA_Node& page_area, bool is_target, int from);
  void FillPageSet(CXFA_Node& page_set, int from);
  int CountOf(const CXFA_Node& page_set) const;

  CXFA_Node* root_ = nullptr;
  XfaEnum relation_ = XfaEnum::kOrderedOccurrence;
  CXFA_Node* page_area_ = nullptr;
  CXFA_Node* content_area_ = nullptr;
  int area_count_ = 0;  // pages of the current page area, one after another
  int page_count_ = 0;
  std::unordered_map<const CXFA_Node*, int> set_counts_;
  std::vector<const CXFA_Node*> used_areas_;  // of the current page
  std::vector<PageStep> steps_;
};

}  // namespace xfa
