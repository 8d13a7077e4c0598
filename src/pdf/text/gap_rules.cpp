#include "pdf/text/gap_rules.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/text/unicode_classes.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/page/page.h"
#include "pdf/page/text_metrics.h"
#include "pdf/text/letter_spacing.h"
#include "pdf/text/merge/merge_geometry.h"
#include "pdf/text/pending_line.h"

using base::Axis;

namespace pdf {

namespace {

// Lower boxes, in points, are dots and dashes: they say nothing about their line.
constexpr float kLeastTellingHeight = 4.5f;
constexpr float kLeastTellingWidth = 0.1f;  // in font sizes

// How far the baseline may move within a line, in widths of the wider neighbour.
constexpr float kGreatestRise = 0.5f;
constexpr float kGreatestDrop = 0.75f;

constexpr float kNarrowestSpace = 0.03f;  // in font sizes; one that leaves less room parts nothing
constexpr float kDenseFlow = 0.8f;        // the share of its extent that text covers along an axis

float FontSizeOf(const MeasuredText& text) { return std::abs(text.object->GetFontSize()); }

// The way in which the text advances by one unit of its positions.
CJXQ_PointF WritingVector(const MeasuredText& text) {
  const CJXQ_Matrix& m = text.to_page;
  return text.is_vertical ? CJXQ_PointF{m.c, m.d} : CJXQ_PointF{m.a, m.b};
}

float Length(CJXQ_PointF vector) { return std::hypot(vector.x, vector.y); }

// Nothing for oblique text.
std::optional<Axis> GetObjectDirection(const MeasuredText& text) {
  const CJXQ_PointF vector = WritingVector(text);
  const float level = kSinFiveDegrees * Length(vector);
  if (std::abs(vector.y) < level) return Axis::X;
  if (std::abs(vector.x) < level) return Axis::Y;
  return std::nullopt;
}

std::optional<Axis> DirectionAt(const TextGap& gap) {
  if (const auto own = GetObjectDirection(gap.next)) return own;
  return gap.page_flow ? gap.page_flow : GetObjectDirection(gap.previous);
}

// The boxes on the page of lines askew reach into the lines around them, so these are levelled.
class Levelled {
 public:
  explicit Levelled(const MeasuredText& text)
      : to_level_(MakeRectCenterRotationMatrix({}, VectorAngleDegrees(WritingVector(text)),
                                               /*reverse=*/true)) {}

  CJXQ_FloatRect BoxOf(const MeasuredText& text, CharExtent extent) const {
    const CJXQ_Matrix level = text.to_page * to_level_;
    return text.object->CalcTextBox(&level, extent);
  }
  float BaselineOf(const MeasuredText& text) const {
    return to_level_.Transform({text.to_page.e, text.to_page.f}).y;
  }

