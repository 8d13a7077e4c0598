/*
 * Decides whether the lines found in a table region can pass for a grid, and tidies those that
 * can. ReviewRulingGrid first measures how many lines lie side by side, then gathers the lines
 * that are ruled from end to end and hands both to JudgeGrid. The verdict picks the way on: report
 * doubt, resolve double lines, or leave a grid that was just derived anew. The checks behind it
 * read the picture, the line positions and the marks of the region, and JudgeGrid also sets two
 * flags there. Their order matters, since an earlier check can settle the verdict.
 */
#include "layout/generators/tables/grid/grid_review.h"

#include "layout/elements/element_boxes.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/grid/adjacent_lines.h"
#include "layout/generators/tables/grid/boxed_graphics.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// ---- Lines that are ruled from end to end

int CountFullyRuledLines(const KeyBitmap& picture, const std::vector<int>& lines, Axis axis) {
  // At a width of 58 pixels 2.9 may be missing, so a line with two blank pixels still counts and
  // one with three does not. At a width of 39 no pixel may be missing.
  constexpr float kMostMissing = 0.05f;
  constexpr int kNarrow = 40;  // pixels
  // In both directions the width decides how much may be missing.
  const float most_missing =
      picture.width() < kNarrow ? 0 : kMostMissing * static_cast<float>(picture.width());
  const int length = LineLength(picture, axis);
  return static_cast<int>(std::ranges::count_if(lines, [&](int line) {
    return static_cast<float>(length - CountOnLine<IsRulePixel>(picture, axis, line)) <= most_missing;
  }));
}

std::vector<int> CollectFullyRuledLines(const KeyBitmap& picture, const std::vector<int>& lines, Axis axis) {
  std::vector<int> full;
  std::ranges::copy_if(lines, std::back_inserter(full),
                       [&](int line) { return IsLineAllRuled(picture, axis, line); });
  return full;
}

// ---- Too many lines side by side: a drawing, a chart or a texture

bool HasTooManyNeighbours(const TableRegion& region, const PerAxis<float>& adjacent) {
  constexpr float kMany = 0.6f, kSome = 0.4f, kFewOfAll = 0.2f;
  const auto [rows, columns] = adjacent;
  if (region.kind == TableKind::kHalfRuled || region.kind == TableKind::kHalfShaded) {
    return rows > kSome || columns > kSome;
  }
  if (rows <= kSome && columns <= kSome) return false;

  const BitmapLineSet& lines = region.rulings.positions;
  const int full_rows = CountFullyRuledLines(region.picture(), lines.x, Axis::X);
  const int full_columns = CountFullyRuledLines(region.picture(), lines.y, Axis::Y);
  if (rows >= kMany || columns >= kMany) return full_rows >= 2 && full_columns >= 2;
  // With 20 lines, 3 full rows are few, as the share allows 4; with 10 lines they are not, as it
  // allows 2.
  const auto are_few = [&](int full, int limit, size_t all) {
    return full <= limit && static_cast<float>(full) <= kFewOfAll * static_cast<float>(all);
  };
  // Between 0.4 and 0.6 in both directions, the crowd is doubtful when hardly a line runs through.
  // With one direction crowded, the last return asks for the opposite: at least four full lines
  // each way and more than ten one way.
  if (rows > kSome && columns > kSome) {
    return are_few(full_rows, 3, lines.x.size()) && are_few(full_columns, 2, lines.y.size());
  }
  return std::min(full_rows, full_columns) >= 4 && std::max(full_rows, full_columns) > 10;
}

// ---- Frames

