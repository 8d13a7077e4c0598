/*
 * Answers which elements cover given rows of pixels, and derives narrower or wider contents from
 * one that exists. The constructor drops empty entries, joins touching pieces and builds an index
 * that all copies share. Within, Without and With go through that constructor again, so the same
 * rules hold for their results. Answers come in drawing order, while the index is ordered from the
 * top.
 */
#include "layout/generators/tables/fill/content/row_content.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace layout {

// Two views of the same list: `entries` keeps the drawing order, and `from_top` refers to it by
// index, sorted by first row.
struct RowContent::Data {
  Data(std::vector<Entry> list, bool each_once)
      : entries(std::move(list)), from_top(entries.size()), each_once(each_once) {
    for (size_t i = 0; i < entries.size(); ++i) from_top[i].entry = static_cast<int>(i);
    std::ranges::stable_sort(from_top, {}, [&](const Place& place) { return Rows(place).begin; });
    int lowest = 0;
    // The running maximum tells Find when to stop. For {0, 20}, {4, 6} and {5, 10} it is 20 each
    // time, since the first entry reaches below the others.
    for (Place& place : from_top) place.lowest_end = lowest = std::max(lowest, Rows(place).end);
  }

  // The indices of the entries that cover any of these rows, in drawing order.
  std::vector<int> Find(CJXQDFLR_IntRange rows) const {
    std::vector<int> found;
    auto place =
        std::ranges::lower_bound(from_top, rows.end, {}, [&](const Place& item) { return Rows(item).begin; });
    // Walks upwards from the last entry that begins above the end of the rows. For {12, 15} in the
    // example above it passes {5, 10} and {4, 6} and still reaches {0, 20}. Once the maximum is no
    // lower than the first row asked for, no earlier entry can matter.
    while (place != from_top.begin() && (--place)->lowest_end > rows.begin) {
      if (Rows(*place).Intersects(rows)) found.push_back(place->entry);
    }
    // The walk ran by position, so the drawing order has to be restored.
    std::ranges::sort(found);
    return found;
  }

  struct Place {
    int entry;
    int lowest_end;  // of this entry and all before it
  };
  const CJXQDFLR_IntRange& Rows(const Place& place) const { return entries[place.entry].rows; }

  std::vector<Entry> entries;
  std::vector<Place> from_top;
  const bool each_once;  // no element has two entries
};

RowContent::RowContent(std::vector<Entry> entries) {
  std::vector<Entry> merged;
  std::unordered_map<const CJXQDFLR_ContentElement*, size_t> last;
  for (const Entry& entry : entries) {
    if (!entry.rows.HasLength()) continue;
    const auto [known, is_new] = last.emplace(entry.element, merged.size());
    if (!is_new) {
      CJXQDFLR_IntRange& rows = merged[known->second].rows;
      // Ranges that only touch have an empty but valid intersection, so {4, 6} and {6, 8} become
      // {4, 8}. A new piece is compared with the latest piece of its element, not with older ones.
      if (rows.Intersection(entry.rows).IsValid()) {
        rows.Union(entry.rows);
        continue;
      }
      known->second = merged.size();
    }
    merged.push_back(entry);
  }
  // No data stands for no content. All methods have to allow for the null pointer.
  if (merged.empty()) return;
  // As many entries as elements means that ElementsIn can do without its search for duplicates.
  const bool each_once = merged.size() == last.size();
  data_ = std::make_shared<const Data>(std::move(merged), each_once);
}

std::span<const RowContent::Entry> RowContent::Entries() const {
  return data_ ? std::span<const Entry>(data_->entries) : std::span<const Entry>();
}

CJXQDFLR_IntRange RowContent::Rows() const {
  if (!data_) return {};
  return {data_->entries[data_->from_top.front().entry].rows.begin, data_->from_top.back().lowest_end};
}

std::vector<RowContent::Entry> RowContent::In(CJXQDFLR_IntRange rows) const {
  std::vector<Entry> found;
  if (!data_) return found;
  for (const int i : data_->Find(rows))
    found.push_back({data_->entries[i].element, data_->entries[i].rows.Intersection(rows)});
  return found;
}

ElementList RowContent::ElementsIn(CJXQDFLR_IntRange rows) const {
  ElementList elements;
  if (!data_) return elements;
  for (const int i : data_->Find(rows)) elements.push_back(data_->entries[i].element);
  if (!data_->each_once) {
    std::unordered_set<const CJXQDFLR_ContentElement*> seen;
    std::erase_if(elements, [&](const auto* element) { return !seen.insert(element).second; });
  }
  return elements;
}

RowContent RowContent::Within(CJXQDFLR_IntRange rows) const {
  std::vector<Entry> inside;
  if (!data_) return {};
  for (const int i : data_->Find(rows)) {
    const Entry& entry = data_->entries[i];
    CJXQDFLR_IntRange kept = entry.rows.Intersection(rows);
    // A range {0, 20} cut to {5, 10} becomes {6, 9}. One that reaches in by a single row is left
    // with no length, and the constructor removes it.
    if (entry.rows.begin < rows.begin) ++kept.begin;
    if (entry.rows.end > rows.end) --kept.end;
    inside.push_back({entry.element, kept});
  }
  return RowContent(std::move(inside));
}

RowContent RowContent::Without(ElementSpan elements) const {
  const std::unordered_set<const CJXQDFLR_ContentElement*> removed(elements.begin(), elements.end());
  std::vector<Entry> kept(Entries().begin(), Entries().end());
  std::erase_if(kept, [&](const Entry& entry) { return removed.contains(entry.element); });
  return RowContent(std::move(kept));
}

RowContent RowContent::With(std::span<const Entry> more) const {
  std::vector<Entry> all(Entries().begin(), Entries().end());
  // Additions count as drawn last, except where they touch the latest piece of their element and
  // merge into it.
  all.insert(all.end(), more.begin(), more.end());
  return RowContent(std::move(all));
}

}  // namespace layout
