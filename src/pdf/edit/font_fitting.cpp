// Font sizes that follow the text, so that it stays within its box.

#include "pdf/edit/font_fitting.h"

#include <algorithm>

#include "pdf/edit/edit.h"

namespace {

// Judges by the last typesetting, so a change of sizes shows here only after RearrangeAll. The
// tolerance keeps rounding from counting as overflow.
bool IsLargerThanPlate(const CJXQPDF_VariableText& text) {
  constexpr float kTolerance = 0.0001f;
  const CJXQ_FloatRect content = text.GetContentRect(), plate = text.GetPlateRect();
  return content.Width() > plate.Width() + kTolerance || content.Height() > plate.Height() + kTolerance;
}

// Returns the size of the largest word.
float MultiplySizes(CJXQPDF_VariableText& text, float factor) {
  float largest = 0;
  for (auto it = text.GetIterator(); it.NextWord();) {
    std::optional<CJXQPVT_Word> word = it.GetWord();
    if (!word) continue;
    // One factor for all words keeps their proportions: 20 and 10 become 18 and 9 at 0.9.
    word->props.font_size *= factor;
    largest = std::max(largest, word->props.font_size);
    it.SetWord(*word);
  }
  text.SetFontSize(text.GetFontSize() * factor);
  return largest;
}

}  // namespace

void pdf::ScaleWords(CJXQPDF_VariableText& text, float font_size) {
  // A size of zero or less gives no usable factor.
  if (text.GetFontSize() == font_size || text.GetFontSize() <= 0) return;
  MultiplySizes(text, font_size / text.GetFontSize());
  // The product may miss the size by a rounding error, and the comparison above would then scale
  // again next time.
  text.SetFontSize(font_size);
}

void pdf::TypesetToFit(CJXQPDF_VariableText& text, float largest_size) {
  constexpr float kStep = 0.9f, kSmallest = 4;
  ScaleWords(text, largest_size);
  text.RearrangeAll();
  while (IsLargerThanPlate(text)) {
    const float largest = MultiplySizes(text, kStep);
    text.RearrangeAll();
    // Ends the loop even if the text is still too large. Without words the largest size is 0, so
    // one pass is enough.
    if (largest <= kSmallest) break;
  }
}

bool CJXQ_Edit::TextOverflows() const {
  constexpr float kSameSize = 0.0001f;
  const CJXQ_FloatRect plate = text_.GetPlateRect(), content = text_.GetContentRect();
  if (content.Width() - plate.Width() > kSameSize) return true;
  // A single line that is merely too high does not count.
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
  if (!auto_fit_ || typing_look_ || fit == Fit::None || text_.GetFontSize() <= 0) return;
  const float old_size = text_.GetFontSize();
  if (fit == Fit::Shrink) {
    constexpr float kSmallest = 1, kStep = 0.8f;
    // The limit is tested before the step, so the last one may end below it: 1.2 becomes 0.96.
    while (TextOverflows() && text_.GetFontSize() > kSmallest) {
      SetSizeOfAll(std::min(largest_fit_, text_.GetFontSize() * kStep));
    }
  } else {
    constexpr float kStep = 1.2f;
    while (!TextOverflows() && text_.GetFontSize() < largest_fit_) {
      const float size = text_.GetFontSize();
      SetSizeOfAll(std::min(largest_fit_, size * kStep));
      if (!TextOverflows()) continue;
      // Goes back to the last size that fitted: if 10 grows to 12 and 14.4 overflows, 12 stays.
      SetSizeOfAll(size);
      break;
    }
  }
  if (text_.GetFontSize() != old_size) Paint();
}
