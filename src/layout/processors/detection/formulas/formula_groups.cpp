// Frees detected formulas from words, numbers and rules that were caught at their edges.

#include <algorithm>
#include <deque>

#include "layout/elements/text_element.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/processors/detection/formulas/formulas.h"
#include "layout/processors/detection/frame_lines.h"

namespace layout {
namespace {

// Words in a line, numbers in a row: nothing of that is a formula by itself. False when one has no box.
bool AllHorizontallyDisjoint(ElementSpan elements) {
  std::vector<CJXQDFLR_Rect> boxes = BoxesOf(elements);
  if (std::ranges::any_of(boxes, &CJXQDFLR_Rect::IsInvalid)) return false;
  std::ranges::sort(boxes, {}, &CJXQDFLR_Rect::left);
  // NaN stands for no box yet, and the negated comparison below lets the first box replace it.
  // Boxes at 0 to 10 and 12 to 20 are disjoint; 0 to 10 and 8 to 20 are not.
  CJXQDFLR_FloatRange last{kNaN, kNaN};
  return std::ranges::none_of(boxes, [&](const CJXQDFLR_Rect& box) {
    const bool overlaps = last.Intersects(box.Horizontal());
    if (!(box.right <= last.hi)) last = box.Horizontal();
    return overlaps;
  });
}

// ---- What a detection has caught at the edges

bool IsHan(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  return text && IsHanButNoOperator(text->GetCharCodePoint(text->GetCharIntRange().begin));
}

// The Chinese text from one side on, up to the first other thing. Characters are elements of their own here.
bool TrimHanFromEdge(ElementList& group, ElementList& removed, Side side) {
  const bool is_low = side == LowSide(AxisOf(side));
  // Brings the outermost element to the front: for the right side, edges 50 and 80 become -50 and
  // -80, so 80 comes first. What has no edge goes last, as NaN would break the ordering that
  // sorting requires.
  std::ranges::stable_sort(group, {}, [&](const CJXQDFLR_ContentElement* element) {
    const float edge = BoxOf(*element).Edge(side);
    return std::isnan(edge) ? HUGE_VALF : is_low ? edge : -edge;
  });
  const auto end = std::ranges::find_if_not(group, [](const auto* element) { return IsHan(*element); });
  if (end == group.begin()) return false;
  removed.insert(removed.end(), group.begin(), end);
  group.erase(group.begin(), end);
  return true;
}

// Sums the closed frames: 85 of a group's 100 make it a table, 80 do not.
bool IsRuledTable(ElementSpan group) {
  constexpr float kMostOfIt = 0.8f;
  float area = 0;
  for (const CJXQDFLR_Rect& frame : FindRuledFrames(group)) area += frame.Area();
  return area > kMostOfIt * BoxOf(group).Area();
}

// A rule at the foot of the group underlines it.
bool TrimUnderlines(ElementList& group, ElementList& removed) {
  const float foot = BoxOf(group).bottom;
  // A rule of height 1 goes when its bottom is less than 1.5 above the foot. A fraction's bar
  // stays, as the denominator puts the foot further down.
  const ElementList underlines = TakeElements(group, [&](const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_Rect box = BoxOf(element);
    return box.IsRuleLike() && box.Width() > box.Height() && 1.5f * box.Height() > box.bottom - foot;
  });
  AppendElements(removed, underlines);
  return !underlines.empty();
}

// Repeats because each trimming can uncover another edge; a round that changes nothing ends it.
// `return` keeps what is left as a formula, `break` gives up the whole group. An empty `group`
// tells the caller that nothing remains.
void TrimFormulaGroup(ElementList& group, ElementList& removed, Edition edition) {
  constexpr Editions kKnowsTables = kFullOnly;
  for (bool has_changed = true; has_changed && !group.empty();) {
    has_changed = false;
    for (const Side side : {Side::Left, Side::Right, Side::Bottom, Side::Top}) {
      has_changed |= TrimHanFromEdge(group, removed, side);
    }
    if (group.empty()) return;
    if (kKnowsTables[edition] && IsRuledTable(group)) break;
    has_changed |= TrimUnderlines(group, removed);
    // Asked only after the underlines are gone: one that spans the words above it would make them
    // count as overlapping.
    if (AllHorizontallyDisjoint(group)) break;
    if (!has_changed) return;
  }
  AppendElements(removed, std::exchange(group, {}));
}

// ---- One above the other

// The height of a character, or what stands for it among graphics.
float TypicalSize(ElementSpan group) {
  // Averages over characters, not elements: a text 30 long with 3 characters counts 10. Text
  // decides when twice its characters exceed the paths, so 3 characters outweigh 5 paths but not
  // 6.
  float text_size = 0, path_size = 0;
  int characters = 0, paths = 0;
  for (const CJXQDFLR_ContentElement* element : group) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (box.IsInvalid()) continue;
    if (const CJXQDFLR_TextElement* text = AsTextElement(element)) {
      text_size += box.LongSide();
      characters += text->GetCharCount();
    } else if (element->IsPath()) {
      path_size += box.Height();
      ++paths;
    }
  }
  if (characters > 0 && 2 * characters > paths) return text_size / static_cast<float>(characters);
  return paths > 0 ? path_size / static_cast<float>(paths) : kDefaultFontSize;
}

struct FormulaParts {
  ElementList lower, upper;
};

// At the widest gap, unless a fraction's bar is near it.
std::optional<FormulaParts> SplitFormulaGroup(ElementSpan group, Edition edition) {
  // Tries the widest gap only; when that one fails, narrower gaps are not looked at. With
  // characters of 10 it must be at least 5.3.
  constexpr Editions kKeepsSmallParts = kFullOnly;
  constexpr float kWide = 0.53f, kNear = 0.33f, kLeastPart = 0.1f;
  const CJXQDFLR_RangeList rows = ProjectBoxes(group, Axis::Y);
  const int index = rows.ExtremeGapIndex(Extreme::kLargest);
  if (index < 0) return std::nullopt;
  const CJXQDFLR_FloatRange gap = rows.GapAt(index), all = rows.Extent();
  if (gap.Length() < kWide * TypicalSize(group)) return std::nullopt;

  FormulaParts parts;
  for (CJXQDFLR_ContentElement* element : group) {
    // What has no box stays with the upper part.
    (BoxOf(*element).Vertical().Center() < gap.Center() ? parts.lower : parts.upper).push_back(element);
  }
  const CJXQDFLR_Rect lower = BoxOf(parts.lower), upper = BoxOf(parts.upper), whole = BoxOf(group);
  // For rows from 10 to 80 with the gap at 40 to 50, this reaches from 30.1 to 59.9, about a third
  // into either part.
  const CJXQDFLR_FloatRange near{gap.lo - kNear * (gap.lo - all.lo), gap.hi + kNear * (all.hi - gap.hi)};
  const bool has_small_part =
      kKeepsSmallParts[edition] && std::min(lower.Area(), upper.Area()) < kLeastPart * whole.Area();
  // The bar must span one of the parts from end to end, except where the full edition sees a part
  // below a tenth of the area: then any rule near the gap will do.
  const bool is_fraction = std::ranges::any_of(group, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    return box.IsRuleLike() && near.Contains(box.Vertical()) &&
           (has_small_part || box.Horizontal().Contains(lower.Horizontal()) ||
            box.Horizontal().Contains(upper.Horizontal()));
  });
  return is_fraction ? std::nullopt : std::optional(std::move(parts));
}

