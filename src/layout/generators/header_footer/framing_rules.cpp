/*
 * Finds rules across the section in a small picture of the page and decides whether they part a
 * header or footer from the body. FindRuleRows samples two columns, and its runs let the three
 * tests give up early; each test then looks for a covered row within `margin` of an edge and rules
 * out tables, frames and lined paper. Rows count down from 0 at the top and ranges leave out their
 * end, whereas element boxes have their top above their bottom in value. Only TestFramingRules
 * writes to the search, clearing two flags.
 */
#include "layout/generators/header_footer/framing_rules.h"

#include <map>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/scans/bitmap_runs.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/generators/header_footer/band_elements.h"
#include "layout/generators/header_footer/band_shapes.h"
#include "layout/generators/header_footer/body_content.h"
#include "layout/generators/header_footer/page_numbers.h"
#include "layout/generators/header_footer/thumbnail_rows.h"

namespace layout {
namespace {

constexpr float kMostOfWidth = 0.75f;
constexpr int kThickestRule = 2;  // pixels
constexpr int kFewRowsAbove = 4;  // a header may have a blank row when its rule lies that high

CJXQDFLR_IntRange TopRows(int margin) { return {0, margin}; }
CJXQDFLR_IntRange BottomRows(const KeyBitmap& bitmap, int margin) {
  return {bitmap.height() - margin, bitmap.height()};
}

// The content above a rule is no running head when it leaves a wide gap above the rule.
bool HasBlankRowsAbove(const CJXQDFLR_IntRangeSet& occupied, int rule, int least_gap) {
  // With a least gap of 3 and the rule at row 6, blank rows 2 to 5 count against it. A rule at row
  // 4 or higher up is let off whatever the gap.
  for (int i = 0; i < occupied.GapCount(); ++i) {
    const CJXQDFLR_IntRange gap = occupied.GapAt(i);
    if (gap.Length() >= least_gap && gap.end <= rule && rule > kFewRowsAbove) return true;
  }
  return false;
}

// Mirrors HasBlankRowsAbove for the foot: in a picture of 100 rows, a rule at row 96 or lower is
// let off.
bool HasBlankRowsBelow(const CJXQDFLR_IntRangeSet& occupied, int rule, int least_gap, int height) {
  for (int i = 0; i < occupied.GapCount(); ++i) {
    const CJXQDFLR_IntRange gap = occupied.GapAt(i);
    if (gap.Length() >= least_gap && gap.begin > rule && rule < height - kFewRowsAbove) return true;
  }
  return false;
}

// Whether graphics go on from the rule into the body, over the two rows next to it.
bool GraphicsFollowRule(const KeyBitmap& bitmap, int first_row, int second_row) {
  // Both rows must hold graphics, so a single stray row beside the rule is not enough. Callers
  // check first that the two rows lie within the picture.
  return bitmap.Any<IsGraphicPixel>(bitmap.Line(Axis::X, first_row)) &&
         bitmap.Any<IsGraphicPixel>(bitmap.Line(Axis::X, second_row));
}

// Whether the rule is part of a ruled table. `ruled` are the rows with rules among three: that of the rule,
// and the two that follow in the direction of the scan.
bool IsRulePartOfStructure(const BandSearch& search, const CJXQDFLR_IntRangeSet& ruled, Scan scan) {
  const KeyBitmap& bitmap = search.picture.bitmap;
  // All three rows must be ruled without a break; a rule with nothing ruled next to it cannot open
  // a table.
  if (ruled.Count() != 1 || ruled.At(0).Length() != 3) return false;
  const bool is_down = scan == Scan::kDown;
  const int row = is_down ? ruled.At(0).begin : ruled.At(0).end - 1;
  // The first ruled pixel of the rule's row serves as a seed to find the connected region that the
  // rule belongs to.
  const int column = bitmap.Runs<IsRulePixel>(Axis::X, row).Extent().begin;
  for (const PixelRegion& region : bitmap.Regions<IsRulePixel>()) {
    const auto holds_seed = [&](const PixelRect& run) { return run.Contains(PixelPoint{column, row}); };
    if (std::ranges::none_of(region.runs, holds_seed)) continue;
    PixelRect rest = region.box;
    // The region loses its first row, or its last when the scan goes up. What is left must still
    // be nearly as wide: for a region of 80 pixels, at least 78. A rule with just a short stem
    // fails here, before the grid test.
    rest.height -= 1;
    rest.y += is_down ? 1 : 0;
    if (rest.IsEmpty() || bitmap.BoxAround<IsRulePixel>(rest).width < region.box.width - 2) return false;
    const KeyBitmap part = bitmap.Part(region.box);
    return GridTestIfInked(BuildColorHistogram(part), part, /*lenient=*/false, search.edition());
  }
  return false;
}

// ---- Two rules

// A vertical rule joins the two, or goes on from one of them into the body.
bool HasRulesBetween(const KeyBitmap& bitmap, int top, int bottom) {
  // One column ruled all the way is enough. Otherwise two columns must go on for two rows from the
  // same rule, so a lone mark is tolerated. The caller guarantees that the rows up to two away
  // from each rule exist.
  int from_top = 0, from_bottom = 0;
  for (int column = 0; column < bitmap.width(); ++column) {
    const auto is_ruled = [&](int row) { return IsRulePixel(bitmap.At(column, row)); };
    const PixelRect between{column, top, 1, bottom - top};
    if ((is_ruled(top + 1) || is_ruled(bottom - 1)) && !between.IsEmpty() &&
        bitmap.AllMatch<IsRulePixel>(between)) {
      return true;
    }
    from_top += is_ruled(top + 1) && is_ruled(top + 2);
    from_bottom += is_ruled(bottom - 1) && is_ruled(bottom - 2);
    if (from_top > 1 || from_bottom > 1) return true;
  }
  return false;
}

// TestFramingRules takes the bands at once on kAlone, gives them up on kInSeries, and goes on to
// its tests for tables on kUndecided.
enum class RulePair : uint8_t { kAlone, kUndecided, kInSeries };

// The paths that are rules across the section, by the row of the picture in which they begin.
struct LinePaths {
  // The elements stay with the search; these are plain pointers. The map is ordered by row, which
  // lets CheckRuleLines take the highest and the lowest of the other rules from its two ends.
  CJXQDFLR_ContentElement *top = nullptr, *bottom = nullptr;
  ElementList next_to_top, next_to_bottom;
  std::map<int, ElementList> others;
};

LinePaths FindLinePaths(const BandSearch& search, int top, int bottom) {
  constexpr float kNearlyWhole = 0.9f;
  const SectionThumbnail& picture = search.picture;
  LinePaths lines;
  for (CJXQDFLR_ContentElement* element : search.contents) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    // A path must span nine tenths of the section and be no more than rule-like at a tolerance of
    // two pixels. The negated comparison also drops a width that is not a number.
    if (!element->IsPath() || !(box.Width() >= kNearlyWhole * picture.grid.rect.Width()) ||
        !box.IsRuleLike(2 * search.pixel_size())) {
      continue;
    }
    const std::optional<PixelRect> pixels = picture.PixelBox(box);
    if (!pixels) continue;
    const int row = pixels->y;
    if (row == top) {
      lines.top = element;
    } else if (row == bottom) {
      lines.bottom = element;
    } else if (row == top + 1) {
      lines.next_to_top.push_back(element);
    } else if (row == bottom - 1) {
      lines.next_to_bottom.push_back(element);
    } else {
      lines.others[row].push_back(element);
    }
  }
  return lines;
}

// Whether rules in the next row only make a rule thicker, or double.
bool BelongsToRule(const BandSearch& search, const ElementList& group, const CJXQDFLR_ContentElement& rule,
                   int rule_row, BandSide side) {
  if (group.empty()) return false;
  const CJXQDFLR_Rect box = BoxOf(group), rule_box = BoxOf(rule);
  // The gap runs from the rule towards the body and must lie between zero and one pixel. A group
  // that overlaps the rule has a negative gap and is treated as a separate rule.
  const float gap = side == BandSide::kHeader ? rule_box.bottom - box.top : box.bottom - rule_box.top;
  if (!(box.Height() <= thickest::kFineRule) || !box.IsRuleLike() ||
      !(gap >= 0 && gap <= search.pixel_size()))
    return false;
  const std::optional<PixelRect> pixels = search.picture.PixelBox(box);
  if (!pixels) return false;
  PixelRect with_rule = *pixels;
  // The box is stretched to the rule's row, so text or graphics between the two also keep them
  // apart. A box that reaches beyond the picture is not examined and counts as belonging.
  with_rule.Union({pixels->x, rule_row, pixels->width, 1});
  const KeyBitmap& bitmap = search.picture.bitmap;
  return !bitmap.Bounds().Contains(with_rule) ||
         !(bitmap.Any<IsTextPixel>(with_rule) || bitmap.Any<IsGraphicPixel>(with_rule));
}

// A value of 0 is treated like a missing colour, so that two such paths are never taken for rules
// of the same kind.
std::optional<Argb> ColorKey(const CJXQDFLR_ContentElement& element) {
  const std::optional<Argb> color = GetPathElementArgb(element);
  return color == Argb{0} ? std::nullopt : color;
}

bool HasColor(const ElementList& elements, Argb color) {
  return std::ranges::any_of(
      elements, [&](const CJXQDFLR_ContentElement* element) { return ColorKey(*element) == color; });
}

// Two rules that frame the whole section: are there more like them, as on lined paper?
RulePair CheckRuleLines(const BandSearch& search, int top, int bottom) {
  const KeyBitmap& bitmap = search.picture.bitmap;
  for (int column = 0; column < bitmap.width(); ++column) {
    const BitmapRun run = FindBitmapRunsInRange(bitmap, Axis::Y, column, bitmap.Bounds().Rows());
    // A run almost as long as the distance between the rules may be the side of a frame. With
    // rules at rows 2 and 97, 94 pixels are enough to leave the matter open.
    if (run.length >= bottom - top - 1) return RulePair::kUndecided;
  }
  LinePaths lines = FindLinePaths(search, top, bottom);
  // Covered rows without a matching path give no colour to compare, so the pixels have to decide.
  if (!lines.top || !lines.bottom) return RulePair::kUndecided;
  const auto keep_apart = [&](const ElementList& group, int row) {
    if (!group.empty()) lines.others[row].insert(lines.others[row].end(), group.begin(), group.end());
  };
  // Rules beside the outer two join the others unless they merely thicken them; otherwise the
  // second line of lined paper could go unnoticed.
  if (!BelongsToRule(search, lines.next_to_top, *lines.top, top, BandSide::kHeader)) {
    keep_apart(lines.next_to_top, top + 1);
  }
  if (!BelongsToRule(search, lines.next_to_bottom, *lines.bottom, bottom, BandSide::kFooter)) {
    keep_apart(lines.next_to_bottom, bottom - 1);
  }
  if (lines.others.empty()) return RulePair::kAlone;

  // Only the highest of the other rules is compared with the top one, and the lowest with the
  // bottom one. Black rules at both ends with grey lines between them give kAlone; a black line
  // first among the others gives kInSeries. An unknown colour leaves the question open.
  const std::optional<Argb> top_color = ColorKey(*lines.top), bottom_color = ColorKey(*lines.bottom);
  if (!top_color) return RulePair::kUndecided;
  if (HasColor(lines.others.begin()->second, *top_color)) return RulePair::kInSeries;
  if (!bottom_color) return RulePair::kUndecided;
  return HasColor(lines.others.rbegin()->second, *bottom_color) ? RulePair::kInSeries : RulePair::kAlone;
}

// Rules that go down from a rule make it the edge of a frame.
bool HasRulesBelow(const KeyBitmap& bitmap, int rule) {
  int count = 0;
  for (int column = 0; column < bitmap.width(); ++column)
    count += IsRulePixel(bitmap.At(column, rule + 1)) && IsRulePixel(bitmap.At(column, rule + 2));
  // In a picture 100 pixels wide, 2 to 49 columns count as rules going down. From 50 on, the rows
  // below are more like a thick rule or a filled area.
  return count > 1 && count < bitmap.width() / 2;
}

// ---- The rule of a header, with or without anything at the foot

// Several rules that follow each other below the top one begin a table.
bool OpensRuledBlock(const KeyBitmap& bitmap, int rule, const CJXQDFLR_IntRangeSet& ruled, int margin) {
  const CJXQDFLR_IntRange body{margin, bitmap.height() - margin};
  // Without a row in the body covered for three quarters of its width, there is no block for the
  // rules to lead to.
  if (FindCoveredRow(bitmap, body, kMostOfWidth, Scan::kDown) <= 0) return false;
  // The search starts after the first run of `ruled`, so the thickness of the rule is not counted
  // as a further rule. `ruled` must therefore hold at least one run.
  const CJXQDFLR_IntRangeSet below = CollectRuledRows(bitmap, {ruled.At(0).end, body.end});
  return HasThreeRulesBeforeBlock(bitmap, rule, below, Scan::kDown);
}

// The checks that TestTopRule and TestHeaderRuleOnly share. They read the two rows below the rule,
// so both callers first make sure that `rule + 3` is less than the height.
bool IsHeaderRule(const BandSearch& search, int rule, const CJXQDFLR_IntRangeSet& ruled) {
  const KeyBitmap& bitmap = search.picture.bitmap;
  return !IsRulePartOfStructure(search, ruled, Scan::kDown) && !HasRulesBelow(bitmap, rule) &&
         !RuleUnderTextTest(bitmap, {0, rule + 1}, BandSide::kHeader, search.edition()) &&
         !GraphicsFollowRule(bitmap, rule + 1, rule + 2);
}

// Down to the second row of a rule that is two rows thick at both places.
CJXQDFLR_IntRange HeaderDownToRule(const KeyBitmap& bitmap, int rule, int quarter, int three_quarters) {
  // The run lengths may come from another rule in the same columns, so the next row is tested as
  // well. For a rule at row 5 the header is rows 0 to 5, or 0 to 6 when the rule is thick.
  const bool is_thick =
      quarter > 1 && three_quarters > 1 &&
      FindCoveredRow(bitmap, CJXQDFLR_IntRange::At(rule + 1), kRuleAcross, Scan::kDown) >= 0;
  return {0, rule + (is_thick ? 2 : 1)};
}

}  // namespace

