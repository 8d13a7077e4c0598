/*
 * Sorts out the elements of a block that nobody can see: nearly transparent ones, those painted
 * over, and white ones on white. MeasureNext must be called until it is done, since the passes
 * look up what lies beneath in the grid that its last call builds. Each pass marks what it drops
 * and skips what earlier ones dropped, and they share one budget of comparisons. DropWhiteShapes
 * also tallies the white rules, which DropNearWhite reads later. TakeVisible hands back what is
 * left, in painting order.
 */
#include "layout/processors/artifacts/ink_coverage.h"

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/kept_pictures.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/framework/characters/script_checks.h"
#include "layout/processors/artifacts/marked_artifacts.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace layout {
namespace {

// For text, whose box may jut out a little from what covers it. Other elements have to lie wholly
// within the cover, apart from rules under shapes, which HidesRest adds up piece by piece.
constexpr float kNearlyInside = 0.9f;

// Pairs of elements, beyond which a block is taken as it is.
constexpr int64_t kMaxComparisons = 50'000'000;

// From which alpha a shape counts as something that others can be seen on. The two editions have opposite
// limits, here and in kMostBelow. That is no slip.
constexpr int kLeastSeenAlpha = 16;  // of the pixels of a near-white element
// The least alpha of a coloured ground that lets white on it be seen. A ground of alpha 100 counts
// in the full edition and not in the lite one.
constexpr PerEdition<int> kSolidBeneath{.full = 15, .lite = 0xF0};
// The least alpha at which a white shape hides what it lies on. With alpha 100 it does so in the
// lite edition and not in the full one.
constexpr PerEdition<int> kOpaqueWithin{.full = 0xF0, .lite = 15};

int CountPixels(const ColorCounts& colors, auto test) {
  int sum = 0;
  for (const auto& [color, count] : colors) sum += test(color) ? count : 0;
  return sum;
}
int CountPixels(const ColorCounts& colors) {
  return CountPixels(colors, [](Argb) { return true; });
}

// Entries too faint to be seen pass as well, so an element of nothing but faint pixels gives true.
// No entries at all give false, which all_of alone would not.
bool HasOnlyWhiteOpaqueInk(const ColorCounts& colors) {
  constexpr int kSeen = 15;
  return !colors.empty() && std::ranges::all_of(colors, [](const auto& entry) {
    return pdf::AlphaOf(entry.first) < kSeen || IsWhite(entry.first);
  });
}

// What a see-through colour looks like on white.
Argb OnPaper(Argb color) {
  const auto alpha = pdf::AlphaOf(color);
  // Three shifts by 8 bits move this byte to the top, where it is the alpha of an opaque colour.
  // Black at alpha 51 becomes 255 - 255 * 51 / 255 = 204 in each channel, a light grey.
  Argb seen = 0xFF;
  for (const int shift : {16, 8, 0})
    seen = seen << 8 | (0xFF - (0xFF - (color >> shift & 0xFF)) * alpha / 0xFF);
  return seen;
}

struct OpaqueShare {
  bool all = false;
  float share = 0;
};
// With 90 of 120 pixels opaque, the share is 0.75 and `all` is false. `all` compares the counts
// themselves, so rounding cannot make it true. No pixels give false and 0 rather than a division
// by zero.
OpaqueShare OpaqueInkShare(const ColorCounts& colors) {
  constexpr int kOpaque = 240;
  const int total = CountPixels(colors);
  const int opaque = CountPixels(colors, [](Argb color) { return pdf::AlphaOf(color) >= kOpaque; });
  if (total == 0) return {};
  return {opaque == total, static_cast<float>(opaque) / total};
}

// Takes 15% off each side, so a box 100 wide keeps the middle 70. Neighbours that merely touch the
// edge then have no say in what the element stands on.
CJXQDFLR_Rect WithoutMargins(const CJXQDFLR_Rect& box) {
  constexpr float kMargin = 0.15f;
  return box.Inflated(-kMargin * box.Width(), -kMargin * box.Height());
}

bool IsLeaderText(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) {
  constexpr float kThin = 1.5f, kShort = 7;  // points
  return element.IsText() && box.ShortSide() <= kThin && box.LongSide() <= kShort &&
         HasLeadersOnly(element.GetText());
}

// Asks the text object for its paint, not the render. A colour that is missing counts as alpha 0,
// and either fill or stroke is enough.
bool IsPaintedText(const CJXQDFLR_ContentElement& text) {
  constexpr Argb kLeastAlpha = 0x10;
  return GetTextFillColor(*text.link()).value_or(0) >> 24 >= kLeastAlpha ||
         GetTextStrokeColor(*text.link()).value_or(0) >> 24 >= kLeastAlpha;
}

// Text this far from white, at twice the usual threshold, is not rendered in advance. Measured
// catches up on it if a pass needs its colour.
bool IsDarkText(const CJXQDFLR_ContentElement& element) {
  return IsPlainText(element) &&
         ColorDistance(*GetTextFillColor(*element.link()), kWhite) > 2 * ColorDistanceThreshold;
}

// Its links and comments stay, but for the line under a link.
bool IsAnnotationToKeep(const CJXQDFLR_ContentElement& element, const InkItem& item) {
  return IsLinkOrMarkupAnnotElement(element) &&
         !(IsLinkAnnotElement(element) && item.IsRuleOrDot() && item.box.ShortSide() <= thickest::kHairline);
}

}  // namespace

