/*
 * Passes the rows of an attached source through a derived class's filter. AttachSource has to come
 * first, because it sets the layout, palette and row buffer.
 */
#include "graphics/bitmap/filtered_bitmap.h"

#include <utility>

void CJXQ_FilteredDIB::AttachSource(const CJXQ_DIBSource& source) {
  source_ = &source;
  SetLayout(source.width(), source.height(), GetOutputFormat());
  SetPalette(GetOutputPalette());
  row_.assign(pitch_, 0);
}

void CJXQ_FilteredDIB::AttachSource(std::shared_ptr<const CJXQ_DIBSource> source) {
  owned_source_ = std::move(source);
  AttachSource(*owned_source_);
}

base::ByteSpan CJXQ_FilteredDIB::GetScanline(int row) const {
  const base::ByteSpan source_row = source_->GetScanline(row);
  if (source_row.empty()) return {};
  // Successive calls overwrite this one buffer, so a returned row lasts until the next call.
  FilterScanline(row_, source_row);
  return row_;
}

void CJXQ_FilteredDIB::DownSampleScanline(int row, base::MutableByteSpan out,
                                          const pdf::RowSampling& sampling) const {
  source_->DownSampleScanline(row, out, sampling);
  if (!FilterPixels(out, sampling.count, sampling.dest_bits_per_pixel)) {
    CJXQ_DIBSource::DownSampleScanline(row, out, sampling);
  }
}
