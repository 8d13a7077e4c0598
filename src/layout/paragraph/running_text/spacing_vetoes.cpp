// Whether the white space between the lines is that of running text: even, and no wider than around them.

#include <optional>

#include "base/text/unicode_classes.h"
#include "layout/elements/ink/color_distance.h"
#include "layout/framework/characters/characters.h"
#include "layout/paragraph/running_text/vetoes.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

float GapBefore(const RangeFacts& range, int index) {
  return std::max(range.block.LineGapBefore(index), 0.0f);
}

// ---- The box behind the block

bool IsBesideBackdrop(const RangeFacts& range, const Line& line) {
  return line.bbox.OverlapIsMarginal(BoxOf(*range.block.backdrop));
}

bool IsOutsideTableWithBackdrop(const RangeFacts& range) {
  return range.block.backdrop && range.block.region_kind != RegionKind::kTable;
}

// Some lines on the box and others beside it. Nobody sees a white one.
bool LeavesBackdrop(const RangeFacts& range) {
  if (!IsOutsideTableWithBackdrop(range) || range.block.backdrop->GetAttr(attr::kColor) == kWhite)
    return false;
  const int end = range.lines.end >= 4 ? range.lines.end - 1 : range.lines.end;
  const bool first = IsBesideBackdrop(range, range.First());
  for (int i = range.lines.begin; i < end; ++i) {
    if (IsBesideBackdrop(range, range.At(i)) != first) return true;
  }
  return false;
}

// Text in boxes is set closer than elsewhere: how wide a gap may be there, in line heights.
float WidestGapOnBackdrop(const RangeFacts& range, float elsewhere) {
  constexpr float kOnBox = 0.85f, kInFlowChart = 0.5f, kInWideFlowChart = 0.25f;
  constexpr int kLongBlock = 10;  // lines
  if (!IsOutsideTableWithBackdrop(range) || IsBesideBackdrop(range, range.First())) return elsewhere;
  const CJXQDFLR_StructureElement& backdrop = *range.block.backdrop;
  if (HasCode(backdrop, attr::kDecoration, Decoration::kFlowChart)) {
    const bool is_wide = range.block.frame.Along(BoxOf(backdrop)).Length() > 5 * range.block.LengthOfBlock();
    return is_wide ? kInWideFlowChart : kInFlowChart;
  }
  if (backdrop.HasAttr(attr::kColor)) return elsewhere;
  const bool is_colored = range.block.StateGetItemCount() <= kLongBlock && range.block.BackdropShowsColor();
  return is_colored ? elsewhere : kOnBox;
}

// ---- The gaps within the range

// How much white space two lines of a paragraph may have between them, in line heights. Where it exceeds a
// line height by no more than kHardlyWider, only the first limit counts.
constexpr float kWidestGap = 2.2f, kWidestBetweenLatinLines = 1.4f, kWidestBetweenOthers = 1.8f;
constexpr float kHardlyWider = 6.5f;  // points

// Several words without room for the next one, which is no beginning.
bool ReadsOn(const LineBreak& b) {
  return b.above.IsWrappedBefore(b.line) && b.above.run_text.find(u' ') != b.above.run_text.npos &&
         b.line.BeginsWith(base::CharClass::LowerLetter);
}

// Between lines of text. 0 for a low line, such as a rule.
float StepOfHeight(const Line& above, const Line& line) {
  constexpr float kLowLine = 5;  // points
  return above.line_height > kLowLine && line.line_height > kLowLine
             ? std::fabs(above.line_height - line.line_height)
             : 0;
}

// By how much a gap may exceed the mean, in line heights.
float AllowedUnevenness(const RangeFacts& range) {
  if (range.mean_gap > 1.3f * range.mean_height) return 0.22f;
  if (range.mean_gap < 2) return 0.32f;
  return range.mean_gap < 3.6f ? 0.25f : 0.2f;
}

// The white space below a line without "g" or "p" is wider, though the lines stand evenly.
bool AreBaselinesEven(const RangeFacts& range) {
  constexpr float kEven = 0.05f;  // of the line height
  float least = kNaN, most = kNaN;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const float step = range.block.BaselineDistance(i);
    if (std::isnan(step)) return false;
    if (!(least <= step)) least = step;
    if (!(most >= step)) most = step;
  }
  return most - least < kEven * range.mean_height;
}

