#pragma once

// Can the order in which a page was painted be trusted as the order in which it is read?

#include "layout/basics/orientation.h"
#include "layout/elements/fwd.h"

namespace layout {

enum class OrderClass : uint8_t { kOther = 0, kRule = 2, kMarkup = 3, kText = 4 };
// Markup is a link, or an annotation that marks text, or a path that such a one draws.
OrderClass GetElementOrderClass(const CJXQDFLR_ContentElement& element);

// Returns whether they are few enough to compare each with each.
bool IsBelowGraphLimit(ElementSpan elements);

// Returns true when something covers what was painted before it, and yet would be read first. Among many
// elements only those pairs are tried that sorting them brings together.
bool ContentOrderConflictsWithReadingOrder(ElementSpan elements, BlockOrientation orientation = {});

}  // namespace layout
