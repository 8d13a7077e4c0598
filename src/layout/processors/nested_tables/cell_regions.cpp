/*
 * Decides whether the content of one table cell or frame lies in rows and columns of its own, and
 * cuts it into regions if so. SplitCellContent first has MarkCarriers gather the elements that
 * have such a place, together with those that hold them, and gives up when there are none or when
 * they are mere tags. It then works through a queue: a region is unwrapped, split along one axis
 * and queued again, or set down as finished. The set of carriers must be complete before the queue
 * starts, because the loop and the cutter both rely on it.
 */
#include "layout/processors/nested_tables/cell_regions.h"

#include <algorithm>
#include <deque>

#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// The attribute may be there with one of its axes unset, so the start index is checked too. An
// element with a row but no column gives false here and true in HasRow.
bool HasColumn(const Element& element) {
  const CellSpan* span = element.FindAttr(attr::kRowColSpan);
  return span && span->columns.begin != kNoIndex;
}
bool HasRow(const Element& element) {
  const CellSpan* span = element.FindAttr(attr::kRowColSpan);
  return span && span->rows.begin != kNoIndex;
}
bool HasMode(const Element& element, LRMode mode) { return HasCode(element, attr::kLRMode, mode); }

// ---- Which elements have a place

bool IsCoverOrEmptyColumnGroup(const Element& group) {
  if (HasMode(group, LRMode::kCover)) return true;
  // none_of is true for an empty list, hence the check for children: a column group without any
  // does not count as one whose children lack a place.
  return HasMode(group, LRMode::kColumn) && !Children(group).empty() &&
         std::ranges::none_of(Children(group), [](const Element* child) {
           const CellSpan* span = child->FindAttr(attr::kRowColSpan);
           return span && (span->rows.IsValid() || span->columns.IsValid());
         });
}

bool HasChart(const Element& element) {
  const auto is_chart = [](const Element* figure) {
    const Decoration kind = figure->GetAttr(attr::kDecoration);
    return kind == Decoration::kAxisChart || kind == Decoration::kFlowChart || kind == Decoration::kPieChart;
  };
  return (element.Is(StructureType::kFigure) && is_chart(&element)) ||
         std::ranges::any_of(CollectDescendants(element, StructureType::kFigure), is_chart);
}

// For a caller who wants tables kept simple.
bool IsPassedOver(const Element& element) {
  const auto is_background = [](const Element* child) {
    return HasCode(*child, attr::kPlacement, Placement::kBackground);
  };
  // Two cases: a ground made by a child behind the content instead of a colour, and columns of
  // which at least one has a chart. MarkCarriers then leaves out the whole branch.
  return (HasMode(element, LRMode::kBackground) && std::ranges::any_of(Children(element), is_background) &&
          !element.HasAttr(attr::kColor)) ||
         (HasMode(element, LRMode::kColumn) &&
          std::ranges::any_of(Children(element),
                              [](const Element* child) { return HasColumn(*child) && HasChart(*child); }));
}

// An element refused here can still be a carrier itself; just its inside is not looked at. A table
// standing in a column thus marks its holders, while the spans of its own cells add nothing.
bool IsEntered(const Element& element) {
  switch (element.GetType()) {
    case StructureType::kSection:
    case StructureType::kTable:
    case StructureType::kFrame:
    case StructureType::kFigure:
      return false;
    case StructureType::kGroup:
      return !HasMode(element, LRMode::kFigure) && !IsCoverOrEmptyColumnGroup(element);
    default:
      return true;
  }
}

// Returns whether the element or something below it is a carrier. The cell is that of a table, or what a
// frame holds.
bool MarkCarriers(const Element& element, bool is_cell, bool keeps_simple, Carriers& carriers) {
  if (keeps_simple && IsPassedOver(element)) return false;
  // The cell's own span is its place in the outer table and says nothing about its content, so it
  // does not count.
  bool is_carrier =
      !is_cell && (HasColumn(element) || (element.Is(StructureType::kGroup) &&
                                          HasMode(element, LRMode::kBackground) && HasRow(element)));
  const bool is_table_cell =
      is_cell && (element.Is(StructureType::kTableCell) || element.Is(StructureType::kTableHeaderCell));
  if (is_table_cell || IsEntered(element)) {
    for (const Element* child : Children(element)) {
      // Unlike ||, |= does not stop at the first hit. The later siblings must be visited as well,
      // or their carriers would be missing from the set.
      is_carrier |= MarkCarriers(*child, /*is_cell=*/false, keeps_simple, carriers);
    }
  }
  if (is_carrier) carriers.insert(&element);
  return is_carrier;
}

// Words in low frames or on grounds of their own, such as tags below a text, are no cells.
bool HoldsOnlyTags(const Element& element) {
  constexpr float kHighest = 2.5f;  // font sizes
  // With a mean font size of 10, a frame up to 25 high passes. Without a font size the limit is 0,
  // so no frame with a height counts as a tag.
  if (element.Is(StructureType::kFrame) || HasMode(element, LRMode::kBackground))
    return BoxOf(element).Height() <= kHighest * MeanFontSize(element).value_or(0);
  return !Children(element).empty() &&
         std::ranges::all_of(Children(element), [](const Element* child) { return HoldsOnlyTags(*child); });
}