bool HasBarInMiddle(ElementSpan group) {
  const CJXQDFLR_Rect whole = BoxOf(group);
  // A group 20 high that starts at 100 has its middle from 109 to 113.
  const CJXQDFLR_FloatRange middle{whole.bottom + 0.45f * whole.Height(),
                                   whole.bottom + 0.65f * whole.Height()};
  return std::ranges::any_of(group, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    const float centre = box.Vertical().Center();
    return box.IsRuleLike() && centre >= middle.lo && centre <= middle.hi;
  });
}

}  // namespace

ElementList RestoreFormulaGroups(std::vector<ElementList>& groups, Edition edition) {
  constexpr Editions kMayStayWhole = kFullOnly;
  ElementList removed;
  std::vector<ElementList> restored;
  // Halves go to the back of the queue and are trimmed again, since the cut gives them new edges.
  // The result is thus not in the order of the input: the halves follow the groups still waiting.
  for (std::deque<ElementList> queue(groups.begin(), groups.end()); !queue.empty(); queue.pop_front()) {
    ElementList group = queue.front();
    TrimFormulaGroup(group, removed, edition);
    if (group.empty()) continue;
    std::optional<FormulaParts> parts = SplitFormulaGroup(group, edition);
    // A rule near mid-height keeps the group whole in the full edition, even where a split was
    // found.
    if (!parts || (kMayStayWhole[edition] && (AllHorizontallyDisjoint(group) || HasBarInMiddle(group)))) {
      restored.push_back(std::move(group));
    } else {
      queue.push_back(std::move(parts->lower));
      queue.push_back(std::move(parts->upper));
    }
  }
  groups = std::move(restored);
  return removed;
}

}  // namespace layout
