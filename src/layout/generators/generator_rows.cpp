/*
 * Lists the generators in the order they are tried, each with a test that tells from a picture of
 * the section whether running it is worthwhile. The tests answer with a `Worth`: skip, try, stop
 * altogether, or look finer. After the last of these, the row's own `StillLooks...` function
 * judges a finer picture, mostly by the same pretest made strict. The tests share the pictures and
 * the histogram of the `Attempt`. Several differ by edition, through small `Editions` constants
 * indexed with `attempt.edition()`. A test may let too much through, since the generator decides
 * in the end, but what it skips is lost to that generator.
 */
#include "layout/generators/generator_rows.h"

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/path_element.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/elements/scans/ruled_edges.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/elements/scans/section_pretests.h"
#include "layout/elements/scans/striped_table.h"
#include "layout/elements/scans/table_pretests.h"
#include "layout/generators/backgrounds/background2_generator.h"
#include "layout/generators/backgrounds/background_generator.h"
#include "layout/generators/columns/dispatcher.h"
#include "layout/generators/covers/cover_generator.h"
#include "layout/generators/diagrams/drawn_kinds.h"
#include "layout/generators/figures/figure_generator.h"
#include "layout/generators/header_footer/header_footer_generator.h"
#include "layout/generators/split/split_generator.h"
#include "layout/generators/tables/border_generator.h"
#include "layout/generators/tables/half_ruled/half_table_generator.h"
#include "layout/generators/tables/half_ruled/ruled_rows_table.h"
#include "layout/generators/tables/open/open_table_generator.h"
#include "layout/generators/tables/shaded/filled_tables.h"
#include "layout/generators/tables/shaded/stripes.h"
#include "layout/generators/text/text_section_generator.h"

namespace layout {
namespace {

Worth TryIf(bool condition) { return condition ? Worth::kTry : Worth::kSkip; }

Worth MayHaveRunningHead(const Attempt& attempt) {
  return TryIf(HeaderFooterPreTest(attempt.section, attempt.histogram(), attempt.picture()));
}

// ---- What the drawing tells before text is looked at closely
//
// These only rule out what no closer look would accept: they are weaker than what it asks for.

constexpr int kNearEdge = 2;  // pixels; a closer look may find the edge there

// A frame runs along all four edges. Most of it is there, or every other dot; of a very short edge, nothing
// need be.
bool MayBeFramed(const Attempt& attempt) {
  // An edge of 100 pixels passes with 25 of them drawn. A line with every other dot has about 50,
  // so dotted frames stay well above the limit.
  constexpr float kLeastOfEdge = 0.25f;
  constexpr int kFewPixels = 4;
  const KeyBitmap drawing = attempt.drawing();
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const int length = LineLength(drawing, axis);
    // An edge of at most four pixels passes unseen. Otherwise both the first and the last line
    // across this axis must pass, and with both axes that makes four edges.
    return length <= kFewPixels || std::ranges::all_of(std::array{0, LastLine(drawing, axis)}, [&](int edge) {
             // The band takes in two lines on either side of the edge, so for edge 0 it runs from
             // -2 up to, but not including, 3. Ink is projected along the edge, so a line that
             // wavers between neighbouring rows still counts as one.
             const PixelRect band =
                 PixelRect::FromRanges(axis, {0, length}, {edge - kNearEdge, edge + kNearEdge + 1});
             return drawing.Project<IsGraphicOrRulePixel>(band, axis).TotalLength() >= kLeastOfEdge * length;
           });
  });
}

// The boxes of a diagram, and what joins them, reach from edge to edge without a gap.
bool MayBeJoinedBoxes(const Attempt& attempt) {
  const KeyBitmap drawing = attempt.drawing();
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const CJXQDFLR_IntRangeSet drawn = drawing.Project<IsGraphicOrRulePixel>(drawing.Bounds(), axis);
    // On a side of 80 pixels the ink must begin at 0, 1 or 2 and end at 78 or later. A single
    // blank pixel in between is tolerated, two in a row are not. The test for emptiness comes
    // first because the extent of nothing has no meaning here.
    return !drawn.IsEmpty() && drawn.Extent().begin <= kNearEdge &&
           drawn.Extent().end >= LineLength(drawing, axis) - kNearEdge &&
           drawn.ExtremeIntGap(Extreme::kLargest) <= 1;
  });
}

