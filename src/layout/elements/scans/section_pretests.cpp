/*
 * Filters out sections before costlier recognition, mostly by comparing pixel counts from the
 * histogram with fixed shares. The picture adds its size, and for one question a grid test; the
 * question about headers and footers also climbs the structure tree. The functions keep no state
 * and can be asked independently. Shares are computed as floats, and an empty whole gives NaN,
 * which fails the `>=` tests and so answers no without a separate check.
 */
#include "layout/elements/scans/section_pretests.h"

#include "layout/elements/element_access.h"
#include "layout/elements/layers/ruled_boxes.h"

namespace layout {
namespace {

// NaN for nothing of nothing, which passes no test.
float Share(int part, int whole) { return static_cast<float>(part) / static_cast<float>(whole); }

// ---- HeaderFooterPreTest

bool IsCell(const CJXQDFLR_StructureElement& section) {
  // A section with the attribute but with both ranges empty isn't a cell.
  const CellSpan* span = section.FindAttr(attr::kRowColSpan);
  return span && !(span->rows.IsEmpty() && span->columns.IsEmpty());
}

bool LiesOnPageBackground(const CJXQDFLR_StructureElement& section, const CJXQDFLR_StructureElement& root) {
  constexpr float kMostOfPage = 0.85f;
  const CJXQDFLR_StructureElement* layer = section.GetAttr(attr::kBackgroundRef).Get();
  // The foreground reference is a fallback, read when there is no background layer.
  if (!layer) layer = section.GetAttr(attr::kForegroundRef).Get();
  // The layer must enclose the section and cover more than 85% of the root's area.
  return layer && BoxOf(*layer).Contains(BoxOf(section)) &&
         BoxOf(*layer).Area() > kMostOfPage * BoxOf(root).Area();
}

bool IsChartOrStamp(const CJXQDFLR_StructureElement& element) {
  const Decoration kind = element.GetAttr(attr::kDecoration);
  return kind == Decoration::kAxisChart || kind == Decoration::kFlowChart || kind == Decoration::kPieChart ||
         kind == Decoration::kStamp;
}

// It is the page, or what was left of the page when a background, a chart or a stamp was lifted off.
bool StandsForPage(const CJXQDFLR_StructureElement& section) {
  const CJXQDFLR_StructureElement* owner = section.GetOwner();
  // Without an owner, nothing but the root itself qualifies.
  if (!owner) return section.Is(StructureType::kRoot);
  if (!section.Is(StructureType::kGroup)) return false;
  if (owner->Is(StructureType::kRoot)) return true;

  const CJXQDFLR_StructureElement* root = owner->GetOwner();
  // Here the owner is one level below the root at most. A group inside a group needs further
  // evidence, a page-sized layer or a chart or stamp beside it; deeper nesting is refused.
  if (!owner->Is(StructureType::kGroup) || !root || !root->Is(StructureType::kRoot)) return false;
  return LiesOnPageBackground(section, *root) ||
         std::ranges::any_of(Children(*owner), [&](const auto* sibling) {
           return sibling != &section && IsChartOrStamp(*sibling);
         });
}

// ---- DiagramPreTest

bool HasTextAndRulesWithRoom(const ColorHistogram& histogram) {
  constexpr float kMostMarked = 0.85f;
  // At least 15% of the pixels must be unmarked: 150 of 1,000.
  return histogram.CountWhere(IsTextPixel) > 0 && histogram.CountWhere(IsRulePixel) > 0 &&
         histogram.CountWhere(IsMarkedPixel) <= kMostMarked * histogram.total;
}

bool IsSmallLabelledDrawing(const ColorHistogram& histogram) {
  constexpr int kMaxPixels = 10'000;
  constexpr float kMostText = 0.2f, kLeastRules = 0.1f, kMostPainted = 0.55f;  // of all pixels
  constexpr float kLeastTextOfPaint = 0.1f;
  const int text = histogram.CountWhere(IsTextPixel), total = histogram.total;
  // Text is bounded against two wholes. In 8,000 pixels with 4,000 painted, text may take 400 to
  // 1,600, rules need 800, and the paint stays below its limit of 4,400.
  return total <= kMaxPixels && text > 0 && text <= kMostText * total &&
         text >= kLeastTextOfPaint * histogram.colored &&
         histogram.CountWhere(IsRulePixel) >= kLeastRules * total &&
         histogram.colored <= kMostPainted * total;
}

}  // namespace

bool HeaderFooterPreTest(const CJXQDFLR_StructureElement& section, const ColorHistogram& histogram,
                         const KeyBitmap& bitmap) {
  constexpr int kLeastRows = 5;
  // The attribute and tree checks come before the text count; a picture of four rows is too low.
  return !IsCell(section) && StandsForPage(section) && bitmap.height() >= kLeastRows &&
         histogram.CountWithAny(kTextChannel) > 0;
}

bool DiagramPreTest(const ColorHistogram& histogram, Edition edition) {
  // The editions ask different questions: the lite one adds a limit on size and bounds on each
  // kind of paint.
  constexpr PerEdition<bool (*)(const ColorHistogram&)> kTest{.full = HasTextAndRulesWithRoom,
                                                              .lite = IsSmallLabelledDrawing};
  return kTest[edition](histogram);
}

bool BackgroundPreTest(const ColorHistogram& histogram, Edition edition) {
  constexpr float kLeastPainted = 0.6f, kLeastGraphics = 0.8f, kOneOfTwo = 0.4999f;
  if (histogram.total < 2 || Share(histogram.colored, histogram.total) < kLeastPainted) return false;
  // Full measures graphics against the paint, lite against all pixels. With 100 pixels, 70 painted
  // and 60 of them graphic, full gets 0.86 and passes, lite gets 0.6 and fails.
  const PerEdition<int> whole{.full = histogram.colored, .lite = histogram.total};
  // Two pixels can't reach 80% unless both are graphic, so one is enough there. The test for paint
  // has already required both to be painted, since one of two is just 0.5.
  return Share(histogram.CountWithAny(kGraphicChannel), whole[edition]) >=
         (histogram.total == 2 ? kOneOfTwo : kLeastGraphics);
}

bool SheetMusicPreTest(const ColorHistogram& histogram, const KeyBitmap& bitmap) {
  constexpr int kLeastWidth = 10, kLeastHeight = 5;  // pixels
  return histogram.counts.size() >= 3 && HasAllThreeMarks(histogram) && bitmap.width() >= kLeastWidth &&
         bitmap.height() >= kLeastHeight;
}

bool TextSectionPreTest(const ColorHistogram& histogram) {
  constexpr float kLeastTextPerGraphics = 0.25f, kLeastTextAmongRules = 0.03f;
  const int text = histogram.CountWithAny(kTextChannel), graphics = histogram.CountWithAny(kGraphicChannel);
  if (graphics > 0) {
    // Graphics without rules pass even when there is no text. Once rules are present too, text
    // must reach a quarter of the graphics: 10 pixels for 40.
    return histogram.CountWithAny(kRuleChannel) == 0 || Share(text, graphics) >= kLeastTextPerGraphics;
  }
  // One predicate covers both marks, so a colour that meets both conditions is counted once.
  // Adding two separate counts could count it twice.
  const int text_or_rules =
      histogram.CountWhere([](Argb color) { return (color & kTextChannel) != 0 || IsRulePixel(color); });
  // With neither text nor rules this is NaN, and the answer is no.
  return Share(text, text_or_rules) >= kLeastTextAmongRules;
}

bool FigurePreTest(const ColorHistogram& histogram, bool lenient) {
  constexpr float kLeastGraphics = 0.4f;
  if (lenient) return histogram.CountWithAny(kGraphicChannel | kRuleChannel) > 0;
  // The share is of the painted pixels, so blank space around a figure doesn't matter; without
  // paint the answer is no.
  return Share(histogram.CountWithAny(kGraphicChannel), histogram.colored) >= kLeastGraphics;
}

bool HistogramHasLineArtOrMix(const ColorHistogram& histogram) {
  return histogram.CountWithAny(kGraphicChannel) > 0 ||
         (histogram.CountWithAny(kTextChannel) > 0 && histogram.CountWithAny(kRuleChannel) > 0);
}

bool TextHeavyNonGrid(const ColorHistogram& histogram, const KeyBitmap& bitmap) {
  constexpr float kLeastText = 0.4f;
  // The grid test reads the picture, so it runs after the histogram has shown enough text.
  return Share(histogram.CountWithAny(kTextChannel), histogram.colored) >= kLeastText &&
         !SegmentGridTest(bitmap);
}

bool IsAllRuledOrTinted(const ColorHistogram& histogram) {
  // The minimum also keeps out an empty histogram, for which 0 == 0 would hold.
  return histogram.total >= 4 && histogram.CountWithAny(kRuleChannel) == histogram.total;
}

bool HasAllThreeMarks(const ColorHistogram& histogram) {
  // One pixel of each kind is enough; their proportions don't matter here.
  return histogram.CountWhere(IsTextPixel) > 0 && histogram.CountWhere(IsGraphicPixel) > 0 &&
         histogram.CountWhere(IsRulePixel) > 0;
}

}  // namespace layout
