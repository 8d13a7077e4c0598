#pragma once

// The content of one strip of a region: a column between two gutters, or a band of lines between two blanks.

#include <memory>
#include <optional>
#include <vector>

#include "layout/basics/orientation.h"
#include "layout/columnsplit/blocks/local/local_answer.h"
#include "layout/columnsplit/context/ask_once.h"
#include "layout/columnsplit/context/shared_elements.h"
#include "layout/columnsplit/context/strips.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

// What a block can be. Questions about it stand in blocks/kinds/.
enum class BlockKind : uint8_t {
  kInspectionDiagram,
  kPhrase,
  kFooter,
  kBarCode,
  kMusicChords,
  kSeparateHeader,
  kListItem,
  kTableHeader,
  kFormula,
  kSpacedTextLine,
  kBorderedTable,
  kFigureFragment,
  kPureWhite,
  kParallelColumn,
  kOtherWritingMode,
  kLooseTableRow,
  kAloneInItsBand,
  kFigure,
};

// Which elements a profile shows.
enum class Profile : uint8_t {
  kAll,
  kText,  // all content of the text flow
  kGraphics,
  kLines,     // rules, and what looks like one
  kMainText,  // what has a font size; without annotations
};

struct ColumnBlock {
  ColumnBlock() {}  // not defaulted: a vector would fill its blocks with zeros first

  // X for a column, Y for a band of lines: the axis on which the region was divided.
  Axis axis = Axis::X;
  CJXQDFLR_FloatRange extent;        // on that axis; null while the block is empty
  CJXQDFLR_FloatRange cross_extent;  // across it, around `profile`
  CJXQDFLR_IntRange index_range;     // of the page objects

  float font_size = 0;  // the mean over the characters of its main text; 0 when there is none
  int char_count = 0;
  float covered_length = 0;  // of `profile`

  // ---- What its elements cover across the axis. These lists walk upwards, also in a column.

  CJXQDFLR_RangeList profile;
  CJXQDFLR_RangeList text_profile;
  CJXQDFLR_RangeList graphic_profile;
  CJXQDFLR_RangeList line_profile;
  CJXQDFLR_RangeList main_text_profile;
  CJXQDFLR_RangeList phrase_profile;  // of the phrases of its lines; empty until a rule needs it

  SharedElements elements;
  SharedElements text_elements;
  SharedElements graphic_elements;
  SharedElements line_elements;

  // The block divided across its axis, one for each range of `profile`: see DivideBlock.
  std::vector<ColumnBlock> sub_blocks;
  mutable std::shared_ptr<ColumnBlock> divided;  // see Divided

  // ---- What rules have found out

  Answers<BlockKind> kinds;
  mutable CJXQDFLR_FloatRange figure_range;  // for which kFigureFragment was answered
  mutable LocalAnswers local_answers;
  mutable std::optional<CJXQDFLR_RangeList> merged_gaps;  // see BlockMergedRanges
  bool block_filters_done = false;
  bool has_wide_gaps = false;       // it holds gaps as wide as gutters, or was joined over one
  bool marks_section = false;       // where two such blocks are cut apart, the sections are marked
  bool joined_over_figure = false;  // the gap inside it belongs to a figure

  Kept<WritingDirection> known_orientation;

  const CJXQDFLR_RangeList& GetProfile(Profile which) const;
  // Returns how its text runs on the page; worked out on the first call.
  WritingDirection GetOrientation() const;
};

// Returns what graphics and rules cover, across the block's axis.
inline CJXQDFLR_RangeList GraphicsAndRulesOf(const ColumnBlock& block) {
  CJXQDFLR_RangeList both = block.graphic_profile;
  both.AddAll(block.line_profile);
  return both;
}
inline bool HasGraphicsOrRules(const ColumnBlock& block) {
  return !block.graphic_profile.IsEmpty() || !block.line_profile.IsEmpty();
}

using ColumnStrips = Strips<ColumnBlock>;

inline bool IsWithoutText(const ColumnBlock& block) { return block.text_profile.IsEmpty(); }

// ---- Building blocks

// Divides the elements among the ranges. An element that no range holds belongs to no block.
std::vector<ColumnBlock> AnalyzeRanges(const ColumnContext& context, ElementSpan elements,
                                       const CJXQDFLR_RangeList& ranges, Axis axis);

// Closes the gaps within words and lines in the block's profile, and makes its sub-blocks, unless it has
// some.
void DivideBlock(const ColumnContext& context, ColumnBlock& block);
// Does so for all columns (X) or bands (Y) of the region.
void DivideBlocks(const ColumnContext& context, Axis axis);
// Serves questions: returns the block itself if it is divided, or else a divided copy that is kept with it.
const ColumnBlock& Divided(const ColumnContext& context, const ColumnBlock& block);
inline bool IsDivided(const ColumnBlock& block) { return !block.sub_blocks.empty() || block.divided; }

// Frees the elements and sub-blocks of a block. Its profiles stay.
void KeepOnlyExtents(ColumnBlock& block);

}  // namespace layout::ColumnSplit
