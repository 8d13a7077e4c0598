/*
 * Narrows the elements of a page down to those that may form its header or footer. Dense paintings
 * go first, then whatever lies on the body's side of a long rule with a shape under it, then the
 * lines of frames and grids, and at last what lies mostly outside the strip. Each step works on
 * the list that the one before has left. Lines are ruled out by the index of their page object,
 * which the three exclusion steps gather in one shared set.
 */
#include "layout/processors/cross_page/band_candidates.h"

#include <map>
#include <unordered_set>

#include "layout/elements/element_access.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/page_object_readers.h"
#include "layout/processors/cross_page/page_tree.h"

namespace layout {
namespace {

// ---- Pictures painted as many shapes

bool IsInKeptFigure(const CJXQDFLR_ContentElement& path) {
  const CJXQDFLR_StructureElement* owner = path.GetOwner();
  if (!owner || !owner->Is(StructureType::kFigure)) return false;
  const Decoration kind = owner->GetAttr(attr::kDecoration);
  return kind == Decoration::kAxisChart || kind == Decoration::kFlowChart || kind == Decoration::kPieChart;
}

bool IsBrightColor(Argb color) {
  return (color >> 16 & 0xFF) > 100 || (color >> 8 & 0xFF) > 100 || (color & 0xFF) > 100;
}

bool CoversHalf(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  // The smaller box sets the measure, so a small shape on a large one counts. A box without area
  // never does.
  return a.Intersection(b).Area() > 0.5f * std::min(a.Area(), b.Area());
}

// Whether hardly ever a shape lies beside those before it, or has another colour.
bool IsOnePainting(const ElementList& run) {
  constexpr int kMaxBreaks = 3;
  std::optional<Argb> color = GetPathFillColor(*run.front()->link());
  if (!color) return false;
  CJXQDFLR_Rect covered = BoxOf(*run.front());
  int breaks = 0;
  for (const CJXQDFLR_ContentElement* path : run) {
    // The first shape has already set the colour, and shapes without a fill are passed over.
    const std::optional<Argb> own = path == run.front() ? std::nullopt : GetPathFillColor(*path->link());
    if (!own) continue;
    const CJXQDFLR_Rect box = BoxOf(*path);
    if (!CoversHalf(covered, box)) {
      covered = box;
    } else if (*own == *color && IsBrightColor(*color)) {
      covered.Union(box);
      continue;
    } else {
      // A dark shape gets here in the same colour too. A run of filled black shapes thus has four
      // breaks at its fifth and is no painting.
      color = own;
    }
    if (++breaks > kMaxBreaks) return false;
  }
  return true;
}

// ---- Rules that end the strip

bool IsHorizontalRule(const CJXQDFLR_Rect& box) {
  return box.IsRuleLike() &&
         CJXQDFLR_Segment{{box.left, box.top}, {box.right, box.bottom}}.IsHorizontalLine();
}

// The vertical centres of all rules, ascending.
using RuleHeights = std::vector<float>;

// A line of a double rule across the page, among the first things painted.
bool IsOfDoubleRule(const CJXQDFLR_ContentElement& rule, const RuleHeights& heights, int first_text,
                    float page_width) {
  const CJXQDFLR_Rect box = BoxOf(rule);
  const int index = rule.GetPageObjectIndex();
  // A rule with an index of 6 or more does not count, nor does one painted before the first text.
  if (index >= 6 || index <= first_text || !(box.Width() > 0.6f * page_width)) return false;
  const float height = box.Vertical().Center();
  const auto has_rule_between = [&](float low, float high) {
    const auto found = std::ranges::upper_bound(heights, low);
    return found != heights.end() && *found < high;
  };
  // The 0.3 keeps a rule from finding itself. Of rules at 700 and 700.6 each finds the other,
  // since 700.6 lies between 700.3 and 701.
  return has_rule_between(height - 1, height - 0.3f) || has_rule_between(height + 0.3f, height + 1);
}

// ---- Frames and grids

bool IsLinePath(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_Rect box = BoxOf(element);
  return element.IsPath() &&
         (box.IsRuleLike() || (box.LongSide() > 25 * box.ShortSide() && box.ShortSide() > 10));
}

using ObjectIndices = std::unordered_set<int>;

bool IsFrame(const ElementList& lines) {
  const CJXQDFLR_Rect all = BoxOf(lines);
  int horizontal = 0, vertical = 0;
  for (const CJXQDFLR_ContentElement* line : lines) {
    const CJXQDFLR_Rect box = BoxOf(*line);
    // Pieces of up to 5 points both ways count on neither side. A line wider than that has to span
    // the whole frame, however tall it is.
    if (box.Width() > 5) {
      if (!(std::fabs(all.Width() - box.Width()) < 2)) return false;
      ++horizontal;
    } else if (box.Height() > 5) {
      if (!(std::fabs(all.Height() - box.Height()) < 2)) return false;
      ++vertical;
    }
  }
  return horizontal == 2 && vertical == 2;
}

bool AllWithin(const ElementList& lines, const CJXQDFLR_Rect& strip) {
  return std::ranges::all_of(lines, [&](const auto* line) { return strip.Contains(BoxOf(*line)); });
}

void ExcludeObjectsOf(const ElementList& lines, ObjectIndices& excluded) {
  for (const CJXQDFLR_ContentElement* line : lines) excluded.insert(line->GetPageObjectIndex());
}

void ExcludeFrames(const ElementList& lines, const CJXQDFLR_Rect& strip, ObjectIndices& excluded) {
  for (const ElementList& run : GroupElementsByExactIndexRuns(lines)) {
    if (run.size() != 4) continue;
    ObjectIndices objects;
    ExcludeObjectsOf(run, objects);
    // The four lines must come from one object or from four; other mixes are left alone. A frame
    // that lies wholly in the strip stays.
    const bool is_regular = objects.size() == 1 || objects.size() == 4;
    if (is_regular && IsFrame(run) && !AllWithin(run, strip)) ExcludeObjectsOf(run, excluded);
  }
}

void ExcludeDrawingsOfManyLines(const ElementList& lines, const CJXQDFLR_Rect& strip,
                                ObjectIndices& excluded) {
  std::map<int, ElementList> by_object;
  for (CJXQDFLR_ContentElement* line : lines) by_object[line->GetPageObjectIndex()].push_back(line);
  for (const auto& [object, own] : by_object) {
    const float length = BoxOf(*own.front()).LongSide();
    // Four or more lines of one object count as a drawing when one of them differs from the first
    // by more than 1 in length.
    const bool are_alike = std::ranges::all_of(
        own, [&](const auto* line) { return std::fabs(BoxOf(*line).LongSide() - length) <= 1; });
    if (own.size() >= 4 && !are_alike && !AllWithin(own, strip)) excluded.insert(object);
  }
}

void ExcludeGrids(const ElementList& lines, ObjectIndices& excluded) {
  ElementList horizontal;
  std::vector<CJXQDFLR_Rect> vertical;
  for (CJXQDFLR_ContentElement* line : lines) {
    const CJXQDFLR_Rect box = BoxOf(*line);
    if (box.IsInvalid()) continue;
    if (box.Width() > box.Height()) {
      horizontal.push_back(line);
    } else {
      vertical.push_back(box);
    }
  }
  // A rule must cross more uprights than this. Eight uprights give 7, so all eight are needed; two
  // give 3, which they cannot exceed; thirty give 10.
  const int most_crossings = std::min(std::max(static_cast<int>(vertical.size()) - 1, 3), 10);
  // Sorted from the bottom, so the loop below can stop at the first upright that begins above the
  // rule.
  std::ranges::sort(vertical, {}, &CJXQDFLR_Rect::bottom);
  for (const CJXQDFLR_ContentElement* line : horizontal) {
    const CJXQDFLR_Rect box = BoxOf(*line);
    int crossings = 0;
    for (const CJXQDFLR_Rect& other : vertical) {
      if (other.bottom > box.top || crossings > most_crossings) break;
      crossings += box.Intersects(other);
    }
    if (crossings > most_crossings) excluded.insert(line->GetPageObjectIndex());
  }
}

}  // namespace

ElementList CollectBandCandidates(const PageFrame& page, PageBand band) {
  const CJXQDFLR_Rect& strip = band.Strip(page);
  ElementList candidates = DropDensePathRuns(CollectPageContentElements(page.root, SetAside::kLeftOut));
  NarrowBandAtRules(page, band, candidates);
  ExcludeFrameAndGridLines(candidates, strip);
  // Comes last, as the steps for frames and grids need the lines outside the strip as well.
  std::erase_if(candidates, [&](const auto* element) { return !LiesMostlyIn(strip, BoxOf(*element)); });
  return candidates;
}

ElementList DropDensePathRuns(const ElementList& elements) {
  constexpr size_t kManyElements = 200, kDenseRun = 100;
  // Short lists are returned as they are, invalid boxes included.
  if (elements.size() < kManyElements) return elements;
  ElementList kept, paths;
  for (CJXQDFLR_ContentElement* element : elements) {
    if (BoxOf(*element).IsInvalid()) continue;
    (element->IsPath() && !IsInKeptFigure(*element) ? paths : kept).push_back(element);
  }
  for (const ElementList& run : GroupElementsByExactIndexRuns(paths)) {
    // A run goes only if it is both dense and one painting.
    if (run.size() < kDenseRun || !IsOnePainting(run)) kept.insert(kept.end(), run.begin(), run.end());
  }
  return kept;
}

void NarrowBandAtRules(const PageFrame& page, PageBand band, ElementList& candidates) {
  ElementList rules, shapes;
  int first_text = -1;
  for (CJXQDFLR_ContentElement* element : candidates) {
    if (element->IsPath()) (IsHorizontalRule(BoxOf(*element)) ? rules : shapes).push_back(element);
    if (element->IsText() && first_text < 0) first_text = element->GetPageObjectIndex();
  }

  RuleHeights heights;
  for (const CJXQDFLR_ContentElement* rule : rules) heights.push_back(BoxOf(*rule).Vertical().Center());
  std::ranges::sort(heights);
  CJXQDFLR_RangeList rows;
  for (const CJXQDFLR_ContentElement* rule : rules) {
    // Double rules make no row, so they alone cannot bring about the two rows needed below.
    if (!IsOfDoubleRule(*rule, heights, first_text, page.page_box.Width()))
      rows.InsertRange(BoxOf(*rule).Vertical());
  }
  if (rows.Count() < 2) return;
  // Rows ascend, so the topmost is at the back.
  const CJXQDFLR_FloatRange outermost = band.IsHeader() ? rows.Back() : rows.Front();
  CJXQDFLR_FloatRange extent;
  for (const CJXQDFLR_ContentElement* rule : rules) {
    // Pieces of a broken rule count together, gaps included. On a page 600 wide they must reach
    // across at least 180.
    if (outermost.Contains(BoxOf(*rule).Vertical())) extent.Union(BoxOf(*rule).Horizontal());
  }
  if (!(extent.Length() >= 0.3f * page.page_box.Width())) return;
  const bool has_shape = std::ranges::any_of(shapes, [&](const CJXQDFLR_ContentElement* shape) {
    // A shape hangs from the rule when its outer edge lies at the rule's height.
    return outermost.ContainsValue(band.Outer(BoxOf(*shape)));
  });
  if (!has_shape) return;

  // The region starts at the rule's outer side. With a header's rule from 740 to 741, only what
  // lies mostly above 741 stays, so the rule itself goes as well.
  CJXQDFLR_Rect region = page.page_box;
  (band.IsHeader() ? region.bottom : region.top) = band.IsHeader() ? outermost.hi : outermost.lo;
  if (region.IsInvalid()) return;
  std::erase_if(candidates, [&](const auto* element) { return !LiesMostlyIn(region, BoxOf(*element)); });
}

void ExcludeFrameAndGridLines(ElementList& candidates, const CJXQDFLR_Rect& strip) {
  ElementList lines;
  std::ranges::copy_if(candidates, std::back_inserter(lines),
                       [](const auto* element) { return IsLinePath(*element); });
  ObjectIndices excluded;
  ExcludeFrames(lines, strip, excluded);
  ExcludeDrawingsOfManyLines(lines, strip, excluded);
  ExcludeGrids(lines, excluded);
  // Works by page object, so everything else of an object goes with its lines.
  std::erase_if(candidates,
                [&](const auto* element) { return excluded.contains(element->GetPageObjectIndex()); });
}

}  // namespace layout
