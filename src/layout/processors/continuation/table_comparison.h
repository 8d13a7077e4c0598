#pragma once

// Does a table go on from the last one of the page before?

#include <optional>
#include <string_view>

#include "layout/framework/model_modules.h"
#include "layout/framework/page_records.h"

namespace layout {

// Returns how many of its first rows repeat the head of the earlier table; nothing when it does not go on
// from it.
std::optional<int> ContinuedHeaderRows(const CJXQ_TableAttribute& previous,
                                       const CJXQ_TableAttribute& current);

// Returns whether it says so itself, as "表 2 (续)" does.
bool HasContinuationMarker(std::u16string_view text);

// ---- Parts of the above

bool TableTitlesMatch(std::u16string_view previous, std::u16string_view current);
using BoundRows = std::vector<std::vector<float>>;
bool TableColumnsMatch(const BoundRows& previous, const BoundRows& current, float tolerance);
using TextRows = std::vector<std::vector<CJXQ_WideString>>;
// The same labels again: then it is another table of the same kind.
bool TableRowLabelsMatch(const TextRows& previous, const TextRows& current);
int CountRepeatedHeaderRows(const CJXQ_TableAttribute& previous, const CJXQ_TableAttribute& current);
// Returns whether the numbers of the rows go on. True for rows without numbers.
bool SerialNumbersContinue(int header_rows, const TextRows& previous, const TextRows& current);

// Whether the first row goes on from the last row of the earlier page, by what the texts mean.
struct HeaderRefinement {
  int header_rows;          // -1: the table does not go on after all
  int continued_cells = 0;  // of the row that was broken by the page
};
HeaderRefinement RefineHeaderRows(const CJXQ_TableAttribute& previous, const CJXQ_TableAttribute& current,
                                  const CJXQDFLR_StructureElement& table, int header_rows);

}  // namespace layout
