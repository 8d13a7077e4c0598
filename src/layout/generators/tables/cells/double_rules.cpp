// Pairs of thin rules that run side by side: FindDoubleRules of ruling_elements.h.

#include <cmath>

#include "layout/elements/element_access.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/generators/tables/cells/ruling_elements.h"

namespace layout {
namespace {

// Each pair of lines that passes the picture test goes through all marks of the region again, so
// the work grows quickly with the elements.
constexpr size_t kMaxElements = 3000;

// The thin paths that were painted on two neighbouring lines of pixels.
ElementList CollectThinRules(const TableRegion& region, Axis axis, CJXQDFLR_IntRange band) {
  ElementList rules;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    const ElementMark& mark = entry.marks.front();
    const CJXQDFLR_Rect& rect = mark.place.rect;
    // A rule that is two pixels thick would fill both lines by itself; a thickness of one pixel
    // keeps it out.
    if (entry.element->IsPath() && mark.IsRule() && Across(mark.place.box, axis).Length() == 1 &&
        Along(rect, axis).Length() > Across(rect, axis).Length() &&
        band.ContainsValue(Across(mark.place.box, axis).begin)) {
      rules.push_back(entry.element);
    }
  }
  return rules;
}

// From the top, or from the left.
std::array<ElementList, 2> SplitAtMiddle(const ElementList& rules, Axis axis) {
  const float middle = Across(BoxOf(rules), axis).Center();
  std::array<ElementList, 2> groups;
  for (CJXQDFLR_ContentElement* rule : rules) {
    const float place = Across(BoxOf(*rule), axis).Center();
    // Y grows upwards, so the upper group has the larger values. A rule exactly in the middle goes
    // to the second group.
    const bool is_first = axis == Axis::X ? place > middle : place < middle;
    groups[is_first ? 0 : 1].push_back(rule);
  }
  return groups;
}

// The pieces must share one strip across the axis and run on almost without a break. In a section
// of 500 points they have to cover 490, with no gap wider than 2.
bool IsOneRule(const ElementList& group, Axis axis, float section_length) {
  constexpr float kWidestGap = 2, kNearlyAll = 0.98f;
  const CJXQDFLR_RangeList along = ProjectBoxes(group, axis);
  return ProjectBoxes(group, Other(axis)).Count() == 1 && along.ExtremeGap(Extreme::kLargest) <= kWidestGap &&
         along.TotalLength() >= kNearlyAll * section_length;
}

bool IsDoubleRule(const std::array<ElementList, 2>& groups, Axis axis, float section_length) {
  constexpr float kFarthest = 5.25f;  // points
  if (!IsOneRule(groups[0], axis, section_length) || !IsOneRule(groups[1], axis, section_length))
    return false;
  const CJXQDFLR_Rect first = BoxOf(groups[0]), second = BoxOf(groups[1]);
  // Boxes that touch or cross are no pair, however close their centres are.
  return !first.Intersects(second) &&
         std::fabs(Across(first, axis).Center() - Across(second, axis).Center()) <= kFarthest;
}

}  // namespace

void FindDoubleRules(TableRegion& region) {
  if (region.elements.size() > kMaxElements) return;
  constexpr Editions kKnowsLostLines = kFullOnly;  // those that have left the grid since
  const BitmapLineSet& positions =
      kKnowsLostLines[region.edition()] ? region.rulings.extracted_positions : region.rulings.positions;
  const KeyBitmap picture = region.picture();
  const CJXQDFLR_Rect section = BoxOf(region.section());
  for (const Axis axis : base::kAxes) {
    std::vector<LineMembers::DoubleRule>& found = region.line_members.double_rules[axis];
    found.clear();
    CJXQDFLR_IntRangeSet lines;
    // Neighbouring positions join into one band: 10 and 11 give a band of length 2, while 10, 11
    // and 12 give one of length 3, which is passed over below.
    for (const int position : positions[axis]) lines.Insert(CJXQDFLR_IntRange::At(position));
    for (const CJXQDFLR_IntRange band : lines) {
      // The picture is asked before any elements are collected, so most of the work is spent on
      // bands that are ruled on both lines.
      if (band.Length() != 2 || !IsLineAllRuled(picture, axis, band.begin) ||
          !IsLineAllRuled(picture, axis, band.begin + 1)) {
        continue;
      }
      std::array<ElementList, 2> groups = SplitAtMiddle(CollectThinRules(region, axis, band), axis);
      if (IsDoubleRule(groups, axis, Along(section, axis).Length()))
        found.push_back({band, std::move(groups)});
    }
  }
}

}  // namespace layout