bool AreOnlyTags(const Carriers& carriers) {
  // A carrier with another carrier among its children is excused, since that child is in the set
  // and is judged itself. The innermost carriers decide: one that is more than tags makes this
  // false.
  return std::ranges::all_of(carriers, [&](const Element* element) {
    return HoldsOnlyTags(*element) || std::ranges::any_of(Children(*element), [&](const Element* child) {
             return carriers.contains(child);
           });
  });
}

// ---- Cutting

CJXQDFLR_NestTableRegion RegionOfCell(const PlacedCell& cell) {
  // What a frame holds is treated as the cell, but the borders belong to the frame and are read
  // from there.
  const bool is_frame = cell.element->GetOwner() && cell.element->GetOwner()->Is(StructureType::kFrame);
  const Element& bordered = is_frame ? *cell.element->GetOwner() : *cell.element;
  CJXQDFLR_NestTableRegion region{
      cell.box, StructureList(Children(*cell.element).begin(), Children(*cell.element).end()), {}, {}};
  region.borders = {bordered.GetAttr(attr::kBorderColor), bordered.GetAttr(attr::kBorderThickness),
                    bordered.GetAttr(attr::kBorderStyle)};
  region.attributes = AttributesOfParent(region.elements);
  return region;
}

bool HasDiagonal(const Element& cell) { return cell.HasAttr(attr::kTR2BL) || cell.HasAttr(attr::kTL2BR); }

}  // namespace

AttributeMap AttributesOfParent(const StructureList& elements) {
  AttributeMap attributes;
  const Element* parent = elements.empty() ? nullptr : elements.front()->GetOwner();
  if (!parent ||
      !std::ranges::all_of(elements, [&](const Element* each) { return each->GetOwner() == parent; })) {
    return attributes;
  }
  // Borders are taken out because a region carries them separately. A span that is copied along
  // does no harm, as RebuildTable sets a new one.
  attributes.CopyAttrsFrom(*parent);
  attributes.RemoveAttr(attr::kBorderColor);
  attributes.RemoveAttr(attr::kBorderStyle);
  attributes.RemoveAttr(attr::kBorderThickness);
  attributes.RemoveAttr(attr::kBackgroundRef);
  attributes.RemoveAttr(attr::kBackgroundColor);
  return attributes;
}

std::optional<CutCell> SplitCellContent(const PlacedCell& cell, const TableAround& table) {
  Carriers carriers;
  const bool keeps_simple = cell.element->GetRecognizeContext().options.reduced_analysis;
  // The order matters: AreOnlyTags reads the set that MarkCarriers fills, and would be true for an
  // empty one.
  if (HasDiagonal(*cell.element) || cell.element->IsLeaf() ||
      !MarkCarriers(*cell.element, /*is_cell=*/true, keeps_simple, carriers) || AreOnlyTags(carriers)) {
    return std::nullopt;
  }
  CutCell cut{.cell = &cell, .regions = {}, .rules = {}, .backgrounds = {}, .positions = {}};
  // The edges of the cell go in too, so that the outermost pieces find a line on their outer side.
  cut.positions[Axis::X] = {cell.box.left, cell.box.right};
  cut.positions[Axis::Y] = {cell.box.bottom, cell.box.top};
  RegionCutter cutter(cut, carriers, table);

  std::deque<CJXQDFLR_NestTableRegion> queue;
  queue.push_back(RegionOfCell(cell));
  // Figures behind the content can reach across several bands and would hide the gaps between
  // them, so they are set aside until the regions are known.
  std::erase_if(queue.front().elements, [&](Element* element) {
    const bool is_behind =
        element->Is(StructureType::kFigure) && HasCode(*element, attr::kPlacement, Placement::kBackground);
    if (is_behind) cut.backgrounds.push_back(element);
    return is_behind;
  });
  const auto is_carrier = [&](const Element* element) { return carriers.contains(element); };

  for (; !queue.empty(); queue.pop_front()) {
    // push_back on a deque keeps references to its elements valid, so region can still be used
    // while its pieces are queued. pop_front removes it afterwards, also after a continue.
    CJXQDFLR_NestTableRegion& region = queue.front();
    const Element* first = region.elements.empty() ? nullptr : region.elements.front();
    // A lone holder of carriers is replaced by its children. A group around three columns becomes
    // a region of three elements, which is split along X on its next turn.
    if (region.elements.size() == 1 && !first->Is(StructureType::kSlide) && is_carrier(first) &&
        std::ranges::any_of(Children(*first), is_carrier)) {
      const Element& inner = *Children(*first).front();
      if (!inner.Is(StructureType::kTable) && !inner.Is(StructureType::kTableRow)) {
        const StructureSpan children = Children(*first);
        region.elements.assign(children.begin(), children.end());
        queue.push_back(std::move(region));
        continue;
      }
    } else if (region.elements.size() > 1) {
      std::optional<NestTableRegions> pieces;
      // The first element speaks for the region, and a row goes before a column. Rows without a
      // carrier among them are not cut, so a plain stack stays together.
      if (HasRow(*first)) {
        if (std::ranges::any_of(region.elements, is_carrier)) pieces = cutter.Split(region, Axis::Y);
      } else if (HasColumn(*first)) {
        pieces = cutter.Split(region, Axis::X);
      }
      if (pieces) {
        std::ranges::move(*pieces, std::back_inserter(queue));
        continue;
      }
    }
    // Pieces wait at the back of the queue, so regions are listed in the order they are finished,
    // which need not be their order on the page.
    cut.regions.push_back(std::move(region));
  }
  return cut.regions.size() > 1 ? std::optional(std::move(cut)) : std::nullopt;
}

}  // namespace layout
