/*
 * Tries to split one leaf section into layers for head, body and foot. Run changes how the canvas
 * measures text and calls SetBandsApart, which builds a BandSearch that carries state from step to
 * step. A band is held there either as rows of the picture or as elements already moved out of
 * contents. FindBands lets each step work on what the earlier ones left in contents and in the
 * wanted flags, so the order of its calls matters. If the outermost rows hold just a rule, the
 * search is repeated on the picture without them, and EmitBandLayers then decides the outcome.
 */
#include "layout/generators/header_footer/header_footer_generator.h"

#include <unordered_set>

#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/header_footer/band_elements.h"
#include "layout/generators/header_footer/band_layers.h"
#include "layout/generators/header_footer/band_refinement.h"
#include "layout/generators/header_footer/band_shapes.h"
#include "layout/generators/header_footer/detected_page_numbers.h"
#include "layout/generators/header_footer/footer_checks.h"
#include "layout/generators/header_footer/framing_rules.h"
#include "layout/generators/header_footer/header_vetoes.h"
#include "layout/generators/header_footer/page_numbers.h"
#include "layout/generators/header_footer/painted_first.h"
#include "layout/generators/header_footer/tagged_bands.h"
#include "layout/generators/header_footer/thumbnail_rows.h"
#include "layout/generators/tables/table_region.h"

