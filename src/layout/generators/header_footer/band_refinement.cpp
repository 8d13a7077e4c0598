#include "layout/generators/header_footer/band_refinement.h"

#include "base/numbers.h"
#include "base/text/unicode_classes.h"
#include "layout/basics/range_checks.h"
#include "layout/elements/text_element.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/header_footer/band_elements.h"
#include "layout/generators/header_footer/band_shapes.h"
#include "layout/generators/header_footer/body_content.h"
#include "layout/generators/header_footer/footer_checks.h"
#include "layout/generators/header_footer/header_vetoes.h"
#include "layout/generators/header_footer/page_numbers.h"
#include "layout/generators/header_footer/thumbnail_rows.h"

namespace layout {
namespace {

// A band under test. "Inner" is the side towards the body.
struct BandCandidate {
  const BandSearch& search;
  const BandSide side;
  CJXQDFLR_IntRange band;
  CJXQDFLR_IntRange numbered;        // the rows of a page number that a detection service has named
  bool has_detected_number = false;  // these lie in the band
  bool was_merged = false;           // with the next band, to hold them
  int limit = 0;                     // of its rows

  bool IsHeader() const { return side == BandSide::kHeader; }
  const KeyBitmap& bitmap() const { return search.picture.bitmap; }
  const CJXQDFLR_IntRangeSet& bands() const { return search.row_bands; }
  // Counted inwards from the outermost one; the null range where there is none.
  CJXQDFLR_IntRange BandAt(int index) const {
    return bands().At(IsHeader() ? index : bands().Count() - 1 - index);
  }
  CJXQDFLR_IntRange GapAt(int index) const {
    return bands().GapAt(IsHeader() ? index : bands().GapCount() - 1 - index);
  }
};

CJXQDFLR_IntRange United(CJXQDFLR_IntRange a, CJXQDFLR_IntRange b) {
  a.Union(b);
  return a;
}

// For the observer, in the place of an answer.
std::nullopt_t Refuse(const BandCandidate& candidate, std::string_view reason) {
  NoteDecision(candidate.search.context(), reason);
  return std::nullopt;
}

// An empty band counts as `if_empty` says.
bool HoldsBodyContent(const BandCandidate& candidate, bool if_empty) {
  const ElementList elements = CollectBandElements(candidate.search, candidate.band, candidate.side);
  if (elements.empty()) return if_empty;
  return IsBodyContentBand({candidate.search, candidate.side, candidate.band, elements});
}

bool SectionEndsInPageNumber(const BandSearch& search) {
  return FindPageNumberAtBottom(search.contents, search.Frame(), search.pixel_size()).has_value();
}

void MatchDetectedNumber(BandCandidate& candidate) {
  constexpr float kNearlyAll = 0.9f;
  const CJXQDFLR_IntRange numbered = candidate.numbered;
  if (candidate.band.Contains(numbered)) {
    candidate.has_detected_number = true;
    return;
  }
  const bool meets = candidate.IsHeader() ? IntRangesNearlyOverlap(numbered, candidate.band, kNearlyAll)
                                          : numbered.Intersects(candidate.band);
  if (!meets || candidate.bands().Count() < 2) return;
  const int gap = candidate.GapAt(0).Length();
  const CJXQDFLR_IntRange both = United(candidate.band, candidate.BandAt(1));
  if ((gap == 1 && both.Contains(numbered)) ||
      (candidate.IsHeader() && gap == 2 && numbered.Contains(both))) {
    candidate.band = both;
    candidate.has_detected_number = candidate.was_merged = true;
  }
}

// How many rows the band may have at first.
int MostRows(const BandCandidate& candidate, int margin) {
  constexpr float kHeaderWithNumber = 3, kFooterWithNumber = 2.5f;
  constexpr PerEdition<int> kPlainHeader{.full = 2, .lite = 1};
  if (candidate.has_detected_number) {
    return base::RoundToInt((candidate.IsHeader() ? kHeaderWithNumber : kFooterWithNumber) *
                            static_cast<float>(margin));
  }
  return candidate.IsHeader() ? kPlainHeader[candidate.search.edition()] * margin : margin;
}

// A logo over a rule, which takes more room than a line of text.
bool IsLogoOverRule(const BandCandidate& candidate) {
  constexpr float kMostOfRule = 0.45f;
  const ElementList elements = CollectBandElements(candidate.search, candidate.band, BandSide::kHeader);
  if (elements.size() != 2) return false;
  const auto path = std::ranges::find_if(elements, &CJXQDFLR_ContentElement::IsPath);
  const auto image = std::ranges::find_if(elements, &CJXQDFLR_ContentElement::IsImage);
  if (path == elements.end() || image == elements.end()) return false;
  const CJXQDFLR_Rect rule = BoxOf(**path), logo = BoxOf(**image);
  return logo.Vertical().Center() > rule.Vertical().Center() && kMostOfRule * rule.Width() > logo.Width();
}

// ---- A rule beyond the blank row at which the band ends

// Returns the band to go on with. Mostly that is the band with the rule, which lies in `inner`, the next one.
// Above a low body the rule may stand apart: then it only shows where the band ends, which stays as it was.
// Nothing when the rule tells nothing: the band is judged as one without.
std::optional<CJXQDFLR_IntRange> EndAtOuterRule(const BandCandidate& candidate, CJXQDFLR_IntRange inner,
                                                int rule) {
  constexpr PerEdition<int> kLowBody{.full = 2, .lite = 1};
  const CJXQDFLR_IntRangeSet& bands = candidate.bands();
  const int count = bands.Count();
  const int low = candidate.has_detected_number ? kLowBody[candidate.search.edition()] : 1;
  const bool may_be_apart = inner.Length() <= low &&
                            !(count > 2 && bands.GapAt(count - 3).Length() < bands.GapAt(count - 2).Length());
  const CJXQDFLR_IntRange with_rule = United(candidate.band, CJXQDFLR_IntRange::At(rule));
  if (with_rule.Length() > candidate.limit) return std::nullopt;

  const CJXQDFLR_IntRange beyond =
      candidate.IsHeader() ? CJXQDFLR_IntRange{rule + 1, rule + 3} : CJXQDFLR_IntRange{rule - 2, rule};
  CJXQDFLR_IntRange next;
  for (int i = 0; i < bands.GapCount(); ++i) {
    const CJXQDFLR_IntRange near = bands.At(candidate.IsHeader() ? i + 1 : i);
    if (near.ContainsValue(beyond.end)) next = near;
    if (bands.GapAt(i).Contains(beyond)) return with_rule;
  }
  if (next.HasLength()) {
    const auto [upper, lower] =
        candidate.IsHeader() ? std::pair(with_rule, next) : std::pair(next, with_rule);
    if (IsBandSeparated(candidate.search, upper, lower, with_rule, BandGaps::kAny)) return with_rule;
  }
  return may_be_apart ? std::optional(candidate.band) : std::nullopt;
}

bool IsRuledAcross(const KeyBitmap& bitmap, int row) {
  constexpr float kWholeWidth = 0.98f;
  const PixelRect line = bitmap.Line(Axis::X, row);
  return !bitmap.Any<IsTextPixel>(line) && !bitmap.Any<IsGraphicPixel>(line) &&
         static_cast<float>(bitmap.Count<IsRulePixel>(line)) >
             kWholeWidth * static_cast<float>(bitmap.width());
}

// ---- No rule: the header

bool IsNumberedTitleBelowRule(const BandCandidate& candidate) {
  constexpr int kMostRows = 2;
  return candidate.search.is_below_rule && candidate.band.Length() <= kMostRows &&
         IsNumberedTitle(CollectBandElements(candidate.search, candidate.band, BandSide::kHeader));
}

std::optional<CJXQDFLR_IntRange> FindPlainHeader(const BandCandidate& candidate, CJXQDFLR_IntRange inner) {
  if (HeaderSizeContrastTest(candidate.search, candidate.band, inner) ||
      IsNumberedTitleBelowRule(candidate)) {
    return candidate.band;
  }
  const bool is_numbered =
      candidate.band.Contains(candidate.numbered) && !HoldsBodyContent(candidate, /*if_empty=*/true);
  if (!is_numbered) return Refuse(candidate, "the header has neither a rule nor smaller text");
  return candidate.band;
}

// ---- No rule: the footer

// Whether a band goes on in the one above it: text of the same size, no further off than the next.
bool GoesOnAbove(const BandCandidate& candidate, CJXQDFLR_IntRange above, CJXQDFLR_IntRange next) {
  constexpr float kSameSize = 0.1f, kClearlyWider = 1.1f;
  const int first = std::max(next.begin, next.end - candidate.limit);
  const BandElementStats own = CollectBandStats(candidate.search, candidate.band);
  const BandElementStats second = CollectBandStats(candidate.search, above);
  const BandElementStats third = CollectBandStats(candidate.search, {first, next.end});
  const float gap = std::fabs(own.vertical.Extent().hi - second.vertical.Extent().lo);
  const float next_gap = std::fabs(second.vertical.Extent().hi - third.vertical.Extent().lo);
  return std::fabs(own.text_size - second.text_size) < kSameSize && kClearlyWider * next_gap > gap;
}

// Takes up to two more bands into the footer. Returns how many; nothing when it runs into the body.
std::optional<int> GrowUpwards(BandCandidate& candidate) {
  constexpr int kMaxRows = 6;
  for (int taken = 0; taken < 2; ++taken) {
    candidate.band.Union(candidate.BandAt(taken));
    if (candidate.band.Length() > kMaxRows) return std::nullopt;
    const CJXQDFLR_IntRange above = candidate.BandAt(taken + 1), next = candidate.BandAt(taken + 2);
    if (candidate.GapAt(taken).Length() < 2 && above.IsValid() &&
        !IsBandSeparated(candidate.search, above, candidate.band, candidate.band, BandGaps::kNarrower)) {
      continue;
    }
    if (!next.IsValid()) return taken;
    if (United(candidate.band, above).Length() < kMaxRows) continue;
    if (above.Length() > candidate.band.Length() || !GoesOnAbove(candidate, above, next)) return taken;
  }
  return std::nullopt;
}

// Two texts side by side, one of them in the middle and higher up than the page number beside it.
std::optional<CJXQDFLR_IntRange> FindNumberBesideText(const BandCandidate& candidate,
                                                      const CJXQDFLR_IntRangeSet& runs) {
  const KeyBitmap& bitmap = candidate.bitmap();
  const int width = bitmap.width();
  if (runs.Count() != 2) return std::nullopt;
  const auto middle_of = [](CJXQDFLR_IntRange run) { return run.begin + run.Length() / 2; };
  const auto rows_of = [&](CJXQDFLR_IntRange run) {
    return bitmap
        .Project<IsPaintedPixel>({run.begin, candidate.band.begin, run.Length(), candidate.band.Length()},
                                 Axis::Y)
        .Extent();
  };
  const CJXQDFLR_IntRange left{0, width / 5}, centre{2 * width / 5, 3 * width / 5},
      right{4 * width / 5, width + 1};
  const CJXQDFLR_IntRange first = rows_of(runs.At(0)), second = rows_of(runs.At(1));
  if (first.Contains(second) || second.Contains(first)) return std::nullopt;
  const int first_middle = middle_of(runs.At(0)), second_middle = middle_of(runs.At(1));
  if (left.ContainsValue(first_middle) && centre.ContainsValue(second_middle) && first.Less(second) &&
      SectionEndsInPageNumber(candidate.search)) {
    return second;
  }
  if (centre.ContainsValue(first_middle) && right.ContainsValue(second_middle) && second.Less(first) &&
      SectionEndsInPageNumber(candidate.search)) {
    return first;
  }
  return std::nullopt;
}

bool EndsInFullStop(const CJXQDFLR_TextElement& text) {
  for (int i = text.GetLastCharIndex(); i >= text.GetCharIntRange().begin; --i) {
    const char32_t c = text.GetCharCodePoint(i);
    if (text.GetCharCode(i) == -1 || IsSpaceChar(c)) continue;
    const base::CharClass kind = GetCharClass(c);
    return base::MajorOf(kind) == base::MajorClass::Punctuation && kind != base::CharClass::Connector &&
           kind != base::CharClass::Dash;
  }
  return false;
}

// The last line of a paragraph, or an answer to choose, stands at the left as well.
bool ReadsAsLastLine(const BandCandidate& candidate) {
  constexpr Editions kLooksForChoices = kFullOnly;
  constexpr size_t kMaxElements = 100;  // each look for choices goes through the whole section
  const ElementList elements = CollectBandElements(candidate.search, candidate.band, BandSide::kFooter);
  if (elements.empty()) return false;
  const bool may_be_choices = kLooksForChoices[candidate.search.edition()] && elements.size() <= kMaxElements;
  const CJXQDFLR_Rect all = BoxOf(elements);
  if (!all.HasArea()) return true;
  return std::ranges::any_of(elements, [&](const CJXQDFLR_ContentElement* element) {
    const auto* text = AsTextElement(element);
    if (!text) return false;
    const CJXQDFLR_Rect box = BoxOf(*text);
    return (FloatNearlyEqual(box.right, all.right) && EndsInFullStop(*text)) ||
           (may_be_choices && FloatNearlyEqual(box.left, all.left) && IsChoiceOptionText(*text));
  });
}

// Whether the text stands where footers do: at the left, in the middle or at the right.
bool IsPlacedLikeFooter(const BandCandidate& candidate, CJXQDFLR_IntRange extent, CJXQDFLR_IntRange above) {
  constexpr int kSlack = 2, kNear = 4;  // pixels
  constexpr float kMostOfWidth = 0.8f;
  const KeyBitmap& bitmap = candidate.bitmap();
  const int width = bitmap.width();
  const CJXQDFLR_IntRange left{0, 6 * width / 20}, centre{7 * width / 20, 13 * width / 20},
      right{14 * width / 20, width + 1};
  if (!extent.IsValid()) return false;
  const int middle = (extent.begin + extent.end) / 2;
  if (left.ContainsValue(middle)) {
    if (!left.Contains(extent) && extent.begin > kSlack) return false;
    if (!above.IsValid()) return true;
    const CJXQDFLR_IntRange last_rows{std::max(above.begin, above.end - 2), above.end};
    const int text_above =
        bitmap.Project<IsTextPixel>({0, last_rows.begin, width, last_rows.Length()}, Axis::X)
            .Extent()
            .Length();
    const bool may_go_on = candidate.band.begin - above.end <= kNear ||
                           static_cast<float>(text_above) > kMostOfWidth * static_cast<float>(width);
    return !may_go_on || !ReadsAsLastLine(candidate);
  }
  if (right.ContainsValue(middle)) return right.Contains(extent) || width + 1 - extent.end <= kSlack;
  return centre.ContainsValue(middle) &&
         (centre.Contains(extent) || std::abs((centre.begin + centre.end) / 2 - middle) <= kSlack);
}

std::optional<CJXQDFLR_IntRange> FindPlainFooter(BandCandidate candidate) {
  constexpr float kNarrow = 0.2f;
  constexpr PerEdition<float> kWideWithNumber{.full = 0.5f, .lite = 0.4f};
  constexpr float kWide = 0.4f;
  constexpr int kColumnGap = 10, kWordGap = 3;  // pixels
  const BandSearch& search = candidate.search;
  const KeyBitmap& bitmap = candidate.bitmap();
  const auto width = static_cast<float>(bitmap.width());
  const auto painted_columns = [&] {
    return bitmap.Project<IsPaintedPixel>(search.picture.Rows(candidate.band), Axis::X);
  };
  if (kNarrow * width > static_cast<float>(painted_columns().Extent().Length()) &&
      SectionEndsInPageNumber(search)) {
    return candidate.band;
  }
  const std::optional<int> taken = GrowUpwards(candidate);
  if (!taken) return Refuse(candidate, "the footer runs into the body");
  const CJXQDFLR_IntRange above = candidate.BandAt(*taken + 1);

  if (bitmap.Any<IsTextPixel>(search.picture.Rows(candidate.band))) {
    CJXQDFLR_IntRangeSet runs = painted_columns();
    const CJXQDFLR_IntRange extent = runs.Extent();
    const float wide = candidate.has_detected_number ? kWideWithNumber[search.edition()] : kWide;
    if (runs.ExtremeGap(Extreme::kLargest) >= kColumnGap) {
      runs.MergeCloserThan(kWordGap);
      if (runs.Count() > 2) return Refuse(candidate, "the footer has more than two texts");
      if (const auto number = FindNumberBesideText(candidate, runs)) return number;
    } else if (static_cast<float>(extent.Length()) > wide * width) {
      return Refuse(candidate, "the footer is a long line");
    }
    if (!IsPlacedLikeFooter(candidate, extent, above)) {
      return Refuse(candidate, "the footer is not placed like one");
    }
  }
  if (candidate.band.Contains(candidate.numbered) && !HoldsBodyContent(candidate, /*if_empty=*/true)) {
    return candidate.band;
  }
  if (above.IsValid() &&
      !IsBandSeparated(search, above, candidate.band, candidate.band, BandGaps::kNarrower)) {
    return Refuse(candidate, "the footer is too close to the body");
  }
  return candidate.band;
}

// ---- All together

std::optional<CJXQDFLR_IntRange> FindOuterBand(const BandSearch& search, BandSide side, int margin) {
  constexpr float kHeaderRule = 0.75f, kFooterRule = 0.25f;
  constexpr int kLogoRows = 8, kThin = 2;
  constexpr Editions kKnowsLogos = kFullOnly;
  const KeyBitmap& bitmap = search.picture.bitmap;
  const bool is_header = side == BandSide::kHeader;
  BandCandidate candidate{search, side, is_header ? search.row_bands.Front() : search.row_bands.Back(),
                          is_header ? search.page_number_rows.Front() : search.page_number_rows.Back()};
  MatchDetectedNumber(candidate);
  const int most_rows = MostRows(candidate, margin);
  if (candidate.band.Length() > most_rows) return Refuse(candidate, "the outermost rows hold too much");

  const CJXQDFLR_IntRange inner = candidate.BandAt(candidate.was_merged ? 2 : 1);
  const float ruled = is_header ? kHeaderRule : kFooterRule;
  const Scan scan = is_header ? Scan::kDown : Scan::kUp;
  int rule = FindCoveredRow(bitmap, candidate.band, ruled, scan);
  candidate.limit = margin;
  if (kKnowsLogos[search.edition()] && is_header && rule > 0 && rule == candidate.band.end - 1 &&
      IsLogoOverRule(candidate)) {
    candidate.limit = kLogoRows;
  }
  if (candidate.has_detected_number) candidate.limit = std::max(candidate.limit, most_rows);
  if (candidate.band.Length() > candidate.limit) {
    return Refuse(candidate, "the outermost rows hold too much");
  }

  const auto find_plain = [&] {
    return is_header ? FindPlainHeader(candidate, inner) : FindPlainFooter(candidate);
  };
  if (rule < 0) rule = FindCoveredRow(bitmap, inner, ruled, scan);  // beyond the band
  if (rule < 0) return find_plain();
  if (!candidate.band.ContainsValue(rule)) {
    const std::optional<CJXQDFLR_IntRange> ended = EndAtOuterRule(candidate, inner, rule);
    if (!ended) return find_plain();
    candidate.band = *ended;
  }
  if (IsRuledAcross(bitmap, rule) || rule == candidate.numbered.end) {
    candidate.band = is_header ? CJXQDFLR_IntRange{0, std::min(candidate.band.end, rule + 1)}
                               : CJXQDFLR_IntRange{rule, std::min(candidate.band.end, bitmap.height())};
  }
  const CJXQDFLR_IntRange band = candidate.band;
  const bool ends_in_rule = rule == (is_header ? band.end - 1 : band.begin);
  if (band.Length() > candidate.limit ||
      (!ends_in_rule && band.Length() > kThin && !candidate.has_detected_number)) {
    return Refuse(candidate, "the band does not end in its rule");
  }
  const bool has_evidence = TestCandidateEdge(search, band, side, rule) ||
                            (search.context().options.reduced_analysis && SectionEndsInPageNumber(search)) ||
                            candidate.has_detected_number;
  if (!has_evidence || IsTextRuleTextBand(bitmap, band, search.edition()) ||
      (candidate.has_detected_number && HoldsBodyContent(candidate, /*if_empty=*/false)) ||
      (is_header && !candidate.has_detected_number &&
       RuleUnderTextTest(bitmap, band, BandSide::kHeader, search.edition()))) {
    return Refuse(candidate, "nothing parts the band from the body, or it reads as content");
  }
  return band;
}

}  // namespace

void RefineBand(BandSearch& search, BandSide side, int margin) {
  if (const std::optional<CJXQDFLR_IntRange> band = FindOuterBand(search, side, margin)) {
    (side == BandSide::kHeader ? search.header_rows : search.footer_rows) = *band;
  }
}

bool IsLineInMargin(const BandSearch& search, BandSide side, bool is_page_numbered) {
  constexpr float kMargin = 0.075f;  // of the page's height
  constexpr int kWideGap = 4;        // two lines
  constexpr float kAsLarge = 1.05f, kMostOfWidth = 0.6f;
  const bool is_header = side == BandSide::kHeader;
  const CJXQDFLR_IntRangeSet& bands = search.row_bands;
  if (bands.Count() < 2 || bands.GapAt(is_header ? 0 : bands.GapCount() - 1).Length() < kWideGap)
    return false;
  const CJXQDFLR_IntRange band = is_header ? bands.Front() : bands.Back();
  const ElementList elements = CollectBandElements(search, band, side);
  const CJXQDFLR_Rect page = search.context().GetPageRect(), box = BoxOf(elements);
  const float depth = is_header ? page.top - box.bottom : box.top - page.bottom;
  return !elements.empty() && std::ranges::all_of(elements, &CJXQDFLR_ContentElement::IsText) &&
         GroupElementsIntoLines(elements).size() == 1 && depth < kMargin * page.Height() &&
         (IsNumberedTitle(elements) ||
          (is_page_numbered && box.Width() < kMostOfWidth * BoxOf(search.contents).Width())) &&
         TypicalFontSize(elements) < kAsLarge * TypicalFontSize(search.contents) &&
         !IsBodyContentBand({search, side, band, elements});
}

}  // namespace layout
