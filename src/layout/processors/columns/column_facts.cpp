/*
 * Answers the questions that the handling of columns asks about an element: which way its text
 * runs, how its children are numbered and placed, what kind of block it is, and which lines and
 * content it holds. A direction comes from the recorded attribute, else from a store kept per job,
 * else from analysing the text, and the geometric tests turn it into a frame that tells along the
 * lines from across them. Row and column numbers are written here and read back to tell stacks
 * from columns side by side. Most functions only read the tree; those that number, forget or
 * destroy change it.
 */
#include "layout/processors/columns/column_facts.h"

#include <algorithm>
#include <unordered_map>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/order/writing_direction.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

using enum StructureType;

bool IsPageLevel(const CJXQDFLR_StructureElement& element) {
  return element.Is(kDocument) || element.Is(kRoot);
}

// The text that tells how a page runs: without artifacts, and without figures unless they are named ones.
ElementList ContentForDirection(const CJXQDFLR_StructureElement& element) {
  // The filter below works on the direct children of a page alone. A figure deeper down still has
  // its content counted.
  if (!IsPageLevel(element) || Children(element).empty()) return GetContentElementsDeep(element);
  ElementList content;
  for (const CJXQDFLR_StructureElement* child : Children(element)) {
    const bool is_graphic = child->Is(kFigure) || child->Is(kDecoration);
    if (child->Is(kArtifacts) || (is_graphic && !child->HasAttr(attr::kDecoration))) continue;
    const ElementList below = GetContentElementsDeep(*child);
    content.insert(content.end(), below.begin(), below.end());
  }
  return content;
}

// Groups in groups would otherwise have the same text analysed at every level.
const CJXQDFLR_StructureElement* OnlyGroupIn(const CJXQDFLR_StructureElement& element) {
  const StructureSpan children = Children(element);
  if (IsPageLevel(element) || children.size() != 1) return nullptr;
  // A sole child that is a page level or has no children of its own gives null, so the text of the
  // element itself is analysed.
  return IsPageLevel(*children[0]) || Children(*children[0]).empty() ? nullptr : children[0];
}

// What has been worked out. To analyse text takes long, and its blocks are asked about again and again.
struct ColumnDirections {
  // An entry does not follow later changes to the element; ForgetColumnWritingMode drops it.
  std::unordered_map<const CJXQDFLR_StructureElement*, WritingDirection> of;
};

// `numbers` picks the rows or the columns of a span. To lack them a child must have a span with
// that half empty; a child without any span makes the answer no.
bool ChildrenAllLack(const CJXQDFLR_StructureElement& element, CJXQDFLR_IntRange CellSpan::*numbers) {
  constexpr Editions kPassesOverDetectedFigures = kFullOnly;
  bool has_any = false;
  for (const CJXQDFLR_StructureElement* child : Children(element)) {
    // Decorations are neither asked nor counted, so they cannot spoil a stack or a row.
    if (child->Is(kDecoration)) continue;
    if (kPassesOverDetectedFigures[element.GetVersion()] && child->Is(kFigure) &&
        HasCode(*child, attr::kLRMode, LRMode::kDetected)) {
      continue;
    }
    const CellSpan* span = child->FindAttr(attr::kRowColSpan);
    if (!span || !(span->*numbers).IsEmpty()) return false;
    has_any = true;
  }
  // False when there are no children or all were passed over, so an empty group is neither a stack
  // nor a row.
  return has_any;
}

bool ChildrenOverlap(const CJXQDFLR_StructureElement& element, const ReadingFrame& frame, LogicalEdge start,
                     bool needs_length) {
  // Only the axis on which the chosen edge lies matters: the line start gives the one along the
  // lines, the head the one across them.
  const Axis axis = AxisOf(frame.SideOf(start));
  CJXQDFLR_FloatRange covered;
  for (const CJXQDFLR_StructureElement* child : Children(element)) {
    const CJXQDFLR_FloatRange extent = Along(BoxOf(*child), axis);
    if (needs_length && !extent.HasLength()) return true;
    if (covered.IsEmpty()) {
      // The covered stretch begins at the edge of the parent, so the children must come in order
      // from there. With a parent from 0, a first child at 200 to 300 covers 0 to 300, and a
      // second at 50 to 150 counts as overlapping although the boxes are apart.
      covered.AddValue(frame.Edge(BoxOf(element), start));
    } else if (covered.Intersects(extent)) {
      return true;
    }
    covered.Union(extent);
  }
  return false;
}

