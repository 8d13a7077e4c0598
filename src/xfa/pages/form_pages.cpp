/*
 * Builds the layout items for page sets, pages and content areas from the steps that `choice_`
 * selects, and hands finished content to them. PrepareLayout clears the last layout and picks the
 * template's page set, OpenFirstPage then makes the first positions, and PlaceContentItem fills
 * them one by one. TakeSteps turns chosen steps into entries of `positions_`, and `current_` says
 * which of them is being filled. Height queries and placing index `positions_` directly, so they
 * need an OpenFirstPage that has succeeded.
 */
#include "xfa/pages/form_pages.h"

#include <algorithm>

#include "xfa/fields/property_views.h"
#include "xfa/model/document.h"

using enum XfaElement;

namespace {

CXFA_Node* AppendMissing(CXFA_Node& parent, XfaElement element) {
  if (CXFA_Node* const child = parent.FindChildByElement(element)) return child;
  CXFA_Node* const child = parent.CreateNodeInPacket(element);
  return child && parent.AppendChild(*child) ? child : nullptr;
}

void SetLengths(CXFA_Node& node, std::initializer_list<std::pair<XfaAttribute, float>> inches) {
  for (const auto& [attribute, value] : inches)
    node.WriteMeasurementValue(attribute, {value, XfaUnit::kInch});
}

// A letter page with narrow margins, for templates without any page.
bool AddDefaultPage(CXFA_Node& page_set) {
  CXFA_Node* const page = AppendMissing(page_set, kPageArea);
  CXFA_Node* const content = page ? AppendMissing(*page, kContentArea) : nullptr;
  CXFA_Node* const medium = page ? AppendMissing(*page, kMedium) : nullptr;
  if (!content || !medium) return false;
  SetLengths(*content, {{XfaAttribute::kX, 0.25f},
                        {XfaAttribute::kY, 0.25f},
                        {XfaAttribute::kW, 8},
                        {XfaAttribute::kH, 10.5f}});
  SetLengths(*medium, {{XfaAttribute::kShort, 8.5f}, {XfaAttribute::kLong, 11}});
  return true;
}

void DetachChildren(CXFA_LayoutItem& item) {
  while (item.GetFirstChild()) item.DetachChild(*item.GetFirstChild());
}

// Looks at direct children only. A kBreak counts unless its kBefore is auto; a kBreakBefore counts
// in any case.
CXFA_Node* FindFirstBreak(const CXFA_Node& container) {
  for (CXFA_Node& child : container.Children()) {
    if (child.Is(kBreakBefore) ||
        (child.Is(kBreak) && child.GetEnumOrUnknown(XfaAttribute::kBefore) != XfaEnum::kAuto))
      return &child;
  }
  return nullptr;
}

}  // namespace

CXFA_PageManager::~CXFA_PageManager() = default;

CXFA_ContainerLayoutItem* CXFA_PageManager::GetPageAt(int index) const {
  return index >= 0 && index < GetPageCount() ? pages_[index].get() : nullptr;
}

// Pages stay in `pages_` without children, and setting `pages_used_` to 0 lets TakePage hand them
// out again from the front. The other lists hold bare pointers to the sets and areas destroyed
// here, so they have to be emptied along with them.
void CXFA_PageManager::ReleaseTree() {
  for (const auto& item : sets_and_areas_) DetachChildren(*item);
  for (const auto& page : pages_) DetachChildren(*page);
  sets_and_areas_.clear();
  root_items_.clear();
  page_set_items_.clear();
  positions_.clear();
  pages_used_ = current_ = 0;
  opening_break_ = nullptr;
  has_overflowed_ = false;
  made_count_ = 0;
}

bool CXFA_PageManager::PrepareLayout(CXFA_Node& root_subform) {
  ReleaseTree();
  for (auto& [place, nodes] : generated_) {
    // Used nodes join the end of `kept` in their old order, whether or not they still hang in the
    // form.
    for (CXFA_Node* const node : nodes.used) {
      if (node->GetParent()) xfa::DiscardGeneratedNode(node);
      nodes.kept.push_back(node);
    }
    nodes.used.clear();
  }
  // The page sets of the last layout keep what users have typed into them.
  while (CXFA_Node* const page_set = root_subform.FindChildByElement(kPageSet)) {
    document_.pending_page_sets.push_back(page_set);
    root_subform.UnlinkChild(*page_set, false);
  }

  CXFA_Node* const form_template = root_subform.GetTemplateNode();
  root_page_set_ = form_template ? form_template->GetProperty(kPageSet) : nullptr;
  if (!root_page_set_) return false;
  choice_ = xfa::PageChoice(*root_page_set_, root_page_set_->GetEnumOrUnknown(XfaAttribute::kRelation));

  // One page area with a content area is enough. The default page is added only if the page set
  // has no page area at all; page areas that all lack a content area make this fail.
  bool has_pages = false;
  for (const CXFA_Node& node : root_page_set_->Descendants()) {
    if (!node.Is(kPageArea)) continue;
    if (node.FindChildByElement(kContentArea)) return true;
    has_pages = true;
  }
  return !has_pages && AddDefaultPage(*root_page_set_);
}

