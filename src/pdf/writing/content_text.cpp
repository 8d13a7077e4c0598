/*
 * Builds PDF content stream text in one buffer; the methods append to it and return themselves for
 * chaining. Coordinates and other float operands go through Number down to WriteNumber, where the
 * format chosen at construction decides the digits. WritePath shortens a closed rectangle to "re"
 * where a reader's addition gives back the same corners. Operands leave a blank behind them, which
 * Dash and AppendMatrixText take off again.
 */
#include "pdf/writing/content_text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <optional>

#include "base/number_text.h"
#include "graphics/raster/path_data.h"
#include "pdf/core/objects/name_and_text_codec.h"

namespace pdf {
namespace {

constexpr int kMaxDigits = 11;            // our own parser reads no more
constexpr float kIntegerLimit = 0x1p31F;  // from here on a number without a point is an error to readers
constexpr int kDashDigits = 2;

using Digits = std::array<char, 64>;  // enough for every float

// Without a precision std::to_chars gives the fewest digits that read back as the same float. The
// result is a view of `buffer`, so it lasts until the buffer is written again.
template <class... Precision>
std::string_view Format(Digits& buffer, float value, Precision... digits) {
  return {buffer.data(),
          std::to_chars(buffer.begin(), buffer.end(), value, std::chars_format::fixed, digits...).ptr};
}

float Rounded(float value, int digits) {
  Digits buffer;
  return StringToFloat(Format(buffer, value, digits));
}

int CountFractionDigits(std::string_view number) {
  const size_t point = number.find('.');
  return point == number.npos ? 0 : static_cast<int>(number.size() - point - 1);
}

void AppendExact(std::string& text, float value, int digits) {
  Digits buffer;
  std::string_view number = Format(buffer, value);
  // 1e-12 needs twelve digits, so it is rounded to eleven and ends up as "0".
  if (CountFractionDigits(number) > kMaxDigits) number = Format(buffer, Rounded(value, kMaxDigits));
  text += number == "-0" ? "0" : number;
  if (const int written = CountFractionDigits(number); written > 0) {
    // With three digits asked for, 0.5 becomes 0.500, but 0.12345 keeps its five and 20 stays 20.
    // std::max keeps a negative count from becoming a huge unsigned one.
    text.append(std::max(digits - written, 0), '0');
  } else if (std::abs(value) >= kIntegerLimit) {
    text += ".0";
  }
}

// A length that a reader's addition turns into `to` exactly; the short one if that does it.
std::optional<float> LengthBetween(float from, float to) {
  if (!std::isfinite(to - from)) return std::nullopt;
  // From 10 to 20.5 the rounded 10.5 will do. From 0 to 0.0625 three digits miss the target, so
  // the full difference is returned.
  for (const float length : {Rounded(to - from, kParameterDigits), to - from}) {
    if (from + length == to) return length;
  }
  return std::nullopt;
}

constexpr size_t kRectPoints = 5;

// The size for "re", if that operator makes the very figure that `points` begin with.
std::optional<CJXQ_PointF> SizeOfLeadingRect(std::span<const CJXQ_PathPoint> points) {
  if (points.size() < kRectPoints) return std::nullopt;
  const CJXQ_PathPoint& start = points[0];
  const CJXQ_PathPoint& opposite = points[2];
  const CJXQ_PathPoint rect[kRectPoints] = {
      {start.x, start.y, PointKind::Move},
      {opposite.x, start.y, PointKind::Line},
      {opposite.x, opposite.y, PointKind::Line},
      {start.x, opposite.y, PointKind::Line},
      {start.x, start.y, PointKind::Line, /*close=*/true},
  };
  // The figure must run along x first, and its fifth point must return to the start and close it.
  // Points after these five aren't looked at.
  if (!std::ranges::equal(rect, points.first(kRectPoints))) return std::nullopt;
  const std::optional<float> width = LengthBetween(start.x, opposite.x);
  const std::optional<float> height = LengthBetween(start.y, opposite.y);
  if (!width || !height) return std::nullopt;
  return CJXQ_PointF{*width, *height};
}

}  // namespace

ContentText& ContentText::Raw(std::string_view text) {
  text_ += text;
  return *this;
}

ContentText& ContentText::Name(std::string_view name) { return Raw("/").Raw(PdfNameEncode(name)).Raw(" "); }

ContentText& ContentText::Integer(int value) { return Raw(std::to_string(value)).Raw(" "); }

ContentText& ContentText::WriteNumber(float value, int digits) {
  if (!std::isfinite(value)) value = 0;
  if (format_ == NumberFormat::Short) return Raw(FloatToChars(value));
  if (format_ == NumberFormat::Fixed) {
    Digits buffer;
    // The largest floats have 39 digits before the point, so eleven more, a sign and the point
    // still fit the buffer.
    return Raw(Format(buffer, value, std::min(digits, kMaxDigits)));
  }
  if (format_ == NumberFormat::Brief) {
    Digits buffer;
    std::string_view number = Format(buffer, value, kParameterDigits);
    // The point stops the search for zeros, so 100.000 becomes 100 and 2.500 becomes 2.5. -0.0001
    // is cut down to "-0", hence the check below.
    number = number.substr(0, number.find_last_not_of('0') + 1);
    if (number.ends_with('.')) number.remove_suffix(1);
    return Raw(number == "-0" ? "0" : number);
  }
  AppendExact(text_, value, digits);
  return *this;
}

ContentText& ContentText::Numbers(std::span<const float> values, int digits) {
  for (const float value : values) Number(value, digits);
  return *this;
}

ContentText& ContentText::Point(CJXQ_PointF point) {
  return Numbers(std::array{point.x, point.y}, kCoordinateDigits);
}

ContentText& ContentText::Matrix(const CJXQ_Matrix& m) {
  return Numbers(std::array{m.a, m.b, m.c, m.d, m.e, m.f}, kMatrixDigits);
}

ContentText& ContentText::Matrix(const ExactMatrix& exact, const CJXQ_Matrix& rounded) {
  return ExactNumber(exact.a, rounded.a)
      .ExactNumber(exact.b, rounded.b)
      .ExactNumber(exact.c, rounded.c)
      .ExactNumber(exact.d, rounded.d)
      .ExactNumber(exact.e, rounded.e)
      .ExactNumber(exact.f, rounded.f);
}

// Writes the float, reads it back from the text, and puts the double in its place if the two are
// more than kSame apart. In the exact format 1/3 is first written as 0.33333334, about 7e-9 off,
// and so becomes 0.3333333333.
ContentText& ContentText::ExactNumber(double exact, float rounded) {
  constexpr int kExactDigits = 10;
  constexpr double kSame = 1e-9, kLargest = 1e6;
  const size_t start = text_.size();
  Number(rounded, kMatrixDigits);
  // The negated comparison lets NaN keep the float's text too.
  if (exact == rounded || !(std::abs(exact) < kLargest)) return *this;
  double read = 0;
  std::from_chars(text_.data() + start, text_.data() + text_.size(), read);
  if (std::abs(exact - read) <= kSame) return *this;
  text_.resize(start);
  Digits buffer;
  const char* const end =
      std::to_chars(buffer.begin(), buffer.end(), exact, std::chars_format::fixed, kExactDigits).ptr;
  const std::string_view text(buffer.data(), end);
  const size_t point = text.find('.'), last_digit = text.find_last_not_of('0');
  // As other numbers are written, so that the text stays the same from now on.
  const size_t length = last_digit == point ? point : std::max(last_digit, point + kMatrixDigits) + 1;
  return Raw(text.substr(0, length)).Raw(" ");
}

ContentText& ContentText::Color(std::span<const float> components, Ink ink) {
  const bool fill = ink == Ink::Fill;
  switch (components.size()) {
    case 1:
      return Numbers(components).Operator(fill ? "g" : "G");
    case 3:
      return Numbers(components).Operator(fill ? "rg" : "RG");
    case 4:
      return Numbers(components).Operator(fill ? "k" : "K");
    default:
      return *this;
  }
}

ContentText& ContentText::Dash(std::span<const float> lengths, float phase) {
  Raw("[").Numbers(lengths, kDashDigits);
  // Without lengths there is no blank, and this would remove the "[". In the exact format {3, 1.5}
  // and phase 0 give "[3 1.50] 0 d".
  if (!lengths.empty()) text_.pop_back();
  return Raw("] ").Number(phase, 0).Operator("d");
}

ContentText& ContentText::Curve(CJXQ_PointF first_control, CJXQ_PointF second_control, CJXQ_PointF to) {
  return Point(first_control).Point(second_control).Point(to).Operator("c");
}

ContentText& ContentText::WritePath(std::span<const CJXQ_PathPoint> points) {
  for (size_t i = 0; i < points.size(); ++i) {
    const CJXQ_PointF point = points[i].position();
    if (points[i].kind == PointKind::Line) {
      Line(point);
    } else if (points[i].kind == PointKind::Bezier) {
      // A curve takes three points; one that is cut short ends the path here.
      if (i + 2 >= points.size()) break;
      Curve(point, points[i + 1].position(), points[i + 2].position());
      // Now `i` is at the curve's end point, whose close flag is the one read below.
      i += 2;
    } else if (const std::optional<CJXQ_PointF> size = SizeOfLeadingRect(points.subspan(i))) {
      Rect(point, *size);
      // "re" closes its figure itself, so the fifth point's close flag must not add an "h".
      i += kRectPoints - 1;
      continue;
    } else {
      Move(point);
    }
    if (points[i].close) Operator("h");
  }
  return *this;
}

ContentText& ContentText::Paint(FillRule rule, bool stroke) {
  if (rule == FillRule::Winding) return Operator(stroke ? "B" : "f");
  if (rule == FillRule::EvenOdd) return Operator(stroke ? "B*" : "f*");
  return Operator(stroke ? "S" : "n");
}

ContentText& ContentText::Clip(FillRule rule) { return Operator(rule == FillRule::EvenOdd ? "W* n" : "W n"); }

void AppendMatrixText(std::string& text, const CJXQ_Matrix& matrix) {
  text += ContentText(NumberFormat::Short).Matrix(matrix).text();
  text.pop_back();
}

}  // namespace pdf
