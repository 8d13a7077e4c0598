// Builds the appearance of highlights, underlines, strikeouts, squiggly lines and carets.

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <vector>

#include "base/limits.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/appearance/generators.h"
#include "pdf/annot/appearance/line_frame.h"
#include "pdf/page/page.h"

using pdf::Appearance;
using pdf::ContentText;
using pdf::Ink;
using pdf::LineFrame;
using pdf::MaybeAppearance;

namespace {

constexpr float kTextHeightPerLineWidth = 12.84375f;

// The box of a piece of text, in the order in which programs write it.
struct TextQuad {
  CJXQ_PointF upper_start, upper_end, base_start, base_end;

  CJXQ_FloatRect Box() const {
    return BoundingRectOfPoints(std::array{upper_start, upper_end, base_start, base_end});
  }
  // Measured along the edge where the text starts, not as a difference in y, so it also holds for
  // text that runs up or across the page at a slant.
  float Height() const { return std::hypot(upper_start.x - base_start.x, upper_start.y - base_start.y); }
  float LineWidth() const { return std::max(Height() / kTextHeightPerLineWidth, 1.0f); }
};

// The standard lists the corners around the box, beginning with the baseline (ISO 32000-1, 12.5.6.10). Most
// programs write the upper two and then the lower two.
TextQuad MakeQuad(std::span<const CJXQ_PointF, 4> corners, int quarter_turns) {
  // Going around the box, the two edges run against each other and their dot product is negative:
  // (0,0), (10,0), (10,5), (0,5) gives (10,0) and (-10,0), so -100. Written in rows, both edges
  // run the same way.
  const CJXQ_PointF first = corners[1] - corners[0], second = corners[3] - corners[2];
  const bool goes_around = first.x * second.x + first.y * second.y < 0;
  // Leads from the first edge to the opposite one. The corner next to corner 0 is the last when
  // going around, but the third in rows.
  const CJXQ_PointF side = corners[goes_around ? 3 : 2] - corners[0];
  // The letters stand to the left of their baseline's direction. With the first edge (10,0), a
  // side of (0,5) gives 50, so that edge is the baseline; (0,-5) gives -50, so it is the upper
  // edge.
  const bool begins_at_baseline = first.x * side.y - first.y * side.x > 0;
  if (goes_around) {
    return begins_at_baseline ? TextQuad{corners[3], corners[2], corners[0], corners[1]}
                              : TextQuad{corners[0], corners[1], corners[3], corners[2]};
  }
  // Else the text would be mirrored. Some write the lower two first; others begin at the right, in Hebrew.
  constexpr std::array<CJXQ_PointF, 4> kDown{{{0, -1}, {1, 0}, {0, 1}, {-1, 0}}};  // as the page is shown
  // The mask keeps the index within 0 to 3, for negative turns as well.
  const CJXQ_PointF down = kDown[quarter_turns & 3];
  const bool goes_up = side.x * down.x + side.y * down.y < 0;
  // Rows are swapped only if both tests agree. Hebrew written as (10,5), (0,5), (10,0), (0,0)
  // passes the first with 50, but its second row lies lower on the shown page, so the order stays.
  return begins_at_baseline && goes_up ? TextQuad{corners[2], corners[3], corners[0], corners[1]}
                                       : TextQuad{corners[0], corners[1], corners[2], corners[3]};
}

std::vector<TextQuad> QuadsOf(const CJXQPDF_Annot& annot) {
  const std::vector<CJXQ_PointF> points = pdf::PointsOf(annot.GetDict().GetArrayFor("QuadPoints"));
  const int quarter_turns = annot.GetPage() ? annot.GetPage()->GetRotation() : 0;
  // The division drops up to three points at the end that make no whole quad. Without a whole quad
  // the result is empty, and callers fall back on the rectangle.
  std::vector<TextQuad> quads(points.size() / 4);
  for (size_t i = 0; i < quads.size(); ++i)
    quads[i] = MakeQuad(std::span<const CJXQ_PointF, 4>(&points[4 * i], 4), quarter_turns);
  return quads;
}

// A highlight without any width would be invisible.
void WidenNarrowHighlight(CJXQPDF_Annot& annot) {
  constexpr float kNarrowest = 0.01f;
  CJXQ_FloatRect rect = AnnotGetRectFromDict(annot);
  if (rect.Width() >= kNarrowest) return;
  rect.right = rect.left + 2;
  CJXQPDF_Dictionary& dictionary = annot.GetDict();
  dictionary.SetRectFor("Rect", rect);
  // The entry gets its own copy before the quad is added, so that an array which others refer to
  // keeps its content.
  if (const CJXQPDF_Array* const shared = dictionary.GetArrayFor("QuadPoints"))
    dictionary.SetFor("QuadPoints", shared->CloneArray());
  AnnotAddQuadPoints(annot, rect);
}

void WriteRectPath(ContentText& content, const CJXQPDF_Annot& annot) {
  const CJXQ_FloatRect rect = AnnotGetRectFromDict(annot);
  content.Rect({rect.left, rect.bottom}, {rect.Width(), rect.Height()});
}

Appearance StartStrokes(const CJXQPDF_Annot& annot) {
  Appearance markup = pdf::StartAppearance(annot);
  pdf::WriteColorOrBlack(markup.content, pdf::ColorOf(annot, "C"), Ink::Stroke);
  return markup;
}

// Strokes something for each piece of text or, where none is given, the annotation's rectangle.
template <class DrawQuad>
Appearance StrokeQuads(const CJXQPDF_Annot& annot, DrawQuad draw) {
  // The callback must set its own width and stroke its own path; the "S" below belongs to the
  // rectangle alone. One callback object serves all quads in turn, so it may carry state from one
  // to the next.
  Appearance markup = StartStrokes(annot);
  const std::vector<TextQuad> quads = QuadsOf(annot);
  for (const TextQuad& quad : quads) draw(markup.content, quad);
  if (quads.empty()) {
    WriteRectPath(markup.content, annot);
    markup.content.Operator("S");
  }
  return markup;
}

// Where no text is given, the line lies near the foot of the rectangle.
void UnderlineRect(ContentText& content, const CJXQ_FloatRect& rect) {
  // In a rectangle 30 high the line's middle lies 2 above the foot and its width is 1.67, so it
  // covers about 1.17 to 2.83 and stays inside.
  const float y = rect.bottom + rect.Height() / 15;
  content.Width(rect.Height() / 18).Move({rect.left, y}).Line({rect.right, y}).Operator("S");
}

// ---- Squiggles ----

// A zigzag beside the baseline, on the side of the letters.
struct Squiggle {
  float half_wave;  // along the line
  // Distances from the baseline: the line starts at the first, and its corners alternate between
  // second and first.
  float first, second;
};

// In upright text the waves are twice as large.
Squiggle SquiggleOf(const TextQuad& quad) {
  // Keeps the half wave above zero for a flat quad; WriteSquiggle divides by it.
  constexpr float kLeastStep = 0.1f;
  const float step = std::max(quad.Height() / 4, kLeastStep);
  // Upright means that the baseline itself runs up or down the page. With a height of 12 such text
  // gets corners 3 apart between 3 and 0; other text gets corners 1.5 apart between 0.75 and 2.25.
  const bool is_upright = std::abs(quad.base_start.x - quad.base_end.x) < 0.1f;
  return is_upright ? Squiggle{step, step, 0} : Squiggle{step / 2, step / 4, step * 3 / 4};
}

void WriteSquiggle(ContentText& content, const TextQuad& quad, int& waves_left) {
  const std::optional<LineFrame> baseline = LineFrame::Between(quad.base_start, quad.base_end);
  if (!baseline) return;
  content.Width(std::max(quad.Height() / 20, 0.5f));

  const auto [half_wave, first, second] = SquiggleOf(quad);
  // A length of 10 with half waves of 1.5 gives 6.67, rounded up to 7, so 6 corners. Where the
  // length is an exact multiple, subtracting one leaves the last corner to the end point, which is
  // then not drawn twice.
  const int count = base::CeilToInt(baseline->length() / half_wave) - 1;  // of corners between the ends
  content.Move(baseline->At(0, first));
  // A quad with more corners than are left becomes a straight line. It takes nothing from the
  // budget, so shorter quads after it can still get their waves.
  if (count > waves_left) {
    content.Line(baseline->At(baseline->length(), first)).Operator("S");
    return;
  }
  waves_left -= count;
  for (int i = 1; i <= count; ++i) content.Line(baseline->At(i * half_wave, i % 2 == 0 ? first : second));
  // The height of the last corner, and the one that the next would have had.
  const float last = count % 2 == 0 ? first : second, next = first + second - last;
  // The last stretch is cut off where the text ends. In the example above, 0.67 of a half wave
  // remains after a corner at 0.75, so the line ends at a height of 1.75.
  const float rest = baseline->length() / half_wave - count;
  content.Line(baseline->At(baseline->length(), last + (next - last) * rest)).Operator("S");
}

// ---- Carets ----

CJXQ_FloatRect QuarterTurned(const CJXQ_FloatRect& box) {
  // Swaps the sides around the same centre: 0 to 20 by 0 to 10 becomes 5 to 15 by -5 to 15. A
  // second turn restores the box.
  const CJXQ_PointF centre = box.Center();
  const float half_width = box.Width() / 2, half_height = box.Height() / 2;
  return {centre.x - half_height, centre.x + half_height, centre.y - half_width, centre.y + half_width};
}

// A caret keeps the turn of the appearance that it had.
void TurnCaret(Appearance& caret, const CJXQPDF_Annot& annot, CJXQ_FloatRect& box) {
  const CJXQPDF_Stream* const present = AnnotGetAppearanceStream(annot.GetDict());
  if (!present) return;
  const CJXQ_Matrix matrix = present->GetDict()->GetMatrixFor("Matrix");
  const float angle = VectorAngleDegrees({matrix.a, matrix.b});
  // "Rect" surrounds the caret as turned. For a turn nearer to a quarter than to none, the caret
  // is therefore drawn in a box with swapped sides, which the matrix turns back over "Rect". The
  // caller draws in the changed box.
  if (matrix.IsOffDiagonalDominant()) box = QuarterTurned(box);
  caret.SetBox(box);
  caret.form->SetMatrixFor("Matrix", MakeRectCenterRotationMatrix(box, angle));
}

}  // namespace

