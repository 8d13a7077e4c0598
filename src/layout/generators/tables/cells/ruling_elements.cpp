/*
 * Sorts the elements of a table region into those that draw its grid lines and the content that
 * remains. Each candidate is matched against the grid by its marks; a match files it under its
 * lines in the region and adds it to the rulings, a miss makes it content. Later steps may still
 * move rulings back: a closer look at each line, then a test for pieces apart from the frame. A
 * gutter grid takes a shorter way without these steps. IsPaintedArea stands apart and checks
 * whether rulings are rather a painted surface.
 */
#include "layout/generators/tables/cells/ruling_elements.h"

#include <cmath>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/path_element.h"
#include "layout/generators/tables/cells/border_pieces.h"
#include "layout/generators/tables/grid/line_matching.h"

namespace layout {
namespace {

constexpr float kCheckBox = 10.5f;  // points

// A box to tick is no cell. Where characters are recognised in drawings, that has found it; elsewhere its
// size must do.
bool IsSmallSquareElement(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& rect) {
  constexpr float kLeastShare = 0.55f, kTolerance = 0.5f;
  const CJXQDFLR_RecognizeOptions& options = element.GetRecognizeContext().options;
  if (options.models && options.line_ocr != CJXQDFLR_RecognizeOptions::kLineOcrOff)
    return IsPathWithParts(element);
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  // Sides above 5.775 and below 10.5 points count, so 9 by 9 passes and 4 by 4 does not. A path
  // with rounded corners is left to the line matching.
  return rect.ShortSide() > kLeastShare * kCheckBox && rect.LongSide() < kCheckBox &&
         std::fabs(rect.Width() - rect.Height()) < kTolerance &&
         !(path && path->findings().rounded_corner != 0);
}

// A rounded corner of the frame, of a few pixels, in a corner of the picture.
bool IsCornerArcPath(const CJXQDFLR_PathElement& path, const PixelRect& box, const PixelRect& picture) {
  constexpr int kLargest = 3, kMaxSegments = 30;
  constexpr float kLeastRatio = 0.8f;
  const bool is_in_corner =
      (box.x == 0 || box.Columns().end == picture.width) && (box.y == 0 || box.Rows().end == picture.height);
  const CJXQDFLR_Rect rect = BoxOf(path);
  return is_in_corner && box.width <= kLargest && box.height <= kLargest && rect.HasArea() &&
         rect.ShortSide() >= kLeastRatio * rect.LongSide() &&
         path.GetSegmentRange().Length() <= kMaxSegments && path.GetPartCounts().curved > 0 &&
         path.OnlyRoundsCorners();
}

// Does one collection and is then spent, since the result is moved out of `rulings_`. It walks
// over its own copy of the source list, because the region's lists change on the way.
class RulingCollector {
 public:
  explicit RulingCollector(TableRegion& region)
      : region_(region),
        has_frame_(!region.frame_elements.empty()),
        source_(has_frame_ ? region.frame_elements : region.elements),
        source_paths_(source_),
        region_paths_(region.elements),
        line_of_piece_(region, &source_paths_),
        line_of_part_(region, &region_paths_) {}

  ElementList Collect(const RulingCollection& how) {
    ElementList content;
    for (CJXQDFLR_ContentElement* element : source_) {
      // Place reads the first mark of a non-path without asking, so elements without a record must
      // be turned away before it.
      if (!region_.marks.ElementHasLineRecord(*element) || !Place(*element)) content.push_back(element);
    }
    // Parts of the frame are added before the refinement, which can then judge them with their
    // lines and know them as outlines.
    if (has_frame_) AddPartsOfFrame();
    if (how.refine) AppendElements(content, RefineLineMembers(region_, rulings_, outlines_));
    if (how.drop_strays) AppendElements(content, TakeStrays());
    if (!how.keep_content) ReturnContent(std::move(content));
    return std::move(rulings_);
  }

  // In a grid of cells that have a frame each, only whole lines count.
  ElementList CollectOnGutterGrid() {
    ElementList content;
    for (CJXQDFLR_ContentElement* element : source_) {
      if (!element->IsPath() || !PlaceOnGutterGrid(*element)) content.push_back(element);
    }
    ReturnContent(std::move(content));
    return std::move(rulings_);
  }

