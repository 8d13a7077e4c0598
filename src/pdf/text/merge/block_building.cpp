// Stacks lines into blocks.

#include "pdf/text/merge/block_building.h"

#include <algorithm>
#include <cfloat>
#include <numeric>

#include "pdf/page/text_object.h"
#include "pdf/text/merge/first_words.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/merge/paragraph_split.h"
#include "pdf/text/merge/text_box_merge.h"

namespace {

constexpr float kSameColumnOverlap = 0.5f;
constexpr float kIntrudingOverlap = 0.2f;
constexpr size_t kOutlierDivisor = 5;  // a fifth of the gaps at either end does not count

// Some fonts claim so much height that each line reaches into the next ones. Then only its ink counts.
CJXQ_FloatRect BodyOf(const TextBoxLine& line) {
  // At size 10, a line up to 14.5 high keeps its box.
  constexpr float kTallest = 1.45f;  // in font sizes
  CJXQ_FloatRect body = line.rect;
  if (line.objects.empty() || body.Height() <= kTallest * line.average_font_size) return body;
  CJXQ_FloatRect ink;
  for (const auto& attr : line.objects) ink.UnionNonEmpty(attr->ink_box);
  if (ink.IsEmpty()) return body;
  // Ink can only cut the box down, not extend it. Left and right stay as they are.
  body.bottom = std::max(body.bottom, ink.bottom);
  body.top = std::min(body.top, ink.top);
  return body;
}

// A great letter above the line's beginning, with the text's first lines beside it.
bool IsDropCap(const TextBoxLine& letter, const TextBoxLine& line) {
  constexpr float kLeastSize = 1.5f, kSameEdge = 0.5f;  // in font sizes of the line
  // For a line of size 10, the letter must be larger than 15 and its left edge less than 5 away.
  // It must be a single object with a single item.
  return letter.objects.size() == 1 && letter.objects[0]->object->CountItems() == 1 &&
         letter.average_font_size > kLeastSize * line.average_font_size &&
         std::abs(letter.rect.left - line.rect.left) < kSameEdge * line.average_font_size;
}

std::vector<CJXQ_FloatRect> RectsOf(std::span<const TextBoxLine> lines) {
  std::vector<CJXQ_FloatRect> rects;
  for (const TextBoxLine& line : lines) rects.push_back(line.rect);
  return rects;
}

std::vector<CJXQ_FloatRect> BodiesOf(std::span<const TextBoxLine> lines) {
  std::vector<CJXQ_FloatRect> bodies;
  for (const TextBoxLine& line : lines) bodies.push_back(BodyOf(line));
  return bodies;
}

// A separator that was typed.
bool IsRowOfDashes(const TextBoxLine& line) {
  constexpr std::u16string_view kDashes = u"-_\u2013\u2014\u2500";
  constexpr size_t kFewest = 5;
  const auto is_dashes = [&](const pdf::LineWord& word) {
    return word.text.find_first_not_of(kDashes) == word.text.npos;
  };
  // The first word settles it for ordinary lines, before all words are gone through.
  if (!is_dashes(pdf::FindFirstWord(line))) return false;
  size_t dashes = 0;
  for (const pdf::LineWord& word : pdf::WordsOf(line)) {
    if (!is_dashes(word)) return false;
    // Counted over all words, so "-- ---" reaches the five signs that are needed.
    dashes += word.text.size();
  }
  return dashes >= kFewest;
}

// Other texts stand between two separators, even if none of these belongs to the block.
bool AreSeparators(const TextBoxLine& line, const TextBoxLine& next) {
  return IsRowOfDashes(line) && IsRowOfDashes(next);
}

// A piece of the block's last row becomes part of that line.
void AddToBlock(TextBoxBlock& block, const TextBoxLine& line) {
  // The block must already have a line.
  TextBoxLine& last = block.lines.back();
  // A line that does not continue the row is appended as a line of its own.
  if (!pdf::ContinuesRow(last.rect, line.rect)) return block.AppendLine(line);
  last.rect.Union(line.rect);
  last.objects.insert(last.objects.end(), line.objects.begin(), line.objects.end());
  last.decorations.insert(last.decorations.end(), line.decorations.begin(), line.decorations.end());
  last.fonts.insert(line.fonts.begin(), line.fonts.end());
  // AppendLine is not called on this path, so the block's box has to be widened here. The next
  // search and the gap test start from it.
  block.rect.Union(line.rect);
}

}  // namespace

