/*
 * Opens font data with FreeType and keeps each face together with its library and bytes. Opening,
 * closing and character lookups all take the library's mutex, as FreeType needs when threads share
 * a library. The destructor closes the face while data_ and library_, being members, are still
 * alive.
 */
#include "pdf/font/fonts/typeface.h"

#include <ft2build.h>
#include FT_FREETYPE_H

namespace pdf {

FontLibrary::FontLibrary() {
  if (FT_Init_FreeType(&handle_) != 0) handle_ = nullptr;
}

FontLibrary::~FontLibrary() { FT_Done_FreeType(handle_); }

FontData FontData::Holding(base::Bytes bytes) {
  const auto owner = std::make_shared<const base::Bytes>(std::move(bytes));
  // The span points into the shared copy, not into the argument, so it is valid as long as `owner`
  // is held.
  return {*owner, owner};
}

std::shared_ptr<Typeface> Typeface::Open(std::shared_ptr<FontLibrary> library, FontData data,
                                         int face_index) {
  const std::lock_guard lock(library->mutex());
  FT_Face handle = nullptr;
  if (FT_New_Memory_Face(library->handle(), data.bytes.data(), data.bytes.size(), face_index, &handle) != 0) {
    return nullptr;
  }
  // The Typeface now owns the handle, so the early return below closes it through the destructor.
  // That locks the mutex a second time on this thread, which works because it is recursive.
  auto face = std::make_shared<Typeface>(library, std::move(data), handle);
  if (handle->num_glyphs <= 0 || FT_Set_Pixel_Sizes(handle, kPixelsPerEm, kPixelsPerEm) != 0) return nullptr;
  return face;
}

Typeface::Typeface(std::shared_ptr<FontLibrary> library, FontData data, FT_FaceRec_* handle)
    : library_(std::move(library)), data_(std::move(data)), handle_(handle) {}

Typeface::~Typeface() {
  const auto lock = Lock();
  glyph_cache_.reset();
  FT_Done_Face(handle_);
}

bool Typeface::Covers(char32_t character) const {
  const auto lock = Lock();
  // Index 0 is FreeType's answer for a character that the face lacks. A face without a Unicode
  // charmap covers nothing.
  return FT_Select_Charmap(handle_, FT_ENCODING_UNICODE) == 0 && FT_Get_Char_Index(handle_, character) != 0;
}

}  // namespace pdf
