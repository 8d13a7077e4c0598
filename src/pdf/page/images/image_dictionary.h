#pragma once

// The entries of image XObjects that we write.

#include <memory>
#include <string_view>

#include "base/bytes.h"
#include "pdf/core/objects/object.h"

namespace pdf {

// Without a space name, "ColorSpace" is left to the caller.
std::unique_ptr<CJXQPDF_Dictionary> NewImageDictionary(int width, int height, int bits,
                                                       std::string_view space_name = {});

// `table` holds red, green and blue for each index of that many bits.
std::unique_ptr<CJXQPDF_Array> NewIndexedRgbSpace(int bits, ObjectPtr table);

// Lets the highest sample of each component mean what the lowest otherwise does.
void SetInvertedDecode(CJXQPDF_Dictionary& image, int components);

// Compresses the samples without loss, and notes in the dictionary how. They have 8 or 16 bits.
base::Bytes CompressSamples(base::ByteSpan samples, int components, CJXQPDF_Dictionary& image);

// Lets the profile say what the picture's colours are, in place of a device space. Returns false, and changes
// nothing, for a profile of another kind of colours and for sRGB, which readers assume anyway.
bool SetColorProfile(CJXQPDF_Document& document, CJXQPDF_Dictionary& image, base::Bytes profile);

// Adds the mask to the document.
void AttachSoftMask(CJXQPDF_Document& document, CJXQPDF_Dictionary& image,
                    std::unique_ptr<CJXQPDF_Stream> mask);

}  // namespace pdf

// Notes that the data has been encoded once more.
void AddImageFilter(CJXQPDF_Dictionary& image, std::string_view filter);
