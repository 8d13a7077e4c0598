#include "pdf/page/state/general_state.h"

#include <algorithm>
#include <iterator>
#include <tuple>
#include <utility>

#include "pdf/core/objects/object.h"

namespace {

constexpr size_t kLongestBlendModeName = 15;

// Normal for "Compatible" too, and for names that nobody knows.
BlendType BlendTypeFromName(std::string_view name) {
  using enum BlendType;
  constexpr std::pair<std::string_view, BlendType> kModes[] = {
      {"Multiply", Multiply},     {"Screen", Screen},       {"Overlay", Overlay},
      {"Darken", Darken},         {"Lighten", Lighten},     {"ColorDodge", ColorDodge},
      {"ColorBurn", ColorBurn},   {"HardLight", HardLight}, {"SoftLight", SoftLight},
      {"Difference", Difference}, {"Exclusion", Exclusion}, {"Hue", Hue},
      {"Saturation", Saturation}, {"Color", Color},         {"Luminosity", Luminosity},
  };
  const auto* const mode = std::ranges::find(kModes, name, &std::pair<std::string_view, BlendType>::first);
  return mode == std::end(kModes) ? Normal : mode->second;
}

pdf::RenderIntent RenderIntentFromName(std::string_view name) {
  if (name == "AbsoluteColorimetric") return pdf::RenderIntent::AbsoluteColorimetric;
  if (name == "Saturation") return pdf::RenderIntent::Saturation;
  if (name == "Perceptual") return pdf::RenderIntent::Perceptual;
  return pdf::RenderIntent::RelativeColorimetric;
}

auto ComparedValues(const CJXQPDF_ExtGStateData& s) {
  return std::tie(s.transfer_function, s.soft_mask, s.stroke_alpha, s.fill_alpha, s.stroke_overprint,
                  s.fill_overprint, s.overprint_mode, s.black_generation, s.undercolor_removal, s.halftone,
                  s.smoothness, s.stroke_adjust, s.alpha_is_shape, s.text_knockout, s.blend_mode_name);
}

const CJXQPDF_Object* FontEntry(const CJXQPDF_ExtGStateData& state) {
  return state.dictionary ? state.dictionary->GetObjectFor("Font") : nullptr;
}

}  // namespace

void CJXQPDF_ExtGStateData::SetBlendMode(std::string_view name) {
  if (name.size() > kLongestBlendModeName) return;
  blend_mode_name = name;
  blend_mode = BlendTypeFromName(name);
}

bool CJXQPDF_ExtGStateData::IsEqual(const CJXQPDF_ExtGStateData& other) const {
  if (ComparedValues(*this) != ComparedValues(other)) return false;
  const CJXQPDF_Object* font = FontEntry(*this);
  const CJXQPDF_Object* other_font = FontEntry(other);
  return font && other_font ? font->Equals(other_font) : font == other_font;
}

void CJXQPDF_GeneralState::SetRenderIntent(std::string_view name) {
  GetModify().render_intent = RenderIntentFromName(name);
}
