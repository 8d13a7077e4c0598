// Paths that are content, and draw no line of the table: see strokes.h.

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/fill/content/strokes.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/shading/fill_boxes.h"

namespace layout {
namespace {

using PathObject = std::vector<const CJXQDFLR_PathElement*>;

// An ellipse has four curved pieces; more make a symbol.
constexpr int kPlainCurves = 4;

// Looks at the first mark alone, even where an element has several. Callers take null to mean that
// the element is not to be judged, and pass over it.
const ElementMark* FirstMark(const Fill& fill, const CJXQDFLR_ContentElement& element) {
  const std::span<const ElementMark> marks = std::as_const(fill.region().marks).Of(element);
  return marks.empty() ? nullptr : &marks.front();
}

// Many pieces, and not all of them thin rules along the axes: a scribble or signature, wherever it lies.
bool IsDrawnFreely(const CJXQDFLR_PathElement& path) {
  // The limit itself is not enough: a path of 50 pieces returns early, and one of 51 is looked at
  // piece by piece.
  constexpr int kMany = 50;
  constexpr float kShortest = 1.25f;  // points
  const CJXQDFLR_IntRange pieces = path.GetSegmentRange();
  if (!pieces.HasLength() || pieces.Length() <= kMany) return false;
  // One odd piece settles it. It may lean away from both axes, or lie along one and be thicker
  // than a plain rule.
  for (int i = pieces.begin; i < pieces.end; ++i) {
    const CJXQDFLR_Segment line = path.GetSegmentLine(i);
    if (!(line.IsNearHorizontal(kSinTenDegrees, kShortest) ||
          line.IsNearVertical(kSinTenDegrees, kShortest)) ||
        path.GetSegmentRect(i).ShortSide() > thickest::kPlainRule) {
      return true;
    }
  }
  return false;
}

// What becomes of a single path. A symbol is entered as content; the ground of a cell is not, but
// its cell is finished on both axes; anything else is left to the later sorting.
enum class DrawnAs : uint8_t { kOther, kSymbol, kGroundOfCell };

// A symbol stands free in its cell.
DrawnAs KindInCell(const CJXQDFLR_PathElement& path, const PixelRect& box, const PixelRect& cell) {
  // Must come first, or a large figure that keeps clear of the borders would pass for a symbol.
  // Both sides have to be more than half of the cell's: in a cell of 40 by 20 pixels, a box of 21
  // by 11 is the ground, and one of 21 by 10 is not.
  if (cell.width / 2 < box.width && cell.height / 2 < box.height) return DrawnAs::kGroundOfCell;
  const CJXQDFLR_IntRange columns = cell.Columns(), rows = cell.Rows();
  // A side is free when it keeps more than one pixel away from the border. In a cell that begins
  // at column 10, a box at 12 is free on the left and a box at 11 is not.
  const int free_sides = (std::abs(box.x - columns.begin) > 1) +
                         (std::abs(box.Columns().end - columns.end) > 1) +
                         (std::abs(box.y - rows.begin) > 1) + (std::abs(box.Rows().end - rows.end) > 1);
  // A path with many curves may touch one border and still be a symbol. A plain ellipse must be
  // free on all four sides, so a ring drawn against a border stays out.
  const bool is_free = free_sides == 4 || (free_sides == 3 && path.GetPartCounts().curved > kPlainCurves);
  return is_free ? DrawnAs::kSymbol : DrawnAs::kOther;
}

// The cell is used only for paths that have a shape and are not ruled out by their colour. The
// others can become symbols through the number and form of their pieces alone.
DrawnAs KindOf(const Fill& fill, const CJXQDFLR_PathElement& path, const std::optional<PixelRect>& cell) {
  constexpr float kMargin = 0.15f;
  const ElementMark* const mark = FirstMark(fill, path);
  if (!mark || mark->ink != InkClass::kGraphic || IsBoxLikePathElement(path)) return DrawnAs::kOther;
  const PixelRect& box = mark->place.box;
  bool may_lie_in_cell = path.GetShapeRange().HasLength();
  // On a large fill the path must also show no colour in its middle. The margin is taken off at
  // each side: of a path of 100 by 40 points, the inner 70 by 28 are asked.
  if (may_lie_in_cell && IsInsideLargeFill(fill, box)) {
    const CJXQDFLR_Rect page = BoxOf(path);
    const CJXQDFLR_Rect middle = page.Inflated(-kMargin * page.Width(), -kMargin * page.Height());
    may_lie_in_cell = !GetElementColorInRect(path, middle);
  }
  if (!may_lie_in_cell) return IsDrawnFreely(path) ? DrawnAs::kSymbol : DrawnAs::kOther;
  // Without lines around it on both axes there is no cell to measure against, and the path stays
  // undecided.
  return cell ? KindInCell(path, box, *cell) : DrawnAs::kOther;
}

// Several paths: none is a rule, or they are one drawing that was taken apart.
bool IsDrawing(const Fill& fill, const PathObject& object) {
  // Counts the paths that are graphics or not box-like. Those are the ones that speak against a
  // frame or a rule.
  int others = 0;
  CJXQDFLR_IntRangeSet parts;
  for (const CJXQDFLR_PathElement* const path : object) {
    const ElementMark* const mark = FirstMark(fill, *path);
    // A skipped path still counts in the size of the object. One of them is therefore enough to
    // keep `others` below `count`, and only the second test below can still succeed.
    if (!mark || IsInsideLargeFill(fill, mark->place.box)) continue;
    parts.Insert(path->GetCharIntRange());
    others += mark->ink == InkClass::kGraphic || !IsBoxLikePathElement(*path);
  }
  const int count = static_cast<int>(object.size());
  // Either all paths are such others, or at least one is and the ranges of all join without a gap.
  // Three paths, for example, need one single range of length 3.
  return others == count || (others > 0 && parts.Count() == 1 && parts.At(0).Length() == count);
}

// Together they make no rule, and none of them is a long one.
bool IsComposite(const Fill& fill, const PathObject& object) {
  if (object.size() < 2) return false;
  const float unit = fill.lines.section_pixel();
  CJXQDFLR_Rect all;
  for (const CJXQDFLR_PathElement* const path : object) {
    const CJXQDFLR_Rect box = BoxOf(*path);
    // Only a piece that exceeds the unit in some direction can reject the object here. Tiny pieces
    // may look like rules or boxes, as the dots and dashes of a drawing do.
    if ((box.Width() > unit || box.Height() > unit) && (box.IsRuleLike() || IsBoxLikePathElement(*path)))
      return false;
    all.Union(box);
  }
  // A row of dashes passes the loop piece by piece, but its common box is a rule again, so it is
  // no composite.
  return !all.IsRuleLike();
}

}  // namespace

// Returns the page object indices of the paths to be kept as content. It also changes the fill on
// the way, by finishing cells that a path covers as their ground.
std::set<int> CollectContentPathObjects(Fill& fill, const std::map<int, PathObject>& objects) {
  const PixelRect table = fill.lines.TableBox();
  // Read once before the loop, so that each path is measured against the same lines even after
  // cells have been finished.
  PerAxis<std::vector<int>> rulings;
  for (const Axis axis : base::kAxes)
    rulings[axis] = CollectSpanRulings(fill.lines, axis, Along(table, axis));
  const auto cell_around = [&](const CJXQDFLR_PathElement& path) -> std::optional<PixelRect> {
    const ElementMark* const mark = FirstMark(fill, path);
    if (!mark) return std::nullopt;
    const auto columns = FindEnclosingPositions(rulings[kColumnLines], kColumnLines, mark->place.box);
    const auto rows = FindEnclosingPositions(rulings[kRowLines], kRowLines, mark->place.box);
    if (!columns || !rows) return std::nullopt;
    return PixelRect::FromRanges(Axis::X, *columns, *rows);
  };
  std::set<int> content;
  for (const auto& [index, object] : objects) {
    // An object of several paths is judged as a whole. It gets no cell, and so it can never finish
    // one.
    if (object.size() > 1) {
      if (IsDrawing(fill, object)) content.insert(index);
      continue;
    }
    const std::optional<PixelRect> cell = cell_around(*object.front());
    const DrawnAs kind = KindOf(fill, *object.front(), cell);
    if (kind == DrawnAs::kSymbol) content.insert(index);
    // The cell is known to exist past this line: only KindInCell gives this answer, and KindOf
    // calls it only with a cell.
    if (kind != DrawnAs::kGroundOfCell) continue;
    for (const Axis axis : base::kAxes) Finish(fill, axis, *cell);  // it needs no lines
  }
  return content;
}

DrawnObjects SortDrawnObjects(Fill& fill) {
  constexpr Argb kWhite = 0xFFFFFFFF;
  DrawnObjects drawn;
  std::map<int, PathObject> objects;
  for (const ElementMarks::Entry& entry : fill.region().marks.entries()) {
    const CJXQDFLR_PathElement* const path = AsPathElement(entry.element);
    if (!path) continue;
    // White paths are grouped too. Without them the size of an object would be wrong for IsDrawing
    // and IsComposite.
    objects[path->GetPageObjectIndex()].push_back(path);
    // Only opaque, pure white counts. A fill of 0xFFFEFEFE is a shade like others.
    if (path->IsFilledPath() && path->link() && GetPathFillColor(*path->link()) == kWhite)
      drawn.white_fills.insert(path);
  }
  drawn.symbols = CollectContentPathObjects(fill, objects);
  // An object may be a symbol and a composite at once. Single paths never become composites, as
  // IsComposite wants two at least.
  for (const auto& [index, object] : objects) {
    if (IsComposite(fill, object)) drawn.composites.insert(index);
  }
  return drawn;
}

}  // namespace layout