InkCoverage::InkCoverage(CJXQDFLR_RecognizeContext& context, const std::vector<ChildRecord>& children,
                         ElementList visible)
    : context_(context),
      children_(children),
      page_(context.GetPageRect()),
      visible_(std::move(visible)),
      comparisons_(kMaxComparisons) {
  // From here on, the index of an item is its place in painting order. Beneath and the search
  // through decided_ depend on that.
  SortInPaintingOrder(visible_);
  items_.reserve(visible_.size());
}

// Does one element per call, so the caller can stop in between. Three elements take four calls:
// three that return kMore and one that builds the grid. The boxes go in by item order, so what the
// grid returns are indices into items_.
StageResult InkCoverage::MeasureNext() {
  if (items_.size() < visible_.size()) {
    CJXQDFLR_ContentElement& element = *visible_[items_.size()];
    items_.push_back({&element, BoxOf(element), element.GetPageObjectIndex()});
    if (!IsDarkText(element)) Measured(static_cast<int>(items_.size()) - 1);
    return kMore;
  }
  std::vector<CJXQDFLR_Rect> boxes;
  for (const InkItem& item : items_) boxes.push_back(item.box);
  grid_.emplace(boxes);
  return kDone;
}

// Renders an element at most once; later calls return what is stored. Callers that hold a
// reference to the same item see its colour change here. A colour of 0 means that no single one
// was found.
const InkItem& InkCoverage::Measured(int i) {
  InkItem& item = items_[i];
  if (std::exchange(item.is_measured, true)) return item;
  item.color = GetElementColor(*item.element, {&item.colors, &item.pixels}).value_or(0);
  // Has to come before the counts are cleared below.
  item.shows_only_white = HasOnlyWhiteOpaqueInk(item.colors);
  // The exact pixels are read just for items fainter than this, in IsWhiteInkOnly, so others can
  // free them. Images keep their grouped colours because DropUnderImages works out from them how
  // much is opaque.
  if (item.color != 0 && pdf::AlphaOf(item.color) >= 0x10) {
    item.pixels.clear();
    if (!item.element->IsImage()) item.colors.clear();
  }
  return item;
}

// The item keeps its place in items_, since the grid and hidden_ refer to it by index.
void InkCoverage::Drop(int item) {
  items_[item].is_gone = true;
  dropped_.push_back(items_[item].element);
}

// Before measuring has begun, the list goes back untouched. After that items_ is the source, and
// it is complete only once MeasureNext has gone through all elements.
ElementList InkCoverage::TakeVisible() {
  if (items_.empty()) return std::move(visible_);
  ElementList visible;
  for (const InkItem& item : items_) {
    if (!item.is_gone) visible.push_back(item.element);
  }
  return visible;
}

// Needs the grid. Items dropped earlier no longer count as ground. Reversing puts higher indices
// first, so what was painted last comes before what it covers.
std::vector<int> InkCoverage::Beneath(int item, const CJXQDFLR_Rect& box) {
  std::vector<int> below = grid_->Meeting(box);
  // Charged before the filter, because the hits that are thrown out had to be compared too.
  comparisons_.Spend(std::ssize(below));
  std::erase_if(below, [&](int other) {
    return other >= item || items_[other].is_gone || !items_[other].IsPaintedBefore(items_[item]);
  });
  std::ranges::reverse(below);
  return below;
}

// ---- Nearly transparent

bool InkCoverage::IsWhiteInkOnly(int i) {
  constexpr int kSeen = 3, kPainted = 16, kSparse = 20;
  const InkItem& item = items_[i];
  const ColorCounts& colors = item.pixels;  // groups of like colours would lose a thin frame
  // A single pixel of visible colour settles it: the element is more than white ink.
  if (CountPixels(colors, [](Argb color) { return pdf::AlphaOf(color) >= kSeen && !IsWhite(color); }) > 0) {
    return false;
  }
  const int painted = CountPixels(colors, [](Argb color) { return pdf::AlphaOf(color) >= kPainted; });
  // With 400 pixels, up to 20 painted ones are too sparse to matter. Without any painted pixel
  // this holds at once, and the search beneath is spared.
  if (CountPixels(colors) >= kSparse * painted) return true;
  // Denser white ink can be seen if one coloured, solid element holds it completely. A ground that
  // covers just part of it does not count.
  return std::ranges::none_of(Beneath(i, item.box), [&](int below) {
    if (!items_[below].box.Contains(item.box)) return false;
    const Argb color = Measured(below).color;
    return color != 0 && pdf::AlphaOf(color) >= kSolidBeneath[context_.edition()] && !IsWhite(color);
  });
}

