// Where a range of characters lies. Along the line its first and last glyph decide; across it, the font's box
// if that fits the glyphs, so that "ace" and "Ágy" are equally high. Everything is in glyph units.

#include <algorithm>
#include <cmath>

#include "base/ascii.h"
#include "base/text/unicode_classes.h"
#include "layout/framework/fonts/font_utils.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

using base::CharClass;
using base::InRange;

// ---- Kinds of characters

bool IsFlatMark(char32_t c) {
  constexpr std::u32string_view kMarks = U"',-._~·‐−∙┅┉、。一＇．～";
  if (base::IsAsciiLetter(c)) return false;
  return InRange(c, 0x2012, 0x201F) || InRange(c, 0x2022, 0x2027) || kMarks.find(c) != kMarks.npos;
}

// It shows how large its font is. Digits and single strokes are often lower or narrower.
bool IsFullHeight(char32_t c) {
  constexpr std::u32string_view kSingleStrokes = U"IİⅠⅰⅼ〡";
  using enum CharClass;
  if (base::IsCjk(c)) return true;
  const CharClass kind = GetCharClass(c);
  if (kind != UpperLetter && kind != Digit && kind != LetterNumber && kind != OtherNumber &&
      kind != CurrencySymbol) {
    return false;
  }
  return !base::IsAsciiDigit(c) && kSingleStrokes.find(c) == kSingleStrokes.npos;
}

// Computed once and kept with the glyph, since the font and the code alone decide it. The glyph
// must come from this record. Without ink it is blank, whatever its character.
const FontRecord::Traits& TraitsOf(CJXQDFLR_FontUtils& fonts, FontRecord& record, FontRecord::Glyph& glyph) {
  if (!glyph.traits) {
    const char32_t c = fonts.GetCharUnicode(&record.font, glyph.code);
    const bool has_ink = record.GetGlyphBox(glyph).HasArea();
    glyph.traits = {!has_ink || base::MajorClassOf(c) == base::MajorClass::Separator, IsFlatMark(c),
                    IsFullHeight(c), !IsNonTextCode(c)};
  }
  return *glyph.traits;
}

// A narrow shape in the cell of an ideograph, such as "，" or "Ａ".
bool IsPaddedToFullWidth(char32_t c) {
  if (InRange(c, U'Ａ', U'Ｚ') || InRange(c, U'ａ', U'ｚ')) return true;
  if (WidthGroupOf(c) != base::WidthGroup::Wide) return false;
  const CharClass kind = GetCharClass(c);
  return MajorOf(kind) == base::MajorClass::Punctuation || MajorOf(kind) == base::MajorClass::Symbol ||
         kind == CharClass::Digit || kind == CharClass::UpperLetter || kind == CharClass::LetterNumber;
}

// ---- The two ends of a range

pdf::VerticalOrigin VerticalOriginOf(const CJXQPDF_Font& font, uint32_t code) {
  const CJXQPDF_CIDFont& cid_font = *font.AsCIDFont();
  return cid_font.GetVertOrigin(cid_font.CIDFromCharCode(code));
}

// Moves the box so that the vertical origin becomes {0, 0}. With the origin at (500, 880), a box
// of 100 to 900 across and -120 to 780 up becomes -400 to 400 and -1000 to -100.
CJXQDFLR_Rect SeenFrom(pdf::VerticalOrigin origin, const CJXQDFLR_Rect& box) {
  return {box.left - origin.x, box.right - origin.x, box.bottom - origin.y, box.top - origin.y};
}

// Item positions are scaled by the font size: at 1000 units per em and size 12, position 18
// becomes 1500. The first item skips the division. For the others a font size of 0 gives infinity
// or NaN, which FindEnds and GetCharRect test for.
float PositionOf(const CJXQPDF_TextObject& text, int index) {
  return index == 0 ? 0 : text.GetItems()[index].position * pdf::kGlyphUnitsPerEm / text.GetFontSize();
}

// The part of the range that the object has; nothing of an object without a font.
CJXQDFLR_IntRange WithinObject(const CJXQPDF_TextObject& text, CJXQDFLR_IntRange range) {
  const CJXQDFLR_IntRange common = range.Intersection({0, text.CountItems()});
  return text.GetFont() && common.IsValid() ? common : CJXQDFLR_IntRange{0, 0};
}

