#pragma once

// How far a line can reach before it meets what stands beside it, and how it is aligned in that room. All is
// in the axes of the text.

#include <span>
#include <vector>

#include "editors/section/drawn_table.h"
#include "editors/section/lone_lines.h"
#include "editors/section/room_below.h"
#include "pdf/page/fwd.h"

namespace editors {

bool IsRow(const DrawnTable& table);
float MarginOfColumn(const Surroundings& around, const DrawnTable& table, float widest, float usual);
pdf::TextAlignment AlignmentIn(float begin, float end, const CJXQ_FloatRect& cell, const CJXQ_FloatRect& line,
                               std::span<const CJXQ_FloatRect> column);
float WidthBetween(float begin, float end, const CJXQ_FloatRect& text, pdf::TextAlignment alignment);
std::span<const CJXQ_FloatRect> TextsOf(const Surroundings& around);
float EndOfColumn(const CJXQ_FloatRect& line, const Surroundings& around);
bool IsCentredBetween(const Margins& margins, const CJXQ_FloatRect& page, const CJXQ_FloatRect& line,
                      const Surroundings& around);
float EndOfLetters(const CJXQPDF_Page& page, const CJXQ_Matrix& from_page);
bool EndsAtMargin(const Margins& margins, const CJXQ_FloatRect& page, const CJXQ_FloatRect& line,
                  float end_of_letters, const Surroundings& around);
bool EndsUnseen(const DrawnTable& table, const CJXQ_FloatRect& line, std::span<const Neighbour> neighbours,
                const CJXQ_Matrix& from_page);
bool RunsOverGrounds(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> grounds);
std::vector<CJXQ_FloatRect> StripsAmong(std::vector<CJXQ_FloatRect> thin);

}  // namespace editors
