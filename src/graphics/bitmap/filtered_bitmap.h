#pragma once

#include <memory>
#include <vector>

#include "graphics/bitmap/bitmap.h"

// A source that converts the rows of another as they are asked for.
class CJXQ_FilteredDIB : public CJXQ_DIBSource {
 public:
  void AttachSource(const CJXQ_DIBSource& source);  // which must outlive the filter
  void AttachSource(std::shared_ptr<const CJXQ_DIBSource> source);

  base::ByteSpan GetScanline(int row) const override;
  void DownSampleScanline(int row, base::MutableByteSpan out,
                          const pdf::RowSampling& sampling) const override;

 protected:
  const CJXQ_DIBSource& source() const { return *source_; }

  virtual DIBFormat GetOutputFormat() const = 0;
  virtual std::vector<uint32_t> GetOutputPalette() const { return {}; }
  virtual void FilterScanline(base::MutableByteSpan out, base::ByteSpan source_row) const = 0;
  // Filters in place what the source's DownSampleScanline wrote. Unless a filter knows better, pixels
  // are picked from whole filtered rows instead, and this returns false without touching them.
  virtual bool FilterPixels(base::MutableByteSpan /*pixels*/, int /*count*/, int /*bits_per_pixel*/) const {
    return false;
  }

 private:
  const CJXQ_DIBSource* source_ = nullptr;
  std::shared_ptr<const CJXQ_DIBSource> owned_source_;
  mutable base::Bytes row_;
};
