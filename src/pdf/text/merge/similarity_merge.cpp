/*
 * Builds text blocks from objects that look alike. Objects are first strung into lines, each of
 * which gets an average font size and a style. Lines are then gathered downwards into blocks as
 * long as style, distance and separators allow it. Both steps go through their input once in the
 * given order, so that order decides what is joined.
 */
#include "pdf/text/merge/similarity_merge.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "pdf/page/text_object.h"
#include "pdf/text/merge/block_building.h"
#include "pdf/text/merge/line_building.h"
#include "pdf/text/merge/merge_geometry.h"

namespace {

constexpr int kGreatestSizeStep = 1;     // in whole points
constexpr float kGreatestGap = 5;        // in the block's usual gaps
constexpr float kClosingOverlap = 0.2f;  // a line of another style this much under the block ends it
constexpr float kSameCentre = 0.1f;      // points

pdf::TextLineStyle StyleOf(const TextBoxLine& line) {
  return {
      .font_size = base::ToIntClamped(line.average_font_size),
      .bold = std::ranges::all_of(line.objects, [](const auto& attr) { return attr->object->IsBold(); }),
      .italic = std::ranges::all_of(line.objects, [](const auto& attr) { return attr->object->IsItalic(); })};
}

// A single line would always be centred in its own block, so it counts as left first. Lines of
// equal width pass both tests below and come out as centred.
pdf::BlockAlignment AlignmentOf(const TextBoxBlock& block) {
  const auto is_centred = [&](const TextBoxLine& line) {
    return std::abs(line.rect.Center().x - block.rect.Center().x) < kSameCentre;
  };
  const auto is_flush_right = [&](const TextBoxLine& line) {
    return std::abs(line.rect.right - block.rect.right) < line.average_font_size / 2;
  };
  if (block.lines.size() == 1) return pdf::BlockAlignment::Left;
  if (std::ranges::all_of(block.lines, is_centred)) return pdf::BlockAlignment::Centred;
  return std::ranges::all_of(block.lines, is_flush_right) ? pdf::BlockAlignment::Right
                                                          : pdf::BlockAlignment::Left;
}

bool IntrudesOnAny(std::span<const TextBoxBlock> blocks, const CJXQ_FloatRect& grown) {
  const auto intrudes = [&](const TextBoxLine& line) { return pdf::Intrudes(line.rect, grown); };
  return std::ranges::any_of(blocks, [&](const TextBoxBlock& block) {
    return pdf::OverlapBothWays(block.rect, grown, 0) &&
           (pdf::Intrudes(block.rect, grown) || std::ranges::any_of(block.lines, intrudes));
  });
}

}  // namespace

bool CPDFSDK_SimilarityMerge::ContinuesLine(const TextBoxLine& line, const TextObjAttr& next) const {
  // A text of several items that covers the line is a print over it, not its continuation; a
  // single item is let through.
  const bool overprints =
      line.rect.HorizontalOverlapAtLeast(next.box, pdf::kCoveringOverlap) && next.object->CountItems() > 1;
  return pdf::ContinuesRow(line.rect, next.box) && !overprints &&
         FontSizeCompatible(*line.objects.back(), next) && !SeparatorBetween(line.rect, next.box);
}

std::vector<TextBoxLine> CPDFSDK_SimilarityMerge::MergeObjectsIntoLines(const pdf::TextGroup& group) {
  std::vector<TextBoxLine> lines;
  for (const auto& attr : group) {
    // Only the latest line can grow, so objects of one line must follow each other in the group.
    const bool continues = !lines.empty() && ContinuesLine(lines.back(), *attr);
    pdf::AppendToLine(continues ? lines.back() : lines.emplace_back(), attr);
  }
  for (TextBoxLine& line : lines) {
    // The style takes its font size from this average, so it has to be set first.
    line.average_font_size = pdf::AverageFontSize(line.objects);
    line.style = StyleOf(line);
  }
  return lines;
}

// Slant does not matter: a quotation in italics belongs to its text.
bool CPDFSDK_SimilarityMerge::IsStyleSimilar(const TextBoxBlock& block, float gap_sum,
                                             const TextBoxLine& line) const {
  // Comparing with the first line keeps sizes from drifting: after 10 and 11, a line of 12 is
  // refused.
  const pdf::TextLineStyle& style = block.lines.front().style;
  if (std::abs(style.font_size - line.style.font_size) > kGreatestSizeStep || style.bold != line.style.bold)
    return false;
  if (pdf::ShareRow(block.rect, line.rect) || pdf::HorizontalGap(block.rect, line.rect) > 0) return false;

  // Gaps of 2 and 4 make a usual gap of 3, so the next line may be up to 15 below. A single line
  // has no gap yet, and the greater height stands in.
  const float usual_gap = block.lines.size() > 1 ? gap_sum / static_cast<float>(block.lines.size() - 1)
                                                 : std::max(block.rect.Height(), line.rect.Height());
  // Where lines touch or overlap, the usual gap is 0 and tells nothing, so distance is not tested.
  const bool is_near = usual_gap <= 0 || block.rect.bottom - line.rect.top <= kGreatestGap * usual_gap;
  return is_near && !SeparatorBetween(block.rect, line.rect);
}

std::vector<TextBoxBlock> CPDFSDK_SimilarityMerge::MergeLinesIntoBlocks(std::span<const TextBoxLine> lines) {
  pdf::FreeLines free(lines);
  std::vector<TextBoxBlock> blocks;
  for (size_t first = 0; first < lines.size(); ++first) {
    if (free.IsTaken(first)) continue;
    free.Take(first);
    TextBoxBlock block;
    block.AppendLine(lines[first]);
    float gap_sum = 0;

    // This also stops at unlike lines that lie under the block, so that the loop can end there
    // instead of reaching past them.
    const auto joins_or_ends = [&](size_t number) {
      return block.rect.HorizontalOverlapAtLeast(lines[number].rect, kClosingOverlap) ||
             IsStyleSimilar(block, gap_sum, lines[number]);
    };
    // Computed anew for each search, since the block may have become wider.
    const auto column = [&] { return CJXQ_FloatRect{block.rect.left, block.rect.right, -FLT_MAX, FLT_MAX}; };
    for (std::optional next = first; (next = free.FindFirst(column(), *next, joins_or_ends));) {
      const TextBoxLine& line = lines[*next];
      const CJXQ_FloatRect grown = pdf::United(block.rect, line.rect);
      // The line stays free here and can begin or join a later block.
      if (!IsStyleSimilar(block, gap_sum, line) || free.IsAnyInTheWay(block.rect, *next) ||
          IntrudesOnAny(blocks, grown))
        break;
      free.Take(*next);
      // Must come before the line is appended, while the last line is still the one above.
      // Overlapping lines count as a gap of 0.
      gap_sum += std::max(0.0f, block.lines.back().rect.bottom - line.rect.top);
      block.AppendLine(line);
    }
    block.SetAlignment(AlignmentOf(block));
    blocks.push_back(std::move(block));
  }
  return blocks;
}