struct EndGlyph {
  int code;
  float position;     // along the line
  CJXQDFLR_Rect box;  // seen from there
  float advance;
  float origin_x;  // of a vertical font
};

// Holds the font by reference, so it must not outlive the text object's font. First and last
// follow the order of the items, not their places on the line: the first may lie to the right of
// the last.
struct RangeEnds {
  const CJXQPDF_Font& font;
  bool vertical_font;
  EndGlyph first, last;
  bool single;  // they are one character
  // The ink, along the line, of glyphs placed before or behind both. A right-to-left line may be written as
  // one string, in which a number runs against the words.
  CJXQDFLR_FloatRange strays{};

  bool BothInked() const { return first.box.HasArea() && last.box.HasArea(); }
  bool IsVertical(WritingDirection direction) const {
    return direction == CJXQDFLR_FontUtils::kOfFont ? vertical_font
                                                    : direction == WritingDirection::kVerticalRightToLeft;
  }
};

EndGlyph MakeEndGlyph(CJXQDFLR_FontUtils& fonts, const CJXQPDF_Font& font, int code, float position) {
  const CJXQDFLR_Rect box = fonts.GetCharBBox(&font, code);
  const auto advance = static_cast<float>(fonts.GetCharWidthOfFont(&font, code));
  if (!font.IsVerticalCIDFont()) return {code, position, box, advance, 0};
  const pdf::VerticalOrigin origin = VerticalOriginOf(font, code);
  return {code, position, SeenFrom(origin, box), advance, static_cast<float>(origin.x)};
}

// Gives nothing for a range without glyphs, an object without a font, or an end whose position is
// not finite. Otherwise it reads the two outermost glyphs, then looks between them for glyphs
// placed outside their positions.
std::optional<RangeEnds> FindEnds(CJXQDFLR_FontUtils& fonts, const CJXQPDF_TextObject& text,
                                  CJXQDFLR_IntRange range) {
  const std::span<const pdf::TextItem> items = text.GetItems();
  auto [begin, end] = WithinObject(text, range);
  while (begin < end && items[begin].IsKerning()) ++begin;
  while (begin < end && items[end - 1].IsKerning()) --end;
  if (begin == end) return std::nullopt;

  const CJXQPDF_Font& font = *text.GetFont();
  const bool vertical = font.IsVerticalCIDFont();
  const auto glyph_at = [&](int index) {
    return MakeEndGlyph(fonts, font, static_cast<int>(items[index].code), PositionOf(text, index));
  };
  const EndGlyph first = glyph_at(begin);
  const bool single = end - begin == 1;
  const EndGlyph last = single ? first : glyph_at(end - 1);
  if (!std::isfinite(first.position) || !std::isfinite(last.position)) return std::nullopt;  // font size 0

  RangeEnds ends{font, vertical, first, last, single};
  // These are references to the two positions, not copies; passing temporaries to std::minmax
  // would leave them dangling.
  const auto [least, greatest] = std::minmax(first.position, last.position);
  // Glyphs in reading order are passed over before their box is fetched. With ends at 0 and 2000,
  // a glyph at 2600 whose ink runs from 50 to 450 adds 2650 to 3050 to the strays.
  for (int i = begin + 1; i < end - 1; ++i) {
    const float position = PositionOf(text, i);
    if (items[i].IsKerning() || !std::isfinite(position) || (least <= position && position <= greatest))
      continue;
    const CJXQDFLR_Rect ink = glyph_at(i).box;
    const CJXQDFLR_FloatRange along = Along(ink, vertical ? Axis::Y : Axis::X);
    if (ink.HasArea()) ends.strays.Union({position + along.lo, position + along.hi});
  }
  return ends;
}

// ---- Advances that are far too wide for their glyphs

