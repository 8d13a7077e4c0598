#pragma once

// The installed fonts that forms and editors have added to a document. All font maps share them, so that a
// document gets each face once, with the glyphs that any of its texts show.

#include <map>
#include <vector>

#include "pdf/edit/font_map.h"
#include "pdf/font/fonts/font_face.h"
#include "pdf/writing/font_dictionaries.h"

namespace pdf {

class AddedFonts {
 public:
  explicit AddedFonts(CJXQPDF_Document& document) : document_(document) {}
  static AddedFonts& Of(CJXQPDF_Document& document);

  // Any character of the face can be written with it; the codes are glyph numbers. Null if no installed face
  // serves the request.
  FontPtr Get(const SubstituteRequest& request);

  // The same for pages that are only looked at: the document stays as it is, and the font's dictionary is an
  // object of GetUnstored.
  static FontPtr GetToLookAt(CJXQPDF_Document& document, const SubstituteRequest& request);
  static CJXQPDF_Document& GetUnstored(CJXQPDF_Document& document);

  // Where `font` stands in for letters that `helped` lacks, programs that select text shall mark both alike:
  // the document states for it at least the height of the other.
  void ReachAsHighAs(const CJXQPDF_Font& helped, const FontPtr& font);

  // A font of the document is written with a code that its "ToUnicode" does not have, as subsets often lack
  // what they draw: nobody could find or copy the text. `text` is what the code stands for.
  void Teach(const FontPtr& font, uint32_t code, std::u16string_view text);

  // Embeds the glyphs that were asked for since the last time, and stores what fonts were taught.
  void Refresh();

 private:
  CJXQPDF_Document& document_;
  std::vector<FontPtr> fonts_;
  std::map<const CJXQPDF_Font*, FontExtent> helped_;   // by the font that stands in
  std::vector<std::pair<FontPtr, CodeTexts>> taught_;  // and not stored yet
};

}  // namespace pdf