// At one side, a row of short stubs stands beside the frame, one blank column away from it.
bool HasFramedDottedEdge(const KeyBitmap& picture, const BitmapLineSet& full) {
  constexpr int kLeastStubs = 6, kLongestStub = 2;
  if (full.x.size() < 2 || full.y.size() < 2 || !IsRectOutlineSet(picture)) return false;
  // The first and the last row are left out, since the top and bottom of the frame would otherwise
  // run into the stubs and the blank column.
  const auto runs_of = [&](int column) {
    return picture.Project<IsRulePixel>({column, 1, 1, picture.height() - 2}, Axis::Y);
  };
  // The frame's column and the step inwards. At the left, column 0 has to be ruled without a
  // break, column 1 blank, and column 2 hold six or more runs of at most two pixels.
  const std::pair<int, int> sides[] = {{0, 1}, {picture.width() - 1, -1}};
  return std::ranges::any_of(sides, [&](std::pair<int, int> side) {
    const auto [frame, inwards] = side;
    const CJXQDFLR_IntRangeSet line = runs_of(frame), stubs = runs_of(frame + 2 * inwards);
    return runs_of(frame + inwards).IsEmpty() && line.Count() == 1 &&
           line.TotalLength() == picture.height() - 2 && stubs.Count() >= kLeastStubs &&
           stubs.ExtremeIntLength(Extreme::kLargest) <= kLongestStub;
  });
}

// The first and the last rule lie as near to the frame as the stubs do: it stands around tables that are
// whole without it.
bool KeepsOffRows(const KeyBitmap& picture, const std::vector<int>& rows) {
  // In a picture 58 high, a row at 1 or 2 and another at 55 or 56 will do. The edges themselves
  // are excluded, or the frame would count as its own neighbour.
  constexpr int kNear = 2;  // pixels
  const auto is_near = [&](int edge) {
    return std::ranges::any_of(rows,
                               [edge](int row) { return row != edge && std::abs(row - edge) <= kNear; });
  };
  return is_near(0) && is_near(LastLine(picture, Axis::X));
}

bool LooksLikeBareFrame(const TableRegion& region, const BitmapLineSet& full) {
  return full.x.size() >= 2 && full.y.size() >= 2 &&
         (IsClosedGridBox(region.picture()) ||
          IsOuterFrameOnly(region.picture().Bounds(), region.rulings.positions, full));
}

// Whether one path, taken apart into its rules, draws all of the box.
bool ElementCoversBox(const CJXQDFLR_Rect& box, const ElementMarks& marks) {
  // A side 300 long may be missed by 6, one of 100 by 2.5, as the fixed margin wins below about
  // 125.
  constexpr float kLeastMargin = 2.5f;  // points
  constexpr double kMarginShare = 0.019999980926513672;
  const auto margin = [](float size) { return std::max<double>(kLeastMargin, kMarginShare * size); };
  return std::ranges::any_of(marks.entries(), [&](const ElementMarks::Entry& entry) {
    if (std::ranges::none_of(entry.marks, &ElementMark::HasSegments)) return false;
    const CJXQDFLR_Rect own = BoxOf(*entry.element);
    if (!own.Intersects(box)) return false;
    // Measured on the common part, so a path that reaches beyond the box covers it as well.
    const CJXQDFLR_Rect common = own.Intersection(box);
    const double horizontal = margin(box.Width()), vertical = margin(box.Height());
    return common.left - box.left <= horizontal && box.right - common.right <= horizontal &&
           box.top - common.top <= vertical && common.bottom - box.bottom <= vertical;
  });
}

// ---- A stroke at the left edge that belongs to no row

constexpr int kNarrowest = 60, kLowest = 80;  // of pictures in which it is looked for

// The rows around a stretch of the left edge have nothing to do with it.
bool RowsBesideSpanAreUnruled(const KeyBitmap& picture, const std::vector<int>& rows,
                              CJXQDFLR_IntRange stretch) {
  constexpr int kMaxRuled = 2;
  // `rows` has to be sorted. A row right at either end of the stretch touches it and is passed
  // over. With rows 0, 10, 20 and 30 and a stretch from 12 to 18, the rows around it are 10 and
  // 20, and the lines looked at are 11 and 19. Without a row on both sides the answer is no.
  const auto first = std::ranges::lower_bound(rows, stretch.begin - 1);
  const auto last = std::ranges::upper_bound(rows, stretch.end);
  if (first == rows.begin() || first == rows.end() || last == rows.end()) return false;
  return CountOnLine<IsRulePixel>(picture, Axis::X, *std::prev(first) + 1) <= kMaxRuled &&
         CountOnLine<IsRulePixel>(picture, Axis::X, *last - 1) <= kMaxRuled;
}