void CorrectType3Advance(EndGlyph& glyph) {
  constexpr float kLeastInk = 75;
  constexpr float kMostPerNarrowInk = 6.5f, kMostPerInk = 1.65f;
  const float ink = glyph.box.Width();
  // Ink of 400, if that is not below kSmallGlyphExtent, allows 660: an advance of 700 becomes 400,
  // one of 650 stays. Narrow ink is allowed far more, and ink under 75 is not judged.
  const float most_per_ink = ink < kSmallGlyphExtent ? kMostPerNarrowInk : kMostPerInk;
  if (ink >= kLeastInk && glyph.advance > ink * most_per_ink) glyph.advance = ink;
}

// The first test holds for any text, the later ones only where no full-height character shows how
// large the font is. An advance cut by one test passes those after it.
void CorrectType1Advance(EndGlyph& glyph, const GlyphStats& stats, bool alone) {
  constexpr float kLeastInk = 15;
  constexpr float kAbsurdPerInk = 30, kMostPerInk = 4.5f, kMostPerInkAlone = 3.2f;
  constexpr CJXQDFLR_FloatRange kAboutAnEm{960, 1050};  // what fonts say when they do not know

  const float ink = std::trunc(glyph.box.Width());
  float& advance = glyph.advance;
  if (ink > kLeastInk && advance > kAbsurdPerInk * ink) advance = ink;
  if (stats.has_full_height_char) return;
  if (advance > kAboutAnEm.lo && advance < kAboutAnEm.hi && ink < advance) advance = ink;
  // An advance of 700 over ink of 200 is cut for a lone glyph, where 640 is the limit, but kept in
  // a longer range, where it is 900. With ink 0, any positive advance ends as 0.
  if (advance > (alone ? kMostPerInkAlone : kMostPerInk) * ink) advance = ink;
}

// Changes the ends in place, so it has to run before an extent is made from them: Crosswise and
// RightEnd both read the advances. Fonts of other kinds keep theirs.
void CorrectAdvances(RangeEnds& ends, const GlyphStats& stats) {
  for (EndGlyph* glyph : {&ends.first, &ends.last}) {
    if (ends.font.GetKind() == FontKind::kType3) CorrectType3Advance(*glyph);
    if (ends.font.GetKind() == FontKind::kType1) CorrectType1Advance(*glyph, stats, ends.single);
  }
}

// ---- The font's box, or the glyphs'?

// How far an edge of the font's box may be from that of glyphs which fill it.
constexpr float kCloseToFontEdge = 149.5f;

// Both edges must be near, and an empty interval never passes. Glyphs of -200 to 700 in a font of
// -250 to 900 are off by 50 and 200, so a tolerance of 149.5 refuses them and one of 322 accepts
// them.
bool EdgesWithin(CJXQDFLR_FloatRange glyphs, CJXQDFLR_FloatRange font, float tolerance) {
  return glyphs.HasLength() && font.HasLength() &&
         std::max(std::fabs(glyphs.lo - font.lo), std::fabs(glyphs.hi - font.hi)) <= tolerance;
}

// The font's box must be neither too tall for the glyphs nor lower than they are, and both edges
// must be near. For letters from -10 to 460, none of full height, and a font of -250 to 750, the
// limit is min(1504, 1370), so 1000 passes; the edges, 240 and 290 apart, are within 322.
bool FontHeightFits(const CJXQDFLR_Rect& font_box, const GlyphStats& stats) {
  constexpr float kMostPerLowGlyphs = 3.2f, kMostAboveLowGlyphs = 900, kMostPerFlatMarks = 6.5f;
  constexpr float kAboutXHeight = 460;
  constexpr float kEdgeToleranceOfLetters = 322, kEdgeToleranceOfMarks = 529;

  const float height = stats.envelope.Height();
  float limit = stats.has_full_height_char
                    ? PlausibleLimit(height)
                    : std::min(kMostPerLowGlyphs * height, height + kMostAboveLowGlyphs);
  // Marks are far lower than their font: for dashes 100 high the limit rises from 320 to 650.
  if (stats.all_flat_marks) limit = std::max(limit, kMostPerFlatMarks * height);
  if (font_box.Height() > limit || height > font_box.Height()) return false;

  const bool letters = !stats.all_flat_marks && height > kAboutXHeight;
  // Full-height characters should nearly fill the font's box, so their tolerance is strict. Lower
  // glyphs leave more of it empty, and the lowest are allowed the most.
  const float tolerance = stats.has_full_height_char ? kCloseToFontEdge
                          : letters                  ? kEdgeToleranceOfLetters
                                                     : kEdgeToleranceOfMarks;
  return EdgesWithin(stats.envelope.Vertical(), font_box.Vertical(), tolerance);
}

