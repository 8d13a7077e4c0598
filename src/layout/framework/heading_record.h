#pragma once

// What is remembered of a heading or a numbered item, so that later pages give the same style the same level.

#include "base/wide_string.h"
#include "layout/framework/characters/list_labels.h"

namespace layout {

enum class HeadingAlignment : uint8_t { kUnknown, kFlush, kEnd, kIndented, kCentred };

// How a line stands to a table or a figure.
enum class Nearness : uint8_t { kApart, kBeside, kCaption };

struct JXQDFLR_HeadingCandidate {
  HeadingAlignment alignment = HeadingAlignment::kUnknown;
  Nearness near_table = Nearness::kApart, near_figure = Nearness::kApart;
  float indent = 0;  // from the edge of its container that it is aligned to
  float start = 0;   // the coordinate at which its line begins
  float size = 0;
  ListLabelCode numbering;
  CJXQ_WideString text;

  int page_index = 0;
  int sequence_number = 0;  // on its page
  int level = 0;            // 0 for a numbered item
  int element_serial = 0;
};

}  // namespace layout
