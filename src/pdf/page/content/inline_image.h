#pragma once

// Images written into the content itself: BI dictionary ID data EI. Nothing says how long the data are; that
// follows from the image's size, or from how much its filter consumes.

#include <memory>
#include <optional>
#include <string_view>

#include "pdf/page/content/content_lexer.h"
#include "pdf/page/content/content_session.h"
#include "services/filter_types.h"

class IJXQ_HostScanlineDecoder;

namespace pdf {

// Reads from behind "BI" to behind "ID", and writes abbreviations out. Null, with the lexer where it was, if
// another operator comes first.
std::unique_ptr<CJXQPDF_Dictionary> ReadInlineDictionary(CJXQPDF_ContentLexer& lexer);

// Returns a negative number for a depth that no image has.
int BitsPerPixel(const CJXQPDF_Dictionary& image, int components);

}  // namespace pdf

// Reads from behind "ID" to behind "EI". With `decode` the stream holds the data with the first filter
// undone. Null if the data make no sense.
std::unique_ptr<CJXQPDF_Stream> ReadInlineStream(CJXQPDF_ContentLexer& lexer,
                                                 std::unique_ptr<CJXQPDF_Dictionary> dictionary,
                                                 int bits_per_pixel, bool decode,
                                                 pdf::ContentSession& session);

// All rows of a decoder, which may be null; zeros where it has none.
std::optional<pdf::Decoded> GatherScanlines(std::unique_ptr<IJXQ_HostScanlineDecoder> decoder);