bool HasIsolatedLeftEdgeSegment(const TableRegion& region) {
  constexpr size_t kLeastLines = 5;
  constexpr float kDense = 0.3f;
  constexpr int kLeastLength = 4;  // pixels
  const KeyBitmap picture = region.picture();
  if (picture.width() < kNarrowest || picture.height() < kLowest) return false;
  for (const Axis axis : base::kAxes) {
    const std::vector<int>& lines = region.rulings.positions[axis];
    if (lines.size() < kLeastLines) return false;
    // The lines must be sparse: over 58 pixels at most 17, since 0.3 * 58 = 17.4.
    const int extent = lines.back() + 1 - lines.front();
    if (static_cast<float>(lines.size()) > kDense * static_cast<float>(extent)) return false;
  }
  // Strong marks in column 0 come first. When none of them is four pixels long, a ruled run in
  // column 1 will do, for a stroke that fell one pixel further in.
  CJXQDFLR_IntRangeSet strokes = picture.Runs<IsStrongRulingMark>(Axis::Y, 0);
  if (strokes.ExtremeIntLength(Extreme::kLargest) < kLeastLength) {
    strokes = picture.Runs<IsRulePixel>(Axis::Y, 1);
  }
  const int longest = strokes.ExtremeIntLengthIndex(Extreme::kLargest);
  return longest >= 0 && strokes.At(longest).Length() >= kLeastLength &&
         RowsBesideSpanAreUnruled(picture, region.rulings.rows(), strokes.At(longest));
}

// ---- A framed table inside the table

// Rules that touch each other, give or take half a unit each.
class TouchingRules {
 public:
  explicit TouchingRules(std::vector<CJXQDFLR_Rect> rules)
      : rules_(std::move(rules)), group_(rules_.size(), -1) {
    constexpr float kReach = 0.5f;  // points
    std::vector<CJXQDFLR_Rect> grown;
    for (const CJXQDFLR_Rect& rule : rules_) grown.push_back(rule.Inflated(kReach, kReach));
    const BoxGrid places(grown);
    // Collects a group breadth first: `members` grows while it is walked, so the loop goes by
    // index. Rules that meet merely through others end up together; if A touches B and B touches
    // C, the seed A brings in both. A rule gets its group as soon as it is added, which keeps it
    // from being added twice.
    for (size_t seed = 0; seed < rules_.size(); ++seed) {
      if (group_[seed] >= 0) continue;
      const int group = static_cast<int>(groups_.size());
      std::vector<int>& members = groups_.emplace_back();
      group_[seed] = group;
      members.push_back(static_cast<int>(seed));
      for (size_t next = 0; next < members.size(); ++next) {
        for (const int other : places.Meeting(places[members[next]])) {
          if (group_[other] >= 0 || !places[other].Intersects(places[members[next]])) continue;
          group_[other] = group;
          members.push_back(other);
        }
      }
    }
  }

  std::vector<CJXQDFLR_Rect> GroupOf(int rule) const {
    std::vector<CJXQDFLR_Rect> members;
    for (const int member : groups_[group_[rule]]) members.push_back(rules_[member]);
    return members;
  }

 private:
  // Must stay declared ahead of `group_`, whose size is taken from it in the constructor.
  std::vector<CJXQDFLR_Rect> rules_;
  std::vector<int> group_;
  std::vector<std::vector<int>> groups_;
};

// A rule has the same index in both lists: its box on the page and its pixels in the picture.
struct PathRules {
  std::vector<CJXQDFLR_Rect> boxes;
  std::vector<PixelRect> places;
};

// The rules that are paths, by direction. Nothing when a path was taken apart, or other elements draw most.
std::optional<PerAxis<PathRules>> CollectPathRules(const TableRegion& region) {
  PerAxis<PathRules> rules;
  PerAxis<size_t> others;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const ElementMark* const mark = region.marks.OnlyOf(*element);
    if (!mark || !mark->IsRule()) continue;
    if (mark->HasSegments()) return std::nullopt;
    const PixelRect& place = mark->place.box;
    if (place.width == 1 && place.height == 1) continue;
    const Axis axis = mark->place.rect.Height() < mark->place.rect.Width() ? Axis::X : Axis::Y;
    if (element->IsPath()) {
      rules[axis].boxes.push_back(BoxOf(*element));
      rules[axis].places.push_back(place);
    } else {
      ++others[axis];
    }
  }
  if (others.x > rules.x.boxes.size() || others.y > rules.y.boxes.size()) return std::nullopt;
  return rules;
}

