#include "layout/generators/tables/grid/corner_closing.h"

#include <numeric>

#include "layout/elements/ink/element_color.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// The rulings of a picture, by what hangs together, while more of them are drawn.
class ConnectedRulings {
 public:
  explicit ConnectedRulings(const KeyBitmap& picture)
      : picture_(picture), group_of_(static_cast<size_t>(picture.width()) * picture.height(), -1) {
    AddRulings(picture.Bounds());
  }

  // Takes note of all rulings in the box.
  void AddRulings(const PixelRect& box) {
    picture_.ForEachRun(box, IsRule, [&](const PixelRect& run) {
      const int group = static_cast<int>(parents_.size());
      parents_.push_back(group);
      boxes_.push_back(run);
      for (int x = run.x; x < run.Columns().end; ++x) {
        JoinPixel(group, x, run.y);
        JoinPixel(group, x, run.y - 1);
        JoinPixel(group, x, run.y + 1);
        group_of_[IndexOf(x, run.y)] = group;
      }
      JoinPixel(group, run.x - 1, run.y);
      JoinPixel(group, run.Columns().end, run.y);
    });
  }

  // Around all that hangs together with a ruled pixel.
  const PixelRect& BoxAround(PixelPoint pixel) { return boxes_[Find(group_of_[IndexOf(pixel.x, pixel.y)])]; }

 private:
  static bool IsRule(Argb pixel) { return IsRulePixel(pixel); }
  size_t IndexOf(int x, int y) const { return static_cast<size_t>(y) * picture_.width() + x; }

  int Find(int group) {
    while (parents_[group] != group) group = parents_[group] = parents_[parents_[group]];
    return group;
  }
  void JoinPixel(int group, int x, int y) {
    if (!picture_.Bounds().Contains(PixelPoint{x, y}) || group_of_[IndexOf(x, y)] < 0) return;
    const int a = Find(group), b = Find(group_of_[IndexOf(x, y)]);
    if (a == b) return;
    parents_[std::max(a, b)] = std::min(a, b);
    boxes_[std::min(a, b)].Union(boxes_[std::max(a, b)]);
  }

  const KeyBitmap picture_;
  std::vector<int> group_of_;  // by pixel
  std::vector<int> parents_;
  std::vector<PixelRect> boxes_;
};

// The areas of a region, for what lies under a line that might be drawn.
class AreasUnderLines {
 public:
  explicit AreasUnderLines(const TableRegion& region) {
    std::vector<CJXQDFLR_Rect> places;
    for (const ElementMarks::Entry& entry : region.marks.entries()) {
      for (const ElementMark& mark : entry.marks) {
        if (mark.ink != InkClass::kGraphic || mark.place.box.IsEmpty()) continue;
        elements_.push_back(entry.element);
        places.push_back(PlaceOf(mark.place.box));
      }
    }
    boxes_.emplace(places);
  }

  // Nothing lies there, or all of it has one colour.
  bool HaveOneColor(const PixelRect& segment) {
    ElementList under;
    for (const int index : boxes_->Meeting(PlaceOf(segment))) PushBackUnique(under, elements_[index]);
    if (under.empty()) return true;
    const auto [known, is_new] = answers_.try_emplace(under);
    if (is_new) known->second = GetElementsColor(under, /*test_edges=*/true).has_value();
    return known->second;
  }

 private:
  // Within its pixels, so that neighbours do not meet.
  static CJXQDFLR_Rect PlaceOf(const PixelRect& box) {
    constexpr float kInside = 0.25f;
    return CJXQDFLR_Rect{static_cast<float>(box.x), static_cast<float>(box.Columns().end),
                         static_cast<float>(box.y), static_cast<float>(box.Rows().end)}
        .Inflated(-kInside, -kInside);
  }

  ElementList elements_;
  std::optional<BoxGrid> boxes_;
  std::map<ElementList, bool> answers_;  // only looked up, so its order does not matter
};

bool HoldsTextOrAreas(const KeyBitmap& bitmap, const PixelRect& box) {
  return (ProbeBrightChannelsInRect(bitmap, box) & (kTextChannel | kGraphicChannel)) != 0;
}

// How much free room there is beside a line, were it drawn.
float RoomBeside(const KeyBitmap& bitmap, const PixelRect& segment, Axis axis) {
  constexpr std::pair<int, float> kWeights[] = {{-2, 0.5f}, {-1, 1.0f}, {1, 1.0f}, {2, 0.5f}};
  float room = 0;
  for (const auto& [offset, weight] : kWeights) {
    const PixelRect beside = segment.Moved(axis == Axis::X ? PixelPoint{0, offset} : PixelPoint{offset, 0});
    if (!bitmap.Bounds().Contains(beside) || beside.IsEmpty()) continue;
    if (!HoldsTextOrAreas(bitmap, beside)) room += weight;
  }
  return room;
}

