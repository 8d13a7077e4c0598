// A table drawn by the fills of its cells: a generator of filled_tables.h.

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/text_element.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/tables/fill/half_ruled_fill.h"
#include "layout/generators/tables/shaded/filled_grid.h"
#include "layout/generators/tables/shaded/filled_tables.h"

namespace layout {
namespace {

// The top byte is the alpha: 0x10 counts as visible and 0x0F does not. Callers pass 0 for a
// missing colour, which is thus invisible.
bool IsVisible(Argb color) { return color >> 24 > 15; }

// What the texts cover, character by character, and other content.
PerAxis<CJXQDFLR_RangeList> ProjectContent(const TableRegion& region) {
  PerAxis<CJXQDFLR_RangeList> covered;
  const auto add = [&](const CJXQDFLR_Rect& box) {
    if (box.IsEmpty()) return;
    for (const Axis axis : base::kAxes) covered[axis].InsertRange(Along(box, axis));
  };
  // An entry needs one text mark to take part. If its element is not a text, its whole box counts.
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    if (std::ranges::none_of(entry.marks,
                             [](const ElementMark& mark) { return mark.ink == InkClass::kText; }))
      continue;
    const CJXQDFLR_TextElement* const text = AsTextElement(entry.element);
    if (!text) {
      add(BoxOf(*entry.element));
      continue;
    }
    const CJXQDFLR_IntRange characters = text->GetCharIntRange();
    // Single characters keep a wide gap inside one element open, which the element's box would
    // cover.
    for (int i = characters.begin; i < characters.end; ++i) add(text->GetCharFontClippedBBox(i));
  }
  return covered;
}

int CountWiderGaps(const CJXQDFLR_RangeList& covered, float width) {
  int count = 0;
  // A gap as wide as the limit does not count: of gaps of 1, 2 and 5, a width of 2 leaves one.
  for (int i = 0; i < covered.GapCount(); ++i) count += covered.GapAt(i).Length() > width;
  return count;
}

// A few coloured fills, none as large as the table, and text in at least three columns and rows.
bool CheckFillLayout(TableRegion& region) {
  constexpr size_t kMaxElements = 10'000;
  constexpr float kMostOfRegion = 0.8f, kMostColorless = 0.1f, kColumnGap = 1.5f, kRowGap = 0.35f;
  if (region.elements.empty() || region.elements.size() > kMaxElements) return false;
  const auto whole = static_cast<float>(region.picture().Bounds().Area());
  int fills = 0;
  float colorless = 0;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      const PixelRect& box = mark.place.box;
      // A graphic as large as the region is a ground for the whole table, so it is neither a fill
      // nor subject to the limits on area.
      if (mark.ink != InkClass::kGraphic || (box.width == region.width() && box.height == region.height()))
        continue;
      const auto area = static_cast<float>(box.Area());
      if (area > kMostOfRegion * whole) return false;
      // An element without a colour is taken as invisible and adds to the colourless area.
      if (IsVisible(GetElementColor(*entry.element).value_or(0))) {
        ++fills;
      } else {
        colorless += area;
      }
    }
  }
  // In a picture of 10,000 pixels, a single graphic above 8,000 has already led to refusal, and
  // colourless ones may cover 1,000 together.
  if (fills < 2 || colorless > kMostColorless * whole) return false;
  const PerAxis<CJXQDFLR_RangeList> content = ProjectContent(region);
  // Two gaps part three columns or rows. With a pixel size of 2, columns must be more than 3
  // apart, but rows just more than 1, as the floor outweighs 0.7.
  return CountWiderGaps(content.x, kColumnGap * region.pixel_size()) >= 2 &&
         CountWiderGaps(content.y, std::max(1.0f, kRowGap * region.pixel_size())) >= 2;
}

