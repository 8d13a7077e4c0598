#pragma once

// The predefined encodings of simple fonts.

#include <memory>
#include <optional>
#include <string_view>

#include "pdf/core/objects/fwd.h"
#include "pdf/font/fonts/font_types.h"

const pdf::EncodingTable* PredefinedEncodingTable(pdf::BaseEncoding encoding);  // null for the built-in one
const char* GetEncodingGlyphName(pdf::BaseEncoding encoding, uint32_t code);    // null if it has none

// The four that a font dictionary may name; "StandardEncoding" is not among them.
std::optional<pdf::BaseEncoding> EncodingFromName(std::string_view name);

// The "Encoding" of a font that has this table; null if it needs none.
std::unique_ptr<CJXQPDF_Object> EncodingObjectForUnicodes(const pdf::EncodingTable& unicodes);

// Between Unicode and the codes of a face's character map; 0 where that is not known.
char16_t UnicodeFromCharmapEncoding(pdf::CharmapEncoding encoding, uint32_t code);
uint32_t CodeFromUnicodeInCharmapEncoding(pdf::CharmapEncoding encoding, char32_t unicode);

// Returns whether the font's "Encoding" names one of the common double-byte CMaps.
bool UsesCJKCMapName(const CJXQPDF_Dictionary* font);
