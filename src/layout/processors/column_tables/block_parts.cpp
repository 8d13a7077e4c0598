// What kind of block is it, and where are its lines? Tables are read in table_parts.cpp.

#include <algorithm>

#include "layout/basics/range_checks.h"
#include "layout/processors/column_tables/stacked_blocks.h"

namespace layout {
namespace {

using enum StructureType;
using enum CJXQDFLR_CPGridLine::Flag;

// Length that BoundaryLine gives to a bare place, which would otherwise be a range without any.
constexpr float kPoint = 0.0001f;

// At a place, and wherever else the region ends.
CJXQDFLR_CPGridLine BoundaryLine(Axis axis, float place, float end_of_region) {
  const auto point = [](float at) { return CJXQDFLR_FloatRange{at, at + kPoint}; };
  // For a place at 100 and a region that ends at 90, the range is 90 to 100.0001, so it covers the
  // whole margin between the content and the end of the region.
  return HiddenLine(axis, point(place).United(point(end_of_region)));
}

// ---- Roles

// Nothing but groups of a single thing from the inner element up to the outer one, which may be another kind
// of group if it `is_exempt`.
bool IsOnlyContent(const TextBlock& block, bool is_exempt) {
  const CJXQDFLR_StructureElement* at = block.inner;
  while (at != block.outer) {
    at = at->GetOwner();
    if (!at) return false;
    if (is_exempt && at == block.outer) return true;
    if (!GetCellSoleBlock(*at)) return false;
  }
  // With the exemption this is reached only when the inner element is itself the outer one, so
  // there is no group around it to exempt and the answer is false.
  return !is_exempt;
}

// Finds the one frame on the way up; null when there are two, when another group on the way fails
// GetCellSoleBlock, or when the way ends before the outer element. The inner element itself is not
// looked at.
const CJXQDFLR_StructureElement* FindFrameAround(const TextBlock& block) {
  const CJXQDFLR_StructureElement* frame = nullptr;
  for (const CJXQDFLR_StructureElement* at = block.inner; at != block.outer;) {
    at = at->GetOwner();
    if (!at) return nullptr;
    if (at->Is(kFrame)) {
      if (frame) return nullptr;
      frame = at;
    } else if (!GetCellSoleBlock(*at)) {
      return nullptr;
    }
  }
  return frame;
}

// ReadColumns puts a line into the gap between one child and the next, which needs children that
// stand side by side without overlap.
bool IsHorizontalColumnSet(CJXQDFLR_StructureElement& element) {
  return !Children(element).empty() && GetColumnWritingMode(element) == WritingDirection::kLeftToRight &&
         ChildrenAllLackRowSpan(element) &&
         !ChildrenOverlapAlongInline(element, WritingDirection::kLeftToRight);
}

// The wrapping around the inner element decides, and the first role that fits wins. A table in any
// other wrapping has no role and is not tried as columns.
std::optional<BlockRole> RoleOf(const TextBlock& block) {
  const CJXQDFLR_StructureElement& outer = *block.outer;
  const bool is_half_ruled = outer.Is(kGroup) && HasCode(outer, attr::kLRMode, LRMode::kHalfTable);
  const bool is_head = outer.Is(kDecoration) && HasCode(outer, attr::kDecoration, Decoration::kHeader);
  if (block.inner->Is(kTable)) {
    if (IsOnlyContent(block, /*is_exempt=*/false) ||
        (is_half_ruled && IsOnlyContent(block, /*is_exempt=*/true)))
      return BlockRole::kTable;
    return std::nullopt;
  }
  if (IsHorizontalColumnSet(*block.inner)) {
    if (IsOnlyContent(block, /*is_exempt=*/false)) return BlockRole::kColumns;
    if (FindFrameAround(block)) return BlockRole::kFramedColumns;
    if ((is_half_ruled || is_head) && IsOnlyContent(block, /*is_exempt=*/true))
      return BlockRole::kHeadedColumns;
  }
  const bool is_strip = block.inner == block.outer && (outer.Is(kDecoration) || outer.Is(kFigure)) &&
                        IsSeparatorBlock(outer, WritingDirection::kLeftToRight);
  return is_strip ? std::optional(BlockRole::kRule) : std::nullopt;
}

CJXQDFLR_CPRule RuleOf(CJXQDFLR_StructureElement& element, RuleSource source) {
  CJXQDFLR_CPRule rule;
  rule.source = source;
  rule.element = &element;
  return rule;
}

// ---- Rules

bool ReadRule(BlockPart& part) {
  const CJXQDFLR_Rect& region = part.block.region;
  // MakeSeparatorLines refuses an axis that does not suit the shape, so one axis at most gets
  // through. For a strip 300 wide and 2 high that is Y: the strip becomes a line between rows, and
  // its two ends bound the columns.
  for (const Axis axis : base::kAxes) {
    const auto lines = MakeSeparatorLines(*part.block.inner, axis, part.block, Along(region, axis));
    if (!lines || !lines->line.band.HasLength()) continue;
    (axis == Axis::X ? part.columns : part.rows).lines = {lines->line};
    (axis == Axis::X ? part.rows : part.columns) = lines->ends;
    part.rules.push_back(RuleOf(*part.block.inner, RuleSource::kArtifact));
    return true;
  }
  return false;
}

// ---- Columns

// The sides of the frame, as far as other lines allow.
void AddFrameLines(const CJXQDFLR_StructureElement& frame, BlockPart& part) {
  CJXQDFLR_CPGridCell cell;
  cell.element = const_cast<CJXQDFLR_StructureElement*>(&frame);
  ReadCellBorderAttrs(cell);
  const CJXQDFLR_Rect box = BoxOf(frame);
  for (const Side side : base::kSides) {
    const CJXQDFLR_CPRule& border = cell.borders[side];
    const Axis axis = AxisOf(side);
    const CJXQDFLR_FloatRange extent = Along(box, axis);
    const bool is_low = side == LowSide(axis);
    CJXQDFLR_CPGridLine line;
    line.axis = axis;
    line.flags = kHasSegments;
    // The line lies inside the frame and does not reach past its other side. With a frame from 100
    // to 300 and borders of 4, the two lines are 100 to 104 and 296 to 300.
    line.position = is_low
                        ? CJXQDFLR_FloatRange{extent.lo, std::min(extent.hi, extent.lo + border.thickness)}
                        : CJXQDFLR_FloatRange{std::max(extent.hi - border.thickness, extent.lo), extent.hi};
    line.band = line.position.United(CJXQDFLR_FloatRange::At(part.block.region.Edge(side)))
                    .Inflated(kLineMargin, kLineMargin);
    line.segments.push_back({border.thickness, border.color, border.style, Across(box, axis)});
    MergeGridLines(axis == Axis::X ? part.columns : part.rows, {.lines = {line}});
  }
}

// Merges the strips of the outer element into the lines of the columns. A decoration that is no
// flat strip, or whose lines do not merge, fails the whole block; ReadBlock then drops the part
// with what was already merged.
bool AddHeadLines(BlockPart& part) {
  for (CJXQDFLR_StructureElement* strip : Children(*part.block.outer)) {
    if (!strip->Is(kDecoration)) continue;
    const CJXQDFLR_FloatRange reach =
        BoxOf(*strip).Vertical().United(CJXQDFLR_FloatRange::At(part.block.region.bottom));
    const auto lines = MakeSeparatorLines(*strip, Axis::Y, part.block, reach);
    if (!lines || !MergeGridLines(part.rows, {.lines = {lines->line}}) ||
        !MergeGridLines(part.columns, lines->ends)) {
      return false;
    }
    part.rules.push_back(RuleOf(*strip, RuleSource::kArtifact));
  }
  return true;
}

}  // namespace

// The axis is the one that the separator divides: X for a shape more than twice as high as wide, Y
// for one more than twice as wide as high. A width of 10 and a height of 30 give X, 30 and 10 give
// Y; 20 and 30, or exactly 10 and 20, give nothing.
std::optional<Axis> ClassifySeparatorShape(const CJXQDFLR_StructureElement& element) {
  const CJXQDFLR_Rect box = BoxOf(element);
  if (box.Height() * 0.5f > box.Width()) return Axis::X;
  return box.Height() < box.Width() * 0.5f ? std::optional(Axis::Y) : std::nullopt;
}

std::optional<SeparatorLines> MakeSeparatorLines(CJXQDFLR_StructureElement& separator, Axis axis,
                                                 const TextBlock& block, const CJXQDFLR_FloatRange& reach) {
  if (ClassifySeparatorShape(separator) != axis) return std::nullopt;
  const CJXQDFLR_Rect box = BoxOf(*block.inner);
  if (!Along(box, axis).IsValid()) return std::nullopt;
  SeparatorLines lines{.line = SeparatorLine(axis, Along(box, axis), separator), .ends = {}};
  lines.line.elements.clear();  // a rule of the table tells who draws it
  lines.line.band.Union(reach);

  const CJXQDFLR_FloatRange extent = Across(BoxOf(separator), axis);
  CJXQDFLR_CPRule probe = RuleOf(separator, RuleSource::kProbe);
  if (ResolveBorderFromElements(probe, extent, axis))
    lines.line.segments.push_back({probe.thickness, probe.color, probe.style, extent});

  const Axis other = Other(axis);
  // Each end reaches from the inner block to the edge of its region: with 100 to 300 in a region
  // of 80 to 320, the two ranges are 80 to 100.0001 and 300 to 320.0001.
  const CJXQDFLR_FloatRange ends = Along(box, other), region = Along(block.region, other);
  lines.ends.lines = {BoundaryLine(other, ends.lo, region.lo), BoundaryLine(other, ends.hi, region.hi)};
  return lines;
}

// Gives each column a cell without a rectangle; FitColumns sets the rectangles once the common
// lines are known.
bool ReadColumns(BlockPart& part) {
  CJXQDFLR_StructureElement& set = *part.block.inner;
  const WritingDirection direction = GetColumnWritingMode(set);
  const CJXQDFLR_StructureElement* previous = nullptr;  // null behind a separator
  CJXQDFLR_Rect all;
  for (CJXQDFLR_StructureElement* child : Children(set)) {
    const CJXQDFLR_Rect box = BoxOf(*child);
    all.Union(box);
    // A separator is itself the line between its neighbours, so no hidden line is added for the
    // gap on either side of it.
    if (IsSeparatorBlock(*child, direction)) {
      part.rules.push_back(RuleOf(*child, RuleSource::kBlock));
      part.columns.lines.push_back(SeparatorLine(Axis::X, box.Horizontal(), *child));
      previous = nullptr;
      continue;
    }
    CJXQDFLR_CPGridCell& cell = part.cells.emplace_back();
    cell.source = CellSource::kContent;
    cell.element = child;
    if (previous) {
      const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(BoxOf(*previous).Horizontal(), box.Horizontal());
      part.columns.lines.push_back(HiddenLine(Axis::X, gap));
    }
    previous = child;
  }
  const CJXQDFLR_Rect& region = part.block.region;
  part.columns.lines.push_back(BoundaryLine(Axis::X, all.left, region.left));
  part.columns.lines.push_back(BoundaryLine(Axis::X, all.right, region.right));
  part.rows.lines = {BoundaryLine(Axis::Y, all.top, region.top),
                     BoundaryLine(Axis::Y, all.bottom, region.bottom)};

  if (part.role == BlockRole::kFramedColumns) {
    // RoleOf gave this role only because the same search found a frame, so it is not null here.
    const CJXQDFLR_StructureElement& frame = *FindFrameAround(part.block);
    AddFrameLines(frame, part);
    for (CJXQDFLR_StructureElement* child : Children(frame)) {
      if (child->Is(kRulings)) part.rules.push_back(RuleOf(*child, RuleSource::kFrame));
    }
  }
  return part.role != BlockRole::kHeadedColumns || AddHeadLines(part);
}

// Places each cell between common lines. On false, some cells may already have new rectangles.
bool FitColumns(BlockPart& part, const CommonLines& common) {
  CJXQDFLR_RangeList columns;
  CJXQDFLR_FloatRange height;
  for (const CJXQDFLR_CPGridCell& cell : part.cells) {
    const CJXQDFLR_Rect box = BoxOf(*cell.element);
    // One height for all, so that a short column covers the same rows as the tallest.
    height.Union(box.Vertical());
    columns.InsertRange(box.Horizontal());
  }
  const CJXQDFLR_Rect& region = part.block.region;
  const auto* const top = FindMatchingGridLine(
      common.rows.lines, BoundaryLine(Axis::Y, height.hi, region.top), /*from_end=*/true);
  const auto* const bottom = FindMatchingGridLine(
      common.rows.lines, BoundaryLine(Axis::Y, height.lo, region.bottom), /*from_end=*/false);
  if (!top || !bottom) return false;
  const CJXQDFLR_FloatRange rows =
      SpanOfCoveredGaps(common.edges.rows, {bottom->position.lo, top->position.hi});

  for (CJXQDFLR_CPGridCell& cell : part.cells) {
    const CJXQDFLR_Rect box = BoxOf(*cell.element);
    const int column = columns.FindContainingRange(box.Horizontal());
    if (column < 0) return false;
    // Neighbours share the gap between them, and the outer columns reach towards the region. With
    // columns at 100 to 180 and 200 to 280 in a region of 90 to 300, the first lies between the
    // ranges 90 to 100.0001 and 180 to 200, the second between 180 to 200 and 280 to 300.0001.
    const CJXQDFLR_CPGridLine left = column > 0 ? HiddenLine(Axis::X, columns.GapAt(column - 1))
                                                : BoundaryLine(Axis::X, columns.At(0).lo, region.left);
    const CJXQDFLR_CPGridLine right = column + 1 < columns.Count()
                                          ? HiddenLine(Axis::X, columns.GapAt(column))
                                          : BoundaryLine(Axis::X, columns.Back().hi, region.right);
    const auto* const first = FindMatchingGridLine(common.columns.lines, left, /*from_end=*/true);
    const auto* const last = FindMatchingGridLine(common.columns.lines, right, /*from_end=*/false);
    if (!first || !last) return false;
    const CJXQDFLR_FloatRange width =
        SpanOfCoveredGaps(common.edges.columns, {first->position.lo, last->position.hi});
    cell.rect = CJXQDFLR_Rect::FromRanges(Axis::X, width, rows);
    // A column that sticks out of its cell by more than the margin shows that the common lines do
    // not suit this block.
    if (cell.rect.IsInvalid() || !cell.rect.Inflated(kLineMargin, kLineMargin).Contains(box)) return false;
  }
  return true;
}

std::optional<BlockPart> ReadBlock(const TextBlock& block) {
  const std::optional<BlockRole> role = RoleOf(block);
  if (!role) return std::nullopt;
  BlockPart part{.block = block, .role = *role};
  const bool is_read = *role == BlockRole::kTable  ? ReadTable(part)
                       : *role == BlockRole::kRule ? ReadRule(part)
                                                   : ReadColumns(part);
  return is_read ? std::optional(std::move(part)) : std::nullopt;
}

bool FitToCommonLines(BlockPart& part, const CommonLines& common) {
  // ReadRule makes no cells, so there is nothing to place.
  if (part.role == BlockRole::kRule) return true;
  return part.role == BlockRole::kTable ? FitTable(part, common) : FitColumns(part, common);
}

}  // namespace layout
