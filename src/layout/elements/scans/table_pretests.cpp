/*
 * Tells from pixel counts and projections whether a section may be a table with shaded cells. Each
 * exported test begins with cheap shares from the histogram and goes on to scan rows, columns or
 * projections of the bitmap only when those pass. The histogram must be that of the same bitmap,
 * because counts from the one are held against sizes of the other. Three of the tests give way to
 * GridTestIfInked: where it accepts the picture they answer no. TextInRuledCells also looks at the
 * boxes of the elements, as pixels do not tell which text crosses an edge.
 */
#include "layout/elements/scans/table_pretests.h"

#include <set>

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/layers/thumbnail_statistics.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {
namespace {

using Projections = PerAxis<CJXQDFLR_IntRangeSet>;

// The greatest green that still counts as shading of at most two layers; more than this is
// refused.
constexpr int kGreenOfTwoLayers = 191;

// The shift binds before the mask: 0xFF00BF00 gives 0xBF, which is 191.
int GreenOf(Argb color) { return color >> 8 & 0xFF; }
int CountUnshaded(const ColorHistogram& histogram) {
  return histogram.total - histogram.CountWithAny(kGraphicChannel);
}

// ---- ShadedTablePreTest

// At most two layers of shading, and one of them nearly everywhere.
bool IsShadedPlainly(const ColorHistogram& histogram) {
  constexpr float kLittle = 0.2f, kMost = 0.8f;
  std::set<int> greens;
  for (const auto& [color, count] : histogram.counts) {
    if (IsGraphicPixel(color)) greens.insert(GreenOf(color));
  }
  // The set is sorted, so its last entry is the greatest green. The test for empty has to come
  // first, since an empty set has no last entry.
  if (greens.empty() || greens.size() > 2 || *greens.rbegin() > kGreenOfTwoLayers) return false;

  const int twice = histogram.CountWhere([](Argb color) { return GreenOf(color) == kGreenOfTwoLayers; });
  // Patchy means that single and double shading share the picture. Of 1000 pixels, 201 to 799 with
  // two layers are patchy if there is also a single one; 150 or 900 are not.
  const bool is_patchy = histogram.CountWhere(IsSingleGraphicPixel) > 0 &&
                         twice > kLittle * histogram.total && twice < kMost * histogram.total;
  return !is_patchy && histogram.CountWhere(IsGraphicPixel) >= kMost * histogram.total;
}

// Gaps in both directions, or that many in one.
bool PartsIntoCells(int gaps_x, int gaps_y, int least_in_one) {
  // With 3 as the least, gaps of 1 and 1 pass, and so do 3 and 0, but 2 and 0 do not.
  return std::min(gaps_x, gaps_y) > 0 || std::max(gaps_x, gaps_y) >= least_in_one;
}

// A gap in a projection is a row or column without any shaded pixel, so a light line must cross
// the whole picture to count. One gap of two pixels or more, in either direction, is enough to
// refuse.
bool HairlinesPartTheShading(const KeyBitmap& bitmap) {
  const Projections shading = ProjectMark<IsGraphicPixel>(bitmap);
  return CountGapsWiderThan(shading.x, 1) == 0 && CountGapsWiderThan(shading.y, 1) == 0 &&
         PartsIntoCells(shading.x.GapCount(), shading.y.GapCount(), 2);
}

// As on a plain background.
bool KeepsClearOfEdges(const Projections& text, const KeyBitmap& bitmap, int margin) {
  // Both axes must pass, so text near a single edge makes this false. With a width of 100 and a
  // margin of 3 the text must begin at 4 or later, and its range must end before 96.
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const CJXQDFLR_IntRange extent = text[axis].Extent();
    return extent.begin > margin && extent.end < LineLength(bitmap, axis) - 1 - margin;
  });
}

// ---- HalfRuledTablePreTest

