#pragma once

// Text is moved on its page with all that belongs to it, by a way on the page.

#include <vector>

#include "base/geometry.h"
#include "pdf/page/fwd.h"

struct TextBoxBlock;

namespace editors {

// For an object that is about to move: its clip goes along if it would cut it off at its new place.
void MoveClip(CJXQPDF_PageObject& object, CJXQ_PointF by);
void MoveObject(CJXQPDF_PageObject& object, CJXQ_PointF by);
std::vector<CJXQPDF_PageObject*> ObjectsOf(const TextBoxBlock& block);  // texts and decorations
// Returns whether there is more than blanks.
bool HaveInk(const std::vector<CJXQPDF_PageObject*>& objects);
// The record alone, not its objects. Copies of it stay as they are.
void MoveRecord(TextBoxBlock& block, const CJXQPDF_PageObjects& page, CJXQ_PointF by);

}  // namespace editors
