#include "pdf/form/fonts/letter_design.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "graphics/raster/path_data.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/font_names.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/letter_size.h"

namespace {

// Returns nothing for a letter that the font doesn't draw.
pdf::GlyphBox BoxOf(const CJXQPDF_Font& font, char16_t letter) {
  const uint32_t code = pdf::CodeOfLetter(font, letter);
  // Subsets have an encoding for letters that they lack. These look like a box.
  const bool is_drawn =
      code != pdf::kNoCharCode && (font.AsType3Font() || font.GlyphForCharCode(code).index > 0);
  return is_drawn ? font.GetCharBox(code) : pdf::GlyphBox{};
}

int AdvanceOfFirst(const CJXQPDF_Font& font, std::u16string_view letters) {
  for (const char16_t letter : letters) {
    const pdf::GlyphBox box = BoxOf(font, letter);
    if (box.top == box.bottom) continue;
    // Widths that a file leaves out are all alike.
    const uint32_t code = pdf::CodeOfLetter(font, letter);
    const bool has_width = !font.AsCIDFont() || !font.AsCIDFont()->HasDefaultWidth(code);
    return has_width ? font.GetCharAdvance(code) : font.GetFaceAdvance(code);
  }
  return 0;
}

// Returns nothing if the font has no letters that tell, as HasSerifs does.
std::optional<bool> HasFixedPitch(const CJXQPDF_Font& font) {
  const int narrow = AdvanceOfFirst(font, u"iljtIfr"), wide = AdvanceOfFirst(font, u"mwMWoNHDOn");
  return narrow > 0 && wide > 0 ? std::optional(narrow == wide) : std::nullopt;
}

// Returns the width of the first upright stroke of the first of `letters` that the font has, in ems: at
// `height`, of the letter's own.
std::optional<float> MeasureStroke(const CJXQPDF_Font& font, std::u16string_view letters, float height) {
  for (const char16_t letter : letters) {
    if (const pdf::GlyphBox box = BoxOf(font, letter); box.top == box.bottom) continue;
    const pdf::FontGlyph glyph = font.GlyphForCharCode(pdf::CodeOfLetter(font, letter));
    const auto outline = glyph.face && glyph.index > 0 ? glyph.face->LoadGlyphPath(glyph.index, 0) : nullptr;
    if (!outline) continue;
    const CJXQ_FloatRect box = outline->GetBoundingBox();
    const float y = box.bottom + height * box.Height();
    std::vector<float> edges;
    const std::span<const CJXQ_PathPoint> points = outline->points();
    for (size_t i = 1; i < points.size(); ++i) {
      const CJXQ_PathPoint &from = points[i - 1], &to = points[i];
      if (to.kind == pdf::PointKind::Move || (from.y < y) == (to.y < y)) continue;
      edges.push_back(from.x + (to.x - from.x) * (y - from.y) / (to.y - from.y));
    }
    std::ranges::sort(edges);
    if (edges.size() > 1) return edges[1] - edges[0];
  }
  return std::nullopt;
}

// Serifs and bowls don't reach this part of a letter's height.
constexpr float kAboveSerifs = 0.4f;

std::optional<bool> HasWideFeet(const CJXQPDF_Font& font) {
  constexpr std::u16string_view kOnFeet = u"nmrhkfpHFTPRNMKAпнитрПНИТРΠΗΤΡΝΙΚ";
  constexpr float kFoot = 0.01f, kWide = 1.5f;  // for the stroke above
  const std::optional<float> foot = MeasureStroke(font, kOnFeet, kFoot),
                             stroke = MeasureStroke(font, kOnFeet, kAboveSerifs);
  return foot && stroke ? std::optional(*foot > kWide * *stroke) : std::nullopt;
}

// What is only a stroke without serifs is wide with them. Some fonts only have them at "I", and narrow ones
// are told by other letters. Returns nothing if the font has none that tells.
std::optional<bool> HasSerifs(const CJXQPDF_Font& font) {
  constexpr float kWide = 0.28f;  // for its height
  std::optional<bool> is_wide;
  for (const char16_t letter : std::u16string_view(u"Ili")) {
    const pdf::GlyphBox box = BoxOf(font, letter);
    const int height = std::abs(box.top - box.bottom);
    if (height == 0) continue;
    is_wide = static_cast<float>(box.right - box.left) > kWide * static_cast<float>(height);
    if (!*is_wide) break;
  }
  if (is_wide.value_or(false)) return true;
  const std::optional<bool> has_feet = HasWideFeet(font);
  return has_feet ? has_feet : is_wide;
}

// The slant widens letters, and of the small ones hardly any has serifs. But "f" reaches below the baseline.
bool HasItalicSerifs(const CJXQPDF_Font& font) {
  constexpr float kWide = 0.28f, kSlant = 0.25f, kDescent = 0.08f;  // for its height
  if (const pdf::GlyphBox box = BoxOf(font, u'I'); box.top != box.bottom) {
    const auto height = static_cast<float>(std::abs(box.top - box.bottom));
    return static_cast<float>(box.right - box.left) > (kWide + kSlant) * height;
  }
  const pdf::GlyphBox box = BoxOf(font, u'f');
  return static_cast<float>(-std::min(box.top, box.bottom)) >
         kDescent * static_cast<float>(std::abs(box.top - box.bottom));
}

}  // namespace

