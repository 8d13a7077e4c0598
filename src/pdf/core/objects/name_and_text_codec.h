#pragma once

// Names, strings and text strings between their form in a file and their form in memory.

#include <cstdint>
#include <optional>
#include <string_view>

#include "base/byte_string.h"
#include "base/wide_string.h"

// Both take and give names without the slash: "A#20B" is "A B".
CJXQ_ByteString PdfNameDecode(std::string_view written);
CJXQ_ByteString PdfNameEncode(std::string_view name);

// Writes a string with its brackets: "(a\)b)" or "<612962>".
CJXQ_ByteString PdfEncodeString(std::string_view bytes, bool as_hex = false);

// UTF-16 after a byte-order mark, else PDFDocEncoding, or what old programs wrote in its place: a code page
// of base/code_page.h.
CJXQ_WideString DecodePdfTextString(std::string_view bytes, std::optional<int> code_page = std::nullopt);
CJXQ_ByteString EncodePdfTextString(std::u16string_view text, bool force_utf16 = false);
