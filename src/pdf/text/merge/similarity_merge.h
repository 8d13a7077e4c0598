#pragma once

#include "pdf/text/merge/text_box_merge.h"

// A merge whose blocks are stacks of lines of one size and weight, whatever their paragraphs.
class CPDFSDK_SimilarityMerge : public CPDFSDK_TextBoxMerge {
 public:
  std::vector<TextBoxLine> MergeObjectsIntoLines(const pdf::TextGroup& group) override;
  std::vector<TextBoxBlock> MergeLinesIntoBlocks(std::span<const TextBoxLine> lines) override;

 private:
  bool ContinuesLine(const TextBoxLine& line, const TextObjAttr& next) const;
  // `gap_sum` is of the gaps between the block's lines.
  bool IsStyleSimilar(const TextBoxBlock& block, float gap_sum, const TextBoxLine& line) const;
};