// Whether one child of several that lie beside each other parts the others; the axis is that on which it is
// thin.
bool IsThinStrip(const CJXQDFLR_StructureElement& element, WritingDirection direction) {
  const CJXQDFLR_StructureElement* group = element.GetOwner();
  // Only in a group of columns does a thin child part its neighbours.
  if (!group || !HasCode(*group, attr::kLRMode, LRMode::kColumn)) return false;
  const Axis along_lines = ColumnFrame(direction).LineAxis();
  CJXQDFLR_FloatRange thickness;
  // Children without column numbers are stacked, so a strip among them is thin across the lines.
  // Without row numbers they stand side by side, and it is thin along the lines. If neither holds,
  // the range stays empty and the answer is no.
  if (ChildrenAllLackColumnSpan(*group)) {
    thickness = Across(BoxOf(element), along_lines);
  } else if (ChildrenAllLackRowSpan(*group)) {
    thickness = Along(BoxOf(element), along_lines);
  }
  return thickness.HasLength() && thickness.Length() <= thickest::kSlenderRule;
}

bool IsGround(const CJXQDFLR_StructureElement* element) {
  return element->Is(kFigure) && HasCode(*element, attr::kPlacement, Placement::kBackground);
}

enum class Holds : uint8_t { kNothing, kAnyBlock, kColumnTable };

// What the only block of a group may be, by what the group is.
Holds WhatGroupHolds(const CJXQDFLR_StructureElement& group) {
  const LRMode* mode = group.FindAttr(attr::kLRMode);
  // These two modes settle it before the edition is looked at.
  if (mode && (*mode == LRMode::kBackground || *mode == LRMode::kColumn)) return Holds::kAnyBlock;
  constexpr Editions kKnowsUnmarkedGroups = kFullOnly;
  // A group with any other mode holds nothing, so what follows is about groups without a mode, and
  // only in editions that know them.
  if (mode || !kKnowsUnmarkedGroups[group.GetVersion()]) return Holds::kNothing;
  if (HasCode(group, attr::kPlacement, Placement::kUnordered)) return Holds::kAnyBlock;
  return HasNoRowSpan(group) ? Holds::kNothing : Holds::kColumnTable;
}

}  // namespace

// ---- Direction

WritingDirection KnownColumnWritingMode(const CJXQDFLR_StructureElement& element) {
  const WritingMode* mode = element.FindAttr(attr::kColumnWritingMode);
  // kNone means that nothing is recorded, which callers must tell from left to right.
  if (!mode) return WritingDirection::kNone;
  switch (*mode) {
    case WritingMode::kRightToLeft:
      return WritingDirection::kRightToLeft;
    case WritingMode::kVerticalRightToLeft:
      return WritingDirection::kVerticalRightToLeft;
    case WritingMode::kVerticalLeftToRight:
      return WritingDirection::kVerticalLeftToRight;
    // Any other recorded mode counts as left to right.
    default:
      return WritingDirection::kLeftToRight;
  }
}

// The recorded attribute goes first, so it overrides anything worked out earlier. The analysis
// itself yields only vertical right to left or left to right; the other directions come from the
// attribute alone.
WritingDirection GetColumnWritingMode(const CJXQDFLR_StructureElement& element) {
  if (const WritingDirection known = KnownColumnWritingMode(element); known != WritingDirection::kNone)
    return known;
  auto& directions = element.GetRecognizeContext().PerJob<ColumnDirections>().of;
  if (const auto found = directions.find(&element); found != directions.end()) return found->second;
  const CJXQDFLR_StructureElement* const group = OnlyGroupIn(element);
  // The call for the inner group may add entries to the same map, so no iterator is kept across it
  // and the result is stored only afterwards.
  const bool is_vertical = group ? GetColumnWritingMode(*group) == WritingDirection::kVerticalRightToLeft
                                 : RunsDown(ContentForDirection(element));
  const WritingDirection direction =
      is_vertical ? WritingDirection::kVerticalRightToLeft : WritingDirection::kLeftToRight;
  directions.emplace(&element, direction);
  return direction;
}

