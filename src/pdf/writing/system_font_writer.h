#pragma once

// Installed fonts added to a document by name, with their metrics and widths but without their program:
// a simple TrueType font, or for Chinese, Japanese and Korean a composite one with a predefined CMap. The
// default fonts of forms are made here; those for typed text are `pdf::AddedFonts`
// (pdf/form/fonts/added_fonts.h).

#include <memory>
#include <string>

#include "pdf/core/objects/fwd.h"
#include "pdf/font/fonts/font_types.h"
#include "pdf/font/fonts/fwd.h"

namespace pdf {

// A font as a font dialog or a form describes it.
struct LogicalFont {
  enum class Family { Any, Serif, Script };

  std::u16string face_name;
  FontCharset charset = FontCharset::kAnsi;
  int weight = kNormalWeight;
  bool italic = false;
  bool fixed_pitch = false;
  Family family = Family::Any;
};

}  // namespace pdf

// Returns null without a face. A Chinese font gets a Unicode CMap if its code page lacks `probe`, a character
// that the caller is about to write.
std::shared_ptr<CJXQPDF_Font> AddFont(CJXQPDF_Document& document, const CJXQ_Font& face,
                                      pdf::FontCharset charset, bool vertical, char16_t probe = 0);

// Returns null without a face. With `use_name_table` a CJK font is named by its PostScript name instead of
// `font.face_name`.
std::shared_ptr<CJXQPDF_Font> AddWindowsFont(CJXQPDF_Document& document, const pdf::LogicalFont& font,
                                             bool vertical, bool use_name_table);

// Returns true for all but the four CJK charsets, and for the character 0.
bool CanEncodeInCharset(pdf::FontCharset charset, char16_t character);
