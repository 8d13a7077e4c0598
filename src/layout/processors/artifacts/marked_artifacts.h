#pragma once

// Content that its producer has marked as an artifact: by marked content, by a form drawn inside such, or as
// a watermark annotation.

#include <optional>

#include "layout/elements/layers/element_groups.h"
#include "pdf/page/fwd.h"

namespace layout {

// A header and a footer have the same marks: where they stand tells them apart.
enum class ArtifactMark : uint8_t { kWatermark, kHeaderOrFooter };

// `object` may be null.
bool PageObjectHasArtifactMark(const CJXQPDF_PageObject* object, ArtifactMark mark);

// Takes what `target` draws out of `elements`. Both lists keep their order.
ElementList TakeElementsUnderPageObject(const CJXQDFLR_PageObjectElement& target, ElementList& elements);

// Takes them out of `elements`: one group for each form, and for each object outside of such forms.
ElementGroups CollectMarkedArtifactGroups(ElementList& elements, ArtifactMark mark);

// Returns whether it is text painted in nothing but pale or translucent colours.
bool IsFaintTextColor(const CJXQDFLR_ContentElement& element);

// The degrees, 0 to 89, by which a text is turned off the page's axes.
int SlantOfText(const CJXQDFLR_TextElement& text);

}  // namespace layout
