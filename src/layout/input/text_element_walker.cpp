#include "layout/input/text_element_walker.h"

#include "base/text/unicode_classes.h"
#include "layout/elements/text_element.h"
#include "layout/framework/fonts/font_utils.h"
#include "pdf/font/fonts/font_types.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

using Item = CJXQDFLR_TextWalkItem;
using enum WalkItemKind;

// In thousandths of the font size: about a space.
constexpr int kUsualWordGap = 230;

CJXQDFLR_TextElement* TextElementOf(IJXQDFLR_Element* element) {
  return AsTextElement(element->AsContentElement());
}

// A text element as it lies in its line. Lengths are in thousandths of its font size.
class WalkedText {
 public:
  WalkedText(CJXQDFLR_TextElement& text, PageDirection direction)
      : text_(text),
        object_(text.GetTextObject()),
        fonts_(text.GetFontUtils()),
        vertical_(text.IsVertical() || direction == PageDirection::kDown || direction == PageDirection::kUp),
        leftwards_(!vertical_ && direction == PageDirection::kLeft),
        line_height_(HeightOf(fonts_.GetFontBBox(object_).NullIfZero())) {}

  void AppendRuns(std::vector<Item>& items) {
    // Unless the letters are spaced out, only a blank or a kerning can make a gap.
    const bool spaced_out =
        object_.text_state && std::fabs(object_.text_state->char_spacing * pdf::kGlyphUnitsPerEm /
                                        object_.GetFontSize()) >= kUsualWordGap;
    const auto [begin, end] = text_.GetCharIntRange();
    CJXQDFLR_IntRange run;
    for (int i = begin; i < end; ++i) {
      if (fonts_.IsBlank(object_, i)) continue;
      const bool may_break = !run.IsNull() && (spaced_out || run.end != i);
      if (const std::optional<Item> gap = may_break ? BreakBetween(run.end - 1, i) : std::nullopt) {
        items.push_back({kCharRun, &text_, std::exchange(run, {})});
        items.push_back(*gap);
      }
      run.AddIndex(i);
    }
    if (!run.IsNull()) items.push_back({kCharRun, &text_, run});
  }

  // To the text at `index`, the next of the line. Both have characters; like all text elements, they begin
  // and end with visible ones.
  std::optional<Item> BreakBefore(const std::vector<IJXQDFLR_Element*>& line, size_t index) const {
    const CJXQDFLR_TextElement& next = *TextElementOf(line[index]);
    const int last = text_.GetLastCharIndex(), first = next.GetCharIntRange().begin;
    if (leftwards_ && RightmostChar(next).x < LeftmostChar(text_).x) {
      const float from = WhereReadingFromLeftBegan(line, index);
      const FacingChar facing = FindFacingChar(line, index, from);
      if (facing.x < from) {
        return Judge(from - facing.x, GetCharGapAdvance(*facing.text, facing.index), line_height_,
                     kElementGap);
      }
    }
    const CJXQDFLR_Point from = GetCharOrigin(object_, last, true);
    const CJXQDFLR_Point to = GetCharOriginInElement(text_, next, first, true);
    const float dx = to.x - from.x, dy = to.y - from.y;
    if (!vertical_ && std::fabs(dy) > std::fabs(dx)) {
      return Judge(dx + dy, GetCharGapAdvance(next, first), line_height_, kElementGap);
    }
    return Judge(dx - dy, GetCharGapAdvance(text_, last), line_height_, kElementGap);
  }

 private:
  float HeightOf(const CJXQDFLR_Rect& box) const { return vertical_ ? box.Width() : box.Height(); }

  // ---- Lines read from the right. Numbers and Latin words in them are read from the left, and may come as
  // one text or as one for each letter: the ends that face each other count.

  struct FacingChar {
    const CJXQDFLR_TextElement* text;
    int index;
    float x;  // in the space of this text
  };

  FacingChar LeftmostChar(const CJXQDFLR_TextElement& text) const {
    return std::min(CharAt(text, text.GetCharIntRange().begin), CharAt(text, text.GetLastCharIndex()),
                    IsLeftOf);
  }
  FacingChar RightmostChar(const CJXQDFLR_TextElement& text) const {
    return std::max(CharAt(text, text.GetCharIntRange().begin), CharAt(text, text.GetLastCharIndex()),
                    IsLeftOf);
  }
  FacingChar CharAt(const CJXQDFLR_TextElement& text, int index) const {
    return {&text, index, GetCharOriginInElement(text_, text, index, true).x};
  }
  static bool IsLeftOf(const FacingChar& a, const FacingChar& b) { return a.x < b.x; }

  float WhereReadingFromLeftBegan(const std::vector<IJXQDFLR_Element*>& line, size_t next) const {
    float x = LeftmostChar(text_).x;
    for (size_t i = next; i-- > 0;) {
      const CJXQDFLR_TextElement* text = TextElementOf(line[i]);
      if (!text) break;
      if (text == &text_ || text->GetCharCount() == 0) continue;
      const float start = LeftmostChar(*text).x;
      if (!(start < x)) break;
      x = start;
    }
    return x;
  }