 private:
  void File(CJXQDFLR_ContentElement& element, const GridLine& line) {
    // All lines of an element are filed in one go, so a look at the last member is enough to keep
    // it from standing twice under one line.
    ElementList& members = region_.line_members.lines[line.axis][line.position];
    if (members.empty() || members.back() != &element) members.push_back(&element);
  }

  // Always returns true, so that callers can end a chain of conditions with it. `lines` may be
  // empty: the element is then a ruling that no line lists.
  bool Accept(CJXQDFLR_ContentElement& element, std::span<const GridLine> lines) {
    rulings_.push_back(&element);
    for (const GridLine& line : lines) File(element, line);
    if (CJXQDFLR_PathElement* const path = AsPathElement(&element)) path->SetPathFlag(true);
    return true;
  }

  bool AcceptOutline(CJXQDFLR_ContentElement& element, std::span<const GridLine> lines) {
    outlines_.push_back(&element);
    return Accept(element, lines);
  }

  // ---- One element

  bool Place(CJXQDFLR_ContentElement& element) {
    const std::span<const ElementMark> marks = region_.marks.Of(element);
    if (CJXQDFLR_PathElement* path = AsPathElement(&element)) {
      return marks.size() == 1 ? PlacePath(*path, marks[0]) : PlaceStrokes(*path, marks);
    }
    const PixelRect& box = marks[0].place.box;
    if (!(element.IsText() || element.IsImage() || element.IsShading()) || box.IsEmpty()) return false;
    // Without any rulings, a full stop is a full stop.
    if (region_.kind == TableKind::kBorderless && element.IsText() && box.Area() == 1) return false;
    const std::optional<GridLine> line = line_of_piece_.MatchEdgeToGridLine(element, box);
    return line && Accept(element, {&*line, 1});
  }

  // Tries one reading after the other. A path with frame edges or segments gets no second try as a
  // single piece when its sides match no line; only a path taken as one box goes on to the corner
  // arc and the double rule.
  bool PlacePath(CJXQDFLR_PathElement& path, const ElementMark& mark) {
    if (IsSmallSquareElement(path, mark.place.rect)) return false;
    std::vector<GridLine> lines;
    if (mark.segment_source == SegmentSource::kFrameEdges) {
      return line_of_part_.MatchBoxSidesToGridLines(path, mark.place.rect, lines) &&
             AcceptOutline(path, lines);
    }
    if (mark.HasSegments()) {
      return line_of_part_.MatchEdgeRectsToGridLines(path, mark.segments, lines) &&
             AcceptOutline(path, lines);
    }
    const PixelRect& box = mark.place.box;
    if (box.IsEmpty()) return false;
    if (const std::optional<GridLine> line = line_of_piece_.MatchEdgeToGridLine(path, box)) {
      return Accept(path, {&*line, 1});
    }
    // A corner arc belongs to no line, but as a ruling it stays out of the content.
    if (IsCornerArcPath(path, box, region_.picture().Bounds())) return Accept(path, {});
    const std::optional<GridLine> line = MatchDoubleRule(path, box);
    return line && Accept(path, {&*line, 1});
  }

  // A path that draws several lines, each painted by itself.
  bool PlaceStrokes(CJXQDFLR_PathElement& path, std::span<const ElementMark> marks) {
    if (IsSmallSquareElement(path, BoxOf(path))) return false;
    std::vector<GridLine> lines;
    for (const ElementMark& mark : marks) {
      if (!mark.IsRule()) continue;
      const std::span<const GridPlace> whole(&mark.place, 1);
      // The result is not asked for here: lines gather over all marks, and a single match among
      // them makes the whole path a ruling.
      line_of_part_.MatchEdgeRectsToGridLines(path, mark.HasSegments() ? mark.segments : whole, lines);
    }
    return !lines.empty() && Accept(path, lines);
  }

  std::optional<GridLine> MatchDoubleRule(const CJXQDFLR_PathElement& path, const PixelRect& box) const {
    constexpr float kSquare = 0.5f;
    const CJXQDFLR_Rect rect = BoxOf(path);
    const float difference = rect.Width() - rect.Height();
    const bool is_square = std::fabs(difference) < kSquare;
    std::optional<GridLine> line;
    // A box of 40 by 1 is tried as a level rule only; one of 2 by 1.8 differs by less than 0.5 and
    // is tried level first, then upright.
    if (is_square || difference > 0) line = line_of_piece_.FindGridLineInBand({box.x, box.y}, Axis::X);
    if (!line && (is_square || difference < 0))
      line = line_of_piece_.FindGridLineInBand({box.x, box.y}, Axis::Y);
    return line;
  }