// Two rules run close beside each other, and the shorter is part of a frame that is smaller than all.
bool HasInnerFramedTable(const TableRegion& region) {
  constexpr size_t kMaxElements = 3000, kMaxCrossings = 300;
  constexpr float kApart = 2, kMuchSmaller = 0.8f;
  if (region.elements.size() > kMaxElements ||
      region.rulings.rows().size() * region.rulings.columns().size() > kMaxCrossings) {
    return false;
  }
  const std::optional<PerAxis<PathRules>> rules = CollectPathRules(region);
  if (!rules) return false;
  // Horizontal rules first, then vertical ones: `first_of_axis` relies on this order to turn an
  // index within one direction into one for `touching`.
  std::vector<CJXQDFLR_Rect> all = rules->x.boxes;
  all.insert(all.end(), rules->y.boxes.begin(), rules->y.boxes.end());
  const CJXQDFLR_Rect whole = BoxAround(all);
  std::optional<TouchingRules> touching;

  const float unit = region.section_pixel_size();
  for (const Axis axis : base::kAxes) {
    const auto& [boxes, places] = (*rules)[axis];
    const auto middle = [&](int rule) { return Across(boxes[rule], axis).Center(); };
    std::vector<int> order;
    for (size_t i = 0; i < boxes.size(); ++i) {
      if (boxes[i].IsEmpty()) continue;
      order.push_back(static_cast<int>(i));
    }
    std::ranges::stable_sort(order, {}, middle);
    for (size_t i = 1; i < order.size(); ++i) {
      const int a = order[i - 1], b = order[i];
      const float distance = middle(b) - middle(a);
      const float a_length = Along(boxes[a], axis).Length(), b_length = Along(boxes[b], axis).Length();
      // With pixels of 5.25 units, two rules 3 apart and 300 and 200 long qualify; at 1.5 apart,
      // at 6 apart or with lengths of 300 and 297 they do not. Both must also start in the same or
      // in neighbouring pixels.
      if (distance < kApart || distance > unit || std::fabs(a_length - b_length) < unit ||
          std::abs(Across(places[a], axis).begin - Across(places[b], axis).begin) > 1) {
        continue;
      }
      if (!touching) touching.emplace(all);
      const int shorter = a_length <= b_length ? a : b;
      const int first_of_axis = axis == Axis::X ? 0 : static_cast<int>(rules->x.boxes.size());
      const std::vector<CJXQDFLR_Rect> group = touching->GroupOf(first_of_axis + shorter);
      const CJXQDFLR_Rect frame = BoxAround(group);
      // The frame has to take up less than four fifths of the whole, or the group may be the outer
      // table itself.
      if (frame.Area() < kMuchSmaller * whole.Area() && whole.Contains(frame) &&
          RectsFrameBox(frame, group)) {
        return true;
      }
    }
  }
  return false;
}

// ---- What the review comes to

enum class Verdict : uint8_t { kSuspect, kCleanUp, kDone };

// `adjacent` are the shares of lines that lie side by side; nothing when there are none, or nobody asks.
Verdict JudgeGrid(TableRegion& region, const BitmapLineSet& full,
                  const std::optional<PerAxis<float>>& adjacent) {
  constexpr float kFewAdjacent = 0.2f;
  constexpr size_t kSeveral = 3;
  constexpr int kLeastBoxes = 5;
  const bool is_half_ruled = region.kind == TableKind::kHalfRuled || region.kind == TableKind::kHalfShaded;
  // Set before the first return, so that half-ruled tables get it too, and needed right below: a
  // frame with a dotted edge is not held against the grid as a bare frame.
  region.rows_stop_short = (!adjacent || adjacent->x < kFewAdjacent) &&
                           HasFramedDottedEdge(region.picture(), full) &&
                           !KeepsOffRows(region.picture(), region.rulings.positions.x);
  if (is_half_ruled || !adjacent) return Verdict::kCleanUp;

  if (!region.rows_stop_short && LooksLikeBareFrame(region, full) &&
      !ElementCoversBox(BoxOf(region.section()), region.marks)) {
    return Verdict::kSuspect;
  }
  if (HasIsolatedLeftEdgeSegment(region) || HasInnerFramedTable(region)) {
    region.separators_accepted = true;  // however odd the grid is, no line is missing
    return Verdict::kSuspect;
  }
  // Fewer than three full lines both ways leave too little of a grid to look for boxes in, unless
  // the full lines are merely the outer frame.
  if (full.x.size() < kSeveral && full.y.size() < kSeveral &&
      !IsOuterFrameOnly(region.picture().Bounds(), region.rulings.positions, full)) {
    return Verdict::kCleanUp;
  }
  const ElementList boxes = CollectGridFramedBoxes(region);
  // The order of the two conditions counts: fewer than five boxes must not start a new derivation.
  // If there are enough but the derivation says no, the grid is cleaned up as usual.
  return std::ssize(boxes) >= kLeastBoxes && RederiveGridWithoutBoxes(region, boxes) ? Verdict::kDone
                                                                                     : Verdict::kCleanUp;
}

}  // namespace

