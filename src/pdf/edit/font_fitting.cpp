// Font sizes that follow the text, so that it stays within its box.

#include <algorithm>

#include "pdf/edit/edit.h"

bool CJXQ_Edit::TextOverflows() const {
  constexpr float kSameSize = 0.0001f;
  const CJXQ_FloatRect plate = text_.GetPlateRect(), content = text_.GetContentRect();
  if (content.Width() - plate.Width() > kSameSize) return true;
  return content.Height() - plate.Height() > kSameSize && text_.IsMultiLine() && GetTotalLines() > 1;
}

void CJXQ_Edit::SetSizeOfAll(float size) {
  text_.SetFontSize(size);
  if (IsRichText()) {
    auto it = text_.GetIterator();
    while (it.NextWord()) {
      std::optional<CJXQPVT_Word> word = it.GetWord();
      if (!word || word->props.font_size == size) continue;
      word->props.font_size = size;
      it.SetWord(*word);
    }
  }
  text_.RearrangeAll();
}

void CJXQ_Edit::AutoFit(Fit fit) {
  if (!auto_fit_ || fit == Fit::None || text_.GetFontSize() <= 0) return;
  const float old_size = text_.GetFontSize();
  if (fit == Fit::Shrink) {
    constexpr float kSmallest = 1, kStep = 0.8f;
    while (TextOverflows() && text_.GetFontSize() > kSmallest) {
      SetSizeOfAll(std::min(largest_fit_, text_.GetFontSize() * kStep));
    }
  } else {
    constexpr float kStep = 1.2f;
    while (!TextOverflows() && text_.GetFontSize() < largest_fit_) {
      const float size = text_.GetFontSize();
      SetSizeOfAll(std::min(largest_fit_, size * kStep));
      if (!TextOverflows()) continue;
      SetSizeOfAll(size);
      break;
    }
  }
  if (text_.GetFontSize() != old_size) Paint();
}
