/*
 * Gives blobs cache-line-aligned memory that only grows: a reshape checks the new size first and
 * allocates just when the count exceeds the capacity, so a refused one leaves shape and values as
 * they were.
 */
#include "orientation/classifier/blob.h"

#include <algorithm>
#include <new>

#include "base/limits.h"
#include "base/numbers.h"

namespace orientation {

namespace {

constexpr std::align_val_t kCacheLine{64};

}  // namespace

void Blob::FreeAligned::operator()(float* values) const { ::operator delete(values, kCacheLine); }

bool Blob::Reshape(const Shape& shape) {
  if (std::min({shape.width, shape.height, shape.channels}) <= 0) return false;
  // Two positive ints multiply without overflow in 64 bits; the channels as a third factor may
  // not, hence the checked product.
  const std::optional<int64_t> count = (CheckedInt64(shape.Pixels()) * shape.channels).Value();
  if (!count || *count > base::limits::kMaxNetworkBlobValues) return false;

  if (shape.Count() > capacity_) {
    values_.reset(static_cast<float*>(::operator new(shape.Count() * sizeof(float), kCacheLine)));
    capacity_ = shape.Count();
  }
  shape_ = shape;
  return true;
}

bool Blob::CopyFrom(const Blob& other) {
  if (!Reshape(other.shape())) return false;
  std::ranges::copy(other.Values(), values_.get());
  return true;
}

}  // namespace orientation
