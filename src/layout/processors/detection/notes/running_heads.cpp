/*
 * Picks out the elements of a page's head and footer. Elements are sorted into the two zones by
 * their height within the content, and each zone is then decided on its own. A wide rule settles
 * it where there is one: what lies beyond it is taken. Otherwise the lines are followed inwards
 * from the edge of the page and cut into clusters, until a line stands apart or holds a cluster
 * that looks like body text.
 */
#include "layout/processors/detection/notes/running_heads.h"

#include <algorithm>

#include "layout/processors/detection/notes/notes.h"
#include "layout/processors/detection/notes/page_number_text.h"
#include "layout/processors/detection/notes/strokes.h"
#include "pdf/page/page_object.h"

namespace layout {
namespace {

// ---- One line of a zone, in clusters side by side

struct Cluster {
  ElementList elements;
  CJXQDFLR_Rect box;
};

bool Joins(const Cluster& cluster, const CJXQDFLR_Rect& box) {
  constexpr float kReach = 0.05f, kWordGap = 15.5f;
  const CJXQDFLR_FloatRange a = cluster.box.Horizontal(), b = box.Horizontal();
  if (!a.IsValid() || !b.IsValid()) return false;
  const float gap = -a.Intersection(b).Length();
  const float reach = std::max({kReach * a.Length(), kReach * b.Length(), kClose});
  // The second test measures only to the right of the cluster, so elements have to arrive from
  // left to right; OutermostLines sorts them for this. The first lets long clusters reach further:
  // one 400 long reaches 20, beyond the word gap of 15.5.
  return gap <= reach || b.lo - a.hi < kWordGap;
}

std::vector<Cluster> SplitIntoClusters(const ElementList& line) {
  std::vector<Cluster> clusters;
  for (CJXQDFLR_ContentElement* element : line) {
    const CJXQDFLR_Rect box = GetElementBox(*element);
    auto cluster = std::ranges::find_if(clusters, [&](const Cluster& each) { return Joins(each, box); });
    // `cluster` is set anew because the insertion may move the vector's storage.
    if (cluster == clusters.end()) cluster = clusters.insert(cluster, Cluster{});
    cluster->elements.push_back(element);
    cluster->box.Union(box);
  }
  return clusters;
}

bool IsPageNumberCluster(const Cluster& cluster) {
  constexpr size_t kLongest = 9;
  CJXQ_WideString text;
  for (const CJXQDFLR_ContentElement* element : cluster.elements) {
    if (element->IsText()) text += element->GetText();
  }
  return text.size() <= kLongest && (IsPageNumberText(text, kLongest) || HasPageCount(text));
}

// With next to no margin.
bool SpansPage(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& page) {
  constexpr float kNarrowMargin = 0.2599f;
  // The wider margin decides. On a page 600 wide, a box from 60 to 540 spans it, as 0.2599 of 480
  // is about 125 and the margin 60; one from 200 to 400 does not.
  return kNarrowMargin * box.Width() > std::max(box.left - page.left, page.right - box.right);
}

// Short text, text that hardly shows, and text with graphics.
bool LooksLikeRunningHead(const Cluster& cluster, const CJXQDFLR_Rect& page) {
  constexpr float kOutside = -0.01f, kWidest = 0.8f, kFaint = 200.0f / 255, kMostlyFaint = 0.3f;
  const CJXQDFLR_Rect& box = cluster.box;
  // Written as a negation so that NaN coordinates fail as well.
  if (!(box.left - page.left > kOutside && page.right - box.right > kOutside && !box.IsInvalid()))
    return false;
  int texts = 0, faint = 0;
  bool has_graphics = false, is_text = true;
  for (const CJXQDFLR_ContentElement* element : cluster.elements) {
    has_graphics |= element->IsPath() || element->IsImage();
    is_text &= element->IsText();
    if (!element->IsText()) continue;
    ++texts;
    const CJXQPDF_PageObject* object = element->GetPageObject();
    // Text without a page object counts as faint.
    faint += !object || object->general_state.GetFillAlpha() < kFaint;
  }
  // Only plain, fully visible text is held to the limits on width; faint text and graphics go on
  // to the test below.
  if (is_text && faint == 0) {
    return box.Width() <= kWidest * page.Width() && !SpansPage(box, page);
  }
  // The limit is cut to a whole number: among three texts one faint one is enough, among five it
  // takes two.
  return has_graphics || faint > static_cast<int>(kMostlyFaint * static_cast<float>(texts));
}

// ---- A zone: the head seen from above, the footer from below

struct Zone {
  ElementList elements;
  bool is_head;
};

// Beyond a wide rule everything belongs to it.
ElementList BeyondRule(const Zone& zone, std::span<const CJXQDFLR_Rect> rules) {
  // `rules` must not be empty, as both results are dereferenced. The rule nearest the edge of the
  // page decides, the highest for the head and the lowest for the footer, and kClose lets the rule
  // itself count as beyond.
  const auto [lowest, highest] = std::ranges::minmax_element(
      rules, {}, [&](const CJXQDFLR_Rect& rule) { return zone.is_head ? rule.top : rule.bottom; });
  const float edge = zone.is_head ? highest->bottom - kClose : lowest->top + kClose;
  ElementList beyond;
  std::ranges::copy_if(zone.elements, std::back_inserter(beyond), [&](const auto* element) {
    const CJXQDFLR_Rect box = GetElementBox(*element);
    return zone.is_head ? box.bottom > edge : box.top < edge;
  });
  return beyond;
}

// Whether the next line stands apart, seen from the edge of the page.
bool IsZoneOver(const CJXQDFLR_RangeList& lines, int next) {
  const float height = lines.At(next - 1).Length(), next_height = lines.At(next).Length();
  const float gap = lines.GapAt(next - 1).Length();
  if (gap <= kClose || height <= kClose || next_height <= kClose) return false;
  return gap > std::min(height, next_height) ||
         (next + 1 < lines.Count() && gap - lines.GapAt(next).Length() > next_height / 2);
}

ElementList OutermostLines(Zone zone, const CJXQDFLR_Rect& page) {
  constexpr int kMaxLines = 4;
  constexpr float kInLine = 0.8f;
  // Joins needs this order from left to right.
  std::ranges::stable_sort(zone.elements, {}, [](const auto* element) { return BoxOf(*element).left; });
  CJXQDFLR_RangeList lines(/*forward=*/!zone.is_head);
  for (const auto* element : zone.elements) lines.InsertRange(GetElementBox(*element).Vertical());

  ElementList found;
  for (int i = 0; i < std::min(lines.Count(), kMaxLines); ++i) {
    if (i > 0 && IsZoneOver(lines, i)) break;
    ElementList line;
    std::ranges::copy_if(zone.elements, std::back_inserter(line), [&](const auto* element) {
      const CJXQDFLR_FloatRange own = GetElementBox(*element).Vertical(), band = lines.At(i);
      return FloatRangesOverlapByRatio(own, band, kInLine) || FloatRangesOverlapByRatio(band, own, kInLine);
    });
    bool is_whole_line = true;
    const std::vector<Cluster> clusters = SplitIntoClusters(line);
    // A page number anywhere in the line brings in all its clusters, whatever they look like.
    const bool has_number = std::ranges::any_of(clusters, IsPageNumberCluster);
    for (const Cluster& cluster : clusters) {
      if (has_number || LooksLikeRunningHead(cluster, page)) {
        found.insert(found.end(), cluster.elements.begin(), cluster.elements.end());
      } else {
        is_whole_line = false;
      }
    }
    // Clusters already accepted from this line are kept, but no line further in is looked at.
    if (!is_whole_line) break;
  }
  return found;
}

}  // namespace

ElementList SelectRunningHeads(ElementSpan elements, const CJXQDFLR_Rect& page) {
  constexpr float kHeadFrom = 0.85f, kFooterUpTo = 0.125f, kRuleUpTo = 0.15f, kWideRule = 0.7f;
  CJXQDFLR_BaseAnalyzer raster(elements);
  if (!raster.PrepareRaster()) return {};
  // Shares refer to the content, not to the page: for content from 50 to 750, the head begins at
  // 645 and the footer ends at 137.5.
  const auto height_at = [&](float share) {
    return raster.region().bottom + share * raster.region().Height();
  };

  Zone head{{}, true}, footer{{}, false};
  ElementList in_zones;
  for (CJXQDFLR_ContentElement* element : elements) {
    if (!element->IsText() && !element->IsPath() && !element->IsImage()) continue;
    const CJXQDFLR_Rect box = GetElementBox(*element);
    // An element must lie in the zone as a whole; one that only reaches into it from the body is
    // left out.
    Zone* zone = box.top < height_at(kFooterUpTo)    ? &footer
                 : box.bottom > height_at(kHeadFrom) ? &head
                                                     : nullptr;
    if (!zone) continue;
    zone->elements.push_back(element);
    in_zones.push_back(element);
  }

  ElementList strokes;
  for (const ObjectPieces& pieces : GroupByPageObject(in_zones)) {
    if (MayBeStroke(pieces)) strokes.insert(strokes.end(), pieces.elements.begin(), pieces.elements.end());
  }
  std::vector<CJXQDFLR_Rect> head_rules, footer_rules;
  for (const CJXQDFLR_Rect& rule : FindFlatStrokes(strokes, page, raster)) {
    // Shorter rules do not mark off a zone, but they stay among its elements.
    if (rule.Width() < kWideRule * page.Width()) continue;
    if (rule.bottom > height_at(kHeadFrom)) {
      head_rules.push_back(rule);
    } else if (rule.top < height_at(kRuleUpTo)) {
      footer_rules.push_back(rule);
    }
  }
  ElementList found = head_rules.empty() ? OutermostLines(head, page) : BeyondRule(head, head_rules);
  const ElementList below =
      footer_rules.empty() ? OutermostLines(footer, page) : BeyondRule(footer, footer_rules);
  found.insert(found.end(), below.begin(), below.end());
  return found;
}

// Starts from the whole page, while BodyBox in references.cpp runs the same selection on the
// candidates alone.
ElementList CollectRunningHeadCandidates(AnalysedPage& page) {
  return SelectRunningHeads(page.elements, page.box);
}

}  // namespace layout
