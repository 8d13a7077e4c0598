/*
 * Moves loose text and paths of a page leaf into the chart and figure regions they belong to.
 * CollectTexts sorts the loose elements into texts and paths, lets figures, flow charts, axis
 * charts and pies take from them in that order, and puts the rest back into the leaf. What one
 * pass takes is gone for the next, so the order decides who gets a text that fits two regions. For
 * axis charts and pies the regions leave the leaf as groups, are merged and labelled in turns, and
 * come back as regions. Both kinds share one collector, so a body size measured for the first
 * stays in force if the second finds none.
 */
#include "layout/processors/detection/charts/texts/chart_texts.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "layout/processors/detection/analyzer_raster.h"
#include "layout/processors/detection/charts/gap_splitting.h"
#include "layout/processors/detection/charts/texts/chart_labels.h"
#include "layout/processors/detection/frame_lines.h"

namespace layout {
namespace {

using Groups = std::vector<ElementList>;

// What differs between charts on axes and pies.
struct ChartTextRule {
  Decoration kind;
  float widening;     // of the charts that may be one
  bool must_overlap;  // else they need only be near
  float body_margin;  // text that differs less from that around is no label
  bool has_legend;    // in a flat frame below
};
// Only the full edition looks for framed legends; the same flag also lets it give back fringe
// words and take paths that stick out a little.
constexpr PerEdition<ChartTextRule> kAxisRule{.full = {Decoration::kAxisChart, 0.2f, true, 0.96f, true},
                                              .lite = {Decoration::kAxisChart, 0.2f, true, 0.96f, false}};
// Only the full edition joins pies that merely stand near each other. The lite one asks for
// overlapping ranges, as with axis charts.
constexpr PerEdition<ChartTextRule> kPieRule{.full = {Decoration::kPieChart, 0.3f, false, 0.99f, false},
                                             .lite = {Decoration::kPieChart, 0.3f, true, 0.99f, false}};

// ---- Sizes

// Counts a size with all that are close to it. The most frequent one wins, the smallest among equals; 0 for
// none.
class SizeTally {
 public:
  explicit SizeTally(float tolerance) : tolerance_(tolerance) {}

  // The first size of a cluster stays its key, and one size may count for several keys. With a
  // tolerance of 0.5, the sizes 9, 9.4 and 9.6 give the keys 9 (twice) and 9.6 (once), and a
  // following 9.3 raises both.
  void Add(float size) {
    // 0 is the collector's answer for an element without a size and must not win the vote.
    if (size == 0) return;
    bool is_counted = false;
    for (auto& [each, count] : counts_) {
      if (std::abs(each - size) >= tolerance_) continue;
      ++count;
      is_counted = true;
    }
    if (!is_counted) counts_[size] = 1;
  }
  float MostFrequent() const {
    // The map runs upwards and max_element keeps the first maximum, which is what makes the
    // smallest size win a tie.
    const auto found = std::ranges::max_element(counts_, {}, [](const auto& entry) { return entry.second; });
    return found == counts_.end() ? 0 : found->first;
  }

