/*
 * Turns pieces of input into decoded output for the filters that must carry data from one call to
 * the next. What a call can't use yet waits in the inflater or in `pending_`, and the next call
 * goes on from there. Flate, fax and JPEG report their end together with the number of input bytes
 * left over.
 */
#include "pdf/core/filters/streaming_filters.h"

#include "base/limits.h"
#include "services/host_module.h"

namespace {

bool IsFull(const base::Bytes& output) { return output.size() > base::limits::kMaxDecodedStreamBytes; }

}  // namespace

void CJXQPDF_FlateFilter::FilterIn(base::ByteSpan input, base::Bytes& output) {
  std::array<uint8_t, pdf::kFilterChunkSize> chunk;
  // A full chunk may mean that more output is waiting, so reading goes on until one comes back
  // short.
  for (size_t count = chunk.size(); count == chunk.size() && !IsFull(output);) {
    count = inflater_.Read(input, chunk);
    base::Append(output, std::span(chunk).first(count));
  }
  if (inflater_.HasEnded() || IsFull(output)) ReportEnd(input.size());
}

void CJXQPDF_PredictorFilter::FilterIn(base::ByteSpan input, base::Bytes& output) {
  // With 5 bytes to a stored row, 3 pending and 9 new, two rows come out and 2 bytes wait.
  while (pending_.size() + input.size() >= predictor_.StoredRowSize()) {
    const size_t missing = predictor_.StoredRowSize() - pending_.size();
    base::Append(pending_, input.first(missing));
    input = input.subspan(missing);
    pending_.resize(predictor_.UndoRow(pending_, above_, pending_.data()));
    base::Append(output, pending_);
    // The decoded row becomes the one above, and the old buffer is used again.
    above_.swap(pending_);
    pending_.clear();
  }
  base::Append(pending_, input);
}

void CJXQPDF_FaxFilter::FilterIn(base::ByteSpan input, base::Bytes& output) {
  constexpr size_t kLookAheadBits = 256;
  base::Append(pending_, input);
  DecodeRows(kLookAheadBits, output);
}

// A row counts only if `least_bits` follow it: what comes after a row decides where the next one starts.
void CJXQPDF_FaxFilter::DecodeRows(size_t least_bits, base::Bytes& output) {
  pdf::BitCursor bits(pending_, first_bit_);
  while (!HasEnded() && decoder_.DecodeRow(bits, least_bits) == pdf::FaxRowDecoder::Result::Complete) {
    base::Append(output, decoder_.Row());
    // A `rows_` of 0 never matches, because the count is raised before it is compared.
    if (++rows_done_ == rows_ || IsFull(output)) ReportEnd(pending_.size() - bits.BytesTouched());
  }
  // At bit 19, two whole bytes are dropped and the next row starts at bit 3.
  first_bit_ = bits.Position() % 8;
  pending_.erase(pending_.begin(), pending_.begin() + bits.Position() / 8);
}

void CJXQPDF_JpegFilter::FilterFinish(base::Bytes& output) {
  const base::Bytes data = std::move(pending_);
  const IJXQ_HostDctCodec* codec = GetJpegModule(GetThreadHostModule());
  const host::ScanlineDecoderPtr decoder =
      codec ? codec->CreateDecoder(data, 0, 0, 0, /*color_transform=*/true) : nullptr;
  if (!decoder) return;
  for (int y = 0; y < decoder->GetHeight() && !IsFull(output); ++y)
    base::Append(output, decoder->GetScanline(y));
  ReportEnd(data.size() - decoder->GetConsumedSize());
}
