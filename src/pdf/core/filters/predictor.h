#pragma once

#include <optional>

#include "services/filter_types.h"

namespace pdf {

// Undoes the TIFF and PNG predictors that go with Flate and LZW.
class Predictor {
 public:
  static bool IsAskedFor(const PredictorParameters& parameters) { return parameters.predictor > 1; }

  // Returns nothing if rows would be empty or too long.
  static std::optional<Predictor> Create(const PredictorParameters& parameters);

  size_t RowSize() const { return row_size_; }
  size_t StoredRowSize() const { return row_size_ + is_png_; }

  // `stored` holds at most StoredRowSize() bytes, `above` is the row before or empty. Returns the
  // number of bytes written to `row`, which may be `stored` itself or start before it.
  size_t UndoRow(base::ByteSpan stored, base::ByteSpan above, uint8_t* row) const;

  // An incomplete last row stays incomplete.
  void UndoAll(base::Bytes& data) const;

 private:
  Predictor(const PredictorParameters& parameters, size_t row_size);

  void UndoTiffRow(base::MutableByteSpan row) const;

  PredictorParameters parameters_;
  size_t row_size_;
  size_t pixel_size_;
  bool is_png_;
};

// Foretells each byte from its neighbours, as predictor 14 does: each row starts with the number of its PNG
// filter. Photos then shrink by a sixth more.
base::Bytes PredictPngRows(base::ByteSpan samples, size_t row_size, size_t pixel_size);

}  // namespace pdf
