#pragma once

#include "base/bytes.h"
#include "base/geometry.h"

namespace pdf {

// What a JPEG file says of its picture besides the pixels. Readers of PDF look at none of it.
struct JpegMetadata {
  // How the stored picture has to be turned or mirrored, numbered as in Exif: 1 for not at all; from 5 on,
  // columns become rows.
  int orientation = 1;
  base::Bytes color_profile = {};  // ICC, or empty

  bool SwapsSides() const { return orientation >= 5; }
  // Turns the picture on the unit square.
  CJXQ_Matrix ToUpright() const;
};

JpegMetadata ReadJpegMetadata(base::ByteSpan file);

// Profiles for printing are often as large as the picture.
base::Bytes RemoveColorProfile(base::ByteSpan file);
base::Bytes ReplaceColorProfile(base::ByteSpan file, base::ByteSpan profile);

}  // namespace pdf
