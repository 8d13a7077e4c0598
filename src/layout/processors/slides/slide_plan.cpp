/*
 * Judges whether the blocks of a plan look like the slides of a handout, and rebuilds the tree so
 * that they become slide elements. The judging half reads the plan and the boxes of its blocks:
 * little else on the page, slides of like size and well apart, nothing else among them. The
 * changing half first makes sure that the plain slides can be wrapped, then wraps these, and then
 * gathers the blocks of frames under new slides. It relies on the owners that GroupSlideFrames has
 * put into the frames.
 */
#include "layout/processors/slides/slide_plan.h"

#include <set>

#include "layout/elements/tree/tree_edit.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

constexpr float kLittle = 0.12f;

// ---- Are they slides?

bool AreLeftoversSmall(const SlidePlan& plan) {
  constexpr size_t kMaxOthers = 4;
  float area = 0;
  // A watermark adds no area here, but it still counts towards the four blocks allowed.
  for (const Element* other : plan.others) area += IsWatermarkBlock(*other) ? 0 : BoxOf(*other).Area();
  return plan.others.size() <= kMaxOthers && area <= kLittle * plan.page_box.Area();
}

// The cells are all that the table has.
bool AreAllCellsOfOneTable(const StructureList& cells) {
  // From cell to row to table. There is a first cell, because IsSlidePage has turned down an empty
  // plan and GroupSlideFrames adds no frames to a plan of cells.
  const Element* table = cells[0]->GetOwner() ? cells[0]->GetOwner()->GetOwner() : nullptr;
  if (!table || !table->Is(StructureType::kTable)) return false;
  size_t count = 0;
  // Children that aren't rows, such as rulings, add nothing to the count.
  for (const Element* row : Children(*table))
    count += row->Is(StructureType::kTableRow) ? row->GetContents().Count() : 0;
  return count == cells.size();
}

bool IsSlideKind(const Element& slide) {
  const bool is_figure =
      slide.Is(StructureType::kFigure) || HasCode(slide, attr::kDecoration, Decoration::kFigure);
  return slide.GetContents().Count() > 0 &&
         (slide.Is(StructureType::kGroup) || slide.Is(StructureType::kTable) ||
          slide.Is(StructureType::kFrame) || is_figure);
}

// The slides stand across the middle of the page, unless they leave both of its centre lines free.
bool StandAroundCentre(const CJXQDFLR_Rect& all, const CJXQDFLR_Rect& page) {
  const CJXQDFLR_Point centre = page.Center();
  const CJXQDFLR_Rect upright{centre.x - 0.5f, centre.x + 0.5f, all.bottom + 0.01f, all.top - 0.01f};
  const CJXQDFLR_Rect level{all.left + 0.01f, all.right - 0.01f, centre.y - 0.5f, centre.y + 0.5f};
  // Both strips are a point wide and a little shorter than the slides, so each test depends on one
  // direction only. On a page 595 wide and 842 high, slides from 50 to 280 across and 200 to 670
  // up fail: they cross the level line at 421 but miss the upright one at 297.5.
  return all.Contains(upright) || !all.Contains(level);
}

bool AreApart(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  constexpr float kLeastGap = 13.125f;  // points
  // Ranges that don't meet have an intersection of negative length, so its negation is the gap.
  // Columns that end at 280 and start at 310 are 30 apart, which is enough, whatever their
  // heights.
  return -a.Horizontal().Intersection(b.Horizontal()).Length() >= kLeastGap ||
         -a.Vertical().Intersection(b.Vertical()).Length() >= kLeastGap;
}

// Row by row, or column by column.
bool AreInOrder(const StructureList& slides) {
  for (const Axis bands_along : {Axis::Y, Axis::X}) {
    const bool by_rows = bands_along == Axis::Y;
    const CJXQDFLR_RangeList bands = ProjectBoxes(slides, bands_along);
    StructureList ordered = slides;
    std::ranges::stable_sort(ordered, {}, [&](const Element* slide) {
      const CJXQDFLR_Rect box = BoxOf(*slide);
      const int band = bands.FindContainingRange(Along(box, bands_along));
      // Bands are numbered upwards along the axis. Rows are read from the top, hence the minus
      // before the band; within a column the top edge is negated for the same reason. Slides with
      // equal keys keep their places, so they pass as ordered.
      return by_rows ? std::pair(-band, box.left) : std::pair(band, -box.top);
    });
    if (ordered == slides) return true;
  }
  return false;
}

