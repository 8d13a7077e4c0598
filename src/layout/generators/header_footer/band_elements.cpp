/*
 * Decides which elements belong to a band of rows at the top or bottom of a section, and measures
 * how clearly the band stands apart from its neighbour. Rows are counted in pixels from the top,
 * while element boxes are in page space, where y grows upwards; LiesInBand is the bridge between
 * the two. SplitByBand divides elements with it, and CollectBandStats uses it to gather heights
 * and text sizes. IsBandSeparated compares two such results, and TestCandidateEdge relies on that
 * for footers.
 */
#include "layout/generators/header_footer/band_elements.h"

#include <unordered_set>

#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/generators/header_footer/thumbnail_rows.h"

namespace layout {
bool LiesInBand(const SectionThumbnail& picture, const CJXQDFLR_Rect& box, CJXQDFLR_IntRange rows) {
  constexpr float kMostlyInBand = 0.9f;
  const std::optional<PixelRect> pixels = picture.PixelBox(box);
  // Turns pixels into a rectangle with the smaller row first, so that the containment test for
  // page boxes can be used. Both sides are turned the same way, so the direction of y doesn't
  // matter.
  const auto as_rect = [](const PixelRect& rect) {
    return CJXQDFLR_Rect{static_cast<float>(rect.x), static_cast<float>(rect.Columns().end),
                         static_cast<float>(rect.y), static_cast<float>(rect.Rows().end)};
  };
  // A box without a place in the picture lies in no band.
  return pixels && as_rect(picture.Rows(rows)).NearlyContains(as_rect(*pixels), kMostlyInBand);
}

namespace {

// Gives back what a rule across the whole section cuts off from the band.
void KeepOuterSideOfRule(const CJXQDFLR_Rect& rule, BandSide side, BandSplit& split) {
  constexpr float kSlack = 0.1f, kHalf = 0.5f;
  // Begins with the box around all that is inside, which therefore must not be empty; the caller
  // has at least the rule in it. In page space the outer side of a header is above its rule, that
  // of a footer below. The slack keeps the rule itself on the outer side.
  CJXQDFLR_Rect outer = BoxOf(split.inside);
  if (side == BandSide::kHeader) {
    outer.bottom = rule.bottom - kSlack;
  } else {
    outer.top = rule.top + kSlack;
  }
  ElementList kept;
  for (CJXQDFLR_ContentElement* element : split.inside) {
    const CJXQDFLR_Rect box = BoxOf(*element), part = box.Intersection(outer);
    // With a header rule whose bottom is at 700, the outer side begins at 699.9. A box from 696 to
    // 706 has 6.1 of its 10 units there and stays; one from 690 to 702 has 2.1 of 12 and goes out.
    const bool is_outer = part.HasArea() && part.Area() >= kHalf * box.Area();
    (is_outer ? kept : split.outside).push_back(element);
  }
  split.inside = std::move(kept);
}

}  // namespace

BandSplit SplitByBand(const SectionThumbnail& picture, ElementSpan elements, CJXQDFLR_IntRange rows,
                      BandSide side, Edition edition) {
  constexpr float kWholeWidth = 0.95f;
  constexpr Editions kLastOfEqualRules = kFullOnly;
  BandSplit split;
  ElementList others;
  std::unordered_set<int> objects;
  const CJXQDFLR_ContentElement* widest = nullptr;
  float widest_width = 0;
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element, Measure::kFontClipped);
    if (!LiesInBand(picture, box, rows)) {
      others.push_back(element);
      continue;
    }
    split.inside.push_back(element);
    objects.insert(element->GetPageObjectIndex());
    // Of rules equally wide, the full edition takes the last and the lite edition the first, which
    // matters because the band is cut at the one chosen.
    if (element->IsPath() &&
        (box.Width() > widest_width || (kLastOfEqualRules[edition] && box.Width() == widest_width))) {
      widest = element;
      widest_width = box.Width();
    }
  }
  // Needs a second pass, since a piece outside the band may come before the piece of the same text
  // object that lies inside.
  for (CJXQDFLR_ContentElement* element : others) {
    const bool is_rest_of_text = element->IsText() && objects.contains(element->GetPageObjectIndex());
    (is_rest_of_text ? split.inside : split.outside).push_back(element);
  }
  // On a section 600 wide the rule must be wider than 570. The cut comes last, so it also applies
  // to the pieces of text just brought in.
  if (widest && widest_width > kWholeWidth * picture.grid.rect.Width()) {
    KeepOuterSideOfRule(BoxOf(*widest), side, split);
  }
  return split;
}

