#pragma once

// The steps by which the rows of a strip are found. A strip lies between two lines that run from side to
// side, and may hold several rows:
//
//   +----------+-------+
//   | Bolt     |    12 |
//   | Nut, in  |     7 |   <- wrapped text goes on in the row where it began
//   | brass    |       |
//   +----------+-------+

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

// What has been measured of a strip. All is on the page.
struct StripRows {
  const Area& strip;
  CJXQDFLR_RangeList lines;  // what its content covers, from bottom to top
  CharSize character;
  float line_gap = 0;  // the usual one
};

// Its columns, without those that hold nothing.
struct StripColumns {
  explicit StripColumns(const Area& strip);

  std::vector<TextRows> lines;            // from the top
  std::vector<CJXQDFLR_RangeList> spans;  // what each covers from bottom to top
};

// ---- May it be divided at all? (row_gates.cpp)

enum class StripAnswer : uint8_t {
  kOpen,
  kFinished,  // it is one row
  kLeft,      // to other rules
};
struct StripGate {
  StripAnswer answer;
  std::optional<Area> narrower;  // a part of a finished strip that has rows of its own
};
StripGate PreCheckStrip(const Fill& fill, const Area& strip);

// Returns whether other strips have got their rows from their columns, and this one has the same columns, or
// lines of its own.
bool CheckStripAgainstRuledStrips(const Fill& fill, const Area& strip);

// ---- What do its columns tell? (row_votes.cpp)

struct ColumnHints {
  bool have_all_rows = false;    // the lines of the columns are the rows
  bool has_finer_first = false;  // the first column has more lines than the others, which agree
};
// Returns nothing when the strip is not to be divided.
std::optional<ColumnHints> AssessStripColumns(const StripRows& rows);

// Returns whether the lines that are to be drawn run between the texts of the columns.
bool AcceptStripRowSeparators(const Fill& fill, const Area& strip, std::span<const float> places);

// ---- Rows from the lines of the columns (rows_from_columns.cpp). A strip that is done with answers yes.

bool BuildRowGridFromColumnBands(Fill& fill, const StripRows& rows);
// The first column has several lines for each row of the others.
bool BuildRowsFromSubTable(Fill& fill, const StripRows& rows, float least_gap);

// ---- Rows from the distances between lines (line_steps.cpp)

// Returns how far each baseline is below the one above it. Nothing when a line holds no upright text.
std::optional<std::vector<float>> MeasureLineSteps(const TextRows& lines);
// One column has texts of several lines, and the others a line for each of them; or all columns hold
// sentences of several lines.
bool BuildRowsFromLineSteps(Fill& fill, const StripRows& rows);
// Returns whether the distances between lines don't tell where a row begins.
bool AreLinesEvenlySpaced(const TextRows& lines);

// ---- Rows from numbers (rows_from_numbers.cpp)

// Every line of text ends with a number in the last column. Unlike AddRowsBetweenNumbers, this needs no label
// in each line, nor numbers in most columns, and tells lines that touch each other by their baselines.
bool BuildRowsFromNumbers(Fill& fill, const Area& strip, float character_height);

// ---- Rows from gaps (row_gaps.cpp)

struct GapSearch {
  CJXQDFLR_Rect box;                                    // of the strip
  std::vector<CJXQDFLR_FloatRange> continuations = {};  // lines of text that do not begin a row
  bool skips_narrow = false;                            // also between lines that are not low themselves
  bool checks_drawn_lines = false;
};
// The places of lines between rows. Gaps that get none are remembered.
std::vector<float> ProposeRowSeparators(Fill& fill, const StripRows& rows, const GapSearch& search);
// Leaves one line for each gap of the first column, where that has fewer.
void CompleteRowSeparators(const StripRows& rows, Edition edition, std::vector<float>& places);

// Proposes them, but for those that lie within half of `width` of one that is known.
void ProposeNewRows(Fill& fill, const Area& strip, std::span<const float> places, float width,
                    std::string_view rule);

}  // namespace layout
