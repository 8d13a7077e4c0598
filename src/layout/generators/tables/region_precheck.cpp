// The first look at a region: its elements, and a picture of them in which rules can be told from the rest.

#include <numeric>

#include "layout/elements/layers/thumbnail_color.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/hidden_rules.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/rounded_corners.h"

namespace layout {
namespace {

constexpr float kUsualPixel = kDefaultFontSize;  // of the section's picture, in page units

// How closely the elements are to be looked at, by what the section's own picture shows.
struct SectionColors {
  // Shaded kinds keep these defaults, because ClassifyRecipeColors returns before it sets the
  // other flags for them.
  CJXQDFLR_ThumbnailOptions look{.detail = true, .wide_tolerance = true, .underline_only = true};
  bool has_text = false, text_only = false;
  bool rules_meet_areas = false;  // so some may be hidden
};

// Judges the attempt's existing histogram and picture, since PreCheck calls this before the region
// has a picture of its own. Shaded kinds are simply taken to have text, and nothing is counted for
// them.
SectionColors ClassifyRecipeColors(const TableRegion& region) {
  constexpr float kNearlyAll = 0.9f, kFewRules = 0.08f, kManyRules = 0.15f, kManyRulesOfSmall = 0.45f;
  constexpr int kSmall = 50, kThin = 3;  // in pixels

  SectionColors colors;
  if (IsShadedKind(region.kind)) {
    colors.has_text = true;
    return colors;
  }
  const ColorHistogram& histogram = region.attempt.histogram();
  const KeyBitmap picture = region.attempt.picture();
  const int rules = histogram.CountWhere(IsRulePixel), areas = histogram.CountWhere(IsGraphicPixel);
  const auto total = static_cast<float>(histogram.total);
  colors.has_text = histogram.CountWhere(IsTextPixel) > 0;
  colors.text_only = colors.has_text && rules == 0 && areas == 0;
  colors.rules_meet_areas = histogram.CountWhere(HasRulingAndAreaMark) > 1;

  // Where all is painted, the rules of a table may be gaps between its fills or the edges of one.
  const float many_rules = histogram.total < kSmall ? kManyRulesOfSmall : kManyRules;
  // With 1000 pixels in all, 950 of areas and 100 of rules make no drawing: 950 reaches 900 and
  // 100 stays within 150. With 200 pixels of rules it is a drawing again. Pictures below 50 pixels
  // allow rules a share of 0.45, as a few pixels weigh much there.
  const bool is_drawing =
      static_cast<float>(areas) < kNearlyAll * total || static_cast<float>(rules) > many_rules * total;
  // A picture that counts as a drawing is still analysed in segments if areas fill it wholly and
  // do not form a set of rectangle outlines.
  colors.look.segment_analysis = region.kind == TableKind::kDiagram || !is_drawing ||
                                 (areas >= histogram.total && !IsRectOutlineSet(picture));
  colors.look.text_rules =
      static_cast<float>(rules) <= kFewRules * total && std::min(picture.width(), picture.height()) >= kThin;
  colors.look.box_chars = rules == 0 && areas == 0;
  return colors;
}

// Fine enough to tell rules apart, and coarse enough for a large drawing.
float ChoosePixelSize(float section_pixel, int factor, const CJXQDFLR_Rect& rect, bool has_text) {
  constexpr float kVeryCoarse = 20, kLargestFine = 3675;
  const float large = kLargestFine / static_cast<float>(factor);
  const bool is_small = rect.Width() < large && rect.Height() < large;
  const bool is_large = rect.Width() > large && rect.Height() > large;
  float pixel = section_pixel;
  if (pixel > kVeryCoarse && is_small) pixel = kUsualPixel;
  // Multiplying here cancels the division below, so a large region without text keeps the usual
  // pixel instead of a much bigger bitmap.
  if (!has_text && is_large && FloatNearlyEqual(pixel, kUsualPixel)) pixel *= static_cast<float>(factor);
  return pixel / static_cast<float>(factor);
}

// ---- Drawings of very many strokes, which would make countless rulings

constexpr size_t kFewestOfDenseGroup = 800;

// A compact block of strokes, most of it painted, that is full of rulings: a photograph in vectors, a map.
bool IsDensePathGroup(const TableRegion& region, ElementSpan run) {
  constexpr float kMostOfSide = 0.8f, kLeastPainted = 0.85f, kManyAdjacent = 0.5f, kMostlyRules = 0.6f;
  if (run.size() < kFewestOfDenseGroup) return false;
  PixelRect box;
  for (const CJXQDFLR_ContentElement* element : run) {
    for (const ElementMark& mark : region.marks.Of(*element)) box.Union(mark.place.box);
  }
  const KeyBitmap picture = region.picture();
  // A block that takes up more than 0.8 of either side may be the table itself and is left alone.
  if (static_cast<float>(box.width) > kMostOfSide * static_cast<float>(picture.width()) ||
      static_cast<float>(box.height) > kMostOfSide * static_cast<float>(picture.height())) {
    return false;
  }
  const KeyBitmap part = picture.Part(box);
  const ColorHistogram histogram = BuildColorHistogram(part);
  const auto total = static_cast<float>(histogram.total);
  // The test for zero is needed: in an empty part, 0 < 0 would be false and both share tests would
  // let it pass.
  if (histogram.total == 0 || static_cast<float>(histogram.colored) < kLeastPainted * total ||
      static_cast<float>(histogram.CountWhere(IsGraphicPixel)) < kLeastPainted * total) {
    return false;
  }
  const std::optional<PerAxis<float>> adjacent = AdjacentIndexRatios(FindBitmapLines(part));
  return (adjacent && std::max(adjacent->x, adjacent->y) > kManyAdjacent) ||
         static_cast<float>(histogram.CountWhere(IsRulePixel)) > kMostlyRules * total;
}

// Works on the region's own list, not on elements handed in through the options. With fewer than
// 800 elements no run can be long enough, so the grouping is skipped.
void DemoteDensePathGroups(TableRegion& region) {
  if (region.elements.size() < kFewestOfDenseGroup) return;
  const DrawingRuns drawing = GroupConsecutivePathElements(region.elements);
  if (drawing.all_graphics) return;
  for (const ElementList& run : drawing.runs) {
    if (IsDensePathGroup(region, run)) region.DemoteElementRulings(run);
  }
}

// In a huge drawing, only its long strokes can be rulings.
void ThinOutDensePaths(TableRegion& region, ElementSpan elements) {
  // For 12000 elements, at least 11760 must be plain paths. If all 12000 are, more than 3000 small
  // rules and more than 100 large ones are needed before the small ones and the dots lose their
  // rulings.
  constexpr size_t kHuge = 10000, kManyLarge = 100, kManySmall = 1000;
  constexpr float kNearlyAll = 0.98f, kLeastSmall = 0.25f;
  if (elements.size() < kHuge) return;
  const auto paths = static_cast<float>(std::ranges::count_if(
      elements, [](const CJXQDFLR_ContentElement* element) { return IsPlainPathElement(*element); }));
  if (paths < kNearlyAll * static_cast<float>(elements.size())) return;
  const RulesBySize rules = SplitPathLinesBySize(region);
  if (rules.large.size() <= kManyLarge || rules.small.size() <= kManySmall ||
      static_cast<float>(rules.small.size()) <= kLeastSmall * paths) {
    return;
  }
  region.DemoteElementRulings(rules.small);
  region.DemoteElementRulings(rules.dots);
}

}  // namespace

// Returns false when the section has no usable box, nothing is left to show, or the bitmap cannot
// be made, drawn or trimmed. Members set before such a return keep their new values.
bool TableRegion::PreCheck(const LookOptions& options) {
  const CJXQDFLR_Rect whole = BoxOf(section());
  const float least_side = std::min(section_pixel_size(), kUsualPixel);
  if (whole.left >= whole.right || whole.bottom >= whole.top || least_side > whole.Width() ||
      least_side > whole.Height()) {
    return false;
  }
  const SectionColors colors = ClassifyRecipeColors(*this);
  text_only |= colors.text_only;

  // The list is filled once. A later call finds it filled and takes no hidden rules again.
  if (!options.elements && elements.empty()) {
    const ElementSpan content = attempt.painted();
    elements.assign(content.begin(), content.end());
    if (elements.empty()) return false;
    if (options.find_hidden_rules && colors.rules_meet_areas) hidden_rules = TakeHiddenRules(elements);
  }
  // This is a view of the list, so it must come after the list is filled and hidden rules are
  // taken. Resizing `elements` further down would leave it dangling.
  const ElementSpan shown = options.elements ? *options.elements : ElementSpan(elements);

  const CJXQDFLR_Rect page = context().GetPageRect();
  content_rect = BoxOf(shown).Intersection(page);
  CJXQDFLR_PixelGrid grid = recipe().canvas->grid;
  grid.rect.Intersect(page);
  grid.cell = ChoosePixelSize(grid.cell, std::max(options.factor, 2), grid.rect, colors.has_text);
  LayerBitmap bitmap = CreateLayerBitmap(grid);
  if (!bitmap) return false;

  // A plain look makes just the picture. It records no marks, colours seen or edge rules, so the
  // steps that depend on them are skipped too.
  if (options.plain) {
    if (!RenderThumbnailColorPlain(*bitmap, grid, shown)) return false;
  } else {
    CJXQDFLR_ThumbnailColourProfile profile;
    if (!RenderThumbnailColor(*bitmap, grid, shown, colors.look, &profile)) return false;
    marks = ElementMarks(shown, std::move(profile.records));
    seen = {profile.red_seen, profile.green_seen, profile.blue_seen, profile.thin_rule_seen};
    left_edge_rules = std::move(profile.left_edge_rules);
    top_edge_rules = std::move(profile.top_edge_rules);
    painted = std::move(profile.painted);
    // Needs the new marks, and must run before trimming, while marks, grid and bitmap still share
    // one origin.
    MarkPathBoxes(*this, *bitmap, grid, shown);
  }
  PixelPoint offset;
  if (options.trim && !TrimBitmapMargins(bitmap, offset)) return false;
  // Marks were recorded in the untrimmed bitmap. With an offset of 4 columns, a mark at column 10
  // moves to column 6.
  marks.Move(PixelPoint{} - offset);
  SetPicture(std::move(bitmap), grid, offset);

  if (!options.plain) {
    // These steps come after SetPicture because they work on the region's final picture and the
    // moved marks.
    if (IsRuledKind(kind) && colors.rules_meet_areas && !options.elements) EraseLinesUnderBands(*this);
    DemoteDensePathGroups(*this);
    ThinOutDensePaths(*this, shown);
  }
  return true;
}

}  // namespace layout
