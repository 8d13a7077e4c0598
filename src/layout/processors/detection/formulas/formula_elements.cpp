// Decides which elements belong to the formulas that were detected.

#include <algorithm>
#include <unordered_set>

#include "layout/elements/ink/element_ink.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/processors/detection/box_lists.h"
#include "layout/processors/detection/formulas/formula_marks.h"
#include "layout/processors/detection/formulas/formulas.h"
#include "layout/processors/detection/region_growth.h"

namespace layout {
namespace {

using Box = CJXQDFLR_DetectedBox;

struct Member {
  CJXQDFLR_ContentElement* element;
  CJXQDFLR_Rect box;  // of its ink
};
using Group = std::vector<Member>;

CJXQDFLR_Rect BoxAround(const Group& group) {
  CJXQDFLR_Rect box;
  for (const Member& member : group) box.Union(member.box);
  return box;
}

// ---- What a group consists of

struct Counts {
  int characters = 0, han = 0, signs = 0;
  int dark_paths = 0, images = 0;

  // Zero without characters, so a group of graphics alone passes the limits on Chinese text.
  float HanShare() const {
    return characters > 0 ? static_cast<float>(han) / static_cast<float>(characters) : 0;
  }
};

// What is no text gets an empty range, so the loop never touches the null `text`. The stored ink
// box spares measuring the element again.
Counts CountGroup(const Group& group) {
  Counts counts;
  for (const auto& [element, box] : group) {
    counts.dark_paths += IsDarkPath(*element, box);
    counts.images += IsDarkOrSmallImage(*element, box);
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    const CJXQDFLR_IntRange range = text ? text->GetCharIntRange() : CJXQDFLR_IntRange{0, 0};
    for (int i = range.begin; i < range.end; ++i) {
      const char32_t c = text->GetCharCodePoint(i);
      ++counts.characters;
      counts.han += IsHanButNoOperator(c);
      counts.signs += IsFormulaChar(c);
    }
  }
  return counts;
}

// A sum or difference below a single rule is no fraction: the rule underlines something.
bool HasOperatorBelowRule(const Group& group) {
  constexpr std::u32string_view kOperators = U"+-*/×÷±∓−∗'";
  const auto rule =
      std::ranges::find_if(group, [](const Member& member) { return member.element->IsPath(); });
  if (rule == group.end()) return false;
  // Pages count upwards, so text whose top is below this bottom lies wholly under the rule. The
  // negated comparison also skips text whose top is NaN.
  const float bottom = BoxOf(*rule->element).bottom;
  return std::ranges::any_of(group, [&](const Member& member) {
    const CJXQDFLR_TextElement* text = AsTextElement(member.element);
    if (!text || !(bottom > BoxOf(*text).top)) return false;
    const CJXQ_WideString characters = text->GetText();
    return std::ranges::any_of(characters, [&](char16_t c) { return kOperators.find(c) != kOperators.npos; });
  });
}

// The lite edition takes whatever fills its box.
bool IsChemicalFormula(const Counts& counts, const Group&, float score, Edition edition) {
  constexpr int kLongestText = 211, kMaxPaths = 15;
  if (edition == Edition::Lite) return true;
  if (counts.HanShare() > 0.4f || counts.characters > kLongestText) return false;
  // With dark paths the score no longer counts: 15 pass alone, 16 need at least one character
  // beside them.
  if (counts.dark_paths > 0) return counts.dark_paths <= kMaxPaths || counts.characters > 0;
  return counts.images > 0 || score >= 0.4999f;
}

// The first case that applies decides, so the order of the tests is part of the rule. `score` is
// the confidence of the detected box.
bool IsFormula(const Counts& counts, const Group& group, float score, Edition edition) {
  constexpr PerEdition<float> kMostHan{.full = 0.54f, .lite = 0.4f}, kSureEnough{.full = 0.5f, .lite = 0.57f};
  constexpr PerEdition<int> kLongestText{.full = 65, .lite = 80};
  constexpr Editions kKnowsUnderlines = kFullOnly;
  // In the full edition 7 Chinese characters of 13 pass with 0.538, while the lite edition turns
  // them down; 11 fail in either, whatever their share.
  if (counts.han > 10 || counts.HanShare() > kMostHan[edition]) return false;
  // Comes before the limit on length, so a single sign lets a long text through at a modest score.
  if (counts.signs > 0) return score >= 0.4599f;
  if (counts.characters > kLongestText[edition]) return false;
  if (counts.dark_paths == 0) return score >= (counts.images > 0 ? kSureEnough[edition] : 0.85f);
  if (counts.dark_paths >= 15) return score >= 0.55f;
  // Only one dark path beside text can be a mere underline; with more paths, or with an image, the
  // operators are not looked at.
  const bool may_be_underlined =
      kKnowsUnderlines[edition] && counts.dark_paths == 1 && counts.images == 0 && counts.characters > 0;
  return score >= kSureEnough[edition] && !(may_be_underlined && HasOperatorBelowRule(group));
}

// ---- What differs between the two kinds

struct FormulaRule {
  Decoration kind;
  bool takes_smaller_only;  // elements must be smaller than the box; else only rules may not be much larger
  bool takes_any_image;
  bool must_fill_box;  // where there are several
  bool may_fall_back;  // a box that its members have stretched across the page counts as it was
  bool (*accepts)(const Counts&, const Group&, float score, Edition);
};

// Compares sizes first, then position. With takes_smaller_only, a box of 100 by 20 admits an
// element of 120 by 10: its area of 1200 is below 2000 and its width below 140. One of 150 by 10
// is too wide, though its area would do.
bool FitsBox(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& own, const FormulaRule& rule) {
  constexpr float kRule = 0.4f, kOther = 0.6f, kLarger = 1.4f, kLargerRule = 2.5f;
  const bool is_rule = own.IsRuleLike();
  if (rule.takes_smaller_only) {
    // Written as a negation so that a size of NaN is refused.
    if (!(box.Area() > own.Area() && own.Height() < kLarger * box.Height() &&
          own.Width() < kLarger * box.Width())) {
      return false;
    }
  } else if (is_rule &&
             (own.Height() > kLargerRule * box.Height() || own.Width() > kLargerRule * box.Width())) {
    return false;
  }
  return own.IsDotLike() ? box.Contains(own) : box.NearlyContains(own, is_rule ? kRule : kOther);
}

// Serves both kinds of formula and asks for 0.9 from rules and the rest alike, where FitsBox asks
// for 0.4 or 0.6.
bool FitsGrownBox(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& own) {
  return box.Area() > own.Area() && (own.IsDotLike() ? box.Contains(own) : box.NearlyContains(own, 0.9f));
}

// ---- The rule

class FormulaClaim {
 public:
  // Measures the right edge while the loose elements are still complete, as Run takes some of them
  // out. The groups run parallel to the boxes, whose number must not change from here on.
  FormulaClaim(Claim& claim, const FormulaRule& rule)
      : claim_(claim), rule_(rule), groups_(claim.boxes.size()), page_right_(BoxOf(claim.leaf.loose).right) {}

