#pragma once

#include <cstdint>

#include "pdf/edit/text/text_iterator.h"

namespace editors {

// By its mark a word of a text is known again, wherever it has moved.
class WordMarks {
 public:
  uint32_t Of(CJXQPDF_VariableText_Iterator& word) {
    if (word.GetMark() == 0) word.SetMark(++last_);
    return word.GetMark();
  }

 private:
  uint32_t last_ = 0;
};

}  // namespace editors