  FacingChar FindFacingChar(const std::vector<IJXQDFLR_Element*>& line, size_t next, float from) const {
    FacingChar facing = RightmostChar(*TextElementOf(line[next]));
    for (size_t i = next + 1; i < line.size(); ++i) {
      const CJXQDFLR_TextElement* text = TextElementOf(line[i]);
      if (!text) break;
      if (text->GetCharCount() == 0) continue;
      const FacingChar end = RightmostChar(*text);
      if (!(end.x > facing.x && end.x < from)) break;
      facing = end;
    }
    return facing;
  }

  // The blank in the cell of a fullwidth form counts as gap.
  float GetCharGapAdvance(const CJXQDFLR_TextElement& text, int index) const {
    const int code = text.GetCharCode(index);
    const CJXQDFLR_Rect glyph = fonts_.GetCharBBox(text.GetFont(), code);
    if (IsFullwidthChar(text.GetCharCodePoint(index)) && glyph.HasArea()) {
      return text.IsVertical() ? glyph.Height() : glyph.Width();
    }
    return static_cast<float>(fonts_.GetCharWidthOfFont(text.GetFont(), code));
  }

  std::optional<Item> BreakBetween(int previous, int index) const {
    const CJXQDFLR_Point from = GetCharOrigin(object_, previous, true),
                         to = GetCharOrigin(object_, index, true);
    const float dx = to.x - from.x, dy = to.y - from.y;
    const float glyph_height = HeightOf(fonts_.GetCharBBox(text_.GetFont(), text_.GetCharCode(index)));
    if (leftwards_ && dx < 0) {
      return Judge(-dx, GetCharGapAdvance(text_, index), std::fmin(glyph_height, line_height_), kWordGap);
    }
    return Judge(vertical_ ? dy - dx : dx - dy, GetCharGapAdvance(text_, previous),
                 std::fmin(glyph_height, line_height_), kWordGap);
  }

  std::optional<Item> Judge(float distance, float advance, float char_size, WalkItemKind gap) const {
    constexpr float kLeastBackStep = 0.5f;   // of the character size
    constexpr float kLeastGapShare = 0.75f;  // of the font's word gap
    if (distance <= -kLeastBackStep * char_size) return Item{.kind = kBackStep, .distance = distance};
    const int threshold = fonts_.GetWordGapThreshold(object_);
    if (distance >= kLeastGapShare * (threshold > 0 ? threshold : kUsualWordGap) + advance) {
      return Item{.kind = gap, .distance = distance};
    }
    return std::nullopt;
  }

  CJXQDFLR_TextElement& text_;
  const CJXQPDF_TextObject& object_;
  CJXQDFLR_FontUtils& fonts_;
  const bool vertical_;
  const bool leftwards_;  // the line is read from the right
  const float line_height_;
};

std::optional<Item> BreakBetweenBoxes(const IJXQDFLR_Element& first, const IJXQDFLR_Element& next) {
  constexpr float kLeastGapShare = 0.25f;  // of the thinner one, across the gap
  if (!first.AsContentElement() || !next.AsContentElement()) return std::nullopt;
  const CJXQDFLR_Rect a = first.GetBBox(), b = next.GetBBox();
  const auto gap_along = [&](Axis axis) {
    return std::max(0.0f, -Along(a, axis).Intersection(Along(b, axis)).Length());
  };
  const Axis axis = gap_along(Axis::X) > gap_along(Axis::Y) ? Axis::X : Axis::Y;
  if (gap_along(axis) > kLeastGapShare * std::min(Across(a, axis).Length(), Across(b, axis).Length())) {
    return Item{.kind = kBoxGap, .distance = gap_along(axis)};
  }
  return std::nullopt;
}

bool IsEmptyText(IJXQDFLR_Element* element) {
  return TextElementOf(element) && TextElementOf(element)->GetCharCount() == 0;
}

}  // namespace

Status CJXQDFLR_TextElementWalker::Next(std::vector<Item>& items) {
  if (next_ == elements_.size()) return kFinished;
  IJXQDFLR_Element* element = elements_[next_++];

  std::optional<WalkedText> text;
  if (TextElementOf(element)) {
    text.emplace(*TextElementOf(element), direction_).AppendRuns(items);
    while (!IsEmptyText(element) && next_ < elements_.size() && IsEmptyText(elements_[next_])) ++next_;
  } else {
    const CJXQDFLR_ContentElement* content = element->AsContentElement();
    items.push_back({kWholeElement, element, content ? content->GetCharIntRange() : CJXQDFLR_IntRange{}});
  }
  if (next_ == elements_.size()) return kFinished;

  std::optional<Item> gap;
  if (!text || !TextElementOf(elements_[next_])) {
    gap = BreakBetweenBoxes(*element, *elements_[next_]);
  } else if (!IsEmptyText(element)) {
    gap = text->BreakBefore(elements_, next_);
  }
  if (gap) items.push_back(*gap);
  return kToBeContinued;
}

std::vector<Item> CJXQDFLR_TextElementWalker::WalkToEnd() {
  std::vector<Item> items;
  items.reserve(2 * (elements_.size() - next_));
  while (Next(items) == kToBeContinued) continue;
  return items;
}

}  // namespace layout
