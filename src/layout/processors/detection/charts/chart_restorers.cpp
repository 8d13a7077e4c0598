// Checks groups of elements that were taken for charts, and keeps the sound ones.

#include <algorithm>

#include "layout/elements/ink/element_color.h"
#include "layout/processors/detection/analyzer_raster.h"
#include "layout/processors/detection/charts/axis_charts.h"
#include "layout/processors/detection/charts/charts.h"
#include "layout/processors/detection/charts/gap_splitting.h"
#include "layout/processors/detection/formulas/formulas.h"
#include "layout/processors/detection/frame_lines.h"

namespace layout {
namespace {

using Groups = std::vector<ElementList>;

// Leaves the groups that pass.
void KeepGroups(Groups& groups, ElementList& left_over, auto test) {
  // The elements of a refused group are handed over before it is erased, so none get lost. `test`
  // runs once for each group, which lets RestoreFlowCharts add up areas in it.
  std::erase_if(groups, [&](const ElementList& group) {
    if (test(group)) return false;
    AppendElements(left_over, group);
    return true;
  });
}

// A coloured rule does not count: grid lines and axes have colours too.
bool HasColor(const CJXQDFLR_ContentElement& element) {
  return !GetElementBox(element).IsRuleLike() && GetElementColor(element);
}

bool AcceptAnySplit(const SplitGroup&) { return true; }

// ---- Axis charts

// Two charts are of about the same size.
bool AreCharts(const SplitGroup& parts) {
  // Two groups of 25 elements or more need no further proof. Smaller ones must each hold at least
  // two paths, and the second must begin with something coloured. Areas of 1000 and 3500 are alike
  // enough, 1000 and 4500 are not.
  constexpr size_t kLeast = 2, kMany = 25;
  constexpr float kMostLarger = 4;
  const auto& [first, second] = parts;
  if (first.size() < kLeast || second.size() < kLeast) return false;
  const float a = BoxOf(first).Area(), b = BoxOf(second).Area();
  // Written as a negation, so that an area that is no number is refused as well.
  if (!(a > 0 && b > 0) || std::max(a, b) > kMostLarger * std::min(a, b)) return false;
  if (first.size() >= kMany && second.size() >= kMany) return true;
  const auto paths = [](const ElementList& part) {
    return std::ranges::count_if(part, &CJXQDFLR_ContentElement::IsPath);
  };
  return paths(first) > 1 && paths(second) > 1 && HasColor(*second.front());
}

// Something with a colour may stand alone, a rule may not.
bool IsNoneALoneRule(const SplitGroup& parts) {
  const auto& [first, second] = parts;
  if (first.size() > 1 && second.size() > 1) return true;
  // SplitAtGap returns no empty part, so there is a first element to look at. If both parts are
  // single elements, the first one decides.
  return HasColor(*(first.size() > 1 ? second : first).front());
}

// Whether a detection of an axis chart stands for this one, alone or with others, and not for much more.
bool IsDetectedChart(const ElementList& group, const Groups& groups, const DetectedBoxes& found) {
  // A detection holds a chart when at least 0.6 of the chart lies in it. The charts it holds must
  // together span more than 0.35 of its area: one chart of 0.2 is too little, but two of that size
  // side by side pass.
  constexpr float kMostlyInside = 0.6f, kLeastShare = 0.35f;
  return std::ranges::any_of(found, [&](const CJXQDFLR_DetectedBox& each) {
    const auto holds = [&](const ElementList& chart) {
      return each.rect.NearlyContains(BoxOf(chart), kMostlyInside);
    };
    if (each.label != CJXQDFLR_DetectedBox::kAxisChart || !holds(group)) return false;
    CJXQDFLR_Rect all;
    for (const ElementList& chart : groups) {
      if (holds(chart)) all.Union(BoxOf(chart));
    }
    return kLeastShare * each.rect.Area() < all.Area();
  });
}

// The full edition cuts only between parts that both look like charts and then wants a detection
// for each; the lite edition cuts more freely and does not look at `found`.
bool RestoreAxisCharts(Groups& groups, ElementList& left_over, const DetectedBoxes& found, Edition edition) {
  constexpr PerEdition<GapLimits> kGaps{.full = {0.05f, 0.5f, 0.12f}, .lite = {0.05f, kAnyGap, 0.08f}};
  const bool is_full = edition == Edition::Full;
  groups = SplitAtGaps(std::move(groups), kGaps[edition], is_full ? AreCharts : IsNoneALoneRule, left_over);
  // Taken before the test below, so a cut is reported even when just one of the parts, or none, is
  // kept.
  const bool was_cut = groups.size() > 1;
  // IsDetectedChart needs the groups as they were after the cut. It cannot read `groups`, from
  // which KeepGroups is erasing while it asks.
  const Groups all = groups;
  KeepGroups(groups, left_over, [&](const ElementList& group) {
    return (!is_full || IsDetectedChart(group, all, found)) && IsAxisChartGroup(group);
  });
  return was_cut;
}

// ---- Flow charts

// Framed text alone is none; a few shapes must hang together.
bool IsFlowChartGroup(const ElementList& group) {
  // A node is a coloured path or image of at least 25 points both ways. Since a node lies within
  // itself, a box with its text is framed text throughout, while a connector outside the boxes
  // makes the group more than that.
  constexpr float kLeastNode = 25;  // points
  constexpr size_t kMany = 26, kLeastPiece = 5;
  std::vector<CJXQDFLR_Rect> nodes;
  for (const CJXQDFLR_ContentElement* element : group) {
    const CJXQDFLR_Rect box = GetElementBox(*element);
    if ((element->IsPath() || element->IsImage()) && box.Width() >= kLeastNode &&
        box.Height() >= kLeastNode && GetElementColor(*element)) {
      nodes.push_back(box);
    }
  }
  const bool is_framed_text = std::ranges::all_of(group, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect own = GetElementBox(*element);
    return std::ranges::any_of(nodes, [&](const auto& node) { return node.NearlyContains(own, kNearlyAll); });
  });
  if (is_framed_text) return false;
  // Below 26 elements the shapes must hang together: either no gap parts them, or one of the
  // pieces has five elements or more.
  if (group.size() >= kMany) return true;
  // The cut is only a trial. The group itself stays whole, so what has no box is not handed on.
  ElementList without_box;
  const Groups pieces = SplitAtGaps({group}, {0.08f, 0.5f, 0.08f}, AcceptAnySplit, without_box);
  return pieces.size() == 1 ||
         std::ranges::any_of(pieces, [](const ElementList& piece) { return piece.size() >= kLeastPiece; });
}

void RestoreFlowCharts(Groups& groups, ElementList& left_over, Edition edition) {
  constexpr PerEdition<size_t> kLeastPart{.full = 6, .lite = 1};
  constexpr PerEdition<float> kWidestGap{.full = 0.5f, .lite = kAnyGap};
  constexpr Editions kTestsShapes = kFullOnly;
  constexpr float kLeastShare = 0.01f, kLeastCovered = 0.3f;
  // `groups` must hold a group here. Its area is taken before the frame is removed and is the
  // measure for both shares below.
  const float area = BoxOf(groups.front()).Area();
  FrameLines lines = SplitFrameLines(groups.front());
  AppendElements(left_over, lines.frame);
  // In the full edition both parts need six elements, so a single box with its text is not cut
  // off.
  const auto accept = [&](const SplitGroup& parts) {
    return std::min(parts.first.size(), parts.second.size()) >= kLeastPart[edition];
  };
  groups = SplitAtGaps({std::move(lines.others)}, {0.1799f, kWidestGap[edition], 0.08f}, accept, left_over);
  float covered = 0;
  // Adds up the areas while it drops specks. Of a region of 100000, groups under 1000 go, and the
  // rest must come to 30000, or the next step releases them too.
  KeepGroups(groups, left_over, [&](const ElementList& group) {
    const float own = BoxOf(group).Area();
    covered += kLeastShare * area > own ? 0 : own;
    return kLeastShare * area <= own;
  });
  const bool is_sparse = kLeastCovered * area > covered;
  // A second pass is needed, since `covered` is known only after the first has seen all groups.
  KeepGroups(groups, left_over, [&](const ElementList& group) {
    return !is_sparse && (!kTestsShapes[edition] || IsFlowChartGroup(group));
  });
}

// ---- Pie charts and chemical formulas

// The lite edition cuts pies apart; the full one asks whether it is a pie.
void RestorePieCharts(Groups& groups, ElementList& left_over, Edition edition) {
  constexpr float kMostRules = 0.77f;
  if (edition == Edition::Lite) {
    // Each gap that is wide enough is cut, so single elements may split off; the next line lets go
    // of them.
    groups = SplitAtGaps(std::move(groups), {0.05f, kAnyGap, 0.08f}, AcceptAnySplit, left_over);
    return KeepGroups(groups, left_over, [](const ElementList& group) { return group.size() > 1; });
  }
  // Of ten paths up to seven may be rules; with eight it is more likely a table or a drawing of
  // lines. A group without paths passes if it has two elements.
  KeepGroups(groups, left_over, [&](const ElementList& group) {
    const auto paths = std::ranges::count_if(group, &CJXQDFLR_ContentElement::IsPath);
    const auto rules = std::ranges::count_if(
        group, [](const auto* element) { return element->IsPath() && BoxOf(*element).IsRuleLike(); });
    return group.size() > 1 && static_cast<float>(rules) <= kMostRules * static_cast<float>(paths);
  });
}

void RestoreChemicalFormulas(Groups& groups, ElementList& left_over, Edition edition) {
  constexpr Editions kMayBeImage = kFullOnly;
  KeepGroups(groups, left_over, [&](const ElementList& group) {
    const auto texts = std::ranges::count_if(group, &CJXQDFLR_ContentElement::IsText);
    const auto paths = std::ranges::count_if(group, &CJXQDFLR_ContentElement::IsPath);
    const auto images = std::ranges::count_if(group, &CJXQDFLR_ContentElement::IsImage);
    // Three elements of one kind are enough, while two texts with two paths are not. The full
    // edition also takes a formula that is a single image.
    return std::max({texts, paths, images}) > 2 ||
           (kMayBeImage[edition] && texts + paths == 0 && images == 1);
  });
}

}  // namespace

