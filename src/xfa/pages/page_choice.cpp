/*
 * Walks the tree of page sets to decide where content goes next and writes each page or area down
 * as a step. Advance tries another area on the current page, then, in ordered sets, another page
 * of the same page area, then what follows in the set, then each enclosing set up to the root. A
 * successful search ends in Select, which moves the current position, while pages added for a
 * minimum go through AddPage alone and leave it where it is. Ordered sets go by occur counts,
 * paginated ones by position and side.
 */
#include "xfa/pages/page_choice.h"

#include <algorithm>

namespace xfa {
namespace {

using enum XfaElement;

// Empty without an occur element, so each caller sets its own default: no upper limit for max,
// nothing owed for min.
std::optional<int> OccurLimit(const CXFA_Node& node, XfaAttribute limit) {
  const CXFA_Node* const occur = node.FindChildByElement(kOccur);
  return occur ? occur->ReadIntegerValue(limit, false) : std::nullopt;
}

// A negative max is no limit. With max 2, counts 0 and 1 allow one more and 2 does not.
bool AllowsMore(const CXFA_Node& node, int count) {
  const int max = OccurLimit(node, XfaAttribute::kMax).value_or(-1);
  return max < 0 || count < max;
}

bool IsPaginated(XfaEnum relation) {
  return relation == XfaEnum::kSimplexPaginated || relation == XfaEnum::kDuplexPaginated;
}

CXFA_Node* FirstContentArea(const CXFA_Node& page_area) { return page_area.FindChildByElement(kContentArea); }

}  // namespace

PageChoice::PageChoice(CXFA_Node& root_page_set, XfaEnum relation)
    : root_(&root_page_set), relation_(relation) {}

bool PageChoice::IsOrdered() const { return !IsPaginated(relation_); }

int PageChoice::CountOf(const CXFA_Node& page_set) const {
  const auto found = set_counts_.find(&page_set);
  return found == set_counts_.end() ? 0 : found->second;
}

void PageChoice::AddPage(CXFA_Node& page_area, CXFA_Node* content_area, bool starts_page_set) {
  steps_.push_back(
      {.page_area = &page_area, .content_area = content_area, .starts_page_set = starts_page_set});
  ++page_count_;
  used_areas_.clear();
}

bool PageChoice::Select(CXFA_Node& page_area, const Target& target, bool starts_page_set) {
  const bool is_inside = target.content && target.content->GetParent() == &page_area;
  content_area_ = is_inside ? target.content : FirstContentArea(page_area);
  AddPage(page_area, content_area_, starts_page_set);
  // Needs the old page_area_, so it comes before the assignment below. Pages A, A, B give 1, 2, 1,
  // and a set that starts over also goes back to 1.
  area_count_ = &page_area == page_area_ && !starts_page_set ? area_count_ + 1 : 1;
  page_area_ = &page_area;
  return true;
}

bool PageChoice::Advance(CXFA_Node* target_page, CXFA_Node* target_content, bool new_page) {
  if (!root_ || IsFull()) return false;
  Target target{target_page, target_content};
  if (!page_area_) return Search(*root_, nullptr, target);

  const bool stays = !target_page || target_page == page_area_;
  if (stays && !new_page) {
    CXFA_Node* next = content_area_ ? content_area_->FindNextSiblingByElement(kContentArea) : nullptr;
    if (target_content) {
      // The target may also stand before the current area, as long as nothing has been put into
      // it. Otherwise next stays null and the search goes on to a new page.
      const bool is_free = target_content->GetParent() == page_area_ && target_content != content_area_ &&
                           std::ranges::find(used_areas_, target_content) == used_areas_.end();
      next = is_free ? target_content : nullptr;
    }
    if (next) {
      content_area_ = next;
      steps_.push_back({.page_area = page_area_, .content_area = next, .starts_page = false});
      return true;
    }
  }
  // The pages that a search has filled up on its way count only if it finds something.
  const size_t step_count = steps_.size();
  // The current position needs no copy: from here on only Select changes it, and that ends the
  // search with success.
  const int page_count = page_count_;
  const auto set_counts = set_counts_;
  if (IsOrdered()) {
    if (stays && AllowsMore(*page_area_, area_count_)) return Select(*page_area_, target, false);
    // Before the search leaves this page area, the pages still owed are added: with min 3 and one
    // page so far, two more.
    FillPageArea(*page_area_, false, area_count_);
  }
  CXFA_Node* node = page_area_;
  if (Search(*node->GetParent(), node, target)) return true;
  // Each round climbs one level: it tries that set once more from its start, then adds the repeats
  // an ordered set still owes, then looks at what stands behind it. So a set with max 2 comes a
  // second time before its next sibling has a turn.
  while (node != root_ && node->GetParent()) {
    node = node->GetParent();
    if (Search(*node, nullptr, target)) return true;
    if (IsOrdered()) FillPageSet(*node, CountOf(*node));
    if (node != root_ && Search(*node->GetParent(), node, target)) return true;
  }
  steps_.resize(step_count);
  page_count_ = page_count;
  set_counts_ = set_counts;
  // Content must go somewhere, also when the template has no page for it.
  return !target_page && Select(*page_area_, target, false);
}

bool PageChoice::Search(CXFA_Node& page_set, const CXFA_Node* after, Target& target) {
  if (IsOrdered()) return SearchOrdered(page_set, after, target);
  return SearchPaginated(page_set, after, target, page_area_ ? XfaEnum::kRest : XfaEnum::kFirst);
}

bool PageChoice::SearchOrdered(CXFA_Node& page_set, const CXFA_Node* after, Target& target) {
  // Without `after` the set begins a new round, which its own max must allow. Behind a child the
  // round is already under way and was counted when it began.
  if (!after) {
    if (!AllowsMore(page_set, CountOf(page_set))) return false;
    // The sets within it begin anew.
    std::erase_if(set_counts_, [&](const auto& entry) {
      return entry.first != &page_set && entry.first->IsAtOrBelow(page_set);
    });
  }
  for (CXFA_Node* child = after ? after->GetNextSibling() : page_set.GetFirstChild(); child;
       child = child->GetNextSibling()) {
    bool found = false;
    if (child->Is(kPageArea)) {
      if (target.page && child != target.page) {
        FillPageArea(*child, false, 0);
      } else if (FirstContentArea(*child)) {
        found = Select(*child, target, !after);
      } else if (target.page) {
        // A target page without a content area can hold nothing. It is added, at least once if the
        // page limit allows, and the search goes on for a page that takes the content.
        FillPageArea(*child, true, 0);
        target.page = nullptr;
      }
    } else if (child->Is(kPageSet)) {
      found = SearchOrdered(*child, nullptr, target);
      if (!found) FillPageSet(*child, 0);
    }
    if (!found) continue;
    if (!after) ++set_counts_[&page_set];
    return true;
  }
  return false;
}

bool PageChoice::SearchPaginated(CXFA_Node& page_set, const CXFA_Node* after, Target& target,
                                 XfaEnum position) {
  // An "any" page that is not the set's first serves as "rest" at once, while the first is just a
  // fallback. So of two such pages, the second gets the rest.
  const CXFA_Node* const first = page_set.FindChildByElement(kPageArea);
  CXFA_Node* fallback = nullptr;
  for (CXFA_Node* child = after ? after->GetNextSibling() : page_set.GetFirstChild(); child;
       child = child->GetNextSibling()) {
    if (child->Is(kPageSet) && SearchPaginated(*child, nullptr, target, position)) return true;
    if (!child->Is(kPageArea) || (target.page && child != target.page)) continue;
    if (relation_ == XfaEnum::kDuplexPaginated) {
      const XfaEnum side = child->GetEnumOrUnknown(XfaAttribute::kOddOrEven);
      const XfaEnum next_side = page_count_ % 2 == 0 ? XfaEnum::kOdd : XfaEnum::kEven;
      if (side != XfaEnum::kAny && side != next_side) continue;
    }
    const XfaEnum own_position = child->GetEnumOrUnknown(XfaAttribute::kPagePosition);
    if (!FirstContentArea(*child)) {
      const bool is_cover = position == XfaEnum::kFirst && own_position == position;
      if (!target.page && !is_cover) continue;
      AddPage(*child, nullptr, false);
      target.page = nullptr;
      // The page behind a cover may stand before it in the set, so the search begins again from
      // the first child.
      if (is_cover) return SearchPaginated(page_set, nullptr, target, XfaEnum::kRest);
      continue;
    }
    const bool is_for_rest = position == XfaEnum::kRest && own_position == XfaEnum::kAny && child != first;
    if (own_position == position || is_for_rest) return Select(*child, target, false);
    if (own_position == XfaEnum::kAny && !fallback) fallback = child;
  }
  return fallback && Select(*fallback, target, false);
}

void PageChoice::FillPageArea(CXFA_Node& page_area, bool is_target, int from) {
  int min = OccurLimit(page_area, XfaAttribute::kMin).value_or(0);
  CXFA_Node* const content_area = FirstContentArea(page_area);
  if (is_target && !content_area) min = std::max(min, 1);
  for (int i = from; i < min && !IsFull(); ++i) AddPage(page_area, content_area, false);
}

void PageChoice::FillPageSet(CXFA_Node& page_set, int from) {
  const int min = OccurLimit(page_set, XfaAttribute::kMin).value_or(0);
  for (int i = from; i < min; ++i) {
    // A round that adds nothing ends the loop, also when the page limit is reached, so that a huge
    // min does not keep it busy.
    const int before = page_count_;
    for (CXFA_Node& child : page_set.Children()) {
      if (child.Is(kPageArea)) FillPageArea(child, false, 0);
      if (child.Is(kPageSet)) FillPageSet(child, 0);
    }
    if (page_count_ == before) break;  // it holds no pages that must be
  }
  int& count = set_counts_[&page_set];
  count = std::max(count, min);
}

void PageChoice::FillUpMinima() {
  if (!page_area_ || !IsOrdered()) return;
  FillPageArea(*page_area_, false, area_count_);
  // Goes up from the current page: at each level first the siblings behind it, then the repeats
  // that the set around them still owes.
  for (CXFA_Node* node = page_area_; node && node != root_; node = node->GetParent()) {
    for (CXFA_Node* next = node->GetNextSibling(); next; next = next->GetNextSibling()) {
      if (next->Is(kPageArea)) FillPageArea(*next, false, 0);
      if (next->Is(kPageSet)) FillPageSet(*next, 0);
    }
    if (CXFA_Node* const parent = node->GetParent()) FillPageSet(*parent, CountOf(*parent));
  }
}

ClosingPage PageChoice::FindClosingPage(CXFA_Node& page_set, bool is_only_page) const {
  const XfaEnum own_relation = page_set.GetEnumOrUnknown(XfaAttribute::kRelation);
  const XfaEnum relation = IsPaginated(own_relation) ? own_relation : relation_;
  if (!IsPaginated(relation)) return {};
  const XfaEnum last_side = page_count_ % 2 == 1 ? XfaEnum::kOdd : XfaEnum::kEven;
  ClosingPage behind;
  for (const XfaEnum position : {XfaEnum::kOnly, XfaEnum::kLast}) {
    const bool is_last = position == XfaEnum::kLast;
    if (!is_last && !is_only_page) continue;
    for (CXFA_Node& child : page_set.Children()) {
      if (!child.Is(kPageArea) || child.GetEnumOrUnknown(XfaAttribute::kPagePosition) != position) continue;
      const XfaEnum side = relation == XfaEnum::kDuplexPaginated
                               ? child.GetEnumOrUnknown(XfaAttribute::kOddOrEven)
                               : XfaEnum::kAny;
      if (side == XfaEnum::kAny || side == last_side)
        return {.page_area = &child, .may_replace = true, .may_follow = is_last && side != last_side};
      // After 3 pages the last one is odd. A closing page for even sides cannot take its place,
      // but can come behind it as page 4.
      if (is_last && !behind.page_area) behind = {.page_area = &child, .may_follow = true};
    }
  }
  return behind;
}

}  // namespace xfa
