#pragma once

// The text of a content stream while it is put together. Operands end with a blank, operators with a line
// end.
//
//   ContentText content;
//   content.Colour(red, Ink::Stroke).Move({0, 0}).Line({10, 20.5}).Paint(FillRule::None, /*stroke=*/true);
//   content.Name("Im 1").Operator("Do");
//
// Nothing that a document brings can become an operator: names are encoded, and NaN and infinity are 0.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "base/geometry.h"
#include "graphics/raster/fwd.h"
#include "pdf/page/content/exact_matrix.h"

namespace pdf {

enum class Ink : uint8_t { Fill, Stroke };

enum class NumberFormat : uint8_t {
  Exact,  // a fraction has the digits asked for, and more if it takes them to read the same number back
  Fixed,  // always the digits asked for
  Short,  // about six significant digits, no trailing zeros
  Brief,  // rounded to thousandths, no trailing zeros
};

// Digits behind the point.
inline constexpr int kCoordinateDigits = 4;
inline constexpr int kMatrixDigits = 6;
inline constexpr int kParameterDigits = 3;

class ContentText {
 public:
  explicit ContentText(NumberFormat format = NumberFormat::Exact) : format_(format) {}

  const std::string& text() const { return text_; }
  std::string Take() { return std::exchange(text_, {}); }
  void Clear() { text_.clear(); }

  // ---- Operands and operators ----
  ContentText& Raw(std::string_view text);  // for PDF syntax of the caller's own
  ContentText& Operator(std::string_view name) { return Raw(name).Raw("\n"); }
  ContentText& Name(std::string_view name);
  ContentText& Integer(int value);
  ContentText& Number(float value, int digits = kParameterDigits) {
    return WriteNumber(value, digits).Raw(" ");
  }
  ContentText& WriteNumber(float value, int digits);  // without the blank
  ContentText& Numbers(std::span<const float> values, int digits = kParameterDigits);
  ContentText& Point(CJXQ_PointF point);
  ContentText& Matrix(const CJXQ_Matrix& matrix);
  // A number is written as in `rounded` if that says the same.
  ContentText& Matrix(const ExactMatrix& exact, const CJXQ_Matrix& rounded);
  ContentText& Matrix(const ExactMatrix& exact) { return Matrix(exact, exact.Rounded()); }

  // ---- State ----
  ContentText& WriteMatrix(const CJXQ_Matrix& matrix) { return Matrix(matrix).Operator("cm"); }
  // Writes grey, RGB or CMYK, by the number of components; nothing for any other number.
  ContentText& Color(std::span<const float> components, Ink ink);
  ContentText& Width(float width) { return Number(width).Operator("w"); }
  ContentText& Dash(std::span<const float> lengths, float phase);

  // ---- Paths ----
  ContentText& Move(CJXQ_PointF to) { return Point(to).Operator("m"); }
  ContentText& Line(CJXQ_PointF to) { return Point(to).Operator("l"); }
  ContentText& Curve(CJXQ_PointF first_control, CJXQ_PointF second_control, CJXQ_PointF to);
  ContentText& Rect(CJXQ_PointF corner, CJXQ_PointF size) { return Point(corner).Point(size).Operator("re"); }
  ContentText& WritePath(std::span<const CJXQ_PathPoint> points);
  ContentText& Paint(FillRule rule, bool stroke);
  ContentText& Clip(FillRule rule);

 private:
  ContentText& ExactNumber(double exact, float rounded);

  std::string text_;
  NumberFormat format_;
};

// Appends the six numbers in the short format, with blanks between them.
void AppendMatrixText(std::string& text, const CJXQ_Matrix& matrix);

}  // namespace pdf
