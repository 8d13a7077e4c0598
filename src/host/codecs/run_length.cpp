// The decoder of RunLengthDecode streams.

#include "pdf/core/filters/run_length.h"

#include "host/codecs/own_codecs.h"
#include "host/codecs/row_decoder.h"

namespace host {
namespace {

class RunLengthRows final : public RowDecoder {
 public:
  RunLengthRows(base::ByteSpan data, const SampleLayout& layout) : data_(data) { layout_ = layout; }

  // A copy of the decoder runs ahead into a scratch buffer, so asking for the size does not
  // disturb the next row.
  size_t GetConsumedSize() override {
    base::Bytes excess;
    return position_ + pdf::RunLengthDecoder(decoder_).Decode(data_.subspan(position_), excess, 1);
  }

 private:
  bool Rewind() override {
    decoder_ = {};
    position_ = 0;
    decoded_.clear();
    return true;
  }

  // Drops the row returned last, then decodes until a full row is there. With rows of 4 bytes, a
  // run of 10 leaves 6 for the next call and 2 for the one after. The returned span points into
  // decoded_ and holds only until the next call.
  base::ByteSpan NextRow() override {
    const size_t size = layout_.RowSize();
    if (!decoded_.empty()) decoded_.erase(decoded_.begin(), decoded_.begin() + size);
    position_ += decoder_.Decode(data_.subspan(position_), decoded_, size);
    if (decoded_.empty()) return {};
    // Filling up a last row that is cut short also keeps the erase above within bounds.
    if (decoded_.size() < size) decoded_.resize(size, 0xFF);
    return std::span(decoded_).first(size);
  }

  base::ByteSpan data_;
  size_t position_ = 0;
  pdf::RunLengthDecoder decoder_;
  base::Bytes decoded_;  // the present row, and what its last run holds of the next
};

class RunLengthCodec final : public IJXQ_HostRunLengthCodec {
 public:
  ScanlineDecoderPtr CreateDecoder(base::ByteSpan data, const SampleLayout& layout) const override {
    return RowDecoder::IsUsable(layout) ? std::make_unique<RunLengthRows>(data, layout) : nullptr;
  }
};

constexpr RunLengthCodec kRunLength;

}  // namespace

constinit const IJXQ_HostRunLengthCodec& kRunLengthCodec = kRunLength;

}  // namespace host
