#pragma once

#include <memory>
#include <mutex>

#include "base/bytes.h"

struct FT_FaceRec_;
struct FT_LibraryRec_;
class CJXQ_FaceCache;

namespace pdf {

// One FreeType library and the lock that serialises it. Faces keep it alive, so a document may
// outlive the thread that opened it.
class FontLibrary {
 public:
  FontLibrary();
  FontLibrary(const FontLibrary&) = delete;
  FontLibrary& operator=(const FontLibrary&) = delete;
  ~FontLibrary();

  FT_LibraryRec_* handle() const { return handle_; }
  std::recursive_mutex& mutex() { return mutex_; }

 private:
  FT_LibraryRec_* handle_ = nullptr;
  std::recursive_mutex mutex_;
};

// The bytes of a font file, and whoever keeps them alive: a buffer, a stream reader, a mapping.
struct FontData {
  base::ByteSpan bytes;
  std::shared_ptr<const void> owner;

  static FontData Holding(base::Bytes bytes);
};

// An open FreeType face with its bytes and its cache of drawn glyphs. An installed font is opened
// once per engine context and shared by every CJXQ_Font that it stands in for.
//
// Hold Lock() around all that uses the face's glyph slot, size or transform, and leave the face as
// it was: kPixelsPerEm high and untransformed.
class Typeface {
 public:
  static constexpr int kPixelsPerEm = 64;

  // Returns null if FreeType cannot read the data or finds no glyphs in it.
  static std::shared_ptr<Typeface> Open(std::shared_ptr<FontLibrary> library, FontData data, int face_index);

  Typeface(std::shared_ptr<FontLibrary> library, FontData data, FT_FaceRec_* handle);
  Typeface(const Typeface&) = delete;
  Typeface& operator=(const Typeface&) = delete;
  ~Typeface();

  [[nodiscard]] std::unique_lock<std::recursive_mutex> Lock() const {
    return std::unique_lock(library_->mutex());
  }
  FT_FaceRec_* handle() const { return handle_; }
  FT_LibraryRec_* library() const { return library_->handle(); }
  base::ByteSpan bytes() const { return data_.bytes; }
  bool Covers(char32_t character) const;

  // Returns null until the text renderer, holding Lock(), makes it. It goes before the face does.
  std::shared_ptr<CJXQ_FaceCache>& glyph_cache() { return glyph_cache_; }

 private:
  std::shared_ptr<FontLibrary> library_;
  FontData data_;
  FT_FaceRec_* handle_;
  std::shared_ptr<CJXQ_FaceCache> glyph_cache_;
};

}  // namespace pdf
