/*
 * Answers questions about elements and their surroundings: what shape and colour a path has, which
 * rules touch or cover it, and what falls into a strip or box. PathNeighbours and StripReader are
 * built once and can then be queried repeatedly; each keeps boxes whose index matches its list of
 * elements, so the two must stay in step. Some tests work in page space and others in pixels of
 * the region's picture. The functions further down read a section's place in the structure tree,
 * merge lists of elements and put layers in reading order.
 */
#include "layout/generators/tables/element_checks.h"

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/metadata.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

constexpr Argb kLinkBlue = 0xFF0000FF;  // of underlines that a program draws below links

// Thin in one direction by a factor of three.
std::optional<Axis> RuleAxis(const CJXQDFLR_Rect& box) {
  if (box.Width() > 3 * box.Height()) return Axis::X;
  if (box.Height() > 3 * box.Width()) return Axis::Y;
  return std::nullopt;
}

// Where another rule would touch this one.
CJXQDFLR_Rect Surroundings(const CJXQDFLR_Rect& box, float tolerance) {
  constexpr float kBeyondEnds = 0.5f;
  const std::optional<Axis> axis = RuleAxis(box);
  // A box without a clear direction gets no margin, whatever the tolerance.
  if (!axis) return box;
  // Along the rule the margin is fixed at 0.5; the tolerance applies only across it.
  return *axis == Axis::X ? box.Inflated(kBeyondEnds, tolerance) : box.Inflated(tolerance, kBeyondEnds);
}

bool LastFigureIsClosed(const CJXQDFLR_PathElement& path) {
  const std::span<const CJXQ_PathPoint> points = path.GetPathObject().path.GetPoints();
  return !points.empty() && points.back().close;
}

bool ShareEdgeOrOverlap(const PixelRect& a, const PixelRect& b) {
  return !a.Intersection(b).IsEmpty() || a.Columns().end == b.x || b.Columns().end == a.x ||
         a.Rows().end == b.y || b.Rows().end == a.y;
}

bool IsGraphicsPath(const CJXQDFLR_ContentElement& element) {
  return element.IsPath() || element.IsShading();
}

bool LayerReadingOrderLess(const CJXQDFLR_SectRecipeLayer& a, const CJXQDFLR_SectRecipeLayer& b) {
  const PixelRect a_box = a.GetPixelRect(), b_box = b.GetPixelRect();
  const CJXQDFLR_IntRange a_rows = a_box.Rows(), b_rows = b_box.Rows();
  // Rows 0 to 10 and 2 to 8 are side by side and go by x; rows 0 to 10 and 5 to 15 overlap only in
  // part and go by y.
  const bool side_by_side =
      a_rows.Intersects(b_rows) && (a_box.y == b_box.y || a_rows.Contains(b_rows) || b_rows.Contains(a_rows));
  return side_by_side ? a_box.x < b_box.x : a_box.y < b_box.y;
}

}  // namespace

bool IsPlainPathElement(const CJXQDFLR_ContentElement& element) {
  return element.IsPath() && !HasPathOrImageParts(element);
}

bool IsBoxLikePathElement(const CJXQDFLR_PathElement& path) {
  constexpr float kShortest = 1.25f;  // points
  if (path.GetPathObject().path.AsRect()) return true;
  const CJXQDFLR_IntRange segments = path.GetSegmentRange(), shapes = path.GetShapeRange();
  for (int i = segments.begin; i < segments.end; ++i) {
    const CJXQDFLR_Segment line = path.GetSegmentLine(i);
    if (!line.IsNearHorizontal(kSinTenDegrees, kShortest) && !line.IsNearVertical(kSinTenDegrees, kShortest))
      return false;
    if (path.GetSegmentRect(i).ShortSide() > thickest::kPlainRule) return false;
  }
  if (shapes.Length() < 2) return true;
  const CJXQDFLR_Rect whole = BoxOf(path);
  // On at least one axis, each shape must start or end where the whole does: within 0 to 10, parts
  // 0 to 4 and 6 to 10 pass, while a part from 3 to 7 fails.
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    for (int i = shapes.begin; i < shapes.end; ++i) {
      const CJXQDFLR_FloatRange part = Along(path.GetShapeRect(i), axis), all = Along(whole, axis);
      if (!FloatNearlyEqual(part.lo, all.lo) && !FloatNearlyEqual(part.hi, all.hi)) return false;
    }
    return true;
  });
}

