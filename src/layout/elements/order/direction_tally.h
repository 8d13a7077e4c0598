#pragma once

// What the fonts, the angles and the characters of a group say about its writing direction.

#include <optional>

#include "layout/basics/range_list.h"
#include "layout/basics/turns.h"
#include "layout/elements/fwd.h"

namespace layout {

// Of the texts in fonts that write one way.
struct WritingEvidence {
  int Characters() const { return single_chars + run_chars; }

  int texts = 0;
  int single_chars = 0;       // that are a text of their own
  int run_chars = 0;          // in texts of two or more
  bool has_long_run = false;  // of three or more
  int recognised_chars = 0;   // in graphics
  int runs = 0;
};

struct DirectionTally {
  DirectionTally(ElementSpan elements, const std::optional<ElementRectRotation>& rotation);

  // A lone character of an ordinary font may as well stand in a vertical line.
  int HorizontalVotes() const { return horizontal.runs + horizontal.recognised_chars; }
  int VerticalVotes() const { return vertical.texts + vertical.recognised_chars; }
  bool AllVertical() const { return horizontal.texts == 0 && horizontal.recognised_chars == 0; }
  float MeanFontSize() const { return size_sum / (texts + graphics); }

  int texts = 0;
  int graphics = 0;  // in which characters have been recognised
  WritingEvidence horizontal, vertical;
  int mongolian = 0;
  int mongolian_running_down = 0;

  bool all_quarter_turned = true;  // but not as Mongolian is
  bool all_western_sideways = true;
  bool any_western_sideways = false;
  bool any_western_upright = false;
  bool any_parenthesis = false;  // a fullwidth one: vertical lines need these turned
  bool any_turned_parenthesis = false;

  float size_sum = 0;
  CJXQDFLR_Rect area;  // read with the rotation
  CJXQDFLR_Rect font_box;
  CJXQDFLR_RangeList x_extents;  // of the font-clipped boxes
};

}  // namespace layout