RuleRows FindRuleRows(const KeyBitmap& bitmap) {
  constexpr int kLeastWidth = 4;  // pixels
  // A narrower picture gives empty sets, on which all three tests return nothing. At a width of
  // 100, columns 25 and 75 are sampled.
  if (bitmap.width() < kLeastWidth) return {};
  return {bitmap.Runs<IsRulePixel>(Axis::Y, bitmap.width() / 4),
          bitmap.Runs<IsRulePixel>(Axis::Y, 3 * bitmap.width() / 4)};
}

std::optional<Bands> TestFramingRules(BandSearch& search, int margin, const RuleRows& rules) {
  constexpr int kWideGap = 3;  // pixels
  constexpr float kWholeSection = 0.9f;
  const KeyBitmap& bitmap = search.picture.bitmap;
  const int height = bitmap.height();
  for (const CJXQDFLR_IntRangeSet* rows : {&rules.quarter, &rules.three_quarters}) {
    // Only the first and the last run in each column must be thin, as those are the candidates;
    // thicker runs in between do not matter here.
    if (rows->Count() < 2 || rows->Front().Length() > kThickestRule ||
        rows->Back().Length() > kThickestRule) {
      return std::nullopt;
    }
  }
  const int top = FindCoveredRow(bitmap, TopRows(margin), kRuleAcross, Scan::kDown);
  const int bottom = FindCoveredRow(bitmap, BottomRows(bitmap, margin), kRuleAcross, Scan::kUp);
  // These bounds keep the later reads of two rows below the top rule and two rows above the bottom
  // one inside the picture.
  if (top < 0 || bottom < 0 || top + 3 >= height || bottom < 2) return std::nullopt;

  const std::optional<CJXQDFLR_IntRangeSet> occupied = CollectOccupiedRows(bitmap, margin);
  if (!occupied || occupied->Count() < 2 || HasBlankRowsAbove(*occupied, top, kWideGap) ||
      HasBlankRowsBelow(*occupied, bottom, kWideGap, height) || HasRulesBetween(bitmap, top, bottom)) {
    return std::nullopt;
  }
  // Each band takes in its own rule. With 100 rows and rules at 5 and 94, the header is rows 0 to
  // 5 and the footer rows 94 to 99.
  const Bands bands{.header = {0, top + 1}, .footer = {bottom, height}};
  if (static_cast<float>(bottom - top) > kWholeSection * static_cast<float>(height)) {
    const RulePair pair = CheckRuleLines(search, top, bottom);
    if (pair == RulePair::kInSeries) return std::nullopt;
    if (pair == RulePair::kAlone) {
      // The flags are cleared only on this path, where the page's other rules have been compared;
      // bands accepted further down leave them as they are.
      search.test_header_marks = search.test_footer_marks = false;
      return bands;
    }
  }
  const CJXQDFLR_IntRangeSet top_ruled = CollectRuledRows(bitmap, {top, top + 3});
  const CJXQDFLR_IntRangeSet bottom_ruled = CollectRuledRows(bitmap, {bottom - 2, bottom + 1});
  if (IsRulePartOfStructure(search, top_ruled, Scan::kDown) || GraphicsFollowRule(bitmap, top + 1, top + 2) ||
      IsRulePartOfStructure(search, bottom_ruled, Scan::kUp) ||
      GraphicsFollowRule(bitmap, bottom - 1, bottom - 2)) {
    return std::nullopt;
  }
  // A missing row is below 1, while any row found here is at least `top + 1`. With no widely
  // covered row between the rules, no table block can follow and the bands stand.
  if (FindCoveredRow(bitmap, {top + 1, bottom}, kMostOfWidth, Scan::kDown) < 1) return bands;
  const CJXQDFLR_IntRangeSet between =
      CollectRuledRows(bitmap, {top_ruled.Front().end, bottom_ruled.Back().begin});
  // Looks from both ends, since a table may start at the top rule or end at the bottom one.
  const bool begins_table = HasThreeRulesBeforeBlock(bitmap, top, between, Scan::kDown) ||
                            HasThreeRulesBeforeBlock(bitmap, bottom, between, Scan::kUp);
  return begins_table ? std::nullopt : std::optional(bands);
}

