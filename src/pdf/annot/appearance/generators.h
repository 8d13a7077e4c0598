#pragma once

// Appearances by kind of annotation, from its entries. Nothing where there is nothing to draw.
//
// They may change the annotation's rectangle, and with it "RD" and "QuadPoints", so that all that is drawn
// has room. For a look that is not to be stored, give them a copy. They ask no list, only the annotation's
// page.

#include <optional>
#include <span>

#include "pdf/annot/appearance/appearance.h"

namespace pdf {

using MaybeAppearance = std::optional<Appearance>;

}  // namespace pdf

// ---- Text markup (text_markup.cpp) ----
pdf::MaybeAppearance AnnotBuildHighlightAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildUnderlineAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildStrikeOutAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildSquigglyAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildCaretAppearance(CJXQPDF_Annot& annot);
// Turns the "Rect" of a caret as far as its appearance is turned. Other annotations stay as they are.
void AnnotTurnCaretRect(CJXQPDF_Annot& annot);

// ---- Lines (lines.cpp, dimension_line.cpp, ink.cpp) ----
pdf::MaybeAppearance AnnotBuildLineAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildDimensionLineAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildPolyLineAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildPolygonAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildInkAppearance(CJXQPDF_Annot& annot);

// ---- Shapes (shapes.cpp) ----
pdf::MaybeAppearance AnnotBuildCircleAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildSquareAppearance(CJXQPDF_Annot& annot);
// A frame of any colours, such as that of free text. The form's box is the annotation's rectangle.
pdf::MaybeAppearance AnnotBuildRectangleAppearance(const CJXQPDF_Annot& annot, const CJXQ_FloatRect& rect,
                                                   float border_width, std::span<const float> fill,
                                                   std::span<const float> stroke);

// ---- Pictures (icons.cpp, check_box.cpp) ----
pdf::MaybeAppearance AnnotBuildNoteAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildStampAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildFileAttachmentAppearance(CJXQPDF_Annot& annot);
pdf::MaybeAppearance AnnotBuildImageAppearance(CJXQPDF_Annot& annot);
// Ticks a check box that asks for a mark of its own, and fulfils the wish.
pdf::MaybeAppearance AnnotBuildCheckBoxAppearance(CJXQPDF_Annot& annot);