// Of the lines that could close a corner, by their axis, the one with more room beside it.
std::optional<Axis> ChooseFreerSegment(const KeyBitmap& bitmap, const PerAxis<PixelRect>& segments) {
  const float x = RoomBeside(bitmap, segments.x, Axis::X), y = RoomBeside(bitmap, segments.y, Axis::Y);
  if (x == y) return std::nullopt;
  return x > y ? Axis::X : Axis::Y;
}

// Where a line that leaves a crossing meets the next line across that is ruled there, or else the edge.
int FindNearestCrossLine(const KeyBitmap& bitmap, const std::vector<int>& lines_across, PixelPoint crossing,
                         size_t index, Axis axis, bool backwards) {
  const auto is_ruled = [&](int line) {
    return IsRulePixel(axis == Axis::X ? bitmap.At(line, crossing.y) : bitmap.At(crossing.x, line));
  };
  if (backwards) {
    while (index-- > 0) {
      if (is_ruled(lines_across[index])) return lines_across[index];
    }
    return 0;
  }
  while (++index < lines_across.size()) {
    if (is_ruled(lines_across[index])) return lines_across[index];
  }
  return LineLength(bitmap, axis) - 1;
}

bool IsBitmapCorner(const KeyBitmap& bitmap, PixelPoint pixel) {
  return (pixel.x == 0 || pixel.x == bitmap.width() - 1) && (pixel.y == 0 || pixel.y == bitmap.height() - 1);
}

// A pixel of the rulings that make the corner.
PixelPoint RuledPixelAt(const KeyBitmap& bitmap, PixelPoint corner, const PerSide<bool>& arms) {
  if (IsRulePixel(bitmap.At(corner.x, corner.y))) return corner;
  if (arms.left) return {corner.x - 1, corner.y};
  return {corner.x + 1, corner.y};  // an L has an arm to one of the sides
}

// Whether a ruling ends just before the corner and begins again behind it, along one axis alone. That axis is
// tried first.
std::optional<Axis> AxisOfBrokenLine(const KeyBitmap& bitmap, PixelPoint corner) {
  const auto is_gap = [&](Axis axis, int line, int pixel) {
    return CollectLightPixelRanges(bitmap, axis, line, /*drop_short=*/true)
               .FindIntGap(CJXQDFLR_IntRange::At(pixel)) >= 0;
  };
  const bool column = is_gap(Axis::Y, corner.x, corner.y - 1), row = is_gap(Axis::X, corner.y, corner.x + 1);
  if (column == row) return std::nullopt;
  return column ? Axis::Y : Axis::X;
}

// Marks of one kind lie on both sides of a line, up to `reach` pixels away; not necessarily at one place. Its
// first pixel is a crossing, and does not count.
template <PixelTest kMark>
bool LiesOnBothSides(const KeyBitmap& bitmap, const PixelRect& segment, Axis axis, int reach) {
  CJXQDFLR_IntRange along = Along(segment, axis);
  ++along.begin;
  const int line = Across(segment, axis).begin;
  return along.HasLength() && bitmap.Any<kMark>(PixelRect::FromRanges(axis, along, {line - reach, line})) &&
         bitmap.Any<kMark>(PixelRect::FromRanges(axis, along, {line + 1, line + 1 + reach}));
}

class CornerCloser {
 public:
  explicit CornerCloser(TableRegion& region)
      : region_(region), picture_(region.picture()), rulings_(picture_) {}

  std::vector<PixelRect> Run() {
    const auto& [rows, columns] = region_.rulings.positions;
    for (size_t column = 0; column < columns.size(); ++column) {
      for (size_t row = 0; row < rows.size(); ++row) TryCrossing(row, column);
    }
    return std::move(closed_drawings_);
  }

