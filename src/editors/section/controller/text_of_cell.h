#pragma once

// Which text is meant by a press beside all texts? None in a box to tick.

#include <span>

#include "editors/section/controller/page_items.h"

class CJXQPDF_PageObjects;
class CPDFSDK_ViewPage;

namespace editors {

// Returns the place in the text of the table cell around `point` that is nearest to it, else `point`. So it
// does in a row without rules between its columns, if the row has no text for the column there.
CJXQ_PointF FindTextOfCell(const CPDFSDK_ViewPage& page, std::span<const PageItem> items, CJXQ_PointF point);

// Whether the point is in a drawn box to tick that no text reaches into. It may stand between the words of a
// row, but isn't theirs.
bool IsInEmptyTickBox(const CJXQPDF_PageObjects& page, CJXQ_PointF point);

// Whether something is drawn from between the text and the point on, such as the box for an answer behind its
// label.
bool HasBoxBetween(const CJXQPDF_PageObjects& page, const TurnedBox& text, CJXQ_PointF point);

}  // namespace editors
