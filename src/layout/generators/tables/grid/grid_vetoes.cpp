/*
 * Holds four separate tests that tell a region from a real table: a graphic painted over it later,
 * rules that enclose its text, a framed picture or a texture, and a dense grid that comes from
 * pictures. None calls another; they read the elements, marks, picture and line positions, which
 * have to be there before. Their answers do not point the same way: the first and the third say
 * yes to a sign of trouble, the second and the fourth when nothing speaks against the region.
 */
#include "layout/generators/tables/grid/grid_vetoes.h"

#include "layout/basics/range_places.h"
#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/tables/grid/ruling_positions.h"

namespace layout {
namespace {

// Whether at least two rules run through the region lengthwise and enclose the content. A thick bar is no
// rule.
bool HasFullWidthRules(ElementSpan rules, const CJXQDFLR_Rect& region, const CJXQDFLR_Rect& content) {
  constexpr float kLeastThickness = 0.5f, kNearlyWhole = 0.945f, kMostOfContent = 0.95f;
  const Axis axis = region.Width() > region.Height() ? Axis::X : Axis::Y;
  // Rules whose ranges across overlap fall into one band, so a rule drawn in pieces counts once. A
  // hairline is taken as 0.5 thick to give it a band at all.
  CJXQDFLR_RangeList bands;
  std::vector<CJXQDFLR_Rect> bars;
  for (const CJXQDFLR_ContentElement* rule : rules) {
    const CJXQDFLR_Rect box = BoxOf(*rule);
    const CJXQDFLR_FloatRange across = Across(box, axis);
    if (!(across.Length() < Along(box, axis).Length())) continue;
    bars.push_back(box);
    bands.InsertRange({across.lo, std::max(across.hi, across.lo + kLeastThickness)});
  }
  if (bands.ExtremeLength(Extreme::kLargest) > thickest::kSlenderRule) return false;

  // This needs a second pass, since a bar inserted later can still join two bands and shift their
  // indices.
  std::vector<CJXQDFLR_RangeList> drawn(bands.Count());
  for (const CJXQDFLR_Rect& bar : bars) {
    const int band = IndexOfRangeHolding(bands, Across(bar, axis));
    if (band >= 0) drawn[band].InsertRange(Along(bar, axis));
  }
  CJXQDFLR_FloatRange enclosed;
  int full_rules = 0;
  for (int band = 0; band < bands.Count(); ++band) {
    // In a region 400 long more than 378 must be drawn, in one piece or several: three dashes of
    // 130 without overlap make 390 and are enough.
    if (!(drawn[band].TotalLength() > kNearlyWhole * Along(region, axis).Length())) continue;
    const float middle = bands.At(band).Center();
    enclosed.Union({middle, middle});
    ++full_rules;
  }
  // For content 100 high, the outermost full rules must lie more than 95 apart.
  return full_rules >= 2 && enclosed.Length() > kMostOfContent * Across(content, axis).Length();
}

// One picture that fills the region, and a frame around it.
bool IsFramedImage(const CJXQDFLR_Rect& region, ElementSpan elements) {
  constexpr size_t kMaxElements = 3;
  constexpr float kNearlyAll = 0.95f;
  if (elements.size() > kMaxElements) return false;
  bool has_image = false, has_frame = false;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (element->IsText()) return false;
    const CJXQDFLR_Rect box = BoxOf(*element);
    has_image |= element->IsImage() && box.Width() > kNearlyAll * region.Width() &&
                 box.Height() > kNearlyAll * region.Height();
    const CJXQDFLR_PathElement* const path = AsPathElement(element);
    // A path whose kind is unknown counts as a plain fill and so makes no frame.
    has_frame |= path && path->GetPieceKind().value_or(PieceKind::kPlainFill) != PieceKind::kPlainFill;
  }
  return has_image && has_frame;
}

// Whether most lines are shorter than half the picture.
bool HasMostlyShortLines(const TableRegion& region, Axis axis) {
  constexpr float kHalf = 0.5f;
  const std::vector<int>& lines = region.rulings.positions[axis];
  const auto is_short = [&](int line) {
    return static_cast<float>(RunOf(region.rulings.lengths[axis], line)) <
           kHalf * static_cast<float>(LineLength(region.picture(), axis));
  };
  // Three short lines of four are most, two are not; without lines the answer is no.
  return static_cast<float>(std::ranges::count_if(lines, is_short)) >
         kHalf * static_cast<float>(lines.size());
}

}  // namespace

