/*
 * Decides for each pair of neighbours in a run whether a cut goes between them. CutAtHeightChanges
 * describes the pair as Neighbours and puts it to a fixed row of reasons; the first that says yes
 * or no ends the search. Their order is thus part of the result: object, script, brackets and
 * leaders are asked before height, and font size comes last to settle what is left.
 */
#include "layout/textrun/runs/height_changes.h"

#include "base/ascii.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/characters.h"
#include "layout/framework/characters/element_scripts.h"

namespace layout {
namespace {

// A ratio between sizes from which on two texts differ for certain, and one from which on they may.
constexpr float kOtherSize = 1.6f, kPerhapsOtherSize = 1.37f;

enum class Cut : uint8_t { kUndecided, kNo, kYes };

// Holds references to the items and the line, and lasts only while one pair is put to the reasons.
struct Neighbours {
  const CJXQDFLR_ContentElement& before;
  const CJXQDFLR_ContentElement& next;
  const LineEdit& line;
  bool follows_cut;       // the run has been cut right before `before`
  bool is_past_fraction;  // `before` is the slash of a fraction
  bool has_fraction;      // the run holds one, such as 1⁄2

  CJXQDFLR_Rect BoxBefore() const { return BoxOf(before, line.frame); }
  CJXQDFLR_Rect NextBox() const { return BoxOf(next, line.frame); }
  float HeightRatio() const {
    return FloatRatioMaxOverMin(line.Across(before).Length(), line.Across(next).Length());
  }
};

// Graphics and longer strings give nothing, so the tests for brackets and leaders see only
// characters that are items of their own.
std::optional<char32_t> SingleCharacter(const CJXQDFLR_ContentElement& element) {
  const CJXQ_WideString text = element.IsText() ? element.GetText() : CJXQ_WideString();
  return text.size() == 1 ? std::optional<char32_t>(text[0]) : std::nullopt;
}

// Asked first, so different heights within one page object never part it here.
Cut OfOneObject(const Neighbours& n) {
  return n.before.GetPageObjectIndex() == n.next.GetPageObjectIndex() ? Cut::kNo : Cut::kUndecided;
}

Cut InThai(const Neighbours& n) {
  return (n.line.OldTraits() & kClusterScripts) && IsThaiElement(n.before) && IsThaiElement(n.next)
             ? Cut::kNo
             : Cut::kUndecided;
}

// In x(2)y, with each character an item, the pieces are x, (2) and y. Opening brackets in a row
// stay together, as do closing ones, while )( is parted in the middle.
Cut AtBrackets(const Neighbours& n) {
  const auto is_in = [](const CJXQDFLR_ContentElement& element, CharMap<BracketKind> brackets) {
    const std::optional<char32_t> character = SingleCharacter(element);
    return character && brackets.Contains(*character);
  };
  const bool follows_opening = is_in(n.before, GetOpenBracketMap());
  if (is_in(n.next, GetOpenBracketMap())) return follows_opening ? Cut::kNo : Cut::kYes;
  if (is_in(n.next, GetCloseBracketMap()) || follows_opening) return Cut::kNo;
  return is_in(n.before, GetCloseBracketMap()) ? Cut::kYes : Cut::kUndecided;
}

bool IsLeader(const CJXQDFLR_ContentElement& element, const LineEdit& line) {
  const CJXQDFLR_Rect box = BoxOf(element, line.frame);
  const bool is_long = line.Along(element).Length() > line.Across(element).Length();
  const std::optional<char32_t> character = SingleCharacter(element);
  // A rule or dash has to be longer than it is high; a dot character counts in any shape.
  if (is_long && (box.IsRuleLike() || (character && IsDashLeaderChar(*character)))) return true;
  // Items that are not a single character leave here too, with false.
  if (!character || IsDotLeaderChar(*character)) return character.has_value();
  // These may be as small as a dot but do not count as one by their shape.
  if (IsPunctuation(*character) || ClassifyNumberingChar(*character) == NumberingKind::kDigit) return false;
  const std::optional<float> size = GetElementFontSize(element);
  return size && box.IsDotLike(*size);
}

// Only in horizontal lines: one character of a vertical line is never beside the other.
Cut AtLeaders(const Neighbours& n) {
  constexpr float kSameHeight = 0.67f;
  const auto middle = [](const CJXQDFLR_Rect& box) {
    return CJXQDFLR_FloatRange{(2 * box.bottom + box.top) / 3, (box.bottom + 2 * box.top) / 3};
  };
  // Compares the middle thirds, which for a box from 0 to 9 is 3 to 6. A dash from 4 to 5 has its
  // third wholly inside and is beside it, though much thinner; a mark from 0 to 2 is not.
  const CJXQDFLR_FloatRange a = middle(n.BoxBefore()), b = middle(n.NextBox());
  const float common = a.Intersection(b).Length();
  const bool is_beside = common > kSameHeight * std::max(a.Length(), b.Length()) ||
                         FloatNearlyEqual(common, std::min(a.Length(), b.Length()));
  return is_beside && (IsLeader(n.before, n.line) || IsLeader(n.next, n.line)) ? Cut::kNo : Cut::kUndecided;
}

// Latin words lie on their side in vertical lines, where the width of a letter counts as its height.
Cut OnTheirSide(const Neighbours& n) {
  constexpr int kLeastAngle = 26;
  constexpr float kSurelyOtherSize = 2.5f;
  if (n.line.element.GetOrientation().GetWritingDirection() != WritingDirection::kVerticalRightToLeft) {
    return Cut::kUndecided;
  }
  const int angle = MatrixQuarterTurnAngle(n.before.GetMatrix());
  // Both have to be turned alike. Narrow and wide letters then stay together while the ratio is
  // below 2.5; any other pair goes on to ByHeight.
  return angle == MatrixQuarterTurnAngle(n.next.GetMatrix()) && angle >= kLeastAngle &&
                 angle <= 360 - kLeastAngle && n.HeightRatio() < kSurelyOtherSize
             ? Cut::kNo
             : Cut::kUndecided;
}

Cut ByHeight(const Neighbours& n) {
  constexpr float kRaised = 0.08f;
  const float ratio = n.HeightRatio();
  // Heights of 10 and 6 give 1.67 and a cut; 10 and 8 give 1.25 and are left to later reasons. The
  // negated test below sends NaN there as well.
  if (ratio > kOtherSize) return Cut::kYes;
  if (!(ratio > kPerhapsOtherSize)) return Cut::kUndecided;
  const CJXQDFLR_FloatRange a = n.line.Across(n.before), b = n.line.Across(n.next);
  const float height = std::max(a.Length(), b.Length());
  return std::fabs(a.Center() - b.Center()) / height > kRaised * height ? Cut::kYes : Cut::kUndecided;
}

// Asked after the height, so a graphic much taller than its neighbour is still cut off. The
// reasons behind this one get only text.
Cut OfGraphics(const Neighbours& n) {
  return n.before.IsText() && n.next.IsText() ? Cut::kUndecided : Cut::kNo;
}

// "3 1⁄2": the slash and the digits around it stand apart.
Cut AtFractions(const Neighbours& n) {
  if (!n.has_fraction) return Cut::kUndecided;
  // If no earlier reason decides, the items 3, 1, slash and 2 are all parted: after 3 and 1
  // because `before` is all digits, and after the slash because a cut stands right before it.
  if (n.is_past_fraction && n.follows_cut) return Cut::kYes;
  return std::ranges::all_of(n.before.GetText(), [](char16_t c) { return base::IsAsciiDigit(c); })
             ? Cut::kYes
             : Cut::kUndecided;
}

// Always decides, so the row of reasons never runs out. An unknown size means no cut.
Cut ByFontSize(const Neighbours& n) {
  const std::optional<float> size = GetElementFontSize(n.before), next_size = GetElementFontSize(n.next);
  return size && next_size && FloatRatioMaxOverMin(*size, *next_size) > kPerhapsOtherSize ? Cut::kYes
                                                                                          : Cut::kNo;
}

// The first that decides counts.
constexpr Cut (*kReasons[])(const Neighbours&) = {
    OfOneObject, InThai, AtBrackets, AtLeaders, OnTheirSide, ByHeight, OfGraphics, AtFractions, ByFontSize};

// The item that is the slash of a fraction between two numbers, or -1.
int FindFractionSlash(ElementSpan content) {
  constexpr char16_t kFractionSlash = 0x2044;
  // The first and last items are left out, as a slash needs a neighbour on each side. Runs of
  // fewer than three items skip the loop.
  for (size_t i = 1; i + 1 < content.size(); ++i) {
    if (SingleCharacter(*content[i]) != kFractionSlash) continue;
    const CJXQ_WideString before = content[i - 1]->GetText(), after = content[i + 1]->GetText();
    // Only the characters that touch the slash matter: "x1" and "2a" around it pass.
    if (!before.empty() && !after.empty() && base::IsAsciiDigit(before.back()) &&
        base::IsAsciiDigit(after.front())) {
      return static_cast<int>(i);
    }
  }
  return -1;
}

}  // namespace

void CutAtHeightChanges(LineEdit& line, CJXQDFLR_StructureElement& run) {
  const int slash = FindFractionSlash(Content(run));
  // Counts the calls, so that after the increment it is the place of `next`, and `before` is at
  // index - 1. A piece of one item follows a cut except at the start of the run, hence index > 1.
  // A slash of -1 matches nothing, as index - 1 starts at 0.
  int index = 0;
  line.CutBetween(run, [&](ElementSpan before, const CJXQDFLR_ContentElement& next) {
    ++index;
    const Neighbours neighbours{*before.back(),     next,      line, before.size() == 1 && index > 1,
                                index - 1 == slash, slash >= 0};
    for (const auto reason : kReasons) {
      if (const Cut cut = reason(neighbours); cut != Cut::kUndecided) return cut == Cut::kYes;
    }
    return false;
  });
}

}  // namespace layout
