// Images across which the text runs on as if they were not there.

#include <set>

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/text/font_size.h"
#include "layout/processors/watermarks/elements_by_place.h"
#include "layout/processors/watermarks/watermark_helpers.h"
#include "layout/processors/watermarks/watermark_output.h"
#include "layout/processors/watermarks/watermark_rule.h"

namespace layout {
namespace {

// Finds images that lie behind or over running text and marks them as watermarks.
// RecognizeImageWatermark gathers the images that are large enough, and FindWatermarkImages judges
// each one against the text and the other content of the leaf. An image that nearly spans the page
// in one direction is kept unless it looks like a labelled picture; a smaller one must not be
// blank or crossed by graphics, and lines and columns of text must run on across it. Painting
// order, by page object index, tells whether an image is behind its text. Nothing is marked unless
// one of the images has text on it.
bool IsPaintedBefore(const CJXQDFLR_ContentElement& a, const CJXQDFLR_ContentElement& b) {
  return a.GetPageObjectIndex() < b.GetPageObjectIndex();
}

// ---- Images that cannot be told from the paper

bool IsNearlyTransparent(const ColorCounts& counts, int64_t total) {
  // The total is a divisor, so the caller must make sure that it is above zero.
  const auto share_below = [&](int alpha) {
    int64_t sum = 0;
    for (const auto& [color, count] : counts) sum += pdf::AlphaOf(color) < alpha ? count : 0;
    return static_cast<double>(sum) / static_cast<double>(total);
  };
  const double clear = share_below(25);
  // Of 1000 pixels, 951 with an alpha below 25 are enough. With 940 of them, more than 990 must
  // also be below 150.
  return clear > 0.95 || (clear > 0.93 && share_below(150) > 0.99);
}

bool IsNearlyWhite(const ColorCounts& counts, int64_t total, bool reduced_analysis) {
  int64_t white = 0;
  for (const auto& [color, count] : counts) {
    // The reduced analysis takes only pure white, whatever its alpha, and asks for more of it: 870
    // of 1000 are enough in the full analysis but not here.
    const bool is_white = reduced_analysis ? (color & 0xFFFFFF) == 0xFFFFFF : !ColorsDiffer(color, kWhite);
    white += is_white ? count : 0;
  }
  // With nothing counted this compares 0 with 0 and holds, so the image passes as white.
  return static_cast<double>(white) >= (reduced_analysis ? 0.9 : 0.85) * static_cast<double>(total);
}

bool HidesEarlierContent(const CJXQDFLR_ContentElement& image, const ElementsByPlace& all) {
  constexpr float kHiddenShare = 0.1f;
  const CJXQDFLR_Rect box = BoxOf(image);
  return std::ranges::any_of(all.Meeting(box), [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect other = BoxOf(*element);
    // The share is that of the other element, so a small one is hidden even by the corner of a
    // large image. The image is not painted before itself and needs no exception, and a box
    // without area never counts.
    return IsPaintedBefore(*element, image) && other.Intersection(box).Area() > kHiddenShare * other.Area();
  });
}

bool IsBlankOrTransparentImage(const CJXQDFLR_ContentElement& image, const ElementsByPlace& all) {
  ColorCounts counts;
  // Either one colour comes back, or none, and then the counts decide.
  if (const std::optional<Argb> color = GetElementColor(image, {.cluster_counts = &counts})) {
    if (color == kNoInk) return true;
    if (ColorsDiffer(*color, kWhite)) return false;
  } else {
    int64_t total = 0;
    for (const auto& [each, count] : counts) total += count;
    // What is transparent hides nothing, so it needs no look at the content below.
    if (total > 0 && IsNearlyTransparent(counts, total)) return true;
    if (!IsNearlyWhite(counts, total, image.GetRecognizeContext().options.reduced_analysis)) return false;
  }
  // A white image that covers earlier content does a job on the page, so it is not blank.
  return !HidesEarlierContent(image, all);
}

// By anything but text and one long rule.
bool IsImageCrossedByGraphics(const CJXQDFLR_ContentElement& image, const ElementsByPlace& all) {
  constexpr float kLongerThanImage = 1.5f, kWidestGap = 2;
  const CJXQDFLR_Rect box = BoxOf(image);
  ElementList graphics = all.Meeting(box);
  std::erase_if(graphics, [&](const auto* element) {
    return element == &image || element->IsText() || !BoxOf(*element).Intersects(box);
  });
  if (graphics.empty()) return false;
  const CJXQDFLR_Rect around = BoxOf(graphics);
  // A box with equal sides has no direction, so it cannot be the one rule that is allowed.
  if (!around.IsRuleLike() || around.Width() == around.Height()) return true;
  const Axis axis = around.Width() > around.Height() ? Axis::X : Axis::Y;
  // For an image 200 points wide, a rule of 290 still counts as a crossing, while one of 300 does
  // not. Pieces with a gap of more than 2 points between them are not one rule.
  return kLongerThanImage * Along(box, axis).Length() > Along(around, axis).Length() ||
         ProjectBoxes(graphics, axis).ExtremeGap(Extreme::kLargest) > kWidestGap;
}

// ---- Lines and columns of text

using TextGrid = PerAxis<CJXQDFLR_RangeList>;  // the columns (x) and the lines (y) that text covers

TextGrid ProjectElementRects(const ElementList& texts, float size) {
  constexpr float kClose = 0.25f;  // of the font size
  ElementList with_area = texts;
  std::erase_if(with_area, [](const auto* text) { return !BoxOf(*text).HasArea(); });
  TextGrid grid{ProjectBoxes(with_area, Axis::X), ProjectBoxes(with_area, Axis::Y)};
  // At a font size of 10, gaps under 2.5 points are closed, so narrow spaces between words do not
  // make columns.
  grid.x.MergeCloserThan(kClose * size);
  grid.y.MergeCloserThan(kClose * size);
  return grid;
}

int CountGapsWithin(const CJXQDFLR_RangeList& list, CJXQDFLR_FloatRange extent) {
  int count = 0;
  for (int i = 0; i < list.GapCount(); ++i) count += extent.Contains(list.GapAt(i));
  return count;
}

// Over the image there are several lines and columns, and just those that are also beside it.
bool TextRunsOn(const TextGrid& over_image, const TextGrid& nearby) {
  const auto runs_on = [](const CJXQDFLR_RangeList& over, const CJXQDFLR_RangeList& near) {
    // Three lines over the image have two gaps, and the text nearby must have exactly two within
    // the same extent. If text beside the image fills one of them, the lines do not run on. The
    // first test also keeps an empty list from being asked for its extent.
    return over.GapCount() > 0 && over.GapCount() == CountGapsWithin(near, over.Extent());
  };
  return runs_on(over_image.x, nearby.x) && runs_on(over_image.y, nearby.y);
}

// Neighbouring columns have about as many lines.
bool TextGridEvenlyFilled(const ElementList& texts, const TextGrid& grid) {
  std::set<std::pair<int, int>> filled;  // column and line
  for (const CJXQDFLR_ContentElement* text : texts) {
    const CJXQDFLR_Rect box = BoxOf(*text);
    if (!box.HasArea()) continue;
    // Being a set, it counts several words in one column and line once.
    filled.insert({grid.x.FindContainingRange(box.Horizontal()), grid.y.FindContainingRange(box.Vertical())});
  }
  std::vector<int> lines(grid.x.Count());
  for (const auto& [column, line] : filled) {
    if (column >= 0) ++lines[column];
  }
  // With 12 lines, neighbouring columns may differ by 3 but not by 4; with 3 lines, by 1. Columns
  // further apart are not compared, so 12, 9 and 6 pass.
  const int too_different = std::max(2, grid.y.Count() / 3);
  return std::ranges::adjacent_find(lines, [=](int a, int b) { return std::abs(a - b) >= too_different; }) ==
         lines.end();
}

// ---- The choice

struct WatermarkImages {
  std::vector<PlacedGroup> images;
  // Images are also collected when this stays false; the caller then marks none of them.
  bool any_has_text = false;
};

bool IsPageSized(const CJXQDFLR_Rect& image, const CJXQDFLR_Rect& page) {
  constexpr float kMostOfPage = 0.75f;
  return !image.IsEmpty() && !page.IsEmpty() &&
         (image.Width() > kMostOfPage * page.Width() || image.Height() > kMostOfPage * page.Height());
}

// The first text on an image that text runs across; null for another image.
const CJXQDFLR_ContentElement* FirstTextAcrossImage(const CJXQDFLR_ContentElement& image,
                                                    const ElementsByPlace& texts, float size) {
  constexpr float kMargin = 0.3f, kLeastText = 0.3f;
  const CJXQDFLR_Rect box = BoxOf(image);
  const ElementList over_image = texts.Meeting(box);
  if (over_image.empty()) return nullptr;
  const CJXQDFLR_Rect covered = BoxOf(over_image);
  // Text that ends inside the image and takes up little of it belongs to a picture: on 100 by 100
  // points, a block of 50 by 50 is too small. Text that reaches beyond the image passes at any
  // size.
  if (box.Contains(covered) && covered.Area() < kLeastText * box.Area()) return nullptr;

  // Looks beyond each side by 0.3 of the image, so 30 points to the left and right of one that is
  // 100 wide.
  const ElementList nearby = texts.Meeting(box.Inflated(kMargin * box.Width(), kMargin * box.Height()));
  const TextGrid grid = ProjectElementRects(over_image, size);
  if (!TextRunsOn(grid, ProjectElementRects(nearby, size))) return nullptr;
  const bool is_behind = IsPaintedBefore(image, *over_image.front());
  // Text painted partly before and partly after the image does not run across it as one layer.
  const bool on_one_side = std::ranges::all_of(
      over_image, [&](const auto* text) { return IsPaintedBefore(image, *text) == is_behind; });
  return on_one_side && TextGridEvenlyFilled(over_image, grid) ? over_image.front() : nullptr;
}

// A wide picture between the margins, such as a map, with a few labels on it. What lies behind a page reaches
// its edges, fills it both ways, or has running text on it.
bool IsLabelledPicture(const CJXQDFLR_Rect& image, const CJXQDFLR_Rect& page, const ElementsByPlace& texts) {
  constexpr float kMostOfPage = 0.75f, kMostCovered = 0.05f, kMargin = 18;
  if (!page.Inflated(-kMargin, -kMargin).Contains(image)) return false;
  // On a page of 600 by 800, a picture of 500 by 300 goes on to the next test, but one of 500 by
  // 650 fills it both ways.
  if (image.Width() > kMostOfPage * page.Width() && image.Height() > kMostOfPage * page.Height())
    return false;
  float covered = 0;
  for (const CJXQDFLR_ContentElement* text : texts.Meeting(image)) {
    const CJXQDFLR_Rect box = BoxOf(*text);
    // Labels lie inside their picture. A single text across its edge is taken for running text.
    if (!image.Contains(box)) return false;
    covered += box.Area();
  }
  // A picture without any text on it is not a labelled one.
  return covered > 0 && covered < kMostCovered * image.Area();
}

WatermarkImages FindWatermarkImages(const ExaminedLeaf& leaf, const ElementList& images) {
  constexpr float kLeastLines = 3;
  WatermarkImages found;
  ElementList characters;
  // Paths and images with recognised parts stand in for text here, so that a page drawn as
  // outlines has lines too.
  std::ranges::copy_if(leaf.content, std::back_inserter(characters), [](const auto* element) {
    return element->IsText() || HasPathOrImageParts(*element);
  });
  const float size = MeanFontSize(characters).value_or(kNaN);
  // Also catches the NaN from a leaf without a font size, as every comparison with NaN is false.
  if (!(size > 0)) return found;

  // The characters are moved away here, so the mean size has to be taken before.
  const ElementsByPlace texts(std::move(characters)), all(leaf.content);
  for (CJXQDFLR_ContentElement* image : images) {
    const CJXQDFLR_Rect box = BoxOf(*image);
    const bool is_page_sized = IsPageSized(box, leaf.page);
    // At a font size of 10, a smaller image needs a short side of at least 30 points. Page-sized
    // images skip these tests and have only to pass the one for labelled pictures.
    if (!is_page_sized && (box.ShortSide() < kLeastLines * size || IsBlankOrTransparentImage(*image, all) ||
                           IsImageCrossedByGraphics(*image, all)))
      continue;
    if (is_page_sized && IsLabelledPicture(box, leaf.page, texts)) continue;
    const CJXQDFLR_ContentElement* text =
        is_page_sized ? texts.FirstMeeting(box) : FirstTextAcrossImage(*image, texts, size);
    if (!text && !is_page_sized) continue;
    // The flag tells that the image is painted before the text. It is false for a page-sized image
    // that meets no text.
    found.images.push_back({{image}, text && IsPaintedBefore(*image, *text)});
    // The line below a wide figure may touch it, but does not lie on it.
    found.any_has_text = found.any_has_text || !is_page_sized || texts.AnyCentredIn(box);
  }
  return found;
}

}  // namespace

bool RecognizeImageWatermark(ExaminedLeaf& leaf) {
  constexpr float kLeastSide = 10;  // points
  ElementList images;
  for (CJXQDFLR_ContentElement* element : leaf.content) {
    if (element->IsImage() && !IsImageWithParts(*element) && BoxOf(*element).ShortSide() >= kLeastSide)
      images.push_back(element);
  }
  if (images.empty()) return false;
  const WatermarkImages found = FindWatermarkImages(leaf, images);
  if (!found.any_has_text) return false;
  MarkWatermarkGroups(leaf.element, /*weak=*/false, found.images);
  return true;
}

}  // namespace layout
