// Finds frames and blocks on a page that may be slides.

#include "layout/elements/ink/element_color.h"
#include "layout/elements/layers/color_histogram.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/slides/slide_plan.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Shares of the page: at most 60 percent of its area, and at least a fifth of its width.
constexpr float kLargestShare = 0.6f, kShortestSide = 0.2f;

// `least_height` is a share of the page height. On a page of 600 by 400, a box of 300 by 200
// passes with a least height of 0.2: its area of 60,000 is below 144,000, and its sides exceed 120
// and 80.
bool HasSlideSize(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& page, float least_height) {
  return box.Area() <= kLargestShare * page.Area() && box.Width() >= kShortestSide * page.Width() &&
         box.Height() >= least_height * page.Height();
}

// ---- Grounds and frames

// Whether the element reaches nearly to all edges of the area.
bool CoversNearly(const Element& element, const CJXQDFLR_Rect& area) {
  // The box is clipped to the area first, so an element that runs past the edges still counts.
  return BoxOf(element).Intersection(area).NearlyContains(area, 0.9f);
}

bool IsWhiteBackgroundElement(const Element& element, const CJXQDFLR_Rect& page) {
  constexpr Argb kOpaqueWhite = 0xFFFFFFFF;
  return CoversNearly(element, page) && HasCode(element, attr::kPlacement, Placement::kBackground) &&
         element.GetAttr(attr::kColor) == kOpaqueWhite;
}

// Looks only among the artifacts, so the list is empty on a page that has none. What remains are
// paths, shadings and images that lie wholly on the page, have the size of a slide and are white.
ElementList CollectWhiteBoxes(const CJXQDFLR_RecognizeContext& context, const CJXQDFLR_Rect& page) {
  const Element* artifacts = FindArtifactGroup(context);
  ElementList boxes = artifacts ? GetContentElementsDeep(*artifacts) : ElementList();
  std::erase_if(boxes, [&](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!(element->IsPath() || element->IsShading() || element->IsImage()) || !page.Contains(box) ||
        !HasSlideSize(box, page, kShortestSide)) {
      return true;
    }
    const std::optional<Argb> color = GetElementColor(*element);
    // An element whose colour cannot be told is dropped as well.
    return !color || ColorsDiffer(*color, kWhite);
  });
  return boxes;
}

// ---- Blocks

bool HasSplittingGap(const Element& element) {
  constexpr float kWideGap = 1.25f * kDefaultFontSize;
  const auto gap_of = [&](Axis axis) {
    const CJXQDFLR_RangeList covered =
        element.IsLeaf() ? ProjectBoxes(Content(element), axis) : ProjectBoxes(Children(element), axis);
    // Boxes are projected onto one axis, and the widest stretch that none of them covers is the
    // gap. Without gaps the result is 0, which never exceeds the limit.
    return covered.GapCount() > 0 ? covered.ExtremeGap(Extreme::kLargest) : 0;
  };
  return std::max(gap_of(Axis::X), gap_of(Axis::Y)) > kWideGap;
}

// From 200 to 1,000 pixels, if half or the whole cell gives that many.
float PixelSizeFor(const CJXQDFLR_Rect& box, float cell) {
  // With a cell of 5.5, a box of 110 by 55 gives 20 by 10 pixels, just enough. One of 55 by 55
  // gives only 100, so the cell is halved and gives 400. One of 350 by 350 gives too many either
  // way and falls back to 350 / 35 = 10.
  for (const float size : {cell, cell / 2}) {
    const float pixels = std::trunc(box.Width() / size) * std::trunc(box.Height() / size);
    if (pixels >= 200 && pixels <= 1000) return size;
  }
  return std::max(box.LongSide() / 35, 1.0f);
}