std::optional<Argb> GetPathLineColor(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  if (!path || !path->link() || path->GetPathObject().color_state.IsNull()) return std::nullopt;
  const auto& colors = *path->GetPathObject().color_state;
  // The stroke goes before the fill. A pattern has no single colour to read here, so it is passed
  // over, and the colour of the whole element is taken if no plain one applies.
  if (path->IsStrokedPath() && !colors.stroke_color.IsPattern()) return GetPathStrokeColor(*path->link());
  if (path->IsFilledPath() && !colors.fill_color.IsPattern()) return GetPathFillColor(*path->link());
  if (colors.stroke_color.IsPattern() || colors.fill_color.IsPattern()) return GetElementColor(element);
  return std::nullopt;
}

std::optional<Argb> GetPathPaintColor(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  if (!path || !path->link()) return std::nullopt;
  const auto fill = path->IsFilledPath() ? GetPathFillColor(*path->link()) : std::nullopt;
  const auto stroke = path->IsStrokedPath() ? GetPathStrokeColor(*path->link()) : std::nullopt;
  const std::optional<Argb> color = fill ? fill : stroke;
  // Fill and stroke of different colours give no single answer, nor does the value 0. If the fill
  // yields no colour, that of the stroke is used.
  if (!color || *color == 0 || (fill && stroke && fill != stroke)) return std::nullopt;
  return color;
}

bool RectsConnect(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, float tolerance) {
  if (a.IsInvalid() || b.IsInvalid()) return false;
  const CJXQDFLR_Rect common = a.Intersection(b);
  // A negative width or height of the intersection is read as a distance: boxes 1 apart connect at
  // a tolerance of 1.5.
  if (common.Width() >= -tolerance && common.Height() >= -tolerance) return true;

  // Otherwise the boxes connect if they lie in one line along the longer side of a, with nearly
  // equal edges across it and a gap of at most the tolerance. A square has no longer side and
  // fails.
  const Axis axis = LongAxis(a);
  const CJXQDFLR_FloatRange a_across = Across(a, axis), b_across = Across(b, axis);
  const CJXQDFLR_FloatRange a_along = Along(a, axis), b_along = Along(b, axis);
  return a.Width() != a.Height() && FloatNearlyEqual(a_across.lo, b_across.lo, tolerance) &&
         FloatNearlyEqual(a_across.hi, b_across.hi, tolerance) &&
         ((b_along.hi >= a_along.lo && b_along.lo <= a_along.hi + tolerance) ||
          (a_along.hi >= b_along.lo && a_along.lo <= b_along.hi + tolerance));
}

// ---- Neighbours

PathNeighbours::PathNeighbours(ElementSpan elements)
    : paths_([&] {
        // boxes_ is made from paths_, so paths_ must be declared first, and an index names the
        // same path in both.
        ElementList paths;
        std::ranges::copy_if(elements, std::back_inserter(paths), &CJXQDFLR_ContentElement::IsPath);
        return paths;
      }()),
      boxes_(BoxesOf(paths_)) {}

// True if no other path in the element's surroundings satisfies blocks. The element is skipped by
// address, and one that is no path gets false.
template <class Blocks>
bool PathNeighbours::NothingNear(const CJXQDFLR_ContentElement& element, float tolerance,
                                 Blocks blocks) const {
  if (!element.IsPath()) return false;
  const CJXQDFLR_Rect around = Surroundings(BoxOf(element), tolerance);
  return std::ranges::none_of(boxes_.Meeting(around), [&](int index) {
    return paths_[index] != &element && boxes_[index].Intersects(around) && blocks(index);
  });
}

