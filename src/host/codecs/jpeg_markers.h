#pragma once

// What can be learnt from JPEG data without decoding it.

#include <optional>

#include "base/bytes.h"

namespace host {

// Returns where the start marker stands, since some writers put bytes before it; 0 if there is none.
size_t FindJpegStart(base::ByteSpan data);

// The place behind the end marker, or the size of the data.
size_t FindJpegEnd(base::ByteSpan data);

// Scanners write the frame header before they know the height, and leave 0 or a huge number in it.
// For such data, a copy that states `height`.
std::optional<base::Bytes> MendJpegHeight(base::ByteSpan data, int height);

}  // namespace host