// Graphics fill it: a picture, or a ground with what is on it.
bool IsInkCovered(const Element& element) {
  constexpr float kCell = 5.5f;  // points
  const CJXQDFLR_Rect box = BoxOf(element);
  const ElementList content = GetContentElementsDeep(element);
  // A box without area would leave the grid without pixels.
  if (content.empty() || !box.HasArea()) return false;
  const CJXQDFLR_PixelGrid grid{box, PixelSizeFor(box, kCell)};
  const LayerBitmap bitmap = CreateLayerBitmap(grid);
  if (!bitmap || !RenderThumbnailColor(*bitmap, grid, content)) return false;
  const ColorHistogram histogram = BuildColorHistogram(*bitmap);
  // A decoration named as a figure needs 80 percent of its pixels to show graphics, other elements
  // 95. Of 400 pixels that is about 320 against 380.
  const bool is_figure =
      element.Is(StructureType::kDecoration) && HasCode(element, attr::kDecoration, Decoration::kFigure);
  return static_cast<float>(histogram.CountWithAny(kGraphicChannel)) >=
         (is_figure ? 0.8f : 0.95f) * static_cast<float>(histogram.total);
}

// ---- A table whose cells are slides

bool IsSingleCell(const Element& cell) {
  // A cell without a span, or with an invalid one, does not count as single.
  const CellSpan* span = cell.FindAttr(attr::kRowColSpan);
  return cell.Is(StructureType::kTableCell) && span && span->rows.IsValid() && span->rows.Length() == 1 &&
         span->columns.IsValid() && span->columns.Length() == 1;
}

// Nothing unless all its cells are alike and have the size of slides.
StructureList FindSlideCells(const Element& table, const CJXQDFLR_Rect& page, StructureList& other_rows) {
  // `other_rows` may be filled even when the result is empty, so the caller must use it only
  // together with cells. A single unsuitable row rules out the whole table.
  StructureList cells;
  for (Element* row : Children(table)) {
    if (row->Is(StructureType::kRulings)) continue;
    if (!row->Is(StructureType::kTableRow)) {
      other_rows.push_back(row);
      continue;
    }
    const StructureSpan own = Children(*row);
    // An empty row would pass the test of all its cells below, but fails this one.
    const bool has_content =
        std::ranges::any_of(own, [](const Element* cell) { return cell->GetContents().Count() > 0; });
    const bool are_slides = std::ranges::all_of(own, [&](const Element* cell) {
      return IsSingleCell(*cell) && BoxOf(*cell).HasArea() && HasSlideSize(BoxOf(*cell), page, kShortestSide);
    });
    if (!has_content || !are_slides) return {};
    cells.insert(cells.end(), own.begin(), own.end());
  }
  // From two to six cells can be slides.
  if (cells.size() < 2 || cells.size() > 6) return {};
  float mean = BoxOf(*cells[0]).Area();
  // Each area is held against a running mean that leans towards the latest cells. Areas of 100,
  // 105 and 95 pass, with the mean going from 100 to 102.5 before the last one. An area of 120
  // after 100 fails, because 0.9 * 120 = 108 is above the mean.
  for (const Element* cell : cells) {
    const float area = BoxOf(*cell).Area();
    if (0.9f * area > mean || mean > 1.1f * area) return {};
    mean = (mean + area) / 2;
  }
  return cells;
}

// ---- Sorting the blocks of the page

class BlockSorter {
 public:
  // The boxes are only viewed, so the caller's list must outlive the sorter. The page and root
  // boxes of the plan must be set before the first element is classified.
  BlockSorter(SlidePlan& plan, ElementSpan white_boxes) : plan_(plan), white_boxes_(white_boxes) {}

  void ClassifyElement(Element& element) {
    if (element.Is(StructureType::kArtifacts)) return;
    if (!found_ground_) {
      // The white ground itself goes into neither list.
      if (IsWhiteBackgroundElement(element, plan_.page_box)) {
        found_ground_ = true;
        return;
      }
      // An element that has the ground among its children is opened, and its children are sorted
      // one by one as if they stood on the page.
      const bool has_ground = std::ranges::any_of(Children(element), [&](const Element* child) {
        return IsWhiteBackgroundElement(*child, plan_.page_box);
      });
      if (has_ground) {
        ClassifyChildren(element);
        return;
      }
    }
    const Decoration kind = element.GetAttr(attr::kDecoration);
    // Once the cells of a table have been taken as slides, whatever follows goes to the others. So
    // do elements with a decoration other than a figure.
    if ((kind != Decoration::kNone && kind != Decoration::kFigure) || plan_.are_cells) {
      plan_.others.push_back(&element);
    } else if (!TakeCells(element)) {
      ClassifyBlock(element);
    }
  }

