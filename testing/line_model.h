#pragma once

// A model of lines of text for tests that say themselves which strip shows which character.

#include "layout/framework/model_modules.h"

namespace test {

// Neighbouring strips with ink are one character.
class LineModel : public layout::CJXQDF_LineOCR_Module {
 public:
  std::optional<std::vector<layout::CJXQDFLR_FloatRange>> GetCharSpans(
      std::span<const Guess> strips) override {
    std::vector<layout::CJXQDFLR_FloatRange> spans;
    for (size_t i = 0; i < strips.size(); ++i) {
      if (!strips[i].character) continue;
      if (i == 0 || !strips[i - 1].character) spans.push_back({4.0f * i, 0});
      spans.back().hi = 4.0f * (i + 1);
    }
    return spans;
  }
};

}  // namespace test
