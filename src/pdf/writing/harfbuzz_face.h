#pragma once

#include <hb.h>

#include <memory>

#include "base/scope_exit.h"
#include "pdf/font/fonts/fwd.h"

namespace pdf {

using HarfBuzzBlob = std::unique_ptr<hb_blob_t, base::FreeWith<hb_blob_destroy>>;
using HarfBuzzFace = std::unique_ptr<hb_face_t, base::FreeWith<hb_face_destroy>>;

// Borrows the bytes of `typeface`. What HarfBuzz cannot read gives a face without glyphs.
HarfBuzzFace OpenInHarfBuzz(const Typeface& typeface);

}  // namespace pdf
