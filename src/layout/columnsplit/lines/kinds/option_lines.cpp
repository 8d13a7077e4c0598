// The labels tell: A, B, C along a line, down a stack, or column by column over two lines.

#include "layout/columnsplit/lines/kinds/option_lines.h"

#include <functional>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/kinds/labels.h"
#include "layout/columnsplit/lines/kinds/line_pieces.h"
#include "layout/framework/characters/character_sets.h"

namespace layout::ColumnSplit {
namespace {

using Options = std::vector<TextSegment>;

// Reads lines with one label pattern. What it has read is kept, since each line is compared with its
// neighbours.
class OptionReader {
 public:
  OptionReader(const ColumnContext& context, LabelPattern* pattern)
      : context_(context), pattern_(pattern), options_(context.lines.size()) {}

  // The empty check comes first because both tests read the first option without asking whether
  // there is one.
  bool IsOptionLine(const ColumnTextLine& line) {
    const Options& options = OptionsOf(line);
    return !options.empty() && (IsOptionRow(line, options) || IsOptionInStack(line, options));
  }

 private:
  // The reference stays good while other lines are read, since the vector gets its full size in
  // the constructor and never grows. IsOptionRow relies on this when it holds the options of three
  // lines at once.
  const Options& OptionsOf(const ColumnTextLine& line) {
    std::optional<Options>& options = options_[line.index];
    if (!options) options = Read(line);
    return *options;
  }
  // A missing neighbour reads as a line without options, so callers need no null check of their
  // own.
  const Options& OptionsOf(const ColumnTextLine* line) {
    static const Options kNone;
    return line ? OptionsOf(*line) : kNone;
  }

  // All pieces must have a label, or the first alone. The lite edition does not look beyond the first where
  // there are many.
  Options Read(const ColumnTextLine& line) const {
    constexpr PerEdition<size_t> kLeastPieces{.full = 1, .lite = 2};
    constexpr size_t kMaxInRow = 4;
    const std::vector<LineItem> pieces = SplitAtWideGaps(line);
    // In the lite edition a line that is a single piece has no options, so it can neither be one
    // of a stack nor support its neighbours.
    if (pieces.size() < kLeastPieces[context_.edition()]) return {};
    Options first = ReadLabels({pieces.data(), 1}, pattern_);
    if (context_.edition() == Edition::Lite && pieces.size() > kMaxInRow) return first;
    if (Options all = ReadLabels(pieces, pattern_); !all.empty()) return all;
    // Labels on some pieces only are taken for chance. With labels on pieces 1 and 3 of three,
    // nothing is kept; with a label on piece 1 alone, that one option is kept.
    const bool has_another = std::any_of(pieces.begin() + 1, pieces.end(), [&](const LineItem& piece) {
      return pattern_(piece.text).has_value();
    });
    if (has_another) first.clear();
    return first;
  }

  bool AreConsecutive(const Options& upper, const Options& lower) const {
    Options both = upper;
    both.insert(both.end(), lower.begin(), lower.end());
    return AreLabelsConsecutive(both, context_.edition());
  }

  bool IsOptionRow(const ColumnTextLine& line, const Options& options) {
    const Options& above = OptionsOf(NeighbourLine(context_, line, Neighbour::kBefore));
    const Options& below = OptionsOf(NeighbourLine(context_, line, Neighbour::kAfter));
    // Labels that do not run on along the line may run down the columns, as in A C over B D. Then
    // one neighbour must continue them, either below or above.
    if (!AreLabelsConsecutive(options, context_.edition())) {
      if (!AreLabelsContinuedVertically(options, below) && !AreLabelsContinuedVertically(above, options)) {
        return false;
      }
      line.options_go_on_below = true;
    }
    // The first option is not asked for its mark. With a single option the range is empty, and the
    // test passes.
    if (std::all_of(options.begin() + 1, options.end(), std::mem_fn(&TextSegment::has_delimiter)))
      return true;

    // Letters without a mark may be any text. Options then stand in the same columns as those of one
    // neighbour, or of both.
    const bool fits_above = !above.empty() && AreSegmentsAligned(above, options);
    const bool fits_below = !below.empty() && AreSegmentsAligned(options, below);
    // At the top or bottom of the lines only one neighbour can confirm the columns. Elsewhere two
    // options must fit exactly one side, as A B over C D does, while three or four must fit both
    // sides or neither.
    if (!NeighbourLine(context_, line, Neighbour::kBefore)) return fits_below;
    if (!NeighbourLine(context_, line, Neighbour::kAfter)) return fits_above;
    if (options.size() == 2) return fits_above != fits_below;
    return options.size() <= 4 && fits_above == fits_below;
  }

