#pragma once

// How much of each mark every line of a picture has, counted when somebody asks. Who changes marks while
// using a profile tells it so; else it is made anew for each stage, which costs little.

#include <optional>
#include <vector>

#include "layout/elements/scans/bitmap_runs.h"

namespace layout {

class MarkProfile {
 public:
  explicit MarkProfile(const KeyBitmap& picture)
      : picture_(picture), lines_{Slots(picture.height()), Slots(picture.width())} {}

  // Returns the facts of the line that runs along `axis`, which must be one of the picture.
  const RowFacts& operator()(Axis axis, int line) const {
    std::optional<RowFacts>& facts = lines_[axis][line];
    if (!facts) facts = picture_.FactsOfLine(axis, line);
    return *facts;
  }

  // Marks in the box have changed.
  void Forget(const PixelRect& box) {
    const PixelRect inside = box.Intersection(picture_.Bounds());
    for (const Axis axis : base::kAxes) {
      const CJXQDFLR_IntRange touched = Across(inside, axis);
      for (int line = touched.begin; line < touched.end; ++line) lines_[axis][line].reset();
    }
  }

 private:
  using Slots = std::vector<std::optional<RowFacts>>;

  KeyBitmap picture_;
  mutable PerAxis<Slots> lines_;
};

}  // namespace layout
