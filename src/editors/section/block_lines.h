#pragma once

// What the two ways of reading a block share.

#include "editors/section/text_converter.h"

struct CJXQPDF_SectionTextConverter::Line {
  Words words;
  std::vector<CJXQPDF_PageObject*> objects;  // those that have become words
};
