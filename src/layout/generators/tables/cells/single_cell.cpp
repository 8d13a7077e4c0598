/*
 * Tells whether the grid of a region is one box or a stack of them, and writes such a region into
 * its recipe as a frame. BuildSingleCellTable gathers the rulings, measures the borders and adds
 * up to two layers, one of rulings and one of content. On the way its list of rulings changes:
 * characters may leave it before the borders are measured, and diagonals join it afterwards, so
 * that these do not count as borders. The attributes for borders, corners and diagonals come last.
 */
#include "layout/generators/tables/cells/single_cell.h"

#include <cmath>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/path_element.h"
#include "layout/generators/tables/cells/diagonals.h"
#include "layout/generators/tables/cells/frame_borders.h"
#include "layout/generators/tables/cells/ruling_elements.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

constexpr size_t kPartsOfRoundedFrame = 8;  // four sides and four arcs

// Underscores in the text are no border when paths draw all four sides.
ElementList SplitOffNonPathRulings(const CJXQDFLR_Rect& region, ElementList& rulings) {
  // Each path counts for one side at most, so four paths are needed before anything may go, and
  // only a fifth ruling can be something else.
  constexpr size_t kFewestRulings = 5;
  constexpr float kLeastShare = 0.8f, kTolerance = 1;
  if (rulings.size() < kFewestRulings) return {};
  PerSide<bool> has_side;
  for (const CJXQDFLR_ContentElement* ruling : rulings) {
    const CJXQDFLR_Rect box = BoxOf(*ruling);
    if (!ruling->IsPath() || !box.IsRuleLike()) continue;
    const Axis axis = box.Width() > box.Height() ? Axis::X : Axis::Y;
    const CJXQDFLR_FloatRange whole = Along(region, axis);
    // The negated comparison also skips a ruling whose length is NaN. On a side 200 long, more
    // than 160 must be covered.
    if (!(Along(box, axis).Intersection(whole).Length() > kLeastShare * whole.Length())) continue;
    for (const Side side : {base::HighSide(Other(axis)), base::LowSide(Other(axis))}) {
      if (std::fabs(Across(box, axis).Center() - region.Edge(side)) > kTolerance) continue;
      has_side[side] = true;
      break;
    }
  }
  if (!(has_side == PerSide<bool>{true, true, true, true})) return {};
  // What is taken out here becomes content of the frame in BuildSingleCellTable.
  return TakeElementsIf(rulings, [](const CJXQDFLR_ContentElement& ruling) { return !ruling.IsPath(); });
}

// The radius of the arcs, if a frame has one in each corner.
std::optional<float> DetectRoundedFrame(const TableRegion& region, ElementSpan rulings) {
  if (rulings.size() != kPartsOfRoundedFrame) return std::nullopt;
  constexpr float kEdgeShare = 0.2f;
  constexpr PerAxis<float> kLeastLength{0.5f, 0.3f};
  const CJXQDFLR_Rect section = BoxOf(region.section());
  PerSide<bool> has_side;
  std::array<bool, 5> has_corner{};  // by RoundedCorner
  float width = 0, height = 0;       // mean of all arcs
  for (const CJXQDFLR_ContentElement* ruling : rulings) {
    const CJXQDFLR_PathElement* path = AsPathElement(ruling);
    if (!path) return std::nullopt;
    const CJXQDFLR_Rect box = BoxOf(*path);
    if (!box.IsRuleLike(region.pixel_size())) {
      const uint8_t corner = path->GetRoundedCorner();
      if (corner == kNoCorner) return std::nullopt;
      has_corner[corner] = true;
      // Each straight part below marks one side at most and each arc one corner, so a complete
      // frame of eight parts has exactly four arcs. A quarter of each size therefore adds up to
      // the mean.
      width += box.Width() / 4;
      height += box.Height() / 4;
      continue;
    }
    for (const Axis axis : base::kAxes) {
      // A part must be longer than half the section's width, or than 0.3 of its height; otherwise
      // the other axis is tried. One that fails on both marks no side, which leaves the frame
      // incomplete.
      if (Along(box, axis).Length() <= kLeastLength[axis] * Along(section, axis).Length()) continue;
      const CJXQDFLR_FloatRange across = Across(section, axis);
      // 0 is the low edge and 1 the high one. In a section from 100 to 200, a ruling centred on
      // 115 is at 0.15 and marks the low side; one at 150 marks none.
      const float place = (Across(box, axis).Center() - across.lo) / across.Length();
      if (0 <= place && place <= kEdgeShare) has_side[base::LowSide(Other(axis))] = true;
      if (1 - kEdgeShare <= place && place <= 1) has_side[base::HighSide(Other(axis))] = true;
      break;
    }
  }
  const bool is_complete = has_side == PerSide<bool>{true, true, true, true} &&
                           std::all_of(has_corner.begin() + 1, has_corner.end(), std::identity());
  // A corner radius needs arcs as wide as they are high, to within a pixel.
  if (!is_complete || std::fabs(width - height) >= region.pixel_size()) return std::nullopt;
  return (width + height) / 2;
}

}  // namespace

