#pragma once

// How closely a thumbnail looks at its elements, and what it can tell of them besides its pixels.

#include <vector>

#include "layout/elements/layers/key_bitmap.h"

namespace layout {

// All but `detail` itself matter only with `detail`.
struct CJXQDFLR_ThumbnailOptions {
  bool detail = false;  // text by character, leaders as rules, charts as text; rules as thick as a cell
  bool wide_tolerance = false;    // rules as thick as two cells
  bool segment_analysis = false;  // filled frames and grids as their rulings
  bool text_rules = false;        // rows of dashes or underscores as rules
  bool box_chars = false;         // with `text_rules`: a lone "+" or "┼" as its two strokes
  bool underline_only = false;    // else no path of an annotation is a rule; an underline never is
};

enum class InkClass : uint8_t { kText = 0, kGraphic = 1, kRule = 2 };

constexpr Argb KeyColorOf(InkClass ink) {
  return ink == InkClass::kText ? kKeyText : ink == InkClass::kGraphic ? kKeyGraphic : kKeyRule;
}

// A box in page space, and the pixels of the grid that it takes.
struct GridPlace {
  CJXQDFLR_Rect rect;
  PixelRect box;
};

// By which test the rulings in a filled path were found.
enum class SegmentSource : uint8_t { kNone, kFrameEdges, kRulingPieces, kGridPieces };

// An element, or a piece of one, as it was painted.
struct CJXQDFLR_ThumbnailColourRecord {
  int index = 0;  // of the character, the segment or the shape; 0 for a whole element
  InkClass ink = InkClass::kText;
  GridPlace place;
  // Where a path was taken apart, these were painted instead.
  std::vector<GridPlace> segments = {};
  SegmentSource segment_source = SegmentSource::kNone;
  const CJXQDFLR_ContentElement* element = nullptr;
};

class CJXQDFLR_ThumbnailColourProfile {
 public:
  void SetColorSeen(InkClass ink);
  void AddLeftEdgeRule(const CJXQDFLR_Rect& rect) { left_edge_rules.InsertRange(rect.Vertical()); }
  void AddTopEdgeRule(const CJXQDFLR_Rect& rect) { top_edge_rules.InsertRange(rect.Horizontal()); }

  bool red_seen = false, green_seen = false, blue_seen = false;
  bool thin_rule_seen = false;  // a path that is all one rule, not a mere dot
  // How far such rules and dots reach that begin at the grid's left edge, and at its top edge.
  CJXQDFLR_RangeList left_edge_rules, top_edge_rules;
  std::vector<CJXQDFLR_Rect> painted;  // what each piece covers, in page space
  // In the order in which they were painted, so those of an element follow each other.
  std::vector<CJXQDFLR_ThumbnailColourRecord> records;
};

}  // namespace layout
