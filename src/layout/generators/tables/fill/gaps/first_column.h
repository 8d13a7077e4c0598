#pragma once

// The first line of a table is the first guess of its columns, or the first column that of its rows. These
// correct it from the others:
//
//       Price           Sum      the titles leave out the first column,
//   Bolt   12    3       36      and one of them stands over two
//
// `raw` is what each line covers, `bridged` the same with small gaps closed; the first of `bridged` is the
// guess. The gaps of `whole` are known to part something. `margin` is on the page.

#include <span>

#include "layout/basics/range_list.h"

namespace layout {

// Divides a title that stands over several columns. Returns whether another line settles the guess, also when
// it is right already.
bool SplitFirstListByDenserRow(const CJXQDFLR_RangeList& whole, std::span<const CJXQDFLR_RangeList> raw,
                               std::span<CJXQDFLR_RangeList> bridged, float margin);
// Adds columns beside the titles. Pieces of other lines that run across a gap of the guess are divided there
// in any case.
bool ExtendFirstListByDenserRow(const CJXQDFLR_RangeList& whole, std::span<const CJXQDFLR_RangeList> raw,
                                std::span<CJXQDFLR_RangeList> bridged, float margin);

// Adds what the line `index` has before the first one, or after it, when no other line has other gaps there.
bool ExtendFirstListDownward(std::span<CJXQDFLR_RangeList> bridged, int index, float margin);
bool ExtendFirstListUpward(std::span<CJXQDFLR_RangeList> bridged, int index, float margin);

}  // namespace layout