constexpr bool IsTextOrRulePixel(Argb pixel) { return IsTextPixel(pixel) || IsRulePixel(pixel); }

// Some rule of a half-ruled table runs along most of its content. Only under a shaded head it may be shorter.
bool MayHaveRulesOfTable(const Attempt& attempt) {
  constexpr float kLeast = 0.25f, kLeastUnderHead = 0.125f;
  const KeyBitmap drawing = attempt.drawing();
  // The box leaves out graphic pixels, so a wide shaded area doesn't raise the length that a rule
  // has to reach.
  const PixelRect content = drawing.BoxAround<IsTextOrRulePixel>(drawing.Bounds());
  if (!drawing.Any<IsTextPixel>(content)) return true;  // a large drawing may be looked at less closely
  // With content 200 pixels wide, a horizontal line needs 50 rule pixels, or 25 as soon as the
  // drawing has any graphic pixel. That pixel may lie anywhere; whether it belongs to a head is
  // left to the closer look.
  const float least = drawing.Any<IsGraphicPixel>(drawing.Bounds()) ? kLeastUnderHead : kLeast;
  const PerAxis<std::vector<LineInk>> lines = MeasureAllLines(drawing);
  // One line in either direction is enough. Its pixels are summed, so a broken rule counts by what
  // is there and not by its longest piece.
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    return std::ranges::any_of(lines[axis], [&](const LineInk& rules) {
      return rules.pixels >= least * Along(content, axis).Length();
    });
  });
}

// ---- Ruled tables

// A filled path as thin as a rule, but thicker than the cells of the picture let one be.
bool IsThickFilledRule(const CJXQDFLR_PathElement& path, const CJXQDFLR_Rect& box) {
  // A path of several shape parts with more than one segment is a drawing and no bar, however thin
  // its box is.
  if (!path.IsFilledPath() || (path.GetShapePartCount() >= 2 && path.GetSegmentRange().Length() > 1))
    return false;
  const float thickness = std::min(box.Width(), box.Height());
  // Both limits are exclusive. A square is turned down because it has no direction in which it
  // could be a rule. The caller passes the box as placed on the grid, not the one in page space.
  return box.Width() != box.Height() && thickest::kHairline < thickness && thickness < thickest::kLongRule;
}

// A close look at the section, with thick rules and its frame closed.
LayerBitmap RenderRulingProbeBitmap(const Attempt& attempt) {
  // Returns null when there is no close look, which MayBeRuledTable turns into kStop. The limit is
  // on the longer side: a picture of 50 by 30 gets no thick rules, one of 51 by 30 does.
  constexpr int kLeastSideForThickRules = 50;
  const TrimmedBitmap& look = attempt.close_look();
  if (!look) return nullptr;

  LayerBitmap probe = CropBitmap(*look.bitmap, KeyBitmap(*look.bitmap).Bounds());
  // This is a view of the pixels of `probe`, so what is painted through it is in the bitmap that
  // is returned.
  const KeyBitmap picture = *probe;
  if (std::max(picture.width(), picture.height()) > kLeastSideForThickRules) {
    // The close look is trimmed, and `offset` tells where it begins. The bounds are moved by it so
    // that elements are placed as in the untrimmed picture, and the fill below takes it off again:
    // with an offset of (3, 5), a box at (10, 12) is painted at (7, 7).
    const CJXQDFLR_ThumbnailParams shown{attempt.recipe.canvas->grid, picture.Bounds().Moved(look.offset)};
    for (const CJXQDFLR_ContentElement* element : attempt.elements()) {
      const CJXQDFLR_PathElement* path = AsPathElement(element);
      const std::optional<GridPlace> place = path ? shown.BoxInside(BoxOf(*path)) : std::nullopt;
      if (place && IsThickFilledRule(*path, place->rect)) {
        FillPixelRect(picture, kKeyRule, place->box.Moved(PixelPoint{} - look.offset));
      }
    }
  }
  // Comes after the thick rules are painted, so that they can take part in the frame.
  MarkFramedLayer(picture);
  return probe;
}

