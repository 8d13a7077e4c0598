#pragma once

// The content of a section in columns, as it stands without the graphics that may cover them.

#include <span>

#include "base/work_limits.h"
#include "layout/basics/range_list.h"
#include "layout/generators/covers/cover_item.h"

namespace layout::covers {

// What lies in one range of the primary axis: a column. Or, among the line bands, a line of text.
struct CoverBand {
  CJXQDFLR_FloatRange interval;  // around the items; null while there are none
  CJXQDFLR_RangeList primary_projection, secondary_projection;
  CoverItems items;
  float text_size = 0;

  bool IsUsable() const {
    return interval.HasLength() && !primary_projection.IsEmpty() && !secondary_projection.IsEmpty();
  }
  void Add(const CoverItem& item);
  void Add(const CoverBand& other, bool with_items = true);
};
using CoverBands = std::vector<CoverBand>;

// All that one search knows. Every element of the section is in one of the first three lists.
struct CoverContext {
  Axis primary = Axis::X;
  bool has_vertical_text = false;
  float text_size = 0;  // the mean

  CoverItems content;
  CoverItems candidates;
  CoverItems covers;

  CJXQDFLR_RangeList all_primary, all_secondary;  // what the content covers
  CJXQDFLR_RangeList text_secondary;              // and its text alone
  CoverItems text_items, rulings;
  CoverBands bands, line_bands;

  // In visits of an item. When it runs out, what is left to decide counts as content.
  base::WorkBudget work{50'000'000};

  // Returns whether columns would stand side by side; else blocks of lines follow each other.
  bool IsAlongLines() const { return (primary == Axis::X) != has_vertical_text; }

  // What the element covers counts as content from now on: the columns that it meets become one.
  void AddToColumns(const CoverItem& item);
  void AddToContent(const CoverItem& item) {
    AddToColumns(item);
    content.push_back(&item);
  }
  // All covers, after all, are content. Nobody looks at the columns any more.
  void GiveUpCovers();
};

// Returns false when there are no columns.
bool BuildColumns(CoverContext& context);
CJXQDFLR_RangeList CollectRanges(const CoverBands& bands);
CJXQDFLR_RangeList CollectSecondaryProjections(const CoverBands& bands);

// Returns null when no band has this very interval.
const CoverBand* FindBand(std::span<const CoverBand> bands, const CJXQDFLR_FloatRange& interval);
// One band for each range, of all those that lie in it.
void RegroupBands(CoverBands& bands, const CJXQDFLR_RangeList& ranges);
void MergeBandsAcrossGaps(CoverBands& bands, CJXQDFLR_RangeList& ranges, std::vector<int> gaps);
// The band, united with all that it meets, goes behind the others. For a trial their items may be left out.
void InsertBand(CoverBands& bands, CoverBand band, bool with_items = true);

// What the items that stand beside a range of the secondary axis cover of the primary one.
struct ItemsBeside {
  CJXQDFLR_RangeList projection;
  float text_size = 0;
};
ItemsBeside ProjectItemsBeside(const CoverItems& items, const CJXQDFLR_FloatRange& secondary);

// Closes gaps below `width`, or 5 units. Returns the number of those that are left.
int CloseNarrowGaps(CJXQDFLR_RangeList& ranges, float width);

}  // namespace layout::covers