MaybeAppearance AnnotBuildHighlightAppearance(CJXQPDF_Annot& annot) {
  // Must come first, since it may change "Rect" and "QuadPoints", which the steps below read.
  WidenNarrowHighlight(annot);
  // Multiplying with what lies beneath keeps dark text readable under the colour.
  Appearance highlight = pdf::StartAppearance(annot, "Multiply");
  highlight.form->SetFor("Group", [] {
    auto group = NewPdfDictionary();
    group->SetNameFor("S", "Transparency");
    group->SetNameFor("Type", "Group");
    return group;
  }());
  pdf::WriteColorOrBlack(highlight.content, pdf::ColorOf(annot, "C"), Ink::Fill);
  const std::vector<TextQuad> quads = QuadsOf(annot);
  for (const TextQuad& quad : quads) {
    // Goes around the box. In the order of the quad's members the path would cross itself and fill
    // two triangles.
    highlight.content.Move(quad.upper_start).Line(quad.upper_end).Line(quad.base_end).Line(quad.base_start);
    highlight.content.Operator("h").Operator("f");
  }
  if (quads.empty()) {
    WriteRectPath(highlight.content, annot);
    highlight.content.Operator("f");
  }
  CJXQ_FloatRect marked;
  for (const TextQuad& quad : quads) marked.UnionNonEmpty(quad.Box());
  pdf::RepairRect(annot, highlight, marked);
  return highlight;
}

