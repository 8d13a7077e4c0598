// Where on its first page a document may have its title. A banner at the head, such as a logo strip or a
// masthead, comes before the title and is none itself.

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/columns/column_facts.h"
#include "layout/processors/headings/heading_blocks.h"

namespace layout {
namespace {

using enum StructureType;

CJXQDFLR_Rect AcrossPage(const CJXQDFLR_Rect& page, float bottom, float top) {
  return {page.left, page.right, bottom, top};
}

bool IsHeadBandBanner(const CJXQDFLR_StructureElement& element) {
  return element.Is(kDecoration) || (element.Is(kFigure) && element.HasAttr(attr::kPlacement));
}

// Sections, tables and frames qualify at once, and artifacts do not. Anything else must hold
// nothing but content elements, and a figure directly below the document or root without the
// attribute tested here is let off.
bool IsHeadBandBlocker(const CJXQDFLR_StructureElement& element) {
  if (element.Is(kSection) || element.Is(kTable) || element.Is(kFrame)) return true;
  if (element.Is(kArtifacts)) return false;
  const CJXQDFLR_StructureElement* parent = element.GetOwner();
  const bool is_loose_figure = element.Is(kFigure) && parent && !element.HasAttr(attr::kLRMode) &&
                               (parent->Is(kDocument) || parent->Is(kRoot));
  return !is_loose_figure && ContentsAreAllContentElements(element);
}

// As wide as the text, or centred on the page and nearly as wide as that.
bool SpansPage(const CJXQDFLR_FloatRange& banner, const CJXQDFLR_FloatRange& text,
               const CJXQDFLR_FloatRange& page) {
  // On a page 600 points wide, a banner must be wider than 390 points. Then it has to match the
  // extent of the text, or be wider than 480 points with its centre within 5 points of the page's.
  constexpr float kLeastWidth = 0.65f, kLeastCentredWidth = 0.8f, kCentred = 5;
  constexpr float kCoversText = 0.95f;
  return banner.Length() > kLeastWidth * page.Length() &&
         (FloatRangesOverlapByRatio(banner, text, kCoversText) ||
          (FloatNearlyEqual(banner.Center(), page.Center(), kCentred) &&
           banner.Length() > kLeastCentredWidth * page.Length()));
}

// Columns side by side, not rows.
bool IsGridContainer(const CJXQDFLR_StructureElement& element) {
  // Every child except decorations needs a span whose row range is empty. One child without a
  // span, or with rows, rules the element out, and so does having no such child at all.
  if (!element.Is(kGroup) && !element.Is(kColumnSet)) return false;
  bool has_column = false;
  for (const CJXQDFLR_StructureElement* child : Children(element)) {
    if (child->Is(kDecoration)) continue;
    const CellSpan* span = child->FindAttr(attr::kRowColSpan);
    if (!span || !span->rows.IsEmpty()) return false;
    has_column = true;
  }
  return has_column;
}

}  // namespace

CJXQDFLR_RangeList HeadingPage::SectionsProjection() const {
  CJXQDFLR_RangeList covered;
  for (const CJXQDFLR_StructureElement* section : sections) {
    covered.InsertRange(frame.Turn(BoxOf(*section, Measure::kFontClipped)).Vertical());
  }
  return covered;
}

CJXQDFLR_Rect HeadingPage::HeadingBand() const {
  constexpr float kMostlyText = 0.5f, kMostWidening = 0.3f;
  if (!page_box.HasArea()) return {};
  const CJXQDFLR_FloatRange page = page_box.Vertical(), upper_half{page.Center(), page.hi};
  const CJXQDFLR_RangeList projection = SectionsProjection();
  const CJXQDFLR_FloatRange text = projection.Extent();
  // Vertical values grow towards the head of the page. If all text lies in the lower half, the
  // band is the extent of that text.
  if (!text.Intersects(upper_half)) return AcrossPage(page_box, text.lo, text.hi);

  // On a page with little text, the title may stand lower.
  const float share = projection.TotalLength() / page.Length();
  // On a page 800 high with 200 points of text that ends at 600, the share is 0.25. The widening
  // is the smaller of 240 and 0.75 * 200 * 0.5 = 75, so the band starts at 325 instead of 400.
  const float widening = share >= kMostlyText ? 0
                                              : std::min(kMostWidening * page.Length(),
                                                         (1 - share) * (page.hi - text.hi) * 0.5f);
  return AcrossPage(page_box, upper_half.lo - widening, upper_half.hi);
}

// Looks for a wide banner first, and only without one for a table, figure or the like. The region
// stays null if neither is found, or without a root or a page box. Needs the blocks and both boxes
// to be set.
void HeadingPage::MeasureHead() {
  constexpr float kHeadShare = 0.15f, kSmallerHeadShare = 0.1f;
  constexpr float kFarAbove = 20;  // points
  if (!context.result_root || !page_box.HasArea()) return;
  const CJXQDFLR_FloatRange page = page_box.Vertical();
  // A height of 600 gives 90 points; one of 800 gives 120, which is cut to 100.
  const float depth = std::clamp(kHeadShare * page.Length(), 20.0f, 100.0f);
  if (page.Length() - depth < kEpsilon) return;
  const CJXQDFLR_Rect head = AcrossPage(page_box, page.hi - depth, page.hi);
  const auto elements_at_head = [&](bool (*test)(const CJXQDFLR_StructureElement&)) {
    return CollectTopmostStructureElementsIf(*context.result_root, [&](CJXQDFLR_StructureElement& element) {
      return test(element) && BoxOnPage(element).Intersects(head);
    });
  };

  // Sorted from the head, because the first banner that fits settles the region and ends the
  // search.
  StructureList banners = elements_at_head(IsHeadBandBanner);
  SortElementsByOrientation(banners, frame, kHead);
  for (const CJXQDFLR_StructureElement* element : banners) {
    const CJXQDFLR_Rect box = BoxOnPage(*element);
    const CJXQDFLR_FloatRange banner = box.Vertical();
    if (!banner.HasLength() || banner.Length() > depth ||
        !SpansPage(box.Horizontal(), sections_box.Horizontal(), page_box.Horizontal())) {
      continue;
    }
    // Together with the lines in it and above it.
    CJXQDFLR_RangeList lines;
    for (const HeadingBlock& block : blocks) {
      if (block.box.Intersects(head)) lines.InsertRange(block.box.Vertical());
    }
    CJXQDFLR_FloatRange whole = banner;
    for (const CJXQDFLR_FloatRange& line : lines) {
      if (line.Intersects(banner) || line.lo > banner.hi) whole.Union(line);
    }
    const bool is_below_title = whole.hi - banner.hi > kFarAbove;
    // Take a depth of 100 and a banner from 720 to 740. With a line up to 760 the whole is 40
    // high, and the region reaches down to 720. If the whole is higher than 100, the region ends
    // at 740 when lines reach more than 20 points above the banner, else at 720.
    const float end = whole.Length() <= depth ? whole.lo : is_below_title ? banner.hi : banner.lo;
    head_exclusion_region = AcrossPage(page_box, end, page.hi);
    return;
  }

  CJXQDFLR_Rect text;
  for (const CJXQDFLR_StructureElement* element : elements_at_head(IsHeadBandBlocker)) {
    const CJXQDFLR_Rect box = BoxOnPage(*element);
    const bool is_table = element->Is(kTable) || element->Is(kFrame);
    if (is_table && !head.Vertical().ContainsValue(box.Vertical().Center())) continue;
    // Sections that do not overlap those before them are only gathered. The first element that is
    // no such section sets the region.
    if (element->Is(kSection) && !text.Intersects(box)) {
      text.Union(box);
      continue;
    }
    // A height of 500 gives 50 points; one of 800 gives 80, which is cut to 60.
    const float smaller_depth = std::clamp(kSmallerHeadShare * context.GetPageRect().Height(), 20.0f, 60.0f);
    head_exclusion_region = AcrossPage(page_box, page.hi - smaller_depth, page.hi);
    return;
  }
}

// A block that merely reaches into the head region still competes; its centre must lie inside.
// Side blocks are known by address, so the side columns must have been listed before.
bool HeadingPage::IsIgnored(const HeadingBlock& block) const {
  const CJXQDFLR_Rect& head = head_exclusion_region;
  return side_blocks_.contains(block.element) ||
         (head.HasArea() && block.box.Intersects(head) &&
          head.Vertical().ContainsValue(block.box.Vertical().Center()));
}

// The paragraphs of narrow columns in small type beside a wide one.
void HeadingPage::ListSideColumns() {
  constexpr float kLeastWidth = 0.75f;  // of the page
  constexpr float kMainColumn = 0.6f;   // of all columns
  constexpr float kSmallerBy = 1;       // points
  if (!context.result_root) return;
  const CJXQDFLR_FloatRange page = page_box.Horizontal();
  // On a page 600 points wide, the tenth part would be 60 points, so the cap of 35 applies.
  const float margin = std::min(0.1f * page.Length(), 35.0f);
  const CJXQDFLR_FloatRange edges[] = {{page.lo, page.lo + margin}, {page.hi - margin, page.hi}};
  const auto width = [this](const CJXQDFLR_StructureElement* element) { return BoxOnPage(*element).Width(); };

  for (const CJXQDFLR_StructureElement* grid : CollectTopmostStructureElementsIf(
           *context.result_root,
           [](const CJXQDFLR_StructureElement& element) { return IsGridContainer(element); })) {
    const StructureSpan columns = Children(*grid);
    if (columns.size() < 2 || !(width(grid) >= kLeastWidth * page.Length())) continue;
    float sum = 0;
    for (const CJXQDFLR_StructureElement* column : columns) sum += width(column);
    const CJXQDFLR_StructureElement* widest = *std::ranges::max_element(columns, {}, width);
    // Widths of 360 and 140 pass, as 360 is 72% of the sum. Two equal columns have no main one,
    // and the grid is left alone.
    if (!(width(widest) >= kMainColumn * sum)) continue;
    // With a mean of 10 in the widest column, one of 9.5 is a rival and one of 9 is not. Columns
    // within the strips at the page's edges are not asked. A single rival keeps all columns of the
    // grid in the contest.
    const bool has_rivals = std::ranges::any_of(columns, [&](const CJXQDFLR_StructureElement* column) {
      const CJXQDFLR_FloatRange extent = BoxOnPage(*column).Horizontal();
      return column != widest && !edges[0].Contains(extent) && !edges[1].Contains(extent) &&
             MetricsOf(*column).mean_size + kSmallerBy > MetricsOf(*widest).mean_size;
    });
    if (has_rivals) continue;
    for (CJXQDFLR_StructureElement* column : columns) {
      if (column == widest) continue;
      const StructureList sections_in_column =
          column->Is(kSection) ? StructureList{column} : CollectDescendants(*column, kSection);
      for (const CJXQDFLR_StructureElement* section : sections_in_column) {
        // Only paragraphs are set aside, so a heading in a side column still competes.
        for (const auto* block : CollectDescendants(*section, kParagraph)) side_blocks_.insert(block);
      }
    }
  }
}

}  // namespace layout