// Goes from the plain picture to the probe, which is rendered only if the first test fails and the
// edges may still hold a frame. A section that can't be drawn ends the whole cascade, not just
// this row.
Worth MayBeRuledTable(const Attempt& attempt) {
  if (IsBorderMostlyRuled(attempt.picture(), /*skip_dark_border=*/true)) return Worth::kTry;
  if (!MayBeFramed(attempt)) return Worth::kSkip;
  const LayerBitmap bitmap = RenderRulingProbeBitmap(attempt);
  if (!bitmap) return Worth::kStop;
  const KeyBitmap probe = *bitmap;
  const ColorHistogram histogram = BuildColorHistogram(probe);
  // Any of three signs will do. The first two judge the probe by its own histogram, the last goes
  // by that of the section and asks for both pairs of opposite sides.
  return TryIf((IsAllRuledOrTinted(histogram) && IsBorderMostlyRuled(probe, /*skip_dark_border=*/true)) ||
               LayerHasFullFrame(histogram, probe) ||
               CountRuledSidePairs(attempt.histogram(), probe, /*many_runs=*/false) == 2);
}

// ---- Tables drawn by shading

Worth MayBeShadedTable(const Attempt& attempt) {
  const ColorHistogram& histogram = attempt.histogram();
  const KeyBitmap picture = attempt.picture();
  const Edition edition = attempt.edition();
  // A grid of shaded cells is certain enough to run the generator at once. The lenient pretest
  // after it only earns a finer picture, which StillLooksShaded then judges strictly.
  if (histogram.CountWhere(IsGraphicPixel) > 0 && IsGridOfShadedCells(attempt)) return Worth::kTry;
  if (ShadedTablePreTest(histogram, picture, /*strict=*/false, edition)) return Worth::kLookFiner;
  constexpr Editions kTakesThinFrames = kFullOnly;
  // Reached only when the lenient pretest has failed. Rows of shading count in both editions, a
  // thin frame only in the full one.
  return TryIf(ShadedTableRowsPreTest(histogram, picture, edition) ||
               (kTakesThinFrames[edition] && LayerHasThinFrame(histogram, picture)));
}

// The strict counterpart of the pretest in MayBeShadedTable; the two should be changed together.
bool StillLooksShaded(const Attempt& attempt, const ColorHistogram& histogram, const KeyBitmap& picture) {
  return ShadedTablePreTest(histogram, picture, /*strict=*/true, attempt.edition());
}

// One graphic pixel is enough. Besides its own row in the list, this guards the search for stripes
// and shaded heads in MayBeHalfShadedTable.
Worth MayHoldStripes(const Attempt& attempt) {
  return TryIf(attempt.histogram().CountWhere(IsGraphicPixel) > 0);
}

Worth MayBeHalfShadedTable(const Attempt& attempt) {
  if (MayHoldStripes(attempt) == Worth::kTry && (IsStripedTable(attempt) || IsGridBelowShadedHead(attempt))) {
    return Worth::kTry;
  }
  const ColorHistogram& histogram = attempt.histogram();
  // This stands before the test for text in ruled cells, so a section that passes both is looked
  // at more finely and can still be turned down by StillLooksHalfShaded.
  if (HalfRuledTablePreTest(histogram, attempt.picture(), /*strict=*/false, attempt.edition())) {
    return Worth::kLookFiner;
  }
  return TryIf(SectionTextInRuledCells(attempt.section, histogram, attempt.picture()));
}

bool StillLooksHalfShaded(const Attempt& attempt, const ColorHistogram& histogram, const KeyBitmap& picture) {
  return HalfRuledTablePreTest(histogram, picture, /*strict=*/true, attempt.edition());
}

// ---- Tables with few rules

bool LooksHalfRuled(const Attempt& attempt, const ColorHistogram& histogram, const KeyBitmap& picture) {
  // Used for the section's own picture in the lite edition and for the finer picture afterwards,
  // so histogram and picture must belong together and are passed in as a pair.
  return GridTestIfInked(histogram, picture, attempt.context().options.reduced_analysis, attempt.edition()) ||
         SectionLooksLikeStripedTable(attempt.section, histogram, picture);
}

