/*
 * Recolours ARGB values for the colour scheme of a rendering. A colour is split into channels,
 * sent through the rule of the scheme and put together again with its old alpha, so no scheme
 * changes transparency. Text differs from the rest only in the inverted scheme, where it has to
 * stand out from the dark paper.
 */
#include "pdf/render/page/render_options.h"

#include <algorithm>
#include <cstdlib>

#include "graphics/bitmap/pixel_format.h"

namespace {

struct Rgb {
  static Rgb FromArgb(std::uint32_t argb) { return {Byte(argb, 16), Byte(argb, 8), Byte(argb, 0)}; }
  // Foreground and background come with red in the lowest byte: 0x302010 means red 0x10, green
  // 0x20, blue 0x30.
  static Rgb FromBgr(std::uint32_t bgr) { return {Byte(bgr, 0), Byte(bgr, 8), Byte(bgr, 16)}; }
  static int Byte(std::uint32_t word, int shift) { return static_cast<int>(word >> shift & 0xFF); }

  // Channels must lie within 0 to 255, since a larger or negative one would spill into its
  // neighbours.
  std::uint32_t WithAlphaOf(std::uint32_t argb) const {
    return (argb & 0xFF000000) | static_cast<std::uint32_t>(red << 16 | green << 8 | blue);
  }
  int Gray() const { return pdf::GrayOf(red, green, blue); }
  Rgb Inverted() const { return {255 - red, 255 - green, 255 - blue}; }

  int red, green, blue;
};

// The inverted scheme: white paper and black ink become these, colours keep 60 % of their strength.
constexpr int kDarkPaper = 0x31;
constexpr Rgb kLightInk{0x9C, 0x9A, 0x9C};
constexpr int kDimmedWhite = 153;
// Squared, like the distance it is compared with: a grey must be 63 levels from the paper's 49, so
// 112 or lighter.
constexpr float kReadableDistance = 63 * 63;

// The high-contrast scheme replaces only greys beyond these levels.
constexpr int kNearBlack = 34;
constexpr int kNearWhite = 222;
constexpr int kGreyScatter = 20;

Rgb Dimmed(Rgb c) {
  return {c.red * kDimmedWhite / 255, c.green * kDimmedWhite / 255, c.blue * kDimmedWhite / 255};
}

Rgb Between(Rgb black, Rgb white, int gray) {
  const auto mix = [gray](int from, int to) { return from + (to - from) * gray / 255; };
  return {mix(black.red, white.red), mix(black.green, white.green), mix(black.blue, white.blue)};
}

// Exact greys run backwards along the ramp from paper to ink: 0x50 is 175 levels below white, so
// its red becomes 49 + 107 * 175 / 255 = 122. Other colours are inverted, then dimmed.
Rgb OnDarkPaper(Rgb c) {
  if (c.red != c.green || c.green != c.blue) return Dimmed(c.Inverted());
  return Between({kDarkPaper, kDarkPaper, kDarkPaper}, kLightInk, 255 - c.red);
}

int Square(int value) { return value * value; }

float DarkBackgroundDistance(Rgb c) {
  return static_cast<float>(0.7152 * Square(kDarkPaper - c.green) + 0.2126 * Square(kDarkPaper - c.red) +
                            0.0722 * Square(kDarkPaper - c.blue));
}

// Tries the dimmed colour, then its inverse dimmed again, and takes the light ink if neither
// stands out. Grey 0x50 dims to 48, one level from the paper; the inverse, 207, dims to 124, which
// is 75 away and passes.
Rgb TextOnDarkPaper(Rgb c) {
  if (c.red == 0 && c.green == 0 && c.blue == 0) return kLightInk;
  const Rgb dimmed = Dimmed(c);
  if (DarkBackgroundDistance(dimmed) >= kReadableDistance) return dimmed;
  const Rgb inverted = Dimmed(dimmed.Inverted());
  return DarkBackgroundDistance(inverted) >= kReadableDistance ? inverted : kLightInk;
}

Rgb WithHighContrast(Rgb c, Rgb foreground, Rgb background) {
  const int gray = c.Gray();
  // Colourfulness is tested first, so a dark blue such as 0x000040 is kept although it is nearly
  // black.
  if (Square(c.red - gray) + Square(c.green - gray) + Square(c.blue - gray) >= kGreyScatter) return c;
  if (gray <= kNearBlack) return foreground;
  return gray >= kNearWhite ? background : c;
}

}  // namespace

std::uint32_t CJXQPDF_RenderOptions::TranslateColor(std::uint32_t argb) const {
  const Rgb color = Rgb::FromArgb(argb);
  const Rgb foreground = Rgb::FromBgr(ForegroundColor);
  const Rgb background = Rgb::FromBgr(BackgroundColor);
  switch (ColorScheme) {
    case CJXQPDF_ColorScheme::Normal:
    case CJXQPDF_ColorScheme::Alpha:
      break;
    case CJXQPDF_ColorScheme::Gray:
      return Between(foreground, background, color.Gray()).WithAlphaOf(argb);
    case CJXQPDF_ColorScheme::HighContrast:
      return WithHighContrast(color, foreground, background).WithAlphaOf(argb);
    case CJXQPDF_ColorScheme::Inverted:
      return OnDarkPaper(color).WithAlphaOf(argb);
    case CJXQPDF_ColorScheme::MirroredLightness:
      return MirrorLightness(argb);
  }
  return argb;
}

std::uint32_t CJXQPDF_RenderOptions::TranslateTextColor(std::uint32_t argb) const {
  if (ColorScheme != CJXQPDF_ColorScheme::Inverted) return TranslateColor(argb);
  return TextOnDarkPaper(Rgb::FromArgb(argb)).WithAlphaOf(argb);
}

std::uint32_t MirrorLightness(std::uint32_t argb) {
  constexpr int kPureLevels = 6;  // so near to black or white, a colour goes the whole way
  constexpr int kUnnoticedShift = 4;

  const Rgb c = Rgb::FromArgb(argb);
  const int luminance = (c.red * 299 + c.green * 587 + c.blue * 114) / 1000;
  // Adding this to each channel mirrors the luminance and keeps the differences between channels,
  // hence the hue, until the clamp cuts in. Pure red has luminance 76 and shift 103, reduced to
  // 92, and becomes 0xFF5C5C.
  int shift = 255 - 2 * luminance;
  if (luminance >= kPureLevels && luminance <= 255 - kPureLevels) shift = shift * 9 / 10;
  if (std::abs(shift) <= kUnnoticedShift) return argb;
  const auto shifted = [shift](int channel) { return std::clamp(channel + shift, 0, 255); };
  return Rgb{shifted(c.red), shifted(c.green), shifted(c.blue)}.WithAlphaOf(argb);
}