void ForgetColumnWritingMode(CJXQDFLR_StructureElement& element) {
  // Both places must be cleared: a remaining attribute or a remaining entry would bring the old
  // direction back. Entries of the elements around this one stay as they are.
  element.GetRecognizeContext().PerJob<ColumnDirections>().of.erase(&element);
  element.RemoveAttr(attr::kColumnWritingMode);
}

ReadingFrame ColumnFrame(WritingDirection direction) {
  const bool is_horizontal = direction == WritingDirection::kLeftToRight;
  return ReadingFrame({BlockRotation::kUpright, is_horizontal ? WritingDirection::kLeftToRight
                                                              : WritingDirection::kVerticalRightToLeft});
}

// ---- Rows and columns

void NumberRows(const StructureList& rows) {
  // Numbers follow the order of the list, from 0. Only the rows are written, so column numbers an
  // element already has are kept.
  int row = 0;
  for (CJXQDFLR_StructureElement* element : rows)
    element->GetOrCreateAttr(attr::kRowColSpan).rows = CJXQDFLR_IntRange::At(row++);
}

void NumberColumns(const StructureList& columns) {
  // The counterpart of NumberRows: it leaves the rows alone.
  int column = 0;
  for (CJXQDFLR_StructureElement* element : columns)
    element->GetOrCreateAttr(attr::kRowColSpan).columns = CJXQDFLR_IntRange::At(column++);
}

bool ChildrenAllLackRowSpan(const CJXQDFLR_StructureElement& element) {
  return ChildrenAllLack(element, &CellSpan::rows);
}
bool ChildrenAllLackColumnSpan(const CJXQDFLR_StructureElement& element) {
  return ChildrenAllLack(element, &CellSpan::columns);
}

// Children of no width are accepted here, while along the block axis a child of no height already
// counts as an overlap.
bool ChildrenOverlapAlongInline(const CJXQDFLR_StructureElement& element, WritingDirection direction) {
  return ChildrenOverlap(element, ColumnFrame(direction), kLineStart, /*needs_length=*/false);
}
bool ChildrenOverlapAlongBlock(const CJXQDFLR_StructureElement& element, WritingDirection direction) {
  return ChildrenOverlap(element, ColumnFrame(direction), kHead, /*needs_length=*/true);
}

// ---- What an element is

bool IsNestedColumnSet(const CJXQDFLR_StructureElement& element, WritingDirection direction) {
  // Any column set further up will do, not just the direct owner. A table or frame anywhere above
  // rules it out, as do children that overlap or are out of order along the lines.
  return element.Is(kColumnSet) && HasAncestorOfType(element, kColumnSet) &&
         !HasAncestorOfType(element, kTable) && !HasAncestorOfType(element, kFrame) &&
         !ChildrenOverlapAlongInline(element, direction);
}

bool IsSeparatorBlock(const CJXQDFLR_StructureElement& element, WritingDirection direction) {
  // Marked separators and rulings need no measuring. The geometric test is for figures and
  // decorations only, so a thin column of text is never taken for a separator.
  if (HasCode(element, attr::kDecoration, Decoration::kColumnSeparator) || element.Is(kRulings)) return true;
  return (element.Is(kFigure) || element.Is(kDecoration)) && IsThinStrip(element, direction);
}

