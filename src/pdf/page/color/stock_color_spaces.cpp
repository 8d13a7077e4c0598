/*
 * Turns colours of the grey, RGB and CMYK device spaces into RGB, and hands out one shared object
 * for each of them and for a pattern space. Single colours pass through ComponentsToRGB as floats
 * from 0 to 1, image rows through ConvertImageLine as bytes that come out blue first.
 * FindStockColorSpace is the only way in from outside, as the classes are local to this file.
 */
#include "pdf/page/color/stock_color_spaces.h"

#include <algorithm>
#include <array>

#include "graphics/bitmap/cmyk_to_rgb.h"
#include "graphics/bitmap/pixel_format.h"
#include "pdf/page/color/special_spaces.h"

namespace host {
namespace {

float ClipChannel(float value) { return pdf::Interval{0, 1}.Clip(value); }

class DeviceGray final : public CJXQPDF_ColorSpace {
 public:
  DeviceGray() : CJXQPDF_ColorSpace(ColorSpaceFamily::DeviceGray, 1) {}

  std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> components) const override {
    const float grey = ClipChannel(components[0]);
    return pdf::Rgb{grey, grey, grey};
  }

  // Only an exact grey has a counterpart here: {.5, .5, .5} gives .5, while {.5, .5, .51} is
  // refused and leaves the components as they were.
  bool RGBToComponents(const pdf::Rgb& color, std::span<float> components) const override {
    if (color.red != color.green || color.red != color.blue) return false;
    components[0] = color.red;
    return true;
  }

  void ConvertImageLine(base::MutableByteSpan bgr, base::ByteSpan samples, pdf::LinePurpose) const override {
    pdf::GreyToBgrLine(bgr, samples);
  }
};

class DeviceRgb final : public CJXQPDF_ColorSpace {
 public:
  DeviceRgb() : CJXQPDF_ColorSpace(ColorSpaceFamily::DeviceRGB, 3) {}

  std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> components) const override {
    return pdf::Rgb{ClipChannel(components[0]), ClipChannel(components[1]), ClipChannel(components[2])};
  }

  bool RGBToComponents(const pdf::Rgb& color, std::span<float> components) const override {
    std::ranges::copy(std::array{color.red, color.green, color.blue}, components.begin());
    return true;
  }

  void ConvertImageLine(base::MutableByteSpan bgr, base::ByteSpan samples, pdf::LinePurpose) const override {
    ReverseRGBLine(bgr, samples);
  }
};

class DeviceCmyk final : public CJXQPDF_ColorSpace {
 public:
  DeviceCmyk() : CJXQPDF_ColorSpace(ColorSpaceFamily::DeviceCMYK, 4) {}

  std::optional<pdf::Rgb> ComponentsToRGB(std::span<const float> inks) const override {
    using pdf::ChannelToByte;
    // The inks become bytes first, so inks that differ by less than a byte step may give the same
    // colour.
    const pdf::Argb color = CmykToRgb(ChannelToByte(inks[0]), ChannelToByte(inks[1]), ChannelToByte(inks[2]),
                                      ChannelToByte(inks[3]));
    return pdf::Rgb{pdf::RedOf(color) / 255.0f, pdf::GreenOf(color) / 255.0f, pdf::BlueOf(color) / 255.0f};
  }

  void ConvertImageLine(base::MutableByteSpan bgr, base::ByteSpan samples,
                        pdf::LinePurpose purpose) const override {
    if (purpose == pdf::LinePurpose::Display) return pdf::CmykRowToBgr(bgr, samples);
    for (size_t x = 0; x < bgr.size() / 3; ++x) {
      const uint8_t* inks = &samples[4 * x];
      // Black scales what each ink leaves over. Inks 0, 51, 255, 51 give red 255 * 204 / 255 =
      // 204, green 204 * 204 / 255 = 163 and blue 0, stored from offset 2 down to 0.
      for (size_t ink = 0; ink < 3; ++ink) bgr[3 * x + 2 - ink] = (255 - inks[ink]) * (255 - inks[3]) / 255;
    }
  }
};

struct StockSpaces {
  DeviceGray grey;
  DeviceRgb rgb;
  DeviceCmyk cmyk;
  CJXQPDF_PatternCS pattern;
};

}  // namespace

const CJXQPDF_ColorSpace* FindStockColorSpace(ColorSpaceFamily family) {
  // Built once, on the first call, even if several threads make it together; the pointers stay
  // valid until the program ends.
  static const StockSpaces kSpaces;
  switch (family) {
    case ColorSpaceFamily::DeviceGray:
      return &kSpaces.grey;
    case ColorSpaceFamily::DeviceRGB:
      return &kSpaces.rgb;
    case ColorSpaceFamily::DeviceCMYK:
      return &kSpaces.cmyk;
    case ColorSpaceFamily::Pattern:
      return &kSpaces.pattern;
    default:
      return nullptr;
  }
}

}  // namespace host
