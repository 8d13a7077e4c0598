// Whether the lines of a table cell are one text, or stand for themselves.

#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {
namespace {

using Line = CJXQDFLR_StatisticLine;

// Lengths are taken through the reading frame of the block, so the limits below mean the same
// whichever way the lines run.
struct CellSizes {
  float length, depth;              // of the cell, along and across the lines
  float block_length, block_depth;  // of the text in it
  float height;                     // the mean line height
  bool is_in_first_row;
};

// Of the cell that the block is all there is in.
std::optional<CellSizes> CellAround(const CJXQDFLR_TextBlockProcessorState& block) {
  // A second element in the cell would make its size say nothing about this text. Without an
  // answer CellLayoutAllows raises no objection.
  const CJXQDFLR_StructureElement* cell = FindAncestor(*block.element, StructureType::kTableCell);
  if (!cell || cell->GetContents().Count() != 1) return std::nullopt;
  const CJXQDFLR_Rect box = BoxOf(*cell);
  if (box.IsInvalid() || block.block_rect.IsInvalid()) return std::nullopt;
  const ReadingFrame& frame = block.frame;
  return CellSizes{.length = frame.Along(box).Length(),
                   .depth = frame.Across(box).Length(),
                   .block_length = frame.Along(block.block_rect).Length(),
                   .block_depth = frame.Across(block.block_rect).Length(),
                   .height = block.block_mean_line_height,
                   .is_in_first_row = cell->GetAttr(attr::kRowColSpan).rows.begin == 0};
}

// Any one of three signs is enough: both lines stop far short of the end, both start equally deep
// in the cell, or, in the full edition, a centred line follows a finished sentence. With a height
// of 10, "far" is 75 in the full edition and 65 in the lite one.
bool StandApartInWideCell(const Line& above, const Line& line, float height, Edition edition) {
  constexpr PerEdition<float> kFarFromEnd{.full = 7.5f, .lite = 6.5f};
  const float far = kFarFromEnd[edition] * height;
  if (above.cell_end_indent > far && line.cell_end_indent > far) return true;
  if (above.cell_start_indent > 6.5f * height &&
      FloatNearlyEqual(above.cell_start_indent, line.cell_start_indent, height)) {
    return true;
  }
  return edition == Edition::Full && above.ends_with_sentence_mark && line.cell_start_indent > 3 * height &&
         FloatNearlyEqual(line.cell_start_indent, line.cell_end_indent, 0.5f * height);
}

// The cell had no room for the next word.
bool IsWrappedInCell(const Line& above, const Line& line) {
  constexpr float kPadding = 0.5f;  // in font sizes, at either side
  // A line of single letters, such as "A B", holds as many values.
  const auto is_number = [](const Line& l) {
    // "A B" passes with 3 + 1 >= 2 * 2, as does a single character with 1 + 1 >= 2, but "AB C"
    // fails with 4 + 1 < 2 * 3.
    return l.is_digits_and_punct || l.run_text.size() + 1 >= 2 * l.text.size();
  };
  if (line.run_text.empty() || IsClosePunctuation(above.LastChar()) ||
      (is_number(above) && is_number(line)) || EndWithSameName(above.run_text, line.run_text)) {
    return false;
  }
  // Text that may break anywhere needs room for one more character only, other text for its next
  // word.
  const float word = BreaksAnywhere(line.run_text) ? above.font_size : line.RoomNeededBehind(above);
  // The two indents together are the room left over. At font size 10 and a word of 30, indents of
  // 15 and 20 leave 35, less than 30 + 10, so the line was wrapped.
  return above.cell_start_indent + above.cell_end_indent < word + 2 * kPadding * above.font_size;
}

// The order matters: numbers in brackets stand apart even where the cell is full, while a wrapped
// line is kept with the one above whatever the later tests would say.
bool StandApartInNarrowCell(const Line& above, const Line& line, const CellSizes& cell, bool is_last) {
  const auto is_centred = [&](const Line& l) {
    return std::fabs(l.start_indent - l.end_indent) < 0.7f * cell.height;
  };
  if (above.is_bracketed_number_only && line.is_bracketed_number_only) return true;
  if (IsWrappedInCell(above, line)) return false;
  if (is_centred(above) && is_centred(line)) {
    const size_t length = above.text.size();
    // Centred lines of the same length, one to five characters, are values when the text also
    // takes up nearly the whole depth of the cell.
    if (FloatNearlyEqual(cell.depth, cell.block_depth, 0.5f * cell.block_depth) && length > 0 && length < 6 &&
        line.text.size() == length) {
      return true;
    }
    const bool are_latin = above.latin_only && line.latin_only;
    const bool is_title = cell.is_in_first_row && !above.is_digits_and_punct && !line.is_digits_and_punct;
    // Latin lines without figures in the first row skip both tests, so that a centred heading on
    // several lines stays together.
    if (!(are_latin && is_title)) {
      // The last line of a range may well be short, and so deeply indented when centred; its
      // indent proves nothing.
      if (!is_last && (above.start_indent > cell.height || line.start_indent > cell.height)) return true;
      if (are_latin) return true;
    }
  }
  return line.LastChar() != 0 && line.LastChar() == above.LastChar() &&
         FloatNearlyEqual(above.end_indent, line.end_indent, 1);
}

// Whether more brackets are opened than closed, so that the next line goes on.
bool LeavesBracketOpen(const Line& line) {
  int open = 0;
  // A closing bracket counts only while one is open, so "a) (b" still ends with one open instead
  // of cancelling out to zero.
  for (const char16_t c : line.text) open += IsOpenPunctuation(c) - (open > 0 && IsClosePunctuation(c));
  return open > 0;
}

}  // namespace

// True means only that the cell has nothing against one text. Ranges of one line, blocks outside
// tables and texts longer than 300 points pass unexamined.
bool CJXQDFLR_TextBlockProcessorState::CellLayoutAllows(CJXQDFLR_IntRange range) const {
  constexpr float kWideBlock = 300, kMiddlingBlock = 150, kNarrowBlock = 65, kTinyBlock = 50;  // points
  if (range.Length() < 2 || region_kind != RegionKind::kTable) return true;
  const std::optional<CellSizes> cell = CellAround(*this);
  if (!cell || cell->block_length > kWideBlock) return true;
  if (edition() == Edition::Full && cell->length > 2 * cell->block_length &&
      cell->block_length > kMiddlingBlock) {
    return true;
  }
  const float height = cell->height;
  // A slim stack that fills the depth of a very wide cell, say 40 points of text in 420, is
  // refused without a look at its lines.
  if (cell->depth > 3 * height && FloatNearlyEqual(cell->depth, cell->block_depth, 2 * height) &&
      cell->block_length < kTinyBlock && cell->length > 10 * cell->block_length) {
    return false;
  }
  // Each line is compared with the one above it, hence the start at the second. One pair that
  // stands apart refuses the whole range.
  for (int i = range.begin + 1; i < range.end; ++i) {
    if (ReadsOn(i) || LeavesBracketOpen(*lines[i - 1])) continue;
    const Line &above = *lines[i - 1], &line = *lines[i];
    if (cell->block_length > kNarrowBlock ? StandApartInWideCell(above, line, height, edition())
                                          : StandApartInNarrowCell(above, line, *cell, i == range.end - 1)) {
      return false;
    }
  }
  return true;
}

}  // namespace layout