// Only the neighbours are tested for being rules; the element itself just has to be a path.
bool PathNeighbours::IsIsolatedRuleElement(const CJXQDFLR_ContentElement& element, float tolerance) const {
  return NothingNear(element, tolerance, [&](int index) { return IsRuleOrDot(boxes_[index]); });
}

bool PathNeighbours::IsPathClearOfRulesAndLineMarks(const CJXQDFLR_ContentElement& element,
                                                    const ElementMarks& marks, float tolerance) const {
  return NothingNear(element, tolerance, [&](int index) {
    if (IsRuleOrDot(boxes_[index])) return true;
    // A path that is no rule by its box still blocks if its only mark is a rule without segments.
    const ElementMark* const mark = marks.OnlyOf(*paths_[index]);
    return mark && mark->IsRule() && !mark->HasSegments();
  });
}

bool PathNeighbours::RuleLengthsCoverSection(const CJXQDFLR_ContentElement& element, float width,
                                             float height) const {
  constexpr float kMost = 0.95f;
  if (!element.IsPath()) return false;
  const auto is_counted = [](const CJXQDFLR_ContentElement& path, const CJXQDFLR_Rect& box) {
    if (!box.IsRuleLike()) return false;
    const std::optional<Argb> color = GetPathLineColor(path);
    return color && *color != kLinkBlue;
  };
  // The sums are made at the first call and kept, so this const method writes to the object.
  if (!rule_lengths_) {
    rule_lengths_.emplace();
    for (size_t i = 0; i < paths_.size(); ++i) {
      const CJXQDFLR_Rect& box = boxes_[static_cast<int>(i)];
      if (is_counted(*paths_[i], box)) (*rule_lengths_)[LongAxis(box)] += box.LongSide();
    }
  }
  PerAxis<float> others = *rule_lengths_;
  const CJXQDFLR_Rect own_box = BoxOf(element);
  // Takes the element's own share out again. It must therefore be among the constructor's paths,
  // or a length is subtracted that was not added.
  if (is_counted(element, own_box)) others[LongAxis(own_box)] -= own_box.LongSide();
  // One direction is enough: for a width of 200, the other horizontal rules must add up to more
  // than 190.
  return others.x > kMost * width || others.y > kMost * height;
}

bool PathNeighbours::IsRectCoveredByRules(const CJXQDFLR_ContentElement& element,
                                          const CJXQDFLR_Rect& box) const {
  constexpr float kNearlySquare = 0.1f, kLeastShare = 0.33f, kMost = 0.8f;
  const CJXQDFLR_Rect own_box = BoxOf(element);
  if (!element.IsPath() || !(std::fabs(own_box.Width() - own_box.Height()) >= kNearlySquare)) return false;
  const Axis axis = LongAxis(own_box);
  const float length = Along(box, axis).Length();
  CJXQDFLR_RangeList covered;
  for (const int index : boxes_.Meeting(box)) {
    if (paths_[index] == &element || !boxes_[index].IsRuleLike()) continue;
    const CJXQDFLR_FloatRange common = Along(box.Intersection(boxes_[index]), axis);
    // For a length of 100, a common piece of 33 or less is ignored. Rules over 0 to 40 and 35 to
    // 85 merge to 85, which is above the 80 needed.
    if (common.Length() > kLeastShare * length) covered.InsertRange(common);
  }
  return covered.TotalLength() > kMost * length;
}