// Graphics are painted in one piece, and in a colour. The full edition lets small ornaments pass.
bool CheckUncoloredMarks(const TableRegion& region) {
  constexpr size_t kMaxElements = 1000;
  constexpr float kSmall = 10.5f;  // points
  constexpr Editions kAllowsOrnaments = kFullOnly;
  if (region.elements.empty() || region.elements.size() > kMaxElements || region.marks.entries().empty())
    return false;
  int colorless = 0, content = 0;
  CJXQDFLR_Rect centred;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    // An entry without marks passes this test too and is skipped, so front() below has a mark to
    // return.
    if (std::ranges::all_of(entry.marks,
                            [](const ElementMark& mark) { return mark.ink == InkClass::kText; })) {
      // Text entries count here only if they have path or image parts; the sum is what the
      // colourless marks are weighed against.
      if (HasPathOrImageParts(*entry.element)) content += static_cast<int>(entry.marks.size());
      continue;
    }
    // More than one mark means that the graphic is not in one piece.
    if (entry.marks.size() > 1) return false;
    if (GetElementColor(*entry.element)) continue;
    ++colorless;
    CJXQDFLR_Rect box = entry.marks.front().place.rect;
    // With the boxes centred on one point, their union measures the greatest width and height
    // instead of how far apart they lie: 8 by 3 and 4 by 9 give 8 by 9, whose long side of 9 is
    // under the limit.
    box.RecentreAt(0, 0);
    centred.Union(box);
  }
  if (colorless == 0) return true;
  // Three colourless graphics need at least seven content marks.
  return kAllowsOrnaments[region.edition()] && 2 * colorless < content && centred.LongSide() < kSmall;
}

// Most rulings have one colour: the others are areas.
void DemoteOffColorRulings(TableRegion& region) {
  std::map<Argb, int> counts;
  int rulings = 0;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    const auto count = static_cast<int>(std::ranges::count_if(entry.marks, &ElementMark::IsRule));
    if (count == 0) continue;
    // Rulings without a colour are counted here but in no colour's share, so they weigh against a
    // majority.
    rulings += count;
    if (const std::optional<Argb> color = GetElementColor(*entry.element)) counts[*color] += count;
  }
  const auto most = std::ranges::max_element(counts, {}, [](const auto& color) { return color.second; });
  // The leading colour needs at least half of the rulings. With three black ones of five, the rest
  // can be demoted; with three of seven, nothing changes. Without any coloured ruling the map is
  // empty and most must not be read.
  if (most == counts.end() || rulings > 2 * most->second) return;
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    for (ElementMark& mark : entry.marks) {
      // A ruling without a colour is given the leading one and so stays a ruling.
      if (mark.IsRule() && GetElementColor(*entry.element).value_or(most->first) != most->first)
        region.Demote(mark);
    }
  }
}

// Where the plain picture left it open whether this is a shaded table, the finer one decides. All others must
// have clean colours.
bool HasCleanColors(TableRegion& region) {
  // The finer look replaces the check of colours, it does not add to it.
  return region.attempt.needs_finer_look ? region.attempt.IsWorthFinerLook(region.picture())
                                         : CheckUncoloredMarks(region);
}
// This step changes marks and refuses nothing. It leaves the marks alone where a finer look is
// needed.
bool SortRulingsByColor(TableRegion& region) {
  if (!region.attempt.needs_finer_look) DemoteOffColorRulings(region);
  return true;
}

bool BuildShadedCells(TableRegion& region) {
  // The lite edition wants longer rules along X: in a picture 200 wide, about 140 pixels instead
  // of 100. Both keep the defaults of three lines each way and a review.
  constexpr PerEdition<FillPlan> kPlan{.full = {{0.5f, 0.5f}, FillShadedTable},
                                       .lite = {{0.7f, 0.5f}, FillShadedTable}};
  return BuildFilledGrid(region, kPlan[region.edition()]);
}

// The order matters: preparation comes before the marks are read, and off-colour rulings are
// demoted before BuildFilledGrid extracts the lines again.
constexpr Rule<bool(TableRegion&)> kIsShadedTable[] = {
    {"large enough to be looked at", [](TableRegion& region) { return region.EnsurePrepared(); }},
    {"coloured fills behind columns and rows", CheckFillLayout},
    {"clean colours", HasCleanColors},
    {"rulings of one colour", SortRulingsByColor},
    {"cells of colour", BuildShadedCells},
};

}  // namespace

bool CJXQDFLR_BackgroundTableGenerator::Run(Attempt& attempt) {
  TableRegion region(attempt, TableKind::kShaded);
  return AllOf(attempt.context(), kIsShadedTable, region);
}

}  // namespace layout
