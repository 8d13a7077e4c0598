#pragma once

// A stream's filters, applied to the whole of its data. Damaged data yields what can be read of it;
// only senseless parameters and output beyond our limits are failures.

#include <memory>
#include <optional>
#include <string>

#include "base/bytes.h"
#include "services/filter_types.h"

class CJXQPDF_Dictionary;
class IJXQ_HostScanlineDecoder;

namespace pdf {

struct DecodedStream {
  // Empty if no filter was applied: then the input is the data.
  std::optional<base::Bytes> data;
  // The full name of the filter at which decoding stopped, and its parameters; empty if there is none.
  std::string image_filter;
  const CJXQPDF_Dictionary* image_parameters = nullptr;
};

}  // namespace pdf

// Applies the dictionary's "Filter" up to the first image filter or unknown name. With `for_image` a
// last Flate or run-length filter counts as an image filter. The estimate may be 0. Nothing if inflated data
// exceed `most_bytes`.
std::optional<pdf::DecodedStream> DecodeStreamData(base::ByteSpan input, const CJXQPDF_Dictionary& dictionary,
                                                   size_t estimated_size = 0, bool for_image = false,
                                                   size_t most_bytes = SIZE_MAX);

std::optional<pdf::Decoded> A85Decode(base::ByteSpan input);
std::optional<pdf::Decoded> HexDecode(base::ByteSpan input);
std::optional<pdf::Decoded> RunLengthDecode(base::ByteSpan input);
std::optional<pdf::Decoded> FlateOrLzwDecode(const CJXQPDF_Dictionary* parameters, bool lzw,
                                             base::ByteSpan input, size_t estimated_size = 0,
                                             size_t most_bytes = SIZE_MAX);

base::Bytes FlateEncode(base::ByteSpan input);

// Returns whether a row of this shape has a size that we can work with.
bool CheckDimensions(int colors, int bits_per_component, int columns);

// The host's row decoders, which borrow `input`; null if the parameters make no sense.
std::unique_ptr<IJXQ_HostScanlineDecoder> CreateFaxDecoder(base::ByteSpan input, int width, int height,
                                                           const CJXQPDF_Dictionary* parameters);
std::unique_ptr<IJXQ_HostScanlineDecoder> CreateFlateDecoder(base::ByteSpan input, int width, int height,
                                                             int components, int bits_per_component,
                                                             const CJXQPDF_Dictionary* parameters);
