/*
 * Judges whether the band cut off at the top of a page is something other than a running head,
 * using sizes, boxes, colours and pixels. The public tests read the facts of one band and change
 * nothing, so their order does not matter to the results; true speaks against a running head. Most
 * of them weigh the band's elements against the contents of the search. IsSpreadTextBand starts
 * from pixel rows instead and turns the rows below the band back into elements. Boxes have y
 * growing upwards, while bitmap rows count downwards.
 */
#include "layout/generators/header_footer/header_vetoes.h"

#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/scans/bitmap_runs.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/generators/header_footer/band_elements.h"
#include "layout/generators/header_footer/body_content.h"
#include "layout/generators/tables/half_ruled/ruled_rows.h"

namespace layout {
namespace {

ElementList TextsOf(ElementSpan elements) {
  ElementList texts;
  std::ranges::copy_if(elements, std::back_inserter(texts), &CJXQDFLR_ContentElement::IsText);
  return texts;
}

// The lowest 16 bits hold green and blue, and both must be zero; alpha is ignored. 0xFFC00000
// passes, 0xFFC00001 does not, and neither does black, whose red is 0.
bool IsPureRed(Argb color) { return (color >> 16 & 0xFF) >= 5 && (color & 0xFFFF) == 0; }

// All colours that are painted, and there is one.
bool AreAllRed(std::span<const std::optional<Argb>> colors) {
  // Stays false for an empty list and for one with only unset entries, so that a band without any
  // known colour is not taken for red.
  bool any = false;
  for (const std::optional<Argb>& color : colors) {
    if (color && !IsPureRed(*color)) return false;
    any |= color.has_value();
  }
  return any;
}

// What the characters cover of the line.
CJXQDFLR_RangeList CollectCharacterRuns(ElementSpan elements) {
  CJXQDFLR_RangeList runs;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const auto* text = AsTextElement(element);
    if (!text) continue;
    const CJXQDFLR_IntRange range = text->GetCharIntRange();
    // Takes each character's own extent instead of the element's box, so that a wide gap within a
    // single text element can show up as well.
    for (int i = range.begin; i < range.end; ++i) runs.InsertRange(text->GetCharBBox(i).Horizontal());
  }
  return runs;
}

// From the band down through the next rows with content.
CJXQDFLR_IntRange NextLinesBelow(const KeyBitmap& bitmap, int first, int rows) {
  int row = first;
  // Rows without ink are passed over but stay in the range. With `rows` = 3 and ink at offsets 1,
  // 2, 4 and 6, the fourth inked row stops the loop and the result is {first, first + 6}. The
  // range is empty if `first` is already at the bitmap's height.
  for (int inked = 0; row < bitmap.height(); ++row) {
    const PixelRect line = bitmap.Line(Axis::X, row);
    inked += bitmap.Any<IsTextPixel>(line) || bitmap.Any<IsGraphicPixel>(line);
    if (inked > rows) break;
  }
  return {first, row};
}

}  // namespace

float TypicalFontSize(ElementSpan elements) {
  // A missing size becomes 0 and then the default, as does NaN, which fails the comparison too.
  // Callers can compare the result without asking whether there was any text.
  const float size = MeanFontSize(elements).value_or(0);
  return size > 0 ? size : kDefaultFontSize;
}

bool IsHeaderTitleLike(const BandFacts& band, bool low_too) {
  constexpr int kLow = 5;  // pixels
  constexpr float kClearlyLarger = 1.35f, kWholeWidth = 0.95f;
  constexpr float kMuchLarger = 1.6f;  // for a single line, as most running heads are
  // A band without rows counts as low too.
  const bool is_low = !low_too && (!band.rows.HasLength() || band.rows.Length() < kLow);
  const ElementList& body = band.search.contents;
  // With body text of 10 points a low band needs about 16 points to go on, any other about 13.5.
  if ((is_low ? kMuchLarger : kClearlyLarger) * TypicalFontSize(body) > TypicalFontSize(band.elements))
    return false;

  // A running head stands above a double rule, however large it is.
  const float width = BoxOf(body).Width();
  CJXQDFLR_Rect rules, others;
  int rule_count = 0, other_count = 0;
  for (const CJXQDFLR_ContentElement* element : band.elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    const bool is_rule = element->IsPath() && box.Width() >= kWholeWidth * width && box.IsRuleLike();
    (is_rule ? rules : others).Union(box);
    ++(is_rule ? rule_count : other_count);
  }
  // The bottom of all the rest lies above the top of the upper rule, so nothing stands between or
  // below the two. One rule, three rules or a text between them leave the band a title.
  return !(rule_count == 2 && other_count > 0 && others.bottom > rules.top);
}

