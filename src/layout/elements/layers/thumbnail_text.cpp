// The close look at text: typed rules and the corners of typed boxes are blue, all else is red.

#include <array>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/thumbnail_strategies.h"
#include "layout/elements/text_element.h"

namespace layout {
namespace {

// The two strokes of a corner or a crossing, as lines in its box.
std::array<CJXQDFLR_Rect, 2> SplitBoxChar(char32_t c, const CJXQDFLR_Rect& box) {
  constexpr float kStemOfPlus = 0.33f;  // of the width
  const float x = c == '+' ? box.left + kStemOfPlus * box.Width() : box.Center().x;
  const float y = box.Center().y;
  const CJXQDFLR_Rect upright{x, x, box.bottom, box.top}, down{x, x, box.bottom, y}, up{x, x, y, box.top};
  const CJXQDFLR_Rect level{box.left, box.right, y, y}, left{box.left, x, y, y}, right{x, box.right, y, y};

  // Each form comes in several weights, which follow it in Unicode.
  if (c == '+' || c >= U'┼') return {upright, level};
  if (c >= U'┴') return {level, up};
  if (c >= U'┬') return {level, down};
  if (c >= U'┤') return {upright, left};
  if (c >= U'├') return {upright, right};
  if (c >= U'┘') return {up, left};
  if (c >= U'└') return {up, right};
  if (c >= U'┐') return {down, left};
  return {down, right};
}

// The text is one such character.
bool DrawBoxCharStrokes(const CJXQDFLR_TextElement& text, const CJXQDFLR_Rect& box, ThumbnailSketch& sketch) {
  const auto strokes = SplitBoxChar(text.GetCharCodePoint(text.FindNthCodedChar(0)), box);
  const std::optional<GridPlace> first = sketch.BoxInside(strokes[0]), second = sketch.BoxInside(strokes[1]);
  if (!first || !second) return false;
  sketch.PaintBox(text, InkClass::kRule, first->box);
  sketch.PaintBox(text, InkClass::kRule, second->box);
  sketch.Report(text, {0, InkClass::kRule, *first}, box);
  return true;
}

// By the thinner of its two boxes.
void DrawTypedRule(const CJXQDFLR_TextElement& text, const GridPlace& place, ThumbnailSketch& sketch) {
  const Axis across = place.rect.Width() <= place.rect.Height() ? Axis::X : Axis::Y;
  const std::optional<GridPlace> tight = sketch.BoxInside(BoxOf(text, Measure::kFontClipped));
  const bool is_thinner = tight && Along(tight->rect, across).Length() < Along(place.rect, across).Length();
  sketch.Draw(text, InkClass::kRule, is_thinner ? *tight : place);
}

// What the text's clip leaves of boxes.
class TextClip {
 public:
  explicit TextClip(const CJXQDFLR_TextElement& text) {
    if (text.HasClip()) clip_ = text.GetClipRect();
  }
  CJXQDFLR_Rect operator()(const CJXQDFLR_Rect& box) const { return clip_ ? box.Intersection(*clip_) : box; }

 private:
  std::optional<CJXQDFLR_Rect> clip_;
};

// Whether the gaps between its characters are on average wider than the tolerance.
bool CharactersStandApart(const CJXQDFLR_TextElement& text, float tolerance) {
  const TextClip clipped(text);
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  float taken = 0;
  for (int index = range.begin; index < range.end; ++index) {
    const CJXQDFLR_Rect box = clipped(text.GetCharBBox(index));
    if (!box.IsInvalid()) taken += box.Width();
  }
  const int gaps = range.Length() - 1;
  return gaps > 0 && clipped(BoxOf(text)).Width() - taken > tolerance * static_cast<float>(gaps);
}

void DrawCharacters(const CJXQDFLR_TextElement& text, ThumbnailSketch& sketch) {
  const TextClip clipped(text);
  const CJXQDFLR_IntRange range = text.GetCharIntRange();
  for (int index = range.begin; index < range.end; ++index) {
    const std::optional<GridPlace> place = sketch.BoxInside(clipped(text.GetCharBBox(index)));
    if (place) sketch.Draw(text, InkClass::kText, *place, index);
  }
  if (sketch.profile()) sketch.profile()->SetColorSeen(InkClass::kText);
}

}  // namespace

bool DrawOriginText(const CJXQDFLR_TextElement& text, const GridPlace& place,
                    const CJXQDFLR_ThumbnailOptions& options, ThumbnailSketch& sketch) {
  constexpr Editions kAlwaysByCharacter = kFullOnly;
  const float tolerance = LineTolerance(options, sketch.params().grid);
  const RuleText rule =
      options.detail && options.text_rules ? ClassifyRuleText(text, tolerance) : RuleText::kNone;
  if (rule == RuleText::kBoxCorner && options.box_chars) return DrawBoxCharStrokes(text, place.rect, sketch);

  if (rule == RuleText::kRule) {
    DrawTypedRule(text, place, sketch);
  } else if (options.detail &&
             (kAlwaysByCharacter[text.GetVersion()] || CharactersStandApart(text, tolerance))) {
    DrawCharacters(text, sketch);
  } else {
    sketch.Draw(text, InkClass::kText, place);
  }
  return true;
}

}  // namespace layout
