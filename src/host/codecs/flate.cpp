// The decoder of FlateDecode streams.

#include "pdf/core/filters/flate.h"

#include <algorithm>

#include "base/huge_pages.h"
#include "base/numbers.h"
#include "host/codecs/own_codecs.h"
#include "host/codecs/row_decoder.h"
#include "pdf/core/filters/predictor.h"

namespace host {
namespace {

// Inflated bytes, taken from the front. Images of moderate size are inflated at once, which is much
// faster; large or damaged ones through a window.
class InflatedBytes {
 public:
  // On success `whole_` owns all the bytes and `rest_` is what follows the compressed data. If the
  // size is too large or inflating at once fails, `whole_` stays null, and that is what selects
  // the window from then on.
  InflatedBytes(base::ByteSpan input, uint64_t expected_size) : input_(input), rest_(input) {
    if (expected_size > kLargestAtOnce) return;
    const size_t room = expected_size + kToleratedExcess;
    whole_ = std::make_unique_for_overwrite<uint8_t[]>(room);
    base::AdviseHugePages({whole_.get(), room});
    if (const auto sizes = pdf::InflateAtOnce(input, {whole_.get(), room})) {
      all_ = {whole_.get(), sizes->produced};
      rest_ = input.subspan(sizes->consumed);
    } else {
      whole_.reset();
    }
  }

  // Must be called before the first Take: until then there is neither an inflater nor anything
  // ready. Bytes inflated at once are simply handed out again, while the window has to start over
  // from the input.
  void Rewind() {
    ready_ = all_;
    if (whole_) return;
    rest_ = input_;
    inflater_.emplace();
  }

  // Fewer only at the end. Valid until the next call.
  base::ByteSpan Take(size_t count) {
    if (inflater_ && ready_.size() < count) Refill(count);
    const base::ByteSpan taken = ready_.first(std::min(count, ready_.size()));
    ready_ = ready_.subspan(taken.size());
    return taken;
  }

  // With a window this grows as rows are taken; otherwise it is final from the start.
  size_t ConsumedSize() const { return input_.size() - rest_.size(); }

 private:
  static constexpr size_t kLargestAtOnce = 40 << 20;  // a grey A4 page at 600 dpi
  static constexpr size_t kToleratedExcess = 4096;
  static constexpr size_t kWindowSize = 128 * 1024;

  // The window holds whole multiples of `count`, so nothing is left over when it runs empty.
  void Refill(size_t count) {
    // Fewer than `count` bytes can be left only when the data have ended, provided that each call
    // asks for the same count. They are handed out as they are.
    if (!ready_.empty()) return;
    // For rows of 1000 bytes the window holds 132 of them, 132000 bytes. The count must not be 0.
    window_.resize(base::DivideRoundingUp(kWindowSize, count) * count);
    ready_ = std::span(window_).first(inflater_->Read(rest_, window_));
  }

  base::ByteSpan input_;
  base::ByteSpan rest_;
  base::ByteSpan ready_;
  std::unique_ptr<uint8_t[]> whole_;
  base::ByteSpan all_;
  std::optional<pdf::Inflater> inflater_;
  base::Bytes window_;
};

class FlateRows final : public RowDecoder {
 public:
  FlateRows(base::ByteSpan data, const SampleLayout& layout, std::optional<pdf::Predictor> predictor)
      : data_(data), predictor_(predictor) {
    layout_ = layout;
  }

  size_t GetConsumedSize() override { return inflated_ ? inflated_->ConsumedSize() : 0; }

 private:
  bool Rewind() override {
    // Inflating waits until rows are first wanted and is done once; later rewinds reuse the
    // result.
    if (!inflated_) inflated_.emplace(data_, StoredSize());
    inflated_->Rewind();
    pending_ = {};
    // The first row has none above it, so the last one read before must not serve as such.
    above_.clear();
    return true;
  }

  uint64_t StoredSize() const {
    const uint64_t size = layout_.RowSize() * layout_.height;
    // The predictor's rows are counted in full. For 60 rows of 300 bytes a PNG predictor stores a
    // tag byte with each, which makes 60 * 301 = 18060 bytes.
    return predictor_ ? base::DivideRoundingUp(size, predictor_->RowSize()) * predictor_->StoredRowSize()
                      : size;
  }

  base::ByteSpan NextPiece() {
    if (!predictor_) return inflated_->Take(layout_.RowSize());
    piece_.resize(predictor_->RowSize());
    // UndoRow writes into the buffer, so this has its full size first and is then cut to what was
    // produced.
    piece_.resize(predictor_->UndoRow(inflated_->Take(predictor_->StoredRowSize()), above_, piece_.data()));
    // The finished row becomes the one above for the next call, and the old one lends its memory.
    // The returned bytes therefore last until that call.
    piece_.swap(above_);
    return above_;
  }

  // The predictor's rows need not be those of the image.
  base::ByteSpan NextRow() override {
    const size_t size = layout_.RowSize();
    row_.clear();
    while (row_.size() < size) {
      if (pending_.empty()) pending_ = NextPiece();
      if (pending_.empty()) break;
      const base::ByteSpan part = pending_.first(std::min(pending_.size(), size - row_.size()));
      pending_ = pending_.subspan(part.size());
      // Only a part that starts the row can be this long, so nothing has been gathered yet and no
      // copy is needed. With pieces of 4 bytes and rows of 6, the first row gathers 4 + 2 and the
      // second 2 + 4.
      if (part.size() == size) return part;
      base::Append(row_, part);
    }
    // A row that breaks off is filled up with 0xFF. One without any bytes stays empty, which marks
    // the end.
    if (!row_.empty()) row_.resize(size, 0xFF);
    return row_;
  }

  base::ByteSpan data_;
  std::optional<pdf::Predictor> predictor_;
  std::optional<InflatedBytes> inflated_;
  base::ByteSpan pending_;
  base::Bytes piece_;
  base::Bytes above_;
  base::Bytes row_;
};

class FlateCodec final : public IJXQ_HostFlateCodec {
 public:
  ScanlineDecoderPtr CreateDecoder(base::ByteSpan data, const SampleLayout& layout,
                                   const pdf::PredictorParameters& parameters) const override {
    if (!RowDecoder::IsUsable(layout)) return nullptr;
    std::optional<pdf::Predictor> predictor;
    if (pdf::Predictor::IsAskedFor(parameters)) {
      predictor = pdf::Predictor::Create(parameters);
      // Parameters that ask for a predictor but do not describe a valid one make the whole decoder
      // fail, rather than deliver rows with the prediction still in them.
      if (!predictor) return nullptr;
    }
    return std::make_unique<FlateRows>(data, layout, predictor);
  }

  std::optional<pdf::Decoded> DecodeBuffer(base::ByteSpan data, size_t estimated_size) const override {
    return pdf::Inflate(data, estimated_size);
  }

  base::Bytes Encode(base::ByteSpan data) const override { return pdf::Deflate(data); }
};

constexpr FlateCodec kFlate;

}  // namespace

// Constant initialization sets the reference before any dynamic initializer runs, so other static
// objects may use the codec.
constinit const IJXQ_HostFlateCodec& kFlateCodec = kFlate;

}  // namespace host
