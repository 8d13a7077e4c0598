#pragma once

// The characters of a line, read once for all the tests that ask about them.

#include <optional>
#include <span>
#include <vector>

#include "base/function_ref.h"
#include "layout/basics/orientation.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/text_recognizers.h"
#include "layout/paragraph/lines/statistic_line.h"

namespace layout {

// The content of a line in the order in which it is read, for the walk that finds its words. Of text that is
// printed over itself, only what was painted last.
ElementList CollectWalkElements(const CJXQDFLR_StructureElement& line);
// The children that leave ink of the line's own: spans, those of its links, and lines drawn under, over or
// through the text. Other decorations do not count.
StructureList InkedChildren(const CJXQDFLR_StructureElement& line);
// Returns whether something below the element is neither text nor a drawing whose characters have been
// recognised.
bool ContainsNonTextContent(const CJXQDFLR_StructureElement& element);
// What the text of a line is read from: a text element, or the characters recognised in something drawn.
struct LineTextSource {
  const CJXQDFLR_TextElement* text = nullptr;
  const CJXQDFLR_ElementPartList* parts = nullptr;
};
enum class Overprints : uint8_t { kLeaveOut, kTakeLast };
std::vector<LineTextSource> TextSourcesOf(const CJXQDFLR_StructureElement& line, Overprints overprints);
// The text of a span that holds nothing else, or of graphics that stand for text. Empty for all else.
CJXQ_WideString GetInlineElementText(const CJXQDFLR_StructureElement& element);

// What a piece of a drawing says. The pieces of one element share their text, which is told at the first.
struct GraphicText {
  CJXQ_WideString text{};  // empty for pieces that stand for no text
  bool was_told = false;
};
// `told` holds the elements that were told before, and gets this one.
GraphicText CollectAltTextElement(const CJXQDFLR_TextWalkItem& piece, StructureList& told);

// Returns whether it is a break between two words, or between a word and something that is no text.
inline bool IsGap(const CJXQDFLR_TextWalkItem& item) {
  return item.kind >= WalkItemKind::kSpace && item.kind <= WalkItemKind::kBoxGap;
}

// A character in reading order. Those that have been recognised in a drawing or a picture have no text
// element.
struct LineChar {
  CJXQDFLR_Rect Box() const { return text ? text->GetCharFontClippedBBox(index) : part_box; }

  char32_t code_point;
  int run;  // of `text_runs`
  const CJXQDFLR_TextElement* text = nullptr;
  int index = -1;  // in `text`
  CJXQDFLR_Rect part_box{};
};

// Small strokes stand for the dots of a leader: "." for a single one, "‥" for a double one. Other characters
// come back as they are.
char32_t AsLeader(const LineChar& c, float longest_hyphen = 5);

// Returns whether a line consists of numbers and what joins them, as in "3, 12-14".
bool IsDigitCommaDashLine(std::span<const CJXQDFLR_TextWalkItem> runs, std::span<const LineChar> characters);

// Lives as long as its line. The line must not be edited meanwhile.
class LineContent {
 public:
  // The block holds the lines above, and not yet this one.
  LineContent(const LineWording& line, const CJXQDFLR_TextBlockProcessorState& block);

  const CJXQDFLR_TextBlockProcessorState& block() const { return block_; }
  const ReadingFrame& frame() const;  // of the block
  CJXQDFLR_FontUtils& fonts() const;
  // The line above, complete; null for the first of the block.
  const CJXQDFLR_StatisticLine* Previous() const { return previous_; }

  // All content below the line, decorations too, from the line's start to its end.
  ElementSpan Elements() const { return elements_; }
  // The characters of `text_runs`, without those that have no code.
  std::span<const LineChar> Chars() const;
  // Returns those of a line in which graphics stand for text, child by child; empty for any other.
  std::vector<LineChar> CollectCharsFromChildren() const;
  // Feeds the line to a recogniser from its start until it answers, and returns the answer. `before` is told
  // of each character that comes next, and gets null before anything else.
  int Feed(
      CJXQDFLR_TextRecognizer& recognizer,
      base::FunctionRef<void(const LineChar*)> before = [](const LineChar*) {}) const;
  // Returns what stands in a part of the line, over its whole height.
  CJXQ_WideString TextIn(CJXQDFLR_FloatRange along) const;

 private:
  const LineWording& line_;
  const CJXQDFLR_TextBlockProcessorState& block_;
  const CJXQDFLR_StatisticLine* previous_;
  ElementList elements_;
  mutable std::optional<std::vector<LineChar>> chars_;
};

}  // namespace layout
