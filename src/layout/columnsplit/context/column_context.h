#pragma once

// What the column split knows of one region, the section that it may cut: its content measured once, its
// columns, bands and lines, and how it was cut in the end. All rules of the family ask here.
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
  // The same region with other content, for a closer look: measures, lines and the cut are copied.
  ColumnContext(const ColumnContext& whole, ElementList content);
  ColumnContext(const ColumnContext&) = delete;
  ColumnContext& operator=(const ColumnContext&) = delete;
  ~ColumnContext();

  CJXQDFLR_RecognizeContext& job() const;
  Edition edition() const { return job().edition(); }

  CJXQDFLR_StructureElement& region;
  const ReadingFrame frame;

  // ---- Content

  ElementList elements;  // all below the region, in its order
  CJXQDFLR_Rect box;     // around them
  // What the text flow covers, and its page objects. What is written in one go leaves no gap in them.
  PerAxis<CJXQDFLR_RangeList> text_extents;
  CJXQDFLR_IntRangeSet text_indices;

  // ---- Measures; 0 without text

  float base_unit = 0;    // the mean font size over all characters: see GetContextMinUnit
  float recipe_unit = 0;  // the size at which rules are told from content
  float line_gap = 0;     // the usual blank between lines

  // ---- Structure

  // One for each range of text_extents.y, the highest first. Include lines/text_line.h to use them.
  std::vector<ColumnTextLine> lines;
  bool in_table_cell = false;
  bool single_line_bands = false;  // every band is one line of text without wide blanks
  ColumnSplitResult split_result;  // how the region was cut

  bool is_prepared = false;  // see ColumnContextPrepare
  // Set while filters work on the gaps that text and rules leave: see ColumnContextBuildSecondaryGaps.
  bool building_secondary_gaps = false;

  enum class Question : uint8_t {
    kContinuesColumns,  // see IsContinuousColumnRegion
    kInTableBlock,      // see IsContextInTableBlock
    kLooksLikeKeyTable,
  };
  Answers<Question> answers;

  // The region's one T, made on first use, from the context if it takes one: what a group of rules works out
  // and keeps.
  template <class T>
  T& Keep() {
    return kept_.Get<T>(*this);
  }
  template <class T>
  void Forget() {
    kept_.Forget<T>();
  }

 private:
  friend ColumnStrips& GapContextStrips(ColumnContext& context, Axis axis);
  friend void ResetColumnContext(ColumnContext& context);
  friend class ContentReader;

  PerAxis<ColumnStrips> strips_;
  TypedStore kept_;
};

// ---- The context of a section: one for each, until the job ends or somebody removes it

ColumnContext* LookupColumnContext(const CJXQDFLR_StructureElement* section);  // null for none, and for null
// As yet empty: see ColumnContextPrepare (preparation.h).
ColumnContext& GetOrCreateColumnContext(CJXQDFLR_StructureElement& section);
void RemoveColumnContext(const CJXQDFLR_StructureElement& section);
// Drops what the last split has worked out, but for the cut, the lines and what the strips cover: the
// sections inside still ask for these. The next ColumnContextPrepare starts anew.
void ResetColumnContext(ColumnContext& context);

// ---- Size and place

inline float GetContextMinUnit(const ColumnContext& context, float fallback = kDefaultFontSize) {
  return context.base_unit < kEpsilon ? fallback : context.base_unit;
}
inline bool IsContextHorizontal(const ColumnContext& context) { return context.frame.LineAxis() == Axis::X; }
// How far the region reaches along an axis, and across it.
inline float GetContextBoxCrossExtent(const ColumnContext& context, Axis axis) {
  return Along(context.box, axis).Length();
}
inline float GetContextBoxExtent(const ColumnContext& context, Axis axis) {
  return Across(context.box, axis).Length();
}

// ---- Columns (X) and bands (Y)

// What all content covers of an axis, with a block for each range. Made on first use; narrow gaps are closed.
ColumnStrips& GapContextStrips(ColumnContext& context, Axis axis);
inline const CJXQDFLR_RangeList& GapContextIntervalsForAxis(ColumnContext& context, Axis axis) {
  return GapContextStrips(context, axis).ranges;
}
inline std::vector<ColumnBlock>& GapContextVectorForAxis(ColumnContext& context, Axis axis) {
  return GapContextStrips(context, axis).items;
}

// The bands that remain when gaps which separate nothing are closed; and those of text and rules alone.
ColumnStrips& ColumnContextBuildGaps(ColumnContext& context);
ColumnStrips& ColumnContextBuildSecondaryGaps(ColumnContext& context);

// Where the section around this one was cut, on an axis of this region: the strip that was cut out, or what
// lies between it and this region. Null when that was no cut at a strip.
CJXQDFLR_FloatRange ColumnContextAxisExtent(const ColumnContext& context, Axis axis);

// ---- Thickness of lines and blocks

constexpr bool IsBelowOneAndQuarterOf(float font_size, float height) {
  return font_size >= kEpsilon && height < 1.25f * font_size;
}
// A line may be higher where it has raised or larger pieces that read on.
bool LineIsOneLineThick(ColumnContext& context, ColumnTextLine& line);
bool BlockIsOneLineThick(ColumnContext& context, const ColumnBlock& block);

}  // namespace layout::ColumnSplit
