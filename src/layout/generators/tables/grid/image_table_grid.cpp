/*
 * Replaces a region's grid with the one that its long rules alone make. The long lines must be
 * evenly spaced; then the rules that span the region, with those that touch them, are gathered,
 * tested for room between them, and drawn into a bitmap of their own. The lines found there become
 * the region's rulings, and the drawing is blended into its picture. The tests that can fail all
 * run before the first change, so a false result leaves the region as it was.
 */
#include "layout/generators/tables/grid/image_table_grid.h"

#include <unordered_set>

#include "layout/elements/layers/thumbnail_color.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// The long lines and the edges of the picture are evenly spaced.
bool HasEvenLongLines(const TableRegion& region, Axis axis) {
  constexpr float kLong = 0.95f;
  constexpr int kMaxUneven = 3;
  const int length = LineLength(region.picture(), axis), line_count = LineCount(region.picture(), axis);
  std::vector<int> lines = LinesWhere(region.rulings.lengths[axis], [&](int run) {
    return static_cast<float>(run) > kLong * static_cast<float>(length);
  });
  // The lines cut the picture into one part more than their number: with 100 rows and lines at 33
  // and 66 the spacing is 33, and so is each distance. An axis without long lines passes, since a
  // distance of 99 then stands against a spacing of 100.
  const int spacing = line_count / (static_cast<int>(lines.size()) + 1);
  lines.push_back(line_count - 1);
  int previous = 0;
  return std::ranges::all_of(lines, [&](int line) {
    const int distance = line - std::exchange(previous, line);
    return std::abs(distance - spacing) <= kMaxUneven;
  });
}

// Rules that span the region, and all others.
struct RuleElements {
  ElementList spanning, others;
};

std::optional<RuleElements> FindSpanningRules(const TableRegion& region) {
  constexpr float kNearlyAll = 0.95f;
  const CJXQDFLR_Rect& whole = region.grid().rect;
  RuleElements rules;
  CJXQDFLR_Rect spanned;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    if (!region.marks.ElementHasLineRecord(*entry.element)) continue;
    const ElementMark& mark = entry.marks.front();
    // Only an element that is a single plain rule can span; one with several marks or with
    // segments goes to the others, however long it is.
    const bool spans = entry.marks.size() == 1 && !mark.HasSegments() &&
                       (mark.place.rect.Width() > kNearlyAll * whole.Width() ||
                        mark.place.rect.Height() > kNearlyAll * whole.Height());
    (spans ? rules.spanning : rules.others).push_back(entry.element);
    if (spans) spanned.Union(BoxOf(*entry.element));
  }
  // The common box of the rules must cover the region. A lone thin rule cannot do that, but one
  // along each axis can.
  if (!(spanned.Area() > kNearlyAll * whole.Area())) return std::nullopt;
  return rules;
}

// Other rules that touch a spanning one belong to it, and those that touch these.
void AddTouchingRules(RuleElements& rules) {
  constexpr float kTouching = 0.05f;  // points
  const BoxGrid boxes(BoxesOf(rules.others));
  std::vector<bool> is_taken(rules.others.size());
  // The list grows while it is walked, so a rule taken here is itself searched around later. An
  // index is used because push_back may move the elements; is_taken lets each rule in only once,
  // which ends the loop. Taken rules also stay in `others`.
  for (size_t next = 0; next < rules.spanning.size(); ++next) {
    const CJXQDFLR_Rect box = BoxOf(*rules.spanning[next]);
    for (const int index : boxes.Meeting(box.Inflated(2 * kTouching, 2 * kTouching))) {
      if (is_taken[index] || !RectsConnect(boxes[index], box, kTouching)) continue;
      is_taken[index] = true;
      rules.spanning.push_back(rules.others[index]);
    }
  }
}

// The cells between the spanning rules are large enough to hold anything.
bool HasRoomBetweenRules(const TableRegion& region, ElementSpan spanning) {
  constexpr PerAxis<float> kLeastCells{.x = 5, .y = 2};  // wide and high
  const CJXQDFLR_Rect& whole = region.grid().rect;
  PerAxis<CJXQDFLR_RangeList> bands;
  for (const Axis axis : base::kAxes) {
    // The region's edges count as rules without thickness, so the outermost cells are measured
    // too. With a pixel size of 1.5, columns must be at least 7.5 wide and rows 3 high.
    bands[axis].InsertRange(CJXQDFLR_FloatRange::At(Along(whole, axis).lo));
    bands[axis].InsertRange(CJXQDFLR_FloatRange::At(Along(whole, axis).hi));
  }
  for (const CJXQDFLR_ContentElement* element : spanning) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (box.Width() == box.Height()) return false;
    const Axis across = box.Width() > box.Height() ? Axis::Y : Axis::X;
    bands[across].InsertRange(Along(box, across));
  }
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    return bands[axis].ExtremeGap(Extreme::kSmallest) >= kLeastCells[axis] * region.section_pixel_size();
  });
}