bool RowIsShaded(const KeyBitmap& bitmap, int row) {
  constexpr int kNarrow = 20;  // pixels
  const int width = bitmap.width();
  // A narrow row may miss nothing. At a width of 20 to 99 one pixel may be missing, and from 100
  // on two, however wide the row is.
  const float most_missing = width < kNarrow ? 0 : std::clamp(0.02f * width, 1.0f, 2.0f);
  return width - CountOnLine<IsGraphicPixel>(bitmap, Axis::X, row) <= most_missing;
}

// The rule may also lie one row further in, if the caller allows it and the edge row itself is
// mostly dark. At a width of 200, a row needs 191 rule pixels to count as ruled.
bool EdgeIsRuled(const KeyBitmap& bitmap, int edge_row, int inner_row, bool may_lie_inside) {
  constexpr float kAcross = 0.95f;
  const auto is_ruled = [&](int row) {
    return CountOnLine<IsRulePixel>(bitmap, Axis::X, row) > kAcross * bitmap.width();
  };
  return is_ruled(edge_row) ||
         (may_lie_inside && is_ruled(inner_row) && BitmapLineMostlyDarkRgb(bitmap, Axis::X, edge_row));
}

struct ShadingShares {
  float least_unshaded;                       // of the picture
  float least_shaded_text, most_shaded_text;  // of the text
};
constexpr ShadingShares kOneStripe{0.3f, 0.4f, 0.75f}, kSeveralStripes{0.4f, 0.3f, 0.7f};

// A pixel can hold text and shading at once, which is how shaded text is found. For one stripe,
// 1000 pixels with 200 of text need 300 unshaded ones and 80 to 150 of shaded text. Without text
// both bounds are 0 and pass, so the caller must ask for text first.
bool IsAboutHalfShaded(const ColorHistogram& histogram, const ShadingShares& shares) {
  const int text = histogram.CountWhere(IsTextPixel);
  const int shaded_text =
      histogram.CountWhere([](Argb color) { return IsTextPixel(color) && IsGraphicPixel(color); });
  return CountUnshaded(histogram) >= base::ToIntClamped(shares.least_unshaded * histogram.total) &&
         shaded_text >= shares.least_shaded_text * text && shaded_text <= shares.most_shaded_text * text;
}

// A bar across one of the last rows that nothing joins to the bottom: what is below it is not the table's.
template <PixelTest kMark>
bool EndsAboveBottom(const KeyBitmap& bitmap, int last_rows) {
  // `last_rows` must not exceed the height, or the first row would be negative.
  // HalfRuledTablePreTest asks for six rows and passes five at most.
  for (int y = bitmap.height() - last_rows; y < bitmap.height(); ++y) {
    if (bitmap.AllMatch<kMark>(bitmap.Line(Axis::X, y)) &&
        CountUnbrokenLines<kMark>(bitmap, bitmap.Bounds().Moved({0, y}), Axis::Y) == 0) {
      return true;
    }
  }
  return false;
}

// ---- TextInRuledCells

// Stripes that run the whole length of `axis` must be solid, unless there is just a broad one.
bool StripesAreSolid(const KeyBitmap& bitmap, const Projections& shading, Axis axis) {
  constexpr float kAcross = 0.98f, kBroad = 0.6f;
  // The longest stretch of shading on this axis. The caller's shares make sure that there is some.
  const CJXQDFLR_IntRange along = shading[axis].At(shading[axis].ExtremeLengthIndex(Extreme::kLargest));
  const CJXQDFLR_IntRangeSet& stripes = shading[Other(axis)];
  // A stretch that stops short is no stripe across the picture, so nothing has to be solid. Of a
  // length of 100, 99 pixels are needed to count as the whole.
  if (along.Length() <= kAcross * LineLength(bitmap, axis)) return true;
  if (stripes.Count() == 1 && stripes.TotalLength() >= kBroad * LineCount(bitmap, axis)) return true;
  return std::ranges::all_of(stripes.Stored(), [&](CJXQDFLR_IntRange stripe) {
    return IsAllGraphics(bitmap, PixelRect::FromRanges(axis, along, stripe));
  });
}

