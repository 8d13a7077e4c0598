#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "base/wide_string.h"
#include "pdf/font/fonts/font_face.h"

class CJXQ_FontFaceManager;

namespace pdf {

struct Substitute {
  std::shared_ptr<Typeface> typeface;
  CJXQ_SubstFont record;
};

struct FaceStyle {
  bool bold = false;
  bool italic = false;
};

// Chooses substitute fonts for the application, ahead of the engine's own mapper.
class FontChooser {
 public:
  virtual ~FontChooser() = default;
  // Faces are opened by the font face manager. Nothing leaves the choice to the engine.
  virtual std::optional<Substitute> FindSubstitute(const SubstituteRequest& request) = 0;
};

}  // namespace pdf

// Chooses the installed face that best stands in for a font: the font itself, one of the same design,
// one for the same script, or at least one of the same kind (serif, sans, typewriter).
class CJXQ_FontMapper {
 public:
  explicit CJXQ_FontMapper(CJXQ_FontFaceManager& faces) : faces_(faces) {}

  // Returns nothing only if no face has the character that must be covered, or no font is installed at all.
  std::optional<pdf::Substitute> FindSubstitute(const pdf::SubstituteRequest& request) const;
  std::optional<pdf::Substitute> FindFaceForChar(char32_t character, pdf::FontCharset charset) const;
  static bool HasFontFace(std::u16string_view name);

 private:
  CJXQ_FontFaceManager& faces_;
};

// The family of the installed face that `key` (see NormalizeFaceKey) names; empty if there is none.
CJXQ_WideString MatchFontFaceByName(std::u16string_view key, std::optional<pdf::FaceStyle> style = {});
