/*
 * Places a region in the page's tree by climbing from it through its owners and reading the
 * attributes of the sections on the way. A span range with length along X marks one of several
 * sections side by side, along Y one of several rows. Several answers start from the region's
 * anchor, the section that was divided, so that a column is judged by the place of its whole row.
 */
#include "layout/columnsplit/context/region_place.h"

#include "layout/columnsplit/context/column_context.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout::ColumnSplit {
namespace {

bool IsTableBlock(const CJXQDFLR_StructureElement& section) {
  const int* type = section.FindAttr(attr::kColumnBlockType);
  return type && *type == kTableBlock;
}

// Whether several such sections stand side by side.
bool IsColumnOfSeveral(const CJXQDFLR_StructureElement& section) {
  return GetRowColSpanRange(section, Axis::X).HasLength();
}

// Kept with the section's own context: all regions in it ask, and cuts do not change what lies around them.
struct SectionBox {
  explicit SectionBox(const ColumnContext& context) : box(context.region.GetBBox()) {}

  CJXQDFLR_Rect box;
};

}  // namespace

CJXQDFLR_StructureElement* GetContextPageObject(const ColumnContext& context) {
  return ClimbToSectionLevel(context.region);
}

CJXQDFLR_Rect GetContextPageRect(const ColumnContext& context) {
  const CJXQDFLR_StructureElement* section = GetContextPageObject(context);
  // If the section has a context of its own, the box is kept there and shared by all regions in
  // it. Otherwise it is measured at each call, and without a section it is an empty rectangle.
  if (const ColumnContext* known = LookupColumnContext(section)) return known->Keep<SectionBox>().box;
  return section ? section->GetBBox() : CJXQDFLR_Rect{};
}

bool IsInColumnSection(const ColumnContext& context) {
  const CJXQDFLR_StructureElement* owner = context.region.GetOwner();
  return owner && HasCode(*owner, attr::kLRMode, LRMode::kColumn) && IsColumnOfSeveral(context.region);
}

CJXQDFLR_StructureElement& GetRegionAnchor(const ColumnContext& context) {
  if (!IsInColumnSection(context)) return context.region;
  // Climbs past columns nested in columns to the first section that is not one of several. Without
  // one the region stands in, so the reference is valid in either case.
  CJXQDFLR_StructureElement* anchor = FindAncestorIf(context.region, HasNoColumnSpan);
  return anchor ? *anchor : context.region;
}

CJXQDFLR_StructureElement& GetSpannedRegionAnchor(const ColumnContext& context) {
  if (!IsSpannedColumnSection(context.region)) return context.region;
  CJXQDFLR_StructureElement* anchor = FindAncestorIf(context.region, HasNoRowSpan);
  return anchor ? *anchor : context.region;
}

CJXQDFLR_StructureElement* FindSpanAncestor(const ColumnContext& context) {
  for (CJXQDFLR_StructureElement* section = &GetRegionAnchor(context); section;
       section = section->GetOwner()) {
    // Tested before the wrapper check, so a frame or table that is itself a row is found and not
    // climbed past.
    if (GetRowColSpanRange(*section, Axis::Y).HasLength()) return section;
    // A frame, a table, a section divided by a background and a part of such a section all add a
    // level without being a row, so the climb goes on through them. At the top the owner is null,
    // which HoldsBackground accepts.
    const bool is_wrapper = section->Is(StructureType::kFrame) || section->Is(StructureType::kTable) ||
                            HoldsBackground(section) || HoldsBackground(section->GetOwner());
    if (!is_wrapper) return nullptr;
  }
  return nullptr;
}

bool HoldsBackground(const CJXQDFLR_StructureElement* section) {
  return section && HasCode(*section, attr::kLRMode, LRMode::kBackground);
}

// A stored reference goes first; if it is missing or leads nowhere, the sibling is tried. For a
// text and a placed picture under one background section, the text yields the picture, while the
// picture yields null unless it has a reference.
CJXQDFLR_StructureElement* GetBackgroundCompanion(const CJXQDFLR_StructureElement& section) {
  if (const ElementRef* background = section.FindAttr(attr::kBackgroundRef)) {
    if (CJXQDFLR_StructureElement* found = background->Get()) return found;
  }
  const CJXQDFLR_StructureElement* owner = section.GetOwner();
  if (!HoldsBackground(owner) || Children(*owner).size() != 2) return nullptr;
  CJXQDFLR_StructureElement* other = Children(*owner)[Children(*owner)[0] == &section ? 1 : 0];
  return other->HasAttr(attr::kPlacement) ? other : nullptr;
}

bool IsInFlowChart(const ColumnContext& context) {
  return FindAncestorIf(context.region, IsFlwtDecorationElement);
}

bool IsContextInTableBlock(const ColumnContext& context) {
  return context.answers.Ask(ColumnContext::Question::kInTableBlock,
                             [&] { return GetTableBlock(context) != nullptr; });
}

CJXQDFLR_StructureElement* GetTableBlock(const ColumnContext& context) {
  return IsTableBlock(context.region) ? &context.region : FindAncestorIf(context.region, IsTableBlock);
}

// Climbs from the section itself. A column counts when at least one of its children is not a
// column in turn; one that is merely divided into further columns does not, nor does a leaf. A
// paragraph stacked with others in one of two columns is therefore in a cell, by way of that
// column.
bool IsInTableCell(const CJXQDFLR_StructureElement& start) {
  for (const CJXQDFLR_StructureElement* section = &start; section; section = section->GetOwner()) {
    if (!IsColumnOfSeveral(*section) || section->IsLeaf()) continue;
    const bool holds_other =
        std::ranges::any_of(Children(*section), [](const auto* child) { return !IsColumnOfSeveral(*child); });
    if (holds_other) return true;
  }
  return false;
}

}  // namespace layout::ColumnSplit
