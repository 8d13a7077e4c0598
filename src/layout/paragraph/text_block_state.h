#pragma once

// A text block while its lines are made into paragraphs, lists and tables: its lines with all that has been
// measured of them, and the questions that the recognisers ask about neighbouring lines and ranges of lines.
//
// A range holds the indices of at least one line, all of which exist. All is measured in the block's own
// direction, so that one threshold serves for vertical text too.

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "layout/basics/box_grid.h"
#include "layout/basics/orientation.h"
#include "layout/paragraph/lines/statistic_line.h"
#include "layout/paragraph/paragraph_record.h"
#include "layout/paragraph/types/recognizer.h"
#include "layout/steps/processor.h"

namespace layout {

// What the block stands in. The lite edition only tells tables from all else.
enum class RegionKind : uint8_t { kNone, kHeaderOrFooter, kFootnote, kBibliography, kFigure, kTable };

struct CJXQDFLR_TextBlockProcessorState : CJXQDFLR_ElementAggregateProcessorState {
  Edition edition() const { return context->edition(); }

  // ---- The block

  ReadingFrame frame;        // its orientation
  CJXQDFLR_Rect block_rect;  // its box
  bool has_rotation = false;
  ElementRectRotation rotation;  // levels a slanted block about its centre
  bool is_slanted = false;       // its lines run diagonally: gaps are measured on the levelled boxes
  RegionKind region_kind = RegionKind::kNone;
  CJXQDFLR_StructureElement* backdrop = nullptr;  // the box or frame behind it; may be null
  bool BackdropShowsColor() const;                // behind the lines
  // The boxes of links that stand beside the lines in the tree, though they may lie over them on the page.
  const BoxGrid& LinksAround() const;
  std::vector<CJXQDFLR_Rect> region_boxes;  // figures around which its text flows
  float block_mean_line_height = 0, block_mean_line_gap = 0;
  bool in_margin_band = false;          // one or two lines at the head or foot of the page
  bool is_narrow_or_decorated = false;  // lite edition: in a small cell, a header or a footer
  bool has_label_column = false;
  bool is_form_instructions = false;                  // a list of the names of tax forms
  bool is_code_box = false;                           // a framed algorithm
  bool block_contents_mark = false;                   // it begins a table of contents, or goes on with one
  bool page_contents_mark = false;                    // a table of contents has been found on this page
  CJXQDFLR_RangeList columns;                         // of a table of contents; empty when there are none
  std::vector<CJXQDFLR_IntRange> preset_list_ranges;  // the entries of a bibliography

  // ---- Its lines

  std::vector<std::unique_ptr<CJXQDFLR_StatisticLine>> lines;
  CJXQDFLR_IntRange segment_lines;  // those that are being recognised now

  // Measures along the lines.
  float LengthOfBlock() const { return frame.Along(block_rect).Length(); }
  float LengthOf(const CJXQDFLR_StatisticLine& line) const { return frame.Along(line.bbox).Length(); }

  int StateGetItemCount() const { return static_cast<int>(lines.size()); }
  // Returns null outside the block.
  CJXQDFLR_StatisticLine* StateGetItem(int index) const {
    return index >= 0 && index < StateGetItemCount() ? lines[index].get() : nullptr;
  }
  void MarkLinesTaken(CJXQDFLR_IntRange range);

  // ---- Who recognises them

  std::vector<std::unique_ptr<CJXQDFLR_TBPRecognizer>> recognizers;
  std::vector<std::unique_ptr<CJXQDFLR_TBPOrganizer>> organizers;
  // This is one of `recognizers`, for those who want a record of that type.
  CJXQDFLR_TBPRecognizer* dumb_recognizer = nullptr;
  CJXQDFLR_TBPRecognizer* paragraph_recognizer = nullptr;
  CJXQDFLR_TBPRecognizer* contents_recognizer = nullptr;
  CJXQDFLR_TBPRecognizer* title_recognizer = nullptr;  // full edition only

  // ---- A line and the one above it. NaN for the first line.

  float LineGapBefore(int index) const;     // the white space between them; negative when they overlap
  float CentreDistance(int index) const;    // between the middles of their boxes
  float BaselineDistance(int index) const;  // NaN too when one has no baseline