namespace pdf {

bool Intrudes(const CJXQ_FloatRect& other, const CJXQ_FloatRect& block) {
  return OverlapBothWays(other, block, kIntrudingOverlap);
}

// The obstacles are copied from the bodies, which must therefore be declared and built first. Free
// lines are indexed by their full boxes, obstacles by the reduced ones. The lines are only viewed
// and must outlive this object.
FreeLines::FreeLines(std::span<const TextBoxLine> lines)
    : lines_(lines), bodies_(BodiesOf(lines)), free_(RectsOf(lines)), obstacles_(bodies_) {}

// The line leaves both indexes. A twin in exactly the same place stops being an obstacle, since it
// would otherwise block the growth of the block that covers it, but it stays free and can still be
// taken.
void FreeLines::Take(size_t line) {
  free_.Remove(line);
  const CJXQ_FloatRect& rect = lines_[line].rect;
  // Also matches the line itself. Each round removes what it found, so the loop ends.
  const auto is_equal = [&](size_t other) { return FloatPointsNearlyEqual(lines_[other].rect, rect); };
  while (const std::optional<size_t> twin = obstacles_.FindFirst(rect, 0, is_equal)) obstacles_.Remove(*twin);
}

bool FreeLines::IsAnyInTheWay(const CJXQ_FloatRect& block, size_t line) const {
  // Tests the box that the block would have after taking the line, so a line between the two is
  // caught even if it touches neither.
  const CJXQ_FloatRect grown = United(block, bodies_[line]);
  const auto intrudes = [&](size_t other) {
    // The candidate is not taken yet and still among the obstacles, so it has to be left out by
    // number.
    return other != line && Intrudes(bodies_[other], grown) && !IsDropCap(lines_[other], lines_[line]);
  };
  return obstacles_.FindFirst(grown, 0, intrudes).has_value();
}

}  // namespace pdf

// In columns side by side whose lines are not level, the next line on the page is one of another column.
pdf::LineSpacing MedianLineGap(std::span<const TextBoxLine> lines) {
  // Beside each other means on one row, or overlapping in height with a gap between them sideways.
  const auto are_beside = [](const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
    return pdf::ShareRow(a, b) ||
           (std::min(a.top, b.top) > std::max(a.bottom, b.bottom) && pdf::HorizontalGap(a, b) > 0);
  };
  const pdf::BoxIndex index(RectsOf(lines));
  pdf::LineSpacing spacing;
  std::vector<float> gaps;
  for (size_t i = 0; i + 1 < lines.size(); ++i) {
    const CJXQ_FloatRect& line = lines[i].rect;
    // Starts from 1 and adds one for each step to a new row. It equals the number of lines only if
    // no two neighbours in the list stand side by side.
    spacing.rows += !are_beside(line, lines[i + 1].rect);
    const auto is_below = [&](size_t other) {
      // A negative gap means that the two overlap sideways, as lines of one column do.
      return pdf::HorizontalGap(line, lines[other].rect) < 0 && !pdf::ShareRow(line, lines[other].rect);
    };
    // The region is as wide as the line and open downwards. The search starts behind the line and
    // returns the first match in list order.
    const std::optional<size_t> next =
        index.FindFirst({line.left, line.right, -FLT_MAX, line.top}, i + 1, is_below);
    const float gap = next ? line.bottom - lines[*next].rect.top : 0;
    // Lines that touch or overlap, and those with nothing below, do not enter the average.
    if (gap > 0) gaps.push_back(gap);
  }
  // The limit stays 0 then, so only lines that touch or overlap can be stacked.
  if (gaps.empty()) return spacing;
  std::ranges::sort(gaps);
  // Of 12 gaps, 2 are dropped at either end and 8 remain. Below 5 gaps none is dropped, and at
  // least one always remains to divide by.
  const size_t outliers = gaps.size() / kOutlierDivisor;
  const std::span<const float> usual = std::span(gaps).subspan(outliers, gaps.size() - 2 * outliers);
  // Gaps of 3, 4 and 5 give a limit of 8.
  spacing.gap_limit =
      2 * std::accumulate(usual.begin(), usual.end(), 0.0f) / static_cast<float>(usual.size());
  return spacing;
}

