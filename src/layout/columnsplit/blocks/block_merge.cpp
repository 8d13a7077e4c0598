/*
 * Joins column blocks into one, either a single pair or a whole list. Both entry points go through
 * MergeUnmeasured, which splits the two blocks into pieces if one of them is split already, then
 * joins phrases, content, pieces and flags in that order. Covered lengths of bands and of joined
 * pieces stay at a marker value meanwhile, and MeasureJoined replaces it before a result is handed
 * out. A long list can keep its joined beginning in a JoinedStart for later calls.
 */
#include "layout/columnsplit/blocks/block_merge.h"

#include <algorithm>

#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/neighbour_joins.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/text_line.h"

namespace layout::ColumnSplit {
namespace {

// A band's length is only asked for once all is joined. To add it up after each of many lines would take
// longer than the joins.
constexpr float kNotMeasured = -1;

// The marker is assigned, never computed, so the exact comparison of floats holds.
void MeasureIfNeeded(ColumnBlock& block) {
  if (block.covered_length == kNotMeasured) block.covered_length = block.profile.TotalLength();
}

// What holds for whole blocks and for their pieces, but for the covered length.
void MergeContent(ColumnBlock& target, const ColumnBlock& source) {
  target.divided.reset();
  target.profile.AddAll(source.profile);
  target.text_profile.AddAll(source.text_profile);
  target.main_text_profile.AddAll(source.main_text_profile);
  target.graphic_profile.AddAll(source.graphic_profile);
  target.line_profile.AddAll(source.line_profile);

  target.extent.Union(source.extent);
  // Taken from the merged profile, so it must follow the AddAll above.
  target.cross_extent = target.profile.Extent();
  target.covered_length = kNotMeasured;
  target.index_range.Union(source.index_range);
  // Mean size weighted by characters: 30 at 10 points and 10 at 14 give (300 + 140) / 40 = 11. The
  // old count is still needed there, so char_count is set afterwards. Without characters the size
  // is 0.
  const int chars = target.char_count + source.char_count;
  target.font_size =
      chars > 0 ? (target.font_size * target.char_count + source.font_size * source.char_count) / chars : 0;
  target.char_count = chars;

  // Asked before Unite changes the target's kinds. Where the answer is known after the union, it
  // is yes only if both blocks were separate headers.
  const bool are_both_headers =
      target.kinds.IsYes(BlockKind::kSeparateHeader) && source.kinds.IsYes(BlockKind::kSeparateHeader);
  target.kinds.Unite(source.kinds);
  if (target.kinds.IsKnown(BlockKind::kSeparateHeader)) {
    target.kinds.Set(BlockKind::kSeparateHeader, are_both_headers);
  }

  // Must be asked before the Append below changes the target's list. If both blocks shared one
  // list for text and all elements, the result shares one again.
  const bool hold_only_text = target.text_elements.IsSharedWith(target.elements) &&
                              source.text_elements.IsSharedWith(source.elements);
  target.elements.Append(source.elements);
  if (hold_only_text) {
    target.text_elements = target.elements;
  } else {
    target.text_elements.Append(source.text_elements);
  }
  target.graphic_elements.Append(source.graphic_elements);
  target.line_elements.Append(source.line_elements);
}

// Phrases are told apart in bands only, and only once a rule has asked for them.
void MergeBlockPhraseProfiles(const ColumnContext& context, ColumnBlock& target, const ColumnBlock& source) {
  if (target.axis == Axis::X ||
      (!target.kinds.IsYes(BlockKind::kPhrase) && !source.kinds.IsYes(BlockKind::kPhrase))) {
    return;
  }
  // A block whose phrases were not collected yet gets them from its extent. That is why this runs
  // before MergeContent, which widens the target's extent.
  const auto phrases_of = [&](const ColumnBlock& block) {
    return block.phrase_profile.IsEmpty() ? CollectSpanPhraseSegments(context, block.extent)
                                          : block.phrase_profile;
  };
  target.phrase_profile = phrases_of(target);
  target.phrase_profile.AddAll(phrases_of(source));
}

// One piece for each range of the merged profile. A piece that no range holds is lost.
std::vector<ColumnBlock> MergePieces(const CJXQDFLR_RangeList& profile, Axis axis,
                                     std::vector<ColumnBlock> target,
                                     const std::vector<ColumnBlock>& source) {
  std::vector<ColumnBlock> merged(profile.Count());
  for (ColumnBlock& piece : merged) piece.axis = axis;
  // A valid extent marks a slot as filled. The first piece to arrive fills it, later ones are
  // merged in. Target pieces are moved; source pieces are const, so the same line copies them.
  const auto add = [&](auto& piece) {
    const int index = IndexOfRangeHolding(profile, piece.extent);
    if (index < 0) return;
    if (merged[index].extent.IsValid()) {
      MergeContent(merged[index], piece);
    } else {
      merged[index] = std::move(piece);
    }
  };
  for (ColumnBlock& piece : target) add(piece);
  for (const ColumnBlock& piece : source) add(piece);
  return merged;
}

// Pieces that were found to belong to one line, over both blocks.
void AddGroupedPieces(const ColumnContext& context, ColumnBlock& block) {
  // For columns only. A group must lie within the block on both axes; it then counts as covered in
  // the profiles of text and of all content.
  if (block.axis == Axis::Y) return;
  for (const CJXQDFLR_Rect& group : InLinePieceGroups(context, block.cross_extent)) {
    const CJXQDFLR_FloatRange across = Across(group, block.axis);
    if (!block.extent.Contains(Along(group, block.axis)) || !block.cross_extent.Contains(across)) continue;
    block.profile.InsertRange(across);
    block.text_profile.InsertRange(across);
    block.main_text_profile.InsertRange(across);
  }
}

// Leaves lengths to be measured.
void MergeUnmeasured(const ColumnContext& context, ColumnBlock& target, const ColumnBlock& source) {
  if (!source.extent.IsValid()) return;
  if (!target.extent.IsValid()) {
    target = source;
    return;
  }

  // The pieces are merged one by one, so both blocks need them or neither.
  if (IsDivided(target) || IsDivided(source)) {
    DivideBlock(context, target);
    // The pieces may be held by another block than `source`. The merge then starts over with that
    // one, and the address check ends the recursion once the source holds its own pieces.
    const ColumnBlock& divided = Divided(context, source);
    if (&divided != &source && !divided.sub_blocks.empty()) {
      return MergeUnmeasured(context, target, divided);
    }
  }

  MergeBlockPhraseProfiles(context, target, source);
  MergeContent(target, source);
  if (target.axis == Axis::X) MeasureIfNeeded(target);  // without the pieces that are added below
  // Relies on MergeContent having merged the profile, whose ranges decide which pieces fall
  // together. AddGroupedPieces has to wait until after this, or the ranges it adds could fuse
  // pieces that stand apart.
  if (!target.sub_blocks.empty()) {
    target.sub_blocks =
        MergePieces(target.profile, Other(target.axis), std::move(target.sub_blocks), source.sub_blocks);
  }

  target.merged_gaps.reset();
  target.local_answers.Unite(source.local_answers);
  target.has_wide_gaps = target.has_wide_gaps && source.has_wide_gaps;
  target.marks_section = target.marks_section || source.marks_section;
  target.joined_over_figure = target.joined_over_figure || source.joined_over_figure;
  AddGroupedPieces(context, target);
}

// Pieces that were merged carry the marker as well, so they are measured along with the block.
void MeasureJoined(ColumnBlock& block) {
  MeasureIfNeeded(block);
  std::ranges::for_each(block.sub_blocks, MeasureIfNeeded);
}

}  // namespace

ColumnBlock& MergeColumnBlockInto(const ColumnContext& context, ColumnBlock& target,
                                  const ColumnBlock& source) {
  MergeUnmeasured(context, target, source);
  MeasureJoined(target);
  return target;
}

ColumnBlock JoinColumnBlocks(const ColumnContext& context, std::span<const ColumnBlock> blocks,
                             JoinedStart* start) {
  constexpr size_t kLongList = 128, kLastFew = 64;
  ColumnBlock all;
  if (start && blocks.size() >= kLongList) {
    // With 200 blocks the first 136 are joined and kept, and 64 are left to add. A later list of
    // 150 from the same address reuses the 136 and adds 14; one of 130 is shorter than the kept
    // part, so it starts anew with 66. Only address and count are compared, so the blocks must
    // keep their content too.
    if (start->first != blocks.data() || start->count > blocks.size()) {
      *start = {blocks.data(), blocks.size() - kLastFew, {}};
      for (const ColumnBlock& block : blocks.first(start->count)) {
        MergeUnmeasured(context, start->joined, block);
      }
    }
    // A copy, so that the blocks added below don't get into the kept beginning.
    all = start->joined;
    blocks = blocks.subspan(start->count);
  }
  for (const ColumnBlock& block : blocks) MergeUnmeasured(context, all, block);
  MeasureJoined(all);
  return all;
}

}  // namespace layout::ColumnSplit
