// Vetoes on running text whose lines differ too much in size.

#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

// The smallest and the largest value so far.
struct Spread {
  void Add(float value) {
    if (!(smallest <= value)) smallest = value;
    if (!(largest >= value)) largest = value;
  }
  float Difference() const { return largest - smallest; }
  float Ratio() const { return FloatRatioMaxOverMin(smallest, largest); }

  float smallest = kNaN, largest = kNaN;
};

// The sizes of a range of lines, told in two ways.
struct RangeSizes {
  explicit RangeSizes(const RangeFacts& range) : range(range) {
    for (const CJXQDFLR_StatisticLine& line : range.Lines()) {
      const float middle = line.font_size_range.Center();
      middles.Add(middle);
      sizes.Add(line.has_formula ? middle : line.font_size);
    }
  }

  const RangeFacts& range;
  Spread middles;  // between a line's largest and smallest text
  Spread sizes;    // the usual one of each line
};

// How many times larger one line may be than another.
float AllowedSizeRatio(const RangeSizes& s) {
  constexpr int kManyLinks = 3;
  using Line = CJXQDFLR_StatisticLine;
  const RangeFacts& range = s.range;
  const float smallest = s.sizes.smallest;
  float ratio = FloatNearlyEqual(s.sizes.largest, s.middles.smallest, 0.5f) &&
                        FloatNearlyEqual(smallest, s.middles.largest, 0.5f)
                    ? 1.9f
                    : 1.57f;
  if (smallest < 14 && range.All(&Line::latin_only)) ratio = 2.15f;
  if (range.Any(&Line::has_formula)) {
    if (smallest > 50) {
      ratio = 5;
    } else if (smallest > 33) {
      ratio = 3;
    } else if (smallest > 29) {
      ratio = 2.3f;
    } else if (smallest > 15) {
      ratio = 1.6f;
    }
  }
  const bool has_many_links = range.Any([](const Line& line) { return line.link_count >= kManyLinks; });
  if (has_many_links && s.sizes.largest < 7) ratio = 1.65f;
  return ratio;
}

float AllowedMiddleRatio(const RangeSizes& s) {
  using Line = CJXQDFLR_StatisticLine;
  const RangeFacts& range = s.range;
  const float smallest = s.middles.smallest, largest = s.middles.largest, difference = s.middles.Difference();
  const bool is_latin = range.All(&Line::latin_only);
  float ratio = 1.9f;
  if (is_latin && s.sizes.smallest < 14) {
    const float same = 0.15f * s.sizes.largest;
    ratio =
        FloatNearlyEqual(s.sizes.largest, smallest, same) && FloatNearlyEqual(s.sizes.smallest, largest, same)
            ? 2.15f
            : 3;
  }
  if (largest > 29 && smallest > 1.8f * range.block.block_mean_line_height) ratio = 1.45f;
  if (largest > 27 && difference > 13) {
    ratio = 1.8f;
  } else if (largest > 23 && difference > 9) {
    ratio = 1.7f;
  } else if (largest > 21 && difference > 5.5f) {
    ratio = 1.3f;
  }
  if (range.Any(&Line::has_formula)) {
    if (largest > 50) {
      ratio = 4;
    } else if (largest > 33) {
      ratio = 3;
    } else if (largest > 25) {
      ratio = 2.2f;
    }
  }
  if (range.Any(&Line::has_figure_child) && largest > 28.5f) ratio = 3;
  // A large first word, such as a drop capital.
  if (range.First().first_token_length > 4.5f * smallest && range.First().first_token_size > 1.5f * smallest)
    ratio = 2.2f;
  if (range.edition() == Edition::Full && is_latin && largest < 7.5f) ratio = 1.4f;
  return ratio;
}

// High, with a few low pieces all along it: a row of a chart, say.
bool IsTallAndSparse(const CJXQDFLR_StatisticLine& line) {
  constexpr int kManyPieces = 21;
  return line.line_height > 3 * line.font_size && line.child_ranges.Count() > kManyPieces;
}

bool MixesTallAndPlainLines(const RangeSizes& s) {
  return s.range.Any(IsTallAndSparse) && !s.range.All(IsTallAndSparse);
}

// A heading in one script above text in another.
bool ChangesScriptOnce(const RangeSizes& s) {
  constexpr int kShortRange = 4;       // lines
  constexpr float kNarrowBlock = 100;  // points
  using Line = CJXQDFLR_StatisticLine;
  const RangeFacts& range = s.range;
  int changes = 0;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    changes += range.At(i - 1).latin_only != range.At(i).latin_only;
  }
  if (changes != 1) return false;
  if (range.Count() >= kShortRange) return s.middles.largest > 18 && range.mean_gap > 15;
  const auto is_mixed = [](const Line& line) {
    return line.font_size_range.Length() > 4 && line.font_weight_range.Length() > 300;
  };
  return range.Count() == 2 && range.block.block_rect.Width() < kNarrowBlock && range.Any(is_mixed);
}

constexpr Rule<bool(const RangeSizes&)> kSizeVetoes[] = {
    {"the sizes differ", [](const RangeSizes& s) { return s.sizes.Ratio() > AllowedSizeRatio(s); }},
    {"the sizes differ within lines",
     [](const RangeSizes& s) { return s.middles.Ratio() > AllowedMiddleRatio(s); }},
    {"tall lines among others", MixesTallAndPlainLines},
    {"the script changes", ChangesScriptOnce},
};

}  // namespace

bool IsRefusedBySizes(const RangeFacts& range) {
  return AnyOf(*range.block.context, kSizeVetoes, RangeSizes(range));
}

}  // namespace layout
