#pragma once

#include "layout/generators/text/text_line.h"
#include "layout/generators/text/text_thumbnail.h"

namespace layout {

// What one strip of the thumbnail shows.
struct StripCells {
  // Rows of cells that run along the block's lines: each is one.
  std::vector<CJXQDFLR_TextLine> lines;
  // Where lines touch or cross. Each region has a line of cells for each of its rows, and is to be put into
  // lines anew.
  std::vector<std::vector<CJXQDFLR_TextLine>> complex;
};

StripCells ExtractGroupSections(const TextThumbnail& thumbnail, const PixelRect& strip, Edition edition);

}  // namespace layout