// With the last gap of the range, by which the lines below are judged.
struct RangeGaps {
  bool are_uneven = false;
  float last = 0;  // without the room that a figure takes up
  bool last_is_wrapped = false;
  float widest = 0;
};

RangeGaps MeasureGaps(const RangeFacts& range) {
  constexpr float kLooseUnevenness = 0.35f, kNarrowBlock = 140, kWidestBetweenLabels = 0.8f;
  const float height = range.mean_height, mean = std::max(range.mean_gap, 0.0f);
  const float widest_allowed = WidestGapOnBackdrop(range, kWidestGap);
  const bool may_be_labels =
      10 * height > range.block.LengthOfBlock() && height < 13 && range.block.StateGetItemCount() >= 6;
  const float unevenness = AllowedUnevenness(range);

  std::optional<bool> are_baselines_even;
  RangeGaps gaps;
  for (int i = range.lines.begin + 1; i < range.lines.end && !gaps.are_uneven; ++i) {
    const LineBreak b(range.block, i);
    const bool is_wrapped = b.above.IsWrappedBefore(b.line), is_last = i == range.lines.end - 1;
    float gap = GapBefore(range, i);
    gaps.last = gap;
    gaps.widest = std::max(gaps.widest, gap);
    gaps.last_is_wrapped = is_wrapped;
    if (b.line.has_figure_child) gap += (b.line.line_height - b.line.font_size) / 2;

    const float widest = is_wrapped                                ? kWidestGap
                         : b.above.latin_only && b.line.latin_only ? kWidestBetweenLatinLines
                                                                   : kWidestBetweenOthers;
    gaps.are_uneven = (gap - height > kHardlyWider && gap > widest * height) ||
                      gap > widest_allowed * height ||
                      (may_be_labels && gap > kWidestBetweenLabels * height && !ReadsOn(b));
    if (mean <= 0) {
      gaps.are_uneven |= std::fabs(gap - mean) > 0.2f * height;
      continue;
    }
    const bool is_abstract = i == range.lines.begin + 1 && b.above.text.starts_with(u"abstract");
    const bool is_excused = is_abstract || (is_wrapped && gap - mean < kLooseUnevenness * height);
    if (gap - mean > unevenness * height && !is_excused) {
      if (!are_baselines_even) are_baselines_even = AreBaselinesEven(range);
      gaps.are_uneven |= !*are_baselines_even;
    }
    const char16_t last_char = b.above.run_text.empty() ? u'\0' : b.above.run_text.back();
    gaps.are_uneven |= is_last && range.lines.end == range.block.StateGetItemCount() &&
                       range.block.LengthOfBlock() < kNarrowBlock && !IsNumberSeparatorChar(last_char) &&
                       StepOfHeight(b.above, b.line) > 1.1f && gaps.last > 0.9f * height &&
                       !(is_wrapped && range.Count() > 2 && AreBaselinesEven(range)) &&
                       b.line.text.size() > 4;
  }
  return gaps;
}

// ---- The lines around the range

// By how much the last gap may exceed the one below it, in line heights.
float AllowedStepBelow(const RangeFacts& range, const Line& next, bool last_is_wrapped) {
  const Line& last = range.Last();
  const Line& above = range.At(range.lines.end - 2);
  const float height = range.mean_height;
  const float sign = range.block.frame.Sign(kLineStart);
  const float reach = (last.line_end - above.line_end) * sign,
              next_reach = (next.line_end - last.line_end) * sign;
  const bool is_further_in =
      last.indent_level >= 0 && next.indent_level >= 0 && last.indent_level < next.indent_level;
  const float height_step = StepOfHeight(above, last);
  const float next_height_step = std::fabs(next.line_height - last.line_height);

  float allowed = 0.2f;
  if (!next.same_style_as_previous || next.HasLabels()) allowed = 0.3f;
  if (range.Count() == 2 || is_further_in) allowed = 0.4f;
  if (next_reach < 0 && -next_reach >= 3 * height) {
    allowed = 0.38f;
  } else if (next_reach >= 3 * height && next_reach - std::fabs(reach) > 3 * height) {
    allowed = is_further_in ? 0.7f : 0.5f;
  }
  if (next_height_step > height_step && height_step < 0.15f * height &&
      (next_height_step - height_step > 0.39f * height || last.end_indent > 6 * height)) {
    allowed = 0.65f;
  }
  if (height_step - next_height_step > 5 && next_height_step < 0.5f && last.end_indent > 10 * height)
    allowed = 0.62f;
  if (last.ends_with_sentence_mark && last.end_indent > 1.5f * height && last_is_wrapped) allowed = 1;
  return allowed;
}

