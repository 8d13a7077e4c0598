#pragma once

// A table as it is compared with the last one of the page before.

#include "layout/elements/element_access.h"
#include "layout/framework/page_records.h"

namespace layout {

struct CJXQDFLR_TableAttribute : CJXQ_TableAttribute {
  explicit CJXQDFLR_TableAttribute(CJXQDFLR_StructureElement& table);

  CJXQDFLR_StructureElement& element;
  bool starts_new = false;  // so it goes on from no other table
  bool ends_here = false;
};

// Begins what a cell without text says.
inline constexpr char16_t kWordless = u'\uFFFF';

// Uses narrow forms of wide letters, and no spaces.
CJXQ_WideString NormalizeFullwidthText(std::u16string_view text);

// ---- What the lines around a table say

using LineRows = std::vector<StructureList>;
// The lowest row first. Where rows are not clear, each line is one.
LineRows GroupSectionLines(const StructureList& lines);

enum class TitleSide : uint8_t { kBelow, kAbove };
// The text of a line that names the table; below it, one that ends what belongs to the table. Empty without.
CJXQ_WideString FindTableTitleLine(const LineRows& rows, const CJXQDFLR_Rect& table, TitleSide side);

bool IsTableCaptionText(std::u16string_view text);  // "Table 3: ..."

}  // namespace layout