namespace layout {
namespace {

// ---- Where on the page the section lies

struct PagePlace {
  PixelRect page, section;  // in pixels of the picture, counted from the page's corner; empty if unknown
  int margin = 0;           // rows at either edge in which a band may lie; 0 when the section reaches neither
};

// Clears what cannot be there: a section far from an edge of the page has no band at it.
PagePlace LocateSection(const BandSearch& search, WantedBands& wanted) {
  constexpr PerEdition<float> kEdge{.full = 0.1f, .lite = 0.09f};
  constexpr float kHalfOfPage = 0.55f;
  const CJXQDFLR_Rect page_rect = search.context().GetPageRect();
  const CJXQDFLR_PixelGrid grid{page_rect, search.pixel_size()};
  const std::optional<PixelRect> page = ClipRectToGrid(grid, page_rect);
  const std::optional<PixelRect> section = ClipRectToGrid(grid, search.picture.grid.rect);
  if (!page || !section) return {};

  PagePlace place{.page = *page, .section = *section};
  const auto is_small = [&](int part, int whole) {
    return static_cast<float>(part) < kHalfOfPage * static_cast<float>(whole);
  };
  // Small in both directions means a fragment of the page, and margin stays 0. One small side is
  // not enough: a narrow column that runs down the page goes on.
  if (is_small(section->width, page->width) && is_small(section->height, page->height)) return place;
  // On a page of 200 rows the margin is 20 rows in Full and 18 in Lite. With 20, a header stays
  // wanted if the section begins above row 40, and a footer if it ends below row 160. The floor of
  // 2 keeps a margin on very coarse pictures.
  const int margin =
      std::max(2, static_cast<int>(kEdge[search.edition()] * static_cast<float>(page->height)));
  wanted.header &= section->y < 2 * margin;
  wanted.footer &= section->Rows().end > page->height - 2 * margin;
  if (wanted.header || wanted.footer) place.margin = margin;
  return place;
}

// The root passes whatever its box. Other sections must be taller than 0.55 of the page, about 463
// on a page 842 high, before two ruled bands are believed.
bool IsTallOnPage(const BandSearch& search) {
  constexpr float kHalfOfPage = 0.55f;
  return IsRootStructureElement(search.section) ||
         BoxOf(search.section).Height() > kHalfOfPage * search.context().GetPageRect().Height();
}

// The coordinates grow upwards, so a large top is near the head: on a page 842 high it must lie
// above about 652. The height of the section plays no part here, unlike in the test for both
// bands.
bool BeginsNearTopOfPage(const BandSearch& search) {
  constexpr float kUpperPart = 0.775f;
  return IsRootStructureElement(search.section) ||
         BoxOf(search.section).top > kUpperPart * search.context().GetPageRect().Height();
}

// ---- The search, from the surest signs to the vaguest

void FindTaggedBands(BandSearch& search, WantedBands& wanted) {
  constexpr Editions kDoubtsTitles = kFullOnly;
  if (!wanted.header || !wanted.footer) return;
  DetectTaggedHeaderFooter(search, wanted);
  // A header still wanted at this point means that no tagged one was taken, so there is nothing to
  // doubt.
  if (wanted.header || !kDoubtsTitles[search.edition()]) return;
  if (IsHeaderTitleLike({search, BandSide::kHeader, search.header_rows, search.header_elements},
                        /*low_too=*/true)) {
    // A tagged header that looks like a title goes back to the end of the contents, and its rows
    // are cleared with it. The flag is set again so that the later steps look for a header anew,
    // this time without the help of the tag.
    search.contents.insert(search.contents.end(), search.header_elements.begin(),
                           search.header_elements.end());
    search.header_elements.clear();
    search.header_rows = {};
    wanted.header = true;
  }
}

// Sets both bands at once or neither. Rules that frame the body are tried first, a rule at the top
// alone second, and nothing is written to the search until the header has been confirmed, so a
// failure leaves it fit for the next step.
bool FindRuledBands(BandSearch& search, int margin, const RuleRows& rules) {
  if (!IsTallOnPage(search)) return false;
  std::optional<Bands> bands = TestFramingRules(search, margin, rules);
  if (!bands) bands = TestTopRule(search, margin, rules);
  if (!bands || !ConfirmHeaderBand(search, bands->header)) return false;
  search.header_rows = bands->header;
  search.footer_rows = bands->footer;
  return true;
}

// Sets the header alone, so the caller goes on looking for a footer after success.
bool FindRuledHeader(BandSearch& search, int margin, const RuleRows& rules) {
  if (!BeginsNearTopOfPage(search)) return false;
  const std::optional<CJXQDFLR_IntRange> header = TestHeaderRuleOnly(search, margin, rules);
  if (!header || !ConfirmHeaderBand(search, *header)) return false;
  search.header_rows = *header;
  return true;
}

// A number that stands alone in the last row.
bool EndsInLonePageNumber(const BandSearch& search) {
  constexpr float kNarrow = 0.05f;
  constexpr Editions kLooksAbove = kFullOnly;
  const KeyBitmap& bitmap = search.picture.bitmap;
  const CJXQDFLR_IntRangeSet runs = bitmap.Runs<IsTextPixel>(Axis::X, bitmap.height() - 1);
  // The last row must be nearly empty and the contents must really hold a page number there. In a
  // picture 100 pixels wide, one or two runs of together at most 4 pixels pass. In one 30 wide the
  // limit is the floor of 2, which leaves a single pixel. The contents are asked last, after the
  // pixel tests.
  return !runs.IsEmpty() && runs.Count() <= 2 &&
         static_cast<float>(runs.TotalLength()) <
             std::max(2.0f, kNarrow * static_cast<float>(bitmap.width())) &&
         !(kLooksAbove[search.edition()] && BottomRunsContinueAbove(bitmap, runs)) &&
         FindPageNumberAtBottom(search.contents, search.Frame(), search.pixel_size());
}

// Rows found by refinement are final here: they are either kept or dropped because of content
// below them. The weaker signs further down are tried when refinement gave no rows.
void FindFooter(BandSearch& search, int margin) {
  RefineBand(search, BandSide::kFooter, margin);
  const KeyBitmap& bitmap = search.picture.bitmap;
  if (search.footer_rows.HasLength()) {
    if (IsContentBelowFooter(search, search.footer_rows)) {
      NoteDecision(search.context(), "content lies below the footer");
      search.footer_rows = {};
    }
    return;
  }
  if (EndsInLonePageNumber(search)) search.footer_rows = CJXQDFLR_IntRange::At(bitmap.height() - 1);
  // A grey pattern settles the matter before the second test is asked. In both cases the rows
  // become an empty range at the lower end, so a lone page number just found is dropped as rows,
  // and a footer then counts only through its elements.
  if (FindGreyPatternFooter(search) || IsTextRuleTextBand(bitmap, search.footer_rows, search.edition())) {
    search.footer_rows = {bitmap.height(), bitmap.height()};
  }
}

// Moves them out of the section's contents, unless there would be nothing left.
bool TakeBand(BandSearch& search, ElementList found, ElementList& band) {
  // On refusal both the contents and the band stay as they were. The sizes can stand for a
  // comparison of the lists because what is passed in was picked from the contents.
  if (found.empty() || found.size() == search.contents.size()) return false;
  // The set holds the elements themselves, not places in the list, so moving the list afterwards
  // does no harm. The elements that remain keep their order.
  const std::unordered_set<const CJXQDFLR_ContentElement*> taken(found.begin(), found.end());
  std::erase_if(search.contents, [&](const auto* element) { return taken.contains(element); });
  band = std::move(found);
  return true;
}

// So close below two columns that no blank row parts it from them. They may end well above the foot of the
// page.
bool TakePageNumberUnderGutter(BandSearch& search) {
  constexpr float kLowerPart = 0.33f;
  const CJXQDFLR_Rect page = search.context().GetPageRect();
  ElementList number = FindPageNumberUnderGutter(search.contents);
  // On a page 842 high that starts at 0, the top of the number may lie at about 278 at most. If
  // none was found the list is empty, and TakeBand refuses it whatever its box. The box is
  // measured before the list is moved away.
  return BoxOf(number).top <= page.bottom + kLowerPart * page.Height() &&
         TakeBand(search, std::move(number), search.footer_elements);
}

// Where the rows of the picture do not tell them from the body: below a short page, or above a long one.
bool TakeBandsWithoutRows(BandSearch& search, const WantedBands& wanted) {
  const CJXQDFLR_Rect page = search.context().GetPageRect();
  PaintedBands painted = FindBandsPaintedFirst(search.contents, page);
  const auto take = [&](BandSide side, ElementList& painted_first, CJXQDFLR_IntRange& rows,
                        ElementList& band) {
    // A band that already has elements, or rows that pass their tests, is left alone. This makes
    // the function fit to run again after the search by rows, filling in just what that has
    // missed.
    if (!band.empty() || (rows.HasLength() && MayBeSetApart(search, side, rows))) return false;
    if (!TakeBand(search, std::move(painted_first), band) &&
        !TakeBand(search, FindPageNumberInMargin(search.contents, page, side), band)) {
      return false;
    }
    // The elements now stand for the band. Rows left from a failed attempt would describe
    // something else.
    rows = {};
    return true;
  };
  // The two sides are taken in separate statements, so success at the foot does not skip the head.
  // The foot goes first and shrinks the contents, which keeps the two from emptying the section
  // together: of 3 elements, a foot of 1 leaves 2, and a head of 2 is then refused.
  const bool has_footer =
      wanted.footer && take(BandSide::kFooter, painted.footer, search.footer_rows, search.footer_elements);
  const bool has_header =
      wanted.header && take(BandSide::kHeader, painted.header, search.header_rows, search.header_elements);
  return has_footer || has_header;
}

// False when the section has no bands to look for. Those that it has are in the search.
bool FindBands(BandSearch& search) {
  constexpr int kMaxRows = 4, kMaxRowsReduced = 5;
  const KeyBitmap& bitmap = search.picture.bitmap;
  const CJXQDFLR_StructureElement* root = GetRootStructureElement(search.section);
  if (!root) return false;
  WantedBands wanted = GetHeaderFooterSearchFlags(*root);
  if (!wanted.header && !wanted.footer) return false;
  FindTaggedBands(search, wanted);
  // This must come before the tests on blank rows, which such a number would fail. The flag is
  // cleared so that no second footer is sought, but its elements still count as a footer further
  // down.
  if (wanted.footer && TakePageNumberUnderGutter(search)) wanted.footer = false;
  const PagePlace place = LocateSection(search, wanted);
  const bool has_tagged = !search.header_elements.empty() || !search.footer_elements.empty();
  const int margin = place.margin;
  // Tagged bands are kept even where the section reaches no edge, since their place was given by
  // the document.
  if (margin == 0 && !has_tagged) return false;

  const RuleRows rules = FindRuleRows(bitmap);
  if (wanted.header && wanted.footer && FindRuledBands(search, margin, rules)) return true;
  const bool has_ruled_header = wanted.header && FindRuledHeader(search, margin, rules);
  if (has_ruled_header) wanted.header = false;

  constexpr Editions kKnowsDetectedNumbers = kFullOnly;
  if (kKnowsDetectedNumbers[search.edition()]) {
    search.page_number_rows = CollectPageNumberRows(search, DetectedPageNumbers(search.context()));
  }
  std::optional<CJXQDFLR_IntRangeSet> occupied = CollectOccupiedRows(bitmap, margin);
  if (!occupied || occupied->IsEmpty()) return false;
  search.row_bands = std::move(*occupied);
  const CJXQDFLR_IntRange first = search.row_bands.Front(), last = search.row_bands.Back();
  // One short band at either end is enough to go on. With a margin of 20, lengths of 25 and 3
  // pass, while 25 and 30 do not. A ruled or tagged band has already been parted from the body, so
  // it needs no blank row.
  if (!has_ruled_header && !has_tagged &&
      (search.row_bands.Count() < 2 || std::min(first.Length(), last.Length()) > margin)) {
    NoteDecision(search.context(), "no blank row parts a band from the body");
    return TakeBandsWithoutRows(search, wanted);
  }
  if (wanted.header && wanted.footer && IsThreeBandPage(search, place.page, place.section, margin)) {
    search.header_rows = first;
    search.footer_rows = last;
    return true;
  }
  // From here on a band may have just a few rows: with a margin of 20 it is 4, or 5 in reduced
  // analysis, and with a margin of 3 it is 3.
  const int most_rows =
      std::min(margin, search.context().options.reduced_analysis ? kMaxRowsReduced : kMaxRows);
  if (wanted.header) {
    RefineBand(search, BandSide::kHeader, most_rows);
    // A refused header is cleared at once, so the step without rows may still try its own
    // candidates for that side.
    if (search.header_rows.HasLength() && !ConfirmHeaderBand(search, search.header_rows)) {
      search.header_rows = {};
    }
  }
  if (wanted.footer) FindFooter(search, most_rows);
  TakeBandsWithoutRows(search, wanted);
  const auto has_band = [&](BandSide side, CJXQDFLR_IntRange rows, const ElementList& band) {
    return !band.empty() || (rows.HasLength() && MayBeSetApart(search, side, rows));
  };
  // Both are worked out before either fallback below. A plain line needs support from the other
  // edge, and a line accepted by the first fallback must not serve as that support for the second.
  const bool has_header = has_band(BandSide::kHeader, search.header_rows, search.header_elements);
  const bool has_footer = has_band(BandSide::kFooter, search.footer_rows, search.footer_elements);
  if (wanted.header && !has_header && IsLineInMargin(search, BandSide::kHeader, has_footer))
    search.header_rows = search.row_bands.Front();
  if (wanted.footer && !has_footer && IsLineInMargin(search, BandSide::kFooter, has_header)) {
    // At the foot the elements are taken directly and the rows emptied, while a header line is
    // left as rows.
    search.footer_rows = {};
    TakeBand(search, CollectBandElements(search, search.row_bands.Back(), BandSide::kFooter),
             search.footer_elements);
  }
  // This says that the search was carried through, not that a band was found. EmitBandLayers has
  // the last word.
  return true;
}

// A rule on the outer side of a head or foot belongs to it, but would end the search: the head is sought
// behind it. Returns the rows that hold nothing but such rules.
struct OuterRules {
  int above = 0, below = 0;
};
OuterRules FindOuterRules(const BandSearch& search) {
  const KeyBitmap& bitmap = search.picture.bitmap;
  // Up to the next row with something else. Without a band the outermost row may yet be a rule.
  const auto rows_of = [&](CJXQDFLR_IntRange band, BandSide side) {
    const bool is_header = side == BandSide::kHeader;
    const Scan scan = is_header ? Scan::kDown : Scan::kUp;
    const int edge = is_header ? 0 : bitmap.height() - 1, step = is_header ? 1 : -1;
    // With no band found, the edge row itself is examined. Unless a rule runs across it, there is
    // nothing to strip on this side.
    if (!band.HasLength()) {
      band = CJXQDFLR_IntRange::At(edge);
      if (FindCoveredRow(bitmap, band, kRuleAcross, scan) < 0) return 0;
    }
    const PixelRect rows = search.picture.Rows(band);
    if (bitmap.Any<IsTextPixel>(rows) || bitmap.Any<IsGraphicPixel>(rows) ||
        !MayBeSetApart(search, side, band)) {  // the edge of a table
      return 0;
    }
    // Counts from the outer side inwards, with the blank rows included. With a rule in row 0,
    // blank rows 1 and 2 and text in row 3, the result is 3. A walk that leaves the picture
    // without meeting text or graphics gives 0, as there is nothing behind the rule to search.
    int count = 0;
    for (int row = is_header ? band.begin : band.end - 1; row >= 0 && row < bitmap.height(); row += step) {
      const PixelRect line = bitmap.Line(Axis::X, row);
      if (bitmap.Any<IsTextPixel>(line) || bitmap.Any<IsGraphicPixel>(line)) return count;
      ++count;
    }
    return 0;
  };
  OuterRules rules;
  // A side whose elements have been taken is settled and is not stripped.
  if (search.header_elements.empty()) rules.above = rows_of(search.header_rows, BandSide::kHeader);
  if (search.footer_elements.empty()) rules.below = rows_of(search.footer_rows, BandSide::kFooter);
  return rules;
}

// The head of a form between two rules: its title among smaller things, such as its number.
bool HoldsTitle(const BandSearch& search) {
  constexpr float kClearlyLarger = 1.35f;
  // With a typical size of 10, type of 14 makes a title and type of 13 does not. A band without
  // text has no sizes and so no title.
  const std::vector<float> sizes =
      CollectElementFontSizes(CollectBandElements(search, search.header_rows, BandSide::kHeader));
  return !sizes.empty() && std::ranges::max(sizes) > kClearlyLarger * TypicalFontSize(search.contents);
}

void FindBandsBehindRules(BandSearch& search, const OuterRules& rules) {
  const SectionThumbnail& picture = search.picture;
  // The inner search sees the same section without the stripped rows. Both its rows and its offset
  // must therefore be shifted by the height of the upper strip, or pixels and page coordinates
  // would no longer agree.
  const PixelRect rest{0, rules.above, picture.width(), picture.height() - rules.above - rules.below};
  if (rest.IsEmpty()) return;
  BandSearch inner{.section = search.section,
                   .picture = {picture.bitmap.Part(rest), picture.grid, picture.offset},
                   .section_pixel_size = search.section_pixel_size,
                   .contents = {},
                   .is_below_rule = rules.above > 0};
  inner.picture.offset.y += rules.above;
  const PixelRect bounds = inner.picture.bitmap.Bounds();
  // Text stays in whatever its pixels are. Other elements stay if they touch the remaining rows,
  // which leaves out the rules in the strips. The frame is measured from what is kept, so it has
  // to follow this step.
  KeepIf(inner.contents = search.contents, [&](const CJXQDFLR_ContentElement* element) {
    const std::optional<PixelRect> pixels = inner.picture.PixelBox(BoxOf(*element));
    return element->IsText() || (pixels && !pixels->Intersection(bounds).IsEmpty());
  });
  inner.frame = BoxOf(inner.contents, Measure::kFontClipped);
  if (!FindBands(inner)) return;
  // With the rules beyond it.
  const auto take = [&](CJXQDFLR_IntRange rows, BandSide side) {
    ElementList band = SplitByBand(inner.picture, inner.contents, rows, side, search.edition()).inside;
    const std::unordered_set<const CJXQDFLR_ContentElement*> within(inner.contents.begin(),
                                                                    inner.contents.end());
    // The stripped rules are recognised by their absence from the inner contents, and the middle
    // of the outer frame decides whether they go with the head or the foot.
    const float middle = search.Frame().Vertical().Center();
    for (CJXQDFLR_ContentElement* element : search.contents) {
      if (!within.contains(element) && (BoxOf(*element).bottom > middle) == (side == BandSide::kHeader))
        band.push_back(element);
    }
    const std::unordered_set<const CJXQDFLR_ContentElement*> taken(band.begin(), band.end());
    std::erase_if(search.contents, [&](const auto* element) { return taken.contains(element); });
    return band;
  };
  // The results are copied only for a side that had a rule stripped. If the inner band fails or
  // holds a title, the outer search keeps what it had, which may be the rule alone.
  if (rules.above > 0 && inner.header_rows.HasLength() &&
      MayBeSetApart(inner, BandSide::kHeader, inner.header_rows) && !HoldsTitle(inner)) {
    // With 3 rows stripped above and an inner header in rows 0 to 2, end excluded, the header
    // becomes rows 0 to 5.
    search.header_rows = {0, inner.header_rows.end + rules.above};
    search.header_elements = take(inner.header_rows, BandSide::kHeader);
  }
  if (rules.below > 0 && inner.footer_rows.HasLength() &&
      MayBeSetApart(inner, BandSide::kFooter, inner.footer_rows)) {
    // The shift is that of the upper strip here too, since inner rows are counted from below it.
    // The band then runs to the end of the picture so that it takes in the lower rule.
    search.footer_rows = {inner.footer_rows.begin + rules.above, picture.height()};
    search.footer_elements = take(inner.footer_rows, BandSide::kFooter);
    search.rows_of_lower_rule = rules.below;
  }
}

bool SetBandsApart(Attempt& attempt) {
  constexpr int kLeastWidth = 5, kLeastHeight = 10;  // pixels
  if (!attempt.section.IsLeaf() || attempt.elements().empty()) return false;
  TableRegion region(attempt, TableKind::kRuled);
  // Below 5 by 10 pixels the section is not searched at all.
  if (!region.PreCheck({.plain = true}) || region.width() < kLeastWidth || region.height() < kLeastHeight) {
    return false;
  }
  // The elements are moved out of the region, so from here on the search holds the one usable
  // list.
  BandSearch search{.section = attempt.section,
                    .picture = {region.picture(), region.grid(), region.offset()},
                    .section_pixel_size = region.section_pixel_size(),
                    .contents = std::move(region.elements)};
  if (!FindBands(search)) return false;
  if (const OuterRules rules = FindOuterRules(search); rules.above + rules.below > 0)
    FindBandsBehindRules(search, rules);
  return EmitBandLayers(attempt, search);
}

}  // namespace

bool CJXQDFLR_HeaderFooterGenerator::Run(Attempt& attempt) {
  // Bands are told apart by the heights of fonts, so accents and descenders do not close a blank row.
  RecipeCanvas& canvas = *attempt.recipe.canvas;
  // The rectangle must be measured anew together with the measure, since the grid has to fit the
  // boxes that it will be filled from. The old values are kept for the way back.
  const Measure measure = std::exchange(canvas.measure, Measure::kFontClipped);
  const CJXQDFLR_Rect rect = std::exchange(canvas.grid.rect, BoxOf(attempt.section, Measure::kFontClipped));
  if (SetBandsApart(attempt)) return true;
  // After a failure the canvas is as it was found. After success the new measure and rectangle
  // stay, as the layers were made with them.
  canvas.measure = measure;
  canvas.grid.rect = rect;
  return false;
}

}  // namespace layout
