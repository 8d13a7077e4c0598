// Cuts the content of a cell into the rows and columns of a nested table.

#include <algorithm>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/tables/cells/dotted_borders.h"
#include "layout/processors/nested_tables/cell_regions.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr float kTolerance = 1;  // lines that are closer are one

// A decoration shaped like a rule counts on both axes, whichever way it runs; Split gives up if it
// crosses a band. Other column separators and thin figures count only where columns are cut, and
// are content on the Y axis.
bool IsRule(const Element& element, Axis axis) {
  const CJXQDFLR_Rect box = BoxOf(element);
  if (element.Is(StructureType::kDecoration) && box.IsRuleLike()) return true;
  return axis == Axis::X &&
         (HasCode(element, attr::kDecoration, Decoration::kColumnSeparator) ||
          (element.Is(StructureType::kFigure) && box.IsRuleLike() && box.ShortSide() < thickest::kShortRule));
}

// Rows are cut apart only beside one that has columns: the others become one band.
void MergeBandsWithoutCarriers(CJXQDFLR_RangeList& bands, const CJXQDFLR_RangeList& carriers) {
  const auto has_carrier = [&](const CJXQDFLR_FloatRange& band) {
    return std::ranges::any_of(carriers, [&](const auto& carrier) { return carrier.Intersects(band); });
  };
  // A merged band stays at i and is compared with its next neighbour again. With bands A, B, C, D
  // and a carrier in C, the result is AB, C, D. Without a carrier one band is left, and so no gap
  // to cut in.
  for (int i = 0; i + 1 < bands.Count();) {
    if (has_carrier(bands.At(i)) || has_carrier(bands.At(i + 1))) {
      ++i;
    } else {
      bands.MergeWithNext(i);
    }
  }
}

}  // namespace

// Returns nothing if the region can't be cut along the axis; the region and cut_ are then
// unchanged. After a success the region may have been moved from.
std::optional<NestTableRegions> RegionCutter::Split(CJXQDFLR_NestTableRegion& region, Axis axis) {
  StructureList rules, content;
  CJXQDFLR_RangeList bands, carrier_bands;
  for (Element* element : region.elements) {
    if (IsRule(*element, axis)) {
      rules.push_back(element);
      continue;
    }
    content.push_back(element);
    const CJXQDFLR_FloatRange extent = Along(BoxOf(*element), axis);
    bands.InsertRange(extent);
    if (carriers_.contains(element)) carrier_bands.InsertRange(extent);
  }
  // Each element needs a band to itself. Two that overlap along the axis share one, so three
  // elements in two bands are not cut.
  if (content.empty() || bands.Count() != std::ssize(content)) return std::nullopt;
  const bool has_crossing_rule = std::ranges::any_of(rules, [&](const Element* rule) {
    const CJXQDFLR_FloatRange extent = Along(BoxOf(*rule), axis);
    return std::ranges::any_of(bands, [&](const auto& band) { return band.Intersects(extent); });
  });
  if (has_crossing_rule) return std::nullopt;
  // Merging has to wait until here. Earlier, it would upset the count of bands against elements,
  // and a rule between two merged rows would seem to cross their band.
  if (axis == Axis::Y) MergeBandsWithoutCarriers(bands, carrier_bands);

  const CJXQDFLR_FloatRange extent = Along(region.rect, axis);
  Boundaries boundaries;
  // Gaps are cut only where there is no rule. Otherwise the rules alone decide: with three columns
  // and one rule behind the first, the second and third stay together in this split.
  if (rules.empty()) {
    for (int i = 0; i < bands.GapCount(); ++i) {
      boundaries.push_back({PlaceInGap(bands.GapAt(i), extent, axis), BorderStyle::kHidden, 0, 1});
    }
  } else {
    for (const Element* rule : rules) {
      boundaries.push_back(DescribeRule(*rule, PlaceOnRule(Along(BoxOf(*rule), axis), extent, axis), axis));
    }
  }
  // The filter compares neighbours and SplitAtBoundaries searches by bisection, so both need
  // ascending positions.
  std::ranges::stable_sort(boundaries, {}, &Boundary::position);
  FilterSplitBoundaries(boundaries, extent, axis);
  std::optional<NestTableRegions> pieces = SplitAtBoundaries(region, content, boundaries, axis);
  if (!pieces) return std::nullopt;

  // Recorded only after a success, since PlaceOnKnownLine reuses these positions for later cuts.
  std::vector<float>& positions = cut_.positions[axis];
  for (const Boundary& boundary : boundaries) positions.push_back(boundary.position);
  cut_.rules.insert(cut_.rules.end(), rules.begin(), rules.end());
  return pieces;
}