bool HasSingleCell(const TableRegion& region) {
  constexpr size_t kFewestRows = 3;
  constexpr int kMostLines = 2;  // of text, in a row
  const std::vector<int>& rows = region.rulings.rows();
  if (region.rulings.columns().size() > 2) return false;
  // Up to three lines make at most two boxes, which pass whatever text they hold.
  if (rows.size() <= kFewestRows) return true;
  const std::vector<int> lines = CountTextLines(region, rows);
  int height_of_texts = 0;
  for (size_t i = 0; i < lines.size(); ++i) {
    // Line i opens row i and line i + 1 closes it. With lines at 0, 10, 20 and 100 and rows of 1,
    // 1 and 5 lines of text, only the last row counts: 80 of 100, which is at least half.
    if (lines[i] > kMostLines) height_of_texts += rows[i + 1] - rows[i];
  }
  return 2 * height_of_texts >= rows.back() - rows.front();
}

bool BuildSingleCellTable(TableRegion& region, bool keep_stray_rulings) {
  ElementList rulings;
  CellDiagonals diagonals;
  Borders borders;
  if (region.frame_elements.size() == kPartsOfRoundedFrame) {
    // The borders are measured before the exchange, which leaves the region's own list empty.
    borders = MeasureFrameBorders(region, region.frame_elements);
    rulings = std::exchange(region.frame_elements, {});
  } else {
    rulings = CollectRulingElements(region, {.drop_strays = !keep_stray_rulings});
    if (rulings.empty()) return false;
    const ElementList characters = SplitOffNonPathRulings(region.grid().rect, rulings);
    region.elements.insert(region.elements.end(), characters.begin(), characters.end());
    borders = MeasureFrameBorders(region, rulings);
    diagonals = ExtractCellDiagonals(region.grid().rect, region, region.elements);
    rulings.insert(rulings.end(), diagonals.paths.begin(), diagonals.paths.end());
  }
  // Both refusals come before this function writes to the recipe, but the region's lists of
  // elements may have changed by then.
  if (region.elements.empty() && region.context().options.reduced_analysis) return false;
  if (IsPaintedArea(region, rulings)) return false;

  CJXQDFLR_SectRecipe& recipe = region.recipe();
  if (const LayerRef frame = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(recipe, rulings)) {
    frame->type = StructureType::kRulings;
    frame->keep = false;
    recipe.layers.push_back(frame);
  }
  if (const LayerRef content = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(recipe, region.elements)) {
    recipe.layers.push_back(content);
  }
  SortProjectionsBySingleRange(recipe.layers);
  recipe.type = StructureType::kFrame;
  WriteBorders(borders, recipe.attributes);
  if (const std::optional<float> radius = DetectRoundedFrame(region, rulings)) {
    recipe.attributes.SetAttr(attr::kRoundedCorner, 1);
    recipe.attributes.SetAttr(attr::kCornerRadius, *radius);
  }
  WriteDiagonals(diagonals.diagonals, recipe.attributes);
  return true;
}

}  // namespace layout
