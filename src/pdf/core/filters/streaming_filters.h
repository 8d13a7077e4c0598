/*
 * Gives the decoders one common shape: FilterIn takes a piece of input and appends what can be
 * decoded so far, and FilterFinish brings out what is left when the input is over. A decoder that
 * keeps its own state fits the template, while those that need whole rows or all data get a class
 * with a buffer.
 */
#pragma once

// The decoders of this folder as links of a filter chain.

#include "pdf/core/filters/ascii_filters.h"
#include "pdf/core/filters/data_filter.h"
#include "pdf/core/filters/fax.h"
#include "pdf/core/filters/flate.h"
#include "pdf/core/filters/lzw.h"
#include "pdf/core/filters/predictor.h"
#include "pdf/core/filters/run_length.h"
#include "pdf/core/security/security_handler.h"

namespace pdf {

inline constexpr size_t kFilterChunkSize = 20480;

// `Decoder` must have HasEnded() and a Decode() that returns how much input it took; Finish() is
// optional.
template <class Decoder>
class DecoderFilter final : public CJXQ_DataFilter {
 public:
  explicit DecoderFilter(auto... options) : decoder_(options...) {}

 private:
  void FilterIn(base::ByteSpan input, base::Bytes& output) override {
    const size_t used = decoder_.Decode(input, output);
    // Input left untaken counts as the end too, since a decoder may stop at its output limit
    // without having met an end marker.
    if (decoder_.HasEnded() || used < input.size()) ReportEnd(input.size() - used);
  }
  void FilterFinish(base::Bytes& output) override {
    if constexpr (requires { decoder_.Finish(output); }) decoder_.Finish(output);
  }

  Decoder decoder_;
};

}  // namespace pdf

using CJXQPDF_Ascii85Filter = pdf::DecoderFilter<pdf::Ascii85Decoder>;
using CJXQPDF_AsciiHexFilter = pdf::DecoderFilter<pdf::HexDecoder>;
using CJXQPDF_LzwFilter = pdf::DecoderFilter<pdf::LzwDecoder>;
using CJXQPDF_RunLenFilter = pdf::DecoderFilter<pdf::RunLengthDecoder>;

// Decrypts the data of one object, whose number and generation select the decryption. It reports
// no end of its own.
class CJXQPDF_DecryptFilter final : public CJXQ_DataFilter {
 public:
  CJXQPDF_DecryptFilter(const CJXQPDF_CryptoHandler& handler, uint32_t object_number, uint32_t generation)
      : decryption_(handler.BeginDecrypt(object_number, generation)) {}

 private:
  void FilterIn(base::ByteSpan input, base::Bytes& output) override {
    decryption_->DecryptChunk(input, output);
  }
  void FilterFinish(base::Bytes& output) override { decryption_->EndDecrypt(output); }

  std::unique_ptr<pdf::Decryption> decryption_;
};

class CJXQPDF_FlateFilter final : public CJXQ_DataFilter {
 private:
  void FilterIn(base::ByteSpan input, base::Bytes& output) override;

  pdf::Inflater inflater_;
};

// Drops an incomplete last row.
class CJXQPDF_PredictorFilter final : public CJXQ_DataFilter {
 public:
  explicit CJXQPDF_PredictorFilter(const pdf::Predictor& predictor) : predictor_(predictor) {}

 private:
  void FilterIn(base::ByteSpan input, base::Bytes& output) override;

  pdf::Predictor predictor_;
  // The start of a stored row, always less than a whole one between calls.
  base::Bytes pending_;
  // The last decoded row, empty before the first one.
  base::Bytes above_;
};

class CJXQPDF_FaxFilter final : public CJXQ_DataFilter {
 public:
  explicit CJXQPDF_FaxFilter(const pdf::FaxParameters& parameters)
      : decoder_(parameters), rows_(parameters.rows) {}

 private:
  void FilterIn(base::ByteSpan input, base::Bytes& output) override;
  // No more input will come, so the last rows must do without bits behind them.
  void FilterFinish(base::Bytes& output) override { DecodeRows(0, output); }
  void DecodeRows(size_t least_bits, base::Bytes& output);

  pdf::FaxRowDecoder decoder_;
  // The end is reported after this many rows; 0 sets no such limit.
  int64_t rows_;
  int64_t rows_done_ = 0;
  base::Bytes pending_;
  // Where the next row starts within the first byte of `pending_`, from 0 to 7.
  size_t first_bit_ = 0;
};

// The host's codec wants all data at once, so the rows come at the finish.
class CJXQPDF_JpegFilter final : public CJXQ_DataFilter {
 private:
  void FilterIn(base::ByteSpan input, base::Bytes&) override { base::Append(pending_, input); }
  void FilterFinish(base::Bytes& output) override;

  base::Bytes pending_;
};