bool CXFA_PageManager::OpenFirstPage(CXFA_Node& root_subform) {
  CXFA_Node* first_break = FindFirstBreak(root_subform);
  if (!first_break) {
    // Without a break of its own, the root takes that of its first child container that takes
    // space, provided that is a subform. Later children are not asked.
    for (CXFA_Node& child : root_subform.Children()) {
      if (!child.IsContainer() || child.Is(kVariables) || !xfa::TakesSpace(child)) continue;
      if (child.Is(kSubform)) first_break = FindFirstBreak(child);
      break;
    }
  }
  xfa::BreakResult unused;
  if (first_break && ApplyBreak(*first_break, true, unused)) opening_break_ = first_break;
  // A break may have made positions already; a plain advance here would then add one too many.
  if (positions_.empty() && !Advance()) return false;
  current_ = 0;
  // Pages without content may stand in front.
  while (current_ + 1 < positions_.size() && !positions_[current_].area) ++current_;
  return positions_[current_].area;
}

float CXFA_PageManager::GetContentAreaHeight() const {
  const CXFA_ContainerLayoutItem* const area = positions_[current_].area;
  const float height = area ? area->GetFormNode().GetPointsOrZero(XfaAttribute::kH) : 0;
  // A height below the tolerance counts as none given: the first position then offers 0, later
  // ones have no limit.
  if (height >= xfa::kTolerance) return height;
  return current_ == 0 ? 0 : xfa::kNoLimit;
}

// An item without children is still attached, but it neither ends an overflow nor marks the area
// as used.
void CXFA_PageManager::PlaceContentItem(CXFA_ContentLayoutItem* item, LayoutResult status) {
  if (item && positions_[current_].area) {
    positions_[current_].area->AppendChild(*item);
    if (item->GetFirstChild()) {
      has_overflowed_ = false;
      // A break may have chosen the next area already, or the next page.
      if (positions_[current_].page == positions_.back().page)
        choice_.MarkAreaUsed(positions_[current_].area->GetFormNode());
    }
  }
  if (status == LayoutResult::kDone) return;
  // When a break ended the part, its target is already the last position, so only a plainly full
  // area with nothing after it advances. Filling then goes on at the last position, past any pages
  // without content in between.
  if (status == LayoutResult::kAreaFull && current_ + 1 == positions_.size()) Advance();
  current_ = positions_.size() - 1;
}

bool CXFA_PageManager::NextContentAreaFits(float height) const {
  // Works on a copy, whose waiting steps are dropped, so that looking ahead changes neither
  // `choice_` nor `positions_`. The next area must be strictly higher: for a height of 700, one of
  // 700 does not do and one of 720 does.
  xfa::PageChoice ahead = choice_;
  ahead.TakeSteps();
  if (!ahead.Advance() || !ahead.GetContentArea()) return false;
  const float next_height = ahead.GetContentArea()->GetPointsOrZero(XfaAttribute::kH);
  return next_height < xfa::kTolerance || next_height > height;
}

// ---- Taking the steps that were chosen ----

bool CXFA_PageManager::Advance(CXFA_Node* page, CXFA_Node* content, bool new_page) {
  const bool found = choice_.Advance(page, content, new_page);
  TakeSteps();
  return found;
}

CXFA_ContainerLayoutItem& CXFA_PageManager::MakeContainer(CXFA_Node& node) {
  // The items are held by pointer, so references to them stay valid while the vector grows.
  return *sets_and_areas_.emplace_back(std::make_unique<CXFA_ContainerLayoutItem>(node));
}

// Returns the latest item for the page set unless a new one is asked for, which then takes its
// place in the map. Missing ancestors are made on the way up, while existing ones are shared.
CXFA_ContainerLayoutItem& CXFA_PageManager::GetPageSetItem(CXFA_Node& page_set, bool starts_new) {
  CXFA_ContainerLayoutItem*& item = page_set_items_[&page_set];
  if (item && !starts_new) return *item;
  CXFA_ContainerLayoutItem& made = MakeContainer(page_set);
  item = &made;
  if (&page_set == root_page_set_ || !page_set.GetParent()) {
    root_items_.push_back(&made);
  } else {
    GetPageSetItem(*page_set.GetParent(), false).AppendChild(made);
  }
  return made;
}

CXFA_ContainerLayoutItem& CXFA_PageManager::TakePage(CXFA_Node& page_area) {
  if (pages_used_ < pages_.size()) {
    CXFA_ContainerLayoutItem& page = *pages_[pages_used_++];
    page.SetFormNode(page_area);
    return page;
  }
  XfaNotifyHandler& host = *document_.GetFormNotify();
  CXFA_ContainerLayoutItem* made = host.CreatePageItem(page_area);
  if (!made) made = new CXFA_ContainerLayoutItem(page_area);
  // Taken before the page is added, so it is the page's own index. With two pages present it is 2,
  // and OnPageAdded then gets a count of 3.
  made->likely_index = GetPageCount();
  pages_.emplace_back(made);
  ++pages_used_;
  host.OnPageAdded(*made, GetPageCount());
  return *made;
}

void CXFA_PageManager::TakeSteps() {
  for (const xfa::PageStep& step : choice_.TakeSteps()) {
    // Read anew for each step, because a step that starts no page adds its area to the page of the
    // step before. A page P with areas A and B gives the positions {P, A} and {P, B}.
    CXFA_ContainerLayoutItem* page = positions_.empty() ? nullptr : positions_.back().page;
    if (step.starts_page || !page) {
      CXFA_ContainerLayoutItem& page_set = GetPageSetItem(*step.page_area->GetParent(), step.starts_page_set);
      page = &TakePage(*step.page_area);
      page_set.AppendChild(*page);
    }
    CXFA_ContainerLayoutItem* area = nullptr;
    if (step.content_area) {
      area = &MakeContainer(*step.content_area);
      page->AppendChild(*area);
    }
    positions_.push_back({page, area});
  }
}
