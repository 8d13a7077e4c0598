#pragma once

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/typeface.h"

namespace pdf {
class FontChooser;
struct Substitute;
}  // namespace pdf

// Opens the faces of one engine context. An installed face is mapped once, and shared by the fonts
// that use it.
class CJXQ_FontFaceManager {
 public:
  // Both are null for what FreeType cannot read.
  std::shared_ptr<pdf::Typeface> OpenMemoryFace(pdf::FontData data, int face_index = 0);
  std::shared_ptr<pdf::Typeface> FindFace(const pdf::FaceLocation& location);

  // Asks the application's chooser, if there is one, and then the engine's font mapper.
  std::optional<pdf::Substitute> FindSubstitute(const pdf::SubstituteRequest& request);
  std::optional<pdf::Substitute> FindFaceForChar(char32_t character, pdf::FontCharset charset);
  // Holds for the fonts that are loaded from now on; null leaves the choice to the engine.
  void SetFontChooser(std::shared_ptr<pdf::FontChooser> chooser) { chooser_ = std::move(chooser); }

  // Forgets the glyphs that were drawn of faces which no document uses.
  void PurgeGlyphs();

 private:
  const std::shared_ptr<pdf::FontLibrary> library_ = std::make_shared<pdf::FontLibrary>();
  std::map<std::pair<std::string, int>, std::weak_ptr<pdf::Typeface>> installed_;
  std::shared_ptr<pdf::FontChooser> chooser_;
  // The next document will want the same few faces.
  static constexpr size_t kKeptFaces = 12;
  std::vector<std::shared_ptr<pdf::Typeface>> recently_opened_;
};

namespace pdf {

// Returns the manager of the calling thread's engine context.
CJXQ_FontFaceManager& FaceManager();

}  // namespace pdf
