#pragma once

// Where a region is cut, and into which sections. A cut is a value: splitters make some, the best one is
// kept, and only that one changes the page.

#include <optional>
#include <span>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/context/ask_once.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"
#include "layout/elements/layers/element_groups.h"

namespace layout::ColumnSplit {

// A strip across the region. What lies before, in and after it becomes sections of their own.
struct CutStrip {
  enum class Edges : uint8_t { kExact, kWidened, kNarrowed };  // by a hair, for what ends right at an edge

  CJXQDFLR_FloatRange extent;  // on the cut's axis
  Edges edges = Edges::kExact;
  // Otherwise what lies in the strip goes with what follows it.
  bool is_section = true;
};

struct ColumnCut {
  // X puts the sections side by side, Y one below the other.
  Axis axis = Axis::X;
  std::vector<CutStrip> strips;
  // All places at which the region would be cut in the same way, one after the other, if there are many.
  std::vector<CutStrip> alike;
  // These stand instead of strips, where sections lie over each other: the page objects of each section but
  // the first, which takes the others.
  std::vector<CJXQDFLR_IntRangeSet> index_sets;

  // ---- For a single strip around artifacts

  ElementList artifacts;         // belong to the strip wherever they lie
  CJXQDFLR_Rect exclusion_rect;  // rules beside it belong to the sections before and after
  CJXQDFLR_Rect reported_rect;   // what the cut says of its place, instead of its strip

  // ---- What the sections are marked with

  enum class Mark : uint8_t {
    kNone,
    kColumnBlocks,     // each section is a block of its own
    kBorderlessTable,  // the strip is one
  };
  Mark mark = Mark::kNone;
  bool classify_strips = false;  // tell sections of graphics and rules from text

  // Cuts at all places that are alike. In a form of a thousand rows each cut would else measure all rows that
  // are left.
  void TakeAlike();

  // The sections in reading order, at least two; nothing when the cut divides nothing.
  std::optional<ElementGroups> Groups(const ColumnContext& context, ElementSpan elements) const;
  // Returns whether an element, or anything of `parts`, lies on both sides of an edge.
  bool Cuts(const ColumnContext& context, const CJXQDFLR_ContentElement& element, ElementSpan parts) const;
};

// So many places make a cut at all of them worth while; fewer are cut one by one. Columns are as high as the
// region, so that each cut between them measures most of it again.
constexpr int kManyCuts = 32, kManyColumns = 6;

// Which splitter found the cut.
enum class SplitKind : uint8_t {
  kNone,
  kGap,
  kFigure,
  kArtifact,
  kFigureCover,
  kFigureFloat,
  kBorderlessTable,
  kCorner,
  kOneLine,
};

struct ColumnSplitResult {
  SplitKind kind = SplitKind::kNone;
  std::optional<ColumnCut> cut;
  ElementGroups groups;
  bool is_whole_table = false;  // the region is one borderless table, and stays whole
  Kept<bool> is_supported;      // see SplitResultTest
};

// Returns where the cut divides the region, in its reading frame: around all strips. The null box for a cut
// by page objects, and without a cut.
CJXQDFLR_Rect GetSplitRegionRect(const ColumnContext& context, const ColumnSplitResult& result);
CJXQDFLR_Rect GetSplitBoundsRect(const ColumnContext& context, const ColumnSplitResult& result);

}  // namespace layout::ColumnSplit