  // Options are paired by position, up to the length of the shorter line. A C over B D gives the
  // pairs A-B and C-D; one pair alone is not enough.
  bool AreLabelsContinuedVertically(const Options& upper, const Options& lower) const {
    const size_t count = std::min(upper.size(), lower.size());
    for (size_t i = 0; i < count; ++i) {
      if (!AreConsecutive({upper[i]}, {lower[i]})) return false;
    }
    return count >= 2;
  }

  bool AreSegmentsAligned(const Options& upper, const Options& lower) const {
    return (upper.size() == lower.size() && StandInSameColumns(upper, lower)) || AreConsecutive(upper, lower);
  }
  // Both lists run from left to right, so the partner only moves forward. Each upper option is
  // compared with the first lower one that does not end before it.
  bool StandInSameColumns(const Options& upper, const Options& lower) const {
    const float tolerance = 0.2f * GetContextMinUnit(context_);
    auto partner = lower.begin();
    return std::ranges::all_of(upper, [&](const TextSegment& option) {
      while (partner != lower.end() && partner->extent.hi < option.extent.lo) ++partner;
      return partner != lower.end() && partner->extent.lo <= option.extent.hi &&
             RangesWithinDistance(partner->extent, option.extent, tolerance, Align::StartsOrEnds);
    });
  }

  bool IsOptionInStack(const ColumnTextLine& line, const Options& options) {
    if (options.size() != 1 || options[0].text.size() != 1 || !IsListMarkerLeadChar(options[0].text[0]) ||
        !LineHasRObjSucInlineGap(context_, line)) {
      return false;
    }
    Options stack;
    // For a null neighbour the list is empty, which keeps the pointer from being followed in the
    // second half of the condition.
    const auto add = [&](const ColumnTextLine* other) {
      const Options& more = OptionsOf(other);
      if (!more.empty() && LineHasRObjSucInlineGap(context_, *other)) {
        stack.insert(stack.end(), more.begin(), more.end());
      }
    };
    // Before, itself, after: the order matters, because the labels are tested as one sequence.
    add(NeighbourLine(context_, line, Neighbour::kBefore));
    stack.push_back(options[0]);
    add(NeighbourLine(context_, line, Neighbour::kAfter));
    return AreLabelsConsecutive(stack, context_.edition());
  }

  const ColumnContext& context_;
  LabelPattern* const pattern_;
  // No value means the line has not been read yet; an empty list means it was read and has no
  // options.
  std::vector<std::optional<Options>> options_;  // by line
};

// Each pattern has its own reader and its own memory, so a row or a stack is never pieced together
// from labels of different patterns.
struct OptionReaders {
  explicit OptionReaders(const ColumnContext& context)
      : readers{{context, ReadBracketedLetter}, {context, ReadMarkedLabel}, {context, ReadClosedLabel}} {}

  OptionReader readers[3];
};

}  // namespace

bool IsOptionLine(const ColumnContext& context, const ColumnTextLine& line) {
  if (line.index < 0) return false;  // part of a line, which has no neighbours
  // The readers stay in the context between calls, so a line already read as a neighbour is not
  // split and matched again when its own turn comes.
  return AskOnce(context, line.kinds, LineKind::kOptions, [&] {
    return std::ranges::any_of(context.Keep<OptionReaders>().readers,
                               [&](OptionReader& reader) { return reader.IsOptionLine(line); });
  });
}

MatchCount CountOptionLines(const ColumnContext& context, std::span<const ColumnTextLine> lines) {
  MatchCount count{.total = static_cast<int>(lines.size())};
  for (const ColumnTextLine& line : lines) count.matched += IsOptionLine(context, line);
  return count;
}

}  // namespace layout::ColumnSplit