// The envelope is measured around the glyphs' own origins, so its width per glyph gets small in a
// long range; the two ends keep the estimate from falling below a real glyph. The count is not 0,
// since the ends were found in the same range.
bool FontWidthFits(const CJXQDFLR_Rect& font_box, const GlyphStats& stats, const RangeEnds& ends) {
  const float width =
      std::max({stats.envelope.Width() / stats.count, ends.first.box.Width(), ends.last.box.Width()});
  if (width > 0 && (font_box.Width() > PlausibleLimit(width) || width > font_box.Width())) return false;
  return EdgesWithin(stats.envelope.Horizontal(), font_box.Horizontal(), kCloseToFontEdge);
}

bool IsFontBoxTrustworthy(const CJXQPDF_Font& font, const CJXQDFLR_Rect& font_box) {
  constexpr float kGreatestExtent = 18000;
  const CJXQ_Font& face = font.GetFace();
  if (!face.HasFace() || font_box.LongSide() > kGreatestExtent) return false;
  return !(font.GetFlags() & pdf::font_flag::kSymbolic) || !face.GetCharmaps().empty();
}

// Low glyphs that include a code without text say little about the font's height, so a plausible
// font box is taken without comparing. If it is not plausible, the ordinary comparison still
// decides.
bool UsesFontBox(const RangeEnds& ends, const GlyphStats& stats, const CJXQDFLR_Rect& font_box) {
  const bool glyphs_tell_nothing =
      !stats.all_flat_marks && !stats.all_text && stats.envelope.Height() <= kSmallGlyphExtent;
  if (glyphs_tell_nothing && IsFontBoxTrustworthy(ends.font, font_box)) return true;
  return ends.vertical_font ? FontWidthFits(font_box, stats, ends) : FontHeightFits(font_box, stats);
}

// ---- Extents

CharRangeExtent Horizontal(const RangeEnds& ends, float right, CJXQDFLR_FloatRange across) {
  const auto left = [](const EndGlyph& g) { return g.position + g.box.left; };
  // std::fmin and std::fmax ignore a NaN operand, so strays with NaN bounds change nothing,
  // whereas std::min could hand the NaN on. The cross runs from top to bottom, and BoxOfExtent
  // relies on its first point.
  return {{{std::fmin(std::min(left(ends.first), left(ends.last)), ends.strays.lo), 0},
           {std::fmax(right, ends.strays.hi), 0}},
          {{0, across.hi}, {0, across.lo}}};
}

// The line runs down, so an advance counts as negative y. The start is never below a glyph's
// position, and a glyph with little ink still takes up its whole advance.
CharRangeExtent Vertical(const RangeEnds& ends, CJXQDFLR_FloatRange across) {
  const auto top = [](const EndGlyph& g) { return g.position + std::max(g.box.top, 0.0f); };
  const auto bottom = [](const EndGlyph& g) { return g.position + std::min(g.box.bottom, -g.advance); };
  return {{{0, std::fmax(std::max(top(ends.first), top(ends.last)), ends.strays.hi)},
           {0, std::fmin(std::min(bottom(ends.first), bottom(ends.last)), ends.strays.lo)}},
          {{across.lo, 0}, {across.hi, 0}}};
}

// For text that is read across the direction of its font.
CharRangeExtent Crosswise(const RangeEnds& ends, const CJXQDFLR_Rect& font_box) {
  // Here the font's box gives the length, and the ink and advances give the cross. Only one
  // position enters: the greater in a vertical font, the lesser in a horizontal one.
  const EndGlyph &first = ends.first, &last = ends.last;
  if (ends.vertical_font) {
    const float y = std::max(first.position, last.position);
    return {{{font_box.left, y}, {font_box.right, y}},
            {{0, std::max(first.box.top, last.box.top)},
             {0, std::min({first.box.bottom, last.box.bottom, -first.advance, -last.advance})}}};
  }
  const float x = std::min(first.position, last.position);
  return {{{x, font_box.top}, {x, font_box.bottom}},
          {{std::min(first.box.left, last.box.left), 0},
           {std::max({first.box.right, last.box.right, first.advance, last.advance}), 0}}};
}