// `span` is the horizontal extent of whatever the element is compared with; it matters only for
// the geometric test at the end.
bool IsNonBodyBlock(const CJXQDFLR_StructureElement& element, const CJXQDFLR_FloatRange& span) {
  if (HasCode(element, attr::kLRMode, LRMode::kWatermark)) return true;
  switch (element.GetAttr(attr::kDecoration)) {
    case Decoration::kWatermark:
      return true;
    case Decoration::kFootNote:
    case Decoration::kBibliography:
    case Decoration::kFooter:
    case Decoration::kHeader: {
      // Where the edition does not know notes, this only leaves the switch, and such a block can
      // still pass by its position.
      constexpr Editions kKnowsNotes = kFullOnly;
      if (kKnowsNotes[element.GetVersion()]) return true;
      break;
    }
    default:
      break;
  }
  // The last resort is geometry: an element directly under the root, without a mode, that holds
  // nothing or only grounds. On a page 600 wide the span must exceed 300 and match the width of
  // the element by a ratio of 0.9.
  const CJXQDFLR_StructureElement* page = element.GetOwner();
  return !element.HasAttr(attr::kLRMode) && page && page->Is(kRoot) &&
         std::ranges::all_of(Children(element), IsGround) && span.Length() > 0.5 * BoxOf(*page).Width() &&
         FloatRangesOverlapByRatio(span, BoxOf(element).Horizontal(), 0.9f);
}

bool IsPureSectionTree(const CJXQDFLR_StructureElement& element) {
  if (element.Is(kSection)) return true;
  // An element without children passes, as all_of holds for nothing. One table or figure at any
  // depth reached through groups and sets makes the answer no.
  return std::ranges::all_of(Children(element), [](const CJXQDFLR_StructureElement* child) {
    return child->Is(kSection) || ((child->Is(kGroup) || child->Is(kColumnSet)) && IsPureSectionTree(*child));
  });
}

// Null stands for every kind of no: not a fitting group, no block, more than one, or a block of
// the wrong kind.
CJXQDFLR_StructureElement* GetCellSoleBlock(const CJXQDFLR_StructureElement& element) {
  const Holds holds = element.Is(kGroup) ? WhatGroupHolds(element) : Holds::kNothing;
  if (holds == Holds::kNothing) return nullptr;
  CJXQDFLR_StructureElement* block = nullptr;
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    // A ground is painted behind the block and does not count as a second one.
    if (IsGround(child)) continue;
    if (block) return nullptr;
    block = child;
  }
  // Only in the editions named here may a figure be the sole block.
  constexpr Editions kPassesFigures = kLiteOnly;
  if (!block || (block->Is(kFigure) && !kPassesFigures[element.GetVersion()])) return nullptr;
  const bool is_column_table = block->Is(kTable) && HasCode(*block, attr::kLRMode, LRMode::kColumn);
  // A group that holds kColumnTable accepts nothing but a table in column mode; any other sole
  // block gives null.
  return holds == Holds::kAnyBlock || is_column_table ? block : nullptr;
}

int CountTypeInChain(const CJXQDFLR_StructureElement& element, StructureType type) {
  int count = 0;
  // The count begins with the element itself, so a column set directly inside another gives 2 for
  // kColumnSet.
  for (const CJXQDFLR_StructureElement* at = &element; at; at = at->GetOwner()) count += at->Is(type);
  return count;
}

// ---- Lines

bool IsSmallInlineItem(const CJXQDFLR_StructureElement& element, float line_height) {
  // With a line height of 10, an item up to about 18 high still counts as part of the lines.
  constexpr double kHighestInLines = 1.8f;
  return (element.Is(kDecoration) ||
          (element.Is(kGroup) && HasCode(element, attr::kLRMode, LRMode::kFigure))) &&
         BoxOf(element).Height() <= kHighestInLines * line_height;
}

bool IsLineItem(const CJXQDFLR_StructureElement& element, float line_height) {
  return element.Is(kLine) || IsSmallInlineItem(element, line_height);
}

