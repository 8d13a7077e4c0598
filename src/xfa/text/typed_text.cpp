/*
 * Lays out the text that a user is typing and answers where its caret, its selection and a given
 * point lie. The constructor does the work in a fixed order: it chooses the text to show, lays it
 * out as lines or as a comb of cells, turns the layout's places into one place for each UTF-16
 * unit and one for the end, and then moves everything into the room. Places and lines are kept
 * relative to `origin_`, which the queries add.
 */
#include "xfa/text/typed_text.h"

#include <algorithm>
#include <cmath>

#include "base/utf8.h"
#include "xfa/fields/field_data.h"

using enum XfaElement;

namespace xfa {
namespace {

// Returns how much of the free room goes before the content: with 10 free, 10 for `end`, 5 for
// `middle` and 0 for all other alignments. It serves both directions, as the caller names the two
// values.
float FreeBefore(XfaEnum alignment, XfaEnum middle, XfaEnum end, float free) {
  return alignment == end ? free : alignment == middle ? free / 2 : 0;
}

}  // namespace

TypedTextBox::TypedTextBox(TextLayout& layout, CXFA_Node& field, const TypedText& typed, const Box& room)
    : typed_(typed) {
  CXFA_FieldData data(field);
  const CXFA_Node* const ui = data.GetUiNode();
  const XfaElement kind = data.GetUiElement().value_or(kTextEdit);
  const bool wraps =
      kind == kTextEdit && ui && ui->ReadBooleanValue(XfaAttribute::kMultiLine).value_or(false);
  CJXQ_WideString shown = typed.text;
  if (kind == kPasswordEdit) {
    const CJXQ_WideString sign = ui ? ui->GetTextOrEmpty(XfaAttribute::kPasswordChar) : CJXQ_WideString();
    // One sign stands for each UTF-16 unit, not for each character, so the places of the signs
    // still match the offsets in `typed_.text`.
    shown = std::u16string(shown.size(), sign.empty() ? u'*' : sign[0]);
  }
  if (shown.empty()) shown = u" ";  // the caret needs a line
  const ShownText text = MakeShownText(field, shown);
  const XfaEnum across = text.paragraphs[0].alignment;

  const CXFA_Node* const comb = ui ? ui->FindChildByElement(kComb) : nullptr;
  const int cells = comb ? comb->GetIntegerOrZero(XfaAttribute::kNumberOfCells) : 0;
  if (cells > 0) {
    LayOutComb(layout, field, shown, room.width / static_cast<float>(cells), cells);
  } else {
    // Without wrapping the layout gets no width, and `Place` aligns the text afterwards.
    lines_ = layout.Layout(text, wraps ? std::optional(room.width) : std::nullopt, &places_);
  }
  // An empty line holds no character to take a place from. In a wrapping field its caret therefore
  // starts where the alignment would put it, for instance at the full width when aligned to the
  // right.
  FindPlaces(wraps ? FreeBefore(across, XfaEnum::kCenter, XfaEnum::kRight, room.width) : 0);
  Place(room, across, text.vertical_alignment, wraps || cells > 0);
}

// Each character stands in the middle of its cell.
void TypedTextBox::LayOutComb(TextLayout& layout, const CXFA_Node& field, CJXQ_WideView text, float width,
                              int cells) {
  // Counts characters rather than units, as a surrogate pair takes one cell.
  int used = 0;
  for (size_t i = 0; i < text.size(); ++used) base::NextCodePoint(text, i);
  const XfaEnum alignment = MakeShownText(field, text).paragraphs[0].alignment;
  const int free = typed_.text.empty() ? cells - 1 : std::max(cells - used, 0);
  // With 5 cells and 2 characters, 3 cells are free: text aligned to the right begins in cell 3,
  // centered text in cell 1 and other text in cell 0.
  int cell = alignment == XfaEnum::kRight ? free : alignment == XfaEnum::kCenter ? free / 2 : 0;
  for (size_t i = 0; i < text.size(); ++cell) {
    const size_t begin = i;
    base::NextCodePoint(text, i);
    ShownText sign = MakeShownText(field, text.substr(begin, i - begin));
    // The field's alignment has already chosen the first cell. Within a cell each character is
    // centered.
    for (TextParagraph& paragraph : sign.paragraphs) paragraph.alignment = XfaEnum::kCenter;
    const float left = static_cast<float>(cell) * width;
    TextBox box = layout.Layout(sign, width);
    if (box.lines.empty()) continue;
    for (TextPiece& piece : box.lines[0].pieces) piece.x += left;
    // The first box brings the line with its top and height; later ones add only their pieces to
    // it.
    if (lines_.lines.empty()) {
      lines_ = std::move(box);
    } else {
      std::ranges::move(box.lines[0].pieces, std::back_inserter(lines_.lines[0].pieces));
    }
    // Fills up to `i`, so both halves of a surrogate pair get the place of their cell.
    places_.resize(i, {.line = 0, .start = left, .end = left + width});
  }
}

// Line ends have no place of their own: there the caret stands behind the text of their line.
void TypedTextBox::FindPlaces(float start_of_empty_line) {
  const std::vector<CharacterPlace> characters = std::exchange(places_, {});
  const CJXQ_WideView text = typed_.text;
  size_t next = 0;
  // Runs one step past the last unit, so `places_` is never empty. For "a\nb" the layout's two
  // places become four: a, the line end behind a, b, and the end behind b.
  for (size_t i = 0; i <= text.size(); ++i) {
    const bool ends_line = i == text.size() || text[i] == u'\n';
    const bool is_empty_line = i == 0 || text[i - 1] == u'\n';
    if (!ends_line && next < characters.size()) {
      places_.push_back(characters[next++]);
      continue;
    }
    CharacterPlace place{.line = i == 0 ? 0 : places_.back().line + 1, .start = start_of_empty_line};
    if (!is_empty_line) {
      // The end of the place before is the right end for left-to-right text and the left end for
      // right-to-left text, so the caret follows the direction of reading.
      place = {.line = places_.back().line, .start = places_.back().end};
    } else if (characters.size() > next && text.empty()) {
      // For an empty text the blank shown in its stead was laid out. Its start already heeds the
      // alignment or the comb cell.
      place.start = characters[next].start;
    }
    place.end = place.start;
    places_.push_back(place);
  }
}

void TypedTextBox::Place(const Box& room, XfaEnum across, XfaEnum down, bool fills_width) {
  origin_ = {room.x, room.y};
  const float free_height = std::max(room.height - lines_.height, 0.0f);
  origin_.y += FreeBefore(down, XfaEnum::kMiddle, XfaEnum::kBottom, free_height);
  // Wrapped lines and combs already span the room, so moving them again would align them twice.
  if (!fills_width) {
    float width = 0;
    // Measures by the places and not by the lines' width, so that blanks typed at the end count
    // and the caret behind them has room.
    for (const CharacterPlace& place : places_) width = std::max({width, place.start, place.end});
    const float free_width = std::max(room.width - width, 0.0f);
    origin_.x += FreeBefore(across, XfaEnum::kCenter, XfaEnum::kRight, free_width);
  }
  // Needs the origin set above. If the caret lies at 110 and the room ends at 90, the text moves
  // 20 to the left; lines that fill the height move up in the same way.
  const Box caret = GetCaret();
  if (!fills_width) origin_.x -= std::max(caret.x - room.Right(), 0.0f);
  if (free_height <= 0) origin_.y -= std::max(caret.Bottom() - room.Bottom(), 0.0f);
}

Box TypedTextBox::GetCaret() const {
  // A caret behind the text counts as one at its end.
  const CharacterPlace& place = places_[std::min(typed_.caret, places_.size() - 1)];
  if (place.line >= lines_.lines.size()) return {.x = origin_.x, .y = origin_.y};
  const TextLineBox& line = lines_.lines[place.line];
  return {.x = origin_.x + place.start, .y = origin_.y + line.top, .width = 0, .height = line.height};
}

std::vector<Box> TypedTextBox::GetSelection() const {
  std::vector<Box> boxes;
  const auto [begin, end] = std::minmax(typed_.anchor, typed_.caret);
  // No line has this number, so the first place always opens a box and `boxes.back()` exists
  // below.
  size_t line_before = lines_.lines.size();
  for (size_t i = begin; i < std::min(end, places_.size()); ++i) {
    const CharacterPlace& place = places_[i];
    if (place.line >= lines_.lines.size()) continue;
    const TextLineBox& line = lines_.lines[place.line];
    // In right-to-left text a place ends to the left of its start.
    const float left = origin_.x + std::min(place.start, place.end);
    const float right = origin_.x + std::max(place.start, place.end);
    if (std::exchange(line_before, place.line) != place.line) {
      boxes.push_back({.x = left, .y = origin_.y + line.top, .width = right - left, .height = line.height});
      continue;
    }
    Box& box = boxes.back();
    // Has to be read before `box.x` changes, as the box's right side is counted from it.
    const float all_right = std::max(box.Right(), right);
    box.x = std::min(box.x, left);
    box.width = all_right - box.x;
  }
  return boxes;
}

size_t TypedTextBox::FindOffset(CJXQ_PointF point) const {
  size_t line = 0;
  while (line + 1 < lines_.lines.size() && point.y >= origin_.y + lines_.lines[line + 1].top) ++line;
  size_t nearest = places_.size() - 1;
  float least = std::numeric_limits<float>::max();
  for (size_t i = 0; i < places_.size(); ++i) {
    const float distance = std::abs(origin_.x + places_[i].start - point.x);
    // Of two places equally near, the earlier one wins. The end of the text is a place too, so a
    // point behind the last line's text can reach it.
    if (places_[i].line != line || distance >= least) continue;
    least = distance;
    nearest = i;
  }
  return nearest;
}

}  // namespace xfa