  // Of a frame that was found apart, parts may have been painted with the content.
  void AddPartsOfFrame() {
    std::erase_if(region_.elements, [&](CJXQDFLR_ContentElement* element) {
      const ElementMark* mark = element->IsPath() ? region_.marks.OnlyOf(*element) : nullptr;
      if (!mark || !mark->IsRule() || !mark->HasSegments()) return false;
      std::vector<GridLine> lines;
      const bool is_found = mark->segment_source == SegmentSource::kFrameEdges
                                ? line_of_part_.MatchBoxSidesToGridLines(*element, mark->place.rect, lines)
                                : line_of_part_.MatchEdgeRectsToGridLines(*element, mark->segments, lines);
      // If the pass over the frame has taken the element already, it only leaves the content and
      // is not filed again.
      const bool is_new = std::ranges::find(rulings_, element) == rulings_.end();
      return is_found && (!is_new || AcceptOutline(*element, lines));
    });
  }

  // ---- A gutter grid

  static bool IsSmallSquare(const CJXQDFLR_Rect& rect) {
    constexpr float kTolerance = 0.5f;  // points
    return rect.ShortSide() > kCheckBox / 2 && rect.LongSide() < kCheckBox &&
           std::fabs(rect.Width() - rect.Height()) < kTolerance;
  }

  bool PlaceOnGutterGrid(CJXQDFLR_ContentElement& element) {
    std::vector<GridLine> lines;
    for (const ElementMark& mark : region_.marks.Of(element)) {
      if (IsSmallSquare(mark.place.rect)) continue;
      for (const GridPlace& piece : RulingsIn(element, mark)) {
        if (const std::optional<GridLine> line = MatchGutterLine(piece)) lines.push_back(*line);
      }
    }
    return !lines.empty() && Accept(element, lines);
  }

  std::optional<GridLine> MatchGutterLine(const GridPlace& piece) const {
    constexpr float kLong = 3;
    const auto& [rect, box] = piece;
    const bool is_square = box.width == box.height;
    std::optional<GridLine> line;
    // The pixel box decides the direction; when it is square, the exact rectangle does. Within one
    // pixel, 0.2 wide and 0.9 high is more than three times as high as wide, so only the upright
    // line is tried.
    if (box.width > box.height || (is_square && rect.Height() <= kLong * rect.Width())) {
      line = line_of_piece_.FindGridLineContainingRect(box, Axis::X);
    }
    if (!line && (box.height > box.width || (is_square && rect.Width() <= kLong * rect.Height()))) {
      line = line_of_piece_.FindGridLineContainingRect(box, Axis::Y);
    }
    return line;
  }

  // ---- Strays

  // The rulings in groups of which each touches the next.
  ElementGroups GroupByTouch() const {
    const std::vector<CJXQDFLR_Rect> rects = BoxesOf(rulings_);
    const BoxGrid boxes(rects);
    std::vector<bool> is_free(rulings_.size(), true);
    ElementGroups groups;
    for (int seed = boxes.Count() - 1; seed >= 0; --seed) {
      if (!is_free[seed]) continue;
      is_free[seed] = false;
      std::vector<int> members{seed};
      // `members` grows while it is walked, hence the index: each ruling found brings in its own
      // neighbours until the group is closed.
      for (size_t i = 0; i < members.size(); ++i) {
        const CJXQDFLR_Rect reach = boxes[members[i]].Inflated(1, 1);
        for (const int index : boxes.Meeting(reach)) {
          if (!is_free[index] || !reach.Intersects(boxes[index])) continue;
          // Marked at once, so that no later member can add it again.
          is_free[index] = false;
          members.push_back(index);
        }
      }
      ElementList& group = groups.emplace_back();
      for (const int index : members) group.push_back(rulings_[index]);
    }
    return groups;
  }

