#pragma once

// How a ruling looks: its colour, its width and its style. Rulings are strokes, thin fills, rows of
// characters or images of a line.

#include <optional>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"
#include "layout/elements/tree/kinds_and_codes.h"

namespace layout {

inline constexpr Argb kOpaqueBlack = 0xFF000000;

// The four borders of a cell or frame. A side that nothing draws may have no width.
struct Borders {
  static Borders WithStyles(const PerSide<BorderStyle>& styles) {
    return {{kOpaqueBlack, kOpaqueBlack, kOpaqueBlack, kOpaqueBlack}, {kNaN, kNaN, kNaN, kNaN}, styles};
  }

  PerSide<Argb> colors;
  PerSide<float> widths;
  PerSide<BorderStyle> styles;
};
inline constexpr PerSide<BorderStyle> kAllSolid{BorderStyle::kSolid, BorderStyle::kSolid, BorderStyle::kSolid,
                                                BorderStyle::kSolid};

// Returns nothing for an image, and where the element is no ruling.
std::optional<Argb> GetRulingColor(const CJXQDFLR_ContentElement& element);

// `box` is the ruling's own; a path is measured by its segments. Nothing when it has no extent.
std::optional<float> MeasureRulingWidth(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box);
// Returns how thick a part of a path is drawn, which may be more than its box has; see ThickBorders.
float ThicknessOfPart(const CJXQDFLR_ContentElement& path, const CJXQDFLR_Rect& part);
BorderStyle MeasureRulingStyle(const CJXQDFLR_ContentElement& element);

// What is known of a side's colour.
enum class SideColor : uint8_t {
  kMissing,    // nothing draws the side
  kUncertain,  // several rulings do, in different colours
  kCertain,
};
// Uncertain sides take the colour that most sides have, if one of these is as thick as they are, as far as
// widths are known.
void HarmoniseSideColors(const PerSide<SideColor>& known, const PerSide<float>& widths,
                         PerSide<Argb>& colors);

}  // namespace layout