// The spanning rules alone, drawn where they are in the region's picture.
LayerBitmap DrawRules(const TableRegion& region, ElementSpan rules) {
  constexpr CJXQDFLR_ThumbnailOptions kOptions{
      .detail = true, .wide_tolerance = true, .underline_only = true};
  LayerBitmap bitmap = CreateBitmapLike(region.picture());
  if (bitmap) {
    CJXQDFLR_ThumbnailColourOrigin thumbnail(region.grid(), kOptions);
    PaintStrokes(*bitmap, region.offset(), thumbnail.Sketch(rules));
  }
  return bitmap;
}

// Lengthens lines that nearly reach an edge up to it. False when one consists of pieces.
bool ExtendToEdges(const KeyBitmap& drawn, const RunMaps& lines) {
  constexpr int kNear = 3;  // pixels
  // Every line is checked before the first one is lengthened.
  for (const Axis axis : base::kAxes) {
    for (const auto& [line, length] : lines[axis]) {
      if (drawn.Runs<IsRulePixel>(axis, line).Count() != 1) return false;
    }
  }
  for (const Axis axis : base::kAxes) {
    const int length = LineLength(drawn, axis);
    for (const auto& [line, unused] : lines[axis]) {
      // With a length of 200, a run from 2 to 198 becomes 0 to 200, while one from 10 to 198 keeps
      // its start.
      CJXQDFLR_IntRange run = MeasureInk(drawn, axis, line).extent;
      if (run.begin <= kNear) run.begin = 0;
      if (run.end >= length - kNear) run.end = length;
      MarkRectRuling(drawn, PixelRect::FromRanges(axis, run, CJXQDFLR_IntRange::At(line)),
                     MarkWhere::kOnlyUnmarked);
    }
  }
  return true;
}

// Lays one picture over another, so that the marks of both can be seen.
void BlendPicture(const KeyBitmap& target, const KeyBitmap& source) {
  // Both pictures are read at the same coordinates, so they must be of one size; DrawRules makes
  // its bitmap like the region's picture.
  source.ForEachRun(source.Bounds(), IsPaintedPixel, [&](const PixelRect& run) {
    const std::span<Argb> below = target.Row(run.y), above = source.Row(run.y);
    for (int x = run.x; x < run.Columns().end; ++x) {
      Argb both = kKeyBlank;
      for (const int shift : {0, 8, 16}) {
        both |= static_cast<Argb>(ScreenBlendByte(below[x] >> shift & 0xFF, above[x] >> shift & 0xFF))
                << shift;
      }
      below[x] = both;
    }
  });
}

// Of 100 lines, those from 40 to 59.
bool IsInMiddleFifth(int line, int line_count) {
  return line >= 2 * line_count / 5 && line < 3 * line_count / 5;
}

}  // namespace

bool RebuildImageTableGrid(TableRegion& region) {
  if (!std::ranges::all_of(base::kAxes, [&](Axis axis) { return HasEvenLongLines(region, axis); })) {
    return false;
  }
  std::optional<RuleElements> rules = FindSpanningRules(region);
  if (!rules) return false;
  AddTouchingRules(*rules);
  if (!HasRoomBetweenRules(region, rules->spanning)) return false;
  const LayerBitmap bitmap = DrawRules(region, rules->spanning);
  if (!bitmap) return false;
  const KeyBitmap drawn = *bitmap;
  const RunMaps lines = FindRunMaps(drawn);
  if (!ExtendToEdges(drawn, lines)) return false;

  std::unordered_set<const CJXQDFLR_ContentElement*> spanning(rules->spanning.begin(), rules->spanning.end());
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    const bool spans = spanning.contains(entry.element);
    for (ElementMark& mark : entry.marks) {
      if (!mark.IsRule()) continue;
      // The old strokes of the kept rules are weakened before the new drawing is laid over them;
      // the other way round, this would weaken the new lines too.
      if (spans) {
        WeakenRulingMarks(region.picture(), mark.place.box);
      } else {
        region.Demote(mark);
      }
    }
  }
  BlendPicture(region.picture(), drawn);
  region.rulings.positions = LinesOf(lines);
  region.rulings.lengths = lines;
  const auto& [rows, columns] = region.rulings.positions;
  // The flag is set here but not cleared. The sizes are tested first because front() needs an
  // element.
  region.single_cross |= rows.size() == 1 && columns.size() == 1 &&
                         IsInMiddleFifth(rows.front(), region.height()) &&
                         IsInMiddleFifth(columns.front(), region.width());
  return true;
}

}  // namespace layout