bool IsRectFramedOnTwoSides(ElementSpan elements, const CJXQDFLR_Rect& box, float max_thickness) {
  constexpr float kMost = 0.85f;
  if (!box.HasArea() || box.NullIfZero().IsNull()) return false;
  const Axis axis = LongAxis(box);
  const auto strip = [&](float from) {
    return CJXQDFLR_Rect::FromRanges(axis, Along(box, axis), {from, from + 1});
  };
  const CJXQDFLR_FloatRange across = Across(box, axis);
  // Above a wide box and below it; left of a tall one and right of it.
  const CJXQDFLR_Rect before = strip(axis == Axis::X ? across.hi : across.lo - 1);
  const CJXQDFLR_Rect behind = strip(axis == Axis::X ? across.lo - 1 : across.hi);
  CJXQDFLR_RangeList at_first, at_second;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect rule = BoxOf(*element);
    if (!element->IsPath() || LongAxis(rule) != axis || !rule.IsRuleLike(max_thickness)) continue;
    if (rule.Intersects(before)) {
      at_first.InsertRange(Along(rule, axis));
    } else if (rule.Intersects(behind)) {
      at_second.InsertRange(Along(rule, axis));
    }
  }
  // The longest unbroken stretch counts on each side, and the weaker side decides: a box 200 long
  // needs more than 170 on both.
  return std::min(at_first.ExtremeLength(Extreme::kLargest), at_second.ExtremeLength(Extreme::kLargest)) >
         kMost * box.LongSide();
}

bool IsArcPathTouchingRect(const PixelRect& box, const CJXQDFLR_ContentElement& element,
                           const PixelRect& own_box, bool only_markers) {
  constexpr PerEdition<float> kLargestClosed{.full = 4.5f, .lite = 2.5f};  // points
  constexpr float kNearlySquare = 0.5f, kDot = 1.5f;                       // points
  constexpr int kMaxParts = 30;
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  if (!path) return false;
  if (own_box.width == own_box.height) {
    // What is square in pixels has to pass two more tests: it must not be a dot below 1.5 points,
    // nor a closed figure below 4.5 points, or 2.5 in the lite edition.
    const CJXQDFLR_Rect rect = BoxOf(element);
    if (std::fabs(rect.Width() - rect.Height()) < kNearlySquare && rect.LongSide() < kDot) return false;
    if (rect.LongSide() < kLargestClosed[element.GetRecognizeContext().edition()] &&
        LastFigureIsClosed(*path))
      return false;
  }
  const CJXQDFLR_IntRange parts = path->GetCharIntRange();
  if (!parts.HasLength() || parts.Length() > kMaxParts || (only_markers && !path->OnlyRoundsCorners()))
    return false;
  for (int i = parts.begin; i < parts.end; ++i) {
    // The first curve ends the search, and the answer then depends on the two pixel boxes alone.
    if (path->PartIsCurve(i)) return ShareEdgeOrOverlap(box, own_box);
  }
  return false;
}

bool ElementsTileTheirUnion(ElementSpan elements) {
  constexpr float kMostMissing = 0.01f;
  float sum = 0;
  CJXQDFLR_Rect all;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    sum += box.Area();
    all.Union(box);
  }
  const float area = all.Area(), count = static_cast<float>(elements.size());
  // Compares the sum of the areas with the area around them all. For four boxes with 1000 around
  // them, the difference must stay below min(10, 4) = 4. An empty list fails, as 0 is not more
  // than 0.
  return area > count && std::fabs(area - sum) < std::min(kMostMissing * area, count) && !IsRuleOrDot(all);
}

DrawingRuns GroupConsecutivePathElements(ElementSpan elements) {
  DrawingRuns result;
  if (elements.empty()) result.all_graphics = false;
  const CJXQDFLR_ContentElement* last = nullptr;
  for (CJXQDFLR_ContentElement* element : elements) {
    const bool is_graphics = IsGraphicsPath(*element);
    result.all_graphics &= is_graphics;
    // A run goes on while the kind stays the same and the object index grows by at most one: paths
    // 4 and 5, text 6 and path 9 give three runs.
    const bool goes_on = last && IsGraphicsPath(*last) == is_graphics &&
                         element->GetPageObjectIndex() - last->GetPageObjectIndex() <= 1;
    if (!goes_on) result.runs.emplace_back();
    result.runs.back().push_back(element);
    last = element;
  }
  return result;
}

