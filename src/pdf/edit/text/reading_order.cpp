#include "pdf/edit/text/reading_order.h"

#include <unicode/ubidi.h>

#include <algorithm>
#include <memory>
#include <numeric>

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

void CJXQPDF_Text_Layout::Reorder(std::u16string_view text, Paragraph paragraph) {
  levels_.clear();
  if (std::ranges::none_of(text, IsRightToLeftChar)) return;

  UErrorCode error = U_ZERO_ERROR;
  const int length = static_cast<int>(text.size());
  const std::unique_ptr<UBiDi, BidiDeleter> bidi(ubidi_openSized(length, 0, &error));
  const UBiDiLevel level = paragraph == Paragraph::RightToLeft ? kRightToLeftLevel : UBIDI_DEFAULT_RTL;
  ubidi_setPara(bidi.get(), text.data(), length, level, nullptr, &error);
  const UBiDiLevel* const levels = ubidi_getLevels(bidi.get(), &error);
  if (U_SUCCESS(error)) levels_.assign(levels, levels + length);
}

bool CJXQPDF_Text_Layout::IsRightToLeft(int index) const {
  return index >= 0 && index < std::ssize(levels_) && levels_[index] % 2 == 1;
}

void CJXQPDF_Text_Layout::GetDisplayOrder(int first, int count, std::vector<int>& order) const {
  order.resize(count);
  if (first < 0 || first + count > std::ssize(levels_)) {
    std::iota(order.begin(), order.end(), first);
    return;
  }
  ubidi_reorderVisual(levels_.data() + first, count, order.data());
  for (int& index : order) index += first;
}
