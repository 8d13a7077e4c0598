/*
 * Builds figure records and keeps them with the region, so that the search runs once and later
 * callers only read. FindFigureCovers has to come first, as FiguresOf hands out empty lists until
 * then. Searching and reading go through the region's own context where there is one, so that its
 * copies share one set of records.
 */
#include "layout/columnsplit/figures/covers/figure_record.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/figures/covers/covering_figures.h"
#include "layout/columnsplit/figures/floats/floating_figures.h"

namespace layout::ColumnSplit {
namespace {

struct FigureRecords {
  bool is_searched = false;
  std::vector<FigureRecord> covers, floats;
};

// The gaps that text and rules leave are looked for in a copy of the region's context. It has the same
// figures.
const ColumnContext& ContextWithFigures(const ColumnContext& context) {
  const ColumnContext* own = LookupColumnContext(&context.region);
  return own ? *own : context;
}

}  // namespace

void FigureRecord::Add(const ColumnContext& context, ElementSpan more) {
  for (CJXQDFLR_ContentElement* element : more) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    extent.Union(box.Vertical());
    cross_extent.Union(box.Horizontal());
    profile.InsertRange(box.Vertical());
    cross_profile.InsertRange(box.Horizontal());
    indices.Insert(PageObjectOf(*element));
    elements.push_back(element);
  }
}

void FindFigureCovers(const ColumnContext& context) {
  const ColumnContext& region = ContextWithFigures(context);
  FigureRecords& records = region.Keep<FigureRecords>();
  // The flag is set before the search, so a call from within it returns at once. A region whose
  // base unit is next to nothing is marked as searched too and keeps empty lists.
  if (std::exchange(records.is_searched, true) || region.base_unit < kEpsilon) return;
  records.covers = FindCoveringFigures(region);
  records.floats = FindFloatingFigures(region);
}

// The flag goes together with the lists, so the next FindFigureCovers searches anew.
void ForgetFigureRecords(ColumnContext& context) { context.Forget<FigureRecords>(); }

std::vector<FigureRecord>& FiguresOf(const ColumnContext& context, FigureKind kind) {
  FigureRecords& records = ContextWithFigures(context).Keep<FigureRecords>();
  return kind == FigureKind::kCoversColumns ? records.covers : records.floats;
}

// The pointers lead into the kept lists and go stale once those are changed or forgotten.
std::vector<const FigureRecord*> CollectFigureCoversByFlags(const ColumnContext& context, FigureKind kind,
                                                            bool only_confirmed) {
  std::vector<const FigureRecord*> figures;
  for (const FigureRecord& figure : FiguresOf(context, kind)) {
    if (figure.is_confirmed || !only_confirmed) figures.push_back(&figure);
  }
  return figures;
}

ElementGroups GroupNeighbouringGraphics(const ColumnContext& context, ElementSpan elements) {
  // A quarter of the unit, within limits: 12 gives 3, while 2 gives 0.5 and is raised to 1.1, and
  // 40 gives 10 and is cut to 5.
  const float tolerance = std::clamp(0.25f * GetContextMinUnit(context), 1.1f, 5.0f);
  const auto split = [&](ElementSpan all, Axis axis) {
    CJXQDFLR_RangeList ranges(/*forward=*/axis == Axis::X);
    for (const CJXQDFLR_ContentElement* element : all) {
      ranges.InsertRange(Along(BoxOf(context, *element), axis));
    }
    RangeListCloseGapsBelow(ranges, tolerance);
    ElementGroups groups(ranges.Count());
    for (CJXQDFLR_ContentElement* element : all) {
      const int index = IndexOfRangeHolding(ranges, Along(BoxOf(context, *element), axis));
      if (index >= 0) groups[index].push_back(element);
    }
    return groups;
  };

  ElementGroups groups;
  // Rows are found first and not split again after the columns. Pieces at heights 0 to 10 and 20
  // to 30 on the left stay in one group if a piece at 5 to 25 on the right bridges them.
  for (const ElementList& row : split(elements, Axis::Y)) {
    for (ElementList& group : split(row, Axis::X)) {
      if (!group.empty()) groups.push_back(std::move(group));
    }
  }
  return groups;
}

}  // namespace layout::ColumnSplit
