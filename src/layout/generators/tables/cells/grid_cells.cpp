/*
 * Turns a region whose grid is already found into the layers of a table recipe. TableBuilder sorts
 * the elements into rulings, drawings across cells, cell content and the remainder, moving them
 * between its own lists and region_.elements. Each step works on what the earlier ones left
 * behind, so their order matters. The layers wait in member lists and reach the recipe's layer
 * list only in Install, after the checks have passed.
 */
#include "layout/generators/tables/cells/grid_cells.h"

#include <cassert>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/generators/tables/cells/cell_borders.h"
#include "layout/generators/tables/cells/cell_content.h"
#include "layout/generators/tables/cells/outside_groups.h"
#include "layout/generators/tables/cells/ruling_elements.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// Which band between two lines holds a pixel? -1 outside.
int BandAt(const std::vector<int>& lines, int position) {
  // A position on a line belongs to the band that begins there. With lines at 0, 40 and 80,
  // position 39 gives 0, position 40 gives 1, and a position before the first line gives -1.
  return static_cast<int>(std::ranges::upper_bound(lines, position) - lines.begin()) - 1;
}

// Whether a ruling lies inside a cell, clear of its borders or with one end at them.
bool LiesInside(const PixelRect& ruling, const PixelRect& cell) {
  constexpr int kMargin = 2;  // pixels
  // A cell no larger than the margin has no room for anything clear of its borders.
  if (cell.width <= kMargin || cell.height <= kMargin) return false;
  const auto is_clear = [&](Axis axis) {
    const CJXQDFLR_IntRange inner = Along(ruling, axis), outer = Along(cell, axis);
    // In a cell from 10 to 50, the ruling must keep within 12 to 48. This has to hold on both
    // axes.
    return outer.begin + kMargin <= inner.begin && inner.end <= outer.end - kMargin;
  };
  // For a ruling that starts at one border and stops short of the opposite one. In a cell from 10
  // to 50, a ruling from 13 to 51 passes and so does one from 10 to 47. One from 10 to 50 does
  // not: it reaches both borders and so divides the cell.
  const auto crosses = [&](Axis axis) {
    const CJXQDFLR_IntRange length = Along(ruling, axis), span = Along(cell, axis);
    const CJXQDFLR_IntRange width = Across(ruling, axis), room = Across(cell, axis);
    return room.begin + 1 < width.begin && width.end < room.end - 1 &&
           ((length.begin > span.begin + kMargin && length.end - 1 <= span.end) ||
            (length.begin >= span.begin && length.end < span.end - kMargin));
  };
  return (is_clear(Axis::X) && is_clear(Axis::Y)) || (ruling.width > ruling.height && crosses(Axis::X)) ||
         (ruling.height > ruling.width && crosses(Axis::Y));
}

class TableBuilder {
 public:
  explicit TableBuilder(TableRegion& region) : region_(region) {}

  // Cells must exist before rulings can be tested against them, and the rulings inside cells must
  // be gone before the second strips are looked for, or an underline would attract its neighbours.
  // AddRulings has to precede AddOutsideGroups, which compares groups with the indices of cells
  // and rulings together.
  bool Build(CellLocator locate_cells) {
    assert(region_.segments.rows() == std::ssize(region_.rulings.rows()) &&
           region_.segments.columns() == std::ssize(region_.rulings.columns()));
    rulings_ = CollectRulingElements(region_);
    if (rulings_.empty() && !MayLackRulings()) return false;
    if (IsPaintedArea(region_, rulings_) || !BuildTableCells(region_.segments, region_.cells)) return false;
    ReturnRulingsInsideCells();
    if (!AreCellsEnclosed()) return false;
    TakeRestOfRulings();

    places_ = locate_cells(region_);
    fills_ = ComputeCellFillColors(region_, places_);
    // Must come before AddCells, so that a drawing across several cells is out of region_.elements
    // when cell content is collected.
    if (!MayLackRulings()) KeepDrawingsAcrossCells();
    AddCells();
    return AddRulings() && AddOutsideGroups() && Install();
  }

 private:
  bool MayLackRulings() const { return IsShadedKind(region_.kind) || region_.kind == TableKind::kBorderless; }

