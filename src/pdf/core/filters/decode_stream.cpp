/*
 * Decodes a stream's data in one go. DecodeStreamData reads the filter list and ApplyFilters runs
 * it in order, feeding the output of one filter to the next, until it meets one that it leaves to
 * the caller. Flate and LZW share a path that checks the predictor's parameters before decoding
 * and undoes the prediction afterwards. The last two functions instead check parameters and have
 * the host make a decoder that yields rows.
 */
#include "pdf/core/filters/decode_stream.h"

#include <new>

#include "base/limits.h"
#include "base/numbers.h"
#include "pdf/core/filters/ascii_filters.h"
#include "pdf/core/filters/filter_parameters.h"
#include "pdf/core/filters/flate.h"
#include "pdf/core/filters/lzw.h"
#include "pdf/core/filters/predictor.h"
#include "pdf/core/filters/run_length.h"
#include "services/host_module.h"

namespace {

using pdf::Decoded;

// Short names are widened first, so the comparisons in ApplyFilters and the reported
// `image_filter` deal in full names; an unknown name passes unchanged.
std::string_view FullFilterName(std::string_view name) {
  if (name == "Fl") return "FlateDecode";
  if (name == "LZW") return "LZWDecode";
  if (name == "A85") return "ASCII85Decode";
  if (name == "AHx") return "ASCIIHexDecode";
  if (name == "RL") return "RunLengthDecode";
  if (name == "DCT") return "DCTDecode";
  if (name == "CCF") return "CCITTFaxDecode";
  return name;
}

// The decoder is taken by value and starts fresh. Finish is called just for decoders that have
// one, and the size limit is tested after it, so its last bytes count too.
template <class Decoder, class... Options>
std::optional<Decoded> DecodeAll(Decoder decoder, base::ByteSpan input, Options... options) {
  Decoded decoded;
  decoded.consumed = decoder.Decode(input, decoded.data, options...);
  if constexpr (requires { decoder.Finish(decoded.data); }) decoder.Finish(decoded.data);
  if (decoded.data.size() > base::limits::kMaxDecodedStreamBytes) return std::nullopt;
  return decoded;
}

bool CheckDimensions(const pdf::PredictorParameters& parameters) {
  // Without the `::` lookup would stop at this one-argument function and not reach the global one.
  return ::CheckDimensions(parameters.colors, parameters.bits_per_component, parameters.columns);
}

std::optional<pdf::DecodedStream> ApplyFilters(std::span<const pdf::NamedFilter> filters,
                                               base::ByteSpan input, size_t estimated_size, bool for_image,
                                               size_t most_bytes) {
  pdf::DecodedStream result;
  for (const pdf::NamedFilter& filter : filters) {
    const std::string_view name = FullFilterName(filter.name);
    // Compared by address, since the same filter may occur twice in a list. A trailing Crypt is
    // still the last entry, so a Flate before it is not read by rows.
    const bool is_last = &filter == &filters.back();
    const bool is_read_by_rows = for_image && is_last;
    // Leaves `input` and `result.data` as they are, so a lone Crypt reports that no filter was
    // applied.
    if (name == "Crypt") continue;

    std::optional<Decoded> decoded;
    if (name == "FlateDecode" && !is_read_by_rows) {
      // The estimate is for the final output, so earlier filters get 0.
      decoded =
          FlateOrLzwDecode(filter.parameters, /*lzw=*/false, input, is_last ? estimated_size : 0, most_bytes);
    } else if (name == "LZWDecode") {
      // LZW is decoded here even as an image's last filter, unlike Flate and run-length.
      decoded = FlateOrLzwDecode(filter.parameters, /*lzw=*/true, input);
    } else if (name == "ASCII85Decode") {
      decoded = A85Decode(input);
    } else if (name == "ASCIIHexDecode") {
      decoded = HexDecode(input);
    } else if (name == "RunLengthDecode" && !is_read_by_rows) {
      decoded = RunLengthDecode(input);
    } else {
      // Filters after this one are not looked at; `result.data` holds what the earlier ones made.
      result.image_filter = name;
      result.image_parameters = filter.parameters;
      break;
    }
    if (!decoded) return std::nullopt;
    // `input` may still view the old `result.data`, which this assignment frees. It is no longer
    // needed, as decoding is done, but `input` has to be pointed at the new data at once.
    result.data = std::move(decoded->data);
    input = *result.data;
  }
  return result;
}

}  // namespace