std::optional<Bands> TestTopRule(const BandSearch& search, int margin, const RuleRows& rules) {
  constexpr int kGap = 2;  // pixels
  const KeyBitmap& bitmap = search.picture.bitmap;
  // The largest run in each column counts, so one run thicker than two pixels anywhere down the
  // page rejects it, even far below the header.
  const int quarter = rules.quarter.ExtremeLength(Extreme::kLargest);
  const int three_quarters = rules.three_quarters.ExtremeLength(Extreme::kLargest);
  if (rules.quarter.IsEmpty() || rules.three_quarters.IsEmpty() ||
      std::max(quarter, three_quarters) > kThickestRule) {
    return std::nullopt;
  }
  const int rule = FindCoveredRow(bitmap, TopRows(margin), kRuleAcross, Scan::kDown);
  if (rule < 0 || rule + 3 >= bitmap.height() ||
      FindCoveredRow(bitmap, BottomRows(bitmap, margin), kRuleAcross, Scan::kUp) >= 0) {
    return std::nullopt;
  }
  const std::optional<CJXQDFLR_IntRangeSet> occupied = CollectOccupiedRows(bitmap, margin);
  const CJXQDFLR_IntRangeSet ruled = CollectRuledRows(bitmap, {rule, rule + 3});
  if (!occupied || HasBlankRowsAbove(*occupied, rule, kGap) || !IsHeaderRule(search, rule, ruled) ||
      OpensRuledBlock(bitmap, rule, ruled, margin)) {
    return std::nullopt;
  }
  const std::optional<ElementList> number =
      FindPageNumberAtBottom(search.contents, search.Frame(), search.pixel_size());
  if (!number) return std::nullopt;
  const std::optional<PixelRect> place = search.picture.PixelBox(BoxOf(*number));
  // When the number's box has no place in the picture, the last row stands in for it, so that the
  // footer is not empty.
  return Bands{.header = HeaderDownToRule(bitmap, rule, quarter, three_quarters),
               .footer = place ? place->Rows() : CJXQDFLR_IntRange::At(bitmap.height() - 1)};
}