void InkCoverage::DropTransparent() {
  constexpr int kTransparent = 0x10;
  for (int i = 0; i < std::ssize(items_) && !HasCostEnough(); ++i) {
    const InkItem& item = items_[i];
    // Without a single colour there is no alpha to go by, so such items are left to the passes for
    // white.
    if (item.is_gone || item.color == 0 || pdf::AlphaOf(item.color) >= kTransparent) continue;
    const CJXQDFLR_ContentElement& element = *item.element;
    if (IsAnnotationToKeep(element, item)) continue;
    // It would not have come so far if nothing were painted through it.
    if (element.IsText() && RenderModeOf(*element.link()) == pdf::TextRenderMode::Clip) continue;
    // Dots this small can come out faint in the render though their paint is not, so the text
    // object decides.
    if (IsLeaderText(element, item.box) && IsPaintedText(element)) continue;
    if (IsWhiteInkOnly(i)) Drop(i);
  }
}

// ---- Painted over

// Rules that belong to a drawing or a table show around a picture that was laid on them.
bool InkCoverage::IsLongOrJoinedRule(int i) const {
  constexpr float kLong = 12, kJoined = 5;  // points
  constexpr int kNeighbours = 30;
  const CJXQDFLR_PathElement* path = AsPathElement(items_[i].element);
  if (!path) return false;
  const CJXQDFLR_Rect& box = items_[i].box;
  // A path that is stroked and not filled counts whatever its length. The search for neighbours is
  // for short filled pieces, such as dashes.
  if (box.LongSide() > kLong || (path->IsStrokedPath() && !path->IsFilledPath())) return true;
  const Axis axis = LongAxis(box);
  // Neighbours are sought by painting order, from 30 before to 29 after, which keeps the cost per
  // rule fixed.
  const int end = std::min(static_cast<int>(items_.size()), i + kNeighbours);
  for (int other = std::max(i - kNeighbours, 0); other < end; ++other) {
    const InkItem& neighbour = items_[other];
    if (other == i || neighbour.is_gone || !neighbour.element->IsPath() || !neighbour.box.IsRuleLike() ||
        LongAxis(neighbour.box) != axis || !Across(neighbour.box, axis).Intersects(Across(box, axis))) {
      continue;
    }
    // Pieces in one line with a small gap belong together: one from 0 to 10 and one from 14 to 24
    // are 4 points apart and count as joined.
    const CJXQDFLR_RangeList both{Along(box, axis), Along(neighbour.box, axis)};
    if (both.ExtremeGap(Extreme::kLargest) < kJoined) return true;
  }
  return false;
}

// Tells whether the element below may go, not yet whether the image is opaque at that place. A
// rule or dot within the image goes too, unless it is long or joined; one with many points or with
// parts counts as a drawing and goes regardless.
bool InkCoverage::CoversUnderImage(const InkItem& image, int below) {
  constexpr size_t kDrawingPoints = 46;
  const InkItem& item = items_[below];
  if (item.element->IsText()) return image.box.NearlyContains(item.box, kNearlyInside);
  if (!image.box.Contains(item.box)) return false;
  const CJXQDFLR_PathElement* path = AsPathElement(item.element);
  const bool is_drawing = path && path->GetPathObject().path.GetPoints().size() >= kDrawingPoints;
  return HasPathOrImageParts(*item.element) || is_drawing || !item.IsRuleOrDot() ||
         !IsLongOrJoinedRule(below);
}

void InkCoverage::DropUnderImages() {
  constexpr float kLarge = 0.5f, kMostlyOpaque = 0.5f;
  for (int i = 0; i < std::ssize(items_) && !HasCostEnough(); ++i) {
    const InkItem& image = items_[i];
    if (image.is_gone || !image.element->IsImage() || !image.IsOpaque() || image.IsRuleOrDot()) continue;
    // Other blend modes mix the image with what lies beneath, which then still shows.
    if (!image.element->IsNormalBlend()) continue;
    const OpaqueShare opaque = OpaqueInkShare(image.colors);
    // A partly opaque image goes on if it takes up to half the page and more than half of its
    // pixels are opaque. One with 60% opaque pixels on a third of the page is looked at further.
    if (!opaque.all && (image.box.Area() > kLarge * page_.Area() || !(opaque.share > kMostlyOpaque)))
      continue;
    for (const int below : Beneath(i, image.box)) {
      if (!CoversUnderImage(image, below)) continue;
      // With holes in the image, the part right above the element decides. A photo has no single
      // colour there, which gives 0, so the counts must show that each pixel is opaque before the
      // element is dropped.
      if (!opaque.all) {
        ColorCounts colors;
        const Argb color =
            GetElementColorInRect(*image.element, items_[below].box, {.cluster_counts = &colors}).value_or(0);
        if (pdf::AlphaOf(color) < 0xF0 && !OpaqueInkShare(colors).all) continue;
      }
      Drop(below);
    }
  }
}

