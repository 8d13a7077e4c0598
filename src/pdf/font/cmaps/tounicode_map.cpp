/*
 * Translates codes to text and back over ranges whose texts count up from a start code. Lookups
 * search by halves, so the ranges must be sorted and must not overlap. Append() ignores that
 * order: Set() moves the new range into place itself, while SortRanges() settles order and
 * overlaps for a whole batch.
 */
#include "pdf/font/cmaps/tounicode_map.h"

#include <algorithm>
#include <map>

#include "base/limits.h"
#include "pdf/font/cmaps/cid_to_unicode.h"

namespace {

// Counts on, as a number whose digits are the units.
std::u16string CountOn(std::u16string text, uint32_t steps) {
  // The last unit is the lowest digit and a carry moves left: "A" followed by 0xFFFF, one step on,
  // becomes "B" followed by 0.
  for (auto unit = text.rbegin(); unit != text.rend() && steps > 0; ++unit) {
    steps += *unit;
    *unit = static_cast<char16_t>(steps);
    steps >>= 16;
  }
  // An empty text must stay empty; without the size check it would turn into the number of steps.
  if (steps > 0 && text.size() > 1) text.insert(text.begin(), static_cast<char16_t>(steps));
  return text;
}

}  // namespace

std::optional<uint32_t> CJXQPDF_ToUnicodeMap::Range::FindCode(char16_t unit) const {
  if (value >= kFirstLongText) return std::nullopt;
  // The difference wraps at 16 bits as Lookup() does: with start 10 and value 0xFFFE, unit 1 gives
  // 10 + 3 = 13.
  const uint32_t code = start + static_cast<char16_t>(unit - value);  // no range is longer than all units
  if (!Contains(code)) return std::nullopt;
  return code;
}

CJXQ_WideString CJXQPDF_ToUnicodeMap::Lookup(uint32_t code) const {
  // Finds the first range that ends at or after the code; it may still begin behind it, hence the
  // second check.
  const auto range = std::ranges::lower_bound(ranges_, code, {}, &Range::last);
  if (range != ranges_.end() && range->Contains(code)) {
    const uint32_t steps = code - range->start;
    if (range->value >= kFirstLongText) return CountOn(long_texts_[range->value - kFirstLongText], steps);
    return CJXQ_WideString(1, static_cast<char16_t>(range->value + steps));
  }
  // Asked just for codes outside all ranges, so a range with an empty text hides the fallback. A
  // unit of 0 gives an empty string.
  const char16_t unit = fallback_ ? fallback_->Lookup(static_cast<uint16_t>(code)) : 0;
  return CJXQ_WideString(unit != 0, unit);
}

uint32_t CJXQPDF_ToUnicodeMap::ReverseLookup(char16_t unit) const {
  for (const Range& range : ranges_) {
    if (const std::optional<uint32_t> code = range.FindCode(unit)) return *code;
  }
  return 0;
}

size_t CJXQPDF_ToUnicodeMap::CountCodesFor(char16_t unit) const {
  return std::ranges::count_if(ranges_,
                               [unit](const Range& range) { return range.FindCode(unit).has_value(); });
}

std::vector<uint32_t> CJXQPDF_ToUnicodeMap::GetCodes() const {
  std::vector<uint32_t> codes;
  for (const Range& range : ranges_) {
    // A range may end at 0xFFFFFFFF, where a 32-bit counter would wrap and never pass the end.
    for (uint64_t code = range.first; code <= range.last; ++code) {
      if (codes.size() == base::limits::kMaxToUnicodeUnits) return codes;
      codes.push_back(static_cast<uint32_t>(code));
    }
  }
  return codes;
}

void CJXQPDF_ToUnicodeMap::Set(uint32_t code, std::u16string_view text) {
  changed_ = true;
  auto place = std::ranges::lower_bound(ranges_, code, {}, &Range::last);
  if (place != ranges_.end() && place->Contains(code)) {
    // The pieces keep the old start, so their texts do not shift: if 10 to 20 count from "A" and
    // 15 is set, 16 still gives "G".
    const Range old = *place;
    place = ranges_.erase(place);
    if (old.last > code) place = ranges_.insert(place, {code + 1, old.last, old.start, old.value});
    if (old.first < code) place = ranges_.insert(place, {old.first, code - 1, old.start, old.value}) + 1;
  }
  // An index, because Append() may reallocate the vector and leave `place` dangling.
  const size_t index = place - ranges_.begin();
  Append(code, code, text);
  std::rotate(ranges_.begin() + index, ranges_.end() - 1, ranges_.end());
}

void CJXQPDF_ToUnicodeMap::Append(uint32_t first, uint32_t last, std::u16string_view text) {
  if (text.size() == 1) {
    ranges_.push_back({first, last, first, text[0]});
    return;
  }
  // Ranges refer to texts by index, so the texts already stored must keep their places.
  long_texts_.emplace_back(text);
  ranges_.push_back({first, last, first, static_cast<uint32_t>(kFirstLongText + long_texts_.size() - 1)});
}

// The latest ranges take their codes first, and the others what is left.
void CJXQPDF_ToUnicodeMap::SortRanges() {
  const auto out_of_order = [](const Range& a, const Range& b) { return a.last >= b.first; };
  if (std::ranges::adjacent_find(ranges_, out_of_order) == ranges_.end()) return;

  std::map<uint64_t, uint64_t> taken;  // first code to the one after the last; apart
  std::vector<Range> pieces;
  // Goes from the newest range to the oldest. If 1 to 10 came before 5 to 6, the latter is taken
  // whole and the former leaves the pieces 1 to 4 and 7 to 10, both still counting from 1.
  for (auto range = ranges_.rbegin(); range != ranges_.rend(); ++range) {
    const uint64_t end = uint64_t{range->last} + 1;
    uint64_t next = range->first, joined_first = next, joined_end = end;
    const auto take = [&](uint64_t until) {
      if (next < until)
        pieces.push_back(
            {static_cast<uint32_t>(next), static_cast<uint32_t>(until - 1), range->start, range->value});
    };
    auto span = taken.upper_bound(next);
    // Steps back to a span that begins earlier but covers or touches the first code, so that it is
    // merged too.
    if (span != taken.begin() && std::prev(span)->second >= next) --span;
    for (; span != taken.end() && span->first <= end; span = taken.erase(span)) {
      take(std::min(span->first, end));
      // Continues behind the codes already taken; the maximum keeps it from moving back.
      next = std::max(next, span->second);
      joined_first = std::min(joined_first, span->first);
      joined_end = std::max(joined_end, span->second);
    }
    take(end);
    taken[joined_first] = joined_end;
  }
  std::ranges::sort(pieces, {}, &Range::first);
  ranges_ = std::move(pieces);
}
