// Does the text look different beyond a gap?

#include <cmath>
#include <unordered_map>

#include "layout/basics/range_queries.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/gap_questions.h"
#include "layout/columnsplit/relations/question_checks.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/text_element.h"

namespace layout::ColumnSplit {
namespace {

// Whether the lines above and below the gap share something that their texts have, such as a font. `look`
// gives it, or nothing.
template <class Key, class Look>
bool ShareLook(std::span<const ColumnTextLine> lines, const CJXQDFLR_FloatRange& gap, Look look) {
  // One bit for each side, so that a key's entry can record both.
  constexpr unsigned kAbove = 1, kBelow = 2;
  std::unordered_map<Key, unsigned> sides;
  for (const ColumnTextLine& line : lines) {
    // Y grows upwards here: a line whose top lies higher than the gap's upper end is above it.
    const unsigned side = line.extent.hi > gap.hi ? kAbove : kBelow;
    for (const CJXQDFLR_ContentElement* element : line.elements) {
      const CJXQDFLR_TextElement* text = AsTextElement(element);
      const std::optional<Key> key = text ? look(*text) : std::nullopt;
      // A new key starts at 0. A font met above gets 1, and meeting it below makes that 3, which
      // ends the search.
      if (key && (sides[*key] |= side) == (kAbove | kBelow)) return true;
    }
  }
  return false;
}

// The two lines beside a gap; empty when there are none.
std::span<const ColumnTextLine> LinesBeside(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const int above = LineAbove(context, gap);
  // The two lines follow each other in context.lines, so LineAbove must give an index that has a
  // line after it. A negative index gives the empty span, for which ShareLook answers no.
  return above < 0 ? std::span<const ColumnTextLine>() : std::span(context.lines).subspan(above, 2);
}

}  // namespace

bool IsFontSizeDiff(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return IsFontSizeChangeAtGap(context, gap, Axis::Y, 1);
}

bool IsTextFontSizeDiff(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  // The general relation decides first. The sizes of the two lines are compared just when it says
  // no.
  if (IsFontSizeDiffRelation(context, gap)) return true;
  const std::span<const ColumnTextLine> lines = LinesBeside(context, gap);
  if (!gap.HasLength() || lines.empty()) return false;
  const std::optional<float> above = GetLineFontSize(context, context.lines[lines[0].index]);
  const std::optional<float> below = GetLineFontSize(context, context.lines[lines[1].index]);
  // A base unit of 10 asks for a difference of at least 1.5. If either line has no size, the
  // answer is no.
  return above && below && std::fabs(*above - *below) >= 0.15f * context.base_unit;
}

bool IsSimilarFont(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return ShareLook<const CJXQPDF_Font*>(LinesBeside(context, gap), gap, [](const CJXQDFLR_TextElement& text) {
    const CJXQPDF_Font* font = text.GetFont();
    // A null font must become no key; as a key it would make two texts without a font look alike.
    return font ? std::optional(font) : std::nullopt;
  });
}

bool IsSameColor(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  return ShareLook<Argb>(LinesBeside(context, gap), gap, [](const CJXQDFLR_TextElement& text) {
    // Text without a link to its page object gives no key and so can't match.
    return text.link() ? GetTextFillColor(*text.link()) : std::nullopt;
  });
}

}  // namespace layout::ColumnSplit
