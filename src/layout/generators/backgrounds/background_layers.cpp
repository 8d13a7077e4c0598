/*
 * Turns a stack of under, ground and above into recipe layers, and settles the ground's colour and
 * whether it lies behind the rest or in front. EmitGround first lets the ground take in what it
 * hides, then places it, finds its colour, and may move it from front to back when content shows
 * through. Only then are the layers planned, so that the references of the other layers agree with
 * the final place. A colour of 0 means throughout that none is known.
 */
#include "layout/generators/backgrounds/background_layers.h"

#include <algorithm>

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/backgrounds/painting_classes.h"
#include "layout/generators/layer_plan.h"

namespace layout {
namespace {

// Alpha is the highest byte, so comparing whole values compares alpha first: 0xF0000000 and more
// is opaque whatever the red, green and blue are.
constexpr Argb kOpaque = 0xF0000000;  // the least colour that counts as opaque

// ---- Its colour

// A ground that is less than the page, a cell or a frame must have its colour along its edges too.
bool MustShowAtEdges(const CJXQDFLR_StructureElement& section, const CJXQDFLR_Rect& ground) {
  using enum StructureType;
  constexpr double kMostOfPage = 0.8f;
  // On a page of 200 by 200 a ground of more than 32,000 is exempt. A panel of 160 by 160 has
  // 25,600 and is judged further.
  if (ground.Area() > kMostOfPage * section.GetRecognizeContext().GetPageRect().Area()) return false;
  const CJXQDFLR_StructureElement* owner = section.GetOwner();
  const bool is_in_panel =
      owner && (owner->Is(kTableCell) || owner->Is(kTableHeaderCell) || owner->Is(kFrame));
  // Only the direct owner counts. In a cell or frame the edges matter just when the ground leaves
  // part of the section uncovered.
  return !is_in_panel || !NearlyCovers(ground, BoxOf(section));
}

Argb ColorOfGround(const CJXQDFLR_StructureElement& section, ElementSpan ground) {
  return GetElementsColor(ground, MustShowAtEdges(section, BoxOf(ground))).value_or(0);
}

// 0 for a single thing that shows nothing.
Argb ColorIfSeen(const CJXQDFLR_StructureElement& section, ElementSpan ground) {
  // Several pieces that show nothing keep kNoInk as their colour, since only a single one is
  // turned into 0.
  const Argb color = ColorOfGround(section, ground);
  return ground.size() == 1 && color == kNoInk ? 0 : color;
}

// Black that only takes the colours out of a white page beneath the section is white.
bool IsWhiteBeneath(const Attempt& attempt, const CJXQDFLR_ContentElement& ground) {
  const auto is_page_content = [](const CJXQDFLR_ContentElement* element) {
    return !element->IsAnnotation() && !element->GetEnclosingAnnot();
  };
  const ElementSpan painted = attempt.painted();
  const auto last = std::find_if(painted.rbegin(), painted.rend(), is_page_content);
  const CJXQDFLR_StructureElement* set_aside = GetStructureSubtreeRoot(attempt.section);
  // The ground must be the last page content painted in the section, annotations aside. This also
  // makes sure that `painted` is not empty before its front is read below.
  if (last == painted.rend() || *last != &ground || !set_aside) return false;
  const CJXQDFLR_Rect box = BoxOf(ground);
  // Looks among all elements of the structure tree for a white one of the same box, painted before
  // the section began. Covering is tested both ways, because one way alone would also accept a
  // much larger or smaller box.
  return std::ranges::any_of(GetContentElementsDeep(*set_aside), [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect beneath = BoxOf(*element);
    return element->GetPageObjectIndex() < painted.front()->GetPageObjectIndex() &&
           NearlyCovers(beneath, box) && NearlyCovers(box, beneath) && GetElementColor(*element) == kWhite;
  });
}

// ---- What the ground hides

// What lies wholly beneath one piece of an opaque ground belongs to it. Returns the ground's colour if it had
// to be found out.
Argb JoinHiddenElements(const CJXQDFLR_StructureElement& section, ElementStack& stack) {
  constexpr size_t kMaxPairs = 500;
  constexpr float kWholly = 0.97f;
  // The work grows with under times ground, so 20 elements under 25 pieces are still compared and
  // 20 under 26 are not.
  if (stack.under.empty() || stack.ground.empty() || stack.above.empty() ||
      stack.under.size() * stack.ground.size() > kMaxPairs) {
    return 0;
  }
  // One piece must hide the element alone; two that cover half of it each do not count. An equal
  // index passes, so parts of one page object can hide each other.
  const auto is_seen = [&](const CJXQDFLR_ContentElement* element) {
    return std::ranges::none_of(stack.ground, [&](const CJXQDFLR_ContentElement* piece) {
      return piece->GetPageObjectIndex() >= element->GetPageObjectIndex() &&
             BoxOf(*piece).NearlyContains(BoxOf(*element), kWholly);
    });
  };
  ElementList seen = stack.under;
  // `hidden` is a range at the end of `seen`, not a copy. It has to be copied into the ground
  // before it is erased, and erased before `seen` is moved away.
  const auto hidden = std::ranges::stable_partition(seen, is_seen);
  if (hidden.empty()) return 0;

  constexpr Editions kOpaqueElementsJoinAtOnce = kFullOnly;
  const auto is_opaque = [](const CJXQDFLR_ContentElement* element) {
    return GetElementColor(*element).value_or(0) >= kOpaque;
  };
  Argb color = 0;
  // Where the edition allows it, hidden elements that are all opaque join without a look at the
  // ground. The result is then 0 and EmitGround finds the colour itself.
  if (!kOpaqueElementsJoinAtOnce[section.GetVersion()] || !std::ranges::all_of(hidden, is_opaque)) {
    color = ColorIfSeen(section, stack.ground);
    // A ground that is not opaque hides nothing, so the stack stays as it was and just the colour
    // is handed back.
    if (color < kOpaque) return color;
  }
  stack.ground.insert(stack.ground.end(), hidden.begin(), hidden.end());
  // The joined elements were appended at the end, though they were painted before the pieces that
  // hide them.
  SortInPaintingOrder(stack.ground);
  seen.erase(hidden.begin(), hidden.end());
  stack.under = std::move(seen);
  return color;
}

// ---- Its place

bool PaintsNothingIn(ElementSpan ground, const CJXQDFLR_Rect& box) {
  // True needs at least one piece that could be judged. Text and pieces without area are passed
  // over, and a ground of nothing else gives false.
  if (!box.HasArea()) return false;
  bool any = false;
  for (const CJXQDFLR_ContentElement* piece : ground) {
    if (piece->IsText() || !BoxOf(*piece).HasArea()) continue;
    if (!ElementShowsNoInk(*piece, box)) return false;
    any = true;
  }
  return any;
}

// With content on both sides, the search after columns settles for background. The one before
// columns does so only if each piece lets the content under it show through, and otherwise gives
// no place at all.
std::optional<Placement> PlaceOfGround(const ElementStack& stack, GroundSearch search) {
  if (stack.under.empty()) return Placement::kBackground;
  if (stack.above.empty()) return Placement::kForeground;
  const CJXQDFLR_Rect under = BoxOf(stack.under);
  const auto shows_it = [&](const CJXQDFLR_ContentElement* piece) {
    return piece->LetsContentShowThroughIn(under);
  };
  if (search == GroundSearch::kAfterColumns || std::ranges::all_of(stack.ground, shows_it)) {
    return Placement::kBackground;
  }
  return std::nullopt;  // it lies between the two
}

// What lies over content is still its ground when the content shows through.
bool ShowsWhatIsUnder(const ElementStack& stack, Argb color, bool is_color_known) {
  constexpr Argb kLeastCovering = 0xD2000000;
  // A half transparent pink, 0x80FFD0D8, is below the limit and shows what is under it; 0xFFFFD0D8
  // is not. A colour of 0 proves nothing, so the blend modes and the ink over that place decide.
  return (color != 0 && color < kLeastCovering) || is_color_known ||
         std::ranges::none_of(stack.ground, &CJXQDFLR_ContentElement::IsNormalBlend) ||
         PaintsNothingIn(stack.ground, BoxOf(stack.under));
}

// The index of the first, or of the last, page object that can cover others; kNoIndex without one.
int PaintIndexBound(ElementSpan elements, bool least) {
  int bound = kNoIndex;
  for (const CJXQDFLR_ContentElement* element : elements) {
    // What content shows through covers nothing, so its painting order does not matter here.
    if (element->LetsContentShowThrough()) continue;
    const int index = element->GetPageObjectIndex();
    bound = bound == kNoIndex ? index : least ? std::min(bound, index) : std::max(bound, index);
  }
  return bound;
}

bool LiesOnGround(const ElementStack& stack, GroundSearch search) {
  constexpr double kMostOfGround = 0.6f;
  const CJXQDFLR_Rect ground = BoxOf(stack.ground), common = BoxOf(stack.above).Intersection(ground);
  // For a ground of 160 by 160 the shared box must exceed 15,360. Boxes are compared, not ink, so
  // loose lines of text can fill it.
  return common.HasArea() && common.Area() > kMostOfGround * ground.Area() &&
         (search == GroundSearch::kAfterColumns ||
          PaintIndexBound(stack.ground, /*least=*/false) <= PaintIndexBound(stack.above, /*least=*/true));
}

// A section that is nothing but a rule or a mark.
bool IsMereRule(const CJXQDFLR_StructureElement& section, const ElementStack& stack) {
  const CJXQDFLR_ContentElement& first = *stack.ground.front();
  // A single rule counts even with content around it. The looser tests below need a section that
  // holds nothing else.
  if (stack.ground.size() == 1 && PathElementIsRuleWithin(first, /*strict=*/true)) return true;
  const CJXQDFLR_Rect box = BoxOf(section);
  return stack.under.empty() && stack.above.empty() &&
         (box.IsRuleLike() || (box.IsDotLike() && first.IsPath()));
}

}  // namespace

bool EmitGround(Attempt& attempt, ElementStack stack, GroundSearch search, Argb known_color) {
  if (stack.ground.empty()) return false;
  const bool is_early = search == GroundSearch::kBeforeColumns;
  // Must come before the place is chosen: when all that was under is hidden, `under` becomes empty
  // and the ground is background.
  Argb color = is_early ? JoinHiddenElements(attempt.section, stack) : 0;
  std::optional<Placement> place = PlaceOfGround(stack, search);
  if (known_color != 0) {
    color = known_color;
  } else if (place && color == 0) {
    color =
        is_early ? ColorIfSeen(attempt.section, stack.ground) : ColorOfGround(attempt.section, stack.ground);
  }
  // The saturation blend takes saturation from black, which has none, and keeps the brightness of
  // what is beneath, so a white page stays white.
  if (is_early && color == kOpaqueBlack && stack.ground.size() == 1 &&
      stack.ground.front()->IsSaturationBlend() && IsWhiteBeneath(attempt, *stack.ground.front())) {
    color = kWhite;
  }
  if (place == Placement::kForeground && ShowsWhatIsUnder(stack, color, known_color != 0)) {
    place = Placement::kBackground;
  }

  LayerPlan plan(attempt);
  const bool is_rule = is_early && IsMereRule(attempt.section, stack);
  CJXQDFLR_SectRecipeLayer& ground =
      plan.AddSettled(stack.ground, is_rule ? StructureType::kDecoration : StructureType::kFigure);
  // A ground between two contents gets no placement, and the layers around it then get no
  // reference to it either.
  if (place) ground.attributes.SetAttr(attr::kPlacement, *place);
  if (color != 0) ground.attributes.SetAttr(attr::kColor, color);

  // The references are empty until the ground's element has been made.
  if (!stack.under.empty()) {
    CJXQDFLR_SectRecipeLayer& under = plan.Add(stack.under);
    if (place == Placement::kForeground) under.attributes.SetAttr(attr::kForegroundRef, {});
    if (place == Placement::kBackground) under.attributes.SetAttr(attr::kBackgroundRef, {});
  }
  if (!stack.above.empty()) {
    CJXQDFLR_SectRecipeLayer& above = plan.Add(stack.above);
    // Something above rules out the foreground, so a place that is set here is the background.
    if (place && LiesOnGround(stack, search)) above.attributes.SetAttr(attr::kBackgroundRef, {});
  }
  return plan.Apply();
}

}  // namespace layout
