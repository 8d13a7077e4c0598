// Collects drawings that may be charts; areas full of text are left out.

#include <algorithm>

#include "layout/elements/element_boxes.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/processors/detection/box_lists.h"
#include "layout/processors/detection/charts/chart_parts.h"
#include "layout/processors/detection/charts/charts.h"
#include "layout/processors/detection/figures/figures.h"

namespace layout {
namespace {

// Marks text and graphics on the raster; graphics alone fill cells. Returns the marked elements.
ElementList MarkContent(const AnalysedPage& page, CJXQDFLR_BaseAnalyzer& raster) {
  constexpr float kLargest = 0.9f;
  ElementList marked;
  for (CJXQDFLR_ContentElement* element : page.elements) {
    if (const CJXQDFLR_TextElement* text = AsTextElement(element)) {
      for (const MeasuredChar& character : MeasuredChars(*text)) {
        raster.IncrementCellCounts(raster.CellsOf(character.Box()));
      }
    } else if (element->IsPath() || element->IsImage()) {
      const CJXQDFLR_Rect box = GetElementBox(*element);
      // A box larger than nine tenths of the page paints nothing, as it would join all drawings
      // into one. Its element is still returned and may become a candidate.
      if (box.Area() <= kLargest * page.box.Area()) raster.MarkCells(raster.CellsUnder(box));
    } else {
      continue;
    }
    marked.push_back(element);
  }
  return marked;
}

// Areas of graphics that are neither flat bands nor tiny.
std::vector<CJXQDFLR_Rect> FindDrawings(const CJXQDFLR_BaseAnalyzer& raster, const CJXQDFLR_Rect& page) {
  constexpr float kReach = 0.15f, kLow = 8.25f, kWide = 0.25f, kLeastArea = 625;
  std::vector<CJXQDFLR_Rect> boxes = raster.GetComponentBoxes(raster.FindConnectedComponents(raster.marks));
  // Joined before the filter below, so that pieces too small by themselves can pass together. A
  // region of 400 by 600 joins what is up to 60 units apart.
  MergeCloseSegments(boxes, kReach * raster.region().ShortSide());
  std::erase_if(boxes, [&](const CJXQDFLR_Rect& box) {
    // Truncation makes a height of 8.9 count as 8 and so as low. On a page 600 wide, such a band
    // is dropped from a width of 151 on.
    return (std::trunc(box.Height()) < kLow && std::trunc(box.Width()) > kWide * page.Width()) ||
           box.Area() < kLeastArea;
  });
  return boxes;
}

// How much text makes an area too busy for a chart.
class BusyLimit {
 public:
  BusyLimit(AnalysedPage& page, std::span<const CJXQDFLR_Rect> drawings, const CJXQDFLR_Rect& content)
      : is_fixed_(page.context.edition() == Edition::Lite) {
    constexpr float kFillsPage = 0.88f, kFramesPage = 0.8f;
    if (is_fixed_) return;
    // This measures the box around all drawings, so two small ones in opposite corners may fill
    // the page too.
    fills_page_ = BoxAround(drawings).Area() > kFillsPage * content.Area();
    const std::span<const CJXQDFLR_Rect> frames = page.RuledFrames();
    is_framed_ = frames.size() == 1 && frames[0].Area() > kFramesPage * content.Area();
  }

  int For(size_t members) const {
    if (is_fixed_) return 235;
    // Drawings that fill the page have no limit, unless a single frame surrounds most of the
    // content.
    if (fills_page_) return is_framed_ ? 280 : INT_MAX;
    return members > 720 ? 320 : 245;
  }

 private:
  const bool is_fixed_;
  bool fills_page_ = false, is_framed_ = false;
};

ElementList ElementsNear(std::span<const CJXQDFLR_Rect> drawings, const ElementList& elements) {
  constexpr float kMargin = 0.05f;
  ElementList near;
  std::ranges::copy_if(elements, std::back_inserter(near), [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect own = GetElementBox(*element);
    return std::ranges::any_of(drawings, [&](const CJXQDFLR_Rect& box) {
      // The margin grows with the drawing: one of 200 by 100 reaches 10 units to the sides and 5
      // up and down. Touching that area is enough.
      return box.Inflated(kMargin * box.Width(), kMargin * box.Height()).Meets(own);
    });
  });
  return near;
}

}  // namespace

int CountContentUnits(const CJXQDFLR_ContentElement& element) {
  if (element.IsText()) return AsTextElement(&element)->GetCharCount();
  const CJXQDFLR_ElementPartList* parts = element.FindPartList();
  // An element that is not text counts by its parts, and without a list of them it adds nothing.
  return parts ? parts->Count() : 0;
}

bool IsConnectorText(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  // The count is tested first, so that a character is read only where there is exactly one.
  return text && text->GetCharCount() == 1 &&
         IsArrowOrComparisonChar(text->GetCharCodePoint(text->GetCharIntRange().begin));
}

// Paints the page on a raster, turns connected cells into drawings and drops those that hold only
// images or too much text. The marked elements near the remaining drawings are returned in the
// order of the page.
ElementList CollectChartCandidates(AnalysedPage& page) {
  constexpr float kFlat = 23, kWide = 0.8f;
  constexpr Editions kMayHoldStamps = kFullOnly;
  CJXQDFLR_BaseAnalyzer raster(page.elements);
  if (!raster.PrepareRaster()) return {};
  const ElementList marked = MarkContent(page, raster);
  std::vector<CJXQDFLR_Rect> drawings = FindDrawings(raster, page.box);
  if (drawings.empty()) return {};

  struct Content {
    size_t members = 0;
    int units = 0;
    bool has_more_than_images = false;
  };
  std::vector<Content> contents(drawings.size());
  for (const CJXQDFLR_ContentElement* element : marked) {
    const CJXQDFLR_Rect own = GetElementBox(*element);
    // An element that meets several drawings counts for the first one only, so none is counted
    // twice.
    const auto drawing = std::ranges::find_if(drawings, [&](const auto& box) { return box.Meets(own); });
    if (drawing == drawings.end()) continue;
    Content& content = contents[drawing - drawings.begin()];
    ++content.members;
    content.units += CountContentUnits(*element);
    content.has_more_than_images |= !element->IsImage();
  }
  // Built before any drawing is dropped, since it measures the area around all of them.
  const BusyLimit limit(page, drawings, raster.region());
  size_t index = 0;
  // The contents are in the order of the drawings, and the index moves on with each call, before
  // the short-circuit can skip the limit.
  std::erase_if(drawings, [&](const CJXQDFLR_Rect&) {
    const Content& content = contents[index++];
    return !content.has_more_than_images || content.units > limit.For(content.members);
  });
  // Stamp regions have no entry in the contents and join after the filter, so the limits on text
  // do not apply to them.
  if (kMayHoldStamps[page.context.edition()])
    std::ranges::copy(FindStampRegions(page), std::back_inserter(drawings));
  const ElementList candidates = ElementsNear(drawings, marked);
  const CJXQDFLR_Rect around = BoxOf(candidates);
  // On a page 600 wide, candidates of 500 by 20 are a band, as 500 exceeds both 23 * 20 = 460 and
  // 0.8 * 600 = 480. Then all of them are given up.
  const bool is_band = around.Width() > kFlat * around.Height() && around.Width() > kWide * page.box.Width();
  return is_band ? ElementList() : candidates;
}

}  // namespace layout
