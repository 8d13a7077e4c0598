#pragma once

// Is the number at the end of a line a page number, as in a table of contents?

#include "layout/framework/characters/text_recognizers.h"
#include "layout/paragraph/lines/statistic_line.h"

namespace layout {

// What is read from the end of a line.
struct TrailingNumber {
  int verdict = CJXQDFLR_TextRecognizer::kMore;  // see CJXQDFLR_TxtRcgr_TOC_PageNumber
  int value = 0, digit_count = 0;
  char32_t leading_digit = 0;
  CJXQ_WideString text;          // digits and Roman letters
  CJXQ_WideString roman;         // the letters alone
  int run = -1, character = -1;  // where it begins: the item of `text_runs`, and the character
  int stop_run = -1;             // where the reading ended; -1 when all has been read
  int stop_character = -1;       // the same among the characters of the line
  bool after_wide_gap = false, in_link = false, after_dash = false;
};

// Returns whether a line that ends like an entry is something else: a date, a quantity, code, a reference and
// so on.
bool IsNoContentsEntry(const LineEntry& line, const TrailingNumber& number);

// Contents often begin with Roman numbers that have no leader: "Preface      iii". They count when they end
// where the other numbers of the block do. To be called when all lines have been measured.
void FindRomanPageNumbers(const CJXQDFLR_TextBlockProcessorState& block);

// Returns whether two items of `text_runs` follow each other closely, or with a leader between them.
bool IsLeaderGapBetweenParts(const LineWording& line, int first, int second);

// Returns whether it is a line of a program, such as "return x = 3;".
bool IsCodeText(std::u16string_view text);

}  // namespace layout
