#include "pdf/font/cmaps/tounicode_map.h"

#include <algorithm>

#include "pdf/font/cmaps/cid_to_unicode.h"

CJXQ_WideString CJXQPDF_ToUnicodeMap::Lookup(uint32_t code) const {
  const auto entry = std::ranges::lower_bound(entries_, code, {}, &Entry::code);
  if (entry != entries_.end() && entry->code == code) {
    if (entry->value >= kFirstLongText) return long_texts_[entry->value - kFirstLongText];
    return CJXQ_WideString(1, static_cast<char16_t>(entry->value));
  }
  const char16_t unit = fallback_ ? fallback_->Lookup(static_cast<uint16_t>(code)) : 0;
  return CJXQ_WideString(unit != 0, unit);
}

uint32_t CJXQPDF_ToUnicodeMap::ReverseLookup(char16_t unit) const {
  const auto entry = std::ranges::find(entries_, uint32_t{unit}, &Entry::value);
  return entry == entries_.end() ? 0 : entry->code;
}

size_t CJXQPDF_ToUnicodeMap::CountCodesFor(char16_t unit) const {
  return std::ranges::count(entries_, uint32_t{unit}, &Entry::value);
}

std::vector<uint32_t> CJXQPDF_ToUnicodeMap::GetCodes() const {
  std::vector<uint32_t> codes(entries_.size());
  std::ranges::transform(entries_, codes.begin(), &Entry::code);
  return codes;
}

void CJXQPDF_ToUnicodeMap::Set(uint32_t code, std::u16string_view text) {
  changed_ = true;
  const auto place = std::ranges::lower_bound(entries_, code, {}, &Entry::code);
  if (place != entries_.end() && place->code == code) {
    *place = MakeEntry(code, text);
  } else {
    entries_.insert(place, MakeEntry(code, text));
  }
}

CJXQPDF_ToUnicodeMap::Entry CJXQPDF_ToUnicodeMap::MakeEntry(uint32_t code, std::u16string_view text) {
  if (text.size() == 1) return {code, text[0]};
  long_texts_.emplace_back(text);
  return {code, static_cast<uint32_t>(kFirstLongText + long_texts_.size() - 1)};
}

void CJXQPDF_ToUnicodeMap::SortEntries() {
  if (!std::ranges::is_sorted(entries_, {}, &Entry::code))
    std::ranges::stable_sort(entries_, {}, &Entry::code);
  const auto same_code = [](const Entry& a, const Entry& b) { return a.code == b.code; };
  entries_.erase(entries_.begin(), std::unique(entries_.rbegin(), entries_.rend(), same_code).base());
}
