#pragma once

// Yes-or-no questions about one gap of a region. Each is decided once for a gap; until then its answer is no,
// since they ask each other in circles.

#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"

namespace layout::ColumnSplit {

enum class GapQuestion : uint8_t {
  // About a gap between two bands
  kFontSizeDiff,
  kLargeGap,
  kValueCoverFOGap,
  kGBValueAligned,
  kMergeableGap,
  kDelmGap,
  kBorderTBGap,
  kHeadingGap,
  kText2ExclusiveFigure,
  // About a gap between two lines of text
  kSimilarFont,
  kSameColorText,
  kGroupRObjIdx,
  kRGapAligned,
  kTextFontSizeDiff,
  kTextLargeGap,
  // About a gap between two columns
  kAttchFOGap,
};

// No for a range that lies in no gap.
bool AskAboutGap(const ColumnContext& context, GapQuestion question, const CJXQDFLR_FloatRange& gap);
// Takes what has been answered about the gaps between lines, for a context that has the same lines.
void TakeAnswersAboutLines(const ColumnContext& context, const ColumnContext& from);

// Do the blocks on both sides differ in font size?
inline bool IsFontSizeDiffRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kFontSizeDiff, gap);
}
// Is it markedly wider than the gaps around it?
inline bool IsLargeGapRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kLargeGap, gap);
}
// Do the columns of the upper band cover the values of the lower one?
inline bool IsValueCoverFOGapRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kValueCoverFOGap, gap);
}
// Are values on both sides aligned, though larger things surround them?
inline bool IsGBValueAlignedRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kGBValueAligned, gap);
}
// Does the text read on across it?
inline bool IsMergeableGapRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kMergeableGap, gap);
}
// Does it part two sections, as a headline or a change of layout does?
inline bool IsDelmGapRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kDelmGap, gap);
}
// Does a ruled table end here?
inline bool IsBorderTBGapRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kBorderTBGap, gap);
}
// Does a heading stand beside it?
inline bool IsHeadingGapRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kHeadingGap, gap);
}
// Does a figure that fills the region end here, with text beyond?
inline bool IsText2ExclusiveFigureRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kText2ExclusiveFigure, gap);
}
// Are the lines on both sides set in one font?
inline bool IsSimilarFontRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kSimilarFont, gap);
}
// ... in one colour?
inline bool IsSameColorTextRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kSameColorText, gap);
}
// ... written in one go, as a group of their own?
inline bool WereWrittenAsGroup(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kGroupRObjIdx, gap);
}
// Do the blanks inside the lines on both sides line up?
inline bool IsRGapAlignedRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kRGapAligned, gap);
}
// Do single lines on both sides, or the bands, differ in font size?
inline bool IsTextFontSizeDiffRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kTextFontSizeDiff, gap);
}
// Is it markedly wider than the gaps between the lines around it?
inline bool IsTextLargeGapRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kTextLargeGap, gap);
}
// Does it set a narrow strip at the edge of the page apart, such as line numbers?
inline bool IsAttchFOGapRelation(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return AskAboutGap(context, GapQuestion::kAttchFOGap, gap);
}

// Returns whether a gap between the columns of a band lies within a key, or within an inner row, of a table
// without rules.
bool IsGapInsideTableRows(const ColumnContext& context, const CJXQDFLR_FloatRange& band,
                          const CJXQDFLR_FloatRange& gap);

}  // namespace layout::ColumnSplit
