// Scans come as one image, in strips, or as thousands of small tiles. What belongs to one picture becomes one
// element.

#include <map>

#include "layout/elements/scans/element_grids.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/artifacts/artifact_rule.h"
#include "layout/processors/artifacts/graphic_groups.h"
#include "layout/processors/artifacts/rule_helpers.h"

namespace layout {
namespace {

bool IsAnImage(const CJXQDFLR_ContentElement* element) { return element->IsImage(); }

// ---- Nothing but images: those with wide gaps between them are several pictures

CJXQDFLR_RangeList ProjectWithoutNarrowGaps(ElementSpan images, Axis axis) {
  CJXQDFLR_RangeList covered = ProjectBoxes(images, axis);
  // Tiles that touch or nearly touch melt into one range, so a column or row ends just where a
  // wide strip is free of images along the whole block.
  covered.MergeCloserThan(kDefaultFontSize);
  return covered;
}

// The ranges of both projections form a grid, and each image goes to the cell that holds it. An
// image that bridges a gap closes it for the whole block. Since the row is negated in the key,
// rows 0, 1 and 2 of a column come out as -2, -1, 0, the highest first. Images without a cell
// share one last group, so none is lost.
ElementGroups GroupImagesInCells(ElementSpan images) {
  const CJXQDFLR_RangeList columns = ProjectWithoutNarrowGaps(images, Axis::X);
  const CJXQDFLR_RangeList rows = ProjectWithoutNarrowGaps(images, Axis::Y);
  std::map<std::pair<int, int>, ElementList> cells;  // by column, then from the top
  ElementList others;
  for (CJXQDFLR_ContentElement* image : images) {
    const CJXQDFLR_Rect box = BoxOf(*image);
    const int column = columns.FindContainingRange(box.Horizontal());
    const int row = rows.FindContainingRange(box.Vertical());
    (column >= 0 && row >= 0 ? cells[{column, -row}] : others).push_back(image);
  }
  ElementGroups groups;
  for (auto& [place, cell] : cells) groups.push_back(std::move(cell));
  if (!others.empty()) groups.push_back(std::move(others));
  return groups;
}

// ---- Many images among other content

// False for a few images that cover the others: a picture with marks on it.
bool IsTiledImageRun(ElementSpan run, const CJXQDFLR_Rect& box) {
  constexpr int kMany = 5;
  int dominant = 0;
  float others = 0;
  for (const CJXQDFLR_ContentElement* element : run) {
    const float area = BoxOf(*element).Area();
    area > 0.9f * box.Area() ? void(++dominant) : void(others += area);
  }
  // One image over 95% of the box with marks that add up to 3% gives false. Five such large
  // images, or others adding up to 10%, give true.
  return dominant == 0 || dominant >= kMany || others >= 0.1f * box.Area();
}

bool DrawsTableOfImages(ElementSpan content, ElementSpan run, float size) {
  constexpr size_t kMaxTested = 65'535;
  constexpr float kMostInk = 0.65f;
  // Tested first, so that longer runs are not measured at all.
  if (run.size() > kMaxTested) return false;
  const std::optional<float> share = MeasureInkShare(size, run);
  return share && *share <= kMostInk && ElementsRenderAsTableBySize(content, run);
}

// The more images, the less else is asked: up to 1000 never make a mosaic, from 4000 on just a
// table speaks against it, and from 2000 on the area they cover no longer matters.
bool IsMosaic(ElementSpan content, ElementSpan run, const CJXQDFLR_Rect& page_content, float size) {
  constexpr size_t kFew = 1000, kSome = 2000, kMany = 4000;
  const CJXQDFLR_Rect box = BoxOf(run);
  if (run.size() <= kFew || !box.HasArea() || DrawsTableOfImages(content, run, size)) return false;
  if (run.size() >= kMany) return true;
  if (box.Area() < 0.1f * page_content.Area() && !IsTiledImageRun(run, box)) return false;
  if (run.size() >= kSome) return true;
  float covered = 0;
  for (const CJXQDFLR_ContentElement* image : run) covered += BoxOf(*image).Area();
  // Overlaps count twice: 1500 tiles pass if their areas add up to 96% of the page content.
  return covered > 0.95f * page_content.Area();
}

bool IsImageRunUnderText(const ElementGroups& runs, size_t index) {
  const CJXQDFLR_Rect picture = BoxOf(runs[index]);
  CJXQDFLR_Rect text;
  for (size_t other = 0; other < runs.size(); ++other) {
    if (other == index) continue;
    for (const CJXQDFLR_ContentElement* element : runs[other]) {
      if (!element->IsText()) continue;
      if (const CJXQDFLR_Rect box = BoxOf(*element); box.Intersects(picture)) text.Union(box);
    }
  }
  // The text boxes were united whole, so two lines at the top and bottom of the picture count with
  // the space between them.
  return text.Area() > 0.33f * picture.Area();
}

}  // namespace

// The early returns come before anything is added, which leaves the partition as it was given.
void RecognizeImageMosaics(CJXQDFLR_StructureElement& block, Partition& partition) {
  const CJXQDFLR_RecognizeContext& context = block.GetRecognizeContext();
  auto [content, off_page] = SplitElementsByPage(Content(block), context.GetPageRect());
  if (content.empty()) return;

  if (std::ranges::all_of(content, IsAnImage)) {
    if (!BoxOf(content).HasArea()) return;
    for (ElementList& group : GroupImagesInCells(content)) {
      partition.Add(GroupKind::kGraphic, std::move(group));
    }
  } else {
    // Runs follow the page objects: images 7 and 8 stay together, 8 and 10 part. A run is of one
    // kind, so its first element tells whether it holds images.
    const ElementGroups runs = SplitWhere(content, [](const auto* previous, const auto* next) {
      return previous->IsImage() != next->IsImage() ||
             next->GetPageObjectIndex() - previous->GetPageObjectIndex() >= 2;
    });
    const float size = TypicalElementSize(content);
    const CJXQDFLR_Rect page_content = BoxOf(*context.result_root);
    std::vector<MarkedRun> marked;
    for (size_t index = 0; index < runs.size(); ++index) {
      if (!runs[index].front()->IsImage() || !IsMosaic(content, runs[index], page_content, size)) continue;
      const bool is_watermark = !context.options.reduced_analysis && IsImageRunUnderText(runs, index);
      marked.push_back({index, is_watermark ? GroupKind::kWatermark : GroupKind::kGraphic});
    }
    if (marked.empty()) return;
    partition.Add(RegroupAroundGraphics(runs, marked, size));
  }
  // Elements off the page took no part in the decision, but must be handed on with the rest.
  partition.Add(GroupKind::kContent, std::move(off_page));
  partition.Divide(block);
}

}  // namespace layout
