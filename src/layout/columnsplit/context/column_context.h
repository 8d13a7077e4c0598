#pragma once

// What the column split knows of one region, the section that it may cut: the measures of its content, its
// columns, bands and lines, and the cut that was made in the end. All rules of the family read it.
//
// THE REGION IS TURNED. Boxes and ranges lie in its reading frame: text runs to the right and lines follow
// each other downwards (y still grows upwards), also where the page has vertical Japanese. So there is one
// case only: Axis::X runs along the lines and divides the region into columns, walked from left to right;
// Axis::Y runs across them and divides it into bands of lines, walked from the top down. `frame.Back` leads
// back to the page. Read the boxes of elements with the BoxOf of element_facts.h.

#include <vector>

#include "layout/basics/orientation.h"
#include "layout/basics/typed_store.h"
#include "layout/columnsplit/context/column_block.h"
#include "layout/columnsplit/context/element_facts.h"
#include "layout/columnsplit/cuts/column_cut.h"
#include "layout/framework/recognize_context.h"

namespace layout::ColumnSplit {

class ColumnContext {
 public:
  ColumnContext(CJXQDFLR_StructureElement& region, WritingDirection direction);
  // The same region with other content, for a closer look. Measures, lines and the cut are copied.
  ColumnContext(const ColumnContext& whole, ElementList content);
  ColumnContext(const ColumnContext&) = delete;
  ColumnContext& operator=(const ColumnContext&) = delete;
  ~ColumnContext();

  CJXQDFLR_RecognizeContext& job() const;
  Edition edition() const { return job().edition(); }
  bool CutsSingleLines() const;  // see CJXQDFLR_RecognizeOptions::cut_single_lines

  CJXQDFLR_StructureElement& region;
  const ReadingFrame frame;

  // ---- Content

  ElementList elements;                    // all below the region, in its order
  CJXQDFLR_Rect box;                       // around them
  mutable ElementFactTable element_facts;  // filled as they are asked for
  // What the elements of the text flow cover on each axis, and the indices of their page objects. Text that
  // was written in one go leaves no gap in the indices.
  PerAxis<CJXQDFLR_RangeList> text_extents;
  CJXQDFLR_IntRangeSet text_indices;

  // ---- Measures. All are 0 in a region without text.

  float base_unit = 0;    // the mean font size over all characters: see GetContextMinUnit
  float recipe_unit = 0;  // the size at which rules are told from content
  float line_gap = 0;     // the usual blank between lines

  // ---- Structure

  // One line for each range of text_extents.y, from the top down. Include lines/text_line.h to use them.
  std::vector<ColumnTextLine> lines;
  bool in_table_cell = false;
  bool single_line_bands = false;  // every band is one line of text without wide blanks
  ColumnSplitResult split_result;  // how the region was cut

  bool is_prepared = false;  // see ColumnContextPrepare
  // Set while filters work on the gaps that text and rules leave: see ColumnContextBuildSecondaryGaps.
  mutable bool building_secondary_gaps = false;

  enum class Question : uint8_t {
    kContinuesColumns,  // see IsContinuousColumnRegion
    kInTableBlock,      // see IsContextInTableBlock
    kLooksLikeKeyTable,
  };
  Answers<Question> answers;

  // Returns the region's only T, in which a group of rules keeps what it has worked out. It is made on first
  // use, from the context if its constructor takes one.
  template <class T>
  T& Keep() const {
    return kept_.Get<T>(*this);
  }
  template <class T>
  void Forget() {
    kept_.Forget<T>();
  }

 private:
  friend const ColumnStrips& GapContextStrips(const ColumnContext& context, Axis axis);
  friend void ResetColumnContext(ColumnContext& context);
  friend void DivideBlocks(const ColumnContext& context, Axis axis);
  friend class ContentReader;

  mutable PerAxis<ColumnStrips> strips_;  // made on first use
  mutable TypedStore kept_;
};

// ---- The context of a section. Each section has at most one, which lives until the job ends or it is
// removed.

// Returns null when the section has none. `section` may be null.
ColumnContext* LookupColumnContext(const CJXQDFLR_StructureElement* section);
// A new context is empty until ColumnContextPrepare (preparation.h) has read the section.
ColumnContext& GetOrCreateColumnContext(CJXQDFLR_StructureElement& section);
void RemoveColumnContext(const CJXQDFLR_StructureElement& section);
// Frees what was worked out for the split. The cut, the lines and the extents of the strips stay, since the
// sections inside still ask for them. The next ColumnContextPrepare reads the section again.
void ResetColumnContext(ColumnContext& context);

// ---- Size and place

// Returns the region's font size, the unit of most limits, or `fallback` for a region without text.
inline float GetContextMinUnit(const ColumnContext& context, float fallback = kDefaultFontSize) {
  return context.base_unit < kEpsilon ? fallback : context.base_unit;
}
inline bool IsContextHorizontal(const ColumnContext& context) { return context.frame.LineAxis() == Axis::X; }
// The length of the region's box along an axis, and across it.
inline float RegionLengthAlong(const ColumnContext& context, Axis axis) {
  return Along(context.box, axis).Length();
}
inline float RegionLengthAcross(const ColumnContext& context, Axis axis) {
  return Across(context.box, axis).Length();
}

// ---- Columns (X) and bands (Y)

// Returns the ranges that the region's content covers on an axis, with a block for each. They are made on
// first use; narrow gaps are closed.
const ColumnStrips& GapContextStrips(const ColumnContext& context, Axis axis);
inline const CJXQDFLR_RangeList& GapContextRangesForAxis(const ColumnContext& context, Axis axis) {
  return GapContextStrips(context, axis).ranges;
}
inline const std::vector<ColumnBlock>& GapContextVectorForAxis(const ColumnContext& context, Axis axis) {
  return GapContextStrips(context, axis).items;
}

// The bands that are left once filters have closed the gaps that part nothing: for all content, and for text
// and rules alone.
ColumnStrips& ColumnContextBuildGaps(const ColumnContext& context);
const ColumnStrips& ColumnContextBuildSecondaryGaps(const ColumnContext& context);

// Returns where the section around this one was cut, on an axis of this region: the strip that was cut out,
// or the space between it and this region. Null when the section was not cut at a strip.
CJXQDFLR_FloatRange ColumnContextAxisExtent(const ColumnContext& context, Axis axis);

// ---- Thickness of lines and blocks

constexpr bool IsBelowOneAndQuarterOf(float font_size, float height) {
  return font_size >= kEpsilon && height < 1.25f * font_size;
}
// Returns whether it is as high as one line, or higher only for raised or larger pieces that read on.
bool LineIsOneLineThick(const ColumnContext& context, const ColumnTextLine& line);
bool BlockIsOneLineThick(const ColumnContext& context, const ColumnBlock& block);

}  // namespace layout::ColumnSplit