// ---- Where to cut

// On a line that the table or the cell has already.
std::optional<float> RegionCutter::PlaceOnKnownLine(const CJXQDFLR_FloatRange& area,
                                                    const CJXQDFLR_FloatRange& extent, Axis axis) const {
  // A line of the table is a range, and the centre of what it shares with the area lies in both: a
  // line from 299 to 301 and a gap from 300 to 310 give 300.5.
  for (const CJXQDFLR_FloatRange& line : table_.lines[axis]) {
    if (line.Intersects(extent) && line.Intersects(area)) return line.Intersection(area).Center();
  }
  for (const float position : cut_.positions[axis]) {
    if (position > extent.lo && position < extent.hi && area.ContainsValue(position)) return position;
  }
  return std::nullopt;
}

float RegionCutter::PlaceOnRule(const CJXQDFLR_FloatRange& rule, const CJXQDFLR_FloatRange& extent,
                                Axis axis) const {
  return PlaceOnKnownLine(rule, extent, axis).value_or(rule.Center());
}

// Prefers a known line, then room that the neighbours leave free too, then the middle of the gap.
// For a gap from 100 to 140 and neighbours with a gap from 120 to 160, the cut goes to 130 instead
// of 120.
float RegionCutter::PlaceInGap(const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& extent, Axis axis) {
  if (const std::optional<float> known = PlaceOnKnownLine(gap, extent, axis)) return *known;
  const CJXQDFLR_RangeList neighbours = ProjectNeighbours(axis);
  for (int i = 0; i < neighbours.GapCount(); ++i) {
    const CJXQDFLR_FloatRange common = neighbours.GapAt(i).Intersection(gap);
    if (common.HasLength()) return common.Center();
  }
  return gap.Center();
}

CJXQDFLR_RangeList RegionCutter::ProjectNeighbours(Axis axis) const {
  const auto span_of = [axis](const PlacedCell& cell) {
    return axis == Axis::X ? cell.span.columns : cell.span.rows;
  };
  CJXQDFLR_RangeList covered;
  for (const PlacedCell& cell : table_.cells) {
    // The cell being cut is told by its address, so cut_.cell has to point into table_.cells. Of
    // the others, those count that share a column with it for a cut on the X axis, or a row on the
    // Y axis.
    if (&cell == cut_.cell || !span_of(cell).Intersects(span_of(*cut_.cell))) continue;
    covered.AddAll(cell.element->IsLeaf() ? ProjectBoxes(Content(*cell.element), axis)
                                          : ProjectBoxes(Children(*cell.element), axis));
  }
  return covered;
}

void RegionCutter::FilterSplitBoundaries(Boundaries& boundaries, const CJXQDFLR_FloatRange& extent,
                                         Axis axis) const {
  const CJXQDFLR_RangeList& lines = table_.lines[axis];
  // Each line of the table counts once, and those at the region's edges are taken.
  std::vector<int> used{FindLineIndex(lines, extent.lo), FindLineIndex(lines, extent.hi)};
  std::erase_if(boundaries, [&](const Boundary& boundary) {
    const int line = FindLineIndex(lines, boundary.position);
    if (line >= 0) {
      if (std::ranges::find(used, line) != used.end()) return true;
      used.push_back(line);
      return false;
    }
    return std::ranges::any_of(lines, [&](const CJXQDFLR_FloatRange& each) {
      return std::abs(each.lo - boundary.position) < kTolerance ||
             std::abs(each.hi - boundary.position) < kTolerance;
    });
  });
  // PlaceOnKnownLine hands out earlier cuts unchanged, so the exact comparison works: the same
  // value stays, and one just beside it goes.
  std::erase_if(boundaries, [&](const Boundary& boundary) {
    const auto near = std::ranges::find_if(cut_.positions[axis], [&](float position) {
      return std::abs(position - boundary.position) < kTolerance;
    });
    return near != cut_.positions[axis].end() && *near != boundary.position;
  });
  // Drops what would leave a strip thinner than the tolerance. In an extent from 100 to 200, of
  // 100.5, 150, 150.6 and 199.5 only 150 remains; the last of these falls to the check of the
  // upper edge.
  float last = extent.lo;
  std::erase_if(boundaries, [&](const Boundary& boundary) {
    if (boundary.position - last < kTolerance) return true;
    last = boundary.position;
    return false;
  });
  if (!boundaries.empty() && extent.hi - boundaries.back().position < kTolerance) boundaries.pop_back();
}

