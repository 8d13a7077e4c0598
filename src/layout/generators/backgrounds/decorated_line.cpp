// Tells a line of text with its highlight or underline from text on a background.

#include <algorithm>
#include <cmath>

#include "layout/elements/element_factory.h"
#include "layout/elements/text_element.h"
#include "layout/generators/backgrounds/ground_probes.h"
#include "layout/generators/backgrounds/painting_classes.h"

namespace layout {
namespace {

// The text of a thin section, and what else it holds.
struct LineParts {
  CJXQDFLR_Rect text, graphics, rules;
  int text_objects = 0;
  float font_size = -1;  // of the last text
};

// Nothing when there is an image, which is a ground by itself.
std::optional<LineParts> SortThinSection(ElementSpan elements) {
  LineParts parts;
  int last_object = -1;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (element->IsImage()) return std::nullopt;
    if (element->IsText()) {
      parts.text.Union(box);
      parts.font_size = GetScaledFontSize(*element->link());
      if (element->GetPageObjectIndex() != last_object) {
        ++parts.text_objects;
        last_object = element->GetPageObjectIndex();
      }
    } else if (HasPathOrImageParts(*element)) {
      parts.text.Union(box);
      ++parts.text_objects;
    } else {
      parts.graphics.Union(box);
      if (box.IsRuleLike()) parts.rules.Union(box);
    }
  }
  return parts;
}

bool IsPanel(const CJXQDFLR_StructureElement& section, const CJXQDFLR_Rect& graphics) {
  constexpr double kMostOfCell = 0.9f;
  using enum StructureType;
  if (!section.Is(kTableCell) && !section.Is(kTableHeaderCell) && !section.Is(kFrame)) return false;
  const CJXQDFLR_Rect box = BoxOf(section);
  return graphics.HasArea() && (NearlyCovers(graphics, box) || graphics.Area() > kMostOfCell * box.Area());
}

bool TextCoversGraphics(const LineParts& parts, Edition edition) {
  constexpr Editions kMeasuresByFontSize = kLiteOnly;
  constexpr double kSameEdge = 0.2f;  // of the font size
  const CJXQDFLR_Rect &text = parts.text, &graphics = parts.graphics;
  const bool covers = graphics.HasArea() && NearlyCovers(text, graphics);
  if (!kMeasuresByFontSize[edition] || parts.text_objects != 1 || !(parts.font_size > 0)) return covers;
  const CJXQDFLR_Rect strip{text.left, text.right, graphics.bottom, graphics.top};
  if (!NearlyCovers(strip, graphics)) return covers;
  const double most = kSameEdge * parts.font_size;
  return std::fabs(text.top - graphics.top) < most && std::fabs(text.bottom - graphics.bottom) < most;
}

// A colour of the picture that is not text together with its highlight or rule.
bool IsSignificant(Argb color) {
  constexpr Argb kStrong = 0x7F, kFaint = 0x40;
  return color >> 24 != 0xFF || (color >> 16 & 0xFF) < kStrong ||
         ((color >> 8 & 0xFF) < kFaint && (color & 0xFF) < kFaint);
}

}  // namespace

bool IsMerelyDecoratedLine(const Attempt& attempt) {
  constexpr int kThin = 2;  // pixels
  constexpr double kManyRules = 0.56f;
  if (std::min(attempt.picture().width(), attempt.picture().height()) > kThin) return false;
  const std::optional<LineParts> parts = SortThinSection(attempt.elements());
  if (!parts || !parts->text.HasArea()) return false;
  if (parts->rules.HasArea() && parts->rules.Area() > kManyRules * BoxOf(attempt.section).Area())
    return false;
  const ColorHistogram& histogram = attempt.histogram();
  if (histogram.colored == 0 || IsPanel(attempt.section, parts->graphics)) return false;
  const bool any_significant = histogram.CountWhere([](Argb color) { return IsSignificant(color); }) > 0;
  return !any_significant || TextCoversGraphics(*parts, attempt.edition());
}

}  // namespace layout
