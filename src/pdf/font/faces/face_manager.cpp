#include "pdf/font/faces/face_manager.h"

#include "base/mapped_file.h"
#include "pdf/font/faces/font_mapper.h"
#include "services/engine_context.h"

std::shared_ptr<pdf::Typeface> CJXQ_FontFaceManager::OpenMemoryFace(pdf::FontData data, int face_index) {
  return pdf::Typeface::Open(library_, std::move(data), face_index);
}

std::shared_ptr<pdf::Typeface> CJXQ_FontFaceManager::FindFace(const pdf::FaceLocation& location) {
  const std::lock_guard lock(library_->mutex());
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

std::optional<pdf::Substitute> CJXQ_FontFaceManager::FindSubstitute(const pdf::SubstituteRequest& request) {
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
    if (face.use_count() == 1) face->glyph_cache().reset();
  }
}

CJXQ_FontFaceManager& pdf::FaceManager() { return *host::Context().GetFontFaceManager(); }