bool ReviewRulingGrid(TableRegion& region, bool check_adjacency) {
  const KeyBitmap picture = region.picture();
  // The search for a dotted edge looks two columns inwards and leaves out the first and the last
  // row, which takes three pixels each way.
  if (picture.width() < 3 || picture.height() < 3) return false;
  const std::optional<PerAxis<float>> adjacent =
      check_adjacency ? AdjacentIndexRatios(region.rulings.positions) : std::nullopt;
  if (adjacent && HasTooManyNeighbours(region, *adjacent)) return true;

  BitmapLineSet full;
  for (const Axis axis : base::kAxes) {
    full[axis] = CollectFullyRuledLines(picture, region.rulings.positions[axis], axis);
  }
  const Verdict verdict = JudgeGrid(region, full, adjacent);
  if (verdict == Verdict::kCleanUp) {
    const DoubleLines doubles(region);
    // Lines beside a full one come first, then the pairs that are left, so a line ruled from end
    // to end has precedence.
    for (const Axis axis : base::kAxes) {
      DropLinesBesideFullLines(region.rulings, doubles, axis, full[axis]);
      ResolveAdjacentLinePairs(region, doubles, axis);
    }
  }
  return verdict == Verdict::kSuspect;
}

bool RectsFrameBox(const CJXQDFLR_Rect& box, std::span<const CJXQDFLR_Rect> bars) {
  constexpr size_t kLeastBars = 4;
  constexpr float kInside = 2, kNearlyAll = 0.98f, kLeastCovered = 0.65f, kWidestGap = 3;
  if (bars.size() < kLeastBars) return false;
  PerSide<CJXQDFLR_RangeList> sides;
  for (const CJXQDFLR_Rect& bar : bars) {
    if (!(bar.Width() > bar.Height()) && !(bar.Width() < bar.Height())) continue;
    const Axis axis = bar.Width() > bar.Height() ? Axis::X : Axis::Y;
    const float middle = Across(bar, axis).Center();
    const CJXQDFLR_FloatRange across = Across(box, axis);
    // A bar in the middle of a very thin box counts for the top, or for the left side.
    const bool at_high = middle >= across.hi - kInside && middle <= across.hi;
    const bool at_low = middle >= across.lo && middle <= across.lo + kInside;
    if (!at_high && !at_low) continue;
    const bool is_high = axis == Axis::X ? at_high : !at_low;
    const Side side = is_high ? base::HighSide(Other(axis)) : base::LowSide(Other(axis));
    sides[side].InsertRange(Along(bar, axis));
  }
  // On a side of 100, pieces from 0 to 49 and from 51 to 100 make an edge. With 0 to 48 and 52 to
  // 100 the gap of 4 is too wide, although 96 are drawn; a single piece from 0 to 90 falls short
  // of 98.
  return std::ranges::none_of(base::kSides, [&](Side side) {
    const CJXQDFLR_RangeList& drawn = sides[side];
    const float length = Along(box, Other(base::AxisOf(side))).Length();
    return !drawn.IsEmpty() &&
           (drawn.Extent().Length() < kNearlyAll * length || drawn.CoverageRatio() < kLeastCovered ||
            drawn.ExtremeGap(Extreme::kLargest) > kWidestGap);
  });
}

}  // namespace layout
