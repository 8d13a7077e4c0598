#pragma once

// What the figure generator has found in a section: pieces of text, drawings, frames and tables, which it
// then joins until each stands for something.

#include <unordered_map>
#include <vector>

#include "base/function_ref.h"
#include "layout/basics/box_grid.h"
#include "layout/elements/element_access.h"
#include "layout/elements/layers/pixel_grid.h"

namespace layout {

enum class ComponentKind : uint8_t { kText, kFigure, kBackground, kPath, kFrame, kTable };

struct Component {
  // There must be elements.
  Component(ComponentKind kind, ElementList elements, const CJXQDFLR_PixelGrid& grid);

  bool IsText() const { return kind == ComponentKind::kText; }
  bool IsPath() const { return kind == ComponentKind::kPath; }
  bool IsFigure() const { return kind == ComponentKind::kFigure || kind == ComponentKind::kBackground; }
  bool IsFrameOrTable() const { return kind == ComponentKind::kFrame || kind == ComponentKind::kTable; }
  int GetFirstIndex() const { return index_ranges.IsEmpty() ? -1 : index_ranges.Front().begin; }

  // Takes over all that belongs to `other`, and stays what it is.
  void Absorb(Component&& other);

  ComponentKind kind;
  ElementList elements;
  CJXQDFLR_Rect box;
  PixelRect pixel_box;                // in the section's grid
  CJXQDFLR_IntRangeSet index_ranges;  // of page objects
  const CJXQDFLR_ContentElement* first_painted;
  int last_blended = -1;  // the last page object that is blended with what lies beneath it
  bool has_merged_text = false;
};
using ComponentList = std::vector<Component>;

// Compares the painting order of all that belongs to a component. This is a strict weak order.
bool Precedes(const Component& a, const Component& b);
void SortComponentsByLayerOrder(ComponentList& components);
void AppendComponents(ComponentList& to, ComponentList&& from);

// Returns whether nothing else was painted between what the two consist of.
bool RangeListsJoinWithoutNewGaps(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b);

// ---- Whether one may take in another. "Nearly" allows a tenth of the part to stick out.

using MergeRule = bool(const Component& whole, const Component& part);

MergeRule CJXQDFLR_CanMerge;          // nearly contains it
MergeRule CJXQDFLR_AbsoluteContains;  // contains it
MergeRule CJXQDFLR_MergeIntersect;
MergeRule CJXQDFLR_NonRingText;          // nearly contains what has no text of its own
MergeRule CJXQDFLR_PathMergeFigure;      // contains what is no figure, frame or table with text of its own
MergeRule CJXQDFLR_FigureMergeText;      // nearly contains it, and was painted first
MergeRule CJXQDFLR_TableMergeFigure;     // contains it, or most of it and was painted together with it
MergeRule CJXQDFLR_TableMergeText;       // nearly contains it; touching is enough for a single element
MergeRule CJXQDFLR_GMergeGViaBlendType;  // it is blended with what lies beneath
MergeRule CJXQDFLR_ContainsWithIndexOrder;
MergeRule CJXQDFLR_AlmostContainsWithIndexOrder;
MergeRule CJXQDFLR_RMergeG;  // contains it but for a seventh

// Boxes that have a whole side in common: a table whose borders were drawn row by row.
MergeRule HaveSideInCommon;

// ---- Merging

// All become one, of the first one's kind.
void MergeAll(ComponentList& components);
void MergeWithinList(ComponentList& components, MergeRule* rule);
// Each source goes to the first target that takes it.
void MergeAcrossLists(ComponentList& targets, ComponentList& sources, MergeRule* rule);
// Returns true when it took any.
bool MergeIntoComponent(Component& target, ComponentList& sources, MergeRule* rule);

// ---- Which overlap, and which of these came first?

class OverlapGraph {
 public:
  // `components` must be in painting order.
  OverlapGraph(const ComponentList& components,
               base::FunctionRef<bool(const Component& earlier, const Component& later)> related);

  // Indices in ascending order.
  const std::vector<int>& Before(size_t index) const { return before_[index]; }
  const std::vector<int>& After(size_t index) const { return after_[index]; }

 private:
  std::vector<std::vector<int>> before_, after_;
};

// Whether anything in one lies over anything in the other. Texts never do. The components must stay where
// they are.
class ComponentOverlapRelation {
 public:
  bool operator()(const Component& a, const Component& b);

 private:
  const BoxGrid& BoxesIn(const Component& component);

  std::unordered_map<const Component*, BoxGrid> boxes_;
};

}  // namespace layout
