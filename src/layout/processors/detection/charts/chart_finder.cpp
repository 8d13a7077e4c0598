#include "layout/processors/detection/charts/chart_finder.h"

#include <algorithm>
#include <map>

#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/text/element_texts.h"
#include "layout/framework/characters/characters.h"

namespace layout {
namespace {

struct Tick {
  CJXQDFLR_Rect box;
  double value;

  float Place() const { return box.Vertical().Center(); }
};
using Scale = std::vector<Tick>;  // from the bottom

constexpr size_t kFewestTicks = 4;

// ---- The numbers

// "1,200", "0.5 %", "-20". A sign before three digits parts thousands.
std::optional<double> ReadScaleValue(std::u16string_view text) {
  constexpr char32_t kAround[] = U" %$\u20AC\u00A3", kMinus[] = U"-\u2212\u2013";
  const auto is_digit = [&](size_t i) { return i < text.size() && text[i] >= '0' && text[i] <= '9'; };
  while (!text.empty() && IsOneOf(text.back(), kAround)) text.remove_suffix(1);
  while (!text.empty() && IsOneOf(text.front(), kAround)) text.remove_prefix(1);
  const bool is_negative = !text.empty() && IsOneOf(text.front(), kMinus);
  if (is_negative) text.remove_prefix(1);
  if (!is_digit(text.size() - 1)) return std::nullopt;
  double value = 0, place = 0;  // of the next digit behind the decimal sign
  for (size_t i = 0; i < text.size(); ++i) {
    if (is_digit(i)) {
      const int digit = text[i] - '0';
      value = place > 0 ? value + digit * place : 10 * value + digit;
      place /= 10;
    } else if (!IsOneOf(text[i], U",. ") || place > 0) {
      return std::nullopt;
    } else if (!(is_digit(i + 1) && is_digit(i + 2) && is_digit(i + 3) && !is_digit(i + 4)) || i == 0) {
      if (text[i] == ' ') return std::nullopt;
      place = 0.1;
    }
  }
  return is_negative ? -value : value;
}

// Texts that were painted together are one, however they were cut before.
Scale ReadNumbers(ElementSpan texts) {
  constexpr float kBlank = 0.5f;  // of the height
  constexpr size_t kLongest = 12;
  Scale numbers;
  std::u16string text;
  CJXQDFLR_Rect box;
  for (size_t i = 0; i < texts.size(); ++i) {
    text += std::u16string(GetElementText(*texts[i]));
    box.Union(BoxOf(*texts[i]));
    if (i + 1 < texts.size() && texts[i + 1]->GetPageObjectIndex() == texts[i]->GetPageObjectIndex()) {
      const CJXQDFLR_Rect next = BoxOf(*texts[i + 1]);
      if (next.Vertical().Intersects(box.Vertical()) &&
          std::abs(next.left - box.right) < kBlank * box.Height())
        continue;
    }
    if (const auto value = text.size() <= kLongest ? ReadScaleValue(text) : std::nullopt)
      numbers.push_back({box, *value});
    text.clear();
    box.SetNull();
  }
  return numbers;
}

// The next number stands as far above the last one, and is as much larger, as those before it.
bool GoesOn(const Scale& scale, const Tick& next) {
  constexpr double kSame = 0.05;
  const Tick& last = scale.back();
  if (!(next.value > last.value) || !(next.Place() > last.Place() + 0.5f * last.box.Height())) return false;
  if (scale.size() < 2) return true;
  const double rise = last.value - scale[scale.size() - 2].value;
  const double step = last.Place() - scale[scale.size() - 2].Place();
  return std::abs(next.value - last.value - rise) < kSame * rise &&
         std::abs(next.Place() - last.Place() - step) < kSame * step;
}

std::vector<Scale> FindScales(Scale numbers) {
  constexpr float kAligned = 1;
  std::vector<Scale> scales;
  for (const Side side : {Side::Right, Side::Left}) {
    const auto edge = [&](const Tick& tick) { return tick.box.Edge(side); };
    std::ranges::stable_sort(numbers, {}, edge);
    for (auto begin = numbers.begin(); begin != numbers.end();) {
      const auto end = std::find_if(begin, numbers.end(),
                                    [&](const Tick& tick) { return edge(tick) > edge(*begin) + kAligned; });
      Scale column(begin, end), scale;
      begin = end;
      std::ranges::stable_sort(column, {}, &Tick::Place);
      for (const Tick& tick : column) {
        if (!scale.empty() && !GoesOn(scale, tick)) {
          if (scale.size() >= kFewestTicks) scales.push_back(scale);
          scale = {scale.back()};
          if (!GoesOn(scale, tick)) scale.clear();
        }
        scale.push_back(tick);
      }
      if (scale.size() >= kFewestTicks) scales.push_back(scale);
    }
  }
  return scales;
}

// ---- The drawing

// What is drawn beside the scale, about as high as that. Null when it holds nothing but rules and frames.
CJXQDFLR_Rect FindPlot(const Scale& scale, std::span<const CJXQDFLR_Rect> paths) {
  constexpr float kNearly = 0.98f, kLeastOfScale = 0.8f;
  const float height = scale.front().box.Height(), step = scale[1].Place() - scale[0].Place();
  const CJXQDFLR_FloatRange band{scale.front().Place() - step, scale.back().Place() + step};
  const float begin = scale.front().box.right;
  CJXQDFLR_RangeList drawn;
  for (const CJXQDFLR_Rect& path : paths) {
    if (band.Contains(path.Vertical())) drawn.InsertRange(path.Horizontal());
  }
  const auto is_beside = [&](const CJXQDFLR_FloatRange& range) {
    return range.lo < begin + 2 * height && range.hi > begin + step;
  };
  const auto found = std::ranges::find_if(drawn, is_beside);
  if (found == drawn.end()) return {};

  CJXQDFLR_Rect plot;
  const CJXQDFLR_FloatRange width = *found;
  const auto is_part = [&](const CJXQDFLR_Rect& path) {
    return band.Contains(path.Vertical()) && width.Contains(path.Horizontal());
  };
  for (const CJXQDFLR_Rect& path : paths) {
    if (is_part(path)) plot.Union(path);
  }
  const bool has_curves_or_bars = std::ranges::any_of(paths, [&](const CJXQDFLR_Rect& path) {
    return is_part(path) && !IsRuleOrDot(path) && !path.NearlyContains(plot, kNearly);
  });
  const float scale_height = scale.back().Place() - scale.front().Place();
  return has_curves_or_bars && plot.Height() > kLeastOfScale * scale_height ? plot : CJXQDFLR_Rect();
}

// In a table there are texts beside the numbers.
bool HasTextInRows(const Scale& scale, const CJXQDFLR_Rect& plot, std::span<const CJXQDFLR_Rect> texts) {
  const auto rows = std::ranges::count_if(scale, [&](const Tick& tick) {
    return std::ranges::any_of(texts, [&](const CJXQDFLR_Rect& text) {
      return text.left > tick.box.right && plot.Horizontal().Intersects(text.Horizontal()) &&
             std::abs(text.Vertical().Center() - tick.Place()) < 0.5f * tick.box.Height();
    });
  });
  return 2 * rows > std::ssize(scale);
}

// The highest row of texts that have their upper edges in `tops`; null without one, and for running text.
CJXQDFLR_Rect FindRow(std::span<const CJXQDFLR_Rect> texts, CJXQDFLR_FloatRange columns,
                      CJXQDFLR_FloatRange tops, float height) {
  std::vector<CJXQDFLR_Rect> below;
  std::ranges::copy_if(texts, std::back_inserter(below), [&](const CJXQDFLR_Rect& text) {
    return columns.Intersects(text.Horizontal()) && tops.lo < text.top && text.top < tops.hi;
  });
  const auto highest = std::ranges::max_element(below, {}, &CJXQDFLR_Rect::top);
  std::erase_if(below, [&, top = highest == below.end() ? 0 : highest->top](const CJXQDFLR_Rect& text) {
    return text.top < top - 0.5f * height;
  });
  constexpr size_t kFewWords = 3;
  CJXQDFLR_RangeList covered;
  bool is_upright = false;
  for (const CJXQDFLR_Rect& text : below) {
    covered.InsertRange(text.Horizontal());
    is_upright |= text.Height() > 2 * text.Width();
  }
  const bool is_running =
      !is_upright && below.size() > kFewWords && covered.ExtremeGap(Extreme::kLargest) < height;
  return is_running ? CJXQDFLR_Rect() : BoxAround(below);
}

// With the labels under the plot, the numbers of a second axis, and what the axes stand for.
CJXQDFLR_Rect WithAxisTexts(const Scale& scale, const CJXQDFLR_Rect& plot, const std::vector<Scale>& scales,
                            std::span<const CJXQDFLR_Rect> texts) {
  constexpr float kCentred = 0.1f, kNarrow = 0.5f;  // of the plot
  const float height = scale.front().box.Height();
  CJXQDFLR_Rect chart = plot;
  for (const Scale& other : scales) {
    const CJXQDFLR_Rect end = other.front().box;
    const bool is_second = end.left > plot.right && end.left < plot.right + 2 * height &&
                           plot.Vertical().Intersects(end.Vertical());
    if (&other != &scale && !is_second) continue;
    for (const Tick& tick : other) chart.Union(tick.box);
  }
  const CJXQDFLR_Rect drawn = chart, around = chart.Inflated(2 * height, 0);
  for (const CJXQDFLR_Rect& text : texts) {
    const bool is_beside = text.right < drawn.left || text.left > drawn.right;
    if (text.Height() > 2 * text.Width() && is_beside && around.Meets(text)) chart.Union(text);
  }
  const CJXQDFLR_FloatRange columns = plot.Horizontal();
  chart.Union(FindRow(texts, columns, {plot.bottom - 2 * height, plot.bottom + height}, height));
  const CJXQDFLR_Rect title = FindRow(texts, columns, {chart.bottom - height, chart.bottom}, height);
  if (title.Width() < kNarrow * plot.Width() &&
      std::abs(title.Center().x - plot.Center().x) < kCentred * plot.Width())
    chart.Union(title);
  return chart;
}

// The smallest frame or ground around the chart, unless other things stand in it too.
CJXQDFLR_Rect WithFrame(const CJXQDFLR_Rect& chart, std::span<const CJXQDFLR_Rect> paths) {
  constexpr float kLargest = 2;
  CJXQDFLR_Rect frame;
  for (const CJXQDFLR_Rect& path : paths) {
    if (path.Contains(chart) && path.Area() < kLargest * chart.Area() &&
        (frame.IsNull() || path.Area() < frame.Area()))
      frame = path;
  }
  return frame.IsNull() ? chart : frame;
}

}  // namespace

DetectedBoxes FindAxisCharts(ElementSpan elements, const CJXQDFLR_Rect& page) {
  ElementList texts;
  std::map<int, CJXQDFLR_Rect> by_object;  // a frame may have been cut into its sides
  for (CJXQDFLR_ContentElement* element : elements) {
    if (element->IsText()) texts.push_back(element);
    if (element->IsPath()) by_object[element->GetPageObjectIndex()].Union(BoxOf(*element).Intersection(page));
  }
  std::vector<CJXQDFLR_Rect> paths;
  for (const auto& [object, box] : by_object) paths.push_back(box);
  DetectedBoxes charts;
  if (paths.empty()) return charts;
  const std::vector<Scale> scales = FindScales(ReadNumbers(texts));
  if (scales.empty()) return charts;
  const std::vector<CJXQDFLR_Rect> text_boxes = BoxesOf(texts);
  for (const Scale& scale : scales) {
    // Those of its numbers that are equally long are a scale too.
    const auto holds_it = [&](const CJXQDFLR_DetectedBox& chart) {
      return chart.rect.Contains(scale.front().box) && chart.rect.Contains(scale.back().box);
    };
    if (std::ranges::any_of(charts, holds_it)) continue;
    const CJXQDFLR_Rect plot = FindPlot(scale, paths);
    if (plot.IsNull() || HasTextInRows(scale, plot, text_boxes)) continue;
    const CJXQDFLR_Rect chart = WithFrame(WithAxisTexts(scale, plot, scales, text_boxes), paths);
    charts.push_back({.rect = chart, .confidence = 1, .label = CJXQDFLR_DetectedBox::kAxisChart});
  }
  return charts;
}

}  // namespace layout
