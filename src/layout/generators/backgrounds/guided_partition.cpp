/*
 * Splits a section into a ground, what that ground hides and what lies above it. Its two entry
 * points differ in how they choose the ground: one takes all that is not foreground by its kind,
 * the other also weighs colour, size and contact with text. Both then pass the ground and the
 * remaining elements to the same step, which puts an element under when a later, nearly opaque
 * piece covers enough of it. If either group is empty, that step returns the ground alone, and the
 * remaining elements are in none of the three lists.
 */
#include "layout/generators/backgrounds/guided_partition.h"

#include <algorithm>

#include "base/text/unicode_classes.h"
#include "layout/basics/box_grid.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/text_element.h"
#include "layout/generators/backgrounds/painting_classes.h"

namespace layout {
namespace {

bool IsLinkOrMarkup(const CJXQDFLR_ContentElement& element) {
  return element.IsAnnotation() && IsLinkOrMarkupAnnotElement(element);
}

// ---- What a ground hides

bool HasInkedCharIn(const CJXQDFLR_TextElement& text, const CJXQDFLR_Rect& box) {
  constexpr float kHalf = 0.5f;
  // No characters in the box leave an empty range, and the answer is false. Spaces and codes of -1
  // do not count either, so a piece that covers only the blanks of a text does not hide it.
  const CJXQDFLR_IntRange range = text.FindCharRangeInRect(box, kHalf).value_or(CJXQDFLR_IntRange{});
  for (int index = range.begin; range.HasLength() && index < range.end; ++index) {
    if (text.GetCharCode(index) != -1 && !IsSpaceChar(text.GetCharCodePoint(index))) return true;
  }
  return false;
}

// The opaque pieces of a ground.
class Covers {
 public:
  explicit Covers(ElementSpan ground) {
    constexpr int kLeastOpacity = 210;
    for (const CJXQDFLR_ContentElement* piece : ground) {
      // Pieces in another blend mode mix with what is beneath them and so cannot hide it, however
      // opaque they are.
      if (piece->GetOpacity(Paint::kFill) >= kLeastOpacity && piece->IsNormalBlend())
        pieces_.push_back(piece);
    }
    // Built only once the list of pieces is complete, because the grid answers with indices into
    // that list.
    places_.emplace(BoxesOf(pieces_));
  }

  // The cheapest tests first: the last one renders the piece.
  bool Hide(const CJXQDFLR_ContentElement& element) const {
    constexpr double kGoodPart = 0.33f;
    // A clipped element is measured by what the clip leaves. If that is 100, a later piece must
    // cover at least 33 of it, so 30 in common hides nothing.
    const CJXQDFLR_Rect box = element.HasClip() ? element.GetClippedBBox().NullIfZero() : BoxOf(element);
    const CJXQDFLR_TextElement* text = AsTextElement(&element);
    return std::ranges::any_of(places_->Meeting(box), [&](int index) {
      const CJXQDFLR_ContentElement& piece = *pieces_[index];
      const CJXQDFLR_Rect common = box.Intersection((*places_)[index]);
      return piece.GetPageObjectIndex() > element.GetPageObjectIndex() && common.HasArea() &&
             common.Area() >= kGoodPart * box.Area() && (!text || HasInkedCharIn(*text, common)) &&
             !ElementShowsNoInk(piece, box);
    });
  }

 private:
  std::vector<const CJXQDFLR_ContentElement*> pieces_;
  std::optional<BoxGrid> places_;
};

// Without a ground, or without anything else, nothing lies under or above it.
ElementStack SplitCoveredElements(ElementList ground, ElementSpan others) {
  ElementStack stack;
  if (!ground.empty() && !others.empty()) {
    const Covers covers(ground);
    for (CJXQDFLR_ContentElement* element : others) {
      (covers.Hide(*element) ? stack.under : stack.above).push_back(element);
    }
  }
  stack.ground = std::move(ground);
  return stack;
}

// ---- By colour

class ColorPartition {
 public:
  ColorPartition(ElementSpan elements, Argb color) : elements_(elements), color_(color) {}

