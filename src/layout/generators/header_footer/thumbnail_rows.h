#pragma once

// Scans of the rows in which a running head or foot may end.

#include <optional>

#include "layout/elements/layers/key_bitmap.h"

namespace layout {

enum class Scan : uint8_t { kDown, kUp };

// The least share of a row that a rule across the page covers.
inline constexpr float kRuleAcross = 0.95f;

// The share of the row that is ruled.
float MeasureRowCoverage(const KeyBitmap& bitmap, int row);

// The first row in the direction of the scan that is ruled over that share of its width; of a rule two rows
// thick the second. -1 when there is none.
int FindCoveredRow(const KeyBitmap& bitmap, CJXQDFLR_IntRange rows, float ratio, Scan scan);

// All rows but the blank ones among the first and the last, as many as `margin` and one more. Nothing for a
// picture that is not that high.
std::optional<CJXQDFLR_IntRangeSet> CollectOccupiedRows(const KeyBitmap& bitmap, int margin);

// The rows that have a rule somewhere. None when `rows` reaches out of the picture.
CJXQDFLR_IntRangeSet CollectRuledRows(const KeyBitmap& bitmap, CJXQDFLR_IntRange rows);

// Returns whether three or more rules follow each other from `start` on, before the first of the `ruled`
// ranges that is too thick for a rule.
bool HasThreeRulesBeforeBlock(const KeyBitmap& bitmap, int start, const CJXQDFLR_IntRangeSet& ruled,
                              Scan scan);

// Returns whether `inner` sticks out of `outer` by no more than (1 - ratio) of its length, or 2.5 pixels.
bool IntRangesNearlyOverlap(CJXQDFLR_IntRange outer, CJXQDFLR_IntRange inner, float ratio);

}  // namespace layout
