#pragma once

// The transfer functions of a graphics state, sampled into tables, for colours and for images.

#include <array>
#include <cstdint>
#include <memory>

#include "graphics/bitmap/filtered_bitmap.h"
#include "pdf/core/objects/fwd.h"

class CJXQPDF_Function;

namespace pdf {

using TransferTable = std::array<uint8_t, 256>;

TransferTable IdentityTable();
// Samples the function's first output.
TransferTable SampleTransferFunction(const CJXQPDF_Function& function);

}  // namespace pdf

struct CJXQPDF_TransferTables {
  // Takes one function, or an array of one for each channel. Null if it is neither.
  static std::shared_ptr<const CJXQPDF_TransferTables> Load(const CJXQPDF_Object& object);

  // The colour is 0x00BBGGRR.
  uint32_t TranslateColor(uint32_t color) const {
    return uint32_t{blue[color >> 16 & 0xFF]} << 16 | green[color >> 8 & 0xFF] << 8 | red[color & 0xFF];
  }

  pdf::TransferTable red;  // also for masks
  pdf::TransferTable green;
  pdf::TransferTable blue;
  bool identity = false;
};

// An image as the tables make it.
class CJXQPDF_DIBTransferFunc final : public CJXQ_FilteredDIB {
 public:
  explicit CJXQPDF_DIBTransferFunc(std::shared_ptr<const CJXQPDF_TransferTables> tables)
      : tables_(std::move(tables)) {}

 private:
  DIBFormat GetOutputFormat() const override;
  void FilterScanline(base::MutableByteSpan out, base::ByteSpan source_row) const override;

  std::shared_ptr<const CJXQPDF_TransferTables> tables_;
};
