#pragma once

#include <cstdint>
#include <memory>

#include "base/geometry.h"
#include "base/shared_record.h"

class CJXQPDF_Font;

namespace pdf {

// The operand of "Tr".
enum class TextRenderMode : std::uint8_t {
  Fill = 0,
  Stroke = 1,
  FillStroke = 2,
  Invisible = 3,
  FillClip = 4,
  StrokeClip = 5,
  FillStrokeClip = 6,
  Clip = 7,
};

constexpr bool Clips(TextRenderMode mode) { return mode >= TextRenderMode::FillClip; }
constexpr bool Fills(TextRenderMode mode) {
  using enum TextRenderMode;
  return mode == Fill || mode == FillStroke || mode == FillClip || mode == FillStrokeClip;
}
constexpr bool Strokes(TextRenderMode mode) {
  using enum TextRenderMode;
  return mode == Stroke || mode == FillStroke || mode == StrokeClip || mode == FillStrokeClip;
}

// A matrix without its translation.
struct LinearMap {
  static LinearMap Of(const CJXQ_Matrix& m) { return {m.a, m.b, m.c, m.d}; }
  CJXQ_Matrix ToMatrix(float e = 0, float f = 0) const { return {a, b, c, d, e, f}; }
  bool operator==(const LinearMap&) const = default;

  float a = 1, b = 0, c = 0, d = 1;
};

}  // namespace pdf

struct CJXQPDF_TextStateData {
  std::shared_ptr<CJXQPDF_Font> font;
  float font_size = 1;
  float char_spacing = 0;
  float word_spacing = 0;
  float horizontal_scale = 100;  // per cent; already part of `matrix`
  float leading = 0;
  float rise = 0;         // already part of the text object's position
  pdf::LinearMap matrix;  // text space to user space, without the font size
  pdf::LinearMap ctm;     // of stroked text only: the space in which the line width counts
  pdf::TextRenderMode render_mode = pdf::TextRenderMode::Fill;
};

class CJXQPDF_TextState : public base::SharedRecord<CJXQPDF_TextStateData> {
 public:
  void SetFont(std::shared_ptr<CJXQPDF_Font> font);
  // Returns null also when the handle is.
  CJXQPDF_Font* GetFont() const { return IsNull() ? nullptr : (*this)->font.get(); }
  // The font size in user space, along the text's x axis.
  float GetScaledFontSize() const;
};