  // What does not touch the frame, if there is one that is about as large as all rulings together.
  ElementList TakeStrays() {
    constexpr size_t kFewestRulings = 5;
    constexpr float kNearlyAll = 0.9f;
    if (rulings_.size() < kFewestRulings) return {};
    const ElementGroups groups = GroupByTouch();
    if (groups.size() < 2) return {};
    // The share is taken of the box around all rulings. If that is 200 by 110, a group needs
    // 19800, so a frame of 200 by 100 passes.
    const float least_area = kNearlyAll * BoxOf(rulings_).Area();
    ElementList frame, strays;
    for (const ElementList& group : groups)
      AppendElements(BoxOf(group).Area() >= least_area ? frame : strays, group);
    // Without a main frame nothing counts as stray: the swap makes all groups rulings again.
    if (frame.empty()) std::swap(frame, strays);
    rulings_ = std::move(frame);
    return strays;
  }

  // With a separate frame, the region's elements are kept and the unused frame elements join them;
  // otherwise `content` is what is left of those elements and replaces them.
  void ReturnContent(ElementList content) {
    if (has_frame_) {
      AppendElements(region_.elements, content);
      region_.frame_elements.clear();
    } else {
      region_.elements = std::move(content);
    }
  }

  // Members are initialised in this order, and it matters: `source_` depends on `has_frame_`, its
  // neighbours on `source_`, and the matchers take pointers to the neighbours.
  TableRegion& region_;
  const bool has_frame_;
  const ElementList source_;
  const PathNeighbours source_paths_, region_paths_;
  const GridLineMatcher line_of_piece_, line_of_part_;
  ElementList rulings_;
  ElementList outlines_;
};

}  // namespace

ElementList CollectRulingElements(TableRegion& region, const RulingCollection& how) {
  if (region.gutter_grid) return RulingCollector(region).CollectOnGutterGrid();
  // Has to run before the collector is built, whose matchers are made from the region.
  FindDoubleRules(region);
  return RulingCollector(region).Collect(how);
}

bool IsPaintedArea(const TableRegion& region, ElementSpan rulings) {
  if (rulings.empty()) return false;
  const auto is_whole = [&](const CJXQDFLR_ContentElement& element) {
    const ElementMark* mark = region.marks.OnlyOf(element);
    return mark && !mark->HasSegments();
  };
  const auto is_plain_fill = [](const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_PathElement* path = AsPathElement(&element);
    return path && path->IsFilledPath() && !path->IsStrokedPath();
  };
  ElementList fills;
  int others = 0;
  float size_of_others = 0;
  for (CJXQDFLR_ContentElement* ruling : rulings) {
    const CJXQDFLR_Rect box = BoxOf(*ruling);
    if (!is_whole(*ruling)) return false;
    if (ruling->IsPath()) {
      // An exactly square fill may be thinner than a hairline; any other may not.
      if (!is_plain_fill(*ruling) || (box.Width() != box.Height() && box.ShortSide() < thickest::kHairline))
        return false;
      fills.push_back(ruling);
    } else {
      ++others;
      size_of_others += box.ShortSide();
    }
  }
  for (CJXQDFLR_ContentElement* element : region.elements) {
    if (is_plain_fill(*element) && is_whole(*element)) fills.push_back(element);
  }
  if (!GetElementsColor(fills, /*test_edges=*/true)) return false;
  // Texts, images and shadings among the rulings may be many or thick, but not both: of 5 rulings,
  // 3 are too many once their short sides add up to more than twice that of the section.
  if (others > std::ssize(rulings) / 2 && size_of_others > 2 * BoxOf(region.section()).ShortSide())
    return false;

  const KeyBitmap picture = region.picture();
  // Alpha is masked off, so a pixel is unpainted when its colour bits are all zero.
  constexpr auto is_unpainted = [](Argb pixel) { return (pixel & 0xFFFFFF) == 0; };
  int ruled = 0, filled = 0;
  for (int y = 0; y < picture.height(); ++y) {
    for (const Argb pixel : picture.Row(y)) {
      if (is_unpainted(pixel)) return false;
      ruled += IsRulePixel(pixel);
      filled += IsGraphicPixel(pixel);
    }
  }
  const int all = picture.width() * picture.height();
  // Of 100 pixels, 85 graphic and 15 rule pixels pass. 100 graphic ones fail, and so do 40 graphic
  // and 60 rule ones, as the fills must outweigh the rules. An empty picture fails too.
  return filled < all && ruled < filled && ruled + filled >= all;
}

}  // namespace layout
