/*
 * Collects facts about a text block and its lines into the block's state. SetUpBlock has to run
 * first, because MeasureBlock and its helpers read the reading frame, the box and the region kind
 * that it sets. MeasureBlock also needs the lines in place: it derives means, flags and columns
 * from them, then corrects the indents and clusters the line starts. The two editions part ways in
 * several places, among them how a block gets its contents mark.
 */
#include "layout/processors/text_blocks/block_facts.h"

#include "layout/elements/element_access.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/elements/tree/structure_split.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/paragraph/background_box.h"
#include "layout/paragraph/block_kinds.h"
#include "layout/paragraph/indent_clusters.h"
#include "layout/paragraph/line_indents.h"
#include "layout/paragraph/lines/contents_entries.h"
#include "layout/paragraph/numbers_in_text.h"
#include "layout/paragraph/reference_entries.h"

namespace layout {
namespace {

bool IsRunningHeadOrWatermark(const CJXQDFLR_StructureElement& element) {
  return element.Is(StructureType::kDecoration) &&
         (HasCode(element, attr::kDecoration, Decoration::kHeader) ||
          HasCode(element, attr::kDecoration, Decoration::kFooter) ||
          HasCode(element, attr::kDecoration, Decoration::kWatermark));
}

RegionKind KindOfRegion(const CJXQDFLR_StructureElement& element) {
  if (element.Is(StructureType::kTable)) return RegionKind::kTable;
  if (!element.Is(StructureType::kDecoration)) return RegionKind::kNone;
  switch (element.GetAttr(attr::kDecoration)) {
    case Decoration::kAxisChart:
    case Decoration::kFigure:
    case Decoration::kFlowChart:
    case Decoration::kPieChart:
      return RegionKind::kFigure;
    case Decoration::kBibliography:
      return RegionKind::kBibliography;
    case Decoration::kHeader:
    case Decoration::kFooter:
    case Decoration::kWatermark:
      return RegionKind::kHeaderOrFooter;
    case Decoration::kFootNote:
      return RegionKind::kFootnote;
    default:
      return RegionKind::kNone;
  }
}

// The lite edition knows tables only. A block inside a figure but in no table is therefore kFigure
// in the full edition and kNone in the lite one.
RegionKind FindRegionKind(const CJXQDFLR_StructureElement& block, Edition edition) {
  if (edition == Edition::Lite) {
    return HasAncestorOfType(block, StructureType::kTable) ? RegionKind::kTable : RegionKind::kNone;
  }
  const CJXQDFLR_StructureElement* region =
      FindAncestorIf(block, [](const auto& element) { return KindOfRegion(element) != RegionKind::kNone; });
  return region ? KindOfRegion(*region) : RegionKind::kNone;
}

// One or two lines in the outer seventh of the page, where running heads stand.
bool IsInMarginBand(const CJXQDFLR_TextBlockProcessorState& block) {
  constexpr float kBand = 0.15f;
  if (block.StateGetItemCount() > 2) return false;
  // The bands are counted from 0 by the page's length alone. On a page 800 long they are 0 to 120
  // and 680 to 800, and the block must lie wholly within one of them.
  const float page = block.frame.Across(block.context->GetPageRect()).Length();
  const CJXQDFLR_FloatRange extent = block.frame.Across(block.block_rect);
  return CJXQDFLR_FloatRange{0, kBand * page}.Contains(extent) ||
         CJXQDFLR_FloatRange{(1 - kBand) * page, page}.Contains(extent);
}

// Instructions that refer to one tax form after the other, as in "see the instructions for Form W-9".
bool NamesTaxForms(const CJXQDFLR_TextBlockProcessorState& block) {
  // Compared as a whole with what follows the last dot of a line, so a space in that tail prevents
  // a match, and a line without a dot does not count.
  constexpr std::u16string_view kForms[] = {u"W-8BEN-E",
                                            u"W-9",
                                            u"W-8ECI",
                                            u"W-8ECIorW-8EXP",
                                            u"8233orW-4",
                                            u"W-8IMY",
                                            u"W-8Ben(Individual)/Form8233"};
  constexpr int kMaxElsewhere = 4;
  // More than four lines have to match, so with four or fewer the texts need not be fetched.
  if (block.StateGetItemCount() <= kMaxElsewhere) return false;
  return std::ranges::count_if(block.lines, [&](const auto& line) {
           const CJXQ_WideString text = GetStructureElementText(*line->element, line->bbox);
           const size_t dot = text.rfind(u'.');
           return dot != text.npos && std::ranges::find(kForms, text.substr(dot + 1)) != std::end(kForms);
         }) > kMaxElsewhere;
}

// A slanted narrow strip, as of a label along an axis or a stamp, whose lines each reach further.
bool IsSlanted(const CJXQDFLR_TextBlockProcessorState& block) {
  constexpr int kLeastAngle = 15, kFewestLines = 7;
  constexpr float kThickest = 80, kLeastStep = 3;  // points
  // Quarter turns are taken off first: 135 degrees leaves 45 and passes, while 100 leaves 10 and
  // is too close to upright. From 15 to 75 is accepted, both included.
  const int angle = block.rotation.angle % 90;
  const float thickness = block.frame.Across(block.block_rect).Length();
  // The thickness test is negated so that a NaN is turned away as well.
  if (angle < kLeastAngle || angle > 90 - kLeastAngle || block.StateGetItemCount() < kFewestLines ||
      !(thickness <= kThickest)) {
    return false;
  }
  for (int i = 1; i < block.StateGetItemCount(); ++i) {
    const CJXQDFLR_StatisticLine &above = *block.lines[i - 1], &line = *block.lines[i];
    const CJXQDFLR_Rect& box = block.edition() == Edition::Full ? line.upright_box : line.bbox;
    // The end indent must shrink by at least 3 points from each line to the next. A single line
    // that fails this, or whose box is wider than twice the strip's thickness, rules the block
    // out.
    if (!(above.end_indent - line.end_indent >= kLeastStep) || box.Width() > 2 * thickness) return false;
  }
  return true;
}

// Lite edition: whether the text is cramped, or is none of the page's own.
bool IsNarrowOrDecorated(const CJXQDFLR_TextBlockProcessorState& block) {
  constexpr float kWideCell = 0.65f;  // of the page
  constexpr float kLowCell = 3;       // lines
  const CJXQDFLR_StructureElement* around = FindAncestorIf(*block.element, [](const auto& element) {
    return IsRunningHeadOrWatermark(element) || IsTableCell(element);
  });
  if (!around) return false;
  if (around->Is(StructureType::kDecoration)) return true;
  const CJXQDFLR_Rect cell = BoxOf(*around);
  // A cell counts as narrow below 65% of the page's extent along the lines, so below 390 on a page
  // of 600. It counts as low below three mean line heights, so below 36 with lines of 12. The mean
  // must have been set by then.
  return kWideCell * block.frame.Along(block.context->GetPageRect()).Length() >
             block.frame.Along(cell).Length() ||
         kLowCell * block.block_mean_line_height > block.frame.Across(cell).Length();
}

// In a cell there are none, unless it holds as much text as a page.
bool MayFlowAroundFigures(const CJXQDFLR_TextBlockProcessorState& block) {
  constexpr int kFewestLines = 6;
  constexpr float kLeastWidth = 10;  // in line heights
  if (block.region_kind != RegionKind::kTable) return true;
  // Applies to tables only: the block needs six lines and more than ten line heights of width, so
  // over 120 with lines of 12. In the lite edition a block in a table never qualifies.
  return block.edition() == Edition::Full && block.StateGetItemCount() >= kFewestLines &&
         block.block_rect.Width() > kLeastWidth * block.block_mean_line_height;
}

void CorrectIndents(CJXQDFLR_TextBlockProcessorState& block) {
  // Obstacles are collected only where text may flow around them. In the full edition, finding
  // some means that bracket indents are not trimmed; the lite edition trims them in either case,
  // and does so before the indents beside obstacles are adjusted.
  const bool has_figures = MayFlowAroundFigures(block) && CollectObstacleRects(block);
  if (!has_figures || block.edition() == Edition::Lite) TrimBracketIndents(block);
  if (has_figures) {
    AdjustIndentsBesideObstacles(block);
    for (const auto& line : block.lines) line->DetectRegionInGap();
  }
  if (block.edition() == Edition::Lite) SetPageIndents(block);
  if (block.region_kind == RegionKind::kTable) SetCellIndents(block);
}

// The title "Contents" far from the start of a long block. The lite edition takes "Index" or "Tables" as
// well.
bool BeginsContents(const CJXQDFLR_TextBlockProcessorState& block) {
  constexpr PerEdition<int> kFewestLines{.full = 8, .lite = 7};
  constexpr float kLeastIndent = 5;  // in line heights
  const CJXQDFLR_StatisticLine& first = *block.lines.front();
  const bool is_title =
      block.edition() == Edition::Lite ? first.has_caption_keyword : first.is_contents_title;
  // With a line height of 12 the title has to start more than 60 in. The first line is read
  // without a check, so the block must have at least one.
  return is_title && block.StateGetItemCount() >= kFewestLines[block.edition()] &&
         first.start_indent > kLeastIndent * first.line_height;
}

}  // namespace

StructureList LinesOf(const CJXQDFLR_StructureElement& section) {
  const StructureSpan children = MainChildren(section);
  // One line among the main children is enough for all of them to be returned, whatever their
  // type. Without any line the list is empty.
  const bool has_lines =
      std::ranges::any_of(children, [](const auto* child) { return child->Is(StructureType::kLine); });
  return has_lines ? StructureList(children.begin(), children.end()) : StructureList{};
}

void SetUpBlock(CJXQDFLR_TextBlockProcessorState& block) {
  CJXQDFLR_StructureElement& element = *block.element;
  ReconcileInlineDirection(element);
  block.frame = ReadingFrame(element.GetOrientation());
  block.block_rect = BoxOf(element);
  // The default of -1 tells a missing rotation from one of 0, which does count as having a
  // rotation. In the angle below, missing and negative values both become 0.
  block.has_rotation = element.GetAttr(attr::kRotation, -1) != -1;
  block.rotation = {std::max(element.GetAttr(attr::kRotation, 0), 0), block.block_rect.Center()};
  block.region_kind = FindRegionKind(element, block.edition());

  const int page_index = block.context->GetPageIndex();
  const auto has_contents = [&](int page) {
    const JXQDFLR_CrossPageRecord* record = RecordOfPage(*block.context, page);
    return record && record->has_contents;
  };
  // A block takes over its contents mark from the page before, which the first page does not have.
  // MeasureBlock looks for a title of its own only if this mark is unset. No record of a page
  // counts as no contents.
  if (block.edition() == Edition::Full) {
    block.page_contents_mark = has_contents(page_index);
    block.block_contents_mark = page_index > 0 && has_contents(page_index - 1);
  }
}

void MeasureBlock(CJXQDFLR_TextBlockProcessorState& block) {
  const CJXQDFLR_IntRange all{0, block.StateGetItemCount()};
  for (int i = 1; i < all.end; ++i) {
    CJXQDFLR_StatisticLine &above = *block.lines[i - 1], &line = *block.lines[i];
    // Each pair of neighbors is compared both ways. The first line has none above and the last
    // none below, so those two flags are not touched here.
    line.gap_meets_prev_start = LineStartsAtGapOf(above, line);
    above.gap_meets_next_start = LineStartsAtGapOf(line, above);
  }

  FindRomanPageNumbers(block);

  // The means come before the checks and corrections below, since IsNarrowOrDecorated and
  // MayFlowAroundFigures measure in mean line heights.
  block.block_mean_line_height = block.MeanLineHeight(all);
  block.block_mean_line_gap = block.MeanLineGap(all);
  block.in_margin_band = IsInMarginBand(block);
  block.is_form_instructions = NamesTaxForms(block);
  block.columns = DetectLeaderColumns(block).value_or(CJXQDFLR_RangeList());
  block.is_code_box = DetectAlgorithmListing(block);
  block.is_slanted = IsSlanted(block);
  block.backdrop = all.end > 1 ? FindBackgroundElement(block) : nullptr;
  if (block.edition() == Edition::Full) {
    block.has_label_column = DetectLabelColumn(block);
  } else {
    block.is_narrow_or_decorated = IsNarrowOrDecorated(block);
  }

  // The line starts are clustered only after the indents have been corrected, so that the clusters
  // rest on the corrected values.
  CorrectIndents(block);
  ClusterLineStarts(block);
  LabelLoneNumbersInLists(block);
  UnlabelNumbersInText(block);
  if (block.edition() == Edition::Lite) {
    // Here the mark is assigned outright, whereas the full edition below keeps one that is already
    // set and searches only without it.
    block.block_contents_mark = BeginsContents(block);
    return;
  }
  DetectReferenceEntries(block);
  if (!block.block_contents_mark) {
    block.block_contents_mark =
        BeginsContents(block) || (block.region_kind != RegionKind::kTable && DetectContentsHeading(block));
  }
}

// Returns null when there is no memory or it has no history, so callers have to check the result.
JXQDFLR_CrossPageRecord* RecordOfPage(const CJXQDFLR_RecognizeContext& context, int page_index) {
  const DocumentMemory* memory = context.options.memory;
  return memory && memory->history ? memory->history->FindPage(page_index) : nullptr;
}

}  // namespace layout
