// The decoder of CCITTFaxDecode streams.

#include "pdf/core/filters/fax.h"

#include "base/limits.h"
#include "host/codecs/own_codecs.h"
#include "host/codecs/row_decoder.h"

namespace host {
namespace {

// Delivers one row of single bits for each call. Its size comes from the fax parameters, which may
// differ from that of the image.
class FaxRows final : public RowDecoder {
 public:
  FaxRows(base::ByteSpan data, const pdf::FaxParameters& parameters)
      : parameters_(parameters), decoder_(parameters), bits_(data) {
    layout_ = {.width = parameters.columns, .height = parameters.rows, .components = 1, .bits = 1};
  }

  size_t GetConsumedSize() override {
    // The end is sought with a copy of the cursor, so asking for the size does not disturb the
    // rows still to come. A byte read in part counts as whole.
    pdf::BitCursor end = bits_;
    decoder_.SkipEndOfBlock(end);
    return end.BytesTouched();
  }

 private:
  using Result = pdf::FaxRowDecoder::Result;

  bool Rewind() override {
    // Fax rows can be coded as changes from the row above, so the decoder must start afresh along
    // with the cursor.
    decoder_ = pdf::FaxRowDecoder(parameters_);
    bits_ = pdf::BitCursor(bits_.Bytes());
    return true;
  }

  base::ByteSpan NextRow() override {
    const Result result = decoder_.DecodeRow(bits_);
    if (result == Result::NoData) return {};
    // A row that breaks off is still delivered. Skipping the rest leaves no bits for a further
    // row.
    if (result == Result::Cut) bits_.Skip(bits_.BitsLeft());
    return decoder_.Row();
  }

  pdf::FaxParameters parameters_;
  pdf::FaxRowDecoder decoder_;
  pdf::BitCursor bits_;
};

class FaxCodec final : public IJXQ_HostFaxCodec {
 public:
  ScanlineDecoderPtr CreateDecoder(base::ByteSpan data, int width, int height,
                                   const pdf::FaxParameters& given) const override {
    pdf::FaxParameters parameters = given;
    // A size of 0 is replaced by that of the image before the limits are checked.
    if (parameters.columns == 0) parameters.columns = width;
    if (parameters.rows == 0) parameters.rows = height;
    if (parameters.columns < 1 || parameters.columns > base::limits::kMaxFaxSide || parameters.rows < 1) {
      return nullptr;
    }
    return std::make_unique<FaxRows>(data, parameters);
  }
};

constexpr FaxCodec kFax;

}  // namespace

constinit const IJXQ_HostFaxCodec& kFaxCodec = kFax;

}  // namespace host
