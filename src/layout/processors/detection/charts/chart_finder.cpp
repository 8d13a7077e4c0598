/*
 * Finds charts by evenly rising numbers that have a drawing beside or above them. FindAxisCharts
 * parts the elements into texts and paths, ReadNumbers and FindScales turn the texts into scales,
 * and FindPlot looks for the drawing that belongs to a scale. A plot with texts in the rows of its
 * numbers is taken for a table and dropped; otherwise it grows by its labels first and by its
 * frame last. Many distances are given in heights of the numbers, so they follow the size of the
 * print.
 */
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

  // The middle counts, so that numbers of different lengths under a drawing still stand in even
  // steps.
  float Place(Axis axis) const { return Along(box, axis).Center(); }
};
// FindScales hands out scales of at least kFewestTicks ticks, so Step, Extent and TextHeight read
// the first ones unchecked. While a scale is being built it may be empty.
struct Scale {
  Axis axis;                // along which it rises
  std::vector<Tick> ticks;  // from the lowest

  // The first step stands for the others: GoesOn lets each differ from the one before it by less
  // than 5 %.
  float Step() const { return ticks[1].Place(axis) - ticks[0].Place(axis); }
  CJXQDFLR_FloatRange Extent() const { return {ticks.front().Place(axis), ticks.back().Place(axis)}; }
  float TextHeight() const { return ticks.front().box.Height(); }
};

constexpr size_t kFewestTicks = 4;

// ---- The numbers

// "1,200", "0.5 %", "-20". A sign before three digits parts thousands.
std::optional<double> ReadScaleValue(std::u16string_view text) {
  // Blanks, percent and currency signs are stripped before the minus is read, so "$ -20" is -20,
  // but "-$20" is no number.
  constexpr char32_t kAround[] = U" %$\u20AC\u00A3", kMinus[] = U"-\u2212\u2013";
  const auto is_digit = [&](size_t i) { return i < text.size() && text[i] >= '0' && text[i] <= '9'; };
  while (!text.empty() && IsOneOf(text.back(), kAround)) text.remove_suffix(1);
  while (!text.empty() && IsOneOf(text.front(), kAround)) text.remove_prefix(1);
  const bool is_negative = !text.empty() && IsOneOf(text.front(), kMinus);
  if (is_negative) text.remove_prefix(1);
  // An empty text is refused here too: its size less one wraps to the largest index, which
  // `is_digit` finds out of range.
  if (!is_digit(text.size() - 1)) return std::nullopt;
  double value = 0, place = 0;  // of the next digit behind the decimal sign
  // Exactly three digits behind a sign make it a thousands sign, which is passed over: "1,200"
  // gives 1, 12, 120, 1200. Otherwise it is the decimal sign: in "0.25" `place` becomes 0.1 and
  // the value goes 0, 0.2, 0.25. No further sign may follow that one. So "1.234" reads as 1234,
  // while ".125" is 0.125, as no digit stands before the sign.
  for (size_t i = 0; i < text.size(); ++i) {
    if (is_digit(i)) {
      const int digit = text[i] - '0';
      value = place > 0 ? value + digit * place : 10 * value + digit;
      place /= 10;
    } else if (!IsOneOf(text[i], U",. ") || place > 0) {
      return std::nullopt;
    } else if (!(is_digit(i + 1) && is_digit(i + 2) && is_digit(i + 3) && !is_digit(i + 4)) || i == 0) {
      // A blank may part thousands, as in "12 000", but is no decimal sign: "10 20" is no number.
      if (text[i] == ' ') return std::nullopt;
      place = 0.1;
    }
  }
  return is_negative ? -value : value;
}