StructureList CollectTopmostStructureElementsIf(CJXQDFLR_StructureElement& root,
                                                base::FunctionRef<bool(CJXQDFLR_StructureElement&)> test) {
  // Goes level by level, so the result is not in reading order when hits lie at different depths.
  // The root is tested too and may be the only hit.
  StructureList found, queue{&root};
  for (size_t next = 0; next < queue.size(); ++next) {
    CJXQDFLR_StructureElement& element = *queue[next];
    // What lies inside a hit is not searched, so no element found contains another.
    if (test(element)) {
      found.push_back(&element);
    } else {
      queue.insert(queue.end(), Children(element).begin(), Children(element).end());
    }
  }
  return found;
}

StructureList CollectTopmostLineLikeElements(CJXQDFLR_StructureElement& root, float line_height) {
  return CollectTopmostStructureElementsIf(
      root, [&](const CJXQDFLR_StructureElement& element) { return IsLineItem(element, line_height); });
}

float MeanLineThickness(StructureSpan lines) {
  float sum = 0;
  int count = 0;
  for (const CJXQDFLR_StructureElement* line : lines) {
    // Each line is measured by its own orientation, so upright and turned lines can be averaged
    // together.
    const CJXQDFLR_FloatRange thickness = line->GetOrientation().GetBlockRange(BoxOf(*line));
    if (!thickness.IsValid()) continue;
    sum += thickness.Length();
    ++count;
  }
  // Without a measurable line the default font size stands in, which avoids dividing by zero and
  // gives callers a usable height.
  return count ? sum / static_cast<float>(count) : kDefaultFontSize;
}

float AverageLineThickness(const CJXQDFLR_StructureElement& element) {
  return MeanLineThickness(CollectDescendants(element, kLine));
}

// ---- Painting order

CJXQDFLR_IntRange GetContentIndexRangeIf(const CJXQDFLR_StructureElement& element,
                                         base::FunctionRef<bool(const CJXQDFLR_ContentElement&)> test) {
  // The range spans from the lowest index to the highest, gaps included: contents 3 and 9 give 3
  // up to an end of 10. It stays empty when nothing passes the test.
  CJXQDFLR_IntRange range;
  ForEachContentElement(element, [&](const CJXQDFLR_ContentElement& content) {
    if (test(content)) range.AddIndex(content.GetPageObjectIndex());
  });
  return range;
}

bool RangeEndReaches(CJXQDFLR_RecognizeContext&, CJXQDFLR_IntRange range, CJXQDFLR_IntRange next) {
  // The end lies one past the last index, hence the -1. A range ending with index 7 reaches a next
  // one that begins at 7 or later, so both may share one page object; one that begins at 6 fails.
  return range.end - 1 <= next.begin;
}
bool RangeEndSpanCovered(CJXQDFLR_RecognizeContext& context, CJXQDFLR_IntRange range,
                         CJXQDFLR_IntRange next) {
  return SpanCoveredByContent(context, range.end - 1, next.begin);
}
bool RangeEndReachesAndCovered(CJXQDFLR_RecognizeContext& context, CJXQDFLR_IntRange range,
                               CJXQDFLR_IntRange next) {
  // The order is tested first, so coverage is only asked about for a start that does not lie after
  // its end.
  return RangeEndReaches(context, range, next) && RangeEndSpanCovered(context, range, next);
}

bool ItemsFollowContentOrder(StructureSpan elements, PaintingTest& test) {
  CJXQDFLR_IntRange previous;
  for (const CJXQDFLR_StructureElement* element : elements) {
    const CJXQDFLR_IntRange range = GetContentIndexRangeIf(*element, [](const auto&) { return true; });
    // Elements without content have no place in the painting order. They are skipped, and the next
    // one is compared with the last that had some.
    if (range.IsEmpty()) continue;
    if (!previous.IsEmpty() && !test(element->GetRecognizeContext(), previous, range)) return false;
    previous = range;
  }
  // An empty list fails, but a list whose elements all lack content passes.
  return !elements.empty();
}

// ---- Editing

void DestroyDetachedElements(const StructureList& elements) {
  for (CJXQDFLR_StructureElement* element : elements) {
    // The children are taken off first, so that each element is retired without any.
    TakeChildren(*element);
    Retire(*element);
  }
}

}  // namespace layout
