#pragma once

// How notes look that are typed on a page, by the name of their kind: what the user has chosen for one holds
// for the next, in all documents. The kinds are "FreeText" and "FreeTextCallout". Until the application has
// set their styles, new notes have neither frame nor colour.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"

// Bits of CJXQPDF_FreeTextProps::flags: which members are set.
namespace pdf::free_text_prop {
inline constexpr uint32_t kBorderWidth = 0x1;
inline constexpr uint32_t kDash = 0x2;
inline constexpr uint32_t kBorderEffect = 0x4;
inline constexpr uint32_t kFillColor = 0x8;
inline constexpr uint32_t kTextColor = 0x10;
inline constexpr uint32_t kOpacity = 0x20;
inline constexpr uint32_t kFontName = 0x40;
inline constexpr uint32_t kFontSize = 0x80;
inline constexpr uint32_t kColor = 0x100;
inline constexpr uint32_t kLineEnding = 0x200;
inline constexpr uint32_t kArrowPoint = 0x400;
inline constexpr uint32_t kKneePoint = 0x800;
inline constexpr uint32_t kAttachPoint = 0x1000;
inline constexpr uint32_t kFromCallout = 0x2000;
inline constexpr uint32_t kRotation = 0x4000;
inline constexpr uint32_t kSubject = 0x8000;
}  // namespace pdf::free_text_prop

// The look of a free text, callout or typed note. Colours are 0x00RRGGBB.
struct CJXQPDF_FreeTextProps {
  bool Has(uint32_t flag) const { return (flags & flag) != 0; }

  uint32_t flags = 0;
  float border_width = 1;
  std::vector<int> dash = {};
  uint8_t border_effect = 0;  // 1 or 2: cloudy
  uint32_t fill_color = 0;
  uint32_t text_color = 0xFF0000;
  uint8_t opacity = 255;
  std::u16string font_name = {};
  float font_size = 12;
  std::u16string line_ending = {};
  std::u16string subject = {};
  // The points belong to a callout, as seen from the centre of its box.
  CJXQ_PointF arrow_point = {}, knee_point = {}, attach_point = {};
  float rotation = 0;  // degrees
  int ending_index = -1;

  bool operator==(const CJXQPDF_FreeTextProps&) const = default;
};

namespace pdf {

// The defaults for a name without a style.
CJXQPDF_FreeTextProps GetNamedStyle(std::string_view name);
void SetNamedStyle(std::string_view name, CJXQPDF_FreeTextProps style);

}  // namespace pdf