// The glyphs' width, widened to the font's as it hangs from the vertical origins.
CJXQDFLR_FloatRange WidenedToFont(CJXQDFLR_FloatRange glyphs, const RangeEnds& ends,
                                  const CJXQDFLR_Rect& font_box) {
  // The left edge goes with the least origin and the right with the greatest, which leaves what
  // both hung boxes share. A font of 0 to 1000 with origins 440 and 500 gives -440 to 500, and
  // glyphs of -400 to 420 are widened to that.
  const auto [least_x, greatest_x] = std::minmax(ends.first.origin_x, ends.last.origin_x);
  return {std::fmin(glyphs.lo, font_box.left - least_x), std::fmax(glyphs.hi, font_box.right - greatest_x)};
}

// `reach` tells how far a glyph goes to the right of its position.
float RightEnd(const RangeEnds& ends, auto reach) {
  return std::max(ends.first.position + reach(ends.first), ends.last.position + reach(ends.last));
}

float InkOrAdvance(const EndGlyph& glyph) { return std::max(glyph.box.right, glyph.advance); }

// Whether the blank after the glyph's ink is no part of the text.
bool EndsWithItsInk(const EndGlyph& glyph, char32_t character) {
  constexpr float kMostBlankPerInk = 0.67f;
  if (IsPaddedToFullWidth(character) || IsNonTextCode(character)) return true;
  // An accent drawn to the left of where the text begins.
  const float ink_end = glyph.position + glyph.box.right;
  // An accent at position 0 with ink from -300 to -100 and an advance of 50 leaves 150 blank, more
  // than 0.67 times its 200 of ink, so its advance is dropped.
  return ink_end <= 0 && glyph.position + glyph.advance - ink_end > kMostBlankPerInk * glyph.box.Width();
}

bool IsFontBoxTooLow(const RangeEnds& ends, const CJXQDFLR_Rect& font_box) {
  constexpr float kLeastPerGlyph = 0.39f;
  return !ends.single &&
         font_box.Height() < kLeastPerGlyph * std::max(ends.first.box.Height(), ends.last.box.Height());
}

CJXQDFLR_FloatRange ClippedHeight(const RangeEnds& ends, const CJXQDFLR_Rect& font_box) {
  if (!ends.BothInked()) return font_box.Vertical();
  const CJXQDFLR_FloatRange first = ends.first.box.Vertical(), last = ends.last.box.Vertical();
  // With ends of -200 to 500 and 0 to 700 and a font of -150 to 900, clipping gives -150 to 700.
  // Where the font's box cannot be used, only the heights common to both ends remain, here 0 to
  // 500.
  const bool clips =
      font_box.HasArea() && ends.font.GetKind() != FontKind::kType3 && !IsFontBoxTooLow(ends, font_box);
  return clips ? first.United(last).Intersection(font_box.Vertical()) : first.Intersection(last);
}

CharRangeExtent ExtentByGlyphs(CJXQDFLR_FontUtils& fonts, RangeEnds& ends, const GlyphStats& stats,
                               WritingDirection direction) {
  const CJXQDFLR_Rect font_box = fonts.GetFontBBoxOfFont(&ends.font);
  CorrectAdvances(ends, stats);
  if (ends.IsVertical(direction) != ends.vertical_font) return Crosswise(ends, font_box);

  const bool uses_font_box = UsesFontBox(ends, stats, font_box);
  if (ends.vertical_font) {
    const CJXQDFLR_FloatRange glyphs = stats.envelope.Horizontal();
    return Vertical(ends, uses_font_box ? WidenedToFont(glyphs, ends, font_box) : glyphs);
  }
  const auto ends_with_ink = [&](const EndGlyph& glyph) {
    return EndsWithItsInk(glyph, fonts.GetCharUnicode(&ends.font, glyph.code));
  };
  // If one end stops at its ink, both are measured by ink, so the two measures do not mix. A blank
  // end has no ink to stop at, so then advances count.
  const float right = ends.BothInked() && (ends_with_ink(ends.first) || ends_with_ink(ends.last))
                          ? RightEnd(ends, [](const EndGlyph& glyph) { return glyph.box.right; })
                          : RightEnd(ends, InkOrAdvance);
  return Horizontal(ends, right, (uses_font_box ? font_box : stats.envelope).Vertical());
}

