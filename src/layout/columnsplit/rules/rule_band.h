#pragma once

// The rules of a region, and what looks like one, in bands: what stands at one height, or in one column.

#include <span>

#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

struct RuleBand {
  enum class Kind : uint8_t {
    kPlain,
    kFrameOpen,  // the first side of a frame
    kFrameClose,
    kFrameInner,
    kExcluded,  // belongs to a line of text
  };

  Kind kind = Kind::kPlain;
  CJXQDFLR_FloatRange extent;          // on the band's axis
  CJXQDFLR_FloatRange element_extent;  // of its elements alone
  ElementList elements;
  CJXQDFLR_RangeList profile;  // what these cover across the axis
  // The rules across them at which these begin and end; null where they end freely.
  const RuleBand* leading = nullptr;
  const RuleBand* trailing = nullptr;
};

std::span<const RuleBand> GetContextBlockList(ColumnContext& context, Axis axis);

// How far below a band text may stand that belongs to it.
float GetLocalGapAllowance(const ColumnContext& context, const RuleBand& band, float unit);
// The band with the space up to the lines around it.
CJXQDFLR_FloatRange ReachOfRuleBand(const ColumnContext& context, const RuleBand& band, float unit);

// Whether the texts over the band's rules fit into them, and one names a table: "Table 3".
bool DoesLineMatchProfile(const ColumnTextLine& line, const RuleBand& band);

}  // namespace layout::ColumnSplit
