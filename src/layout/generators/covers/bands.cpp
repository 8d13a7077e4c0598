/*
 * Sorts the items of a section into bands, one for each range of an axis, and keeps the bands up
 * to date while items are added and ranges merge. BuildColumns fills the context with columns and
 * lines of text; the other functions insert, regroup or look up bands. Bands hold plain pointers
 * to their items, so the items have to outlive them. A band matches a range by index only right
 * after regrouping, or where the counts have been compared.
 */
#include "layout/generators/covers/bands.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"

namespace layout::covers {
namespace {

// Each item belongs to the range that holds it.
CoverBands BuildBands(const CoverItems& items, const CJXQDFLR_RangeList& ranges,
                      CJXQDFLR_FloatRange CoverItem::*extent) {
  CoverBands bands(ranges.Count());
  std::vector<int> text_counts(bands.size());
  for (const CoverItem* item : items) {
    // Items without area, and those that no range holds, go into no band.
    const int index = item->HasArea() ? IndexOfRangeHolding(ranges, item->*extent) : -1;
    if (index < 0) continue;
    bands[index].Add(*item);
    if (item->is_text) {
      bands[index].text_size += item->text_size;
      ++text_counts[index];
    }
  }
  // Up to here the text size is a sum; now it becomes the mean over the text items.
  for (size_t i = 0; i < bands.size(); ++i) {
    if (text_counts[i] > 0) bands[i].text_size /= text_counts[i];
  }
  // Dropping the empty bands shifts the later ones, so an index fits both lists only if the counts
  // still agree.
  std::erase_if(bands, [](const CoverBand& band) { return band.secondary_projection.IsEmpty(); });
  return bands;
}

// Blanks between words part no columns.
void CloseWordGaps(CJXQDFLR_RangeList& words, float text_size, bool along_lines) {
  // Along lines, gaps up to 4.5 close at text size 10 and up to 8 at size 20; across lines only
  // those up to 1 at size 10.
  const float factor = !along_lines ? 0.1f : text_size > 12 ? 0.4f : 0.45f;
  std::vector<int> gaps;
  for (int i = 0; i < words.GapCount(); ++i) {
    if (words.GapAt(i).Length() <= text_size * factor) gaps.push_back(i);
  }
  RangeListMergeByIndexSet(words, std::move(gaps));
}

}  // namespace

// The text size is left alone; whoever adds text has to account for it.
void CoverBand::Add(const CoverItem& item) {
  interval.Union(item.primary);
  primary_projection.InsertRange(item.primary);
  secondary_projection.InsertRange(item.secondary);
  items.push_back(&item);
}

void CoverBand::Add(const CoverBand& other, bool with_items) {
  if (!other.IsUsable()) return;
  interval.Union(other.interval);
  primary_projection.AddAll(other.primary_projection);
  secondary_projection.AddAll(other.secondary_projection);
  if (with_items) items.insert(items.end(), other.items.begin(), other.items.end());
  // The larger size wins, it is no mean: 10 and 12 give 12.
  text_size = std::max(text_size, other.text_size);
}

void CoverContext::AddToColumns(const CoverItem& item) {
  if (!item.HasArea()) return;
  all_primary.InsertRange(item.primary);
  all_secondary.InsertRange(item.secondary);
  // This band has a text size of 0, so the columns that it joins keep the largest of their own.
  CoverBand band;
  band.Add(item);
  InsertBand(bands, std::move(band));
}

void CoverContext::GiveUpCovers() {
  content.insert(content.end(), covers.begin(), covers.end());
  covers.clear();
}

bool BuildColumns(CoverContext& context) {
  context.bands = BuildBands(context.content, context.all_primary, &CoverItem::primary);
  context.line_bands = BuildBands(context.text_items, context.text_secondary, &CoverItem::secondary);
  // A line that holds no text item has lost its band, and the counts then differ. The bands in the
  // context are already replaced when this fails.
  if (context.content.empty() || context.all_primary.IsEmpty() || context.line_bands.empty() ||
      std::ssize(context.line_bands) != context.text_secondary.Count()) {
    return false;
  }
  for (CoverBand& line : context.line_bands) {
    CloseWordGaps(line.primary_projection, line.text_size, context.IsAlongLines());
  }
  return true;
}

CJXQDFLR_RangeList CollectRanges(const CoverBands& bands) {
  CJXQDFLR_RangeList intervals;
  for (const CoverBand& band : bands) {
    if (band.IsUsable()) intervals.InsertRange(band.interval);
  }
  return intervals;
}

CJXQDFLR_RangeList CollectSecondaryProjections(const CoverBands& bands) {
  CJXQDFLR_RangeList secondaries;
  for (const CoverBand& band : bands) {
    if (band.IsUsable()) secondaries.AddAll(band.secondary_projection);
  }
  return secondaries;
}

// Both ends have to agree, up to rounding. The result points into the given bands and is valid
// only until they change.
const CoverBand* FindBand(std::span<const CoverBand> bands, const CJXQDFLR_FloatRange& interval) {
  if (!interval.HasLength()) return nullptr;
  const auto found = std::ranges::find_if(bands, [&](const CoverBand& band) {
    return FloatNearlyEqual(band.interval.lo, interval.lo) && band.IsUsable() &&
           FloatNearlyEqual(band.interval.hi, interval.hi);
  });
  return found == bands.end() ? nullptr : &*found;
}

void RegroupBands(CoverBands& bands, const CJXQDFLR_RangeList& ranges) {
  if (bands.empty() || ranges.IsEmpty()) return;
  // Ranges that get no band keep an empty, unusable one, so that afterwards band i belongs to
  // range i.
  CoverBands regrouped(ranges.Count());
  for (CoverBand& band : bands) {
    const int index = IndexOfRangeHolding(ranges, band.interval);
    // Bands that lie in none of the ranges are dropped together with their items.
    if (index < 0 || !band.IsUsable()) continue;
    if (regrouped[index].items.empty()) {
      regrouped[index] = std::move(band);
    } else {
      regrouped[index].Add(band);
    }
  }
  bands = std::move(regrouped);
}

void MergeBandsAcrossGaps(CoverBands& bands, CJXQDFLR_RangeList& ranges, std::vector<int> gaps) {
  if (bands.empty() || gaps.empty() || ranges.GapCount() == 0) return;
  // The ranges merge first, because the bands are then sorted into the new ones.
  RangeListMergeByIndexSet(ranges, std::move(gaps));
  RegroupBands(bands, ranges);
}

void InsertBand(CoverBands& bands, CoverBand band, bool with_items) {
  if (!band.IsUsable()) return;
  const CJXQDFLR_FloatRange interval = band.interval;
  // One pass finds all that the union will meet, provided that the bands in the list do not meet
  // each other: what meets the union then meets the new band or one that is taken in with it.
  const auto met = std::stable_partition(bands.begin(), bands.end(), [&](const CoverBand& other) {
    return !other.IsUsable() || !other.interval.Intersects(interval);
  });
  for (auto other = met; other != bands.end(); ++other) {
    // The longer list of items stays where it is.
    if (with_items && other->items.size() > band.items.size()) std::swap(*other, band);
    band.Add(*other, with_items);
  }
  bands.erase(met, bands.end());
  // It goes to the end wherever it lies, so the list need not follow the axis after this.
  bands.push_back(std::move(band));
}

ItemsBeside ProjectItemsBeside(const CoverItems& items, const CJXQDFLR_FloatRange& secondary) {
  ItemsBeside beside;
  if (!secondary.HasLength()) return beside;
  int text_count = 0;
  for (const CoverItem* item : items) {
    // An item needs only to meet the range; it then counts with its whole primary extent.
    if (!item->secondary.Intersects(secondary)) continue;
    beside.projection.InsertRange(item->primary);
    if (item->is_text) {
      beside.text_size += item->text_size;
      ++text_count;
    }
  }
  if (text_count > 0) beside.text_size /= text_count;
  return beside;
}

int CloseNarrowGaps(CJXQDFLR_RangeList& ranges, float width) {
  constexpr float kLeastWidth = 5;  // points
  return RangeListCloseGapsBelow(ranges, std::max(width, kLeastWidth));
}

}  // namespace layout::covers
