/*
 * Reads and writes the dictionary entries behind a free text's look: its colour, its default
 * appearance string, and the line, ending, rotation and subject of a callout. The functions check
 * the kind of annotation first; for a wrong kind a setter changes nothing and a getter returns an
 * empty value. Nothing is cached: a change to the "DA" string parses the current one, alters it
 * and stores the whole text again.
 */
#include "pdf/annot/free_text_entries.h"

#include "base/numbers.h"
#include "pdf/annot/annotation.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/object.h"
#include "pdf/form/model/default_appearance.h"

namespace {

// Redactions have a font in "DA" too, so the font functions accept them, while the colour
// functions take only free texts.
bool HasFont(const CJXQPDF_Annot& annot) { return AnnotIsFreeTextOrCallout(annot) || AnnotIsRedact(annot); }

CJXQPDF_DAString DefaultAppearanceOf(const CJXQPDF_Annot& annot) {
  return CJXQPDF_DAString(annot.GetDict().GetStringFor("DA"));
}

pdf::DAFont FontOf(const CJXQPDF_Annot& annot) {
  return HasFont(annot) ? DefaultAppearanceOf(annot).DAStringGetFont() : pdf::DAFont();
}

// Name and size are set together, so a caller that changes one has to pass the current value of
// the other.
void SetFont(CJXQPDF_Annot& annot, std::string_view name, float size) {
  if (!HasFont(annot)) return;
  CJXQPDF_DAString appearance = DefaultAppearanceOf(annot);
  appearance.DAStringSetFont(name, size);
  annot.GetDict().SetStringFor("DA", appearance.DAStringGetText());
}

// "CL" is a flat list of numbers in which point n has its x at 2n and its y at 2n + 1.
void SetCalloutPoint(CJXQPDF_Annot& annot, size_t index, CJXQ_PointF point) {
  if (!AnnotIsFreeTextCallout(annot)) return;
  CJXQPDF_Array* line = annot.GetDict().GetArrayFor("CL");
  // Only the first point may create the list, so on a new callout the points have to be set in
  // order.
  if (!line && index == 0) line = annot.GetDict().SetFor("CL", NewPdfArray());
  // All earlier points must be there: the third needs four numbers before it. A list that just
  // reaches that far is extended with zeros, which are then overwritten.
  if (!line || line->size() < 2 * index) return;
  while (line->size() < 2 * index + 2) line->AddNumber(0);
  line->SetAt(2 * index, std::make_unique<CJXQPDF_Number>(point.x));
  line->SetAt(2 * index + 1, std::make_unique<CJXQPDF_Number>(point.y));
}

}  // namespace

void AnnotSetColor(CJXQPDF_Annot& annot, const pdf::DeviceColor& color) {
  if (!AnnotIsFreeTextOrCallout(annot)) return;
  // No colour is expressed by a missing entry, so the old one has to go.
  if (color.type == DAColorType::None) {
    annot.GetDict().RemoveFor("C");
  } else {
    CJXQPDF_Array* components = annot.GetDict().SetFor("C", NewPdfArray());
    for (const float component : pdf::ComponentsOf(color)) components->AddNumber(component);
  }
}

pdf::DeviceColor AnnotGetColor(const CJXQPDF_Annot& annot) {
  if (!AnnotIsFreeTextOrCallout(annot)) return {};
  const pdf::DeviceColor color = pdf::ReadDeviceColor(annot.GetDict().GetArrayFor("C"));
  // Only RGB is reported; a grey or CMYK colour in the entry reads as no colour.
  return color.type == DAColorType::Rgb ? color : pdf::DeviceColor{};
}

CJXQ_ByteString AnnotGetDAFontName(const CJXQPDF_Annot& annot) { return FontOf(annot).key; }
float AnnotGetDAFontSize(const CJXQPDF_Annot& annot) { return FontOf(annot).size; }
void AnnotSetDAFontName(CJXQPDF_Annot& annot, std::string_view name) {
  // Reads the size back first, as SetFont would otherwise replace it.
  SetFont(annot, name, FontOf(annot).size);
}
void AnnotSetDAFontSize(CJXQPDF_Annot& annot, float size) { SetFont(annot, FontOf(annot).key, size); }

pdf::DeviceColor AnnotGetDATextColor(const CJXQPDF_Annot& annot) {
  if (!AnnotIsFreeTextOrCallout(annot)) return {};
  const pdf::DeviceColor color = DefaultAppearanceOf(annot).DAStringGetColor(pdf::DAPaint::Fill);
  return color.type == DAColorType::Rgb ? color : pdf::DeviceColor{};
}

void AnnotSetDATextColor(CJXQPDF_Annot& annot, const pdf::DeviceColor& color) {
  if (!AnnotIsFreeTextOrCallout(annot)) return;
  // The string is given an RGB fill colour whatever the type passed in, so AnnotGetDATextColor can
  // report it. The fourth component has no meaning in RGB.
  const auto& [red, green, blue, unused] = ConvertColorType(color, DAColorType::Rgb).components;
  CJXQPDF_DAString appearance = DefaultAppearanceOf(annot);
  appearance.DAStringSetColorRGB(red, green, blue, pdf::DAPaint::Fill);
  annot.GetDict().SetStringFor("DA", appearance.DAStringGetText());
}

CJXQ_ByteString AnnotGetCalloutLineEnding(const CJXQPDF_Annot& annot) {
  return AnnotIsFreeTextCallout(annot) ? annot.GetDict().GetStringFor("LE") : CJXQ_ByteString();
}

void AnnotSetCalloutLineEnding(CJXQPDF_Annot& annot, std::string_view ending) {
  if (AnnotIsFreeTextCallout(annot)) annot.GetDict().SetNameFor("LE", ending);
}

// Call these in the order first, second, third when the callout has no line yet; a later point
// without its predecessors is ignored.
void AnnotSetCalloutFirstPoint(CJXQPDF_Annot& annot, CJXQ_PointF point) { SetCalloutPoint(annot, 0, point); }
void AnnotSetCalloutSecondPoint(CJXQPDF_Annot& annot, CJXQ_PointF point) { SetCalloutPoint(annot, 1, point); }
void AnnotSetCalloutThirdPoint(CJXQPDF_Annot& annot, CJXQ_PointF point) { SetCalloutPoint(annot, 2, point); }

void AnnotSetCalloutRotate(CJXQPDF_Annot& annot, float degrees) {
  // The angle is stored as an integer, and clamping keeps a float beyond the range of int from
  // overflowing in the conversion.
  if (AnnotIsFreeTextCallout(annot)) annot.GetDict().SetIntegerFor("Rotate", base::ToIntClamped(degrees));
}

void AnnotSetSubject(CJXQPDF_Annot& annot, std::u16string_view subject) {
  if (AnnotIsFreeTextCallout(annot)) annot.GetDict().SetUnicodeTextFor("Subj", subject);
}