bool HasLaterGraphicOverRegion(const TableRegion& region) {
  const CJXQDFLR_StructureElement& section = region.section();
  if (region.elements.empty() || IsRootStructureElement(section)) return false;
  const CJXQDFLR_StructureElement* const set_aside = GetStructureSubtreeRoot(section);
  if (!set_aside) return false;
  // A graphic counts as later when its index is above that of the last element listed.
  const int last = region.elements.back()->GetPageObjectIndex();
  const CJXQDFLR_Rect box = BoxOf(section);
  return std::ranges::any_of(GetContentElementsDeep(*set_aside), [&](const CJXQDFLR_ContentElement* element) {
    // It has to hold the whole section. An unknown colour is read as 0 and does not count.
    return (element->IsPath() || element->IsImage()) && element->GetPageObjectIndex() > last &&
           BoxOf(*element).Contains(box) && GetElementColor(*element).value_or(0) != 0;
  });
}

bool HasEnclosingRules(const TableRegion& region) {
  const CJXQDFLR_Rect section = BoxOf(region.section());
  // With pixels of 5.25 units, a section whose short side is over 10.5 passes at once; rules are
  // asked for in flatter ones.
  if (2 * region.section_pixel_size() < section.ShortSide()) return true;
  ElementList content, rules;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    if (element->IsOrCarriesText()) {
      content.push_back(element);
    } else if (region.marks.ElementHasLineRecord(*element)) {
      rules.push_back(element);
    }
  }
  return !content.empty() && !rules.empty() && HasFullWidthRules(rules, section, BoxOf(content));
}

bool IsTextureRegion(const TableRegion& region) {
  constexpr size_t kManyElements = 10'000;
  constexpr float kMostText = 0.05f, kLeastMarked = 0.45f, kMostlyAdjacent = 0.75f;
  if (region.elements.size() < kManyElements) return IsFramedImage(BoxOf(region.section()), region.elements);
  const KeyBitmap picture = region.picture();
  const auto pixels = static_cast<float>(picture.Bounds().Area());
  // Of 10,000 pixels, at most 500 may be text and at least 4,500 must be marked.
  if (static_cast<float>(picture.Count<IsTextPixel>(picture.Bounds())) > kMostText * pixels ||
      static_cast<float>(picture.Count<IsMarkedPixel>(picture.Bounds())) < kLeastMarked * pixels) {
    return false;
  }
  const auto adjacent = AdjacentIndexRatios(region.rulings.positions);
  return adjacent && adjacent->x > kMostlyAdjacent && adjacent->y > kMostlyAdjacent;
}

bool CheckImageGrid(const TableRegion& region) {
  constexpr size_t kDense = 60;
  constexpr float kMostAdjacent = 0.5f;
  // Fewer than 60 lines in either direction is enough to pass.
  if (region.rulings.rows().size() < kDense || region.rulings.columns().size() < kDense) return true;
  ElementList images;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    if (entry.element->IsImage() && region.marks.ElementHasLineRecord(*entry.element)) {
      images.push_back(entry.element);
    }
  }
  if (images.empty()) return true;

  // The lines are extracted once more from the pictures alone, in a region of its own, so that
  // those of `region` stay as they are. If they crowd together, or most break off before half the
  // length, the pictures do not draw a grid.
  TableRegion look(region.attempt, TableKind::kRuled);
  look.PreCheck({.elements = images});
  ExtractRulingLines(look);
  const auto adjacent = AdjacentIndexRatios(look.rulings.positions);
  if (adjacent && (adjacent->x > kMostAdjacent || adjacent->y > kMostAdjacent)) return false;
  return !HasMostlyShortLines(look, Axis::X) && !HasMostlyShortLines(look, Axis::Y);
}

}  // namespace layout
