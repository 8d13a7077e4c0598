/*
 * Finds the tables without rules for a region and answers what other code asks about them. Tables
 * in detected boxes are built from the lines of the section that the region's anchor leads to,
 * fitted to rows, and kept with that section, so its columns share one list. The queries for
 * extents, for tables to cut out and for a table around the region's block all read this list. The
 * query for inner stretches uses a second list, kept with the region itself.
 */
#include "layout/columnsplit/tables/found_tables.h"

#include <algorithm>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/tables/detected/box_checks.h"
#include "layout/columnsplit/tables/detected/candidate_boxes.h"
#include "layout/columnsplit/tables/detected/row_fitting.h"
#include "layout/columnsplit/tables/look_alikes/look_alikes.h"
#include "layout/columnsplit/tables/whole_region.h"

namespace layout::ColumnSplit {
namespace {

// The tables of a region. While they are looked for there are none: rules ask for them in circles.
struct FoundTables {
  std::optional<std::vector<TextTable>> in_boxes;
  std::optional<std::vector<TextTable>> whole_region;
};

template <class Find>
std::span<const TextTable> FindTablesOnce(std::optional<std::vector<TextTable>>& tables, Find find) {
  if (!tables) {
    // The empty list must be in place before `find` runs: a nested request then gets it back
    // instead of starting the search again.
    tables.emplace();
    tables = find();
  }
  // The span views the kept vector, so it must not outlive the context's data.
  return *tables;
}

std::vector<TextTable> BuildTablesInBoxes(const ColumnContext& context) {
  std::vector<TextTable> tables;
  if (context.lines.size() < 3 || !IsContextHorizontal(context)) return tables;
  for (const TableBox& found : GetAcceptedTableBoxes(context)) {
    if (!IsBLTBRectAccepted(context, found.box)) continue;
    std::optional<TextTable> table = BuildBorderlessTable(context, Along(found.box, Axis::Y));
    if (!table) continue;
    table->kind = found.kind;
    FitRows(context, *table);
    // Both row numbers are inclusive, so equal ones mean a single row, which is dropped. The check
    // has to follow FitRows, which settles the rows.
    if (table->last_row > table->first_row) tables.push_back(std::move(*table));
  }
  return tables;
}

}  // namespace

std::span<const TextTable> DetectBorderlessTables(const ColumnContext& context) {
  const ColumnContext* region = LookupColumnContext(&GetRegionAnchor(context));
  // Extents are measured along the lines' own axes, so a section whose lines run the other way
  // cannot answer for this region.
  if (!region || context.edition() == Edition::Lite ||
      IsContextHorizontal(*region) != IsContextHorizontal(context)) {
    return {};
  }
  return FindTablesOnce(region->Keep<FoundTables>().in_boxes, [&] { return BuildTablesInBoxes(*region); });
}

std::vector<CJXQDFLR_FloatRange> CENBTable_DetectTables(const ColumnContext& context) {
  std::vector<CJXQDFLR_FloatRange> extents;
  for (const TextTable& table : DetectBorderlessTables(context)) extents.push_back(table.extent);
  return extents;
}

std::vector<CJXQDFLR_FloatRange> TablesToCutOut(const ColumnContext& context) {
  std::vector<CJXQDFLR_FloatRange> extents;
  for (const TextTable& table : DetectBorderlessTables(context)) {
    if (!IsInBlockPairBand(context, table)) extents.push_back(table.extent);
  }
  return extents;
}

std::vector<CJXQDFLR_FloatRange> InnerTableCellsOver(const ColumnContext& context,
                                                     const CJXQDFLR_FloatRange& band) {
  std::vector<CJXQDFLR_FloatRange> inner;
  if (context.edition() == Edition::Lite) return inner;
  const auto tables = FindTablesOnce(context.Keep<FoundTables>().whole_region,
                                     [&] { return FindTableOfWholeRegion(context); });
  for (const TextTable& table : tables) {
    if (!RangesOverlap(table.extent, band, Touching::DoesNotCount)) continue;
    // The first and last entries are left out, so five separators give the middle three and two
    // give none. Each table needs at least two for this range to be valid.
    inner.insert(inner.end(), table.separators.begin() + 1, table.separators.end() - 1);
  }
  return inner;
}

CJXQDFLR_RangeList GetRegionBorderlessTableRanges(const ColumnContext& context) {
  if (!IsContextInTableBlock(context)) return {};
  const ColumnContext* block = LookupColumnContext(GetTableBlock(context));
  if (!block || IsContextHorizontal(*block) != IsContextHorizontal(context)) return {};
  const float tolerance = 0.5f * GetContextMinUnit(*block);
  const CJXQDFLR_FloatRange extent = Along(block->box, Axis::Y);
  for (const TextTable& table : DetectBorderlessTables(*block)) {
    // The table must span the whole block, which may jut out by half a unit at either end: 5 for a
    // unit of 10. The first such table wins.
    if (table.extent.Inflated(tolerance, tolerance).Contains(extent)) return table.columns;
  }
  return {};
}

}  // namespace layout::ColumnSplit
