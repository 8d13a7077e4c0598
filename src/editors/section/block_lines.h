#pragma once

// What the two ways of reading a block share.

#include "editors/section/text_converter.h"

struct CJXQPDF_SectionTextConverter::Line {
  Words words;
  std::vector<CJXQPDF_PageObject*> objects;  // those that have become words
};

namespace editors {

// Ends a line or a paragraph. What is typed behind it looks like the text before.
inline void AppendBreak(std::vector<CJXQPVT_Word>& words, std::u16string_view units) {
  CJXQPVT_Word line_end;
  if (!words.empty()) line_end.props = words.back().props;
  line_end.props.char_code = pdf::kNoCharCode;
  line_end.props.style_flags = 0;
  for (const char16_t unit : units) {
    line_end.character = line_end.code_point = unit;
    words.push_back(line_end);
  }
}

}  // namespace editors
