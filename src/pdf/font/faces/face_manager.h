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

  // Returns the face with letters that are so many times as large at the same font size; null if it can't be
  // had so.
  std::shared_ptr<pdf::Typeface> ScaleFace(const std::shared_ptr<pdf::Typeface>& face, float letter_size);

  // Asks the application's chooser, if there is one, and then the engine's font mapper.
  std::optional<pdf::Substitute> FindSubstitute(const pdf::SubstituteRequest& request);
  std::optional<pdf::Substitute> FindFaceForChar(char32_t character, pdf::FontCharset charset);
  // Holds for the fonts that are loaded from now on; null leaves the choice to the engine.
  void SetFontChooser(std::shared_ptr<pdf::FontChooser> chooser) { chooser_ = std::move(chooser); }

  // Forgets the glyphs that were drawn of faces which no document uses.
  void PurgeGlyphs();

 private:
  std::optional<pdf::Substitute> ChooseSubstitute(const pdf::SubstituteRequest& request);

  const std::shared_ptr<pdf::FontLibrary> library_ = std::make_shared<pdf::FontLibrary>();
  std::map<std::pair<std::string, int>, std::weak_ptr<pdf::Typeface>> installed_;
  std::map<std::pair<const pdf::Typeface*, int>, std::weak_ptr<pdf::Typeface>> scaled_;  // by units per em
  std::shared_ptr<pdf::FontChooser> chooser_;
  // The next document will want the same few faces.
  static constexpr size_t kKeptFaces = 12;
  std::vector<std::shared_ptr<pdf::Typeface>> recently_opened_;
};

namespace pdf {

// Returns the manager of the calling thread's engine context.
CJXQ_FontFaceManager& FaceManager();

}  // namespace pdf
