#include "pdf/page/state/colour_state.h"

#include <algorithm>

#include "pdf/page/colour/colour_space.h"
#include "pdf/page/colour/pattern.h"

namespace {

constexpr uint32_t kColouredTilingValue = 0xBFBFBF;  // a light grey stands for whatever the tiles show

uint32_t ValueOf(const CJXQPDF_Color& colour) {
  if (const std::optional<pdf::Rgb8> rgb = colour.GetRGB()) return rgb->AsBgrWord();
  const CJXQPDF_TilingPattern* tiling = colour.GetPattern() ? colour.GetPattern()->AsTiling() : nullptr;
  return tiling && tiling->coloured() ? kColouredTilingValue : pdf::kNoColourValue;
}

void SetColour(CJXQPDF_Color& colour, uint32_t& value, pdf::ColorSpacePtr space,
               std::span<const float> components) {
  if (!space && !colour.space()) space = GetStockColorSpace(ColorSpaceFamily::DeviceGray);
  if (space) colour.SetColorSpace(std::move(space));
  colour.SetComponents(components);
  value = ValueOf(colour);
}

// Producers repeat the colour for every object. These objects then share one record.
bool IsAlready(const CJXQPDF_Color& colour, const pdf::ColorSpacePtr& space,
               std::span<const float> components) {
  return colour.space() && (!space || space == colour.space()) && !colour.IsPattern() &&
         std::ranges::equal(colour.components(), components);
}

}  // namespace

void CJXQPDF_ColorState::SetFillColor(pdf::ColorSpacePtr space, std::span<const float> components) {
  if (!IsNull() && IsAlready(Get()->fill_colour, space, components)) return;
  CJXQPDF_ColorStateData& state = GetModify();
  SetColour(state.fill_colour, state.fill_value, std::move(space), components);
}

void CJXQPDF_ColorState::SetStrokeColor(pdf::ColorSpacePtr space, std::span<const float> components) {
  if (!IsNull() && IsAlready(Get()->stroke_colour, space, components)) return;
  CJXQPDF_ColorStateData& state = GetModify();
  SetColour(state.stroke_colour, state.stroke_value, std::move(space), components);
}

void CJXQPDF_ColorState::SetFillColorSpace(pdf::ColorSpacePtr space) {
  if (!IsNull() && Get()->fill_colour.space() == space) return;
  CJXQPDF_ColorStateData& state = GetModify();
  state.fill_colour.SetColorSpace(std::move(space));
  state.fill_value = ValueOf(state.fill_colour);
}

void CJXQPDF_ColorState::SetStrokeColorSpace(pdf::ColorSpacePtr space) {
  if (!IsNull() && Get()->stroke_colour.space() == space) return;
  CJXQPDF_ColorStateData& state = GetModify();
  state.stroke_colour.SetColorSpace(std::move(space));
  state.stroke_value = ValueOf(state.stroke_colour);
}

void CJXQPDF_ColorState::SetFillPattern(std::shared_ptr<CJXQPDF_Pattern> pattern,
                                        std::span<const float> components) {
  CJXQPDF_ColorStateData& state = GetModify();
  state.fill_colour.SetPatternValue(std::move(pattern), components);
  state.fill_value = ValueOf(state.fill_colour);
}

void CJXQPDF_ColorState::SetStrokePattern(std::shared_ptr<CJXQPDF_Pattern> pattern,
                                          std::span<const float> components) {
  CJXQPDF_ColorStateData& state = GetModify();
  state.stroke_colour.SetPatternValue(std::move(pattern), components);
  state.stroke_value = ValueOf(state.stroke_colour);
}

void CJXQPDF_ColorState::ResetToDefault() {
  CJXQPDF_ColorStateData& state = Emplace();
  state.fill_colour.SetColorSpace(GetStockColorSpace(ColorSpaceFamily::DeviceGray));
  state.stroke_colour = state.fill_colour;
}
