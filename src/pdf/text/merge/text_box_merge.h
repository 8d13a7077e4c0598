#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "pdf/text/merge/text_object_merge.h"

namespace pdf {

class TextBoxTable;

enum class MergeRects : uint8_t { Paths = 1, Texts = 2, Blocking = 3 };
enum class ScriptPosition : uint8_t { None = 0, Superscript = 1, Subscript = 2 };

}  // namespace pdf

// Returns where a box sits beside text whose ascent and (negative) descent count from `baseline`.
pdf::ScriptPosition ScriptPositionOf(float ascent, float descent, float baseline, const CJXQ_FloatRect& box);

// Groups the text of a page or form into lines and blocks, by geometry alone.
//
//   CPDFSDK_TextBoxMerge merge;
//   merge.Merge(&page, pdf::merge_mode::kReading | pdf::merge_mode::kBlocks);
//   for (const TextBoxBlock& block : merge.GetBlocks()) ...
class CPDFSDK_TextBoxMerge : public CPDFSDK_TextObjMerge {
 public:
  // `matrix` applies to what stays in its place or lies in forms. False without an owner, and for a mode that
  // asks for no lines; the text is then still collected and ordered.
  virtual bool Merge(CJXQPDF_PageObjects* owner, uint32_t mode, const CJXQ_Matrix* matrix = nullptr);

  virtual std::vector<TextBoxBlock>& GetBlocks() { return blocks_; }
  const std::vector<TextBoxLine>& GetLines() const { return lines_; }
  // Blocking rectangles are handed out only once.
  virtual std::vector<CJXQ_FloatRect> GetRects(pdf::MergeRects kind);
  // Returns them row by row. Where blocks stand side by side, rows would run across the columns: then it is
  // the content order, which only kReading remembers.
  virtual pdf::TextGroup GetOrderedTextObjects() const;
  const std::map<int, pdf::TextGroup>& GetWatermarks() const { return watermarks_; }
  pdf::TextBoxTable BuildTextPageBoxTable() const;
  bool HasThaiText() const;
  void ClearBlockContents();

  bool IsAttachedScript(const TextObjAttr& previous, const TextObjAttr& candidate) const override;
  // `group` is in reading order.
  virtual std::vector<TextBoxLine> MergeObjectsIntoLines(const pdf::TextGroup& group);
  virtual std::vector<TextBoxBlock> MergeLinesIntoBlocks(std::span<const TextBoxLine> lines);

 protected:
  void MergeTocList();

  // ---- line_building.cpp ----
  bool FontSizeCompatible(const TextObjAttr& a, const TextObjAttr& b) const;
  static std::vector<TextBoxLine> MergeLinesSimple(const pdf::TextGroup& group);
  // ---- decorations.cpp ----
  void ClaimDecorations(TextBoxLine& line);
  // ---- separators.cpp ----
  bool RectListSeparates(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) const;

  std::vector<TextBoxLine> lines_;  // of all groups
  std::vector<TextBoxBlock> blocks_;
  std::vector<CJXQ_FloatRect> blocking_rects_;  // what derived merges know to lie between texts

 private:
  void MergeGroup(const pdf::TextGroup& group, size_t most_lines_for_blocks);
  void AddAsOneBlock(std::vector<TextBoxLine> lines);
  bool CanJoinLine(const TextObjAttr& previous, const TextObjAttr& next, const CJXQ_FloatRect& ink,
                   bool has_stacked_marks) const;

  // ---- block_building.cpp ----
  bool CanJoinBlock(const CJXQ_FloatRect& block, const TextBoxLine& model, const TextBoxLine& line,
                    float gap_limit) const;
  std::vector<TextBoxBlock> StackOneColumn(std::span<const TextBoxLine> lines, float gap_limit) const;
  std::vector<TextBoxBlock> StackColumns(std::span<const TextBoxLine> lines, float gap_limit) const;
};
