#pragma once

// How far the lines of a text can reach before they meet what stands beside it, and how they are aligned in
// that room.

#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "editors/section/drawn_table.h"
#include "editors/section/lone_lines.h"
#include "editors/section/room_below/neighbours.h"
#include "editors/section/room_below/surroundings.h"
#include "editors/section/section_edit.h"

namespace editors {

// A text that somebody is about to change, and what stands around it, in its axes.
struct TextOnPage {
  using RunsOn = CJXQPDF_PageSectionEdit::RunsOn;

  CJXQ_Edit& edit;
  RunsOn runs_on;
  CJXQ_FloatRect plate;
  bool is_new;         // without words
  CJXQ_FloatRect box;  // of the words; that of a new text is as high as its plate, and has no width
  int line_count;
  float line_height;

  const CJXQPDF_Page& page;
  CJXQ_Matrix from_page;
  CJXQ_FloatRect page_box;
  std::vector<CJXQPDF_PageObject*> own_objects;
  std::vector<Neighbour> neighbours;
  Surroundings around;
  Margins margins = {};                  // of the page
  std::optional<DrawnTable> table = {};  // that it stands in

  bool IsSingleLine() const { return !is_new && line_count == 1; }
  bool IsSingleLineInCell() const { return table && IsSingleLine() && runs_on == RunsOn::Lines; }
};

// Whether the cell of a line only ends at white grounds on the paper, as behind the labels of a form.
// `neighbours` has what is no text in drawing order.
bool EndsUnseen(const DrawnTable& table, const CJXQ_FloatRect& line, std::span<const Neighbour> neighbours,
                const CJXQ_Matrix& from_page);

// Returns how a text outside tables is aligned between the margins of its page: a title, a date at the right
// margin, or lines that stand for themselves. Nothing for all that begins at the left and may run on.
std::optional<pdf::TextAlignment> AlignmentOnPage(const TextOnPage& text);

struct RoomBeside {
  float begin, end;
  float next_text = std::numeric_limits<float>::max();  // the first text to the right begins there
  float cell_margin = 0;  // between the sides of the cell and the texts of its column
};
RoomBeside FindRoomBeside(const TextOnPage& text, std::optional<pdf::TextAlignment> on_page);

// Returns the column, or the cell, in which a new text was begun in `box`. Its left side is that of the box
// if the text begins there.
CJXQ_FloatRect ColumnAround(const CJXQ_FloatRect& box, const Margins& margins);

// Gives lines the room to both sides if they are aligned in it, on the page or in a cell. Returns false, and
// nothing happens, if they are to run on to the right or to the left only.
bool AlignInRoom(const TextOnPage& text, const RoomBeside& room, std::optional<pdf::TextAlignment> on_page);

}  // namespace editors