  // Such as an underline, or the bar of a fraction.
  void ReturnRulingsInsideCells() {
    const CellFinder finder(region_.cells);
    const ElementList inside = TakeElementsIf(rulings_, [&](const CJXQDFLR_ContentElement& ruling) {
      // Without a mark from OnlyOf there is no single place to test, so the ruling stays a ruling.
      const ElementMark* mark = region_.marks.OnlyOf(ruling);
      if (!mark) return false;
      const PixelRect& box = mark->place.box;
      // The middle of the ruling decides its cell: a box at y 10 with height 4 is looked up at 12.
      const int cell = finder.FindCellAt(BandAt(region_.rulings.rows(), box.y + box.height / 2),
                                         BandAt(region_.rulings.columns(), box.x + box.width / 2));
      // The test for a negative index comes first, since region_.cells is indexed right after it.
      return cell >= 0 && LiesInside(box, GetCellPixelRect(region_.rulings, region_.cells[cell]));
    });
    region_.elements.insert(region_.elements.end(), inside.begin(), inside.end());
  }

  // Some programs draw a rule in two strips, one along the other.
  void TakeRestOfRulings() {
    constexpr float kSameEnd = 0.5f, kTouching = 0.2f;  // points
    const std::vector<CJXQDFLR_Rect> rects = BoxesOf(rulings_);
    const BoxGrid rulings(rects);
    // Only thin, elongated filled paths qualify: the short side is at most a plain rule, the long
    // side at least twice that.
    const ElementList rest = TakeElementsIf(region_.elements, [&](const CJXQDFLR_ContentElement& element) {
      const CJXQDFLR_PathElement* path = AsPathElement(&element);
      const CJXQDFLR_Rect box = BoxOf(element);
      if (!path || !path->IsFilledPath() || box.ShortSide() > thickest::kPlainRule ||
          box.LongSide() < 2 * thickest::kPlainRule)
        return false;
      const Axis axis = box.Width() > box.Height() ? Axis::X : Axis::Y;
      const auto length = Along(box, axis), width = Along(box, Other(axis));
      // The index is built once from the rulings known at the start, so a strip that only adjoins
      // another newly taken strip is not taken.
      return std::ranges::any_of(rulings.Meeting(box.Inflated(1, 1)), [&](int index) {
        const auto ruling = Along(rulings[index], axis), beside = Along(rulings[index], Other(axis));
        // Both ends must agree and the long sides must touch. Beside a ruling from x 50 to 300 and
        // y 100 to 100.5, a strip from x 50.3 to 299.8 that starts at y 100.6 is taken: its ends
        // are off by 0.3 and 0.2, and the gap is 0.1.
        return std::fabs(ruling.lo - length.lo) < kSameEnd && std::fabs(ruling.hi - length.hi) < kSameEnd &&
               (std::fabs(beside.lo - width.hi) < kTouching || std::fabs(beside.hi - width.lo) < kTouching);
      });
    });
    rulings_.insert(rulings_.end(), rest.begin(), rest.end());
  }

  // Looks at some ten cells.
  bool AreCellsEnclosed() const {
    const bool lenient_at_edge = region_.kind == TableKind::kHalfRuled;
    // With 35 cells the step is 3, so cells 0, 3, 6 up to 33 are checked. Below 20 cells the step
    // is 1 and each one is checked. A single cell that fails refuses the table.
    const size_t step = std::max<size_t>(1, region_.cells.size() / 10);
    for (size_t i = 0; i < region_.cells.size(); i += step) {
      const PixelRect cell = GetCellPixelRect(region_.rulings, region_.cells[i]);
      if (!CheckCellEdgesRuled(region_.picture(), cell, lenient_at_edge)) return false;
    }
    return true;
  }

  // ---- Filled paths