MaybeAppearance AnnotBuildUnderlineAppearance(CJXQPDF_Annot& annot) {
  Appearance underline = StartStrokes(annot);
  const std::vector<TextQuad> quads = QuadsOf(annot);
  if (quads.empty()) {
    UnderlineRect(underline.content, AnnotGetRectFromDict(annot));
    return underline;
  }
  CJXQ_FloatRect room;
  for (const TextQuad& quad : quads) {
    const float width = quad.LineWidth();
    const CJXQ_PointF below{0, -width / 2};
    underline.content.Width(width).Move(quad.base_start + below).Line(quad.base_end + below).Operator("S");
    CJXQ_FloatRect box = quad.Box();
    // The line reaches one width below the baseline and would be clipped without this margin.
    box.Inflate(width, width);
    room.UnionNonEmpty(box);
  }
  // "Rect" and the appearance's box must agree, or viewers would scale the line. Both come from
  // the quads and not from the old "Rect", so building again doesn't make them grow.
  annot.GetDict().SetRectFor("Rect", room);
  underline.SetBox(room);
  return underline;
}

MaybeAppearance AnnotBuildStrikeOutAppearance(CJXQPDF_Annot& annot) {
  return StrokeQuads(annot, [](ContentText& content, const TextQuad& quad) {
    content.Width(quad.LineWidth())
        .Move((quad.upper_start + quad.base_start) * 0.5f)
        .Line((quad.upper_end + quad.base_end) * 0.5f)
        .Operator("S");
  });
}

MaybeAppearance AnnotBuildSquigglyAppearance(CJXQPDF_Annot& annot) {
  // The budget of corners lives in the callback and is shared by all quads of the annotation,
  // which bounds the size of the content.
  return StrokeQuads(annot, [waves_left = base::limits::kMaxBorderWaves](ContentText& content,
                                                                         const TextQuad& quad) mutable {
    WriteSquiggle(content, quad, waves_left);
  });
}

MaybeAppearance AnnotBuildCaretAppearance(CJXQPDF_Annot& annot) {
  CJXQ_FloatRect box = AnnotGetRectFromDict(annot);
  if (box.IsEmpty()) return std::nullopt;
  Appearance caret = StartStrokes(annot);
  // Must come before any drawing, as it may swap the sides of the box.
  TurnCaret(caret, annot, box);
  const float width = box.Height() / (box.Width() < box.Height() ? 9.5f : 4.5f);
  caret.content.Width(width)
      .Move({box.left + width, box.bottom})
      .Line({box.Center().x, box.top - width})
      .Line({box.right - width, box.bottom})
      .Operator("S");
  return caret;
}

void AnnotTurnCaretRect(CJXQPDF_Annot& annot) {
  const CJXQPDF_Stream* const present = AnnotGetAppearanceStream(annot.GetDict());
  if (annot.GetDict().GetConstStringFor("Subtype") != "Caret" || !present) return;
  // Each call swaps the sides again, so a second call with the same appearance undoes the first.
  if (present->GetDict()->GetMatrixFor("Matrix").IsOffDiagonalDominant())
    annot.GetDict().SetRectFor("Rect", QuarterTurned(AnnotGetRectFromDict(annot)));
}