bool IsRuledLikeSections(const BandFacts& band) {
  constexpr float kSame = 1, kMargin = 0.15f;  // points; of the page's height
  constexpr float kFarApart = 6 * kDefaultFontSize;
  const auto is_rule = [](const CJXQDFLR_ContentElement* element) {
    return element->IsPath() && BoxOf(*element).IsRuleLike();
  };
  // Only the first rule of the band is compared with those of the page.
  const auto own = std::ranges::find_if(band.elements, is_rule);
  if (own == band.elements.end()) return false;
  const CJXQDFLR_Rect rule = BoxOf(**own), page = band.search.context().GetPageRect();
  const float margin = kMargin * page.Height();
  std::vector<float> places{rule.bottom};
  bool has_like = false;
  for (const CJXQDFLR_ContentElement* element : band.search.contents) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    // The band's own rule is in `places` already. Entered twice it would have a neighbour at
    // distance 0, and the test at the end would fail.
    if (element == *own || !is_rule(element)) continue;
    places.push_back(box.bottom);
    // Every rule goes into `places`, but only one with the same ends and thickness counts as
    // alike, and only away from the page's edges: on a page 800 points high, between 120 and 680.
    has_like |= box.bottom > page.bottom + margin && box.top < page.top - margin &&
                std::fabs(box.left - rule.left) < kSame && std::fabs(box.right - rule.right) < kSame &&
                std::fabs(box.Height() - rule.Height()) < kSame;
  }
  std::ranges::sort(places);
  // The places must be sorted here, since only neighbours are compared. One pair closer than six
  // default font sizes is enough to refuse, even if neither of the two resembles the band's rule.
  return has_like && std::ranges::adjacent_find(places, [](float lower, float upper) {
                       return upper - lower < kFarApart;
                     }) == places.end();
}

bool IsRedMastheadBand(const BandFacts& band) {
  constexpr float kWholeWidth = 0.9f, kMostOfHeight = 0.6f, kSameSize = 0.5f, kLarge = 20;
  ElementList texts, paths;
  for (CJXQDFLR_ContentElement* element : band.elements) {
    if (element->IsText()) texts.push_back(element);
    if (element->IsPath()) paths.push_back(element);
  }
  if (texts.empty() || paths.empty()) return false;
  const CJXQDFLR_Rect all = BoxOf(band.elements), text_box = BoxOf(texts), path_box = BoxOf(paths);
  // The paths must span nearly the whole band, the texts must fill most of its height, and the
  // middle of the paths must not lie above that of the texts.
  if (kWholeWidth * all.Width() > path_box.Width() || kMostOfHeight * all.Height() > text_box.Height() ||
      path_box.Vertical().Center() > text_box.Vertical().Center()) {
    return false;
  }
  const std::vector<float> sizes = CollectElementFontSizes(texts);
  if (sizes.empty()) return false;
  const auto [smallest, largest] = std::ranges::minmax(sizes);
  float mean = 0;
  for (const float size : sizes) mean += size / static_cast<float>(sizes.size());
  // All sizes must lie within half a point of each other, with a mean of at least 20. A name with
  // a smaller line beside it fails.
  if (largest - smallest > kSameSize || mean < kLarge) return false;

  std::vector<std::optional<Argb>> text_colors, rule_colors;
  for (const CJXQDFLR_ContentElement* text : texts) {
    text_colors.push_back(GetTextFillColor(*text->link()));
    if (IsTextStrokeRenderMode(*text->link())) text_colors.push_back(GetTextStrokeColor(*text->link()));
  }
  for (const CJXQDFLR_ContentElement* element : paths) {
    // A path that is only stroked has a fill colour too, which nobody sees.
    const auto* path = AsPathElement(element);
    if (path->IsFilledPath()) rule_colors.push_back(GetPathFillColor(*path->link()));
    if (path->IsStrokedPath()) rule_colors.push_back(GetPathStrokeColor(*path->link()));
  }
  // Paths that are neither filled nor stroked add no colour. If there are no others, the list is
  // empty and the answer is false.
  return AreAllRed(text_colors) && AreAllRed(rule_colors);
}

