#pragma once

// Where new text comes among the objects that the page has drawn.

#include <unordered_set>
#include <vector>

#include "editors/section/object_loan.h"
#include "editors/section/to_page/kept_text.h"

namespace editors {

// Brings the objects into the order in which the page has drawn their neighbours: texts that lie over each
// other, such as letters and their marks, are read in it. Returns their places there. What is left of a text
// stays where that was, and new text comes where the old stood, or next to its neighbour: others may lie over
// both.
ObjectLoan::Places OrderAsDrawn(const CJXQPDF_PageSectionEdit& section,
                                const std::vector<const CJXQPDF_PageObject*>& texts,
                                const std::vector<KeptText>& kept,
                                const std::unordered_set<const CJXQPDF_PageObject*>& shadows,
                                ObjectLoan::Objects& objects);

}  // namespace editors
