// Collects the content that may be a table without rules.

#include <algorithm>
#include <deque>
#include <numeric>

#include "layout/elements/ink/element_color.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/processors/detection/figures/figures.h"
#include "layout/processors/detection/figures/marks.h"
#include "layout/processors/detection/figures/table_region.h"
#include "layout/processors/detection/frame_lines.h"

namespace layout {
namespace {

// Text with some graphics at most.
bool IsTextPage(ElementSpan elements) {
  // Both limits must hold: of 100 elements 60 may be graphics, and a page of 30 elements fails
  // whatever they are.
  constexpr size_t kFewest = 31;
  constexpr float kMost = 0.6f;
  const auto graphics = std::ranges::count_if(
      elements, [](const auto* element) { return element->IsPath() || element->IsImage(); });
  return elements.size() >= kFewest &&
         static_cast<float>(graphics) <= kMost * static_cast<float>(elements.size());
}

float TotalArea(std::span<const CJXQDFLR_Rect> boxes) {
  return std::accumulate(boxes.begin(), boxes.end(), 0.0f,
                         [](float sum, const CJXQDFLR_Rect& box) { return sum + box.Area(); });
}

// Characters of a line that stand close together, from the left.
std::vector<CellBox> JoinIntoChains(std::vector<CellBox> blobs) {
  constexpr int kReach = 8, kSameRow = 2;  // pixels
  // Rows are cut by the distance to their first blob, not to the previous one: y0 of 10, 12 and 13
  // make two rows, as 13 is 3 above 10.
  std::ranges::stable_sort(blobs, {}, &CellBox::y0);
  for (auto row = blobs.begin(); row != blobs.end();) {
    const auto next = std::ranges::find_if(row, blobs.end(),
                                           [&](const CellBox& box) { return box.y0 - row->y0 > kSameRow; });
    // The pass below compares a blob with the last chain only, so the blobs of a row must come
    // from left to right.
    std::stable_sort(row, next, [](const CellBox& a, const CellBox& b) { return a.x0 < b.x0; });
    row = next;
  }
  std::vector<CellBox> chains;
  for (const CellBox& blob : blobs) {
    CellBox* last = chains.empty() ? nullptr : &chains.back();
    // A chain that ends at x1 = 50 takes a blob that starts at 57, but one at 58 starts a new
    // chain.
    if (last && std::abs(blob.y0 - last->y0) < kReach && std::abs(blob.x0 - last->x1) < kReach) {
      last->Unite(blob);
    } else {
      chains.push_back(blob);
    }
  }
  return chains;
}

// Pictures behind the whole page, such as that of a scan.
bool IsBackgroundImage(const CJXQDFLR_ContentElement& image, const AnalysedPage& page) {
  const CJXQDFLR_Rect box = GetElementBox(image);
  // It is enough to fill nearly the whole width or height, but at least one text must lie within
  // the picture.
  return image.IsImage() &&
         (box.Width() > kNearlyAll * page.box.Width() || box.Height() > kNearlyAll * page.box.Height()) &&
         std::ranges::any_of(page.elements, [&](const CJXQDFLR_ContentElement* element) {
           return element->IsText() && box.Contains(BoxOf(*element));
         });
}

enum class Content : uint8_t { kTable, kRuledTable, kNoTable };

// Tables with rules have a step of their own, and pictures in rows are no table.
Content JudgeContent(const CJXQDFLR_Rect& region, ElementSpan elements) {
  constexpr float kShortestSide = 5, kMostPictures = 0.085f, kMostRuled = 0.8f;
  ElementList inside;
  float picture_area = 0;
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = GetElementBox(*element);
    if (!region.NearlyContains(box, kNearlyAll)) continue;
    inside.push_back(element);
    // An image for which GetElementColor finds a colour does not count as a picture.
    if (element->IsImage() && !GetElementColor(*element)) picture_area += box.Area();
  }
  const CJXQDFLR_Rect box = BoxOf(inside);
  // Written as a negation so that a side that is not a number is turned away too.
  if (!(box.ShortSide() >= kShortestSide) || picture_area > kMostPictures * box.Area())
    return Content::kNoTable;
  const std::vector<CJXQDFLR_Rect> frames = FindRuledFrames(inside);
  if (frames.empty()) return Content::kTable;
  // Frames that cover more than 0.8 of the content settle the matter; smaller ones leave room for
  // a table beside them, so the caller goes on splitting.
  return TotalArea(frames) > kMostRuled * box.Area() ? Content::kNoTable : Content::kRuledTable;
}

bool HasTable(const AnalysedPage& page, const CJXQDFLR_BaseAnalyzer& raster,
              std::span<const CellBox> chains) {
  constexpr float kMargin = 5;  // points
  ElementList elements = page.elements;
  // Only the local list loses them; otherwise the area of a scan would count as a picture in
  // JudgeContent.
  std::erase_if(elements, [&](const auto* element) { return IsBackgroundImage(*element, page); });

  // Regions wait in a queue, starting with the whole raster, and are replaced by their two parts
  // until one is a table or none is left. The loop ends because each part is smaller than its
  // region.
  std::deque<CellBox> regions{{0, 0, raster.columns() - 1, raster.rows() - 1}};
  for (; !regions.empty(); regions.pop_front()) {
    const CellBox region = regions.front();
    if (IsTableRegion(chains, region, raster.columns(), raster.rows())) {
      // Turns a cell into a page coordinate. The region is widened by one cell on each side, so
      // the clamp keeps -1 at 0 and a cell past the end at count - 1.
      const auto edge = [&](float origin, int cell, int count) {
        return origin + raster.scale() * static_cast<float>(std::clamp(cell, 0, count - 1));
      };
      const CJXQDFLR_Rect& whole = raster.region();
      const CJXQDFLR_Rect box{edge(whole.left, region.x0 - 1, raster.columns()),
                              edge(whole.left, region.x1 + 1, raster.columns()),
                              edge(whole.bottom, region.y0 - 1, raster.rows()),
                              edge(whole.bottom, region.y1 + 1, raster.rows())};
      const Content content = JudgeContent(box.Inflated(kMargin, kMargin), elements);
      if (content == Content::kTable) return true;
      // The region is dropped with all it holds, whereas a kRuledTable falls through and is split
      // like a region that is no table.
      if (content == Content::kNoTable) continue;
    }
    // Columns are tried only where no cut between rows is found.
    std::optional<SplitRegion> parts = SplitRegionByRows(chains, region);
    if (!parts) parts = SplitRegionByColumns(chains, region);
    if (parts) regions.insert(regions.end(), {parts->first, parts->second});
  }
  return false;
}

}  // namespace

