/*
 * Answers questions about the ink, tilt, place and likeness of elements, and joins elements into
 * groups. The ink tests all start from TextColorsOf, and the tilt tests from AngleOffAxis, so text
 * is judged by the same colours and angles throughout. Elements are passed on as pointers; the
 * lists are copied but not the elements. Only PaintedWithArtifacts keeps data between calls, in
 * two lists with different orders.
 */
#include "layout/processors/watermarks/watermark_helpers.h"

#include "base/text/unicode_classes.h"
#include "graphics/bitmap/pixel_format.h"
#include "layout/basics/merge_until_stable.h"
#include "layout/basics/turns.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

bool IsTranslucentOrPale(Argb color) { return pdf::AlphaOf(color) < 255 || IsPale(color); }

struct GroupWithBox {
  ElementList elements;
  CJXQDFLR_Rect box;
};

bool StandClose(const GroupWithBox& a, const GroupWithBox& b) {
  constexpr float kShareOfSize = 0.3f;
  const auto close_along = [&](Axis axis) {
    const CJXQDFLR_FloatRange first = Along(a.box, axis), second = Along(b.box, axis);
    // Overlapping ranges have a gap of 0. Each axis is compared with its own lengths: beside a box
    // 100 wide, one 40 wide is close at a gap of 25 but not at 35, and the heights must pass as
    // well.
    const float gap = std::max({first.lo - second.hi, second.lo - first.hi, 0.0f});
    return gap <= kShareOfSize * std::max(first.Length(), second.Length());
  };
  return close_along(Axis::X) && close_along(Axis::Y);
}

}  // namespace

PaintColors TextColorsOf(const CJXQDFLR_ContentElement& element) {
  if (!element.IsText()) return {};
  return {GetTextFillColor(*element.link()), GetTextStrokeColor(*element.link())};
}

float LightnessOf(Argb color) { return static_cast<float>(pdf::GrayOf(color)) / 255; }

std::optional<AlphaAndLightness> GetTextAlphaAndLightness(const CJXQDFLR_ContentElement& text) {
  const auto [fill, stroke] = TextColorsOf(text);
  if (!fill && !stroke) return std::nullopt;
  // At least one colour exists here, so the 0 is never used. A missing colour takes the value of
  // the other, which makes the maximum and minimum below that one colour's own values.
  const Argb first = fill.value_or(stroke.value_or(0)), second = stroke.value_or(first);
  return AlphaAndLightness{std::max(pdf::AlphaOf(first), pdf::AlphaOf(second)),
                           std::min(LightnessOf(first), LightnessOf(second))};
}

bool IsLightOrTranslucentText(const CJXQDFLR_ContentElement& element) {
  const auto [fill, stroke] = TextColorsOf(element);
  if (!fill && !stroke) return false;
  if (!fill || !stroke) {
    const Argb color = fill ? *fill : *stroke;
    // Text in a single colour with an alpha of 0 is invisible and does not count as faint.
    return pdf::AlphaOf(color) != 0 && IsTranslucentOrPale(color);
  }
  // An invisible fill passes as long as the stroke is visible, and the stroke alone then decides.
  // An invisible stroke passes the last test because its alpha is below 255, which leaves the
  // decision to the fill.
  const bool fill_passes = pdf::AlphaOf(*fill) == 0 ? pdf::AlphaOf(*stroke) != 0 : IsTranslucentOrPale(*fill);
  return fill_passes && IsTranslucentOrPale(*stroke);
}

int AngleOffAxis(const CJXQDFLR_TextElement& text) {
  // The remainder drops whole quarter turns, so 120 becomes 30 and 90 becomes 0: text standing on
  // end counts as upright.
  return MatrixQuarterTurnAngle(text.GetMatrixToPage()) % 90;
}

bool IsTiltedText(const CJXQDFLR_TextElement& text) {
  const int angle = AngleOffAxis(text);
  return angle >= 5 && angle <= 85;
}

int CommonTiltAngle(ElementSpan elements) {
  // 0 can stand for no angle found yet, because tilted text has an angle of at least 5.
  int common = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    if (!text) return 0;
    // Upright text neither sets nor spoils the common angle, whereas an element that is not text
    // ends the search with 0.
    if (!IsTiltedText(*text)) continue;
    const int angle = AngleOffAxis(*text);
    if (common != 0 && common != angle) return 0;
    common = angle;
  }
  return common;
}

// Compares the box around the whole group, gaps included, with the page. On a page of 600 by 800
// the box must exceed 21600 if its centre lies in the middle third both ways, that is at 200 to
// 400 across, and 96000 otherwise. A page without area accepts nothing.
bool AcceptGlyphGroup(const CJXQDFLR_Rect& page, ElementSpan group) {
  constexpr float kAtCentre = 0.045f, kElsewhere = 0.2f;
  if (!page.HasArea()) return false;
  const CJXQDFLR_Rect box = BoxOf(group);
  const auto in_middle_third = [&](Axis axis) {
    const CJXQDFLR_FloatRange extent = Along(page, axis);
    const float third = extent.Length() / 3, centre = box.Center()[axis];
    return centre > extent.lo + third && centre < extent.lo + 2 * third;
  };
  const bool is_central = in_middle_third(Axis::X) && in_middle_third(Axis::Y);
  return box.Area() > (is_central ? kAtCentre : kElsewhere) * page.Area();
}

