#pragma once

// Which characters does a mark decorate, and how does it lie to them?

#include "layout/textrun/decorations/decorated_line.h"

namespace layout {

// Neighbouring runs of a line, measured once for all marks beside them.
class RunGroup {
 public:
  struct Character {
    const CJXQDFLR_TextElement* text;
    CJXQDFLR_Rect box;
  };

  RunGroup(StructureList runs, const DecoratedLine& line);

  const StructureList runs;
  const CJXQDFLR_Rect box;

  const std::vector<Character>& Characters() const;  // with their ink
  const CJXQDFLR_RangeList& Stretches() const;       // of the line that the content takes
  float FontSize() const;                            // 0 without text
  const DecoratedLine& line() const { return line_; }

 private:
  const DecoratedLine& line_;
  mutable std::optional<std::vector<Character>> characters_;
  mutable std::optional<CJXQDFLR_RangeList> stretches_;
  mutable std::optional<float> font_size_;
};

// What a mark decorates: all that it covers along the line by more than 35 %.
struct DecoratedTextSpan {
  CJXQDFLR_Rect rect;                                    // around the characters
  std::vector<const CJXQDFLR_TextElement*> texts;        // that have any of them
  std::vector<const CJXQDFLR_StructureElement*> groups;  // drawings that stand for text
};

DecoratedTextSpan CollectDecoratedText(const RunGroup& runs, const CJXQDFLR_Rect& decoration);
// The box that the mark is compared with: that of all runs where it decorates nothing.
CJXQDFLR_Rect GetDecoratedTextBox(const DecoratedTextSpan& span, const RunGroup& runs);

// Returns whether a box is a line, and which way it runs.
std::optional<Axis> GetRectLineDirection(const CJXQDFLR_Rect& rect);

// Returns what a stroke along the text is by its place. Nothing unless it is a stroke; `force` takes a thick
// one too.
std::optional<Decoration> ClassifyLineAgainstText(const CJXQDFLR_Rect& stroke, const CJXQDFLR_Rect& text,
                                                  const ReadingFrame& frame, bool force);

}  // namespace layout
