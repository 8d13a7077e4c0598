#pragma once

#include <cstdint>
#include <memory>

class CJXQPDF_Color;
class CJXQPDF_ColorSpace;
class CJXQPDF_IccProfile;
class CJXQPDF_MeshStream;
class CJXQPDF_Pattern;
class CJXQPDF_ShadingPattern;
class CJXQPDF_TilingPattern;

enum class ColorSpaceFamily : uint8_t {
  None = 0,
  DeviceGray = 1,
  DeviceRGB = 2,
  DeviceCMYK = 3,
  CalGray = 4,
  CalRGB = 5,
  Lab = 6,
  ICCBased = 7,
  Separation = 8,
  DeviceN = 9,
  Indexed = 10,
  Pattern = 11,
};

namespace pdf {

// Loaded spaces never change. Pointers to the stock spaces count nothing, so copying them is free.
using ColorSpacePtr = std::shared_ptr<const CJXQPDF_ColorSpace>;

// What an object given to the cache is: a pattern, or a bare shading as the "sh" operator names it.
enum class PatternSource : uint8_t { Pattern, Shading };

// Channels from 0 to 1.
struct Rgb {
  float red = 0;
  float green = 0;
  float blue = 0;
};

struct Rgb8 {
  uint8_t red = 0;
  uint8_t green = 0;
  uint8_t blue = 0;

  constexpr uint32_t AsRgbWord() const { return uint32_t{red} << 16 | uint32_t{green} << 8 | blue; }
  constexpr uint32_t AsBgrWord() const { return uint32_t{blue} << 16 | uint32_t{green} << 8 | red; }
  bool operator==(const Rgb8&) const = default;
};

// The value is clamped to 0..1 (NaN is 0) and rounded.
constexpr uint8_t ChannelToByte(float channel) {
  return static_cast<uint8_t>(channel > 0 ? (channel < 1 ? channel * 255 + 0.5f : 255) : 0);
}

constexpr Rgb8 ToRgb8(const Rgb& color) {
  return {ChannelToByte(color.red), ChannelToByte(color.green), ChannelToByte(color.blue)};
}

}  // namespace pdf
