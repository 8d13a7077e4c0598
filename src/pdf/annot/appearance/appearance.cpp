#include "pdf/annot/appearance/appearance.h"

#include <algorithm>
#include <cmath>

#include "pdf/annot/annotation.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/device_color.h"

namespace {

// Readers reject a pattern in which nothing is long.
void WriteBorderDashes(pdf::ContentText& content, const CJXQPDF_Dictionary& annotation) {
  const CJXQPDF_Dictionary* const style = annotation.GetDictFor("BS");
  if (!style || style->GetConstStringFor("S") != "D") return;
  std::vector<float> lengths{3, 3};
  if (const CJXQPDF_Array* const pattern = style->GetArrayFor("D")) {
    lengths.clear();
    for (size_t i = 0; i < pattern->size(); ++i) lengths.push_back(std::max(pattern->GetIntegerAt(i), 0));
  }
  const bool is_solid = std::ranges::all_of(lengths, [](float length) { return length == 0; });
  content.Dash(is_solid ? std::span<const float>() : lengths, 0);
}

}  // namespace

namespace pdf {

Appearance::Appearance() : form(NewPdfDictionary()) {
  form->SetNameFor("Type", "XObject");
  form->SetNameFor("Subtype", "Form");
  form->SetIntegerFor("FormType", 1);
  form->SetMatrixFor("Matrix", {});
  form->GetOrCreateDictFor("Resources")->GetOrCreateArrayFor("ProcSet")->AddName("PDF");
}

void Appearance::AddResource(std::string_view category, std::string_view name, ObjectPtr resource) {
  form->GetOrCreateDictFor("Resources")->GetOrCreateDictFor(category)->SetFor(name, std::move(resource));
}

float ClampedOpacityOf(const CJXQPDF_Annot& annot) {
  return std::clamp(AnnotOpacityFraction(annot), 0.0f, 1.0f);
}

float OpacityOf(const CJXQPDF_Annot& annot) {
  return ColorOf(annot, "C").empty() ? 0 : ClampedOpacityOf(annot);
}

std::vector<float> ColorOf(const CJXQPDF_Annot& annot, std::string_view key) {
  const DeviceColor color = ReadDeviceColor(annot.GetDict().GetArrayFor(key));
  return {ComponentsOf(color).begin(), ComponentsOf(color).end()};
}

std::vector<CJXQ_PointF> PointsOf(const CJXQPDF_Array* coordinates) {
  std::vector<CJXQ_PointF> points(coordinates ? (coordinates->size() + 1) / 2 : 0);
  for (size_t i = 0; i < points.size(); ++i)
    points[i] = {coordinates->GetNumberAt(2 * i), coordinates->GetNumberAt(2 * i + 1)};
  return points;
}

std::optional<float> CloudRadiusOf(const CJXQPDF_Dictionary& annotation) {
  const CJXQPDF_Dictionary* const effect = annotation.GetDictFor("BE");
  if (!effect || effect->GetConstStringFor("S") != "C") return std::nullopt;
  const int intensity = effect->GetIntegerFor("I");
  if (intensity != 1 && intensity != 2) return std::nullopt;
  return intensity == 1 ? kSmallCloudRadius : kLargeCloudRadius;
}

Appearance StartAppearance(const CJXQPDF_Annot& annot, std::string_view blend_mode, float opacity) {
  Appearance appearance;
  appearance.SetBox(AnnotGetRectFromDict(annot));
  appearance.AddResource("ExtGState", "X", AnnotCreateExtGState(blend_mode, opacity, opacity));
  appearance.content.Name("X").Operator("gs");
  return appearance;
}

Appearance StartShape(const CJXQPDF_Annot& annot, std::string_view blend_mode) {
  Appearance appearance = StartAppearance(annot, blend_mode);
  WriteColorOrBlack(appearance.content, ColorOf(annot, "C"), Ink::Stroke);
  appearance.content.Color(ColorOf(annot, "IC"), Ink::Fill);
  return appearance;
}

void RepairRect(CJXQPDF_Annot& annot, Appearance& appearance, const CJXQ_FloatRect& drawn) {
  if (drawn.IsEmpty() || AnnotGetRectFromDict(annot).Overlaps(drawn)) return;
  annot.GetDict().SetRectFor("Rect", drawn);
  appearance.SetBox(drawn);
}

void WriteColorOrBlack(ContentText& content, std::span<const float> components, Ink ink) {
  constexpr float kBlack[] = {0};
  content.Color(components.empty() ? kBlack : components, ink);
}

}  // namespace pdf

std::unique_ptr<CJXQPDF_Dictionary> AnnotCreateExtGState(std::string_view blend_mode, float stroke_opacity,
                                                         float fill_opacity) {
  auto state = NewPdfDictionary();
  state->SetNameFor("Type", "ExtGState");
  if (!blend_mode.empty()) state->SetNameFor("BM", blend_mode);
  state->SetNumberFor("CA", stroke_opacity);
  state->SetNumberFor("ca", fill_opacity);
  state->SetBooleanFor("AIS", false);
  return state;
}

void AnnotWriteStrokeStyle(pdf::ContentText& content, const CJXQPDF_Dictionary& annotation, float width,
                           pdf::LineCap cap, pdf::LineJoin join) {
  content.Width(width);
  content.Integer(static_cast<int>(cap)).Operator("J").Integer(static_cast<int>(join)).Operator("j");
  WriteBorderDashes(content, annotation);
}