  // Returns whether a sentence goes on from the line above, which was too full for the next word.
  bool ReadsOn(int index) const;
  // Returns whether this line, the one above and a third beside them begin with the same word at the same
  // place, and so stand for themselves: "x bread", "x milk", "x salt".
  bool RepeatsFirstWord(int index) const;
  // The same for lines that begin with numbers: "49 }", "50" and "51 {", or "-½ cup", "-1 spoon" and "-3
  // eggs".
  bool IsAmongNumbers(int index) const;
  // "… a minimum of" above "4 full days": returns whether what looks like the label of the line is a part of
  // the text, for which the line above had no room. Then no other line counts on from it, or has such
  // a label at the same place, or those around it count on without it.
  bool HasLabelInText(int index) const;

  // ---- Measures of a range

  float MeanLineHeight(CJXQDFLR_IntRange range) const;
  float MeanLineGap(CJXQDFLR_IntRange range) const;  // overlaps count as 0; NaN for a single line
  float SmallestLineHeight(CJXQDFLR_IntRange range) const;

  // ---- Questions about a range. They remember their answers, so all lines must be complete.

  bool FirstLineLeftmost(CJXQDFLR_IntRange range) const;  // no line starts further out than the first
  bool LinesDoNotOverlap(CJXQDFLR_IntRange range) const;
  bool LinesJoinAsParagraph(CJXQDFLR_IntRange range) const;  // no change of colour
  bool NoOperatorTail(CJXQDFLR_IntRange range) const;        // no line with gaps as between columns
  bool AllLinesHaveText(CJXQDFLR_IntRange range) const;
  bool LineHeightsUniform(CJXQDFLR_IntRange range) const;
  bool FontWeightContinuous(CJXQDFLR_IntRange range) const;
  bool NoEmptyLineBeforeLast(CJXQDFLR_IntRange range) const;
  bool MarkersOnlyOnFirstLine(CJXQDFLR_IntRange range) const;  // no list label further down
  // Returns whether the document's outline names no line of them. With `skip_flagged`, lines that carry the
  // outline flag do not count.
  bool NoOutlineLines(CJXQDFLR_IntRange range, bool skip_flagged = false) const;
  bool NoSpecialLines(CJXQDFLR_IntRange range) const;   // no date, address or the like
  bool MayAllBeListing(CJXQDFLR_IntRange range) const;  // plain ASCII without full stops at the ends
  bool SpacingConsistent(CJXQDFLR_IntRange range) const;
  bool CellLayoutAllows(CJXQDFLR_IntRange range) const;  // the lines of a table cell
  bool SameRotation(CJXQDFLR_IntRange range) const;
  bool HasColonLabelGap(CJXQDFLR_IntRange range) const;  // "Name:   value"
  bool HasBareLine(CJXQDFLR_IntRange range) const;       // a line without content
  bool AnyLineHasMarkers(CJXQDFLR_IntRange range) const;

 private:
  // Most questions are settled by a single line, or by a line and the one above it. For each of them: the
  // next line that settles it, from every line on.
  enum Answer {
    kIsTextless,
    kIsEmpty,
    kIsBare,
    kHasGaps,
    kHasLabels,
    kIsInOutline,
    kIsInOutlineUnflagged,
    kIsSpecial,
    kIsNoListing,
    kIsTurned,
    kChangesColor,
    kChangesWeight,  // from each first line: where it has changed too much
    kOverlaps,       // from each first line: where two lines have overlapped
    kLabelInText,    // of each line itself
    kReadsOn,        // the same
    kAnswerCount
  };
  template <class Test>
  int NextWhere(Answer answer, int from, Test test) const;
  static constexpr int kUnknown = -1;  // what is remembered at first
  int& Remembered(Answer answer, int line) const;
  // Nobody asks about ranges that leave their segment.
  int EndOfQuestions(int first) const {
    return segment_lines.ContainsValue(first) ? segment_lines.end : StateGetItemCount();
  }
  int FindOverlap(int first) const;
  int FindChangeOfWeight(int first) const;

  mutable std::array<std::vector<int>, kAnswerCount> answers_;
  mutable std::optional<bool> backdrop_shows_color_;
  mutable std::optional<BoxGrid> links_around_;
};

// The first packed ordinal label of a line that is not 0, such as that of 第三章.
std::optional<int> StatisticLineFirstPositive(const LineHead& line);

}  // namespace layout