bool InkCoverage::IsMarkedWatermark(const CJXQDFLR_ContentElement& element) const {
  // The mark may sit on any form around the element, so the walk goes up to the outermost one.
  for (const CJXQDFLR_PageObjectElement* link = element.link().Get(); link; link = link->GetParent()) {
    if (link->GetType() == LinkType::kForm &&
        PageObjectHasArtifactMark(link->GetPageObject(), ArtifactMark::kWatermark)) {
      return true;
    }
  }
  return false;
}

// Notes which part of the rule `shape` hides. Returns whether all of it is hidden by now: cells that are
// shaded one by one hide a long rule together.
bool InkCoverage::HidesRest(const InkItem& shape, int rule) {
  constexpr int kSolid = 250;
  constexpr size_t kPointsOfBox = 5;
  constexpr float kNearlyAll = 0.98f;
  const CJXQDFLR_Rect& box = items_[rule].box;
  const Axis axis = LongAxis(box);
  // A shape that leaves a strip of the rule's thickness free hides none of it.
  if (!Across(shape.box, axis).Contains(Across(box, axis))) return false;
  const CJXQDFLR_Rect common = shape.box.Intersection(box);
  const CJXQDFLR_PathElement* path = AsPathElement(shape.element);
  const bool is_plain_box = path && path->GetPathObject().path.GetPoints().size() <= kPointsOfBox;
  // A box of at most five points is painted evenly, so its own colour holds for the common part
  // and no render is needed.
  const Argb color = is_plain_box && shape.color != 0
                         ? shape.color
                         : GetElementColorInRect(*shape.element, common).value_or(0);
  if (pdf::AlphaOf(color) < kSolid) return false;
  // Kept from shape to shape, and created empty for the first one. For a rule of 200 points, cells
  // over 0 to 100 and 100 to 197 hide 197, which is more than the 196 needed, so the second one
  // returns true.
  CJXQDFLR_RangeList& hidden = hidden_[rule];
  hidden.InsertRange(Along(common, axis));
  return hidden.TotalLength() >= kNearlyAll * box.LongSide();
}

void InkCoverage::DropUnderShapes() {
  constexpr Editions kSparesWatermarks = kLiteOnly;
  // How many elements may lie under a shape of several colours, by the share of it that they take.
  constexpr float kLittle = 0.3f, kSome = 0.45f;
  struct Limits {
    size_t little, some, much;
  };
  // With 60 elements that take 20% of the shape, the full edition goes on and the lite one stops.
  // At 50% it is the other way round.
  constexpr PerEdition<Limits> kMostBelow{.full = {100, 75, 50}, .lite = {50, 75, 100}};

  for (int i = 0; i < std::ssize(items_) && !HasCostEnough(); ++i) {
    const InkItem& shape = items_[i];
    if (shape.is_gone || !shape.IsOpaque() || shape.IsRuleOrDot() || !shape.element->IsNormalBlend())
      continue;
    if (kSparesWatermarks[context_.edition()] && shape.element->IsImage() &&
        IsMarkedWatermark(*shape.element)) {
      continue;
    }
    std::vector<int> covered = Beneath(i, shape.box);
    std::vector<int> rules;  // of a table, say, that has been covered up with its text
    // Rules are set aside before it is asked whether the shape contains them, since several shapes
    // may share in hiding one. Text returns earlier, so a line of text as flat as a rule is never
    // taken for one.
    std::erase_if(covered, [&](int below) {
      const InkItem& item = items_[below];
      if (item.element->IsText()) return !shape.box.NearlyContains(item.box, kNearlyInside);
      if (item.IsRuleOrDot()) rules.push_back(below);
      return item.IsRuleOrDot() || !shape.box.Contains(item.box);
    });
    // Measuring waits until there is something to hide. `shape` refers to the same item, so its
    // colour below is up to date.
    if ((covered.empty() && rules.empty()) || !Measured(i).IsOpaque()) continue;
    for (const int rule : rules) {
      if (HidesRest(shape, rule)) Drop(rule);
    }
    if (covered.empty()) continue;
    // For a shape without a single colour, too many elements beneath suggest that it does not hide
    // them, and the whole shape is passed over. Otherwise each element goes just where the shape
    // is opaque above it.
    if (shape.color == 0) {
      float area = 0;
      for (const int below : covered) area += items_[below].box.Area();
      const Limits& limits = kMostBelow[context_.edition()];
      const size_t most = area < kLittle * shape.box.Area() ? limits.little
                          : area < kSome * shape.box.Area() ? limits.some
                                                            : limits.much;
      if (covered.size() > most) continue;
      std::erase_if(covered, [&](int below) {
        return pdf::AlphaOf(GetElementColorInRect(*shape.element, items_[below].box).value_or(0)) < 0xF0;
      });
    }
    for (const int below : covered) Drop(below);
  }
}

