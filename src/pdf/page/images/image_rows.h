#pragma once

#include <array>
#include <span>
#include <vector>

#include "base/bytes.h"
#include "graphics/bitmap/fwd.h"
#include "pdf/page/images/sample_format.h"

namespace pdf {

// Turns rows of packed samples into rows of a bitmap. All arithmetic on colours is done beforehand, into
// tables; rows that are right as they stand are not even copied.
class ImageRowConverter {
 public:
  ImageRowConverter(SampleFormat samples, int width, LinePurpose purpose);

  // A mask for stencils, DIB_Argb32 with a colour key, else the smallest that holds the colours.
  DIBFormat format() const { return format_; }
  // Returns an empty span for black and white, and for grey.
  std::span<const Argb> palette() const { return palette_; }
  size_t packed_size() const { return PackedPitch(samples_.bits, samples_.component_count(), width_); }

  // `packed` has at least packed_size() bytes. The result is valid until the next call.
  base::ByteSpan Convert(base::ByteSpan packed);
  // Returns what stands in for a row that the data lacks: all bits set.
  base::ByteSpan BlankRow();

 private:
  using ByteTable = std::array<uint8_t, 256>;

  // Pixels with at most 256 values go through a list of all their colours.
  bool HasFewColors() const;
  std::vector<Argb> ListColors() const;
  void PrepareStencil();
  void PrepareFewColors();
  void PrepareManyColors();

  base::ByteSpan Unpack(base::ByteSpan packed);
  base::ByteSpan PackIndices(base::ByteSpan samples);
  base::ByteSpan ApplyTables(base::ByteSpan values);
  base::ByteSpan LookUpKeyedColors(base::ByteSpan indices);
  base::ByteSpan AddKeyAlpha(base::ByteSpan bgr, base::ByteSpan packed);
  bool IsKeyedOut(base::ByteSpan packed, size_t x) const;

  SampleFormat samples_;
  int width_;
  LinePurpose purpose_;
  DIBFormat format_;
  std::vector<Argb> palette_;
  std::vector<Argb> keyed_colors_;
  std::vector<ByteTable> tables_;  // for the bytes of a pixel in turn; none where nothing would change
  base::Bytes values_;
  base::Bytes bgr_;
  base::Bytes row_;
};

}  // namespace pdf