BandElementStats CollectBandStats(const BandSearch& search, CJXQDFLR_IntRange rows) {
  BandElementStats stats;
  if (!rows.HasLength()) return stats;
  float sum = 0;
  int count = 0;
  for (const CJXQDFLR_ContentElement* element : search.contents) {
    const CJXQDFLR_Rect box = BoxOf(*element, Measure::kFontClipped);
    if (!LiesInBand(search.picture, box, rows)) continue;
    stats.vertical.InsertRange(box.Vertical());
    // Text without a known size adds neither to the sum nor to the count, so it doesn't pull the
    // mean down.
    const std::optional<float> size = element->IsText() ? GetElementFontSize(*element) : std::nullopt;
    sum += size.value_or(0);
    count += size.has_value();
  }
  if (count > 0) stats.text_size = sum / static_cast<float>(count);
  return stats;
}

bool IsBandSeparated(const BandSearch& search, CJXQDFLR_IntRange upper, CJXQDFLR_IntRange lower,
                     CJXQDFLR_IntRange band, BandGaps gaps) {
  constexpr float kClearlyWider = 1.1f;
  if (!upper.HasLength() || !lower.HasLength() || upper.Intersects(lower) || search.contents.empty()) {
    return false;
  }
  const BandElementStats above = CollectBandStats(search, upper), below = CollectBandStats(search, lower);
  const auto [smaller, larger] = std::minmax({above.text_size, below.text_size});
  // The smaller text size stands for the height of a line. If one band has no text, as with sizes
  // 0 and 12, the other's 12 is used, and without any text the default size.
  float line = smaller > kEpsilon ? smaller : larger;
  if (!(line > kEpsilon)) line = kDefaultFontSize;
  // From the top of the lower band to the bottom of the upper one: 680 and 700 give a gap of 20.
  const float gap = std::fabs(below.vertical.Extent().hi - above.vertical.Extent().lo);
  if (gap < line) return false;
  if (gaps == BandGaps::kAny) return true;
  const BandElementStats& own = band == upper ? above : below;
  // With a gap of 20, a largest inner gap of 18 passes, as 19.8 is not more than 20; one of 19
  // gives 20.9 and fails.
  return !(kClearlyWider * own.vertical.ExtremeGap(Extreme::kLargest) > gap);
}

bool TestCandidateEdge(const BandSearch& search, CJXQDFLR_IntRange band, BandSide side, int boundary) {
  constexpr int kFar = 7;  // pixels
  constexpr float kFarOfHeight = 0.39f;
  const KeyBitmap& bitmap = search.picture.bitmap;
  if (bitmap.IsEmpty()) return false;
  const bool is_header = side == BandSide::kHeader;
  // The first row beyond the band on the side of the body: below a header, above a footer.
  const auto next_row = CJXQDFLR_IntRange::At(is_header ? band.end : band.begin - 1);
  const CJXQDFLR_IntRangeSet& bands = search.row_bands;
  for (int i = 0; i < bands.GapCount(); ++i) {
    const int gap = is_header ? i : bands.GapCount() - 1 - i;
    if (!bands.GapAt(gap).Contains(next_row)) continue;
    const CJXQDFLR_IntRange above = bands.At(gap);
    // For a header a blank row next to it is enough. A footer must also be a line's height away
    // from what is above it. If it isn't, the distance to the next rule may still save it.
    if (is_header || IsBandSeparated(search, above, band, band, BandGaps::kAny)) return true;
    break;
  }
  const CJXQDFLR_IntRange rest =
      is_header ? CJXQDFLR_IntRange{band.end, bitmap.height()} : CJXQDFLR_IntRange{0, band.begin};
  // The share asked for is that of one pixel in a row, searched from the band towards the body.
  const int rule = FindCoveredRow(bitmap, rest, 1.0f / static_cast<float>(bitmap.width()),
                                  is_header ? Scan::kDown : Scan::kUp);
  // In a picture 10 rows high the limit is 3, from 3.9 cut down; from 18 rows on it is 7. The
  // distance must be greater than that.
  return std::abs(rule - boundary) >
         std::min(kFar, static_cast<int>(kFarOfHeight * static_cast<float>(bitmap.height())));
}

float MeanTextSize(ElementSpan elements) {
  float sum = 0;
  int count = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (!element->IsText()) continue;
    sum += GetScaledFontSize(*element->link());
    ++count;
  }
  return count > 0 ? sum / static_cast<float>(count) : -1;
}

}  // namespace layout