bool IsEndOfText(const BandFacts& band) {
  constexpr float kSmaller = 0.95f, kFull = 0.85f, kWideGap = 2.5f;
  constexpr size_t kMaxLines = 3, kLetterhead = 5;
  const std::vector<ElementList> lines = GroupElementsIntoLines(band.elements);
  // Five lines or more decide at once, without a look at sizes or body. Four lines do so below
  // only if their text is about as large as the body's; two or three also need a full line among
  // them.
  if (lines.size() >= kLetterhead) return true;
  const ElementList body = TextsOf(band.search.contents), texts = TextsOf(band.elements);
  if (lines.size() < 2 || body.empty() || TypicalFontSize(texts) < kSmaller * TypicalFontSize(body))
    return false;
  if (lines.size() > kMaxLines) return true;
  const float size = TypicalFontSize(texts), width = BoxOf(body).Width();
  // With a body 400 points wide and text of 10 points, a full line is wider than 340 and has no
  // gap above 25. The width alone would also accept a head with one text at each end.
  return std::ranges::any_of(lines, [&](const ElementList& line) {
    return BoxOf(line).Width() > kFull * width &&
           !(CollectCharacterRuns(line).ExtremeGap(Extreme::kLargest) > kWideGap * size);
  });
}

bool IsSpreadTextBand(const BandFacts& band) {
  constexpr float kWholeWidth = 0.9f, kVeryWide = 5;
  constexpr int kFewestGaps = 2, kManyAligned = 2, kManyVeryWide = 3;
  constexpr Editions kCountsVeryWide = kFullOnly;
  const KeyBitmap& bitmap = band.bitmap();
  // The rows must lie within the bitmap before its last band row is read below.
  if (!band.rows.HasLength() || !bitmap.Bounds().Rows().Contains(band.rows) || band.elements.empty()) {
    return false;
  }
  // Looks at the very last row of the band, so the band has to end on its rule.
  const int rule =
      FindBitmapRunsInRange(bitmap, Axis::X, band.rows.end - 1, bitmap.Bounds().Columns()).length;
  if (kWholeWidth * static_cast<float>(bitmap.width()) > static_cast<float>(rule)) return false;

  const CJXQDFLR_RangeList runs = CollectCharacterRuns(band.elements);
  const float size = TypicalFontSize(TextsOf(band.elements));
  int gaps = 0;
  // Only gaps wider than the font size count, which leaves out the spaces between words. Two such
  // gaps mean at least three columns.
  for (int i = 0; i < runs.GapCount(); ++i) gaps += runs.GapAt(i).Length() > size;
  if (gaps < kFewestGaps) return false;

  // With few columns only the nearest lines tell: there may be running text below a short table.
  constexpr int kRows = 8, kRowsOfFewColumns = 3;
  const CJXQDFLR_IntRange next_lines =
      NextLinesBelow(bitmap, band.rows.end, gaps > kFewestGaps ? kRows : kRowsOfFewColumns);
  if (!next_lines.HasLength()) return false;
  const ElementList below = CollectBandElements(band.search, next_lines, BandSide::kHeader);
  const CJXQDFLR_RangeList runs_below = CollectCharacterRuns(below);
  // A single run below has no gap that could line up with those of the band.
  if (runs_below.Count() < 2) return false;
  const float size_below = TypicalFontSize(TextsOf(below));

  int aligned = 0, very_wide = 0;
  for (int i = 0; i < runs.GapCount(); ++i) {
    const CJXQDFLR_FloatRange gap = runs.GapAt(i);
    very_wide += gap.Length() > kVeryWide * size;
    if (gap.Length() < size) continue;
    for (int k = 0; k < runs_below.GapCount(); ++k) {
      const CJXQDFLR_FloatRange gap_below = runs_below.GapAt(k);
      if (gap_below.Length() >= size_below && gap.Intersects(gap_below)) {
        ++aligned;
        // One matching gap below is enough; without the break a gap of the band could count
        // several times.
        break;
      }
    }
  }
  // Either three gaps go on below, or the band has just two and both do. Four gaps of which two go
  // on are not enough. The third way, four very wide gaps, is open only to the editions in
  // `kCountsVeryWide`.
  return aligned > kManyAligned || (gaps == kFewestGaps && aligned == gaps) ||
         (kCountsVeryWide[band.edition()] && very_wide > kManyVeryWide);
}

bool HoldsTitlesAboveRules(const BandFacts& band) {
  // Searches the whole section, since the rows of a table lie below the band. A text counts only
  // if its box lies entirely within that of the rows.
  const std::optional<RuledRows> rows = FindRuledRows(GetContentElementsDeep(band.search.section));
  return rows && rows->is_open_above &&
         std::ranges::any_of(band.elements, [&](const CJXQDFLR_ContentElement* element) {
           return element->IsText() && rows->box.Contains(BoxOf(*element));
         });
}

}  // namespace layout
