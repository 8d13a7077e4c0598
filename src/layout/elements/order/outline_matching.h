#pragma once

// Which lines of a page does a bookmark or a link lead to? Candidates are given in reading order. The answer
// starts with the best; where that holds only a part of the title, the lines with the rest follow.

#include <optional>
#include <string_view>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout {

struct CJXQDFLR_DestInfo;
struct StyleSummary;

// What the destination leaves open, or gives as 0, is the left or the top of `page`.
CJXQDFLR_Point DestinationTargetPoint(const CJXQDFLR_DestInfo& destination, const CJXQ_Matrix& matrix,
                                      const CJXQDFLR_Rect& page);

struct TitleMatch {
  StructureList blocks;  // empty when the pieces of the title on the page do not fit the best line
  float score = 0;
};

// For many questions about the same candidates, whose texts are read once.
class OutlineMatcher {
 public:
  explicit OutlineMatcher(StructureSpan candidates);
  ~OutlineMatcher();

  // Matches by nearness to the point; the title may be empty. Returns no lines when the point rather means
  // the next page.
  StructureList ByPoint(std::u16string_view title, CJXQDFLR_Point point) const;
  // The title has no blanks. Without a destination page only its exact text counts.
  std::optional<TitleMatch> ByTitle(std::u16string_view title, bool has_dest_page) const;

 private:
  StructureList candidates_;
  std::vector<StyleSummary> styles_;
};

}  // namespace layout
