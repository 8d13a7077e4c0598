#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// Sets running heads, feet and page numbers apart from the body of a page:
//
//   Annual report                    [header]
//   ---------------------------
//   The year began with ...          [body]
//
//              - 5 -                 [footer]
//
// First come artifacts that the document has attached to an edge of the page, then rules across the page,
// then short bands that blank rows part from the body. What is found must still stand a list of tests, since
// titles, tables and footnotes look much the same.
namespace CJXQDFLR_HeaderFooterGenerator {

bool Run(Attempt& attempt);

}  // namespace CJXQDFLR_HeaderFooterGenerator

}  // namespace layout
