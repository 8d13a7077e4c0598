#pragma once

// Who may know better than the font what a glyph says. A job has neither unless a step installs them.

#include <optional>

#include "base/wide_string.h"
#include "pdf/font/fonts/fwd.h"

namespace layout {

// How a glyph is drawn to be read.
struct GlyphPose {
  bool mirror_x = false, mirror_y = false;
  float radians = 0;
};

// How a font's glyphs lie in their own space.
enum class GlyphOrientation { kUpright, kMirroredX, kMirroredY, kClockwise, kHalfTurn, kAnticlockwise };

struct GlyphReading {
  char16_t character = 0;
  float confidence = 0;                                       // 0 to 1
  GlyphOrientation orientation = GlyphOrientation::kUpright;  // of the picture
  float orientation_confidence = 0;
};

// Draws a glyph and has the picture recognised.
class GlyphImager {
 public:
  virtual ~GlyphImager() = default;

  virtual std::optional<GlyphReading> Recognize(const CJXQPDF_Font& font, int code,
                                                const GlyphPose& pose) = 0;
  // Returns whether recognition may take the one for the other.
  virtual bool LookAlike(char16_t a, char16_t b) const = 0;
  // For the application and its imager alone; see CJXQDFLR_FontUtils::CallGlyphImager.
  virtual int Call(int /*a*/, int /*b*/, int /*c*/, int /*d*/, int /*e*/) { return 0; }
};

// Decides between the font's text and the recognised one.
class UnicodeProvider {
 public:
  virtual ~UnicodeProvider() = default;

  virtual std::optional<CJXQ_WideString> GetUnicode(const CJXQPDF_Font& font, int code) = 0;
  virtual bool IsOcrApplied(const CJXQPDF_Font& font, int code) = 0;
  virtual GlyphOrientation GetGlyphOrientation(const CJXQPDF_Font& font) = 0;
};

}  // namespace layout
