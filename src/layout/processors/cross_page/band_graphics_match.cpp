/*
 * Pairs the graphics at a page's edge with those recorded on an earlier page, and reports the
 * inner edge of what repeats and what kind of graphic it is. Candidates are taken from the outer
 * edge inwards, filtered by shape and painting order, and then matched by kind and box. The first
 * free recorded item that fits is used up. Too many graphics, no match or a stack of aligned boxes
 * gives the default result, whose boundary is NaN.
 */
#include "layout/processors/cross_page/band_graphics_match.h"

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/generators/header_footer/band_lines.h"
#include "layout/processors/cross_page/page_tree.h"

namespace layout {
namespace {

// More than any header or footer has.
constexpr size_t kMaxGraphics = 2000;

bool IsBar(const CJXQDFLR_Rect& box) { return box.LongSide() > 25 * box.ShortSide() && box.ShortSide() > 6; }

// A coloured ground under other things, or an outline around nothing.
bool IsBackdropPath(const CJXQDFLR_ContentElement& element, ElementSpan candidates) {
  const CJXQDFLR_Rect box = BoxOf(element);
  if (!element.IsPath() || box.IsRuleLike()) return false;
  ColorCounts counts;
  if (GetElementColor(element, {.cluster_counts = &counts})) {
    // A path with a colour is a ground only if its index is 2 or more and it meets another
    // candidate.
    return element.GetPageObjectIndex() >= 2 && std::ranges::any_of(candidates, [&](const auto* other) {
             return other != &element && box.Meets(BoxOf(*other));
           });
  }
  int64_t all = 0;
  for (const auto& [color, count] : counts) all += count;
  // Of a count of 100 in all, the first entry must have the key 0 and at least 81; 80 are too few.
  return !counts.empty() && counts.begin()->first == 0 && counts.begin()->second > all * 8 / 10;
}

// Looks at graphics from the page's edge inwards.
class GraphicFilter {
 public:
  GraphicFilter(const PageFrame& page, PageBand band, ElementSpan candidates)
      : page_(page), band_(band), candidates_(candidates) {}

  // Remembers the last accepted rule, so elements must be passed once each and in order from the
  // edge.
  bool MayRepeat(const CJXQDFLR_ContentElement& element) {
    if (element.IsText() || element.IsAnnotation() || HasPathOrImageParts(element)) return false;
    const CJXQDFLR_Rect box = BoxOf(element);
    if (box.IsDotLike(40)) return false;
    return box.IsRuleLike() ? MayBeSeparator(element, box) : MayBeLogo(element, box);
  }

 private:
  bool MayBeSeparator(const CJXQDFLR_ContentElement& rule, const CJXQDFLR_Rect& box) {
    constexpr int kFarBehind = 50;
    if (CJXQDFLR_Segment{{box.left, box.top}, {box.right, box.bottom}}.IsVerticalLine()) return false;
    const float page_width = page_.page_box.Width();
    const bool is_short = page_.IsLandscape() ? box.Width() < 0.35f * page_width
                                              : box.Width() < 0.6f * page_width && !IsRedStampElement(rule);
    const int index = rule.GetPageObjectIndex();
    // This goes by painting order, not by distance. After a rule with index 10, one with index 61
    // is refused, and a refused rule does not move the mark.
    if (is_short || (last_rule_ >= 0 && index > last_rule_ + kFarBehind)) return false;
    last_rule_ = index;
    return true;
  }

  bool MayBeLogo(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) const {
    const int index = element.GetPageObjectIndex();
    if (index > 900) return false;
    if (index <= 12) return true;
    // In a footer everything counts as wide, so paths of any width are tested as grounds there.
    const bool is_wide = !band_.IsHeader() || box.Width() > 0.5f * page_.page_box.Width();
    return !(is_wide && IsBackdropPath(element, candidates_)) &&
           !(element.IsImage() && box.Height() > (page_.IsLandscape() ? 50 : 60)) &&
           !(element.IsPath() && box.Height() > 30 && box.Width() < 100);
  }