// All or nothing: one table makes the whole page worth a look.
ElementList CollectTableCandidates(AnalysedPage& page) {
  constexpr float kSizeLimit = 383.999f;
  constexpr CJXQDFLR_FloatRange kMostlyRuled{0.355f, 0.8f};
  CJXQDFLR_BaseAnalyzer raster(page.elements);
  // The count of elements comes first, so that a page of graphics is given up before its raster is
  // prepared.
  if (!IsTextPage(page.elements) || !raster.PrepareRaster(kSizeLimit)) return {};
  const float ruled = TotalArea(page.RuledFrames()) / page.box.Area();
  // Pages with few ruled frames go on, and so do those that frames cover almost wholly; only the
  // range between is given up.
  if (ruled > kMostlyRuled.lo && ruled < kMostlyRuled.hi) return {};

  MarkCharacters(page.elements, raster);
  std::vector<CellBox> blobs;
  for (const auto& component : raster.FindConnectedComponents(raster.marks)) {
    const PixelRect cells = raster.CellsOf(component);
    // The edges of a CellBox are inclusive, hence the -1: x = 10 with a width of 4 becomes 10 to
    // 13.
    blobs.push_back({cells.x, cells.y, cells.x + cells.width - 1, cells.y + cells.height - 1});
  }
  if (blobs.size() < 2) return {};
  return HasTable(page, raster, JoinIntoChains(std::move(blobs))) ? page.elements : ElementList();
}

}  // namespace layout