  // To be run once, in this order: growing needs the first members, and page objects can be judged
  // only when all leftovers are placed. Every element taken from `loose` ends up in a region or
  // back there.
  void Run() {
    AssignByBoxes();
    AssignByGrownBoxes();
    KeepPageObjectsWhole();
    for (size_t i = 0; i < groups_.size(); ++i) {
      if (groups_[i].empty()) continue;
      ElementList elements;
      for (const Member& member : groups_[i]) elements.push_back(member.element);
      if (IsAccepted(i, elements)) {
        claim_.leaf.regions.push_back({rule_.kind, std::move(elements)});
      } else {
        AppendElements(claim_.leaf.loose, elements);
      }
    }
  }

 private:
  void AssignByBoxes() {
    constexpr float kLargePath = 100;
    // What the predicate accepts leaves `loose` and from then on is held only by a group or by
    // unassigned_.
    TakeElements(claim_.leaf.loose, [&](CJXQDFLR_ContentElement& element) {
      if (!claim_.candidates.contains(&element)) return false;
      if (!element.IsText() && !element.IsPath() && !element.IsImage()) return false;
      const CJXQDFLR_Rect own = element.IsText() ? BoxOf(element) : InkOf(element).Box();
      // A path of 10 by 10 stays in whatever its colour; one of 11 by 10 must be dark.
      if ((element.IsPath() && own.Area() > kLargePath && !IsDarkPath(element, own)) ||
          (element.IsImage() && !rule_.takes_any_image && !IsDarkOrSmallImage(element, own))) {
        return false;
      }
      // Where several boxes fit, the first one wins, so their order matters.
      const auto box =
          std::ranges::find_if(claim_.boxes, [&](const Box& each) { return FitsBox(each.rect, own, rule_); });
      (box == claim_.boxes.end() ? unassigned_ : groups_[box - claim_.boxes.begin()])
          .push_back({&element, own});
      return true;
    });
  }