// ---- White

// A white shape of which some part lies on something that it may hide.
bool InkCoverage::HidesAnything(int i) {
  const InkItem& shape = items_[i];
  const bool is_word = shape.element->IsText() && shape.element->GetText().size() > 1;
  // One element that may be hidden is enough to keep the shape. Thin overlaps are passed over, as
  // is a white ground that holds the whole shape, for there white lies on white.
  for (const int below : Beneath(i, shape.box)) {
    const InkItem& item = items_[below];
    const CJXQDFLR_Rect common = item.box.Intersection(shape.box);
    // Words in small print are as long and low as rules, but white ones on a dark band can be read.
    const bool is_thin = common.IsRuleLike() || common.IsDotLike();
    if (!common.HasArea() || (is_thin && !is_word)) continue;
    if (item.color != 0 && !ColorsDiffer(item.color, kWhite) && item.box.Contains(shape.box)) continue;
    const std::optional<Argb> color = GetElementColorInRect(*shape.element, common);
    // If no colour can be found for the common part, the shape is taken to hide something and
    // stays.
    if (!color || pdf::AlphaOf(*color) >= kOpaqueWithin[context_.edition()]) return true;
  }
  return false;
}

// First counts the rules, then drops white shapes that hide nothing. The tallies are added to
// white_rules_, so this runs once, and before DropNearWhite.
void InkCoverage::DropWhiteShapes() {
  constexpr int kManyShapes = 10;
  int white_rules = 0, other_rules = 0, white_shapes = 0;
  float thinnest = thickest::kLongRule;
  for (const InkItem& item : items_) {
    if (item.is_gone) continue;
    if (!item.box.IsRuleLike()) {
      white_shapes += item.color == kWhite;
      white_rules_.dots += item.color == kWhite && item.box.IsDotLike();
    } else if (item.color == kWhite || item.shows_only_white) {
      ++white_rules;
      white_rules_.thickness = std::max(white_rules_.thickness, item.box.ShortSide());
      thinnest = std::min(thinnest, item.box.ShortSide());
    } else {
      ++other_rules;
    }
  }
  // With two other rules it takes 21 white ones to prevail; 20 are not enough.
  white_rules_.prevail = 10 * other_rules < white_rules;
  // The reverse case: other rules outnumber the white ones more than ten to one, and even the
  // thinnest white one is fairly thick. Then white rules are treated as shapes.
  const bool takes_rules = 10 * white_rules < other_rules && !white_rules_.prevail &&
                           thinnest > thickest::kSlenderRule && white_shapes > kManyShapes;

  for (int i = 0; i < std::ssize(items_) && !HasCostEnough(); ++i) {
    const InkItem& item = items_[i];
    // Items with a single colour are left to DropNearWhite. These have none, but what can be seen
    // of them is white.
    if (item.is_gone || item.color != 0 || !item.shows_only_white) continue;
    if (!takes_rules && item.IsRuleOrDot()) continue;
    // Where white rules prevail, anything no thicker than the thickest of them may be one and
    // stays.
    if (white_rules_.prevail && !(white_rules_.thickness < item.box.ShortSide())) continue;
    if (!HidesAnything(i) && !HasCostEnough()) Drop(i);
  }
}

// How far a colour may be from white and still be white on paper. The last condition that holds decides.
float InkCoverage::WhiteDistance(Argb color, const CJXQDFLR_Rect& box, float usual) const {
  constexpr float kOfGrey = 20.8f, kOfPageGround = 18, kOfTranslucentWhite = 80;
  constexpr int kAlike = 3, kMostlyOpaque = 225;
  const int red = color >> 16 & 0xFF, green = color >> 8 & 0xFF, blue = color & 0xFF;
  float distance = usual;
  // An opaque grey of 240 in each channel gets 20.8, and 18 if it fills more than 80% of the page.
  // It never reaches 80, for which each channel must be at least 252.
  if (pdf::AlphaOf(color) == 0xFF && std::abs(red - green) <= kAlike && std::abs(red - blue) <= kAlike) {
    distance = kOfGrey;
  }
  if (box.Area() > 0.8f * page_.Area()) distance = kOfPageGround;
  if (pdf::AlphaOf(color) > kMostlyOpaque && std::min({red, green, blue}) >= 255 - kAlike) {
    distance = kOfTranslucentWhite;
  }
  return distance;
}