RulesBySize SplitPathLinesBySize(const TableRegion& region) {
  RulesBySize rules;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    if (!element->IsPath() || !region.marks.ElementHasLineRecord(*element)) continue;
    const CJXQDFLR_Rect box = BoxOf(*element);
    // The order matters: a dot can also be shorter than the pixel size and would then land among
    // the small rules.
    ElementList& group = box.Width() < 1 && box.Height() < 1            ? rules.dots
                         : box.LongSide() < region.section_pixel_size() ? rules.small
                                                                        : rules.large;
    group.push_back(element);
  }
  return rules;
}

// ---- Places

CJXQDFLR_Rect PixelsAsBox(const PixelRect& pixels) {
  // The pixel's y is taken over as it is, not turned into page space, so these boxes may only be
  // compared with others in pixels.
  const auto edge = [](int position) { return static_cast<float>(position); };
  return {edge(pixels.x), edge(pixels.x + pixels.width), edge(pixels.y), edge(pixels.y + pixels.height)};
}

// places_ keeps pointers to the region's marks, which must stay in place as long as the reader is
// used.
StripReader::StripReader(const TableRegion& region)
    : places_(CollectPlaces(region)), boxes_(PixelBoxes(places_)) {}

std::vector<StripReader::Place> StripReader::CollectPlaces(const TableRegion& region) {
  std::vector<Place> places;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      // A text enters with each of its marks, another element only with its graphic ones.
      if (entry.element->IsText() || mark.ink == InkClass::kGraphic) places.push_back({entry.element, &mark});
    }
  }
  return places;
}

std::vector<CJXQDFLR_Rect> StripReader::PixelBoxes(std::span<const Place> places) {
  std::vector<CJXQDFLR_Rect> boxes;
  boxes.reserve(places.size());
  for (const Place& place : places) boxes.push_back(PixelsAsBox(place.mark->place.box));
  return boxes;
}

StripContent StripReader::CollectBoxTextAndAreaRanges(const PixelRect& box) const {
  StripContent content;
  ElementList texts;
  for (const int index : boxes_.Meeting(PixelsAsBox(box))) {
    const auto [element, mark] = places_[index];
    // The query with float boxes only preselects; sharing a pixel decides.
    if (mark->place.box.Intersection(box).IsEmpty()) continue;
    if (element->IsText()) {
      if (texts.empty() || texts.back() != element) texts.push_back(element);
      content.text.InsertRange(mark->place.rect.Horizontal());
    } else {
      content.areas.InsertRange(mark->place.rect.Horizontal());
    }
  }
  // -1 stands for a strip without text or without a known font size.
  content.font_size = MeanFontSize(texts).value_or(-1);
  return content;
}

ElementList CollectElementsInPixelRect(const TableRegion& region, const PixelRect& box) {
  ElementList inside;
  if (box.IsEmpty()) return inside;
  // Goes through the elements of the attempt, not those of the region.
  for (CJXQDFLR_ContentElement* element : region.attempt.elements()) {
    const std::optional<PixelRect> place = region.PixelBox(*element);
    if (place && (box.Contains(*place) || place->Area() / 2 < place->Intersection(box).Area()))
      inside.push_back(element);
  }
  return inside;
}

ElementList CollectSectionContentElements(const CJXQDFLR_StructureElement& section) {
  const CJXQDFLR_StructureElement* const root = GetRootStructureElement(section);
  if (!root) return {};
  // A root that is a leaf has content only for itself; for a different section the result is
  // empty.
  if (root->IsLeaf()) return root == &section ? GetContentElementsDeep(section) : ElementList{};
  ElementList elements;
  // From here on the result is the same for whichever section was given: the content of the whole
  // tree, less the artifacts directly below the root.
  for (const CJXQDFLR_StructureElement* child : Children(*root)) {
    if (child->Is(StructureType::kArtifacts)) continue;
    const ElementList content = GetContentElementsDeep(*child);
    elements.insert(elements.end(), content.begin(), content.end());
  }
  return elements;
}

