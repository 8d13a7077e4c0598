/*
 * Turns the flat metrics array of a CID font into sorted, disjoint CID ranges that can be searched
 * by halving. LoadMetricsArray parses and clamps the numbers and appends ranges in the order they
 * are read. Only when neighbours overlap or run backwards does it call MakeDisjoint, and Find
 * depends on the order that results. The vertical forms are separate: a constant table, searched
 * the same way, without any CidMetrics object.
 */
#include "pdf/font/fonts/cid_metrics.h"

#include <algorithm>
#include <map>

#include "base/limits.h"
#include "base/work_limits.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/font_types.h"

namespace pdf {
namespace {

constexpr int kLastCid = 0xFFFF;

// One transform shared by all CIDs from first_cid to last_cid, both included. Stored in 1/127,
// each number fits a signed byte and covers -1 to 1.
struct VerticalForm {
  uint16_t first_cid, last_cid;
  int8_t a, b, c, d, e, f;  // in 1/127
};

// Must stay sorted and free of overlaps, because Japan1VerticalTransform does a binary search on
// last_cid. CIDs in the gaps, such as 7940 to 8719, have no transform.
constexpr VerticalForm kJapan1VerticalForms[] = {
    {97, 97, -126, 0, 0, 127, 55, 0},       {7887, 7887, 127, 0, 0, 127, 76, 89},
    {7888, 7888, 127, 0, 0, 127, 79, 94},   {7889, 7898, 0, -126, 127, 0, 17, 127},
    {7899, 7899, 0, -126, 127, 0, 17, 104}, {7900, 7900, 0, -126, 127, 0, 17, 127},
    {7901, 7901, 0, -126, 127, 0, 17, 104}, {7902, 7904, 0, -126, 127, 0, 17, 127},
    {7905, 7905, 0, -126, 127, 0, 17, 114}, {7906, 7914, 0, -126, 127, 0, 17, 127},
    {7915, 7915, 0, -126, 127, 0, 17, 114}, {7916, 7917, 0, -126, 127, 0, 17, 127},
    {7918, 7939, 127, 0, 0, 127, 18, 25},   {8720, 8720, 0, -126, 127, 0, 19, 102},
    {8721, 8721, 0, -126, 127, 0, 13, 127}, {8722, 8722, 0, -126, 127, 0, 19, 108},
    {8723, 8727, 0, -126, 127, 0, 19, 102}, {8728, 8729, 0, -126, 127, 0, 19, 114},
    {8730, 8730, 0, -126, 127, 0, 38, 108}, {8731, 8731, 0, -126, 127, 0, 13, 108},
    {8732, 8735, 0, -126, 127, 0, 19, 108}, {8736, 8745, 0, -126, 127, 0, 19, 102},
    {8746, 8747, 0, -126, 127, 0, 19, 114}, {8748, 8778, 0, -126, 127, 0, 19, 102},
    {8779, 8779, 0, -126, 127, 0, 19, 114}, {8780, 8780, 0, -126, 127, 0, 19, 108},
    {8781, 8781, 0, -126, 127, 0, 19, 114}, {8782, 8782, 0, -126, 127, 0, 13, 114},
    {8783, 8783, 0, -126, 127, 0, 19, 108}, {8784, 8784, 0, -126, 127, 0, 13, 114},
    {8785, 8810, 0, -126, 127, 0, 19, 108}, {8811, 8811, 0, -126, 127, 0, 19, 114},
    {8812, 8812, 0, -126, 127, 0, 19, 102}, {8813, 8813, 0, -126, 127, 0, 19, 114},
    {8814, 8814, 0, -126, 127, 0, 76, 102}, {8815, 8815, 0, -126, 127, 0, 13, 121},
    {8816, 8816, 0, -126, 127, 0, 19, 114}, {8817, 8817, 0, -126, 127, 0, 19, 127},
    {8818, 8818, 0, -126, 127, 0, 19, 114}, {8819, 8819, 0, -126, 127, 0, -37, 108},
};

// The count may be at most 3, the size of Values; the places after it stay 0.
CidMetrics::Values ReadValues(const CJXQPDF_Array& array, size_t start, size_t count) {
  CidMetrics::Values values{};
  for (size_t i = 0; i < count; ++i) values[i] = ClampMetric(array.GetIntegerAt(start + i));
  return values;
}

}  // namespace

// The array is a sequence of "first [values of first, of first + 1, ...]" and "first last values".
void CidMetrics::LoadMetricsArray(const CJXQPDF_Array& array, size_t values_per_cid) {
  // Cuts a range to 0..0xFFFF and drops it if nothing is left: -5..10 becomes 0..10, while
  // 70000..80000 becomes 70000..65535 and is skipped. So first <= last holds for every stored
  // range, which the order check below needs.
  const auto add = [this](int64_t first, int64_t last, const Values& values) {
    first = std::max<int64_t>(first, 0);
    last = std::min<int64_t>(last, kLastCid);
    if (first <= last) ranges_.push_back({static_cast<int>(first), static_cast<int>(last), values});
  };
  constexpr int64_t kWorkPerElement = 20;
  std::vector<int> numbers;
  // The outer array is paid for before any parsing, and each inner list when it is met. Without
  // budget here nothing is loaded; later on, the ranges read so far are kept.
  if (!base::BudgetScope::Spend(std::ssize(array) * kWorkPerElement)) return;
  for (size_t i = 0; i < array.size() && ranges_.size() < base::limits::kMaxCidMetricRanges; ++i) {
    const CJXQPDF_Object* element = array.GetDirectObjectAt(i);
    if (!element || element->IsNull()) continue;
    if (const CJXQPDF_Array* list = element->AsArray()) {
      // A list belongs to exactly one pending number, its first CID. With any other count the
      // grouping is lost, so parsing stops.
      if (numbers.size() != 1 || !base::BudgetScope::Spend(std::ssize(*list) * kWorkPerElement)) break;
      int64_t cid = numbers[0];
      // With one value per CID, "120 [500 600]" gives 500 to CID 120 and 600 to CID 121. With
      // three, each CID takes the next three elements.
      for (size_t at = 0; at < list->size() && cid <= kLastCid && cid >= 0; at += values_per_cid, ++cid) {
        add(cid, cid, ReadValues(*list, at, values_per_cid));
      }
      numbers.clear();
      continue;
    }
    numbers.push_back(element->GetInteger());
    // A complete group is first, last and the values: three numbers for one value per CID, five
    // for three. An unfinished group at the end of the array is dropped.
    if (numbers.size() < 2 + values_per_cid) continue;
    Values values{};
    std::transform(numbers.begin() + 2, numbers.end(), values.begin(), ClampMetric);
    add(numbers[0], numbers[1], values);
    numbers.clear();
  }
  // Touching ranges such as 1..5 and 6..9 pass; 1..5 and 5..9 do not. Checking neighbours is
  // enough, since no range ends before it starts.
  const auto out_of_order = [](const Range& a, const Range& b) { return a.last >= b.first; };
  if (std::ranges::adjacent_find(ranges_, out_of_order) != ranges_.end()) MakeDisjoint();
}

// Goes through the ranges in reading order and gives each one only the CIDs that no earlier range
// has taken. After 10..20, a range 5..30 adds the pieces 5..9 and 21..30, and the covered span
// becomes 5..30.
void CidMetrics::MakeDisjoint() {
  std::map<int, int> covered;  // first CID to last; joined where they overlap
  std::vector<Range> pieces;
  for (const Range& range : ranges_) {
    auto span = covered.upper_bound(range.first);
    // upper_bound finds the first span that starts after range.first, so the one before it must be
    // taken too if it reaches into the range.
    if (span != covered.begin() && std::prev(span)->second >= range.first) --span;
    int joined_first = range.first;
    int next = range.first;
    for (; span != covered.end() && span->first <= range.last; span = covered.erase(span)) {
      if (next < span->first) pieces.push_back({next, span->first - 1, range.values});
      joined_first = std::min(joined_first, span->first);
      // This can pass range.last when the old span ends later. For 15..18 inside 10..20, next
      // becomes 21, no piece is added, and the joined span still ends at 20.
      next = span->second + 1;
    }
    if (next <= range.last) pieces.push_back({next, range.last, range.values});
    covered[joined_first] = std::max(range.last, next - 1);
  }
  // The pieces do not overlap, so sorting by first also puts last in order, which is what Find
  // searches by.
  std::ranges::sort(pieces, {}, &Range::first);
  ranges_ = std::move(pieces);
}

const CidMetrics::Values* CidMetrics::Find(uint16_t cid) const {
  // Finds the first range that ends at or after the CID; it may start beyond it. With 10..20 and
  // 30..40, CID 25 lands on 30..40 and gives null. The pointer returned goes into ranges_, so
  // another load can invalidate it.
  const auto range = std::ranges::lower_bound(ranges_, int{cid}, {}, &Range::last);
  return range != ranges_.end() && range->first <= cid ? &range->values : nullptr;
}

std::optional<CJXQ_Matrix> Japan1VerticalTransform(uint16_t cid) {
  const auto* form = std::ranges::lower_bound(kJapan1VerticalForms, cid, {}, &VerticalForm::last_cid);
  // The entry found is the first that ends at or after the CID, so its start still has to be
  // checked. CID 7889 gives (0, -126/127, 1, 0, 17/127, 1).
  if (form == std::end(kJapan1VerticalForms) || form->first_cid > cid) return std::nullopt;
  constexpr float kUnit = 127;
  return CJXQ_Matrix{form->a / kUnit, form->b / kUnit, form->c / kUnit,
                     form->d / kUnit, form->e / kUnit, form->f / kUnit};
}

}  // namespace pdf
