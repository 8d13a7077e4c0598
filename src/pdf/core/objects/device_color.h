#pragma once

// The colours of annotations, controls and default appearances: a kind and its components, each from 0 to 1.
// Kind None is transparent.

#include <array>
#include <cstdint>
#include <span>

class CJXQPDF_Array;

enum class DAColorType { None = 0, Gray = 1, Rgb = 2, Cmyk = 3 };

namespace pdf {

struct DeviceColor {
  DAColorType type = DAColorType::None;
  std::array<float, 4> components{};
};

// An entry such as "C", "IC", "BC" or "BG": no, one, three or four numbers (ISO 32000-1, 12.5.2). An array of
// another length, or none at all, is transparent.
DeviceColor ReadDeviceColor(const CJXQPDF_Array* numbers);

constexpr DeviceColor GrayColor(float gray) { return {DAColorType::Gray, {gray}}; }
constexpr DeviceColor RgbColor(float red, float green, float blue) {
  return {DAColorType::Rgb, {red, green, blue}};
}
// Takes 0xRRGGBB; what stands above is ignored.
constexpr DeviceColor ColorFromRgb(uint32_t rgb) {
  return RgbColor(static_cast<float>(rgb >> 16 & 0xFF) / 255, static_cast<float>(rgb >> 8 & 0xFF) / 255,
                  static_cast<float>(rgb & 0xFF) / 255);
}

// Returns the operands of a colour: one, three or four; none for a transparent colour.
inline std::span<const float> ComponentsOf(const DeviceColor& color) {
  constexpr size_t kCounts[] = {0, 1, 3, 4};
  return std::span(color.components).first(kCounts[static_cast<int>(color.type)]);
}

}  // namespace pdf

// Components outside their range stay as they are; so does everything on the way from or to transparency.
pdf::DeviceColor ConvertColorType(const pdf::DeviceColor& color, DAColorType type);

uint32_t ColorToArgb(const pdf::DeviceColor& color, uint8_t alpha = UINT8_MAX);  // 0 if transparent
