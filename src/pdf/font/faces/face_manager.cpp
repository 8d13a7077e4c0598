/*
 * Opens typefaces from memory and from installed files, makes copies with another letter size, and
 * finds substitutes for fonts. The maps hold weak pointers, so a face stays open as long as a font
 * or recently_opened_ holds it, and is opened anew after that. FindSubstitute picks a face first
 * and scales it afterwards, whether the chooser or the mapper gave it. The maps and
 * recently_opened_ are touched under the library's mutex.
 */
#include "pdf/font/faces/face_manager.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include "base/mapped_file.h"
#include "base/numbers.h"
#include "pdf/font/faces/font_mapper.h"
#include "pdf/font/faces/scaled_font_file.h"
#include "services/engine_context.h"

std::shared_ptr<pdf::Typeface> CJXQ_FontFaceManager::OpenMemoryFace(pdf::FontData data, int face_index) {
  return pdf::Typeface::Open(library_, std::move(data), face_index);
}

std::shared_ptr<pdf::Typeface> CJXQ_FontFaceManager::FindFace(const pdf::FaceLocation& location) {
  const std::lock_guard lock(library_->mutex());
  // An open that fails leaves an empty entry, so the next call tries again.
  std::weak_ptr<pdf::Typeface>& known = installed_[{location.path, location.index}];
  if (std::shared_ptr<pdf::Typeface> face = known.lock()) return face;

  const std::shared_ptr<const base::MappedFile> file = base::MappedFile::Open(location.path);
  if (!file) return nullptr;
  std::shared_ptr<pdf::Typeface> face = OpenMemoryFace({file->bytes(), file}, location.index);
  known = face;
  if (recently_opened_.size() == kKeptFaces) recently_opened_.erase(recently_opened_.begin());
  recently_opened_.push_back(face);
  return face;
}

std::shared_ptr<pdf::Typeface> CJXQ_FontFaceManager::ScaleFace(const std::shared_ptr<pdf::Typeface>& face,
                                                               float letter_size) {
  struct ScaledFile {
    base::Bytes bytes;
    std::shared_ptr<pdf::Typeface> original;  // by whose address the scaled face is found again
  };
  const std::lock_guard lock(library_->mutex());
  // Fewer units per em make larger letters: 2048 units at letter size 2 give 1024. The adjustment
  // below comes before the lookup, so that key and file hold the same number.
  int units_per_em = base::RoundToInt(static_cast<float>(face->handle()->units_per_EM) / letter_size);
  if (pdf::IsUsualEm(units_per_em)) ++units_per_em;
  // The address identifies the original while the scaled face lives, since ScaledFile holds on to
  // it. Later the weak pointer has expired, whatever face has that address by then.
  std::weak_ptr<pdf::Typeface>& known = scaled_[{face.get(), units_per_em}];
  if (std::shared_ptr<pdf::Typeface> scaled = known.lock()) return scaled;
  const auto file = std::make_shared<const ScaledFile>(
      ScaledFile{.bytes = pdf::WithUnitsPerEm(face->bytes(), units_per_em), .original = face});
  if (file->bytes.empty()) return nullptr;
  std::shared_ptr<pdf::Typeface> scaled = OpenMemoryFace({file->bytes, file});
  known = scaled;
  return scaled;
}

std::optional<pdf::Substitute> CJXQ_FontFaceManager::FindSubstitute(const pdf::SubstituteRequest& request) {
  std::optional<pdf::Substitute> found = ChooseSubstitute(request);
  if (found && found->typeface && request.letter_size != 1) {
    // If scaling fails, the face is used at its own size.
    if (auto scaled = ScaleFace(found->typeface, request.letter_size)) found->typeface = std::move(scaled);
  }
  return found;
}

std::optional<pdf::Substitute> CJXQ_FontFaceManager::ChooseSubstitute(const pdf::SubstituteRequest& request) {
  if (chooser_) {
    std::optional<pdf::Substitute> chosen = chooser_->FindSubstitute(request);
    if (chosen && chosen->typeface) return chosen;
  }
  return CJXQ_FontMapper(*this).FindSubstitute(request);
}

std::optional<pdf::Substitute> CJXQ_FontFaceManager::FindFaceForChar(char32_t character,
                                                                     pdf::FontCharset charset) {
  return CJXQ_FontMapper(*this).FindFaceForChar(character, charset);
}

void CJXQ_FontFaceManager::PurgeGlyphs() {
  const std::lock_guard lock(library_->mutex());
  for (const std::shared_ptr<pdf::Typeface>& face : recently_opened_) {
    // A count of 1 means that recently_opened_ alone holds the face.
    if (face.use_count() == 1) face->glyph_cache().reset();
  }
}

CJXQ_FontFaceManager& pdf::FaceManager() { return *host::Context().GetFontFaceManager(); }