std::optional<CJXQDFLR_IntRange> TestHeaderRuleOnly(const BandSearch& search, int margin,
                                                    const RuleRows& rules) {
  constexpr int kGap = 2;  // pixels
  const KeyBitmap& bitmap = search.picture.bitmap;
  if (rules.quarter.IsEmpty() || rules.three_quarters.IsEmpty()) return std::nullopt;
  // Unlike in TestTopRule, only the first run of each column is measured, so thick runs further
  // down do no harm.
  const int quarter = rules.quarter.Front().Length(), three_quarters = rules.three_quarters.Front().Length();
  if (std::max(quarter, three_quarters) > kThickestRule) return std::nullopt;
  const int rule = FindCoveredRow(bitmap, TopRows(margin), kRuleAcross, Scan::kDown);
  if (rule < 0 || rule + 3 >= bitmap.height()) return std::nullopt;
  const CJXQDFLR_IntRangeSet ruled = CollectRuledRows(bitmap, {rule, rule + 3});
  if (!IsHeaderRule(search, rule, ruled)) return std::nullopt;
  const std::optional<CJXQDFLR_IntRangeSet> occupied = CollectOccupiedRows(bitmap, margin);
  // Where no occupied rows could be collected, the rule is still accepted; the other two tests
  // give up in that case.
  if (occupied && HasBlankRowsAbove(*occupied, rule, kGap)) return std::nullopt;

  const int bottom = FindCoveredRow(bitmap, BottomRows(bitmap, margin), kRuleAcross, Scan::kUp);
  // A rule near the bottom is allowed only as part of a table that ends there. At row 0 or 1 the
  // three rows needed for that test do not exist, so the header is refused.
  const bool is_of_table =
      bottom >= 2 &&
      IsRulePartOfStructure(search, CollectRuledRows(bitmap, {bottom - 2, bottom + 1}), Scan::kUp);
  if ((bottom >= 0 && !is_of_table) || OpensRuledBlock(bitmap, rule, ruled, margin)) return std::nullopt;
  return HeaderDownToRule(bitmap, rule, quarter, three_quarters);
}

bool ConfirmHeaderBand(const BandSearch& search, CJXQDFLR_IntRange band) {
  const KeyBitmap& bitmap = search.picture.bitmap;
  // The caption test matters only when the band's last row is a rule. The band must not be empty,
  // since that row is `band.end - 1`.
  if (FindCoveredRow(bitmap, CJXQDFLR_IntRange::At(band.end - 1), kRuleAcross, Scan::kDown) < 0) return true;
  const ElementList elements = CollectBandElements(search, band, BandSide::kHeader);
  return elements.empty() || TopLineIsNotTableCaption(elements, search.edition());
}

std::optional<Argb> GetPathElementArgb(const CJXQDFLR_ContentElement& element) {
  const auto* path = AsPathElement(&element);
  if (!path) return std::nullopt;
  if (path->IsStrokedPath()) {
    // When a stroke's colour cannot be read, the fill is tried next; a path with neither gives
    // nothing.
    if (const std::optional<Argb> color = GetPathStrokeColor(*path->link())) return color;
  }
  return path->IsFilledPath() ? GetPathFillColor(*path->link()) : std::nullopt;
}

}  // namespace layout
