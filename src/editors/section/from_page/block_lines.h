#pragma once

// What the two ways of reading a block share.

#include "editors/section/text_converter.h"

namespace editors {

constexpr float kEm = 0.001f;  // glyphs are measured in thousandths of the font size
constexpr float kPerCent = 0.01f;

}  // namespace editors

struct CJXQPDF_SectionTextConverter::Line {
  Words words;
  std::vector<CJXQPDF_PageObject*> objects;  // those that have become words
};