Worth MayBeHalfRuledTable(const Attempt& attempt) {
  const KeyBitmap picture = attempt.picture();
  // Ruled opposite edges or a table of ruled rows settle the matter in both editions.
  if (FindRuledOppositeEdges(picture, /*lenient=*/false) || IsRuledRowsTable(attempt)) return Worth::kTry;
  constexpr Editions kTrustsPlainPicture = kLiteOnly;
  // Only the lite edition may decide on the plain picture. The full edition falls through to the
  // finer one, provided that some line has enough rule pixels to make it worthwhile.
  const bool is_sure = kTrustsPlainPicture[attempt.edition()] &&
                       (LooksHalfRuled(attempt, attempt.histogram(), picture) ||
                        CountRuledSidePairs(attempt.histogram(), picture, /*many_runs=*/false) > 0);
  if (is_sure) return Worth::kTry;
  return MayHaveRulesOfTable(attempt) ? Worth::kLookFiner : Worth::kSkip;
}

bool StillLooksHalfRuled(const Attempt& attempt, const ColorHistogram& histogram, const KeyBitmap& picture) {
  // Any of the three signs keeps the section. The count of side pairs goes by the histogram of the
  // section even here, while the other two take the finer one.
  return LooksHalfRuled(attempt, histogram, picture) ||
         CountRuledSidePairs(attempt.histogram(), picture, /*many_runs=*/true) > 0 ||
         ShadedLayerWithParallelRules(histogram, picture);
}

// A single rule pixel is enough. MayBeOpenTable falls back on this in the lite edition.
Worth MayHoldRules(const Attempt& attempt) {
  const KeyBitmap drawing = attempt.drawing();
  return TryIf(drawing.Any<IsRulePixel>(drawing.Bounds()));
}

Worth MayBeSheetMusic(const Attempt& attempt) {
  constexpr Editions kLooksFiner = kFullOnly;
  // The full edition asks for the finer picture without any pretest, so there StillLooksLikeMusic
  // alone decides. The lite edition settles it here and never gets that far.
  if (kLooksFiner[attempt.edition()]) return Worth::kLookFiner;
  return TryIf(SheetMusicPreTest(attempt.histogram(), attempt.picture()));
}

bool StillLooksLikeMusic(const Attempt&, const ColorHistogram& histogram, const KeyBitmap& picture) {
  return SheetMusicPreTest(histogram, picture);
}

// ---- Tables without rules

// Whether a detection step has named the section, or what it was lifted off, as one.
bool IsMarkedBorderlessTable(const CJXQDFLR_StructureElement& section) {
  // The mark on the section itself counts whatever its type. Marks further out count only along an
  // unbroken chain of grounds, which the loop climbs.
  if (HasCode(section, attr::kDecoration, Decoration::kBorderlessTable)) return true;
  const CJXQDFLR_StructureElement* part = &section;
  for (const CJXQDFLR_StructureElement* whole = part->GetOwner(); whole; whole = whole->GetOwner()) {
    // Captures `part` by reference, so at each step it compares with the level just climbed from
    // and not with the section.
    const auto is_part_or_ground = [&](const CJXQDFLR_StructureElement* child) {
      return child == part || child->Is(StructureType::kFigure);
    };
    // The climb goes on only while `part` is a group in a ground whose other children are all
    // figures. If a group lies in a marked ground beside two figures, the ground's mark holds for
    // it. With a paragraph as a third neighbour the mark may mean more than this group, and the
    // answer is no.
    if (!part->Is(StructureType::kGroup) || !HasCode(*whole, attr::kLRMode, LRMode::kBackground) ||
        whole->IsLeaf() || !std::ranges::all_of(Children(*whole), is_part_or_ground)) {
      return false;
    }
    if (HasCode(*whole, attr::kDecoration, Decoration::kBorderlessTable)) return true;
    part = whole;
  }
  return false;
}

Worth IsNamedTable(const Attempt& attempt) { return TryIf(IsMarkedBorderlessTable(attempt.section)); }

// The caller is told of such a table.
bool TakeNamedTable(Attempt& attempt) {
  // The mark is set only after the generator has succeeded, so a section that it declines goes on
  // to the next row unmarked.
  if (!CJXQDFLR_BorderlessTableGenerator::Run(attempt)) return false;
  MarkDetected(attempt.section);
  return true;
}

// A table of numbers that nothing but its text shows. Cells hold none.
Worth MayBeOpenTable(const Attempt& attempt) {
  // Starts at the section itself and climbs to the root, so a section deep inside a cell is
  // skipped too.
  for (const CJXQDFLR_StructureElement* outer = &attempt.section; outer; outer = outer->GetOwner()) {
    if (outer->Is(StructureType::kTableCell)) return Worth::kSkip;
  }
  // Named tables are left to the rows made for them further down the list.
  if (IsMarkedBorderlessTable(attempt.section)) return Worth::kSkip;
  constexpr Editions kNeedsNoRule = kFullOnly;
  return kNeedsNoRule[attempt.edition()] ? Worth::kTry : MayHoldRules(attempt);
}

