#pragma once

#include <span>

#include "pdf/text/line_pieces.h"

namespace pdf {

// Blanks aside; 0 if there is nothing else.
char16_t FirstLetterOf(const LinePiece& piece);

// The lines of a paragraph go on with small letters; entries of a table and names seldom begin so.
bool GoesOnWithSentence(const LinePiece& piece);

// Returns whether the line is long, and its sentence not at its end.
bool BreaksSentence(const LinePiece& line);

bool EndsWithColon(const LinePiece& piece);

// Returns whether the line is long, and does not end with a colon or leader dots, behind which something is
// to be filled in. Its sentence may be at its end.
bool MayGoOnBelow(const LinePiece& line);

// Returns whether the lines, from the top, are those of paragraphs.
bool IsRunningText(std::span<const LinePiece> lines);

// Returns whether some of the texts may be words of the lines that were painted apart, or values behind them.
bool HoldsWordsOf(std::span<const LinePiece> texts, std::span<const LinePiece> lines);

}  // namespace pdf