 private:
  void TryCrossing(size_t row, size_t column) {
    const auto& [rows, columns] = region_.rulings.positions;
    const PixelPoint corner{columns[column], rows[row]};
    const PerSide<bool> arms = GetCrossingArms(picture_, corner);
    if (IsBitmapCorner(picture_, corner) || arms.left == arms.right || arms.top == arms.bottom) return;
    if (std::ranges::any_of(closed_drawings_, [&](const PixelRect& box) { return box.Contains(corner); })) {
      return;
    }
    const PixelRect& hanging = rulings_.BoxAround(RuledPixelAt(picture_, corner, arms));
    if (!TouchesEdge(picture_, hanging)) {
      PushBackUnique(closed_drawings_, hanging);
      return;
    }
    const int end_x = FindNearestCrossLine(picture_, columns, corner, column, Axis::X, arms.right);
    const int end_y = FindNearestCrossLine(picture_, rows, corner, row, Axis::Y, arms.bottom);
    const PerAxis<PixelRect> segments{{std::min(corner.x, end_x), corner.y, std::abs(end_x - corner.x), 1},
                                      {corner.x, std::min(corner.y, end_y), 1, std::abs(end_y - corner.y)}};
    if (segments.x.IsEmpty() || segments.y.IsEmpty()) return;
    Close(corner, arms, segments);
  }

  void Close(PixelPoint corner, const PerSide<bool>& arms, const PerAxis<PixelRect>& segments) {
    constexpr Editions kPrefersBrokenLines = kFullOnly;
    constexpr int kAboutEqual = 2;
    const int width = segments.x.width, height = segments.y.height;
    if (std::abs(width - height) <= kAboutEqual && !HoldsTextOrAreas(picture_, segments.x) &&
        !HoldsTextOrAreas(picture_, segments.y)) {
      if (const std::optional<Axis> freer = ChooseFreerSegment(picture_, segments)) {
        Draw(segments[*freer], AreaCheck::kMustNotBeCut);
        return;
      }
    }
    Axis first = height < width ? Axis::Y : Axis::X;
    if (kPrefersBrokenLines[region_.edition()] && arms.left && arms.bottom) {
      first = AxisOfBrokenLine(picture_, corner).value_or(first);
    }
    for (const Axis axis : {first, Other(first)}) {
      if (Draw(segments[axis], CheckFor(segments[axis]))) return;
    }
  }

  // A line may run across an area of one colour, as tables are often drawn on a ground.
  AreaCheck CheckFor(const PixelRect& segment) {
    if (!picture_.Any<IsGraphicPixel>(segment)) return AreaCheck::kMustNotBeCut;
    if (!areas_) areas_.emplace(region_);
    return areas_->HaveOneColor(segment) ? AreaCheck::kMayBeCut : AreaCheck::kMustNotBeCut;
  }

  bool Draw(const PixelRect& segment, AreaCheck areas) {
    if (!DrawGridSegment(picture_, segment, areas)) return false;
    rulings_.AddRulings(segment);
    return true;
  }

  TableRegion& region_;
  const KeyBitmap picture_;
  ConnectedRulings rulings_;
  std::optional<AreasUnderLines> areas_;
  std::vector<PixelRect> closed_drawings_;
};

}  // namespace

PerSide<bool> GetCrossingArms(const KeyBitmap& bitmap, PixelPoint crossing) {
  constexpr int kAcross = 3, kUpOrDown = 2;
  const auto [x, y] = crossing;
  const auto is_ruled = [&](const PixelRect& arm) { return AllPixelsInRectMatch<IsRulePixel>(bitmap, arm); };
  return {.left = is_ruled({x - kAcross, y, kAcross, 1}),
          .bottom = is_ruled({x, y + 1, 1, kUpOrDown}),
          .right = is_ruled({x + 1, y, kAcross, 1}),
          .top = is_ruled({x, y - kUpOrDown, 1, kUpOrDown})};
}

std::vector<PixelRect> CloseCorners(TableRegion& region) { return CornerCloser(region).Run(); }

bool DrawGridSegment(const KeyBitmap& bitmap, const PixelRect& segment, AreaCheck areas) {
  constexpr int kNearText = 3, kLongestBeside = 2;
  const Axis axis = segment.height == 1 ? Axis::X : Axis::Y;
  const Argb held = ProbeBrightChannelsInRect(bitmap, segment);
  if ((held & kTextChannel) && LiesOnBothSides<IsTextPixel>(bitmap, segment, axis, kNearText)) return false;
  if ((held & kGraphicChannel) && areas == AreaCheck::kMustNotBeCut &&
      LiesOnBothSides<IsGraphicPixel>(bitmap, segment, axis, /*reach=*/1)) {
    return false;
  }
  const int line = Across(segment, axis).begin;
  for (const int beside : {line - 1, line + 1}) {
    if (beside < 0 || beside >= LineCount(bitmap, axis)) continue;
    if (FindBitmapRunsInRange(bitmap, axis, beside, Along(segment, axis)).length > kLongestBeside) {
      return false;
    }
  }
  MarkRectRuling(bitmap, segment, MarkWhere::kOnlyUnmarked);
  return true;
}

}  // namespace layout
