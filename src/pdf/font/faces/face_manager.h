#pragma once

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/typeface.h"

// Opens the faces of one engine context. An installed face is mapped once, and shared by the fonts
// that use it.
class CJXQ_FontFaceManager {
 public:
  // Both are null for what FreeType cannot read.
  std::shared_ptr<pdf::Typeface> OpenMemoryFace(pdf::FontData data, int face_index = 0);
  std::shared_ptr<pdf::Typeface> FindFace(const pdf::FaceLocation& location);

  // Forgets the glyphs that were drawn of faces which no document uses.
  void PurgeGlyphs();

 private:
  const std::shared_ptr<pdf::FontLibrary> library_ = std::make_shared<pdf::FontLibrary>();
  std::map<std::pair<std::string, int>, std::weak_ptr<pdf::Typeface>> installed_;
  // The next document will want the same few faces.
  static constexpr size_t kKeptFaces = 12;
  std::vector<std::shared_ptr<pdf::Typeface>> recently_opened_;
};

namespace pdf {

// Returns the manager of the calling thread's engine context.
CJXQ_FontFaceManager& FaceManager();

}  // namespace pdf
