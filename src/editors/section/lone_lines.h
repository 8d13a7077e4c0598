#pragma once

// Lines that stand for themselves: addresses, lists of names, and those that are centred or set to the right,
// as titles, invitations, the sender of a letter, the labels of sums.

#include <optional>
#include <span>
#include <vector>

#include "pdf/page/fwd.h"
#include "pdf/text/merge/merge_records.h"

namespace editors {

struct Margins {
  float left, right;
};

// Lines that may run on end below or above the longest of the page, or as far from its edge as others begin.
// What stands further in than any margin doesn't tell where that is.
Margins MarginsOf(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> others,
                  const CJXQ_FloatRect& page);

// Makes lines centred, or sets them to the right, that all have the same middle or the same end. If they were
// taken for a paragraph at the left, nothing else on the page may begin where they do, and they may not look
// like one whose first line is indented.
void AlignByPage(TextBoxBlock& block, const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright);

// Returns whether the first of two lines has no room for the next word before the margin, or other texts of
// the column are about as wide as the block, or wider. Those tell how long its lines may be.
bool HasFullLinesInColumn(const TextBoxBlock& block, const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright);

// Returns the lines that stand for themselves, for the page leaves room for the next word behind them
// although the block is no wider. Where lines begin at the left, all but the first also have to begin like
// names or numbers, and other text that begins there tells how far they may reach. Other lines are no running
// text, which fills several long ones. `to_upright` leads from the page to the axes of the block.
std::vector<bool> FindLoneLines(const TextBoxBlock& block, const CJXQPDF_Page& page,
                                const CJXQ_Matrix& to_upright);

constexpr float kDoubleSpaced = 2.6f;  // lines stand no farther apart, in font sizes

// Returns how far apart the lines of a page stand that are as large, in font sizes; 0 if there are too few.
// Short ones may be rows of a table, which stand farther apart than the lines in it.
enum class Telling { AllLines, RunningText };
float UsualDistanceOnPage(const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright, float font_size,
                          Telling telling);

// Returns whether lines that are as large stand closer somewhere on the page than so many font sizes, or may
// do so, for there are hardly any.
bool HasCloserLines(const CJXQPDF_Page& page, const CJXQ_Matrix& to_upright, float font_size, float distance);

// Returns how far a new line shall stand from a single one: as far as the next line above or below it, if no
// lines of the page are closer, as around addresses, or if all stand evenly there, as lists of names and
// labels do. Nothing in forms and tables, where lines of one cell stand closer than the rows.
std::optional<float> FindEvenDistance(const TextBoxLine& line, float baseline, const CJXQPDF_Page& page,
                                      const CJXQ_Matrix& to_upright);

}  // namespace editors
