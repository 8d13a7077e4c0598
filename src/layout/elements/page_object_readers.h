#pragma once

// How a page object is painted, the forms around it taken into account.

#include <optional>

#include "layout/basics/orientation.h"
#include "layout/elements/fwd.h"
#include "layout/framework/fwd.h"
#include "pdf/page/fwd.h"
#include "pdf/page/state/text_state.h"

namespace layout {

// Returns null for a link of another kind.
CJXQPDF_TextObject* GetTextObjectOfElement(const CJXQDFLR_PageObjectElement& link);
CJXQPDF_PathObject* GetPathObjectOfElement(const CJXQDFLR_PageObjectElement& link);

CJXQDFLR_FontUtils& GetElementFontUtils(const CJXQDFLR_PageObjectElement& link);

// Returns 1 for a form that stands on the page itself; -1 for what is no form.
int GetFormNestingDepth(const CJXQDFLR_PageObjectElement& link);

// Follows the text from the first character to the last, in page space. It is undetermined for a single
// character, and for no text.
PageDirection GetTextElementDirectionCode(const CJXQDFLR_PageObjectElement& link);

// ---- Blending

// Returns false when the object, a transparency group around it or, for an annotation, anything in its
// appearance has a blend mode other than Normal. It says nothing about ink.
bool BlendsNormally(const CJXQDFLR_PageObjectElement& link);
// The same; nothing for the page and for an annotation without appearance.
std::optional<bool> ProbePageObjectVisibility(const CJXQDFLR_PageObjectElement& link);
bool HasOnlyNormalBlend(const CJXQPDF_PageObject& object);  // all within a form too
bool UsesSaturationBlend(const CJXQDFLR_PageObjectElement& link);

// Returns 0 to 255. Nothing for a link without a page object.
std::optional<int> GetPageObjectAlpha(const CJXQDFLR_PageObjectElement& link, Paint paint);

// ---- Colours, with that alpha. Nothing for a link of another kind, and for what is not painted so; but
// every path has a fill colour.

std::optional<Argb> GetPathFillColor(const CJXQDFLR_PageObjectElement& link);
std::optional<Argb> GetPathStrokeColor(const CJXQDFLR_PageObjectElement& link);
std::optional<Argb> GetTextFillColor(const CJXQDFLR_PageObjectElement& link);
std::optional<Argb> GetTextStrokeColor(const CJXQDFLR_PageObjectElement& link);
// Only if the text is filled, and not outlined in another colour.
std::optional<Argb> GetOnlyTextColor(const CJXQDFLR_PageObjectElement& link);

pdf::TextRenderMode RenderModeOf(const CJXQDFLR_PageObjectElement& link);  // what is no text is invisible
bool IsTextStrokeRenderMode(const CJXQDFLR_PageObjectElement& link);

// Not CIE Lab: brightness is divided out first, so all greys but black are one colour.
struct LabColor {
  float l = 0, a = 0, b = 0;
};
LabColor RgbToLab(int red, int green, int blue);

// ---- Clips

bool HasClipPath(const CJXQDFLR_PageObjectElement& link);
// Returns null without a clip.
CJXQDFLR_Rect GetPageObjectClipBox(const CJXQDFLR_PageObjectElement& link, Space space);

}  // namespace layout