 private:
  bool TakeCells(const Element& element) {
    // The table has to cover nearly all that the root holds, not the page.
    if (!element.Is(StructureType::kTable) || !CoversNearly(element, plan_.root_box)) return false;
    StructureList other_rows;
    const StructureList cells = FindSlideCells(element, plan_.page_box, other_rows);
    // The rows collected so far are dropped here, and the table goes on to be classified as one
    // block.
    if (cells.empty()) return false;
    plan_.others.insert(plan_.others.end(), other_rows.begin(), other_rows.end());
    plan_.slides.insert(plan_.slides.end(), cells.begin(), cells.end());
    plan_.are_cells = true;
    return true;
  }

  void ClassifyBlock(Element& element) {
    // A little lower than the usual shortest side: on a page 420 high it asks for 80 where a fifth
    // would be 84.
    constexpr float kLeastHeight = 4.0f / 21;
    // Frames and bordered tables qualify by type. For groups, column sets, figures and
    // decorations, the look at their ink decides below.
    bool may_be_slide =
        element.Is(StructureType::kFrame) ||
        (element.Is(StructureType::kTable) && HasCode(element, attr::kLRMode, LRMode::kBordered));
    if (element.Is(StructureType::kGroup) || element.Is(StructureType::kColumnSet) ||
        element.Is(StructureType::kFigure) || element.Is(StructureType::kDecoration)) {
      const CJXQDFLR_Rect box = BoxOf(element);
      const bool is_framed =
          std::ranges::any_of(white_boxes_, [&](const auto* frame) { return BoxOf(*frame).Contains(box); });
      // A block with a wide gap is opened if it has children. If it is a leaf it cannot be, and
      // goes to the others. A block inside a white box is neither opened nor taken as a slide
      // itself.
      if (!is_framed && HasSplittingGap(element)) {
        if (!element.IsLeaf()) {
          ClassifyChildren(element);
          return;
        }
      } else {
        may_be_slide = !is_framed && IsInkCovered(element);
      }
    }
    const CJXQDFLR_Rect box = BoxOf(element);
    // Whatever speaks for the block, it must lie wholly on the page and have the right size.
    const bool is_slide = may_be_slide && !is_refused_ && plan_.page_box.Contains(box) &&
                          HasSlideSize(box, plan_.page_box, kLeastHeight);
    (is_slide ? plan_.slides : plan_.others).push_back(&element);
  }

  // Loose content between blocks: such a page has no slides.
  void ClassifyChildren(Element& element) {
    if (element.IsLeaf()) {
      plan_.slides.clear();
      is_refused_ = true;
      return;
    }
    // Goes back through ClassifyElement, so nested blocks meet the same tests and may be opened in
    // turn.
    for (Element* child : Children(element)) ClassifyElement(*child);
  }

  SlidePlan& plan_;
  const ElementSpan white_boxes_;
  bool found_ground_ = false, is_refused_ = false;
};

}  // namespace

// True means that the blocks were sorted, not that slides were found. On false, the page and root
// boxes are set but nothing has been sorted.
bool CollectSlideCandidates(Element& root, SlidePlan& plan, ElementList& white_boxes) {
  constexpr float kA3Width = 841.9f, kA3Height = 1190.6f;  // points
  plan.page_box = root.GetRecognizeContext().GetPageRect();
  plan.root_box = BoxOf(root);
  const CJXQDFLR_Rect& page = plan.page_box;
  // Width and height are limited separately, so a page 1,000 points wide is refused whatever its
  // height.
  if (root.IsLeaf() || page.Width() < 210 || page.Height() < 150 || page.Width() > kA3Width ||
      page.Height() > kA3Height) {
    return false;
  }
  // Filled before the sorter is made, which looks into this list while it works.
  white_boxes = CollectWhiteBoxes(root.GetRecognizeContext(), page);
  BlockSorter sorter(plan, white_boxes);
  for (Element* child : Children(root)) sorter.ClassifyElement(*child);
  return true;
}

}  // namespace layout
