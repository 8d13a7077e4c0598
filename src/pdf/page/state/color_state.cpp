#include "pdf/page/state/color_state.h"

#include <algorithm>

#include "pdf/page/color/color_space.h"
#include "pdf/page/color/pattern.h"

namespace {

constexpr uint32_t kColoredTilingValue = 0xBFBFBF;  // a light grey stands for whatever the tiles show

uint32_t ValueOf(const CJXQPDF_Color& color) {
  if (const std::optional<pdf::Rgb8> rgb = color.GetRGB()) return rgb->AsBgrWord();
  const CJXQPDF_TilingPattern* tiling = color.GetPattern() ? color.GetPattern()->AsTiling() : nullptr;
  return tiling && tiling->colored() ? kColoredTilingValue : pdf::kNoColorValue;
}

void SetColor(CJXQPDF_Color& color, uint32_t& value, pdf::ColorSpacePtr space,
              std::span<const float> components) {
  if (!space && !color.space()) space = GetStockColorSpace(ColorSpaceFamily::DeviceGray);
  if (space) color.SetColorSpace(std::move(space));
  color.SetComponents(components);
  value = ValueOf(color);
}

// Producers repeat the colour for every object. These objects then share one record.
bool IsAlready(const CJXQPDF_Color& color, const pdf::ColorSpacePtr& space,
               std::span<const float> components) {
  return color.space() && (!space || space == color.space()) && !color.IsPattern() &&
         std::ranges::equal(color.components(), components);
}

}  // namespace

void CJXQPDF_ColorState::SetFillColor(pdf::ColorSpacePtr space, std::span<const float> components) {
  if (!IsNull() && IsAlready(Get()->fill_color, space, components)) return;
  CJXQPDF_ColorStateData& state = GetModify();
  SetColor(state.fill_color, state.fill_value, std::move(space), components);
}

void CJXQPDF_ColorState::SetStrokeColor(pdf::ColorSpacePtr space, std::span<const float> components) {
  if (!IsNull() && IsAlready(Get()->stroke_color, space, components)) return;
  CJXQPDF_ColorStateData& state = GetModify();
  SetColor(state.stroke_color, state.stroke_value, std::move(space), components);
}

void CJXQPDF_ColorState::SetFillColorSpace(pdf::ColorSpacePtr space) {
  if (!IsNull() && Get()->fill_color.space() == space) return;
  CJXQPDF_ColorStateData& state = GetModify();
  state.fill_color.SetColorSpace(std::move(space));
  state.fill_value = ValueOf(state.fill_color);
}

void CJXQPDF_ColorState::SetStrokeColorSpace(pdf::ColorSpacePtr space) {
  if (!IsNull() && Get()->stroke_color.space() == space) return;
  CJXQPDF_ColorStateData& state = GetModify();
  state.stroke_color.SetColorSpace(std::move(space));
  state.stroke_value = ValueOf(state.stroke_color);
}

void CJXQPDF_ColorState::SetFillPattern(std::shared_ptr<CJXQPDF_Pattern> pattern,
                                        std::span<const float> components) {
  CJXQPDF_ColorStateData& state = GetModify();
  state.fill_color.SetPatternValue(std::move(pattern), components);
  state.fill_value = ValueOf(state.fill_color);
}

void CJXQPDF_ColorState::SetStrokePattern(std::shared_ptr<CJXQPDF_Pattern> pattern,
                                          std::span<const float> components) {
  CJXQPDF_ColorStateData& state = GetModify();
  state.stroke_color.SetPatternValue(std::move(pattern), components);
  state.stroke_value = ValueOf(state.stroke_color);
}

void CJXQPDF_ColorState::ResetToDefault() {
  CJXQPDF_ColorStateData& state = Emplace();
  state.fill_color.SetColorSpace(GetStockColorSpace(ColorSpaceFamily::DeviceGray));
  state.stroke_color = state.fill_color;
}