// The pointers lead into decided_ and hold until the next element is added to it, so they are used
// within one step of DropNearWhite.
std::vector<InkCoverage::Decided*> InkCoverage::DecidedMeeting(const CJXQDFLR_Rect& box) {
  std::vector<Decided*> found;
  for (const int index : decided_grid_->Meeting(box)) found.push_back(&decided_[index]);
  comparisons_.Spend(std::ssize(found));
  return found;
}

// Whether the last thing painted there is near white, or there is nothing but paper.
bool InkCoverage::StandsOnWhite(const CJXQDFLR_Rect& inner) {
  const std::vector<Decided*> beneath = DecidedMeeting(inner);
  // Goes from the last painted down. A near-white element that covers just part of the place ends
  // the search with false, as does any other that touches it.
  for (auto decided = beneath.rbegin(); decided != beneath.rend(); ++decided) {
    const CJXQDFLR_Rect& box = items_[(*decided)->item].box;
    if ((*decided)->is_near_white && box.Contains(inner)) return true;
    if (box.Intersects(inner)) return false;
  }
  return true;
}

// Text shows the paper between its strokes, so no one colour is found for it. Both return 0 when they
// cannot tell.
Argb InkCoverage::TextColorFromRender(const InkItem& item) {
  constexpr int kSeen = 0x22;
  constexpr float kFarOff = 50;
  const CJXQPDF_TextObject* text = GetElementTextObject(*item.element);
  if (!text || !item.box.HasArea()) return 0;
  const std::optional<Argb> fill = GetOnlyTextColor(*item.element->link());
  // Nothing but near-white text is of interest here; for other colours the answer stays open.
  if (!fill || *fill == 0 || ColorsDiffer(*fill, kWhite)) return 0;
  if (!(GetElementFontSize(*item.element).value_or(0) > 0)) return 0;
  // The fill colour does not tell what a pattern paints, so the render has to agree: of 300
  // visible pixels, up to 100 may be far from it.
  if (text->color_state && text->color_state->fill_color.IsPattern()) {
    if (item.colors.empty()) return 0;  // not drawn, so nothing tells what the pattern paints
    const int seen = CountPixels(item.colors, [](Argb color) { return pdf::AlphaOf(color) > kSeen; });
    const int other = CountPixels(item.colors, [&](Argb color) {
      return pdf::AlphaOf(color) > kSeen && ColorDistance(color, *fill) > kFarOff;
    });
    if (3 * other > seen) return 0;
  }
  return StandsOnWhite(WithoutMargins(item.box)) ? kWhite : 0;
}

Argb InkCoverage::TwoColorInkColor(const InkItem& item) {
  constexpr int kAnyInk = 5;
  // Two groups of colours are read as ink and what shows between it. With more, no one colour
  // stands for the ink.
  if (item.colors.size() != 2 || !item.box.HasArea()) return 0;
  const auto has_ink = [](const auto& entry) { return pdf::AlphaOf(entry.first) >= kAnyInk; };
  if (std::ranges::none_of(item.colors, has_ink)) return 0;
  const auto ink = std::ranges::find_if(
      item.colors, [](const auto& entry) { return pdf::AlphaOf(entry.first) > kAnyInk; });
  const Argb color = ink == item.colors.end() ? kWhite : ink->first;
  const CJXQDFLR_Rect inner = WithoutMargins(item.box);
  // Near-white ink needs a white ground. Any other colour is accepted only where nothing decided
  // so far overlaps the middle of the element.
  if (!ColorsDiffer(color, kWhite)) return StandsOnWhite(inner) ? color : 0;
  const bool is_free = std::ranges::none_of(DecidedMeeting(inner), [&](const Decided* decided) {
    return items_[decided->item].box.Intersection(inner).HasArea();
  });
  return is_free ? color : 0;
}