// What the slides hold: the white margin of a frame is left out.
std::vector<CJXQDFLR_Rect> ContentBoxes(const SlidePlan& plan) {
  std::vector<CJXQDFLR_Rect> boxes = BoxesOf(plan.slides);
  for (const SlideFrame& frame : plan.frames) boxes.push_back(BoxOf(frame.blocks));
  return boxes;
}

bool AreSlidesConsistent(const SlidePlan& plan) {
  constexpr size_t kMaxSlides = 9;
  constexpr float kAlike = 1.17f;
  if (plan.are_cells) return AreAllCellsOfOneTable(plan.slides);
  const std::vector<CJXQDFLR_Rect> boxes = ContentBoxes(plan);
  if (boxes.size() > kMaxSlides ||
      !std::ranges::all_of(plan.slides, [](const Element* slide) { return IsSlideKind(*slide); })) {
    return false;
  }
  CJXQDFLR_Rect all;
  for (size_t i = 0; i < boxes.size(); ++i) {
    const float first = boxes[0].Area(), own = boxes[i].Area();
    // Sizes are compared with the first slide only: if that has an area of 39100, another may have
    // up to about 45700.
    if (!boxes[i].HasArea() || std::max(first, own) > kAlike * std::min(first, own)) return false;
    for (size_t j = 0; j < i; ++j) {
      if (!AreApart(boxes[i], boxes[j])) return false;
    }
    all.Union(boxes[i]);
  }
  // The order is checked only for a plan without frames.
  return plan.page_box.Contains(all) && StandAroundCentre(all, plan.page_box) &&
         (!plan.frames.empty() || AreInOrder(plan.slides));
}

bool IsClearOfOthers(const SlidePlan& plan) {
  CJXQDFLR_Rect all;
  float area = 0, others = 0;
  // The joint box also covers the gaps between slides, so a caption standing between two of them
  // rules the page out. Outside it, other blocks may take up to half the area of the slides.
  for (const CJXQDFLR_Rect& box : ContentBoxes(plan)) {
    all.Union(box);
    area += box.Area();
  }
  for (const Element* other : plan.others) {
    if (IsWatermarkBlock(*other)) continue;
    if (all.Intersects(BoxOf(*other))) return false;
    others += BoxOf(*other).Area();
  }
  return 2 * others <= area;
}

// ---- Changing the tree

bool CanWrap(const Element& slide) {
  // A cell with content must hold it as child elements, since MakeSlide moves children into the
  // new slide. Any other slide must be among its owner's main children, where MakeSlide looks for
  // its place.
  if (slide.Is(StructureType::kTableCell)) return slide.GetContents().Count() == 0 || !slide.IsLeaf();
  const Element* owner = slide.GetOwner();
  return owner && std::ranges::find(MainChildren(*owner), &slide) != MainChildren(*owner).end();
}

// A group just changes its type, and a cell stays a cell with the slide put inside it. Anything
// else is wrapped in a new group that takes its place among its siblings. An empty cell gets no
// slide, though slide_count includes it.
void MakeSlide(Element& slide, size_t slide_count) {
  CJXQDFLR_RecognizeContext& context = slide.GetRecognizeContext();
  if (slide.Is(StructureType::kGroup)) {
    slide.SetType(StructureType::kSlide);
  } else if (!slide.Is(StructureType::kTableCell)) {
    ChildEdit edit(*slide.GetOwner());
    const auto place = std::ranges::find(edit.items, &slide);
    *place = &NewGroup(context, StructureType::kSlide, {&slide});
  } else if (!Children(slide).empty()) {
    Element& made = NewGroup(context, StructureType::kSlide, TakeChildren(slide));
    made.SetRect(slide.GetFixedRect());
    StoreChildren(slide, StructureList{&made});
    slide.GetOwner()->GetOwner()->SetAttr(attr::kSlideCount, static_cast<int>(slide_count));
  }
}