// ---- The others

Worth MayBeFlowDiagram(const Attempt& attempt) {
  // A least side of 0 lets every picture through in the full edition. In the lite one, a picture 3
  // pixels high is dropped before its histogram is looked at.
  constexpr PerEdition<int> kLeastSide{.full = 0, .lite = 4};
  const KeyBitmap picture = attempt.picture();
  return TryIf(std::min(picture.width(), picture.height()) >= kLeastSide[attempt.edition()] &&
               DiagramPreTest(attempt.histogram(), attempt.edition()) && MayBeJoinedBoxes(attempt));
}

// These generators know best themselves when there is a ground.
Worth AlwaysTry(const Attempt&) { return Worth::kTry; }

Worth IsMostlyGraphics(const Attempt& attempt) { return TryIf(attempt.IsMostlyGraphics()); }

Worth MayHaveColumns(const Attempt& attempt) {
  constexpr Editions kKnowsBorderlessTables = kFullOnly;
  // Columns, cover and split all use this test and stand before the rows for borderless tables.
  // Without this line they could take a named table apart before its own generator sees it.
  if (kKnowsBorderlessTables[attempt.edition()] && IsMarkedBorderlessTable(attempt.section))
    return Worth::kSkip;
  return TryIf(HistogramHasLineArtOrMix(attempt.histogram()) ||
               TextHeavyNonGrid(attempt.histogram(), attempt.picture()));
}

// Whether links and markup alone cover as much as the whole section, which has text.
bool AnnotationsSpanTextRegion(const Attempt& attempt) {
  // Links and markup are collected apart from the rest, and text is only noted. Without either
  // there is nothing to compare, and nothing is rendered.
  ElementList annotations;
  bool has_text = false;
  for (CJXQDFLR_ContentElement* element : attempt.elements()) {
    has_text |= element->IsText();
    if (element->IsAnnotation()) annotations.push_back(element);
  }
  if (!has_text || annotations.empty()) return false;
  const TrimmedBitmap covered = RenderElementsToTrimmedBitmap(attempt.recipe.canvas->grid, annotations);
  // Compares outer sizes, not the ink within: two links in opposite corners span the section as
  // well as one that fills it.
  return covered && covered.bitmap->width() == attempt.picture().width() &&
         covered.bitmap->height() == attempt.picture().height();
}

Worth MayBeText(const Attempt& attempt) {
  const ElementSpan elements = attempt.elements();
  const auto has_parts = [](const CJXQDFLR_ContentElement* element) { return HasPathOrImageParts(*element); };
  // No element is text, yet one of them has path or image parts. Such a section is tried whatever
  // its histogram says. An empty section doesn't qualify, since none of its elements has parts.
  const bool only_recognised_text = std::ranges::none_of(elements, &CJXQDFLR_ContentElement::IsText) &&
                                    std::ranges::any_of(elements, has_parts);
  return TryIf(only_recognised_text || AnnotationsSpanTextRegion(attempt) ||
               TextSectionPreTest(attempt.histogram()));
}

// Lenient because this is the last row: nothing after it would take what it skips.
Worth MayBeFigure(const Attempt& attempt) {
  return TryIf(FigurePreTest(attempt.histogram(), /*lenient=*/true));
}

// ---- The cascade: from the most specific kind to the most general

using enum InFullEdition;
using Lite = InLiteEdition;
namespace Grounds = CJXQDFLR_Background2Generator;
namespace Columns = CJXQDFLR_ColumnSectGenerator_Dispatcher;

