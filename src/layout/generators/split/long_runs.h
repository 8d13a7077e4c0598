#pragma once

#include <map>

#include "layout/elements/layers/key_bitmap.h"

namespace layout {

// The long runs of one kind of pixel, by the line that they lie on.
using LongRuns = std::map<int, CJXQDFLR_IntRangeSet>;

// Lines run along `axis`. A run counts when it is longer than `share` of its line.
template <PixelTest kMark>
LongRuns FindLongRuns(const KeyBitmap& picture, Axis axis, float share) {
  LongRuns long_runs;
  const float least = share * Along(picture.Bounds(), axis).Length();
  for (int line = 0; line < Across(picture.Bounds(), axis).end; ++line) {
    for (const CJXQDFLR_IntRange& run : picture.Runs<kMark>(axis, line)) {
      if (run.Length() > least) long_runs[line].InsertRange(run);
    }
  }
  return long_runs;
}

// Returns neighbouring lines as one block.
inline CJXQDFLR_IntRangeSet BlocksOfLines(const LongRuns& long_runs) {
  CJXQDFLR_IntRangeSet blocks;
  for (const auto& [line, runs] : long_runs) blocks.InsertRange(CJXQDFLR_IntRange::At(line));
  return blocks;
}

}  // namespace layout
