/*
 * Measures a text object for the rules that judge gaps between objects: its matrices, its box and
 * the letters at its two ends. The ends depend on how the object was drawn. If its kernings show
 * that right-to-left text steps backwards, the items are sorted by their place and the ends are
 * taken from that order, else from the item order.
 */
#include "pdf/text/measured_text.h"

#include <algorithm>
#include <ranges>

#include "base/text/bidi_runs.h"
#include "base/text/unicode_classes.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/text_metrics.h"
#include "pdf/page/text_object.h"

namespace pdf {

namespace {

// Words and numbers that run to the right are drawn that way within right-to-left text too, and leader dots
// may begin at either end.
bool TellsDirection(const GlyphFacts& before, const GlyphFacts& after) {
  // Left-to-right letters and marks have no say. Of the rest, a pair that is not right-to-left
  // counts only if its signs differ, so a row of equal dots tells nothing.
  const auto may_step_back = [](const GlyphFacts& glyph) {
    return base::DirectionOf(glyph.text[0]) != base::BidiDirection::LeftToRight &&
           base::MajorClassOf(glyph.text[0]) != base::MajorClass::Mark;
  };
  return may_step_back(before) && may_step_back(after) &&
         (before.is_right_to_left || before.text != after.text);
}

// An object may hold a single letter, such as the end of "מע"מ)." behind the quotation mark, or none.
bool IsDrawnBackwards(const CJXQPDF_TextObject& object, GlyphTable& glyphs) {
  const std::span<const TextItem> items = object.GetItems();
  int balance = 0;
  // Looks at each kerning that has a character on both sides. Shorter objects have none and count
  // as drawn forwards.
  for (size_t i = 1; i + 1 < items.size(); ++i) {
    const TextItem &before = items[i - 1], &after = items[i + 1];
    if (!items[i].IsKerning() || before.IsKerning() || after.IsKerning()) continue;
    const GlyphFacts &last = glyphs[before.code], &next = glyphs[after.code];
    if (!TellsDirection(last, next)) continue;
    // The middle of the next glyph decides, so slight tightening is no step back. With the glyph
    // before at 100, a next one at 90 that is 8 wide has its middle at 94 and votes for backwards.
    const float middle = after.position + ScaleToFontSize(next.advance, object.GetFontSize()) / 2;
    balance += middle < before.position ? 1 : -1;
  }
  // A tie counts as forwards.
  return balance > 0 && object.GetFontSize() > 0;
}

// Where a blank stands for a joiner, the letter behind it is drawn over it.
float PlaceOf(std::span<const TextItem> items, int index, float font_size, GlyphTable& glyphs) {
  const TextItem& item = items[index];
  const GlyphFacts& glyph = glyphs[item.code];
  const auto next = std::ranges::find_if_not(items.subspan(index + 1), &TextItem::IsKerning);
  // A blank at 50 that is 5 wide, with the next letter at 52, takes the place 52.
  const bool is_covered = glyph.text == u" " && next != items.end() && next->position > item.position &&
                          next->position < item.position + ScaleToFontSize(glyph.advance, font_size);
  return is_covered ? next->position : item.position;
}

// A mark goes with the letter before it, wherever it is drawn.
std::vector<int> OrderFromLeftToRight(std::span<const TextItem> items, float font_size, GlyphTable& glyphs) {
  std::vector<int> order;
  // Indexed by item. The entries of kernings stay 0 and are not read, as kernings do not enter the
  // order.
  std::vector<float> places(items.size());
  for (int i = 0; i < std::ssize(items); ++i) {
    if (items[i].IsKerning()) continue;
    const bool is_mark = base::MajorClassOf(glyphs[items[i].code].text[0]) == base::MajorClass::Mark;
    // The item before may be a mark too, so several marks in a row all take the place of their
    // letter.
    places[i] = is_mark && !order.empty() ? places[order.back()] : PlaceOf(items, i, font_size, glyphs);
    order.push_back(i);
  }
  std::ranges::sort(order, [&](int a, int b) {
    // At equal places the later item comes first: a mark stands left of its letter, and a covered
    // blank right of the letter drawn over it. The strong order keeps the sort valid for any
    // float.
    const auto relation = std::strong_order(places[a], places[b]);
    return relation != 0 ? relation < 0 : a > b;
  });
  return order;
}

// Takes the first character in the given order that is no mark. If there are only marks, the last
// one visited stays, which IsOnlyMarks relies on; without characters the glyph is null.
template <class Indexes>
BoundaryChar FirstLetterOf(const MeasuredText& text, Indexes&& indexes, GlyphTable& glyphs) {
  BoundaryChar found;
  for (const int index : indexes) {
    const TextItem& item = text.object->GetItems()[index];
    if (item.IsKerning() || IsJoinedAccent(text.accented, index)) continue;
    found = {&glyphs[item.code], item.position};
    if (!found.glyph->is_mark) break;
  }
  return found;
}

template <class Indexes>
void SetBoundaries(MeasuredText& text, Indexes&& indexes, GlyphTable& glyphs) {
  text.first = FirstLetterOf(text, indexes, glyphs);
  text.last = FirstLetterOf(text, std::views::reverse(indexes), glyphs);
}

}  // namespace

std::optional<MeasuredText> MeasuredText::Of(const PlacedText& placed, GlyphTable& glyphs,
                                             const AccentedLetters::OfObject* accented) {
  MeasuredText text;
  text.object = placed.object;
  text.accented = accented;
  text.form_matrix = placed.form_matrix;
  text.to_page = placed.ToPage();
  text.box = placed.Box();
  text.is_vertical = placed.object->GetFont()->IsVerticalCIDFont();
  text.space_width = glyphs.SpaceWidth();

  const std::span<const TextItem> items = placed.object->GetItems();
  if (!text.is_vertical && IsDrawnBackwards(*placed.object, glyphs)) {
    text.visual_order = OrderFromLeftToRight(items, placed.object->GetFontSize(), glyphs);
    SetBoundaries(text, text.visual_order, glyphs);
  } else {
    SetBoundaries(text, std::views::iota(0, static_cast<int>(std::ssize(items))), glyphs);
  }
  // Nothing but kernings, or no items at all.
  if (!text.first.glyph) return std::nullopt;
  return text;
}

}  // namespace pdf
