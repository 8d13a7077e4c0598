#pragma once

// The rules of a region, and what looks like one, in bands: what stands at one height, or in one column. The
// names of some functions call a band a record.

#include <optional>
#include <span>
#include <vector>

#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/context/ask_once.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

struct RuleBand {
  enum class Kind : uint8_t {
    kUnset,  // not compared with the rules across it yet
    kPlain,
    kFrameOpen,  // the first side of a frame
    kFrameClose,
    kFrameInner,
    kOfText,  // belongs to a line of text: an underline, the bar of a fraction, a box around one line
  };
  // Its place among bands that rules across them tie together.
  enum class Run : uint8_t { kSingle, kFirst, kMiddle, kLast };
  enum class Question : uint8_t { kInsideLines, kAllWhite, kCrossed, kMostlyText };

  // Upright rules stand beside each other on Axis::X, the others above each other on Axis::Y.
  bool IsUpright() const { return axis == Axis::X; }

  Axis axis = Axis::X;
  Kind kind = Kind::kUnset;
  Run run = Run::kSingle;
  bool is_content = false;             // it lies where the region's text is, not in a gap
  bool underlines_text = false;        // the text above it
  bool underlines_entry = false;       // the same, of an entry of a table of contents
  bool is_taken = false;               // see band_selections.h
  CJXQDFLR_FloatRange extent;          // on the band's axis
  CJXQDFLR_FloatRange element_extent;  // of its elements alone
  ElementList elements;
  CJXQDFLR_RangeList profile;                // what these cover across the axis
  Kept<CJXQDFLR_RangeList> refined_profile;  // see GetRefinedProfile
  mutable ElementList crossing_elements;     // pieces of the lines that it stands in: see StandsInsideLines
  // The rules across them at which these begin and end; null where they end freely.
  const RuleBand* leading = nullptr;
  const RuleBand* trailing = nullptr;
  Answers<Question> answers;
};

// The rules that run across the axis, for X the upright ones, in reading order. Worked out once. While that
// goes on, and for a region without text, there are none.
std::span<const RuleBand> GetContextBlockList(const ColumnContext& context, Axis axis);
// Returns those that run along it, which frame the others.
std::span<const RuleBand> GetCrossBands(const ColumnContext& context, Axis axis);
// A first look, before the lines are known: which of the elements in class kRule are rules? The context is a
// scratch one.
std::vector<RuleBand> FindRulesAtFirstLook(const ColumnContext& scratch, ElementSpan rules, Axis axis);

// Returns how far below a band text may stand that belongs to it.
float GetLocalGapAllowance(const ColumnContext& context, const RuleBand& band, float unit);
// The band with the space up to the lines around it.
CJXQDFLR_FloatRange ReachOfRuleBand(const ColumnContext& context, const RuleBand& band, float unit);

// Returns whether the texts over the band's rules fit into them, and one names a table: "Table 3".
bool DoesLineMatchProfile(const ColumnTextLine& line, const RuleBand& band);

}  // namespace layout::ColumnSplit
