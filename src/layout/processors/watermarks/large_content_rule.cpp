// Large pale letters across the text, such as "DRAFT" in one or two level lines over a page of small print.

#include <map>

#include "layout/basics/typical_size.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/color_distance.h"
#include "layout/elements/text/font_size.h"
#include "layout/processors/watermarks/candidate_groups.h"
#include "layout/processors/watermarks/tilted_line.h"
#include "layout/processors/watermarks/watermark_helpers.h"
#include "layout/processors/watermarks/watermark_output.h"
#include "layout/processors/watermarks/watermark_rule.h"

namespace layout {
namespace {

bool IsTranslucentOrLightElement(const CJXQDFLR_ContentElement& element) {
  if (element.IsText()) return IsLightOrTranslucentText(element);
  bool has_ink = false;
  for (int index = 0; index < element.GetPartCount(); ++index) {
    const Argb color = element.GetPart(index)->color;
    if (pdf::AlphaOf(color) == 255 && !IsPale(color)) return false;
    has_ink |= pdf::AlphaOf(color) != 0;
  }
  return has_ink;
}

// ---- Lines of large letters

struct GlyphBox {
  int object;  // the index of its page object
  CJXQDFLR_Rect rect;
};

struct LetterLine {
  std::vector<CJXQDFLR_Rect> glyphs;
  ElementList elements;
};

std::vector<GlyphBox> CollectGlyphBoxes(const CJXQDFLR_ContentElement& element) {
  std::vector<GlyphBox> boxes;
  const auto add = [&](const CJXQDFLR_Rect& box) {
    if (box.HasArea()) boxes.push_back({element.GetPageObjectIndex(), box});
  };
  if (const CJXQDFLR_TextElement* text = AsTextElement(&element)) {
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    for (int index = range.begin; index < range.end; ++index) add(text->GetCharBBox(index));
  } else if (HasPathOrImageParts(element)) {
    for (int index = 0; index < element.GetPartCount(); ++index) add(element.GetPart(index)->box);
  } else {
    add(BoxOf(element));
  }
  return boxes;
}

CJXQDFLR_Rect GlyphBoundsOfElement(const CJXQDFLR_ContentElement& element) {
  if (!element.IsText()) return BoxOf(element);
  CJXQDFLR_Rect bounds;
  for (const GlyphBox& glyph : CollectGlyphBoxes(element)) bounds.Union(glyph.rect);
  return bounds;
}

CJXQDFLR_FloatRange WithoutQuarters(const CJXQDFLR_Rect& box, float height) {
  return box.Vertical().Deflate(height / 4, height / 4);
}

// The line in which the middle of a letter stands, but for a little. -1 when there is none.
int FindLetterLine(const CJXQDFLR_RangeList& lines, CJXQDFLR_FloatRange middle) {
  constexpr float kMargin = 0.1f, kNearlyAll = 0.97f;
  for (int i = 0; i < lines.Count(); ++i) {
    const CJXQDFLR_FloatRange line = lines.At(i).Inflated(kMargin, kMargin);
    if (line.Contains(middle) ||
        (line.Intersection(middle).HasLength() && FloatRangesOverlapByRatio(line, middle, kNearlyAll)))
      return i;
  }
  return -1;
}

// Nothing when a letter stands between the lines.
std::optional<std::vector<LetterLine>> SplitGroupIntoLines(const std::vector<GlyphBox>& glyphs,
                                                           const ElementList& group) {
  std::map<int, CJXQDFLR_Rect> bounds;  // by page object
  for (const CJXQDFLR_ContentElement* element : group) {
    bounds[element->GetPageObjectIndex()].Union(GlyphBoundsOfElement(*element));
  }
  CJXQDFLR_RangeList bands;
  for (const auto& [object, box] : bounds) {
    const CJXQDFLR_FloatRange band = WithoutQuarters(box, box.Height());
    if (band.IsValid()) bands.InsertRange(band);
  }

  std::vector<LetterLine> lines(std::max(bands.Count(), 1));
  const auto line_of = [&](int object, const CJXQDFLR_Rect& box) {
    if (lines.size() == 1) return 0;
    return FindLetterLine(bands, WithoutQuarters(box, bounds[object].Height()));
  };
  for (const GlyphBox& glyph : glyphs) {
    const int line = line_of(glyph.object, glyph.rect);
    if (line < 0) return std::nullopt;
    lines[line].glyphs.push_back(glyph.rect);
  }
  for (CJXQDFLR_ContentElement* element : group) {
    const int object = element->GetPageObjectIndex();
    const int line = bounds[object].IsNull() ? 0 : line_of(object, bounds[object]);  // blanks go anywhere
    if (line < 0) return std::nullopt;
    lines[line].elements.push_back(element);
  }
  return lines;
}

// Within 15 degrees, and the straighter the larger the line is.
bool IsLevelAndStraight(const LetterLine& line) {
  constexpr float kSteepest = 0.268f;
  constexpr float kReferenceArea = 10000, kFurthestOff = 25;
  const std::vector<CJXQDFLR_Point> centres = CentresOf(line.glyphs);
  const std::optional<FittedLine> fitted = FitLineToPoints(centres);
  if (!fitted || std::fabs(fitted->slope) > kSteepest) return false;
  const float area = BoxOf(line.elements).Area();
  return !(area > kEpsilon && kReferenceArea / area * MeanLineDeviation(centres, *fitted) > kFurthestOff);
}

// ---- What it lies over

// All colours of the group, if there is but one sort; nothing if it differs from any text.
std::optional<PaintColors> CommonColors(const ElementList& group) {
  const PaintColors colors = TextColorsOf(*group.front());
  const bool is_common = std::ranges::all_of(group, [&](const CJXQDFLR_ContentElement* element) {
    return element->IsText() && TextColorsOf(*element) == colors;
  });
  return is_common ? std::optional(colors) : std::nullopt;
}

// Text on the same line does not count.
bool OverlapsDifferentText(const ElementList& all, const ElementList& group) {
  constexpr float kSameLine = 0.95f;
  const CJXQDFLR_Rect box = BoxOf(group);
  if (!box.HasArea()) return false;
  ElementList members = group;
  std::ranges::sort(members);
  const std::optional<PaintColors> colors = CommonColors(group);
  return std::ranges::any_of(all, [&](CJXQDFLR_ContentElement* element) {
    if (!element->IsText() || std::ranges::binary_search(members, element)) return false;
    const CJXQDFLR_Rect other = BoxOf(*element);
    if (!box.Intersects(other)) return false;
    const bool is_on_line = FloatRangesOverlapByRatio(box.Vertical(), other.Vertical(), kSameLine) &&
                            FloatRangesOverlapByRatio(other.Vertical(), box.Vertical(), kSameLine);
    return !is_on_line && (!colors || *colors != TextColorsOf(*element));
  });
}

bool IsWatermarkTextGroup(const ExaminedLeaf& leaf, const ElementList& group) {
  constexpr size_t kMaxLines = 2;
  const CJXQDFLR_Rect box = BoxOf(group);
  if (box.IsDotLike() || box.IsRuleLike()) return false;
  std::vector<GlyphBox> glyphs;
  for (const CJXQDFLR_ContentElement* element : group) {
    const std::vector<GlyphBox> own = CollectGlyphBoxes(*element);
    glyphs.insert(glyphs.end(), own.begin(), own.end());
  }
  if (glyphs.size() < 2) return false;
  const std::optional<std::vector<LetterLine>> lines = SplitGroupIntoLines(glyphs, group);
  return lines && lines->size() <= kMaxLines && std::ranges::all_of(*lines, IsLevelAndStraight) &&
         OverlapsDifferentText(leaf.content, group);
}

// ---- Which groups?

bool IsFaintColor(const PaintColors& colors) {
  constexpr int kTranslucent = 210;
  constexpr float kNearWhite = 72;
  const auto [fill, stroke] = colors;
  if (fill && pdf::AlphaOf(*fill) < kTranslucent && (!stroke || pdf::AlphaOf(*stroke) < kTranslucent))
    return true;
  if (fill && IsPale(*fill) && (!stroke || IsPale(*stroke))) return true;
  return ColorDistance(fill ? *fill : stroke.value_or(0), kWhite) <= kNearWhite;
}

bool IsFaintGroup(const ElementList& group) {
  return std::ranges::all_of(group, [](const CJXQDFLR_ContentElement* element) {
    const PaintColors colors = TextColorsOf(*element);
    const bool has_two_colors = colors.fill && colors.stroke && *colors.fill != *colors.stroke;
    return element->IsOrCarriesText() && !has_two_colors && IsFaintColor(colors);
  });
}

// Only what was painted first is looked at.
ElementGroups SelectWatermarkGroups(const ExaminedLeaf& leaf, const std::vector<ElementGroups>& sets) {
  ElementGroups selected;
  if (sets.empty()) return selected;
  const ElementGroups& first = sets.front();
  for (const ElementList& group : first) {
    if ((first.size() == 1 || IsFaintGroup(group)) && IsWatermarkTextGroup(leaf, group))
      selected.push_back(group);
  }
  return selected;
}

// The usual size of the leaf's text: the lower of two measures, so that the watermark does not count.
float ReferenceSize(std::vector<float> sizes) {
  const float mean = TrimmedMeanOfValues(sizes);
  const auto middle = sizes.begin() + (sizes.size() - 1) / 2;
  std::ranges::nth_element(sizes, middle);
  return std::min(*middle, mean);
}

}  // namespace

bool RecognizeLargeContentWatermark(ExaminedLeaf& leaf) {
  constexpr float kLeastSize = 20, kHugeSize = 96, kTimesReference = 3.9f;
  const std::vector<float> sizes = CollectElementFontSizes(leaf.content);
  if (sizes.empty()) return false;
  const float reference = ReferenceSize(sizes);
  if (!(reference > 0)) return false;
  const float factor = sizes.size() < 30 ? 1.0f : sizes.size() <= 35 ? 1.35f : 2.5f;

  ElementList candidates;
  for (CJXQDFLR_ContentElement* element : leaf.content) {
    if (!element->IsOrCarriesText() || !IsTranslucentOrLightElement(*element)) continue;
    const float size = GetElementFontSize(*element).value_or(kNaN);
    if (size > std::max(factor * reference, kLeastSize) &&
        (size > kHugeSize || size > kTimesReference * reference))
      candidates.push_back(element);
  }
  if (candidates.empty()) return false;
  const ElementGroups groups = SelectWatermarkGroups(leaf, GroupTextCandidatesIntoLines(leaf, candidates));
  if (groups.empty()) return false;
  MarkWatermark(leaf.element, groups);
  return true;
}

}  // namespace layout