  // When some lie outside all cells, those that form a dense drawing larger than a cell belong to none.
  void KeepDrawingsAcrossCells() {
    constexpr float kOverlap = 0.95f, kDense = 0.8f;
    std::vector<CJXQDFLR_Rect> rects;
    for (const CellPlace& place : places_) rects.push_back(place.rect);
    const BoxGrid cells(rects);
    const auto is_fill = [](const CJXQDFLR_ContentElement& element) {
      const CJXQDFLR_PathElement* path = AsPathElement(&element);
      return path && path->IsFilledPath() && IsPlainPathElement(element);
    };
    // A fill counts as outside when no cell holds at least nearly all of it, so one that slightly
    // overlaps a border still belongs to its cell.
    const auto lies_outside = [&](const CJXQDFLR_ContentElement* element) {
      const CJXQDFLR_Rect box = BoxOf(*element);
      return is_fill(*element) && std::ranges::none_of(cells.Meeting(box), [&](int cell) {
               return cells[cell].NearlyContains(box, kOverlap);
             });
    };
    // When each fill has its cell, nothing is moved and the order of region_.elements stays as it
    // is.
    if (std::ranges::none_of(region_.elements, lies_outside)) return;

    // Fills inside cells are taken too, since a drawing across cells may have parts that fit in
    // one. Whatever proves to be no such drawing goes back, at the end of the list.
    const ElementList fills = TakeElementsIf(region_.elements, is_fill);
    const auto return_to_region = [&](const ElementList& elements) {
      region_.elements.insert(region_.elements.end(), elements.begin(), elements.end());
    };
    ElementGroups groups = GroupElementsByExactIndexRuns(fills);
    // Nested groups cannot be told apart as separate drawings, so all fills go back.
    if (OneContainsAnother(groups)) {
      return_to_region(fills);
      return;
    }
    SplitGroupsAtGaps(groups, region_.pixel_size() / 2);
    for (const ElementList& group : groups) {
      // A group that covers 0.75 of its area goes back even if it crosses cells. One that covers
      // 0.85 and lies in no cell is kept in drawings_ for AddOutsideGroups.
      if (GroupLiesInCellRect(cells, group, region_.section_pixel_size()) ||
          ElementAreaCoverage(group) < kDense) {
        return_to_region(group);
      } else {
        drawings_.insert(drawings_.end(), group.begin(), group.end());
      }
    }
  }

  // Meeting also reports the box itself, hence the test for another index.
  static bool OneContainsAnother(const ElementGroups& groups) {
    std::vector<CJXQDFLR_Rect> rects;
    for (const ElementList& group : groups) rects.push_back(BoxOf(group));
    const BoxGrid boxes(rects);
    for (int i = 0; i < boxes.Count(); ++i) {
      const auto contains = [&](int other) { return other != i && boxes[i].Contains(boxes[other]); };
      if (std::ranges::any_of(boxes.Meeting(boxes[i]), contains)) return true;
    }
    return false;
  }

  // ---- Layers

  void AddCells() {
    CellBorderChooser borders(region_, fills_);
    CellContentCollector content(region_);
    for (size_t i = 0; i < region_.cells.size(); ++i) {
      const CellPlace& place = places_[i];
      const Borders drawn = borders.ComputeCellBorders(static_cast<int>(i), place);
      // Diagonals are taken before the content is collected, so that they join the rulings in
      // AddRulings and are not part of the cell's content.
      const CellDiagonals diagonals = content.TakeDiagonals(place.rect);
      diagonals_.insert(diagonals_.end(), diagonals.paths.begin(), diagonals.paths.end());
      const ElementList elements = content.CollectCellContent(place.rect);

      LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(region_.recipe(), elements);
      if (layer) {
        NoteMembers(elements);
      } else {
        // A cell for which no layer can be made still gets an empty one, so that cells_ has an
        // entry for each cell of the region. It does not count in filled_layers_.
        layer = MakeCounted<CJXQDFLR_SectRecipeLayer>(&region_.recipe());
        layer->keep = false;
      }
      layer->type = StructureType::kTableCell;
      layer->aux_rect = place.rect;
      layer->attributes.SetAttr(attr::kRowColSpan, {region_.cells[i].rows, region_.cells[i].columns});
      WriteCellBorders(drawn, place.styles, layer->attributes);
      WriteDiagonals(diagonals.diagonals, layer->attributes);
      cells_.push_back(std::move(layer));
    }
    // The elements set aside are read only after Finish.
    content.Finish();
    set_aside_ = content.set_aside();
  }

  // What seems a solid line may be drawn only in part: the line itself knows better.
  static void WriteCellBorders(Borders borders, const PerSide<BorderStyle>& styles,
                               AttributeMap& attributes) {
    for (const Side side : base::kSides) {
      // Only a solid border is replaced by the style of the line. This comes before the test for
      // hidden borders: a solid border on a hidden line becomes hidden and then loses its colour
      // and width too.
      if (borders.styles[side] == BorderStyle::kSolid) borders.styles[side] = styles[side];
      if (borders.styles[side] != BorderStyle::kHidden) continue;
      borders.colors[side] = 0;
      borders.widths[side] = 0;
    }
    WriteBorders(borders, attributes);
  }

