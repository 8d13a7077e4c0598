/*
 * Turns the rows found for a running head and foot into layers of their own, with the body as a
 * layer between them. EmitBandLayers takes each band's elements out of the search's contents, and
 * the lists of vetoes may send them back. It then needs at least two non-empty parts, plans the
 * layers, and only then changes the tree. Small dense drawings that had been lifted off the page
 * are brought back into the band they lie in. The search is used up on the way, even when no
 * layers come of it.
 */
#include "layout/generators/header_footer/band_layers.h"

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/header_footer/band_elements.h"
#include "layout/generators/header_footer/band_lines.h"
#include "layout/generators/header_footer/band_shapes.h"
#include "layout/generators/header_footer/body_content.h"
#include "layout/generators/header_footer/footer_checks.h"
#include "layout/generators/header_footer/header_vetoes.h"
#include "layout/generators/layer_plan.h"

namespace layout {
namespace {

// One rule that holds is enough to refuse the header. They describe what else could stand at the
// top: tables, captions, titles, the end of a paragraph.
constexpr Rule<bool(const BandFacts&)> kNoHeader[] = {
    {"the header is an edge of a table",
     [](const BandFacts& band) { return band.search.test_header_marks && IsRuledStructureBand(band); }},
    {"the header is a red masthead", IsRedMastheadBand},
    {"the header is the end of a paragraph", IsEndOfText},
    {"the header is a caption",
     [](const BandFacts& band) { return !TopLineIsNotTableCaption(band.elements, band.edition()); }},
    {"the header is the head of a table", IsSpreadTextBand},
    {"the header stands above the first rule of a table", HoldsTitlesAboveRules},
    {"the header is a title",
     [](const BandFacts& band) { return IsHeaderTitleLike(band, /*low_too=*/false); }},
    {"the header's rule parts sections", IsRuledLikeSections},
};

// Stricter than for headers: two of these refuse a footer for what it lacks, so it must be a
// single line and have a page label or a grey pattern.
constexpr Rule<bool(const BandFacts&)> kNoFooter[] = {
    {"the footer is an edge of a table",
     [](const BandFacts& band) { return band.search.test_footer_marks && IsRuledStructureBand(band); }},
    {"the footer is more than a line", [](const BandFacts& band) { return !IsSingleTextLineBand(band); }},
    {"the footer has no page number",
     [](const BandFacts& band) {
       return !IsPageLabelFooterBand(band) &&
              !IsGreyPatternFooterBand(band.elements, band.search.section_pixel_size);
     }},
    {"the footer's rule parts sections", IsRuledLikeSections},
};

bool IsRefused(const BandFacts& band) {
  return band.side == BandSide::kHeader ? AnyOf(band.search.context(), kNoHeader, band)
                                        : AnyOf(band.search.context(), kNoFooter, band);
}

// Puts the elements at the end of the contents, so their former order isn't kept. The list is
// emptied because callers take an empty list as no band.
void GiveBack(BandSearch& search, ElementList& elements) {
  search.contents.insert(search.contents.end(), elements.begin(), elements.end());
  elements.clear();
}

// A band without rows may still touch one that has some.
bool Overlap(CJXQDFLR_IntRange a, CJXQDFLR_IntRange b) {
  // Rows 0 to 10 and 10 to 20 only touch and don't overlap, since both have length. If one of them
  // is the empty range at 10, touching counts.
  const CJXQDFLR_IntRange common = a.Intersection(b);
  return common.HasLength() || (common.IsValid() && !(a.HasLength() && b.HasLength()));
}

// Takes the band's elements out of the contents; none when it is no running head or foot after all.
ElementList TakeBand(BandSearch& search, BandSide side) {
  const bool is_header = side == BandSide::kHeader;
  const CJXQDFLR_IntRange rows = is_header ? search.header_rows : search.footer_rows;
  ElementList elements = std::move(is_header ? search.header_elements : search.footer_elements);
  (is_header ? search.header_elements : search.footer_elements).clear();
  // Elements that the search has already set apart are used as they are. Otherwise the contents
  // are split by rows, and what lies outside the band becomes the new contents.
  if (elements.empty()) {
    BandSplit split = SplitByBand(search.picture, search.contents, rows, side, search.edition());
    elements = std::move(split.inside);
    search.contents = std::move(split.outside);
  }
  if (elements.empty()) return {};

  const BandFacts band{search, side, rows, elements};
  const CJXQDFLR_IntRange numbered =
      is_header ? search.page_number_rows.Front() : search.page_number_rows.Back();
  // A refused band is still kept if it holds the outermost row of page numbers on its side, unless
  // it looks like body content. After GiveBack the list is empty, which tells the caller that
  // there is no band.
  if (IsRefused(band) && !(rows.Contains(numbered) && !IsBodyContentBand(band))) GiveBack(search, elements);
  return elements;
}

// ---- Drawings of very many strokes that were lifted off the page, though they lie in a band: a logo in
// vectors

StructureList FindDenseBlocks(const BandSearch& search, CJXQDFLR_IntRange rows) {
  constexpr float kSmall = 200;
  constexpr int kManyStrokes = 1000;
  constexpr Editions kTakesDenseBlocks = kFullOnly;
  const CJXQDFLR_StructureElement* root = GetRootStructureElement(search.section);
  if (!kTakesDenseBlocks[search.edition()] || !rows.IsValid() || !root || root->IsLeaf()) return {};
  StructureList blocks;
  for (CJXQDFLR_StructureElement* child : Children(*root)) {
    const CJXQDFLR_Rect box = BoxOf(*child);
    // Only figures directly below the root qualify, and neither the section itself nor anything
    // already decorated. A drawing of 10 by 20 with 1000 pieces of content is just small and dense
    // enough.
    if (child->Is(StructureType::kFigure) && child != &search.section && !child->HasAttr(attr::kDecoration) &&
        !box.IsInvalid() && box.Area() <= kSmall && child->GetContents().Count() >= kManyStrokes &&
        LiesInBand(search.picture, box, rows)) {
      blocks.push_back(child);
    }
  }
  return blocks;
}

// The plan must hold their content already.
void MoveIntoSection(const StructureList& blocks, CJXQDFLR_StructureElement& section) {
  for (CJXQDFLR_StructureElement* block : blocks) {
    // The content is taken out before the block is removed and retired, so that it lives on in the
    // section. The inner scope ends the edit of the section before the root's children are
    // changed.
    const ElementList content = DetachContentElementsDeep(*block);
    {
      ContentEdit edit(section);
      edit.items.insert(edit.items.end(), content.begin(), content.end());
    }
    ChildEdit(*GetRootStructureElement(section)).Remove(*block);
    Retire(*block);
  }
}

void AddBand(LayerPlan& plan, ElementList elements, const StructureList& blocks, Decoration kind) {
  if (elements.empty()) return;
  // The list was passed by value, so the content of the blocks goes into the layer but not into
  // the caller's list, which is later recorded as the band.
  for (const CJXQDFLR_StructureElement* block : blocks) {
    const ElementList content = GetContentElementsDeep(*block);
    elements.insert(elements.end(), content.begin(), content.end());
  }
  CJXQDFLR_SectRecipeLayer& layer = plan.Add(elements);
  layer.type = StructureType::kDecoration;
  layer.attributes.SetAttr(attr::kDecoration, kind);
}

}  // namespace

// A trial run that leaves the contents as they are. It doesn't know the exception for page numbers
// in TakeBand, so it can say no to a band that would be kept there.
bool MayBeSetApart(const BandSearch& search, BandSide side, CJXQDFLR_IntRange rows) {
  const ElementList elements = CollectBandElements(search, rows, side);
  return !elements.empty() && !IsRefused({search, side, rows, elements});
}

bool EmitBandLayers(Attempt& attempt, BandSearch& search) {
  const CJXQDFLR_IntRange whole{0, search.picture.height()};
  const CJXQDFLR_IntRange top = search.header_rows, bottom = search.footer_rows;
  // Rows alone make a header only if they begin at row 0, and a footer only if they end at the
  // last row. Elements already set apart count wherever they lie.
  const bool has_header =
      !search.header_elements.empty() || (top.HasLength() && top.begin == 0 && whole.Contains(top));
  bool has_footer = !search.footer_elements.empty() ||
                    (bottom.HasLength() && bottom.end == whole.end && whole.Contains(bottom));
  // Of two bands that overlap the header wins, and the footer's elements go back to the contents
  // before the header is taken.
  if (has_header && has_footer && Overlap(top, bottom)) {
    GiveBack(search, search.footer_elements);
    has_footer = false;
  }
  const ElementList header = has_header ? TakeBand(search, BandSide::kHeader) : ElementList();
  const ElementList footer = has_footer ? TakeBand(search, BandSide::kFooter) : ElementList();
  // Counts the empty parts among header, footer and body. With two of them empty there is just one
  // layer, and nothing would be divided.
  if (header.empty() + footer.empty() + search.contents.empty() > 1) return false;

  const StructureList header_blocks = header.empty() ? StructureList() : FindDenseBlocks(search, top);
  const StructureList footer_blocks = footer.empty() ? StructureList() : FindDenseBlocks(search, bottom);
  LayerPlan plan(attempt);
  AddBand(plan, header, header_blocks, Decoration::kHeader);
  if (!search.contents.empty()) plan.Add(search.contents);
  AddBand(plan, footer, footer_blocks, Decoration::kFooter);
  // The blocks stay where they are until the plan has proved sound. They are moved before it is
  // applied, because the planned layers already hold their content.
  if (!plan.IsSound()) return false;
  MoveIntoSection(header_blocks, search.section);
  MoveIntoSection(footer_blocks, search.section);
  // Header, body and footer keep the order in which they were added. The bands are recorded only
  // after this has succeeded.
  if (!plan.Apply(LayerOrder::kAsAdded)) return false;
  RecordGeneratedBand(header, Decoration::kHeader);
  RecordGeneratedBand(footer, Decoration::kFooter);
  return true;
}

}  // namespace layout
