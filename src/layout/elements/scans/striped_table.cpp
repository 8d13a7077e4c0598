// Such a table is known by its four sides alone: the rules end in dots on two of them, the stripes show on
// the other two, and the histogram tells that nothing else lies in between.
//
//   ggggBggggBgggg
//       B    B
//   ggggBggggBgggg

#include "layout/elements/scans/striped_table.h"

#include "layout/elements/element_access.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/elements/scans/section_pretests.h"

namespace layout {
namespace {

// Width or height alone is enough: on a page of 600 by 800, about 390 across or 360 down. A
// section in which FirstPainted finds nothing is refused before it is measured.
bool IsLargeOnPage(const CJXQDFLR_StructureElement& section) {
  constexpr float kLeastWidth = 0.65f, kLeastHeight = 0.45f;
  if (!FirstPainted(section)) return false;
  const CJXQDFLR_Rect box = BoxOf(section), page = section.GetRecognizeContext().GetPageRect();
  return box.Width() >= kLeastWidth * page.Width() || box.Height() >= kLeastHeight * page.Height();
}

// A side's own axis leads to the opposite side, so the line that lies along the side runs on the
// other axis: the left side is a column.
Axis RunningAxis(Side side) { return Other(AxisOf(side)); }

bool HoldsOnlySomeText(const KeyBitmap& bitmap, Axis axis, int line) {
  const PixelRect box = bitmap.Line(axis, line);
  return !bitmap.Any<IsGraphicOrRulePixel>(box) && bitmap.Any<IsTextPixel>(box) &&
         BitmapLineMostlyDarkRgb(bitmap, axis, line);
}

// The edges of the picture. A single closing rule, or text that juts out, hides the pattern: there the next
// line is taken.
PerSide<int> ChooseSideLines(const KeyBitmap& bitmap) {
  // Line numbers grow to the right and downwards, so right and bottom step back by one.
  constexpr PerSide<int> kInwards{.left = 1, .bottom = -1, .right = -1, .top = 1};
  const PerSide<int> edges{.left = 0, .bottom = bitmap.height() - 1, .right = bitmap.width() - 1, .top = 0};
  PerSide<int> moved = edges;
  int ruled = 0, with_text = 0;
  for (const Side side : base::kSides) {
    // A closing rule would appear as one long run where RulesEndAt looks for dots one pixel long.
    if (IsLineAllRuled(bitmap, RunningAxis(side), edges[side])) {
      ++ruled;
    } else if (HoldsOnlySomeText(bitmap, RunningAxis(side), edges[side])) {
      ++with_text;
    } else {
      continue;
    }
    moved[side] += kInwards[side];
    // Two of a kind end the search, and the sides not yet visited keep their edges.
    if (ruled == 2 || with_text == 2) break;
  }
  // One side of either kind is enough to use the moved lines, even if the other kind was met
  // twice. Two ruled sides and none with text restore the edges. If just the bottom of 80 rows is
  // ruled, row 78 is read instead of 79.
  return ruled == 1 || with_text == 1 ? moved : edges;
}

// Reads one line along each side into runs of rules and of shading, then compares opposite sides.
// Pixel totals from the histogram stand in for a scan of the interior, so the histogram and the
// picture must belong together.
class StripedTable {
 public:
  StripedTable(const ColorHistogram& histogram, const KeyBitmap& bitmap)
      : bitmap_(bitmap),
        lines_(ChooseSideLines(bitmap)),
        rule_pixels_(histogram.CountWhere(IsRulePixel)),
        shaded_pixels_(histogram.CountWhere(IsGraphicPixel)) {
    // The runs are taken on the chosen lines, which may lie one pixel inside the picture.
    for (const Side side : base::kSides) {
      rules_[side] = bitmap.Runs<IsRulePixel>(RunningAxis(side), lines_[side]);
      stripes_[side] = bitmap.Runs<IsGraphicPixel>(RunningAxis(side), lines_[side]);
    }
  }

  bool HasUprightRules() const {
    constexpr int kManyDots = 6;
    if (!RulesEndAt(Side::Bottom) || !StripesEndAt(Side::Left)) return false;
    // Stripes that differ between left and right get a second chance here; HasLevelRules gives
    // none.
    if (!StripesRunThrough(Side::Left) && !HasRaggedStripedRows()) return false;
    const CJXQDFLR_IntRangeSet dots = DotsWithEdges(Side::Bottom);
    // With more than six dots, both edges included, spacing no longer matters: five separate rules
    // inside the picture are enough.
    return dots.Count() > kManyDots || AreEvenlySpaced(dots);
  }

  bool HasLevelRules() const {
    if (!RulesEndAt(Side::Left) || !StripesEndAt(Side::Bottom) || !StripesRunThrough(Side::Bottom))
      return false;
    // Uneven rules are still accepted if the shaded columns are narrow and hold nothing but
    // graphics.
    return AreEvenlySpaced(DotsWithEdges(Side::Left)) || HasPlainNarrowColumns();
  }