// The order is part of the logic. A cut that frees a table from its surroundings stands before the
// generator for the table alone, as with open tables and ruled rows, and stores kColumn because it
// divides the section. A row whose test can answer kLookFiner needs the last entry, which is null
// by default; here these are sheet music, shaded, half-shaded and half-ruled tables. An entry that
// moves up can take sections from all those it passes.
constexpr GeneratorRow kGenerators[] = {
    {"running heads", LRMode::kNone, kOutsideDrawings, Lite::kAlways, MayHaveRunningHead,
     CJXQDFLR_HeaderFooterGenerator::Run},
    {"sheet music", LRMode::kSheetMusic, kOutsideDrawings, Lite::kForPage, MayBeSheetMusic,
     CJXQDFLR_SheetMusicGenerator::Run, StillLooksLikeMusic},
    {"boxes joined by lines", LRMode::kDiagram, kOutsideDrawings, Lite::kForPage, AlwaysTry,
     CJXQDFLR_JoinedBoxesGenerator::Run},
    {"ruled table", LRMode::kBordered, kOutsideDrawings, Lite::kForPage, MayBeRuledTable,
     CJXQDFLR_BorderGenerator::Run},
    {"shaded table", LRMode::kBackgroundTable, kOutsideDrawings, Lite::kForPage, MayBeShadedTable,
     CJXQDFLR_BackgroundTableGenerator::Run, StillLooksShaded},
    {"striped table between other things", LRMode::kColumn, kOutsideDrawings, Lite::kForPage, MayHoldStripes,
     StripedTableCut::Run},
    {"half-shaded table", LRMode::kBackgroundHalfTable, kOutsideDrawings, Lite::kForPage,
     MayBeHalfShadedTable, CJXQDFLR_BackgroundHalfTableGenerator::Run, StillLooksHalfShaded},
    {"flow diagram", LRMode::kDiagram, kOutsideDrawings, Lite::kForPage, MayBeFlowDiagram,
     CJXQDFLR_FlowDiagramGenerator::Run},
    {"ground", LRMode::kBackground, kAlways, Lite::kForPageAndText, AlwaysTry,
     CJXQDFLR_BackgroundGenerator::Run},
    {"open table between other things", LRMode::kColumn, kOutsideDrawings, Lite::kForPage, MayBeOpenTable,
     OpenTableCut::Run},
    {"open table", LRMode::kDetected, kOutsideDrawings, Lite::kForPage, MayBeOpenTable,
     OpenTableGenerator::Run},
    {"table with ruled rows between other things", LRMode::kColumn, kOutsideDrawings, Lite::kForPage,
     MayHoldRules, RuledRowsCut::Run},
    {"half-ruled table", LRMode::kHalfTable, kOutsideDrawings, Lite::kForPage, MayBeHalfRuledTable,
     CJXQDFLR_BorderHalfTableGenerator::Run, StillLooksHalfRuled},
    {"columns", LRMode::kColumn, kAlways, Lite::kAlways, MayHaveColumns, Columns::Run},
    {"cover over columns", LRMode::kCover, kAlways, Lite::kNever, MayHaveColumns,
     CJXQDFLR_ColumnCoverGenerator::Run},
    {"split", LRMode::kSplit, kAlways, Lite::kNever, MayHaveColumns, CJXQDFLR_SplitGenerator::Run},
    {"borderless table", LRMode::kDetected, kOutsideDrawings, Lite::kNever, IsNamedTable, TakeNamedTable},
    {"columns of a borderless table", LRMode::kColumn, kOutsideDrawings, Lite::kNever, IsNamedTable,
     Columns::Run},
    {"detected objects", LRMode::kBackground, kAlways, Lite::kForPage, AlwaysTry,
     Grounds::TrySplitDetectedObjects},
    {"lone graphics", LRMode::kBackground, kAlways, Lite::kForPage, AlwaysTry, Grounds::TryWholeBackground},
    {"layers of graphics", LRMode::kBackground, kAlways, Lite::kForPage, IsMostlyGraphics,
     Grounds::TryLayeredBackground},
    {"picture under content", LRMode::kBackground, kAlways, Lite::kForPage, AlwaysTry,
     Grounds::TryImageBackground},
    {"framed panel", LRMode::kBackground, kAlways, Lite::kForPage, AlwaysTry, Grounds::TryFrameBackground},
    {"running text", LRMode::kSection, kAlways, Lite::kForPageAndText, MayBeText,
     RunGenerator<CJXQDFLR_TextSectionGenerator>},
    {"figure", LRMode::kFigure, kAlways, Lite::kForPageAndText, MayBeFigure,
     RunGenerator<CJXQDFLR_FigureGenerator>},
};

}  // namespace

// The array is static, so the span stays valid for the whole run.
std::span<const GeneratorRow> GeneratorRows() { return kGenerators; }

}  // namespace layout