std::optional<int> pdf::FixedPitchOf(const CJXQPDF_Font& font) {
  if (!HasFixedPitch(font).value_or(false)) return std::nullopt;  // flags mean ideographs, too
  const int pitch = AdvanceOfFirst(font, u"nmwoeaitrslNHDOIE0123456789");
  return pitch > 0 ? std::optional(pitch) : std::nullopt;
}

uint32_t pdf::DesignFlagsOf(const CJXQPDF_Font& font) {
  const bool is_italic = font.GetFace().IsItalic() || font.GetItalicAngle() < 0;
  uint32_t flags = font.GetFlags() | (is_italic ? font_flag::kItalic : 0);
  const auto set = [&](uint32_t flag, std::optional<bool> shown) {
    if (shown) flags = *shown ? flags | flag : flags & ~flag;
  };
  set(font_flag::kFixedPitch, HasFixedPitch(font));
  if (!is_italic) {
    set(font_flag::kSerif, HasSerifs(font));
  } else if (HasItalicSerifs(font)) {
    flags |= font_flag::kSerif;
  }
  return flags;
}

static std::optional<float> MeasureLetterStroke(const CJXQPDF_Font& font) {
  return MeasureStroke(font, u"lIihnmrHkEFTpd10", kAboveSerifs);
}

bool pdf::IsThickTypewriter(const CJXQPDF_Font& font) {
  constexpr float kLeastStroke = 0.072f;  // ems; Courier has 0.05, and faces for screens have 0.09
  return FixedPitchOf(font) && MeasureLetterStroke(font).value_or(0) >= kLeastStroke;
}

std::optional<bool> pdf::IsSurelyBold(const CJXQPDF_Font& font) {
  // In ems. The fonts that stand in for others have 0.084 and 0.14, so a medium one is nearer to the regular.
  constexpr float kLeastStroke = 0.112f, kLeastOfSaidBold = 0.105f;
  // Many subsets of TrueType fonts call themselves bold, whatever they look like.
  const bool says_bold = font.GetFace().IsBold();
  if ((says_bold && !font.GetFace().IsSfnt()) || (font.GetFlags() & font_flag::kForceBold)) return true;
  // An installed font would learn each letter that is looked up.
  if (font.UsesGlyphIdCodes()) return says_bold;
  // Many descriptors of regular fonts have a "StemV" like that of a bold one.
  if (const std::optional<float> stroke = MeasureLetterStroke(font))
    return *stroke >= (says_bold ? kLeastOfSaidBold : kLeastStroke);
  return says_bold ? std::optional(true) : std::nullopt;
}

bool pdf::IsBoldDesign(const CJXQPDF_Font& font) {
  if (const std::optional<bool> is_bold = IsSurelyBold(font)) return *is_bold;
  constexpr int kLeastWeight = 550;
  constexpr int kWidestStem = 280;  // some fonts of Chinese or Japanese are said to have more
  return font.GetStemV() <= kWidestStem && WeightOfStem(font.GetStemV()) >= kLeastWeight;
}