  void AssignByGrownBoxes() {
    constexpr float kStretched = 1.5f, kMostOfPage = 0.9f;
    for (size_t i = 0; i < groups_.size(); ++i) {
      const CJXQDFLR_Rect& own = claim_.boxes[i].rect;
      const CJXQDFLR_Rect grown = own.United(BoxAround(groups_[i]));
      // A box 200 wide that grows to 560 on a page ending at 600 falls back, as 560 exceeds both
      // 300 and 540. Otherwise leftovers from all across the page could fit into it.
      const bool falls_back = rule_.may_fall_back && grown.Width() > kStretched * own.Width() &&
                              grown.Width() > kMostOfPage * page_right_;
      grown_.push_back(falls_back ? own : grown);
    }
    // The grown boxes are settled by now and do not follow what joins here, so one leftover cannot
    // pull in the next.
    for (const Member& member : unassigned_) {
      const auto box = std::ranges::find_if(
          grown_, [&](const CJXQDFLR_Rect& each) { return FitsGrownBox(each, member.box); });
      if (box == grown_.end()) {
        claim_.leaf.loose.push_back(member.element);
      } else {
        groups_[box - grown_.begin()].push_back(member);
      }
    }
  }

  // No text object stands half in a formula and half outside.
  void KeepPageObjectsWhole() {
    // One pass is enough: whatever is returned to `loose` has an index that is in this set
    // already.
    std::unordered_set<int> left;
    for (const CJXQDFLR_ContentElement* element : claim_.leaf.loose)
      left.insert(element->GetPageObjectIndex());
    // Index -1 ties nothing together: one loose element that carries it must not drag out all the
    // others that do.
    left.erase(-1);
    for (Group& group : groups_) {
      std::erase_if(group, [&](const Member& member) {
        if (!left.contains(member.element->GetPageObjectIndex())) return false;
        claim_.leaf.loose.push_back(member.element);
        return true;
      });
    }
  }

  bool IsAccepted(size_t index, const ElementList& elements) const {
    constexpr float kOfGrown = 0.7f, kOfOwn = 0.6f, kLargestBox = 3.8f;
    const Group& group = groups_[index];
    const Box& box = claim_.boxes[index];
    const CJXQDFLR_Rect around = BoxAround(group);
    // A lone box skips this test, however little of it the members fill.
    if (rule_.must_fill_box && claim_.boxes.size() > 1 &&
        (SharedOfBoth(around, grown_[index]) < kOfGrown || SharedOfBoth(around, box.rect) < kOfOwn)) {
      return false;
    }
    // A box with an area of 1000 needs elements that cover about 264; with 250 the limit is 950
    // and the group goes back.
    return rule_.accepts(CountGroup(group), group, box.confidence, claim_.leaf.edition()) &&
           box.rect.Area() <= kLargestBox * BoxOf(elements).Area();
  }

  Claim& claim_;
  // Only a reference: the temporary that the callers pass lives to the end of the full expression,
  // which is why Run is called within the same one.
  const FormulaRule& rule_;
  std::vector<Group> groups_;  // by box
  Group unassigned_;
  std::vector<CJXQDFLR_Rect> grown_;  // by box, around its members too
  const float page_right_;
};

}  // namespace

void CollectChemicalFormulas(Claim& claim) {
  // Must precede FormulaClaim, which sizes its groups by the boxes.
  MergeMeetingBoxes(claim.boxes, /*enough=*/false);  // those that touch are one formula
  FormulaClaim(claim, {.kind = Decoration::kChemFormula,
                       .takes_smaller_only = true,
                       .takes_any_image = claim.leaf.edition() == Edition::Full,
                       .must_fill_box = true,
                       .may_fall_back = false,
                       .accepts = IsChemicalFormula})
      .Run();
}

void CollectFormulas(Claim& claim) {
  const bool is_full = claim.leaf.edition() == Edition::Full;
  FormulaClaim(claim, {.kind = Decoration::kFormula,
                       .takes_smaller_only = !is_full,
                       .takes_any_image = false,
                       .must_fill_box = false,
                       .may_fall_back = is_full,
                       .accepts = IsFormula})
      .Run();
}

}  // namespace layout
