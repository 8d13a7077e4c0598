// Hairlines that underline text or strike it through: stages of mark_pass.h.

#include "layout/basics/rule_thickness.h"
#include "layout/elements/page_object_readers.h"
#include "layout/generators/tables/marks/mark_pass.h"

namespace layout {
namespace {

// The mark of a path that is one horizontal line of pixels, and no side of something else.
ElementMark* FindHairline(TableRegion& region, const CJXQDFLR_ContentElement& element) {
  // The result points to the region's own mark, so that the caller can demote it. Elements with
  // several marks are left out, as are marks with segments.
  const std::span<ElementMark> marks = region.marks.Of(element);
  if (!element.IsPath() || marks.size() != 1) return nullptr;
  ElementMark& mark = marks.front();
  const PixelRect& box = mark.place.box;
  return mark.IsRule() && !mark.HasSegments() && box.height <= 1 && box.width > 1 ? &mark : nullptr;
}

// 0 when it has several.
Argb TextElementColor(const CJXQDFLR_ContentElement& element) {
  // What is no text or has no page object gives 0 as well. Its alpha is 0, so it cannot equal the
  // colour of a line that has passed the alpha check below.
  if (!element.IsText() || !element.link()) return 0;
  const CJXQDFLR_PageObjectElement& link = *element.link();
  // This white has an alpha of 0 too, so invisible text matches no such line either.
  if (RenderModeOf(link) == pdf::TextRenderMode::Invisible) return 0xFFFFFF;
  const std::optional<Argb> fill = GetTextFillColor(link), stroke = GetTextStrokeColor(link);
  if (fill && stroke && fill != stroke) return 0;
  return stroke ? *stroke : fill.value_or(0);
}

class StruckTexts {
 public:
  explicit StruckTexts(ElementSpan elements) : texts_(TextsAmong(elements)), boxes_(BoxesOf(texts_)) {}

  // The line runs through the middle of text in its own colour, about from end to end.
  bool IsStrikeThroughHairline(const CJXQDFLR_Rect& line, Argb color) const {
    constexpr Argb kLeastAlpha = 0xD2;
    constexpr float kNearMiddle = 6, kMiddleBand = 0.33f, kMost = 0.8f;
    // An alpha of 0xD2, or 210 of 255, is the least that will do.
    if (color >> 24 < kLeastAlpha || line.Height() > thickest::kFineRule) return false;
    CJXQDFLR_Rect crossed;
    const float middle = line.Vertical().Center();
    for (const int index : boxes_.Meeting(line)) {
      const CJXQDFLR_Rect& text = boxes_[index];
      // The line must pass within a sixth of the text's height from its middle: less than 2 for a
      // text 12 high. Other texts that it meets are passed over.
      if (!line.Intersects(text) ||
          !(std::fabs(middle - text.Vertical().Center()) < text.Height() / kNearMiddle)) {
        continue;
      }
      // One crossed text in another colour settles it for the whole line.
      if (TextElementColor(*texts_[index]) != color) return false;
      crossed.Union(text);
    }
    // A third is cut off at the top and at the bottom of all crossed texts together, so the line
    // must also lie in the middle of their union.
    const float margin = kMiddleBand * crossed.Height();
    const CJXQDFLR_FloatRange band{crossed.bottom + margin, crossed.top - margin};
    const float common = line.Intersection(crossed).Width();
    // The shared part must exceed four fifths of both widths. With text from 100 to 250, a line
    // from 100 to 170 shares 70 and fails against 120; one from 100 to 300 shares 150 and fails
    // against its own 160.
    return band.ContainsValue(middle) && common > kMost * crossed.Width() && common > kMost * line.Width();
  }

 private:
  static ElementList TextsAmong(ElementSpan elements) {
    ElementList texts;
    std::ranges::copy_if(elements, std::back_inserter(texts), &CJXQDFLR_ContentElement::IsText);
    return texts;
  }

  // Must stay ahead of boxes_, which is built from it: members are initialised in the order of
  // declaration. An index into one is an index into the other.
  const ElementList texts_;
  const BoxGrid boxes_;
};

}  // namespace

void DemoteUnderlineHairlines(TableRegion& region, TextDecoration decoration) {
  constexpr size_t kMost = 10000, kMany = 2000, kManyLong = 100;
  if (region.elements.size() > kMost) return;
  if (region.elements.size() > kMany) {
    const RulesBySize rules = SplitPathLinesBySize(region);
    // In a region of more than 2000 elements, many long lines among even more short ones end the
    // stage: 150 large and 400 small do, 150 and 120 do not.
    if (rules.large.size() > kManyLong && rules.large.size() < rules.small.size()) return;
  }
  const PathNeighbours paths(region.elements);
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    ElementMark* const line = FindHairline(region, *element);
    if (line && IsTextDecorationLine(region, paths, *element, line->place.box, decoration)) {
      region.Demote(*line);
    }
  }
}

void DemoteStrikeThroughHairlines(TableRegion& region) {
  constexpr size_t kMost = 5000;
  if (region.elements.size() > kMost) return;
  const StruckTexts texts(region.elements);
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    ElementMark* const line = FindHairline(region, *element);
    const std::optional<Argb> color = line ? GetPathLineColor(*element) : std::nullopt;
    // A line whose colour cannot be told stays a rule, because there is nothing to compare with
    // the text.
    if (color && texts.IsStrikeThroughHairline(BoxOf(*element), *color)) region.Demote(*line);
  }
}

}  // namespace layout
