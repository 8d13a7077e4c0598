/*
 * Measures the characters of a text once, keeps the result per text, and answers from it which of
 * them lie in a given cell. MeasureOnce picks a box for each character, notes whether it may serve
 * as a sample of size, and adds the blank behind the text where there is one. Both collecting
 * methods go through ForEachCharacter, which compares the whole text with the cell before it tests
 * single characters. BelongsTo holds the general tolerance for content at the edge of a cell, and
 * IsInside widens it for characters.
 */
#include "layout/generators/tables/fill/measure/char_size.h"

#include "base/text/unicode_classes.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/fonts/font_utils.h"
#include "pdf/page/text_object.h"

namespace layout {

bool BelongsTo(const CJXQDFLR_Rect& cell, const CJXQDFLR_Rect& box) {
  constexpr float kShare = 0.05f, kLeast = 2.5f;
  if (cell.Contains(box)) return true;
  const auto shrink = [&](CJXQDFLR_FloatRange range) {
    // The share takes over from the fixed margin at a length of 50: a box 100 long may stick out
    // by 5, one 20 long by 2.5.
    const float margin = std::max(kShare * range.Length(), kLeast);
    const float lo = range.lo + margin, hi = range.hi - margin;
    // A letter from 97 to 101 shrinks to 99.5 and 98.5, in the wrong order. Swapped, they form a
    // range of one unit around its middle at 99.
    return lo <= hi ? CJXQDFLR_FloatRange{lo, hi} : CJXQDFLR_FloatRange{hi, lo};
  };
  return cell.Horizontal().Contains(shrink(box.Horizontal())) &&
         cell.Vertical().Contains(shrink(box.Vertical()));
}

namespace {

// What lies between a text and the next one that was written with it, when that is an ordinary blank, or the
// slit between two letters. Columns stand further apart, but for numbers, which may be set closely.
CJXQDFLR_Rect SpaceBehind(const CJXQDFLR_TextElement& text) {
  constexpr float kWidest = 0.5f;  // of the font size
  CJXQDFLR_FontUtils& fonts = text.GetFontUtils();
  const CJXQPDF_TextObject& object = text.GetTextObject();
  const int last = text.GetLastCharIndex();
  // The search runs past the end of this element, through the rest of the text object that it is a
  // piece of.
  int next = last + 1;
  while (next < object.CountItems() && fonts.IsBlank(object, next)) ++next;
  if (text.IsVertical() || next == object.CountItems()) return {};
  const auto is_digit = [&](int index) {
    return IsNumberChar(fonts.GetCharUnicode(text.GetFont(), object.GetItems()[index].code));
  };
  // With a number character on both sides, the space is left open, so that close columns of
  // figures are not bridged.
  if (is_digit(last) && is_digit(next)) return {};
  const CJXQDFLR_Rect before = fonts.GetCharRect(object, last, Measure::kFontClipped),
                      after = fonts.GetCharRect(object, next, Measure::kFontClipped);
  const float width = after.left - before.right;
  // At font size 10, a space of up to 5 counts. Characters that touch or overlap leave none.
  if (!(width > 0 && width <= kWidest * object.GetFontSize())) return {};
  // The rectangles above are in the coordinates of the text object, so the result has to be
  // brought onto the page. Its height is that of the character before the space.
  return CJXQDFLR_Rect{before.right, after.left, before.bottom, before.top}.Transformed(text.GetMatrix());
}

}  // namespace

const TextMetricsProbe::Measured& TextMetricsProbe::MeasureOnce(const CJXQDFLR_TextElement& text) const {
  constexpr float kThin = 0.1f;
  Measured& measured = measured_[&text];
  // A new entry starts out empty, and one whose text has since got another character range is
  // measured again. Otherwise the stored result is returned.
  if (measured.range == text.GetCharIntRange()) return measured;

  measured = {.range = text.GetCharIntRange(), .box = {}, .characters = {}};
  // With a size of 10, a box less than 1 wide or high is thin.
  const auto is_thin = [limit = kThin * size_](const CJXQDFLR_Rect& box) {
    return box.Width() < limit || box.Height() < limit;
  };
  // Some fonts tell too large a box; the tighter one counts.
  const bool font_box_is_loose = BoxOf(text).Area() < BoxOf(text, Measure::kFontClipped).Area();
  for (const MeasuredChar& character : MeasuredChars(text)) {
    CJXQDFLR_Rect box = character.Box(Measure::kFontClipped);
    if (font_box_is_loose || is_thin(box)) box = character.Box(Measure::kGlyphs);
    if (!box.HasArea()) continue;
    // The test is repeated on the box finally chosen: a character that was thin by its font box
    // can still give a size if its glyph is not.
    const bool tells_width = character.kind != CharKind::kLeaderDot && !is_thin(box);
    // A leader dash is a sample of width but not of height, a dot of neither.
    measured.characters.push_back({box, tells_width, tells_width && character.kind != CharKind::kLeaderDash});
    measured.box.Union(box);
  }
  // The blank gives no size but covers space, so words of one text do not look like separate
  // columns. The text's box must grow with it, because cells are compared with that box first.
  if (const CJXQDFLR_Rect blank = SpaceBehind(text); blank.HasArea()) {
    measured.characters.push_back({blank, false, false});
    measured.box.Union(blank);
  }
  return measured;
}

// A character may stick out at an edge by half its size, else it must belong to the cell as other content
// does.
bool TextMetricsProbe::IsInside(const CJXQDFLR_Rect& cell, const CJXQDFLR_Rect& character) const {
  if (cell.Contains(character)) return true;
  const CJXQDFLR_Rect inside = cell.Intersection(character);
  if (!inside.HasArea()) return false;

  struct Cut {
    bool is_small, is_none;
  };
  const auto cut_along = [&](Axis axis) -> Cut {
    const CJXQDFLR_FloatRange part = Along(inside, axis), edges = Along(cell, axis);
    const float cut = std::fabs(Along(character, axis).Length() - part.Length());
    // The cut must be at the edge of the cell and below half the character size. With size 10, a
    // character from 146 to 154 loses 4 at a border at 150, on either side of it, so both
    // neighbouring cells take it.
    const bool reaches_edge = FloatNearlyEqual(part.lo, edges.lo) || FloatNearlyEqual(part.hi, edges.hi);
    return {reaches_edge && cut < 0.5f * size_, cut < kEpsilon};
  };
  const Cut x = cut_along(Axis::X), y = cut_along(Axis::Y);
  // At least one direction must have a small cut, and the other a small one or none. A larger cut
  // leaves the decision to BelongsTo.
  if (x.is_small ? y.is_small || y.is_none : y.is_small && x.is_none) return true;
  return BelongsTo(cell, character);
}

template <class Use>
void TextMetricsProbe::ForEachCharacter(const CJXQDFLR_TextElement& text,
                                        const std::optional<CJXQDFLR_Rect>& cell, Use use) const {
  const Measured& measured = MeasureOnce(text);
  if (cell && !cell->Meets(measured.box)) return;
  // A text wholly inside the cell, or asked about without one, skips the test of single
  // characters.
  const bool takes_all = !cell || cell->Contains(measured.box);
  for (const Character& character : measured.characters) {
    if (takes_all || IsInside(*cell, character.box)) use(character);
  }
}

void TextMetricsProbe::CollectCharMetrics(const CJXQDFLR_TextElement& text,
                                          const std::optional<CJXQDFLR_Rect>& cell,
                                          CharMetrics& metrics) const {
  ForEachCharacter(text, cell, [&](const Character& character) {
    if (character.tells_width) metrics.widths.push_back(character.box.Width());
    if (character.tells_height) metrics.heights.push_back(character.box.Height());
    // Extents grow by characters that give no size as well, so dots and blanks still close gaps.
    for (const Axis axis : base::kAxes) metrics.extents[axis].InsertRange(Along(character.box, axis));
  });
}

void TextMetricsProbe::CollectExtents(const CJXQDFLR_TextElement& text,
                                      const std::optional<CJXQDFLR_Rect>& cell, Axis axis,
                                      CJXQDFLR_RangeList& extents) const {
  ForEachCharacter(text, cell,
                   [&](const Character& character) { extents.InsertRange(Along(character.box, axis)); });
}

}  // namespace layout