  const PageFrame& page_;
  const PageBand band_;
  const ElementSpan candidates_;
  int last_rule_ = -1;
};

ElementList FindRepeated(const PageFrame& page, PageBand band, ElementSpan candidates,
                         const RepeatedContent& recorded) {
  ElementList sorted(candidates.begin(), candidates.end());
  // The outermost come first, and those at one height keep the order of the candidates.
  std::ranges::stable_sort(sorted, [&](const auto* a, const auto* b) {
    return band.IsFurtherIn(band.Outer(BoxOf(*b)), band.Outer(BoxOf(*a)));
  });
  GraphicFilter filter(page, band, candidates);
  std::vector<bool> is_used(recorded.items.size());
  ElementList repeated;
  for (CJXQDFLR_ContentElement* element : sorted) {
    if (!filter.MayRepeat(*element)) continue;
    for (size_t i = 0; i < recorded.items.size(); ++i) {
      const JXQDFLR_CrossPageBox& item = recorded.items[i];
      // A recorded item serves one element only, so two rules here need two on the earlier page.
      if (is_used[i] || item.kind != element->GetKind() ||
          !RectsMatchAcrossPages(item.box.NullIfZero(), BoxOf(*element), recorded.is_recognised, 1.6f)) {
        continue;
      }
      is_used[i] = true;
      repeated.push_back(element);
      break;
    }
  }
  return repeated;
}

}  // namespace

BandGraphicsMatch MatchBandGraphics(const PageFrame& page, PageBand band, ElementSpan candidates,
                                    const RepeatedContent& recorded) {
  using enum BandGraphicsMatch::Kind;
  // Each element may be compared with each recorded item, so both lists are bounded.
  if (std::max(candidates.size(), recorded.items.size()) > kMaxGraphics) return {};
  const ElementList repeated = FindRepeated(page, band, candidates, recorded);
  if (repeated.empty() || HasStackedAlignedBoxes(repeated)) return {};

  // The rules and bars at one height.
  CJXQDFLR_Rect rules;
  size_t rule_count = 0;
  for (const CJXQDFLR_ContentElement* element : repeated) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!box.IsRuleLike() && !IsBar(box)) continue;
    // The outermost rule or bar sets the height. Others join if they are within 10 of the centre
    // reached so far; the rest are not counted.
    if (rules.IsInvalid() || std::fabs(rules.Vertical().Center() - box.Vertical().Center()) < 10) {
      rules.Union(box);
      ++rule_count;
    }
  }

  const CJXQDFLR_RangeList rows = ProjectElementsToRangeList(repeated, 12, Axis::Y);
  const CJXQDFLR_FloatRange outermost = band.IsHeader() ? rows.Back() : rows.Front();
  BandGraphicsMatch match{.boundary = band.Inner(outermost)};
  // A thin rule needs a width of more than 100; thicker or spread ones pass only above 800.
  if ((rules.IsRuleLike() && rules.Width() > 100) || rules.Width() > 800) {
    match.kind = kLongRule;
  } else if (outermost.Length() > 3.5f && (band.IsHeader() ? rule_count > 0 : rule_count < repeated.size())) {
    match.kind = kTallBand;
  }
  return match;
}

bool HasStackedAlignedBoxes(ElementSpan elements) {
  std::vector<CJXQDFLR_Rect> boxes = BoxesOf(elements);
  std::erase_if(boxes, [](const CJXQDFLR_Rect& box) { return box.IsInvalid(); });
  std::ranges::stable_sort(boxes, {}, &CJXQDFLR_Rect::bottom);
  return std::ranges::any_of(boxes, [&](const CJXQDFLR_Rect& first) {
    if (!(first.Width() >= 10)) return false;
    std::vector<CJXQDFLR_Rect> aligned;
    std::ranges::copy_if(boxes, std::back_inserter(aligned), [&](const CJXQDFLR_Rect& box) {
      return std::fabs(box.left - first.left) < 5 && std::fabs(box.right - first.right) < 5;
    });
    for (size_t i = 2; i < aligned.size(); ++i) {
      // Boxes from 10 to 20, 22 to 32 and 34 to 44 are stacked, as each begins at or over the top
      // of the one below.
      if (aligned[i].bottom >= aligned[i - 1].top && aligned[i - 1].bottom >= aligned[i - 2].top) return true;
    }
    return false;
  });
}

}  // namespace layout