bool TextLiesBetweenEdges(ElementSpan elements, Axis axis) {
  constexpr float kSameEdge = 0.5f;
  constexpr size_t kMaxEdges = 60;

  std::vector<float> edges;
  const auto add_edges = [&](CJXQDFLR_FloatRange range) {
    if (range.IsValid()) edges.insert(edges.end(), {range.lo, range.hi});
  };
  // The box around all elements comes first, so that the outermost cells have a border even if
  // nothing is drawn there.
  add_edges(Along(BoxOf(elements), axis));
  CJXQDFLR_RangeList text;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_FloatRange range = Along(BoxOf(*element), axis);
    // Drawings and pictures with recognised characters are treated as text that must fit in; the
    // others supply the edges.
    element->IsText() || HasPathOrImageParts(*element) ? text.InsertRange(range) : add_edges(range);
  }

  std::ranges::sort(edges);
  std::vector<float> borders;
  for (const float edge : edges) {
    // Each edge is compared with the last border kept, not with its neighbour: of 10, 10.3 and
    // 10.6 the first and the last stay.
    if (borders.empty() || edge - borders.back() >= kSameEdge) borders.push_back(edge);
  }
  return borders.size() <= kMaxEdges && std::ranges::all_of(text.Stored(), [&](CJXQDFLR_FloatRange range) {
           const auto encloses = [&](float lo, float hi) { return lo <= range.lo && range.hi <= hi; };
           // Looks for two neighbouring borders with the text between them. With borders at 0, 10
           // and 20, text from 2 to 8 passes and text from 8 to 12 does not.
           return std::ranges::adjacent_find(borders, encloses) != borders.end();
         });
}

}  // namespace

bool ShadedTablePreTest(const ColorHistogram& histogram, const KeyBitmap& bitmap, bool strict,
                        Edition edition) {
  // Rule pixels may amount to one line along the longer side: 300 in a picture of 300 by 200.
  if (!IsShadedPlainly(histogram) || histogram.CountWhere(IsTextPixel) == 0 ||
      histogram.CountWhere(IsRulePixel) > std::max(bitmap.width(), bitmap.height()) ||
      GridTestIfInked(histogram, bitmap, /*lenient=*/false, edition)) {
    return false;
  }
  // Where every pixel is shaded there are no gaps to examine.
  if (histogram.CountWhere(IsGraphicPixel) < histogram.total && !HairlinesPartTheShading(bitmap))
    return false;

  const Projections text = ProjectMark<IsTextPixel>(bitmap);
  // Text that stays away from all four edges looks like a paragraph on a coloured ground.
  if (KeepsClearOfEdges(text, bitmap, strict ? 3 : 1)) return false;
  return !strict || PartsIntoCells(CountGapsWiderThan(text.x, 1), CountGapsWiderThan(text.y, 1), 3);
}

bool ShadedTableRowsPreTest(const ColorHistogram& histogram, const KeyBitmap& bitmap, Edition edition) {
  constexpr float kLeastText = 0.1f, kLeastShaded = 0.85f, kMostShadedTwice = 0.3f;
  constexpr float kLeastRuled = 0.2f, kMostRuled = 0.8f;
  constexpr float kSolidText = 0.7f, kMostRows = 0.8f;

  const int total = histogram.total, ruled = histogram.CountWhere(IsRulePixel);
  const int shaded = histogram.CountWhere(IsGraphicPixel);
  // No pixel may be blank. Of 1000 pixels at least 100 must have text, 850 shading and 200 to 800
  // rules, and at most 300 more than one layer of shading.
  if (histogram.colored < total || histogram.CountWhere(IsTextPixel) < kLeastText * total ||
      shaded < kLeastShaded * total ||
      shaded - histogram.CountWhere(IsSingleGraphicPixel) > kMostShadedTwice * total ||
      ruled < kLeastRuled * total || ruled > kMostRuled * total ||
      GridTestIfInked(histogram, bitmap, /*lenient=*/false, edition)) {
    return false;
  }
  int rows_with_gaps = 0;
  for (int y = 0; y < bitmap.height(); ++y) {
    // Adds one for each row whose text covers less than 70 percent. Of 100 rows, 81 must be like
    // that.
    rows_with_gaps += bitmap.Runs<IsTextPixel>(Axis::X, y).CoverageRatio() < kSolidText;
  }
  return rows_with_gaps > kMostRows * bitmap.height();
}

