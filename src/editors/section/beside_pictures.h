#pragma once

// Paragraphs that get narrower where a picture stands at their side.

#include <vector>

#include "pdf/edit/text/records.h"
#include "pdf/page/fwd.h"
#include "pdf/text/merge/merge_records.h"

namespace editors {

// `to_upright` leads from the page to the axes of the block. The rooms count from the top of the block.
std::vector<pdf::RoomForPicture> FindRoomForPictures(const TextBoxBlock& block,
                                                     const CJXQPDF_PageObjects& page,
                                                     const CJXQ_Matrix& to_upright);

// The block as if no picture stood there: what its lines leave free belongs to them.
TextBoxBlock WithoutPictures(TextBoxBlock block, const std::vector<pdf::RoomForPicture>& rooms);

}  // namespace editors