// `model` is the line of the block that the new one must go with.
bool CPDFSDK_TextBoxMerge::CanJoinBlock(const CJXQ_FloatRect& block, const TextBoxLine& model,
                                        const TextBoxLine& line, float gap_limit) const {
  // With the block's bottom at 500 and a limit of 8, a line whose top is at 495 passes and one at
  // 490 does not. A line level with the block passes here as well.
  if (block.bottom - line.rect.top - gap_limit >= FLT_EPSILON) return false;
  if (!line.rect.HorizontalOverlapAtLeast(block, kSameColumnOverlap)) return false;
  // Font size and drawing order can be compared only if both lines have objects.
  if (!model.objects.empty() && !line.objects.empty()) {
    if (!FontSizeCompatible(*model.objects.back(), *line.objects.front())) return false;
    if (ObjectBetweenInContentOrder(*model.objects.front(), *line.objects.front())) return false;
  }
  return !SeparatorBetween(block, line.rect) && !RectListSeparates(block, line.rect);
}

// Needs lines that follow each other down one column: each is tried only against the latest block,
// and its model is that block's last line.
std::vector<TextBoxBlock> CPDFSDK_TextBoxMerge::StackOneColumn(std::span<const TextBoxLine> lines,
                                                               float gap_limit) const {
  std::vector<TextBoxBlock> blocks;
  for (const TextBoxLine& line : lines) {
    const bool joins = !blocks.empty() &&
                       CanJoinBlock(blocks.back().rect, blocks.back().lines.back(), line, gap_limit) &&
                       !AreSeparators(blocks.back().lines.back(), line);
    (joins ? blocks.back() : blocks.emplace_back()).AppendLine(line);
  }
  return blocks;
}

// Each block grows downwards from its first line until it would swallow a line that is not its own.
std::vector<TextBoxBlock> CPDFSDK_TextBoxMerge::StackColumns(std::span<const TextBoxLine> lines,
                                                             float gap_limit) const {
  pdf::FreeLines free(lines);
  std::vector<TextBoxBlock> blocks;
  for (size_t first = 0; first < lines.size(); ++first) {
    // Lines that an earlier block took are passed over, so each line ends up in exactly one block.
    if (free.IsTaken(first)) continue;
    free.Take(first);
    TextBoxBlock& block = blocks.emplace_back();
    block.AppendLine(lines[first]);

    const auto fits = [&](size_t number) {
      const CJXQ_FloatRect &last = block.lines.back().rect, &rect = lines[number].rect;
      // A line printed over the block's last one is not its continuation. It stays free and begins
      // or joins another block.
      const bool overprints =
          pdf::ShareRow(last, rect) && last.HorizontalOverlapAtLeast(rect, pdf::kCoveringOverlap);
      // The block's first line is the model throughout, while separators are compared with the
      // last line.
      return !overprints && CanJoinBlock(block.rect, lines[first], lines[number], gap_limit) &&
             !AreSeparators(block.lines.back(), lines[number]);
    };
    // Computed anew for each search, because the block's box grows. It reaches slightly further
    // than the limit, and CanJoinBlock tests the exact gap.
    const auto reach = [&] {
      return CJXQ_FloatRect{block.rect.left, block.rect.right, block.rect.bottom - gap_limit - 1, FLT_MAX};
    };
    // Each search goes on from the line taken last, so the block only looks forward in the list.
    // Lines that did not fit are left for later blocks.
    for (std::optional next = first; (next = free.FindFirst(reach(), *next, fits));) {
      // Ends the block instead of trying lines further down, which would enclose the obstacle as
      // well. This must be asked before the line is taken.
      if (free.IsAnyInTheWay(block.rect, *next)) break;
      free.Take(*next);
      AddToBlock(block, lines[*next]);
    }
  }
  return blocks;
}

std::vector<TextBoxBlock> CPDFSDK_TextBoxMerge::MergeLinesIntoBlocks(std::span<const TextBoxLine> lines) {
  const pdf::LineSpacing spacing = MedianLineGap(lines);
  // As many rows as lines means a single column, where the simple way will do. Without lines the
  // counts differ, and StackColumns returns no blocks.
  std::vector<TextBoxBlock> blocks = spacing.rows == lines.size() ? StackOneColumn(lines, spacing.gap_limit)
                                                                  : StackColumns(lines, spacing.gap_limit);
  // Outside reading mode blocks are split by alignment. In reading mode they are split only if
  // paragraphs are asked for, by the signs of a start or an end.
  if (!HasMode(pdf::merge_mode::kReading)) {
    SplitBlocksByAlignment(blocks);
  } else if (HasMode(pdf::merge_mode::kParagraphs)) {
    SplitBlocksByAlignment(blocks, pdf::ParagraphSigns::StartOrEnd);
  }
  return blocks;
}
