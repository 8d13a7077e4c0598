#pragma once

// What can be edited on a page, as the pointer and the guides see it: text boxes, then open sections.

#include <vector>

#include "editors/section/section_edit.h"

namespace editors {

struct PageItem {
  // The item comes from a recognised text box, or from an open section.
  const TextBoxBlock* box = nullptr;
  CJXQPDF_PageSectionEdit* section = nullptr;
  CJXQ_FloatRect rect;  // upright
  float angle = 0;      // degrees

  TurnedBox Turned(const CJXQPDF_PageObjects& page) const { return {rect, angle, page}; }
  // Returns whether the point lies before or behind a line, at its height. Who clicks there wants to type.
  bool IsBesideText(CJXQ_PointF upright) const;
};

// Returns the angle of the first text in the box; 0 for a box without text.
inline float AngleOfBox(const TextBoxBlock& box) {
  return box.lines.empty() || box.lines[0].objects.empty() ? 0 : box.lines[0].objects[0]->angle;
}

}  // namespace editors