CJXQDFLR_Rect StructureElementBBox(const CJXQDFLR_StructureElement& section) {
  const CJXQDFLR_StructureElement* const root = GetRootStructureElement(section);
  if (!root) return {};
  if (root->IsLeaf()) return BoxOf(section);
  CJXQDFLR_Rect box;
  for (const CJXQDFLR_StructureElement* child : Children(*root)) {
    if (!child->Is(StructureType::kArtifacts)) box.Union(BoxOf(*child));
  }
  return box;
}

bool AreSideColumnsFullyRuled(const TableRegion& region, std::span<const PixelRect> records, size_t index) {
  constexpr float kLeastRun = 0.95f, kLeastHeight = 0.98f;
  const int height = region.height();
  const auto is_ruled = [&](int column) {
    return static_cast<float>(RunOf(region.rulings.lengths.y, column)) >=
           kLeastRun * static_cast<float>(height);
  };
  if (!is_ruled(0) || !is_ruled(region.width() - 1)) return false;
  const CJXQDFLR_Rect own = BoxOf(region.section()), page = StructureElementBBox(region.section());
  // The section must be as wide as the page's content and nearly as high. The records after index
  // must be one pixel wide and at most one pixel off the region's height; if index is the last,
  // none is left and that part holds.
  return FloatNearlyEqual(own.Width(), page.Width()) && own.Height() >= kLeastHeight * page.Height() &&
         std::ranges::all_of(
             records.subspan(std::min(index + 1, records.size())),
             [&](const PixelRect& rule) { return rule.width == 1 && std::abs(height - rule.height) < 2; });
}

void MergeLooseTextIntoShorterList(SidedElements& elements) {
  auto& [first, second, loose] = elements;
  const auto is_text = [](const ElementList& list) {
    return !list.empty() && std::ranges::all_of(list, &CJXQDFLR_ContentElement::IsText);
  };
  // At equal length, the second list is taken as the shorter.
  ElementList& shorter = first.size() < second.size() ? first : second;
  if (first.empty() || second.empty() || !is_text(loose) || !is_text(shorter)) return;
  ElementList both = shorter;
  both.insert(both.end(), loose.begin(), loose.end());
  // The merge is tried on a copy, so that a refusal leaves all three lists as they were.
  if (!GapsCoveredByContent(first.front()->GetRecognizeContext(), CollectElementIndexRanges(both))) return;
  shorter = std::move(both);
  // The texts are in the other list now and would otherwise be listed twice.
  loose.clear();
}

bool HasArxivCreator(const CJXQDFLR_RecognizeContext& context) {
  const std::optional<CJXQ_WideString> creator = CJXQDFLR_Metadata(context.page.GetDocument()).GetCreator();
  const auto names = [&](CJXQ_WideView part) { return creator->Find(part) >= 0; };
  // creator is tested first, because names dereferences it.
  return creator && names(u"arXiv") && names(u"GenPDF") && names(u"tex2pdf");
}

// ---- Order

void SortLayersInReadingOrder(LayerList& layers) {
  // Side by side is no equivalence, so std::sort might run astray.
  for (auto next = layers.begin(); next != layers.end(); ++next) {
    // An insertion sort: the layers before next are already placed, and this one moves back past
    // each neighbour that it precedes, stopping at the first that it does not.
    auto place = next;
    while (place != layers.begin() && LayerReadingOrderLess(**next, **std::prev(place))) --place;
    std::rotate(place, next, std::next(next));
  }
}

}  // namespace layout