 private:
  // The sides that meet `side` in its corners.
  static Side Beside(Side side) { return side == Side::Left ? Side::Bottom : Side::Left; }
  // Of a line from this side to the opposite one.
  int Reach(Side side) const { return LineLength(bitmap_, AxisOf(side)); }

  bool RulesEndAt(Side side) const {
    const CJXQDFLR_IntRangeSet& dots = rules_[side];
    // Both ends must show the same dots, and the two sides beside them no rule at all. The total
    // leaves room for one more line: three rules in a picture 100 high may use 400 rule pixels,
    // 300 of them their own.
    return dots.Count() >= 2 && dots.Equals(rules_[Opposite(side)]) &&
           dots.ExtremeLength(Extreme::kLargest) == 1 && rules_[Beside(side)].IsEmpty() &&
           rules_[Opposite(Beside(side))].IsEmpty() && rule_pixels_ <= (dots.Count() + 1) * Reach(side);
  }

  bool StripesEndAt(Side side) const {
    constexpr int kRulesThatNeedOneStripe = 4;
    // Four or more rules on the neighbouring side are evidence enough to make do with one stripe
    // instead of two.
    const int least = rules_[Beside(side)].Count() < kRulesThatNeedOneStripe ? 2 : 1;
    return stripes_[side].Count() >= least && stripes_[side].ExtremeLength(Extreme::kSmallest) >= 2;
  }

  bool StripesRunThrough(Side side) const {
    // Equal ends don't prove that stripes cross the picture, but the total limits shading
    // elsewhere to one line's worth: stripes of 30 rows in a width of 200 allow 6,200 pixels.
    return stripes_[side].Equals(stripes_[Opposite(side)]) &&
           shaded_pixels_ <= (stripes_[side].TotalLength() + 1) * Reach(side);
  }

  // Every other row is shaded, though not alike on both sides.
  bool HasRaggedStripedRows() const {
    constexpr int kLeastStripes = 5;
    constexpr float kMostOtherShading = 0.25f;
    const auto covers_half = [&](const CJXQDFLR_IntRangeSet& stripes) {
      const float share = static_cast<float>(stripes.TotalLength()) / bitmap_.height();
      return share > 0.45f && share < 0.55f;
    };
    const int striped = stripes_.left.TotalLength() * bitmap_.width();
    // One side with shading near half the height is enough. Stripes of 50 rows on the left in a
    // width of 200 make 10,000 pixels, so up to 12,500 may be shaded; a total below 10,000 passes
    // too.
    return !stripes_.left.Equals(stripes_.right) &&
           std::min(stripes_.left.Count(), stripes_.right.Count()) >= kLeastStripes &&
           (covers_half(stripes_.left) || covers_half(stripes_.right)) &&
           shaded_pixels_ - striped <= kMostOtherShading * striped;
  }

  bool HasPlainNarrowColumns() const {
    return std::ranges::all_of(stripes_.bottom.Stored(), [&](CJXQDFLR_IntRange stripe) {
      // The column spans the chosen top and bottom lines, both included, so an edge row that was
      // skipped as a rule or text can't spoil it.
      const PixelRect column = PixelRect::FromRanges(Axis::X, stripe, {lines_.top, lines_.bottom + 1});
      return stripe.Length() <= bitmap_.width() / 3 && bitmap_.AllMatch<IsSingleGraphicPixel>(column);
    });
  }

  CJXQDFLR_IntRangeSet DotsWithEdges(Side side) const {
    CJXQDFLR_IntRangeSet dots = rules_[side];
    // The edges count as rules, so the outer columns are compared as well. Dots at 30 and 60 in a
    // width of 90 become 0, 30, 60 and 89. An edge that already has a dot isn't counted twice.
    dots.Insert(CJXQDFLR_IntRange::At(0));
    dots.Insert(CJXQDFLR_IntRange::At(LastLine(bitmap_, AxisOf(side))));
    return dots;
  }

  static bool AreEvenlySpaced(const CJXQDFLR_IntRangeSet& dots) {
    constexpr int kWideGap = 12;  // from here on gaps may differ by a quarter
    const int smallest = dots.ExtremeGap(Extreme::kSmallest);
    // Below 12 the gaps may differ by one pixel. From there the limit is strict and rounded down:
    // by at most 2 for a smallest gap of 12, and by 9 for one of 40.
    return dots.ExtremeGap(Extreme::kLargest) - smallest < (smallest < kWideGap ? 2 : smallest / 4);
  }

  const KeyBitmap bitmap_;
  // Set before the constructor's body runs, which needs these lines to collect the runs.
  const PerSide<int> lines_;
  const int rule_pixels_, shaded_pixels_;
  PerSide<CJXQDFLR_IntRangeSet> rules_, stripes_;
};

}  // namespace

bool SectionLooksLikeStripedTable(const CJXQDFLR_StructureElement& section, const ColorHistogram& histogram,
                                  const KeyBitmap& bitmap) {
  // The histogram and the section's size are checked first, so the sides are read for large
  // sections with all three marks.
  if (!HasAllThreeMarks(histogram) || !IsLargeOnPage(section)) return false;
  const StripedTable table(histogram, bitmap);
  return table.HasUprightRules() || table.HasLevelRules();
}

}  // namespace layout