// Apart from the strays it looks at the two ends alone, and it takes their advances as the font
// gives them, without CorrectAdvances.
CharRangeExtent ExtentWithinFont(CJXQDFLR_FontUtils& fonts, const RangeEnds& ends,
                                 WritingDirection direction) {
  const CJXQDFLR_Rect font_box = fonts.GetFontBBoxOfFont(&ends.font).NullIfZero();
  if (ends.IsVertical(direction) != ends.vertical_font) return Crosswise(ends, font_box);

  if (ends.vertical_font) {
    const CJXQDFLR_FloatRange glyphs = ends.first.box.Horizontal().United(ends.last.box.Horizontal());
    return Vertical(ends, WidenedToFont(glyphs, ends, font_box));
  }
  // Ink beyond the advance is cut off: ink to 380 with an advance of 300 ends at 300. With a blank
  // end or an advance of 0 the smaller value would lose the glyph, so the larger one counts.
  const float right =
      ends.BothInked() && ends.first.advance > 0 && ends.last.advance > 0
          ? RightEnd(ends, [](const EndGlyph& glyph) { return std::min(glyph.box.right, glyph.advance); })
          : RightEnd(ends, InkOrAdvance);
  return Horizontal(ends, right, ClippedHeight(ends, font_box));
}

// ---- From extents to boxes

CJXQDFLR_Rect SpanBox(CJXQDFLR_Point start, const CharRangeExtent& extent, const CJXQPDF_TextObject& text,
                      TextUnits units) {
  // The box begins as the start point and only grows, so a start outside the wanted box would
  // enlarge it. Both callers adjust the start for that.
  CJXQ_FloatRect box{start.x, start.x, start.y, start.y};
  // The four sums of an end along the text and an end across it are the corners. An advance from 0
  // to 1500 with a cross of 700 to -200 gives 0 to 1500 by -200 to 700; at size 12 and 1000 units
  // per em that is 0 to 18 by -2.4 to 8.4 in text space.
  for (const CJXQDFLR_Point along : {extent.advance.start, extent.advance.end}) {
    for (const CJXQDFLR_Point across : {extent.cross.start, extent.cross.end}) {
      box.UpdateRect(along.x + across.x, along.y + across.y);
    }
  }
  const float scale = units == TextUnits::kTextSpace ? text.GetFontSize() / pdf::kGlyphUnitsPerEm : 1;
  box = {box.left * scale, box.right * scale, box.bottom * scale, box.top * scale};
  box.Normalize();  // a font size may be negative
  return {box.left, box.right, box.bottom, box.top};
}

}  // namespace

CJXQDFLR_Rect BoxOfExtent(const CharRangeExtent& extent, const CJXQPDF_TextObject& text, TextUnits units) {
  const auto& [from, to] = extent.advance;
  CJXQDFLR_Point start = from;
  // A line along the axis starts at 0, which may lie outside the glyphs. For a dash from 250 to
  // 300 the box would reach down to 0 if the start were not moved to the cross.
  if (FloatNearlyEqual(to.y, from.y) && FloatNearlyEqual(from.y, 0)) {
    start.y = extent.cross.start.y;
  } else if (FloatNearlyEqual(to.x, from.x) && FloatNearlyEqual(from.x, 0)) {
    start.x = extent.cross.start.x;
  }
  return SpanBox(start, extent, text, units);
}

