#pragma once

// The entries of free text and callouts. On an annotation of another kind, getters return nothing and setters
// change nothing.

#include <optional>
#include <string_view>

#include "base/byte_string.h"
#include "base/geometry.h"
#include "pdf/annot/fwd.h"

namespace pdf {

// Each from 0 to 1.
struct AnnotColor {
  float red = 0, green = 0, blue = 0;
  bool operator==(const AnnotColor&) const = default;
};

}  // namespace pdf

// The colour of the box. No colour, or a negative component, makes the box clear.
std::optional<pdf::AnnotColor> AnnotGetColor(const CJXQPDF_Annot& annot);
void AnnotSetColor(CJXQPDF_Annot& annot, std::optional<pdf::AnnotColor> color);

// Also of redactions. The name is that of a font resource.
CJXQ_ByteString AnnotGetDAFontName(const CJXQPDF_Annot& annot);
float AnnotGetDAFontSize(const CJXQPDF_Annot& annot);
void AnnotSetDAFontName(CJXQPDF_Annot& annot, std::string_view name);
void AnnotSetDAFontSize(CJXQPDF_Annot& annot, float size);

// Only a colour that is written as red, green and blue is read.
std::optional<pdf::AnnotColor> AnnotGetDATextColor(const CJXQPDF_Annot& annot);
void AnnotSetDATextColor(CJXQPDF_Annot& annot, const pdf::AnnotColor& color);

// The rest is for callouts only.
CJXQ_ByteString AnnotGetCalloutLineEnding(const CJXQPDF_Annot& annot);
void AnnotSetCalloutLineEnding(CJXQPDF_Annot& annot, std::string_view ending);
// The line runs from its tip over a knee to the box. A point can be set once those before it are there.
void AnnotSetCalloutFirstPoint(CJXQPDF_Annot& annot, CJXQ_PointF point);
void AnnotSetCalloutSecondPoint(CJXQPDF_Annot& annot, CJXQ_PointF point);
void AnnotSetCalloutThirdPoint(CJXQPDF_Annot& annot, CJXQ_PointF point);
void AnnotSetCalloutRotate(CJXQPDF_Annot& annot, float degrees);
void AnnotSetSubject(CJXQPDF_Annot& annot, std::u16string_view subject);
