/*
 * Runs the merge from collected page objects to lines and blocks, and answers queries about the
 * result. Merge fills the groups through the base class, turns each into lines, and stacks these
 * into blocks if the mode asks for them. Line and block building are virtual, so derived merges
 * change the grouping but keep this sequence. The queries read what the last run has left, so they
 * need a Merge before them.
 */
#include "pdf/text/merge/text_box_merge.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <tuple>
#include <utility>

#include "pdf/page/path_object.h"
#include "pdf/text/merge/box_table.h"
#include "pdf/text/merge/group_scripts.h"
#include "pdf/text/merge/merge_geometry.h"

namespace merge_mode = pdf::merge_mode;

namespace {

// A group of 10,000 lines still yields its lines, but no blocks.
constexpr size_t kMaxLinesForBlocks = 9999;  // of one horizontal group

// The boxes are sorted by their lower edge, so the inner loop can stop at the first one that
// begins at or above the top of the current box. Neighbours in that order that are nearly equal
// count once.
bool HasBlocksSideBySide(std::span<const TextBoxBlock> blocks) {
  std::vector<CJXQ_FloatRect> rects;
  for (const TextBoxBlock& block : blocks) rects.push_back(block.rect);
  std::ranges::sort(rects, {},
                    [](const CJXQ_FloatRect& r) { return std::tuple(r.bottom, r.top, r.left, r.right); });
  rects.erase(std::unique(rects.begin(), rects.end(), FloatPointsNearlyEqual), rects.end());

  for (size_t i = 0; i < rects.size(); ++i) {
    for (size_t j = i + 1; j < rects.size() && rects[j].bottom < rects[i].top; ++j) {
      if (pdf::ShareRow(rects[i], rects[j])) return true;
    }
  }
  return false;
}

}  // namespace

void TextBoxBlock::AppendLine(TextBoxLine line) {
  // The first line sets the box; uniting it with the initial one would bring in a box that belongs
  // to no line.
  rect = lines.empty() ? line.rect : pdf::United(rect, line.rect);
  lines.push_back(std::move(line));
}

void TextBoxBlock::SetAlignment(pdf::BlockAlignment kind) {
  alignment = kind;
  for (TextBoxLine& line : lines) line.alignment = kind;
}

bool CPDFSDK_TextBoxMerge::Merge(CJXQPDF_PageObjects* owner, uint32_t mode, const CJXQ_Matrix* matrix) {
  if (!owner) return false;
  // Results of an earlier run go, so that one merge object can be used again. Without an owner
  // they stay.
  lines_.clear();
  blocks_.clear();
  CollectPageObjects(*owner, mode, matrix);

  if (HasMode(merge_mode::kLines | merge_mode::kBlocks)) {
    for (const auto& [angle, group] : groups_.horizontal) MergeGroup(group, kMaxLinesForBlocks);
    for (const auto& [angle, group] : groups_.vertical) MergeGroup(group, SIZE_MAX);
  } else if (HasMode(merge_mode::kSimpleLines)) {
    for (const auto& [angle, group] : groups_.horizontal) {
      std::vector<TextBoxLine> lines = MergeLinesSimple(group);
      // Decorations are claimed before the block is made, as the block gets copies of the lines.
      for (TextBoxLine& line : lines) ClaimDecorations(line);
      AddAsOneBlock(std::move(lines));
    }
  } else {
    return false;
  }
  // Watermarks add lines but no blocks.
  for (const auto& [angle, group] : watermarks_)
    std::ranges::move(MergeObjectsIntoLines(group), std::back_inserter(lines_));
  MergeTocList();
  return true;
}

void CPDFSDK_TextBoxMerge::MergeGroup(const pdf::TextGroup& group, size_t most_lines_for_blocks) {
  std::vector<TextBoxLine> lines = MergeObjectsIntoLines(group);
  // Blocks are built first, because the next statement moves the lines away.
  if (HasMode(merge_mode::kBlocks) && lines.size() <= most_lines_for_blocks)
    std::ranges::move(MergeLinesIntoBlocks(lines), std::back_inserter(blocks_));
  std::ranges::move(lines, std::back_inserter(lines_));
}

void CPDFSDK_TextBoxMerge::MergeTocList() {
  if (!groups_.contents.empty()) AddAsOneBlock(MergeObjectsIntoLines(groups_.contents));
}

void CPDFSDK_TextBoxMerge::AddAsOneBlock(std::vector<TextBoxLine> lines) {
  TextBoxBlock& block = blocks_.emplace_back();
  for (const TextBoxLine& line : lines) block.AppendLine(line);
  std::ranges::move(lines, std::back_inserter(lines_));
}

std::vector<CJXQ_FloatRect> CPDFSDK_TextBoxMerge::GetRects(pdf::MergeRects kind) {
  std::vector<CJXQ_FloatRect> rects;
  switch (kind) {
    case pdf::MergeRects::Paths:
      CollectPathsLate();
      for (const MergePathRect& record : paths_)
        rects.emplace_back(record.path->GetPaintedBox().Normalized()).Inflate(1, 1);
      break;
    // Vertical text is not among these boxes.
    case pdf::MergeRects::Texts:
      for (const auto& [angle, group] : groups_.horizontal) {
        for (const auto& attr : group) rects.push_back(attr->box);
      }
      for (const auto& attr : groups_.contents) rects.push_back(attr->box);
      break;
    case pdf::MergeRects::Blocking:
      rects.swap(blocking_rects_);
      break;
  }
  return rects;
}

pdf::TextGroup CPDFSDK_TextBoxMerge::GetOrderedTextObjects() const {
  pdf::TextGroup ordered = (HasBlocksSideBySide(blocks_) ? content_order_ : groups_).Concatenated();
  // Entries without an object are dropped from the copy; the groups keep them.
  std::erase_if(ordered, [](const auto& attr) { return !attr->object; });
  return ordered;
}

pdf::TextBoxTable CPDFSDK_TextBoxMerge::BuildTextPageBoxTable() const {
  pdf::TextBoxTable table;
  for (const TextBoxLine& line : lines_) {
    std::vector<pdf::PlacedText> objects;
    objects.reserve(line.objects.size());
    for (const auto& attr : line.objects) objects.push_back({attr->object, attr->parent_matrix});
    table.AddLine(std::move(objects));
  }
  return table;
}

bool CPDFSDK_TextBoxMerge::HasThaiText() const {
  return GroupHasThai(groups_.contents) || std::ranges::any_of(groups_.horizontal, [](const auto& entry) {
           return GroupHasThai(entry.second);
         });
}

// The number of blocks stays, so indices into the list remain valid, and the lines of the merge
// are untouched.
void CPDFSDK_TextBoxMerge::ClearBlockContents() { std::ranges::fill(blocks_, TextBoxBlock{}); }
