#pragma once

// Bands of a picture of text cores: neighbouring pixel lines that have ink. `axis` is the way these lines
// run, so X means rows. `breadth` is how many pixels a well filled line has.

#include "layout/elements/layers/key_bitmap.h"

namespace layout {

// The greatest figures among the lines of a band.
struct BandInk {
  int count = 0;
  int longest_run = 0;
};
BandInk MaxInkAcrossLines(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, Axis axis);

// The most lines in a row that have a fifth of the band's usual ink.
int LongestDenseBand(const KeyBitmap& bitmap, CJXQDFLR_IntRange band, Axis axis);

// Any ink counts.
CJXQDFLR_IntRangeSet SplitBitmapIntoBands(const KeyBitmap& bitmap, Axis axis);
// A nearly empty line behind a well filled one parts bands too: a heading across columns does not join them.
CJXQDFLR_IntRangeSet SplitBitmapIntoBands(const KeyBitmap& bitmap, Axis axis, int breadth);

// Neighbours are similar when they could be two lines of one text: close, alike, one of them well filled, and
// not both thicker than `line_thickness`.
enum class BandPairs : uint8_t { kSimilar, kDistinct };
// Unites the neighbours of one sort.
void MergeSimilarBands(const KeyBitmap& bitmap, CJXQDFLR_IntRangeSet& bands, int line_thickness, Axis axis,
                       int breadth, BandPairs merged);

// Returns whether the text stands in three or more blocks, side by side or over each other.
bool TextSplitIntoBlocks(const KeyBitmap& bitmap);

}  // namespace layout