 private:
  CJXQ_Matrix to_level_;
};

bool LieOnDifferentLines(const TextGap& gap) {
  CJXQ_FloatRect previous = gap.previous.box, next = gap.next.box;
  const std::optional<Axis> direction = DirectionAt(gap);
  if (direction == Axis::X) {
    if (WritingVector(gap.previous).y != 0 && GetObjectDirection(gap.previous) == Axis::X) {
      const Levelled levelled(gap.previous);
      previous = levelled.BoxOf(gap.previous, CharExtent::Glyph);
      next = levelled.BoxOf(gap.next, CharExtent::Glyph);
    }
    return previous.Height() > kLeastTellingHeight && next.Height() > kLeastTellingHeight &&
           std::max(previous.bottom, next.bottom) >= std::min(previous.top, next.top);
  }
  const auto is_telling = [](const MeasuredText& text) {
    return text.box.Width() > kLeastTellingWidth * FontSizeOf(text) * Length(WritingVector(text));
  };
  return direction == Axis::Y && is_telling(gap.previous) && is_telling(gap.next) &&
         HorizontalGap(next, gap.line_box) >= 0;
}

// Where the next object begins, seen from the previous one's last character. All in the previous object's
// text space.
struct Step {
  float along = 0;   // from that character's origin, in the writing direction
  float across = 0;  // upwards
  float last_width = 0, next_width = 0;
  float last_size = 0, next_size = 0;  // font sizes
};

Step MeasureStep(const MeasuredText& previous, const MeasuredText& next) {
  const auto on_line = [](const MeasuredText& text, float position) {
    return text.is_vertical ? CJXQ_PointF{0, position} : CJXQ_PointF{position, 0};
  };
  const CJXQ_PointF start = next.to_page.Transform(on_line(next, next.first.position));
  const CJXQ_PointF offset =
      previous.to_page.InverseOrIdentity().Transform(start) - on_line(previous, previous.last.position);
  const float forwards = previous.object->GetFontSize() < 0 ? -1 : 1;

  Step step;
  step.along = forwards * (previous.is_vertical ? -offset.y : offset.x);
  step.across = forwards * (previous.is_vertical ? offset.x : offset.y);
  step.last_size = FontSizeOf(previous);
  step.next_size = FontSizeOf(next) * Length(WritingVector(next)) / Length(WritingVector(previous));
  step.last_width = ScaleToFontSize(previous.last.glyph->advance, step.last_size);
  step.next_width = ScaleToFontSize(next.first.glyph->advance, step.next_size);
  return step;
}

// A superscript or a formula moves the baseline too, but stays within the height of its neighbour.
bool StaysInBand(const TextGap& gap) {
  const std::optional<Axis> direction = GetObjectDirection(gap.previous);
  if (!direction || direction != GetObjectDirection(gap.next)) return false;
  const Levelled levelled(gap.previous);
  const auto holds = [&](const MeasuredText& text, const MeasuredText& other) {
    const CJXQ_FloatRect box = levelled.BoxOf(text, CharExtent::Font);
    const float baseline = levelled.BaselineOf(other);
    return box.bottom <= baseline && baseline <= box.top;
  };
  return holds(gap.previous, gap.next) || holds(gap.next, gap.previous);
}

// Text in front of its neighbour is a label beside the lines above and below it. Right-to-left text goes on
// there.
bool StepsBack(const TextGap& gap, const Step& step) {
  return step.along + gap.previous.last.position < 0 && !gap.previous.last.glyph->is_right_to_left &&
         !gap.next.first.glyph->is_right_to_left;
}

bool LeavesBaseline(const TextGap& gap, const Step& step, bool on_one_line) {
  if (gap.previous.is_vertical || gap.next.is_vertical) return false;
  // The letters of scans are squeezed or stretched word by word, but as high as others.
  const auto height_of = [](const MeasuredText& text) {
    return FontSizeOf(text) * Length({text.to_page.c, text.to_page.d});
  };
  const float size = step.last_size * height_of(gap.next) / height_of(gap.previous);
  const float width = std::max(step.last_width, ScaleToFontSize(gap.next.first.glyph->advance, size));
  const bool moves = step.across > kGreatestRise * width || step.across < -kGreatestDrop * width;
  const float distance = std::abs(step.across);
  const bool may_be_script = on_one_line || (gap.previous.object->CountItems() > 1 && !StepsBack(gap, step));
  return moves && (distance >= 1 || distance > std::abs(step.along + gap.previous.last.position)) &&
         !(may_be_script && StaysInBand(gap));
}

// An exponent behind an index has little in common with it, but much with their line. Words of one size that
// stand above each other are two lines, even if a tall sign or a label holds these together.
bool IsScriptOfLine(const TextGap& gap) {
  constexpr float kLeastShareOfLine = 0.25f;    // of a text's height, if it goes on with the line
  constexpr float kGreatestScriptSize = 0.85f;  // in sizes of the text around it
  constexpr float kLongestScript = 4;           // in font sizes, if its size does not tell
  const auto size_of = [](const MeasuredText& text) {
    return FontSizeOf(text) * Length(WritingVector(text));
  };
  const auto [small, large] = std::minmax({size_of(gap.previous), size_of(gap.next)});
  const float apart = HorizontalGap(gap.previous.box, gap.next.box);
  const float longest = std::max(gap.previous.box.Width(), gap.next.box.Width());
  return (small < kGreatestScriptSize * large || longest < kLongestScript * large) && apart <= large &&
         gap.line_box.VerticalOverlapAtLeast(gap.next.box, kLeastShareOfLine);
}

// A power may stand above all the ink of a low letter that begins its line: "x²".
bool IsScriptRightBehind(const TextGap& gap, const Step& step) {
  constexpr float kGreatestSize = 0.85f, kGreatestGap = 0.25f;  // in font sizes of the text before it
  return step.next_size < kGreatestSize * step.last_size &&
         std::abs(step.along - step.last_width) < kGreatestGap * step.last_size && StaysInBand(gap);
}

// The share of the wider neighbour's width that counts as a space: the wider, the smaller. In one font and
// size a good half of its space is enough.
float SpaceThreshold(const TextGap& gap, const Step& step) {
  const int last = gap.previous.last.glyph->advance, next = gap.next.first.glyph->advance;
  const int units = std::max(last, next);
  const float divisor = units <= 400 ? 2 : units < 700 ? 4 : units <= 800 ? 5 : 6;
  const float share = (last < next ? step.next_width : step.last_width) / divisor;
  // A narrower space is that of a Thai font, a wider one a typewriter's.
  constexpr int kLeastSpace = 180, kGreatestSpace = 333;
  constexpr float kEnough = 0.55f;
  const int space = gap.previous.space_width;
  const bool is_usual = space >= kLeastSpace && space <= kGreatestSpace && step.last_size == step.next_size &&
                        gap.previous.object->GetFont() == gap.next.object->GetFont();
  return is_usual ? std::min(share, kEnough * ScaleToFontSize(space, step.last_size)) : share;
}

// Spacing between only two characters is a way to draw a space.
float LetterSpacingAt(const TextGap& gap) {
  const CJXQPDF_TextObject& text = *gap.previous.object;
  if (text.CountItems() > 2) {
    const float spacing = text.text_state->char_spacing;
    return spacing > kGreatestCharSpacing * text.GetFontSize() ? 0 : std::max(spacing, 0.0f);
  }
  return std::min(gap.previous.row_spacing, gap.next.row_spacing);
}

// Its origin may lie anywhere.
bool IsMarkOnPrevious(const TextGap& gap) {
  return GetCharClass(gap.next.first.glyph->text[0]) == base::CharClass::NonSpacingMark &&
         HorizontalGap(gap.previous.box, gap.next.box) < 0;
}

// Values above neighbouring bars may touch. One number of one size does not leave its baseline.
bool AreTwoValues(const TextGap& gap, const Step& step) {
  constexpr float kLeastRise = 0.1f, kSameSize = 0.05f;  // in font sizes
  constexpr int kFewestDigits = 2;                       // single ones may run along a curve
  const auto may_be_value = [](const MeasuredText& text) {
    return text.object->CountChars() >= kFewestDigits && IsNumberChar(text.first.glyph->text[0]) &&
           IsNumberChar(text.last.glyph->text[0]);
  };
  return std::abs(step.across) > kLeastRise * step.last_size &&
         std::abs(step.next_size - step.last_size) < kSameSize * step.last_size &&
         may_be_value(gap.previous) && may_be_value(gap.next);
}

bool NeedsSpace(const TextGap& gap, const Step& step) {
  if (gap.previous.last.glyph->text.back() == u' ' || gap.next.first.glyph->text[0] == u' ') return false;
  if (IsMarkOnPrevious(gap)) return false;
  if (AreTwoValues(gap, step)) return true;
  const float threshold = SpaceThreshold(gap, step);
  const float ahead = step.along - step.last_width, behind = -step.along - step.last_width;
  // A sign above or below the last letter may have no width of its own.
  const bool ends_with_sign =
      GetCharClass(gap.previous.last.glyph->text.back()) == base::CharClass::NonSpacingMark;
  if (gap.has_space_object && (ends_with_sign ? step.along : ahead) > kNarrowestSpace * step.last_size)
    return true;
  const float letter_spacing = LetterSpacingAt(gap);
  if (ahead >= -threshold && ahead <= threshold + letter_spacing) return false;
  return ahead > std::min(threshold, step.next_width) || behind > threshold;
}

// The lines of a crooked scan may fall by as much as they are apart, so that one ends where the next begins.
bool BeginsLineOfScan(const TextGap& gap, const Step& step) {
  const auto is_unseen = [](const MeasuredText& text) {
    return text.object->text_state->render_mode == TextRenderMode::Invisible && !text.is_vertical;
  };
  return StepsBack(gap, step) && is_unseen(gap.previous) && is_unseen(gap.next);
}

GapInsert LineEnd(const TextGap& gap) {
  return gap.follows_join_hyphen ? GapInsert::Hyphen : GapInsert::LineBreak;
}

struct Coverage {
  float extent = 0;
  float share = 0;
};

Coverage CoverageAlong(Axis axis, std::vector<CJXQ_FloatRect> boxes) {
  const auto low = [axis](const CJXQ_FloatRect& box) { return base::EdgeOf(box, base::LowSide(axis)); };
  std::ranges::sort(boxes, {}, low);
  float covered = 0, reached = low(boxes[0]);
  for (const CJXQ_FloatRect& box : boxes) {
    const float high = std::max(reached, base::EdgeOf(box, base::HighSide(axis)));
    covered += high - std::max(reached, low(box));
    reached = high;
  }
  const float extent = reached - low(boxes[0]);
  return {extent, covered / extent};
}

}  // namespace

GapInsert DecideGapByGeometry(const TextGap& gap, bool on_one_line) {
  if (gap.previous.IsOnlyMarks() || gap.next.IsOnlyMarks()) return GapInsert::None;
  const Step step = MeasureStep(gap.previous, gap.next);
  if (!on_one_line && BeginsLineOfScan(gap, step)) return LineEnd(gap);
  const bool goes_on = (on_one_line && IsScriptOfLine(gap)) || IsScriptRightBehind(gap, step);
  if (!goes_on && (LieOnDifferentLines(gap) || LeavesBaseline(gap, step, on_one_line))) return LineEnd(gap);
  if (gap.follows_join_hyphen && gap.next.object->CountItems() == 1 &&
      IsHyphen(gap.next.first.glyph->text[0]))
    return GapInsert::Hyphen;
  return NeedsSpace(gap, step) ? GapInsert::Space : GapInsert::None;
}

GapInsert DecideGapByLines(const TextGap& gap, bool on_one_line) {
  if (gap.previous.IsOnlyMarks() || gap.next.IsOnlyMarks()) return GapInsert::None;
  return !on_one_line || LieOnDifferentLines(gap) ? LineEnd(gap) : GapInsert::None;
}

// Lines leave gaps across their direction, and hardly any along it.
std::optional<Axis> DetectPageFlowDirection(const CJXQPDF_Page& page, const CJXQ_Matrix& turn) {
  std::vector<CJXQ_FloatRect> boxes;
  for (const auto& object : page.GetObjects()) {
    const CJXQ_FloatRect box = object->GetPaintedBox().Intersected(page.GetBBox());
    if (object->IsText() && box.Width() > 0 && box.Height() > 0) boxes.push_back(turn.TransformRect(box));
  }
  if (boxes.empty()) return std::nullopt;
  const float two_lines = 2 * boxes[0].Height();
  const Coverage x = CoverageAlong(Axis::X, boxes), y = CoverageAlong(Axis::Y, boxes);
  if (y.extent < two_lines) return Axis::X;
  if (x.extent < two_lines) return Axis::Y;
  if (x.share > kDenseFlow || x.share > y.share) return Axis::X;
  return y.share > x.share ? std::optional(Axis::Y) : std::nullopt;
}

}  // namespace pdf