GlyphStats CollectCharRangeGlyphStats(CJXQDFLR_FontUtils& fonts, const CJXQPDF_TextObject& text,
                                      CJXQDFLR_IntRange range) {
  GlyphStats stats;
  range = WithinObject(text, range);
  if (!range.HasLength()) return stats;

  const CJXQPDF_Font& font = *text.GetFont();
  const bool vertical = font.IsVerticalCIDFont();
  FontRecord& record = fonts.GetFontRecord(font);
  for (const pdf::TextItem& item : text.GetItems().subspan(range.begin, range.Length())) {
    if (item.IsKerning()) continue;
    FontRecord::Glyph& glyph = record.GetGlyph(static_cast<int>(item.code));
    const FontRecord::Traits& traits = TraitsOf(fonts, record, glyph);
    stats.all_flat_marks &= traits.is_flat_mark;
    stats.has_full_height_char |= traits.is_full_height;
    stats.all_text &= traits.is_text;
    ++stats.count;
    const CJXQDFLR_Rect& box = record.GetGlyphBox(glyph);
    // Positions are not added: the envelope tells how far glyphs reach around their own origins,
    // not how long the range is. In a vertical font that means the vertical origin, as
    // WidenedToFont expects.
    stats.envelope.Union((vertical ? SeenFrom(VerticalOriginOf(font, item.code), box) : box).NullIfZero());
  }
  return stats;
}

CharRangeExtent CJXQDFLR_FontUtils::MeasureCharRange(const CJXQPDF_TextObject& text, CJXQDFLR_IntRange range,
                                                     WritingDirection direction) {
  std::optional<RangeEnds> found = FindEnds(*this, text, range);
  if (!found) return {};
  return ExtentByGlyphs(*this, *found, CollectCharRangeGlyphStats(*this, text, range), direction);
}

CharRangeExtent CJXQDFLR_FontUtils::MeasureCharRangeFontClipped(const CJXQPDF_TextObject& text,
                                                                CJXQDFLR_IntRange range,
                                                                WritingDirection direction) {
  const std::optional<RangeEnds> found = FindEnds(*this, text, range);
  return found ? ExtentWithinFont(*this, *found, direction) : CharRangeExtent{};
}

CJXQDFLR_Rect CJXQDFLR_FontUtils::GetCharRangeRect(const CJXQPDF_TextObject& text, CJXQDFLR_IntRange range,
                                                   WritingDirection direction, TextUnits units) {
  return BoxOfExtent(MeasureCharRange(text, range, direction), text, units);
}

CJXQDFLR_Rect CJXQDFLR_FontUtils::GetCharRangeRectFontClipped(const CJXQPDF_TextObject& text,
                                                              CJXQDFLR_IntRange range,
                                                              WritingDirection direction, TextUnits units) {
  return BoxOfExtent(MeasureCharRangeFontClipped(text, range, direction), text, units);
}

// Gives the middle tenth of one range's height over the length of another. Both have to run in the
// same direction, because height_from alone decides which axis is across.
CJXQDFLR_Rect CJXQDFLR_FontUtils::GetCharRangeCoreRect(const CJXQPDF_TextObject& text,
                                                       const CharRangeExtent& range,
                                                       const CharRangeExtent& height_from, TextUnits units) {
  constexpr float kHalfCoreShare = 0.05f;
  CharRangeExtent extent{range.advance, height_from.cross};
  const bool horizontal = height_from.advance.IsHorizontalLine();

  float CJXQDFLR_Point::*const across = horizontal ? &CJXQDFLR_Point::y : &CJXQDFLR_Point::x;
  float &from = extent.cross.start.*across, &to = extent.cross.end.*across;
  // Both values are needed before from and to, which are references into extent, get overwritten.
  // From 700 to -200 the middle is 250 and the reach 45, which leaves 295 to 205. The sign of the
  // difference keeps the order of the two.
  const float middle = (from + to) / 2, reach = kHalfCoreShare * (from - to);
  from = middle + reach;
  to = middle - reach;

  CJXQDFLR_Point start = extent.advance.start;
  start.*across = from;
  return SpanBox(start, extent, text, units);
}

