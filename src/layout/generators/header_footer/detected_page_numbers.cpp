/*
 * Turns boxes that a detection service has found on the page into rows of the section's picture.
 * DetectedPageNumbers picks the boxes by label; CollectPageNumberRows takes such boxes as regions,
 * drops those that do not fit the text around them and replaces the others by the extent of the
 * elements in their line. At the end it closes small gaps beside bands of one row that hold a page
 * number.
 */
#include "layout/generators/header_footer/detected_page_numbers.h"

#include "layout/elements/text/span_text.h"
#include "layout/framework/detected_box.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/header_footer/band_elements.h"
#include "layout/generators/header_footer/page_numbers.h"

namespace layout {
namespace {

// Whether a region is about as wide as the text in its rows. One of several rows passes as it is.
bool RegionMatchesRowText(const SectionThumbnail& picture, const CJXQDFLR_Rect& region) {
  constexpr float kHalf = 0.5f;
  constexpr int kLineRows = 4;
  // A region that cannot be judged passes: one that misses the grid, is more than four rows high
  // or has no text in its rows or columns.
  const std::optional<PixelRect> pixels = picture.PixelBox(region);
  if (!pixels || pixels->height > kLineRows) return true;
  const CJXQDFLR_IntRangeSet runs =
      picture.bitmap.Project<IsTextPixel>(picture.Rows(pixels->Rows()), Axis::X);
  if (runs.IsEmpty()) return true;
  const CJXQDFLR_IntRange columns = pixels->Columns();
  CJXQDFLR_IntRange text;
  // Runs that do not touch the region are left out, so that a title at the other end of the same
  // line does not count against a number.
  for (const CJXQDFLR_IntRange& run : runs) {
    if (run.Intersects(columns)) text.Union(run);
  }
  if (!text.IsValid()) return true;
  const int common = text.Intersection(columns).Length();
  // The shared columns are divided by all the columns that either covers. A region over columns 10
  // to 20 and text over 10 to 25 give 10 / 15 and pass; text over 10 to 40 gives 10 / 30 and
  // fails.
  const int all = text.Length() + columns.Length() - common;
  return all == 0 || static_cast<float>(common) / static_cast<float>(all) >= kHalf;
}

bool IsInLineOfRegion(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& region) {
  constexpr float kNearlyAll = 0.9f, kMostOfHeight = 0.6f, kSlack = 3, kSlackOfHeight = 0.1f;
  if (box.IsInvalid()) return false;
  const CJXQDFLR_Rect common = box.Intersection(region);
  // The slack is at least 3 points and grows with the smaller height: heights of 40 and 50 give 4.
  const float slack = std::max(kSlack, kSlackOfHeight * std::min(box.Height(), region.Height()));
  return common.Area() > kNearlyAll * box.Area() || common.Height() > kMostOfHeight * box.Height() ||
         (std::fabs(region.Height() - common.Height()) < slack &&
          std::fabs(region.Height() - box.Height()) < slack);
}

// Whether a band holds up to three texts far apart, of which one is a page number.
bool IsPageNumberRowBand(const BandSearch& search, CJXQDFLR_IntRange band) {
  constexpr float kFarApart = 40;  // points
  constexpr size_t kMaxTexts = 3;
  ElementList elements = search.contents;
  KeepIf(elements, [&](const CJXQDFLR_ContentElement* element) {
    return LiesInBand(search.picture, BoxOf(*element, Measure::kFontClipped), band);
  });
  // A single element in the band that is not text, such as a path, rules it out.
  if (!std::ranges::all_of(elements, &CJXQDFLR_ContentElement::IsText)) return false;
  // Sorting comes first, since the split measures the space from one element's right edge to the
  // next one's left edge.
  SortElementsByLeft(elements);
  const auto groups = SplitWhere(elements, [](const CJXQDFLR_ContentElement* left,
                                              const CJXQDFLR_ContentElement* right) {
    return BoxOf(*right, Measure::kFontClipped).left - BoxOf(*left, Measure::kFontClipped).right > kFarApart;
  });
  return groups.size() <= kMaxTexts && std::ranges::any_of(groups, [](const ElementList& group) {
           return IsPageNumberText(TextOf(group));
         });
}

}  // namespace

std::vector<CJXQDFLR_Rect> DetectedPageNumbers(CJXQDFLR_RecognizeContext& context) {
  std::vector<CJXQDFLR_Rect> boxes;
  for (const CJXQDFLR_DetectedBox& found : GetDetectionItems(context)) {
    if (found.label == CJXQDFLR_DetectedBox::kRunningHead) boxes.push_back(found.rect);
  }
  return boxes;
}

CJXQDFLR_IntRangeSet CollectPageNumberRows(const BandSearch& search, std::span<const CJXQDFLR_Rect> regions) {
  constexpr int kLeastWidth = 10, kLeastHeight = 20, kNear = 4;  // pixels
  CJXQDFLR_IntRangeSet rows;
  if (search.picture.width() < kLeastWidth || search.picture.height() < kLeastHeight) return rows;
  const CJXQDFLR_Rect page = search.context().GetPageRect();
  for (const CJXQDFLR_Rect& region : regions) {
    if (!page.Contains(region) || !RegionMatchesRowText(search.picture, region)) continue;
    CJXQDFLR_Rect line;
    // The region only serves to find the elements; the rows come from their joined boxes, which
    // may reach well beyond it.
    for (const CJXQDFLR_ContentElement* element : search.contents) {
      const CJXQDFLR_Rect box = BoxOf(*element, Measure::kFontClipped);
      if (IsInLineOfRegion(box, region)) line.Union(box);
    }
    if (const std::optional<PixelRect> pixels = search.picture.PixelBox(line)) rows.Insert(pixels->Rows());
  }
  // A number of one row belongs to the line close to it.
  const auto join = [&](int gap, int number) {
    // Filling the gap makes one band of the two. Bands over rows 0 to 1 and row 3 have a gap of
    // one row, so the result covers rows 0 to 3, provided that row 3 reads as a page number.
    const CJXQDFLR_IntRange between = rows.GapAt(gap), band = rows.At(number);
    if (band.Length() == 1 && between.Length() < kNear && IsPageNumberRowBand(search, band)) {
      rows.Insert(between);
    }
  };
  if (rows.Count() >= 2) join(0, 1);
  // The count is read again, because the first join may have reduced it. Here the band before the
  // last gap is tested as the number, so with two bands both get their turn.
  if (rows.Count() >= 2) join(rows.Count() - 2, rows.Count() - 2);
  return rows;
}

}  // namespace layout
