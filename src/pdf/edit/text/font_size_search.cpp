// The largest font size with which a text fits its plate.

#include <algorithm>
#include <cmath>
#include <span>

#include "base/numbers.h"
#include "pdf/edit/text/breaker.h"

namespace {

constexpr float kFontSizes[] = {4,  6,  8,  9,  10, 12, 14, 18,  20,  25,  30,  35, 40,
                                45, 50, 55, 60, 70, 80, 90, 100, 110, 120, 130, 144};
// Counts entries of kFontSizes, so such text gets at most 12.
constexpr size_t kSizesOfSeveralLines = 6;  // a text of several lines should look like text
// IsBigger compares with >=, so without this a text exactly as large as its plate would count as
// too big.
constexpr float kBeyondPlate = 0.0001f;

}  // namespace

// Runs BreakLines with rules that only add up sizes, so trying a font size leaves the section's
// lines untouched.
CTypeset::Extent CTypeset::MeasureLines(float font_size) const {
  struct Rules {
    const CTypeset& typeset;
    float font_size;
    Extent& extent;
    float& tallest;

    CJXQPVT_LineProps PropsOf(int line) const {
      const std::vector<CJXQPVT_LineProps>& props = typeset.section_.line_props;
      if (props.empty()) return {.spacing = typeset.Spacing()};
      // Lines past the last entry share its indent and spacing.
      return props[std::min<size_t>(line, props.size() - 1)];
    }
    float WidthOf(int word) const { return typeset.text_.GetMeasureWidth(typeset.section_, word, font_size); }
    // Text that fits to a tenth of a unit fits.
    bool IsTooWide(float width, float room) const {
      // In a room of 100, a width of 100.04 rounds to 1000 tenths and fits, while 100.06 gives
      // 1001 and does not.
      return base::RoundToInt(width * 10) > base::RoundToInt(room * 10);
    }
    float StartOf(int line) const { return PropsOf(line).indent; }
    // Zero tells BreakLines that no line of the page is kept, so all are broken by width.
    int EndOfPageLine(int /*begin*/, float /*start*/) const { return 0; }
    void Finish(int line, int begin, int end, float width, bool /*is_last*/) const {
      for (int i = begin; i <= end; ++i) {
        const pdf::LineMetrics metrics = typeset.text_.GetMeasureMetrics(typeset.section_, i, font_size);
        tallest = std::max(tallest, metrics.ascent + std::abs(metrics.descent));
      }
      extent.width = std::max(extent.width, width);
      extent.height += PropsOf(line).spacing + tallest;
    }
  };
  Extent extent;
  float tallest = 0;
  BreakLines(Rules{*this, font_size, extent, tallest});
  // Without words BreakLines finishes no line, so the height of one line in the default font
  // stands in.
  if (section_.words.empty()) {
    const int font = text_.provider_ ? text_.provider_->GetDefaultFontIndex() : -1;
    extent.height = text_.GetFontAscent(font, font_size) - text_.GetFontDescent(font, font_size);
  }
  return extent;
}

// Sections lie below each other: the widest one counts, and their heights add up. It stops at the
// first section that goes beyond the plate.
bool CJXQPDF_VariableText::IsBigger(float size) {
  const float width = GetPlateRect().Width() + kBeyondPlate, height = GetPlateRect().Height() + kBeyondPlate;
  CTypeset::Extent total;
  for (int i = 0; i < GetSectionCount(); ++i) {
    const CTypeset::Extent extent = CTypeset(*this, i).MeasureLines(size);
    total.width = std::max(total.width, extent.width);
    total.height += extent.height;
    if (total.width >= width || total.height >= height) return true;
  }
  const bool is_empty = total.width <= 0 || total.height <= 0;
  // Text without extent would fit at any size, so the font size itself has to be smaller than both
  // sides of the plate.
  return is_empty && (size >= width || size >= height);
}

void CJXQPDF_VariableText::FitFontSize() {
  if (GetPlateRect().Width() <= 0) {
    SetFontSize(0);
    return;
  }
  const std::span<const float> sizes =
      std::span(kFontSizes).first(multi_line_ ? kSizesOfSeveralLines : std::size(kFontSizes));
  // A binary search, which relies on text that is too big at one size being too big at all larger
  // ones. If 10 fits and 12 does not, it stops at 12 and the entry before it is taken. If none
  // fits, the smallest is used.
  const auto first_too_big =
      std::ranges::partition_point(sizes, [this](float size) { return !IsBigger(size); });
  SetFontSize(first_too_big == sizes.begin() ? sizes.front() : *std::prev(first_too_big));
}
