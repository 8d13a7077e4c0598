#include "layout/basics/box_grid.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/generators/text/marks/mark_finders.h"

namespace layout {
namespace {

// Whether each element, in the order of the list, is one of `axis` that at least `least` of the boxes meet.
std::vector<bool> FindCrossedRules(ElementSpan graphics, Axis axis,
                                   const std::vector<CJXQDFLR_Rect>& crossing, size_t least) {
  constexpr float kTolerance = 1;
  std::vector<bool> is_crossed(graphics.size());
  if (crossing.size() < least) return is_crossed;
  const BoxGrid grid(crossing);
  for (size_t i = 0; i < graphics.size(); ++i) {
    const CJXQDFLR_Rect box = BoxOf(*graphics[i]);
    is_crossed[i] = box.IsRuleLike() && Along(box, axis).Length() > Across(box, axis).Length() &&
                    grid.Meeting(box.Inflated(kTolerance, kTolerance)).size() >= least;
  }
  return is_crossed;
}

}  // namespace

ElementList TakeRulings(const MarkView& view, ElementList& graphics) {
  constexpr size_t kLeastColumnRules = 3, kLeastRowRules = 2;
  const Axis lines = view.LineAxis();
  std::vector<CJXQDFLR_Rect> column_rules, row_rules;
  for (const CJXQDFLR_ContentElement* element : graphics) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (box.IsRuleLike() && Across(box, lines).Length() > Along(box, lines).Length())
      column_rules.push_back(box);
  }
  const std::vector<bool> in_rows = FindCrossedRules(graphics, lines, column_rules, kLeastColumnRules);
  for (size_t i = 0; i < graphics.size(); ++i) {
    if (in_rows[i]) row_rules.push_back(BoxOf(*graphics[i]));
  }
  const std::vector<bool> in_columns = FindCrossedRules(graphics, Other(lines), row_rules, kLeastRowRules);
  ElementList rulings, rest;
  for (size_t i = 0; i < graphics.size(); ++i) {
    (in_rows[i] || in_columns[i] ? rulings : rest).push_back(graphics[i]);
  }
  graphics = std::move(rest);
  return rulings;
}

}  // namespace layout