// ---- How a rule looks as a border

RegionCutter::Boundary RegionCutter::DescribeRule(const Element& rule, float position, Axis axis) const {
  constexpr float kThinnest = 0.25f;  // points
  const ElementList content = GetContentElementsDeep(rule);
  const CJXQDFLR_Rect box = BoxOf(rule);
  Boundary boundary{position, BorderStyle::kSolid, InkColor(content).value_or(0),
                    std::clamp(box.ShortSide(), kThinnest, thickest::kLongRule)};
  // A single path is measured, and another single element gives a solid border of thickness 1.
  // Several elements are judged by the gaps between them along the rule, hence the other axis, and
  // keep the thickness of the box.
  if (content.size() == 1) {
    const CJXQDFLR_ContentElement& element = *content.front();
    boundary.style = element.IsPath() ? MeasureRulingStyle(element) : BorderStyle::kSolid;
    boundary.thickness = element.IsPath() ? MeasureRulingWidth(element, box).value_or(boundary.thickness) : 1;
  } else if (!content.empty()) {
    const CJXQDFLR_RangeList drawn = ProjectBoxes(content, Other(axis));
    boundary.style = BorderStyleFromSegments(drawn.Extent(), drawn);
  }
  return boundary;
}

// ---- Sharing the content out

std::optional<NestTableRegions> RegionCutter::SplitAtBoundaries(CJXQDFLR_NestTableRegion& region,
                                                                const StructureList& content,
                                                                const Boundaries& boundaries,
                                                                Axis axis) const {
  NestTableRegions pieces;
  if (boundaries.empty()) {
    // Without a boundary, only dropping the rules can change the region. If it had none, there is
    // nothing to return.
    if (content.size() == region.elements.size()) return std::nullopt;
    region.elements = content;  // without its rules
    pieces.push_back(std::move(region));
    return pieces;
  }
  const CJXQDFLR_FloatRange extent = Along(region.rect, axis);
  if (!(boundaries.front().position > extent.lo && boundaries.back().position < extent.hi))
    return std::nullopt;

  const Side low = LowSide(axis), high = HighSide(axis);
  std::vector<StructureList> bands(boundaries.size() + 1);
  for (Element* element : content) {
    // The high edge of an element picks its band, that of the first boundary at or above it. With
    // boundaries at 100 and 200, edges at 90 and 100 go to band 0, 150 to band 1 and 250 to band
    // 2.
    const float end = BoxOf(*element).Edge(high);
    if (!(end >= extent.lo && end <= extent.hi)) return std::nullopt;
    const auto band = std::ranges::lower_bound(boundaries, end, {}, &Boundary::position);
    bands[band - boundaries.begin()].push_back(element);
  }
  for (size_t i = 0; i < bands.size(); ++i) {
    CJXQDFLR_FloatRange own = extent;
    // Outer sides keep the region's borders, while the pieces on both sides of a cut take the look
    // of the same boundary. A band without elements still becomes a piece, so the pieces leave no
    // hole.
    Borders borders = region.borders;
    const auto set_border = [&](Side side, const Boundary& boundary) {
      borders.styles[side] = boundary.style;
      borders.colors[side] = boundary.color;
      borders.widths[side] = boundary.thickness;
    };
    if (i > 0) {
      own.lo = boundaries[i - 1].position;
      set_border(low, boundaries[i - 1]);
    }
    if (i < boundaries.size()) {
      own.hi = boundaries[i].position;
      set_border(high, boundaries[i]);
    }
    // Has to be read before the next statement moves the list away.
    AttributeMap attributes = AttributesOfParent(bands[i]);
    pieces.push_back({CombineRectFromExtents(region.rect, own, axis), std::move(bands[i]), borders,
                      std::move(attributes)});
  }
  return pieces;
}

}  // namespace layout