// The index must be that of an existing item, as the item is read before any test.
CJXQDFLR_Rect CJXQDFLR_FontUtils::GetCharRect(const CJXQPDF_TextObject& text, int index, Measure measure) {
  const CJXQDFLR_IntRange range = CJXQDFLR_IntRange::At(index);
  const CJXQPDF_Font* font = text.GetFont();
  const pdf::TextItem& item = text.GetItems()[index];
  const float position = PositionOf(text, index);
  if (!font || item.IsKerning() || !std::isfinite(position)) return BoxOfExtent({}, text);

  FontRecord& record = GetFontRecord(*font);
  FontRecord::Glyph& glyph = record.GetGlyph(static_cast<int>(item.code));
  const CJXQDFLR_Rect& ink = record.GetGlyphBox(glyph);
  // How far a character reaches from its position is the same everywhere, except for an accent that is drawn
  // to the left of where the text begins.
  if (ink.HasArea() && std::min(position, 0.0f) + ink.right <= 0) {
    // EndsWithItsInk compares places on the line with 0, so its answer depends on the position and
    // cannot come from a stored extent.
    return measure == Measure::kGlyphs ? GetCharRangeRect(text, range)
                                       : GetCharRangeRectFontClipped(text, range);
  }
  std::optional<CharRangeExtent>& extent = glyph.extents[static_cast<size_t>(measure)];
  if (!extent) {
    const EndGlyph end = MakeEndGlyph(*this, *font, glyph.code, /*position=*/0);
    // One glyph serves as both ends, with single set, so that the rules for a lone glyph apply in
    // CorrectType1Advance and IsFontBoxTooLow.
    RangeEnds ends{*font, font->IsVerticalCIDFont(), end, end, /*single=*/true};
    extent = measure == Measure::kGlyphs
                 ? ExtentByGlyphs(*this, ends, CollectCharRangeGlyphStats(*this, text, range), kOfFont)
                 : ExtentWithinFont(*this, ends, kOfFont);
  }
  // The stored extent has to stay at 0 for the next use, so a copy is shifted: ends of 40 and 560
  // become 1240 and 1760 at position 1200.
  CharRangeExtent placed = *extent;
  float CJXQDFLR_Point::*const along = font->IsVerticalCIDFont() ? &CJXQDFLR_Point::y : &CJXQDFLR_Point::x;
  placed.advance.start.*along += position;
  placed.advance.end.*along += position;
  return BoxOfExtent(placed, text);
}

bool CJXQDFLR_FontUtils::IsBlank(const CJXQPDF_TextObject& text, int index) {
  const pdf::TextItem& item = text.GetItems()[index];
  if (!text.GetFont() || item.IsKerning()) return true;
  FontRecord& record = GetFontRecord(*text.GetFont());
  return TraitsOf(*this, record, record.GetGlyph(static_cast<int>(item.code))).is_blank;
}

CJXQDFLR_IntRange CJXQDFLR_FontUtils::TrimIgnorableChars(const CJXQPDF_TextObject& text,
                                                         CJXQDFLR_IntRange range, Trim trim) {
  const auto is_ignorable = [&](int index) {
    if (trim == Trim::kBlanks) return IsBlank(text, index);
    const int code = static_cast<int>(text.GetItems()[index].code);
    return IsInvalidCharCode(code) || !GetCharBBox(text.GetFont(), code).HasArea() ||
           IsSpaceChar(GetCharUnicode(text.GetFont(), code));
  };
  // Without a font the range is empty and is_ignorable is not called, which is why it has no test
  // for one. If nothing is worth keeping, begin meets end and the result is empty.
  auto [begin, end] = WithinObject(text, range);
  while (begin < end && is_ignorable(begin)) ++begin;
  while (begin < end - 1 && is_ignorable(end - 1)) --end;
  return {begin, end};
}

// An index outside the items gives {0, 0}. Without vertical_origin, or in a horizontal font, the
// origin is the position on the base line, in glyph units.
CJXQDFLR_Point GetCharOrigin(const CJXQPDF_TextObject& text, int index, bool vertical_origin) {
  if (index < 0 || index >= text.CountItems()) return {0, 0};
  const float position = PositionOf(text, index);
  const CJXQPDF_Font* font = text.GetFont();
  if (!vertical_origin || !font || !font->IsVerticalCIDFont()) return {position, 0};
  const pdf::VerticalOrigin origin = VerticalOriginOf(*font, text.GetItems()[index].code);
  return {static_cast<float>(-origin.x), -position - origin.y};
}

}  // namespace layout
