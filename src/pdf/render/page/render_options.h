#pragma once

// What a caller may choose about a rendering: colour scheme, quality switches, optional content.

#include <cstdint>

#include "pdf/render/page/fwd.h"

enum class CJXQPDF_ColorScheme : std::uint8_t {
  Normal = 0,
  Gray = 1,               // black becomes the foreground colour, white the background colour
  HighContrast = 2,       // the same, but only for greys near black and white
  Alpha = 3,              // only coverage counts: alpha masks, cells of uncoloured patterns
  Inverted = 4,           // dimmed colours on dark grey
  MirroredLightness = 5,  // light and dark change places, hues stay
};

// The bits of CJXQPDF_RenderOptions::flags. Hosts pass them as a word, so the numbers are fixed.
namespace pdf::render_flag {

inline constexpr std::uint32_t kSubpixelText = 0x1;      // coverage for each colour stripe of an LCD
inline constexpr std::uint32_t kNoOwnTextOnPaper = 0x2;  // the device's driver is not offered text
inline constexpr std::uint32_t kCoarseImages = 0x4;      // nearest sample
inline constexpr std::uint32_t kPrinting = 0x8;          // annotations show as on paper
inline constexpr std::uint32_t kReversedStripes = 0x10;  // with kSubpixelText: blue on the left
inline constexpr std::uint32_t kNoOwnTextOnDisplay = 0x20;
inline constexpr std::uint32_t kSmoothRectangles = 0x80;    // filled rectangles are not snapped to pixels
inline constexpr std::uint32_t kFullCoverPaths = 0x100;     // every pixel that a path touches is painted
inline constexpr std::uint32_t kNoOutlinesOnPaper = 0x200;  // text is sent to printers as images
inline constexpr std::uint32_t kOverprint = 0x400;          // overprinting images darken what is below
inline constexpr std::uint32_t kThinLines = 0x800;          // every stroke is a hairline
inline constexpr std::uint32_t kWholePixelText = 0x1000;    // smooth glyphs, placed on whole pixels
inline constexpr std::uint32_t kThirdPixelText = 0x100000;  // grey glyphs, placed on thirds of a pixel
inline constexpr std::uint32_t kNoTextRepair = 0x2000000;   // accepted; glyphs never touch other pixels
inline constexpr std::uint32_t kAliasedText = 0x10000000;
inline constexpr std::uint32_t kAliasedPaths = 0x20000000;
inline constexpr std::uint32_t kUnsmoothedImages = 0x40000000;
inline constexpr std::uint32_t kLimitImageCache = 0x80000000;  // see CacheByteLimit

}  // namespace pdf::render_flag

namespace pdf {
class InkMarkupRenderer;
}  // namespace pdf

struct CJXQPDF_RenderOptions {
  bool Has(std::uint32_t flag) const { return (flags & flag) != 0; }
  void CopyFrom(const CJXQPDF_RenderOptions& other) { *this = other; }

  // An ARGB colour as the colour scheme shows it. Text has its own rule, to stay readable.
  std::uint32_t TranslateColor(std::uint32_t argb) const;
  std::uint32_t TranslateTextColor(std::uint32_t argb) const;

  CJXQPDF_ColorScheme ColorScheme = CJXQPDF_ColorScheme::Normal;
  std::uint32_t BackgroundColor = 0xFFFFFF;  // 0x00BBGGRR
  std::uint32_t ForegroundColor = 0xFFFFFF;  // 0x00BBGGRR
  std::uint32_t flags = pdf::render_flag::kSubpixelText;
  IJXQPDF_OCContext* OptionalContent = nullptr;  // borrowed; without one everything is drawn
  std::uint32_t CacheByteLimit = 100 << 20;      // of a page's decoded images, with kLimitImageCache
  bool HideBackgroundArtifacts = false;
  pdf::InkMarkupRenderer* InkMarkup = nullptr;  // borrowed; see pdf/annot/annotation_display.h
};

// Turns light ARGB colours dark and dark ones light, keeping hue and alpha.
std::uint32_t MirrorLightness(std::uint32_t argb);