bool PageObjectIndexGapsCovered(CJXQDFLR_RecognizeContext& context, ElementSpan group) {
  const CJXQDFLR_IntRangeSet indices = CollectElementIndexRanges(group);
  // A count of 1 settles the question without a look at the gaps.
  return indices.Count() == 1 || GapsCoveredByContent(context, indices);
}

bool ElementsLookAlike(const CJXQDFLR_ContentElement& a, const CJXQDFLR_ContentElement& b) {
  constexpr float kTolerance = 0.05f;
  if (a.GetKind() != b.GetKind()) return false;
  const auto differ = [](float size, float other) {
    // The tolerance is relative to the second size, so the order of the arguments can matter near
    // the limit: 105.2 against 100 differs, but 100 against 105.2 does not.
    return size > (1 + kTolerance) * other || size < (1 - kTolerance) * other;
  };
  const CJXQDFLR_Rect first = BoxOf(a), second = BoxOf(b);
  if (differ(first.Area(), second.Area()) || differ(first.Width(), second.Width()) ||
      differ(first.Height(), second.Height()))
    return false;

  const CJXQDFLR_IntRange range = a.GetCharIntRange();
  // Images are alike by size alone; their pixels are not compared.
  if (a.IsImage()) return true;
  // Equal ranges are needed for the loop below, which uses one index for both texts.
  if (range != b.GetCharIntRange()) return false;
  if (a.IsPath()) {
    const auto counts = AsPathElement(&a)->GetPartCounts(), others = AsPathElement(&b)->GetPartCounts();
    return counts.straight == others.straight && counts.curved == others.curved &&
           counts.shapes == others.shapes;
  }
  if (!a.IsText()) return false;
  for (int index = range.begin; index < range.end; ++index) {
    if (AsTextElement(&a)->GetCharCode(index) != AsTextElement(&b)->GetCharCode(index)) return false;
  }
  return true;
}

PaintedWithArtifacts::PaintedWithArtifacts(const CJXQDFLR_RecognizeContext& context,
                                           const ElementList& painted)
    : elements(painted) {
  // Without an artifact group the elements stay in the order they were given, and WithoutArtifacts
  // returns its group unchanged.
  const CJXQDFLR_StructureElement* const group = FindArtifactGroup(context);
  if (!group) return;
  artifacts = GetContentElementsDeep(*group);
  AppendElements(elements, artifacts);
  SortInPaintingOrder(elements);
  // WithoutArtifacts searches this list by halving, which works only while it stays sorted by
  // address. Painting order is kept in the other list.
  std::ranges::sort(artifacts);
}

ElementList PaintedWithArtifacts::WithoutArtifacts(ElementList group) const {
  std::erase_if(group, [&](auto* element) { return std::ranges::binary_search(artifacts, element); });
  return group;
}

ElementGroups MergeNearbyGroups(const ElementGroups& groups) {
  std::vector<GroupWithBox> merged;
  for (const ElementList& group : groups) merged.push_back({group, BoxOf(group)});
  // The joined box grows, so it can reach a group that neither part reached. Of boxes 10 wide
  // starting at 0, 12 and 27, the last is 5 from the second, more than the 3 allowed; once the
  // first two are joined to a width of 22, up to 6.6 is allowed.
  MergeUntilStable(merged, StandClose, [](GroupWithBox& group, const GroupWithBox& other) {
    group.elements.insert(group.elements.end(), other.elements.begin(), other.elements.end());
    group.box.Union(other.box);
  });
  ElementGroups result;
  for (GroupWithBox& group : merged) result.push_back(std::move(group.elements));
  return result;
}

ElementGroups MergeNearbyElements(ElementSpan elements) {
  ElementGroups single;
  // Each element starts as a group of its own, so the same closeness rule applies to elements and
  // groups.
  for (CJXQDFLR_ContentElement* element : elements) single.push_back({element});
  return MergeNearbyGroups(single);
}

ElementList JoinGroups(const ElementGroups& groups) {
  ElementList all;
  for (const ElementList& group : groups) all.insert(all.end(), group.begin(), group.end());
  return all;
}

std::u32string ConcatElementText(ElementSpan elements) {
  std::u32string characters;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_TextElement* text = AsTextElement(element);
    // One element that is not text discards the characters gathered before it too.
    if (!text) return {};
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int index = range.begin; index < range.end; ++index) {
      // Positions with the code -1 are passed over before their code point is asked for.
      if (text->GetCharCode(index) == -1) continue;
      const char32_t c = text->GetCharCodePoint(index);
      if (!IsSpaceChar(c, false)) characters += c;
    }
  }
  return characters;
}

}  // namespace layout
