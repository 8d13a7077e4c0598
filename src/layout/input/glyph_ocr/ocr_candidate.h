#pragma once

#include <optional>
#include <span>
#include <vector>

#include "layout/framework/fonts/glyph_readers.h"
#include "layout/framework/fwd.h"

namespace layout {

// Where the text of a glyph comes from.
enum class TextSource : uint8_t { kFont, kCode, kAlternative, kOcr, kUndecided };

// The text of ink that is no known character.
inline constexpr std::u16string_view kUnreadableGlyph = u"\xFFFE";

// One glyph of a font on the page, and the texts that it might stand for.
struct CJXQDFLR_OcrCandidate {
  // Has the glyph read, unless that has been tried; false if nothing came of it.
  bool EnsureOcr(CJXQDFLR_FontUtils& fonts);
  // Nothing leaves U+0000 as the text.
  void SetReading(const std::optional<GlyphReading>& reading);

  CJXQ_WideString CodeAsText() const;
  bool OcrMatches(std::u16string_view text) const;  // lookalikes too
  bool OcrIsCode() const { return ocr_text == CodeAsText(); }

  const CJXQPDF_Font* font = nullptr;
  int code = 0;
  int occurrences = 1;
  CJXQ_WideString font_text{};    // by the font's own mapping
  CJXQ_WideString alternative{};  // with the corrections of the font utilities
  CJXQ_WideString ocr_text{};     // empty until reading has been tried
  float confidence = 0;
  bool box_is_plausible = false;  // it has text, and a size that fits its font
  bool page_is_doubtful = false;
  TextSource source = TextSource::kUndecided;
  GlyphOrientation orientation = GlyphOrientation::kUpright;
  bool ocr_applied = false;  // the text that was handed out came from the picture
};

using CandidateList = std::vector<CJXQDFLR_OcrCandidate*>;
using CandidateSpan = std::span<CJXQDFLR_OcrCandidate* const>;

// Returns the pose in which a glyph that lies so comes out upright.
GlyphPose PoseFor(GlyphOrientation orientation);

// Returns whether a text is of a script such as Arabic or Hangul, which the model does not read well enough
// to overrule a font.
bool HasTrackedScript(std::u16string_view text);

}  // namespace layout
