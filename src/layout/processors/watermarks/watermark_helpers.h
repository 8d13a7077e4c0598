#pragma once

// Questions that several watermark rules ask.

#include <optional>
#include <string_view>

#include "layout/elements/element_access.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/text_element.h"

namespace layout {

// ---- How it is painted

struct PaintColors {
  bool operator==(const PaintColors&) const = default;

  std::optional<Argb> fill, stroke;  // nothing where it is not painted so
};
// Returns neither colour for what is no text.
PaintColors TextColorsOf(const CJXQDFLR_ContentElement& element);

float LightnessOf(Argb color);  // 0 to 1
// Returns whether it is neither black nor as good as black.
inline bool IsPale(Argb color) { return LightnessOf(color) > 0.05f; }

struct AlphaAndLightness {
  int alpha = 255;
  float lightness = 0;
};
// Returns, for text that is both filled and stroked, the higher alpha and the lower lightness.
std::optional<AlphaAndLightness> GetTextAlphaAndLightness(const CJXQDFLR_ContentElement& text);
// Returns false for what is no text.
bool IsLightOrTranslucentText(const CJXQDFLR_ContentElement& element);

// ---- How it stands

// Returns whether it is between 5 and 85 degrees off the axes.
bool IsTiltedText(const CJXQDFLR_TextElement& text);
int AngleOffAxis(const CJXQDFLR_TextElement& text);  // 0 to 89
// The one angle at which all tilted text among the elements stands; 0 if there are several, or there is
// something else than text.
int CommonTiltAngle(ElementSpan elements);

// Returns whether the group covers a fifth of the page, or a twentieth around its centre.
bool AcceptGlyphGroup(const CJXQDFLR_Rect& page, ElementSpan group);

// Holds when nothing but set-aside content was painted in between. Returns false without elements.
bool PageObjectIndexGapsCovered(CJXQDFLR_RecognizeContext& context, ElementSpan group);

// Returns whether both are of one kind and size and, if they are text or paths, made of the same pieces.
bool ElementsLookAlike(const CJXQDFLR_ContentElement& a, const CJXQDFLR_ContentElement& b);

// ---- Groups

// What is painted on a leaf, together with what has been set aside as artifacts.
struct PaintedWithArtifacts {
  PaintedWithArtifacts(const CJXQDFLR_RecognizeContext& context, const ElementList& painted);
  ElementList WithoutArtifacts(ElementList group) const;

  ElementList elements;   // in painting order
  ElementList artifacts;  // by address
};

// Joins groups that are no further apart than 0.3 of the larger one's size.
ElementGroups MergeNearbyGroups(const ElementGroups& groups);
ElementGroups MergeNearbyElements(ElementSpan elements);

ElementList JoinGroups(const ElementGroups& groups);

// The characters without blanks; empty if there is something else than text.
std::u32string ConcatElementText(ElementSpan elements);

}  // namespace layout
