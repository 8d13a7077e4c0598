#pragma once

#include <optional>
#include <span>
#include <unordered_map>

#include "pdf/edit/font_map.h"
#include "pdf/font/fonts/font_face.h"

class CJXQ_SystemHandler;

namespace pdf {

enum class FontAccess {
  MayAdd,  // to the document, for characters that its fonts lack
  Read,    // for a document that must stay as it is
};

}  // namespace pdf

// The fonts for typing into a document. A character that none of them has brings a new one: of the same
// design if possible, with its program, so that the text shows everywhere.
class CPWL_FontMap : public IJXQ_Edit_FontMap {
 public:
  explicit CPWL_FontMap(CJXQPDF_Document& document, pdf::FontAccess access = pdf::FontAccess::MayAdd)
      : document_(document), access_(access) {}

  // Text of an input method belongs to the charset that the application has named, whatever its characters.
  void SetSystemHandler(const CJXQ_SystemHandler& system) { system_ = &system; }

  pdf::FontPtr GetFontByIndex(int index) override;
  int GetFontCount() override { return static_cast<int>(entries_.size()); }
  pdf::FontExtent GetFontExtent(int index) override;
  CJXQ_ByteString GetFontAlias(int index) override;
  pdf::FontCharset GetFontCharset(int index) override;
  int FindFontByDictionary(const CJXQPDF_Dictionary* font) override;
  CJXQPDF_Document* OwnerDocument() override { return &document_; }
  uint32_t GetCharCodeInFont(int index, char32_t character) override;

  pdf::FontCharset CharsetOfChar(char32_t character, pdf::FontCharset previous) override;

  int DefaultFontIndex() override;
  int GetCharFontIndex(char32_t character, pdf::FontCharset charset, int index) override;
  int GetLetterFontIndex(char32_t character, int index) override;
  int GetTextFontIndex(std::u16string_view text, int index) override;
  int GetFallbackFontIndex(char32_t character) override;
  int GetAlternateFontIndex(char32_t character, int index) override;

  int FontIndexForName(std::u16string_view name, pdf::FontCharset charset) override;
  int FontIndexForCharName(std::u16string_view name, char32_t character) override;
  int GetScriptFontIndex(std::u16string_view name, pdf::FontCharset charset) override;
  int GetDocumentFontIndex(std::u16string_view name, std::u16string_view text) override;
  pdf::FontPtr GetSymbolFont() override;

  int GetOrAddFont(const pdf::FontPtr& font) override;
  void RemoveFont(const CJXQPDF_Font& font) override;
  void RefreshEmbeddedFonts() override;

  // ---- By name ----

  // Returns the name by which content will call a font; that of a subset has no mark.
  static CJXQ_ByteString MakeFontAlias(std::u16string_view name);
  int GetOrAddFontWithAlias(std::string_view alias, const pdf::FontPtr& font);
  // Returns a font of the family that has the script of the text; null if there is none.
  pdf::FontPtr GetFontForText(std::u16string_view name, std::u16string_view text);
  // The name decides on the script here, and the character below, unless the charset does.
  int FontIndexForFontName(std::u16string_view name);
  int GetScriptFontIndexForChar(std::u16string_view name, char32_t character,
                                std::optional<pdf::FontCharset> charset = std::nullopt);

  // ---- Fonts that the document uses ----

  std::vector<pdf::FontPtr> GetDocumentFonts();
  // Returns the one with this "BaseFont" of which all codes have a text; null if there is none.
  pdf::FontPtr FindDocumentFontForText(std::u16string_view name, std::span<const uint32_t> codes);

  // Returns those of the map and of the loaded pages that have the same face, such as other subsets, or, with
  // `all_sizes`, one that is drawn for another size.
  std::vector<pdf::FontPtr> GetFontsOfFace(const CJXQPDF_Font& font, bool all_sizes = false);

  // Returns how much larger than those of an installed face the letters of `font` are at the same font size;
  // 1 unless one sees it. Latin letters are measured, which tell little about those of other scripts.
  float LetterSizeAgainst(const CJXQPDF_Font& font, const CJXQ_Font& installed, bool is_other_script);

  // ---- Lookalikes ----

  // An installed font that has the character and looks like the one at `index`; -1 if there is none. If it
  // can be embedded so, its letters are as large as those of the other at the same font size.
  int GetLookalikeFontIndex(char32_t character, int index) override;

  // Returns whether the font shows the character in every program.
  bool CoversChar(int index, char32_t character);
  bool CoversText(int index, std::u16string_view text);

 protected:
  bool MayAdd() const { return access_ == pdf::FontAccess::MayAdd; }
  // An empty alias: one made from the font's name. A null font is no font.
  int AddEntry(const pdf::FontPtr& font, pdf::FontCharset charset, std::string_view alias = {});
  // The same at index 0, in the place of what is there.
  void SetFirstEntry(const pdf::FontPtr& font, pdf::FontCharset charset, std::string_view alias = {});
  // A font of the charset that the document's form offers; null if it has none.
  virtual pdf::FontPtr FindResourceFontByCharset(pdf::FontCharset /*charset*/) { return nullptr; }

 private:
  struct Entry {
    pdf::FontPtr font;
    pdf::FontCharset charset;
    CJXQ_ByteString alias;
    std::unordered_map<char32_t, uint32_t> codes;  // kNoCharCode for what it cannot show
    std::optional<pdf::FontExtent> extent;         // once a text has asked for it
    pdf::FontPtr extends = nullptr;                // the font that this one has letters more than
  };
  Entry* At(int index);
  Entry NewEntry(const pdf::FontPtr& font, pdf::FontCharset charset, std::string_view alias) const;
  int IndexOf(const CJXQPDF_Font* font) const;
  int FirstThatShows(char32_t character, std::optional<bool> bold = std::nullopt);
  // A font whose family is called `name` or resembles it.
  pdf::FontPtr CreateDocumentFont(std::u16string_view name, pdf::FontCharset charset);

  // The Type 3 font at `index` with a letter more, drawn like that of a lookalike; -1 if that can't be had.
  int GetExtendedFontIndex(char32_t character, int index);

  // Returns whether the font is bold, by other subsets of its face if its own letters don't tell.
  bool IsBold(const CJXQPDF_Font& font);

  // What a font with the character has to look like beside `font`.
  pdf::SubstituteRequest DescribeLookalike(const CJXQPDF_Font& font, char32_t character);
  // Returns how large the letters of the face that serves the request have to be drawn beside `present`.
  float LetterSizeBeside(const Entry& present, const pdf::SubstituteRequest& request);
  pdf::FontPtr AddInstalledFont(const pdf::SubstituteRequest& request);

  CJXQPDF_Document& document_;
  const pdf::FontAccess access_;
  const CJXQ_SystemHandler* system_ = nullptr;
  std::vector<Entry> entries_;
};