// Whether the near-white `item` can be seen because of what it lies on.
bool InkCoverage::MakesVisible(const Decided& decided, const InkItem& item) {
  constexpr PerEdition<float> kLeastShare{.full = 0.085f, .lite = 0.1f};
  constexpr float kSmall = 10, kSmallArea = 10, kLargeArea = 100, kThin = 1, kWide = 12;
  // What is near white itself, or lies under a solid near-white element, gives no contrast.
  if (decided.is_near_white || decided.is_covered) return false;
  const Argb color = Measured(decided.item).color;
  if (color != 0 && IsWhite(color)) return false;
  const CJXQDFLR_Rect &below = items_[decided.item].box, &box = item.box;
  // Something within the shape shows its outline unless it is tiny or hair-thin. A line of 20 by
  // 0.5 in a shape of 40 by 5 is ignored in the lite edition, where the long side of 40 exceeds
  // 12, but counts in the full one, where the short side is 5.
  if (box.Contains(below)) {
    const float side = context_.edition() == Edition::Lite ? box.LongSide() : box.ShortSide();
    return !(below.Area() < kSmallArea && below.LongSide() < kSmall && box.Area() > kLargeArea) &&
           !(below.ShortSide() < kThin && side > kWide);
  }
  const CJXQDFLR_Rect common = below.Intersection(box);
  if (!common.HasArea()) return false;
  if (box.IsDotLike()) return true;
  if (!below.IsRuleLike()) return !(0.1f * box.Area() > common.Area()) && !box.OverlapIsMarginal(below);

  // A rule along the edge of the shape says nothing.
  constexpr float kMargin = 5, kMarginAcross = 2;
  const bool lies = below.Width() > below.Height();
  // Margins are at most a tenth of the side, so a small box is not used up. For a lying rule, a
  // box of 100 by 12 loses 5 at the left and right and 1.2 at the top and bottom.
  const CJXQDFLR_Rect inner = box.Inflated(-std::min(lies ? kMargin : kMarginAcross, 0.1f * box.Width()),
                                           -std::min(lies ? kMarginAcross : kMargin, 0.1f * box.Height()));
  const CJXQDFLR_Rect crossing = below.Intersection(inner);
  return crossing.HasArea() && !(kLeastShare[context_.edition()] * below.Area() > crossing.Area()) &&
         !crossing.OverlapIsMarginal(below);
}

// By the colour that everything beneath has there.
bool InkCoverage::IsWhiteThroughout(const InkItem& item) {
  constexpr int kMaxPaths = 499;
  constexpr size_t kTooMany = 15;
  constexpr float kTinySide = 1, kForTiny = 4.5f;
  // This and the limit on elements beneath bound the cost of rendering; beyond either one the item
  // is not called white throughout.
  if (decided_paths_ > kMaxPaths) return false;
  ElementList beneath;
  for (const Decided* decided : DecidedMeeting(item.box)) {
    if (!items_[decided->item].box.Intersection(item.box).HasArea()) continue;
    beneath.push_back(items_[decided->item].element);
    if (beneath.size() >= kTooMany) return false;
  }
  const std::optional<Argb> color = GetElementsColorByRendering(beneath, item.box, /*test_edges=*/false);
  if (!color) return false;
  const bool is_tiny = item.box.LongSide() < kTinySide;
  // A translucent colour is judged as it looks on paper. Tiny items get 4.5 times the usual
  // tolerance.
  return ColorDistance(OnPaper(*color), kWhite) <= (is_tiny ? kForTiny : 1) * ColorDistanceThreshold;
}

// Such rules are neither dropped as invisible nor taken to cover anything. DropWhiteRules later
// judges those that are paths as a group.
bool InkCoverage::IsThinWhiteRule(const InkItem& item) const {
  constexpr float kThinRule = kDefaultFontSize / 2;
  constexpr int kManyDots = 100;
  const bool is_graphic = item.element->IsPath() || item.element->IsShading() || item.element->IsImage();
  const bool is_rule = item.box.IsRuleLike() || (item.box.IsDotLike() && white_rules_.dots > kManyDots) ||
                       (white_rules_.prevail && white_rules_.thickness >= item.box.ShortSide());
  return is_graphic && is_rule && item.box.ShortSide() < kThinRule;
}

bool InkCoverage::IsNearWhiteElementInvisible(const InkItem& item, const ColorCounts* colors) {
  if (IsThinWhiteRule(item)) return false;
  // The cheap test comes first: if nothing painted before gives contrast, no render is needed.
  if (std::ranges::none_of(DecidedMeeting(item.box), [&](const Decided* decided) {
        return items_[decided->item].IsPaintedBefore(item) && MakesVisible(*decided, item);
      })) {
    return true;
  }
  return IsWhiteThroughout(item) || (colors && CountPixels(*colors, [](Argb color) {
                                                 return pdf::AlphaOf(color) >= kLeastSeenAlpha;
                                               }) == 0);
}

// Whether the near-white `item`, which can be seen, hides what lies within it.
bool InkCoverage::IsSolid(const InkItem& item, const ColorCounts* colors) const {
  if (IsThinWhiteRule(item)) return false;
  // No counts are passed when the colour was found in another way. Then the edition decides.
  if (!colors) return context_.edition() == Edition::Full;
  constexpr int kSolid = 51;
  constexpr double kSparseText = 0.84, kSparse = 0.75;
  const bool is_text = item.element->IsText();
  const int faint = CountPixels(
      *colors, [&](Argb color) { return pdf::AlphaOf(color) < (is_text ? kLeastSeenAlpha : kSolid); });
  // With 80 of 100 pixels faint, text is still solid and anything else is not, since letters leave
  // much of their box empty.
  return !(faint > (is_text ? kSparseText : kSparse) * CountPixels(*colors));
}

