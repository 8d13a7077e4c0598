#pragma once

// What all generated appearances have in common: the form around the content, colours, opacity and borders.

#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "graphics/raster/stroke_style.h"
#include "pdf/annot/fwd.h"
#include "pdf/core/objects/object.h"
#include "pdf/writing/content_text.h"

namespace pdf {

// How an annotation looks by its own entries. The content is drawn in the page's coordinates, unless the
// form's "BBox" and "Matrix" say otherwise.
struct Appearance {
  Appearance();

  void SetBox(const CJXQ_FloatRect& box) { form->SetRectFor("BBox", box); }
  // Makes a resource of the form: a direct object, or a reference.
  void AddResource(std::string_view category, std::string_view name, ObjectPtr resource);

  ContentText content{NumberFormat::Brief};
  std::unique_ptr<CJXQPDF_Dictionary> form;
};

// A border of clouds; how far they reach into the rectangle, where "RD" does not say.
inline constexpr float kSmallCloudRadius = 5.08768f;
inline constexpr float kLargeCloudRadius = 9.27704f;

// ---- Entries ----

// Returns an opacity from 0 to 1, whatever "CA" says.
float ClampedOpacityOf(const CJXQPDF_Annot& annot);
// The same for kinds that show nothing without a colour.
float OpacityOf(const CJXQPDF_Annot& annot);
// Returns up to four components; none for no colour.
std::vector<float> ColorOf(const CJXQPDF_Annot& annot, std::string_view key);
// Returns the points of an array of coordinates. A last one without a partner has y 0.
std::vector<CJXQ_PointF> PointsOf(const CJXQPDF_Array* coordinates);
inline bool HasInterior(const CJXQPDF_Annot& annot) { return !ColorOf(annot, "IC").empty(); }
// Returns nothing for a border of plain lines.
std::optional<float> CloudRadiusOf(const CJXQPDF_Dictionary& annotation);

// ---- The beginning of an appearance ----

// Its box is "Rect", and its graphics state "X" is in force.
Appearance StartAppearance(const CJXQPDF_Annot& annot, std::string_view blend_mode, float opacity);
inline Appearance StartAppearance(const CJXQPDF_Annot& annot, std::string_view blend_mode = {}) {
  return StartAppearance(annot, blend_mode, OpacityOf(annot));
}
// The same, with "C" for strokes and "IC" for what they enclose.
Appearance StartShape(const CJXQPDF_Annot& annot, std::string_view blend_mode = {});
// Some programs mix up the corners of "Rect". Where it misses all that is drawn, it moves there.
void RepairRect(CJXQPDF_Annot& annot, Appearance& appearance, const CJXQ_FloatRect& drawn);
// Writes black if there is no colour.
void WriteColorOrBlack(ContentText& content, std::span<const float> components, Ink ink);

}  // namespace pdf

// A graphics state that does nothing but blend.
std::unique_ptr<CJXQPDF_Dictionary> AnnotCreateExtGState(std::string_view blend_mode, float stroke_opacity,
                                                         float fill_opacity);

// Writes the line width, cap, join and the dashes that the annotation's border style asks for.
void AnnotWriteStrokeStyle(pdf::ContentText& content, const CJXQPDF_Dictionary& annotation, float width,
                           pdf::LineCap cap = pdf::LineCap::Butt, pdf::LineJoin join = pdf::LineJoin::Miter);
