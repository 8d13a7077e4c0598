// Decides which groups of drawn letters are a watermark.

#include "layout/elements/element_factory.h"
#include "layout/elements/path_element.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/watermarks/glyph_paths.h"
#include "layout/processors/watermarks/tilted_line.h"
#include "layout/processors/watermarks/watermark_helpers.h"

namespace layout {
namespace {

// ---- One word

bool GroupLiesOnTiltedLine(const SetAsidePaths& set_aside, const ElementList& group) {
  constexpr size_t kFewestLetters = 4;
  if (group.size() < kFewestLetters || !std::ranges::all_of(group, [](const auto* e) { return e->IsPath(); }))
    return false;
  // The paths set aside between the letters count for the slant only. The caller keeps the group
  // without them.
  ElementList letters = group;
  const ElementList others = set_aside.Within(group);
  letters.insert(letters.end(), others.begin(), others.end());
  return RectsLieOnTiltedLine(BoxesOf(letters));
}

// ---- A pattern of many

struct SizedGroup {
  ElementList elements;
  CJXQDFLR_Rect box;
};

bool IsMuchLargerOrNarrower(const SizedGroup& previous, const SizedGroup& next) {
  constexpr float kFactor = 1.5f;
  const CJXQDFLR_Rect &a = previous.box, &b = next.box;
  // A box of less than one square point never starts a new run.
  if (b.Area() < 1) return false;
  // Groups arrive by rising area. After a box of 100 by 20, one of 100 by 31 starts a new run by
  // its area, and one of 50 by 40 does so by its sides, although the area is the same.
  return b.Area() > kFactor * a.Area() || FloatRatioMaxOverMin(a.Width(), b.Width()) > kFactor ||
         FloatRatioMaxOverMin(a.Height(), b.Height()) > kFactor;
}

// A triangle, a box or an arc rather than a letter.
bool HasSimpleOutline(const CJXQDFLR_PathElement& path) {
  constexpr int kMaxCurves = 3, kMaxLines = 7;
  const CJXQDFLR_IntRange range = path.GetCharIntRange();
  const int straight = path.GetPartCounts().straight;
  const int curves = std::min(path.GetPartCounts().curved, range.Length() - straight);
  const int lines = std::max(0, straight - range.begin);
  // If parts of another kind are in the range, the sum falls short and the outline is not simple.
  if (range.Length() != curves + lines) return false;
  // For a range that begins at 0, four straight parts or three curved ones are simple; eight
  // straight ones, or two of each kind, are not.
  return (lines == 0 && curves <= kMaxCurves) || (curves == 0 && lines <= kMaxLines);
}

bool IsLetterLike(const CJXQDFLR_ContentElement* element) {
  constexpr float kSmallest = 3.5f;  // points
  const CJXQDFLR_PathElement* path = AsPathElement(element);
  return path && IsBoxShapedRect(BoxOf(*path)) &&
         GetPageObjectCalcBox(*path->link(), Space::kObject).ShortSide() >= kSmallest &&
         !HasSimpleOutline(*path);
}

// Words of about one size over most of the page, and few of their pieces are plain shapes.
bool IsPatternOfWords(const ExaminedLeaf& leaf, const std::vector<SizedGroup>& words,
                      const ElementList& all) {
  constexpr size_t kFewestWords = 5;
  constexpr float kMostOfPage = 0.6f, kMostGrowth = 2, kMostPlainShapes = 0.3f;
  // The words are sorted by area, so the first is the smallest and the last the largest. Small
  // steps can add up: 100, 120, 140, 170 and 210 stay in one run, but 210 is more than twice 100.
  if (words.size() < kFewestWords || words.back().box.Area() > kMostGrowth * words.front().box.Area())
    return false;
  // Written as a negation so that an area that is NaN is turned down as well.
  if (!(BoxOf(all).Area() > kMostOfPage * leaf.page.Area())) return false;
  const auto plain = all.size() - static_cast<size_t>(std::ranges::count_if(all, IsLetterLike));
  // Of 40 pieces, at most 12 may be plain.
  return static_cast<float>(plain) <= kMostPlainShapes * static_cast<float>(all.size());
}

ElementGroups SelectAmongSeveral(const ExaminedLeaf& leaf, const ElementGroups& set) {
  std::vector<SizedGroup> groups;
  for (const ElementList& group : set) groups.push_back({group, BoxOf(group)});
  // One group without a proper box discards the whole set.
  if (!std::ranges::all_of(groups, IsBoxShapedRect, &SizedGroup::box)) return {};
  // The runs are split by comparing neighbours, and IsPatternOfWords takes the first and the last
  // as extremes, so both need this order.
  std::ranges::stable_sort(groups, {}, [](const SizedGroup& group) { return group.box.Area(); });

  ElementGroups selected;
  for (const std::vector<SizedGroup>& run : SplitWhere(groups, IsMuchLargerOrNarrower)) {
    ElementList all;
    for (const SizedGroup& group : run) all.insert(all.end(), group.elements.begin(), group.elements.end());
    // A run of one group must be a slanted word, and a run of five or more can be a pattern. Runs
    // of two to four give nothing.
    const bool is_word = run.size() == 1 && RectsLieOnTiltedLine(BoxesOf(all)) &&
                         PageObjectIndexGapsCovered(leaf.context(), all) && AcceptGlyphGroup(leaf.page, all);
    if (is_word || IsPatternOfWords(leaf, run, all)) selected.push_back(std::move(all));
  }
  return selected;
}

}  // namespace

ElementGroups SelectGlyphPathGroups(const ExaminedLeaf& leaf, const std::vector<ElementGroups>& sets) {
  const SetAsidePaths set_aside(leaf.context());
  ElementGroups selected;
  for (const ElementGroups& set : sets) {
    // A set of one group is tested together with the paths set aside; the groups of a larger set
    // are judged without them.
    if (set.size() == 1) {
      if (GroupLiesOnTiltedLine(set_aside, set[0]) && AcceptGlyphGroup(leaf.page, set[0]))
        selected.push_back(set[0]);
      continue;
    }
    const ElementGroups found = SelectAmongSeveral(leaf, set);
    selected.insert(selected.end(), found.begin(), found.end());
  }
  return selected;
}

}  // namespace layout
