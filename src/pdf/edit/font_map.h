#pragma once

// The fonts that an editor or a form field writes with. A font's index is its place in the map; text keeps it
// with every word. -1 is no font.

#include <memory>
#include <string_view>
#include <vector>

#include "base/byte_string.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/font/fonts/font_types.h"

class CJXQPDF_Font;

namespace pdf {

using FontPtr = std::shared_ptr<CJXQPDF_Font>;

// In thousandths of the font size.
struct FontExtent {
  int ascent = 0, descent = 0;
};

}  // namespace pdf

// Whoever edits text brings one of these. For what a map does not know it returns -1, null or nothing.
class IJXQ_Edit_FontMap {
 public:
  virtual ~IJXQ_Edit_FontMap() = default;

  // ---- What is in the map ----

  virtual pdf::FontPtr GetFontByIndex(int index) = 0;
  virtual int GetFontCount() = 0;
  // Fonts grow taller as pages are measured with them. A map that several texts share keeps what it has said
  // first, lest their lines depend on when they are set.
  virtual pdf::FontExtent GetFontExtent(int index);
  // The name by which content calls the font; empty if there is none.
  virtual CJXQ_ByteString GetFontAlias(int index) = 0;
  virtual pdf::FontCharset GetFontCharset(int /*index*/) { return pdf::FontCharset::kDefault; }
  virtual int FindFontByDictionary(const CJXQPDF_Dictionary* /*font*/) { return -1; }
  virtual CJXQPDF_Document* OwnerDocument() { return nullptr; }
  // Returns kNoCharCode if the font cannot show the character.
  virtual uint32_t GetCharCodeInFont(int index, char32_t character) = 0;

  // ---- Which script is it? ----

  // For punctuation and other characters that many scripts use, `previous` decides.
  virtual pdf::FontCharset CharsetOfChar(char32_t character, pdf::FontCharset previous) = 0;

  // ---- Which font shows it? These may add fonts to the map and to the document. ----

  virtual int DefaultFontIndex() = 0;
  // Returns the font for a character typed into a field: the one at `index` if that has it.
  virtual int GetCharFontIndex(char32_t character, pdf::FontCharset charset, int index) = 0;
  // Returns the font for a new letter in other text: the one at `index` if that has it, else the most similar
  // one that has.
  virtual int GetLetterFontIndex(char32_t character, int index) {
    return GetCharFontIndex(character, pdf::FontCharset::kDefault, index);
  }
  // Returns the font for a whole text.
  virtual int GetTextFontIndex(std::u16string_view /*text*/, int index) { return index; }
  // Returns the font that shows the character, whatever it takes.
  virtual int GetFallbackFontIndex(char32_t /*character*/) { return -1; }
  // Returns another font of the same family that has the character.
  virtual int GetAlternateFontIndex(char32_t /*character*/, int /*index*/) { return -1; }
  // Returns an installed font that has the character and looks like the one at `index`.
  virtual int GetLookalikeFontIndex(char32_t /*character*/, int /*index*/) { return -1; }

  // Finds a font by its family name. kDefault matches every charset.
  virtual int FontIndexForName(std::u16string_view /*name*/, pdf::FontCharset /*charset*/) { return -1; }
  virtual int FontIndexForCharName(std::u16string_view /*name*/, char32_t /*character*/) { return -1; }
  // Returns the font for shaped text, whose glyphs no character names: one written by glyph numbers.
  virtual int GetScriptFontIndex(std::u16string_view /*name*/, pdf::FontCharset /*charset*/) { return -1; }
  // One that pages of the document already use and that has the whole text.
  virtual int GetDocumentFontIndex(std::u16string_view /*name*/, std::u16string_view /*text*/) { return -1; }
  virtual pdf::FontPtr GetSymbolFont() { return nullptr; }  // for bullets

  virtual int GetOrAddFont(const pdf::FontPtr& /*font*/) { return -1; }
  virtual void RemoveFont(const CJXQPDF_Font& /*font*/) {}

  // Writes into the document what its fonts have learnt. To be called before it is saved.
  virtual void RefreshEmbeddedFonts() {}
};
