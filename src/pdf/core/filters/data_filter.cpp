/*
 * Builds chains of streaming decoders from a stream's dictionary and pulls data through them on
 * demand. CJXQPDF_StreamFilter feeds the raw data in chunks to the first link, whose output is the
 * next one's input, and what leaves the last link waits in a buffer for ReadBlock. After the last
 * chunk, or once a link reports its end, Finish flushes the links from front to back.
 */
#include "pdf/core/filters/data_filter.h"

#include <algorithm>

#include "base/limits.h"
#include "pdf/core/filters/filter_parameters.h"
#include "pdf/core/filters/streaming_filters.h"
#include "pdf/core/objects/object.h"

namespace {

using FilterPtr = std::unique_ptr<CJXQ_DataFilter>;

// The predictor becomes a link of its own behind the decompressor. Null for senseless parameters
// drops the decompressor too, and CreateFilterChain then goes on without either.
FilterPtr WithPredictor(FilterPtr filter, const CJXQPDF_Dictionary* parameters) {
  const pdf::PredictorParameters prediction = pdf::ReadPredictorParameters(parameters);
  if (!pdf::Predictor::IsAskedFor(prediction)) return filter;
  const std::optional<pdf::Predictor> predictor = pdf::Predictor::Create(prediction);
  if (!predictor) return nullptr;
  filter->Append(std::make_unique<CJXQPDF_PredictorFilter>(*predictor));
  return filter;
}

FilterPtr CreateFaxFilter(const CJXQPDF_Dictionary* parameters, int width, int height) {
  pdf::FaxParameters fax = pdf::ReadFaxParameters(parameters);
  // The image's size fills in for a side given as 0. If it has no width either, the check below
  // refuses the filter.
  if (fax.columns == 0) fax.columns = width;
  if (fax.rows == 0) fax.rows = height;
  if (fax.columns < 1 || fax.columns > base::limits::kMaxFaxSide) return nullptr;
  return std::make_unique<CJXQPDF_FaxFilter>(fax);
}

}  // namespace

void CJXQ_DataFilter::Input(base::ByteSpan input, base::Bytes& output) {
  if (ended_) {
    unused_ += input.size();
  } else if (next_) {
    const size_t size_before = output.size();
    base::Bytes passed;
    FilterIn(input, passed);
    next_->Input(passed, output);
    // Some hostile data grow without end in one filter, and come to nothing in the next.
    fruitless_ = output.size() > size_before ? 0 : fruitless_ + passed.size();
    // This makes HasEnded() true for this link and those before it, so DecodeMore goes on to
    // Finish and reads no further.
    if (fruitless_ > base::limits::kMaxDecodedStreamBytes) ended_ = true;
  } else {
    FilterIn(input, output);
  }
}

void CJXQ_DataFilter::Finish(base::Bytes& output) {
  base::Bytes passed;
  // What this filter still held back has to pass through the next one's Input before that one is
  // finished, or it would arrive after the end.
  FilterFinish(next_ ? passed : output);
  ended_ = true;
  if (!next_) return;
  next_->Input(passed, output);
  next_->Finish(output);
}

void CJXQ_DataFilter::Append(FilterPtr filter) {
  if (next_) return next_->Append(std::move(filter));
  next_ = std::move(filter);
}

// The first four letters of a full name decide.
FilterPtr CreateDataFilter(std::string_view name, const CJXQPDF_Dictionary* parameters, int width,
                           int height) {
  using pdf::StrayBytes;
  // Has to come before the "ASCI" test, which the full name would pass too and so be read as
  // base-85.
  if (name == "AHx" || name == "ASCIIHexDecode")
    return std::make_unique<CJXQPDF_AsciiHexFilter>(StrayBytes::EndData);
  if (name == "A85" || name.starts_with("ASCI"))
    return std::make_unique<CJXQPDF_Ascii85Filter>(StrayBytes::Skip);
  if (name == "Fl" || name.starts_with("Flat"))
    return WithPredictor(std::make_unique<CJXQPDF_FlateFilter>(), parameters);
  if (name == "LZW" || name.starts_with("LZWD")) {
    return WithPredictor(std::make_unique<CJXQPDF_LzwFilter>(pdf::ReadEarlyChange(parameters)), parameters);
  }
  if (name.starts_with("RunL")) return std::make_unique<CJXQPDF_RunLenFilter>();
  if (name.starts_with("CCIT")) return CreateFaxFilter(parameters, width, height);
  if (name.starts_with("DCTD")) return std::make_unique<CJXQPDF_JpegFilter>();
  return nullptr;
}

FilterPtr CreateFilterChain(const CJXQPDF_Dictionary& stream_dictionary) {
  const auto filters = pdf::ReadFilters(stream_dictionary);
  if (!filters) return nullptr;
  FilterPtr chain;
  for (const auto& [name, parameters] : *filters) {
    FilterPtr filter = CreateDataFilter(name, parameters, stream_dictionary.GetIntegerFor("Width"),
                                        stream_dictionary.GetIntegerFor("Height"));
    if (!filter) continue;
    if (chain) {
      // Append walks to the last link, as a filter made by WithPredictor may itself be two links
      // long.
      chain->Append(std::move(filter));
    } else {
      chain = std::move(filter);
    }
  }
  return chain;
}

CJXQPDF_StreamFilter::CJXQPDF_StreamFilter(const CJXQPDF_Stream& stream, FilterPtr chain)
    : raw_(&stream, {.raw = true}), chain_(std::move(chain)) {}

size_t CJXQPDF_StreamFilter::ReadBlock(base::MutableByteSpan buffer) {
  size_t written = 0;
  // Being finished is not enough to stop, since decoded bytes may still wait for a later call with
  // a new buffer.
  while (written < buffer.size() && !(finished_ && decoded_position_ == decoded_.size())) {
    if (decoded_position_ == decoded_.size()) DecodeMore();
    // The count is 0 when a chunk decodes to nothing, such as one of mere white space in hex data;
    // the loop then fetches another.
    const size_t count = std::min(buffer.size() - written, decoded_.size() - decoded_position_);
    std::copy_n(decoded_.begin() + decoded_position_, count, buffer.begin() + written);
    decoded_position_ += count;
    written += count;
  }
  return written;
}

void CJXQPDF_StreamFilter::DecodeMore() {
  const base::ByteSpan rest = raw_.GetData().subspan(raw_position_);
  const base::ByteSpan piece = rest.first(std::min(rest.size(), pdf::kFilterChunkSize));
  raw_position_ += piece.size();
  // ReadBlock calls this only once the buffer is used up, so nothing unread is lost here.
  decoded_.clear();
  decoded_position_ = 0;
  if (chain_) {
    chain_->Input(piece, decoded_);
  } else {
    base::Append(decoded_, piece);
  }
  // An empty stream finishes on the first call, as 0 == 0. ReadBlock does not call again once this
  // is set, which keeps Finish to a single call; its output joins the same buffer.
  finished_ = piece.size() == rest.size() || (chain_ && chain_->HasEnded());
  if (finished_ && chain_) chain_->Finish(decoded_);
}

// The parser has decrypted the stream's data already.
std::unique_ptr<CJXQPDF_StreamFilter> CreateStreamFilter(const CJXQPDF_Stream& stream, bool raw) {
  return std::make_unique<CJXQPDF_StreamFilter>(stream, raw ? nullptr : CreateFilterChain(*stream.GetDict()));
}
