#pragma once

// What kind of line is it, by its words? Each test takes one line of text of a table. Pieces are what stands
// at least two characters apart.

#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

// Fills the room between a label and its value: dots, dashes, a dotted line. Also text without characters.
bool IsLeaderElement(const CJXQDFLR_ContentElement* element);

// Returns whether it is a heading such as "第三章" or "姓名", and not a row.
bool IsChapterOrNameLabelBand(const TableGridBand& line);
// Returns whether the pieces are labels such as (a)   (b)   (c).
bool AreBandPiecesParenthesised(const TableGridBand& line);
// Returns whether the columns below are audited.
bool AreBandPiecesUnauditedLabels(const TableGridBand& line);
// Returns whether the pieces say "(in millions of dollars)", in Chinese.
bool AreBandPiecesMillionsNotes(const TableGridBand& line);
// Returns whether it reads like 2020 2021年 2022年12月31日.
bool IsBandDateRow(const TableGridBand& line);

// Returns whether the whole line is a number.
bool IsBandTextAllDigits(const TableGridBand& line);
bool IsBandTextSingleChar(const TableGridBand& line);

}  // namespace layout