std::optional<pdf::DecodedStream> DecodeStreamData(base::ByteSpan input, const CJXQPDF_Dictionary& dictionary,
                                                   size_t estimated_size, bool for_image, size_t most_bytes) {
  const auto filters = pdf::ReadFilters(dictionary);
  if (!filters) return std::nullopt;
  try {
    return ApplyFilters(*filters, input, estimated_size, for_image, most_bytes);
  } catch (const std::bad_alloc&) {
    return std::nullopt;
  }
}

std::optional<Decoded> A85Decode(base::ByteSpan input) {
  return DecodeAll(pdf::Ascii85Decoder(pdf::StrayBytes::EndData), input);
}

// CreateDataFilter gives its hex and base-85 filters the opposite choices. "4x1" is 0x41 here, but
// with EndData the x ends the data and leaves 0x40.
std::optional<Decoded> HexDecode(base::ByteSpan input) {
  return DecodeAll(pdf::HexDecoder(pdf::StrayBytes::Skip), input);
}

std::optional<Decoded> RunLengthDecode(base::ByteSpan input) {
  // One above the limit, so that output of exactly the limit passes and output that reaches this
  // bound is refused.
  constexpr size_t kTooMuch = base::limits::kMaxRunLengthBytes + 1;
  std::optional<Decoded> decoded = DecodeAll(pdf::RunLengthDecoder(), input, kTooMuch);
  if (decoded && decoded->data.size() >= kTooMuch) return std::nullopt;
  return decoded;
}

std::optional<Decoded> FlateOrLzwDecode(const CJXQPDF_Dictionary* parameters, bool lzw, base::ByteSpan input,
                                        size_t estimated_size, size_t most_bytes) {
  const pdf::PredictorParameters prediction = pdf::ReadPredictorParameters(parameters);
  if (!CheckDimensions(prediction)) return std::nullopt;
  std::optional<pdf::Predictor> predictor;
  if (pdf::Predictor::IsAskedFor(prediction)) {
    predictor = pdf::Predictor::Create(prediction);
    if (!predictor) return std::nullopt;
    // Turns a size without prediction into the size as stored. With rows of 300 bytes stored as
    // 301, an estimate of 1000 is 4 rows, or 1204 bytes.
    estimated_size =
        base::DivideRoundingUp(estimated_size, predictor->RowSize()) * predictor->StoredRowSize();
  }

  std::optional<Decoded> decoded = lzw ? DecodeAll(pdf::LzwDecoder(pdf::ReadEarlyChange(parameters)), input)
                                       : pdf::Inflate(input, estimated_size, most_bytes);
  if (decoded && predictor) predictor->UndoAll(decoded->data);
  return decoded;
}

base::Bytes FlateEncode(base::ByteSpan input) { return pdf::Deflate(input); }

bool CheckDimensions(int colors, int bits_per_component, int columns) {
  // Adding 7 to this still fits an int32_t, so bits can be rounded up to bytes. 4 colors of 16
  // bits in 33554432 columns make 2^31 bits and fail; a 0 passes.
  constexpr int32_t kMaxBitsPerRow = 0x7FFFFFF8;
  if (colors < 0 || bits_per_component < 0 || columns < 0) return false;
  const std::optional<int32_t> bits = (CheckedInt32(colors) * columns * bits_per_component).Value();
  return bits && *bits <= kMaxBitsPerRow;
}

host::ScanlineDecoderPtr CreateFaxDecoder(base::ByteSpan input, int width, int height,
                                          const CJXQPDF_Dictionary* parameters) {
  const pdf::FaxParameters fax = pdf::ReadFaxParameters(parameters);
  const IJXQ_HostFaxCodec* codec = GetFaxModule(GetThreadHostModule());
  // Columns of 0 are refused here and not replaced by `width`, as CreateFaxFilter would do; rows
  // of 0 pass.
  if (!codec || fax.columns < 1 || fax.columns > base::limits::kMaxFaxSide || fax.rows < 0) return nullptr;
  return codec->CreateDecoder(input, width, height, fax);
}

host::ScanlineDecoderPtr CreateFlateDecoder(base::ByteSpan input, int width, int height, int components,
                                            int bits_per_component, const CJXQPDF_Dictionary* parameters) {
  const pdf::PredictorParameters prediction = pdf::ReadPredictorParameters(parameters);
  const IJXQ_HostFlateCodec* codec = GetFlateModule(GetThreadHostModule());
  if (!codec || !CheckDimensions(prediction)) return nullptr;
  return codec->CreateDecoder(input, {width, height, components, bits_per_component}, prediction);
}
