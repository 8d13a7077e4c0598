/*
 * Joins graphic marks that overlap or nearly touch into groups and returns the places of those
 * that are well filled. The first pass lets every new mark absorb the groups near it, found
 * through the buckets of MovingBoxes. The second pass credits each mark to the first group that
 * contains it, and IsFilled then judges the groups by these credits.
 */
#include "layout/generators/tables/grid/area_groups.h"

#include "layout/generators/tables/element_checks.h"

namespace layout {
namespace {

// Boxes that come and go, found by their place. All answers are in ascending order of their numbers.
class MovingBoxes {
 public:
  // Numbers only grow and are not used again, so appending keeps each bucket sorted, as the binary
  // search in FirstIn requires.
  int Add(const PixelRect& box) {
    const int number = static_cast<int>(boxes_.size());
    boxes_.push_back(box);
    ForEachBucket(box, [&](std::vector<int>& bucket) { bucket.push_back(number); });
    return number;
  }
  void Remove(int number) {
    // The box keeps its slot in the list, because the numbers are indices into it.
    ForEachBucket(boxes_[number], [&](std::vector<int>& bucket) { std::erase(bucket, number); });
  }

  // The first from `from` on that passes the test, among those that have a pixel in `area`; -1 if none does.
  template <class Test>
  int FirstIn(const PixelRect& area, int from, Test test) const {
    int first = -1;
    const auto try_all = [&](const std::vector<int>& bucket) {
      for (auto at = std::ranges::lower_bound(bucket, from); at != bucket.end(); ++at) {
        // Nothing later in this bucket can beat the number already found, so the lowest one wins
        // in whatever order the cells are visited.
        if (first >= 0 && *at >= first) return;
        if (test(boxes_[*at])) {
          first = *at;
          return;
        }
      }
    };
    try_all(large_);
    // Cells only narrow the choice, and a box in the same cell may still lie outside the area, so
    // the test has to decide.
    ForEachCell(area, [&](std::pair<int, int> cell) {
      if (const auto found = cells_.find(cell); found != cells_.end()) try_all(found->second);
    });
    return first;
  }

 private:
  static constexpr int kCell = 32, kMaxCells = 16;

  template <class Visit>
  static void ForEachCell(const PixelRect& box, Visit visit) {
    for (int row = box.y / kCell; row <= (box.y + box.height - 1) / kCell; ++row) {
      for (int column = box.x / kCell; column <= (box.x + box.width - 1) / kCell; ++column) {
        visit(std::pair{row, column});
      }
    }
  }
  template <class Visit>
  void ForEachBucket(const PixelRect& box, Visit visit) {
    // The choice depends on the box's size alone, so Remove reaches the same buckets as Add. A box
    // of 100 by 100 counts 4 * 4 = 16 cells and stays in the grid; 128 by 100 counts 5 * 4 = 20
    // and goes to the large ones.
    if ((box.width / kCell + 1) * int64_t{box.height / kCell + 1} > kMaxCells) return visit(large_);
    ForEachCell(box, [&](std::pair<int, int> cell) { visit(cells_[cell]); });
  }

  std::vector<PixelRect> boxes_;
  std::map<std::pair<int, int>, std::vector<int>> cells_;
  std::vector<int> large_;
};

// They overlap, or touch above or below, or lie side by side with less than two pixels between them.
bool BelongTogether(const PixelRect& a, const PixelRect& b) {
  // Boxes that meet only at a corner share neither columns nor rows and stay apart.
  const bool share_columns = a.Columns().Intersects(b.Columns()), share_rows = a.Rows().Intersects(b.Rows());
  if (share_columns && share_rows) return true;
  if (share_columns) return a.y == b.Rows().end || a.Rows().end == b.y;
  return share_rows && (std::abs(a.x - b.Columns().end) < 2 || std::abs(a.Columns().end - b.x) < 2);
}

bool CountsAsArea(const ElementMarks::Entry& entry, const ElementMark& mark, bool only_boxes) {
  if (mark.ink != InkClass::kGraphic) return false;
  const CJXQDFLR_PathElement* const path = AsPathElement(entry.element);
  if (!path) return true;
  const bool is_one_segment = path->GetSegmentRange().Length() == 1 && !path->GetShapeRange().HasLength();
  return !is_one_segment && (!only_boxes || IsBoxLikePathElement(*path));
}

struct AreaGroup {
  GridPlace place;
  int64_t covered = 0;  // the sum of its members' areas
  PixelRect members{};  // the box around them

  bool IsFilled() const {
    constexpr float kMost = 0.95f;
    const auto reaches = [](int part, int whole) {
      // The second test helps small boxes: 19 of 20 is not more than 95 percent, but it is within
      // one pixel.
      return static_cast<float>(part) > kMost * static_cast<float>(whole) || part >= whole - 1;
    };
    return (reaches(members.width, place.box.width) && reaches(members.height, place.box.height)) ||
           static_cast<float>(covered) >= kMost * static_cast<float>(place.box.Area());
  }
};

}  // namespace

std::vector<GridPlace> GroupAreaElements(const TableRegion& region, bool only_boxes) {
  std::vector<PixelRect> areas;
  std::map<int, AreaGroup> groups;  // by their numbers among the boxes
  MovingBoxes boxes;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      if (!CountsAsArea(entry, mark, only_boxes) || mark.place.box.IsEmpty()) continue;
      areas.push_back(mark.place.box);
      GridPlace grown = mark.place;
      for (int next = 0;;) {
        // Two pixels on each side cover the widest distance that BelongTogether accepts.
        const PixelRect near{grown.box.x - 2, grown.box.y - 2, grown.box.width + 4, grown.box.height + 4};
        // The search goes on from the number just absorbed, now with the larger box. Lower numbers
        // are not tried again, so groups may still overlap, which the second pass takes into
        // account.
        next =
            boxes.FirstIn(near, next, [&](const PixelRect& box) { return BelongTogether(box, grown.box); });
        if (next < 0) break;
        // This refers into the map, so it has to be merged before the group is erased.
        const AreaGroup& other = groups.at(next);
        grown.box.Union(other.place.box);
        grown.rect.Union(other.place.rect);
        boxes.Remove(next);
        groups.erase(next);
      }
      groups.emplace(boxes.Add(grown.box), AreaGroup{grown});
    }
  }

  for (const PixelRect& area : areas) {
    // Each area counts for one group only, so a later group that shares most of its areas with an
    // earlier one gets too little credit to be filled.
    const int group = boxes.FirstIn(area, 0, [&](const PixelRect& box) { return box.Contains(area); });
    if (group < 0) continue;
    groups.at(group).covered += area.Area();
    groups.at(group).members.Union(area);
  }
  std::vector<GridPlace> filled;
  for (const auto& [number, group] : groups) {
    if (group.IsFilled()) filled.push_back(group.place);
  }
  return filled;
}

}  // namespace layout
