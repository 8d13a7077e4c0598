// Forms that look like a table: see candidate.h.

#include <algorithm>
#include <cmath>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/tables/look_alikes/candidate.h"
#include "layout/columnsplit/tables/row_checks.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

// Tells forms, where labels stand beside values or blanks, from real tables by independent tests,
// any one of which is enough. Three tests look down columns: they ask the candidate for the texts
// over a stretch and count those with colons or known label words. The other two go by rows: one
// pairs phrases with the rules drawn in their row, the other compares the first line with all
// lines below it.
constexpr float kMostTexts = 0.65f;

bool EndsWithColon(std::u16string_view text) { return !text.empty() && IsBasicColonChar(text.back()); }

// The colons, or the equals signs, stand in a column of their own.
bool HasNarrowColonColumn(const Candidate& table) {
  const CJXQDFLR_RangeList& columns = table.table.columns;
  // The first and last columns are left out because the test needs a neighbour on both sides, so
  // fewer than three columns never pass.
  for (int i = 1; i + 1 < columns.Count(); ++i) {
    const float width = columns.At(i).Length();
    if (width < 1.5f * table.unit && width < columns.At(i - 1).Length() &&
        width < columns.At(i + 1).Length() &&
        table.ShareOfTexts(columns.At(i), HasColonOrEqualsText) > kMostTexts) {
      return true;
    }
  }
  return false;
}

// The labels before each of the `fields`. Nothing when a field has none.
std::vector<CJXQDFLR_FloatRange> LabelsBefore(const CJXQDFLR_RangeList& fields,
                                              const CJXQDFLR_RangeList& texts) {
  std::vector<CJXQDFLR_FloatRange> labels;
  CJXQDFLR_FloatRange label;
  int field = 0;
  for (const CJXQDFLR_FloatRange& text : texts) {
    // A field that starts before this text ends closes the label gathered so far. With "Name" at
    // 0-30, a field at 40-100 and "Date" at 120-150, "Date" closes "Name" and starts the next
    // label.
    while (field < fields.Count() && fields.At(field).lo < text.hi) {
      if (label.IsEmpty()) return {};
      labels.push_back(label);
      label = {};
      ++field;
    }
    if (field == fields.Count()) return labels;
    label.Union(text);
  }
  // The label before the last field has no later text to close it.
  if (!label.IsEmpty()) labels.push_back(label);
  return labels;
}

// Labels, each with a rule behind it to write on:
//
//   Name ____________   Date _______
bool IsLabelValueRecord(const TextTableRow& row, Edition edition) {
  if (!row.rule) return false;
  const CJXQDFLR_RangeList& rules = row.rule->profile;
  // Phrases that meet a rule count as part of the field, so a form that is already filled in still
  // pairs its labels with its fields.
  const CJXQDFLR_RangeList fields = UniteRangeLists(RangeListKeepOverlapping(row.phrases, rules), rules);
  if (fields.IsEmpty()) return false;
  const std::vector<CJXQDFLR_FloatRange> labels =
      LabelsBefore(fields, RangeListKeepUnmatched(row.phrases, rules));
  // Two or more labels, one for each field, are enough whatever they say. Otherwise some label
  // must read like one.
  if (labels.size() >= 2 && std::ssize(labels) == fields.Count()) return true;
  return std::ranges::any_of(labels, [&](const CJXQDFLR_FloatRange& label) {
    constexpr std::u16string_view kLabels[] = {u"指导", u"作者"};
    const CJXQ_WideString text = CollectLineItemsInSpan(*row.line, label);
    if (text.size() >= 2 && EndsWithColon(text)) return true;
    return text.size() < 10 &&
           (MatchesFieldLabelWord(text, edition) || (text.size() >= 2 && ContainsAny(text, kLabels)));
  });
}

bool HasLabelValueRows(const Candidate& table) {
  const Edition edition = table.context.edition();
  const auto count = std::ranges::count_if(
      table.rows, [edition](const TextTableRow& row) { return IsLabelValueRecord(row, edition); });
  return count >= 2 && static_cast<float>(count) >= 0.5f * static_cast<float>(table.rows.size());
}

// Whether every other column, or most of them, ends with colons.
bool HasColonEndedColumns(const Candidate& table) {
  const std::vector<CJXQDFLR_FloatRange>& separators = table.table.separators;
  // The separators include both margins, so there is one column fewer than separators.
  const int columns = static_cast<int>(separators.size()) - 1;
  if (columns < 2) return false;
  const auto column = [&](int i) { return CJXQDFLR_FloatRange{separators[i].hi, separators[i + 1].lo}; };

  std::vector<bool> ends_with_colons(columns);
  bool has_all_even = true, has_plain_pair = false;
  for (int i = 0; i < columns; ++i) {
    const int texts = static_cast<int>(table.TextsOver(column(i)).size());
    // The limit is rounded down and must be exceeded: 2 of 3 texts, or 7 of 10. A column without
    // texts fails, as 0 is not above 0.
    ends_with_colons[i] = table.CountTexts(column(i), EndsWithColon) > static_cast<int>(kMostTexts * texts);
    has_all_even &= ends_with_colons[i] || i % 2 == 1;
    has_plain_pair |= i > 0 && !ends_with_colons[i] && !ends_with_colons[i - 1];
  }
  if (has_all_even) return true;
  if (has_plain_pair) return false;
  int with_colons = 0;
  for (int i = 0; i < columns; ++i) {
    with_colons += ends_with_colons[i] || table.ShareOfTexts(column(i), HasBasicColonText) > kMostTexts;
  }
  // Without a plain pair at least every other column ends with colons, so an even number of
  // columns passes here. Three columns with colons only in the middle have 1 of the 2 needed,
  // unless another column has them inside its texts.
  return with_colons >= static_cast<int>(std::ceil(0.5f * columns));
}

// The first column names fields: "姓名", "Tel". Narrow columns at the start may be parts of one label.
bool HasFieldLabelColumn(const Candidate& table) {
  CJXQDFLR_FloatRange first;
  for (const CJXQDFLR_FloatRange& column : table.table.columns) {
    // At a font size of 10, columns at 0-8 and 15-27 join to a width of 27, and a next column of
    // 40 ends the label.
    if (first.Length() >= 2.25f * table.unit && column.Length() >= 1.5f * table.unit) break;
    first.Union(column);
  }
  const auto is_label = [&](std::u16string_view text) {
    return MatchesFieldLabelText(text, table.context.edition());
  };
  return first.Length() <= 10 * table.unit && table.CountTexts(first, is_label) >= 2;
}

// A single label, and all lines below are indented to its value:
//
//   Members:  Anna, Bea
//             Carl
bool HasLeadingColonLabel(const Candidate& table) {
  if (table.rows.size() < 2) return false;
  const TextTableRow& first = table.rows.front();
  if (first.phrases.Count() < 2 || first.line->items.size() < 2) return false;
  const LineItem& label = first.line->items.front();
  if (!EndsWithColon(label.text)) return false;
  CJXQDFLR_FloatRange below;
  for (const TextTableRow& row : table.rows.subspan(1)) below.Union(row.phrase_extent);
  // One line that reaches back under the label is enough to fail, since the union spans all lines
  // below.
  return below.IsValid() && !below.Intersects(label.extent);
}

}  // namespace

bool IsForm(const Candidate& table) {
  return HasNarrowColonColumn(table) || HasLabelValueRows(table) || HasColonEndedColumns(table) ||
         HasFieldLabelColumn(table) || HasLeadingColonLabel(table);
}

}  // namespace layout::ColumnSplit
