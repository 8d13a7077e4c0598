#pragma once

// Strips of a region that hold a figure. They are found as bands (Axis::Y) or columns (Axis::X) of all
// content, joined over the gaps inside a figure; a strip in which text is the main thing is dropped.

#include <span>
#include <vector>

#include "base/function_ref.h"
#include "layout/basics/geometry.h"
#include "layout/columnsplit/context/ask_once.h"
#include "layout/columnsplit/context/strips.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

struct FigureBand {
  struct Content {
    ElementList elements;
    CJXQDFLR_RangeList own;     // what they cover of the band's axis
    CJXQDFLR_RangeList across;  // and across it

    CJXQDFLR_FloatRange Span() const { return own.Extent(); }
  };
  enum class Question : uint8_t { kRuleDrawing, kStandalone };

  Axis axis = Axis::X;
  CJXQDFLR_FloatRange extent;  // on that axis
  Content graphics, text, rules;
  Answers<Question> answers;
  bool is_grouped = false;  // part of a figure together with the bands around it

  void Add(const FigureBand& other);
  ElementList AllElements() const;  // text first, then graphics and rules
  ElementList DrawnElements() const;

  // Returns what graphics and rules cover together; text and rules; all three.
  CJXQDFLR_RangeList DrawnOwn() const;
  CJXQDFLR_RangeList DrawnAcross() const;
  CJXQDFLR_RangeList TextAndRulesOwn() const;
  CJXQDFLR_RangeList TextAndRulesAcross() const;
  CJXQDFLR_RangeList AllAcross() const;
  CJXQDFLR_FloatRange DrawnSpan() const { return graphics.Span().United(rules.Span()); }
};

using FigureBands = Strips<FigureBand>;

// One band for each range, with what lies in it. An element may lie in several.
FigureBands MakeFigureBands(const ColumnContext& context, ElementSpan elements,
                            const CJXQDFLR_RangeList& ranges, Axis axis);
// Gaps are given by their indices.
void MergeFigureBandsAcrossGaps(FigureBands& bands, std::span<const int> gaps);
void RemoveFigureBandsIf(FigureBands& bands, base::FunctionRef<bool(const FigureBand&)> test);
// Leaves out what lies beside `range`, unless that holds all of the band.
void RebuildFigureBandToRange(const ColumnContext& context, FigureBand& band,
                              const CJXQDFLR_FloatRange& range);

// Returns those of the region that hold a figure, worked out once.
const FigureBands& GetContextFigureBands(const ColumnContext& context, Axis axis);

}  // namespace layout::ColumnSplit
