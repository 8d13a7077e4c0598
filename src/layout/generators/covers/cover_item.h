#pragma once

// The elements of a section while covers are looked for: graphics that lie across the gap between columns.
//
// The search goes along one axis of the page, the primary one, on which gaps are to part the columns.

#include <vector>

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"

namespace layout::covers {

struct CoverItem {
  CJXQDFLR_ContentElement* element = nullptr;
  CJXQDFLR_Rect rect;  // within the page; null for what lies outside
  CJXQDFLR_FloatRange primary, secondary;
  bool is_ruling = false;
  bool is_text = false;
  float text_size = 0;  // of text

  bool HasArea() const { return primary.HasLength() && secondary.HasLength(); }
};

// The items stay where they are for as long as the search lasts.
using CoverItems = std::vector<const CoverItem*>;

ElementList ElementsOf(const CoverItems& items);
void SortByDrawingOrder(CoverItems& items);
// Sorts by where the items begin along the primary axis, then by where they end.
void SortAlongPrimary(CoverItems& items);

// Returns whether a graphic may be a cover: no rule, no mark, and not small beside text of that size.
bool IsCoverCandidate(const CoverItem& item, float text_size);

// ---- Two items

// Returns whether the boxes fill more than that share of the box around both.
bool RectOverlapShareExceeds(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, float share);
// Returns whether two graphics are pieces of one: one lies in the other, or they were drawn one after the
// other and side by side.
bool ItemsConnect(const CoverItem& a, const CoverItem& b);
// Returns whether what lies beneath `item` shows through in `rect`.
bool ShowsWhatLiesBeneath(const CoverItem& item, const CJXQDFLR_Rect& rect);
// Returns whether one of the two lets the other shine through.
bool OneShowsThrough(const CoverItem& a, const CoverItem& b);
// Returns whether a path has another colour than the cover beside which it was drawn, and neither holds the
// other.
bool PathColorsClash(const CJXQDFLR_ContentElement& cover, const CJXQDFLR_ContentElement& candidate);

}  // namespace layout::covers