// The covered elements are not dropped. They just stop making later white ones visible.
void InkCoverage::MarkCoveredBy(const InkItem& item) {
  for (Decided* decided : DecidedMeeting(item.box)) {
    const InkItem& other = items_[decided->item];
    if (other.IsPaintedBefore(item) && item.box.Contains(other.box)) decided->is_covered = true;
  }
}

void InkCoverage::DropNearWhite() {
  constexpr float kUsual = 24;
  constexpr size_t kMaxDecided = 5000;  // for what has to be guessed
  decided_grid_.emplace(page_, items_.size());
  // Goes in painting order, so decided_ holds what was painted up to here and stays, and each
  // decision builds on those below it.
  for (int i = 0; i < std::ssize(items_) && !HasCostEnough(); ++i) {
    const InkItem& item = items_[i];
    if (item.is_gone) continue;
    Decided decided{.item = i};
    Argb color = item.color;
    const ColorCounts* colors = nullptr;
    // The guesses go from text to two-colour ink and last to plain white. After more than 5000
    // decided elements the first two are skipped, for they search the decided ones each time.
    if (color == 0 && decided_.size() <= kMaxDecided) color = TextColorFromRender(item);
    if (color == 0 && decided_.size() <= kMaxDecided) color = TwoColorInkColor(item);
    if (color == 0 && item.shows_only_white) {
      color = kWhite;
      colors = &item.colors;
    }
    if (color != 0) {
      decided.is_near_white = ColorDistance(color, kWhite) <= WhiteDistance(color, item.box, kUsual);
      if (decided.is_near_white && !IsUnderNonWhiteChild(*item.element, children_)) {
        const bool is_invisible = IsNearWhiteElementInvisible(item, colors);
        // Asked again because the search may have used up the budget, after which nothing more is
        // dropped.
        if (is_invisible && !HasCostEnough()) {
          Drop(i);
          continue;
        }
        if (!is_invisible && IsSolid(item, colors)) MarkCoveredBy(item);
      }
    }
    // List and grid must grow together, since the grid returns places in the list. A dropped
    // element enters neither and is no ground for later ones.
    decided_.push_back(decided);
    decided_grid_->Add(item.box);
    decided_paths_ += item.element->IsPath();
  }
}

bool InkCoverage::IsRuleOverWhiteOnly(int i) {
  constexpr float kShort = 10.5f, kMostCrossed = 21;
  const CJXQDFLR_Rect& rule = items_[i].box;
  const float length = rule.LongSide();
  return std::ranges::none_of(Beneath(i, rule), [&](int below) {
    const InkItem& item = Measured(below);
    // A known colour that is faint or white is no ground. Without a single colour the element
    // counts as one, which keeps the rules.
    if (item.color != 0 &&
        (pdf::AlphaOf(item.color) < kSolidBeneath[context_.edition()] || !ColorsDiffer(item.color, kWhite))) {
      return false;
    }
    // A short rule needs a ground that holds it whole. For a longer one, an overlap of more than
    // 15% of its length is enough, but never more than 21 points are asked: 15 for a rule of 100,
    // 21 for one of 200.
    if (length < kShort) return item.box.Contains(rule);
    const CJXQDFLR_Rect common = item.box.Intersection(rule);
    return !item.IsRuleOrDot() && common.HasArea() &&
           common.LongSide() > std::min(0.15f * length, kMostCrossed);
  });
}

// White rules part the cells of a coloured table; alone they are nothing.
void InkCoverage::DropWhiteRules() {
  constexpr size_t kLeastWhite = 3;
  constexpr float kShare = 0.87f, kShareIfFewOthers = 0.83f;
  float area = 0, white_area = 0;
  size_t count = 0;
  std::vector<int> white;
  for (int i = 0; i < std::ssize(items_); ++i) {
    const InkItem& item = items_[i];
    if (item.is_gone || !item.element->IsPath() || !item.IsRuleOrDot()) continue;
    ++count;
    area += item.box.Area();
    if (!(ColorDistance(item.color, kWhite) <= WhiteDistance(item.color, item.box, ColorDistanceThreshold))) {
      continue;
    }
    white_area += item.box.Area();
    white.push_back(i);
  }
  if (!(area >= 1) || white.size() < kLeastWhite) return;
  // With 8 white rules out of 10, two others remain, so 83% of the area is enough. With three or
  // more others it takes 87%.
  const float share = count - white.size() < kLeastWhite ? kShareIfFewOthers : kShare;
  if (!(white_area >= share * area)) return;
  // All or none: one white rule on a coloured ground shows that they part cells, and the rest stay
  // with it.
  if (!std::ranges::all_of(white, [&](int rule) { return IsRuleOverWhiteOnly(rule); })) return;
  if (HasCostEnough()) return;
  std::ranges::for_each(white, [&](int rule) { Drop(rule); });
}

}  // namespace layout