bool HalfRuledTablePreTest(const ColorHistogram& histogram, const KeyBitmap& bitmap, bool strict,
                           Edition edition) {
  constexpr int kLeastRows = 6;
  constexpr PerEdition<bool (*)(const KeyBitmap&, int)> kEndsAboveBottom{
      .full = EndsAboveBottom<IsRulePixel>, .lite = EndsAboveBottom<IsGraphicPixel>};

  const int height = bitmap.height();
  if (histogram.colored == histogram.total || height < kLeastRows || histogram.CountWhere(IsTextPixel) == 0 ||
      !RowIsShaded(bitmap, 0)) {
    return false;
  }
  const bool bottom_ruled = EdgeIsRuled(bitmap, height - 1, height - 2, strict);
  // Ruled at both ends, it is not half ruled.
  if (bottom_ruled && EdgeIsRuled(bitmap, 0, 1, strict)) return false;

  // The column in the middle stands for all when the stripes are counted.
  const bool one_stripe = bitmap.Runs<IsGraphicPixel>(Axis::Y, bitmap.width() / 2).Count() == 1;
  if ((one_stripe && !bottom_ruled) ||
      !IsAboutHalfShaded(histogram, one_stripe ? kOneStripe : kSeveralStripes) ||
      GridTestIfInked(histogram, bitmap, /*lenient=*/false, edition) ||
      kEndsAboveBottom[edition](bitmap, strict ? 5 : 2)) {
    return false;
  }
  // Something must show that the last row belongs to it.
  return RowIsShaded(bitmap, height - 1) || histogram.CountWhere(IsRulePixel) >= height ||
         !FindBitmapRuns(bitmap, Axis::Y, height).empty() || TextColumnsBelowFullRule(bitmap);
}

bool TextInRuledCells(ElementSpan elements, const ColorHistogram& histogram, const KeyBitmap& bitmap) {
  constexpr int kLeastSide = 6;  // pixels
  const auto is_about_half = [&](int pixels) {
    return pixels >= 0.4f * histogram.total && pixels <= 0.6f * histogram.total;
  };
  if (elements.empty() || histogram.colored == histogram.total ||
      std::min(bitmap.width(), bitmap.height()) < kLeastSide || histogram.CountWhere(IsRulePixel) > 0 ||
      histogram.CountWhere(IsTextPixel) == 0 || !is_about_half(histogram.CountWhere(IsSingleGraphicPixel)) ||
      !is_about_half(CountUnshaded(histogram))) {
    return false;
  }
  const Projections shading = ProjectMark<IsGraphicPixel>(bitmap);
  // Several stripes in both directions make a chequered pattern, not rows or columns.
  if (shading.x.Count() >= 2 && shading.y.Count() >= 2) return false;
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    return StripesAreSolid(bitmap, shading, axis) && TextLiesBetweenEdges(elements, axis);
  });
}

bool SectionTextInRuledCells(const CJXQDFLR_StructureElement& section, const ColorHistogram& histogram,
                             const KeyBitmap& bitmap) {
  return TextInRuledCells(GetContentElementsDeep(section), histogram, bitmap);
}

}  // namespace layout
