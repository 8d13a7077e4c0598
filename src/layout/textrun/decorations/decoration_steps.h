#pragma once

// The steps by which the decorations of a line are found, in the order in which they are taken. Each does
// what it says for the whole line.

#include "layout/textrun/decorations/candidate.h"

namespace layout {

// ---- Sorting the line's children (typed_underlines.cpp)

// Returns whether the element can decorate text by itself.
bool IsLeafDecorationBlock(const CJXQDFLR_StructureElement& element);

struct DecorationParts {
  StructureList decorations, runs;
};
// The block itself, or what stands with a single run in one group. Nothing for all else.
std::optional<DecorationParts> SeparateDecorationBlocks(CJXQDFLR_StructureElement& child);
// Underlines that were typed below a text: "____", "....", "~~~~". They and the rest replace the run, which
// is gone. Nothing, and nothing changes, when there are none.
std::optional<DecorationParts> CutTextUnderlines(CJXQDFLR_StructureElement& run, DecoratedLine& line);

// ---- Before the classification (small_marks.cpp). The first two take elements out of the candidates.

// Dots and short strokes that belong to one character, such as an accent that was drawn.
StructureList CollectDecorationsForLines(const StructureList& runs, DecoratedLine& line);
// Typed underlines that are leaders or stand alone become runs again.
void ReturnCutCandidatesToRuns(const StructureList& cut, StructureList& runs, DecoratedLine& line);
// Returns false for a drawing beside which there is hardly any text.
bool CheckCandidateLoad(const StructureList& runs, const DecoratedLine& line);

// ---- Breaking text where decorations begin and end (overlapping_runs.cpp, runs_at_blocks.cpp,
// runs_at_links.cpp, hidden_text.cpp)

void ResolveOverlappingRuns(DecoratedLine& line);
void SplitRunsAtDecorations(DecoratedLine& line);
void SplitRunsAtLinks(DecoratedLine& line);
void MoveHiddenTextIntoFills(DecoratedLine& line);  // white text under white paint
void SplitRunsAroundBlocks(DecoratedLine& line);
void SplitRunsAtActualText(DecoratedLine& line);

// Returns where a run is to be cut so that one part lies within `range` of the line; -1 when it need not be.
// `other` may be null.
int FindSplitIndexInRun(const CJXQDFLR_StructureElement* other, const CJXQDFLR_FloatRange& range,
                        const CJXQDFLR_StructureElement& run, const ReadingFrame& frame);
// The first character of `text` for which the drawing stands; -1 when there is none.
int MatchActualTextToChars(const CJXQDFLR_StructureElement& drawing, const CJXQDFLR_TextElement& text);

// ---- Drawings that were taken apart (frames.cpp, stray_lines.cpp, fill_merging.cpp)

void MergeOverlinesWithArrowRuns(DecoratedLine& line);           // brackets with an arrow
void MergeBoxesWithEnclosedRuns(DecoratedLine& line);            // a digit in a box, a ticked box
void MergeFramesFromStrokes(DecoratedLine& line);                // four strokes around a word
void ReleaseStrayLineCandidates(DecoratedLine& line);            // strokes beside all text
void AbsorbSameColorBlocksIntoBackgrounds(DecoratedLine& line);  // a ground in several pieces

// ---- Merging decorations, their kinds and colours (fill_merging.cpp, underline_kinds.cpp,
// decoration_colors.cpp; DemoteDashedStrikeLines in stray_lines.cpp)

void ShareColorOfOverlappingFills(DecoratedLine& line);
void GroupFillsByColor(DecoratedLine& line);
void MergeStackedUnderlines(DecoratedLine& line);  // double ones
void PromotePlainStrokes(DecoratedLine& line);
void SetDottedUnderlineValues(DecoratedLine& line);
void SetWavyUnderlineValues(DecoratedLine& line);
void AssignDecorationColors(DecoratedLine& line);
void MergeNestedFills(DecoratedLine& line);
void DefaultImageCandidatesToPlain(DecoratedLine& line);
void DemoteDashedStrikeLines(DecoratedLine& line);
void DemoteInvisibleDecorations(DecoratedLine& line);  // white on white

bool IsPlainStrokeUnderline(const CJXQDFLR_StructureElement& candidate, const DecoratedLine& line);
void AssignDecorationColors(const StructureList& decorations);

// ---- Help for several steps (small_marks.cpp)

// Takes `removed` out of the list and out of the groups in it. A group that is left with one child becomes
// that child.
void PruneDetachedChildren(const StructureList& removed, StructureList& elements);

}  // namespace layout
