// Gives text that was caught by the box of a figure back to the page.

#include <algorithm>

#include "layout/elements/ink/element_color.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/processors/detection/box_lists.h"
#include "layout/processors/detection/charts/texts/region_texts.h"
#include "layout/processors/detection/figures/marks.h"

namespace layout {
namespace {

using Boxes = std::vector<CJXQDFLR_Rect>;

// Paragraphs, told by where characters lie close together.
Boxes FindTextBlocks(const ElementList& elements) {
  // Marks the characters on a raster, takes the connected patches and merges those closer than 1.5
  // times their mean height. At a mean of 10, gaps up to about 15 close in both directions; at 20
  // the reach is horizontal only, so large lines are not stacked into one block.
  constexpr float kLineGap = 1.5f, kSmallText = 13;
  CJXQDFLR_BaseAnalyzer raster(elements);
  if (!raster.PrepareRaster()) return {};
  MarkCharacters(elements, raster);
  Boxes blocks = raster.GetComponentBoxes(raster.FindConnectedComponents(raster.marks));
  if (blocks.empty()) return blocks;
  float height = 0;
  // Adds up each block's share of the mean; the return above rules out a division by zero.
  for (const CJXQDFLR_Rect& block : blocks) height += block.Height() / static_cast<float>(blocks.size());
  MergeCloseSegments(blocks, kLineGap * height, height < kSmallText ? Reach::kBoth : Reach::kHorizontal);
  return blocks;
}

// It reaches into the figure, and out of it.
bool Straddles(const CJXQDFLR_Rect& block, const CJXQDFLR_Rect& figure) {
  // A block that is almost wholly inside does not count as reaching out. With its full height
  // inside, a block 100 wide straddles if 90 of the width is common, but not at 96.
  constexpr float kNearlyInside = 0.95f;
  const CJXQDFLR_Rect common = figure.Intersection(block);
  return !figure.Contains(block) && !common.IsInvalid() &&
         (common.Height() <= kNearlyInside * block.Height() ||
          common.Width() <= kNearlyInside * block.Width());
}

// A caption is a piece of its own, to be judged alone.
Boxes SplitBlocksAtCaptions(const Boxes& blocks, const ElementList& elements) {
  std::vector<float> cuts;
  for (const CJXQDFLR_ContentElement* element : elements) {
    // The character is the Chinese word for figure, by which a caption is recognized. Its top and
    // bottom edges become cuts.
    if (!element->IsText() || element->GetText().find(u'图') == CJXQ_WideString::npos) continue;
    const CJXQDFLR_Rect box = BoxOf(*element);
    cuts.insert(cuts.end(), {box.top, box.bottom});
  }
  if (cuts.empty()) return blocks;
  // The pieces are built from the bottom up, each starting where the last ended, so the cuts must
  // ascend.
  std::ranges::sort(cuts);
  Boxes pieces;
  for (const CJXQDFLR_Rect& block : blocks) {
    float bottom = block.bottom;
    const auto add = [&](float top) {
      // Equal cuts, as from two captions on one line, would give an empty piece.
      if (!(bottom < top)) return;
      // The exchange hands out the old bottom and moves it up to this cut for the next piece. A
      // block from 0 to 100 with a caption from 40 to 52 becomes 0 to 40, 40 to 52 and 52 to 100.
      const CJXQDFLR_Rect piece{block.left, block.right, std::exchange(bottom, top), top};
      CJXQDFLR_Rect content;
      for (const CJXQDFLR_ContentElement* element : elements) {
        if (piece.Contains(BoxOf(*element))) content.Union(BoxOf(*element));
      }
      // A piece shrinks to the elements wholly within it, so blank margins do not make it straddle
      // the figure. One that holds none keeps its full size.
      pieces.push_back(content.IsEmpty() ? piece : content);
    };
    for (const float cut : cuts) {
      if (cut > block.bottom && cut < block.top) add(cut);
    }
    add(block.top);
  }
  return pieces;
}

// Text and paths in one of the areas leave the figure, unless nothing else is in it.
void ReleaseElementsInRects(DetectedRegion& figure, LooseContent& content, const Boxes& areas) {
  constexpr float kMargin = 3, kInside = 0.8f;
  const auto leaves = [&](const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_Rect box = BoxOf(element);
    return (element.IsText() || element.IsPath()) &&
           std::ranges::any_of(areas, [&](const CJXQDFLR_Rect& area) {
             return area.Inflated(kMargin, kMargin).NearlyContains(box, kInside);
           });
  };
  // If everything would leave, the figure keeps it all rather than becoming an empty region.
  // Images do not leave, so a figure with an image gets past this.
  if (std::ranges::all_of(figure.elements, [&](const auto* element) { return leaves(*element); })) return;
  for (CJXQDFLR_ContentElement* element : TakeElements(figure.elements, leaves)) {
    (element->IsText() ? content.texts : content.paths).push_back(element);
  }
}

// Mostly a picture of many colours, with a few small things on it.
bool IsPictureFigure(const ElementList& elements) {
  constexpr size_t kMost = 4;
  constexpr float kLeastPicture = 0.7f, kMostPaths = 0.15f;
  CJXQDFLR_Rect pictures, paths;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (element->IsPath()) paths.Union(BoxOf(*element));
    // Only images for which no single colour is found count as pictures.
    if (element->IsImage() && !GetElementColor(*element)) pictures.Union(BoxOf(*element));
  }
  const CJXQDFLR_Rect whole = BoxOf(elements);
  // With a whole area of 1000, the pictures need at least 700 and the paths must stay under 150,
  // with no more than four elements in total.
  return elements.size() <= kMost && !paths.IsNull() && pictures.Area() > 0 &&
         pictures.Area() >= kLeastPicture * whole.Area() && paths.Area() < kMostPaths * whole.Area();
}

}  // namespace

void ReleaseFigureTexts(std::vector<DetectedRegion*> figures, LooseContent& content) {
  for (DetectedRegion* figure : figures) {
    const CJXQDFLR_Rect box = BoxOf(figure->elements);
    // The loose content is included so that a paragraph caught only in part is seen at its full
    // extent; otherwise it would seem to end at the figure's edge.
    ElementList all = figure->elements;
    AppendElements(all, content.texts);
    AppendElements(all, content.paths);
    const auto misses = [&](const CJXQDFLR_Rect& block) { return !Straddles(block, box); };
    Boxes blocks = FindTextBlocks(all);
    std::erase_if(blocks, misses);
    if (blocks.empty()) continue;
    blocks = SplitBlocksAtCaptions(blocks, all);
    // Checked again after the cutting, because a block that straddled as a whole may have pieces
    // that lie fully inside or outside.
    std::erase_if(blocks, misses);
    if (!blocks.empty()) ReleaseElementsInRects(*figure, content, blocks);
  }
  for (DetectedRegion* figure : figures) {
    if (IsPictureFigure(figure->elements)) {
      // The area is the whole figure, so its text and paths go back to the page and the images
      // remain.
      ReleaseElementsInRects(*figure, content, {BoxOf(figure->elements)});
    }
  }
}

}  // namespace layout