// What has been set aside stays first; all else goes by its top edge.
void SortBlocks(const Element& owner, StructureList& blocks) {
  // The partition returns the part behind the artifacts. That part is sorted in a copy and written
  // back over the same positions.
  const auto others = std::ranges::stable_partition(
      blocks, [](const Element* block) { return block->Is(StructureType::kArtifacts); });
  StructureList sorted(others.begin(), others.end());
  SortElementsByOrientation(sorted, ReadingFrame(owner.GetOrientation()), kHead);
  std::ranges::copy(sorted, others.begin());
}

void RemoveWhileEmpty(Element* element) {
  while (element->GetOwner() && element->GetContents().Count() == 0) {
    // The owner is fetched before the element is removed, as the loop goes on from there. The root
    // has no owner and so is never removed.
    Element* owner = element->GetOwner();
    ChildEdit(*owner).Remove(*element);
    Retire(*element);
    element = owner;
  }
}

void MakeFramedSlide(const SlideFrame& frame, const StructureList& others) {
  const std::set<const Element*> moved(frame.blocks.begin(), frame.blocks.end());
  StructureList parents;
  for (const Element* block : frame.blocks) {
    if (std::ranges::find(parents, block->GetOwner()) == parents.end()) parents.push_back(block->GetOwner());
  }
  for (Element* parent : parents) {
    StructureList lifted;
    {
      ChildEdit edit(*parent);
      std::erase_if(edit.items, [&](const Element* child) { return moved.contains(child); });
      // A wrapper that is not to own the slide and has only left-over blocks besides the moved
      // ones is dissolved. Its remaining children are taken out here and put in front of it below,
      // in their old order, so that it ends up empty.
      const bool is_left_over = parent != frame.owner && parent->Is(StructureType::kGroup) &&
                                parent->GetOwner() &&
                                std::ranges::all_of(edit.items, [&](const Element* child) {
                                  return std::ranges::find(others, child) != others.end();
                                });
      if (is_left_over) lifted = std::exchange(edit.items, {});
    }
    for (Element* block : lifted) ChildEdit(*parent->GetOwner()).InsertBefore(*parent, *block);
  }
  Element& slide = NewGroup(frame.owner->GetRecognizeContext(), StructureType::kSlide, frame.blocks);
  slide.SetRect(frame.box);
  {
    ChildEdit edit(*frame.owner);
    edit.Append(slide);
    // The slide was appended at the end, so the owner's children are sorted to bring it to its
    // place on the page.
    SortBlocks(*frame.owner, edit.items);
  }
  // This has to wait until the slide is in: an owner that held nothing but the moved blocks is
  // empty until then, and would be removed itself.
  for (Element* parent : parents) RemoveWhileEmpty(parent);
}

}  // namespace

// Unlike ContentBoxes, this gives the whole white box of a frame, margin included. Plain slides
// come first, then frames.
std::vector<CJXQDFLR_Rect> SlidePlan::Boxes() const {
  std::vector<CJXQDFLR_Rect> boxes = BoxesOf(slides);
  for (const SlideFrame& frame : frames) boxes.push_back(frame.box);
  return boxes;
}

bool IsWatermarkBlock(const Element& element) {
  return element.Is(StructureType::kDecoration) &&
         (HasCode(element, attr::kDecoration, Decoration::kWatermark) ||
          HasCode(element, attr::kLRMode, LRMode::kWatermark));
}

bool IsSlidePage(const SlidePlan& plan) {
  // The check for an empty plan has to come first, since later ones read the first cell or box
  // without asking.
  return !plan.IsEmpty() && AreLeftoversSmall(plan) && AreSlidesConsistent(plan) && IsClearOfOthers(plan);
}

bool ApplySlidePlan(const SlidePlan& plan) {
  // A pass of its own, so that a slide that can't be wrapped is found before another has been
  // changed.
  if (!std::ranges::all_of(plan.slides, [](const Element* slide) { return CanWrap(*slide); })) return false;
  for (Element* slide : plan.slides) MakeSlide(*slide, plan.slides.size());
  for (const SlideFrame& frame : plan.frames) MakeFramedSlide(frame, plan.others);
  return true;
}

}  // namespace layout
