/*
 * Opens the bytes of a typeface in HarfBuzz without copying them, so the typeface must outlive the
 * returned face.
 */
#include "pdf/writing/harfbuzz_face.h"

#include <freetype/freetype.h>

#include "pdf/font/fonts/typeface.h"

pdf::HarfBuzzFace pdf::OpenInHarfBuzz(const Typeface& typeface) {
  constexpr FT_Long kIndexInCollection = 0xFFFF;  // the bits above name an instance of a variable font
  const std::string_view bytes = base::AsText(typeface.bytes());
  const HarfBuzzBlob blob(
      hb_blob_create(bytes.data(), bytes.size(), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
  // An index of 0x20001 becomes 1. The face keeps its own reference to the blob.
  return HarfBuzzFace(hb_face_create(blob.get(), typeface.handle()->face_index & kIndexInCollection));
}
