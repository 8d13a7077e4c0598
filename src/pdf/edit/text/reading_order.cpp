#include "pdf/edit/text/reading_order.h"

#include <unicode/ubidi.h>

#include <algorithm>
#include <memory>
#include <numeric>

#include "base/text/unicode_properties.h"
#include "base/text/unicode_records.h"

namespace {

constexpr UBiDiLevel kRightToLeftLevel = 1;

struct BidiDeleter {
  void operator()(UBiDi* bidi) const { ubidi_close(bidi); }
};

}  // namespace

bool IsRightToLeftChar(char16_t unit) {
  const base::BidiClass direction = GetUnicodeBidiClass(unit);
  return direction == base::BidiClass::R || direction == base::BidiClass::AL;
}

char32_t MirroredChar(char32_t c) {
  return c > UINT16_MAX ? c
                        : GetUnicodeCharProps(static_cast<char16_t>(c), /*mirror=*/true, /*vertical=*/false);
}

void CJXQPDF_Text_Layout::Reorder(std::u16string_view text, Paragraph paragraph) {
  levels_.clear();
  if (std::ranges::none_of(text, IsRightToLeftChar)) return;

  UErrorCode error = U_ZERO_ERROR;
  const int length = static_cast<int>(text.size());
  const std::unique_ptr<UBiDi, BidiDeleter> bidi(ubidi_openSized(length, 0, &error));
  const UBiDiLevel level = paragraph == Paragraph::RightToLeft ? kRightToLeftLevel : UBIDI_DEFAULT_RTL;
  ubidi_setPara(bidi.get(), text.data(), length, level, nullptr, &error);
  const UBiDiLevel* const levels = ubidi_getLevels(bidi.get(), &error);
  if (U_FAILURE(error)) return;
  levels_.assign(levels, levels + length);
  paragraph_level_ = ubidi_getParaLevel(bidi.get());
}

bool CJXQPDF_Text_Layout::IsRightToLeft(int index) const {
  return index >= 0 && index < std::ssize(levels_) && levels_[index] % 2 == 1;
}

void CJXQPDF_Text_Layout::GetDisplayOrder(int first, int count, int blanks_at_end,
                                          std::vector<int>& order) const {
  order.resize(count);
  if (first < 0 || first + count > std::ssize(levels_)) {
    std::iota(order.begin(), order.end(), first);
    return;
  }
  std::vector<uint8_t> levels(levels_.begin() + first, levels_.begin() + first + count);
  std::fill(levels.end() - std::clamp(blanks_at_end, 0, count), levels.end(), paragraph_level_);
  ubidi_reorderVisual(levels.data(), count, order.data());
  for (int& index : order) index += first;
}

std::vector<int> CJXQPDF_Text_Layout::GetReadingOrder(std::u16string_view displayed, Paragraph paragraph) {
  const int length = static_cast<int>(displayed.size());
  std::vector<int> order(length);
  std::iota(order.begin(), order.end(), 0);
  if (std::ranges::none_of(displayed, IsRightToLeftChar)) return order;

  // By the first letter, which is not known, the paragraph may run either way. The right text is one that
  // will be shown just so; if two are, that in the direction of most letters.
  const auto runs_right = [](char16_t unit) { return GetUnicodeBidiClass(unit) == base::BidiClass::L; };
  const bool is_mostly_left =
      paragraph == Paragraph::RightToLeft ||
      std::ranges::count_if(displayed, IsRightToLeftChar) > std::ranges::count_if(displayed, runs_right);
  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<UBiDi, BidiDeleter> bidi(ubidi_openSized(length, 0, &error));
  ubidi_setReorderingMode(bidi.get(), UBIDI_REORDER_INVERSE_LIKE_DIRECT);
  for (const bool is_right_to_left : {is_mostly_left, !is_mostly_left}) {
    const UBiDiLevel level = is_right_to_left ? kRightToLeftLevel : 0;
    ubidi_setPara(bidi.get(), displayed.data(), length, level, nullptr, &error);
    ubidi_getVisualMap(bidi.get(), order.data(), &error);
    if (U_FAILURE(error)) break;
    std::u16string read(length, u'\0'), shown(length, u'\0');
    std::ranges::transform(order, read.begin(), [&](int index) { return displayed[index]; });
    CJXQPDF_Text_Layout layout;
    layout.Reorder(read, paragraph);
    std::vector<int> shown_order;
    layout.GetDisplayOrder(0, length, 0, shown_order);
    std::ranges::transform(shown_order, shown.begin(), [&](int index) { return read[index]; });
    if (shown == displayed || paragraph == Paragraph::RightToLeft) break;
  }
  return order;
}