  // Called for cells with content and for the rulings. The indices later tell AddOutsideGroups
  // where a group stands relative to the table.
  void NoteMembers(ElementSpan elements) {
    cell_indices_.AddAll(CollectElementIndexRanges(elements));
    ++filled_layers_;
  }

  bool AddRulings() {
    rulings_.insert(rulings_.end(), diagonals_.begin(), diagonals_.end());
    // A table without any ruling or diagonal needs at least two cells with content. The count is
    // read before the rulings themselves are noted, so it covers cells only.
    if (rulings_.empty()) return filled_layers_ >= 2;
    ruling_layers_ = CreateRecipeLayersByIndexGroups(region_.recipe(), rulings_);
    for (const LayerRef& layer : ruling_layers_) {
      layer->type = StructureType::kRulings;
      layer->keep = false;
    }
    NoteMembers(rulings_);
    return !ruling_layers_.empty();
  }

  bool AddOutsideGroups() {
    constexpr float kSparse = 0.6f;
    ElementList& outside = region_.elements;
    outside.insert(outside.end(), drawings_.begin(), drawings_.end());
    // Nothing around the cells is fine. Once there is something, at least one layer must come of
    // it, or the table is refused.
    if (outside.empty()) return true;

    ElementGroups groups;
    if (HasGraphicCoveringGroup(outside)) {
      groups = SeparateTextGroupsFromGraphics(outside);
    } else {
      groups = GroupElementsByExactIndexRuns(outside);
      if (!AnyCellHoldsTextOrGraphic(groups)) {
        SplitGroupsAtGaps(groups, region_.pixel_size() / 2);
        ExplodeSparseGroups(groups, kSparse);
      }
    }
    const CJXQDFLR_Rect section = BoxOf(region_.section());
    for (const ElementList& group : groups) {
      const LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(region_.recipe(), group);
      if (!layer) continue;
      const auto [placement, known_color] = FindGroupPlacement(group, cell_indices_, section);
      layer->attributes.SetAttr(attr::kPlacement, placement);
      // A colour found along with the placement takes precedence over one computed from the
      // elements. Zero stands for no colour and is not written.
      const Argb color =
          known_color ? *known_color : GetElementsColor(group, /*test_edges=*/false).value_or(0);
      if (color != 0) layer->attributes.SetAttr(attr::kColor, color);
      outside_layers_.push_back(layer);
    }
    return !outside_layers_.empty();
  }

  bool Install() {
    CJXQDFLR_SectRecipe& recipe = region_.recipe();
    if (!set_aside_.empty()) {
      // These were gathered cell by cell, so their painting order has to be restored before they
      // form one layer.
      SortInPaintingOrder(set_aside_);
      const LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(recipe, set_aside_);
      // Fails before the list of layers has been touched.
      if (!layer) return false;
      layer->type = StructureType::kArtifacts;
      layer->keep = false;
      recipe.layers.push_back(layer);
    }
    // Artifacts come first, then rulings, cells and outside groups. Within cells_ the order is
    // that of region_.cells.
    for (const LayerList* layers : {&ruling_layers_, &cells_, &outside_layers_}) {
      recipe.layers.insert(recipe.layers.end(), layers->begin(), layers->end());
    }
    recipe.type = StructureType::kTable;
    recipe.contents_kind = ContentsKind::kStacked;
    return true;
  }

  TableRegion& region_;
  ElementList rulings_;
  ElementList drawings_;  // filled paths that belong to no cell
  ElementList diagonals_;
  ElementList set_aside_;
  // Runs parallel to region_.cells: AddCells reads both with the same index.
  std::vector<CellPlace> places_;
  std::vector<Argb> fills_;

  LayerList ruling_layers_, cells_, outside_layers_;
  CJXQDFLR_IntRangeSet cell_indices_;  // page objects of cells and rulings
  // counts layers with members; empty cells are left out
  int filled_layers_ = 0;
};

}  // namespace

// Each call needs a fresh builder, because Build appends to lists that it expects to be empty.
bool BuildGridCells(TableRegion& region, CellLocator locate_cells) {
  return TableBuilder(region).Build(locate_cells);
}

}  // namespace layout
