#pragma once

// The characters of a text, measured: how large they are and what they cover, also of those in one cell only.
//
//   CharMetrics metrics;
//   lines.probe().CollectCharMetrics(text, cell, metrics);
//   metrics.extents[Axis::X]     // what its words cover from left to right

#include <optional>
#include <unordered_map>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/elements/fwd.h"

namespace layout {

struct CharMetrics {
  std::vector<float> widths, heights;   // only of characters that tell what is usual: no dots, no slivers
  PerAxis<CJXQDFLR_RangeList> extents;  // of all
};

// Returns whether a box counts as content of a cell: it may stick out by a twentieth of its size, or by 2.5
// units. Boxes that are smaller than that turn inside out, so that a letter belongs to the cell that holds
// its middle, and a hairline on the edge of the cell stays outside.
bool BelongsTo(const CJXQDFLR_Rect& cell, const CJXQDFLR_Rect& box);

class TextMetricsProbe {
 public:
  // `size` is about that of a character. What is much thinner is measured in another way, and does not count
  // as a size.
  explicit TextMetricsProbe(float size) : size_(size) {}

  // Adds the characters, with their whole boxes, and the blank between two words of one text. With a cell,
  // only those that belong to it.
  void CollectCharMetrics(const CJXQDFLR_TextElement& text, const std::optional<CJXQDFLR_Rect>& cell,
                          CharMetrics& metrics) const;
  // The same for what they cover along an axis.
  void CollectExtents(const CJXQDFLR_TextElement& text, const std::optional<CJXQDFLR_Rect>& cell, Axis axis,
                      CJXQDFLR_RangeList& extents) const;
  // Returns the box around all that could be collected.
  CJXQDFLR_Rect BoxAround(const CJXQDFLR_TextElement& text) const { return MeasureOnce(text).box; }

 private:
  struct Character {
    CJXQDFLR_Rect box;
    bool tells_width, tells_height;
  };
  struct Measured {
    CJXQDFLR_IntRange range;  // of the text when it was measured
    CJXQDFLR_Rect box;        // around all characters
    std::vector<Character> characters;
  };

  const Measured& MeasureOnce(const CJXQDFLR_TextElement& text) const;
  bool IsInside(const CJXQDFLR_Rect& cell, const CJXQDFLR_Rect& character) const;
  template <class Use>
  void ForEachCharacter(const CJXQDFLR_TextElement& text, const std::optional<CJXQDFLR_Rect>& cell,
                        Use use) const;

  float size_;
  // The same texts are asked about for every cell and row that they may lie in.
  mutable std::unordered_map<const CJXQDFLR_TextElement*, Measured> measured_;
};

}  // namespace layout
