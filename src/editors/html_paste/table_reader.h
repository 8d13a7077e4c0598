#pragma once

// A table element's rows and cells, with all that the HTML says about them.

#include <optional>

#include "editors/html_paste/html_walk.h"

namespace editors {

// More cells than this, counting each unit of the grid that one covers, no table on a page has.
constexpr int kMaxTableCells = 65'536;

struct HtmlTableContext {
  HtmlSourceKind source = HtmlSourceKind::Unknown;
  float page_width = 0;
};

// Returns nothing for a table without cells, or with too many.
std::optional<HtmlTable> ReadTable(const StyleSheet& sheet, const GumboElement& table,
                                   const HtmlTableContext& context);

}  // namespace editors
