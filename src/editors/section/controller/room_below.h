#pragma once

// A text that has outgrown its box pushes down what follows in its column, instead of covering it.

#include <span>
#include <vector>

#include "pdf/page/page.h"
#include "pdf/text/merge/merge_records.h"

namespace editors {

struct PushedDown {
  std::vector<float> distances;  // one for each neighbour, 0 for those that stay
  bool has_room = true;          // else text covers what follows it
};

// `text` is a box that its text has outgrown at the bottom by `growth`; `neighbours` are the boxes of all
// else on the page. Nothing is pushed below `floor`. White space gives way before more is moved.
PushedDown PushDown(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
                    float floor);

// Moves the object with its clip, if that would cut it off at its new place.
void MoveObject(CJXQPDF_PageObject& object, CJXQ_PointF by);
std::vector<CJXQPDF_PageObject*> ObjectsOf(const TextBoxBlock& block);  // texts and decorations
// The record alone, not its objects.
void MoveRecord(TextBoxBlock& block, const CJXQPDF_PageObjects& page, CJXQ_PointF by);

}  // namespace editors