  ElementStack Run() {
    SortAll();
    // Decided only now, since the test looks at the ground and foreground found so far. Each
    // decision adds to one of these lists and can sway the next, so the order of the elements
    // counts.
    for (CJXQDFLR_ContentElement* element : unlike_) {
      (BelongsToGround(*element) ? ground_ : foreground_).push_back(element);
    }
    // Links and markup join last, so that touching one of them does not draw a small element into
    // the ground.
    foreground_.insert(foreground_.end(), annotations_.begin(), annotations_.end());
    return SplitCoveredElements(std::move(ground_), foreground_);
  }

 private:
  void SortAll() {
    // When the picture comes in thin strips, each strip is small against the whole, and the size
    // test would tear the ground apart.
    const bool comes_in_strips = IsRuleImageDominated(elements_);
    const CJXQDFLR_Rect all = BoxOf(elements_);
    for (size_t i = 0; i < elements_.size(); ++i) {
      CJXQDFLR_ContentElement* const element = elements_[i];
      const CJXQDFLR_Rect box = BoxOf(*element);
      if (IsLinkOrMarkup(*element)) {
        annotations_.push_back(element);
      } else if (IsForeground(*element, GroundSearch::kBeforeColumns)) {
        foreground_.push_back(element);
      } else if (!comes_in_strips && IsSmallAgainst(box, all) && IsFarFromColor(*element)) {
        unlike_.push_back(element);
      } else if (color_ == kOpaqueBlack && NearlyCovers(box, all) && element->IsSaturationBlend()) {
        // It takes the colours out of all that was painted before, and so is the ground of the rest.
        const ElementSpan later = elements_.subspan(i + 1);
        // The ground collected so far turns into foreground, and the later elements follow
        // unsorted, links included. Small elements set aside earlier are still tested, now against
        // this one as the only ground.
        foreground_.insert(foreground_.end(), ground_.begin(), ground_.end());
        foreground_.insert(foreground_.end(), later.begin(), later.end());
        ground_ = {element};
        return;
      } else {
        ground_.push_back(element);
      }
    }
  }

  static bool IsSmallAgainst(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& all) {
    // In a section of 1750, boxes below 100 are small.
    constexpr double kSmallerBy = 17.5;
    return all.Area() > kSmallerBy * box.Area();
  }

  bool IsFarFromColor(const CJXQDFLR_ContentElement& element) const {
    constexpr float kFar = 125;
    const std::optional<Argb> own = GetElementColor(element);
    // An element without a single colour counts as far from any colour.
    return !own || ColorDistance(color_, *own) > kFar;
  }

  // Small things of another colour: the ground hides them, or they run out from beneath the text.
  bool BelongsToGround(const CJXQDFLR_ContentElement& element) const {
    const std::optional<Argb> own = GetElementColor(element);
    if (own && !ColorsDiffer(*own, color_)) return true;
    const CJXQDFLR_Rect box = BoxOf(element);
    // Only a ground piece painted later can hide the element; one painted earlier lies beneath it.
    const auto hides_it = [&](const CJXQDFLR_ContentElement* piece) {
      return piece->GetPageObjectIndex() > element.GetPageObjectIndex() && NearlyCovers(BoxOf(*piece), box);
    };
    const auto only_touches_it = [&](const CJXQDFLR_ContentElement* text) {
      return BoxOf(*text).Intersects(box) && !NearlyCovers(BoxOf(*text), box);
    };
    // A text that nearly covers the element does not draw it into the ground, and neither does
    // mere contact when the element is shaped like a rule or a dot. Those stay in front unless a
    // ground piece hides them.
    return std::ranges::any_of(ground_, hides_it) ||
           (!box.IsRuleLike() && !box.IsDotLike() && std::ranges::any_of(foreground_, only_touches_it));
  }

  // Only a view: the list behind it must live until the partition has run.
  ElementSpan elements_;
  const Argb color_;
  ElementList ground_, foreground_, annotations_, unlike_;
};

}  // namespace

ElementStack SplitByColor(ElementSpan elements, Argb color) { return ColorPartition(elements, color).Run(); }

ElementStack SplitByKind(ElementSpan elements) {
  ElementList ground, foreground;
  for (CJXQDFLR_ContentElement* element : elements) {
    (IsForeground(*element, GroundSearch::kBeforeColumns) ? foreground : ground).push_back(element);
  }
  return SplitCoveredElements(std::move(ground), foreground);
}

}  // namespace layout