// Texts that were painted together are one, however they were cut before. Some programs paint each digit by
// itself.
std::vector<Tick> ReadNumbers(ElementSpan texts) {
  constexpr float kBlank = 0.5f, kTouching = 0.25f;  // of the height
  constexpr size_t kLongest = 12;
  std::vector<Tick> numbers;
  std::u16string text;
  CJXQDFLR_Rect box;
  // Only texts that follow each other in the list are joined; `text` and `box` gather until the
  // next one stands apart.
  for (size_t i = 0; i < texts.size(); ++i) {
    text += std::u16string(GetElementText(*texts[i]));
    box.Union(BoxOf(*texts[i]));
    if (i + 1 < texts.size()) {
      // Pieces of the same page object may lie twice as far apart as others: in numbers 8 high,
      // less than 4 points instead of 2. The distance counts in both directions, so a text that
      // starts far back to the left begins anew.
      const bool is_same = texts[i + 1]->GetPageObjectIndex() == texts[i]->GetPageObjectIndex();
      const CJXQDFLR_Rect next = BoxOf(*texts[i + 1]);
      if (next.Vertical().Intersects(box.Vertical()) &&
          std::abs(next.left - box.right) < (is_same ? kBlank : kTouching) * box.Height())
        continue;
    }
    // The joined text is read as a whole or dropped as a whole, so a number within a painted
    // sentence gives no tick.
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
  const Tick& last = scale.ticks.back();
  const float place = next.Place(scale.axis), last_place = last.Place(scale.axis);
  // Two numbers in the same row make no step. This also keeps `rise` and `step` below above zero,
  // which their use as tolerances needs.
  if (!(next.value > last.value) || !(place > last_place + 0.5f * last.box.Height())) return false;
  if (scale.ticks.size() < 2) return true;
  const Tick& before = *(scale.ticks.end() - 2);
  const double rise = last.value - before.value, step = last_place - before.Place(scale.axis);
  // After 10 at 100 and 20 at 120, the next must lie between 29.5 and 30.5 in value and between
  // 139 and 141 in place.
  return std::abs(next.value - last.value - rise) < kSame * rise &&
         std::abs(place - last_place - step) < kSame * step;
}

// Common right or left edges give scales that rise upwards, common upper edges those that run to
// the right. The same numbers can come out more than once, for instance when they are equally
// long.
std::vector<Scale> FindScales(std::vector<Tick> numbers) {
  constexpr float kAligned = 1;  // points
  std::vector<Scale> scales;
  const auto keep = [&](const Scale& scale) {
    if (scale.ticks.size() >= kFewestTicks) scales.push_back(scale);
  };
  for (const Side side : {Side::Right, Side::Left, Side::Top}) {
    const Axis axis = Other(base::AxisOf(side));
    const auto edge = [&](const Tick& tick) { return tick.box.Edge(side); };
    std::ranges::stable_sort(numbers, {}, edge);
    for (auto begin = numbers.begin(); begin != numbers.end();) {
      // A group reaches one point from its first edge, not from neighbour to neighbour: of 50,
      // 50.6 and 51.2 the last begins a new group.
      const auto end = std::find_if(begin, numbers.end(),
                                    [&](const Tick& tick) { return edge(tick) > edge(*begin) + kAligned; });
      std::vector<Tick> aligned(begin, end);
      begin = end;
      std::ranges::stable_sort(aligned, {}, [&](const Tick& tick) { return tick.Place(axis); });
      Scale scale{axis, {}};
      for (const Tick& tick : aligned) {
        if (!scale.ticks.empty() && !GoesOn(scale, tick)) {
          keep(scale);
          // The last number may also be the first of another scale. With 0, 10, 20, 30, 50, the
          // run up to 30 is kept and a new one starts with 30 and 50. If the new number does not
          // follow 30 either, it starts alone.
          scale.ticks = {scale.ticks.back()};
          if (!GoesOn(scale, tick)) scale.ticks.clear();
        }
        scale.ticks.push_back(tick);
      }
      // The run that lasts to the end of its group met no break that would have kept it.
      keep(scale);
    }
  }
  return scales;
}

// ---- The drawing

// What is drawn beside or above the scale, about as long as that. Null when it holds nothing but rules and
// frames.
CJXQDFLR_Rect FindPlot(const Scale& scale, std::span<const CJXQDFLR_Rect> paths) {
  constexpr float kNearly = 0.98f, kLeastOfScale = 0.8f;
  constexpr float kFarthest = 2, kLeastDepth = 5;  // in heights of the numbers
  // `begin` is the edge of the numbers that faces the drawing: the right one for a vertical scale,
  // the upper one for a horizontal scale.
  const float height = scale.TextHeight(), begin = Across(scale.ticks.front().box, scale.axis).hi;
  // A drawing may pass the outermost numbers by one step: with 0 to 30 on the axis, a curve may
  // reach from -10 to 40.
  const CJXQDFLR_FloatRange band = scale.Extent().Inflated(scale.Step(), scale.Step());
  CJXQDFLR_RangeList drawn;
  for (const CJXQDFLR_Rect& path : paths) {
    const CJXQDFLR_FloatRange across = Across(path, scale.axis);
    if (band.Contains(Along(path, scale.axis)) && across.lo > begin - height) drawn.InsertRange(across);
  }
  drawn.MergeCloserThan(kFarthest * height);  // there may be no axis under them
  // With numbers 8 points high, the drawing must begin less than 16 points from them and reach
  // more than 40 points away.
  const auto is_beside = [&](const CJXQDFLR_FloatRange& range) {
    return range.lo < begin + kFarthest * height && range.hi > begin + kLeastDepth * height;
  };
  const auto found = std::ranges::find_if(drawn, is_beside);
  if (found == drawn.end()) return {};

  CJXQDFLR_Rect plot;
  const CJXQDFLR_FloatRange depth = *found;
  const auto is_part = [&](const CJXQDFLR_Rect& path) {
    return band.Contains(Along(path, scale.axis)) && depth.Contains(Across(path, scale.axis));
  };
  for (const CJXQDFLR_Rect& path : paths) {
    if (is_part(path)) plot.Union(path);
  }
  // The numbers of a map go on at its side, and so do its cells.
  const bool goes_on =
      scale.axis == Axis::X && std::ranges::any_of(paths, [&](const CJXQDFLR_Rect& path) {
        return !is_part(path) && plot.Inflated(1, 0).Intersects(path) && !path.Contains(plot);
      });
  // Frames were exempt from this test, since they hold the plot.
  if (goes_on) return {};
  // A path that covers nearly the whole plot is its ground or border and proves nothing; another
  // one that is neither rule nor dot must be there.
  const bool has_curves_or_bars = std::ranges::any_of(paths, [&](const CJXQDFLR_Rect& path) {
    return is_part(path) && !IsRuleOrDot(path) && !path.NearlyContains(plot, kNearly);
  });
  // Numbers that span 200 points need a drawing longer than 160 in the same direction.
  return has_curves_or_bars && Along(plot, scale.axis).Length() > kLeastOfScale * scale.Extent().Length()
             ? plot
             : CJXQDFLR_Rect();
}

// In a table there are texts beside the numbers, or above them.
bool HasTextInRows(const Scale& scale, const CJXQDFLR_Rect& plot, std::span<const CJXQDFLR_Rect> texts) {
  // A number counts once, however many texts stand in its row. More than half of them must have
  // one, three of four or three of five, so a single value written into the drawing does not make
  // it a table.
  const auto rows = std::ranges::count_if(scale.ticks, [&](const Tick& tick) {
    return std::ranges::any_of(texts, [&](const CJXQDFLR_Rect& text) {
      return Across(text, scale.axis).lo > Across(tick.box, scale.axis).hi &&
             Across(plot, scale.axis).Intersects(Across(text, scale.axis)) &&
             std::abs(Along(text, scale.axis).Center() - tick.Place(scale.axis)) < 0.5f * scale.TextHeight();
    });
  });
  return 2 * rows > std::ssize(scale.ticks);
}

// The highest row of texts that have their upper edges in `tops`; null without one, and for running text.
CJXQDFLR_Rect FindRow(std::span<const CJXQDFLR_Rect> texts, CJXQDFLR_FloatRange columns,
                      CJXQDFLR_FloatRange tops, float height) {
  std::vector<CJXQDFLR_Rect> below;
  std::ranges::copy_if(texts, std::back_inserter(below), [&](const CJXQDFLR_Rect& text) {
    return columns.Intersects(text.Horizontal()) && tops.lo < text.top && text.top < tops.hi;
  });
  const auto highest = std::ranges::max_element(below, {}, &CJXQDFLR_Rect::top);
  // The upper edge is copied before the erasing starts, because that moves the boxes `highest`
  // points into. What starts more than half a height lower is the next row.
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
  // Four or more texts without a gap as wide as a height read as a sentence. Turned labels may
  // stand that close, so one of them exempts the row.
  const bool is_running =
      !is_upright && below.size() > kFewWords && covered.ExtremeGap(Extreme::kLargest) < height;
  return is_running ? CJXQDFLR_Rect() : BoxAround(below);
}

// They stand left of the plot, each in as many words as it needs.
CJXQDFLR_Rect FindNamesOfBars(std::span<const CJXQDFLR_Rect> texts, const CJXQDFLR_Rect& plot, float height) {
  std::vector<CJXQDFLR_Rect> words;
  std::ranges::copy_if(texts, std::back_inserter(words), [&](const CJXQDFLR_Rect& text) {
    return text.left < plot.left && plot.Vertical().ContainsValue(text.Vertical().Center());
  });
  // Going from right to left, the first gap that is too wide ends the names, as the words after it
  // end no further right.
  std::ranges::stable_sort(words, std::greater(), &CJXQDFLR_Rect::right);
  CJXQDFLR_Rect names;
  float end = plot.left;
  for (const CJXQDFLR_Rect& word : words) {
    // With a height of 8 and a plot that begins at 100, a word from 60 to 95 joins; the next may
    // then end at 44 or further right.
    if (word.right < end - 2 * height) break;
    names.Union(word);
    end = std::min(end, word.left);
  }
  return names;
}

// With the labels under the plot, the numbers of a second axis, and what the axes stand for.
CJXQDFLR_Rect WithAxisTexts(const Scale& scale, const CJXQDFLR_Rect& plot, const std::vector<Scale>& scales,
                            std::span<const CJXQDFLR_Rect> texts) {
  constexpr float kCentred = 0.1f, kNarrow = 0.5f;  // of the plot
  const float height = scale.TextHeight();
  CJXQDFLR_Rect chart = plot;
  for (const Scale& other : scales) {
    // The lowest number alone decides whether a second axis belongs to this plot.
    const CJXQDFLR_Rect end = other.ticks.front().box;
    const bool is_second = other.axis == Axis::Y && end.left > plot.right &&
                           end.left < plot.right + 2 * height && plot.Vertical().Intersects(end.Vertical());
    // The scale is known by its address, so `scale` must be an element of `scales`, not a copy;
    // otherwise its own numbers would be left out.
    if (&other != &scale && !is_second) continue;
    for (const Tick& tick : other.ticks) chart.Union(tick.box);
  }
  if (scale.axis == Axis::X) chart.Union(FindNamesOfBars(texts, plot, height));
  // Turned texts are compared with the box as it was before the first of them joined, so one
  // cannot pull in the next.
  const CJXQDFLR_Rect drawn = chart, around = chart.Inflated(2 * height, 0);
  for (const CJXQDFLR_Rect& text : texts) {
    const bool is_beside = text.right < drawn.left || text.left > drawn.right;
    if (text.Height() > 2 * text.Width() && is_beside && around.Meets(text)) chart.Union(text);
  }
  const CJXQDFLR_FloatRange columns = plot.Horizontal();
  chart.Union(FindRow(texts, columns, {plot.bottom - 2 * height, plot.bottom + height}, height));
  // This comes after the labels, as the title is looked for at the lower edge they give the chart.
  // Beside a plot 300 wide it must be narrower than 150 and at most 30 off its middle, which keeps
  // out the text of the page.
  const CJXQDFLR_Rect title = FindRow(texts, columns, {chart.bottom - height, chart.bottom}, height);
  if (title.Width() < kNarrow * plot.Width() &&
      std::abs(title.Center().x - plot.Center().x) < kCentred * plot.Width())
    chart.Union(title);
  return chart;
}

// The smallest frame or ground around the chart, unless other things stand in it too.
CJXQDFLR_Rect WithFrame(const CJXQDFLR_Rect& chart, std::span<const CJXQDFLR_Rect> paths) {
  // For a chart of 200 by 100, a frame of 220 by 120 is taken and one of 300 by 150 is not, being
  // more than twice as large.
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
    // Clipped to the page, a ground that runs over its edge counts only with what shows.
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
      return chart.rect.Contains(scale.ticks.front().box) && chart.rect.Contains(scale.ticks.back().box);
    };
    // Vertical scales come first, so numbers along the lower edge of a chart found by its vertical
    // axis are skipped here.
    if (std::ranges::any_of(charts, holds_it)) continue;
    const CJXQDFLR_Rect plot = FindPlot(scale, paths);
    if (plot.IsNull() || HasTextInRows(scale, plot, text_boxes)) continue;
    // The labels go first, because the frame has to hold them as well.
    const CJXQDFLR_Rect chart = WithFrame(WithAxisTexts(scale, plot, scales, text_boxes), paths);
    charts.push_back({.rect = chart, .confidence = 1, .label = CJXQDFLR_DetectedBox::kAxisChart});
  }
  return charts;
}

}  // namespace layout