// Whether the last line is closer to the one below the range than to the one above it.
bool LastLineBelongsBelow(const RangeFacts& range, const RangeGaps& gaps) {
  const CJXQDFLR_TextBlockProcessorState& block = range.block;
  const int below = range.lines.end;
  if (below >= block.segment_lines.end) return false;
  const float height = range.mean_height;
  const Line* next = block.StateGetItem(below);
  const bool is_full = range.edition() == Edition::Full;
  if (next && next->is_rule_line) return false;
  if (is_full) {
    const bool is_close = gaps.last < height / 2;
    if (!next || next->is_caption_number_line) return false;
    if (is_close && range.Count() == 2 && range.First().is_option_label) return false;
    if (is_close && !range.Last().HasOptions() && next->HasOptions()) return false;
    const bool is_small = height > next->line_height && height > next->bbox.Width();
    if (is_small && (next->start_indent > 15 * height || next->line_end > 15 * height)) return false;
  }
  if (!next) return false;
  const float allowed = AllowedStepBelow(range, *next, gaps.last_is_wrapped) * height;
  return gaps.last - GapBefore(range, below) > allowed &&
         block.CentreDistance(below - 1) - block.CentreDistance(below) > allowed;
}

bool FirstLineBelongsAbove(const RangeFacts& range) {
  const CJXQDFLR_TextBlockProcessorState& block = range.block;
  const int first = range.lines.begin;
  const float allowed = 0.5f * range.mean_height, even = 0.1f * range.mean_height;
  // Below a list that is set closer, the first line of widely spaced text is as far from the second as that
  // is from the third.
  const auto is_spaced_text = [&] {
    return first + 2 < block.segment_lines.end && block.ReadsOn(first + 1) && block.ReadsOn(first + 2) &&
           FloatNearlyEqual(block.CentreDistance(first + 1), block.CentreDistance(first + 2), even);
  };
  return first > block.segment_lines.begin && !is_spaced_text() &&
         block.LineGapBefore(first + 1) - block.LineGapBefore(first) > allowed &&
         block.CentreDistance(first + 1) - block.CentreDistance(first) > allowed;
}

bool HasWideGapsInSlantedText(const RangeFacts& range) {
  if (!range.block.is_slanted) return false;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    if (std::fabs(range.block.LineGapBefore(i)) > 0.6f * range.At(i).font_size) return true;
  }
  return false;
}

bool AreTwoLinesOfBlockApart(const RangeFacts& range, const RangeGaps& gaps) {
  return range.Count() == 2 && range.IsWholeBlock() && gaps.widest > 1.8f * range.mean_height;
}

constexpr Rule<bool(const RangeFacts&, const RangeGaps&)> kSpacingVetoes[] = {
    {"the gaps are uneven, or wide",
     [](const RangeFacts&, const RangeGaps& gaps) { return gaps.are_uneven; }},
    {"the two lines of the block are far apart", AreTwoLinesOfBlockApart},
    {"wide gaps in slanted text",
     [](const RangeFacts& range, const RangeGaps&) { return HasWideGapsInSlantedText(range); }},
    {"its last line is closer to the next", LastLineBelongsBelow},
    {"its first line is closer to the one above",
     [](const RangeFacts& range, const RangeGaps&) { return FirstLineBelongsAbove(range); }},
};

constexpr RangeVeto kBackdropVeto[] = {{"only some lines lie on the box behind", LeavesBackdrop}};

}  // namespace

bool IsRefusedBySpacing(const RangeFacts& range) {
  const CJXQDFLR_RecognizeContext& context = *range.block.context;
  return AnyOf(context, kBackdropVeto, range) || AnyOf(context, kSpacingVetoes, range, MeasureGaps(range));
}

}  // namespace layout
