// The lines between the columns of a table that has none drawn: gaps, and separators in them.

#include <algorithm>
#include <tuple>

#include "layout/basics/range_checks.h"
#include "layout/processors/column_tables/block_tables.h"

namespace layout {
namespace {

using enum CJXQDFLR_CPGridLine::Flag;

// A gap that nothing marks carries only kPartlyInvisible, so it counts as hidden here.
bool IsVisible(const CJXQDFLR_CPGridLine& line) { return line.flags & (kFromSeparator | kHasSegments); }

// Lines on Axis::X go from left to right, the others from the top down, which is why the
// comparison is turned round for them. MergeGridLines walks two lists side by side and depends on
// this order.
void SortGridLines(std::vector<CJXQDFLR_CPGridLine>& lines) {
  const auto key = [](const CJXQDFLR_CPGridLine& line) {
    return std::tuple(line.band.lo, line.band.hi, line.position.lo, line.position.hi);
  };
  std::ranges::stable_sort(lines, [&](const auto& a, const auto& b) {
    return a.axis == Axis::X ? key(a) < key(b) : key(b) < key(a);
  });
}

// Wholly, in the order in which lines are sorted.
bool ComesAfter(const CJXQDFLR_CPGridLine& line, const CJXQDFLR_CPGridLine& other) {
  // Bands that merely touch count as apart. If neither line comes after the other, their bands
  // share a stretch and the two have to be joined.
  return line.axis == Axis::X ? line.band.lo >= other.band.hi : other.band.lo >= line.band.hi;
}
bool ReachesBeyond(const CJXQDFLR_CPGridLine& line, const CJXQDFLR_CPGridLine& other) {
  return line.axis == Axis::X ? line.band.hi > other.band.hi : line.band.lo < other.band.lo;
}

std::optional<CJXQDFLR_CPGridLine> JoinGridLines(const CJXQDFLR_CPGridLine& a, const CJXQDFLR_CPGridLine& b,
                                                 float tolerance) {
  CJXQDFLR_CPGridLine line = IsVisible(b) && !IsVisible(a) ? b : a;
  if (IsVisible(a) == IsVisible(b)) {
    line.band = a.band.Intersection(b.band);
    if (IsVisible(a)) {
      line.position = a.position.United(b.position);
      // The bands may share less than the two positions cover, and the check at the end wants the
      // position inside the band.
      line.band.Union(line.position);
    } else {
      line.position = a.position.Intersection(b.position).Intersection(line.band);
    }
  }
  // The flags add up, so a separator that absorbed a gap is still visible and wins over the next
  // gap as well.
  line.flags = a.flags | b.flags;
  line.elements = a.elements;
  line.elements.insert(line.elements.end(), b.elements.begin(), b.elements.end());
  line.segments = a.segments;
  line.segments.insert(line.segments.end(), b.segments.begin(), b.segments.end());
  // The width limit also holds for a single separator that met a gap, not just for two separators
  // joined.
  if (!line.band.Contains(line.position) || (IsVisible(line) && line.position.Length() > tolerance))
    return std::nullopt;
  return line;
}

// ---- The gaps between columns

enum class Search : uint8_t { kGoesOn, kEndsHere, kFails };

// Between the children of one set. A separator takes the place of the gaps beside it.
CJXQDFLR_CPGridLineList CollectChildSeparators(const CJXQDFLR_StructureElement& set,
                                               WritingDirection direction) {
  CJXQDFLR_CPGridLineList list;
  const CJXQDFLR_StructureElement* previous = nullptr;
  for (CJXQDFLR_StructureElement* child : Children(set)) {
    const CJXQDFLR_FloatRange extent = BoxOf(*child).Horizontal();
    if (IsSeparatorBlock(*child, direction)) {
      list.lines.push_back(SeparatorLine(Axis::X, extent, *child));
      // Without this the next child would also yield a gap that reaches across the separator.
      // Children A, separator, B, C give the separator and the gap from B to C.
      previous = nullptr;
      continue;
    }
    if (previous)
      list.lines.push_back(HiddenLine(Axis::X, FloatRangeGapBetween(BoxOf(*previous).Horizontal(), extent)));
    previous = child;
  }
  return list;
}

// The result tells FindColumnSeparators what to do with the children of the element: look into
// them, leave them out, or give up on the whole table.
Search AddSeparatorsOf(CJXQDFLR_StructureElement& element, CJXQDFLR_CPGridLineList& lines) {
  if (Children(element).empty() || !HasCode(element, attr::kLRMode, LRMode::kColumn))
    return Search::kEndsHere;
  const WritingDirection direction = GetColumnWritingMode(element);
  if (direction != WritingDirection::kLeftToRight) return Search::kFails;
  // A child with a row span means that no lines are taken from this level. The search still goes
  // down if no child has a column span.
  if (!ChildrenAllLackRowSpan(element))
    return ChildrenAllLackColumnSpan(element) ? Search::kGoesOn : Search::kEndsHere;
  if (ChildrenOverlapAlongInline(element, direction)) return Search::kEndsHere;
  return MergeGridLines(lines, CollectChildSeparators(element, direction)) ? Search::kGoesOn : Search::kFails;
}

}  // namespace

CJXQDFLR_CPGridLine HiddenLine(Axis axis, const CJXQDFLR_FloatRange& position) {
  CJXQDFLR_CPGridLine line;
  line.axis = axis;
  // The line could run anywhere in the gap, so band and position are the same.
  line.flags = kPartlyInvisible;
  line.position = line.band = position;
  return line;
}

CJXQDFLR_CPGridLine SeparatorLine(Axis axis, const CJXQDFLR_FloatRange& position,
                                  CJXQDFLR_StructureElement& separator) {
  CJXQDFLR_CPGridLine line;
  line.axis = axis;
  line.flags = kFromSeparator;
  line.position = position;
  // The margin lets separators of two blocks match although they are not exactly in line, while
  // the position keeps the true extent.
  line.band = position.Inflated(kLineMargin, kLineMargin);
  line.elements = {&separator};
  return line;
}

CJXQDFLR_FloatRange EdgeOfLine(const CJXQDFLR_CPGridLine& line) {
  // A gap shrinks to its middle, 100 to 120 becoming 110, whereas a separator keeps its width, so
  // that text reaching into it is noticed later.
  return IsVisible(line) ? line.position : CJXQDFLR_FloatRange::At(line.position.Center());
}

// Walks both sorted lists in step. Lines whose bands overlap are joined, and those without a
// partner are kept from either list. If any pair can't be joined the result is false, and `lines`
// then keeps its own lines, though perhaps sorted.
bool MergeGridLines(CJXQDFLR_CPGridLineList& lines, CJXQDFLR_CPGridLineList other) {
  const auto has_place = [](const CJXQDFLR_CPGridLine& line) {
    return line.band.IsValid() && line.position.IsValid();
  };
  if (!std::ranges::all_of(lines.lines, has_place) || !std::ranges::all_of(other.lines, has_place))
    return false;
  SortGridLines(lines.lines);
  SortGridLines(other.lines);

  std::vector<CJXQDFLR_CPGridLine> merged;
  auto next = other.lines.begin();
  bool is_joined = false;  // `next`, with a line before
  const auto advance = [&] {
    ++next;
    is_joined = false;
  };
  for (const CJXQDFLR_CPGridLine& line : lines.lines) {
    bool has_partner = false;
    while (next != other.lines.end() && !ComesAfter(*next, line)) {
      if (ComesAfter(line, *next)) {
        if (!is_joined) merged.push_back(*next);
        advance();
        continue;
      }
      const std::optional<CJXQDFLR_CPGridLine> both = JoinGridLines(line, *next, lines.merge_tolerance);
      if (!both) return false;
      merged.push_back(*both);
      has_partner = true;
      // A wide line can meet several narrower ones, so it stays `next` for the following line.
      // With bands 0 to 10 and 12 to 20 in `lines`, a gap from 5 to 15 yields 5 to 10 and 12 to
      // 15.
      if (ReachesBeyond(*next, line)) {
        is_joined = true;
        break;
      }
      advance();
    }
    if (!has_partner) merged.push_back(line);
  }
  // A line still waiting for more partners is already in the result, and the insertion below would
  // add it again on its own.
  if (is_joined) advance();
  merged.insert(merged.end(), next, other.lines.end());
  lines.lines = std::move(merged);
  return true;
}

std::optional<CJXQDFLR_RangeList> FindColumnSeparators(const TextBlocks& blocks) {
  constexpr float kOutside = 0.0001f;
  CJXQDFLR_Rect all;
  std::vector<CJXQDFLR_StructureElement*> open;
  for (const TextBlock& block : blocks) {
    all.Union(BoxOf(*block.outer));
    open.push_back(block.inner);
  }
  CJXQDFLR_CPGridLineList list;
  // The outer edges are lines too, set just outside the blocks so that text at the very edge still
  // lies between two separators.
  for (const float side : {all.left - kOutside, all.right + kOutside}) {
    CJXQDFLR_CPGridLine& line = list.lines.emplace_back(HiddenLine(Axis::X, CJXQDFLR_FloatRange::At(side)));
    line.band = line.position.Inflated(kLineMargin, kLineMargin);
  }
  // Goes level by level, the blocks first and then their children. The index is needed because
  // `open` grows inside the loop, which would invalidate iterators.
  for (size_t next = 0; next < open.size(); ++next) {
    const Search search = AddSeparatorsOf(*open[next], list);
    if (search == Search::kFails) return std::nullopt;
    if (search == Search::kEndsHere) continue;
    const StructureSpan children = Children(*open[next]);
    open.insert(open.end(), children.begin(), children.end());
  }
  CJXQDFLR_RangeList separators;
  for (const CJXQDFLR_CPGridLine& line : list.lines) separators.InsertRange(EdgeOfLine(line));
  // The two outer lines alone enclose a single column, so at least one more is needed.
  return separators.Count() > 2 ? std::optional(separators) : std::nullopt;
}

}  // namespace layout