 private:
  const float tolerance_;
  std::map<float, int> counts_;
};

// ---- Charts

float SharedOfBoth(CJXQDFLR_FloatRange a, CJXQDFLR_FloatRange b) {
  // Shared length over joint length: 0 to 10 and 2 to 12 share 8 of 12, about 0.67, and so fall
  // short of a limit of 0.7.
  return a.Intersection(b).Length() / a.United(b).Length();
}

// Tells whether two groups are parts of one chart that lie side by side. Groups above one another
// fail at once, because their vertical ranges share too little.
bool AreOneChart(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, const ChartTextRule& rule) {
  constexpr float kSame = 0.7f, kReach = 0.05f, kClose = 2.5f;
  if (!a.HasArea() || !b.HasArea() || !(SharedOfBoth(a.Vertical(), b.Vertical()) > kSame)) return false;
  const CJXQDFLR_FloatRange first = a.Inflated(rule.widening * a.Width(), 0).Horizontal();
  const CJXQDFLR_FloatRange second = b.Inflated(rule.widening * b.Width(), 0).Horizontal();
  // Ranges that stand apart have an intersection of negative length, so the negated length is the
  // gap between them, and overlapping ranges pass as well. A second range 100 long allows a gap of
  // 5; one 30 long still allows 2.5.
  return rule.must_overlap
             ? SharedOfBoth(first, second) > kSame
             : -first.Intersection(second).Length() <= std::max(kReach * second.Length(), kClose);
}

// Stops after the first merge, because the merged group has a larger box and the later indices
// have shifted. The caller repeats the call until it returns false.
bool MergeOnePair(Groups& groups, const ChartTextRule& rule) {
  for (size_t i = 0; i < groups.size(); ++i) {
    for (size_t j = i + 1; j < groups.size(); ++j) {
      if (!AreOneChart(BoxOf(groups[i]), BoxOf(groups[j]), rule)) continue;
      AppendElements(groups[i], groups[j]);
      groups.erase(groups.begin() + static_cast<ptrdiff_t>(j));
      return true;
    }
  }
  return false;
}

// The box is measured once, before anything is taken. A text may stick out of it slightly and so
// enlarge the group, which is why one call need not find everything.
void TakeTextsInside(ElementList& group, ElementList& texts) {
  const CJXQDFLR_Rect box = BoxOf(group);
  AppendElements(group, TakeElements(texts, [&](const CJXQDFLR_ContentElement& element) {
                   return box.NearlyContains(GetElementBox(element), kNearlyAll);
                 }));
}

// Of the text that stands away from all charts.
void MeasureBodySize(const Groups& groups, const ElementList& texts, CJXQDFLR_ChartTextCollector& collector) {
  constexpr float kMargin = 0.2f, kSameSize = 0.5f;
  std::vector<CJXQDFLR_Rect> charts;
  for (const ElementList& group : groups) {
    const CJXQDFLR_Rect box = BoxOf(group);
    charts.push_back(box.Inflated(kMargin * box.Width(), kMargin * box.Height()));
  }
  SizeTally sizes(kSameSize);
  for (const CJXQDFLR_ContentElement* text : texts) {
    const CJXQDFLR_Rect box = GetElementBox(*text);
    const bool is_near = std::ranges::any_of(
        charts, [&](const CJXQDFLR_Rect& chart) { return chart.NearlyContains(box, kNearlyAll); });
    // The list also holds paths and images that have parts; only real text may vote on the body
    // size.
    if (text->IsText() && !is_near) sizes.Add(collector.GetElementSize(*text));
  }
  // Without a measurable text away from the charts, the size from an earlier call is kept.
  if (const float size = sizes.MostFrequent(); size != 0) collector.SetBodySize(size);
}

// 0 where the chart's text is as large as that around it.
float LabelSizeOf(const ElementList& group, const ChartTextRule& rule,
                  CJXQDFLR_ChartTextCollector& collector) {
  constexpr float kSameSize = 0.1f;  // points
  SizeTally sizes(kSameSize);
  for (const CJXQDFLR_ContentElement* element : group) {
    if (element->IsText()) sizes.Add(collector.GetElementSize(*element));
  }
  const float size = sizes.MostFrequent();
  // Body text of 9 and labels of 8 differ by 1, which passes a margin of 0.96, so 8 is returned;
  // labels of 8.5 give 0. A group without sizes gives 0 either way.
  return std::abs(collector.GetBodySize() - size) < rule.body_margin ? 0 : size;
}

// ---- A legend in a flat frame at the foot of a chart

ElementList CollectFramedLegend(const ElementList& chart, LooseContent& content) {
  constexpr float kBelow = 0.2f, kFlat = 14, kLargest = 0.2f, kMargin = 2;
  constexpr ptrdiff_t kMaxTexts = 20;
  CJXQDFLR_Rect area = BoxOf(chart);
  // Coordinates grow upwards, so the area is extended by lowering its bottom, though not below 0.
  // A chart from 100 to 300 is searched down to 60.
  area.bottom = std::max(area.bottom - kBelow * area.Height(), 0.0f);
  ElementList rules;
  std::ranges::copy_if(content.paths, std::back_inserter(rules), [&](const auto* path) {
    const CJXQDFLR_Rect box = BoxOf(*path);
    return box.IsRuleLike() && area.Contains(box);
  });
  const std::vector<CJXQDFLR_Rect> frames = FindRuledFrames(rules);
  if (frames.empty()) return {};
  const CJXQDFLR_Rect frame = *std::ranges::max_element(frames, {}, &CJXQDFLR_Rect::Area);
  // The frame must be more than 14 times as wide as high and cover less than a fifth of the
  // searched area. At a width of 300, a height of 20 passes and one of 22 does not.
  if (frame.Height() * kFlat >= frame.Width() || frame.Area() >= kLargest * area.Area()) return {};

  const CJXQDFLR_Rect inside = frame.Inflated(kMargin, kMargin);
  const auto has_text = [&](const auto* text) { return inside.Contains(BoxOf(*text)); };
  const bool has_samples =
      std::ranges::any_of(content.paths, [](const auto* path) { return !BoxOf(*path).IsRuleLike(); });
  // Twenty or more texts are too many for a legend. Up to here nothing has been taken, so each
  // early return leaves the content untouched.
  if (!has_samples || std::ranges::count_if(content.texts, has_text) >= kMaxTexts) return {};
  ElementList legend = TakeElements(content.texts, [&](const auto& text) { return has_text(&text); });
  AppendElements(legend, TakeElements(content.paths, [&](const auto& path) {
                   return inside.NearlyContains(BoxOf(path), kNearlyAll);
                 }));
  return legend;
}

// ---- All charts of one kind

float DistanceBetween(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  // The gap in each direction is 0 where the boxes overlap in it. A box 3 to the right and 4 above
  // is 5 away.
  return std::hypot(std::max({a.left - b.right, b.left - a.right, 0.0f}),
                    std::max({a.bottom - b.top, b.bottom - a.top, 0.0f}));
}

void CollectLabelsOfCharts(Groups& groups, const ChartTextRule& rule, CJXQDFLR_ChartTextCollector& collector,
                           LooseContent& content) {
  MeasureBodySize(groups, content.texts, collector);
  // Sizes and boxes run parallel to the groups and are measured before the loop, so labels taken
  // by one chart do not shift the boxes by which texts are shared out to the next.
  std::vector<float> sizes;
  std::vector<CJXQDFLR_Rect> charts;
  for (const ElementList& group : groups) {
    sizes.push_back(LabelSizeOf(group, rule, collector));
    charts.push_back(BoxOf(group));
  }
  for (size_t i = 0; i < groups.size(); ++i) {
    ElementList& group = groups[i];
    // A group of one element gets no labels, but its box stays in the list and still keeps nearer
    // texts from its neighbours.
    if (group.size() < 2) continue;
    // The axis of the next chart stands beside this one.
    const ElementList of_others = TakeElements(content.texts, [&](const CJXQDFLR_ContentElement& text) {
      const CJXQDFLR_Rect own = GetElementBox(text);
      const float distance = DistanceBetween(own, charts[i]);
      // The comparison is strict: a text equally far from two charts is held back from neither,
      // and the earlier group may take it.
      return std::ranges::any_of(charts,
                                 [&](const auto& chart) { return DistanceBetween(own, chart) < distance; });
    });
    collector.CollectLabels(group, sizes[i], content);
    // The texts held back were hidden from the collector only for this chart. They must return
    // before the next turn, as the chart they are nearest to may still come.
    AppendElements(content.texts, of_others);
    // Measured after the labels have joined, so paths between the plot and its labels are covered
    // too.
    const CJXQDFLR_Rect box = BoxOf(group);
    AppendElements(group, TakeElements(content.paths, [&](const CJXQDFLR_ContentElement& path) {
                     const CJXQDFLR_Rect own = GetElementBox(path);
                     return rule.has_legend ? box.NearlyContains(own, kNearlyAll) : box.Contains(own);
                   }));
    if (rule.has_legend) AppendElements(group, CollectFramedLegend(group, content));
  }
}

// A few words far above or below a chart are none of it.
void GiveBackFringe(ElementList& group, LooseContent& content) {
  constexpr float kWideGap = 0.25f;
  constexpr size_t kFew = 5;
  // The group is split where a wide vertical gap runs through it; without one it stays as it is.
  std::optional<SplitGroup> parts = SplitGroupAtYGap(group, kWideGap, content.texts);
  if (!parts) return;
  const bool is_first = parts->first.size() < parts->second.size();
  ElementList& smaller = is_first ? parts->first : parts->second;
  // Only a part of at most four elements, text alone, is given back. Otherwise both parts are
  // joined again, since a larger part or one with drawing in it belongs to the chart.
  if (smaller.size() >= kFew || !std::ranges::all_of(smaller, &CJXQDFLR_ContentElement::IsText)) {
    AppendElements(parts->first, parts->second);
    group = std::move(parts->first);
  } else {
    AppendElements(content.texts, smaller);
    group = std::move(is_first ? parts->second : parts->first);
  }
}

void CollectChartText(DetectedLeaf& leaf, const ChartTextRule& rule, CJXQDFLR_ChartTextCollector& collector,
                      LooseContent& content) {
  Groups groups;
  // The regions of this kind are emptied into groups and dropped from the leaf. They have to be
  // added again at the end, or their elements would be lost.
  std::erase_if(leaf.regions, [&](DetectedRegion& region) {
    if (region.kind != rule.kind) return false;
    groups.push_back(std::move(region.elements));
    return true;
  });
  if (groups.empty()) return;
  for (ElementList& group : groups) {
    size_t before;
    // Each text taken can widen the box and bring another within it, so this repeats until the
    // group stops growing.
    do {
      before = group.size();
      TakeTextsInside(group, content.texts);
    } while (group.size() > before);
  }
  bool has_merged = false;
  // Runs at least once, so labels are collected even if nothing merges. Labels widen the boxes,
  // which can make a further pair fit; hence the new attempt after each collection. Two merges
  // mean three rounds.
  for (bool goes_on = true; goes_on;) {
    goes_on = MergeOnePair(groups, rule);
    has_merged |= goes_on;
    for (ElementList& group : groups) TakeTextsInside(group, content.texts);
    CollectLabelsOfCharts(groups, rule, collector, content);
  }
  // Merging may have bridged a real gap, so the groups are cut again, with a condition that turns
  // down no split. Groups that were never merged are left alone.
  if (has_merged) {
    groups = SplitAtGaps(
        std::move(groups), {0.08f, 0.5f, kAnyGap}, [](const SplitGroup&) { return true; }, content.texts);
  }
  for (ElementList& group : groups) {
    if (rule.has_legend) GiveBackFringe(group, content);
    leaf.regions.push_back({rule.kind, std::move(group)});
  }
}

std::vector<DetectedRegion*> RegionsOf(DetectedLeaf& leaf, Decoration kind) {
  std::vector<DetectedRegion*> regions;
  for (DetectedRegion& region : leaf.regions) {
    if (region.kind == kind) regions.push_back(&region);
  }
  return regions;
}

}  // namespace

void CollectTexts(DetectedLeaf& leaf, const DetectedBoxes& found, bool has_cut_charts) {
  constexpr Editions kTakesTouchingWords = kFullOnly, kTrustsUncutBoxes = kFullOnly;
  const Edition edition = leaf.edition();
  // Without loose elements there is nothing to hand out, and front() below needs at least one.
  if (leaf.regions.empty() || leaf.loose.empty()) return;
  CJXQDFLR_RecognizeContext& context = leaf.loose.front()->GetRecognizeContext();
  const auto has_parts = [](const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_ElementPartList* parts = element.FindPartList();
    return parts && !parts->IsEmpty();
  };
  LooseContent content;
  // Must come before the paths are taken: a path with parts is treated as text, and the next call
  // would otherwise claim it. Images without parts stay in the leaf.
  content.texts = TakeElements(leaf.loose, [&](const CJXQDFLR_ContentElement& element) {
    return element.IsText() || ((element.IsPath() || element.IsImage()) && has_parts(element));
  });
  content.paths = TakeElements(leaf.loose, [](const auto& element) { return element.IsPath(); });

  // Figures first grow over their detected boxes and only then release text, so that what the
  // growth caught wrongly is judged too and is free for the charts.
  GrowRegionsByDetections(RegionsOf(leaf, Decoration::kFigure), found, content);
  ReleaseFigureTexts(RegionsOf(leaf, Decoration::kFigure), content);
  CJXQDFLR_ChartTextCollector collector(context);
  CollectFlowChartText(RegionsOf(leaf, Decoration::kFlowChart), content, kTakesTouchingWords[edition]);
  // The full edition relies on the detected boxes of axis charts as long as none were cut. In the
  // other cases the labels are searched for around each chart. Pies are searched in both editions.
  if (has_cut_charts || !kTrustsUncutBoxes[edition]) {
    CollectChartText(leaf, kAxisRule[edition], collector, content);
  } else {
    GrowRegionsByDetections(RegionsOf(leaf, Decoration::kAxisChart), found, content);
  }
  CollectChartText(leaf, kPieRule[edition], collector, content);
  // What no region took returns to the leaf, behind the elements that stayed there, so the loose
  // order changes.
  AppendElements(leaf.loose, content.texts);
  AppendElements(leaf.loose, content.paths);
}

}  // namespace layout
