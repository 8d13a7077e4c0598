#pragma once

// What lies in a band, and how it is set off from the band next to it.

#include "layout/generators/header_footer/band_search.h"

namespace layout {

// Returns whether a box in page space lies in those rows, or nearly so.
bool LiesInBand(const SectionThumbnail& picture, const CJXQDFLR_Rect& box, CJXQDFLR_IntRange rows);

struct BandSplit {
  ElementList inside, outside;
};

// A text object stays whole even where it leaves the band. Only what is on the outer side of a rule that
// spans the section belongs to its band.
BandSplit SplitByBand(const SectionThumbnail& picture, ElementSpan elements, CJXQDFLR_IntRange rows,
                      BandSide side, Edition edition);

inline ElementList CollectBandElements(const BandSearch& search, CJXQDFLR_IntRange rows, BandSide side) {
  return SplitByBand(search.picture, search.contents, rows, side, search.edition()).inside;
}

struct BandElementStats {
  CJXQDFLR_RangeList vertical;  // in page space
  float text_size = 0;          // the mean; 0 without text
};
BandElementStats CollectBandStats(const BandSearch& search, CJXQDFLR_IntRange rows);

// Whether at least a line's height is blank between two bands. `band` may also be asked to hold together
// better than that: no gap within it comes near the one between the two.
enum class BandGaps : uint8_t { kAny, kNarrower };
bool IsBandSeparated(const BandSearch& search, CJXQDFLR_IntRange upper, CJXQDFLR_IntRange lower,
                     CJXQDFLR_IntRange band, BandGaps gaps);

// Returns whether a band ends at a blank row, or else far from the next rule. `boundary` is the row of its
// own rule, or -1.
bool TestCandidateEdge(const BandSearch& search, CJXQDFLR_IntRange band, BandSide side, int boundary);

// Takes the size that the text states; returns -1 without text.
float MeanTextSize(ElementSpan elements);

}  // namespace layout
