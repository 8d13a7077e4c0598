#pragma once

// Makes fonts that learn characters as they are typed, and rewrites their dictionaries before the document is
// saved. Forms and editors get such fonts from `pdf::AddedFonts` (pdf/form/fonts/added_fonts.h).

#include <memory>
#include <string_view>

#include "pdf/font/fonts/font_face.h"
#include "pdf/writing/font_dictionaries.h"

// These make composite fonts whose codes are glyph numbers, or return null when the face cannot be had.
// The caller sets the font's state flags and registers it in the document's resource cache.

// Embeds the whole program at once, if its licence allows. `texts` are by glyph.
std::shared_ptr<CJXQPDF_CIDFont> CreateCIDFontFromFontData(CJXQPDF_Document& document,
                                                           std::u16string_view name, base::ByteSpan program,
                                                           const pdf::CodeTexts& texts, bool vertical);
// Takes whatever installed face serves the request, such as one that has a certain character.
std::shared_ptr<CJXQPDF_CIDFont> CreateCIDFontFromSubstitute(CJXQPDF_Document& document,
                                                             const pdf::SubstituteRequest& request);
// Takes one face of a font file on this machine, and its name.
std::shared_ptr<CJXQPDF_CIDFont> CreateCIDFontFromData(CJXQPDF_Document& document,
                                                       const pdf::FaceLocation& location);

// Both write what the font has learnt since the last time: texts, widths, and a subset of the face if
// its licence allows. False when the font's dictionaries cannot take it.

// Serves a font whose codes are glyph numbers; with `force`, also if its state does not say so. If an earlier
// session has embedded the face, the font shares that subset.
bool UpdateEditedCIDFont(CJXQPDF_Font& font, bool force);

// Takes any font. Unless its face is Type 1 it becomes a composite font. A simple font keeps its codes (see
// KeepsByteCodes); in all others they become glyph numbers, so their text must be taught and written anew.
bool FinalizeEditedFont(CJXQPDF_Font& font);

// Completes what the file says about the text of the font's codes, for search and copying in all programs.
// What it says already stays, and so do codes and glyphs: no text has to be written anew.
void CompleteToUnicode(CJXQPDF_Font& font, const pdf::CodeTexts& texts);