bool RestoreCharts(DetectedLeaf& leaf, const DetectedBoxes& found) {
  const Edition edition = leaf.edition();
  bool has_cut_charts = false;
  std::vector<DetectedRegion> restored;
  for (DetectedRegion& region : leaf.regions) {
    if (region.elements.empty()) continue;
    // Each of the functions below starts from one group that is not empty; RestoreFlowCharts reads
    // it unchecked.
    Groups groups{std::move(region.elements)};
    switch (region.kind) {
      case Decoration::kAxisChart:
        // With |= the call is made for each axis chart, even when an earlier one was cut.
        has_cut_charts |= RestoreAxisCharts(groups, leaf.loose, found, edition);
        break;
      case Decoration::kFlowChart:
        RestoreFlowCharts(groups, leaf.loose, edition);
        break;
      case Decoration::kPieChart:
        RestorePieCharts(groups, leaf.loose, edition);
        break;
      case Decoration::kChemFormula:
        RestoreChemicalFormulas(groups, leaf.loose, edition);
        break;
      case Decoration::kFormula:
        AppendElements(leaf.loose, RestoreFormulaGroups(groups, edition));
        break;
      default:
        break;
    }
    // One region may become several of its kind, or none. Kinds without a case above pass
    // unchanged.
    for (ElementList& group : groups) restored.push_back({region.kind, std::move(group)});
  }
  // The elements were moved out of the old regions, so the list has to be replaced as a whole.
  leaf.regions = std::move(restored);
  return has_cut_charts;
}

}  // namespace layout
